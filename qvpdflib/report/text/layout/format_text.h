// Lays text out in a box: where its lines break, where each character stands, how high it all is.
// Drawing, the caret, marks of a search and exports ask the same layout, so that they agree.
//
// A layout is a short-lived value over a text with its fonts. It measures every character once;
// all else is found from there, in time proportional to the text. Lengths are twips.
#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "dc/text/text_run.h"
#include "platform/geometry.h"
#include "report/text/layout/text_parts.h"

class qvDC;

// A line that isn't as far below the one before as the others are: one with a raised sign in it
// often has more room. Or it begins a little beside them, as makers of books set quotes and round
// letters. Counts for as long as each line begins at its character; until then, justified ones also
// end where they did, however little that is before the edge.
struct qvLinePlace {
  std::size_t start = 0;
  float down = 0;  // from where it would be, in line heights
  float along = 0;
};
using qvLinePlaces = std::shared_ptr<const std::vector<qvLinePlace>>;

struct qvTextLayout {
  enum class Across : std::uint8_t { Left = 1, Center = 2, Right = 3, Justify = 4 };
  enum class Down : std::uint8_t { Top = 1, Center = 2, Bottom = 3 };

  qvRectF box = {};  // before it is turned
  Across horizontal = Across::Left;
  Down vertical = Down::Top;
  float gap = 0;                // between text and edges
  float indentation = 0;        // of the first line, where lines begin at the left
  float hanging = 0;            // the same of all others
  float character_spacing = 0;  // twips * 10
  float word_spacing = 0;       // twips * 10
  float horizontal_scale = 100;
  float line_height = 0;          // 0 = what the fonts need
  qvLinePlaces line_places = {};  // of all lines; null without any that is out of step
  float tab_width = 720;          // between the stops to which tabs lead; 0 = a tab is a blank
  // Tenths of a degree, counter-clockwise, about the start of the first baseline.
  float angle = 0;
  bool turns_with_box = false;  // ... or about where that would be without alignment and gap
  bool single_line = false;     // never broken
  bool breaks_words = false;    // also after ; ( ) + - * { } [ ] and the like
  // Lines may end behind the hyphen of a word, and a soft one (U+00AD) is seen only there.
  bool breaks_at_hyphens = false;
  bool masked = false;  // a password: each character shows as "*"
  // A word that is a little wider than the box stays whole where the box has room for one line
  // only: a part of a number would be another number. Further lines go on below the box: nothing is
  // left out.
  bool limited_to_box = false;
  bool right_to_left = false;  // the first character of a line stands at its right
  // Without it: words of such letters are joined and set from the right all the same.
  bool orders_words = false;
  int quarter_turns = 0;         // inside of the box, counter-clockwise: with 1, lines run upwards
  bool flip_horizontal = false;  // mirrored in the box
  bool flip_vertical = false;    // the same
  qvMatrix shape = {};           // slants or mirrors about the same place, before the turn
  COLORREF background = qvNoColor;  // behind characters that have none of their own
};

// Chinese and Japanese signs, between which a line may end.
constexpr bool qvIsIdeograph(char16_t character) {
  return (character >= 0x2E80 && character < 0xA000) ||
         (character >= 0xF900 && character < 0xFB00) || (character >= 0xFF00 && character < 0xFFA0);
}

// Whether a line may end before that character because a word has its hyphen there.
bool qvIsBehindHyphen(std::u16string_view text, std::size_t index);

// For text that a host or a user has typed: its letters say from which side it is read.
void qvReadAsTyped(qvTextLayout& layout, const qvString& text);

class qvFormatText {
 public:
  qvFormatText(const FString& text, const qvTextFont& font, const qvTextLayout& layout);
  // Plain text in one colour.
  qvFormatText(const qvString& text, COLORREF color, const qvTextFont& font,
               const qvTextLayout& layout);
  // With fonts that the caller has. Characters beyond the parts look like the last of them.
  qvFormatText(std::u16string text, std::vector<qvTextPart> parts, const qvTextLayout& layout);

