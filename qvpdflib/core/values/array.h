// The engine's growable array. An index that does not exist throws qvResultException
// (E_INVALIDARG) instead of reading beyond the end; growth beyond memory throws
// E_OUTOFMEMORY.
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <new>
#include <utility>
#include <vector>

#include "platform/base.h"

// ARG is the type in which elements are passed.
template <class T, class ARG = const T&>
class qvArray {
 public:
  using value_type = T;

  qvArray() = default;
  qvArray(std::initializer_list<T> items) : items_(items) {}

  std::size_t GetCount() const { return items_.size(); }
  bool IsEmpty() const { return items_.empty(); }
  std::size_t GetCapacity() const { return items_.capacity(); }

  // New elements are value-initialised. A grow-by other than -1 is kept as the step of
  // growth; 0 grows by half. False when memory runs out.
  bool SetCount(std::size_t count, int grow_by = -1) {
    if (grow_by != -1) grow_by_ = grow_by;
    try {
      if (count == 0) {
        RemoveAll();
      } else {
        MakeRoom(count);
        items_.resize(count);
      }
    } catch (const qvResultException&) {
      return false;
    }
    return true;
  }

  T& operator[](std::size_t index) { return items_[Check(index)]; }
  const T& operator[](std::size_t index) const { return items_[Check(index)]; }
  T& GetAt(std::size_t index) { return (*this)[index]; }
  const T& GetAt(std::size_t index) const { return (*this)[index]; }
  void SetAt(std::size_t index, ARG item) { (*this)[index] = item; }

  std::size_t Add(ARG item) {
    if (items_.size() < items_.capacity()) {
      items_.push_back(item);
    } else {
      AddToNewBlock(T(item));
    }
    return items_.size() - 1;
  }
  std::size_t Add(T&& item) requires(!std::is_same_v<ARG, T>) {
    if (items_.size() < items_.capacity()) {
      items_.push_back(std::move(item));
    } else {
      AddToNewBlock(T(std::move(item)));
    }
    return items_.size() - 1;
  }
  void InsertAt(std::size_t index, ARG item, std::size_t count = 1) {
    T copy(item);
    if (index > items_.size()) SetCount(index);
    MakeRoom(items_.size() + count);
    items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(index), count, copy);
  }
  void SetAtGrow(std::size_t index, ARG item) {
    T copy(item);
    if (index >= items_.size()) {
      MakeRoom(index + 1);
      items_.resize(index + 1);
    }
    items_[index] = std::move(copy);
  }
  void RemoveAt(std::size_t index, std::size_t count = 1) {
    if (count > items_.size() || index > items_.size() - count) {
      throw qvResultException(E_INVALIDARG);
    }
    const auto first = items_.begin() + static_cast<std::ptrdiff_t>(index);
    items_.erase(first, first + static_cast<std::ptrdiff_t>(count));
  }
  void RemoveAll() { std::vector<T>().swap(items_); }
  void Copy(const qvArray& other) { items_ = other.items_; }

  T* GetData() { return items_.data(); }
  const T* GetData() const { return items_.data(); }
  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::size_t Check(std::size_t index) const {
    if (index >= items_.size()) throw qvResultException(E_INVALIDARG);
    return index;
  }
  // By value: the item may stand in the old block.
  void AddToNewBlock(T item) {
    MakeRoom(items_.size() + 1);
    items_.push_back(std::move(item));
  }
  // Grows by the step, or by half of the capacity.
  void MakeRoom(std::size_t count) {
    const std::size_t capacity = items_.capacity();
    if (count <= capacity) return;
    if (count > items_.max_size()) throw qvResultException(E_OVERFLOW);
    const std::size_t step = grow_by_ > 0 ? static_cast<std::size_t>(grow_by_)
                                          : std::max(capacity / 2, count - capacity);
    try {
      items_.reserve(std::max(count, std::min(capacity + step, items_.max_size())));
    } catch (const std::bad_alloc&) {
      throw qvResultException(E_OUTOFMEMORY);
    }
  }

  std::vector<T> items_;
  int grow_by_ = 0;
};
