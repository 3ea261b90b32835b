// What a field tells its scripts, and what they answer. The script bindings show it as the object
// "event"; the field reads back only what the kind of event lets a script change.
#pragma once

#include <cstdint>

#include "core/text/string.h"

class qvFieldEx;

struct qvFieldEvent {
  enum class Kind : std::uint8_t {
    Keystroke,  // text is about to be typed or pasted
    Format,     // how the value shall be shown
    Validate,   // the field is about to take the value
    Calculate,  // other fields have changed
  };
  static constexpr int kind_count = 4;

  Kind kind = Kind::Keystroke;
  qvFieldEx* target = nullptr;  // lives as long as the event
  qvString value = {};
  // Of a keystroke: what comes in place of the characters from start to end.
  qvString change = {};
  std::int32_t selection_start = 0;
  std::int32_t selection_end = 0;
  bool will_commit = false;  // the last keystroke, with the whole value
  bool result = true;        // false refuses

  // "Keystroke"
  const char* GetName() const;
};
