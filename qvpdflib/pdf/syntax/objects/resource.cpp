/*
 * Keeps a Resources dictionary as it was read and sorts it into links by category and name when
 * first asked. GetLinks does this through AddCategory and Follow, and lookups, naming and changes
 * go through it. Write puts out the value as read, or builds a dictionary from the links once the
 * map was changed or an object in it was replaced. qvPDFResource ties such a map to the Resources
 * key of its class.
 */
#include "pdf/syntax/objects/resource.h"

#include <algorithm>
#include <utility>

#include "pdf/syntax/damaged_values.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"
#include "pdf/syntax/writing/target.h"
#include "platform/text.h"

namespace {

struct Category {
  std::string_view name;
  std::string_view key_prefix;
  std::string_view class_name;  // in the class table
};

// By the numbers of ResourceType.
constexpr Category categories[] = {
    {"Font", "F", "Font"},
    {"Pattern", "P", "Pattern"},
    {"XObject", "Im", "Image"},
    {"ColorSpace", "CS", "ColorSpace"},
    {"ExtGState", "GS", "ExtGState"},
    {"Properties", "OC", "Properties"},
    {"Shading", "SH", "Shading"},
};

const Category& CategoryOf(ResourceType type) {
  return categories[static_cast<std::size_t>(type)];
}

}  // namespace

std::string_view qvResourceCategoryName(ResourceType type) {
  return CategoryOf(type).name;
}

std::string_view qvResourceKeyPrefix(ResourceType type) {
  return CategoryOf(type).key_prefix;
}

// Only the category name ignores case: "xobject" and "Im" both give XObject, "im" gives nothing
// and leaves type untouched.
bool qvFindResourceType(std::string_view name, ResourceType& type) {
  for (std::size_t i = 0; i < std::size(categories); ++i) {
    if (!IsEqualIgnoringCase(name, categories[i].name) && name != categories[i].key_prefix)
      continue;
    type = static_cast<ResourceType>(i);
    return true;
  }
  return false;
}

// ---- The map -----------------------------------------------------------------------

void qvResourceMap::SetValue(qvVariant value, qvPDFSource* source) {
  // Names in reserved_ survive this, and so RemoveAll as well.
  read_ = std::move(value);
  source_ = qvWeak<qvPDFSource>(source);
  is_listed_ = false;
  is_changed_ = false;
  links_.clear();
  others_.RemoveAll();
}

// As Resolve of the source. When the file fails to give the value, the map isn't complete.
const qvVariant& qvResourceMap::Follow(const qvVariant& value, qvVariant& room) const {
  qvPDFSource* const source = source_.get();
  if (!source) return value;
  // Must exist before Resolve, so that it notices what is lost during that call.
  const qvLostReads lost(*source);
  const qvVariant& found = source->Resolve(value, room);
  if (lost) is_listed_ = false;
  return found;
}

void qvResourceMap::AddCategory(std::string_view name, const qvVariant& value) const {
  qvPDFSource* const source = source_.get();
  ResourceType type{};
  qvVariant room;
  const qvVariant& found = Follow(value, room);
  if (!qvFindResourceType(name, type) || !found.GetDictionary()) {
    // The value is kept unresolved, so that a later GetLinks can try it again and Write can put it
    // back as it was.
    others_.Append(name, value);
    return;
  }
  for (const auto& [resource_name, resource] : *found.GetDictionary()) {
    // Keys that differ only in case, such as Font and font, fall into one category; where both
    // have the same name, the later value stands.
    qvPDFLink<qvPDFResource>& link = links_[{type, std::string(resource_name.View())}];
    link.SetOrigin(source, CategoryOf(type).class_name);
    link.SetValue(resource);
    if (source) qvReportDamagedResource(*source, resource);
  }
}

const qvResourceMap::Links& qvResourceMap::GetLinks() const {
  if (is_listed_) return links_;
  // Set before the work, because Follow takes it back when a read fails; the next call then tries
  // again.
  is_listed_ = true;
  qvVariant room;
  // Somebody may be walking the links, so those that are known stay: only what was missing comes.
  const qvDictionary missing = std::exchange(others_, {});
  // If Font was read and XObject was lost, others_ holds XObject, and the second round walks only
  // what is there. Nothing in others_ means a first round, or that the whole dictionary was lost,
  // so read_ is followed.
  const qvDictionary* const dictionary =
      missing.IsEmpty() ? Follow(read_, room).GetDictionary() : &missing;
  if (dictionary) {
    for (const auto& [name, value] : *dictionary)
      AddCategory(name, value);
  }
  return links_;
}

qvResourceMap::Links& qvResourceMap::Change() {
  // Listing comes first: done later, it would bring back a removed name or overwrite a new
  // resource with the one from the file.
  GetLinks();
  is_changed_ = true;
  return links_;
}

