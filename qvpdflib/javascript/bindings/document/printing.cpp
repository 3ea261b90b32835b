/*
 * Runs the print jobs that scripts ask for. Print collects the arguments into JSPrintSettings,
 * asks MayPrint, settles an output file with the host and then starts the job. PrintWith lends the
 * document the job's attributes through JobAttributes and prints forwards, or page by page through
 * PrintBackwards. Failures of the job go to the console, while errors in the arguments can still
 * be thrown to the script.
 */
#include "javascript/bindings/document/printing.h"

#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/document/print_params.h"
#include "javascript/bindings/document/script_files.h"
#include "javascript/bindings/js_aware_report_doc.h"
#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"

namespace {

// Attributes of the document that have other values for one job. That is no change of it.
class JobAttributes {
 public:
  // The document has to outlive this object, whose destructor puts the old values back on every
  // way out of the scope.
  explicit JobAttributes(qvReportDoc& document) : document_(document) {}
  ~JobAttributes() {
    // Values go back in the order in which they were set, so a key may be set only once per
    // object. With a second Set of the same key, the value of the first would be restored last and
    // would stay in the document.
    for (auto& [row, value] : before_)
      row->Access.set(document_, *row, std::move(value));
  }
  JobAttributes(const JobAttributes&) = delete;
  JobAttributes& operator=(const JobAttributes&) = delete;

  void Set(const qvSettingKey& key, AttributeValue value) {
    // The key must name an existing attribute, for the row is used without a test for null.
    const Attribute* const row = document_.FindAttribute(key);
    // The old value has to be saved before the next line replaces it.
    before_.emplace_back(row, document_.GetSetting(key));
    row->Access.set(document_, *row, std::move(value));
  }

