/*
 * Opens an XPS file by its lists alone and reads a page's markup when its size or its objects are
 * asked for. Opening has to come first, since the page index counts into the pages found there.
 * Problems with a page are reported and cost that page its size or its content, not the document.
 */
#include "xps/package/om_package.h"

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace xps {

// It opens all the same, as a blank page.
void zwXpsOMPackage::Open(qvIOBasic& stream) {
  OpenDocuments(stream);
  if (GetDocuments().empty()) complain_("List of documents in Document Sequence is empty!");
}

// Tries the first 2048 bytes, and unpacks the whole part if no page tag is found in them. A
// missing part is reported by ReadMarkup, so the complaint here is for a part that exists but
// holds something else.
bool zwXpsOMPackage::ReadPageAttributes(const PartName& name, FixedPage& page) {
  constexpr std::size_t room_for_first_tag = 2048;
  bool is_page = false;
  const auto read = [&](const MarkupSource& source) {
    is_page = PageMarkupReader(source, rules_).ReadPageAttributes(page);
  };
  try {
    read({name, reader_->ReadBeginning(name, room_for_first_tag).Bytes(), complain_});
    if (!is_page && ReadMarkup(name, read) && !is_page) complain_("Not a page: " + name.GetValue());
  } catch (const MetroException& problem) {
    complain_(problem.what());
  }
  return is_page;
}

void zwXpsOMPackage::ApplyPageSize(std::size_t index, qvPageFormat& format) {
  const PageContent& content = *pages_[index];
  // A size noted in the list of pages spares opening the page at all. If neither source has one,
  // the format keeps the size it came with.
  if (content.Width && content.Height) {
    ApplySize(*content.Width, *content.Height, format);
  } else if (FixedPage page; ReadPageAttributes(content.Source, page)) {
    ApplySize(page.Width, page.Height, format);
  }
  if (owner_->GetSetting(u"LimitPageSizeToDOCXMax").ToInteger())
    format.ComputeFitScale(qvPageFormat::longest_docx_page, qvPageFormat::longest_docx_page);
}

std::vector<qvRef<qvPDFObject>> zwXpsOMPackage::ConvertPage(std::size_t index, qvReportPage& page) {
  // Has to exist before the page is read, because reading already draws on the allowance that this
  // guards, and has to last until the objects are made.
  const Conversion conversion(*this, index);
  const AttributeValue image_brushes =
      page.GetDocument()->GetSetting(u"UseImageBrushForXPSImageBrushFills");
  try {
    return Convert(*ReadPage(pages_[index]->Source), page,
                   {.all_opacities = true,
                    .image_brushes = image_brushes.ToInteger() != 0,
                    .scale = page.Pdf()->GetPageFormat().FitScale});
  } catch (const MetroException& problem) {
    complain_(problem.what());
    // An empty list leaves the page blank.
    return {};
  }
}

}  // namespace xps
