/*
 * Reads the text of a page as lines, by drawing the page into a target that gathers characters
 * instead of painting them. TakeText notes the look of each text before the base class handles it,
 * and OnCode then starts a line or lengthens the last one.
 */
#include "report/pages/shownlines.h"

#include <algorithm>
#include <cmath>

#include "fonts/font.h"
#include "report/document/reportdoc.h"
#include "report/pages/texttarget.h"

namespace {

class LineCollector : public qvTextTarget {
 public:
  bool TakeText(const qvContentText& text) override {
    constexpr double twips_per_half_point = 10;
    // The length of the em's upward vector, so turned text measures the same. 243 twips become
    // 24.3 half points, rounded to 24, which is 12 points.
    const double height = std::hypot(text.em_to_page.c, text.em_to_page.d);
    look_ = {text.font.GetBaseName(),
             static_cast<float>(std::round(height / twips_per_half_point) / 2), text.font.IsBold(),
             text.font.IsItalic()};
    return qvTextTarget::TakeText(text);
  }

  std::vector<qvShownLine> lines;

 private:
  void OnCode(const qvContentText& text, std::size_t code, std::size_t count) override {
    const std::u16string_view added = std::u16string_view(GetText()).substr(taken_);
    // What the text gained since the last call ends with the count characters of this code; all
    // before them is the gap. With "\nA" and a count of 1 the gap is "\n", which starts a line,
    // while a gap without a break becomes one space.
    const std::u16string_view gap = added.substr(0, added.size() - count);
    taken_ += added.size();
    if (lines.empty() || gap.find(u'\n') != gap.npos) {
      lines.push_back({.text = {}, .boxes = {}, .look = look_});
    } else if (!gap.empty()) {
      Add(u" ", {});
    }
    // Lines of text are about that high, whatever a font says of itself.
    const qvRectF in_em{0, -0.25f, text.codes[code].advance, 0.85f};
    const qvPointF place = text.places[code];
    Add(added.substr(gap.size()), text.em_to_page.BoundsOf(in_em).Offset(place.x, place.y));
    // A line of mixed looks ends with an empty one; spaces don't count.
    if (added.back() != u' ' && lines.back().look != look_) lines.back().look = {};
  }

  void Add(std::u16string_view characters, const qvRectF& box) {
    lines.back().text += characters;
    // Only the new entries get the box, which keeps one for each UTF-16 unit.
    lines.back().boxes.resize(lines.back().text.size(), box);
  }

  qvShownLine::Look look_;
  std::size_t taken_ = 0;  // characters of the target's text
};

}  // namespace

qvRectF qvShownLine::GetBox(std::size_t first, std::size_t count) const {
  qvRectF all;
  // Comparing the difference keeps a huge count from overflowing, as first + count could.
  for (std::size_t i = first; i < boxes.size() && i - first < count; ++i)
    all = all.United(boxes[i]);
  return all;
}

std::vector<qvShownLine> qvReadShownLines(qvReportDoc& document, std::size_t page) {
  LineCollector collector;
  document.DrawPageObjects(collector, page);
  return std::move(collector.lines);
}
