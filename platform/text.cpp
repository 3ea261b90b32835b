/*
 * Converts text between Windows-1252, UTF-8 and UTF-16, decodes UTF-32, compares, searches and
 * hashes text, and reads and writes numbers, all without regard to the locale. The unnamed
 * namespace holds templates that the public overloads for 8-bit and 16-bit text share. The Unicode
 * conversions pass through single characters: a reader steps over one, an appender writes it, and
 * malformed UTF-8 becomes U+FFFD instead of an error. Numbers take a quick road through integers
 * and exact powers of ten where that gives the right result, and the standard library's otherwise.
 * Nothing here keeps state between calls.
 */
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

constexpr char32_t kReplacement = 0xFFFD;

// ---- Code pages ----

// The codes 0x80 to 0x9F; the rest is the same as in Unicode.
constexpr char16_t kWindows1252[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,  //
    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,  //
    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,  //
    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return (c & 0x80) == 0; });
}

// One character of UTF-8, stepping over it; over one byte when it is malformed.
char32_t NextUTF8(std::string_view text, std::size_t& position) {
  // Behind the end this gives 0, which is no continuation byte, so a sequence that is cut off
  // counts as malformed without a check of its own.
  const auto byte = [&](std::size_t index) -> unsigned {
    return index < text.size() ? static_cast<unsigned char>(text[index]) : 0;
  };
  const unsigned first = byte(position++);
  if (first < 0x80) return first;
  const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
  // 0x80 to 0xBF can't begin a character, 0xC0 and 0xC1 would only begin needlessly long forms,
  // and from 0xF5 on the result would lie above 0x10FFFF.
  if (first < 0xC2 || first > 0xF4) return kReplacement;
  // The mask leaves 5, 4 or 3 bits of the first byte. E2 82 AC: 2 from the first, then 0x82, then
  // 0x20AC.
  char32_t character = first & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    const unsigned next = byte(position + static_cast<std::size_t>(i));
    if ((next & 0xC0) != 0x80) return kReplacement;
    character = character << 6 | (next & 0x3F);
  }
  constexpr char32_t smallest[4] = {0, 0x80, 0x800, 0x10000};
  // Too long a form, beyond Unicode, or half of a surrogate pair. Since position has moved by one
  // byte only, the rest is judged anew: ED A0 80 gives U+FFFD three times.
  if (character < smallest[more] || character > 0x10FFFF || (character & ~0x7FFu) == 0xD800) {
    return kReplacement;
  }
  position += static_cast<std::size_t>(more);
  return character;
}

// ---- Letters ----

// Every step-th character from first to last has its other case at that distance.
struct CaseRange {
  char16_t first;
  char16_t last;
  // 2 where upper and lower case alternate: from 0x0100 to 0x012E the even codes change by 1 and
  // the odd ones between them are left alone.
  std::uint8_t step;
  std::int32_t distance;
};

