/*
 * Chooses the header for the first page of a section and notes whether different ones were left
 * out. Headers are compared by their words alone, gathered through tables and shapes, and the
 * words of the last choice are kept from one section to the next.
 */
#include "export/flow/rtf_import/reading/page_headers.h"

#include <utility>

namespace rtf_import {

namespace {

// With a sign for each picture and shape.
std::u16string GetWords(const Story& story) {
  constexpr char16_t object = 0xFFFC;
  std::u16string words;
  for (const Block& block : story) {
    if (const auto* const paragraph = std::get_if<Paragraph>(&block)) {
      for (const Run& run : paragraph->runs)
        words += run.picture ? std::u16string(1, object) : run.text;
      words.append(paragraph->shapes.size(), object);
      for (const std::shared_ptr<Shape>& shape : paragraph->shapes)
        words += GetWords(shape->story);
    } else if (const auto* const table = std::get_if<std::shared_ptr<Table>>(&block)) {
      for (const Row& row : (*table)->rows) {
        for (const Cell& cell : row.cells)
          words += GetWords(cell.story);
      }
    }
  }
  return words;
}

}  // namespace

Story PageHeaders::TakeShown(const SectionFormat& format, bool starts_page) {
  std::map<Kind, Story> stories = std::exchange(stories_, {});
  // Without a title page the first page takes the next kind in order.
  if (!format.has_title_page) stories.erase(Kind::First);
  Story shown;
  if (starts_page && !stories.empty()) {
    shown = std::move(stories.begin()->second);
    // The chosen one must be gone before the loop below, which looks at the others only.
    stories.erase(stories.begin());
    const std::u16string words = GetWords(shown);
    if (words.empty() || words == last_words_) shown.clear();
    // Kept even if nothing is shown: after an empty header, the earlier letterhead counts as new
    // and appears again.
    last_words_ = words;
  }
  for (const auto& [kind, other] : stories) {
    const std::u16string words = GetWords(other);
    have_others_ |= !words.empty() && words != last_words_;
  }
  return shown;
}

}  // namespace rtf_import
