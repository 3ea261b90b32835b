// What drawing and searching pages ask of fonts: codes of a run, their text, character maps.
#include <benchmark/benchmark.h>

#include "core/streams/stream.h"
#include "fonts/classes.h"
#include "fonts/font.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"

namespace {

// Times two things a font does with a line of text, splitting it into codes and turning it into
// text, each for a simple and a composite font. MakeFont parses a dictionary written as PDF text
// and lets a new font read it. Both benchmarks do this before their loops, so loading a font isn't
// part of the time.
qvRef<qvPDFFont> MakeFont(std::string_view text) {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddFontClasses(table);
    return table;
  }();
  // These statics are built in order at the first call, each from the one before, and serve every
  // later font.
  static IqvPDFOwner owner(classes);
  static qvPDFSource source(qvBasicStream::Owning({}), owner);
  qvPDFCoreObject dictionary;
  dictionary.ReadText(text);
  auto font = qvMakeRef<qvPDFFont>();
  font->ReadValue(dictionary.GetContent(), &source);
  return font;
}

constexpr std::string_view simple = "<</Subtype/Type1/BaseFont/Times-Roman>>";
constexpr std::string_view composite =
    "<</Subtype/Type0/Encoding/90ms-RKSJ-H/DescendantFonts[<</Subtype/CIDFontType0"
    "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]>>";

void ReadCodes(benchmark::State& state, std::string_view dictionary) {
  const auto font = MakeFont(dictionary);
  const std::string_view line = "A line of text as it stands on many a page, one after the other.";
  std::vector<IqvLineFont::Code> codes;
  for (auto _ : state) {
    // Clearing keeps the capacity, so later rounds needn't allocate it again.
    codes.clear();
    font->ReadCodes(line, codes);
    benchmark::DoNotOptimize(codes.data());
  }
  // The items are the bytes of the line, not the codes found in it.
  state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(line.size()));
}
BENCHMARK_CAPTURE(ReadCodes, simple, simple);
BENCHMARK_CAPTURE(ReadCodes, composite, composite);

void ReadText(benchmark::State& state, std::string_view dictionary) {
  const auto font = MakeFont(dictionary);
  const qvString line =
      qvString::FromBytes("A line of text as it stands on many a page, one after the other.");
  for (auto _ : state)
    benchmark::DoNotOptimize(font->DecodeStringW(line));
  state.SetItemsProcessed(state.iterations() * line.GetLength());
}
BENCHMARK_CAPTURE(ReadText, simple, simple);
BENCHMARK_CAPTURE(ReadText, composite, composite);

}  // namespace
