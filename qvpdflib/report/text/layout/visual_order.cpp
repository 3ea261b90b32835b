/*
 * Turns single lines between the order of typing and the order in which a page shows them. Each
 * character gets a way, FindWays settles numbers, brackets and neutral signs from their
 * surroundings, and TurnRuns then reverses runs of equal ways. Turn does this to the characters,
 * FindOrder to their indices. Both directions share these steps and differ in how the way of the
 * whole line is told: from its first letter or by the caller when typed, from the majority of its
 * letters and some signs when shown. Line breaks mean nothing here, so callers split the text
 * first.
 */
#include "report/text/layout/visual_order.h"

#include <algorithm>
#include <numeric>

#include "platform/text.h"

namespace {

// ---- Order ----

enum class Way : std::uint8_t { Neutral, Left, Right, Digit };

// The right has to be asked first: the joined forms from FB1D on also lie above 2E80 and would
// count as left. Letters are known by having two cases; the ranges catch scripts without them.
Way WayOf(char16_t c) {
  if (qvIsRightToLeft(c) || qvIsVowelSign(c)) return Way::Right;
  if (qvIsLatinOrArabicDigit(c)) return Way::Digit;
  return ToUpper(c) != ToLower(c) || (c >= 0x0900 && c < 0x2000) || c >= 0x2E80 ? Way::Left
                                                                                : Way::Neutral;
}

bool IsSignOfNumbers(char16_t c) {
  return std::u16string_view(u"%$#\u00A3\u00A5\u00B0\u2030\u20AA\u20AC").find(c) !=
         std::u16string_view::npos;
}

// Opening ones have even places and their partners the next odd ones, so `^ 1` gives the partner
// and `% 2` tells a closing one. The last two are mirrored like the others but never paired, as
// they also mean less and greater.
constexpr std::u16string_view brackets = u"()[]{}<>";

// The brackets of a pair go with the line where some of what they hold does, and else with what
// stands before them. Around neither letters nor numbers, each goes with its neighbours.
void PairBrackets(std::u16string_view line, Way of_line, std::vector<Way>& ways) {
  constexpr std::size_t deepest = 63;
  struct Open {
    std::size_t at;
    std::size_t lefts, rights;  // up to there
    Way before;
  };
  std::vector<Open> open;
  std::size_t lefts = 0, rights = 0;
  Way before = of_line;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (ways[i] != Way::Neutral) {
      // Digits that are still digits here stand behind letters from the right, or in such a line
      // before its first letter, so they count as right.
      before = ways[i] == Way::Left ? Way::Left : Way::Right;
      ++(before == Way::Left ? lefts : rights);
      continue;
    }
    const std::size_t sign = brackets.find(line[i]);
    if (sign == brackets.npos || brackets[sign] == u'<' || brackets[sign] == u'>') continue;
    if (sign % 2 == 0) {
      // With 63 open ones the search ends. Pairs found so far keep their way; the rest stays
      // neutral for FindWays to settle.
      if (open.size() == deepest) return;
      open.push_back({i, lefts, rights, before});
      continue;
    }
    // Openings of another kind that were never closed are dropped: in "([)" the "[" goes and the
    // round ones pair. A closing one without any partner empties the whole stack.
    while (!open.empty() && line[open.back().at] != brackets[sign - 1])
      open.pop_back();
    if (open.empty()) continue;
    const Open pair = open.back();
    open.pop_back();
    // The counts only grow, so any rise since the opening bracket comes from inside the pair,
    // nested pairs included.
    const bool holds_left = lefts > pair.lefts, holds_right = rights > pair.rights;
    if (!holds_left && !holds_right) continue;
    const bool goes_with_line = of_line == Way::Left ? holds_left : holds_right;
    // The pair now counts as what stands before a later bracket, too.
    before = ways[pair.at] = ways[i] = goes_with_line ? of_line : pair.before;
  }
}

