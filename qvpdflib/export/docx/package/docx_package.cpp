/*
 * Takes the pages from the device one by one, analyses them and writes them into the body, then
 * adds the shared parts at the end. A page moves from open_page_, perhaps through kept_pages_
 * while headers are being looked for, to written_page_, where it waits because its section can
 * only be closed once the next page is known. layout_ follows whichever page is being worked on.
 * The device calls BeginPage and EndPage in pairs, and EndDocument once after them.
 */
#include "export/docx/package/docx_package.h"

#include "export/docx/device/docx_dc.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/document_properties.h"
#include "export/docx/package/font_writer.h"
#include "export/docx/package/part_store.h"
#include "export/docx/package/styles.h"
#include "export/docx/structure/contents.h"
#include "export/docx/structure/header_footer.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "platform/other_page_work.h"

// The helpers that get *this are made in the order of declaration, while the package is still
// incomplete. Their constructors must not reach for a helper declared after them, nor for the
// layout.
DocxPackage::DocxPackage(zwDocxDC& device, qvReportDoc& document, const zwDocxSettings& settings,
                         std::unique_ptr<DocxPartStore> parts)
    : device_(device),
      document_(document),
      options_(settings.Options()),
      parts_(std::move(parts)),
      styles_(std::make_unique<zwDocxStylesDataBase>(options_.AllowDecimalsInFontSize)),
      fonts_(std::make_unique<zwDocxFontTable>(options_)),
      links_(std::make_unique<zwDocxLinks>(*this)),
      lists_(std::make_unique<zwDocxLists>(*this)),
      contents_(std::make_unique<zwDocxContents>(*this)),
      zones_(std::make_unique<zwDocxZones>(*this)) {
  // Both elements stay open while pages are added; EndDocument closes them.
  body_.WriteDeclaration();
  body_.OpenRoot(DocxElement::Document, DocxPartKind::Story);
  body_.OpenElement(DocxElement::Body);
}

// Defined here because the header only declares the helper classes, and the unique pointers need
// them complete to delete them.
DocxPackage::~DocxPackage() = default;

// ---- Pages ----

void DocxPackage::BeginPage(int width, int height, bool landscape) {
  // The page gets its index from 0, while the count already includes it.
  open_page_ = std::make_unique<zwDocxPageLayout>(*this, page_count_++, width, height, landscape);
  layout_ = open_page_.get();
}

void DocxPackage::EndPage() {
  open_page_->AnalyzePage();
  for (const zwDocxParagraph* paragraph : open_page_->paragraphs)
    known_words.Read(paragraph->GetText(u'\n'));
  const int compared = zones_->IsHeaderFooterGenerationActive() ? options_.HFAutoDiscoveryPages : 0;
  // With 5 pages to compare, pages 1 to 4 are only kept, the fifth sets off the writing of all
  // five, and the sixth is written at once. With 0, each page is written as it ends.
  if (page_count_ > compared) return WritePage(std::move(open_page_));
  kept_pages_.push_back(std::move(open_page_));
  if (page_count_ == compared) WriteKeptPages();
}

void DocxPackage::WriteKeptPages() {
  // Also called at the end of the document, for one that has fewer pages than are compared;
  // otherwise nothing is left to do.
  if (kept_pages_.empty()) return;
  zones_->AnalyzeBufferedPages(kept_pages_);
  for (auto& page : std::exchange(kept_pages_, {})) {
    const qvOtherPageWork work;
    WritePage(std::move(page));
  }
}

void DocxPackage::WritePage(std::unique_ptr<zwDocxPageLayout> page) {
  // The zones are settled before the elements are placed, and both come before the comparison with
  // the previous page, which must still exist then.
  layout_ = page.get();
  zones_->SettleZones(*page);
  page->PlaceElements();
  // Else a table of contents would have a field for each page.
  const bool goes_on = written_page_ && contents_->GoesOn(*written_page_, *page) &&
                       zones_->CanShareSection(*written_page_, *page);
  if (!goes_on) EndWrittenPage(false);
  // EndWrittenPage has left this null.
  layout_ = page.get();
  zones_->NameParts(*page, goes_on);
  page->WritePage(body_, goes_on ? written_page_.get() : nullptr);
  device_.ReportLossOfPage(page->page_index);
  // Only now may the previous page go, as the new one could still refer to it while it was
  // written.
  written_page_ = std::move(page);
}

void DocxPackage::EndWrittenPage(bool is_last) {
  if (!written_page_) return;
  layout_ = written_page_.get();
  written_page_->WriteSectionBreak(body_, is_last);
  written_page_.reset();
  layout_ = nullptr;
}

// ---- The end ----

void DocxPackage::WriteSharedParts() {
  const auto write = [this](DocxPart part, const auto& fill) {
    zwDocxWriter out;
    fill(out);
    parts_->WritePart(part, std::move(out));
  };
  // These parts tell what the pages used, so they come after the last page. The font table and the
  // numbering are left out when empty.
  write(DocxPart::Styles, [this](zwDocxWriter& out) { styles_->Write(out); });
  parts_->WritePart(DocxPart::CoreProperties, zwDocxWriteCoreProperties(document_));
  parts_->WritePart(DocxPart::ExtendedProperties, zwDocxWriteAppProperties(page_count_));
  parts_->WritePart(DocxPart::Settings, zwDocxWriteSettingsPart(*this, document_));
  if (!fonts_->IsEmpty())
    write(DocxPart::FontTable, [this](zwDocxWriter& out) {
      fonts_->WriteFontTable(out, *parts_, styles_->GetFaceNames());
    });
  zones_->WriteParts();
  if (!lists_->IsEmpty())
    write(DocxPart::Numbering, [this](zwDocxWriter& out) { lists_->WriteNumberingPart(out); });
}

// Without pages nothing is stored and the parts aren't closed. Otherwise the order matters: the
// last section ends inside the body, the links get the body while it is still here, and Close
// takes it away for good.
bool DocxPackage::EndDocument() {
  if (page_count_ == 0) return false;
  WriteKeptPages();
  EndWrittenPage(true);
  body_.CloseElement(DocxElement::Body);
  body_.CloseElement(DocxElement::Document);
  contents_->Finish();
  links_->Finish(body_);
  WriteSharedParts();
  return parts_->Close(std::move(body_));
}