bool qvResourceMap::Knows(std::string_view name, ResourceType type) const {
  // Answers without reading the resource, so a name can be known here while Lookup gives null.
  return GetLinks().contains({type, std::string(name)});
}

qvPDFResource* qvResourceMap::Lookup(std::string_view name, ResourceType type) const {
  const auto place = GetLinks().find({type, std::string(name)});
  qvPDFResource* const resource = place != links_.end() ? place->second.Get() : nullptr;
  // A resource that stands under several names keeps the one by which it was first looked up.
  if (resource && resource->GetId().empty()) resource->SetId(name);
  return resource;
}

void qvResourceMap::SetAt(std::string_view name, qvRef<qvPDFResource> resource) {
  // The key needs the resource's type, so it is made before the pointer is moved away; resource
  // must not be null.
  const Key key{resource->GetResourceType(), std::string(name)};
  Change()[key].Set(std::move(resource));
}

void qvResourceMap::RemoveResource(std::string_view name, ResourceType type) {
  Change().erase({type, std::string(name)});
}

// The name isn't set aside: until SetAt or Reserve takes it, the next call gives the same one.
std::string qvResourceMap::MakeName(ResourceType type) const {
  const std::string prefix(CategoryOf(type).key_prefix);
  const auto is_taken = [&](std::size_t number) {
    const Key key{type, prefix + std::to_string(number)};
    return links_.contains(key) || reserved_.contains(key);
  };
  const auto first = GetLinks().lower_bound({type, ""});
  std::size_t taken = 0;
  // The empty string sorts before all names, so first is the category's first entry, if it has
  // one. Numbers start at 0 in an empty category, else at 1.
  std::size_t free = first != links_.end() && first->first.type == type ? 1 : 0;
  // Names are given in turn. There may be thousands, so their end is searched by halves.
  while (is_taken(free)) {
    taken = free;
    free = 2 * free + 1;
  }
  // Here taken is in use and free is not, unless the very first try was free. With Im1 to Im5 the
  // steps are 1, 3, 7, then 5 is taken and 6 is free: Im6. Gaps may be passed over: Im1 and Im3
  // give Im4, not Im2.
  while (taken + 1 < free) {
    const std::size_t middle = taken + (free - taken) / 2;
    (is_taken(middle) ? taken : free) = middle;
  }
  return prefix + std::to_string(free);
}

// Fonts may stand in the dictionary itself, and one file have others in their place.
static bool HoldsReplaced(const qvResourceMap::Links& links) {
  // GetValue doesn't load anything, so links that nobody has followed stay unread.
  return std::ranges::any_of(links, [](const auto& entry) {
    const auto* const own = dynamic_cast<qvPDFCoreObject*>(entry.second.GetValue().GetObject());
    return own && own->StandsInPlace() && own->HasAlternate();
  });
}

bool qvResourceMap::Write(StreamWrapper& stream) const {
  if (!is_changed_ && !read_.IsEmpty() && !HoldsReplaced(links_)) {
    stream.WriteValue(read_, source_.get());
    return !stream.Failed();
  }
  stream.WriteString("<<\n");
  const ResourceType* open = nullptr;
  for (const auto& [key, link] : GetLinks()) {
    // The map sorts by type first, so each category is opened just once: F1 and F2 share one Font
    // dictionary, then Im0 opens XObject.
    if (!open || *open != key.type) {
      if (open) stream.WriteString(">>\n");
      stream.WriteName(CategoryOf(key.type).name);
      stream.WriteString(" <<");
      open = &key.type;
    }
    stream.WriteName(key.name);
    stream.WriteString(" ");
    const qvPDFTarget::KeyScope scope(stream.GetTarget(), CategoryOf(key.type).name);
    if (!stream.WriteObjectValue(link.GetValue(), link.GetSource(), false)) return false;
  }
  if (open) stream.WriteString(">>\n");
  // Comes after GetLinks, which has by now moved into others_ the categories that have no links.
  stream.WriteKeys(others_, source_.get());
  stream.WriteString(">>");
  return !stream.Failed();
}

// ---- The resource ------------------------------------------------------------------

void qvPDFResource::Clear() {
  qvPDFCoreObject::Clear();
  resources_.RemoveAll();
}

bool qvPDFResource::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  if (key.name != "Resources") return qvPDFCoreObject::ReadSpecialKey(key, value);
  resources_.SetValue(std::move(value), GetSource());
  return true;
}

// True also when nothing is written. A new form without resources gets an empty dictionary, one
// read from a file without the key gets none.
bool qvPDFResource::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  if (key.name != "Resources") return qvPDFCoreObject::WriteSpecialKey(key, stream);
  // An old form without the key uses the resources of its page; an empty entry would hide these.
  if (!resources_.HasValue() && (!HasResources() || GetSource())) return true;
  stream.WriteName(key.name);
  stream.WriteString(" ");
  if (!resources_.Write(stream)) return false;
  stream.WriteString("\n");
  return true;
}
