/*
 * Rewrites a content stream as a list of edits, each of which puts a range of newly written bytes
 * in place of a range of old ones. The interpreter hands over the operators after they took
 * effect, so its state is the one behind the operator, while members such as the text matrix here
 * still tell what was before. Cuts and insertions are taken from the front of ascending lists as
 * the operators pass. All that is new gathers in one stream, also what the device draws. At the
 * end the edits are sorted and merged with the old bytes, and idle operators are taken out.
 */
#include "report/content/writing/content_splicer.h"

#include "platform/page_work.h"

#include <algorithm>
#include <cmath>

// Counts what is open while it reads. Operands behind the last operator, or a path that was just
// being built, make it false at the end; a Q without its q does so at once, even if a later q
// would even the sum.
bool qvIsBalancedContent(ByteView content) {
  qvContentLexer lexer(content);
  std::int64_t states = 0;
  std::int64_t marks = 0;
  bool in_text = false;
  bool is_complete = true;
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    is_complete = token == PDFToken::EndOfImage;
    if (token != PDFToken::Keyword) continue;
    const qvContentOperator op{lexer.GetText()};
    is_complete = op.GetKind() != qvContentOperator::Kind::BuildsPath;
    states += (op.name == "q") - (op.name == "Q");
    marks += (op.name == "BMC" || op.name == "BDC") - (op.name == "EMC" && marks > 0);
    in_text = op.name == "BT" || (in_text && op.name != "ET");
    if (states < 0) return false;
  }
  return is_complete && states == 0 && marks == 0 && !in_text;
}

static std::string Repeated(std::string_view text, std::size_t count) {
  std::string all;
  while (count-- > 0)
    all += text;
  return all;
}

qvContentSplicer::qvContentSplicer(qvContentContextRef context, ByteView content,
                                   const qvResourceMap& resources, const qvContentState& start,
                                   qvResourceMap& names, int page_height)
    : context_(std::move(context)),
      content_(content),
      start_(start),
      interpreter_(context_, *this, resources, start),
      dc_(added_, page_height, names),
      replay_(start.ctm) {
  interpreter_.ShowAllLayers();
  dc_.SetDefaultSpace(start.ctm);
}

std::optional<Bytes> qvContentSplicer::Splice(std::span<const std::size_t> cuts,
                                              std::span<const Insertion> insertions) {
  cuts_ = cuts;
  insertions_ = insertions;
  // This q saves the start state around everything, which is why Insert and Finish write one Q
  // more than the depth of the content says.
  Replace({0, 0}, "q\n");
  InsertWhatIsDue(0);
  interpreter_.Run(content_, [this](const qvContentOperator& op) { Follow(op); });
  if (is_too_long_ || !interpreter_.IsComplete() || qvPageWork::IsOver()) return std::nullopt;
  Finish();
  Bytes result = Assemble();
  DropIdleOperators(result);
  return result;
}

Bytes qvContentSplicer::Append(const Insertion& insertion) {
  if (!content_.empty()) added_.Write("\nQ\n");
  Draw(insertion, start_, nullptr);
  return TakeAdded();
}

// ---- Following the content -------------------------------------------------------------

void qvContentSplicer::Follow(const qvContentOperator& op) {
  if (op.name.empty()) {  // damaged, and read as sound once it is written anew
    path_.push_back({op.start, op.end});
    // A path that was begun goes with the damage, and path_ must be empty again, or
    // InsertWhatIsDue would hold back what follows.
    for (const Range piece : std::exchange(path_, {}))
      Replace(piece, "\n");
    path_clips_ = false;
    position_ = op.end;
    constexpr std::string_view line =
        "Warning: Left out what damaged data holds on pages that were changed\r\n";
    if (qvPDFDocument* const document = context_->GetDocument()) {
      std::string& log = document->GetSaveSettings().log;
      if (log.find(line) == log.npos) log += line;
    }
    return;
  }
  // Only the front is compared, so a cut that is no operator's end would block all behind it.
  const bool is_cut = !cuts_.empty() && cuts_.front() == op.end;
  if (is_cut) cuts_ = cuts_.subspan(1);
  const qvContentOperator::Kind kind = op.GetKind();
  if (kind == qvContentOperator::Kind::Other || kind == qvContentOperator::Kind::ShowsText) {
    if (kind == qvContentOperator::Kind::ShowsText) {
      const TextRenderMode mode = interpreter_.GetState().text_mode;
      if (qvClipsToText(mode))
        is_cut ? void(has_cut_clip_ = true)
               : clipping_texts_.push_back({{op.start, op.end}, static_cast<int>(mode)});
      if (is_cut) CutText(op);
    } else if (is_cut) {
      Replace({op.start, op.end}, "\n");
    }
    FollowLine(op);
    // Comes before the replay follows, as it asks for the depth that was there before a Q.
    FollowNesting(op, is_cut);
    replay_.Follow(op.name, BytesOf({op.start, op.end}), interpreter_.GetState());
    // Renewed last: CutText and FollowNesting above need the text matrix and the clip as they were
    // before the operator. The way from the old matrix to the new one is what a cut text must
    // still advance.
    text_matrix_ = interpreter_.GetTextMatrix();
    text_clips_ = interpreter_.HasTextClip();
  } else {
    FollowPath(op, is_cut);
  }
  position_ = op.end;
  InsertWhatIsDue(op.end);
}

