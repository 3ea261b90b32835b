#include "report/model/records/shared_objects.h"

#include <algorithm>

#include "report/model/object.h"
#include "report/model/records/record.h"

qvObject* qvSharedObjectsManager::FindSharedObject(std::string_view name) {
  const auto own = [&](std::string_view wanted) -> qvObject* {
    const auto found = objects_.find(wanted);
    return found == objects_.end() ? nullptr : found->second;
  };
  if (!parent_) return own(name);

  // What is being pasted means the objects that came with it, whatever has their names here.
  if (const auto known = taken_over_.find(name); known != taken_over_.end()) {
    return own(known->second);
  }
  qvObject* const found = parent_->FindSharedObject(name);
  if (!found) return own(name);
  std::string free_name(name);
  if (own(free_name)) free_name = MakeName(name);
  taken_over_.emplace(name, free_name);
  found->SetSharedObjects(this, free_name);
  found->ResolveSharedReferences();
  return found;
}

std::string qvSharedObjectsManager::MakeName(std::string_view type_name) {
  std::string name;
  do {
    name = std::string(type_name) + std::to_string(next_number_++);
  } while (objects_.contains(name));
  return name;
}

void qvSharedObjectsManager::RemoveAll() {
  // Objects go with their last user, maybe while others let go of them.
  std::vector<qvRef<qvObject>> alive;
  alive.reserve(objects_.size());
  for (const auto& [name, object] : objects_)
    alive.emplace_back(object);
  for (const auto& object : alive)
    object->ClearSharedReferences();
  for (const auto& object : alive)
    object->SetSharedObjects(nullptr);
  objects_.clear();
  taken_over_.clear();
}

void qvSharedObjectsManager::NotifyAll() {
  std::vector<qvRef<qvObject>> all;
  for (const auto& [name, object] : objects_)
    all.emplace_back(object);
  for (const auto& object : all)
    object->ResolveSharedReferences();
}

void qvSharedObjectsManager::SetDocumentForAll(qvReportDoc* document) {
  for (const auto& [name, object] : objects_)
    object->SetDocument(document);
}

void qvSharedObjectsManager::SetParent(qvSharedObjectsManager* parent) {
  parent_ = parent;
  taken_over_.clear();
}

void qvSharedObjectsManager::Save(qvRecordWriter& writer) const {
  writer.Write(static_cast<std::uint32_t>(objects_.size()));
  for (const auto& [name, object] : objects_) {
    writer.WriteNarrow(name);
    object->Save(writer);
  }
  if (!objects_.empty()) writer.Write(next_number_);
}

bool qvSharedObjectsManager::Load(qvRecordReader& reader, std::vector<qvRef<qvObject>>& objects) {
  std::uint32_t count = 0;
  if (!reader.Read(count)) return false;
  if (count == 0) return true;
  for (; count > 0; --count) {
    std::string_view name;
    if (!reader.ReadNarrow(name) || name.empty()) return false;
    const std::size_t left = reader.BytesLeft();
    qvRef<qvObject> object = reader.ReadObject();
    if (!object) {
      // An unknown type is passed over, unless nobody knows where its record ends.
      if (reader.BytesLeft() == left) return false;
      continue;
    }
    object->SetSharedObjects(this, name);
    objects.push_back(std::move(object));
  }
  std::uint32_t number = 0;
  const bool complete = reader.Read(number);
  next_number_ = std::max(next_number_, number);
  NotifyAll();
  return complete;
}
