// What opening and saving ask of PDF objects: reading them all, and copying them into a new
// file, out of plain files and out of object streams.
#include <benchmark/benchmark.h>

#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"

namespace {

// A file of links, as many documents have them by the thousand, and the table of its objects.
struct Sample {
  Sample(std::int64_t count, XrefMode mode) {
    StreamWrapper stream;
    qvPDFTarget target(stream, mode);
    for (std::int64_t i = 0; i < count; ++i) {
      target.BeginObject(target.AddObject(), false)
          .WriteString(
              "<</Type/Annot/Subtype/Link/Rect[72.5 700.25 120 712]/Border[0 0 0]"
              "/A<</S/URI/URI(http://example.org/)>>/P 1 0 R/Contents(A link)>>");
      target.EndObject();
    }
    target.saveContainerObjects();
    for (std::uint32_t number = 0; number < target.GetXref().GetXrefSize(); ++number)
      table.push_back(target.GetXref().Get(number));
    bytes = static_cast<qvBasicStream&>(stream.GetStream()).Detach();
  }

  Bytes bytes;
  std::vector<XREF_ELEMENT> table;  // by number
};

const qvPDFClassTable classes;

template <class Work>
void Run(benchmark::State& state, const Work& work) {
  const Sample sample(state.range(0), static_cast<XrefMode>(state.range(1)));
  for (auto _ : state) {
    IqvPDFOwner owner(classes);
    qvPDFSource source(qvBasicStream::Over(sample.bytes), owner);
    std::uint32_t number = 0;
    for (const XREF_ELEMENT& place : sample.table)
      source.GetXref().SetXRef(number++, place.offset, place.type, place.index);
    work(source);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void ReadObjects(benchmark::State& state) {
  Run(state, [](qvPDFSource& source) {
    qvPDFContent content;
    for (std::uint32_t number = 1; number < source.GetXref().GetXrefSize(); ++number)
      benchmark::DoNotOptimize(source.ReadContent(number, content));
  });
}
BENCHMARK(ReadObjects)->ArgsProduct({{100'000}, {0, 2}})->Unit(benchmark::kMillisecond);

void CopyObjects(benchmark::State& state) {
  Run(state, [](qvPDFSource& source) {
    StreamWrapper stream;
    qvPDFTarget target(stream, XrefMode::Stream);
    for (std::uint32_t number = 1; number < source.GetXref().GetXrefSize(); ++number)
      target.GetNumber(source, number);
    benchmark::DoNotOptimize(target.WritePending());
  });
}
BENCHMARK(CopyObjects)->ArgsProduct({{100'000}, {0, 2}})->Unit(benchmark::kMillisecond);

}  // namespace
