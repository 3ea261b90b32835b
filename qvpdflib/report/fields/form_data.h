// The values of a form without the form: as an FDF file, which can be merged into the form again,
// and as a table of two lines.
#pragma once

#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "core/text/string.h"

class qvFieldEx;
class qvForm;

// Which fields go out. Never: push buttons, signatures, and those that the form keeps from it.
struct qvFieldChoice {
  // With all that is below them. None, or only "null", stands for all.
  std::vector<qvString> names = {};
  bool with_empty_ones = false;  // counts when there are no names
  bool without_passwords = false;
};
std::vector<qvFieldEx*> qvChooseFields(qvForm& form, const qvFieldChoice& choice);
// Fields by their names, with all that is below them.
class qvNamedFields {
 public:
  explicit qvNamedFields(std::span<const qvString> names);
  bool Hold(const qvFieldEx& field) const;

 private:
  std::unordered_set<std::u16string> names_;
};

// The name is that of the form's file.
std::string qvWriteFDF(std::span<qvFieldEx* const> fields, const qvString& file_name);
// Names and values with tabs between them, in UTF-8.
std::string qvWriteFieldTable(std::span<qvFieldEx* const> fields);
