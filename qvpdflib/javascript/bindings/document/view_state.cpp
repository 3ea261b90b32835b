/*
 * Translates between the view's state and the units that scripts use. JSGetViewState and
 * JSPutViewState use the same property names, so a script can save a state and put it back later.
 * Scroll positions are pixels in the view and twips in the script.
 */
#include "javascript/bindings/document/view_state.h"

#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/script_context.h"
#include "platform/units.h"
#include "platform/window.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"

void JSSetFitting(qvReportDoc& document, JSFitting fitting) {
  // Scripts can pass any number as a fitting, so one outside the enumeration is dropped here,
  // without a refresh.
  if (fitting < JSFitting::None || fitting > JSFitting::Page) return;
  document.KeepSetting(u"ScaleToWindow", fitting);
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshReasonUnknown);
}

qvPoint JSMousePosition(qvReportDoc& document) {
  const qvReportView* const view = document.ResolveView();
  const auto* const window = dynamic_cast<const qvWindow*>(view);
  // A missing view makes the cast give null too, so this one test covers both cases.
  if (!window || !window->IsWindow()) return {};
  const std::size_t page = document.GetCurrentPageIndex();
  const qvPoint place = view->WindowToPage(page, window->GetPointer());
  // The view counts y down from the top, while scripts count up from the bottom. On a page 15840
  // twips high, y = 1440 gives 14400 twips, which is 720 points.
  const int height = view->ToTwips(view->GetPageWindowRect(page).Height());
  return {qvTwipsToPoints(place.x), qvTwipsToPoints(height - place.y)};
}

JSValue JSGetViewState(qvReportDoc& document, JSLocalRoots& roots) {
  const qvReportView* const view = document.ResolveView();
  return JSNewObject({{"pageViewPageNum", document.GetCurrentPageIndex()},
                      {"pageViewZoom", document.GetSetting(u"ZoomFactor").ToInteger()},
                      {"pageViewZoomType", document.GetSetting(u"ScaleToWindow").ToInteger()},
                      {"pageViewX", view ? view->ToTwips(view->GetScrollPosition().x) : 0},
                      {"pageViewY", view ? view->ToTwips(view->GetScrollPosition().y) : 0}},
                     roots);
}

// The place comes last, for it is counted in pixels.
void JSPutViewState(qvReportDoc&, JSValue value, JSLocalRoots& roots) {
  // Numbers beyond 536870912 either way are cut to that limit.
  constexpr int farthest = 1 << 29;
  JSObject* const state = value.ToObject(roots);
  const auto read = [&](std::string_view name) {
    return std::clamp(JSToInt(state->Get(name, roots), roots), -farthest, farthest);
  };
  // The page turns before the other properties are read, so an error in one of their getters
  // leaves the new page in place.
  JSScriptContext::Of(roots).GoToPage(static_cast<std::size_t>(read("pageViewPageNum")), roots);
  const qvPoint place{read("pageViewX"), read("pageViewY")};
  const int zoom = read("pageViewZoom");
  const int fitting = read("pageViewZoomType");

  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  document->GetContainer()->SetZoomFactor(zoom);
  JSSetFitting(*document, static_cast<JSFitting>(fitting));
  if (qvReportView* const view = document->ResolveView()) {
    // Scroll takes a distance, not a target: from 120 to 300 pixels is 180. The position is read
    // only now because the steps above can change it.
    const qvPoint now = view->GetScrollPosition();
    view->Scroll({view->ToPixels(place.x) - now.x, view->ToPixels(place.y) - now.y});
  }
}
