/*
 * Executes a content stream: Run collects operands until an operator comes, Execute offers that to
 * one group of operators after another, and the groups change state_, build path_ or hand shapes
 * to target_. Path points are stored in page space, so a change of the matrix has to go through
 * MovePath first. makes_sense_ and is_known_ carry a failure from the operators back to Run, where
 * SkipDamage decides whether to leave out a stretch of the content. work_ counts towards the next
 * look at the time limit.
 */
#include "report/content/reading/content_interpreter.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "dc/drawing/line_mask.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/reading/value_reader.h"
#include "platform/page_work.h"
#include "report/content/reading/content_brushes.h"
#include "report/content/reading/sound_content.h"
#include "report/content/targets/content_drawing.h"

// base_ keeps the matrix the content starts with. SetPattern hands on this one instead of the
// current one, so a cm in between doesn't move the pattern.
qvContentInterpreter::qvContentInterpreter(qvContentContextRef context, IqvContentTarget& target,
                                           const qvResourceMap& resources, qvContentState state)
    : context_(std::move(context)),
      target_(target),
      resources_(resources),
      state_(std::move(state)),
      base_(state_.ctm) {}

// ---- Operands and operators ------------------------------------------------------------

// Words that stand in the properties of marked content.
static bool IsValue(std::string_view word) {
  return word.size() > 3 && (word == "true" || word == "false" || word == "null");
}

// Gives the follower the range of an operator along with its operands: it starts where the
// previous operator ended. After damage was skipped the name is empty and the range reaches to
// where reading goes on.
void qvContentInterpreter::Run(ByteView content, const Follower& follower) {
  qvContentLexer lexer(content);
  qvContentOperator op;
  while (true) {
    switch (lexer.NextToken()) {
      case PDFToken::End:
        if (std::exchange(actual_text_depth_, 0) != 0) target_.EndActualText();
        return LookForLostEnd(content.size());
      case PDFToken::Keyword:
        // These words leave the operands as they are, because the operator they belong to is still
        // to come.
        if (IsValue(lexer.GetText()) || SkipInsideArray(lexer.GetText())) break;
        if (IsTimeOver()) return ReportTooMuch("");
        if (lexer.IsKeyword("BI")) {
          op.name = "BI";
          ReadInlineImage(lexer.AsPlainLexer(), content);
          work_ += work_between_looks;
        } else {
          op.name = lexer.GetText();
          Execute(op.name);
          if (!std::exchange(makes_sense_, true) && SkipDamage(lexer, content)) op.name = {};
        }
        ClearOperands();
        if (!follower) break;
        op.start = std::exchange(op.end, static_cast<std::size_t>(lexer.GetPos()));
        follower(op);
        break;
      default:
        Push(lexer, content);
    }
  }
}

// Asks about the time once in work_between_looks operators. Costly operators add that number
// themselves, which brings the look forward to the next operator.
bool qvContentInterpreter::IsTimeOver() {
  if (++work_ < work_between_looks) return false;
  work_ = 0;
  return qvPageWork::IsOver();
}

// Damaged data comes out as any bytes, and these would paint anything. Where its checksum is right,
// because some program has packed the noise anew, several unknown operators tell it.
bool qvContentInterpreter::SkipDamage(qvContentLexer& lexer, ByteView content) {
  const bool begins_noise = !std::exchange(is_known_, true) && lexer.BeginsNoise();
  const auto position = static_cast<std::size_t>(lexer.GetTokenPos());
  const std::size_t end = context_->FindSoundContent(position);
  std::size_t next = 0;
  // In a damaged stream the end lies behind the position. The search for sound operators then runs
  // from behind the current word to the end of that stream.
  if (end != position) {
    next = qvFindSoundOperators(content.first(std::min(end, content.size())),
                                static_cast<std::size_t>(lexer.GetPos()));
  } else if (begins_noise) {
    // The stream counts as undamaged, so nothing tells where the noise stops and the rest of it is
    // skipped. The end may be the largest number, hence the limit.
    next = std::min(context_->FindEndOfStream(position), content.size());
  } else {
    return false;
  }
  has_skipped_damage_ = true;
  Report(Damaged, lexer.GetText());
  // What was built so far may come from the damage, so the next painting operator must neither
  // paint it nor clip to it.
  path_.Finish();
  clips_ = false;
  lexer.SetPos(static_cast<std::int64_t>(next));
  return true;
}

