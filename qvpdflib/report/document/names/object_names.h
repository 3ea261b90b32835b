// Which object of a document has which name. Objects report each change of theirs here, so that
// nobody has to walk the pages. It also holds the objects that a host has made for no page: their
// names are the only way to them.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "report/objects/pdf_object.h"

class qvJoinedIds;

class qvObjectNames {
 public:
  // An empty name stands for none: the object comes, or goes.
  void NameChanged(qvObject& object, const qvString& before, const qvString& now);
  // Among the objects that are in the document and have been read; deleted ones may still be held,
  // for an undo or by a host. Of several, one on the first page.
  qvObject* FindByName(const std::u16string& name, std::int32_t page = qvPDFObject::no_page,
                       const qvObject* but = nullptr) const;
  void MakeUnique(qvObject& object);
  // Who brings objects hears of those that get another name. Answers who did so before.
  qvJoinedIds* ExchangeJoinedIds(qvJoinedIds* joined) { return std::exchange(joined_, joined); }
  qvJoinedIds* GetJoinedIds() const { return joined_; }

  qvObject& AddLoose(qvRef<qvObject> object);
  bool RemoveLoose(const qvObject& object);  // false when it wasn't one of them
  // For another content: the loose objects go, and numbers begin anew.
  void Forget();

 private:
  void WakeUp(const std::u16string& name) const;
  bool IsTaken(const std::u16string& name) const;
  std::u16string_view FindStem(std::u16string_view name) const;

  std::set<std::pair<std::u16string, qvObject*>> names_;
  std::unordered_map<std::u16string, int> next_number_;  // by what stands before it
  std::vector<qvRef<qvObject>> loose_objects_;
  qvJoinedIds* joined_ = nullptr;
};
