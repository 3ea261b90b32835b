// Pages as they are printed, each a form XObject: drawn once, and placed for each cell, tile and
// copy. The forms use the fonts and pictures of the document, which outlives them.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "colorspace/images/image.h"
#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "report/export/export_driver.h"

struct qvPageDrawing {
  qvRef<qvPDFImage> form;
  qvMatrix to_paper;  // from its space to twips below the page's top left corner
};

class qvPageDrawings {
 public:
  // The resolution is the printer's.
  qvPageDrawings(qvReportDoc& document, int dots_per_inch);

  // Answers the number of a drawing that shows the page as it is now. The scale is that on paper.
  // Throws qvExportError.
  std::size_t Draw(const qvExportPage& page, double scale);
  const qvPageDrawing& Get(std::size_t number) const { return drawings_[number]; }
  // For when the host has had its turn: not all that it can do counts as a change.
  void DrawAnew() { known_.clear(); }

 private:
  qvPageDrawing MakeForm(const qvExportPage& page, double dots_per_inch);

  qvReportDoc& document_;
  int dots_per_inch_;
  bool as_image_;
  bool flattens_;
  // Draws nothing, and holds the fonts that all pages share.
  StreamWrapper no_content_;
  qvResourceMap no_resources_;
  qvPdfDC fonts_{no_content_, 0, no_resources_};

  std::vector<qvPageDrawing> drawings_;
  std::map<std::pair<std::size_t, double>, std::size_t> known_;  // by page and resolution
  std::uint32_t known_at_change_ = 0;
};