// Content that was cut off ends in the midst of a text, or of what damaged data leaves. Stray
// numbers and states that stay open are no loss by themselves.
void qvContentInterpreter::LookForLostEnd(std::size_t length) {
  if (length == 0 || (operands_.empty() && saved_.empty())) return;
  // Counted before the operands are cleared. A string without its operator is proof enough of a
  // loss; otherwise the last byte has to lie in a damaged stream.
  const bool has_text = std::ranges::count(operands_, PDFToken::String, &Operand::token) != 0;
  ClearOperands();
  if (!has_text && context_->FindSoundContent(length - 1) == length - 1) return;
  has_skipped_damage_ = true;
  Report(Damaged, "");
}

void qvContentInterpreter::ReportTooMuch(std::string_view name) {
  is_complete_ = false;
  Report(TooMuch, name);
}

// Some programs set the spacing in the midst of the strings of one operator.
bool qvContentInterpreter::SkipInsideArray(std::string_view word) {
  // For [(A) 2 Tc (B)] TJ the 2 is taken out again and Tc has no effect, so the array becomes
  // (A)(B). If the number stayed, it would shift the letters as an adjustment of the array.
  if (operands_.size() < 2 || operands_[0].token != PDFToken::ArrayStart) return false;
  const PDFToken last = operands_.back().token;
  if (last != PDFToken::Integer && last != PDFToken::Real) return false;
  constexpr std::string_view settings[] = {"Tc", "Tw", "Tz", "TL", "Ts", "Tr"};
  if (std::ranges::find(settings, word) == std::end(settings)) return false;
  operands_.pop_back();
  return true;
}

void qvContentInterpreter::Push(const qvContentLexer& lexer, ByteView content) {
  constexpr std::size_t most = 1 << 20;
  // At 1,048,576 operands the whole list is dropped, the new one included, so it can't grow
  // without bound.
  if (operands_.size() >= most) return ClearOperands();
  Operand operand{lexer.GetToken()};
  if (operand.token == PDFToken::Integer) {
    operand.number = static_cast<double>(lexer.GetInteger());
  } else if (operand.token == PDFToken::Real) {
    operand.number = lexer.GetRealValue();
  } else if (operand.token == PDFToken::Name || operand.token == PDFToken::String) {
    operand.text = lexer.GetText();
    const auto* const begin = reinterpret_cast<const char*>(content.data());
    // Text that lies in the content is viewed there; what the lexer holds elsewhere is copied,
    // since a later token may overwrite it. std::less orders even pointers into different buffers,
    // which the plain operators don't promise.
    const bool stays = std::less_equal<>()(begin, operand.text.data()) &&
                       std::less<>()(operand.text.data(), begin + content.size());
    if (!stays) {
      if (text_count_ == texts_.size()) texts_.emplace_back();
      std::string& text = texts_[text_count_++];
      text = operand.text;
      // The operand views the copy, so texts_ must not move its strings when it grows.
      operand.text = text;
    }
  }
  operands_.push_back(operand);
}

void qvContentInterpreter::ClearOperands() {
  operands_.clear();
  // The strings stay in texts_ for reuse, so a view of an old operand's text must not be kept
  // beyond this.
  text_count_ = 0;
}

double qvContentInterpreter::LastNumber() const {
  return operands_.empty() ? 0 : operands_.back().number;
}

std::vector<float> qvContentInterpreter::AllNumbers() const {
  std::vector<float> numbers;
  for (const Operand& operand : operands_) {
    if (operand.token == PDFToken::Integer || operand.token == PDFToken::Real)
      numbers.push_back(static_cast<float>(operand.number));
  }
  return numbers;
}

std::string_view qvContentInterpreter::LastName() const {
  return !operands_.empty() && operands_.back().token == PDFToken::Name ? operands_.back().text
                                                                        : std::string_view();
}

