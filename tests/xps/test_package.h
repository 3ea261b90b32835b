// What the XPS tests share: small packages written by hand, and other programs' eyes on pages.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "report/document/report_doc.h"
#include "tests/support/files.h"
#include "tests/support/page_picture.h"

// Pages of 200 by 100 units. They may name "/Resources/font.ttf", and "/Resources/Deep/four.png",
// whose 40 by 40 pixels are red, green, blue and yellow quarters.
class TestPackage {
 public:
  explicit TestPackage(const std::vector<std::string>& pages);

  static std::string PageName(std::size_t number);
  static std::string Page(const std::string& content, const std::string& width = "200");

  std::map<std::string, std::string> parts;
  const std::filesystem::path& Write();

 private:
  TemporaryFolder folder_;
  std::filesystem::path path_ = folder_ / "test.xps";
};

// An element that shows the text in black.
std::string TestGlyphs(const std::string& text, const std::string& more = "");

enum class Road { Usual, Strict };
inline constexpr Road both_roads[] = {Road::Usual, Road::Strict};

struct Opened {
  qvRef<qvReportDoc> document;
  PDFOpenResult result;

  qvReportDoc* operator->() const { return document.get(); }
  // The texts of all, each in a line.
  std::string Errors() const;
};
qvRef<qvReportDoc> MakeXpsTestDocument();
Opened OpenXps(const std::filesystem::path& file, Road road = Road::Usual);

// A page at 192 dots to the inch.
PagePicture ShowPage(qvReportDoc& document, std::size_t index = 0);
PagePicture ShowWithMu(const std::filesystem::path& file, int page = 1);
PagePicture ShowWithGxps(const std::filesystem::path& file, int page = 1);
// The share of the inked area that has nothing like it within a pixel in the other picture; 1 for
// pictures without ink.
double ClearDifference(const PagePicture& a, const PagePicture& b);
