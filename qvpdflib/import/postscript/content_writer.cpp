/*
 * Turns each record into PDF operators: Write picks the Draw overload for its type, which settles
 * the clip first, then the colour, pen and text mode it needs, and then writes the shape, image or
 * glyphs. now_ mirrors the graphics state that the written operators leave behind, and levels_
 * keeps a copy for each "q" opened for a clip, so setters can skip what is already in force. A TJ
 * array and a text object may stay open from one record to the next, so operators that can't stand
 * inside them need EndRun or EndText first. Finish closes whatever is still open.
 */
#include "import/postscript/content_writer.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

// What rounding leaves of a 0 isn't written, and no reader takes more than the bounds.
double WritableNumber(double value) {
  // A NaN fails the comparison and becomes 0 too. 0.00004 gives 0, and 3e12 gives 1e9.
  return std::fabs(value) >= 0.00005 ? std::clamp(value, -1e9, 1e9) : 0;
}

// Circles stay circles.
bool KeepsAngles(const qvMatrix& m) {
  // A turn with even scaling has a = d and b = -c, a mirrored one a = -d and b = c, so one of the
  // two sums is near 0. [2 0 0 -2] gives 4 and 0 and passes; [2 0 0 1] gives 1 and 3 and fails.
  const double tolerance = 1e-5 * (std::fabs(m.a) + std::fabs(m.b));
  return std::min(std::fabs(m.a - m.d) + std::fabs(m.b + m.c),
                  std::fabs(m.a + m.d) + std::fabs(m.b - m.c)) <= tolerance;
}

// A ten-thousandth of a point is seen nowhere, and there may be thousands of small masks.
qvMatrix RoundedPlace(const qvMatrix& m) {
  const auto round = [](double value) { return std::round(value * 1e4) / 1e4; };
  return {round(m.a), round(m.b), round(m.c), round(m.d), round(m.e), round(m.f)};
}

// Null equals only null, so a colour not known yet differs from every real one and gets written.
bool IsSameColor(const psColorRef& a, const psColorRef& b) {
  return a == b ||
         (a && b && a->space == b->space && a->values == b->values && a->pattern == b->pattern);
}

// Leaves out e and f: ContinueRun judges where a glyph stands.
bool IsSameShape(const qvMatrix& a, const qvMatrix& b) {
  return a.a == b.a && a.b == b.b && a.c == b.c && a.d == b.d;
}

int DepthOfClip(const psClipRef& clip) {
  return clip ? clip->depth : 0;
}

}  // namespace

qvPSContentWriter::qvPSContentWriter(qvPSJobResources& resources, const psPattern* cell)
    : resources_(resources), cell_(cell) {}

void qvPSContentWriter::Write(const psOutputRecord& record) {
  // A job that has caught the last VMerror gets no further.
  ChargeContent();
  std::visit([this](const auto& one) { Draw(one); }, record);
  ChargeContent();
}

void qvPSContentWriter::ChargeContent() {
  out_.Flush();
  // The stream doubles its room.
  const auto held = 2 * static_cast<std::uint64_t>(stream_.GetStream().GetLength());
  // Only the growth is charged: 500 bytes and then 600 add 1000 and then 200. charged_ changes
  // after Add, so if Add throws, the next Write tries the same amount again.
  resources_.charge.Add(held - charged_);
  charged_ = held;
}

Bytes qvPSContentWriter::Finish(qvResourceMap& names) {
  // Text has to end before the levels close, as a "Q" can't stand between BT and ET.
  EndText();
  while (!levels_.empty())
    CloseLevel();
  out_.Flush();
  stream_.GetStream().Flush();
  names = std::move(names_);
  return {bytes_->Data().begin(), bytes_->Data().end()};
}

// ---- Paths, images and shadings ----

void qvPSContentWriter::AddPath(const qvPath& path, const qvMatrix& matrix) {
  // Indexed by the value of the verb, so the rows must keep the order of qvPath::Verb. The number
  // says how many points the verb takes from the front of the span.
  constexpr std::pair<std::size_t, std::string_view> operators[] = {
      {1, "m"}, {1, "l"}, {3, "c"}, {0, "h"}};
  std::span<const qvPointF> points = path.Points();
  for (const qvPath::Verb verb : path.Verbs()) {
    const auto [count, name] = operators[static_cast<std::size_t>(verb)];
    for (const qvPointF& own : points.first(count)) {
      const qvPointF point = matrix.Apply(own);
      out_.Number(WritableNumber(point.x)).Number(WritableNumber(point.y));
    }
    out_.Operator(name);
    points = points.subspan(count);
  }
}

