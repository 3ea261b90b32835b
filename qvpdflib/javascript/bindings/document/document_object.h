// The document as its scripts know it: their `this` and their global object. It hands out one Field
// object for each field.
#pragma once

#include <unordered_map>

#include "javascript/bindings/property_table.h"
#include "javascript/engine/values/function.h"

class JSPdfField;
class JSScriptContext;
class qvFieldEx;
class qvPDFObject;
class qvReportDoc;

class JSPdfDocument final : public JSObject {
 public:
  JSPdfDocument(JSHeap& heap, JSScriptContext& context);  // which owns the heap

  std::string_view ClassName() const override { return "Doc"; }
  JSScriptContext& GetContext() const { return context_; }

  // Null when there is none.
  JSPdfField* GetFieldByName(std::string_view full_name, JSLocalRoots& roots);
  JSPdfField* GetFieldScriptObject(qvFieldEx& field);
  // Another field may get its address.
  void ForgetObject(const qvPDFObject* object) { fields_.erase(object); }

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  void Mark(JSMarker& marker) const override;

 private:
  JSObject* GetFieldPrototype();

  JSScriptContext& context_;
  std::unordered_map<const qvPDFObject*, JSPdfField*> fields_;
  JSObject* field_prototype_ = nullptr;  // made on first use
};

// Throws a TypeError unless `this` is the document object.
void JSCheckThisDocument(JSEnvironment& environment, JSLocalRoots& roots);

// ---- Its strands, each in a file of that name ----
const JSPropertyTable<qvReportDoc>& JSDocumentProperties();
std::span<const JSMethod> JSFormMethods();
JSValue JSResetForm(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);
std::span<const JSMethod> JSPageMethods();
std::span<const JSMethod> JSAnnotationMethods();
// One object for each attached file (annotation_methods.cpp).
JSValue JSListDataObjects(qvReportDoc& document, JSLocalRoots& roots);
