/*
 * Decides for each match whether its letters are really drawn on their page. The matches are
 * grouped by page, each such page is drawn once into a device that only records glyph boxes and
 * their texts, and the characters of each match are then looked up by their middle points. The
 * recorder must be finished between drawing and looking up, because the lookup needs the tree of
 * boxes.
 */
#include "report/search/hidden_matches.h"

#include <algorithm>
#include <map>
#include <utility>

#include "dc/device.h"
#include "fonts/glyph_text.h"
#include "platform/box_tree.h"
#include "platform/page_work.h"
#include "report/content/targets/tiny_text.h"
#include "report/document/report_doc.h"
#include "report/search/search_text.h"

namespace {

class ShownGlyphs : public qvDC {
 public:
  bool TakeText(const qvContentText& text) override {
    if (qvIsTooSmallToSee(text)) return true;
    places_.Begin(text, State().text_render_mode);
    for (std::size_t i = 0; i < text.codes.size(); ++i) {
      boxes_.push_back(places_.Of(text, i).GetBox().Inflated(1, 1));
      // Boxes and texts grow together, since the tree's glyph number is also the index into
      // texts_. Within actual text the entry stays empty, as the glyphs there need not spell what
      // is said.
      std::u16string& said = texts_.emplace_back();
      if (!is_in_actual_text_)
        qvAppendSearchText(said, qvTextOfCode(text.font, text.codes[i].code));
    }
    return true;
  }
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  bool NeedsImage(const qvRectF&) override { return false; }
  void BeginActualText(std::u16string_view) override { is_in_actual_text_ = true; }
  void EndActualText() override { is_in_actual_text_ = false; }

  // Nothing is drawn any more.
  void Finish() { glyphs_ = qvBoxTree(std::exchange(boxes_, {})); }
  // Answers only after Finish has moved the boxes into the tree. The middle must lie in a glyph's
  // box, and that glyph must say the same unit or have no text.
  bool Has(const qvTextMatch::Character& character) const {
    const auto [x, y] = character.middle;
    return glyphs_.Any({x, y, x, y}, [&](std::size_t glyph) {
      const std::u16string& text = texts_[glyph];
      return glyphs_.GetBoxes()[glyph].Contains(x, y) &&
             (text.empty() || text.find(character.unit) != text.npos);
    });
  }

 private:
  std::vector<qvRectF> boxes_;
  // As matches have it (search_text.h); empty where a glyph may say anything.
  std::vector<std::u16string> texts_;
  qvBoxTree glyphs_;
  bool is_in_actual_text_ = false;
  qvGlyphPlaces places_;
};

// It may stand at the end of a word that is shown.
bool IsPoint(const qvTextMatch& match) {
  constexpr float widest = 0.1f;  // twips
  return std::ranges::all_of(match.rects, [](const qvRectF& rect) {
    return rect.Width() < widest && rect.Height() < widest;
  });
}

}  // namespace

std::vector<bool> qvFindHidden(qvReportDoc& document, const std::vector<qvTextMatch>& matches) {
  // In the order of the matches; false, that is shown, until proven otherwise.
  std::vector<bool> is_hidden(matches.size());
  std::map<std::size_t, std::vector<std::size_t>> by_page;
  for (std::size_t i = 0; i < matches.size(); ++i)
    by_page[matches[i].page].push_back(i);
  for (const auto& [page, on_page] : by_page) {
    const qvPageWork work(page);
    ShownGlyphs shown;
    document.DrawPageObjects(shown, page);
    shown.Finish();
    for (const std::size_t index : on_page) {
      // The rest of the page's matches stay false, so a drawing that was cut short can't make
      // shown words look hidden.
      if (qvPageWork::IsOver()) break;  // some of it may be missing
      const qvTextMatch& match = matches[index];
      // Some letters may be those of another word that is shown there.
      const auto count = std::ranges::count_if(
          match.characters, [&](const auto& character) { return shown.Has(character); });
      // Fewer than half of the characters found means hidden: 2 of 5 gives 4 < 5 and is hidden, 2
      // of 4 gives 4 < 4 and is shown.
      is_hidden[index] = IsPoint(match) || 2 * count < std::ssize(match.characters);
    }
  }
  return is_hidden;
}
