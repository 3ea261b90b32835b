/*
 * Rows that carry their own value: the access functions set here work on whichever row they are
 * handed, and the texts a row shows refer to strings it keeps itself.
 */
#include "report/model/attributes/dynamic_attribute.h"

DynamicAttribute::DynamicAttribute() {
  Access.get = [](const qvObject&, const Attribute& row) {
    return static_cast<const DynamicAttribute&>(row).value;
  };
  Access.set = [](qvObject&, const Attribute& row, AttributeValue&& value) {
    // The object owns the row, which is constant for everybody else.
    const_cast<DynamicAttribute&>(static_cast<const DynamicAttribute&>(row)).value =
        std::move(value);
  };
}

DynamicAttribute::DynamicAttribute(DynamicAttribute&& other) noexcept
    : Attribute(other),
      value(std::move(other.value)),
      name_(std::move(other.name_)),
      help_(std::move(other.help_)),
      values_(std::move(other.values_)) {
  // The base was copied with the other row's texts, so they have to refer to this row's strings
  // now.
  ShowTexts();
}

void DynamicAttribute::SetTexts(std::u16string name, std::u16string help, std::u16string values) {
  name_ = std::move(name);
  help_ = std::move(help);
  values_ = std::move(values);
  ShowTexts();
}

void DynamicAttribute::ShowTexts() {
  Name = name_;
  HelpString = help_;
  Values = values_;
}
