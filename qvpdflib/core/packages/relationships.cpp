/*
 * Turns the markup of relationships into a list of links and back. Links that are read and links
 * that are made both end in the same Add, which keeps the list, the index by target and the
 * highest id in step. Searches by target use the index, while those by type and the writing walk
 * the list in its order.
 */
#include "core/packages/relationships.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "core/packages/package_xml.h"
#include "platform/format.h"

namespace opc {

// The table holds one address for each type, so a later prefix is exchanged for the earlier one
// and the rest of the URI is kept.
std::optional<RelationshipType> FindRelationshipType(std::string_view uri) {
  constexpr std::string_view kOpenXps = "http://schemas.openxps.org/oxps/v1.0";
  if (uri.starts_with(kOpenXps)) {
    return kRelationshipTypes.FindByName("http://schemas.microsoft.com/xps/2005/06" +
                                         MetroString(uri.substr(kOpenXps.size())));
  }
  // The types of the container format got another address when it became a standard.
  constexpr std::string_view kStandard = "http://schemas.openxmlformats.org/package/2006/";
  if (!uri.starts_with(kStandard)) return kRelationshipTypes.FindByName(uri);
  return kRelationshipTypes.FindByName("http://schemas.microsoft.com/package/2005/06/" +
                                       MetroString(uri.substr(kStandard.size())));
}

Relationships::Relationships(std::span<const std::uint8_t> xml, const PackURI& base) {
  // Resolve cuts its base after the last slash, so a base without a closing slash would lose its
  // last folder.
  const PackURI folder = base.IsEmpty() ? PackURI("/") : base;
  ForEachElement(xml, "Relationships", [&](const qvXmlReader& element) {
    if (element.Name() != "Relationship") return;
    Relationship relationship;
    relationship.id = element.GetAttribute("Id").value_or("");
    relationship.is_external = element.GetAttribute("TargetMode") == "External";
    // A missing Type leaves the default, RequiredResource. An unknown one clears the type, and
    // Write then passes over the link.
    if (const auto type = element.GetAttribute("Type")) {
      relationship.type = FindRelationshipType(*type);
    }
    if (const auto target = element.GetAttribute("Target")) {
      // An external target keeps its text, as it isn't relative to a folder of this package. An
      // empty Target makes the constructor throw, which ends the reading.
      const PackURI uri{MetroString(*target)};
      relationship.target = relationship.is_external ? uri : folder.Resolve(uri);
    }
    Add(std::move(relationship));
  });
}

const MetroString& Relationships::Add(const PartName& target,
                                      std::optional<RelationshipType> type) {
  const auto found = by_target_.find(target.GetValue());
  // The id is returned as a reference into the list, so it holds only until links are added or
  // removed.
  if (found != by_target_.end()) return items_[found->second].id;
  Add({FormatText("%X", ++last_id_), target, type});
  return items_.back().id;
}

void Relationships::Add(Relationship relationship) {
  // New ids count on from the highest that is there.
  const char* end = relationship.id.data() + relationship.id.size();
  std::uint32_t number = 0;
  // Only an id that is hexadecimal from end to end counts: after "1F" the next new id is "20",
  // while "rId7" changes nothing. An empty id, or one beyond 32 bits, leaves the number at 0.
  if (std::from_chars(relationship.id.data(), end, number, 16).ptr == end) {
    last_id_ = std::max(last_id_, number);
  }
  // Comes before push_back, when the size is still the new link's position. A target that is in
  // the index already keeps its first link.
  by_target_.emplace(relationship.target.GetValue(), items_.size());
  items_.push_back(std::move(relationship));
}

bool Relationships::Remove(const PartName& target) {
  const auto found = by_target_.find(target.GetValue());
  if (found == by_target_.end()) return false;
  items_.erase(items_.begin() + static_cast<std::ptrdiff_t>(found->second));
  // Erasing shifts all later positions, so the index is built anew. Another link to the same
  // target, if there is one, is found from now on.
  by_target_.clear();
  for (std::size_t i = 0; i < items_.size(); ++i) {
    by_target_.emplace(items_[i].target.GetValue(), i);
  }
  return true;
}

const Relationship* Relationships::Find(const PartName& target) const {
  const auto found = by_target_.find(target.GetValue());
  return found == by_target_.end() ? nullptr : &items_[found->second];
}

std::vector<Relationship> Relationships::GetByType(RelationshipType type) const {
  std::vector<Relationship> found;
  std::copy_if(items_.begin(), items_.end(), std::back_inserter(found),
               [type](const Relationship& item) { return item.type == type; });
  return found;
}

MetroString Relationships::Write() const {
  MetroString text =
      "<?xml version=\"1.0\" encoding=\"utf-8\"?>\r\n\r\n"
      "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">\r\n";
  for (const Relationship& item : items_) {
    if (!item.type) continue;  // nobody could tell what it is for
    text += "\t<Relationship Target = \"";
    MetroWriteEscaped(text, item.target.GetValue());
    text += "\" Id = \"Id";
    MetroWriteEscaped(text, item.id);
    text.append("\" Type = \"").append(kRelationshipTypes.NameOf(*item.type)).append("\"");
    text += item.is_external ? " TargetMode=\"External\"/>\r\n" : "/>\r\n";
  }
  return text + "</Relationships>";
}

}  // namespace opc