// clang-format off
constexpr CaseRange kToLower[] = {
  {0x00C0, 0x00D6, 1, 32}, {0x00D8, 0x00DE, 1, 32}, {0x0100, 0x012E, 2, 1}, {0x0130, 0x0130, 1, -199},
  {0x0132, 0x0136, 2, 1}, {0x0139, 0x0147, 2, 1}, {0x014A, 0x0176, 2, 1}, {0x0178, 0x0178, 1, -121},
  {0x0179, 0x017D, 2, 1}, {0x0181, 0x0181, 1, 210}, {0x0182, 0x0184, 2, 1}, {0x0186, 0x0186, 1, 206},
  {0x0187, 0x0187, 1, 1}, {0x0189, 0x018A, 1, 205}, {0x018B, 0x018B, 1, 1}, {0x018E, 0x018E, 1, 79},
  {0x018F, 0x018F, 1, 202}, {0x0190, 0x0190, 1, 203}, {0x0191, 0x0191, 1, 1}, {0x0193, 0x0193, 1, 205},
  {0x0194, 0x0194, 1, 207}, {0x0196, 0x0196, 1, 211}, {0x0197, 0x0197, 1, 209}, {0x0198, 0x0198, 1, 1},
  {0x019C, 0x019C, 1, 211}, {0x019D, 0x019D, 1, 213}, {0x019F, 0x019F, 1, 214}, {0x01A0, 0x01A4, 2, 1},
  {0x01A6, 0x01A6, 1, 218}, {0x01A7, 0x01A7, 1, 1}, {0x01A9, 0x01A9, 1, 218}, {0x01AC, 0x01AC, 1, 1},
  {0x01AE, 0x01AE, 1, 218}, {0x01AF, 0x01AF, 1, 1}, {0x01B1, 0x01B2, 1, 217}, {0x01B3, 0x01B5, 2, 1},
  {0x01B7, 0x01B7, 1, 219}, {0x01B8, 0x01B8, 1, 1}, {0x01BC, 0x01BC, 1, 1}, {0x01C4, 0x01C4, 1, 2},
  {0x01C5, 0x01C5, 1, 1}, {0x01C7, 0x01C7, 1, 2}, {0x01C8, 0x01C8, 1, 1}, {0x01CA, 0x01CA, 1, 2},
  {0x01CB, 0x01DB, 2, 1}, {0x01DE, 0x01EE, 2, 1}, {0x01F1, 0x01F1, 1, 2}, {0x01F2, 0x01F4, 2, 1},
  {0x01F6, 0x01F6, 1, -97}, {0x01F7, 0x01F7, 1, -56}, {0x01F8, 0x021E, 2, 1}, {0x0220, 0x0220, 1, -130},
  {0x0222, 0x0232, 2, 1}, {0x023A, 0x023A, 1, 10795}, {0x023B, 0x023B, 1, 1}, {0x023D, 0x023D, 1, -163},
  {0x023E, 0x023E, 1, 10792}, {0x0241, 0x0241, 1, 1}, {0x0243, 0x0243, 1, -195}, {0x0244, 0x0244, 1, 69},
  {0x0245, 0x0245, 1, 71}, {0x0246, 0x024E, 2, 1}, {0x0370, 0x0372, 2, 1}, {0x0376, 0x0376, 1, 1},
  {0x037F, 0x037F, 1, 116}, {0x0386, 0x0386, 1, 38}, {0x0388, 0x038A, 1, 37}, {0x038C, 0x038C, 1, 64},
  {0x038E, 0x038F, 1, 63}, {0x0391, 0x03A1, 1, 32}, {0x03A3, 0x03AB, 1, 32}, {0x03CF, 0x03CF, 1, 8},
  {0x03D8, 0x03EE, 2, 1}, {0x03F4, 0x03F4, 1, -60}, {0x03F7, 0x03F7, 1, 1}, {0x03F9, 0x03F9, 1, -7},
  {0x03FA, 0x03FA, 1, 1}, {0x03FD, 0x03FF, 1, -130}, {0x0400, 0x040F, 1, 80}, {0x0410, 0x042F, 1, 32},
  {0x0460, 0x0480, 2, 1}, {0x048A, 0x04BE, 2, 1}, {0x04C0, 0x04C0, 1, 15}, {0x04C1, 0x04CD, 2, 1},
  {0x04D0, 0x052E, 2, 1}, {0x0531, 0x0556, 1, 48}, {0x10A0, 0x10C5, 1, 7264}, {0x10C7, 0x10C7, 1, 7264},
  {0x10CD, 0x10CD, 1, 7264}, {0x13A0, 0x13EF, 1, 38864}, {0x13F0, 0x13F5, 1, 8}, {0x1C90, 0x1CBA, 1, -3008},
  {0x1CBD, 0x1CBF, 1, -3008}, {0x1E00, 0x1E94, 2, 1}, {0x1E9E, 0x1E9E, 1, -7615}, {0x1EA0, 0x1EFE, 2, 1},
  {0x1F08, 0x1F0F, 1, -8}, {0x1F18, 0x1F1D, 1, -8}, {0x1F28, 0x1F2F, 1, -8}, {0x1F38, 0x1F3F, 1, -8},
  {0x1F48, 0x1F4D, 1, -8}, {0x1F59, 0x1F5F, 2, -8}, {0x1F68, 0x1F6F, 1, -8}, {0x1F88, 0x1F8F, 1, -8},
  {0x1F98, 0x1F9F, 1, -8}, {0x1FA8, 0x1FAF, 1, -8}, {0x1FB8, 0x1FB9, 1, -8}, {0x1FBA, 0x1FBB, 1, -74},
  {0x1FBC, 0x1FBC, 1, -9}, {0x1FC8, 0x1FCB, 1, -86}, {0x1FCC, 0x1FCC, 1, -9}, {0x1FD8, 0x1FD9, 1, -8},
  {0x1FDA, 0x1FDB, 1, -100}, {0x1FE8, 0x1FE9, 1, -8}, {0x1FEA, 0x1FEB, 1, -112}, {0x1FEC, 0x1FEC, 1, -7},
  {0x1FF8, 0x1FF9, 1, -128}, {0x1FFA, 0x1FFB, 1, -126}, {0x1FFC, 0x1FFC, 1, -9}, {0x2126, 0x2126, 1, -7517},
  {0x212A, 0x212A, 1, -8383}, {0x212B, 0x212B, 1, -8262}, {0x2132, 0x2132, 1, 28}, {0x2160, 0x216F, 1, 16},
  {0x2183, 0x2183, 1, 1}, {0x24B6, 0x24CF, 1, 26}, {0x2C00, 0x2C2F, 1, 48}, {0x2C60, 0x2C60, 1, 1},
  {0x2C62, 0x2C62, 1, -10743}, {0x2C63, 0x2C63, 1, -3814}, {0x2C64, 0x2C64, 1, -10727}, {0x2C67, 0x2C6B, 2, 1},
  {0x2C6D, 0x2C6D, 1, -10780}, {0x2C6E, 0x2C6E, 1, -10749}, {0x2C6F, 0x2C6F, 1, -10783}, {0x2C70, 0x2C70, 1, -10782},
  {0x2C72, 0x2C72, 1, 1}, {0x2C75, 0x2C75, 1, 1}, {0x2C7E, 0x2C7F, 1, -10815}, {0x2C80, 0x2CE2, 2, 1},
  {0x2CEB, 0x2CED, 2, 1}, {0x2CF2, 0x2CF2, 1, 1}, {0xA640, 0xA66C, 2, 1}, {0xA680, 0xA69A, 2, 1},
  {0xA722, 0xA72E, 2, 1}, {0xA732, 0xA76E, 2, 1}, {0xA779, 0xA77B, 2, 1}, {0xA77D, 0xA77D, 1, -35332},
  {0xA77E, 0xA786, 2, 1}, {0xA78B, 0xA78B, 1, 1}, {0xA78D, 0xA78D, 1, -42280}, {0xA790, 0xA792, 2, 1},
  {0xA796, 0xA7A8, 2, 1}, {0xA7AA, 0xA7AA, 1, -42308}, {0xA7AB, 0xA7AB, 1, -42319}, {0xA7AC, 0xA7AC, 1, -42315},
  {0xA7AD, 0xA7AD, 1, -42305}, {0xA7AE, 0xA7AE, 1, -42308}, {0xA7B0, 0xA7B0, 1, -42258}, {0xA7B1, 0xA7B1, 1, -42282},
  {0xA7B2, 0xA7B2, 1, -42261}, {0xA7B3, 0xA7B3, 1, 928}, {0xA7B4, 0xA7C2, 2, 1}, {0xA7C4, 0xA7C4, 1, -48},
  {0xA7C5, 0xA7C5, 1, -42307}, {0xA7C6, 0xA7C6, 1, -35384}, {0xA7C7, 0xA7C9, 2, 1}, {0xA7D0, 0xA7D0, 1, 1},
  {0xA7D6, 0xA7D8, 2, 1}, {0xA7F5, 0xA7F5, 1, 1}, {0xFF21, 0xFF3A, 1, 32},
};
constexpr CaseRange kToUpper[] = {
  {0x00B5, 0x00B5, 1, 743}, {0x00E0, 0x00F6, 1, -32}, {0x00F8, 0x00FE, 1, -32}, {0x00FF, 0x00FF, 1, 121},
  {0x0101, 0x012F, 2, -1}, {0x0131, 0x0131, 1, -232}, {0x0133, 0x0137, 2, -1}, {0x013A, 0x0148, 2, -1},
  {0x014B, 0x0177, 2, -1}, {0x017A, 0x017E, 2, -1}, {0x017F, 0x017F, 1, -300}, {0x0180, 0x0180, 1, 195},
  {0x0183, 0x0185, 2, -1}, {0x0188, 0x0188, 1, -1}, {0x018C, 0x018C, 1, -1}, {0x0192, 0x0192, 1, -1},
  {0x0195, 0x0195, 1, 97}, {0x0199, 0x0199, 1, -1}, {0x019A, 0x019A, 1, 163}, {0x019E, 0x019E, 1, 130},
  {0x01A1, 0x01A5, 2, -1}, {0x01A8, 0x01A8, 1, -1}, {0x01AD, 0x01AD, 1, -1}, {0x01B0, 0x01B0, 1, -1},
  {0x01B4, 0x01B6, 2, -1}, {0x01B9, 0x01B9, 1, -1}, {0x01BD, 0x01BD, 1, -1}, {0x01BF, 0x01BF, 1, 56},
  {0x01C5, 0x01C5, 1, -1}, {0x01C6, 0x01C6, 1, -2}, {0x01C8, 0x01C8, 1, -1}, {0x01C9, 0x01C9, 1, -2},
  {0x01CB, 0x01CB, 1, -1}, {0x01CC, 0x01CC, 1, -2}, {0x01CE, 0x01DC, 2, -1}, {0x01DD, 0x01DD, 1, -79},
  {0x01DF, 0x01EF, 2, -1}, {0x01F2, 0x01F2, 1, -1}, {0x01F3, 0x01F3, 1, -2}, {0x01F5, 0x01F5, 1, -1},
  {0x01F9, 0x021F, 2, -1}, {0x0223, 0x0233, 2, -1}, {0x023C, 0x023C, 1, -1}, {0x023F, 0x0240, 1, 10815},
  {0x0242, 0x0242, 1, -1}, {0x0247, 0x024F, 2, -1}, {0x0250, 0x0250, 1, 10783}, {0x0251, 0x0251, 1, 10780},
  {0x0252, 0x0252, 1, 10782}, {0x0253, 0x0253, 1, -210}, {0x0254, 0x0254, 1, -206}, {0x0256, 0x0257, 1, -205},
  {0x0259, 0x0259, 1, -202}, {0x025B, 0x025B, 1, -203}, {0x025C, 0x025C, 1, 42319}, {0x0260, 0x0260, 1, -205},
  {0x0261, 0x0261, 1, 42315}, {0x0263, 0x0263, 1, -207}, {0x0265, 0x0265, 1, 42280}, {0x0266, 0x0266, 1, 42308},
  {0x0268, 0x0268, 1, -209}, {0x0269, 0x0269, 1, -211}, {0x026A, 0x026A, 1, 42308}, {0x026B, 0x026B, 1, 10743},
  {0x026C, 0x026C, 1, 42305}, {0x026F, 0x026F, 1, -211}, {0x0271, 0x0271, 1, 10749}, {0x0272, 0x0272, 1, -213},
  {0x0275, 0x0275, 1, -214}, {0x027D, 0x027D, 1, 10727}, {0x0280, 0x0280, 1, -218}, {0x0282, 0x0282, 1, 42307},
  {0x0283, 0x0283, 1, -218}, {0x0287, 0x0287, 1, 42282}, {0x0288, 0x0288, 1, -218}, {0x0289, 0x0289, 1, -69},
  {0x028A, 0x028B, 1, -217}, {0x028C, 0x028C, 1, -71}, {0x0292, 0x0292, 1, -219}, {0x029D, 0x029D, 1, 42261},
  {0x029E, 0x029E, 1, 42258}, {0x0345, 0x0345, 1, 84}, {0x0371, 0x0373, 2, -1}, {0x0377, 0x0377, 1, -1},
  {0x037B, 0x037D, 1, 130}, {0x03AC, 0x03AC, 1, -38}, {0x03AD, 0x03AF, 1, -37}, {0x03B1, 0x03C1, 1, -32},
  {0x03C2, 0x03C2, 1, -31}, {0x03C3, 0x03CB, 1, -32}, {0x03CC, 0x03CC, 1, -64}, {0x03CD, 0x03CE, 1, -63},
  {0x03D0, 0x03D0, 1, -62}, {0x03D1, 0x03D1, 1, -57}, {0x03D5, 0x03D5, 1, -47}, {0x03D6, 0x03D6, 1, -54},
  {0x03D7, 0x03D7, 1, -8}, {0x03D9, 0x03EF, 2, -1}, {0x03F0, 0x03F0, 1, -86}, {0x03F1, 0x03F1, 1, -80},
  {0x03F2, 0x03F2, 1, 7}, {0x03F3, 0x03F3, 1, -116}, {0x03F5, 0x03F5, 1, -96}, {0x03F8, 0x03F8, 1, -1},
  {0x03FB, 0x03FB, 1, -1}, {0x0430, 0x044F, 1, -32}, {0x0450, 0x045F, 1, -80}, {0x0461, 0x0481, 2, -1},
  {0x048B, 0x04BF, 2, -1}, {0x04C2, 0x04CE, 2, -1}, {0x04CF, 0x04CF, 1, -15}, {0x04D1, 0x052F, 2, -1},
  {0x0561, 0x0586, 1, -48}, {0x10D0, 0x10FA, 1, 3008}, {0x10FD, 0x10FF, 1, 3008}, {0x13F8, 0x13FD, 1, -8},
  {0x1C80, 0x1C80, 1, -6254}, {0x1C81, 0x1C81, 1, -6253}, {0x1C82, 0x1C82, 1, -6244}, {0x1C83, 0x1C84, 1, -6242},
  {0x1C85, 0x1C85, 1, -6243}, {0x1C86, 0x1C86, 1, -6236}, {0x1C87, 0x1C87, 1, -6181}, {0x1C88, 0x1C88, 1, 35266},
  {0x1D79, 0x1D79, 1, 35332}, {0x1D7D, 0x1D7D, 1, 3814}, {0x1D8E, 0x1D8E, 1, 35384}, {0x1E01, 0x1E95, 2, -1},
  {0x1E9B, 0x1E9B, 1, -59}, {0x1EA1, 0x1EFF, 2, -1}, {0x1F00, 0x1F07, 1, 8}, {0x1F10, 0x1F15, 1, 8},
  {0x1F20, 0x1F27, 1, 8}, {0x1F30, 0x1F37, 1, 8}, {0x1F40, 0x1F45, 1, 8}, {0x1F51, 0x1F57, 2, 8},
  {0x1F60, 0x1F67, 1, 8}, {0x1F70, 0x1F71, 1, 74}, {0x1F72, 0x1F75, 1, 86}, {0x1F76, 0x1F77, 1, 100},
  {0x1F78, 0x1F79, 1, 128}, {0x1F7A, 0x1F7B, 1, 112}, {0x1F7C, 0x1F7D, 1, 126}, {0x1F80, 0x1F87, 1, 8},
  {0x1F90, 0x1F97, 1, 8}, {0x1FA0, 0x1FA7, 1, 8}, {0x1FB0, 0x1FB1, 1, 8}, {0x1FB3, 0x1FB3, 1, 9},
  {0x1FBE, 0x1FBE, 1, -7205}, {0x1FC3, 0x1FC3, 1, 9}, {0x1FD0, 0x1FD1, 1, 8}, {0x1FE0, 0x1FE1, 1, 8},
  {0x1FE5, 0x1FE5, 1, 7}, {0x1FF3, 0x1FF3, 1, 9}, {0x214E, 0x214E, 1, -28}, {0x2170, 0x217F, 1, -16},
  {0x2184, 0x2184, 1, -1}, {0x24D0, 0x24E9, 1, -26}, {0x2C30, 0x2C5F, 1, -48}, {0x2C61, 0x2C61, 1, -1},
  {0x2C65, 0x2C65, 1, -10795}, {0x2C66, 0x2C66, 1, -10792}, {0x2C68, 0x2C6C, 2, -1}, {0x2C73, 0x2C73, 1, -1},
  {0x2C76, 0x2C76, 1, -1}, {0x2C81, 0x2CE3, 2, -1}, {0x2CEC, 0x2CEE, 2, -1}, {0x2CF3, 0x2CF3, 1, -1},
  {0x2D00, 0x2D25, 1, -7264}, {0x2D27, 0x2D27, 1, -7264}, {0x2D2D, 0x2D2D, 1, -7264}, {0xA641, 0xA66D, 2, -1},
  {0xA681, 0xA69B, 2, -1}, {0xA723, 0xA72F, 2, -1}, {0xA733, 0xA76F, 2, -1}, {0xA77A, 0xA77C, 2, -1},
  {0xA77F, 0xA787, 2, -1}, {0xA78C, 0xA78C, 1, -1}, {0xA791, 0xA793, 2, -1}, {0xA794, 0xA794, 1, 48},
  {0xA797, 0xA7A9, 2, -1}, {0xA7B5, 0xA7C3, 2, -1}, {0xA7C8, 0xA7CA, 2, -1}, {0xA7D1, 0xA7D1, 1, -1},
  {0xA7D7, 0xA7D9, 2, -1}, {0xA7F6, 0xA7F6, 1, -1}, {0xAB53, 0xAB53, 1, -928}, {0xAB70, 0xABBF, 1, -38864},
  {0xFF41, 0xFF5A, 1, -32},
};
// clang-format on

