// Printers: which there are, what each can do, and jobs for them. A job is one PDF file with one
// set of options. It goes to the machine's spooler, whose library is opened on first use, or into a
// file. Lengths are twips, texts UTF-8.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/base.h"
#include "platform/system/settings.h"

// The text is for the user, and names the cause.
class qvPrintError : public std::runtime_error {
 public:
  explicit qvPrintError(const std::string& cause, HRESULT result = E_FAIL)
      : runtime_error(cause), result_(result) {}
  HRESULT Result() const { return result_; }

 private:
  HRESULT result_;
};

// As it runs through the printer.
struct qvPrinterPaper {
  struct Margins {  // on which nothing can be printed
    double left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const Margins&, const Margins&) = default;
  };
  double width = 0;
  double length = 0;
  Margins margins = {};
  std::string name = {};  // empty for a size of the job's own

  friend bool operator==(const qvPrinterPaper&, const qvPrinterPaper&) = default;
};

// Documents know trays by numbers, printers by words.
struct qvPrinterTray {
  enum Number { None = 0, Main = 1, Manual = 4, Envelope = 5, Auto = 7, FirstOfPrinter = 256 };
  int number = None;  // of those without one of their own: FirstOfPrinter and their place
  std::string name;
};

// Numbers as files and hosts know them.
enum class qvPrintSides { AsPrinterLikes = 0, One = 1, LongEdge = 2, ShortEdge = 3 };

struct qvPrinterCapabilities {
  bool is_file = false;  // each sheet has any size, and all make one job
  std::vector<qvPrinterPaper> papers;
  qvPrinterPaper default_paper;
  // Between them lie the sizes that a job may ask for beside the papers.
  qvPrinterPaper smallest_paper, largest_paper;
  std::vector<qvPrinterTray> trays;
  std::vector<std::string> media_types;
  int most_copies = 1;
  bool collates = false;
  bool has_two_sides = false;
  qvPrintSides default_sides = qvPrintSides::One;
  int dots_per_inch = 300;
};

struct qvJobOptions {
  qvPrinterPaper paper;
  std::string tray;  // empty, as the next one: the printer chooses
  std::string media_type;
  qvPrintSides sides = qvPrintSides::AsPrinterLikes;
  int copies = 1;
  bool collate = false;

  friend bool operator==(const qvJobOptions&, const qvJobOptions&) = default;
};

class qvPrinter {
 public:
  virtual ~qvPrinter() = default;

  const std::string& GetName() const { return name_; }
  const qvPrinterCapabilities& GetCapabilities() const { return capabilities_; }

  // Has the PDF file written to the place that it names, and answers the number of the job. The
  // spooler keeps a copy of its own, so nothing is left to wait for. Throws qvPrintError.
  using Writer = std::function<void(const std::filesystem::path&)>;
  virtual int Print(const std::string& title, const qvJobOptions& options, const Writer& write) = 0;

 protected:
  std::string name_;
  qvPrinterCapabilities capabilities_;
};

// The default one comes first. None without a spooler.
std::vector<std::string> qvListPrinters();
// One that the spooler lists, never an address; without a name the default one. Throws
// qvPrintError.
std::unique_ptr<qvPrinter> qvOpenPrinter(const std::string& name);
// Asks no spooler. It has no margins and no trays, and makes no copies.
std::unique_ptr<qvPrinter> qvOpenFilePrinter(const std::filesystem::path& file,
                                             qvPaper usual_paper = qvGetDefaultPaper());
