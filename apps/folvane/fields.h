// What somebody must know of a form to fill it: the names of its fields, and what they take.
#pragma once

#include <string>
#include <vector>

#include "managed/folvane.h"

struct FormField {
  std::string name;
  std::string kind;  // "text", "checkbox", "radiobutton", "combobox" or "listbox"
  std::string value;
  std::vector<std::string> choices;  // empty when it takes any text
  bool is_read_only = false;
};

// In the order of the form.
std::vector<FormField> ListFields(const Varkel::Folvane::IqvDocument& document);

// "Single, Married or Off"; empty when it takes any text.
std::string DescribeChoices(const Varkel::Folvane::IqvDocument& document,
                            const Varkel::Folvane::IqvObject& field);
// One line for each field that can be filled, with what it takes.
std::string DescribeFields(const Varkel::Folvane::IqvDocument& document);
