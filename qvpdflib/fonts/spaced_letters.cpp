#include "fonts/spaced_letters.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string_view>

#include "platform/text.h"

namespace {

// All in ems.
constexpr float most_in_plain_words = 0.05f;
constexpr float widest = 0.5f;
constexpr float play = 0.1f;  // between the gaps of one word
constexpr float narrowest_blank = 0.2f;

bool IsLetter(char16_t c) {
  return ToUpper(c) != ToLower(c) || (c >= 0x0590 && c < 0x2000) || c >= 0x2E80;
}

// Formulas are set with room around their signs, which does part them.
bool StandsInWords(char16_t c) {
  constexpr std::u16string_view signs = u".,:;'\u2019-\u2013&()/!?";
  return IsLetter(c) || qvIsAsciiDigit(c) || signs.find(c) != signs.npos;
}

bool MayBeSpacing(const qvLetterGap& gap) {
  return !gap.holds_blank && gap.room > most_in_plain_words && gap.room <= widest &&
         StandsInWords(gap.before) && StandsInWords(gap.behind);
}

// Neighbouring gaps that may all set letters apart.
struct Stretch {
  std::size_t first;
  std::size_t end;
  float spacing;  // the narrowest one

  bool Holds(const qvLetterGap& gap) const { return gap.room <= spacing + play; }
};

// Words of a single letter stand apart like all others, so wide gaps need more letters to be
// believed.
bool IsWordByItself(const Stretch& stretch, std::span<const qvLetterGap> line) {
  int letters = 0, digits = 0;
  for (const qvLetterGap& gap : line.subspan(stretch.first, stretch.end - stretch.first)) {
    if (!stretch.Holds(gap)) continue;
    letters += IsLetter(gap.before) && IsLetter(gap.behind);
    digits += qvIsAsciiDigit(gap.before) && qvIsAsciiDigit(gap.behind);
  }
  return stretch.spacing < narrowest_blank ? letters + digits >= 2
                                           : letters >= 3 && stretch.spacing < 0.4f;
}

std::vector<Stretch> FindStretches(std::span<const qvLetterGap> line) {
  const auto is_in_plain_word = [&](std::size_t gap) {  // also before the first one
    return gap < line.size() && !line[gap].holds_blank && line[gap].room <= most_in_plain_words;
  };
  std::vector<Stretch> stretches;
  for (std::size_t at = 0; at < line.size(); ++at) {
    if (!MayBeSpacing(line[at])) continue;
    Stretch stretch{at, at, line[at].room};
    for (; stretch.end < line.size() && MayBeSpacing(line[stretch.end]); ++stretch.end)
      stretch.spacing = std::min(stretch.spacing, line[stretch.end].room);
    at = stretch.end;
    // What parts it from a plain word beside it must be wider.
    const bool is_apart =
        !(is_in_plain_word(stretch.first - 1) && stretch.Holds(line[stretch.first])) &&
        !(is_in_plain_word(stretch.end) && stretch.Holds(line[stretch.end - 1]));
    if (is_apart) stretches.push_back(stretch);
  }
  return stretches;
}

}  // namespace

std::vector<bool> qvFindSpacedLetters(std::span<const qvLetterGap> line) {
  const std::vector<Stretch> stretches = FindStretches(line);
  std::vector<float> spacings_of_words;
  for (const Stretch& stretch : stretches) {
    if (IsWordByItself(stretch, line)) spacings_of_words.push_back(stretch.spacing);
  }
  std::ranges::sort(spacings_of_words);
  std::vector<bool> found(line.size());
  for (const Stretch& stretch : stretches) {
    // A short word is set like its neighbours.
    const auto is_like = [&](float spacing) {
      return std::fabs(spacing - stretch.spacing) < play / 2;
    };
    const auto wider = std::ranges::lower_bound(spacings_of_words, stretch.spacing);
    const bool is_word = (wider != spacings_of_words.end() && is_like(*wider)) ||
                         (wider != spacings_of_words.begin() && is_like(*std::prev(wider)));
    for (std::size_t i = stretch.first; is_word && i < stretch.end; ++i)
      found[i] = stretch.Holds(line[i]);
  }
  return found;
}

float qvTighteningOf(std::span<const qvLetterGap> line) {
  std::vector<float> rooms;
  for (const qvLetterGap& gap : line) {
    if (!gap.holds_blank) rooms.push_back(gap.room);
  }
  if (rooms.size() < 3) return 0;
  const auto wide = rooms.begin() + std::ssize(rooms) * 2 / 3;
  std::ranges::nth_element(rooms, wide);
  return std::clamp(-*wide, 0.0f, qvMostTightening);
}
