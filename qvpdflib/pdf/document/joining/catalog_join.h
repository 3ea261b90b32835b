// Joins what two documents have besides their pages: bookmarks, named places, scripts, attachments,
// the form, layers, structure. What the other catalog leads to stays in its own file, and moves as
// objects that know where they come from.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/joining/joined_links.h"

class qvPDFStructTreeRoot;
class qvPDFTree;

class qvPDFCatalogJoin {
 public:
  // The catalog of the first one stays. Both still have their pages.
  qvPDFCatalogJoin(qvPDFDocument& own, qvPDFDocument& other);

  // Without `pages`, those of the other document come along. Otherwise they are only drawn on
  // others, and bring neither bookmarks nor structure; for the names of fields, theirs is then the
  // document's own form. Answers a line for whatever can't stay as it was.
  std::string JoinAll(std::optional<qvPDFPagesInstead> pages, qvPDFDocument::FieldNames names);

  // Of the catalog, or "Names/" and a key of its names: is it decided what becomes of it?
  static bool Knows(std::string_view key);

 private:
  struct Row;
  static std::span<const Row> GetRows();

  void KeepView();
  void JoinPlaces();
  void JoinOldPlaces();
  void JoinBookmarks();
  void JoinAttachments();
  void JoinAssociatedFiles() { JoinLists("AF", "FileSpecification"); }
  void JoinThreads() { JoinLists("Threads", "PDFCoreObject"); }
  void JoinForms();
  void JoinScripts();
  void JoinActions();
  void JoinLayers();
  void JoinStructure();
  static void KeepLanguage(qvPDFStructTreeRoot& root, const qvString& language,
                           const qvString& language_of_all);
  void JoinElements(qvPDFStructTreeRoot& own, qvPDFStructTreeRoot& other);
  void JoinExtensions();

  qvVariant TakeAlong(const qvVariant& value, qvPDFSource* source, std::string_view type_name);
  using NewNames = qvPDFJoinedLinks::NewNames;
  void JoinTrees(qvPDFTree& own, qvPDFTree& other, std::string_view type_name, NewNames& new_names);
  void JoinLists(std::string_view key, std::string_view type_name);
  void JoinXFA(qvPDFAcroFormDictionary& own, qvPDFAcroFormDictionary& other);
  void JoinFonts(qvPDFAcroFormDictionary& own, qvPDFAcroFormDictionary& other);
  void AddMissingKeys(qvVariant& own, const qvVariant& other);

  qvPDFDocument& own_document_;
  qvPDFDocument& other_document_;
  qvPDFCatalog& own_;
  qvPDFCatalog& other_;
  bool are_drawn_ = false;
  qvPDFPagesInstead pages_;
  qvPDFJoinedLinks links_{pages_};
  qvPDFDocument::FieldNames names_ = {};
  std::string log_;
};