template <std::size_t N>
char16_t ChangeCase(const CaseRange (&table)[N], char16_t character) {
  // The first row that doesn't end before the character is the only one that can hold it. It may
  // still begin behind it, or step over it: 0x0101 falls into the row 0x0100 to 0x012E of
  // kToLower, but 1 isn't a multiple of 2, so it stays.
  const CaseRange* range =
      std::lower_bound(std::begin(table), std::end(table), character,
                       [](const CaseRange& row, char16_t c) { return row.last < c; });
  if (range == std::end(table) || character < range->first ||
      (character - range->first) % range->step != 0) {
    return character;
  }
  return static_cast<char16_t>(character + range->distance);
}

// Upper case of 8-bit characters, in their own code page.
constexpr std::array<char, 256> kUpper1252 = [] {
  std::array<char, 256> table{};
  for (int i = 0; i < 256; ++i) {
    // Lower case lies 32 above upper case, except for 0xF7, a division sign among the letters. The
    // three letters below 0xA0 lie 16 apart, as 0x9A and 0x8A, and 0xFF goes to 0x9F. Letters
    // without an upper case in this code page, such as 0xDF, stay.
    const bool lower = (i >= 'a' && i <= 'z') || (i >= 0xE0 && i <= 0xFE && i != 0xF7);
    const bool special = i == 0x9A || i == 0x9C || i == 0x9E;
    table[static_cast<std::size_t>(i)] = static_cast<char>(lower       ? i - 32
                                                           : special   ? i - 16
                                                           : i == 0xFF ? 0x9F
                                                                       : i);
  }
  return table;
}();

