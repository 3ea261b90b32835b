// A function, or a whole script, compiled. It doesn't need the syntax tree any more.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "javascript/engine/library/library.h"
#include "javascript/engine/machine/opcodes.h"
#include "javascript/engine/machine/property_cache.h"
#include "javascript/engine/machine/scope.h"
#include "javascript/engine/values/error.h"

class JSCode final : public JSCell {
 public:
  explicit JSCode(JSHeap&) {}

  struct Handler {
    std::uint32_t begin;  // what is thrown from here
    std::uint32_t end;    // up to here
    std::uint32_t target;
  };
  struct Location {
    std::uint32_t begin;  // this and the following instructions
    std::int32_t line;
    std::int32_t column;
  };
  struct RegExp {
    JSString* pattern;
    JSRegExpFlags flags;
  };

  // Bytes of memory outside of the cell.
  std::size_t OuterSize() const;
  // Where the instruction stands in the source.
  JSPosition Position(const JSInstruction* instruction) const;
  // Where to go on when the instruction throws; null when it isn't in a try block.
  const JSInstruction* FindHandler(const JSInstruction* instruction) const;

  std::vector<JSInstruction> instructions;
  std::vector<JSValue> constants;
  std::vector<JSPropertyCache> properties;
  std::vector<JSCode*> functions;
  std::vector<RegExp> regexps;
  std::vector<JSScopeLayout> layouts;
  std::vector<Handler> handlers;  // inner ones first
  std::vector<Location> locations;
  std::shared_ptr<const std::string> chunk_name;

  std::uint32_t length = 0;  // in instructions: what a call costs
  std::uint32_t parameters = 0;
  std::uint32_t variables = 0;  // registers that begin as undefined, the parameters first
  std::uint32_t registers = 0;
  // The register that gets the arguments object, or -1.
  std::int32_t arguments = -1;
  // The slots of the function's scope that the parameters stand in.
  std::vector<std::uint32_t> parameter_slots;
  bool has_eval = false;  // native functions that it calls may use its variables by name
  bool is_eval = false;   // what it declares can be deleted

 protected:
  void Mark(JSMarker& marker) const override;
};
