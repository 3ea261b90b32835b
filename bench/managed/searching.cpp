// Finding and redacting a word in a long document, beside reading its text.
#include <benchmark/benchmark.h>

#include <map>

#include "managed/folvane.h"

using namespace Varkel::Folvane;
using enum IqvReachTextOption;

namespace {

IqvDocument OpenThesis(benchmark::State& state) {
  IqvDocument document;
  if (!document.Open("../shared/corpus/009-pdflatex-geotopo/GeoTopo-komprimiert.pdf"))
    state.SkipWithError("no corpus here");
  return document;
}

std::map<int, std::vector<IqvRectangle>> FindWord(IqvDocument& document, benchmark::State& state) {
  std::map<int, std::vector<IqvRectangle>> found;
  double count = 0;
  for (; !document.ReachText(qvReachTextOptionCurrent, "Topologie").empty(); ++count) {
    const IqvDocument::TextMatch match = document.LastMatch();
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
    for (const auto& [page, rectangles] : FindWord(document, state)) {
      document.SetCurrentPageNumber(page);
      document.Redact(rectangles);
    }
    IqvMemoryStream copy;
    document.Save(copy);
  }
}

BENCHMARK(ReadAllText)->Unit(benchmark::kMillisecond);
BENCHMARK(FindAll)->Unit(benchmark::kMillisecond);
BENCHMARK(RedactAll)->Unit(benchmark::kMillisecond);

}  // namespace