// A group answers true for an operator it knows, so a false from all of them means an unknown one.
// No PDF operator has more than three letters; longer words become 0 and match nothing.
void qvContentInterpreter::Execute(std::string_view text) {
  constexpr std::size_t longest = 3;
  const std::uint32_t word = text.size() <= longest ? Word(text) : 0;
  if (BuildPath(word) || ChangeText(word) || ChangeState(word) || ChangeColor(word)) return;
  if (FinishPath(word) || ShowText(word) || CallOther(word)) {
    work_ += work_between_looks;
    return;
  }
  // In such a section unknown operators pass without a report and start no search for damage.
  if (tolerant_sections_ > 0) return;
  makes_sense_ = is_known_ = false;
  Report(UnknownOperator, text);
}

// ---- Paths -----------------------------------------------------------------------------

qvPointF qvContentInterpreter::ToPage(double x, double y) const {
  // Beyond this nothing can be seen, and sums stay numbers.
  constexpr double farthest = 1e8;
  const auto hold = [=](double value) {
    return static_cast<float>(std::isnan(value) ? 0 : std::clamp(value, -farthest, farthest));
  };
  // With a = 2, c = 0 and e = 10, x = 5 becomes 20.
  const qvMatrix& m = state_.ctm;
  return {hold(m.a * x + m.c * y + m.e), hold(m.b * x + m.d * y + m.f)};
}

// True means that the operator is known, even if its operands don't fit and nothing is added to
// the path.
bool qvContentInterpreter::BuildPath(std::uint32_t word) {
  std::array<double, 2> point;
  std::array<double, 4> four;
  std::array<double, 6> curve;
  switch (word) {
    case Word("m"):
      if (Numbers(point)) path_.MoveTo(ToPage(point[0], point[1]));
      return true;
    case Word("l"):
      if (Numbers(point)) path_.LineTo(ToPage(point[0], point[1]));
      return true;
    case Word("c"):
      if (Numbers(curve)) {
        path_.CurveTo(ToPage(curve[0], curve[1]), ToPage(curve[2], curve[3]),
                      ToPage(curve[4], curve[5]));
      }
      return true;
    case Word("v"):
      // The current point serves as first control point; it is in page space already and must not
      // go through ToPage again.
      if (Numbers(four))
        path_.CurveTo(path_.Current(), ToPage(four[0], four[1]), ToPage(four[2], four[3]));
      return true;
    case Word("y"):
      if (Numbers(four)) {
        const qvPointF end = ToPage(four[2], four[3]);
        path_.CurveTo(ToPage(four[0], four[1]), end, end);
      }
      return true;
    case Word("h"):
      path_.Close();
      return true;
    case Word("re"):
      if (Numbers(four)) {
        // 10 20 30 40 re runs through (10, 20), (40, 20), (40, 60) and (10, 60). Each corner goes
        // through the matrix by itself, so the shape may turn or slant.
        const auto [x, y, width, height] = four;
        path_.MoveTo(ToPage(x, y));
        path_.LineTo(ToPage(x + width, y));
        path_.LineTo(ToPage(x + width, y + height));
        path_.LineTo(ToPage(x, y + height));
        path_.Close();
      }
      return true;
    default:
      return false;
  }
}

bool qvContentInterpreter::FinishPath(std::uint32_t word) {
  switch (word) {
    case Word("n"):
      // Paints nothing, but applies a waiting clip and empties the path.
      PaintPath(FillRule::Winding, false, false);
      return true;
    case Word("s"):
      path_.Close();
      [[fallthrough]];
    case Word("S"):
      PaintPath(FillRule::Winding, false, true);
      return true;
    case Word("f"):
    case Word("F"):
      PaintPath(FillRule::Winding, true, false);
      return true;
    case Word("f*"):
      PaintPath(FillRule::EvenOdd, true, false);
      return true;
    case Word("b"):
      path_.Close();
      [[fallthrough]];
    case Word("B"):
      PaintPath(FillRule::Winding, true, true);
      return true;
    case Word("b*"):
      path_.Close();
      [[fallthrough]];
    case Word("B*"):
      PaintPath(FillRule::EvenOdd, true, true);
      return true;
    case Word("W"):
    case Word("W*"):
      // Just noted here: the clip takes effect in PaintPath, after the painting. It has a rule of
      // its own, so W* f fills by winding and clips by even-odd.
      clips_ = true;
      clip_rule_ = word == Word("W") ? FillRule::Winding : FillRule::EvenOdd;
      return true;
    default:
      return false;
  }
}