// What characters are compared by when case doesn't matter.
unsigned Fold(char character) {
  return static_cast<unsigned char>(kUpper1252[static_cast<unsigned char>(character)]);
}
unsigned Fold(char16_t character) {
  // Upper case decides, so U+017F and s are equal. Halves of surrogate pairs have no row in the
  // tables and keep their value, so letters outside the first 65536 codes differ by case.
  return ToUpper(character);
}

// The order is that of the upper case codes, not that of a dictionary: a_ comes after ab, because
// _ is 0x5F and B is 0x42. Where one text begins with the other, the shorter comes first.
template <class C>
int CompareFolded(std::basic_string_view<C> a, std::basic_string_view<C> b) {
  const std::size_t common = std::min(a.size(), b.size());
  for (std::size_t i = 0; i < common; ++i) {
    if (a[i] == b[i]) continue;
    const unsigned x = Fold(a[i]);
    const unsigned y = Fold(b[i]);
    if (x != y) return x < y ? -1 : 1;
  }
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

template <class C>
std::size_t FindFolded(std::basic_string_view<C> text, std::basic_string_view<C> part,
                       std::size_t start) {
  if (start > text.size()) return text.npos;
  const auto found =
      std::search(text.begin() + static_cast<std::ptrdiff_t>(start), text.end(), part.begin(),
                  part.end(), [](C a, C b) { return a == b || Fold(a) == Fold(b); });
  // An empty part is found where the search starts, even at the end of the text: in a text of 3,
  // start 3 gives 3, while start 4 has already given npos.
  return found == text.end() && !part.empty() ? text.npos
                                              : static_cast<std::size_t>(found - text.begin());
}

// ---- Hash ----

std::uint64_t Mix(std::uint64_t a, std::uint64_t b) {
  // The upper half of the product is folded into the lower one. In the lower half alone, the high
  // bits of the factors would never reach the low bits of the result.
  __extension__ using Product = unsigned __int128;
  const Product product = Product{a} * b;
  return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
}

// Four characters as four 16-bit lanes.
std::uint64_t LoadFour(const char16_t* text) {
  std::uint64_t lanes;
  std::memcpy(&lanes, text, sizeof lanes);
  return lanes;
}
std::uint64_t LoadFour(const char* text) {
  std::uint32_t bytes;
  std::memcpy(&bytes, text, sizeof bytes);
  // Spreads the bytes with two shifts: 0x44332211 becomes 0x0000443300002211 and then
  // 0x0044003300220011. That is what the 16-bit overload loads for the same four codes.
  std::uint64_t lanes = bytes;
  lanes = (lanes | lanes << 16) & 0x0000FFFF0000FFFF;
  return (lanes | lanes << 8) & 0x00FF00FF00FF00FF;
}

template <class C>
std::uint64_t Hash(std::basic_string_view<C> text) {
  constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
  // The length goes in because the rest alone can't tell zeros from nothing: an empty text and one
  // zero character both have the rest 0.
  std::uint64_t hash = 0xA0761D6478BD642F ^ text.size();
  const C* at = text.data();
  std::size_t left = text.size();
  for (; left >= 4; at += 4, left -= 4)
    hash = Mix(hash ^ LoadFour(at), factor);
  std::uint64_t rest = 0;
  for (; left != 0; --left)
    rest = rest << 16 | (static_cast<std::uint64_t>(*at++) & (sizeof(C) == 1 ? 0xFF : 0xFFFF));
  return Mix(hash ^ rest, factor);
}

// ---- Numbers ----

constexpr double kPowersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                   1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                   1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
// Up to here every whole number is a double of its own. The table above ends for the like reason:
// 1e22 is the last power of ten that a double holds exactly.
constexpr std::uint64_t kExactInteger = std::uint64_t{1} << 53;

// The parts of a decimal number before it is put together.
struct Decimal {
  bool negative = false;
  std::uint64_t digits = 0;  // the first 19 of them
  bool exact = true;         // they are all there
  int exponent = 0;          // of ten
};

// The ordinary road for numbers that a double and one step of arithmetic hold exactly.
bool ComposeExactly(const Decimal& number, double& value) {
  // With both operands exact, the one multiplication or division rounds only once, and so gives
  // the double nearest to the decimal number. 12.5 arrives as 125 with exponent -1 and becomes 125
  // / 10.
  if (!number.exact || number.digits > kExactInteger || std::abs(number.exponent) > 22) {
    return false;
  }
  value = static_cast<double>(number.digits);
  if (number.exponent < 0) {
    value /= kPowersOfTen[-number.exponent];
  } else {
    value *= kPowersOfTen[number.exponent];
  }
  return true;
}

// All others: the digits are read again by the standard library.
template <class C>
double ComposeSlowly(std::basic_string_view<C> digits, const Decimal& number) {
  const std::string text(digits.begin(), digits.end());
  double value = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  // from_chars leaves the value alone then, so the exponent tells which side it was: 1e400 gives
  // the largest double, not infinity, and 1e-400 gives 0.
  if (result.ec == std::errc::result_out_of_range) {
    value = number.exponent < 0 ? 0 : std::numeric_limits<double>::max();
  }
  return value;
}

template <class C>
std::size_t SkipBlanks(std::basic_string_view<C> text) {
  std::size_t at = 0;
  while (at < text.size() && (text[at] == ' ' || (text[at] >= 9 && text[at] <= 13)))
    ++at;
  return at;
}

// Reads the longest beginning that is a number and stops at what follows; nothing is an error.
// used tells how far it came, blanks and sign included: 3 for " -5pt". It is 0 when there was no
// number, which tells that from a real 0.
template <class C>
double Read(std::basic_string_view<C> text, std::size_t* used) {
  if (used) *used = 0;
  std::size_t at = SkipBlanks(text);
  Decimal number;
  if (at < text.size() && (text[at] == '-' || text[at] == '+')) number.negative = text[at++] == '-';

  const std::size_t first = at;
  std::size_t count = 0;  // of digits
  bool point = false;
  for (; at < text.size(); ++at) {
    const C character = text[at];
    if (qvIsAsciiDigit(character)) {
      ++count;
      // Below 10^18 one more digit still fits into 64 bits, so up to 19 are kept and leading zeros
      // cost nothing. Of those left out, the ones before the point raise the exponent, and any but
      // a zero makes the number inexact. 12.34 gives digits 1234 and exponent -2.
      if (number.digits < 1'000'000'000'000'000'000u) {
        number.digits = number.digits * 10 + static_cast<unsigned>(character - '0');
        number.exponent -= point;
      } else {
        number.exact = number.exact && character == '0';
        number.exponent += !point;
      }
    } else if (character == '.' && !point) {
      point = true;
    } else {
      break;
    }
  }
  if (count == 0) return 0;

  if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
    std::size_t digit = at + 1;
    const bool negative = digit < text.size() && text[digit] == '-';
    if (digit < text.size() && (text[digit] == '-' || text[digit] == '+')) ++digit;
    // An e without digits behind it belongs to what follows: 2em is read as 2, with used at 1.
    if (digit < text.size() && qvIsAsciiDigit(text[digit])) {
      int exponent = 0;
      for (; digit < text.size() && qvIsAsciiDigit(text[digit]); ++digit) {
        // Capped at every digit, or a long exponent would overflow; the cap lies far beyond what a
        // double can hold.
        exponent = std::min(exponent * 10 + static_cast<int>(text[digit] - '0'), 100'000);
      }
      number.exponent += negative ? -exponent : exponent;
      at = digit;
    }
  }
  if (used) *used = at;
  double value = 0;
  if (!ComposeExactly(number, value)) value = ComposeSlowly(text.substr(first, at - first), number);
  return number.negative ? -value : value;
}

template <class C>
std::int32_t ReadWhole(std::basic_string_view<C> text, std::size_t* used) {
  if (used) *used = 0;
  std::size_t at = SkipBlanks(text);
  const bool negative = at < text.size() && text[at] == '-';
  if (at < text.size() && (text[at] == '-' || text[at] == '+')) ++at;
  const std::size_t first = at;
  std::int64_t value = 0;
  for (; at < text.size() && qvIsAsciiDigit(text[at]); ++at) {
    // The cap lets the next step fit into 64 bits and still lies beyond 32 bits, so the clamp
    // below ends at the limit: 99999999999 gives 2147483647.
    value = std::min<std::int64_t>(value * 10 + (text[at] - '0'), std::int64_t{1} << 40);
  }
  if (at == first) return 0;
  if (used) *used = at;
  return static_cast<std::int32_t>(
      std::clamp<std::int64_t>(negative ? -value : value, std::numeric_limits<std::int32_t>::min(),
                               std::numeric_limits<std::int32_t>::max()));
}

// value * 10^decimals, rounded. False when a double can't tell to which side it goes: near a
// half, and for large numbers.
bool ScaleToInteger(double value, int decimals, std::uint64_t& result) {
  if (decimals > 15) return false;
  const double scaled = value * kPowersOfTen[decimals];
  // Below 10^15 a double still has bits for the fraction. Written this way round, the test also
  // turns away NaN. The value must not be negative, as it becomes unsigned below.
  if (!(scaled < 1e15)) return false;
  const auto whole = static_cast<std::uint64_t>(scaled);
  const double rest = scaled - static_cast<double>(whole);
  // The product may be off in its last bits. 1.005 with 2 decimals gives about 100.49999999999999,
  // too near to 100.5 to decide here, so the caller lets the standard library do it from the exact
  // value.
  if (std::abs(rest - 0.5) <= scaled * 1e-15) return false;
  result = whole + (rest > 0.5);
  return true;
}

// An integer with a point set before its last `decimals` digits.
char* WriteScaled(char* to, std::uint64_t digits, int decimals, bool drop_zeros) {
  if (drop_zeros) {
    // Stops at the point, so zeros of the whole part stay: 125000 with 5 decimals becomes 125 with
    // 2, written 1.25, while 0 loses all decimals and is written 0.
    while (decimals > 0 && digits % 10 == 0) {
      digits /= 10;
      --decimals;
    }
  }
  char text[24];
  char* const end = std::end(text);
  char* at = end;
  // Filled from the back. Going on to i == decimals gives a zero before the point where the digits
  // have run out: 5 with 2 decimals is written 0.05.
  for (int i = 0; digits != 0 || i <= decimals; ++i) {
    if (i == decimals && decimals > 0) *--at = '.';
    *--at = static_cast<char>('0' + digits % 10);
    digits /= 10;
  }
  return std::copy(at, end, to);
}

// Six significant digits of an ordinary number; null for those outside.
char* WriteShortNumber(char* to, double value) {
  if (value >= 999999.5 || (value < 1e-4 && value != 0)) return nullptr;
  // 5 decimals suit 1 to 10; each further place before the point takes one away, and each step of
  // ten below 1 adds one. 123.456 gets 3, 0.0123 gets 7. For 0 the limit of 9 ends the loop.
  int decimals = 5;
  for (double limit = 10; value >= limit; limit *= 10)
    --decimals;
  for (double limit = 1; value < limit && decimals < 9; limit /= 10)
    ++decimals;
  std::uint64_t digits = 0;
  if (!ScaleToInteger(value, decimals, digits)) return nullptr;
  return WriteScaled(to, digits, decimals, true);
}

}  // namespace

