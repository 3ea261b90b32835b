// The time of a layout grows as the text does, whatever that is like.
#include <benchmark/benchmark.h>

#include "dc/device.h"
#include "pdf/syntax/objects/class_table.h"
#include "report/document/report_doc.h"
#include "report/text/layout/format_text.h"
#include "report/text/tagged_text.h"

namespace {

// Lays out, places every caret, and hands the pieces to a device that does nothing with them.
void LayOut(benchmark::State& state, std::u16string_view piece, const qvTextLayout& how) {
  const qvPDFClassTable classes;
  const auto document = qvMakeRef<qvReportDoc>(classes);
  const FString one = qvParseTaggedText(piece);
  FString text;
  while (text.GetLength() < state.range(0))
    text.AppendText(one);
  qvTextLayout layout = how;
  layout.box = {0, 0, 9000, 14000};
  for (auto _ : state) {
    const qvFormatText laid_out(text, {document.get()}, layout);
    benchmark::DoNotOptimize(laid_out.GetCharPositions());
    qvDC dc;
    laid_out.Draw(dc);
  }
  state.SetComplexityN(text.GetLength());
  state.SetItemsProcessed(state.iterations() * text.GetLength());
}

// From a page to 256 pages.
void Lengths(benchmark::internal::Benchmark* benchmark) {
  benchmark->RangeMultiplier(16)->Range(1 << 12, 1 << 20)->Complexity();
  benchmark->Unit(benchmark::kMillisecond);
}

constexpr std::u16string_view prose = u"Some <b>bold</b> and <fs:140000>larger</fs> words, ";
BENCHMARK_CAPTURE(LayOut, Justified, prose, {.horizontal = qvTextLayout::Across::Justify})
    ->Apply(Lengths);
BENCHMARK_CAPTURE(LayOut, OneLine, prose, {.single_line = true})->Apply(Lengths);
BENCHMARK_CAPTURE(LayOut, OneWord, u"end<i>less</i>", {})->Apply(Lengths);

}  // namespace
