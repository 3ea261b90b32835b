/*
 * Reads a drawn page as lines of text, each with its characters' boxes and the look of its font.
 * DrawPageObjects hands the text to the collector, which notes the look before the base class
 * splits the text into glyphs. OnTaken ties each glyph to that look, and OnAdded passes it on to
 * the characters once ReadGlyphs has put the glyphs in reading order. TakeLines therefore has to
 * come after the drawing.
 */
#include "report/content/targets/shown_lines.h"

#include <cmath>

#include "fonts/font.h"
#include "report/content/targets/text_target.h"
#include "report/document/report_doc.h"

namespace {

class LineCollector : public qvTextTarget {
 public:
  bool TakeText(const qvContentText& text) override {
    constexpr double twips_per_half_point = 10;
    const double height = std::hypot(text.em_to_page.c, text.em_to_page.d);
    // A height of 247 twips gives 24.7, rounded to 25, so 12.5 points.
    const qvShownLine::Look look{text.font.GetBaseName(),
                                 static_cast<float>(std::round(height / twips_per_half_point) / 2),
                                 text.font.IsBold(), text.font.IsItalic()};
    // Has to come before the base call, during which OnTaken takes the last entry for each glyph.
    if (looks_.empty() || looks_.back() != look) looks_.push_back(look);
    return qvTextTarget::TakeText(text);
  }

  std::vector<qvShownLine> TakeLines() {
    ReadGlyphs();
    std::vector<qvShownLine> lines;
    const std::u16string& text = GetText();
    for (std::size_t i = 0; i < characters_.size(); ++i) {
      if (text[i] == u'\n') continue;
      const qvShownLine::Look& look = looks_[characters_[i].look];
      if (lines.empty() || text[i - 1] == u'\n') lines.emplace_back().look = look;
      qvShownLine& line = lines.back();
      line.text += text[i];
      line.boxes.push_back(characters_[i].box);
      if (line.look != look) line.look = {};
    }
    return lines;
  }

 private:
  void OnTaken() override { looks_of_glyphs_.push_back(looks_.size() - 1); }
  void OnAdded(const Place& place, std::size_t glyph) override {
    // A blank or line end put in before the glyph gets its box and look too, so characters_ stays
    // as long as the text.
    characters_.resize(GetText().size(), {place.GetBox(), looks_of_glyphs_[glyph]});
  }
  void OnJoined(std::span<const std::size_t> blanks) override { EraseAt(characters_, blanks); }

  struct Character {
    qvRectF box;
    std::size_t look;
  };
  std::vector<Character> characters_;
  std::vector<qvShownLine::Look> looks_;
  std::vector<std::size_t> looks_of_glyphs_;
};

}  // namespace

qvRectF qvShownLine::GetBox(std::size_t first, std::size_t count) const {
  qvRectF all;
  // With the default count, first + count would wrap around for a first above 0.
  for (std::size_t i = first; i < boxes.size() && i - first < count; ++i)
    all = all.United(boxes[i]);
  return all;
}

std::vector<qvShownLine> qvReadShownLines(qvReportDoc& document, std::size_t page) {
  LineCollector collector;
  document.DrawPageObjects(collector, page);
  return collector.TakeLines();
}
