// What the objects of a file ask of the document that they belong to. The document implements
// it; without one (tools, tests) a plain IqvPDFOwner does.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base.h"

class qvPDFClassTable;
class qvPDFCoreObject;

// Bits of a document's warning level that reading sets.
enum PDFWarning : std::uint32_t {
  KeyNotKept = 0x40,         // a key came twice, or its value made no sense
  SomethingRepaired = 0x800  // a value was unreadable, a length was wrong
};

// Negative codes are errors, positive ones warnings. Reading goes on in any case.
struct qvPDFParseError {
  std::uint32_t number = 0;  // of the object; 0 when none applies
  std::string_view type_name;
  std::string_view key_name;
  int code = 0;
  std::string_view message;
  std::int64_t position = 0;  // in the file
};

class IqvPDFOwner {
 public:
  // Which class a dictionary becomes.
  explicit IqvPDFOwner(const qvPDFClassTable& classes) : classes_(classes) {}
  virtual ~IqvPDFOwner() = default;

  const qvPDFClassTable& GetClassTable() const { return classes_; }
  Limits& GetLimits() { return limits_; }

  virtual void OnParseError(const qvPDFParseError&) {}
  // Adds bits to the warning level.
  virtual void SetParseErrorFlags(std::uint32_t) {}
  // A name that stands where an object is expected: a resource of that category, or a named
  // "Destination". Null when there is none.
  virtual qvRef<qvPDFCoreObject> FindNamedObject(std::string_view /*category*/,
                                                 std::string_view /*name*/);

 private:
  const qvPDFClassTable& classes_;
  Limits limits_;
};
