// What ConvertToPdfA of a document takes and answers; hosts see these numbers.
#pragma once

#include <cstdint>

enum PDFConversionOption : std::uint32_t {
  ConvertAnyway = 1,       // go on after an error
  ConvertToNewerForm = 2,  // to a standard of files of version 1.7
};

// What went wrong; 0 when all is well.
enum PDFConversionError : std::uint32_t {
  ConvertWithoutProfile = 0x80000001,  // no colour profile can be made
  ConvertFontFailed = 0x80000002,      // a font can't be embedded
  ConvertEncrypted = 0x80000004,       // and opened without the owner's password
};
