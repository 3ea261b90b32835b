// "info": title, author, dates and whatever else the file says about itself. It stores nothing, and
// every name reads as a text.
#pragma once

#include "javascript/engine/values/object.h"

class JSDocInfo final : public JSObject {
 public:
  explicit JSDocInfo(JSHeap& heap);

  std::string_view ClassName() const override { return "Info"; }

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  void AddComputedNames(std::vector<JSName>& names) override;
};
