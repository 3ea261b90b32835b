// The print object of a document: it checks the right, asks host and user, opens the printer, and
// leads a job through pages and copies.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "report/document/hand_over.h"
#include "report/printing/document_printer.h"

class qvPrintJob;
struct qvPrintRequest;

class zwReportDocPrint final : public IqvDocumentPrinter {
 public:
  explicit zwReportDocPrint(qvReportDoc& document);  // which owns it
  ~zwReportDocPrint() override;

  HRESULT PrintRange(const std::string& printer, bool prompt, std::int32_t first, std::int32_t last,
                     std::uint32_t copies_and_layout) override;
  HRESULT Print(const std::string& printer, bool prompt, int copies) override;
  HRESULT StartPrint(const std::string& printer, bool prompt, int copies) override;
  HRESULT PrintPage(std::int32_t number) override;
  HRESULT EndPrint() override;
  HRESULT PrinterSetup() override;
  int GetCopies() const override { return copies_; }
  const std::string& GetError() const override { return error_; }
  const std::set<int>& GetCutPages() const override { return cut_pages_; }

 private:
  // What the work throws becomes the result and the error, and ends the job. The first step of a
  // job asks document and host whether it may be.
  enum class Step { First, Later };
  HRESULT Run(Step step, const std::function<void()>& work);
  HRESULT Refuse(HRESULT result, const std::string& cause);

  // The request is afterwards what the user has made of it.
  void StartDocument(qvPrintRequest& request, bool prompt);
  void PrintPages(qvPrintRequest request, bool prompt, std::span<const std::int32_t> sequence);
  // Throws when the host cancels. -1 steps: the end.
  void ReportProgress(std::int64_t steps, std::int64_t done);
  // False when the host ends the job.
  bool PrintPass(std::span<const std::int32_t> pages, bool asks_host);
  void EndDocument();
  void CloseJob();
  void TellEnd();

  qvReportDoc& document_;
  std::unique_ptr<qvPrintJob> job_;
  std::optional<qvHandOver> hand_over_;  // during a step
  int copies_ = 1;                       // that the engine makes
  bool collates_ = false;
  bool is_busy_ = false;  // scripts and handlers that run meanwhile can't print
  std::string error_;
  std::set<int> cut_pages_;
};
