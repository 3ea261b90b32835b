// One DOCX file while it is made: what all pages share (settings, styles, fonts, links, lists,
// headers), the page that is being worked on, and the order in which parts are written. Every
// writer of the export reaches the others through it. The device owns it.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/settings/docx_settings.h"
#include "core/text/known_words.h"
#include "export/docx/model/box.h"
#include "export/docx/package/docx_writer.h"

class DocxPartStore;
class qvReportDoc;
class zwDocxContents;
class zwDocxDC;
class zwDocxFontTable;
class zwDocxLinks;
class zwDocxLists;
class zwDocxPageLayout;
class zwDocxStylesDataBase;
class zwDocxZones;

// The paper on which a page began, and where its text stands between the margins.
struct DocxSheet {
  int width = 0;
  int height = 0;
  DocxBox text;
};

class DocxPackage {
 public:
  DocxPackage(zwDocxDC& device, qvReportDoc& document, const zwDocxSettings& settings,
              std::unique_ptr<DocxPartStore> parts);
  ~DocxPackage();

  const zwDocxOptions& Options() const { return options_; }
  zwDocxDC& Device() const { return device_; }
  // The page that is being collected, analysed or written.
  zwDocxPageLayout& Layout() const { return *layout_; }
  int GetPageCount() const { return page_count_; }  // those that were begun

  zwDocxWriter& Body() { return body_; }
  DocxPartStore& Parts() const { return *parts_; }
  zwDocxStylesDataBase& Styles() const { return *styles_; }
  zwDocxFontTable& Fonts() const { return *fonts_; }
  zwDocxLinks& Links() const { return *links_; }
  zwDocxLists& Lists() const { return *lists_; }
  zwDocxContents& Contents() const { return *contents_; }
  zwDocxZones& Zones() const { return *zones_; }
  // Each use of a picture has a number of its own.
  int NextDrawingId() { return ++drawing_count_; }

  // ---- Called by the device ----
  // The size is that of the page as it is shown, in twips.
  void BeginPage(int width, int height, bool landscape);
  void EndPage();
  // False when the file is not complete; the target is as it was then.
  bool EndDocument();

  int page_total = 0;  // of the pages that are going to be exported
  // Whether any page has words that are written, or some that nobody sees and that were left out.
  bool has_words = false;
  bool has_lost_hidden_words = false;
  qvKnownWords known_words;  // of all pages that were analysed
  // Hyphens that were taken from the ends of lines, in the whole document.
  int soft_hyphen_count = 0;
  // Of brackets in lines that are read from the right: how many pairs name what was typed, less
  // those that name what is seen. Single brackets don't tell.
  int typed_bracket_pairs = 0;
  // That of the page that was written last, while the text of the next one may go on there.
  std::optional<DocxSheet> open_sheet;

 private:
  void WriteKeptPages();
  void WritePage(std::unique_ptr<zwDocxPageLayout> page);
  void EndWrittenPage(bool is_last);
  void WriteSharedParts();

  zwDocxDC& device_;
  qvReportDoc& document_;
  zwDocxOptions options_;
  std::unique_ptr<DocxPartStore> parts_;
  zwDocxWriter body_;
  std::unique_ptr<zwDocxStylesDataBase> styles_;
  std::unique_ptr<zwDocxFontTable> fonts_;
  std::unique_ptr<zwDocxLinks> links_;
  std::unique_ptr<zwDocxLists> lists_;
  std::unique_ptr<zwDocxContents> contents_;
  std::unique_ptr<zwDocxZones> zones_;

  zwDocxPageLayout* layout_ = nullptr;
  std::unique_ptr<zwDocxPageLayout> open_page_;
  std::vector<std::unique_ptr<zwDocxPageLayout>> kept_pages_;  // until their headers are known
  std::unique_ptr<zwDocxPageLayout> written_page_;  // until it is known whether it is the last
  int page_count_ = 0;
  int drawing_count_ = 0;
};
