// An attribute that one object has besides those of its class: the row with its own texts, and
// the value.
#pragma once

#include <string>

#include "report/model/attributes/attribute_value.h"

struct DynamicAttribute : Attribute {
  DynamicAttribute();
  // Rows stay where they are, because hosts hold them: texts are set once, before the row joins
  // its object.
  DynamicAttribute(DynamicAttribute&& other) noexcept;
  DynamicAttribute& operator=(DynamicAttribute&&) = delete;

  void SetTexts(std::u16string name, std::u16string help, std::u16string values);

  AttributeValue value;

 private:
  void ShowTexts();

  std::u16string name_, help_, values_;
};
