/*
 * Judges hyphens at line ends by the words read so far, and reads further pages only while the
 * word is still new. BeginPage comes first: it sets the page from which the search goes outwards
 * and sizes is_read_, which keeps a page from being read twice.
 */
#include "report/optimizer/document_words.h"

#include "platform/other_page_work.h"
#include "report/content/targets/shown_lines.h"
#include "report/document/report_doc.h"

void qvDocumentWords::BeginPage(std::size_t page, std::u16string_view text) {
  page_ = page;
  is_read_.resize(document_.GetPageCount());
  if (page < is_read_.size() && !is_read_[page]) {
    known_.Read(text);
    is_read_[page] = true;
  }
}

bool qvDocumentWords::IsSoftHyphen(std::u16string_view line, std::u16string_view next_line,
                                   bool is_ragged) {
  while (known_.IsNewWord(line, next_line) && ReadPageNearby()) {
  }
  return known_.IsSoftHyphen(line, next_line, is_ragged);
}

// The nearest one; false when all have been read.
bool qvDocumentWords::ReadPageNearby() {
  constexpr std::size_t furthest = 20;
  for (std::size_t distance = 1; distance <= furthest; ++distance) {
    // From page 1 it tries 2, 0, 3 and then only later ones: 1 - 2 wraps to a huge number, which
    // the size check skips.
    for (const std::size_t page : {page_ + distance, page_ - distance}) {
      if (page >= is_read_.size() || is_read_[page]) continue;
      is_read_[page] = true;
      const qvOtherPageWork work;
      std::u16string text;
      for (const qvShownLine& shown : qvReadShownLines(document_, page))
        text += shown.text + u'\n';
      known_.Read(text);
      return true;
    }
  }
  return false;
}
