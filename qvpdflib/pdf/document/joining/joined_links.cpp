#include "pdf/document/joining/joined_links.h"

#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/document/pages/page_list.h"

void qvPDFJoinedLinks::Follow(qvPDFPageList& pages) const {
  if (new_names.empty() && pages_.empty()) return;
  for (std::size_t i = 0; i < pages.GetCount(); ++i) {
    qvPDFPage& page = *pages.Get(i);
    for (std::size_t index = 0; index < page.GetAnnotCount(); ++index) {
      qvPDFAnnot* const annotation = page.GetAnnot(index);
      if (!annotation) continue;
      if (auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(annotation)) Follow(link->Dest);
      Follow(annotation->A.Get());
      Follow(annotation->AA.Get());
    }
  }
}

void qvPDFJoinedLinks::Follow(qvPDFBookmark& root) const {
  if (new_names.empty() && pages_.empty()) return;
  std::vector<qvPDFBookmark*> open{&root};
  while (!open.empty()) {
    qvPDFBookmark& bookmark = *open.back();
    open.pop_back();
    Follow(bookmark.Dest);
    Follow(bookmark.A.Get());
    for (const qvRef<qvPDFBookmark>& child : bookmark.GetChildren())
      open.push_back(child.get());
  }
}

void qvPDFJoinedLinks::Follow(qvPDFAdditionalActions* actions) const {
  if (!actions) return;
  for (const std::string& event : actions->GetEvents())
    Follow(actions->GetAction(event));
}

void qvPDFJoinedLinks::Follow(qvPDFAction* first) const {
  if (!first) return;
  for (qvPDFAction* const action : first->GetChain()) {
    auto* const go = dynamic_cast<qvPDFActionGoTo*>(action);
    if (go && go->S == "GoTo") Follow(go->D);
  }
}

void qvPDFJoinedLinks::Follow(qvPDFLink<qvPDFDestination>& link) const {
  const qvVariant& value = link.GetValue();
  if (!value.IsName() && !value.IsString()) {
    if (!pages_.empty() && link.Get()) Follow(*link.Get());
    return;
  }
  const std::string name(value.Bytes());
  const auto found = new_names.find(value.IsName() ? '/' + name : name);
  if (found == new_names.end()) return;
  link.SetValue(value.IsName() ? qvVariant::Name(found->second)
                               : qvVariant::ByteString(found->second));
}

void qvPDFJoinedLinks::Follow(qvPDFDestination& destination) const {
  const auto found = pages_.find(destination.GetPage());
  if (found != pages_.end()) destination.SetPage(found->second);
}
