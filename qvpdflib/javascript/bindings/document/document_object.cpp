/*
 * Sets up the global object that the scripts of a document run against, and answers for those of
 * its properties that are computed. The constructor stores the fixed objects and methods; names in
 * the table of JSDocumentProperties are looked up there at each access and work on the document of
 * that moment. Field objects are made when first asked for and kept by the address of their field,
 * so each field keeps one object until ForgetObject drops its entry.
 */
#include "javascript/bindings/document/document_object.h"

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/info_object.h"
#include "javascript/bindings/document/print_params.h"
#include "javascript/bindings/document/printing.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/host/host_objects.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "javascript/bindings/util/util_object.h"
#include "javascript/engine/library/global_object.h"
#include "report/document/report_doc.h"
#include "report/fields/field.h"

// The language's own globals sit in the prototype, so what is put on the document itself hides a
// global of the same name.
JSPdfDocument::JSPdfDocument(JSHeap& heap, JSScriptContext& context)
    : JSObject(heap, heap.PermanentRoots().Make<GlobalObject>(), JSClass::Host), context_(context) {
  HasComputedProperties();
  JSLocalRoots roots(heap);
  // The language's own would write to the standard output of the host.
  Prototype()->Put("alert", roots.Make<JSNativeFunction>(JSConsolePrintLn, 0), roots);

  // A script can neither replace nor delete app. The objects put by JSPutProperties below carry no
  // such flags.
  Put("app", JSCreateAppObject(roots), roots, JSReadOnly | JSDontDelete);
  JSPutConstantObjects(*this, roots);
  JSPutProperties(*this,
                  {{"console", JSCreateConsoleObject(roots)},
                   {"util", JSCreateUtilObject(roots)},
                   {"PrintParams", JSCreatePrintParamsObject(roots)},
                   {"ANSB_Author", roots.NewObject()},
                   {"ANSB_Page", roots.NewObject()},
                   {"ANFB_ShouldNone", roots.NewObject()},
                   {"info", roots.Make<JSDocInfo>()}},
                  roots);
  // As the document is the global object, a script can call these by their bare names,
  // getField("a") as well as this.getField("a").
  for (const std::span<const JSMethod> methods :
       {JSFormMethods(), JSPageMethods(), JSAnnotationMethods(), JSPrintMethods(),
        AFNumberFunctions(), AFDateFunctions(), AFSpecialFunctions(), AFCalculationFunctions()}) {
    JSPutMethods(this, methods, 0, roots);
  }
}

void JSPdfDocument::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  // The base class knows nothing of this map. Without the loop, a Field object that no script
  // holds would be collected while fields_ still points to it. The prototype needs no mark, as it
  // is made with the permanent roots.
  for (const auto& [field, object] : fields_)
    marker.Mark(object);
}

void JSCheckThisDocument(JSEnvironment& environment, JSLocalRoots& roots) {
  // A method borrowed for another object, as in getField.call({}, "a"), ends here.
  if (!environment.ThisValue().IsSame(environment.GetGlobalScopeObject()))
    JSThrowTypeError("PDF document method invoked with something that is not a document", roots);
}

// ---- Fields ----

JSObject* JSPdfDocument::GetFieldPrototype() {
  if (!field_prototype_) field_prototype_ = JSPdfField::CreatePrototype(Heap().PermanentRoots());
  return field_prototype_;
}

JSPdfField* JSPdfDocument::GetFieldScriptObject(qvFieldEx& field) {
  if (const auto known = fields_.find(&field); known != fields_.end()) return known->second;
  // Made without a root, so it has to enter fields_ at once, where Mark finds it.
  JSPdfField* const object = Heap().Make<JSPdfField>(field, GetFieldPrototype());
  fields_.emplace(&field, object);
  return object;
}

JSPdfField* JSPdfDocument::GetFieldByName(std::string_view full_name, JSLocalRoots& roots) {
  qvFieldEx* const field =
      JSNeedDocument(roots)->FindFieldByFullName(qvString::FromUTF8(full_name));
  // The roots of the caller keep the object alive even if ForgetObject removes its entry while the
  // script still uses it.
  return field ? roots.Protect(GetFieldScriptObject(*field)) : nullptr;
}

// ---- Computed properties ----

bool JSPdfDocument::GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) {
  const auto* const row = JSDocumentProperties().Find(name);
  // The getter gets the document of this moment, so nothing can be out of date. For a name outside
  // the table, value stays as it was.
  if (row) value = row->get(*JSNeedDocument(roots), roots);
  return row != nullptr;
}

bool JSPdfDocument::PutComputed(JSName name, JSValue value, JSLocalRoots& roots) {
  const auto* const row = JSDocumentProperties().Find(name);
  // A row without put is read only. An assignment such as numPages = 3 changes nothing, throws
  // nothing and still counts as handled.
  if (row && row->put) row->put(*JSNeedDocument(roots), value, roots);
  return row != nullptr;
}

int JSPdfDocument::ComputedFlags(JSName name) {
  // -1 tells that the name is none of the computed ones. The others are left out when a script
  // enumerates the document.
  return JSDocumentProperties().Find(name) ? int{JSDontEnum} : -1;
}