// Numbers behind letters from the left belong to those; a sign between two digits belongs to them,
// and so does that of a percentage or of money beside one.
std::vector<Way> FindWays(std::u16string_view line, Way of_line) {
  std::vector<Way> ways;
  // Until a letter comes, numbers go by the line: in one from the left, a leading "12" is simply
  // left.
  Way last_letter = of_line;
  for (std::size_t i = 0; i < line.size(); ++i) {
    Way way = WayOf(line[i]);
    const bool follows = i > 0 && WayOf(line[i - 1]) == Way::Digit;
    const bool leads = i + 1 < line.size() && WayOf(line[i + 1]) == Way::Digit;
    // In "3.5" the point has digits on both sides and belongs to the number; in "50%" one side is
    // enough for the sign. A "-" before "5" stays neutral.
    const bool is_in_number =
        way == Way::Neutral && !IsSpace(line[i]) &&
        ((follows && leads) || ((follows || leads) && IsSignOfNumbers(line[i])));
    if (way == Way::Left || way == Way::Right) last_letter = way;
    if (way == Way::Digit || is_in_number) way = last_letter == Way::Left ? Way::Left : Way::Digit;
    ways.push_back(way);
  }
  PairBrackets(line, of_line, ways);
  // What is neutral goes with its neighbours where they agree, else with the line.
  const auto side = [](Way way) { return way == Way::Digit ? Way::Right : way; };
  // Next to neutral signs a number counts as right, and both ends of the line count as the line
  // itself.
  for (auto first = ways.begin();
       (first = std::find(first, ways.end(), Way::Neutral)) != ways.end();) {
    const auto end = std::find_if(first, ways.end(), [](Way way) { return way != Way::Neutral; });
    const Way before = first == ways.begin() ? of_line : side(first[-1]);
    const Way after = end == ways.end() ? of_line : side(*end);
    std::fill(first, end, before == after ? before : of_line);
  }
  return ways;
}

Way WayOfLine(std::u16string_view line, bool is_from_right) {
  // Digits and signs do not decide. A line without letters is read from the left unless the caller
  // knows better.
  const auto first_letter = std::ranges::find_if(
      line, [](char16_t c) { return WayOf(c) == Way::Left || WayOf(c) == Way::Right; });
  return is_from_right ? Way::Right : first_letter == line.end() ? Way::Left : WayOf(*first_letter);
}

// What is read from the left inside of what is read from the right is turned twice.
void TurnRuns(auto& line, const std::vector<Way>& ways, Way of_line) {
  const auto turn = [&](auto belongs) {
    for (auto first = ways.begin();
         (first = std::find_if(first, ways.end(), belongs)) != ways.end();) {
      const auto end = std::find_if_not(first, ways.end(), belongs);
      std::reverse(line.begin() + (first - ways.begin()), line.begin() + (end - ways.begin()));
      first = end;
    }
  };
  // With x, y, z for letters from the right, "xyz 12" in a line from the right becomes "xyz 21"
  // and then, turned as a whole, "12 zyx". In a line from the left, "a xy 12 b" becomes "a xy 21
  // b" and then "a 12 yx b".
  turn([&](Way way) { return of_line == Way::Right ? way != Way::Right : way == Way::Digit; });
  turn([&](Way way) { return of_line == Way::Right || way != Way::Left; });
}

std::u16string Turn(std::u16string line, Way of_line) {
  const std::vector<Way> ways = FindWays(line, of_line);
  for (std::size_t i = 0; i < line.size(); ++i) {
    // Ways belong to places before the turn, so brackets are mirrored first. Only those of way
    // Right end up reversed; the others keep their direction and their look.
    const std::size_t bracket = ways[i] == Way::Right ? brackets.find(line[i]) : brackets.npos;
    if (bracket != brackets.npos) line[i] = brackets[bracket ^ 1];
  }
  TurnRuns(line, ways, of_line);
  return line;
}

// Entry i is the index of the character shown at place i: "xyz 12" from the right gives 4, 5, 3,
// 2, 1, 0. Brackets are not mirrored here, so callers have to take their look from Turn.
std::vector<std::size_t> FindOrder(std::u16string_view line, Way of_line) {
  std::vector<std::size_t> order(line.size());
  std::iota(order.begin(), order.end(), 0);
  TurnRuns(order, FindWays(line, of_line), of_line);
  return order;
}

Way WayOfShown(std::u16string_view line) {
  return qvIsShownFromRight(line) ? Way::Right : Way::Left;
}

// From the left: how many pairs begin with a closing one, less those that begin with an opening
// one.
int CountTypedPairs(std::u16string_view line) {
  int pairs = 0;
  int single[2] = {};
  for (const char16_t character : line) {
    const std::size_t sign = brackets.find(character);
    if (sign == brackets.npos || brackets[sign] == u'<' || brackets[sign] == u'>') continue;
    const std::size_t closes = sign % 2;
    ++single[closes];
    if (single[1 - closes] == 0) continue;
    --single[1 - closes];
    pairs += closes ? -1 : 1;
  }
  return pairs;
}

