/*
 * Finds the element of a page that a link should lead to, by words or by a point. The constructor
 * builds two lists that both searches rely on: the paragraphs with their words and keys, and the
 * unrotated runs from top to bottom. The search by words prefers a whole heading to a mention in
 * running text. The search by point takes the text at or below it, unless a picture fills the gap
 * between.
 */
#include "export/docx/structure/link_places.h"

#include <algorithm>
#include <unordered_set>

#include "export/docx/groups/figures.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/headings.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "platform/text.h"

namespace {

// Digits count as letters here, and the ends of the text do not. "art" in "part 3" lies within a
// word, because of the "p" before it.
bool IsWithinWord(std::u16string_view text, std::size_t start, std::size_t end) {
  const auto is_letter = [&](std::size_t at) {
    return at < text.size() && !zwDocxKeyOfHeading(text.substr(at, 1)).empty();
  };
  return (start > 0 && is_letter(start - 1)) || is_letter(end);
}

std::size_t FindWholeWords(std::u16string_view text, std::u16string_view words) {
  std::size_t at = FindIgnoringCase(text, words);
  while (at != text.npos && IsWithinWord(text, at, at + words.size())) {
    const std::size_t next = FindIgnoringCase(text.substr(at + 1), words);
    // The index found is relative to the shortened text. Adding to npos would wrap round to the
    // old place, and the loop would never end.
    at = next == text.npos ? next : at + 1 + next;
  }
  return at;
}

// The one that has the character of the paragraph's text.
zwDocxTextWriter& GetRunAt(const zwDocxParagraph& paragraph, std::u16string_view text,
                           std::size_t index) {
  std::size_t end = 0;
  for (zwDocxTextWriter* const run : paragraph.runs) {
    // Each run is sought after the end of the one before, which skips blanks that stand between
    // runs. With "See" and "Table 2" in "See Table 2" the ends are 3 and 11, so index 4 gives the
    // second.
    end = text.find(run->text, end) + run->text.size();
    if (end > index) return *run;
  }
  return paragraph.LastRun();
}

bool LeadsToPage(const zwDocxTextWriter& run) {
  return run.hyperlink && run.hyperlink->GetPage();
}

// Text stands beside a drop capital, which is a frame of its own.
zwDocxTextWriter* GetTextOf(zwDocxTextWriter* run) {
  return run->dropCapital && run->dropCapPartner ? run->dropCapPartner : run;
}

}  // namespace

zwDocxLinkPlaces::zwDocxLinkPlaces(const zwDocxPageLayout& page) : page_(page) {
  std::unordered_set<const zwDocxParagraph*> known;
  for (const zwDocxTextWriter* const any : page.runs) {
    zwDocxParagraph* const paragraph = any->paragraph;
    // The page lists runs, so a paragraph turns up once for each of its own; the set lets it in
    // only the first time.
    if (!paragraph || paragraph->IsMarginTag() || !known.insert(paragraph).second) continue;
    std::u16string words = paragraph->GetText();
    std::u16string key = zwDocxKeyOfHeading(words);
    texts_.push_back({paragraph, std::move(words), std::move(key)});
    std::ranges::copy_if(paragraph->runs, std::back_inserter(runs_),
                         [](const auto* run) { return run->rotation == 0; });
  }
  // FindAt does a binary search by the same centre, which needs this order.
  std::ranges::stable_sort(runs_, {}, [](const auto* run) { return run->bounds.CenterY(); });
}

