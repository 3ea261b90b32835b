// Ciphers and digests over a megabyte; `openssl speed -evp NAME` is what to compare with.
#include <benchmark/benchmark.h>

#include "core/ciphers/cipher.h"
#include "core/ciphers/md5.h"
#include "core/ciphers/sha256.h"

namespace {

constexpr std::size_t size = 1 << 20;

// Runs the work on one buffer that is made before the timing starts. Work that changes it in place
// finds the result of the round before, which does not matter to the speed.
template <class Work>
void Run(benchmark::State& state, Work work) {
  Bytes data(size, 'a');
  for (auto _ : state) {
    work(data);
    benchmark::DoNotOptimize(data.data());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}

void Rc4(benchmark::State& state) {
  // Set up outside the loop, so the key schedule is not measured and the key stream goes on from
  // round to round.
  qvRC4Context cipher(Bytes(16, 1));
  Run(state, [&](Bytes& data) { cipher.Crypt(data); });
}

void AesEncrypt(benchmark::State& state) {
  qvAESContext cipher;
  // The benchmark's argument, 0 or 1, is handed on as the second parameter, so both settings are
  // timed with the same key.
  cipher.SetKey(Bytes(16, 1), state.range(0) != 0);
  qvAESContext::Block chain{};
  Run(state, [&](Bytes& data) { cipher.EncryptChain(data, chain); });
}

void AesDecrypt(benchmark::State& state) {
  qvAESContext cipher;
  // Decrypts bytes that were never encrypted; the time is what counts.
  cipher.SetKey(Bytes(16, 1), state.range(0) != 0);
  qvAESContext::Block chain{};
  Run(state, [&](Bytes& data) { cipher.DecryptChain(data, chain); });
}

void Md5(benchmark::State& state) {
  // The digest is handed to the benchmark so that the compiler cannot drop its computation.
  Run(state, [](Bytes& data) { benchmark::DoNotOptimize(qvMD5(data)); });
}

void Sha256(benchmark::State& state) {
  Run(state, [](Bytes& data) { benchmark::DoNotOptimize(qvSHA256(data)); });
}

}  // namespace

BENCHMARK(Rc4);
BENCHMARK(AesEncrypt)->ArgName("hardware")->Arg(0)->Arg(1);
BENCHMARK(AesDecrypt)->ArgName("hardware")->Arg(0)->Arg(1);
BENCHMARK(Md5);
BENCHMARK(Sha256);
