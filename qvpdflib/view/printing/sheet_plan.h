// Which page lies where on which sheet, and which sheets make a job. It neither draws nor sends: a
// page is a size and the number of its drawing. A sheet is one side of a paper; places are twips
// from its top left corner, as it is read.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "platform/geometry.h"
#include "view/printing/sheet_options.h"

struct qvSheet : qvSheetSetup {
  struct Placement {
    std::size_t drawing = 0;
    qvMatrix to_sheet;  // from the twips that the page has on paper
    qvRectF clip;
  };
  std::vector<Placement> placements = {};

  double Width() const { return landscape ? options.paper.length : options.paper.width; }
  double Length() const { return landscape ? options.paper.width : options.paper.length; }
  qvRectF GetPrintableArea() const;
};

class qvSheetPlan {
 public:
  // The printer outlives the plan. All members throw qvPrintError.
  qvSheetPlan(const qvPrinter& printer, const qvJobSetup& job);

  // Into the next cells, with its own copies and its tiles. The function is told by how much the
  // page is enlarged, and answers its drawing; nothing has changed when it throws.
  void AddPage(const qvPageToPrint& page, const std::function<std::size_t(double scale)>& draw);
  void AddBlankSheet();
  // Is the page, first on its sheet, larger than the room that it gets there?
  bool CutsOff(const qvPageToPrint& page) const;
  // What follows begins on the front of a new paper.
  void BeginCopy();

  struct Job {
    qvJobOptions options;
    std::span<const qvSheet> sheets;
  };
  // In their order. A job has one set of options, so a new one begins where those change.
  std::vector<Job> ListJobs() const;

 private:
  double ScaleFor(const qvPageToPrint& page, const qvSheet& sheet) const;
  std::vector<qvPointF> ListTiles(const qvPageToPrint& page, const qvSheet& sheet) const;
  void AddSheet(const qvSheetSetup& setup);
  void Place(const qvPageToPrint& page, std::size_t drawing, qvPointF tile);
  bool IsSameJob(const qvSheet& a, const qvSheet& b) const;

  const qvPrinterCapabilities& printer_;
  qvPrintLayout layout_;
  qvSheetOptions options_;
  std::vector<qvSheet> sheets_;
  int next_cell_ = 0;  // of the last sheet; 0 = that is done with
  std::size_t places_ = 0;
};
