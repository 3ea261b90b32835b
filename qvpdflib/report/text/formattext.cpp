/*
 * Lays text of several looks out in a box and answers questions about the result. The constructor
 * measures the characters into running sums, breaks the text into lines and gives each line its
 * origin; drawing, caret places and range rectangles read only that. Two strings share their
 * indexes: text_ decides where lines break, shown_ is measured and drawn. Widths for breaking are
 * cut to whole twips for each part, while places within a line are exact. Fitting the size repeats
 * measuring, breaking and placing, in that order, since each builds on what the step before it
 * left.
 */
#include "report/text/formattext.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dc/qvdc.h"
#include "dc/textline.h"
#include "report/document/enginestate.h"

namespace {

constexpr char16_t carriage_return = u'\r';
constexpr char16_t line_feed = u'\n';
constexpr char16_t no_break_space = 0xA0;

bool EndsLine(char16_t character) {
  return character == carriage_return || character == line_feed;
}

}  // namespace

qvFormatText::qvFormatText(std::u16string text, std::vector<qvTextPart> parts,
                           const qvTextLayout& layout)
    : text_(std::move(text)), parts_(std::move(parts)), layout_(layout) {
  if (parts_.empty()) parts_.emplace_back();
  if (layout_.horizontal != qvTextLayout::Across::Left) layout_.indentation = 0;
  std::size_t end = 0;
  for (const qvTextPart& part : parts_) {
    end = std::min(end + part.length, text_.size());
    part_ends_.push_back(end);
  }
  // The last part reaches the end of the text whatever its length says: lengths 3 and 4 over 10
  // characters give the ends 3 and 10, not 3 and 7.
  part_ends_.back() = text_.size();

  // Characters are replaced one for one, so an index means the same place in both strings. A
  // no-break space is drawn as a blank, but text_ still has it, so no line breaks there.
  shown_ = text_;
  for (char16_t& character : shown_) {
    if (character == no_break_space) character = u' ';
    if (layout_.masked && !EndsLine(character)) character = u'*';
  }
  Measure();
  BreakLines();
  PlaceLines();
}

// Visits the pieces of a range that look the same, with their part.
template <class Visit>
void qvFormatText::ForEachPart(std::size_t start, std::size_t end, Visit visit) const {
  // The first part whose end lies beyond start. Parts without characters are passed over: with the
  // ends 3, 3 and 10, a start of 3 finds the third part.
  auto part = static_cast<std::size_t>(
      std::upper_bound(part_ends_.begin(), part_ends_.end(), start) - part_ends_.begin());
  for (; start < end && part < parts_.size(); ++part) {
    const std::size_t piece_end = std::min(end, part_ends_[part]);
    if (piece_end > start) visit(parts_[part], start, piece_end);
    start = std::max(start, piece_end);
  }
}

void qvFormatText::Measure() {
  // One entry more than there are characters, so that the advance of a range is the difference of
  // two entries, up to the end of the text.
  places_.assign(text_.size() + 1, 0);
  float tallest = 0;
  const auto note_height = [&](const qvPDFFont& font) {
    tallest = std::max(tallest, qvLineAscent(font) + qvLineDescent(font));
  };
  ForEachPart(0, text_.size(), [&](const qvTextPart& part, std::size_t start, std::size_t end) {
    if (!part.font) {
      // A part without a font has no width. Its place is copied to the very end, and later parts
      // overwrite the entries from where they begin.
      std::fill(places_.begin() + static_cast<std::ptrdiff_t>(start) + 1, places_.end(),
                places_[start]);
      return;
    }
    note_height(*part.font);
    const qvString piece =
        qvString::FromWide(std::u16string_view(shown_).substr(start, end - start));
    qvTextRun run;
    run.text = &piece;
    run.horizontal_scale = layout_.horizontal_scale;
    run.character_spacing = layout_.character_spacing;
    run.word_spacing = layout_.word_spacing;
    const qvTextLine line(*part.font, run);
    const auto advances = line.Advances();
    for (std::size_t i = start; i < end; ++i) {
      // Breaks keep their entry but take no width, and neither does a character for which the line
      // has no advance.
      const bool is_shown = i - start < advances.size() && !EndsLine(text_[i]);
      places_[i + 1] = places_[i] + (is_shown ? advances[i - start] : 0);
    }
  });
  // The visit above finds nothing in an empty text, so its height comes from the first part,
  // without the spacing added below.
  if (text_.empty() && parts_[0].font) note_height(*parts_[0].font);
  line_height_ = tallest;
  // The spacing is a percentage of the tallest font: 200 twips with a spacing of 20 make a line of
  // 240.
  if (!text_.empty()) line_height_ += tallest * qvEngineState().line_spacing / 100;
}

