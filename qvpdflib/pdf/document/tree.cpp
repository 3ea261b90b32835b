/*
 * Gathers the nodes of a name or number tree into one sorted map, answers lookups and changes from
 * it, and writes it back as a root with at most one level of leaves below. Lookups and changes
 * call GetEntries first, which runs ReadNodes as long as is_read_ does not hold. Set and Remove
 * raise is_changed_, and only then does WriteContent lay out new nodes from the map. GetTree, at
 * the end, gives a tree the class name by which Load makes its objects.
 */
#include "pdf/document/tree.h"

#include <iterator>
#include <set>
#include <vector>

#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"

namespace {
// The most that one node takes: 600 entries become leaves of 250, 250 and 100.
constexpr std::size_t entries_per_node = 250;
}  // namespace

void qvPDFTree::SetTreeName(std::string_view tree_name) {
  if (!tree_name.empty()) tree_name_ = tree_name;
}

void qvPDFTree::Clear() {
  qvPDFCoreObject::Clear();
  entries_.clear();
  is_read_.Reset();
  is_changed_ = false;
}

// ---- Reading ---------------------------------------------------------------------------

const qvPDFTree::Entries& qvPDFTree::GetEntries() {
  if (!is_read_.IsThere(*this)) ReadNodes();
  return entries_;
}

// What is there already stays, so that this may go on where the file has failed.
void qvPDFTree::ReadNodes() {
  qvPDFSource* const source = GetSource();
  // Made before the first resolve, so that its state at the end covers the whole walk; SetThere
  // gets it, and a walk with failed reads can be done again.
  const qvLostReads lost(source);
  const auto resolve = [&](const qvVariant& value, qvVariant& room) -> const qvVariant& {
    return source ? source->Resolve(value, room) : value;
  };
  std::vector<qvVariant> nodes{GetContent()};
  std::set<std::uint32_t> known;
  while (!nodes.empty()) {
    // Moved out of the vector, because keys and kids may point into this value while the vector
    // grows below.
    const qvVariant node = std::move(nodes.back());
    nodes.pop_back();
    if (node.IsReference() && !known.insert(node.GetNumber()).second) continue;
    qvVariant room;
    const qvDictionary* const keys = resolve(node, room).GetDictionary();
    if (!keys) continue;
    // One room serves each list in turn, so a list must be used up before find_list is called
    // again.
    qvVariant list_room;
    // Each list counts once, however many nodes share it, and one may stand within itself.
    const auto find_list = [&](const char* name) -> const CVariantArray* {
      const qvVariant& list = (*keys)[name];
      const bool is_new = !list.IsReference() || known.insert(list.GetNumber()).second;
      return is_new ? resolve(list, list_room).GetArray() : nullptr;
    };
    for (const char* name : {"Names", "Nums"}) {
      const CVariantArray* const pairs = find_list(name);
      for (std::size_t i = 0; pairs && i + 1 < pairs->GetCount(); i += 2) {
        qvVariant key_room;
        const qvVariant& key = resolve((*pairs)[i], key_room);
        // An entry that is there already is left alone: the first of two equal keys wins, and a
        // repeated walk does not overwrite what Set has stored.
        entries_.emplace(key.IsNumber() ? Key(key.ToInteger64()) : Key(key.Bytes()),
                         (*pairs)[i + 1]);
      }
    }
    // Kids go on the stack in reverse, so that the first is popped first and its entries come in
    // before those of its siblings.
    if (const CVariantArray* const kids = find_list("Kids"))
      nodes.insert(nodes.end(), std::reverse_iterator(kids->end()),
                   std::reverse_iterator(kids->begin()));
  }
  is_read_.SetThere(bool(lost));
}

std::vector<qvPDFTree::Key> qvPDFTree::GetKeys() {
  std::vector<Key> keys;
  for (const auto& [key, value] : GetEntries())
    keys.push_back(key);
  return keys;
}

const qvVariant& qvPDFTree::Find(const Key& key) {
  static const qvVariant none{};
  const auto entry = GetEntries().find(key);
  return entry != entries_.end() ? entry->second : none;
}

qvRef<qvPDFCoreObject> qvPDFTree::Load(const Key& key) {
  GetEntries();
  const auto entry = entries_.find(key);
  if (entry == entries_.end()) return {};
  qvPDFLink<qvPDFCoreObject> link;
  link.SetOrigin(GetSource(), tree_name_);
  link.SetValue(entry->second);
  qvRef<qvPDFCoreObject> object(link.Get());
  // What stood there in place lives on as the object that it became.
  if (link.GetValue().GetObject()) entry->second = link.GetValue();
  return object;
}

// ---- Changing --------------------------------------------------------------------------

void qvPDFTree::Set(const Key& key, qvVariant value) {
  GetEntries();
  entries_.insert_or_assign(key, std::move(value));
  is_changed_ = true;
}

bool qvPDFTree::Remove(const Key& key) {
  // Reading comes first: an entry that still stands only in the file could not be erased, and the
  // next reading would bring it in.
  GetEntries();
  if (entries_.erase(key) == 0) return false;
  is_changed_ = true;
  return true;
}

