// What must not grow with the size of the data (`get`, `save`), or only as it does (reading).
#include <benchmark/benchmark.h>

#include <string>

#include "psinterpreter/execution/instance.h"

namespace {

// Setup runs once, before the timed loop. The work then runs on the same instance pass after pass,
// so it has to leave the stacks as it found them.
void Measure(benchmark::State& state, const std::string& setup, const std::string& work) {
  psInstance instance;
  psiCreate(instance);
  psiExecString(instance, "/size " + std::to_string(state.range(0)) + " def " + setup);
  for (auto _ : state) {
    if (psiExecString(instance, work) < 0)
      state.SkipWithError(instance.failure->Describe().c_str());
  }
  state.SetComplexityN(state.range(0));
}

void GetLastElement(benchmark::State& state) {
  // The count of gets stays at 10000 whatever the size, so a time that grows here comes from get
  // itself.
  Measure(state, "/a size array def /last size 1 sub def", "10000 {a last get pop} repeat");
}
BENCHMARK(GetLastElement)->Range(1 << 6, 1 << 18)->Complexity();

void SaveAndRestore(benchmark::State& state) {
  // The put between save and restore changes one element of live, so each restore has an old value
  // to bring back.
  Measure(state, "/live [size {[1]} repeat] def", "1000 {save live 0 null put restore} repeat");
}
BENCHMARK(SaveAndRestore)->Range(1 << 6, 1 << 18)->Complexity();

void ReadJob(benchmark::State& state) {
  std::string job;
  for (int line = 0; line < state.range(0); ++line)
    job += "12.5 30 moveto (text) pop % and a comment\n";
  Measure(state, "", job);
  state.SetBytesProcessed(state.iterations() * std::ssize(job));
}
BENCHMARK(ReadJob)->Range(1 << 6, 1 << 18)->Complexity();

}  // namespace