  // ---- Lines, in the box as it is before it is turned ----
  // Characters of the text from start to end, without the break behind them.
  struct Line {
    std::size_t start = 0;
    std::size_t end = 0;
    std::size_t visible_end = 0;  // blanks at which the line was broken hang behind it
    qvPointF origin = {};         // top left
    float width = 0;
    float extra_spacing = 0;  // twips, added to each blank of a justified line
  };
  const std::vector<Line>& GetLines() const { return lines_; }
  float GetLineHeight() const { return line_height_; }
  // The height of the tallest line, without the space between lines.
  float GetTallestHeight() const { return tallest_; }
  // From the top of a line to its baseline.
  float GetAscent() const { return ascent_; }
  float GetTextHeight() const { return line_height_ * static_cast<float>(lines_.size()); }
  // How many lines the box has room for; one at least.
  std::size_t GetMaxLines() const;
  // The width of the whole text in one line.
  float GetTextWidth() const { return GetWidth(0, text_.size()); }
  // The width of one character, with its spacing.
  float GetCharWidth(std::size_t index) const {
    return static_cast<float>(places_[index + 1] - places_[index]);
  }

  // Makes the text smaller, step by step, until it fits into the height of the box or is as small
  // as it may be. Answers the size in points; 0 when it fitted.
  float FitFontSize();

  // ---- On the page (text_drawing.cpp) ----
  // About which the text is turned.
  qvPointF GetPivot() const { return pivot_; }
  struct Range {
    std::size_t first = 0;
    std::size_t last = 0;  // belongs to it
  };
  // With the characters of the selection marked, where the device shows marks. Glyphs are filled,
  // or, in the second form, painted as the device's text rendering mode and pen say.
  void Draw(qvDC& dc, std::optional<Range> selection = {}) const;
  void DrawInPresentMode(qvDC& dc) const;
  void DrawSelection(qvDC& dc, const Range& selection) const;

  // Where the top of the caret stands before each character, and after the last one.
  std::vector<qvPointF> GetCharPositions() const;
  // The same for who types: behind the character before, wherever its word is set in the line. And
  // at which places a mouse can put it there.
  struct Caret {
    qvPointF top;
    std::size_t position;
  };
  std::vector<qvPointF> GetCaretPositions() const;
  std::vector<Caret> GetCaretPlaces() const;
  // The character that covers a point.
  std::optional<std::size_t> FindCharAt(qvPointF point) const;
  // The areas of a range, one for each line.
  std::vector<qvRectF> GetTextRangeRects(const Range& range) const;
  // Of each line what lies between the first and the last character whose middle is in the
  // rectangle.
  std::vector<Range> FindRangesIn(const qvRectF& rect) const;
  // The characters whose middle lies in the rectangle, with breaks between paragraphs.
  std::u16string GetTextInRect(const qvRectF& rect) const;

 private:
  // Characters of one part as a device takes them.
  struct Piece {
    qvString codes;
    std::vector<float> adjustments;
  };

  void TakeText(const FString& text);
  void TakeParts(std::vector<qvTextPart> parts);
  void StartWithParts();
  bool NeedsJoining(const qvTextFont& font) const;
  bool FindLigatures(const std::vector<qvTextPart>& parts, const qvPDFFont& font);
  void SpellLigatures(const std::vector<qvTextPart>& parts);
  void TurnBrackets(const std::vector<qvTextPart>& parts, const qvPDFFont& font);
  void LayOut();
  void MeasureWithoutSoftHyphens();
  void ShowSoftHyphensAtLineEnds();
  void OrderLines();
  void SetFromRight();
  void TurnWords();
  void MeasureWidths();
  void AddUpParts();
  void MeasureHeights();
  std::u16string_view GetCodesOf(const qvTextPart& part, std::size_t index) const;
  void MeasureGaps(const qvTextPart& part, std::size_t start, std::size_t end);
  void MeasurePart(const qvTextPart& part, std::size_t start, std::size_t end);
  Piece MakePiece(const qvTextPart& part, std::size_t start, std::size_t end,
                  const Line* line) const;
  qvTextRun MakeRun(const qvTextPart& part, const Piece& piece) const;
  void BreakLines();
  bool IsBreak(std::size_t index) const { return !layout_.single_line && EndsLine(text_[index]); }
  bool IsWordBreak(char16_t character) const;
  bool IsBehindHyphen(std::size_t index) const;
  float GetHyphenWidth(std::size_t end) const;
  bool MayCutWord(std::size_t start, std::size_t end, float width) const;
  std::size_t FitWord(std::size_t start, std::size_t end, float room) const;
  bool HasTabs() const;
  float WidenTab(std::size_t index, double x);
  void MakeRoomForTabs();
  void AlignLine(std::size_t index, float top);
  void PlaceLines();
  bool KeepsLinePlaces() const;
  void PlaceOnPage();
  // The width by which breaks are found: that of each part is cut to whole twips.
  float GetWidth(std::size_t start, std::size_t end) const;
  // Exactly, with the stretch of the line.
  float GetAdvance(const Line& line, std::size_t from, std::size_t to) const;
  std::size_t FindPart(std::size_t index) const;  // its stretch, which PartOf takes
  const qvTextPart& PartOf(std::size_t stretch) const { return parts_[part_numbers_[stretch]]; }
  // Visits the pieces of a range that look the same, with their part.
  template <class Visit>
  void ForEachPart(std::size_t start, std::size_t end, Visit visit) const {
    for (std::size_t part = FindPart(start); start < end && part < part_ends_.size(); ++part) {
      const std::size_t piece_end = std::min(end, part_ends_[part]);
      if (piece_end > start) visit(PartOf(part), start, piece_end);
      start = std::max(start, piece_end);
    }
  }

