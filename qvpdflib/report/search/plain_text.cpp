/*
 * Turns marked-up or percent-escaped text into the words a reader would see. One pass goes from
 * tag to tag: text between tags is decoded into one string, while attribute values and comments
 * are gathered in a second one that is put behind the first. In this way a tag or comment in the
 * midst of a word doesn't tear the word apart.
 */
#include "report/search/plain_text.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/formats/xml.h"
#include "platform/text.h"

namespace {

// What the text from an ampersand on stands for, and how long it is there.
struct Sign {
  std::string text;
  std::size_t length = 0;
};

// All digits must be read: an empty string, a foreign character or a number beyond 32 bits gives
// nothing.
std::optional<std::uint32_t> ReadNumber(std::string_view digits, int base) {
  std::uint32_t number = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
  const bool is_whole = read.ec == std::errc() && read.ptr == digits.data() + digits.size();
  return is_whole ? std::optional(number) : std::nullopt;
}

// What stands between "&" and ";".
std::optional<std::uint32_t> ReadCharacter(std::string_view name) {
  constexpr std::pair<std::string_view, char> names[] = {
      {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
  const auto* const known =
      std::ranges::find(names, name, &std::pair<std::string_view, char>::first);
  if (known != std::end(names)) return known->second;
  if (!name.starts_with('#')) return qvFindHtmlSign(std::string(name));
  // Setting bit 32 makes X an x, so #xE9 and #XE9 are both read to base 16 as 233, just as #233 is
  // to base 10.
  const bool is_hexadecimal = name.size() > 1 && (name[1] | 32) == 'x';
  return ReadNumber(name.substr(is_hexadecimal ? 2 : 1), is_hexadecimal ? 16 : 10);
}

std::optional<Sign> ReadEntity(std::string_view text) {
  // Counts the ampersand and the semicolon, so a name has at most 8 characters. The limit keeps a
  // lone ampersand from searching the whole text. For "&amp;" end is 4, the name is "amp" and the
  // length 5.
  constexpr std::size_t longest = 10;
  const std::size_t end = text.substr(0, longest).find(';');
  if (end == text.npos) return std::nullopt;
  const std::string_view name = text.substr(1, end - 1);
  const auto number = ReadCharacter(name);
  if (!number) return std::nullopt;
  Sign sign{{}, end + 1};
  AppendUTF8(sign.text, *number);
  return sign;
}

std::optional<Sign> ReadEscapedByte(std::string_view text) {
  constexpr std::size_t length = 3;
  // Gives a byte and not a character: %C3%A9 becomes two bytes that together are one letter in
  // UTF-8. In "50% off" the two characters after the sign are no number, so the sign stays.
  const auto byte = text.size() < length ? std::nullopt : ReadNumber(text.substr(1, 2), 16);
  return byte ? std::optional(Sign{std::string(1, static_cast<char>(*byte)), length})
              : std::nullopt;
}

void AppendDecoded(std::string& plain, std::string_view text) {
  for (std::size_t at = 0; at < text.size();) {
    std::optional<Sign> sign;
    if (text[at] == '&') sign = ReadEntity(text.substr(at));
    if (text[at] == '%') sign = ReadEscapedByte(text.substr(at));
    // What was decoded is not read again: "&amp;lt;" becomes "&lt;" and no "<". A sign that stands
    // for nothing is copied as it is.
    plain += sign ? sign->text : std::string(1, text[at]);
    at += sign ? sign->length : 1;
  }
}

// What a tag's attributes hold, but for the addresses that only tell its vocabulary.
std::string ReadAttributes(std::string_view tag) {
  std::string values;
  std::size_t last_end = 0;
  for (std::size_t at = tag.find('='); at != tag.npos; at = tag.find('=', at)) {
    // Starts behind the former value, so that the name is never taken from within it.
    const std::string_view before = tag.substr(last_end, at - last_end);
    const std::string_view name = before.substr(before.find_last_of(" \t\r\n") + 1);
    const std::size_t first = tag.find_first_of("\"'", at);
    const std::size_t end = first == tag.npos ? first : tag.find(tag[first], first + 1);
    if (end == tag.npos) return values;
    // The line break keeps the values of two attributes from running together into one word.
    if (!name.starts_with("xmlns")) values.append(1, '\n').append(tag, first + 1, end - first - 1);
    // Going on from the closing quote skips any equals sign inside the value.
    at = end;
    last_end = end + 1;
  }
  return values;
}

// Marks that hold words just as they are.
struct LiteralMark {
  std::string_view start;
  std::string_view end;
  bool is_text;  // and no comment, which may stand in the midst of a word
};
// "La<!--x-->ne" so gives "Lane", with the x behind it.
constexpr LiteralMark literal_marks[] = {{"<![CDATA[", "]]>", true}, {"<!--", "-->", false}};

}  // namespace

std::string qvPlainTextOf(std::string_view text) {
  std::string plain;
  std::string attributes;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t tag = std::min(text.find('<', at), text.size());
    AppendDecoded(plain, text.substr(at, tag - at));
    if (tag == text.size()) break;
    const auto* const mark = std::ranges::find_if(literal_marks, [&](const LiteralMark& known) {
      return text.substr(tag).starts_with(known.start);
    });
    if (mark != std::end(literal_marks)) {
      const std::size_t first = tag + mark->start.size();
      // A mark that isn't closed reaches to the end of the text; at then lies beyond the size and
      // the loop ends. What a literal mark holds is not decoded.
      const std::size_t end = std::min(text.find(mark->end, first), text.size());
      (mark->is_text ? plain : attributes) += text.substr(first, end - first);
      at = end + mark->end.size();
      continue;
    }
    const std::size_t end = text.find('>', tag);
    // Without a closing bracket this is no tag, as in "a < b", and the rest is kept as it stands.
    if (end == text.npos) {
      plain += text.substr(tag);
      break;
    }
    // Decoded only after the values are cut out, or a &quot; within a value would end it too
    // early.
    AppendDecoded(attributes, ReadAttributes(text.substr(tag, end - tag)));
    at = end + 1;
  }
  return plain + attributes;
}