 private:
  qvReportDoc& document_;
  std::vector<std::pair<const Attribute*, AttributeValue>> before_;
};

// What was read before an error counts.
void TakePrintParams(JSObject& params, JSPrintSettings& settings, JSLocalRoots& roots) {
  // If the getter of "firstPage" throws, for example, the printer, the file and the interaction
  // are already taken, and the page range and the copies keep their earlier values. The job goes
  // on with that.
  try {
    JSReadPrintParams(params, settings, roots);
  } catch (const JSThrow&) {
  }
}

void ReadPrintArguments(JSArguments arguments, JSPrintSettings& settings, JSLocalRoots& roots) {
  if (arguments.Count() == 1 && arguments[0].IsObject()) {
    JSObject& object = *arguments[0].AsObject();
    // An object with at least one of the names of print's arguments is read as those; any other is
    // taken as print parameters.
    if (!JSReadNamedPrintArguments(object, settings, roots))
      TakePrintParams(object, settings, roots);
    return;
  }
  settings.bUI = arguments[0].ToBoolean();
  settings.nStart = JSToInt(arguments[1], roots);
  settings.nEnd = JSToInt(arguments[2], roots);
  std::size_t index = 3;
  // The flags stand at positions 3 to 7, and those not given keep their defaults. So print(false,
  // 1, 3, true) prints pages 1 to 3 without a dialog and silently, with annotations still on.
  for (bool* const flag : {&settings.bSilent, &settings.bShrinkToFit, &settings.bPrintAsImage,
                           &settings.bReverse, &settings.bAnnotations}) {
    if (index < arguments.Count()) *flag = arguments[index++].ToBoolean();
  }
  // Read last, so the print parameters win over the arguments before them. ToObject runs outside
  // the try block of TakePrintParams, so its error reaches the script.
  if (arguments.Count() > 8) TakePrintParams(*arguments[8].ToObject(roots), settings, roots);
}

// Prints single pages from the last to the first within one job. The return value tells of the
// start and the end of the job, not of single pages.
HRESULT PrintBackwards(qvReportDoc& document, const JSPrintSettings& settings) {
  const int usual_copies = document.GetCopies();
  document.SetCopies(settings.copies);
  const HRESULT started = document.StartPrint(settings.printerName, settings.bUI);
  // The document's own count comes back right after the start, before a failure can return.
  document.SetCopies(usual_copies);
  if (FAILED(started)) return started;
  const auto count = static_cast<std::int32_t>(document.GetPageCount());
  // With 5 pages, nStart 2 and nEnd 9 this prints 5, 4, 3, 2. An nEnd of 0 means the last page,
  // and the loop raises an nStart of 0 to 1.
  const std::int32_t last = settings.nEnd > 0 ? std::min(settings.nEnd, count) : count;
  for (std::int32_t page = last; page >= std::max(settings.nStart, 1); --page)
    document.PrintPage(page);
  return document.EndPrint();
}

HRESULT PrintWith(qvReportDoc& document, const JSPrintSettings& settings) {
  constexpr std::int32_t scale_both_ways = 3, hide_always = 255;
  // Has to live until the printing is done. Both returns below finish their job before the old
  // values are restored.
  JobAttributes attributes(document);
  attributes.Set(u"ScaleToPrinter", settings.bShrinkToFit ? scale_both_ways : 0);
  attributes.Set(u"HideAnnotations", settings.bAnnotations ? 0 : hide_always);
  attributes.Set(u"PrintAsImage", settings.bPrintAsImage);
  attributes.Set(u"DestinationFile", settings.fileName);
  attributes.Set(u"DuplexPrinting", settings.duplex);
  if (settings.bReverse) return PrintBackwards(document, settings);
  return document.PrintRange(settings.printerName, settings.bUI && !settings.bSilent,
                             settings.nStart, settings.nEnd,
                             static_cast<std::uint32_t>(settings.copies));
}

// A job would end one of the host's, or draw a page in the middle of its being drawn.
bool MayPrint(JSLocalRoots& roots) {
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  const bool is_allowed = document->GetSetting(u"AllowScriptPrinting").ToInteger() != 0;
  JSScriptContext& context = JSScriptContext::Of(roots);
  // TakePrintJob stands last, so that an attempt refused by the setting or by locked pages doesn't
  // use up one of the script's jobs.
  if (is_allowed && !document->ArePagesLocked() && context.GetAllowance().TakePrintJob())
    return true;
  context.PrintLine("print: a script may not print now");
  return false;
}

JSValue Print(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  // The copies start from the document's own number, which stays unless the print parameters name
  // another.
  JSPrintSettings settings{.copies = JSNeedDocument(roots)->GetPrintCopies()};
  if (arguments.Count() > 0) ReadPrintArguments(arguments, settings, roots);
  // Asked after the arguments are read and before the file, so the host gets no file question for
  // a job that may not run.
  if (!MayPrint(roots)) return JSValue();
  if (!settings.fileName.IsEmpty()) {
    const auto file = JSAgreeOnFile(settings.fileName.ToUTF8(), roots);
    if (!file) return JSValue();
    // The job writes where the host agreed, which may differ from what the script named.
    settings.fileName = qvString::FromUTF8(file->native());
  }

  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  // The time of the dialog and of drawing is not the script's.
  const jsAwareReportDoc::HostTurn waiting(static_cast<jsAwareReportDoc&>(*document));
  // Without arguments the document prints with its own settings, and none are lent for the job.
  if (FAILED(arguments.Count() > 0 ? PrintWith(*document, settings) : document->Print({}, true)))
    JSScriptContext::Of(roots).PrintLine("print: " + document->GetPrintError());
  return JSValue();
}

JSValue GetPrintParams(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  return JSCreatePrintParams(*JSNeedDocument(roots), roots);
}

constexpr JSMethod print_methods[] = {{"print", 1, Print}, {"getPrintParams", 2, GetPrintParams}};

}  // namespace

std::span<const JSMethod> JSPrintMethods() {
  return print_methods;
}
