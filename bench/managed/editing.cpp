// What a host waits for when it edits very many objects or pages, with undo switched on. None of it
// may grow faster than the number: each is measured at two sizes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <sstream>

#include "bench/managed/documents.h"

using namespace Varkel::Folvane;

namespace {

// Times one editing step after others have prepared the document. Last takes a list of steps, runs
// all but the final one untimed, and then times that one. The steps share their state through
// Work: Read collects the objects that Name, Change, Reverse, Shuffle and Delete go through, and
// Name collects the names that Find and FindOnPage look up. A list must therefore keep this order,
// or a later step has nothing to do and seems fast.
struct Work {
  IqvDocument document;
  std::int64_t count;
  std::vector<IqvObject> objects = {};
  std::vector<std::string> names = {};
};
using Step = void (*)(Work&);

// Steps get no benchmark state to report to, so a failure is thrown.
void Require(bool is_done) {
  if (!is_done) throw std::runtime_error("a step failed");
}

// Needs the map that Last builds for lists beginning with Read. The check makes sure that each
// path became one object, so the later steps really handle count objects.
void Read(Work& work) {
  work.objects = work.document.GetPage(1).Objects();
  Require(std::ssize(work.objects) == work.count);
}
void Name(Work& work) {
  for (const IqvObject& object : work.objects)
    work.names.push_back(object.Name());
}
void Find(Work& work) {
  for (const std::string& name : work.names)
    Require(bool(work.document.ObjectByName(name)));
}
void FindOnPage(Work& work) {
  const IqvPage page = work.document.GetPage(1);
  for (const std::string& name : work.names)
    Require(bool(page.ObjectByName(name)));
}
void Change(Work& work) {
  for (const IqvObject& object : work.objects)
    Require(object.Attribute("StrokeColor").SetValue(IqvColor(200, 0, 0)));
}
// Changes only the list in Work, not the document, and so sets the order in which Delete works.
void Reverse(Work& work) {
  std::ranges::reverse(work.objects);
}
// The default seed gives the same order in each run.
void Shuffle(Work& work) {
  std::ranges::shuffle(work.objects, std::mt19937());
}
void Delete(Work& work) {
  for (const IqvObject& object : work.objects)
    Require(object.Delete());
}
void Create(Work& work) {
  const IqvPage page = work.document.GetPage(1);
  for (int i = 0; i < work.count; ++i) {
    const IqvObject frame = page.CreateObject(IqvObjectType::qvObjectTypeFrame);
    // No two frames share a place: 5 gives 5, 0 and 9005 gives 5, 900.
    Require(frame.SetCoordinates({i % 9000, i / 10, i % 9000 + 200, i / 10 + 100}));
  }
}
void AppendPages(Work& work) {
  // The count is asked anew each time, since it grows with each page, and asking is part of the
  // time.
  for (int i = 0; i < work.count; ++i)
    Require(work.document.AddPage(work.document.PageCount()));
}
void PrependPages(Work& work) {
  for (int i = 0; i < work.count; ++i)
    Require(work.document.AddPage(0));
}
// The copies get names of their own.
void PlaceText(Work& work) {
  const IqvObject text = work.document.GetPage(1).CreateObject(IqvObjectType::qvObjectTypeText);
  Require(text.Attribute("Text").SetValue("copied"));
}
void DuplicateFirstPage(Work& work) {
  for (int i = 0; i < work.count; ++i)
    Require(work.document.DuplicatePage(1));
}
void DuplicateLastPage(Work& work) {
  for (int i = 0; i < work.count; ++i)
    Require(work.document.DuplicatePage(work.document.PageCount()));
}
void MovePages(Work& work) {
  for (int i = 0; i < work.count; ++i)
    Require(work.document.MovePages(1, 1, work.document.PageCount()));
}
void PrependBookmarks(Work& work) {
  for (int i = 0; i < work.count; ++i)
    work.document.RootBookmark().InsertChild(0, "New", "");
}
void DeleteLastPages(Work& work) {
  // One page is left at the end. After AppendPages there are count + 1 pages, so this deletes
  // count of them.
  while (work.document.PageCount() > 1)
    Require(work.document.DeletePage(work.document.PageCount()));
}
void DeleteFirstPages(Work& work) {
  while (work.document.PageCount() > 1)
    Require(work.document.DeletePage(1));
}
void Undo(Work& work) {
  // Goes back through all levels, not just those of the step before: after AppendPages and
  // DeleteFirstPages it takes back the appending as well.
  while (work.document.UndoLevels() > 0)
    Require(work.document.Undo());
}
void Save(Work& work) {
  std::ostringstream file;
  Require(work.document.Save(file));
}

// Only the last step is timed.
template <Step... steps>
void Last(benchmark::State& state) {
  constexpr Step all[] = {steps...};
  // Only lists that begin with Read need count paths. The others make their own objects, pages or
  // bookmarks and start from a page with a single path.
  Work work{OpenMap(all[0] == Read ? state.range() : 1), state.range()};
  // With a single step this span is empty, and nothing runs before the timing.
  for (const Step step : std::span(all).first(sizeof...(steps) - 1))
    step(work);
  for (auto _ : state)
    all[sizeof...(steps) - 1](work);
}

void Objects(benchmark::internal::Benchmark* run) {
  // One iteration, because a step changes the document it works on: a second round of Delete would
  // go through objects that are already deleted.
  run->Arg(10'000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);
}
void Pages(benchmark::internal::Benchmark* run) {
  run->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK(Last<Read>)->Apply(Objects);
BENCHMARK(Last<Read, Name>)->Apply(Objects);
BENCHMARK(Last<Read, Name, Find>)->Apply(Objects);
BENCHMARK(Last<Read, Name, FindOnPage>)->Apply(Objects);
BENCHMARK(Last<Read, Change>)->Apply(Objects);
BENCHMARK(Last<Read, Change, Undo>)->Apply(Objects);
BENCHMARK(Last<Read, Change, Save>)->Apply(Objects);
// First to last, last to first and shuffled: together these show whether the time depends on where
// an object stands.
BENCHMARK(Last<Read, Delete>)->Apply(Objects);
BENCHMARK(Last<Read, Reverse, Delete>)->Apply(Objects);
BENCHMARK(Last<Read, Shuffle, Delete>)->Apply(Objects);
BENCHMARK(Last<Read, Delete, Undo>)->Apply(Objects);
BENCHMARK(Last<Read, Delete, Save>)->Apply(Objects);
BENCHMARK(Last<Create>)->Apply(Objects);
BENCHMARK(Last<Create, Undo>)->Apply(Objects);
BENCHMARK(Last<Create, Save>)->Apply(Objects);
BENCHMARK(Last<AppendPages>)->Apply(Pages);
BENCHMARK(Last<PrependPages>)->Apply(Pages);
BENCHMARK(Last<PlaceText, DuplicateFirstPage>)->Apply(Pages);
BENCHMARK(Last<PlaceText, DuplicateFirstPage, Undo>)->Apply(Pages);
BENCHMARK(Last<PlaceText, DuplicateLastPage>)->Apply(Pages);
BENCHMARK(Last<AppendPages, MovePages>)->Apply(Pages);
BENCHMARK(Last<PrependBookmarks>)->Apply(Objects);
BENCHMARK(Last<AppendPages, DeleteLastPages>)->Apply(Pages);
BENCHMARK(Last<AppendPages, DeleteFirstPages>)->Apply(Pages);
BENCHMARK(Last<AppendPages, DeleteFirstPages, Undo>)->Apply(Pages);
BENCHMARK(Last<AppendPages, Save>)->Apply(Pages);
