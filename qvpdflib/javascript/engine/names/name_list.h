// The names that a for-in loop goes through.
#pragma once

#include <vector>

#include "javascript/engine/values/object.h"

class JSNameList final : public JSCell {
 public:
  JSNameList(JSHeap& heap, JSObject* object) : object_(object), names_(object->GetPropertyNames()) {
    heap.CountMemory(names_.capacity() * sizeof(JSName));
  }

  // The next name that still exists; null after the last.
  JSString* Next() {
    while (next_ < names_.size()) {
      const JSName name = names_[next_++];
      if (object_->HasProperty(name)) return name.String();
    }
    return nullptr;
  }

 protected:
  void Mark(JSMarker& marker) const override {
    marker.Mark(object_);
    for (const JSName name : names_)
      marker.Mark(name);
    marker.CountMemory(names_.capacity() * sizeof(JSName));
  }

 private:
  JSObject* object_;
  std::vector<JSName> names_;
  std::size_t next_ = 0;
};