// ---- Code pages ----------------------------------------------------------------

char16_t Windows1252ToWide(char character) {
  const auto code = static_cast<unsigned char>(character);
  // Codes that Windows-1252 leaves open, such as 0x81, map to themselves in the table, so each
  // byte survives the way there and back.
  return code >= 0x80 && code < 0xA0 ? kWindows1252[code - 0x80] : code;
}

std::u16string Windows1252ToWide(std::string_view text) {
  std::u16string wide(text.size(), u'\0');
  std::transform(text.begin(), text.end(), wide.begin(),
                 [](char character) { return Windows1252ToWide(character); });
  return wide;
}

int WideToWindows1252(char16_t character) {
  if (character < 0x80 || (character >= 0xA0 && character < 0x100)) return character;
  const auto* found = std::find(std::begin(kWindows1252), std::end(kWindows1252), character);
  return found == std::end(kWindows1252) ? -1 : static_cast<int>(0x80 + (found - kWindows1252));
}

std::string WideToWindows1252(std::u16string_view text, char otherwise) {
  std::string bytes(text.size(), '\0');
  std::transform(text.begin(), text.end(), bytes.begin(), [otherwise](char16_t character) {
    const int code = WideToWindows1252(character);
    return code < 0 ? otherwise : static_cast<char>(code);
  });
  return bytes;
}

