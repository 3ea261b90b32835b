// A save page by page: the peak of memory must stay level as the pages get more.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>

#include "managed/folvane.h"
#include "tests/support/noisy_bitmap.h"

using namespace Varkel::Folvane;

namespace {

// Measures how much memory a save needs when one page object is filled, saved and cleared again
// for every page of the output. The stream takes all bytes and keeps none, so the output doesn't
// add to the peak. StartSave comes before the first page and EndSave after the last.
class Nowhere : public IqvStream {
  bool CanWrite() const override { return true; }
  bool Write(std::span<const std::uint8_t>) override { return true; }
};

void SavePageByPage(benchmark::State& state) {
  for (auto _ : state) {
    IqvDocument document;
    document.InitBlank();
    const IqvPage page = document.GetPage(1);
    document.StartSave(std::make_shared<Nowhere>());
    for (unsigned number = 0; number < state.range(); ++number) {
      const IqvObject picture = page.CreateObject(IqvObjectType::qvObjectTypePicture, "");
      picture.Attribute("ImageFileData").SetValue(MakeNoisyBitmap(128, number));
      picture.SetCoordinates({1000, 3000, 5000, 7000});
      const IqvObject text = page.CreateObject(IqvObjectType::qvObjectTypeText, "");
      text.Attribute("Text").SetValue("Page " + std::to_string(number));
      text.SetCoordinates({1000, 1000, 5000, 2000});
      if (!document.SavePage(page)) return state.SkipWithError("page not saved");
      // The same page is filled again in the next round. Without this, page 1000 would also carry
      // the objects of the 999 before it.
      page.Clear();
    }
    if (!document.EndSave()) return state.SkipWithError("not saved");
  }
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives ru_maxrss in kilobytes. It is the highest value of the whole process and never
  // falls, which is why the sizes below go upwards.
  state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(SavePageByPage)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
