#include "export/flow/html/shared/markup.h"

#include <algorithm>
#include <cmath>

#include "core/streams/stream.h"
#include "dc/export/export_file.h"
#include "platform/text.h"

namespace html {
namespace {

bool IsLetterOrDigit(char c) {
  return qvIsAsciiDigit(c) || qvIsAsciiLetter(c);
}

std::string ToUTF16Bytes(std::string_view text) {
  const std::u16string wide = UTF8ToWide(text);
  std::string bytes(2 * wide.size(), 0);
  for (std::size_t i = 0; i < wide.size(); ++i) {
    bytes[2 * i] = static_cast<char>(wide[i] & 255);
    bytes[2 * i + 1] = static_cast<char>(wide[i] >> 8);
  }
  return bytes;
}

}  // namespace

Markup& Markup::operator<<(double number) {
  WriteNumber(text_, number, NumberFormat::Significant());
  return *this;
}

void Markup::MoveTo(qvIOBasic& stream, bool as_utf8) {
  if (!as_utf8) text_ = ToUTF16Bytes(text_);
  stream.Write(text_.data(), text_.size());
  text_.clear();
  stream.Flush();
  if (!stream.Failed()) return;
  const auto* const file = dynamic_cast<const qvFileStream*>(&stream);
  throw qvExportError(file ? qvDescribeWriteError(file->GetWriteError()) : "cannot be written");
}

// ---- Numbers and colours ----

double ToPoints(double twips) {
  return std::round(twips * 50) / 1000;
}

std::string WithDecimals(double number, int decimals) {
  std::string text;
  WriteNumber(text, number, NumberFormat::Fixed(decimals));
  return text;
}

std::string ColorToHex(COLORREF color) {
  std::string digits;
  for (const int shift : {0, 8, 16})
    AppendHex(digits, color >> shift, 2, HexCase::Lower);
  return digits;
}

std::string ClipStyle(const qvRectF& box) {
  return (Markup() << "clip:rect(" << ToPoints(box.top) << "pt," << ToPoints(box.right) << "pt,"
                   << ToPoints(box.bottom) << "pt," << ToPoints(box.left) << "pt);")
      .Take();
}

std::string TransformStyle(const qvMatrix& matrix) {
  Markup style;
  style << "transform-origin:0 0; transform:matrix(";
  for (const double factor : {matrix.a, matrix.b, matrix.c, matrix.d})
    style << std::round(factor * 1e5) / 1e5 << ",";
  return (style << "0,0); ").Take();
}

PicturePlace::PicturePlace(const qvMatrix& m) {
  const double width = std::hypot(m.a, m.b), height = std::hypot(m.c, m.d);
  box = {static_cast<float>(m.e), static_cast<float>(m.f), static_cast<float>(m.e + width),
         static_cast<float>(m.f + height)};
  if (m.b != 0 || m.c != 0 || m.a < 0 || m.d < 0)
    transform = TransformStyle({m.a / width, m.b / width, m.c / height, m.d / height, 0, 0});
}

// ---- What a document says ----

std::string EscapeText(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    switch (c) {
      case '"':
        escaped += "&quot;";
        break;
      case '&':
        escaped += "&amp;";
        break;
      case '\'':
        escaped += "&#39;";
        break;
      case '<':
        escaped += "&lt;";
        break;
      case '>':
        escaped += "&gt;";
        break;
      default:
        if (c != 0) escaped += c;
    }
  }
  return escaped;
}

std::string EscapeText(std::u16string_view text) {
  return EscapeText(WideToUTF8(text));
}

std::string QuoteForStyle(std::string_view text) {
  std::string quoted = "'";
  for (const char c : text) {
    if (IsLetterOrDigit(c) || c == ' ' || c == '-' || c == '_' || c & 0x80) {
      quoted += c;
      continue;
    }
    quoted += '\\';
    AppendHex(quoted, static_cast<unsigned char>(c), 2, HexCase::Lower);
    quoted += ' ';
  }
  return quoted + "'";
}

std::string PathToAddress(std::string_view path) {
  std::string address;
  for (const char c : path) {
    if (IsLetterOrDigit(c) || std::string_view("-_.~/").find(c) != std::string_view::npos) {
      address += c;
      continue;
    }
    address += '%';
    AppendHex(address, static_cast<unsigned char>(c), 2, HexCase::Lower);
  }
  return address;
}

std::string BytesToHex(std::span<const std::uint8_t> bytes) {
  std::string digits;
  for (const std::uint8_t byte : bytes)
    AppendHex(digits, byte, 2, HexCase::Lower);
  return digits;
}

std::string EncodeImageBase64(std::span<const std::uint8_t> bytes) {
  constexpr std::string_view alphabet =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string text;
  text.reserve(bytes.size() / 3 * 4 + 3);
  unsigned bits = 0;
  int count = 0;
  for (const std::uint8_t byte : bytes) {
    bits = bits << 8 | byte;
    for (count += 8; count >= 6; count -= 6)
      text += alphabet[bits >> (count - 6) & 63];
  }
  if (count > 0) text += alphabet[bits << (6 - count) & 63];
  return text;
}

}  // namespace html
