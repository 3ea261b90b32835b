// The methods of the document object that go to pages and delete them.
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/document/view_state.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "pdf/document/navigation/destination.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"

namespace {

// ---- Named places ----

JSFitting FittingOf(std::string_view kind) {
  // FitH and FitV fix one side each, and the other Fit kinds all count as the whole page. XYZ and
  // unknown kinds give None.
  if (kind == "FitH") return JSFitting::Width;
  if (kind == "FitV") return JSFitting::Height;
  constexpr std::string_view whole_page[] = {"Fit", "FitB", "FitBH", "FitBV", "FitR"};
  return std::ranges::count(whole_page, kind) != 0 ? JSFitting::Page : JSFitting::None;
}

// In twips of the page; 0 on a side that the destination doesn't name.
qvPoint PlaceOf(const qvPDFDestination& destination, const qvMatrix& to_page) {
  // The position of a number depends on the kind: XYZ has x at 0 and y at 1, while FitV has only x
  // and FitH only y, both at 0.
  const std::string kind = destination.GetKind();
  std::optional<double> x, y;
  if (kind == "XYZ" || kind == "FitV") x = destination.GetParameter(0);
  if (kind == "XYZ" || kind == "FitH") y = destination.GetParameter(kind == "XYZ" ? 1 : 0);
  // The matrix needs both coordinates, so a missing one goes in as 0. Because the matrix may move
  // that 0 elsewhere, the return below looks at x and y again and drops the side that wasn't
  // named.
  const qvPointF place =
      to_page.Apply(qvPointF{static_cast<float>(x.value_or(0)), static_cast<float>(y.value_or(0))});
  // Negative numbers and NaN become 0. The cap of 1e9 lies below the largest 32-bit integer,
  // 2147483647, as casting a float beyond that range is undefined.
  const auto whole = [](float twips) {
    return twips > 0 ? static_cast<std::int32_t>(std::min(twips, 1e9f)) : 0;
  };
  return {x ? whole(place.x) : 0, y ? whole(place.y) : 0};
}

// Looks the destination up by name, then turns to its page, sets the fitting and scrolls, in that
// order. An unknown name does nothing and raises no error.
JSValue GotoNamedDest(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  if (arguments.Count() == 0) JSThrowTypeError("NamedDest string is required", roots);
  const std::string_view name = JSToText(arguments[0], roots);
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  const qvRef<qvPDFDestination> destination = qvFindDestination(document->Pdf(), name);
  if (!destination) return JSValue();
  const std::string kind = destination->GetKind();
  const std::size_t page = document->Pdf().GetPageIndex(destination->GetPage());
  const qvPoint place =
      PlaceOf(*destination, document->GetPageMatrix(static_cast<std::int32_t>(page)));

  JSScriptContext::Of(roots).GoToPage(page, roots);
  // An XYZ destination leaves the user's fitting alone; FittingOf would give None for it.
  if (kind != "XYZ") JSSetFitting(*JSNeedDocument(roots), FittingOf(kind));
  // The rectangle has no width or height, so it asks for a single point to be in sight. Without a
  // view only the page and the fitting change.
  if (qvReportView* const view = JSNeedDocument(roots)->ResolveView())
    view->ScrollIntoView({place.x, place.y, place.x, place.y});
  return JSValue();
}

// ---- The list of pages ----

std::pair<std::int64_t, std::int64_t> ReadPageRange(JSArguments arguments, JSLocalRoots& roots) {
  // In the object form a property that is missing or no number counts as 0: {nEnd: 2} means 0 to
  // 2, and {nStart: 2} means 2 to 0, which DeletePages passes over.
  if (arguments.Count() == 1 && arguments[0].IsObject()) {
    const auto read = [&](std::string_view name) {
      const JSValue value = arguments[0].AsObject()->Get(name, roots);
      return value.IsNumber() ? JSToInt(value, roots) : 0;
    };
    return {read("nStart"), read("nEnd")};
  }
  // A single number names one page, so (3) gives 3 to 3.
  const std::int32_t first = arguments[0].ToInt32(roots);
  return {first, arguments.Count() > 1 ? arguments[1].ToInt32(roots) : first};
}

JSValue DeletePages(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  const auto [first, last] = ReadPageRange(arguments, roots);
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  // Counted after the arguments are read, since reading them can run script code. The range is
  // held in 64 bits, so the subtraction below can't overflow even for the extremes of 32-bit
  // numbers.
  const auto count = static_cast<std::int64_t>(document->GetPageCount());
  // A document keeps at least one page: with 5 pages, 0 to 4 spans 4, which equals 5 - 1, and is
  // refused. So is every call on a document of one page.
  if (count < 2 || last - first == count - 1) JSThrowTypeError("Cannot delete all pages", roots);
  if (document->ArePagesLocked()) JSThrowPdfError(JSPdfErrorKind::GeneralError, roots);
  // A negative or reversed range is ignored without an error. The test also keeps a negative
  // number from turning into a huge index in the casts.
  if (first >= 0 && last >= first) {
    document->DeletePages(static_cast<std::size_t>(first), static_cast<std::size_t>(last),
                          qvReportDoc::Undoable::No);
  }
  return JSValue();
}

void Remind(JSEnvironment& environment, JSArguments arguments, const std::string& what,
            JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  if (arguments.Count() == 1 && arguments[0].IsObject()) {
    // The values are dropped, but reading them still runs a script's getters, whose errors then
    // come before the alert.
    for (const std::string_view name : {"nPage", "cPath", "nStart", "nEnd"})
      arguments[0].AsObject()->Get(name, roots);
  }
  JSNeedDocumentToAsk(roots)->GetContainer()->Fire_Alert("To be implemented: " + what, 0, 0,
                                                         "Reminder", 0);
}

// Shows the reminder and answers null, where InsertPages and ReplacePages answer undefined.
JSValue ExtractPages(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  Remind(environment, arguments, "extract and save pages from the current document", roots);
  return JSValue::Null();
}

JSValue InsertPages(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  Remind(environment, arguments, "insert page from source file", roots);
  return JSValue();
}

JSValue ReplacePages(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  Remind(environment, arguments,
         "replace pages in the current document with the ones from a given source file", roots);
  return JSValue();
}

constexpr JSMethod page_methods[] = {
    {"gotoNamedDest", 1, GotoNamedDest}, {"deletePages", 2, DeletePages},
    {"extractPages", 2, ExtractPages},   {"insertPages", 4, InsertPages},
    {"replacePages", 4, ReplacePages},
};

}  // namespace

std::span<const JSMethod> JSPageMethods() {
  return page_methods;
}
