// A heap with the standard names and println, whose output the tests read.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "javascript/engine/memory/heap.h"

class ScriptHost {
 public:
  explicit ScriptHost(Limits* limits = nullptr);

  // Runs a script; answers what it printed, and after it the error that ended it, if any.
  std::string Run(std::string_view source);
  JSHeap& Heap() { return heap_; }
  JSObject& Global() { return *heap_.GetGlobalScopeObject(); }

 private:
  JSHeap heap_;
};
