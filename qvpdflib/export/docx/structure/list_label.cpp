#include "export/docx/structure/list_label.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::size_t kLongestLabel = 5;  // with the signs around it
constexpr std::u16string_view kBulletCharacters =
    u"\u2010\u2011\u2012\u2013\u2014\u2015\u2219\u25E6\uF0B7\u2022\u2023\u2024\u2027\u203A\u203B"
    u"\u203E\u2042\u2043\u204C\u204D\u2051\u2055\u2056\u2058\u2059\u205C\u25CF";

bool ConsistsOf(std::u16string_view text, std::u16string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

int RomanDigitValue(char16_t digit) {
  const char16_t upper = ToUpper(digit);
  return upper == u'I' ? 1 : upper == u'V' ? 5 : upper == u'X' ? 10 : 0;
}

DocxListKind KindOfLabel(std::u16string_view label, DocxListKind last_kind, int last_value) {
  using enum DocxListKind;
  if (label.empty()) return None;
  // A leading zero wouldn't come back.
  if (ConsistsOf(label, u"0123456789"))
    return label.size() == 1 || label[0] != u'0' ? Decimal : None;
  const char16_t first = label.front();
  const DocxListKind letter = label.size() > 1                 ? None
                              : first >= u'a' && first <= u'z' ? LowerLetter
                              : first >= u'A' && first <= u'Z' ? UpperLetter
                                                               : None;
  if (letter != None && letter == last_kind &&
      zwDocxListLabelValue(letter, label) == last_value + 1)
    return letter;
  if (label.size() <= 3 && ConsistsOf(label, u"IVX")) return UpperRoman;
  if (label.size() <= 3 && ConsistsOf(label, u"ivx")) return LowerRoman;
  return letter;
}

}  // namespace

int zwDocxRomanValue(std::u16string_view text) {
  int value = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const int digit = RomanDigitValue(text[i]);
    value += i + 1 < text.size() && digit < RomanDigitValue(text[i + 1]) ? -digit : digit;
  }
  return value;
}

int zwDocxListLabelValue(DocxListKind kind, std::u16string_view label) {
  switch (kind) {
    case DocxListKind::Decimal:
      return ReadInteger(label);
    case DocxListKind::UpperLetter:
    case DocxListKind::LowerLetter:
      return ToUpper(label.front()) - u'A' + 1;
    case DocxListKind::UpperRoman:
    case DocxListKind::LowerRoman:
      return zwDocxRomanValue(label);
    default:
      return 1;
  }
}

std::optional<zwDocxBulletWriter> zwDocxReadListLabel(std::u16string_view text,
                                                      DocxListKind last_kind, int last_value) {
  if (text.empty()) return std::nullopt;
  zwDocxBulletWriter marker;
  const std::u16string_view word = text.substr(0, text.find(u' '));
  if (kBulletCharacters.find(text[0]) != text.npos || word == u"-" || word == u"\u2212" ||
      word == u".") {
    marker.kind = DocxListKind::Bullet;
    marker.label = text[0];
    return marker;
  }
  if (word.size() < 2 || word.size() > kLongestLabel ||
      !ConsistsOf(word.substr(word.size() - 1), u".)-"))
    return std::nullopt;
  const std::u16string_view inner = word.substr(0, word.size() - 1);
  const std::size_t brackets = std::min(inner.find_first_not_of(u'('), inner.size());
  // Of a number with several levels only the last one counts on.
  const bool has_levels = ConsistsOf(inner.substr(brackets), u"0123456789.") &&
                          inner.find(u'.') != inner.npos && inner[brackets] != u'.';
  const std::size_t start = has_levels ? inner.rfind(u'.') + 1 : brackets;
  marker.prefix = inner.substr(0, start);
  marker.label = inner.substr(start);
  marker.suffix = word.back();
  marker.kind = KindOfLabel(marker.label, last_kind, last_value);
  if (marker.kind == DocxListKind::None) return std::nullopt;
  marker.value = zwDocxListLabelValue(marker.kind, marker.label);
  return marker;
}
