// Fields get other names when somebody renames one, and when documents are joined. Actions call
// them by name, in lists and in scripts, and have to follow.
#pragma once

#include <string>
#include <unordered_set>

#include "pdf/document/forms/acro_form.h"

class qvPDFCatalog;

class qvPDFFieldRenaming {
 public:
  // Before these fields are renamed.
  explicit qvPDFFieldRenaming(const qvPDFObjArray<qvPDFAcroFormField>& fields)
      : old_names_(qvCollectFields(fields)) {}

  explicit qvPDFFieldRenaming(qvPDFAcroFormField& field);

  // Afterwards: the actions of all fields and widgets in that form, and the document's scripts.
  void Follow(qvPDFCatalog& catalog);

 private:
  void Follow(qvPDFAcroFormField& field);
  void Follow(qvPDFAction* first);
  void Follow(qvPDFAdditionalActions* actions);
  void Follow(qvVariant& name) const;
  std::string NewName(const std::string& old_name) const;
  std::string RenameList(std::string_view names) const;
  std::string RenameInScript(std::string_view script) const;

  qvPDFFieldMap old_names_;
  std::unordered_set<const qvPDFAction*> done_;  // fields may share one
};
