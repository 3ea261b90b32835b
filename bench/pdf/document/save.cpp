// Opens and saves large documents with this engine and with qpdf, side by side:
//   bench_pdf_document_save [PROGRAM]
// PROGRAM is the host program, build/folvane by default. Ours must take no longer, and less than
// twice the memory.
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdio>

#include "bench/pdf/document/big_pdf.h"

extern char** environ;

namespace {

struct Cost {
  double seconds = 0;
  double megabytes = 0;  // at the worst moment
  bool is_done = false;
};

Cost Run(std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words)
    arguments.push_back(word.data());
  arguments.push_back(nullptr);
  const auto start = std::chrono::steady_clock::now();
  pid_t process = 0;
  if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0)
    return {};
  int status = 0;
  rusage usage{};
  wait4(process, &status, 0, &usage);
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  return {time.count(), static_cast<double>(usage.ru_maxrss) / 1024, status == 0};
}

void Compare(const char* name, const std::string& program, const BigPDF& file) {
  const std::string path = file.Path();
  const std::string copy = path + ".copy";
  const auto show = [&](const char* form, const Cost& cost) {
    std::printf("%-26s %-22s %8.2f s %8.0f MB%s\n", name, form, cost.seconds, cost.megabytes,
                cost.is_done ? "" : "  FAILED");
    std::fflush(stdout);
  };
  for (const char* form : {"classic", "compressed", "linearized"})
    show(form, Run({program, "save", path, copy, "--form", form}));
  show("qpdf", Run({"qpdf", path, copy}));
  show("qpdf, object streams", Run({"qpdf", "--object-streams=generate", path, copy}));
  std::filesystem::remove(copy);
}

}  // namespace

int main(int count, char** words) {
  const std::string program = count > 1 ? words[1] : "build/folvane";
  Compare("1 MB", program, BigPDF(1'500, 0));
  Compare("100,000 pages", program, BigPDF(100'000, 0));
  Compare("1,000,000 objects", program, BigPDF(100, 1'000'000));
}
