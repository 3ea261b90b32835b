// Makes a class's table out of rows that are written elsewhere: a row that differs from another
// in one thing, and runs of rows that several tables list in the same order.
//   static constexpr auto rows = qvJoinRows(Rows::NameAndPlace, Rows::WithId(Rows::LayerID, 103));
#pragma once

#include <array>
#include <span>

#include "report/model/attributes/attribute.h"

struct qvRowMakers {
  static constexpr Attribute WithId(Attribute row, std::uint16_t id) {
    row.Id = id;
    return row;
  }
  static constexpr Attribute InCategory(Attribute row, char category) {
    row.Category = category;
    return row;
  }
  static constexpr Attribute WithDefault(Attribute row, AttributeDefault value) {
    row.Default = value;
    return row;
  }
  // In place of those that it has.
  static constexpr Attribute WithOptions(Attribute row, std::uint32_t options) {
    row.Options = options;
    return row;
  }
  // For a class that keeps the value in a place of its own.
  static constexpr Attribute WithAccess(Attribute row, AttributeAccess access) {
    row.Access = access;
    return row;
  }
};

constexpr std::span<const Attribute, 1> qvRunOfRows(const Attribute& row) {
  return std::span<const Attribute, 1>(&row, 1);
}
template <std::size_t Count>
constexpr std::span<const Attribute, Count> qvRunOfRows(const Attribute (&rows)[Count]) {
  return rows;
}
template <std::size_t Count>
constexpr std::span<const Attribute, Count> qvRunOfRows(const std::array<Attribute, Count>& rows) {
  return rows;
}

// Files keep ids, so each means one attribute of its class.
constexpr bool qvHasUniqueIds(std::span<const Attribute> rows) {
  for (std::size_t i = 0; i < rows.size(); ++i) {
    for (std::size_t k = 0; k < i; ++k) {
      if (rows[i].Id == rows[k].Id) return false;
    }
  }
  return true;
}

// Single rows and arrays of rows, one after the other. It doesn't compile where an id is there
// twice.
template <class... Parts>
consteval auto qvJoinRows(const Parts&... parts) {
  std::array<Attribute, (decltype(qvRunOfRows(parts))::extent + ...)> all;
  std::size_t count = 0;
  for (const auto run : {std::span<const Attribute>(qvRunOfRows(parts))...}) {
    for (const Attribute& row : run)
      all[count++] = row;
  }
  if (!qvHasUniqueIds(all)) throw "an id is there twice";
  return all;
}
