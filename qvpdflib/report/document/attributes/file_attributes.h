// The attributes of a document that stand in its file: in the catalog, the information dictionary
// and the encryption. Reading them says what the file says; setting them changes the next save.
#pragma once

#include "report/model/attributes/attribute_value.h"

class qvReportDoc;
struct Attribute;

// The others say how the engine works with a document, or how it is printed.
bool qvIsPartOfDocument(const Attribute& row);

struct qvFileAttributes {
  using Document = qvReportDoc;

  static AttributeValue GetVersion(Document& document);
  static void SetVersion(Document& document, const AttributeValue& value);
  static bool IsVersion(const AttributeValue& value);

  // ---- How readers show it ----
  static AttributeValue GetPageLayout(Document& document);
  static void SetPageLayout(Document& document, const AttributeValue& value);
  static AttributeValue GetPageMode(Document& document);
  static void SetPageMode(Document& document, const AttributeValue& value);
  static AttributeValue GetLanguage(Document& document);
  static void SetLanguage(Document& document, const AttributeValue& value);
  // The keys of the dictionary as a file has them: "/HideToolbar true /Direction /R2L".
  static AttributeValue GetViewerPreferences(Document& document);
  static void SetViewerPreferences(Document& document, const AttributeValue& value);
  static bool AreViewerPreferences(const AttributeValue& value);
  // Of the current page.
  static AttributeValue GetRotation(Document& document);

  // ---- How it is printed ----
  static AttributeValue GetDuplex(Document& document);
  static void SetDuplex(Document& document, const AttributeValue& value);
  // A list that stands in a page comes before that of the information dictionary.
  static AttributeValue GetPrintSequence(Document& document);
  static void SetPrintSequence(Document& document, const AttributeValue& value);
  static AttributeValue GetDevMode(Document& document);
  static void SetDevMode(Document& document, const AttributeValue& value);
  static AttributeValue GetMediaMap(Document& document);
  static void SetMediaMap(Document& document, const AttributeValue& value);

  // ---- Metadata ----
  static AttributeValue GetMetadataMode(Document& document);
  static void SetMetadataMode(Document& document, const AttributeValue& value);
  static AttributeValue GetMetadata(Document& document);
  static void SetMetadata(Document& document, const AttributeValue& value);

  // ---- Encryption ----
  static AttributeValue GetPermissions(Document& document);
  static AttributeValue GetKeyLength(Document& document);
  // What a password reads as that came with the file, so that it can be written back.
  static constexpr const char* password_of_file = "********";
  static AttributeValue GetOwnerPassword(Document& document);
  static void SetOwnerPassword(Document& document, const AttributeValue& value);
  static AttributeValue GetUserPassword(Document& document);
  static void SetUserPassword(Document& document, const AttributeValue& value);

  // ---- "PageSequence" as a text: "1,4-6,3" ----
  static AttributeValue GetPageSequence(Document& document);
  static void SetPageSequence(Document& document, const AttributeValue& value);
  static bool IsPageSequence(const AttributeValue& value);
};