void qvContentSplicer::FollowPath(const qvContentOperator& op, bool is_cut) {
  if (op.GetKind() != qvContentOperator::Kind::EndsPath) {
    path_clips_ |= op.GetKind() == qvContentOperator::Kind::ClipsToPath;
    // Other operators may stand in between.
    if (path_.empty() || path_.back().end != op.start) path_.push_back({op.start, op.start});
    path_.back().end = op.end;
    return;
  }
  // A path that also clips must live on when its painting is cut: the painting operator becomes n
  // and the path stays. Without a clip, its pieces and the operator all go.
  if (path_clips_) {
    std::string operators;
    for (const Range piece : path_)
      operators.append(BytesOf(piece)).append("\n");
    replay_.AddClip(operators + "n", interpreter_.GetState().ctm);
    last_clip_ = op.end;
  } else if (is_cut) {
    for (const Range piece : path_)
      Replace(piece, "\n");
  }
  if (is_cut) Replace({op.start, op.end}, path_clips_ ? "\nn\n" : "\n");
  path_.clear();
  path_clips_ = false;
}

void qvContentSplicer::FollowNesting(const qvContentOperator& op, bool is_cut) {
  const Range bytes{op.start, op.end};
  if (op.name == "Q" && replay_.GetDepth() == 0) {
    Replace(bytes, "\n");  // it would find the state that is saved around it all
  } else if (op.name == "BT" || op.name == "ET") {
    in_text_ = op.name == "BT";
    if (!in_text_ && text_clips_) EndTextClip(op.end);
  } else if (op.name == "BMC" || op.name == "BDC") {
    qvPDFLexer operands(BytesOf(bytes));
    const bool is_layer = operands.NextToken() == PDFToken::Name && operands.GetText() == "OC";
    // If a later insertion parts this text object, the mark will have to begin outside of it. How
    // to open the text again is noted now, as the moves and matrices that lead here will have
    // changed by then.
    const bool may_be_lifted = in_text_ && !is_cut && !insertions_.empty();
    marks_.push_back({bytes, is_layer, is_cut, may_be_lifted ? ReopenText() : std::string()});
  } else if (op.name == "EMC" && !marks_.empty()) {
    if (marks_.back().is_cut) {
      Replace(bytes, "\n");
    } else if (marks_.back().is_lifted && in_text_ && !text_clips_) {
      // The lifted mark began between two text objects, so it has to end between two as well.
      Replace(bytes, "\nET\nEMC\n" + ReopenText());
    }
    marks_.pop_back();
  }
}

// ---- Text ------------------------------------------------------------------------------

// What moves the place of the next character, and not the line's beginning. Only a font leads
// there, and only in the direction in which it writes.
std::string qvContentSplicer::Advance(const qvMatrix& from, const qvMatrix& to) const {
  const qvContentState& state = interpreter_.GetState();
  const auto back = from.Inverse();
  if (!back || !state.font || from == to) return {};
  // The new place as seen from the old one. At size 10 and scale 1, a way.e of 5 is half an em and
  // gives -500 for TJ, which counts in thousandths of an em and moves back for positive numbers.
  const qvMatrix way = to.Then(*back);
  const auto distance = [&](bool is_upright, double font_size) {
    const double ems =
        is_upright ? way.f / font_size : way.e / (font_size * state.horizontal_scale);
    return std::isfinite(ems) ? '[' + qvExactOperator({-1000 * ems}, "] TJ") : std::string();
  };
  const bool is_upright = state.font->IsUpright();
  const LineFont& other = line_fonts_[!is_upright];
  // The bytes of this Tf bring the font back after the other one has moved across. That works only
  // if it still names the font and size in force, which can change without a Tf, as by a Q.
  const LineFont& present = line_fonts_[is_upright];
  std::string across;
  // What is less comes from the numbers.
  if (std::fabs(is_upright ? way.e : way.f) > 1e-4 * std::fabs(state.font_size) && other.font &&
      present.font == state.font && present.size == state.font_size)
    across = other.operators + distance(!is_upright, other.size) + present.operators;
  return across + distance(is_upright, state.font_size);
}

