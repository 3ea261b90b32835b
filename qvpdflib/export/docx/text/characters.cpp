/*
 * Sorts characters into kinds such as case, marks and dashes, and judges whole texts with their
 * help: whether one ends a sentence, is a number label or looks like code. The functions keep no
 * state. They look at single UTF-16 units, so a surrogate pair is seen as two characters.
 */
#include "export/docx/text/characters.h"

#include <algorithm>

#include "platform/text.h"

namespace {

bool IsOneOf(char16_t character, std::u16string_view characters) {
  return characters.find(character) != characters.npos;
}

}  // namespace

// Digits and punctuation have no other case, so they are neither upper nor lower.
bool zwDocxIsUpper(char16_t character) {
  return ToLower(character) != character;
}

// The sharp s is named because its usual capital form is two letters, which a change of a single
// character can't give.
bool zwDocxIsLower(char16_t character) {
  return ToUpper(character) != character || character == u'\u00DF';
}

bool zwDocxIsMark(char16_t c) {
  return (c >= 0x0300 && c <= 0x036F) || (c >= 0x0591 && c <= 0x05C7) ||
         (c >= 0x064B && c <= 0x065F) || (c >= 0x20D0 && c <= 0x20FF);
}

bool zwDocxIsDashChar(char16_t character) {
  return (character >= 0x2010 && character <= 0x2015) ||
         IsOneOf(character,
                 u"-_\u00AD\u058A\u05BE\u1400\u1806\u2212\u2500\u2E3A\u2E3B\uFE58\uFE63\uFF0D");
}

// "- - -" is such a line. "-_-" isn't, nor is a text that begins with a blank.
bool zwDocxIsDashLine(std::u16string_view text) {
  return !text.empty() && zwDocxIsDashChar(text[0]) &&
         std::ranges::all_of(text, [&](char16_t c) { return c == text[0] || c == u' '; });
}

bool zwDocxEndsSentence(std::u16string_view text) {
  const std::size_t last = text.find_last_not_of(u' ');
  if (last == text.npos || !IsOneOf(text[last], u"!\"').;?\u0084\u0094\u2019\u201D\u061B\u061F"))
    return false;
  // A capital before the sign hints at an initial or an abbreviation, so neither "J." nor "USA."
  // ends a sentence.
  return last == 0 || !zwDocxIsUpper(text[last - 1]);
}

// Blanks at the end are skipped for the signs that end a sentence, but not for the others: "one. "
// passes, "one, " doesn't.
bool zwDocxEndsInPause(std::u16string_view text) {
  return zwDocxEndsSentence(text) ||
         (!text.empty() && IsOneOf(text.back(), u",:\u2013\u2014\u2026\u060C"));
}

bool zwDocxIsNumberLabel(std::u16string_view text) {
  text = text.substr(0, text.find(u' '));
  return !text.empty() &&
         text.find_first_not_of(u"IVXivx", text.find_first_not_of(u"0123456789")) == text.npos;
}

bool zwDocxHasDescender(char16_t character) {
  return IsOneOf(character, u"Qgjpqy");
}

bool zwDocxLooksLikeCode(std::u16string_view text) {
  constexpr std::u16string_view pairs[] = {u"->", u"0x", u"0X", u"((", u"()", u"))",
                                           u"::", u":=", u"!=", u"<=", u"<>", u"<<",
                                           u">=", u">>", u"=<", u"==", u"=>"};
  if (text.starts_with(u'#')) return true;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'{' || text[i] == u'}') return true;
    // The pairs all begin with a character from "!" to ">", so the rest needs no search. At the
    // end of the text substr gives a single unit, which equals no pair.
    if (text[i] > u' ' && text[i] <= u'>' && std::ranges::count(pairs, text.substr(i, 2)) != 0)
      return true;
  }
  return false;
}

bool zwDocxContainsAnyWord(std::u16string_view text, std::u16string_view words) {
  if (FindIgnoringCase(text, words) != text.npos) return true;
  while (!words.empty()) {
    const std::u16string_view word = words.substr(0, words.find(u' '));
    // Of "table of contents", "contents" is also looked for by itself, but "table" with its 5
    // letters isn't. A find inside a longer word counts.
    if (word.size() > 5 && FindIgnoringCase(text, word) != text.npos) return true;
    // No blank follows the last word, and min keeps remove_prefix from going past the end.
    words.remove_prefix(std::min(word.size() + 1, words.size()));
  }
  return false;
}
