// Regular expressions as script objects. Their "lastIndex" counts bytes of the UTF-8 text; the
// positions that String methods answer count characters, as all others do.
#pragma once

#include <memory>

#include "javascript/engine/library/library.h"
#include "javascript/engine/regexp/regexp_program.h"

class JSRegExp final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::RegExp;

  JSRegExp(JSHeap& heap, JSString* source, JSRegExpFlags flags,
           std::shared_ptr<const JSRegExpProgram> program);

  JSString* Source() const { return source_; }
  JSRegExpFlags Flags() const { return flags_; }

  // The first match at or behind a byte of the text. Throws a RangeError when the search takes
  // too long.
  bool Search(JSString* text, std::uint32_t position, JSRegExpMatch& match,
              JSLocalRoots& roots) const;
  // The match after the given one.
  bool SearchNext(JSString* text, JSRegExpMatch& match, JSLocalRoots& roots) const;

  double LastIndex(JSLocalRoots& roots);
  void SetLastIndex(double index, JSLocalRoots& roots);

 protected:
  // A literal makes a new object each time it is evaluated, and few of them are ever asked for
  // their properties.
  bool IsLate(JSName name) const override;
  void MakeLateProperties() override;
  void Mark(JSMarker& marker) const override;

 private:
  JSString* source_;
  std::shared_ptr<const JSRegExpProgram> program_;
  double last_index_ = 0;  // until there is a property for it
  JSRegExpFlags flags_;
  bool has_properties_ = false;
};

// The object behind a value, or a new one made from its text.
JSRegExp* JSToRegExp(JSValue value, JSLocalRoots& roots);

// What String.match and String.search answer.
JSValue JSStringMatch(JSRegExp* expression, JSString* text, JSLocalRoots& roots);
JSValue JSStringSearch(JSRegExp* expression, JSString* text, JSLocalRoots& roots);
