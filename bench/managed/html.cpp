// Pages as web pages. Ten times the pages may take ten times as long. The file is
// FOLVANE_BENCH_FILE, or the book of the corpus; compare with `pdftohtml -c -s`.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "managed/folvane.h"

using namespace Varkel::Folvane;

namespace {

// Times the export of a document as web pages, in either of two kinds. Both benchmarks open their
// document first and hand it to ExportWebPages, which holds the timed loop, so opening isn't
// timed. One repeats a short letter to reach a given number of pages, the other takes a whole file
// as it is. The output goes to a folder of its own, which is removed with all its contents after
// the loop.
enum class WebKind { Html5, Classic };

void ExportWebPages(benchmark::State& state, IqvDocument& document, WebKind kind) {
  const auto folder = std::filesystem::temp_directory_path() / "folvane_bench_html";
  std::filesystem::create_directory(folder);
  for (auto _ : state) {
    const bool is_done = kind == WebKind::Html5
                             ? document.ExportToHTML5(folder / "pages.html")
                             : document.ExportToHTML(folder / "pages.htm", IqvHtmlExportOption{6});
    if (!is_done) state.SkipWithError("the export failed");
  }
  std::filesystem::remove_all(folder);
}

void WebPagesOfLetters(benchmark::State& state, WebKind kind) {
  IqvDocument document;
  if (!document.Open("examples/letter.pdf")) return state.SkipWithError("run it in the project");
  // The parentheses matter: they make a list of 100 or 1000 ones, so page 1 comes that often,
  // while braces would make a list of two numbers.
  document.Attribute("PageSequence").SetValue(std::vector<int>(state.range(0), 1));
  ExportWebPages(state, document, kind);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void WebPagesOfFile(benchmark::State& state, WebKind kind) {
  const char* const file = std::getenv("FOLVANE_BENCH_FILE");
  IqvDocument document;
  // The default path is relative, so it is found only from the right working directory.
  if (!document.Open(file ? file : "../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf"))
    return state.SkipWithError("set FOLVANE_BENCH_FILE");
  ExportWebPages(state, document, kind);
}

void WebPageCounts(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->Iterations(1);
}

BENCHMARK_CAPTURE(WebPagesOfLetters, Html5, WebKind::Html5)->Apply(WebPageCounts);
BENCHMARK_CAPTURE(WebPagesOfLetters, Classic, WebKind::Classic)->Apply(WebPageCounts);
BENCHMARK_CAPTURE(WebPagesOfFile, Html5, WebKind::Html5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WebPagesOfFile, Classic, WebKind::Classic)->Unit(benchmark::kMillisecond);

}  // namespace
