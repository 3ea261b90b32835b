#include "report/content/targets/filled_gaps.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <tuple>

#include "platform/page_work.h"

namespace {

using Letters = std::span<const qvDrawnGlyph* const>;

constexpr float widest_between_words = 0.6f;  // ems

// Letters without room for a sign between them.
struct Word {
  std::size_t first;
  std::size_t end;
  bool goes_on = false;  // in the line of the word before it, behind a gap
  bool is_near = false;  // no further than the next word of a text
  // Where a blank begins that its line begins with.
  std::optional<qvPointF> blank = {};
};

// Words that are read from the right end with it, and the next one was drawn at their left.
std::optional<qvPointF> FindBlankBefore(std::span<const qvDrawnGlyph> glyphs,
                                        const qvDrawnGlyph& letter) {
  if (&letter == &glyphs.front() || !(&letter)[-1].is_blank || letter.is_from_right)
    return std::nullopt;
  const qvGlyphPlace& blank = (&letter)[-1].place;
  const qvLineOffset off = qvOffsetInLine(blank.end, letter.place.start, blank.direction);
  constexpr float play = 0.1f;  // ems
  if (std::hypot(off.along, off.across) > play * letter.place.size) return std::nullopt;
  return blank.start;
}

std::vector<Word> FindWords(std::span<const qvDrawnGlyph> glyphs, Letters letters) {
  constexpr float narrowest_sign = 0.2f;  // ems
  std::vector<Word> words;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    if (i == 0) {
      words.push_back({0, 1, false, false, FindBlankBefore(glyphs, *letters[0])});
      continue;
    }
    const qvGlyphPlace &last = letters[i - 1]->place, &next = letters[i]->place;
    const qvLineOffset room = qvOffsetInLine(last.end, next.start, last.direction);
    const float least = narrowest_sign * last.em;
    if (std::fabs(room.along) <= least && std::fabs(room.across) < last.size) {
      words.back().end = i + 1;
      continue;
    }
    const bool goes_on = room.along > least && qvGoesOnInLine(last, next);
    words.push_back({i, i + 1, goes_on, goes_on && room.along <= widest_between_words * last.em});
    if (!goes_on) words.back().blank = FindBlankBefore(glyphs, *letters[i]);
  }
  return words;
}

// The gaps of a page, by the lines in which they are.
class Gaps {
 public:
  Gaps(Letters letters, const std::vector<Word>& words) : letters_(letters), words_(words) {
    for (std::size_t i = 0; i < words.size(); ++i) {
      const qvGlyphPlace& place = letters[words[i].first]->place;
      if (words[i].goes_on)
        by_place_.emplace(KeyOf(place, letters[words[i].first - 1]->place.end), i);
      else if (words[i].blank)
        line_starts_.emplace(KeyOf(place, *words[i].blank), i);
    }
  }

  // The word behind the narrowest gap that was there already and has room for this word.
  std::optional<std::size_t> FindAround(std::size_t word) const {
    constexpr int most = 32;  // words before it in the line
    const qvGlyphPlace& first = letters_[words_[word].first]->place;
    const auto [angle, own_band, along] = KeyOf(first, first.start);
    std::optional<std::size_t> found;
    for (const int band : {own_band - 1, own_band, own_band + 1}) {
      auto at = by_place_.upper_bound(Key{angle, band, along + play * first.em});
      for (int i = 0; i < most && at != by_place_.begin(); ++i) {
        const auto& [key, behind] = *--at;
        if (std::get<0>(key) != angle || std::get<1>(key) != band) break;
        if (behind >= word || !HasRoom(behind, word)) continue;
        if (!found || RoomBefore(behind) < RoomBefore(*found)) found = behind;
        break;
      }
    }
    return found;
  }

  // The same where the gaps are in the line that was drawn right behind its own: the signs come
  // first where their font lacks the letters.
  std::optional<std::size_t> FindInNextLine(std::size_t word) const {
    constexpr std::size_t most = 64;  // words of both lines
    const std::size_t end = std::min(words_.size(), word + most);
    std::size_t behind = word + 1;
    while (behind < end && words_[behind].goes_on)
      ++behind;
    for (++behind; behind < end && words_[behind].goes_on; ++behind) {
      if (letters_[words_[behind].first]->is_from_right && HasRoom(behind, word)) return behind;
    }
    return std::nullopt;
  }

  // The first word of a line that was there already and begins with a blank, where this one ends.
  std::optional<std::size_t> FindLineBehind(std::size_t word) const {
    const qvGlyphPlace& last = letters_[words_[word].end - 1]->place;
    const auto [angle, own_band, along] = KeyOf(last, last.end);
    for (const int band : {own_band - 1, own_band, own_band + 1}) {
      const auto at = line_starts_.lower_bound(Key{angle, band, along - play * last.em});
      if (at == line_starts_.end() || at->first > Key{angle, band, along + play * last.em} ||
          at->second >= word)
        continue;
      const qvLineOffset off = qvOffsetInLine(last.end, *words_[at->second].blank, last.direction);
      if (std::fabs(off.across) < play * last.size) return at->second;
    }
    return std::nullopt;
  }

