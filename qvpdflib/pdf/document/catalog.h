// The catalog: the object from which everything in a document is reached but the pages, which
// the document keeps in a list of its own. Its parts are read when somebody asks for them, and
// keys that have no member here are kept like those of any object.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvFDFDocument;
class qvPDFAcroFormDictionary;
class qvPDFAdditionalActions;
class qvPDFBookmark;
class qvPDFMetadata;
class qvPDFNamesDict;
class qvPDFOptionalContentPropertiesDictionary;
class qvPDFOutputIntent;
class qvPDFStructTreeRoot;

class qvPDFCatalog : public qvPDFCoreObject {
 public:
  qvPDFCatalog() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Version;  // "1.7", when it is newer than the header says
  qvName PageLayout;
  qvName PageMode;
  qvString Lang;
  qvVariant OpenAction;         // an action, or a destination: an array, a name, a text
  qvVariant Dests;              // named destinations as PDF 1.1 had them: a dictionary
  qvVariant ViewerPreferences;  // a dictionary, like the next two
  qvVariant URI;                // its key Base is where relative links begin
  qvVariant MarkInfo;

  qvPDFLink<qvPDFNamesDict> Names;
  qvPDFLink<qvPDFBookmark> Outlines;  // the root, which has no title
  // For who adds a bookmark: made when there is none. One that is a stream gives way, as others
  // pass over all that hangs on it.
  qvPDFBookmark& NeedOutlines();
  qvPDFLink<qvPDFAcroFormDictionary> AcroForm;
  qvPDFLink<qvPDFAdditionalActions> AA;
  qvPDFLink<qvPDFMetadata> Metadata;
  qvPDFLink<qvPDFStructTreeRoot> StructTreeRoot;
  qvPDFLink<qvPDFOptionalContentPropertiesDictionary> OCProperties;
  qvPDFObjArray<qvPDFOutputIntent> OutputIntents;
  qvPDFLink<qvFDFDocument> FDF;  // the values of a form, in files that hold nothing else

  // The root of the page tree as it was read; a save sets the one that it writes instead.
  qvVariant Pages;
};
