/*
 * Shows a document to hosts as one object whose keys lead to its dictionaries, pages, resources
 * and attachments. The key table ties each name to a link or list, those for resources coming from
 * the base class, and marks them read-only. RebuildLists fills all of them from the document in
 * one go. They are a picture of that moment: later changes to the document show after the next
 * rebuild.
 */
#include "pdf/document/core_document.h"

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/pages/core_page.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/tree.h"

std::span<const DictionaryEntries> qvPDFCoreDocument::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvPDFCoreDocument::Info>(1, "Info", {.read_only = true, .help = u"About it"}),
      Key<Object, &qvPDFCoreDocument::Encrypt>(2, "Encrypt",
                                               {.read_only = true, .help = u"Encryption"}),
      Key<Objects, &qvPDFCoreDocument::Pages>(3, "Pages", {.read_only = true, .help = u"Pages"}),
      Key<Object, &qvPDFCoreDocument::Metadata>(4, "Metadata",
                                                {.read_only = true, .help = u"Metadata"}),
      Key<Objects, &qvPDFResourceLists::Fonts>(5, "Fonts", {.read_only = true, .help = u"Fonts"}),
      Key<Objects, &qvPDFResourceLists::Patterns>(6, "Patterns",
                                                  {.read_only = true, .help = u"Patterns"}),
      Key<Objects, &qvPDFResourceLists::Images>(7, "Images",
                                                {.read_only = true, .help = u"Pictures"}),
      Key<Objects, &qvPDFResourceLists::ColorSpaces>(8, "ColorSpaces",
                                                     {.read_only = true, .help = u"Colour spaces"}),
      Key<Objects, &qvPDFResourceLists::GraphicStates>(
          9, "GraphicStates", {.read_only = true, .help = u"Graphics states"}),
      Key<Objects, &qvPDFResourceLists::Shadings>(10, "Shadings",
                                                  {.read_only = true, .help = u"Shadings"}),
      Key<Objects, &qvPDFResourceLists::Properties>(
          11, "Properties", {.read_only = true, .help = u"Layers and marks"}),
      Key<Objects, &qvPDFCoreDocument::Attachments>(12, "Attachments",
                                                    {.read_only = true, .help = u"Attachments"}),
      Key<Object, &qvPDFCoreDocument::OptionalContent>(13, "OptionalContent",
                                                       {.read_only = true, .help = u"Layers"}),
  };
  return keys;
}

void qvPDFCoreDocument::RebuildLists(qvPDFDocument& document) {
  // Comes first, because what follows only adds to the lists; entries of an earlier call must be
  // gone by then.
  SetDefaults();
  // Passes on the value of the catalog's link, not an object, along with the document's first
  // file, where a reference is to be looked up. For a new document that file is null.
  const auto set = [&](qvPDFLink<qvPDFCoreObject>& link, const qvPDFLinkBase& part) {
    link.SetOrigin(document.GetSource(), "PDFCoreObject");
    link.SetValue(part.GetValue());
  };
  qvPDFCatalog& catalog = document.GetCatalog();
  set(Metadata, catalog.Metadata);
  set(OptionalContent, catalog.OCProperties);
  Info.Set(qvRef<qvPDFCoreObject>(&document.GetInfo()));
  // Null when the document isn't encrypted, which leaves the link empty.
  Encrypt.Set(qvRef<qvPDFCoreObject>(document.GetEncryption()));
  // Asks for each page in turn, so pages that nobody has needed yet are read here. On long
  // documents this makes a rebuild costly.
  for (std::size_t i = 0; i < document.GetPageCount(); ++i)
    Pages.Add(qvRef<qvPDFCoreObject>(&document.GetPagePtr(i)->GetCorePage()));
  if (qvPDFNamesDict* const names = catalog.Names.Get(); names && !names->EmbeddedFiles.IsEmpty()) {
    for (const auto& [name, value] : names->GetEmbeddedFiles().GetEntries()) {
      // An attachment that can't be loaded is passed over, so the list may be shorter than the
      // tree of names.
      if (qvRef<qvPDFCoreObject> file = names->GetEmbeddedFiles().Load(name))
        Attachments.Add(std::move(file));
    }
  }
  for (qvRef<qvPDFResource>& resource : document.CollectResources())
    AddResource(std::move(resource));
}