float qvFormatText::GetWidth(std::size_t start, std::size_t end) const {
  float width = 0;
  // Cut for each part and not for the sum: two parts of 10.7 and 5.6 twips are 15 wide, not 16.
  ForEachPart(start, end, [&](const qvTextPart&, std::size_t from, std::size_t to) {
    width += static_cast<float>(std::trunc(places_[to] - places_[from]));
  });
  return width;
}

// ---- Lines ----

std::size_t qvFormatText::GetMaxLines() const {
  // The largest number stands for no limit. It is also the answer when there is no line height to
  // divide by.
  if (!layout_.limited_to_box || line_height_ <= 0) return static_cast<std::size_t>(-1);
  // The last line needs no space below it.
  const float spacing = qvEngineState().line_spacing;
  // Finds the share of spacing in a line again: of 240 with a spacing of 20 it is 240 * 20 / 120 =
  // 40. A box 440 high then has (40 + 440) / 240 = 2 lines.
  const float below = line_height_ * spacing / (spacing + 100);
  const float count = (below + std::fabs(layout_.box.Height())) / line_height_;
  return static_cast<std::size_t>(std::clamp(count, 1.0f, 1e9f));
}

bool qvFormatText::IsWordBreak(char16_t character) const {
  if (character == u' ' || EndsLine(character)) return true;
  return layout_.breaks_words &&
         std::u16string_view(u";()+-*{}[]\u00A7").find(character) != std::u16string_view::npos;
}

// How far a word goes that is wider than the box: one character at least.
std::size_t qvFormatText::FitWord(std::size_t start, std::size_t end) const {
  std::size_t fits = start + 1;
  std::size_t beyond = end;
  // Halves the range between a length that fits and one that doesn't. Of 8 characters with room
  // for 5 it tries 4, 6 and 5 and answers 5. The end itself is never the answer for two characters
  // or more, so callers ask only about words that are too wide.
  while (fits + 1 < beyond) {
    const std::size_t middle = fits + (beyond - fits) / 2;
    (GetWidth(start, middle) <= layout_.box.Width() ? fits : beyond) = middle;
  }
  return fits;
}

void qvFormatText::BreakLines() {
  lines_.clear();
  const std::size_t length = text_.size();
  if (layout_.single_line) {
    if (length > 0) lines_.push_back({.start = 0, .end = length});
    return;
  }
  const std::size_t most = GetMaxLines();
  const float box = layout_.box.Width();
  std::size_t start = 0;
  // The first line starts one twip short, so it takes one twip more than the box; later lines
  // start at 0.
  float x = layout_.indentation - 1;
  bool is_empty = true;  // but for blanks
  const auto end_line = [&](std::size_t end, std::size_t next) {
    lines_.push_back({.start = start, .end = end});
    start = next;
    x = 0;
  };

  for (std::size_t at = 0; at < length && lines_.size() < most;) {
    if (EndsLine(text_[at])) {
      const bool is_pair =
          text_[at] == carriage_return && at + 1 < length && text_[at + 1] == line_feed;
      const std::size_t next = at + (is_pair ? 2 : 1);
      end_line(at, next);
      is_empty = true;
      at = next;
      continue;
    }
    std::size_t end = at;
    while (end < length && !IsWordBreak(text_[end]))
      ++end;
    const float width = GetWidth(at, end);
    // A single character can't be cut, and where only one line is allowed the rest would have no
    // line to go to.
    const bool is_cut = end - at >= 2 && width > box && most >= 2;
    if (is_cut) end = FitWord(at, end);
    // The last line allowed isn't ended for its width, so the text runs on in it. An explicit
    // break still ends it, and then the loop stops.
    const bool is_last = lines_.size() + 1 == most;
    if (x + width > box && !is_empty && !is_last) end_line(at, at);
    if (end > at) is_empty = false;
    // After a cut this is still the width of the whole word, which fills the line, so the rest of
    // the word begins the next one.
    x += width;
    at = end;
    // What separates words stays on the line of the word before it.
    if (!is_cut && at < length && !EndsLine(text_[at])) {
      x += GetWidth(at, at + 1);
      ++at;
    }
  }
  // A text that ends with a break has nothing left here, so it gets no empty last line;
  // GetCharPositions places the caret below by itself.
  if (start < length && lines_.size() < most) lines_.push_back({.start = start, .end = length});
}

