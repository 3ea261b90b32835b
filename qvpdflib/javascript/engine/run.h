// What a host needs to run scripts: make a heap, give it a global scope object, and run texts.
#pragma once

#include <optional>
#include <string>

#include "javascript/engine/heap.h"

// Parses the text, or finds what was parsed when the same text came before, and runs it in the
// heap's global scope. The name is what error messages call it. Answers nothing when it ran to
// its end, else why not, and where.
std::optional<std::string> JSRunScript(JSHeap& heap, std::string source, std::string name);
