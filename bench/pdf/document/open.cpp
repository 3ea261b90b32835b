// Opening large documents: it must read little of them, and never take a step that grows with
// the square of their size.
#include <benchmark/benchmark.h>

#include "bench/pdf/document/big_pdf.h"
#include "pdf/document/classes.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/objects/class_table.h"

namespace {

// Times opening documents with very many pages or objects, reading all pages, and opening a file
// whose end is missing. The two sample files are written at their first use, shared by the
// benchmarks and kept until the program ends. Repair therefore damages only a copy.
const std::filesystem::path& ManyPages() {
  static const BigPDF file(100'000, 0);
  return file.Path();
}

const std::filesystem::path& ManyObjects() {
  static const BigPDF file(100, 1'000'000);
  return file.Path();
}

qvPDFClassTable& Classes() {
  static qvPDFClassTable classes;
  qvAddDocumentClasses(classes);
  return classes;
}

// The path is worked out before the call, so writing the sample isn't part of the time. Asking for
// the first page makes each round find a page as well as open the file.
void Open(benchmark::State& state, const std::filesystem::path& path) {
  for (auto _ : state) {
    qvPDFDocument document(Classes());
    if (document.OpenFile(path) != PDFOpenResult::Opened) state.SkipWithError("not opened");
    benchmark::DoNotOptimize(document.GetPagePtr(0));
  }
}

void OpenManyPages(benchmark::State& state) {
  Open(state, ManyPages());
}

void OpenManyObjects(benchmark::State& state) {
  Open(state, ManyObjects());
}

void ReadAllPages(benchmark::State& state) {
  for (auto _ : state) {
    qvPDFDocument document(Classes());
    document.OpenFile(ManyPages());
    for (std::size_t i = 0; i < document.GetPageCount(); ++i)
      benchmark::DoNotOptimize(document.GetPagePtr(i)->GetContent());
  }
}

// Without its table, all of the file has to be read.
void Repair(benchmark::State& state) {
  std::filesystem::path damaged = ManyObjects();
  damaged += ".damaged";
  std::filesystem::copy_file(ManyObjects(), damaged,
                             std::filesystem::copy_options::overwrite_existing);
  // This cuts off the trailer, the pointer to the table and the table's last rows. The objects
  // stand before the table, which is far longer than 1000 bytes, and stay whole.
  std::filesystem::resize_file(damaged, std::filesystem::file_size(damaged) - 1000);
  Open(state, damaged);
  std::filesystem::remove(damaged);
}

BENCHMARK(OpenManyPages)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenManyObjects)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadAllPages)->Unit(benchmark::kMillisecond);
BENCHMARK(Repair)->Unit(benchmark::kMillisecond);

}  // namespace