void qvPSContentWriter::AddArea(const qvPath& path) {
  // Only a clip can bring an empty path here, and it still needs some path for "W" to work on, or
  // it would not hide everything.
  const std::optional<qvRectF> rect = path.IsEmpty() ? qvRectF() : path.AsRectangle();
  if (!rect) return AddPath(path);
  const double left = WritableNumber(rect->left);
  const double bottom = WritableNumber(rect->top);
  // Of a huge one, six digits of the width don't tell where it ends.
  if (std::max(std::fabs(left), std::fabs(bottom)) >= 10'000) return AddPath(path);
  out_.Number(left).Number(bottom);
  out_.Number(WritableNumber(rect->Width())).Number(WritableNumber(rect->Height())).Operator("re");
}

void qvPSContentWriter::Draw(const psPaintRecord& record) {
  if (record.path->IsEmpty()) return;
  EndText();
  // The clip comes before colour and pen, because closing a level brings back older ones.
  SetClip(record.clip);
  SetColor(record.color, record.is_stroke);
  if (!record.is_stroke) {
    AddArea(*record.path);
    return out_.Operator(record.rule == FillRule::EvenOdd ? "f*" : "f");
  }
  // The pen is round in user space; only its size can be taken out of that.
  const qvMatrix& m = record.ctm;
  const double scale = m.MeanScale();
  SetPen(record.pen, scale);
  const qvMatrix shape{m.a / scale, m.b / scale, m.c / scale, m.d / scale, 0, 0};
  // Where the pen becomes an ellipse, the path goes through the inverse of shape and "cm" undoes
  // that, so only the pen is distorted. If the mean scale of [4 0 0 1] is 2, shape is [2 0 0 0.5],
  // and a pen of width 1 is set to 2 and drawn 4 wide and 1 high. A shape without an inverse gets
  // a round pen.
  const std::optional<qvMatrix> back = KeepsAngles(m) ? std::nullopt : shape.Inverse();
  if (back) out_.Bytes("q " + qvExactConcatenation(shape));
  AddPath(*record.path, back.value_or(qvMatrix()));
  out_.Operator(back ? "S Q" : "S");
}

// Callers must have ended the text. This "q" isn't entered in levels_, which works because nothing
// before its "Q" touches now_.
void qvPSContentWriter::DrawResource(const qvRef<qvPDFResource>& resource, const qvMatrix& matrix,
                                     std::string_view name) {
  const std::string_view id = resources_.Enter(names_, resource);
  out_.Bytes("q " + qvExactConcatenation(matrix));
  out_.Name(id).Word(name).Operator("Q");
}

void qvPSContentWriter::Draw(const psImageRecord& record) {
  if (record.samples->bytes.empty()) return;
  // A mask that can be shown as a glyph leaves the text open, so a row of them can join one run.
  if (const auto letter = resources_.letters.Use(record)) {
    SetClip(record.clip);
    SetColor(record.color, false);
    SetTextMode(false);
    return ShowGlyph(*letter->code, letter->em_to_page, record.letter->origin);
  }
  EndText();
  SetClip(record.clip);
  if (record.is_mask) SetColor(record.color, false);
  // How large the unit of a cell is isn't known here.
  DrawResource(resources_.GetImage(record), cell_ ? record.matrix : RoundedPlace(record.matrix),
               "Do");
}

void qvPSContentWriter::Draw(const psShadingRecord& record) {
  EndText();
  SetClip(record.clip);
  // "sh" paints all that the clip lets through and takes no colour from the state.
  DrawResource(resources_.GetShading(record.shading), record.ctm, "sh");
}

// ---- State ----

void qvPSContentWriter::CloseLevel() {
  out_.Operator("Q");
  now_ = std::move(levels_.back().before);
  levels_.pop_back();
}

// Closes levels and walks outwards from the wanted clip until both meet at a shared one, then
// writes the missing clips from the outside in. From A>B>C to A>D, it closes C and B and adds D.
// Each clip must be deeper than its outer one, and the outermost deeper than 0, or CloseLevel
// could meet an empty stack.
void qvPSContentWriter::SetClip(const psClipRef& clip) {
  constexpr std::size_t most_levels = 20;  // readers have their limits
  const auto in_force = [this] { return levels_.empty() ? nullptr : levels_.back().clip; };
  if (clip == in_force()) return;
  EndText();
  std::vector<const psClipRef*> missing;
  for (const psClipRef* shared = &clip; *shared != in_force();) {
    if (DepthOfClip(*shared) <= DepthOfClip(in_force())) {
      CloseLevel();
    } else {
      missing.push_back(std::exchange(shared, &(*shared)->outer));
    }
  }
  for (const psClipRef* one : missing | std::views::reverse) {
    // Past the limit, clips narrow the last level, which then stands for several. Going from depth
    // 22 back to 21 closes level 20 and writes clips 20 and 21 again.
    if (levels_.size() < most_levels) {
      out_.Operator("q");
      levels_.push_back({nullptr, now_});
    }
    levels_.back().clip = *one;
    AddArea(*(*one)->path);
    out_.Operator((*one)->rule == FillRule::EvenOdd ? "W* n" : "W n");
  }
}

void qvPSContentWriter::SetColor(const psColorRef& wanted, bool of_stroke) {
  psColorRef& in_force = of_stroke ? now_.stroke : now_.fill;
  // The cell of an uncoloured pattern may not set colours; it gets them where the pattern is used.
  if ((cell_ && !cell_->is_colored) || IsSameColor(wanted, in_force)) return;
  EndRun();
  // All that can fail comes before the first operand.
  const psColor color = resources_.MakeWritable(*wanted);
  // Shadings and coloured patterns bring their own colours, so they are written as "/Pattern cs"
  // and a name. An uncoloured pattern needs values and an underlying space as well.
  const bool has_values = !color.pattern || (!color.pattern->shading && !color.pattern->is_colored);
  const qvRef<qvPDFColorSpace> space = !has_values     ? nullptr
                                       : color.pattern ? resources_.GetPatternSpace(color.space)
                                                       : resources_.GetColorSpace(color.space);
  const std::string_view pattern =
      color.pattern ? resources_.Enter(names_, resources_.GetPattern(color.pattern, cell_)) : "";
  const bool is_device = space && space->IsDevice();
  if (!is_device)
    out_.Name(space ? resources_.Enter(names_, space) : "Pattern")
        .Operator(of_stroke ? "CS" : "cs");
  for (const float value : has_values ? std::span(color.values) : std::span<const float>())
    out_.Number(WritableNumber(value));
  if (color.pattern) out_.Name(pattern);

  // The row is the number of components of a device space, or 0 for every other space: three
  // components filled give "rg". No device operator takes two.
  constexpr std::string_view names[][2] = {
      {"scn", "SCN"}, {"g", "G"}, {}, {"rg", "RG"}, {"k", "K"}};
  out_.Operator(names[is_device ? space->GetNumComponents() : 0][of_stroke]);
  in_force = wanted;
}

void qvPSContentWriter::SetPen(const psPen& wanted, double scale) {
  Pen pen{.width = WritableNumber(std::fabs(wanted.width) * scale),
          .miter_limit = std::clamp<double>(wanted.miter_limit, 1, 1e6),
          .cap = wanted.cap <= 2 ? wanted.cap : 0,
          .join = wanted.join <= 2 ? wanted.join : 0};
  if (wanted.dash) {
    for (const float length : wanted.dash->lengths)
      pen.dashes.push_back(WritableNumber(std::fabs(length) * scale));
    // Checked after scaling and rounding, since PDF forbids a dash array of nothing but zeros; the
    // line becomes solid.
    if (std::ranges::all_of(pen.dashes, [](double length) { return length == 0; }))
      pen.dashes.clear();
    if (!pen.dashes.empty()) pen.phase = WritableNumber(wanted.dash->phase * scale);
  }
  // Refers to now_.pen, which therefore must not change before the last comparison. Without an old
  // pen everything is written.
  const std::optional<Pen>& old = now_.pen;
  const auto set = [&](auto Pen::*member, std::string_view name) {
    if (old && *old.*member == pen.*member) return;
    EndRun();
    out_.Number(pen.*member).Operator(name);
  };
  set(&Pen::width, "w");
  set(&Pen::cap, "J");
  set(&Pen::join, "j");
  set(&Pen::miter_limit, "M");
  if (!old || old->dashes != pen.dashes || old->phase != pen.phase) {
    EndRun();
    out_.Bytes("[");
    for (const double length : pen.dashes)
      out_.Number(length);
    out_.Bytes("] ");
    out_.Number(pen.phase).Operator("d");
  }
  now_.pen = std::move(pen);
}

// ---- Text ----

void qvPSContentWriter::Draw(const psGlyphRecord& record) {
  // Glyphs without an area show nothing.
  if (!record.em_to_page.Inverse()) return;
  SetClip(record.clip);
  SetColor(record.color, record.pen.has_value());
  // Pen lengths are in em here: 0.05 at a scale of 12 gives 0.6 points.
  if (record.pen) SetPen(*record.pen, record.em_to_page.MeanScale());
  SetTextMode(record.pen.has_value());
  const bool is_installed = record.program->Describe().face != nullptr;
  for (const psGlyphRecord::Shown& shown : record.glyphs) {
    // The fonts of printers have a blank for what they lack; a reader might find something else.
    if (is_installed && shown.glyph->number == 0) continue;
    ShowGlyph(resources_.fonts.Use(record.program, *shown.glyph, shown.code), record.em_to_page,
              shown.origin);
  }
}

// 1 strokes and 0 fills. The mode belongs to the graphics state, so it outlasts ET and is restored
// by "Q".
void qvPSContentWriter::SetTextMode(bool strokes) {
  if (std::exchange(now_.strokes_text, strokes) == strokes) return;
  EndRun();
  out_.Number(strokes).Operator("Tr");
}

void qvPSContentWriter::ShowGlyph(const qvPSJobFonts::Code& code, const qvMatrix& em_to_page,
                                  qvPointF origin) {
  const bool is_like_run =
      run_ && code.font.get() == now_.font && IsSameShape(run_->em_to_page, em_to_page);
  if (!is_like_run || !ContinueRun(origin)) BeginRun(code, em_to_page, origin);
  // Two-byte codes go high byte first: 0x0141 becomes 01 41.
  if (code.length == 2) run_->bytes += static_cast<char>(code.value >> 8);
  run_->bytes += static_cast<char>(code.value);
  run_->pen += code.width;
}

// False for a glyph that stands on another line, or in another column.
bool qvPSContentWriter::ContinueRun(qvPointF origin) {
  constexpr double unseen = 0.004;  // points
  constexpr double widest_gap = 2;  // em
  const qvMatrix& m = run_->page_to_em;
  // Taken back into the em of the run, x runs along the base line and y is the distance from it.
  // The gap is what lies between the reader's pen and the new glyph.
  const double gap = m.a * origin.x + m.c * origin.y + m.e - run_->pen;
  const double rise = m.b * origin.x + m.d * origin.y + m.f;
  if (std::fabs(rise) * now_.font_size > unseen || gap > widest_gap || gap < -1) return false;
  // The pen goes where a reader's does, so roundings don't add up.
  const double steps = now_.font_size < 20 ? 1000 : 100'000;
  const double step = std::round(gap * steps) / steps;
  // The pen stays where it is, so small gaps left out here add up in the next one until they are
  // worth writing.
  if (step == 0 || std::fabs(gap) * now_.font_size < unseen) return true;
  out_.String(std::exchange(run_->bytes, {}));
  // TJ counts in thousandths of an em and moves backwards for positive numbers. At size 10, a pen
  // at 0.5 and a glyph at 0.53 give -30.
  out_.Number(-1000 * step);
  run_->pen += step;
  return true;
}

void qvPSContentWriter::BeginRun(const qvPSJobFonts::Code& code, const qvMatrix& em_to_page,
                                 qvPointF origin) {
  EndRun();
  qvMatrix m = em_to_page;
  m.e = origin.x;
  m.f = origin.y;
  // The height of the em above its base line, which no slant changes.
  const double height = std::fabs(m.Determinant()) / std::hypot(m.a, m.b);
  const double size = std::clamp(std::round(height * 1000) / 1000, 0.001, 999.0);
  const std::string_view name = resources_.Enter(names_, code.font);
  if (!std::exchange(is_in_text_, true)) out_.Operator("BT");
  // Font and size outlast ET, so a new text object needs no new Tf; the Tm below is needed for
  // every run.
  if (now_.font != code.font.get() || now_.font_size != size)
    out_.Name(name).Number(size).Operator("Tf");
  now_.font = code.font.get();
  now_.font_size = size;
  for (const double value : {m.a / size, m.b / size, m.c / size, m.d / size, m.e, m.f})
    out_.Number(WritableNumber(value));
  out_.Operator("Tm");
  // From here until EndRun, only strings and numbers may be written.
  out_.Bytes("[");
  run_ = Run{m, m.Inverse().value_or(qvMatrix())};
}

void qvPSContentWriter::EndRun() {
  if (!run_) return;
  out_.String(run_->bytes);
  out_.Bytes("] TJ\n");
  run_.reset();
}

void qvPSContentWriter::EndText() {
  EndRun();
  if (std::exchange(is_in_text_, false)) out_.Operator("ET");
}
