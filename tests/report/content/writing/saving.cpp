/*
 * Saves a document into memory and opens the bytes again, so that tests can judge what the file
 * holds and not what the open document remembers. The comparison draws the first pages of two
 * documents and counts the pixels that differ.
 */
#include "tests/report/content/writing/saving.h"

#include <gtest/gtest.h>

#include "core/streams/stream.h"
#include "report/document/showing/rendering.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/page_picture.h"

qvRef<qvReportDoc> SaveAndOpen(qvReportDoc& document) {
  const auto file = std::make_shared<qvBasicStream>();
  EXPECT_TRUE(document.SaveToStream(file));
  auto saved = qvMakeRef<qvReportDoc>(PageClasses());
  // The bytes are copied, as `file` ends with this function.
  saved->Pdf().Open(qvBasicStream::Owning({file->Data().begin(), file->Data().end()}));
  return saved;
}

std::string SavedContent(qvReportDoc& document) {
  const Bytes content = SaveAndOpen(document)->Pdf().GetPagePtr(0)->GetContent();
  return {content.begin(), content.end()};
}

// Both pages must have the same size, since the loops follow the first picture only. A colour
// distance of up to 12 passes as equal.
int CountDifferences(qvReportDoc& one, qvReportDoc& other) {
  const auto first = one.RenderPageToImage(0, {.dots_per_inch = 72});
  const auto second = other.RenderPageToImage(0, {.dots_per_inch = 72});
  int count = 0;
  for (int y = 0; y < first->Height(); ++y) {
    for (std::size_t x = 0; x < first->Row(y).size(); ++x)
      count += ColorDistance(first->Row(y)[x], second->Row(y)[x]) > 12;
  }
  return count;
}
