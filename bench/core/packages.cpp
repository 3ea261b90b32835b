// What an export waits for: texts of a document into markup, markup into the package; and what
// an import waits for: the markup read back.
#include <benchmark/benchmark.h>

#include "core/packages/metro_string.h"
#include "core/text/string.h"
#include "platform/formats/xml.h"
#include "platform/formats/zip.h"

namespace {

// Into a text that keeps its memory from one page to the next.
void MakeMarkup(std::string& out) {
  const qvString text = qvString::FromWide(u"The quick brown fox & the lazy d\u00F6g");
  out = "<FixedPage>";
  for (int i = 0; i < 100'000; ++i) {
    out += "<Glyphs OriginX=\"";
    out += std::to_string(i * 7 % 1000);
    out += "\" OriginY=\"";
    out += std::to_string(i / 100);
    out += "\" FontUri=\"/Resources/f.odttf\" UnicodeString=\"";
    opc::MetroWriteEscaped(out, text);
    out += "\"/>\r\n";
  }
  opc::MetroWriteEndTag(out, "FixedPage");
}

std::span<const std::uint8_t> Bytes(const std::string& text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

void WriteMarkup(benchmark::State& state) {
  std::string markup;
  for (auto _ : state)
    MakeMarkup(markup);
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * markup.size()));
}
BENCHMARK(WriteMarkup)->Unit(benchmark::kMillisecond);

void ZipMarkup(benchmark::State& state) {
  std::string markup;
  MakeMarkup(markup);
  for (auto _ : state) {
    qvZipOutput output([](std::span<const std::uint8_t>) { return true; });
    output.Add("page", Bytes(markup));
    output.Finish();
  }
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * markup.size()));
}
BENCHMARK(ZipMarkup)->Unit(benchmark::kMillisecond);

void ReadMarkup(benchmark::State& state) {
  std::string markup;
  MakeMarkup(markup);
  for (auto _ : state) {
    qvXmlReader reader(Bytes(markup));
    while (reader.Next() < qvXmlReader::Node::End)
      benchmark::DoNotOptimize(reader.Name());
  }
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * markup.size()));
}
BENCHMARK(ReadMarkup)->Unit(benchmark::kMillisecond);

}  // namespace
