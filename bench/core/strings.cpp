// What opening a document asks of strings, maps and numbers. The standard library's own
// containers run beside ours as a measure.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/text/string.h"
#include "core/values/map.h"
#include "platform/text.h"

namespace {

// Gives Im0, Im7, Im14 and so on: all different, with a common beginning as resource names have.
std::vector<std::string> Names(std::int64_t count) {
  std::vector<std::string> names;
  for (std::int64_t i = 0; i < count; ++i)
    names.push_back("Im" + std::to_string(i * 7));
  return names;
}

void MakeNames(benchmark::State& state) {
  const std::vector<std::string> names = Names(1000);
  for (auto _ : state) {
    for (const std::string& name : names) {
      // Makes a string and drops it at once, so its release is measured too.
      benchmark::DoNotOptimize(qvString::FromBytes(name));
    }
  }
  state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(MakeNames);

void CopyCompareHash(benchmark::State& state) {
  const qvString name = qvString::FromBytes("BitsPerComponent");
  // Made by a call of its own, so the comparison is between equal texts from two sources.
  const qvString same = qvString::FromBytes("BitsPerComponent");
  for (auto _ : state) {
    qvString copy = name;
    benchmark::DoNotOptimize(copy == same);
    benchmark::DoNotOptimize(copy.Hash());
  }
}
BENCHMARK(CopyCompareHash);

// Appends single characters. If each append copied the whole text, the rate per item would
// collapse between a thousand and a million.
void AppendInALoop(benchmark::State& state) {
  for (auto _ : state) {
    qvString text;
    for (std::int64_t i = 0; i < state.range(0); ++i)
      text.AppendA("x");
    benchmark::DoNotOptimize(text);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(AppendInALoop)->Arg(1000)->Arg(1'000'000);

// Fills a new map and then looks up each name once, the same way for both kinds of map. The
// function makes a key from a name, so the cost of making keys is part of the filling.
template <class Map, class Key>
void FillAndLookUp(benchmark::State& state, Key (*key)(std::string_view)) {
  const std::vector<std::string> names = Names(state.range(0));
  for (auto _ : state) {
    Map map;
    for (const std::string& name : names)
      map[key(name)] = 1;
    int found = 0;
    for (const std::string& name : names) {
      // Ours is asked with the plain name, without a string of its own being made. Both lookups
      // are dereferenced unchecked, since each name has just been put in.
      if constexpr (std::is_same_v<Key, qvString>) {
        found += *map.Lookup(name);
      } else {
        found += map.find(name)->second;
      }
    }
    // Each value is 1 and the names differ, so the sum must be their count. A map that loses
    // entries stops the run instead of giving a good time.
    if (found != state.range(0)) std::abort();
  }
  // An item is one name, filled in and looked up.
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
// Both types are named explicitly, which lets the lambda turn into the function pointer that the
// template expects.
void FillAndLookUpOurs(benchmark::State& state) {
  FillAndLookUp<qvStringMap<int>, qvString>(
      state, [](std::string_view name) { return qvString::FromBytes(name); });
}
void FillAndLookUpStandard(benchmark::State& state) {
  FillAndLookUp<std::unordered_map<std::string, int>, std::string>(
      state, [](std::string_view name) { return std::string(name); });
}
BENCHMARK(FillAndLookUpOurs)->Arg(5)->Arg(1000)->Arg(1'000'000);
BENCHMARK(FillAndLookUpStandard)->Arg(5)->Arg(1000)->Arg(1'000'000);

// Zero, whole numbers, a negative one and fractions of up to six digits, shared by the readers and
// the writers below.
constexpr const char* kNumbers[] = {"0", "12", "595.276", "-0.5", "1000", "0.333333", "72.25"};

void ReadNumbers(benchmark::State& state) {
  for (auto _ : state) {
    for (const char* number : kNumbers)
      benchmark::DoNotOptimize(ReadNumber(number));
  }
  // A round reads all seven numbers, so the rate is per number.
  state.SetItemsProcessed(state.iterations() * std::size(kNumbers));
}
BENCHMARK(ReadNumbers);

// The same texts through strtod, as the measure for ReadNumbers.
void ReadNumbersStandard(benchmark::State& state) {
  for (auto _ : state) {
    for (const char* number : kNumbers)
      benchmark::DoNotOptimize(std::strtod(number, nullptr));
  }
  state.SetItemsProcessed(state.iterations() * std::size(kNumbers));
}
BENCHMARK(ReadNumbersStandard);

void WriteNumbers(benchmark::State& state) {
  // The numbers are parsed before the timing, so the loop measures the writing alone.
  std::vector<double> values;
  for (const char* number : kNumbers)
    values.push_back(ReadNumber(number));
  // One buffer for all numbers; each overwrites the last.
  char text[kNumberLength];
  for (auto _ : state) {
    for (const double value : values)
      benchmark::DoNotOptimize(WriteNumber(text, value));
  }
  state.SetItemsProcessed(state.iterations() * std::size(kNumbers));
}
BENCHMARK(WriteNumbers);

// The same values and the same buffer length as above. %g gives six significant digits, just
// enough for 595.276.
void WriteNumbersStandard(benchmark::State& state) {
  std::vector<double> values;
  for (const char* number : kNumbers)
    values.push_back(ReadNumber(number));
  char text[kNumberLength];
  for (auto _ : state) {
    for (const double value : values) {
      benchmark::DoNotOptimize(std::snprintf(text, sizeof text, "%g", value));
    }
  }
  state.SetItemsProcessed(state.iterations() * std::size(kNumbers));
}
BENCHMARK(WriteNumbersStandard);

}  // namespace
