/*
 * Cuts package text into pieces and escapes text for XML. The cutting functions return views of
 * the caller's text, which has to outlive them, while escaping appends to a string that the caller
 * owns. Each byte's treatment comes from a table built at compile time.
 */
#include "core/packages/metro_string.h"

#include <array>
#include <cstdint>

#include "core/text/string.h"

namespace opc {

std::string_view Trim(std::string_view text) {
  constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";
  const std::size_t begin = text.find_first_not_of(kWhiteSpace);
  if (begin == text.npos) return {};
  return text.substr(begin, text.find_last_not_of(kWhiteSpace) + 1 - begin);
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
  const bool has_blanks = text.find(' ') != text.npos;
  std::vector<std::string_view> pieces;
  std::size_t end;
  while ((end = text.find(separator)) != text.npos) {
    pieces.push_back(text.substr(0, end));
    text.remove_prefix(end + 1);
    if (has_blanks) separator = ' ';
  }
  // What follows the last separator counts even when empty: "1," gives "1" and "", and an empty
  // text gives one empty piece.
  pieces.push_back(text);
  return pieces;
}

namespace {

enum Treatment : std::uint8_t { Keep, Reference, Drop, MaybeDrop };

constexpr std::array<Treatment, 256> MakeTreatments() {
  std::array<Treatment, 256> treatments = {};
  for (int c = 0; c < 0x20; ++c)
    treatments[c] = Drop;
  // Has to come after the loop above, which marks tabs and line ends as dropped too.
  for (const unsigned char c : {'\t', '\n', '\r', '&', '"', '\'', '<', '>'}) {
    treatments[c] = Reference;
  }
  treatments[0xEF] = MaybeDrop;  // begins U+FFFE and U+FFFF, which are no characters
  return treatments;
}
constexpr std::array<Treatment, 256> kTreatments = MakeTreatments();

}  // namespace

void MetroWriteEscaped(MetroString& out, std::string_view text) {
  std::size_t written = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<std::uint8_t>(text[i]);
    const Treatment treatment = kTreatments[byte];
    if (treatment == Keep) continue;
    std::size_t length = 1;
    if (treatment == MaybeDrop) {
      const std::string_view character = text.substr(i, 3);
      if (character != "\xEF\xBF\xBE" && character != "\xEF\xBF\xBF") continue;
      length = 3;
    }
    // Kept bytes are copied in runs: "a&b" appends "a", then "&#38;", and "b" follows after the
    // loop.
    out.append(text, written, i - written);
    if (treatment == Reference) out.append("&#").append(std::to_string(byte)).append(";");
    written = i + length;
    i = written - 1;
  }
  out.append(text, written);
}

void MetroWriteEscaped(MetroString& out, const qvString& text) {
  MetroWriteEscaped(out, text.ToUTF8());
}

}  // namespace opc
