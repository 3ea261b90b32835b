// How the time of an export grows with the shapes and the words of one page.
#include <benchmark/benchmark.h>

#include <random>

#include "core/streams/stream.h"
#include "export/docx/docx_export.h"
#include "pdf/document/pages/page.h"
#include "report/document/report_doc.h"
#include "tests/support/pdf_classes.h"

namespace {

// Each piece is drawn at a place of its own.
void ExportScattered(benchmark::State& state, const std::string& piece) {
  const auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Pdf().SetPageCount(1);
  std::mt19937 random;
  std::string content;
  for (std::int64_t i = 0; i < state.range(0); ++i) {
    content += "q ." + std::to_string(random() % 10) + " G 1 0 0 1 " +
               std::to_string(random() % 550) + ".5 " + std::to_string(random() % 750) + ".25 cm " +
               piece + " Q\n";
  }
  document->Pdf().GetPagePtr(0)->SetContent({content.begin(), content.end()});
  for (auto _ : state) {
    if (FAILED(qvExportToDocx(*document, *qvBasicStream::Counting(), {})))
      state.SkipWithError("failed");
  }
  state.SetComplexityN(state.range(0));
}

void AtManySizes(benchmark::internal::Benchmark* run) {
  run->RangeMultiplier(10)->Range(1'000, 100'000)->Unit(benchmark::kMillisecond)->Complexity();
}

BENCHMARK_CAPTURE(ExportScattered, Lines, "0 0 m 9 7 l S")->Apply(AtManySizes);
BENCHMARK_CAPTURE(ExportScattered, Words, "BT /F 2 Tf (word) Tj ET")->Apply(AtManySizes);

}  // namespace
