// Signing and verifying FOLVANE_BENCH_FILE with the key in the PEM file FOLVANE_BENCH_KEY, beside a
// plain save. Compare with `openssl dgst -sha1 FILE`.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>

#include "managed/folvane.h"

namespace {

using namespace Varkel::Folvane;

// Times opening and saving a document, with and without a signature, and then opening the result
// and checking its signature. Both benchmarks share this file: each save replaces it, and Verify
// reads what the last one left.
const std::filesystem::path target = std::filesystem::temp_directory_path() / "folvane_bench.pdf";

void SaveSigned(benchmark::State& state) {
  const char* const file = std::getenv("FOLVANE_BENCH_FILE");
  const char* const key = std::getenv("FOLVANE_BENCH_KEY");
  if (!file || !key) return state.SkipWithError("no document or no key");
  std::ifstream pem(key);
  // The key is read once, before the timing starts.
  const IqvValue::Bytes bytes(std::istreambuf_iterator<char>(pem), {});
  for (auto _ : state) {
    IqvDocument document;
    // Set in the unsigned run as well, so that the two runs differ only by the signing.
    document.Attribute("CertificationContext")
        .SetValue(qvFolvaneLib::MakeCertificationContext(bytes));
    const bool signs = state.range(0) != 0;
    if (!document.Open(file) ||
        (signs && !document.DigitalSignature("", "", "", "", 0, 0, 0, 0, 0)) ||
        !document.Save(target))
      state.SkipWithError("not saved");
  }
}
// The signed run must stay last: Verify follows it and needs a signed file.
BENCHMARK(SaveSigned)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// What was saved last.
void Verify(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document;
    if (!document.Open(target) ||
        document.ObjectByName("Signature").Attribute("SignatureResult").Value().ToInt() != 1)
      state.SkipWithError("not valid");
  }
}
BENCHMARK(Verify)->Unit(benchmark::kMillisecond);

}  // namespace
