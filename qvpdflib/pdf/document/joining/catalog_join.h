// Joins what two documents have besides their pages: bookmarks, named places, attachments, the
// form, layers, structure. What the other catalog leads to stays in its own file, and moves as
// objects that know where they come from.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"

class qvPDFTree;

class qvPDFCatalogJoin {
 public:
  // The other catalog is that of the other document, or was its.
  qvPDFCatalogJoin(qvPDFCatalog& own, qvPDFCatalog& other) : own_(own), other_(other) {}

  // Places whose name is taken get a new one, and the links in the other document follow; so this
  // comes before its bookmarks are joined.
  void JoinDestinations(qvPDFPageList& pages);
  void JoinBookmarks();
  void JoinAttachments();
  // Changed: the catalog that joins is the one that the names call the document's own.
  enum class Sides { AsGiven, Changed };
  void JoinForms(qvPDFDocument::FieldNames names, Sides sides = Sides::AsGiven);
  void JoinLayers();
  void JoinStructure(qvPDFDocument& other);

 private:
  using NewNames = std::map<std::string, std::string, std::less<>>;  // by the old ones

  void JoinTrees(qvPDFTree& own, qvPDFTree& other, std::string_view type_name, NewNames& new_names);
  void JoinOldDestinations(NewNames& new_names);
  void JoinFonts(qvPDFAcroFormDictionary& own, qvPDFAcroFormDictionary& other);
  void AddMissingKeys(qvVariant& own, const qvVariant& other);

  qvPDFCatalog& own_;
  qvPDFCatalog& other_;
};
