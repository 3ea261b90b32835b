#include "report/fields/kinds/choice_field.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <string>
#include <unordered_map>
#include <utility>

#include "report/fields/widgets/field_appearance.h"

namespace {

using Item = qvChoiceField::Item;
using Items = std::vector<Item>;

// Empty texts are dropped, so the empty text that MakeStored writes for no selection gives no
// entries.
std::vector<qvString> TextsOf(const qvVariant& value) {
  std::vector<qvString> texts;
  const auto add = [&](const qvVariant& one) {
    if (qvString text = one.PDFText(); !text.IsEmpty()) texts.push_back(std::move(text));
  };
  if (!value.GetArray()) add(value);
  if (value.GetArray()) std::for_each(value.GetArray()->begin(), value.GetArray()->end(), add);
  return texts;
}

// Finds the first item with a text; -1 when there is none. A file may have many thousands, and name
// as many in its value: who asks often gets a table.
class ItemFinder {
 public:
  // Keeps a reference, so the items must outlive the finder and stay unchanged while it is in use.
  explicit ItemFinder(const Items& items) : items_(items) {}

  int FindText(const qvString& text) { return Find(&Item::text, text_places_, text); }
  int FindExport(const qvString& text) { return Find(&Item::export_value, export_places_, text); }
  // Files should hold export values, but some have the texts.
  int FindStored(const qvString& stored) {
    const int index = FindExport(stored);
    return index >= 0 ? index : FindText(stored);
  }
  // Given and stored texts are looked up in opposite order. With the items "1" exporting "2" and
  // "2" exporting "1", a given "2" is the second item and a stored "2" the first.
  int FindGiven(const qvString& given) {
    const int index = FindText(given);
    return index >= 0 ? index : FindExport(given);
  }

 private:
  using Places = std::unordered_map<std::u16string, int>;

  int Find(qvString Item::*member, Places& places, const qvString& text) {
    constexpr int few = 8;
    // The first eight questions scan the list; from the ninth on a table answers. The count covers
    // both tables.
    if (++questions_ <= few) {
      const auto found = std::ranges::find_if(
          items_, [&](const Item& item) { return (item.*member).IsEqual(text); });
      return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
    }
    if (places.empty()) {
      // emplace keeps the index that came first for equal texts, as the scan above does.
      for (const Item& item : items_)
        places.emplace((item.*member).ToWide(), static_cast<int>(&item - items_.data()));
    }
    const auto found = places.find(text.ToWide());
    return found == places.end() ? -1 : found->second;
  }

  const Items& items_;
  Places text_places_;
  Places export_places_;
  int questions_ = 0;
};

qvString JoinTexts(const Items& items, const std::vector<int>& indices,
                   qvString Item::*member = &Item::text) {
  std::vector<qvString> texts;
  for (const int index : indices)
    texts.push_back(items[static_cast<std::size_t>(index)].*member);
  return qvJoinLines(texts);
}

qvVariant MakeStored(const Items& items, const std::vector<int>& indices) {
  CVariantArray values;
  for (const int index : indices)
    values.Add(qvVariant::Text(items[static_cast<std::size_t>(index)].export_value));
  if (values.GetCount() > 1) return qvVariant::Array(std::move(values));
  return values.IsEmpty() ? qvVariant::Text({}) : values[0];
}

void SortOnce(std::vector<int>& indices) {
  std::sort(indices.begin(), indices.end());
  indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
}

}  // namespace

void qvChoiceField::Set(PDFFieldFlag flag, bool on) {
  qvFieldEx::Set(flag, on);
  if (flag != PDFFieldFlag::MultiSelect || on) return;
  const Items items = GetItems();
  const std::vector<int> selected = FindSelected(items);
  if (selected.size() > 1) Select(items, {selected[0]});
}

// ---- The value ----

qvString qvChoiceField::GetValue() const {
  const Items items = GetItems();
  const std::vector<int> selected = FindSelected(items);
  // Once one item is found, stored texts that are no items are left out. Only when none is found
  // is the stored text itself the value, as for text typed into an edit box.
  return selected.empty() ? qvJoinLines(TextsOf(GetKeys().GetValue())) : JoinTexts(items, selected);
}

qvString qvChoiceField::GetExportedText() const {
  const Items items = GetItems();
  const std::vector<int> selected = FindSelected(items);
  return selected.empty() ? GetValue() : JoinTexts(items, selected, &Item::export_value);
}

qvString qvChoiceField::FindExportedText(const qvString& text) const {
  const Items items = GetItems();
  const auto indices = FindItems(items, text);
  return indices ? JoinTexts(items, *indices, &Item::export_value) : qvString();
}

qvString qvChoiceField::ReadExportedText(const qvString& text) const {
  CVariantArray lines;
  for (const qvString& line : qvSplitLines(text))
    lines.Add(qvVariant::Text(line));
  return ReadValue(qvVariant::Array(std::move(lines)));
}