zwDocxElementWriter* zwDocxLinkPlaces::FindWords(std::u16string_view words, int height) const {
  constexpr std::size_t least_letters = 6;  // of words that may stand anywhere
  constexpr int reach = 1000;
  const std::u16string key = zwDocxKeyOfHeading(words);
  if (key.empty()) return nullptr;
  const auto get_distance = [&](const zwDocxTextWriter& run) {
    // Without a height all distances are 0, and as only a smaller one replaces a find, the first
    // stays.
    return height > 0 ? std::abs(run.bounds.top - height) : 0;
  };
  const auto take = [&](zwDocxTextWriter*& nearest, zwDocxTextWriter& run) {
    if (!LeadsToPage(run) && (!nearest || get_distance(run) < get_distance(*nearest)))
      nearest = &run;
  };
  zwDocxTextWriter *heading = nullptr, *other = nullptr;
  for (const Text& text : texts_) {
    const auto& label = text.paragraph->marker;
    const bool is_heading =
        text.key == key ||
        (label && label->run && zwDocxKeyOfHeading(label->run->text) + text.key == key);
    zwDocxTextWriter& first = text.paragraph->FirstRun();
    // A short key such as "fig2" could match by chance, so it must lie near the height, if there
    // is one.
    if (is_heading && (key.size() >= least_letters || get_distance(first) < reach))
      take(heading, first);
    if (heading && height <= 0) break;
    // Mentions are sought only until a heading is known, since a heading wins in any case.
    if (heading || (other && height <= 0) || key.size() < least_letters) continue;
    const std::size_t at = FindWholeWords(text.words, words);
    if (at == text.words.npos) continue;
    zwDocxTextWriter& run = GetRunAt(*text.paragraph, text.words, at);
    if (get_distance(run) < reach) take(other, run);
  }
  zwDocxTextWriter* const found = heading ? heading : other;
  return found ? GetTextOf(found) : nullptr;
}

zwDocxElementWriter* zwDocxLinkPlaces::FindAt(qvPoint place) const {
  const auto separators = [&](int x, int y) {
    return std::ranges::count_if(page_.SeparatorsAt(y), [=](int any) { return any <= x; });
  };
  const auto is_in_column = [&](const zwDocxTextWriter* run) {
    // A lane is compared with the number of separators left of the point, counted at the run's own
    // height. With one at 5000, an x of 6000 fits lane 1. Without an x, or for a run with a
    // negative lane, any column fits.
    const int lane = place.x > 0 ? run->GetLane() : -1;
    return lane < 0 || lane == separators(place.x, run->bounds.CenterY());
  };
  const auto below = std::ranges::lower_bound(
      runs_, place.y, {}, [](const auto* run) { return run->bounds.CenterY(); });
  const auto first = std::find_if(below, runs_.end(), is_in_column);
  const int top = first == runs_.end() ? page_.PageHeight() : (*first)->bounds.top;
  if (zwDocxShapeWriter* const picture = FindPicture(place.y, top)) {
    const bool flows = picture->group->IsFlowTag() || picture->group->figure;
    // FindNearest needs at least one run, so on a page without text the picture is returned
    // whatever its group is.
    if (flows || runs_.empty()) return picture;
    return FindNearest(place.y);
  }
  if (first == runs_.end()) return runs_.empty() ? nullptr : GetTextOf(runs_.back());

  // Of its line, the text that begins there.
  constexpr int tolerance = 40;
  zwDocxTextWriter* found = *first;
  const int end_of_line = (*first)->bounds.CenterY() + (*first)->Height() / 2;
  for (auto run = first; run != runs_.end() && (*run)->bounds.CenterY() <= end_of_line; ++run) {
    const int left = (*run)->bounds.left, best = found->bounds.left;
    const int x = place.x + tolerance;
    // The last run that begins at or before x wins, or else the leftmost after it. For x = 1040
    // and left edges of 200, 1030 and 1500 it is the one at 1030.
    const bool is_nearer = left <= x ? left > best || best > x : left < best;
    if (is_nearer && is_in_column(*run)) found = *run;
  }
  return GetTextOf(found);
}

zwDocxShapeWriter* zwDocxLinkPlaces::FindPicture(int top, int bottom) const {
  constexpr int least_height = 400;
  // The gap may even be negative, as a run whose centre is below the point can begin above it.
  if (bottom - top < least_height) return nullptr;
  return page_.shapes.FindFirst(DocxBox::Band(top, bottom), [&](const zwDocxShapeWriter& shape) {
    // The picture may begin a little above the point: for a gap from 2000 to 3000, its top may lie
    // from 1600 to 2999. FindAt uses the group without a check, so it must be present.
    return shape.group && !shape.group->table && shape.Height() >= least_height &&
           shape.bounds.top >= top - least_height && shape.bounds.top < bottom;
  });
}

zwDocxTextWriter* zwDocxLinkPlaces::FindNearest(int y) const {
  return GetTextOf(*std::ranges::min_element(
      runs_, {}, [=](const auto* run) { return std::abs(run->bounds.CenterY() - y); }));
}
