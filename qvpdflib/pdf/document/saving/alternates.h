// What one save writes in place of the document's own objects. A standard, an older version or a
// part of the pages ask for other keys than the document has: these are set in copies, and the
// document is afterwards what it was before. The settings of each save have one.
#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/syntax/objects/core_object.h"

class qvPDFAlternates {
 public:
  qvPDFAlternates() = default;
  ~qvPDFAlternates();
  qvPDFAlternates(qvPDFAlternates&& other) noexcept { *this = std::move(other); }
  qvPDFAlternates& operator=(qvPDFAlternates&& other) noexcept;

  // What is written, and referred to, in place of the object: a copy, made on first use. It shares
  // what it leads to, so a part that is to change needs an alternate of its own. `Object` is the
  // class that writes it.
  template <class Object>
  Object& Of(Object& object) {
    if (auto* const known = dynamic_cast<Object*>(Find(object))) return *known;
    return static_cast<Object&>(Add(object, qvMakeRef<Object>()));
  }

  // An annotation that no page of the file lists.
  void LeaveOut(qvPDFCoreObject& annotation) {
    left_out_.emplace(&annotation, qvRef<qvPDFCoreObject>(&annotation));
  }
  bool LeavesOut() const { return !left_out_.empty(); }
  bool LeavesOut(const qvPDFObjBase* annotation) const { return left_out_.contains(annotation); }
  // Annotations that only this file has, behind those of the page.
  using Annotations = std::vector<qvRef<qvPDFCoreObject>>;
  void Add(const qvPDFObjBase& page, Annotations annotations) {
    added_[&page] = std::move(annotations);
  }
  const Annotations& GetAdded(const qvPDFObjBase& page) const;

  // For an object that can't be copied and has been changed itself.
  void PutBackLater(std::function<void()> put_back) { changed_.push_back(std::move(put_back)); }

 private:
  struct Link {
    qvRef<qvPDFCoreObject> object;
    qvRef<qvPDFCoreObject> copy;
  };

  qvPDFCoreObject* Find(qvPDFCoreObject& object) const;
  qvPDFCoreObject& Add(qvPDFCoreObject& object, qvRef<qvPDFCoreObject> copy);

  std::vector<Link> links_;
  std::unordered_set<const qvPDFCoreObject*> copies_;
  std::unordered_map<const qvPDFObjBase*, qvRef<qvPDFCoreObject>> left_out_;
  std::unordered_map<const qvPDFObjBase*, Annotations> added_;
  std::vector<std::function<void()>> changed_;
};
