/*
 * Keeps the copies that one save writes in place of document objects, and undoes everything when
 * it is destroyed. Adding hangs a copy onto whatever is currently written for the object, so
 * alternates can be stacked, and a lookup finds just the copies of this instance.
 */
#include "pdf/document/saving/alternates.h"

#include <utility>

qvPDFAlternates::~qvPDFAlternates() {
  while (!links_.empty()) {
    // The last link goes first, since it may hang on the copy that an earlier link holds.
    links_.back().object->RemoveAlternate(*links_.back().copy);
    links_.pop_back();
  }
  while (!changed_.empty()) {
    changed_.back()();
    changed_.pop_back();
  }
}

// The former ones are taken away when the other object goes.
qvPDFAlternates& qvPDFAlternates::operator=(qvPDFAlternates&& other) noexcept {
  std::swap(links_, other.links_);
  std::swap(copies_, other.copies_);
  std::swap(left_out_, other.left_out_);
  std::swap(added_, other.added_);
  std::swap(changed_, other.changed_);
  return *this;
}

const qvPDFAlternates::Annotations& qvPDFAlternates::GetAdded(const qvPDFObjBase& page) const {
  static const Annotations none;
  const auto found = added_.find(&page);
  return found == added_.end() ? none : found->second;
}

qvPDFCoreObject* qvPDFAlternates::Find(qvPDFCoreObject& object) const {
  qvPDFCoreObject& written = object.GetAlternate();
  // An alternate that another instance has set doesn't count here.
  return copies_.contains(&written) ? &written : nullptr;
}

qvPDFCoreObject& qvPDFAlternates::Add(qvPDFCoreObject& object, qvRef<qvPDFCoreObject> copy) {
  qvPDFCoreObject& written = object.GetAlternate();
  // Else each of the two would make its own object of a dictionary that stands in its keys.
  for (const DictionaryEntries& key : written.GetKeyTable()) {
    if (key.type == KeyType::Object && key.member && key.HasRoom(written))
      key.Member<qvPDFLinkBase>(written).ReadInPlace();
  }
  copy->CopyFrom(written);
  written.SetAlternate(copy);
  copies_.insert(copy.get());
  // The link holds both objects, which keeps the bare pointer in copies_ valid.
  return *links_.emplace_back(qvRef<qvPDFCoreObject>(&written), std::move(copy)).copy;
}
