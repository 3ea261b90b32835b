#include "apps/folvane/script.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <thread>

#include "apps/folvane/messages.h"
#include "javascript/engine/library/global_object.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/run.h"
#include "javascript/engine/values/function.h"
#include "psinterpreter/execution/instance.h"
#include "psinterpreter/output/records.h"

namespace {

JSValue PrintLine(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  std::cout << arguments[0].ToString(roots)->Text() << '\n';
  return JSValue();
}

void PrepareHeap(JSHeap& heap) {
  constexpr JSMethod methods[] = {{"println", 1, PrintLine}};
  JSLocalRoots roots(heap);
  auto* global = roots.Make<GlobalObject>();
  heap.SetGlobalScopeObject(global);
  JSObject* console = roots.NewObject();
  JSPutMethods(console, methods, 0, roots);
  global->Put("console", console, roots, JSDontEnum);
}

bool IsPostScript(const std::filesystem::path& path, std::string_view source) {
  std::string extension = path.extension().string();
  std::ranges::transform(extension, extension.begin(),
                         [](unsigned char letter) { return std::tolower(letter); });
  return source.starts_with("%!") || extension == ".ps" || extension == ".eps";
}

// Pages are run and dropped.
int RunPostScript(const char* path, std::string_view source) {
  struct Console : psClient {
    void OnStandardOutput(std::string_view text) override { std::cout << text; }
    void OnStandardError(std::string_view text) override { std::cerr << text; }
  } console;
  const auto program =
      psProgramSection({reinterpret_cast<const std::uint8_t*>(source.data()), source.size()});
  if (program.empty() && !source.empty()) return Fail(path, "the header of the file is damaged");
  psInstance instance;
  instance.client = &console;
  if (psiCreate(instance) == 0) {
    psiAddInput(instance, program);
    psiRun(instance);
    psiDestroy(instance);
  }
  std::cout.flush();
  if (instance.failure) return Fail(path, instance.failure->Describe());
  return std::cout ? 0 : Fail(path, "the output can't be written");
}

}  // namespace

int RunScriptFile(const char* path) {
  if (std::filesystem::is_directory(path)) return Fail(path, std::strerror(EISDIR));
  std::ifstream file(path, std::ios::binary);
  if (!file) return Fail(path, std::strerror(errno));
  std::string source{std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  if (source.starts_with(byte_order_mark)) source.erase(0, byte_order_mark.size());
  if (IsPostScript(path, source)) return RunPostScript(path, source);

  JSHeap heap;
  PrepareHeap(heap);
  if (const auto failure = JSRunScript(heap, std::move(source), path)) {
    return Fail(path, failure->Describe());
  }
  int status = 0;
  const auto tell = [&](const JSScriptFailure& failure) {
    status = Fail(path, failure.Describe());
  };
  for (std::int64_t wait = JSRunTimers(heap, tell); wait >= 0; wait = JSRunTimers(heap, tell)) {
    std::cout.flush();
    std::this_thread::sleep_for(std::chrono::milliseconds(wait));
  }
  std::cout.flush();
  return std::cout ? status : Fail(path, "the output can't be written");
}