// ---- Writing ---------------------------------------------------------------------------

namespace {

using Entry = qvPDFTree::Entries::const_iterator;

void WriteKey(const qvPDFTree::Key& key, StreamWrapper& stream) {
  if (key.is_name)
    stream.WriteEncryptedString(key.name);
  else
    stream.WriteInt(key.number);
  stream.WriteString(" ");
}

bool WriteEntries(Entry first, Entry end, qvPDFSource* source, StreamWrapper& stream) {
  // The first key decides between the two forms; an empty range is written as Names.
  stream.WriteString(first != end && !first->first.is_name ? "/Nums [" : "/Names [");
  for (Entry entry = first; entry != end; ++entry) {
    WriteKey(entry->first, stream);
    if (!stream.WriteObjectValue(entry->second, source, false)) return false;
    stream.WriteString(" ");
  }
  stream.WriteString("]\n");
  return !stream.Failed();
}

// A node below the root, with a part of its entries.
class Leaf : public qvPDFCoreObject {
 public:
  // Here last is the final entry itself, not the place behind it, since WriteContent needs its key
  // for Limits.
  Leaf(qvPDFTree& tree, Entry first, Entry last) : tree_(&tree), first_(first), last_(last) {}

  bool WriteContent(StreamWrapper& stream) override {
    stream.WriteString("<<\n/Limits [");
    WriteKey(first_->first, stream);
    WriteKey(last_->first, stream);
    stream.WriteString("]\n");
    if (!WriteEntries(first_, std::next(last_), tree_->GetSource(), stream)) return false;
    stream.WriteString(">>");
    return !stream.Failed();
  }

 private:
  // Keeps the tree alive, and with it the map that both iterators point into, for as long as the
  // leaf exists.
  qvRef<qvPDFTree> tree_;
  Entry first_;
  Entry last_;
};

}  // namespace

bool qvPDFTree::WriteContent(StreamWrapper& stream) {
  if (!is_changed_) return qvPDFCoreObject::WriteContent(stream);
  GetEntries();  // with those that the file has failed to give before
  stream.WriteString("<<\n");
  if (entries_.size() <= entries_per_node) {
    if (!WriteEntries(entries_.begin(), entries_.end(), GetSource(), stream)) return false;
  } else {
    stream.WriteString("/Kids [");
    for (Entry first = entries_.begin(); first != entries_.end();) {
      Entry last = first;
      // Takes at most 249 steps from first and stops before the end, since last has to stay a real
      // entry.
      for (std::size_t i = 1; i < entries_per_node && std::next(last) != entries_.end(); ++i)
        ++last;
      stream.WriteReference(*qvMakeRef<Leaf>(*this, first, last));
      stream.WriteString(" ");
      first = std::next(last);
    }
    stream.WriteString("]\n");
  }
  stream.WriteString(">>");
  return !stream.Failed();
}

// ---- The dictionary of trees -----------------------------------------------------------

std::span<const DictionaryEntries> qvPDFNamesDict::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvPDFNamesDict::Dests>(
          1, "Dests", {.object_type = "Tree", .since = 12, .help = u"Destinations"}),
      Key<Object, &qvPDFNamesDict::EmbeddedFiles>(
          2, "EmbeddedFiles", {.object_type = "Tree", .since = 14, .help = u"Attachments"}),
      Key<Object, &qvPDFNamesDict::JavaScript>(
          3, "JavaScript",
          {.object_type = "Tree", .since = 13, .help = u"Scripts that run when it is opened"}),
      Key<Object, &qvPDFNamesDict::Pages>(
          4, "Pages", {.object_type = "Tree", .since = 13, .help = u"Pages that are templates"}),
  };
  return keys;
}

qvPDFTree& qvPDFNamesDict::GetTree(qvPDFLink<qvPDFTree>& link, std::string_view tree_name) {
  const qvLostReads lost(link.GetSource());
  if (!link.Get()) {
    if (lost && !stand_in_) stand_in_ = qvMakeRef<qvPDFTree>(tree_name);
    // After a failed read the caller gets the separate tree in stand_in_. The link keeps its
    // reference, so an empty tree does not take the place of the one in the file.
    if (lost) return *stand_in_;
    link.Set(qvMakeRef<qvPDFTree>());
  }
  // Needed on each call: a tree that was read or has just been made still has the default name,
  // and Load would make plain objects.
  link->SetTreeName(tree_name);
  return *link.Get();
}

bool qvPDFNamesDict::IsEmpty() const {
  const auto is_empty = [](const qvPDFLink<qvPDFTree>& link) {
    // A link that has a value but gives no tree counts as not empty, so what it refers to is not
    // taken for nothing.
    return link.IsEmpty() || (link.Get() && link->GetEntries().empty());
  };
  const qvDictionary* const others = GetContent().GetDictionary();
  return is_empty(Dests) && is_empty(EmbeddedFiles) && is_empty(JavaScript) && is_empty(Pages) &&
         (!others || others->IsEmpty());
}
