// What the language needs of the code for fonts and text, which keeps all its state behind this
// interface. psInstallFonts makes it when an interpreter is created.
#pragma once

#include <optional>
#include <string_view>

#include "psinterpreter/objects/object.h"

class psFontMachinery {
 public:
  virtual ~psFontMachinery() = default;
  // Names the objects that are kept from one operator to the next.
  virtual void Trace(psTracer&) const {}
  // `defineresource` is about to store an instance; answers what is to be stored in its place.
  virtual psObject OnDefineResource(std::string_view /*category*/, const psObject& /*key*/,
                                    const psObject& instance) {
    return instance;
  }
  virtual void OnUndefineResource(std::string_view /*category*/, const psObject& /*key*/) {}
  // `findresource` and `resourcestatus` have found no instance.
  virtual std::optional<psObject> LoadResource(std::string_view /*category*/,
                                               const psObject& /*key*/) {
    return std::nullopt;
  }
  virtual bool CanLoadResource(std::string_view /*category*/, const psObject& /*key*/) {
    return false;
  }
};

// Defines the font and text operators, the encodings and the procedure sets for fonts, and sets
// the interpreter's `fonts`. Global memory is current; all else of the language stands ready.
void psInstallFonts(psInterpreter& ps);