 private:
  using Key = std::tuple<int, int, float>;  // angle, band, along
  using ByPlace = std::multimap<Key, std::size_t>;
  static constexpr float play = 0.1f;  // ems

  static Key KeyOf(const qvGlyphPlace& place, qvPointF point) {
    constexpr float height_of_band = 20, steps_of_angle = 100;
    const qvLineOffset spot = qvOffsetInLine({}, point, place.direction);
    const float angle = std::atan2(place.direction.y, place.direction.x);
    return {static_cast<int>(std::lround(angle * steps_of_angle)),
            static_cast<int>(std::floor(std::clamp(spot.across / height_of_band, -1e9f, 1e9f))),
            spot.along};
  }
  float RoomBefore(std::size_t word) const {
    const qvGlyphPlace& last = letters_[words_[word].first - 1]->place;
    return qvOffsetInLine(last.end, letters_[words_[word].first]->place.start, last.direction)
        .along;
  }
  bool HasRoom(std::size_t behind, std::size_t word) const {
    const qvGlyphPlace& before = letters_[words_[behind].first - 1]->place;
    const qvGlyphPlace& next = letters_[words_[behind].first]->place;
    const qvGlyphPlace& first = letters_[words_[word].first]->place;
    const qvGlyphPlace& last = letters_[words_[word].end - 1]->place;
    const qvPointF way = before.direction;
    const float most = play * before.em;
    return std::fabs(qvOffsetInLine(before.end, first.start, way).across) < play * before.size &&
           qvOffsetInLine(before.end, first.start, way).along > -most &&
           qvOffsetInLine(last.end, next.start, way).along > -most &&
           std::max(first.size, before.size) < 2 * std::min(first.size, before.size);
  }

  Letters letters_;
  const std::vector<Word>& words_;
  ByPlace by_place_;
  ByPlace line_starts_;
};

// The cells of a table have room beside them, and belong to their columns.
bool IsFull(Letters letters, const qvFilledGap& gap) {
  const qvGlyphPlace* last = gap.begins_line ? nullptr : &letters[gap.behind - 1]->place;
  const auto is_near = [&](std::size_t next) {
    return !last || qvOffsetInLine(last->end, letters[next]->place.start, last->direction).along <=
                        widest_between_words * last->em;
  };
  for (const auto& [first, end] : gap.words) {
    if (!is_near(first)) return false;
    last = &letters[end - 1]->place;
  }
  return is_near(gap.behind);
}

}  // namespace

std::vector<qvFilledGap> qvFindFilledGaps(std::span<const qvDrawnGlyph> glyphs, Letters letters) {
  constexpr std::size_t texts_between_looks = 256;
  const std::vector<Word> words = FindWords(glyphs, letters);
  const Gaps gaps(letters, words);
  std::map<std::size_t, std::vector<std::size_t>> found;  // words, by the word behind their gap
  std::size_t texts = 0;
  for (std::size_t first = 0, end = 0; first < words.size(); first = end) {
    for (end = first + 1; end < words.size() && words[end].is_near;)
      ++end;
    if (++texts % texts_between_looks == 0 && qvPageWork::IsOver()) break;
    // Words of a text that lies over another one may meet gaps by chance, but not all of them.
    std::vector<std::size_t> behind;
    const auto find_all = [&](auto find) {
      behind.clear();
      for (std::size_t word = first; word < end; ++word) {
        const std::optional<std::size_t> gap = find(word);
        if (!gap) break;
        behind.push_back(*gap);
      }
    };
    find_all([&](std::size_t word) { return gaps.FindInNextLine(word); });
    if (behind.size() < end - first)
      find_all([&](std::size_t word) { return gaps.FindAround(word); });
    if (behind.empty()) {
      if (const auto line = gaps.FindLineBehind(end - 1)) behind.assign(end - first, *line);
    }
    for (std::size_t word = first; behind.size() == end - first && word < end; ++word)
      found[behind[word - first]].push_back(word);
  }
  std::vector<qvFilledGap> filled;
  for (auto& [behind, fillers] : found) {
    const qvPointF way = letters[words[behind].first]->place.direction;
    std::ranges::stable_sort(fillers, {}, [&](std::size_t word) {
      return qvOffsetInLine({}, letters[words[word].first]->place.start, way).along;
    });
    qvFilledGap gap{words[behind].first, !words[behind].goes_on, {}};
    for (const std::size_t word : fillers)
      gap.words.emplace_back(words[word].first, words[word].end);
    if (IsFull(letters, gap)) filled.push_back(std::move(gap));
  }
  return filled;
}
