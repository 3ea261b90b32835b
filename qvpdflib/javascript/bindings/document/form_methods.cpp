// The methods of the document object for the form as a whole.
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/document/script_files.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/form_data.h"

namespace {

JSValue GetField(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  JSPdfDocument& document = JSScriptContext::Of(roots).GetScriptObject();
  const std::string_view name = JSToText(arguments[0], roots);
  // Some forms do have names with blanks at an end.
  JSPdfField* field = document.GetFieldByName(name, roots);
  // The exact name goes first, so " total " finds a field of just that name if there is one, and
  // only otherwise the field "total".
  if (!field) field = document.GetFieldByName(JSTrimCharacters(name, " \t"), roots);
  // An unknown name gives null and doesn't throw, so scripts can test for a field.
  return field ? field : JSValue::Null();
}

JSValue GetNthFieldName(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  qvString name;
  // Without an argument the answer is an empty text. With one, an index outside the list throws.
  if (arguments.Count() > 0) {
    // A negative index becomes a huge one, so the comparison with the size refuses it too. The
    // conversion comes before the document is fetched, as it may run script code.
    const auto index = static_cast<std::size_t>(JSToInt(arguments[0], roots));
    const qvRef<qvReportDoc> document = JSNeedDocument(roots);
    const auto& fields = document->GetForm().ListFields();
    if (index >= fields.size()) JSThrowPdfError(JSPdfErrorKind::RangeError, roots);
    name = fields[index]->GetFullName();
  }
  return JSStringFromQvString(name, roots);
}

// Within a calculation it is a mistake, but none that should cost the total.
JSValue CalculateNow(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  // This outlasts the call: the property calculate reads true afterwards, even if the script had
  // set it to false.
  document->GetForm().is_calculation_suppressed = false;
  // No more than a notice. Calculate is called in either case, and the script goes on.
  if (document->GetForm().IsCalculating())
    JSScriptContext::Of(roots).PrintLine("GeneralError: calculateNow within a calculation");
  document->GetForm().Calculate();
  return JSValue();
}

// Scripts may call what the engine doesn't do. Whoever waits for its effect reads why there is
// none.
void TellUndone(const std::string& what, JSLocalRoots& roots) {
  JSScriptContext::Of(roots).PrintLine("Not done: " + what);
}

JSValue AddField(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  if (arguments.Count() != 4) JSThrowTypeError("Four arguments are required", roots);
  // The results are dropped, but the conversions still throw what they throw, so a call with
  // unusable arguments fails and doesn't reach the message.
  arguments[0].ToString(roots);
  arguments[1].ToString(roots);
  arguments[2].ToInteger(roots);
  JSToRectangle(arguments[3], roots);
  TellUndone("addField adds no field", roots);
  return JSValue::Null();
}

// ---- Exports ----

std::vector<qvString> ReadFieldNames(JSValue value, JSLocalRoots& roots) {
  JSArray* const array = JSCast<JSArray>(value);
  // A single value counts as a list of one: "a" and ["a"] choose the same field.
  return array ? JSToTexts(*array, roots) : std::vector{JSKeptText(value, roots)};
}

enum class DataFormat { FDF, Text };

// Without a path, it goes beside the document.
void ExportFormData(DataFormat format, const qvFieldChoice& choice, std::string path,
                    JSLocalRoots& roots) {
  const bool is_fdf = format == DataFormat::FDF;
  // "/tmp/order.pdf" gives "order.fdf" or "order.txt", and a document without a file name gives
  // "_exportAsFDF_.fdf" or "_exportAsText_.txt". A path from the script is taken as it is, with no
  // ending added.
  if (path.empty()) {
    const std::string stem = JSNeedDocument(roots)->GetFilePath().stem();
    path = !stem.empty() ? stem : is_fdf ? "_exportAsFDF_" : "_exportAsText_";
    path += is_fdf ? ".fdf" : ".txt";
  }
  std::optional<std::filesystem::path> file = JSAgreeOnFile(path, roots);
  // Without an agreed file the export ends here, with neither a message nor an exception.
  if (!file) return;
  // The form belongs to the document, so this reference has to last until the export is done.
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  qvForm& form = document->GetForm();
  // A failure is only printed. The script gets undefined in either case and can't tell the
  // difference.
  if (FAILED(is_fdf ? form.ExportToFDF(*file, choice) : form.ExportToText(*file, choice)))
    JSScriptContext::Of(roots).PrintLine("The form data can't be written to " + path);
}

std::string ReadPath(JSArguments arguments, std::size_t index, JSLocalRoots& roots) {
  // A missing argument gives the empty path, for which ExportFormData makes up a name.
  return index < arguments.Count() ? JSKeptText(arguments[index], roots).ToUTF8() : "";
}

JSValue ExportAsFDF(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  // Passwords are left out unless the script passes a second argument that counts as false.
  // Leaving that argument away keeps them out.
  qvFieldChoice choice{.with_empty_ones = arguments[0].ToBoolean(),
                       .without_passwords = arguments.Count() < 2 || arguments[1].ToBoolean()};
  if (arguments.Count() > 2) choice.names = ReadFieldNames(arguments[2], roots);
  // The path is the fifth argument, and the fourth isn't read. Names and path are both converted
  // before the export starts, so a conversion that throws leaves no file behind.
  ExportFormData(DataFormat::FDF, choice, ReadPath(arguments, 4, roots), roots);
  return JSValue();
}

JSValue ExportAsText(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  // Unlike the export as FDF, this one has no argument for empty fields and always includes them.
  // The others therefore stand one place earlier: passwords, names, path.
  qvFieldChoice choice{.with_empty_ones = true,
                       .without_passwords = arguments.Count() < 1 || arguments[0].ToBoolean()};
  if (arguments.Count() > 1) choice.names = ReadFieldNames(arguments[1], roots);
  ExportFormData(DataFormat::Text, choice, ReadPath(arguments, 2, roots), roots);
  return JSValue();
}

void ReadMail(JSArguments arguments, JSLocalRoots& roots) {
  // Starts at the second argument. The texts are converted only for what the conversions may throw
  // or run.
  for (std::size_t text = 1; text < 6; ++text)
    arguments[text].ToString(roots);
}

JSValue MailDoc(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  ReadMail(arguments, roots);
  TellUndone("mailDoc sends no mail", roots);
  return JSValue();
}

JSValue MailForm(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  ReadMail(arguments, roots);
  TellUndone("mailForm sends no mail", roots);
  // The mail's arguments aren't passed on. With an empty list the export takes its defaults: no
  // empty fields, no passwords, and a file named after the document.
  return ExportAsFDF(environment, {}, roots);
}

JSValue ImportAnFDF(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  TellUndone("importAnFDF reads no file", roots);
  return JSValue();
}

JSValue SaveAs(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  TellUndone("saveAs saves nothing", roots);
  return JSValue();
}

// resetForm isn't among these, because the table of properties hands it out.
constexpr JSMethod form_methods[] = {
    {"getField", 1, GetField},         {"getNthFieldName", 1, GetNthFieldName},
    {"calculateNow", 1, CalculateNow}, {"addField", 4, AddField},
    {"exportAsFDF", 6, ExportAsFDF},   {"exportAsText", 3, ExportAsText},
    {"importAnFDF", 1, ImportAnFDF},   {"mailDoc", 6, MailDoc},
    {"mailForm", 6, MailForm},         {"saveAs", 5, SaveAs},
};

}  // namespace

std::span<const JSMethod> JSFormMethods() {
  return form_methods;
}

JSValue JSResetForm(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // Resets one field by name. The name is converted before the document is fetched, and both
  // happen anew for each element of an array, since converting an element may run script code that
  // clears the document.
  const auto reset = [](JSValue name, JSLocalRoots& turn) {
    const qvString text = JSStringToQvString(name, turn);
    JSNeedDocument(turn)->GetForm().ResetForm({&text, 1}, false);
  };
  if (arguments.Count() == 0) {
    JSNeedDocument(roots)->GetForm().ResetForm();
  } else if (JSArray* const names = JSCast<JSArray>(arguments[0])) {
    // The fields are reset one by one. ["a", undefined] resets "a" and then throws, and the reset
    // of "a" stays. An empty array resets nothing, while a call without arguments resets the whole
    // form.
    JSForEach(*names, roots, [&](JSValue element, JSLocalRoots& turn) {
      const std::optional<JSString*> name = JSTryToString(element, turn);
      if (!name) JSThrowTypeError("expecting an array", turn);
      reset(*name, turn);
    });
  } else {
    reset(arguments[0], roots);
  }
  return JSValue();
}