// A path counts in the space in which it is painted, should that change on the way.
void qvContentInterpreter::MovePath(const qvMatrix& ctm) {
  // Has to be called while state_ still holds the old matrix. A point at 5 under a scale of 2 is
  // stored as 10; for a new scale of 3 it goes back to 5 and on to 15. Without an inverse the path
  // stays as it is.
  if (path_.IsEmpty() || state_.ctm == ctm) return;
  const auto to_user = state_.ctm.Inverse();
  if (!to_user) return;
  const qvPathRef path = path_.Finish();
  work_ += path->Points().size();
  path_.Append(*path, to_user->Then(ctm));
}

void qvContentInterpreter::PaintPath(FillRule rule, bool fills, bool strokes) {
  // Taken first, so a W without a path doesn't wait for the next one.
  const bool clips = std::exchange(clips_, false);
  if (path_.IsEmpty()) return;
  const qvPathRef path = path_.Finish();
  if ((fills || strokes) && !IsHidden()) {
    // A stroke with a brush isn't drawn as a line: its shape becomes a mask through which the
    // brush paints, on top of the fill drawn before.
    const bool is_line = strokes && !state_.stroke.fill.brush;
    if (fills || is_line) target_.DrawPath(state_, path, rule, fills, is_line);
    if (strokes && !is_line) {
      FillShape(state_.stroke.fill, state_.transparency.stroke_alpha,
                qvMakeRef<qvLineMask>(path, state_.GetPen()));
    }
  }
  // The clip applies to what follows, not to this path, and holds even where the layer is hidden.
  if (clips) NarrowClip(path, clip_rule_);
}

void qvContentInterpreter::NarrowClip(const qvPathRef& path, FillRule rule) {
  // The count is part of the state, so Q takes it back along with the clip. Beyond the limit the
  // clip is no longer narrowed.
  constexpr std::uint32_t most = 10'000;
  if (state_.clip_parts >= most) return Report(TooMuch, "W");
  ++state_.clip_parts;
  state_.clip = qvClip::Path(state_.clip, path, rule);
}

// ---- State -----------------------------------------------------------------------------

void qvContentInterpreter::Save() {
  // States beyond 4096 are only counted, so that the Q operators still match: after 4098 q the
  // first two Q just count down and the third restores the state saved by the 4096th q.
  constexpr std::size_t deepest = 4096;
  if (saved_.size() < deepest) {
    saved_.push_back(state_);
  } else {
    ++lost_saves_;
    Report(TooMuch, "q");
  }
}

void qvContentInterpreter::Restore() {
  if (lost_saves_ > 0) {
    --lost_saves_;
  } else if (saved_.empty()) {
    Report(Unbalanced, "Q");
  } else {
    // The path outlives the Q, so it is converted while state_ still has the inner matrix.
    MovePath(saved_.back().ctm);
    state_ = std::move(saved_.back());
    saved_.pop_back();
  }
}

bool qvContentInterpreter::ChangeState(std::uint32_t word) {
  std::array<double, 6> matrix;
  const double number = LastNumber();
  switch (word) {
    case Word("q"):
      Save();
      return true;
    case Word("Q"):
      Restore();
      return true;
    case Word("cm"):
      if (Numbers(matrix)) {
        const auto [a, b, c, d, e, f] = matrix;
        // The new matrix applies first, then the old one: after a scale by 2, a shift by 5 takes x
        // = 1 to 6 and then to 12.
        const qvMatrix ctm = qvMatrix{a, b, c, d, e, f}.Then(state_.ctm);
        MovePath(ctm);
        state_.ctm = ctm;
      }
      return true;
    case Word("w"):
      state_.line_width = static_cast<float>(std::fabs(number));
      return true;
    case Word("J"):
      if (number >= 0 && number <= 2) state_.line_cap = static_cast<LineCap>(number);
      return true;
    case Word("j"):
      if (number >= 0 && number <= 2) state_.line_join = static_cast<LineJoin>(number);
      return true;
    case Word("M"):
      state_.miter_limit = static_cast<float>(number);
      return true;
    case Word("d"):
      // [3 5] 0 d arrives as 3, 5, 0, and the last number is the phase. With no number at all the
      // dashes stay as they are, while [] 0 d clears them.
      if (std::vector<float> dashes = AllNumbers(); !dashes.empty()) {
        const float phase = dashes.back();
        dashes.pop_back();
        SetDashes(std::move(dashes), phase);
      }
      return true;
    case Word("gs"):
      if (const auto* extended = Find<qvPDFExtGState>(LastName(), ResourceType::ExtGState)) {
        ApplyExtendedState(*extended);
      } else {
        Report(MissingResource, LastName());
      }
      return true;
    case Word("ri"):  // rendering intent and flatness: the devices know best
    case Word("i"):
      return true;
    default:
      return false;
  }
}