// Letters and digits, whichever forms and order they have.
std::u16string LettersOf(std::u16string_view text) {
  std::u16string letters = qvSpellArabic(text);
  std::erase_if(letters, [](char16_t c) {
    return !qvIsRightToLeft(c) && !qvIsLatinOrArabicDigit(c) && ToUpper(c) == ToLower(c);
  });
  // Sorting takes the order out of the comparison, but repeated letters still count, and so does
  // their case.
  std::ranges::sort(letters);
  return letters;
}

}  // namespace

bool qvIsRightToLeft(char16_t c) {
  // The gaps matter: 064B to 066C and 06D6 to 06F9 hold vowel signs and digits, which WayOf has to
  // tell apart from letters.
  return (c >= 0x05D0 && c <= 0x05F4) || (c >= 0x061B && c <= 0x064A) ||
         (c >= 0x066D && c <= 0x06D5 && c != 0x0670) || (c >= 0x06FA && c <= 0x07FF) ||
         (c >= 0xFB1D && c <= 0xFDFF) || (c >= 0xFE70 && c <= 0xFEFC);
}

std::u16string qvTurnLettersOfGlyph(std::u16string_view glyph) {
  std::u16string turned(glyph);
  // The signs behind the last letter are turned with it, so that they stay beside it. What stands
  // before the first letter or after those signs keeps its place.
  const auto last = std::find_if(turned.rbegin(), turned.rend(), qvIsRightToLeft).base();
  std::reverse(std::ranges::find_if(turned, qvIsRightToLeft),
               std::find_if_not(last, turned.end(), qvIsVowelSign));
  return turned;
}

std::u16string qvWithSeenBrackets(std::u16string line, int& typed_pairs) {
  if (!qvIsReadFromRight(line)) return line;
  const int pairs = CountTypedPairs(line);
  typed_pairs += pairs;
  // A line's own pairs decide; only when they come to zero does the sum of the lines before count.
  // So lines have to come in order, with the same counter.
  return (pairs != 0 ? pairs : typed_pairs) > 0 ? qvWithMirroredBrackets(std::move(line)) : line;
}

std::u16string qvWithMirroredBrackets(std::u16string line) {
  for (char16_t& character : line) {
    const std::size_t sign = brackets.find(character);
    if (sign != brackets.npos) character = brackets[sign ^ 1];
  }
  return line;
}

std::u16string qvInVisualOrder(std::u16string line, bool is_from_right) {
  const Way of_line = WayOfLine(line, is_from_right);
  return Turn(std::move(line), of_line);
}

std::u16string qvInReadingOrder(std::u16string line) {
  const Way of_line = WayOfShown(line);
  return Turn(std::move(line), of_line);
}

std::vector<std::size_t> qvFindVisualOrder(std::u16string_view line, bool is_from_right) {
  return FindOrder(line, WayOfLine(line, is_from_right));
}

std::vector<std::size_t> qvFindReadingOrder(std::u16string_view line) {
  return FindOrder(line, WayOfShown(line));
}

bool qvIsReadFromRight(std::u16string_view text) {
  // Numbers and neutral signs have no vote, and a tie goes to the right.
  const auto from_right = std::ranges::count(text, Way::Right, WayOf);
  return from_right > 0 && from_right >= std::ranges::count(text, Way::Left, WayOf);
}

bool qvIsShownFromRight(std::u16string_view line) {
  if (qvIsReadFromRight(line)) return true;
  constexpr std::u16string_view signs = u":;,\u060C\u061B";
  // A label from the right with its address is shown as "address :lebal", so the sign has a space
  // before it and a letter behind it. Starting at 1 keeps `sign - 1` valid. For an empty line the
  // limit wraps round to npos, which ends the loop at once.
  for (std::size_t sign = line.find_first_of(signs, 1); sign < line.size() - 1;
       sign = line.find_first_of(signs, sign + 1)) {
    if (IsSpace(line[sign - 1]) && qvIsRightToLeft(line[sign + 1])) return true;
  }
  return false;
}

bool qvHaveSameLetters(std::u16string_view shown, std::u16string_view typed) {
  return LettersOf(shown) == LettersOf(typed);
}
