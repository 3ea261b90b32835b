/*
 * Ties the keys of the catalog's dictionary to the members of qvPDFCatalog, and makes sure that
 * there is a root to hang bookmarks on. The table is plain data that reading and writing share
 * through GetKeyTable, while NeedOutlines changes the document.
 */
#include "pdf/document/catalog.h"

#include "pdf/document/navigation/bookmark.h"

// The key type has to fit the member: Value goes with a qvVariant, Object with a qvPDFLink and
// Objects with a qvPDFObjArray. An object_type is a type name of the class table, such as
// "NamesDict", and must be spelled as qvAddDocumentClasses spells it.
std::span<const DictionaryEntries> qvPDFCatalog::GetKeyTable() const {
  using enum KeyType;
  // Static, because the span that is returned only points at the table.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFCatalog::Type>(1, "Type", {.standard = "Catalog", .help = u"Type"}),
      Key<Name, &qvPDFCatalog::Version>(2, "Version", {.since = 14, .help = u"PDF version"}),
      Key<Value, &qvPDFCatalog::Pages>(3, "Pages", {.help = u"Root of the page tree"}),
      Key<Object, &qvPDFCatalog::Names>(
          4, "Names", {.object_type = "NamesDict", .since = 12, .help = u"Named objects"}),
      Key<Value, &qvPDFCatalog::Dests>(5, "Dests", {.since = 11, .help = u"Named destinations"}),
      Key<Value, &qvPDFCatalog::ViewerPreferences>(
          6, "ViewerPreferences", {.since = 12, .help = u"How viewers show the document"}),
      Key<Name, &qvPDFCatalog::PageLayout>(7, "PageLayout", {.help = u"How pages are laid out"}),
      Key<Name, &qvPDFCatalog::PageMode>(8, "PageMode", {.help = u"What is shown beside pages"}),
      Key<Object, &qvPDFCatalog::Outlines>(9, "Outlines",
                                           {.object_type = "Bookmark", .help = u"Bookmarks"}),
      Key<Value, &qvPDFCatalog::OpenAction>(10, "OpenAction",
                                            {.since = 11, .help = u"Done when it is opened"}),
      Key<Object, &qvPDFCatalog::AA>(
          11, "AA", {.object_type = "AdditionalActions", .since = 14, .help = u"Actions"}),
      Key<Value, &qvPDFCatalog::URI>(12, "URI", {.since = 11, .help = u"Base address of links"}),
      Key<Object, &qvPDFCatalog::AcroForm>(
          13, "AcroForm", {.object_type = "AcroForm", .since = 12, .help = u"Form"}),
      Key<Object, &qvPDFCatalog::Metadata>(
          14, "Metadata", {.object_type = "Metadata", .since = 14, .help = u"Metadata"}),
      Key<Object, &qvPDFCatalog::StructTreeRoot>(
          15, "StructTreeRoot",
          {.object_type = "StructTreeRoot", .since = 13, .help = u"Structure"}),
      Key<Value, &qvPDFCatalog::MarkInfo>(16, "MarkInfo", {.since = 14, .help = u"Is it tagged?"}),
      Key<String, &qvPDFCatalog::Lang>(17, "Lang", {.since = 14, .help = u"Language"}),
      Key<Objects, &qvPDFCatalog::OutputIntents>(
          18, "OutputIntents",
          {.object_type = "OutputIntent", .since = 14, .help = u"Colours of the output device"}),
      Key<Object, &qvPDFCatalog::OCProperties>(
          19, "OCProperties",
          {.object_type = "OCPropertiesDictionary", .since = 15, .help = u"Layers"}),
      Key<Object, &qvPDFCatalog::FDF>(21, "FDF",
                                      {.object_type = "FDF", .since = 12, .help = u"Form data"}),
      // It vouches for the bytes of the file, which every save changes.
      DroppedKey(20, "Perms", KeyType::Dictionary, {.since = 15}),
  };
  return keys;
}

// A root that is no stream is returned as it is, so repeated calls give the same one. Otherwise a
// new root takes the place of the former and gets its children, so the bookmarks aren't lost with
// it.
qvPDFBookmark& qvPDFCatalog::NeedOutlines() {
  // Held by a counted reference, as Outlines lets go of it at Set while its children are still
  // needed below.
  const qvRef<qvPDFBookmark> former(Outlines.Get());
  if (former && !former->FindBody()) return *former;
  const auto root = qvMakeRef<qvPDFBookmark>();
  Outlines.Set(root);
  if (former) {
    for (const qvRef<qvPDFBookmark>& bookmark : former->GetChildren())
      root->AddChild(bookmark);
  }
  return *root;
}