// Each line that is drawn gets its own.
constexpr std::size_t most_dashes = 256;

void qvContentInterpreter::SetDashes(std::vector<float> lengths, float phase) {
  // Saved states share the list by pointer instead of copying it; null stands for a line without
  // dashes.
  if (lengths.size() > most_dashes) {
    lengths.resize(most_dashes);
    Report(TooMuch, "d");
  }
  state_.dash_phase = phase;
  state_.dashes =
      lengths.empty() ? nullptr : std::make_shared<const std::vector<float>>(std::move(lengths));
}

void qvContentInterpreter::ApplyExtendedState(const qvPDFExtGState& extended) {
  // Keys that the dictionary lacks leave the state as it is.
  const auto has = [&](std::string_view key) { return extended.GetKeyState(key); };
  if (has("LW")) state_.line_width = static_cast<float>(std::fabs(extended.LW));
  if (has("LC") && extended.LC >= 0 && extended.LC <= 2)
    state_.line_cap = static_cast<LineCap>(extended.LC);
  if (has("LJ") && extended.LJ >= 0 && extended.LJ <= 2)
    state_.line_join = static_cast<LineJoin>(extended.LJ);
  if (has("ML")) state_.miter_limit = static_cast<float>(extended.ML);
  if (has("D") && extended.D.GetCount() == 2 && extended.D[0].GetArray()) {
    const CVariantArray& lengths = *extended.D[0].GetArray();
    std::vector<float> dashes;
    // One more than allowed is read, so SetDashes sees that the list is too long and reports it.
    for (std::size_t i = 0; i < std::min(lengths.GetCount(), most_dashes + 1); ++i)
      dashes.push_back(lengths.GetFloat(i));
    SetDashes(std::move(dashes), extended.D.GetFloat(1));
  }
  if (has("Font") && extended.Font.GetCount() == 2 && extended.GetSource()) {
    const auto font = extended.GetSource()->Load<qvPDFFont>(extended.Font[0].GetNumber(), "Font");
    // A font that can't be loaded leaves the old one in place, but the size still changes.
    if (font) state_.font = font;
    state_.font_size = extended.Font.GetFloat(1);
  }

  qvTransparency& transparency = state_.transparency;
  if (has("CA")) transparency.stroke_alpha = std::clamp(static_cast<float>(extended.CA), 0.f, 1.f);
  if (has("ca")) transparency.fill_alpha = std::clamp(static_cast<float>(extended.ca), 0.f, 1.f);
  if (has("BM")) transparency.blend_mode = extended.GetBlendMode();
  if (has("AIS")) transparency.alpha_is_shape = extended.AIS;
  if (auto transfer = extended.GetTransfer()) transparency.transfer = std::move(*transfer);
  if (has("SMask")) {
    qvPDFMask* const mask = extended.GetSoftMask();
    // The mask is tied to the matrix in force now, not to that of later drawing. A key that yields
    // no mask takes away the former one.
    transparency.soft_mask = mask ? qvMakeSoftMask(context_, *mask, state_.ctm) : nullptr;
  }
}

// ---- Colours ---------------------------------------------------------------------------

