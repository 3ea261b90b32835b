// Pages on their way into PDF content: maps of many lines, and pages full of text.
#include <benchmark/benchmark.h>

#include <cmath>

#include "dc/pdf/pdf_dc.h"
#include "pdf/document/document.h"
#include "pdf/syntax/stream_wrapper.h"
#include "tests/support/pdf_classes.h"

namespace {

// Draws 100,000 open lines of six points each. The paths are built once before the timing, so the
// loop measures how they become content.
void Map(benchmark::State& state) {
  std::vector<qvPathRef> paths;
  for (int i = 0; i < 100'000; ++i) {
    qvPathBuilder path;
    // Spreads the starting points: path 11001 begins at (1, 1571). The fractions added to the
    // later points make the writer deal with decimals.
    path.MoveTo({static_cast<float>(i % 11000), static_cast<float>(i / 7)});
    for (int k = 1; k < 6; ++k) {
      path.LineTo({static_cast<float>(i % 11000 + k * 37) + 0.3f,
                   static_cast<float>(i / 7 + k * k % 11) + 0.7f});
    }
    paths.push_back(path.Finish());
  }
  // The document is shared by all rounds, while the stream and the device context are made anew in
  // each.
  qvPDFDocument document(PageClasses());
  document.SetPageCount(1);
  for (auto _ : state) {
    StreamWrapper stream;
    qvPdfDC dc(stream, 16838, document);
    // Without a brush the paths are stroked and not filled.
    dc.SelectBrush(qvFill::None());
    for (std::size_t i = 0; i < paths.size(); ++i) {
      // The pen is selected for each path, but its colour changes after every hundred: paths 0 to
      // 99 are black, 100 to 199 red.
      dc.SelectPen(qvPen(10, i / 100 % 2 ? qvRGB(200, 30, 30) : 0));
      dc.DrawPath(paths[i], FillRule::EvenOdd);
    }
  }
}
BENCHMARK(Map)->Unit(benchmark::kMillisecond);

void Text(benchmark::State& state) {
  qvPDFDocument document(PageClasses());
  document.SetPageCount(1);
  auto font = qvMakeRef<qvPDFFont>();
  font->ReadText("<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Encoding/WinAnsiEncoding>>");
  // The line has 91 characters, so the loop below draws 20,000 / 91 = 219 lines, rounded down.
  const qvString line = qvString::FromBytes(
      "The quick brown fox jumps over the lazy dog, and then again, for a hundred glyphs in a "
      "line");
  for (auto _ : state) {
    StreamWrapper stream;
    qvPdfDC dc(stream, 16838, document);
    // The context gets a plain pointer. The reference held outside the loop keeps the font alive
    // as long as the context.
    dc.SelectFont(font.get());
    for (int i = 0; i < 20'000 / line.GetLength(); ++i) {
      dc.DrawText({.x = 500, .y = static_cast<float>(i * 70), .text = &line});
    }
  }
}
BENCHMARK(Text)->Unit(benchmark::kMillisecond);

}  // namespace
