// What a user waits for in a view. On a page of 100,000 paths, a step of a drag and a typed
// character must cost less than a tenth of a full paint; leafing through a long document must not
// keep a picture of each page.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "bench/managed/documents.h"

using namespace Varkel::Folvane;
using enum IqvMouseEvent::Kind;

namespace {

struct Shown : IqvPanel {
  explicit Shown(IqvDocument opened) : document(std::move(opened)) {
    Resize(1000, 800);
    view.Create({0, 0, 1000, 800});
    document.SetView(&view);
    document.SetZoomFactor(100);
    Paint();
  }
  void Mouse(IqvMouseEvent::Kind kind, int x, int y) {
    SendMouse({kind, x, y});
    Paint();
  }

  IqvDocument document;
  IqvReportView view{*this, document};
};

constexpr int path_count = 100'000;

void FullPaint(benchmark::State& state) {
  Shown shown(OpenMap(path_count));
  for (auto _ : state) {
    shown.document.Refresh();
    shown.Paint();
  }
}

void ScrollStep(benchmark::State& state) {
  Shown shown(OpenMap(path_count));
  for (int by = 20; auto _ : state) {
    shown.view.Scroll(0, by = -by);
    shown.Paint();
  }
}

void DragStep(benchmark::State& state) {
  Shown shown(OpenMap(path_count));
  shown.document.SetReportState(IqvReportState::qvReportStateDesign);
  shown.Mouse(LeftDown, 400, 400);
  if (shown.document.GetSelectedObjectCount() != 1) state.SkipWithError("nothing was hit");
  for (int step = 0; auto _ : state)
    shown.Mouse(Move, 410 + ++step % 100, 400);
}

void TypedCharacter(benchmark::State& state) {
  Shown shown(OpenMap(path_count));
  shown.document.SetReportState(IqvReportState::qvReportStateDesign);
  shown.document.CurrentPage().Objects();
  shown.document.DoCommandTool(IqvCommandTool::qvCommandToolLabel);
  shown.Mouse(LeftDown, 300, 300);
  shown.Mouse(Move, 600, 500);
  shown.Mouse(LeftUp, 600, 500);
  for (auto _ : state) {
    if (!shown.SendText("a")) state.SkipWithError("no editor is open");
    shown.Paint();
  }
}

void LeafThrough1000Pages(benchmark::State& state) {
  const auto most_memory = [] {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_maxrss);
  };
  Shown shown(OpenMap(200, 1000));
  shown.view.SetReportView(IqvReportViewType::qvReportViewPageContinuous);
  const double before = most_memory();
  for (auto _ : state) {
    shown.SendKeyDown({IqvKey::PageDown});
    shown.Paint();
  }
  state.counters["KB/page"] = (most_memory() - before) / 1000;
}

// First, while the process has not yet held more for the others.
BENCHMARK(LeafThrough1000Pages)->Iterations(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(FullPaint)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(ScrollStep)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(DragStep)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(TypedCharacter)->Iterations(200)->Unit(benchmark::kMillisecond);

}  // namespace
