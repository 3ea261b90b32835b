// The properties of the document object. None is stored: each asks the document, its view or its
// host, and changes them at once.
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/document/script_files.h"
#include "javascript/bindings/document/view_state.h"
#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form.h"

namespace {

using PropertyRow = JSPropertyRow<qvReportDoc>;

// The conversion may have cleared the document, so the one at hand doesn't count.
template <const std::u16string_view& attribute>
constexpr PropertyRow InformationRow(std::string_view name) {
  // The attribute is a template argument so that the two lambdas capture nothing and the row can
  // be a constant.
  return {name,
          [](qvReportDoc& document, JSLocalRoots& roots) -> JSValue {
            return JSStringFromQvString(document.GetSetting(attribute).ToString(), roots);
          },
          [](qvReportDoc&, JSValue value, JSLocalRoots& roots) {
            // The text stays in the document after the script ends, hence JSKeptText. When that
            // throws, the old value is still in place.
            const qvString text = JSKeptText(value, roots);
            // The result is dropped, so a script isn't told when the document refuses the value.
            JSWriteAttribute(*JSNeedDocument(roots), attribute, text);
          }};
}
// These need names and static storage, because a reference as template argument can't bind to a
// literal.
constexpr std::u16string_view title_key = u"Title", author_key = u"Author",
                              subject_key = u"Subject", keywords_key = u"Keywords",
                              creator_key = u"Creator", producer_key = u"Producer",
                              creation_key = u"CreationDate", change_key = u"ModDate";

template <bool answer>
JSValue Always(qvReportDoc&, JSLocalRoots&) {
  return answer;
}

JSValue AlwaysNull(qvReportDoc&, JSLocalRoots&) {
  return JSValue::Null();
}

// ---- The file ----

JSValue GetFileName(qvReportDoc& document, JSLocalRoots& roots) {
  // Only the last part of the path: "/tmp/a/form.pdf" gives "form.pdf".
  return JSStringFromBytes(document.GetFilePath().filename().native(), roots);
}

JSValue GetPath(qvReportDoc& document, JSLocalRoots& roots) {
  return JSStringFromBytes(JSDocumentPath(document).native(), roots);
}

JSValue GetFileURL(qvReportDoc& document, JSLocalRoots& roots) {
  const std::string path = JSDocumentPath(document);
  std::string url = path.empty() ? "" : "file://";
  for (const char byte : path) {
    const bool is_plain = byte > ' ' && byte < 0x7F &&
                          std::string_view("\"#%<>?[\\]^`{|}").find(byte) == std::string_view::npos;
    url += FormatText(is_plain ? "%c" : "%%%02X", byte);
  }
  return roots.NewString(url);
}

JSValue GetBaseURL(qvReportDoc& document, JSLocalRoots& roots) {
  return JSStringFromBytes(document.GetBaseAddress(), roots);
}

JSValue GetFileSize(qvReportDoc& document, JSLocalRoots&) {
  // With an error code, file_size doesn't throw, and a file that can't be read counts as 0 bytes.
  // The size is that of the file on disk, without changes that aren't saved.
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(document.GetFilePath(), error);
  return error ? 0 : size;
}

JSValue GetIdentifiers(qvReportDoc& document, JSLocalRoots& roots) {
  // There are always two entries. An empty identifier gives 32 zeros, two digits for each of the
  // 16 bytes.
  return roots.Make<JSArray>(
      std::vector<JSValue>{JSHexStringFromBytes(document.Pdf().GetFileIdentifier(0), roots),
                           JSHexStringFromBytes(document.Pdf().GetFileIdentifier(1), roots)});
}

JSValue GetMetadata(qvReportDoc& document, JSLocalRoots& roots) {
  return JSStringFromQvString(document.GetSetting(u"MetadataStream").ToString(), roots);
}

JSValue GetSecurityHandler(qvReportDoc& document, JSLocalRoots& roots) {
  const int bits = document.GetSetting(u"Security").ToInteger();
  // 128 gives "128 bits security". Any other number than these two, 0 included, gives null.
  if (bits != 40 && bits != 128) return JSValue::Null();
  return roots.NewString(std::to_string(bits) + " bits security");
}

JSValue GetDirty(qvReportDoc& document, JSLocalRoots&) {
  // Answers for dirty and for requiresFullSave alike.
  return document.IsModified();
}

void PutDirty(qvReportDoc& document, JSValue value, JSLocalRoots&) {
  // ToBoolean runs no script code, so the document at hand still counts, unlike in the setters
  // that convert to a number or a text.
  document.SetModified(value.ToBoolean());
}

// ---- Pages and fields ----

JSValue GetPageNumber(qvReportDoc& document, JSLocalRoots&) {
  return document.GetCurrentPageIndex();
}

void PutPageNumber(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  // The range isn't checked here. A negative number reaches GoToPage as an index far past the last
  // page.
  JSScriptContext::Of(roots).GoToPage(static_cast<std::size_t>(JSToInt(value, roots)), roots);
}

JSValue CountPages(qvReportDoc& document, JSLocalRoots&) {
  return document.GetPageCount();
}

JSValue CountFields(qvReportDoc& document, JSLocalRoots&) {
  return document.GetForm().ListFields().size();
}

JSValue GetResetForm(qvReportDoc&, JSLocalRoots& roots) {
  // A property that gives a function, made anew at each read, so this.resetForm === this.resetForm
  // is false. Having no setter, it can't be replaced by a script.
  return roots.Make<JSNativeFunction>(JSResetForm, 1);
}

JSValue GetCalculate(qvReportDoc& document, JSLocalRoots&) {
  // The form stores the opposite of what the script sees, so both accessors turn the value round.
  return !document.GetForm().is_calculation_suppressed;
}

void PutCalculate(qvReportDoc& document, JSValue value, JSLocalRoots&) {
  // Only sets the switch. Turning it on again calculates nothing by itself; calculateNow does
  // that.
  document.GetForm().is_calculation_suppressed = !value.ToBoolean();
}

// ---- How it is shown ----

JSValue GetZoom(qvReportDoc& document, JSLocalRoots&) {
  return document.GetSetting(u"ZoomFactor").ToInteger();
}

void PutZoom(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  // Converted before the document is asked for, because the conversion may run script code that
  // clears it. The parameter has no name, so that the older document can't be used by mistake.
  const int zoom = value.ToInt32(roots);
  JSNeedDocument(roots)->GetContainer()->SetZoomFactor(zoom);
}

JSValue GetZoomType(qvReportDoc& document, JSLocalRoots& roots) {
  constexpr std::string_view names[] = {"NoVary", "FitWidth", "FitHeight", "FitPage"};
  // The setting is the index into the names: 2 gives "FitHeight". The cast makes a negative number
  // huge, so one comparison covers both ends, and anything outside gives an empty text.
  const auto type = static_cast<std::size_t>(document.GetSetting(u"ScaleToWindow").ToInteger());
  return roots.NewString(type < std::size(names) ? names[type] : "");
}

// Any other text fits the page.
void PutZoomType(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  constexpr std::string_view names[] = {"none", "fitW", "fitH"};
  // The position in the list is the value of JSFitting, so the order of the names must follow that
  // type. "fitW" gives 1, and a text that isn't found gives 3, one past the last name.
  const auto type = static_cast<int>(std::ranges::find(names, JSToText(value, roots)) - names);
  JSSetFitting(*JSNeedDocument(roots), static_cast<JSFitting>(type));
}

using ViewType = qvReportView::ViewType;
// The order matters for reading. Two names may share a view, and GetLayout answers with the first,
// so after "TwoPageRight" is set it reads "TwoPageLeft". The first row is also the answer when
// there is no view or its type isn't listed.
constexpr std::pair<std::string_view, ViewType> layout_names[] = {
    {"SinglePage", ViewType::qvReportViewPage},
    {"TableMode", ViewType::qvReportViewTable},
    {"OneColumn", ViewType::qvReportViewPageContinuous},
    {"TwoPageLeft", ViewType::qvReportViewFacingPages},
    {"TwoPageRight", ViewType::qvReportViewFacingPages},
    {"TwoColumnLeft", ViewType::qvReportViewFacingPagesContinuous},
    {"TwoColumnRight", ViewType::qvReportViewFacingPagesContinuous},
};

JSValue GetLayout(qvReportDoc& document, JSLocalRoots& roots) {
  const qvReportView* const view = document.ResolveView();
  for (const auto& [name, type] : layout_names) {
    if (view && view->GetReportView() == type) return roots.NewString(name);
  }
  return roots.NewString(layout_names[0].first);
}

void PutLayout(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  const std::string_view wanted = JSToText(value, roots);
  qvReportView* const view = JSNeedDocument(roots)->ResolveView();
  for (const auto& [name, type] : layout_names) {
    // "TableMode" can be read but not set. It is ignored without an error, as is an unknown name
    // or a document without a view.
    if (view && name == wanted && type != ViewType::qvReportViewTable) view->SetReportView(type);
  }
}

JSValue GetDelay(qvReportDoc& document, JSLocalRoots&) {
  // The opposite of the container's automatic refresh: delay is true while that is off.
  return !document.GetContainer()->GetAutoRefresh();
}

void PutDelay(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  JSScriptContext::Of(roots).SetDelay(value.ToBoolean());
}

template <std::int32_t qvPoint::*side>
JSValue GetMouse(qvReportDoc& document, JSLocalRoots&) {
  // Asked anew at each read, so mouseX and mouseY may belong to different moments.
  return JSMousePosition(document).*side;
}

// A new property needs no more than a row here. Leaving out the second function makes it read
// only.
constexpr PropertyRow document_rows[] = {
    InformationRow<title_key>("Title"),
    InformationRow<author_key>("Author"),
    InformationRow<subject_key>("Subject"),
    InformationRow<keywords_key>("Keywords"),
    InformationRow<creator_key>("Creator"),
    InformationRow<producer_key>("Producer"),
    InformationRow<creation_key>("CreationDate"),
    InformationRow<change_key>("ModDate"),
    {"documentFileName", GetFileName},
    {"path", GetPath},
    {"baseURL", GetBaseURL},
    {"URL", GetFileURL},
    {"filesize", GetFileSize},
    {"docID", GetIdentifiers},
    {"metadata", GetMetadata},
    {"permStatusReady", Always<true>},
    {"pageNum", GetPageNumber, PutPageNumber},
    {"numPages", CountPages},
    {"zoom", GetZoom, PutZoom},
    {"zoomType", GetZoomType, PutZoomType},
    {"layout", GetLayout, PutLayout},
    {"numFields", CountFields},
    {"delay", GetDelay, PutDelay},
    {"dirty", GetDirty, PutDirty},
    {"requiresFullSave", GetDirty},
    {"external", Always<true>},
    {"securityHandler", GetSecurityHandler},
    {"resetForm", GetResetForm},
    {"bookmarkRoot", AlwaysNull},
    {"mouseX", GetMouse<&qvPoint::x>},
    {"mouseY", GetMouse<&qvPoint::y>},
    {"viewState", JSGetViewState, JSPutViewState},
    {"dataObjects", JSListDataObjects},
    {"selectedAnnots", AlwaysNull},
    {"hidden", Always<false>},
    {"numTemplates", AlwaysNull},
    {"calculate", GetCalculate, PutCalculate},
};

}  // namespace

const JSPropertyTable<qvReportDoc>& JSDocumentProperties() {
  // Built at the first call and then shared by all documents, which is possible because the rows
  // hold no state and get the document as an argument.
  static const JSPropertyTable<qvReportDoc> table(document_rows);
  return table;
}