bool FitsWindows1252(std::u16string_view text) {
  return std::all_of(text.begin(), text.end(),
                     [](char16_t character) { return WideToWindows1252(character) >= 0; });
}

std::u16string UTF8ToWide(std::string_view text) {
  if (IsAscii(text)) return {text.begin(), text.end()};
  std::u16string wide;
  wide.reserve(text.size());
  for (std::size_t at = 0; at < text.size();)
    AppendWide(wide, NextUTF8(text, at));
  return wide;
}

std::string WideToUTF8(std::u16string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (std::size_t at = 0; at < text.size();)
    AppendUTF8(bytes, NextCharacter(text, at));
  return bytes;
}

std::u16string DecodeText(std::string_view bytes, TextEncoding encoding) {
  if (encoding == TextEncoding::UTF8) return UTF8ToWide(bytes);
  const bool big =
      encoding == TextEncoding::UTF16BigEndian || encoding == TextEncoding::UTF32BigEndian;
  // This leans on the order of the enum: the 16-bit encodings have to stand before the 32-bit
  // ones.
  const std::size_t size = encoding <= TextEncoding::UTF16LittleEndian ? 2 : 4;
  std::u16string text;
  text.reserve(bytes.size() / size);
  // Bytes at the end that make no full unit are dropped, and a byte-order mark is kept as a
  // character.
  for (; bytes.size() >= size; bytes.remove_prefix(size)) {
    char32_t unit = 0;
    for (std::size_t i = 0; i < size; ++i) {
      unit = unit << 8 | static_cast<unsigned char>(bytes[big ? i : size - 1 - i]);
    }
    // Halves of a surrogate pair come one by one and are appended as they are, which puts the pair
    // together again.
    AppendWide(text, unit > 0x10FFFF ? kReplacement : unit);
  }
  return text;
}

