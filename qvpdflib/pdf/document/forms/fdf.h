// Form data: the values of a form without the form, as FDF files hold them.
#pragma once

#include "pdf/document/forms/acro_form.h"

// A field as form data names it, with those below it.
class qvFDFField : public qvPDFAcroFormField {
 protected:
  bool SetContent(qvPDFContent content) override;
};

// What the catalog of an FDF file has under the key FDF.
class qvFDFDocument : public qvPDFCoreObject {
 public:
  qvFDFDocument() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFFileSpecification> F;       // the form that it was taken from
  CVariantArray ID;                          // the identifier of that file
  qvPDFObjArray<qvPDFAcroFormField> Fields;  // each a qvFDFField
  qvString Status;                           // a message to show
};
