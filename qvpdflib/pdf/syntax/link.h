// Keys that lead to other objects. What stands in a file as a reference is read when somebody
// first asks for it: a document of a million objects opens without reading them, and no chain
// of Next and Parent is ever followed by recursion.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/variant.h"
#include "platform/base.h"

class qvPDFCoreObject;
class qvPDFSource;

// One object, or the way to it.
class qvPDFLinkBase {
 public:
  bool IsEmpty() const { return value_.IsEmpty(); }
  void Clear() { value_ = {}; }
  // A reference into the source, or the object once it was read.
  const qvVariant& GetValue() const { return value_; }
  qvPDFSource* GetSource() const { return source_.get(); }
  // The number that the reference has in its file; 0 without one.
  std::uint32_t GetNumber() const { return value_.GetNumber(); }

  // What a file says: a reference, a dictionary that stands in place, a bare name. The class
  // must be one of the class table, or "Unknown" or "Action" to go by the object's own type.
  // False when the value can be no object.
  bool SetValue(qvVariant value, qvPDFCoreObject& holder, std::string_view type_name);
  void SetObject(qvRef<qvPDFObjBase> object);

 protected:
  qvPDFObjBase* Load() const;

 private:
  mutable qvVariant value_;
  qvWeak<qvPDFSource> source_;
  std::string_view type_name_;  // of the key table
};

template <class T>
class qvPDFLink : public qvPDFLinkBase {
 public:
  // Null when there is none, it can't be read, or it turned out to be something else.
  T* Get() const { return dynamic_cast<T*>(Load()); }
  T* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }
  void Set(qvRef<T> object) { SetObject(std::move(object)); }
  qvPDFLink& operator=(qvRef<T> object) {
    Set(std::move(object));
    return *this;
  }
};

// An array of objects, each read when it is asked for.
class qvPDFObjArrayBase {
 public:
  std::size_t GetCount() const { return items_.size(); }
  bool IsEmpty() const { return items_.empty(); }
  void RemoveAll() { items_.clear(); }
  void RemoveAt(std::size_t index);
  // The elements as they are held: references into the source, objects, null, or plain values
  // (marked-content numbers among structure elements).
  const std::vector<qvVariant>& GetValues() const { return items_; }
  qvPDFSource* GetSource() const { return source_.get(); }

  // An array, or one element without brackets.
  bool SetValue(qvVariant value, qvPDFCoreObject& holder, std::string_view type_name);
  void AddObject(qvRef<qvPDFObjBase> object);
  void AddValue(qvVariant value) { items_.push_back(std::move(value)); }

 protected:
  qvPDFObjBase* Load(std::size_t index) const;

 private:
  mutable std::vector<qvVariant> items_;
  qvWeak<qvPDFSource> source_;
  std::string_view type_name_;
};

template <class T>
class qvPDFObjArray : public qvPDFObjArrayBase {
 public:
  T* Get(std::size_t index) const { return dynamic_cast<T*>(Load(index)); }
  T* operator[](std::size_t index) const { return Get(index); }
  void Add(qvRef<T> object) { AddObject(std::move(object)); }
  bool Remove(const T* object) {
    for (std::size_t i = 0; i < GetCount(); ++i) {
      if (Get(i) != object) continue;
      RemoveAt(i);
      return true;
    }
    return false;
  }
};
