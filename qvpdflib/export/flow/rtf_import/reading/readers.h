// From the bytes of a file to what it says. Damage ends nothing: all that can be read is kept. Only
// the allowance throws.
#pragma once

#include <string_view>

#include "export/flow/rtf_import/allowance.h"
#include "export/flow/rtf_import/content.h"

namespace rtf_import {

bool IsRtf(std::string_view file);
Content ReadRtf(std::string_view file, Allowance& allowance);
// As UTF-8 where it is that, as UTF-16 behind its mark, else as Windows-1252.
Content ReadPlainText(std::string_view file, Allowance& allowance);

}  // namespace rtf_import
