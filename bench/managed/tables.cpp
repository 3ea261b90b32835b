// Joining texts, finding a table in them, drawing it and exporting it. None of it may grow faster
// than the number of texts or cells: each is measured at two sizes, also on pages that mean harm.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <sstream>

#include "bench/managed/documents.h"
#include "managed/folvane.h"

using namespace Varkel::Folvane;

namespace {

// Fills one huge page with texts in a chosen layout and times one step on it. All steps have the
// same signature, so one can be the untimed preparation and another the measured part: Convert
// before Draw measures the drawing of a table, and Nothing before Export the export of loose
// texts. Each pair runs with 10,000 and 100,000 texts, and the items per second of the two sizes
// can be compared.
enum class Layout { Grid, Prose, OneSpot };

// Rows have 100 texts.
IqvDocument OpenTexts(Layout layout, std::int64_t count) {
  std::ostringstream content;
  content << "BT /F 8 Tf\n";
  for (std::int64_t i = 0; i < count; ++i) {
    const std::int64_t place = layout == Layout::OneSpot ? 0 : i;
    // In a grid, text 205 is in column 5 of row 2, at x = 10 + 5 * 140 = 710 and y = 14000 - 20 =
    // 13980; in prose its x is 180. On one spot, every text is at 10, 14000. The last of 100,000
    // texts is in row 999, at y = 4010, still above zero.
    const std::int64_t x = 10 + place % 100 * (layout == Layout::Prose ? 34 : 140);
    // Starting at 100,000 gives every text six digits, so all differ but have the same length.
    content << "1 0 0 1 " << x << ' ' << 14000 - place / 100 * 10 << " Tm (" << 100'000 + i
            << ") Tj\n";
  }
  content << "ET";
  return OpenHugePage(content.view());
}

using TableStep = bool (*)(IqvDocument&);

bool Nothing(IqvDocument&) {
  return true;
}
bool Optimize(IqvDocument& document) {
  return document.OptimizeDocument(2);
}
bool Convert(IqvDocument& document) {
  document.SelectAllObjects(true);
  return document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable);
}
bool Draw(IqvDocument& document) {
  std::ostringstream png;
  return document.DrawPage(1, png, 4);
}
bool Export(IqvDocument& document) {
  const auto file = std::filesystem::temp_directory_path() / "folvane_bench_tables.xls";
  const bool is_done = document.ExportToExcel(file);
  // Runs after a failed export too; a file that isn't there is no error for remove.
  std::filesystem::remove(file);
  // One cell can't hold all that lies on one spot.
  return is_done || document.ExportErrorText().find("characters") != std::string::npos;
}

void Tables(benchmark::State& state, Layout layout, TableStep before, TableStep measured) {
  for (auto _ : state) {
    // Building the page and the step before are left out of the time. The document is destroyed
    // while the clock runs again, so that is included.
    state.PauseTiming();
    IqvDocument document = OpenTexts(layout, state.range(0));
    const bool is_ready = before(document);
    state.ResumeTiming();
    if (!is_ready || !measured(document)) state.SkipWithError("a step failed");
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void TextCounts(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->Iterations(1);
}

BENCHMARK_CAPTURE(Tables, OptimizeGrid, Layout::Grid, Nothing, Optimize)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, OptimizeProse, Layout::Prose, Nothing, Optimize)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, OptimizeOneSpot, Layout::OneSpot, Nothing, Optimize)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, ConvertGrid, Layout::Grid, Nothing, Convert)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, ConvertOneSpot, Layout::OneSpot, Nothing, Convert)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, DrawTable, Layout::Grid, Convert, Draw)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, ExportTable, Layout::Grid, Convert, Export)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, ExportGrid, Layout::Grid, Nothing, Export)->Apply(TextCounts);
BENCHMARK_CAPTURE(Tables, ExportOneSpot, Layout::OneSpot, Nothing, Export)->Apply(TextCounts);

}  // namespace
