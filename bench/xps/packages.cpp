// How long documents take to leave as XPS and to come back. Each benchmark runs at two sizes ten
// times apart: the times are to be ten times apart too, except for the first page.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "core/streams/stream.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "tests/support/make_pdf.h"
#include "tests/support/pdf_classes.h"
#include "xps/export/metro_export.h"
#include "xps/package/xps_package.h"

namespace {

qvRef<qvReportDoc> MakeDocument() {
  return qvMakeRef<qvReportDoc>(PageClasses());
}

// The stream owns its own copy of the bytes, so the document does not depend on the local string
// after the return. The font is named F in the resources because the text of Book selects it as
// /F.
qvRef<qvReportDoc> MakePages(std::int64_t count, const std::string& content) {
  const std::string pdf =
      MakeEqualPages(content,
                     "/MediaBox[0 0 612 792]"
                     "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>",
                     count);
  const auto document = MakeDocument();
  document->Pdf().Open(qvBasicStream::Owning({pdf.begin(), pdf.end()}));
  return document;
}

// So many pages of text.
qvRef<qvReportDoc> Book(std::int64_t pages) {
  // 14 TL is the step down that each ' operator makes before it shows its text. The 50 lines thus
  // stand from y = 736 to 750 - 50 * 14 = 50, all on the page.
  std::string content = "BT /F 11 Tf 14 TL 60 750 Td";
  for (int line = 0; line < 50; ++line)
    content += "(The quick brown fox jumps over the lazy dog, and then it does so once more.)'";
  return MakePages(pages, content + " ET");
}

// So many paths under one round clip.
qvRef<qvReportDoc> Map(std::int64_t paths) {
  // Two curves make a closed round shape between y = 25 and y = 775. W n turns it into the clip
  // without painting it, and it holds for all the paths that follow.
  std::string content = "0 400 m 0 900 612 900 612 400 c 612 -100 0 -100 0 400 c W n\n";
  for (std::int64_t i = 0; i < paths; ++i) {
    // The factors share no divisor with 600 and 787, so a starting point comes back only after 600
    // * 787 = 472,200 paths, more than the benchmarks ask for. For i = 20 the point is 140, 246.
    const std::string x = std::to_string(i * 37 % 600), y = std::to_string(i * 91 % 787);
    content += x + " " + y + " m " + x + ".9 " + y + ".7 l S\n";
  }
  return MakePages(1, content);
}

using Maker = qvRef<qvReportDoc> (*)(std::int64_t);

// The export writes to a path, so the package passes through a temporary file, which is read whole
// and then removed. Callers do this before their timed loop.
Bytes PackageOf(qvReportDoc& document) {
  const auto path = std::filesystem::temp_directory_path() / "folvane_bench.xps";
  xps::ExportToMetro(document, path, {});
  std::ifstream file(path, std::ios::binary);
  const Bytes package(std::istreambuf_iterator<char>(file), {});
  std::filesystem::remove(path);
  return package;
}

// The stream takes over the bytes it gets, so it is given a copy, and the caller keeps the package
// for its next pass. That copy is part of the time measured.
qvRef<qvReportDoc> Open(const Bytes& package) {
  const auto document = MakeDocument();
  qvOpenExternalDocument(*document, xps::CreatePackageForImport(*document),
                         *qvBasicStream::Owning(Bytes(package)));
  return document;
}

void Export(benchmark::State& state, Maker make) {
  const auto document = make(state.range());
  for (auto _ : state) {
    if (xps::ExportToMetro(*document, "/dev/null", {}) != S_OK) state.SkipWithError("no export");
  }
}
BENCHMARK_CAPTURE(Export, book, Book)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Export, map, Map)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// Only the way back is timed: each pass reads the package into a new document and saves that as
// PDF.
void ConvertToPdf(benchmark::State& state, Maker make) {
  const Bytes package = PackageOf(*make(state.range()));
  for (auto _ : state) {
    if (!Open(package)->SaveFile("/dev/null")) state.SkipWithError("not saved");
  }
}
BENCHMARK_CAPTURE(ConvertToPdf, book, Book)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ConvertToPdf, map, Map)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// Opening is timed together with drawing page 0, so work done on opening for the other pages would
// show at 1000 pages against 100.
void ShowFirstPage(benchmark::State& state) {
  const Bytes package = PackageOf(*Book(state.range()));
  for (auto _ : state) {
    if (!Open(package)->RenderPageToImage(0, {.dots_per_inch = 96}))
      state.SkipWithError("not shown");
  }
}
BENCHMARK(ShowFirstPage)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
