/*
 * Turns the label that qvReadItemLabel finds at the start of a text into a marker with its kind,
 * value and the signs around it. The kind and value of the label before are passed in, because a
 * single letter can be a letter or a Roman number. The functions keep no state of their own.
 */
#include "export/docx/structure/list_label.h"

#include <algorithm>

#include "core/text/item_label.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kLongestLabel = 5;  // with the signs around it

bool ConsistsOf(std::u16string_view text, std::u16string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

// Other letters give 0; KindOfLabel accepts Roman labels only from these three.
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
  // After "h" with the value 8, "i" has the value 9 as a letter and continues the list. Without
  // that it falls through to the Roman numbers below, and "c" to the plain letter at the end.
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
    // A digit before a larger one is subtracted: "iv" gives -1 + 5 = 4, "xi" gives 10 + 1 = 11.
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
      // "c" gives 3. The label must not be empty here, which KindOfLabel has ruled out for the
      // caller below.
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
  const std::optional<qvItemLabel> label = qvReadItemLabel(text);
  if (!label) return std::nullopt;
  zwDocxBulletWriter marker;
  if (label->kind == qvItemLabel::Kind::Bullet) {
    marker.kind = DocxListKind::Bullet;
    marker.label = label->sign;
    return marker;
  }
  // Exactly one sign must stand behind a number or letter; otherwise any short word or number at
  // the start of a line would pass.
  if (label->behind.size() != 1 || label->GetLength() > kLongestLabel) return std::nullopt;
  marker.prefix = label->before;
  marker.label = label->sign;
  marker.suffix = label->behind;
  marker.kind = KindOfLabel(marker.label, last_kind, last_value);
  if (marker.kind == DocxListKind::None) return std::nullopt;
  marker.value = zwDocxListLabelValue(marker.kind, marker.label);
  return marker;
}
