// What a document's warning level can say, besides what reading its objects adds (PDFWarning in
// pdf/syntax/objects/owner.h). Hosts see these numbers.
#pragma once

#include <cstdint>

enum PDFDocumentWarning : std::uint32_t {
  NoResources = 0x200,              // a page has none, nor do the nodes above it
  HasXrefStream = 0x1000,           // the file says where its objects are in a compressed form
  HeaderNotAtStart = 0x80000,       // something stands before it
  BytesBehindEnd = 0x100000,        // ten or more
  PrivateDataDamaged = 0x80000400,  // the report document's own part of the file
  IsHybrid = 0x80001000             // both forms of the table
};
