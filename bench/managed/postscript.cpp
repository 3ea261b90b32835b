// Converting PostScript jobs: a book at two lengths, since nothing may grow faster than its pages,
// and the corpus beside another converter (run from the project's root).
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "managed/folvane.h"

using namespace Varkel::Folvane;

namespace {

// Times PostScript jobs from opening to saving, with the saved file kept in memory. Book writes
// one long job itself and converts it at two lengths. Corpus goes through a folder of jobs, either
// with Convert or by starting ps2pdf for each, and takes the folder from this relative path.
const std::filesystem::path corpus = "../shared/corpus/postscript";

// The caller opens the document in the argument, so a failed opening throws here before anything
// is saved.
void Convert(IqvDocument& document, bool is_open) {
  std::ostringstream file;
  if (!is_open || !document.Save(file)) throw std::runtime_error(document.OpenErrorText());
}

// As drivers write it: each page between `save` and `restore`, with its font defined anew.
void Book(benchmark::State& state) {
  std::ostringstream job;
  job << "%!PS-Adobe-3.0\n";
  for (int page = 0; page < state.range(0); ++page) {
    job << "save /Times-Roman findfont dup length dict copy dup /Encoding ISOLatin1Encoding put "
           "/Text exch definefont 10 scalefont setfont 50 760 500 1 rectfill\n";
    for (int line = 0; line < 60; ++line) {
      // widthshow adds the first number to each space, code 32: 0 to 1.8 units, by line. The last
      // line stands at 740 - 12 * 59 = 32, still on the page.
      job << "50 " << 740 - 12 * line << " moveto " << line % 7 * 0.3
          << " 0 32 (The quick brown fox jumps over the lazy dog, on page " << page
          << " and once more in the next line.) widthshow\n";
    }
    job << "restore showpage\n";
  }
  for (auto _ : state) {
    // Reading uses up the stream, so each round needs a new one.
    std::istringstream stream(job.str());
    IqvDocument document;
    Convert(document, document.Open(stream));
  }
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // Kilobytes on Linux, hence the division. The peak is that of the whole process, including
  // earlier benchmarks.
  state.counters["peak_MiB"] = static_cast<double>(usage.ru_maxrss) / 1024;
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Book)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void Corpus(benchmark::State& state, bool by_other_converter) {
  if (!std::filesystem::exists(corpus)) return state.SkipWithError("no corpus here");
  for (auto _ : state) {
    for (const auto& file : std::filesystem::directory_iterator(corpus)) {
      // Takes both .ps and .eps.
      if (!file.path().string().ends_with("ps")) continue;
      IqvDocument document;
      if (!by_other_converter) {
        Convert(document, document.Open(file.path()));
      } else if (std::system(
                     ("ps2pdf -dEPSCrop '" + file.path().string() + "' - > /dev/null").c_str()) !=
                 0) {
        return state.SkipWithError("ps2pdf failed");
      }
    }
  }
}
BENCHMARK_CAPTURE(Corpus, folvane, false)->Unit(benchmark::kMillisecond)->UseRealTime();
// ps2pdf runs as a child, whose work only the clock shows.
BENCHMARK_CAPTURE(Corpus, ps2pdf, true)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
