#include "report/fields/kinds/choice_field.h"

#include <algorithm>
#include <string>

namespace {

using Item = qvChoiceField::Item;
using Items = std::vector<Item>;

std::vector<qvString> TextsOf(const qvVariant& value) {
  std::vector<qvString> texts;
  const auto add = [&](const qvVariant& one) {
    if (qvString text = one.PDFText(); !text.IsEmpty()) texts.push_back(std::move(text));
  };
  if (!value.GetArray()) add(value);
  if (value.GetArray()) std::for_each(value.GetArray()->begin(), value.GetArray()->end(), add);
  return texts;
}

// -1 when there is none.
int Find(const Items& items, qvString Item::*member, const qvString& text) {
  const auto found = std::find_if(items.begin(), items.end(),
                                  [&](const Item& item) { return (item.*member).IsEqual(text); });
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

// Files should hold export values, but some have the texts.
int FindStored(const Items& items, const qvString& stored) {
  const int index = Find(items, &Item::export_value, stored);
  return index >= 0 ? index : Find(items, &Item::text, stored);
}

int FindGiven(const Items& items, const qvString& given) {
  const int index = Find(items, &Item::text, given);
  return index >= 0 ? index : Find(items, &Item::export_value, given);
}

qvString JoinTexts(const Items& items, const std::vector<int>& indices) {
  std::vector<qvString> texts;
  for (const int index : indices)
    texts.push_back(items[static_cast<std::size_t>(index)].text);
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
  return selected.empty() ? qvJoinLines(TextsOf(GetKeys().GetValue())) : JoinTexts(items, selected);
}

qvString qvChoiceField::ReadValue(const qvVariant& stored) const {
  const Items items = GetItems();
  std::vector<qvString> texts = TextsOf(stored);
  for (qvString& text : texts) {
    if (const int index = FindStored(items, text); index >= 0) text = JoinTexts(items, {index});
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
  if (!wanted_.empty() && static_cast<std::size_t>(wanted_.back()) < items.size() &&
      JoinTexts(items, wanted_).IsEqual(value)) {
    return wanted_;
  }
  // An item may have several lines itself.
  if (const int whole = FindGiven(items, value); whole >= 0) return std::vector{whole};
  std::vector<int> indices;
  for (const qvString& line : qvSplitLines(value)) {
    indices.push_back(FindGiven(items, line));
    if (indices.back() < 0) return std::nullopt;
  }
  SortOnce(indices);
  if (indices.size() > 1 && !Has(PDFFieldFlag::MultiSelect)) return std::nullopt;
  return indices;
}

bool qvChoiceField::FitValue(qvString& value, const Keys*) const {
  const Items items = GetItems();
  const auto indices = FindItems(items, value);
  if (indices) value = JoinTexts(items, *indices);
  return indices || HasEditBox();
}

bool qvChoiceField::HasValue(const qvString& value, const Keys*) const {
  return GetValue().IsEqual(value) && (wanted_.empty() || wanted_ == GetSelectedIndices());
}

void qvChoiceField::WriteValue(const qvString& value, const Keys*) {
  const Items items = GetItems();
  const auto indices = FindItems(items, value);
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
  const Items old = GetItems();
  const qvString value = GetValue();
  const std::vector<int> was_selected = FindSelected(old);
  std::vector<int> selected;
  for (const int index : was_selected)
    selected.push_back(Find(items, &Item::text, JoinTexts(old, {index})));
  if (was_selected.empty() && !value.IsEmpty()) selected.push_back(FindStored(items, value));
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
  if (index < -1 || Find(items, &Item::text, text) >= 0) return;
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
  std::vector<int> staying = selected;
  if (std::erase(staying, index) != 0) Select(items, staying);
  items.erase(items.begin() + index);
  ReplaceItems(items);
}

// ---- Selection ----

// The value says what is selected; the indices only tell items with one export value apart.
std::vector<int> qvChoiceField::FindSelected(const Items& items) const {
  std::vector<int> selected;
  for (const qvString& stored : TextsOf(GetKeys().GetValue())) {
    const std::size_t before = selected.size();
    for (const qvVariant& listed : GetKeys().I) {
      const auto index = static_cast<std::size_t>(listed.ToInteger(-1));
      if (index < items.size() && items[index].export_value.IsEqual(stored))
        selected.push_back(static_cast<int>(index));
    }
    if (selected.size() == before) selected.push_back(FindStored(items, stored));
  }
  std::erase(selected, -1);
  SortOnce(selected);
  return selected;
}

void qvChoiceField::Select(const Items& items, const std::vector<int>& indices) {
  GetKeys().V = MakeStored(items, indices);
  GetKeys().I.RemoveAll();
  for (const int index : indices)
    GetKeys().I.Add(qvVariant::Integer(index));
  OutdateWidgets();
}

qvString qvChoiceField::GetSelectedIndicesText() const {
  std::string text;
  for (const int index : GetSelectedIndices())
    text.append(text.empty() ? "" : ",").append(std::to_string(index));
  return qvString::FromUTF8(text);
}

HRESULT qvChoiceField::SetSelectedIndices(std::span<const int> indices) {
  if (indices.empty()) return S_OK;
  const Items items = GetItems();
  std::vector<int> wanted(indices.begin(), indices.end());
  SortOnce(wanted);
  const bool are_too_many = wanted.size() > 1 && !Has(PDFFieldFlag::MultiSelect);
  if (wanted[0] < 0 || static_cast<std::size_t>(wanted.back()) >= items.size() || are_too_many)
    return E_INVALIDARG;
  const qvRef<qvChoiceField> alive(this);
  const qvString value = JoinTexts(items, wanted);
  wanted_ = std::move(wanted);
  const HRESULT result = SetValue(value);
  wanted_.clear();
  return result;
}

void qvChoiceField::SetTopIndex(int index) {
  GetKeys().TI = std::max(index, 0);
  OutdateWidgets();
}
