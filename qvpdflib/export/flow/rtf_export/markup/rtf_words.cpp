/*
 * Builds the small pieces of RTF as strings that callers join, from control words up to whole
 * spacer paragraphs, and writes hexadecimal digits straight to a stream.
 */
#include "export/flow/rtf_export/markup/rtf_words.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "platform/text.h"

std::string qvRtfWord(std::string_view name, std::int64_t number) {
  return '\\' + std::string(name) + std::to_string(number);
}

std::string qvRtfProperty(std::string_view name, std::string_view value) {
  return "{\\sp{\\sn " + std::string(name) + "}{\\sv " + std::string(value) + "}}";
}

std::string qvRtfProperty(std::string_view name, std::int64_t value) {
  return qvRtfProperty(name, std::to_string(value));
}

std::string qvRtfShapeOpening(const qvRtfShapeBox& box, std::int64_t order) {
  return "{\\shp{\\*\\shpinst\\shpbxpage\\shpbypage\\shpwr3\\shpfblwtxt1" +
         qvRtfWord("shpleft", box.left) + qvRtfWord("shptop", box.top) +
         qvRtfWord("shpright", box.right) + qvRtfWord("shpbottom", box.bottom) +
         qvRtfWord("shpz", order) + "\r\n";
}

// A byte of the file's code page, whatever it is.
static std::string EscapeByte(int byte) {
  std::string escaped = "\\'";
  AppendHex(escaped, static_cast<std::uint8_t>(byte), 2, HexCase::Lower);
  return escaped;
}

// Simple readers take no letter for what stands in for a character, only an escaped byte.
std::string qvEscapeRtf(std::u16string_view text) {
  // Units from 0x80 to 0x9F are controls in Unicode but printed characters in the code page, so
  // they must not go out as a bare byte.
  constexpr char16_t end_of_controls = 0xA0;
  std::string escaped;
  for (const char16_t unit : text) {
    if (unit == u'\\' || unit == u'{' || unit == u'}') escaped += '\\';
    const int byte = WideToWindows1252(unit);
    if (unit < 0x7F) {
      escaped += unit < u' ' ? ' ' : static_cast<char>(unit);
    } else if (unit >= end_of_controls && byte >= 0) {
      escaped += EscapeByte(byte);
    } else {
      escaped += qvRtfWord("u", static_cast<std::int16_t>(unit)) + EscapeByte('k');
    }
  }
  return escaped;
}

void qvWriteRtfHexadecimal(qvIOBasic& output, std::span<const std::uint8_t> bytes) {
  constexpr std::size_t bytes_in_line = 64;
  std::string line;
  for (std::size_t at = 0; at < bytes.size(); at += bytes_in_line) {
    // A break before each 128 digits keeps lines short; without bytes nothing is written.
    line = "\r\n";
    for (const std::uint8_t byte : bytes.subspan(at, std::min(bytes_in_line, bytes.size() - at))) {
      AppendHex(line, byte, 2, HexCase::Lower);
    }
    output.Write(line);
  }
}

// Its room stands first: readers hear no more of that once a paragraph has text.
std::string qvFormatRtfSpacer(std::int32_t height) {
  // At a height of 300 the room above is 280 and the line takes the other 20; at 20 or less the
  // room is 0 and only the line is left.
  return "\\pard\\plain" + qvRtfWord("sb", std::max(height - qvRtfThinParagraphHeight, 0)) +
         "\\sl-20\\fs2  \\par\r\n";
}
