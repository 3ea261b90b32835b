// The table of bars and spaces behind imaging/barcode/pdf417.cpp.
#pragma once

#include <cstdint>

constexpr int kPdf417Codewords = 929;

// By row modulo 3 and codeword: the 16 modules after the leading bar, the first in the highest
// bit, 1 a bar.
extern const std::uint16_t kPdf417Patterns[3][kPdf417Codewords];
