// Lays text out in a box: where its lines break, where each character stands, how high it all is.
// Drawing, the caret, marks of a search and exports ask the same layout, so that they agree.
//
// A layout is a short-lived value over a text with its fonts. It measures every character once;
// all else is found from there. Lengths are twips.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "dc/pen.h"
#include "fonts/font.h"
#include "platform/geometry.h"

class qvDC;

// So many characters in one look.
struct qvTextPart {
  std::size_t length = 0;
  qvRef<qvPDFFont> font;
  COLORREF color = 0;
  COLORREF background = qvNoColor;
};

struct qvTextLayout {
  enum class Across : std::uint8_t { Left = 1, Center = 2, Right = 3, Justify = 4 };
  enum class Down : std::uint8_t { Top = 1, Center = 2, Bottom = 3 };

  qvRectF box = {};
  Across horizontal = Across::Left;
  Down vertical = Down::Top;
  float gap = 0;                // between text and edges
  float indentation = 0;        // of the first line, where lines begin at the left
  float character_spacing = 0;  // twips * 10
  float word_spacing = 0;       // twips * 10
  float horizontal_scale = 100;
  float angle = 0;              // tenths of a degree, counter-clockwise
  bool single_line = false;     // never broken
  bool breaks_words = false;    // also after ; ( ) + - * { } [ ] and the like
  bool masked = false;          // a password: each character shows as "*"
  bool limited_to_box = false;  // what doesn't fit below stays on the last line
};

class qvFormatText {
 public:
  // Characters beyond the parts look like the last of them.
  qvFormatText(std::u16string text, std::vector<qvTextPart> parts, const qvTextLayout& layout);

  // Characters of the text from start to end, without the break behind them.
  struct Line {
    std::size_t start = 0;
    std::size_t end = 0;
    qvPointF origin = {};  // top left on the page
    float width = 0;
    float extra_spacing = 0;  // twips * 10, added to each blank of a justified line
  };
  const std::vector<Line>& GetLines() const { return lines_; }
  float GetLineHeight() const { return line_height_; }
  float GetTextHeight() const { return line_height_ * static_cast<float>(lines_.size()); }
  // Of the whole text in one line.
  float GetTextWidth() const { return GetWidth(0, text_.size()); }

  // With the characters from first to last marked, where the device shows marks.
  struct Range {
    std::size_t first = 0;
    std::size_t last = 0;  // belongs to it
  };
  void Draw(qvDC& dc, std::optional<Range> selection = {}) const;

  // Where the caret stands before each character, and after the last one.
  std::vector<qvPointF> GetCharPositions() const;
  // The areas of a range, one for each line.
  std::vector<qvRectF> GetTextRangeRects(const Range& range) const;
  // The characters whose middle lies in the rectangle, with breaks between lines.
  std::u16string GetTextInRect(const qvRectF& rect) const;

  // Makes the text smaller, step by step, until it fits into the height of the box or is as small
  // as it may be. Answers the size in points; 0 when it fitted.
  float FitFontSize();

 private:
  void Measure();
  void BreakLines();
  void PlaceLines();
  std::size_t GetMaxLines() const;
  bool IsWordBreak(char16_t character) const;
  std::size_t FitWord(std::size_t start, std::size_t end) const;
  // As breaks are found: the width of each part is cut to whole twips.
  float GetWidth(std::size_t start, std::size_t end) const;
  float GetAdvance(const Line& line, std::size_t from, std::size_t to) const;
  template <class Visit>
  void ForEachPart(std::size_t start, std::size_t end, Visit visit) const;
  void DrawSelection(qvDC& dc, const Range& selection) const;

  std::u16string text_;  // as it is given
  std::u16string shown_;
  std::vector<qvTextPart> parts_;
  std::vector<std::size_t> part_ends_;
  qvTextLayout layout_;
  std::vector<double> places_;  // sums of the advances before each character
  std::vector<Line> lines_;
  float line_height_ = 0;
};
