/*
 * Finds runs whose text is already said at the same place by another run. Runs are first put
 * together to lines, and these are compared from the most to the least trustworthy: visible before
 * unseen, long before short, late before early. A line that isn't a repeat goes into hashed
 * squares of the page, where the following ones look for their letters. Unseen lines have a
 * second, looser test by words, which is made against visible lines only. qvFindOverlaps is a
 * cheaper look at boxes alone, to be made beforehand.
 */
#include "report/content/targets/repeated_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <unordered_map>

#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"

namespace {

// How far a shadow may lie from its word, in ems. Two thin letters may stand closer than that.
float ReachOfShadow(std::size_t letter_count) {
  return letter_count > 2 ? 0.35f : 0.12f;
}

}  // namespace

// Goes through the boxes from the top down and compares each with those that begin before its end.
std::vector<bool> qvFindOverlaps(std::span<const qvRectF> boxes) {
  std::vector<std::size_t> order(boxes.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  std::ranges::sort(order, {}, [&](std::size_t number) { return boxes[number].top; });
  std::vector<bool> has_other(boxes.size());
  // Many boxes at one height would take quadratic time. With 50 boxes there are 15,000 looks; when
  // they are used up, all boxes count as overlapping, which costs the caller more work but misses
  // none.
  std::size_t looks_left = 10'000 + 100 * boxes.size();
  for (std::size_t at = 0; at < order.size(); ++at) {
    // Lines may touch their neighbours.
    const qvRectF& box = boxes[order[at]];
    // A box from 0 to 300 ends at 200 here, so a next line that begins at 200 or below it doesn't
    // count.
    const float bottom = box.bottom - box.Height() / 3;
    for (std::size_t next = at + 1; next < order.size(); ++next) {
      const qvRectF& other = boxes[order[next]];
      // They are sorted by their tops, so none of the following ones can begin higher.
      if (other.top >= bottom) break;
      if (--looks_left == 0) return std::vector<bool>(boxes.size(), true);
      if (other.left < box.right && other.right > box.left)
        has_other[order[at]] = has_other[order[next]] = true;
    }
  }
  return has_other;
}

// Letters or words, by where they begin.
class qvRepeatedText::Spots {
 public:
  // Keeps only the starts. Text and size are found again through the key alone.
  void Add(Letters letters) {
    for (const Letter& letter : letters) {
      const Squares squares(letter.size);
      squares_[squares.KeyOf(letter, squares.Of(letter.start.x), squares.Of(letter.start.y))]
          .push_back(letter.start);
    }
  }

  // Takes each equal one that lies within so many ems from where this one would be, until one is
  // the right one.
  template <class IsRight>
  bool HasNear(const Letter& letter, qvPointF shift, float ems, IsRight is_right) const {
    const qvPointF spot{letter.start.x + shift.x, letter.start.y + shift.y};
    const float reach = ems * letter.size;
    const Squares squares(letter.size);
    // The circle may reach into neighbouring squares, so all that it can touch are looked up. With
    // a reach of one em or less these are at most three in each direction.
    for (std::int64_t x = squares.Of(spot.x - reach); x <= squares.Of(spot.x + reach); ++x) {
      for (std::int64_t y = squares.Of(spot.y - reach); y <= squares.Of(spot.y + reach); ++y) {
        const auto found = squares_.find(squares.KeyOf(letter, x, y));
        if (found == squares_.end()) continue;
        for (const qvPointF& place : found->second) {
          // The square says only that a place may be near, so the distance is measured before the
          // caller is asked.
          if (std::hypot(place.x - spot.x, place.y - spot.y) <= reach && is_right(place))
            return true;
        }
      }
    }
    return false;
  }

 private:
  // At least an em wide, and the same for letters of nearly the same size.
  struct Squares {
    // Size 240 gives squares of 256. The hundredth on top lets 255 and 256 both come to 512, where
    // they would otherwise part and not find each other.
    explicit Squares(float size) : scale(std::ilogb(std::max(size, 1.0f) * 1.01f) + 1) {}
    std::int64_t Of(float place) const {
      return static_cast<std::int64_t>(std::floor(std::ldexp(place, -scale)));
    }
    std::size_t KeyOf(const Letter& letter, std::int64_t x, std::int64_t y) const {
      // The scale is part of the key, because the same numbers mean another place in squares of
      // another width.
      const std::int64_t square = (x << 32) + (y << 8) + scale;
      return letter.text ^ static_cast<std::size_t>(square) * 0x9E3779B97F4A7C15;
    }
    int scale;
  };

  std::unordered_map<std::size_t, std::vector<qvPointF>> squares_;
};

// The letter belongs to the run that StartRun opened last, so that call has to come first.
void qvRepeatedText::AddLetter(std::u16string_view text, qvPointF start, qvPointF end, float size) {
  letters_.push_back({std::hash<std::u16string_view>()(text), start, end, size});
}

void qvRepeatedText::AddLetters(const qvContentText& text, TextRenderMode mode) {
  qvGlyphPlaces places;
  // Whether the run has an extent doesn't matter here: letters that are mere points are compared
  // by their starts as well.
  places.Begin(text, mode);
  for (std::size_t i = 0; i < text.codes.size(); ++i) {
    if (text.codes[i].blank) continue;
    const qvGlyphPlace place = places.Of(text, i);
    AddLetter(qvTextOfCode(text.font, text.codes[i].code), place.start, place.end, place.size);
  }
}

std::vector<bool> qvRepeatedText::Find() const {
  std::vector<bool> is_repeat(runs_.size());
  std::vector<Line> lines = FindLines(is_repeat);
  // Copies may be cut in other places, so the longest ones stay.
  std::ranges::reverse(lines);
  std::ranges::stable_sort(lines, std::greater(), [](const Line& line) {
    return std::pair(line.is_visible, line.letters.size());
  });
  // After sorting, the first and the last line tell whether there are both visible and unseen
  // ones. Otherwise the words aren't needed and the work is saved.
  const bool needs_words = !lines.empty() && lines.front().is_visible && !lines.back().is_visible;
  Spots letters, words, places;
  for (const Line& line : lines) {
    const std::vector<Letter> own_words =
        needs_words ? JoinWords(line.letters) : std::vector<Letter>();
    // Only lines that stay are in these collections, so a repeat is never dropped for the sake of
    // another that is dropped itself.
    if (HasLetters(letters, line.letters) ||
        (!line.is_visible && HasWords(words, own_words) && AreCovered(places, own_words))) {
      for (const std::size_t run : line.runs)
        is_repeat[run] = true;
      continue;
    }
    letters.Add(line.letters);
    // Unseen lines add their letters but no words: the looser test must not let one unseen text
    // remove another.
    if (!needs_words || !line.is_visible) continue;
    words.Add(own_words);
    places.Add(WithoutTexts(line.letters));
  }
  return is_repeat;
}

qvRepeatedText::Letters qvRepeatedText::LettersOf(std::size_t run) const {
  const std::size_t first = runs_[run].first_letter;
  // A run ends where the next one begins, and the last one with the letters.
  const std::size_t end = run + 1 < runs_.size() ? runs_[run + 1].first_letter : letters_.size();
  return Letters(letters_).subspan(first, end - first);
}

// Some makers set each run again before the next one.
std::vector<qvRepeatedText::Line> qvRepeatedText::FindLines(std::vector<bool>& is_repeat) const {
  // Looks only at the line before, so copies that are drawn later are left to Find. A run without
  // letters is skipped and neither marked nor ends a line.
  std::vector<Line> lines;
  for (std::size_t run = 0; run < runs_.size(); ++run) {
    const Letters letters = LettersOf(run);
    if (letters.empty()) continue;
    const bool is_visible = runs_[run].is_visible;
    Line* const last =
        !lines.empty() && lines.back().is_visible == is_visible ? &lines.back() : nullptr;
    if (last && IsSameRun(LettersOf(last->runs.back()), letters)) {
      // The later copy takes the place of the earlier one, which is marked. The line keeps the
      // letters of the first copy, or they would be counted twice. A third copy is compared with
      // the second.
      is_repeat[std::exchange(last->runs.back(), run)] = true;
    } else if (last && GoesOn(last->letters.back(), letters.front())) {
      last->runs.push_back(run);
      last->letters.insert(last->letters.end(), letters.begin(), letters.end());
    } else {
      lines.push_back({{run}, {letters.begin(), letters.end()}, is_visible});
    }
  }
  return lines;
}

// Runs with different numbers of letters aren't equal. Each letter is measured on its own, without
// a common shift.
bool qvRepeatedText::IsSameRun(Letters a, Letters b) {
  return std::ranges::equal(a, b, [&](const Letter& first, const Letter& second) {
    return first.text == second.text &&
           std::hypot(first.start.x - second.start.x, first.start.y - second.start.y) <=
               ReachOfShadow(a.size()) * first.size;
  });
}

bool qvRepeatedText::GoesOn(const Letter& last, const Letter& next) {
  const qvPointF way{last.end.x - last.start.x, last.end.y - last.start.y};
  const qvPointF step{next.start.x - last.start.x, next.start.y - last.start.y};
  // The next letter has to lie ahead and begin less than its neighbour's size from that one's end.
  // After a letter without width the product is 0, and a new line begins.
  return way.x * step.x + way.y * step.y > 0 &&
         std::hypot(next.start.x - last.end.x, next.start.y - last.end.y) < last.size;
}

// All of them, as far from theirs as the first one.
bool qvRepeatedText::HasLetters(const Spots& spots, Letters letters) {
  constexpr float play = 0.08f;  // ems
  const Letter& first = letters.front();
  return spots.HasNear(first, {}, ReachOfShadow(letters.size()), [&](qvPointF place) {
    const qvPointF shift{place.x - first.start.x, place.y - first.start.y};
    return std::ranges::all_of(letters, [&](const Letter& letter) {
      return spots.HasNear(letter, shift, play, [](qvPointF) { return true; });
    });
  });
}

// Most of them, since who recognises words makes mistakes.
bool qvRepeatedText::HasWords(const Spots& spots, Letters words) {
  const auto found = std::ranges::count_if(words, [&](const Letter& word) {
    return spots.HasNear(word, {}, 1, [](qvPointF) { return true; });
  });
  // Two of three words are enough, as 6 >= 6, but three of five aren't, as 9 < 10. No words at all
  // count as not found.
  return !words.empty() && 3 * found >= 2 * std::ssize(words);
}

// A single word may be on the picture alone, where others of its line were set anew.
bool qvRepeatedText::AreCovered(const Spots& places, Letters words) {
  // Every word needs some visible letter that begins within an em of its middle, whatever it says.
  // One word without any keeps the whole line, even if the others were found.
  return std::ranges::all_of(words, [&](const Letter& word) {
    const qvPointF to_middle{(word.end.x - word.start.x) / 2, (word.end.y - word.start.y) / 2};
    // The text 0 matches what WithoutTexts has left in these spots.
    return places.HasNear({0, word.start, word.end, word.size}, to_middle, 1,
                          [](qvPointF) { return true; });
  });
}

// Works on its own copy, so the letters of the line keep their texts.
std::vector<qvRepeatedText::Letter> qvRepeatedText::WithoutTexts(std::vector<Letter> letters) {
  for (Letter& letter : letters)
    letter.text = 0;
  return letters;
}

std::vector<qvRepeatedText::Letter> qvRepeatedText::JoinWords(Letters letters) {
  std::vector<Letter> words;
  for (const Letter& letter : letters) {
    // The distance counts in any direction, so a jump back begins a new word as well.
    const bool is_first =
        words.empty() || qvIsBlankGap(std::hypot(letter.start.x - words.back().end.x,
                                                 letter.start.y - words.back().end.y),
                                      letter.size);
    if (is_first) {
      words.push_back(letter);
    } else {
      // The order of the letters goes into the hash, so the same letters in another order make
      // another word. Start and size stay those of the first letter. Both sides of a comparison
      // have to be joined here to be equal.
      words.back().text = words.back().text * 31 + letter.text;
      words.back().end = letter.end;
    }
  }
  return words;
}
