// When only some pages are saved, the form still leads to the fields of the others, and the
// structure to their annotations. While this object lives, the form has only what stands on the
// pages that are written; afterwards it is as it was.
#pragma once

#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/document/forms/acro_form.h"

class qvPDFDocument;
class qvPDFPage;

class qvPDFLeftOut {
 public:
  qvPDFLeftOut(qvPDFDocument& document, std::span<qvPDFPage* const> written);
  ~qvPDFLeftOut();
  qvPDFLeftOut(const qvPDFLeftOut&) = delete;
  qvPDFLeftOut& operator=(const qvPDFLeftOut&) = delete;

  // Fields and annotations that must not be written, whoever refers to them.
  const std::vector<qvRef<qvPDFAnnot>>& GetObjects() const { return objects_; }

 private:
  using Fields = qvPDFObjArray<qvPDFAcroFormField>;
  void Prune(Fields& fields, int level);
  bool Stays(qvPDFAcroFormField& field, int level);

  std::unordered_set<const qvPDFAnnot*> shown_;
  std::unordered_map<const qvPDFAcroFormField*, bool> stays_;
  std::vector<qvRef<qvPDFAnnot>> objects_;
  std::vector<std::pair<Fields*, CVariantArray>> whole_lists_;
  qvRef<qvPDFAcroFormDictionary> form_;
  qvVariant xfa_;
};
