/*
 * Draws an image through the matrix that places its unit square on the page, and takes the
 * object's bounds from that same matrix.
 */
#include "report/pages/contentpicture.h"

#include "colorspace/image.h"
#include "report/pages/contentdrawing.h"

qvContentPicture::qvContentPicture(qvReportDoc* document, qvContentContextRef context,
                                   qvPDFImage& image, const qvResourceMap& resources,
                                   const qvMatrix& to_page)
    : qvPDFObject(qvObjectTypePicture, document),
      placed_(new Placed{std::move(context), qvRef<qvPDFImage>(&image), resources, to_page}) {
  SetBoundRect(to_page.BoundsOf({0, 0, 1, 1}));
}

void qvContentPicture::DrawContent(qvDC& dc) {
  dc.SelectBrush(GetFill());
  // The resources went with their page.
  const bool is_whole = placed_->context->GetPage() != nullptr;
  // The stored map is a mere reference, so it may be used just while the context still has its
  // page.
  qvDrawImage(dc, *placed_->image, is_whole ? placed_->resources : placed_->context->GetResources(),
              placed_->to_page);
}
