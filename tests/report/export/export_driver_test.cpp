/*
 * Runs an export over three pages, one of which leaves something out, and checks that the document
 * lists an error for just that page while the export as a whole still succeeds.
 */
#include "report/export/export_driver.h"

#include <gtest/gtest.h>

#include "platform/page_work.h"
#include "tests/report/test_document.h"

namespace {

TEST(ExportDriver, SaysWhichPageHasLostSomething) {
  const qvRef<qvReportDoc> document = MakeTestDocument();
  document->Pdf().SetPageCount(3);
  EXPECT_EQ(qvRunExport(*document,
                        [&] {
                          qvForEachExportPage(*document, std::vector<std::size_t>{0, 1, 2},
                                              [](const qvExportPage& page) {
                                                // Index 1 is the second page, which the error counts
                                                // from 1 and calls page 2.
                                                if (page.index == 1) qvPageWork::LeaveOut();
                                              });
                        }),
            S_OK);
  ASSERT_EQ(document->GetErrors().size(), 1u);
  EXPECT_EQ(AttributeText(*document->GetErrors()[0], u"PageNumber"), "2");
}

}  // namespace
