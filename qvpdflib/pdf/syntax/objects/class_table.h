// Which class a dictionary becomes. The key under which it is found says so (the object_type of
// the row), or, under the names "Unknown" and "Action", its own Type and Subtype.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/syntax/objects/core_object.h"

// Type names with their classes. Whoever sets the engine up makes one table and lets each
// folder add its rows with that folder's own function; documents only read it.
class qvPDFClassTable {
 public:
  using Constructor = qvRef<qvPDFCoreObject> (*)();

  // Knows "PDFCoreObject" and the classes of this folder.
  qvPDFClassTable();

  // The name must be a literal. A name that is there already gets the new class.
  void Add(std::string_view type_name, Constructor constructor);
  template <class T>
  void Add(std::string_view type_name) {
    Add(type_name, [] { return qvRef<qvPDFCoreObject>(qvMakeRef<T>()); });
  }

  // A new object, whatever the case of the name; null when nobody knows it.
  qvRef<qvPDFCoreObject> Create(std::string_view type_name) const;
  // An object for a value that was found; "Unknown" and "Action" go by the value itself.
  qvRef<qvPDFCoreObject> CreateFor(std::string_view type_name, const qvVariant& value,
                                   std::uint32_t number) const;
  bool Knows(std::string_view type_name) const { return Find(type_name) != nullptr; }

 private:
  struct Row {
    std::string_view type_name;
    Constructor constructor;
  };
  const Row* Find(std::string_view type_name) const;

  std::vector<Row> rows_;  // sorted by name
};

// What a dictionary is by its own keys.
enum class PDFObjectKind {
  Info = 0,
  Catalog = 1,
  Page = 3,
  Font = 4,
  FontDescriptor = 5,
  Pages = 6,
  Encrypt = 8,
  Other = 9,
  NotFound = 10,
  Widget = 12,
  MarkupAnnotation = 13,
  Link = 14,
  Highlight = 15,
  Signature = 16,
  Annotation = 17,
  Action = 36,
};

struct qvPDFDetectedType {
  PDFObjectKind kind = PDFObjectKind::NotFound;
  std::string name;  // the Subtype, or the Type
};

// Goes by Type alone, or by Type and Subtype. The number helps where a dictionary says nothing.
qvPDFDetectedType qvPDFGetObjectType(const qvDictionary& dictionary, std::uint32_t number,
                                     bool with_subtype);
// The type name for the class table that fits a dictionary: "Annotation", "ActionURI",
// "PDFCoreObject".
std::string qvPDFDetectTypeName(const qvDictionary& dictionary, std::uint32_t number);
