#include "report/text/layout/visual_order.h"

#include <algorithm>
#include <numeric>

#include "platform/text.h"

namespace {

// ---- Joining ----

// The forms of a letter follow each other: alone, last, first, in the middle. Letters with two
// never join the next one.
struct Letters {
  char16_t first;
  char16_t last;
  char16_t forms;
  int count;
};
constexpr Letters arabic[] = {
    {0x0622, 0x0625, 0xFE81, 2}, {0x0626, 0x0626, 0xFE89, 4}, {0x0627, 0x0627, 0xFE8D, 2},
    {0x0628, 0x0628, 0xFE8F, 4}, {0x0629, 0x0629, 0xFE93, 2}, {0x062A, 0x062E, 0xFE95, 4},
    {0x062F, 0x0632, 0xFEA9, 2}, {0x0633, 0x063A, 0xFEB1, 4}, {0x0641, 0x0647, 0xFED1, 4},
    {0x0648, 0x0649, 0xFEED, 2}, {0x064A, 0x064A, 0xFEF1, 4}, {0x067E, 0x067E, 0xFB56, 4},
    {0x0686, 0x0686, 0xFB7A, 4}, {0x0698, 0x0698, 0xFB8A, 2}, {0x06A9, 0x06A9, 0xFB8E, 4},
    {0x06AF, 0x06AF, 0xFB92, 4}, {0x06CC, 0x06CC, 0xFBFC, 4}};
constexpr char16_t lam = 0x0644;
constexpr std::u16string_view alefs = u"\u0622\u0623\u0625\u0627";  // each makes one sign with lam
constexpr char16_t lam_alef_forms = 0xFEF5;
constexpr char16_t joining_stroke = 0x0640;

const Letters* FindLetter(char16_t character) {
  const auto found = std::ranges::find_if(arabic, [&](const Letters& some) {
    return character >= some.first && character <= some.last;
  });
  return found == std::end(arabic) ? nullptr : found;
}

bool IsVowelSign(char16_t c) {
  return (c >= 0x0591 && c <= 0x05C7) || (c >= 0x064B && c <= 0x065F) || c == 0x0670;
}

// ---- Order ----

enum class Way : std::uint8_t { Neutral, Left, Right, Digit };

Way WayOf(char16_t c) {
  if (qvIsRightToLeft(c) || IsVowelSign(c)) return Way::Right;
  if (qvIsLatinOrArabicDigit(c)) return Way::Digit;
  return ToUpper(c) != ToLower(c) || (c >= 0x0900 && c < 0x2000) || c >= 0x2E80 ? Way::Left
                                                                                : Way::Neutral;
}

bool IsSignOfNumbers(char16_t c) {
  return std::u16string_view(u"%$#\u00A3\u00A5\u00B0\u2030\u20AA\u20AC").find(c) !=
         std::u16string_view::npos;
}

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
      before = ways[i] == Way::Left ? Way::Left : Way::Right;
      ++(before == Way::Left ? lefts : rights);
      continue;
    }
    const std::size_t sign = brackets.find(line[i]);
    if (sign == brackets.npos || brackets[sign] == u'<' || brackets[sign] == u'>') continue;
    if (sign % 2 == 0) {
      if (open.size() == deepest) return;
      open.push_back({i, lefts, rights, before});
      continue;
    }
    while (!open.empty() && line[open.back().at] != brackets[sign - 1])
      open.pop_back();
    if (open.empty()) continue;
    const Open pair = open.back();
    open.pop_back();
    const bool holds_left = lefts > pair.lefts, holds_right = rights > pair.rights;
    if (!holds_left && !holds_right) continue;
    const bool goes_with_line = of_line == Way::Left ? holds_left : holds_right;
    before = ways[pair.at] = ways[i] = goes_with_line ? of_line : pair.before;
  }
}

