// A list box or a combo box: items, of which some are selected. Its value is the text of these
// items, with "\r\n" between several; it is set by their texts or by their export values, and the
// file gets the export values.
#pragma once

#include <span>

#include "report/fields/field.h"

class qvChoiceField : public qvFieldEx {
 public:
  struct Item {
    qvString text;
    qvString export_value;
  };

  explicit qvChoiceField(qvReportDoc* document = nullptr)
      : qvFieldEx(qvObjectTypeChoiceFormField, document, "Ch") {}

  bool IsComboBox() const { return Has(PDFFieldFlag::Combo); }
  // It also takes texts that are none of its items.
  bool HasEditBox() const { return Has(PDFFieldFlag::Edit); }
  std::string_view GetKindName() const override { return IsComboBox() ? "combobox" : "listbox"; }
  const AttributeTable& GetAttributeTable() const override;
  void Set(PDFFieldFlag flag, bool on) override;

  qvString GetValue() const override;
  // The same with what the items export.
  qvString GetExportedText() const;
  qvString ReadExportedText(const qvString& text) const;
  // Of items that the text names; empty for all else.
  qvString FindExportedText(const qvString& text) const;
  qvString ReadValue(const qvVariant& stored) const override;
  void SetDefaultValue(const qvString& value) override;

  // ---- Items. What was selected stays so as long as it is there ----
  std::vector<Item> GetItems() const;
  // Empty outside the items.
  qvString GetItem(int index) const;
  // An item without an export value has its text as that.
  void SetItems(const std::vector<qvString>& texts, const std::vector<qvString>& export_values);
  void ClearItems() { SetItems({}, {}); }
  // -1 and beyond the last one: at the end. Nothing happens for a text that is there already.
  void InsertItem(const qvString& text, const qvString& export_value, int index);
  // -1: the first one that is selected.
  void DeleteItem(int index);

  // ---- Selection ----
  // Ascending.
  std::vector<int> GetSelectedIndices() const { return FindSelected(GetItems()); }
  // "0,2"
  qvString GetSelectedIndicesText() const;
  // As SetValue. Nothing changes for an empty list.
  HRESULT SetSelectedIndices(std::span<const int> indices);
  // As EnterValue. An empty list selects nothing.
  HRESULT EnterSelection(std::span<const int> indices);
  // The first item that a list box shows.
  int GetTopIndex() const { return GetKeys().TI; }
  void SetTopIndex(int index);

 protected:
  bool FitValue(qvString& value, const Keys* widget) const override;
  bool HasValue(const qvString& value, const Keys* widget) const override;
  void WriteValue(const qvString& value, const Keys* widget) override;

 private:
  std::vector<int> FindSelected(const std::vector<Item>& items) const;
  // Nothing when a line of the value is no item.
  std::optional<std::vector<int>> FindItems(const std::vector<Item>& items,
                                            const qvString& value) const;
  void Select(const std::vector<Item>& items, const std::vector<int>& indices);
  void ScrollTo(const std::vector<int>& indices);
  void ReplaceItems(const std::vector<Item>& items);
  using Change = HRESULT (qvFieldEx::*)(const qvString& value, qvFieldWidget* widget);
  HRESULT ChangeSelection(std::span<const int> indices, Change change);

  // While a selection is set: items may have the same text.
  std::vector<int> wanted_;
};
