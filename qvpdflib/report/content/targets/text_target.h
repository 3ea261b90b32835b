// Collects the text of a page in the order in which it is drawn: a blank where there is a gap, a
// new line where the baseline changes. Objects draw themselves on it like on any device; what lies
// outside of its visible area is left out.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "dc/device.h"
#include "report/content/targets/glyph_place.h"

class qvTextTarget : public qvDC {
 public:
  bool TakeText(const qvContentText& text) override;
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  bool NeedsImage(const qvRectF&) override { return false; }
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override;

  // UTF-8; every line ends with a line end.
  std::string Finish();

 protected:
  using Place = qvGlyphPlace;
  const std::u16string& GetText() const { return text_; }
  // After the text has grown by what a glyph stands for.
  virtual void OnAdded(const Place& /*place*/) {}
  // For each glyph that an actual text stands for; that text is added at its end.
  virtual void OnStoodFor(const Place& /*place*/, const qvPDFFont& /*font*/,
                          std::uint32_t /*code*/) {}

 private:
  // What a glyph stands for. Exporters that place the text themselves take it here.
  virtual void Add(std::u16string_view text, const Place& place);
  bool JoinAccent(std::u16string_view text, const Place& place);
  bool Overprints(std::u16string_view text, const Place& place) const;
  void Separate(const Place& place);

  std::u16string text_;
  std::vector<std::size_t> inner_blanks_;  // of the text, where they are part of a glyph's
  // Where the text has what one glyph says, in the order of typing, and how much.
  std::vector<std::pair<std::size_t, std::size_t>> typed_;
  std::optional<Place> last_;
  std::optional<qvPointF> blank_;  // where one began since then

  // What stands for the glyphs that come until its end, and where those were.
  std::optional<std::u16string> actual_text_;
  std::optional<Place> actual_place_;

  qvGlyphPlaces places_;
};
