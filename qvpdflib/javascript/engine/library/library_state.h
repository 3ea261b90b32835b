// What the built-in library keeps for each heap, so that two documents share nothing.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "javascript/engine/library/library.h"
#include "javascript/engine/memory/heap.h"
#include "javascript/engine/regexp/regexp_program.h"
#include "platform/system/clock.h"

struct JSLibraryState {
  std::uint64_t random = static_cast<std::uint64_t>(qvNowMilliseconds());
  // Compiled patterns by their text: a map for each set of flags.
  std::map<std::string, std::shared_ptr<const JSRegExpProgram>, std::less<>> patterns[4];
  // What exec or test found last, and in which text. The RegExp constructor shows it, and keeps
  // the text alive until it has looked.
  JSRegExpMatch last_match;
  JSString* last_text = nullptr;
  qvTimers timers;
  JSFailureHandler on_timer_failure;  // while they run; may be empty
};

// The state of this heap, made on first use.
const std::shared_ptr<JSLibraryState>& JSLibrary(JSHeap& heap);