qvString qvChoiceField::ReadValue(const qvVariant& stored) const {
  const Items items = GetItems();
  std::vector<qvString> texts = TextsOf(stored);
  ItemFinder finder(items);
  for (qvString& text : texts) {
    if (const int index = finder.FindStored(text); index >= 0) text = JoinTexts(items, {index});
  }
  return qvJoinLines(texts);
}

void qvChoiceField::SetDefaultValue(const qvString& value) {
  const Items items = GetItems();
  const auto indices = FindItems(items, value);
  GetKeys().DV = indices ? MakeStored(items, *indices) : qvVariant::Text(value);
}

std::optional<std::vector<int>> qvChoiceField::FindItems(const Items& items,
                                                         const qvString& value) const {
  // With "A" at 0 and 3 and wanted_ holding 3, the value "A" gives 3; the search below would give
  // 0. wanted_ is sorted, so its last index tells whether they fit the list.
  if (!wanted_.empty() && static_cast<std::size_t>(wanted_.back()) < items.size() &&
      JoinTexts(items, wanted_).IsEqual(value)) {
    return wanted_;
  }
  ItemFinder finder(items);
  // An item may have several lines itself.
  if (const int whole = finder.FindGiven(value); whole >= 0) return std::vector{whole};
  std::vector<int> indices;
  for (const qvString& line : qvSplitGivenLines(value)) {
    indices.push_back(finder.FindGiven(line));
    if (indices.back() < 0) return std::nullopt;
  }
  SortOnce(indices);
  if (indices.size() > 1 && !Has(PDFFieldFlag::MultiSelect)) return std::nullopt;
  return indices;
}

bool qvChoiceField::FitValue(qvString& value, const Keys*) const {
  const Items items = GetItems();
  const auto indices = FindItems(items, value);
  // The texts come back in the order of the list: for the items A and B, the lines B, A become A,
  // B. Export values become texts.
  if (indices) value = JoinTexts(items, *indices);
  return indices || HasEditBox();
}

bool qvChoiceField::HasValue(const qvString& value, const Keys*) const {
  // Equal text isn't enough when another item with that text is meant.
  return GetValue().IsEqual(value) && (wanted_.empty() || wanted_ == GetSelectedIndices());
}

void qvChoiceField::WriteValue(const qvString& value, const Keys*) {
  const Items items = GetItems();
  const auto indices = FindItems(items, value);
  // Without indices Select empties V and I, so a text that is no item must be written after it.
  Select(items, indices.value_or(std::vector<int>()));
  if (!indices) GetKeys().V = qvVariant::Text(value);
}

// ---- Items ----

Items qvChoiceField::GetItems() const {
  Items items;
  for (const qvVariant& option : GetKeys().GetOptions()) {
    const CVariantArray* const pair = option.GetArray();
    if (!pair || pair->IsEmpty()) {
      items.push_back({option.PDFText(), option.PDFText()});
    } else {
      // A pair holds the export value first and the text second. In an array of one, the
      // comparison gives 0 and that element serves as both.
      items.push_back({(*pair)[pair->GetCount() > 1].PDFText(), (*pair)[0].PDFText()});
    }
  }
  return items;
}

qvString qvChoiceField::GetItem(int index) const {
  const Items items = GetItems();
  return static_cast<std::size_t>(index) < items.size() ? JoinTexts(items, {index}) : qvString();
}

void qvChoiceField::ReplaceItems(const Items& items) {
  // The old items, value and selection are read before Opt changes, since they are worked out from
  // it.
  const Items old = GetItems();
  const qvString value = GetValue();
  const std::vector<int> was_selected = FindSelected(old);
  std::vector<int> selected;
  ItemFinder finder(items);
  for (const int index : was_selected)
    selected.push_back(finder.FindText(JoinTexts(old, {index})));
  if (was_selected.empty() && !value.IsEmpty()) selected.push_back(finder.FindStored(value));
  std::erase(selected, -1);
  SortOnce(selected);

  CVariantArray options;
  for (const Item& item : items) {
    const qvVariant text = qvVariant::Text(item.text);
    options.Add(item.export_value.IsEqual(item.text)
                    ? text
                    : qvVariant::Array({qvVariant::Text(item.export_value), text}));
  }
  GetKeys().Opt = std::move(options);
  if (static_cast<std::size_t>(GetKeys().TI) >= items.size()) GetKeys().TI = 0;
  Select(items, selected);
  // Select has just emptied V. An edit box gets its old text back, even if that was an item that
  // is gone now.
  if (selected.empty() && HasEditBox()) GetKeys().V = qvVariant::Text(value);
  Changed();
  Format();
}

void qvChoiceField::SetItems(const std::vector<qvString>& texts,
                             const std::vector<qvString>& export_values) {
  Items items;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    const bool has_own = i < export_values.size() && !export_values[i].IsEmpty();
    items.push_back({texts[i], has_own ? export_values[i] : texts[i]});
  }
  ReplaceItems(items);
}