void qvContentSplicer::FollowLine(const qvContentOperator& op) {
  const std::string_view bytes = BytesOf({op.start, op.end});
  if (op.name == "BT") {
    line_moves_.clear();
  } else if (op.name == "Tm") {
    line_moves_.assign(bytes).append("\n");
  } else if (op.name == "Td" || op.name == "TD") {
    // TD also sets the leading, which the state has already; as Td it only moves the line.
    line_moves_.append(bytes.substr(0, bytes.size() - op.name.size())).append("Td\n");
  } else if (op.name == "T*" || op.name == "'" || op.name == "\"") {
    // The leading may change later, so the step is written with the present number: after 12 TL, a
    // T* becomes a Td by 0 and -12.
    line_moves_ += qvExactOperator({0, -interpreter_.GetState().leading}, "Td");
  } else if (const qvContentState& state = interpreter_.GetState(); op.name == "Tf" && state.font) {
    line_fonts_[state.font->IsUpright()] = {state.font, state.font_size, std::string(bytes) + "\n"};
  }
}

std::string qvContentSplicer::ReopenText() {
  const qvMatrix& line = interpreter_.GetLineMatrix();
  constexpr std::size_t most_repeated = 1 << 17;
  // Counts over the whole content, as a text object with many moves may be opened again and again.
  // With 20,000 bytes of moves, six times make 120,000 and pass; the seventh makes 140,000, more
  // than 131,072, and from then on a single Tm stands for the moves.
  repeated_moves_ += line_moves_.size();
  const std::string moves =
      repeated_moves_ <= most_repeated
          ? line_moves_
          : qvExactOperator({line.a, line.b, line.c, line.d, line.e, line.f}, "Tm");
  return "BT\n" + moves + Advance(line, interpreter_.GetTextMatrix());
}

// The outlines of a text that was cut still clip what follows: then a path takes the place of all
// glyphs that do.
void qvContentSplicer::EndTextClip(std::size_t end) {
  const std::string clip = replay_.AddClipOf(interpreter_.GetState());
  last_clip_ = end;
  const std::vector<ClippingText> kept = std::exchange(clipping_texts_, {});
  if (!std::exchange(has_cut_clip_, false)) return;
  for (const auto& [bytes, mode] : kept) {
    // Modes that clip lie four above those that paint alike without it: mode 5, stroke and clip,
    // is shown as 1, and 5 is set again behind it for what follows.
    constexpr int first_that_clips = static_cast<int>(TextRenderMode::FillAndClip);
    Replace({bytes.start, bytes.start},
            '\n' + qvExactOperator({double(mode - first_that_clips)}, "Tr"));
    Replace({bytes.end, bytes.end}, '\n' + qvExactOperator({double(mode)}, "Tr"));
  }
  Replace({end, end}, '\n' + clip + '\n');
}

void qvContentSplicer::CutText(const qvContentOperator& op) {
  const qvContentState& state = interpreter_.GetState();
  std::string text = "\n";
  if (op.name == "\"") {
    text += qvExactOperator({state.word_spacing}, "Tw");
    text += qvExactOperator({state.character_spacing}, "Tc");
  }
  // The operators ' and " go to the next line first, so the way is counted from the line's
  // beginning; Tj and TJ go on from where the last text ended.
  const bool begins_line = op.name.size() == 1;
  if (begins_line) text += "T*\n";
  text += Advance(begins_line ? interpreter_.GetLineMatrix() : text_matrix_,
                  interpreter_.GetTextMatrix());
  Replace({op.start, op.end}, text);
}

