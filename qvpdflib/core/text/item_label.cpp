/*
 * Takes the first word of a text apart as the label of an item. KindOfSign looks for a bullet or a
 * lone sign first; what it passes over is split from its end: closing marks, then opening marks
 * and outer levels, and what remains must count. The parts are views into the text that was given,
 * so they last no longer than it does.
 */
#include "core/text/item_label.h"

#include <algorithm>

#include "platform/text.h"

namespace {

using LabelKind = qvItemLabel::Kind;

constexpr std::u16string_view digits_of_labels = u"0123456789";
// These also stand directly before their words.
constexpr std::u16string_view bullets =
    u"\u2010\u2011\u2012\u2013\u2014\u2015\u2219\u25E6\uF0B7\u2022\u2023\u2024\u2027\u203A\u203B"
    u"\u203E\u2042\u2043\u204C\u204D\u2051\u2055\u2056\u2058\u2059\u205C\u25AA\u25CF";
constexpr std::u16string_view bullets_by_themselves = u"-\u2212.\u00B7";
// Single signs that are part of what they stand before.
constexpr std::u16string_view signs_of_words =
    u"\"'([{<$&=+/|_\u00A3\u00A5\u00A7\u00A9\u00AE\u201C\u201E\u20AC\u2122";

bool HasOnlySigns(std::u16string_view text, std::u16string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

bool IsRoman(std::u16string_view text) {
  // The order isn't checked, so "iix" passes, but small and capital letters can't mix.
  return !text.empty() && (HasOnlySigns(text, u"ivx") || HasOnlySigns(text, u"IVX"));
}

std::optional<LabelKind> KindOfSign(std::u16string_view text, std::u16string_view word) {
  if (word.empty()) return std::nullopt;
  const bool is_alone = word.size() == 1;
  if (bullets.find(word[0]) != bullets.npos && !(text.size() > 1 && qvIsAsciiDigit(text[1])))
    return LabelKind::Bullet;
  // Letters are known by having two cases. A single letter or digit is left to the counted and
  // bare forms.
  if (!is_alone || qvIsAsciiDigit(word[0]) || ToUpper(word[0]) != ToLower(word[0]))
    return std::nullopt;
  if (HasOnlySigns(word, bullets_by_themselves)) return LabelKind::Bullet;
  return HasOnlySigns(word, signs_of_words) ? std::nullopt : std::optional(LabelKind::Sign);
}

// "9a"
bool IsLineOfForm(std::u16string_view word) {
  return word.size() > 1 && qvIsAsciiLetter(word.back()) &&
         HasOnlySigns(word.substr(0, word.size() - 1), digits_of_labels);
}

}  // namespace

bool qvItemLabel::IsNumber() const {
  return !sign.empty() && HasOnlySigns(sign, digits_of_labels);
}

bool qvItemLabel::IsLetter() const {
  return sign.size() == 1 && qvIsAsciiLetter(sign[0]);
}

bool qvItemLabel::IsFollowedBy(const qvItemLabel& next) const {
  if (kind != LabelKind::Counted || next.kind != LabelKind::Counted || before != next.before ||
      behind != next.behind)
    return false;
  // "2.9" goes on to "2.10": the levels before are equal, and 10 is 9 + 1.
  if (IsNumber()) return next.IsNumber() && ReadInteger(next.sign) == ReadInteger(sign) + 1;
  // Two single letters must be neighbours. With longer Roman numerals it is enough that the signs
  // differ, so "i" goes on to "ii".
  return IsLetter() && next.IsLetter() ? next.sign[0] == sign[0] + 1
                                       : sign != next.sign && !next.IsNumber();
}

std::optional<qvItemLabel> qvReadItemLabel(std::u16string_view text) {
  constexpr std::size_t longest = 6;
  const std::u16string_view word = qvFirstWord(text);
  if (const std::optional<LabelKind> kind = KindOfSign(text, word))
    return qvItemLabel{*kind, {}, word.substr(0, 1), {}};
  if (word.empty() || word.size() > longest) return std::nullopt;

  qvItemLabel label{LabelKind::Counted, {}, {}, {}};
  const std::size_t end = word.find_last_not_of(u".)") + 1;
  const bool has_dash = end == word.size() && word.back() == u'-';
  label.behind = word.substr(has_dash ? end - 1 : end);
  const std::u16string_view front = word.substr(0, word.size() - label.behind.size());
  // "(2.3)" has ")" behind, "(2." before and "3" as its sign.
  label.before = front.substr(0, front.find_last_of(u".(") + 1);
  label.sign = front.substr(label.before.size());
  const std::size_t levels = label.before.find_first_not_of(u'(');
  const bool has_levels = levels != label.before.npos;
  // Outer levels must be digits and dots that begin with a digit: "2." passes, "A." doesn't.
  if (has_levels &&
      (label.before[levels] == u'.' || !HasOnlySigns(label.before.substr(levels), u".0123456789")))
    return std::nullopt;
  if (label.before.empty() && label.behind.empty()) {
    label.kind = LabelKind::Bare;
    // "9a" has to leave here, as its sign is neither a number nor a single letter.
    if (IsLineOfForm(word)) return label;
  }
  // Roman numerals of several letters need a mark: "iv)" counts, "iv" doesn't.
  const bool counts = label.IsNumber() || label.IsLetter() ||
                      (label.kind == LabelKind::Counted && IsRoman(label.sign));
  return counts ? std::optional(label) : std::nullopt;
}

std::u16string_view qvFirstWord(std::u16string_view text) {
  return text.substr(0,
                     static_cast<std::size_t>(std::ranges::find_if(text, IsSpace) - text.begin()));
}
