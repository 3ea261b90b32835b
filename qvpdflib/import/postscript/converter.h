// Turns a PostScript job into the pages of a document, or its first page into a form. Each record
// is written as PDF content; objects are made of that when somebody asks, as on every other page.
// A converter serves one job.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "import/postscript/content_writer.h"
#include "import/postscript/job_input.h"
#include "pdf/document/opening/open_result.h"
#include "psinterpreter/execution/instance.h"

class qvReportDoc;

class qvPSToFolvane : private psClient {
 public:
  // The document gets the list of errors. The file must outlive the converter.
  qvPSToFolvane(qvReportDoc& document, ByteView file);
  ~qvPSToFolvane() override;

  static bool IsPostScript(ByteView file) { return qvPSJobInput(file).IsPostScript(); }

  // Fills a document without pages. Incomplete after an error that came later than the first mark;
  // what was drawn before it is there. NotPDF, and no page, for what doesn't begin as PostScript
  // and fails before it draws.
  qvImportResult Convert();
  // The first page, with its bounding box as the form's. Null after an error.
  qvRef<qvPDFImage> ConvertToForm();

 private:
  struct Page {
    Bytes content;
    qvResourceMap names;
    psPageRecord device;
    std::optional<qvRectF> box;
  };

  void Run(psMode mode);
  void StartPage();
  void EndPage();
  void AddWhatStays(Page& page) const;
  std::optional<qvRectF> FindBoundingBox() const;
  qvRectF AreaOf(const Page& page) const;
  psOrientation OrientationOf(const Page& page) const;
  int RotationOf(const Page& page) const;
  void AddPage(Page& page);

  void OnOutputRecord(const psOutputRecord& record) override;
  void OnPage(const psPageRecord& page, const psDSCInfo& comments) override;
  void OnErasePage() override;
  void OnCatalogText(std::string_view text) override { metadata_ = text; }
  void OnFontReplaced(std::string_view name, std::string_view replacement) override;
  void OnPictureDamaged() override;

  qvReportDoc& document_;
  qvPSJobInput input_;
  psInstance instance_;
  std::optional<qvPSJobResources> resources_;
  std::optional<qvPSContentWriter> writer_;  // once something is drawn on the page
  psPageRecord device_;
  psDSCInfo comments_;
  std::vector<Page> pages_;
  qvRectF chosen_sizes_;            // holds each page whose size the job has set
  bool has_earlier_marks_ = false;  // the present page shows all that the last one did
  psTextDirections text_;           // of all pages
  std::string metadata_;
  std::string failure_;
};
