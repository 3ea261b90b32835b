// The objects of a document that several others use at a time (brushes, scripts), by name.
// The registry owns none of them: who uses one holds it, and one that nobody uses any more
// leaves by itself.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base.h"

class qvObject;
class qvRecordReader;
class qvRecordWriter;
class qvReportDoc;

class qvSharedObjectsManager {
 public:
  qvSharedObjectsManager() = default;
  qvSharedObjectsManager(const qvSharedObjectsManager&) = delete;
  qvSharedObjectsManager& operator=(const qvSharedObjectsManager&) = delete;
  // The objects that are left belong to no registry from then on.
  ~qvSharedObjectsManager() { RemoveAll(); }

  // Null when the name is unknown. Also looks in the registry from which objects are being
  // pasted, and takes over what it finds there.
  qvObject* FindSharedObject(std::string_view name);
  std::size_t GetCount() const { return objects_.size(); }
  // "brush7": the first number that is free.
  std::string MakeName(std::string_view type_name);
  // Objects let go of each other first, so that rings of them end too.
  void RemoveAll();
  // Lets all objects look up those that they know by name only.
  void NotifyAll();
  void SetDocumentForAll(qvReportDoc* document);

  // ---- In streams of undo and clipboard ----
  void Save(qvRecordWriter& writer) const;
  // The caller holds the objects until their users have found them. Records of unknown types are
  // passed over; false when the stream ends too early, with what was read.
  bool Load(qvRecordReader& reader, std::vector<qvRef<qvObject>>& objects);

  // While objects are pasted: where those live that they refer to.
  void SetParent(qvSharedObjectsManager* parent);

 private:
  friend class qvObject;

  std::map<std::string, qvObject*, std::less<>> objects_;
  // Under which name an object of the parent is known here.
  std::map<std::string, std::string, std::less<>> taken_over_;
  std::uint32_t next_number_ = 0;
  qvSharedObjectsManager* parent_ = nullptr;
};