char32_t NextCharacter(std::u16string_view text, std::size_t& position) {
  const char32_t unit = text[position++];
  if ((unit & 0xF800) != 0xD800) return unit;
  // A half without its partner is stepped over alone, so that the unit behind it is read for
  // itself.
  if (unit >= 0xDC00 || position == text.size() || (text[position] & 0xFC00) != 0xDC00) {
    return kReplacement;
  }
  // D83D DE00: 0x3D << 10 is 0xF400, and 0x200 more with the 0x10000 gives 0x1F600.
  return 0x10000 + ((unit - 0xD800) << 10) + (text[position++] - 0xDC00u);
}

void AppendUTF8(std::string& text, char32_t character) {
  if (character < 0x80) {
    text += static_cast<char>(character);
    return;
  }
  const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr unsigned lead[4] = {0, 0xC0, 0xE0, 0xF0};
  // 0x20AC needs two more bytes: E0 with the top 4 bits gives E2, then 6 bits each give 82 and AC.
  // Characters above 0x10FFFF aren't looked for here.
  text += static_cast<char>(lead[more] | character >> (6 * more));
  for (int shift = 6 * (more - 1); shift >= 0; shift -= 6) {
    text += static_cast<char>(0x80 | (character >> shift & 0x3F));
  }
}

std::u16string Reversed(std::u16string_view text) {
  std::u16string reversed(text);
  for (std::size_t at = 0, next = 0; at < text.size(); at = next) {
    // Only the step matters here: a pair is copied in its own order, and a lone half as it is
    // instead of as U+FFFD. a, D83D, DE00, b becomes b, D83D, DE00, a.
    NextCharacter(text, next);
    text.copy(&reversed[text.size() - next], next - at, at);
  }
  return reversed;
}

