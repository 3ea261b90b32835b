// A document as hosts walk it: its pages, its resources by category and its attachments as lists
// of objects. The document makes it when it is asked for; nothing here is written to files.
#pragma once

#include "pdf/document/pages/resource_lists.h"

class qvPDFDocument;

class qvPDFCoreDocument : public qvPDFResourceLists {
 public:
  qvPDFCoreDocument() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  std::string_view GetId() const override { return "Document"; }

  // Fills the lists anew.
  void RebuildLists(qvPDFDocument& document);

  qvPDFLink<qvPDFCoreObject> Info;
  qvPDFLink<qvPDFCoreObject> Encrypt;
  qvPDFLink<qvPDFCoreObject> Metadata;
  qvPDFLink<qvPDFCoreObject> OptionalContent;
  qvPDFObjArray<qvPDFCoreObject> Pages;  // each a qvPDFCorePage
  qvPDFObjArray<qvPDFCoreObject> Attachments;
};
