/*
 * Runs a script to its end on the calling thread and reports errors through the callback.
 * JavaScript gets a fresh heap with a global object and a console, then its timers are served
 * until none is left. PostScript runs in an instance whose client passes its output to the
 * standard streams.
 */
#include "managed/script_console.h"

#include <chrono>
#include <iostream>
#include <thread>

#include "javascript/engine/library/global_object.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/run.h"
#include "javascript/engine/values/function.h"
#include "psinterpreter/execution/instance.h"
#include "psinterpreter/output/records.h"

namespace Varkel::Folvane {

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

}  // namespace

void qvRunJavaScript(const std::string& source, const std::string& name,
                     const qvScriptFailed& failed) {
  JSHeap heap;
  PrepareHeap(heap);
  // A script that fails here is reported once, and the timers it has set are not run.
  if (const auto failure = JSRunScript(heap, source, name)) return failed(failure->Describe());
  const auto tell = [&](const JSScriptFailure& failure) { failed(failure.Describe()); };
  // The result is the time in milliseconds until the next call is due, and a negative one ends the
  // loop. For 250 the output is flushed, the thread sleeps 250 ms and the timers are run again. An
  // error in a timer goes to tell and doesn't end the loop.
  for (std::int64_t wait = JSRunTimers(heap, tell); wait >= 0; wait = JSRunTimers(heap, tell)) {
    std::cout.flush();
    std::this_thread::sleep_for(std::chrono::milliseconds(wait));
  }
  std::cout.flush();
}

void qvRunPostScript(std::span<const std::uint8_t> file, const qvScriptFailed& failed) {
  struct Console : psClient {
    void OnStandardOutput(std::string_view text) override { std::cout << text; }
    void OnStandardError(std::string_view text) override { std::cerr << text; }
  } console;
  const auto program = psProgramSection(file);
  // An empty file is no error and runs as an empty program; only a file with bytes but no program
  // section is refused.
  if (program.empty() && !file.empty()) return failed("the header of the file is damaged");
  psInstance instance;
  instance.client = &console;
  if (psiCreate(instance) == 0) {
    psiAddInput(instance, program);
    psiRun(instance);
    psiDestroy(instance);
  }
  std::cout.flush();
  // This is read after psiDestroy and outside the branch, so a failure recorded while creating the
  // instance is reported too.
  if (instance.failure) failed(instance.failure->Describe());
}

}  // namespace Varkel::Folvane
