// What the tests of the DOCX export share: small PDF documents, and the exported file, which is
// checked whenever one is made.
#pragma once

#include <gmock/gmock.h>

#include <map>
#include <string>
#include <vector>

#include "export/docx/docx_export.h"
#include "report/document/report_doc.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

struct LetterPage {
  std::string content;
  std::string entries = {};  // more of its dictionary; its object has the number 100 + its index
};

// Pages of 612 x 792 points with the fonts /F (Helvetica), /B (Helvetica-Bold), /T
// (Times-Roman) and /M (Courier). Further objects have the numbers from 10 on.
qvRef<qvReportDoc> MakeSamplePdf(const std::vector<LetterPage>& pages,
                                 const std::string& resources = {},
                                 const std::vector<std::string>& objects = {},
                                 const std::string& catalog = {});
// One line of text; the place is in points from the page's top left corner to its baseline.
std::string ShowText(double x, double y, const std::string& text,
                     const std::string& font = "/F 11");
// Lines of prose, 14 points apart.
std::string ShowProse(double y, int lines = 4);
// A grey one, by its top left corner.
std::string ShowPicture(int x, int y, int width, int height);

using DocxSettingList = decltype(qvDocxRequest::settings);

class DocxFile {
 public:
  // Exports, and fails the test unless the file is sound.
  explicit DocxFile(qvReportDoc& document, const DocxSettingList& settings = {},
                    qvPageRange range = {});
  explicit DocxFile(const std::vector<LetterPage>& pages, const DocxSettingList& settings = {})
      : DocxFile(*MakeSamplePdf(pages), settings) {}

  // Empty when there is no such part.
  std::string Part(const std::string& name) const;
  std::string Body() const { return Part("word/document.xml"); }
  std::vector<std::string> PartsBelow(const std::string& beginning) const;
  // The texts of those that have any, with "\t" and "\n" for tabs and breaks.
  std::vector<std::string> Paragraphs(const std::string& part = "word/document.xml") const;
  // Of each element of that name, with its prefix.
  std::vector<std::string> Attributes(const std::string& element, const std::string& attribute,
                                      const std::string& part = "word/document.xml") const;
  // The text of each page as an office program shows the file. That takes seconds.
  std::vector<std::string> ShownPages() const;

 private:
  TemporaryFolder folder_;
  std::filesystem::path path_ = folder_ / "exported.docx";
  std::map<std::string, std::string> parts_;
};

// What is wrong with a package; nothing when it is sound.
std::vector<std::string> CheckDocxPackage(const std::map<std::string, std::string>& parts);
int CountOf(const std::string& text, const std::string& part);