// Marked content and text objects must nest, so marks that began inside of a text object that is
// now parted get text objects of their own.
void qvContentSplicer::LiftMarks() {
  for (Mark& mark : marks_) {
    if (mark.reopen_text.empty() || std::exchange(mark.is_lifted, true)) continue;
    Replace({mark.bytes.start, mark.bytes.start}, "\nET\n");
    Replace({mark.bytes.end, mark.bytes.end}, "\n" + mark.reopen_text);
  }
}

// ---- Insertions ------------------------------------------------------------------------

void qvContentSplicer::InsertWhatIsDue(std::size_t position) {
  // Parting a text object that clips would make two clips of one.
  if (!path_.empty() || text_clips_) return;
  // Before latest, an insertion waits for a place behind earliest with no mark and no text object
  // open. From latest on it goes in whatever is open, and Insert closes and reopens what is in its
  // way.
  for (; !insertions_.empty() && !is_too_long_; insertions_ = insertions_.subspan(1)) {
    const Insertion& next = insertions_.front();
    const bool is_good_place = position >= next.earliest && marks_.empty() && !in_text_;
    if (!is_good_place && position < next.latest) return;
    if (WaitsForEnd(position)) return;
    Insert(next, position);
    waits_since_ = at_end;
    qvPDFDocument* const document = context_->GetDocument();
    is_too_long_ = document && !document->GetLimits().Allows(GetAddedLength());
  }
}

// Where a text object or a saved state is just about to end, an insertion comes behind that: else
// each round of editing would be nested in the one before.
bool qvContentSplicer::WaitsForEnd(std::size_t position) {
  if (position == last_clip_) return false;
  qvPDFLexer lexer(content_.subspan(position));
  lexer.NextToken();
  const bool ends = in_text_ ? lexer.IsKeyword("ET") : lexer.IsKeyword("Q");
  if (!ends || (!in_text_ && replay_.GetDepth() == 0)) return false;
  // Only the first place is noted: across several Q in a row the wait goes on, and Insert compares
  // with the clip parts of that first place.
  if (waits_since_ == at_end) {
    waits_since_ = position;
    clip_parts_then_ = interpreter_.GetState().clip_parts;
  }
  return true;
}

void qvContentSplicer::Insert(const Insertion& insertion, std::size_t position) {
  // Must come before start is taken: the edits of LiftMarks add bytes of their own, while that of
  // the insertion covers one unbroken range.
  if (in_text_) LiftMarks();
  const qvContentState& state = interpreter_.GetState();
  const std::size_t due = waits_since_ == at_end ? position : waits_since_;
  const bool keeps_clip = insertion.clip && due == insertion.earliest && position != last_clip_;
  qvClipRef clip = insertion.clip;
  // Each Q that was waited for may have widened the clip. With 3 parts when the insertion was due
  // and 1 now, its clip goes up two parents to the one in force.
  for (std::uint32_t parts = clip_parts_then_; clip && due != position && parts > state.clip_parts;
       --parts)
    clip = clip->GetParent();
  const bool keeps_state = (!state.clip || keeps_clip) && state.ctm.Inverse();
  // Marks close from the inside, so to leave the outermost layer all marks within it must close
  // too. They are written again behind the insertion with their own bytes.
  const auto first_left =
      insertion.stays_in_layers ? marks_.end() : std::ranges::find_if(marks_, &Mark::is_layer);
  const std::span<const Mark> left(first_left, marks_.end());

  const std::size_t start = GetAddedLength();
  added_.Write(in_text_ ? "\nET\n" : "\n");
  added_.Write(Repeated("EMC\n", left.size()));
  if (keeps_state) {
    Draw(insertion, state, state.clip ? clip : nullptr);
  } else {
    // Under a clip that the insertion doesn't share, or a matrix without an inverse, it is drawn
    // in the start state: all that was saved is restored, and afterwards the replay builds the
    // state again.
    added_.Write(Repeated("Q\n", replay_.GetDepth() + 1));
    Draw(insertion, start_, nullptr);
    added_.Write("q\n" + replay_.GetOperators());
  }
  for (const Mark& mark : left)
    added_.Write(std::string(BytesOf(mark.bytes)) + "\n");
  if (in_text_) added_.Write(ReopenText());
  edits_.push_back({{position, position}, {start, GetAddedLength()}});
}