// Numbers behind letters from the left belong to those; a sign between two digits belongs to them,
// and so does that of a percentage or of money beside one.
std::vector<Way> FindWays(std::u16string_view line, Way of_line) {
  std::vector<Way> ways;
  Way last_letter = of_line;
  for (std::size_t i = 0; i < line.size(); ++i) {
    Way way = WayOf(line[i]);
    const bool follows = i > 0 && WayOf(line[i - 1]) == Way::Digit;
    const bool leads = i + 1 < line.size() && WayOf(line[i + 1]) == Way::Digit;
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
  turn([&](Way way) { return of_line == Way::Right ? way != Way::Right : way == Way::Digit; });
  turn([&](Way way) { return of_line == Way::Right || way != Way::Left; });
}

std::u16string Turn(std::u16string line, Way of_line) {
  const std::vector<Way> ways = FindWays(line, of_line);
  for (std::size_t i = 0; i < line.size(); ++i) {
    const std::size_t bracket = ways[i] == Way::Right ? brackets.find(line[i]) : brackets.npos;
    if (bracket != brackets.npos) line[i] = brackets[bracket ^ 1];
  }
  TurnRuns(line, ways, of_line);
  return line;
}

std::vector<std::size_t> FindOrder(std::u16string_view line, Way of_line) {
  std::vector<std::size_t> order(line.size());
  std::iota(order.begin(), order.end(), 0);
  TurnRuns(order, FindWays(line, of_line), of_line);
  return order;
}

Way WayOfShown(std::u16string_view line) {
  return qvIsReadFromRight(line) ? Way::Right : Way::Left;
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

}  // namespace

bool qvIsRightToLeft(char16_t c) {
  return (c >= 0x05D0 && c <= 0x05F4) || (c >= 0x061B && c <= 0x064A) ||
         (c >= 0x066D && c <= 0x06D5 && c != 0x0670) || (c >= 0x06FA && c <= 0x07FF) ||
         (c >= 0xFB1D && c <= 0xFDFF) || (c >= 0xFE70 && c <= 0xFEFC);
}

std::u16string qvJoinArabic(std::u16string_view text, char16_t filler) {
  std::u16string joined;
  bool is_joined = false;  // to the letter before
  for (std::size_t i = 0; i < text.size(); ++i) {
    const Letters* const letter = FindLetter(text[i]);
    if (!letter) {
      joined += text[i];
      if (!IsVowelSign(text[i])) is_joined = text[i] == joining_stroke;
      continue;
    }
    const auto next = std::find_if_not(text.begin() + i + 1, text.end(), IsVowelSign);
    const std::size_t alef =
        text[i] == lam && i + 1 < text.size() ? alefs.find(text[i + 1]) : alefs.npos;
    const bool joins_next = alef == alefs.npos && letter->count == 4 && next != text.end() &&
                            (FindLetter(*next) || *next == joining_stroke);
    const std::size_t forms = alef == alefs.npos
                                  ? letter->forms + (text[i] - letter->first) * letter->count
                                  : lam_alef_forms + 2 * alef;
    joined += static_cast<char16_t>(forms + is_joined + 2 * joins_next);
    is_joined = joins_next;
    if (alef != alefs.npos && filler) joined += filler;
    i += alef != alefs.npos;
  }
  return joined;
}

std::u16string qvJoinSeenArabic(std::u16string_view line, char16_t filler) {
  std::u16string joined = qvJoinArabic(std::u16string(line.rbegin(), line.rend()), filler);
  std::ranges::reverse(joined);
  for (std::size_t at = 0; at + 1 < joined.size(); ++at) {
    if (joined[at] == filler) std::swap(joined[at], joined[at + 1]), ++at;
  }
  return joined;
}

bool qvHasLettersToJoin(std::u16string_view text) {
  return std::ranges::any_of(text, FindLetter);
}

std::u16string qvSpellArabic(std::u16string_view joined) {
  std::u16string text;
  for (const char16_t form : joined) {
    const auto letters = std::ranges::find_if(arabic, [&](const Letters& some) {
      return form >= some.forms && form < some.forms + (some.last - some.first + 1) * some.count;
    });
    if (form >= lam_alef_forms && form < lam_alef_forms + 2 * alefs.size())
      (text += lam) += alefs[(form - lam_alef_forms) / 2];
    else if (letters != std::end(arabic))
      text += static_cast<char16_t>(letters->first + (form - letters->forms) / letters->count);
    else
      text += form;
  }
  return text;
}

std::u16string qvTurnLettersOfGlyph(std::u16string_view glyph) {
  std::u16string turned(glyph);
  const auto last = std::find_if(turned.rbegin(), turned.rend(), qvIsRightToLeft).base();
  std::reverse(std::ranges::find_if(turned, qvIsRightToLeft),
               std::find_if_not(last, turned.end(), IsVowelSign));
  return turned;
}

std::u16string qvWithSeenBrackets(std::u16string line, int& typed_pairs) {
  if (!qvIsReadFromRight(line)) return line;
  const int pairs = CountTypedPairs(line);
  typed_pairs += pairs;
  if ((pairs != 0 ? pairs : typed_pairs) <= 0) return line;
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
  const auto from_right = std::ranges::count(text, Way::Right, WayOf);
  return from_right > 0 && from_right >= std::ranges::count(text, Way::Left, WayOf);
}
