// What a page and the annotations on it do when it opens, closes, comes into view and leaves it.
#include "pdf/document/navigation/place_links.h"
#include "report/document/report_doc.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"

namespace {

std::string_view KeyOf(qvPageEvent event) {
  return event == qvPageEvent::Open ? "O" : "C";
}

qvObjectEvent EventOfObjects(qvPageEvent event) {
  switch (event) {
    case qvPageEvent::Open:
      return qvObjectEvent::PageOpen;
    case qvPageEvent::Close:
      return qvObjectEvent::PageClose;
    case qvPageEvent::Visible:
      return qvObjectEvent::PageVisible;
    case qvPageEvent::Invisible:
      break;
  }
  return qvObjectEvent::PageInvisible;
}

}  // namespace

qvSharedReference& qvReportPage::GetPageAction(qvPageEvent event) {
  qvStoredAction& action = event == qvPageEvent::Open ? open_action_ : close_action_;
  return action.Read(GetDocument(), [&] {
    const auto actions = pdf_ ? qvFindPageActions(*pdf_.get()) : nullptr;
    return qvRef<qvPDFAction>(actions ? actions->GetAction(KeyOf(event)) : nullptr);
  });
}

void qvReportPage::WritePageActions() {
  for (const qvPageEvent event : {qvPageEvent::Open, qvPageEvent::Close}) {
    qvStoredAction& stored = event == qvPageEvent::Open ? open_action_ : close_action_;
    stored.Write(*this, [&](qvRef<qvPDFAction> action) {
      const auto actions = qvCopyAdditionalActions(qvFindPageActions(*pdf_.get()).get());
      actions->SetAction(KeyOf(event), std::move(action));
      qvSetPageActions(*pdf_.get(), *actions);
    });
  }
}

void qvReportPage::FireEvent(qvPageEvent event) {
  const qvRef<qvReportPage> alive(this);
  const auto run_own = [&](const char* name) {
    qvAction* const action = qvFindAction(*this, GetPageAction(event));
    if (action) action->Run(this, name, qvAction::Refresh::Yes);
  };
  if (event == qvPageEvent::Open) run_own("Page Open");

  Objects annotations;  // actions may change the list
  for (const qvRef<qvPDFObject>& object : GetKnownObjects()) {
    if (object->TakesEvents()) annotations.push_back(object);
  }
  for (const qvRef<qvPDFObject>& object : annotations)
    object->RunScriptEvent(EventOfObjects(event));

  if (event == qvPageEvent::Close) run_own("Page Close");
}
