/*
 * Gets and sets the list of pages to print, which can stand at a page or in the information
 * dictionary; reading prefers the page, so writing removes it from the pages and fills the
 * dictionary.
 */
#include "pdf/document/metadata/print_sequence.h"

#include "pdf/document/document.h"
#include "pdf/document/metadata/doc_info.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"

std::vector<std::int32_t> qvGetPrintSequence(qvPDFDocument& document) {
  // Counts down, so that the last page with a list wins. An empty array there counts too and ends
  // the search without asking the dictionary.
  for (std::size_t index = document.GetPageCount(); index-- > 0;) {
    const qvPDFPage* const page = document.GetPagePtr(index);
    if (!page || !page->GetSource()) continue;
    const qvVariant list = page->GetSource()->Resolve(page->Get("PrintSequence"));
    if (!list.GetArray()) continue;
    std::vector<std::int32_t> pages;
    for (const qvVariant& number : *list.GetArray())
      pages.push_back(static_cast<std::int32_t>(page->GetSource()->Resolve(number).ToInteger()));
    return pages;
  }
  const qvArray<std::int32_t>& list = qvGetDocInfo(document).PrintSequence;
  return {list.begin(), list.end()};
}

void qvSetPrintSequence(qvPDFDocument& document, const std::vector<std::int32_t>& pages) {
  for (std::size_t index = 0; index < document.GetPageCount(); ++index) {
    if (qvPDFPage* const page = document.GetPagePtr(index)) page->Remove("PrintSequence");
  }
  qvArray<std::int32_t>& list = qvGetDocInfo(document).PrintSequence;
  list.RemoveAll();
  for (const std::int32_t number : pages)
    list.Add(number);
}