void qvContentSplicer::Draw(const Insertion& insertion, const qvContentState& state,
                            const qvClipRef& clip) {
  dc_.BeginInsertion({.ctm = state.ctm,
                      .clip = clip,
                      .transparency = state.transparency,
                      .distorts_text = state.horizontal_scale != 1 || state.rise != 0});
  insertion.draw(dc_);
  dc_.EndInsertion();
}

// Closes what the content left open. Operands without an operator would go to the next one.
void qvContentSplicer::Finish() {
  const std::size_t start = GetAddedLength();
  added_.Write(path_.empty() ? "\n" : "\nn\n");
  if (in_text_) added_.Write("ET\n");
  added_.Write(Repeated("EMC\n", marks_.size()));
  added_.Write(Repeated("Q\n", replay_.GetDepth() + 1));
  for (const Insertion& insertion : insertions_)
    Draw(insertion, start_, nullptr);
  // Takes out the operands behind the last operator, and reaches to the end of the content, so
  // Assemble has nothing left to copy behind it.
  edits_.push_back({{position_, content_.size()}, {start, GetAddedLength()}});
}

// ---- Bytes -----------------------------------------------------------------------------

std::string_view qvContentSplicer::BytesOf(Range range) const {
  return {reinterpret_cast<const char*>(content_.data()) + range.start, range.end - range.start};
}

std::size_t qvContentSplicer::GetAddedLength() {
  return static_cast<std::size_t>(added_.GetStream().GetPos());
}

void qvContentSplicer::Replace(Range range, std::string_view text) {
  const std::size_t start = GetAddedLength();
  added_.Write(text);
  edits_.push_back({range, {start, start + text.size()}});
}

Bytes qvContentSplicer::TakeAdded() {
  // Read first, as Rewind moves the position that the length is taken from.
  const std::size_t length = GetAddedLength();
  added_.Rewind(StreamAccess::Read);
  return added_.GetStream().ReadAll(length);
}

Bytes qvContentSplicer::Assemble() {
  const Bytes added = TakeAdded();
  // At the same start, edits that only add come before one that removes bytes there, and equal
  // ones stay in the order they were made. Removed ranges must not overlap, as the copying below
  // only goes forward.
  std::ranges::stable_sort(
      edits_, {}, [](const Edit& edit) { return std::pair(edit.removed.start, edit.removed.end); });
  Bytes result;
  result.reserve(content_.size() + added.size());
  std::size_t copied = 0;
  for (Edit& edit : edits_) {
    result.insert(result.end(), content_.data() + copied, content_.data() + edit.removed.start);
    edit.written = result.size();
    result.insert(result.end(), added.data() + edit.added.start, added.data() + edit.added.end);
    copied = edit.removed.end;
  }
  // As FindAdded looks for them.
  std::ranges::sort(edits_, {}, [](const Edit& edit) { return edit.added.start; });
  return result;
}

std::size_t qvContentSplicer::FindAdded(std::size_t added) const {
  const auto next = std::ranges::upper_bound(edits_, added, {},
                                             [](const Edit& edit) { return edit.added.start; });
  if (next == edits_.begin()) return added;
  const Edit& edit = *std::prev(next);
  const std::size_t place = edit.written + added - edit.added.start;
  // Its distance to the last piece that was taken out before it stays.
  const auto piece = std::ranges::upper_bound(dropped_, place, {}, &Dropped::start);
  if (piece == dropped_.begin()) return place;
  const Dropped& last = *std::prev(piece);
  // With bytes 10 to 20 dropped, byte 25 is found at 10 + 5 = 15, and byte 14, which is gone, at
  // 10.
  return last.place + (place > last.end ? place - last.end : 0);
}

void qvContentSplicer::DropIdleOperators(Bytes& content) {
  std::size_t kept = 0;  // bytes that stand in their new place
  std::size_t read = 0;
  const auto keep_up_to = [&](std::size_t end) {
    // Moves within one buffer, which works because the ranges ascend and kept never passes read.
    // Of 30 bytes with 10 to 20 idle, the last ten go to 10 and kept ends at 20.
    std::copy(content.begin() + static_cast<std::ptrdiff_t>(read),
              content.begin() + static_cast<std::ptrdiff_t>(end),
              content.begin() + static_cast<std::ptrdiff_t>(kept));
    kept += end - read;
  };
  for (const Range& idle : qvFindIdleOperators(content)) {
    keep_up_to(idle.start);
    dropped_.push_back({idle.start, idle.end, kept});
    read = idle.end;
  }
  keep_up_to(content.size());
  content.resize(kept);
}
