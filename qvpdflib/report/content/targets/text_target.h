// Collects the text of a page: a blank where there is a gap, a new line where the baseline changes.
// Its order is that of the drawing, but for the letters of a word, which may be drawn in any, and
// for what is drawn into the gaps of a line.
// Objects draw themselves on it like on any device; what lies outside of its visible area is left
// out.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "dc/device.h"
#include "fonts/spaced_letters.h"
#include "report/content/targets/glyph_place.h"
#include "report/content/targets/reading_order.h"

class qvTextTarget : public qvDC {
 public:
  bool TakeText(const qvContentText& text) override;
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  bool NeedsImage(const qvRectF&) override { return false; }
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;

  // What the page sets several times at one place is read once then.
  void DropRepeatedText();
  // UTF-8; every line ends with a line end.
  std::string Finish();

  // Text without a width is left out, unless this asks for all that is there.
  bool takes_points = false;

 protected:
  using Place = qvGlyphPlace;
  const std::u16string& GetText() const { return text_; }
  // Makes the text of all that was drawn. Finish does so, too.
  void ReadGlyphs();
  // While the page is drawn, for each glyph that will be read.
  virtual void OnTaken() {}
  // After the text has grown by what a glyph stands for: the one that was taken as the nth. It
  // still has the blanks between the letters of words that are set wide.
  virtual void OnAdded(const Place& /*place*/, std::size_t /*glyph*/) {}
  // Whether the nth glyph belongs to a line that tells in which order it was typed.
  bool IsInTypedLine(std::size_t glyph) const { return glyphs_[glyph].typed_line != no_line; }
  // Where the blanks between such letters are, in their order, before they go.
  virtual void OnJoined(std::span<const std::size_t> /*blanks*/) {}
  template <class List>
  static void EraseAt(List& list, std::span<const std::size_t> positions) {
    if (positions.empty()) return;
    auto end = list.begin() + static_cast<std::ptrdiff_t>(positions.front());
    for (std::size_t i = positions.front(); i < list.size(); ++i) {
      if (!positions.empty() && positions.front() == i)
        positions = positions.subspan(1);
      else
        *end++ = std::move(list[i]);
    }
    list.erase(end, list.end());
  }
  // Before the glyphs of a line that tells in which order it was typed, without outer blanks.
  virtual void OnTypedLine(std::u16string_view /*text*/) {}
  // For each glyph that an actual text stands for; that text is added at its end.
  virtual void OnStoodFor(const Place& /*place*/, const qvPDFFont& /*font*/,
                          std::uint32_t /*code*/) {}

 private:
  // What a glyph stands for, or several with an actual text.
  struct Glyph {
    std::u16string text;
    bool is_actual_text;
    bool is_visible;
    bool begins_run;
    bool is_alone;  // in its run
    std::size_t typed_line;
  };
  // A line that was said before its glyphs came, and where the text has them.
  struct TypedLine {
    std::u16string text;
    std::size_t letters_to_come;
    std::size_t first = no_line;
    std::size_t end = 0;
  };
  static constexpr std::size_t no_line = static_cast<std::size_t>(-1);

  // What a glyph stands for. Exporters that place the text themselves take it here.
  virtual void Add(std::u16string_view text, const Place& place);
  void BeginTypedLine(std::u16string_view text);
  std::size_t TakeFromTypedLine(std::u16string_view glyph);
  void Read(std::size_t index);
  bool JoinAccent(std::u16string_view text, const Place& place);
  bool Overprints(std::u16string_view text, const Place& place) const;
  void Separate(const Place& place, char16_t next);
  void FinishLine();
  void JoinSpacedLetters();
  std::u16string InReadingOrder() const;
  void AppendInReadingOrder(std::u16string& ordered, std::size_t start, std::size_t end,
                            int& typed_pairs) const;

  std::vector<qvDrawnGlyph> drawn_;
  std::vector<Glyph> glyphs_;                          // the same
  std::unordered_map<std::size_t, Place> seen_signs_;  // of them, which are read elsewhere
  bool begins_run_ = false;
  bool is_alone_ = false;
  std::u16string text_;
  std::vector<std::size_t> inner_blanks_;  // of the text, where they are part of a glyph's
  // Where the text has what one glyph says, in the order of typing, and how much.
  std::vector<std::pair<std::size_t, std::size_t>> typed_;
  std::vector<TypedLine> typed_lines_;
  // Between the glyphs of the present line, and the blank that the text has for each, or none.
  std::vector<qvLetterGap> gaps_;
  std::vector<std::size_t> blanks_of_gaps_;
  std::vector<std::size_t> spacing_blanks_;  // those that part no words
  std::optional<Place> last_;
  std::optional<qvPointF> blank_;  // where one began since then

  // What stands for the glyphs that come until its end, and where those were.
  std::optional<std::u16string> actual_text_;
  std::optional<Place> actual_place_;

  qvGlyphPlaces places_;
};
