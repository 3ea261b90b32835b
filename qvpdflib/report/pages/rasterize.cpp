// A page's content becomes one picture of what it showed.
#include "report/content/reading/page_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/hand_over.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/report_page.h"

using enum Varkel::Folvane::IqvRasterizeColorOption;

namespace {

// Null when it would be too large.
qvRef<qvPicture> MakePicture(qvReportDoc& document, std::size_t page, int resolution, int depth,
                             int compression) {
  // Annotations and the page number stay out of the picture, since they are still drawn over the
  // page afterwards and would show twice.
  auto canvas = document.RenderPageToImage(page, {.dots_per_inch = static_cast<double>(resolution),
                                                  .annotations = false,
                                                  .page_number = false});
  if (!canvas) return nullptr;
  auto picture = qvMakeRef<qvPicture>(&document);
  const double unit = document.Pdf().GetPagePtr(page)->GetUserUnit();
  // The size of one pixel. At 150 dots per inch and a user unit of 1 it is 9.6 twips, so 1275
  // pixels give 12240 twips, which is 8.5 inches.
  const auto twips = static_cast<float>(1440 / (resolution * unit));
  picture->SetBoundRect(qvRectF{0, 0, static_cast<float>(canvas->Width()) * twips,
                                static_cast<float>(canvas->Height()) * twips});
  picture->SetBitmap(qvPictureBitmap::FromCanvas(*canvas, depth));
  // Lets the canvas go before compression needs memory of its own.
  canvas = nullptr;
  return picture->Compress(compression) ? picture : nullptr;
}

}  // namespace

// The picture is complete before anything is removed, so each early return leaves the content in
// place.
HRESULT qvReportPage::Rasterize(int resolution, Varkel::Folvane::IqvRasterizeColorOption colors,
                                int compression) {
  // Holds the page while rendering and the removal below run.
  const qvRef<qvReportPage> alive(this);
  qvReportDoc* const document = GetDocument();
  if (resolution < 1 || colors < qvColorOptionBW || colors > qvColorOptionRGB) return E_INVALIDARG;
  if (!pdf_ || !document || GetPage() == no_page) return E_FAIL;
  const auto index = static_cast<std::size_t>(GetPage());
  document->SelectAllOnPage(index, false);  // marks are no part of it
  const int depth = colors == qvColorOptionBW ? 1 : colors == qvColorOptionGray ? 8 : 24;
  const qvUnreadParts unread(*document);
  qvRef<qvPicture> picture;
  {
    const qvLookOfUse look(*document);  // the frames of a designer are no part of it either
    picture = MakePicture(*document, index, resolution, depth, compression);
  }
  // Parts that couldn't be read would be missing from the picture, and replacing the content would
  // lose them for good.
  if (unread) return unread.Refuse();
  if (!picture || !pdf_) return E_FAIL;

  // Undo steps must not bring back objects of content that is about to go.
  if (qvUndoManager* const undo = document->GetUndoManager()) undo->ForgetPage(*this);
  ForgetContentObjects();
  RemoveContent();
  document->AddObject(std::move(picture), index);
  return S_OK;
}

// Uses full colour and the document's own choice of compression.
HRESULT qvReportDoc::FlattenPageContents(std::size_t index, int resolution) {
  qvReportPage* const page = GetPage(index);
  return page ? page->Rasterize(resolution, qvColorOptionRGB, qvPicture::DocumentDefault)
              : E_INVALIDARG;
}
