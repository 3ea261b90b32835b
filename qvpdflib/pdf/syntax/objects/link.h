// Keys that lead to other objects. What a file says stays as it was read until somebody asks
// for the object: a document of a million objects opens without reading them, no chain of Next
// and Parent is followed by recursion, and what nobody touched is written back as it was.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "core/values/variant.h"
#include "platform/base.h"

class qvPDFSource;

// What links and arrays of objects share: where their references lead, and as what class the
// objects there are read (a type name of the class table; "Unknown" and "Action" go by the
// object's own type).
class qvPDFObjectReader {
 public:
  void SetOrigin(qvPDFSource* source, std::string_view type_name);
  qvPDFSource* GetSource() const { return source_.get(); }

 protected:
  // The object behind a value: a reference, a name, or a dictionary in place, which becomes an
  // object that the value then holds. Null when there is none.
  qvPDFObjBase* Load(qvVariant& value) const;

 private:
  qvWeak<qvPDFSource> source_;
  std::string_view type_name_;
};

// One object, or the way to it.
class qvPDFLinkBase : public qvPDFObjectReader {
 public:
  bool IsEmpty() const { return value_.IsEmpty(); }
  void Clear() { value_ = {}; }
  // As it will be written.
  const qvVariant& GetValue() const { return value_; }
  void SetValue(qvVariant value) { value_ = std::move(value); }
  // Reads an object that stands in the key itself: copies of the link then lead to the same one.
  void ReadInPlace() const {
    if (value_.GetDictionary()) Load(value_);
  }

 protected:
  mutable qvVariant value_;
};

template <class T>
class qvPDFLink : public qvPDFLinkBase {
 public:
  // Null when there is none, it can't be read, or it turned out to be something else.
  T* Get() const { return dynamic_cast<T*>(Load(value_)); }
  T* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }
  void Set(qvRef<T> object) { value_ = qvVariant::Object(std::move(object)); }
};

// An array of objects, each read when it is asked for. Other values may stand among them
// (marked-content numbers between structure elements).
class qvPDFObjArrayBase : public qvPDFObjectReader {
 public:
  std::size_t GetCount() const { return values_.GetCount(); }
  bool IsEmpty() const { return values_.IsEmpty(); }
  void RemoveAll() { values_.RemoveAll(); }
  void RemoveAt(std::size_t index) { values_.RemoveAt(index); }
  // As they will be written.
  const CVariantArray& GetValues() const { return values_; }
  void SetValues(CVariantArray values) { values_ = std::move(values); }
  void AddValue(qvVariant value) { values_.Add(std::move(value)); }

 protected:
  mutable CVariantArray values_;
};

template <class T>
class qvPDFObjArray : public qvPDFObjArrayBase {
 public:
  // As with a link.
  T* Get(std::size_t index) const { return dynamic_cast<T*>(Load(values_[index])); }
  T* operator[](std::size_t index) const { return Get(index); }
  void Add(qvRef<T> object) { AddValue(qvVariant::Object(std::move(object))); }
  // Beyond the last one: at the end.
  void Insert(std::size_t index, qvRef<T> object) {
    values_.InsertAt(std::min(index, GetCount()), qvVariant::Object(std::move(object)));
  }
  // The count when it isn't there.
  std::size_t Find(const T* object) const {
    std::size_t index = 0;
    while (index < GetCount() && Get(index) != object)
      ++index;
    return index;
  }
  bool Remove(const T* object) {
    const std::size_t index = Find(object);
    if (index == GetCount()) return false;
    RemoveAt(index);
    return true;
  }
};
