/*
 * Reduces titles to keys of letters and digits, so that a title still meets its heading when
 * blanks, signs or case differ. A page's headings are either collected under such keys, or one
 * title is looked up by rank. Both ways pass over the entries of a table of contents, which carry
 * the same words.
 */
#include "export/docx/structure/headings.h"

#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/structure/lists.h"
#include "platform/text.h"

namespace {

bool IsInMargin(const zwDocxParagraph& paragraph) {
  return paragraph.IsInTopMargin() || paragraph.IsInBottomMargin();
}

// In a table of contents. The heading of that table is a heading like others.
bool IsListed(const zwDocxParagraph& paragraph) {
  return paragraph.tocEntry && paragraph.FirstRun().tocPart != DocxTocPart::Heading;
}

}  // namespace

std::u16string zwDocxKeyOfHeading(std::u16string_view text) {
  std::u16string key;
  for (const char16_t c : text) {
    // Having two cases marks a letter; the rest is let in by its code. "1.2 Scope" becomes
    // "12scope".
    if (ToUpper(c) != ToLower(c) || (c >= u'0' && c <= u'9') || c >= 0x3040) key += ToLower(c);
  }
  return key;
}

zwDocxHeadings zwDocxCollectHeadings(const zwDocxPageLayout& page, bool in_margins) {
  constexpr std::size_t most_lines = 3;
  zwDocxHeadings headings;
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    if (IsListed(*paragraph) || IsInMargin(*paragraph) != in_margins) continue;
    const auto& marker = paragraph->marker;
    std::u16string key = marker && marker->run ? zwDocxKeyOfHeading(marker->run->text) : u"";
    // The key grows by a line and is entered each time, so a heading may end at its first, second
    // or third line. Of equal keys the first stays.
    for (std::size_t i = 0; i < std::min(paragraph->lines.size(), most_lines); ++i) {
      for (const zwDocxTextWriter* const run : paragraph->lines[i].runs)
        key += zwDocxKeyOfHeading(run->text);
      if (!key.empty()) headings.try_emplace(key, &paragraph->FirstRun());
    }
  }
  return headings;
}

zwDocxTextWriter* zwDocxFindHeading(const zwDocxPageLayout& page, std::u16string_view title) {
  const std::u16string key = zwDocxKeyOfHeading(title);
  zwDocxTextWriter* found = nullptr;
  int best = 4;
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    zwDocxTextWriter* const run =
        IsListed(*paragraph) ? nullptr : paragraph->FindRunContaining(title);
    if (!run) continue;
    std::u16string text;
    for (const zwDocxTextWriter* const part : paragraph->runs)
      text += zwDocxKeyOfHeading(part->text);
    // 0 is the whole title in the body, 1 a part of it there, 2 and 3 the same in a margin. On a
    // tie the earlier paragraph stays.
    const int rank = 2 * IsInMargin(*paragraph) + (text.find(key) == text.npos);
    if (rank >= best) continue;
    best = rank;
    found = run;
  }
  return found;
}
