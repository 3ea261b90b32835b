/*
 * Gathers the code of a field piece by piece, along with the words of a form field, and works out
 * the text to show from them. The code is read as a chain of arguments: the first names the kind
 * of field, and the view that is left behind is handed on to whatever reads the rest.
 */
#include "export/flow/rtf_import/reading/field_code.h"

#include "fonts/sign_fonts.h"
#include "platform/text.h"

namespace rtf_import {

namespace {

// Up to a blank, or in quotes.
std::u16string_view TakeArgument(std::u16string_view& code) {
  // Without a bound, a code of blanks alone would remove npos characters, which is undefined.
  code.remove_prefix(std::min(code.find_first_not_of(u' '), code.size()));
  const bool is_quoted = code.starts_with(u'"');
  if (is_quoted) code.remove_prefix(1);
  const std::u16string_view argument = code.substr(0, code.find(is_quoted ? u'"' : u' '));
  // The one more is the closing quote or the blank, which the last argument may lack. From
  // "Symbol" \s 12 with its quotes this takes Symbol and leaves the blank before \s.
  code.remove_prefix(std::min(argument.size() + 1, code.size()));
  return argument;
}

// "109 \f "Symbol" \s 12"
std::u16string TextOfSymbol(std::u16string_view code) {
  const std::u16string_view digits = TakeArgument(code);
  const bool is_hexadecimal = digits.starts_with(u"0x") || digits.starts_with(u"0X");
  std::int32_t number = 0;
  if (is_hexadecimal) {
    // Four digits at most, so the number fits a char16_t; a character that is no digit counts as
    // 0.
    for (const char16_t digit : digits.substr(2, 4))
      number = number * 16 + std::max(HexDigitValue(digit), 0);
  } else {
    number = ReadInteger(digits);
  }
  std::u16string_view face;
  bool is_unicode = false;
  // Each pass shortens the code, so this ends. Values of unknown options pass as options
  // themselves and match nothing.
  while (!code.empty()) {
    const std::u16string_view option = TakeArgument(code);
    if (option == u"\\f") face = TakeArgument(code);
    is_unicode |= option == u"\\u";
  }
  const auto character = static_cast<char16_t>(number);
  const qvSigns signs = qvSignsOfNamedFace(face);
  // Only the low byte counts for signs: 0xF06D and 0x6D give the same one.
  if (signs != qvSigns::None) return qvTextOfSign(signs, static_cast<unsigned char>(number));
  if (is_unicode || character > 0xFF) return {character};
  return {Windows1252ToWide(static_cast<char>(number))};
}

}  // namespace

bool FieldCode::TakeWord(std::string_view word, Number number) {
  constexpr std::size_t most_items = 256;
  if (word == "ffres") choice_ = number.Length();
  if (word == "ffdefres") preset_ = number.Length();
  // The limit keeps a damaged file from growing the list without end.
  if (word == "ffl" && items_.size() < most_items) items_.emplace_back();
  return word == "formfield" || word == "ffl";
}

bool FieldCode::IsPageNumber() const {
  std::u16string_view code = code_;
  return IsEqualIgnoringCase(TakeArgument(code), u"PAGE");
}

std::u16string FieldCode::GetShownText() const {
  std::u16string_view code = code_;
  const std::u16string_view kind = TakeArgument(code);
  const auto is = [=](std::u16string_view name) { return IsEqualIgnoringCase(kind, name); };
  if (is(u"SYMBOL")) return TextOfSymbol(code);
  if (is(u"FORMCHECKBOX")) return GetChoice() == 1 ? u"\u2612" : u"\u2610";
  // A choice of 25 falls back on the preset, so with a preset of 2 the third item shows. An index
  // past the end shows nothing.
  if (is(u"FORMDROPDOWN")) return GetChoice() < items_.size() ? items_[GetChoice()] : u"";
  if (!is(u"MACROBUTTON") && !is(u"GOTOBUTTON")) return {};
  TakeArgument(code);  // what it does
  // For blanks alone npos + 1 wraps to 0, which leaves an empty view.
  code = code.substr(0, code.find_last_not_of(u' ') + 1);
  return std::u16string(code.substr(std::min(code.find_first_not_of(u' '), code.size())));
}

}  // namespace rtf_import