  // In the box before it is turned, as these two: the caret before a character of the line.
  float GetCaretX(const Line& line, std::size_t index) const;
  struct Edges {
    float begin;
    float end;
  };
  Edges GetEdgesAsRead(const Line& line, std::size_t index) const;
  qvRectF GetArea(const Line& line, std::size_t from, std::size_t to) const;
  std::vector<qvRectF> GetAreas(const Range& range) const;
  void StartParagraph(qvDC& dc) const;
  void DrawBackgrounds(qvDC& dc) const;
  void DrawLine(qvDC& dc, std::size_t index, bool has_links) const;
  void DrawWithoutLines(qvDC& dc, const Line& line, const qvTextPart& part, std::size_t start,
                        std::size_t end) const;
  void DrawPart(qvDC& dc, const Line& line, const qvTextPart& part, std::size_t start,
                std::size_t end) const;
  void TellOrder(qvDC& dc, const Line& line) const;
  void DrawWithWords(qvDC& dc, const Line& line, const qvTextPart& part, std::size_t start,
                     std::size_t end) const;
  static bool EndsLine(char16_t character) { return character == u'\r' || character == u'\n'; }

  qvTextLayout layout_;
  qvRectF given_box_;  // that of the layout lies on its side when the text does
  qvString font_key_;
  FString rich_text_;         // of a password only the stars
  std::u16string text_;       // its characters
  std::u16string shown_;      // blanks for those that have no glyph
  std::u16string unordered_;  // the same before the lines were ordered
  // At whose place each character is shown; empty where the lines weren't ordered.
  std::vector<std::size_t> shown_at_;
  std::vector<qvTextPart> parts_;
  // Stretches of characters that look the same, in the order in which they are shown.
  std::vector<std::size_t> part_ends_;
  std::vector<std::size_t> part_numbers_;
  // Sums over what stands before each character, and before each stretch.
  std::vector<double> places_;
  std::vector<std::uint32_t> blanks_;
  std::vector<double> part_places_;
  std::vector<float> tab_gaps_;  // what each tab adds to a blank; empty without tabs
  struct SoftHyphen {
    std::size_t index;
    float width;  // where it is seen
  };
  std::vector<SoftHyphen> soft_hyphens_;
  std::vector<Line> lines_;
  float tallest_ = 0;
  float ascent_ = 0;
  float line_height_ = 0;
  qvPointF pivot_;
  qvMatrix to_page_;
  // `to_page_` for glyphs, as devices take it.
  qvMatrix glyph_shape_;
  float glyph_angle_ = 0;
};

// Shapes and then turns about the start of a baseline, as a layout does.
qvMatrix qvTurnText(qvPointF origin, float angle, const qvMatrix& shape);
// Paints a rectangle that the matrix leads to the page. The device's state stays as it is.
void qvFillArea(qvDC& dc, const qvRectF& area, const qvMatrix& to_page, COLORREF color,
                const qvDocumentColorRef& document_color = nullptr);