bool qvContentInterpreter::ChangeColor(std::uint32_t word) {
  using enum qvPDFColorSpace::Family;
  switch (word) {
    case Word("g"):
      SetDeviceColor(state_.fill, DeviceGray, 1);
      return true;
    case Word("G"):
      SetDeviceColor(state_.stroke, DeviceGray, 1);
      return true;
    case Word("rg"):
      SetDeviceColor(state_.fill, DeviceRGB, 3);
      return true;
    case Word("RG"):
      SetDeviceColor(state_.stroke, DeviceRGB, 3);
      return true;
    case Word("k"):
      SetDeviceColor(state_.fill, DeviceCMYK, 4);
      return true;
    case Word("K"):
      SetDeviceColor(state_.stroke, DeviceCMYK, 4);
      return true;
    case Word("cs"):
      SetColorSpace(state_.fill);
      return true;
    case Word("CS"):
      SetColorSpace(state_.stroke);
      return true;
    case Word("sc"):
    case Word("scn"):
      SetColor(state_.fill);
      return true;
    case Word("SC"):
    case Word("SCN"):
      SetColor(state_.stroke);
      return true;
    default:
      return false;
  }
}

void qvContentInterpreter::SetDeviceColor(qvContentPaint& paint, qvPDFColorSpace::Family family,
                                          std::size_t count) {
  std::vector<float> components = AllNumbers();
  // Judged before keeps_colors_ is asked, so that damage shows up even where colours are fixed.
  // Surplus numbers are cut: 0.1 0.2 0.3 0.4 rg keeps the first three.
  makes_sense_ = components.size() >= count;
  if (keeps_colors_ || !makes_sense_) return;
  components.resize(count);
  paint.space = qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(family));
  SetComponents(paint, std::move(components));
}

void qvContentInterpreter::SetColorSpace(qvContentPaint& paint) {
  if (keeps_colors_) return;
  const std::string_view name = LastName();
  qvRef<qvPDFColorSpace> space(Find<qvPDFColorSpace>(name, ResourceType::ColorSpace));
  if (!space) space = qvPDFColorSpace::Find(qvVariant::Name(name), nullptr);
  if (!space) return Report(MissingResource, name);
  paint.space = std::move(space);
  if (paint.space->GetFamily() == qvPDFColorSpace::Family::Pattern) {
    // Nothing is painted until scn names a pattern.
    paint.fill = qvFill::None();
    paint.color = nullptr;
    return;
  }
  SetComponents(paint, paint.space->GetInitialColor());
}

void qvContentInterpreter::SetColor(qvContentPaint& paint) {
  if (keeps_colors_) return;
  // A name as last operand means a pattern; colour components may stand before it.
  if (!LastName().empty()) return SetPattern(paint);
  SetComponents(paint, AllNumbers());
}

void qvContentInterpreter::SetComponents(qvContentPaint& paint, std::vector<float> components) {
  const qvPDFColorSpace& space =
      paint.space ? *paint.space : qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceGray);
  constexpr std::size_t work_of_a_color = 64;  // it may take a program
  work_ += work_of_a_color;
  const COLORREF color = space.ToColorRef(components);
  // The former fill and colour stay when the numbers give no colour.
  if (color == qvNoColor) return Report(BadOperands, "sc");
  paint.fill = space.PaintsNothing() ? qvFill::None() : qvFill::Solid(color);
  // Keeps the components and their space next to the converted colour. ToColorRef has to come
  // before, as the components are moved away here.
  paint.color = std::make_shared<const qvDocumentColor>(qvDocumentColor{
      qvRef<qvPDFColorSpace>(const_cast<qvPDFColorSpace*>(&space)), std::move(components)});
}

void qvContentInterpreter::SetPattern(qvContentPaint& paint) {
  auto* const pattern = Find<qvPDFPattern>(LastName(), ResourceType::Pattern);
  if (!pattern) return Report(MissingResource, LastName());
  // A pattern that takes its colour from outside gets it from the numbers before its name, read in
  // the base of the pattern space. Where they give no colour, 0 is used, which is black.
  COLORREF color = 0;
  if (pattern->TakesFillColor() && paint.space && paint.space->GetBase())
    color = paint.space->GetBase()->ToColorRef(AllNumbers());
  paint.fill = qvMakePatternFill(context_, *pattern, base_, color == qvNoColor ? 0 : color);
  paint.color = nullptr;
}