void qvFormatText::PlaceLines() {
  using Across = qvTextLayout::Across;
  using Down = qvTextLayout::Down;
  const qvRectF& box = layout_.box;
  const float free_height = box.Height() - GetTextHeight();
  float y = layout_.vertical == Down::Center   ? free_height / 2
            : layout_.vertical == Down::Bottom ? free_height - 1 - layout_.gap
                                               : layout_.gap;
  // Text higher than the box starts at its top edge instead of above it.
  y = box.top + std::max(y, 0.0f);
  for (std::size_t i = 0; i < lines_.size(); ++i, y += line_height_) {
    Line& line = lines_[i];
    line.width = GetWidth(line.start, line.end);
    const float free_width = box.Width() - line.width;
    float x = layout_.gap + (i == 0 ? layout_.indentation : 0);
    if (layout_.horizontal == Across::Center) x = free_width / 2;
    if (layout_.horizontal == Across::Right) x = free_width - 1 - layout_.gap;
    if (layout_.horizontal == Across::Justify) {
      x = 0;
      const auto first = shown_.begin() + static_cast<std::ptrdiff_t>(line.start);
      const auto last = shown_.begin() + static_cast<std::ptrdiff_t>(line.end);
      const auto blanks = std::count(first, last, u' ');
      // The last line of a paragraph set in several lines keeps its natural width, but a text of
      // one line is stretched.
      const bool ends_text = i + 1 == lines_.size() && lines_.size() > 1;
      if (blanks > 0 && !ends_text) {
        // In tenths of a twip: 60 free twips over 4 blanks are 15 for each, kept as 150.
        line.extra_spacing = free_width / static_cast<float>(blanks) * 10;
      }
    }
    line.origin = {box.left + std::max(x, 0.0f), y};
  }
}

// ---- Drawing ----

float qvFormatText::GetAdvance(const Line& line, std::size_t from, std::size_t to) const {
  // Exact, unlike GetWidth, and with the stretch of the blanks: 50 twips with 2 blanks and an
  // extra spacing of 150 advance by 80. Drawing, carets and marks share it and so meet at the same
  // places.
  const auto blanks = std::count(shown_.begin() + static_cast<std::ptrdiff_t>(from),
                                 shown_.begin() + static_cast<std::ptrdiff_t>(to), u' ');
  return static_cast<float>(places_[to] - places_[from]) +
         line.extra_spacing / 10 * static_cast<float>(blanks);
}

void qvFormatText::Draw(qvDC& dc, std::optional<Range> selection) const {
  const double angle = layout_.angle * std::numbers::pi / 1800;
  for (const Line& line : lines_) {
    ForEachPart(line.start, line.end,
                [&](const qvTextPart& part, std::size_t start, std::size_t end) {
                  if (!part.font) return;
                  const float before = GetAdvance(line, line.start, start);
                  // Parts follow each other along the turned line. As y grows downwards, a
                  // counter-clockwise angle takes its sine off: at 900 tenths of a degree x stays
                  // and y falls by the whole advance.
                  const float x = line.origin.x + static_cast<float>(before * std::cos(angle));
                  const float y = line.origin.y - static_cast<float>(before * std::sin(angle));
                  if (part.background != qvNoColor) {
                    dc.SelectPen(qvPen::None());
                    dc.SelectBrush(qvFill::Solid(part.background));
                    dc.DrawRectangle({x, y, x + GetAdvance(line, start, end), y + line_height_});
                  }
                  const qvString text =
                      qvString::FromWide(std::u16string_view(shown_).substr(start, end - start));
                  dc.SelectFont(part.font.get());
                  dc.SetTextColor(part.color);
                  dc.DrawText({.x = x,
                               .y = y,
                               .text = &text,
                               .angle = layout_.angle,
                               .horizontal_scale = layout_.horizontal_scale,
                               .character_spacing = layout_.character_spacing,
                               .word_spacing = layout_.word_spacing + line.extra_spacing});
                });
  }
  // Marks come after the text and lie over it, which is why their colour is translucent.
  if (selection && !dc.output) DrawSelection(dc, *selection);
}

