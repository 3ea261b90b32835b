// A field of the form as scripts know it. It holds nothing but the way to the field; when that has
// left the form, every use throws DeadObject.
#pragma once

#include <vector>

#include "javascript/bindings/property_table.h"
#include "javascript/engine/values/array.h"
#include "report/fields/field.h"

class qvButtonField;
class qvChoiceField;

// What stands for an object of the document without keeping it alive.
class JSPdfObjectProxy : public JSObject {
 protected:
  JSPdfObjectProxy(JSHeap& heap, qvPDFObject& object, JSObject* prototype)
      : JSObject(heap, prototype, JSClass::Host), object_(&object) {}

  // Throws DeadObject.
  qvPDFObject& NeedObject(JSLocalRoots& roots) const;

 private:
  qvWeak<qvPDFObject> object_;
};

class JSPdfField final : public JSPdfObjectProxy {
 public:
  JSPdfField(JSHeap& heap, qvFieldEx& field, JSObject* prototype);
  // With the methods of all fields of one document (field_methods.cpp).
  static JSObject* CreatePrototype(JSLocalRoots& roots);

  std::string_view ClassName() const override { return "Field"; }

  // To be asked after the last conversion, which may have deleted the field.
  qvRef<qvFieldEx> Need(JSLocalRoots& roots) const;
  // These throw GeneralError for a field of another kind. A switch is a check box or a group of
  // radio buttons.
  qvRef<qvChoiceField> NeedChoice(JSLocalRoots& roots) const;
  qvRef<qvButtonField> NeedSwitch(JSLocalRoots& roots) const;

  // Of the field, or of all its widgets where these have it. Nothing happens where that is the
  // value already. False when it is refused.
  bool Write(std::u16string_view attribute, const AttributeValue& value, JSLocalRoots& roots) const;

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  void AddComputedNames(std::vector<JSName>& names) override;
};

const JSPropertyTable<JSPdfField>& JSFieldProperties();

// By the numbers that "display" reads as.
struct JSDisplayState {
  std::string_view name;
  bool is_hidden;
  bool is_printed;
};
inline constexpr JSDisplayState js_display_states[] = {{"visible", false, true},
                                                       {"hidden", true, false},
                                                       {"noPrint", false, false},
                                                       {"noView", true, true}};

// Both throw InvalidSet for elements that are missing or can't be converted.
std::vector<qvString> JSToTexts(JSArray& array, JSLocalRoots& roots);
std::vector<float> JSToRectangle(JSValue value, JSLocalRoots& roots);
