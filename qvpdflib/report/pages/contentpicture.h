// A picture as a page's content shows it: an image of the document, placed by a matrix. Its data
// stays in the file until it is drawn.
#pragma once

#include <memory>

#include "report/objects/pdfobject.h"
#include "report/pages/contentcontext.h"

class qvPDFImage;

class qvContentPicture : public qvPDFObject {
 public:
  // The resources belong to the context. The matrix leads from the picture's unit square to the
  // page.
  qvContentPicture(qvReportDoc* document, qvContentContextRef context, qvPDFImage& image,
                   const qvResourceMap& resources, const qvMatrix& to_page);

  qvPDFImage& GetImage() const { return *placed_->image; }

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  struct Placed {
    qvContentContextRef context;
    qvRef<qvPDFImage> image;
    const qvResourceMap& resources;
    qvMatrix to_page;
  };
  std::unique_ptr<const Placed> placed_;
};
