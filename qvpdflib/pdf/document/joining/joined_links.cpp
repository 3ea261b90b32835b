/*
 * Changes links in place: those that call a place by name go through new_names, those that hold
 * their destination through pages_. What neither map knows stays as it is.
 */
#include "pdf/document/joining/joined_links.h"

#include "pdf/document/navigation/place_links.h"

void qvPDFJoinedLinks::Follow(qvPDFPageList& pages) const {
  if (new_names.empty() && pages_.empty()) return;
  qvForEachPlaceLink(pages, [&](auto& link) { Follow(link); });
}

void qvPDFJoinedLinks::Follow(qvPDFBookmark& root) const {
  if (new_names.empty() && pages_.empty()) return;
  qvForEachPlaceLink(root, [&](auto& link) { Follow(link); });
}

void qvPDFJoinedLinks::Follow(qvPDFLink<qvPDFDestination>& link) const {
  const qvVariant& value = link.GetValue();
  if (!value.IsName() && !value.IsString()) {
    if (!pages_.empty() && link.Get()) Follow(*link.Get());
    return;
  }
  const std::string name(value.Bytes());
  // The slash keeps two kinds apart in one map: a name A is sought as "/A", a text A as "A", and
  // the link keeps its kind.
  const auto found = new_names.find(value.IsName() ? '/' + name : name);
  if (found == new_names.end()) return;
  link.SetValue(value.IsName() ? qvVariant::Name(found->second)
                               : qvVariant::ByteString(found->second));
}

void qvPDFJoinedLinks::Follow(qvPDFDestination& destination) const {
  const auto found = pages_.find(destination.GetPage());
  if (found != pages_.end()) destination.SetPage(found->second);
}
