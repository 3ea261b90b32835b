// The computed properties of a class of script objects, as rows with a name.
#pragma once

#include <span>
#include <string_view>
#include <unordered_map>

#include "javascript/engine/values/object.h"

template <class Object>
struct JSPropertyRow {
  std::string_view name;
  JSValue (*get)(Object&, JSLocalRoots&);                  // null: reads as undefined
  void (*put)(Object&, JSValue, JSLocalRoots&) = nullptr;  // null: a write is swallowed
  bool is_listed = true;                                   // by for-in
};

template <class Object>
class JSPropertyTable {
 public:
  using Row = JSPropertyRow<Object>;

  explicit JSPropertyTable(std::span<const Row> rows) : rows_(rows) {
    for (const Row& row : rows)
      by_name_.emplace(row.name, &row);
  }

  std::span<const Row> Rows() const { return rows_; }
  // Null when there is none.
  const Row* Find(JSName name) const {
    const auto found = by_name_.find(name.Text());
    return found == by_name_.end() ? nullptr : found->second;
  }

 private:
  std::span<const Row> rows_;
  std::unordered_map<std::string_view, const Row*> by_name_;
};