void qvFormatText::DrawSelection(qvDC& dc, const Range& selection) const {
  constexpr COLORREF translucent = 0x55000000;
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(translucent | (qvEngineState().selection_color & 0xFFFFFF)));
  for (const qvRectF& rect : GetTextRangeRects(selection))
    dc.DrawRectangle(rect);
}

// ---- Places ----

std::vector<qvPointF> qvFormatText::GetCharPositions() const {
  std::vector<qvPointF> positions(text_.size() + 1, {layout_.box.left, layout_.box.top});
  // An empty text has no lines and leaves here, so text_.back() below has a character to look at.
  if (lines_.empty()) return positions;
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    // The characters of the break stand at the end of the line.
    const std::size_t next = i + 1 < lines_.size() ? lines_[i + 1].start : text_.size() + 1;
    float x = line.origin.x;
    for (std::size_t at = line.start; at < next; ++at) {
      positions[at] = {x, line.origin.y};
      // Places behind the end of a line don't advance: in "ab", a break and "cd", the break at
      // index 2 gets the place behind "b", and index 5 the one behind "d".
      if (at < line.end) x += GetAdvance(line, at, at + 1);
    }
  }
  // After a break at the very end the caret stands on a line that isn't there yet.
  if (!layout_.single_line && EndsLine(text_.back())) {
    positions.back() = {layout_.box.left + layout_.gap, lines_.back().origin.y + line_height_};
  }
  return positions;
}

std::vector<qvRectF> qvFormatText::GetTextRangeRects(const Range& range) const {
  std::vector<qvRectF> rects;
  for (const Line& line : lines_) {
    const std::size_t first = std::max(range.first, line.start);
    const std::size_t end = std::min(range.last + 1, line.end);
    if (first >= end) continue;
    const float left = line.origin.x + GetAdvance(line, line.start, first);
    rects.push_back(
        {left, line.origin.y, left + GetAdvance(line, first, end), line.origin.y + line_height_});
  }
  return rects;
}

std::u16string qvFormatText::GetTextInRect(const qvRectF& rect) const {
  std::u16string found;
  for (const Line& line : lines_) {
    const float middle = line.origin.y + line_height_ / 2;
    // The upper edge belongs to the rectangle and the lower one doesn't, so of two rectangles that
    // touch only one takes a line.
    if (middle < rect.top || middle >= rect.bottom) continue;
    std::u16string piece;
    float x = line.origin.x;
    for (std::size_t at = line.start; at < line.end; ++at) {
      const float advance = GetAdvance(line, at, at + 1);
      const float center = x + advance / 2;
      if (center >= rect.left && center < rect.right) piece += text_[at];
      x += advance;
    }
    if (piece.empty()) continue;
    // Lines that were broken between words go on; others begin anew.
    const bool is_paragraph = line.start > 0 && EndsLine(text_[line.start - 1]);
    if (!found.empty() && is_paragraph) found += carriage_return;
    found += piece;
  }
  return found;
}

// ---- Fitting ----

float qvFormatText::FitFontSize() {
  const float height = layout_.box.Height() + 1;
  if (layout_.box.IsEmpty() || !parts_[0].font) return 0;
  const EngineState& state = qvEngineState();
  // With the limit on, the number of lines would be held to the box and the text would never count
  // as too high; on a single line nothing would wrap.
  const bool was_single_line = std::exchange(layout_.single_line, false);
  const bool was_limited = std::exchange(layout_.limited_to_box, false);
  BreakLines();
  float size = parts_[0].font->GetSize();
  float reached = 0;
  while (GetTextHeight() > height && size > state.minimum_fit_size) {
    // The step is a percentage and must be below 100, or the size would never fall. All parts get
    // the same size, whatever they had before.
    size = std::max(state.minimum_fit_size, size * state.fit_step / 100);
    reached = size;
    for (qvTextPart& part : parts_) {
      if (part.font) part.font = part.font->AtSize(size);
    }
    Measure();
    BreakLines();
  }
  layout_.single_line = was_single_line;
  layout_.limited_to_box = was_limited;
  // Even when nothing shrank, the trial lines have to be replaced by those of the restored
  // settings, and only PlaceLines gives them their origins and widths.
  BreakLines();
  PlaceLines();
  return reached;
}
