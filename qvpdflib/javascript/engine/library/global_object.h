// The object with the standard names: Math, Date, parseInt and all the others. A host makes it
// the prototype of its own global scope object, or uses it as that.
#pragma once

#include "javascript/engine/values/object.h"

class GlobalObject final : public JSObject {
 public:
  explicit GlobalObject(JSHeap& heap);
};
