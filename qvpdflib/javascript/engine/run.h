// What a host needs to run scripts: make a heap, give it a global scope object (GlobalObject, or
// one with that as its prototype), and run texts.
//
// The way of a script through the engine: the scanner and the grammar make a syntax tree
// (chunk.h), the resolver finds out what its names mean, the compiler turns it into instructions
// (opcodes.h), the interpreter runs them.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "javascript/engine/memory/heap.h"
#include "javascript/engine/values/error.h"

struct JSScriptFailure {
  std::string text;
  // Where it happened, unless the text tells.
  JSPosition position;

  // The text with its position.
  std::string Describe() const;
};

// Does work that runs script code, and catches all that this throws.
std::optional<JSScriptFailure> JSRunGuarded(JSHeap& heap,
                                            const std::function<void(JSLocalRoots&)>& work);

// Parses the text, or finds what was parsed when the same text came before, and runs it in the
// heap's global scope. The name is what error messages call it. Answers nothing when it ran to
// its end.
std::optional<JSScriptFailure> JSRunScript(JSHeap& heap, std::string source, std::string name);
