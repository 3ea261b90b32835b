// When documents are joined, fields get other names. Their actions call fields by name, in lists
// and in scripts, and have to follow.
#pragma once

#include <string>
#include <unordered_set>

#include "pdf/document/forms/acro_form.h"

class qvPDFFieldRenaming {
 public:
  // Before these fields are renamed.
  explicit qvPDFFieldRenaming(const qvPDFObjArray<qvPDFAcroFormField>& fields)
      : old_names_(qvCollectFields(fields)) {}

  // Afterwards, for each of them and of their widgets.
  void Follow(qvPDFAcroFormField& field);

 private:
  void Follow(qvPDFAction* first);
  void Follow(qvVariant& name) const;
  std::string NewName(const std::string& old_name) const;
  std::string RenameList(std::string_view names) const;
  std::string RenameInScript(std::string_view script) const;

  qvPDFFieldMap old_names_;
  std::unordered_set<const qvPDFAction*> done_;  // fields may share one
};