void AppendWide(std::u16string& text, char32_t character) {
  if (character < 0x10000) {
    text += static_cast<char16_t>(character);
    return;
  }
  // 0xD7C0 is 0xD800 less the 0x40 that 0x10000 >> 10 adds. 0x1F600 >> 10 is 0x7D, which gives
  // D83D, and the low ten bits give DE00.
  text += static_cast<char16_t>(0xD7C0 + (character >> 10));
  text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
}

// ---- Letters -------------------------------------------------------------------

char16_t ToUpper(char16_t character) {
  // The tables begin above ASCII, so its letters have to be handled here. One character gives one:
  // U+00DF, whose upper case is SS, stays as it is.
  if (character < 0x80) return character >= 'a' && character <= 'z' ? character - 32 : character;
  return ChangeCase(kToUpper, character);
}

char16_t ToLower(char16_t character) {
  if (character < 0x80) return character >= 'A' && character <= 'Z' ? character + 32 : character;
  return ChangeCase(kToLower, character);
}

bool IsSpace(char16_t character) {
  return character == ' ' || (character >= 9 && character <= 13) || character == 0x85 ||
         character == 0xA0 || character == 0x1680 || (character >= 0x2000 && character <= 0x200A) ||
         character == 0x2028 || character == 0x2029 || character == 0x202F || character == 0x205F ||
         character == 0x3000;
}

bool IsEqualIgnoringCase(std::string_view a, std::string_view b) {
  // Folding never alters the length here, so texts of other lengths can't be equal. 8-bit text is
  // folded as Windows-1252: C3 89 and C3 A9, one letter in UTF-8, stay different.
  return a.size() == b.size() && CompareFolded(a, b) == 0;
}
bool IsEqualIgnoringCase(std::u16string_view a, std::u16string_view b) {
  return a.size() == b.size() && CompareFolded(a, b) == 0;
}
int CompareIgnoringCase(std::string_view a, std::string_view b) {
  return CompareFolded(a, b);
}
int CompareIgnoringCase(std::u16string_view a, std::u16string_view b) {
  return CompareFolded(a, b);
}
std::size_t FindIgnoringCase(std::string_view text, std::string_view part, std::size_t start) {
  return FindFolded(text, part, start);
}
std::size_t FindIgnoringCase(std::u16string_view text, std::u16string_view part,
                             std::size_t start) {
  return FindFolded(text, part, start);
}

// ---- Hash ----------------------------------------------------------------------

std::uint64_t HashText(std::string_view text) {
  // Texts with the same codes have the same hash in both widths. Case counts, so this doesn't go
  // together with IsEqualIgnoringCase.
  return Hash(text);
}
std::uint64_t HashText(std::u16string_view text) {
  return Hash(text);
}

// ---- Numbers -------------------------------------------------------------------

double ReadNumber(std::string_view text, std::size_t* used) {
  return Read(text, used);
}
double ReadNumber(std::u16string_view text, std::size_t* used) {
  return Read(text, used);
}
std::int32_t ReadInteger(std::string_view text, std::size_t* used) {
  return ReadWhole(text, used);
}
std::int32_t ReadInteger(std::u16string_view text, std::size_t* used) {
  return ReadWhole(text, used);
}

char* WriteNumber(char* to, double value, NumberFormat format) {
  // NaN and the infinities are written as 0. to needs room for kNumberLength characters, and no
  // zero is written behind the number.
  if (!std::isfinite(value)) value = 0;
  if (value >= 0) return format.Write(to, std::abs(value));
  *to = '-';
  char* const end = format.Write(to + 1, -value);
  // A small negative number may round to nothing: -0.001 with 2 fixed decimals gives -0.00, and
  // the digits are then moved over the sign.
  const bool zero = std::all_of(to + 1, end, [](char c) { return c == '0' || c == '.'; });
  return zero ? std::copy(to + 1, end, to) : end;
}

char* NumberFormat::Write(char* to, double value) const {
  // One less than the whole, because WriteNumber may have put a sign before it.
  char* const limit = to + kNumberLength - 1;
  // Bounds the length: the largest double has 309 digits in fixed form, and at most 60 follow the
  // point.
  const int digits = std::clamp(digits_, 0, 60);
  switch (kind_) {
    case Kind::Fixed: {
      std::uint64_t scaled = 0;
      if (ScaleToInteger(value, digits, scaled)) return WriteScaled(to, scaled, digits, false);
      return std::to_chars(to, limit, value, std::chars_format::fixed, digits).ptr;
    }
    case Kind::Plain:
    case Kind::Significant: {
      if (digits == 6) {
        if (char* end = WriteShortNumber(to, value)) return end;
      }
      char* const end = std::to_chars(to, limit, value, std::chars_format::general, digits).ptr;
      // Plain never shows an exponent: 1234567 with six digits gives 1.23457e+06, so it is written
      // again as 1234567.0000, and 0.00001 as 0.0000. Significant keeps the first form.
      if (kind_ == Kind::Significant || std::find(to, end, 'e') == end) return end;
      return std::to_chars(to, limit, value, std::chars_format::fixed, 4).ptr;
    }
    case Kind::Shortest:
      return std::to_chars(to, limit, value).ptr;
    case Kind::Exponent:
      return std::to_chars(to, limit, value, std::chars_format::scientific, digits).ptr;
  }
  return to;
}

void WriteNumber(std::string& text, double value, NumberFormat format) {
  char number[kNumberLength];
  text.append(number, WriteNumber(number, value, format));
}