void qvChoiceField::InsertItem(const qvString& text, const qvString& export_value, int index) {
  Items items = GetItems();
  if (index < -1 || ItemFinder(items).FindText(text) >= 0) return;
  RecordChange();
  // -1 becomes the largest number here and so counts as beyond the end.
  const bool is_last = static_cast<std::size_t>(index) > items.size();
  items.insert(is_last ? items.end() : items.begin() + index,
               {text, export_value.IsEmpty() ? text : export_value});
  ReplaceItems(items);
}

void qvChoiceField::DeleteItem(int index) {
  Items items = GetItems();
  const std::vector<int> selected = FindSelected(items);
  if (index == -1 && !selected.empty()) index = selected[0];
  if (static_cast<std::size_t>(index) >= items.size()) return;
  RecordChange();
  std::vector<int> staying = selected;
  // Deselects the item while the indices still fit the list. Otherwise ReplaceItems would look for
  // its text again and select another item with that text, or leave it in an edit box.
  if (std::erase(staying, index) != 0) Select(items, staying);
  items.erase(items.begin() + index);
  ReplaceItems(items);
}

// ---- Selection ----

// The value says what is selected; the indices only tell items with one export value apart.
std::vector<int> qvChoiceField::FindSelected(const Items& items) const {
  std::unordered_map<std::u16string, std::vector<int>> listed;
  for (const qvVariant& one : GetKeys().I) {
    const auto index = static_cast<std::size_t>(one.ToInteger(-1));
    if (index < items.size())
      listed[items[index].export_value.ToWide()].push_back(static_cast<int>(index));
  }
  std::vector<int> selected;
  ItemFinder finder(items);
  for (const qvString& stored : TextsOf(GetKeys().GetValue())) {
    const auto found = listed.find(stored.ToWide());
    if (found == listed.end()) {
      selected.push_back(finder.FindStored(stored));
    } else {
      // Takes the indices listed for this export value at once and leaves an empty list, so the
      // same value again in V adds nothing.
      std::ranges::move(std::exchange(found->second, {}), std::back_inserter(selected));
    }
  }
  std::erase(selected, -1);
  SortOnce(selected);
  return selected;
}

// The indices must be valid and ascending, as ScrollTo goes by the first one.
void qvChoiceField::Select(const Items& items, const std::vector<int>& indices) {
  GetKeys().V = MakeStored(items, indices);
  GetKeys().I.RemoveAll();
  for (const int index : indices)
    GetKeys().I.Add(qvVariant::Integer(index));
  OutdateWidgets();
  if (!indices.empty() && !IsComboBox()) ScrollTo(indices);
}

// As little as it takes to see one of them in every widget.
void qvChoiceField::ScrollTo(const std::vector<int>& indices) {
  int rows = std::numeric_limits<int>::max();
  for (Keys* const widget : GetKeys().GetWidgets()) {
    // One that is being made may have no place yet.
    if (!widget->GetRect().IsEmpty()) rows = std::min(rows, qvCountListRows(*this, *widget));
  }
  const int top = GetTopIndex();
  const auto is_seen = [&](int index) { return index >= top && index - top < rows; };
  if (std::ranges::any_of(indices, is_seen)) return;
  // Scrolls up until the first selected item is at the top, or down until it is the last one seen:
  // with top 0, 5 rows and index 7, the top becomes 3 and items 3 to 7 show. If no widget has a
  // place, rows is still at its maximum and only scrolling up can happen.
  GetKeys().TI = indices[0] < top ? indices[0] : indices[0] - rows + 1;
}

qvString qvChoiceField::GetSelectedIndicesText() const {
  std::string text;
  for (const int index : GetSelectedIndices())
    text.append(text.empty() ? "" : ",").append(std::to_string(index));
  return qvString::FromUTF8(text);
}

HRESULT qvChoiceField::ChangeSelection(std::span<const int> indices, Change change) {
  const Items items = GetItems();
  std::vector<int> wanted(indices.begin(), indices.end());
  SortOnce(wanted);
  const bool are_too_many = wanted.size() > 1 && !Has(PDFFieldFlag::MultiSelect);
  // The list must not be empty, which both callers check. After sorting, the first and last index
  // stand for the range of the rest. Nothing has changed yet when this fails.
  if (wanted[0] < 0 || static_cast<std::size_t>(wanted.back()) >= items.size() || are_too_many)
    return E_INVALIDARG;
  // Keeps the field alive through the change, because wanted_ must still be cleared afterwards;
  // left in place, it would sway later calls of FindItems and HasValue.
  const qvRef<qvChoiceField> alive(this);
  const qvString value = JoinTexts(items, wanted);
  wanted_ = std::move(wanted);
  const HRESULT result = (this->*change)(value, nullptr);
  wanted_.clear();
  return result;
}

HRESULT qvChoiceField::SetSelectedIndices(std::span<const int> indices) {
  return indices.empty() ? S_OK : ChangeSelection(indices, &qvFieldEx::SetValue);
}

HRESULT qvChoiceField::EnterSelection(std::span<const int> indices) {
  return indices.empty() ? EnterValue({}) : ChangeSelection(indices, &qvFieldEx::EnterValue);
}

void qvChoiceField::SetTopIndex(int index) {
  GetKeys().TI = std::max(index, 0);
  OutdateWidgets();
}
