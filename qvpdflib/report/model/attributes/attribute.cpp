#include "report/model/attributes/attribute.h"

#include <algorithm>
#include <atomic>
#include <numeric>

#include "platform/text.h"

AttributeTable::AttributeTable(std::span<const Attribute> rows)
    : rows_(rows), by_id_(rows.size()), by_name_(rows.size()) {
  std::iota(by_id_.begin(), by_id_.end(), std::uint16_t{0});
  by_name_ = by_id_;
  std::stable_sort(by_id_.begin(), by_id_.end(),
                   [&](auto a, auto b) { return rows[a].Id < rows[b].Id; });
  std::stable_sort(by_name_.begin(), by_name_.end(), [&](auto a, auto b) {
    return CompareIgnoringCase(rows[a].Name, rows[b].Name) < 0;
  });
}

const Attribute* AttributeTable::Find(std::uint16_t id) const {
  const auto found = std::lower_bound(by_id_.begin(), by_id_.end(), id, [&](auto row, auto wanted) {
    return rows_[row].Id < wanted;
  });
  return found != by_id_.end() && rows_[*found].Id == id ? &rows_[*found] : nullptr;
}

const Attribute* AttributeTable::Find(std::u16string_view name) const {
  const auto found = std::lower_bound(
      by_name_.begin(), by_name_.end(), name,
      [&](auto row, auto wanted) { return CompareIgnoringCase(rows_[row].Name, wanted) < 0; });
  return found != by_name_.end() && IsEqualIgnoringCase(rows_[*found].Name, name) ? &rows_[*found]
                                                                                  : nullptr;
}

static std::atomic<bool> hides_advanced = false;

void Attribute::HideAdvanced(bool hide) {
  hides_advanced = hide;
}

std::uint32_t Attribute::GetOptions() const {
  return Category == 'A' && !IsDynamic() && hides_advanced ? Options | AttributeIsHidden : Options;
}
