// Check boxes, groups of radio buttons and push buttons. Each widget of the first two has a name
// for its state when it is on, and exports that name or what the field lists for it. The field's
// value is the export value of the widget that is on, or "Off". Fields of one name are one group,
// though each has only widgets of its own.
#pragma once

#include <string>

#include "report/fields/field.h"

class qvButtonField : public qvFieldEx {
 public:
  // Numbers as hosts and exporters know them.
  enum class Kind { CheckBox = 0, PushButton = 1, RadioButton = 2 };
  static constexpr std::string_view off = "Off";

  explicit qvButtonField(qvReportDoc* document = nullptr)
      : qvFieldEx(qvObjectTypeButtonFormField, document, "Btn") {}

  Kind GetKind() const;
  void SetKind(Kind kind);
  std::string_view GetKindName() const override;
  const AttributeTable& GetAttributeTable() const override;
  // Radio buttons with the same value go on together, as check boxes always do.
  void SetRadiosInUnison(bool unison) { Set(PDFFieldFlag::RadiosInUnison, unison); }

  qvString GetValue() const override;
  qvString ReadValue(const qvVariant& stored) const override;
  void SetDefaultValue(const qvString& value) override;
  qvVariant GetExportValue() const override;

  // ---- Widgets ----
  static std::string GetOnState(const Keys& widget);
  // Its pictures stay.
  static void NameOnState(Keys& widget, std::string_view name);
  bool IsOn(const Keys& widget) const;
  // False for push buttons, and outside the widgets.
  bool IsWidgetChecked(int index) const;
  // One for each widget. Where there are too few, or empty ones, the widgets keep theirs.
  std::vector<qvString> GetExportValues() const;
  void SetExportValues(const std::vector<qvString>& values);

 protected:
  bool FitValue(qvString& value, const Keys* widget) const override;
  bool HasValue(const qvString& value, const Keys* widget) const override;
  void WriteValue(const qvString& value, const Keys* widget) override;
  const Keys* FindChosen(const qvString& value, const Keys* clicked) const override;
  void PrepareWidgetChange(std::size_t first_widget) override;
  void WidgetAdded(Keys& widget) override;

 private:
  struct Button {
    Keys* widget;
    std::string state;
    qvString export_value;
  };
  std::vector<Button> GetButtons() const;
  // In this field, or else in a namesake.
  std::optional<Button> FindInGroup(const qvString& value, const Keys* clicked) const;
  static const Button* Find(const std::vector<Button>& buttons, const qvString& value,
                            const Keys* clicked);
  void NameStates(const std::vector<qvString>& names);
};
