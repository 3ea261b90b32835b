/*
 * Gives tests a heap with the standard global object plus println and collect. println writes
 * through one pointer shared by all hosts, which Run aims at its own local text, so it may be
 * called only during a Run, and one Run must end before another begins.
 */
#include "tests/javascript/engine/script_host.h"

#include "javascript/engine/library/global_object.h"
#include "javascript/engine/run.h"
#include "javascript/engine/values/function.h"

namespace {

std::string* output;  // of the script that runs

JSValue PrintLine(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  output->append(arguments[0].ToString(roots)->Text()).append("\n");
  return JSValue();
}

JSValue Collect(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  roots.Heap().Collect();
  return JSValue();
}

constexpr JSMethod functions[] = {{"println", 1, PrintLine}, {"collect", 0, Collect}};

}  // namespace

ScriptHost::ScriptHost(Limits* limits) : heap_(nullptr, limits) {
  JSLocalRoots roots(heap_);
  auto* global = roots.Make<GlobalObject>();
  JSPutMethods(global, functions, JSDontEnum, roots);
  heap_.SetGlobalScopeObject(global);
}

std::string ScriptHost::Run(std::string_view source) {
  std::string printed;
  output = &printed;
  if (const auto error = JSRunScript(heap_, std::string(source), "test")) printed += error->text;
  return printed;
}
