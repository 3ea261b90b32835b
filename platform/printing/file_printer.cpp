// The printer whose jobs become a PDF file.
#include <limits>

#include "platform/printing/printing.h"

namespace {

// Hands the path of its file to the writer of a job, which puts the pages there itself; title and
// options play no part. What it can do is fixed in the constructor, without touching the file, so
// it can also be opened just to ask for its capabilities.
class FilePrinter final : public qvPrinter {
 public:
  FilePrinter(const std::filesystem::path& file, qvPaper usual_paper) : file_(file) {
    constexpr double inch = 1440, millimetre = inch / 25.4;
    constexpr double any = std::numeric_limits<double>::infinity();
    capabilities_.is_file = true;
    capabilities_.default_paper = usual_paper == qvPaper::A4
                                      ? qvPrinterPaper{210 * millimetre, 297 * millimetre}
                                      : qvPrinterPaper{8.5 * inch, 11 * inch};
    // Infinity passes any comparison with a real size.
    capabilities_.largest_paper = {any, any};
    capabilities_.has_two_sides = true;  // whoever prints the file needs the empty backs
  }

  int Print(const std::string&, const qvJobOptions&, const Writer& write) override {
    write(file_);
    return 1;
  }

 private:
  std::filesystem::path file_;
};

}  // namespace

std::unique_ptr<qvPrinter> qvOpenFilePrinter(const std::filesystem::path& file,
                                             qvPaper usual_paper) {
  return std::make_unique<FilePrinter>(file, usual_paper);
}
