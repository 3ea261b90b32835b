// How long a page takes from its content to pixels.
#include <benchmark/benchmark.h>

#include <random>

#include "core/streams/stream.h"
#include "dc/screen/windows_dc.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "tests/support/pdf_classes.h"

namespace {

// A map of 100,000 short lines.
struct Map {
  Map() {
    document = qvMakeRef<qvReportDoc>(PageClasses());
    document->Pdf().SetPageCount(1);
    // The generator keeps its default seed, so each run draws the same map and times can be
    // compared.
    std::mt19937 random;
    std::string content;
    for (int i = 0; i < 100'000; ++i) {
      const unsigned x = random() % 500;
      const unsigned y = random() % 700;
      for (const unsigned number : {x, y}) {
        content += std::to_string(number);
        content += ".5 ";
      }
      content += "m ";
      // With x = 10 and y = 20 the line reads "10.5 20.5 m 19.25 27.25 l S".
      for (const unsigned number : {x + 9, y + 7}) {
        content += std::to_string(number);
        content += ".25 ";
      }
      content += "l S\n";
    }
    document->Pdf().GetPagePtr(0)->SetContent({content.begin(), content.end()});
  }
  qvPDFPage& Page() { return *document->Pdf().GetPagePtr(0); }

  qvRef<qvReportDoc> document;
};

void DrawMap(benchmark::State& state) {
  Map map;
  for (auto _ : state) {
    // The canvas is new in each pass, so making it counts in the time, while building the map does
    // not.
    qvCanvas canvas(612, 792, 0xFFFFFFFF);
    // This shrinks the step of a line from 8.75 by 6.75 units to about 0.44 by 0.34.
    canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
    qvGdiplusDC dc(canvas);
    qvDrawContent(map.Page(), dc);
  }
}
BENCHMARK(DrawMap)->Unit(benchmark::kMillisecond);

}  // namespace
