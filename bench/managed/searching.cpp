// Finding and redacting a word in a long document, beside reading its text.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <map>

#include "bench/managed/documents.h"

using namespace Varkel::Folvane;
using enum IqvReachTextOption;

namespace {

// Times search and redaction in a real document and in generated ones whose pages are all alike.
// FindWord walks through the matches and groups their rectangles by page; the redacting runs then
// take that map page by page. The generated documents come in growing sizes, so that time can be
// fitted to a straight line and held memory divided by the pages.
IqvDocument OpenThesis(benchmark::State& state) {
  IqvDocument document;
  // SkipWithError only marks the run as failed and doesn't leave the function, so the caller still
  // gets a document, though not an opened one.
  if (!document.Open("../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf"))
    state.SkipWithError("no corpus here");
  return document;
}

std::map<int, std::vector<IqvRectangle>> FindWord(IqvDocument& document, benchmark::State& state,
                                                  const char* word = "Topologie") {
  std::map<int, std::vector<IqvRectangle>> found;
  double count = 0;
  // The loop ends only at an empty result, so it relies on each call going one match further.
  for (; !document.ReachText(qvReachTextOptionCurrent, word).empty(); ++count) {
    const IqvDocument::TextMatch match = document.LastMatch();
    // Only the first rectangle of a match is kept, and front() needs the match to have at least
    // one.
    found[match.page_number].push_back(match.rectangles.front());
  }
  state.counters["matches"] = count;
  return found;
}

void ReadAllText(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document = OpenThesis(state);
    for (int page = 1; page <= document.PageCount(); ++page)
      benchmark::DoNotOptimize(document.GetPageText(page));
  }
}

void FindAll(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document = OpenThesis(state);
    benchmark::DoNotOptimize(FindWord(document, state));
  }
}

void RedactAll(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document = OpenThesis(state);
    // The map is ordered, so pages come in ascending order, and each page is redacted with one
    // call for all its rectangles.
    for (const auto& [page, rectangles] : FindWord(document, state)) {
      document.SetCurrentPageNumber(page);
      document.Redact(rectangles);
    }
    IqvMemoryStream copy;
    document.Save(copy);
  }
}

// A word that stands on every page: neither time nor memory may grow faster than the pages.
IqvDocument OpenPagesWithWord(std::int64_t pages) {
  std::string content = "BT /F 10 Tf 12 TL 50 740 Td";
  for (int line = 0; line < 40; ++line)
    content += line == 20 ? " (as this section says) '" : " (what stands on so many other lines) '";
  return OpenEqualPages(content + " ET",
                        "/MediaBox[0 0 612 792]"
                        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>",
                        static_cast<int>(pages));
}

double HeldKilobytes() {
  // Large blocks are mapped on their own and don't count in uordblks; hblkhd adds them.
  const auto info = mallinfo2();
  return static_cast<double>(info.uordblks + info.hblkhd) / 1024;
}

void FindOnEachPage(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document = OpenPagesWithWord(state.range());
    const double before = HeldKilobytes();
    // The returned map is gone at the end of this statement, so the difference below is what the
    // open document itself holds after the search.
    FindWord(document, state, "section");
    state.counters["KB/page"] = (HeldKilobytes() - before) / static_cast<double>(state.range());
  }
  state.SetComplexityN(state.range());
}

void RedactOnEachPage(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document = OpenPagesWithWord(state.range());
    for (const auto& [page, rectangles] : FindWord(document, state, "section")) {
      document.SetCurrentPageNumber(page);
      document.Redact(rectangles);
    }
  }
  state.SetComplexityN(state.range());
}

void Growing(benchmark::internal::Benchmark* run) {
  // The sizes are 256, 1024 and 4096 pages.
  run->RangeMultiplier(4)->Range(256, 4096)->Complexity(benchmark::oN);
  run->Unit(benchmark::kMillisecond);
}

BENCHMARK(FindOnEachPage)->Apply(Growing);
BENCHMARK(RedactOnEachPage)->Apply(Growing);
BENCHMARK(ReadAllText)->Unit(benchmark::kMillisecond);
BENCHMARK(FindAll)->Unit(benchmark::kMillisecond);
BENCHMARK(RedactAll)->Unit(benchmark::kMillisecond);

}  // namespace
