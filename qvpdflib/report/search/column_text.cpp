/*
 * Finds words that a page shows together but its text holds in pieces: across the end of a line
 * that goes on elsewhere, across two pages, or as single letters set far apart. The constructor
 * first links lines to the nearest one below, judged by where they lie, and the searches rely on
 * these links. Within a page, the end of a line is joined with the starts of those below it and
 * searched, and the matches are led back to units of the page's text. Lines are known by their
 * index, which follows the order of the text.
 */
#include "report/search/column_text.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <set>
#include <span>
#include <tuple>

#include "platform/text.h"
#include "report/search/search_text.h"
#include "report/text/layout/visual_order.h"

namespace {

// Where a line lies among those of its direction.
struct LinePlace {
  int angle;  // degrees
  float across;
  // Never greater than the end, even where the last glyph lies before the first one.
  float start;
  float end;
};

// Files may say anything, and what isn't a number has no order.
float NumberOr0(float value) {
  // A NaN among the keys would break the order that sorting depends on. Infinity becomes 0 as
  // well.
  return std::isfinite(value) ? value : 0;
}

LinePlace PlaceOf(const qvColumnLine& line) {
  const qvPointF way = line.first_glyph.direction;
  const qvLineOffset start = qvOffsetInLine({}, line.first_glyph.start, way);
  const float along = NumberOr0(start.along);
  const float end = NumberOr0(qvOffsetInLine({}, line.last_glyph.end, way).along);
  // Whole degrees let lines that lean by 0.2 and by -0.3 count as one direction.
  const float angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>;
  return {static_cast<int>(std::lround(NumberOr0(angle))), NumberOr0(start.across),
          std::min(along, end), std::max(along, end)};
}

// Does the end of the line stand for a blank there, or only for a place within a word?
bool PartsWords(std::u16string_view text, std::size_t first, std::size_t end,
                std::u16string_view wanted) {
  // Equal counts mean that no wanted blank fell on the end of the line. "foot" above "ball" parts
  // the word "football", but for "foot ball" the end of the line stands for the blank.
  return std::ranges::count_if(text.substr(first, end - first), IsSpace) ==
         std::ranges::count(wanted, u' ');
}

// What the end of the left text begins and the start of the right one ends.
std::vector<std::pair<qvColumnText::Range, qvColumnText::Range>> FindOverBreak(
    std::u16string_view left, std::u16string_view right, std::u16string_view wanted,
    bool case_sensitive, bool may_part_words) {
  std::u16string joined(left);
  joined += static_cast<char16_t>(qvSearchBreak::Line);
  joined += right;
  std::vector<std::pair<qvColumnText::Range, qvColumnText::Range>> found;
  for (const auto& [first, end] : qvFindInSearchText(joined, wanted, case_sensitive)) {
    // A match needs a unit on both sides of the break. With 10 units at the left, one from 7 to 15
    // gives 7 to 10 there and 0 to 4 at the right.
    const bool is_over_break = first < left.size() && end > left.size() + 1;
    if (is_over_break && (may_part_words || !PartsWords(joined, first, end, wanted)))
      found.push_back({{first, left.size()}, {0, end - left.size() - 1}});
  }
  return found;
}

}  // namespace

qvColumnText::qvColumnText(std::u16string_view text, std::vector<qvColumnLine> lines)
    : text_(text), lines_(std::move(lines)) {
  FindLinesBelow();
}

// The nearest one that has a part of its width there.
void qvColumnText::FindLinesBelow() {
  constexpr float least_step = 0.5f, widest_step = 2.5f;  // in sizes of the letters
  constexpr std::size_t most = 64;                        // where a page heaps its lines
  std::vector<std::pair<LinePlace, std::size_t>> places;
  for (std::size_t i = 0; i < lines_.size(); ++i)
    places.emplace_back(PlaceOf(lines_[i]), i);
  // Lines of one direction now stand together from top to bottom, so the search below can stop at
  // the first one that is too far away.
  std::ranges::sort(places, {}, [](const auto& place) {
    return std::tuple(place.first.angle, place.first.across, place.first.start);
  });
  below_.resize(lines_.size());
  above_.resize(lines_.size());
  for (std::size_t i = 0; i < places.size(); ++i) {
    const auto& [place, line] = places[i];
    // For letters of size 200, the line below has to be 100 to 500 further across. Less is taken
    // for the same line, more for another block.
    const float size = lines_[line].first_glyph.size;
    for (std::size_t j = i + 1; j < std::min(places.size(), i + most); ++j) {
      const auto& [next, next_line] = places[j];
      const float step = next.across - place.across;
      if (next.angle != place.angle || step > widest_step * size) break;
      if (step < least_step * size || next.start >= place.end || next.end <= place.start) continue;
      // A link leads to a later place in the sorted order, so a walk along the links can't run in
      // a circle.
      below_[line] = next_line;
      // Several lines may have the same one below them. The last to write here wins, which is the
      // nearest, as the places come in order.
      above_[next_line] = line;
      break;
    }
  }
}

std::vector<qvColumnText::Ranges> qvColumnText::Find(std::u16string_view wanted,
                                                     bool case_sensitive) const {
  std::vector<Ranges> found;
  for (std::size_t line = 0; line < lines_.size(); ++line) {
    // MayHoldBreak also makes sure that there is a line below, which FindAcrossLineEnd takes for
    // granted.
    if (MayHoldBreak(line, wanted))
      FindAcrossLineEnd(line, Way::FromLeft, wanted, case_sensitive, found);
  }
  FindSpreadOut(wanted, case_sensitive, found);
  return found;
}

std::vector<qvColumnText::Ranges> qvColumnText::FindInTurnedLines(std::u16string_view typed,
                                                                  bool case_sensitive) const {
  std::vector<Ranges> found;
  // The first letter that isn't a blank. A match has to begin in the upper line, so lines without
  // this letter are passed over before the costly joining.
  const std::u16string_view first =
      typed.substr(std::min(typed.find_first_not_of(u' '), typed.size()), 1);
  for (std::size_t line = 0; line < lines_.size(); ++line) {
    if (!below_[line] || FindIgnoringCase(TextOf(line), first) == text_.npos) continue;
    if (!HasTurnedWords(line) && !HasTurnedWords(*below_[line])) continue;
    // The line doesn't tell from which side it is read, so both ways are tried. What both of them
    // find is dropped after sorting.
    FindAcrossLineEnd(line, Way::FromRight, typed, case_sensitive, found);
    FindAcrossLineEnd(line, Way::FromLeft, typed, case_sensitive, found);
  }
  std::ranges::sort(found);
  found.erase(std::ranges::unique(found).begin(), found.end());
  return found;
}

std::u16string_view qvColumnText::TextOf(std::size_t line) const {
  return text_.substr(lines_[line].first_unit, lines_[line].end_unit - lines_[line].first_unit);
}

// ---- Across the ends of lines ----

void qvColumnText::FindAcrossLineEnd(std::size_t line, Way way, std::u16string_view wanted,
                                     bool case_sensitive, std::vector<Ranges>& found) const {
  constexpr std::size_t parting = 2;  // a hyphen and the end of its line
  // The parts of a word may be put together where the text itself goes on with the lower line, or
  // where the upper one reads like a sentence. Otherwise "micro" in one cell and "phone" in the
  // next would make a word.
  const bool may_part_words = *below_[line] == line + 1 || IsProse(line);
  const Joint joint = JoinFrom(line, wanted.size() + parting, way);
  for (const auto& [first, end] : qvFindInSearchText(joint.text, wanted, case_sensitive)) {
    // The break is one unit, at break_at. If that is 5, a match has to begin at 4 or before and
    // end at 7 or behind, or it lies on one side. What begins in a lower line is found when that
    // line has its turn.
    if (first >= joint.break_at || end <= joint.break_at + 1) continue;
    if (may_part_words || !PartsWords(joint.text, first, end, wanted))
      found.push_back(RangesOf(joint, first, end));
  }
}

// A quick look, since a drawing may have 100,000 labels. What is next in the text is found in that.
bool qvColumnText::MayHoldBreak(std::size_t line, std::u16string_view wanted) const {
  if (!lines_[line].ends_in_column || !below_[line] || *below_[line] == line + 1) return false;
  const std::u16string_view upper = TextOf(line), lower = TextOf(*below_[line]);
  if (upper.empty() || lower.empty()) return false;
  const auto is_wanted = [&](char16_t letter) {
    return std::ranges::any_of(wanted, [&](char16_t c) { return ToLower(c) == ToLower(letter); });
  };
  // The last letter may be a hyphen that the wanted text doesn't have, so the one before it
  // counts, too: "foot-" above "ball" passes for "football" by its "t" and "b". Passing too much
  // does no harm, since the search itself decides.
  const bool may_be_hyphen = upper.size() > 1 && is_wanted(upper[upper.size() - 2]);
  return (is_wanted(upper.back()) || may_be_hyphen) && is_wanted(lower.front()) &&
         !HasTurnedWords(line) && !HasTurnedWords(*below_[line]);
}

bool qvColumnText::HasTurnedWords(std::size_t line) const {
  return std::ranges::any_of(TextOf(line), qvIsRightToLeft);
}

// Gives the line in the order in which it is searched, and for each unit its place in the page's
// text. Text and units must stay equally long, as matches are led back through them. The break is
// left at 0 for JoinFrom to set.
qvColumnText::Joint qvColumnText::ReadLine(std::size_t line, Way way) const {
  Joint read{std::u16string(TextOf(line)), {}};
  read.units.resize(read.text.size());
  std::iota(read.units.begin(), read.units.end(), lines_[line].first_unit);
  if (!HasTurnedWords(line) && way == Way::FromLeft) return read;
  // Turning brings it back to the order of typing. A Latin letter before it has it read from the
  // left.
  const std::size_t lent = way == Way::FromLeft ? 1 : 0;
  const std::u16string shown = std::u16string(lent, u'A') + read.text;
  read.text = qvInVisualOrder(shown, way == Way::FromRight).substr(lent);
  const std::vector<std::size_t> order = qvFindVisualOrder(shown, way == Way::FromRight);
  for (std::size_t i = 0; i < read.units.size(); ++i)
    read.units[i] = lines_[line].first_unit + order[i + lent] - lent;
  return read;
}

qvColumnText::Joint qvColumnText::JoinFrom(std::size_t line, std::size_t length, Way way) const {
  Joint joint = ReadLine(line, way);
  // A match that crosses the break can't reach further back than its own length, so the rest of a
  // long line is cut from the front, in text and units alike.
  const std::size_t left_out = joint.text.size() - std::min(joint.text.size(), length);
  joint.text.erase(0, left_out);
  joint.units.erase(joint.units.begin(), joint.units.begin() + std::ptrdiff_t(left_out));
  joint.break_at = joint.text.size();
  // Short lines below may let a match run over more than two, so lines are added until more than
  // `length` units stand behind break_at. A line that was cut short fills that up with its break,
  // so nothing is ever joined behind a cut.
  for (auto next = below_[line]; next && joint.text.size() <= joint.break_at + length;
       next = below_[*next]) {
    joint.text += static_cast<char16_t>(qvSearchBreak::Line);
    // The break comes from no place in the page's text. RangesOf parts the lines at this mark.
    joint.units.push_back(text_.npos);
    const auto [text, units, none] = ReadLine(*next, way);
    const std::size_t part = std::min(text.size(), length);
    joint.text.append(text, 0, part);
    joint.units.insert(joint.units.end(), units.data(), units.data() + part);
  }
  return joint;
}

qvColumnText::Ranges qvColumnText::RangesOf(const Joint& joint, std::size_t first,
                                            std::size_t end) const {
  std::vector<Ranges> lines(1);
  // Units 42, 41, 40, the mark, 57 and 58 become two lines, and in the end the ranges 40 to 43 and
  // 57 to 59. Sorting is needed because turned words have their units backwards.
  for (const std::size_t unit : std::span(joint.units).subspan(first, end - first)) {
    if (unit == text_.npos)
      lines.emplace_back();
    else
      lines.back().emplace_back(unit, unit + 1);
  }
  // As if they stood beside each other.
  if (qvIsReadFromRight(std::u16string_view(joint.text).substr(first, end - first)))
    std::ranges::reverse(lines);
  Ranges ranges;
  for (Ranges& line : lines) {
    std::ranges::sort(line);
    for (const Range& unit : line) {
      // The first unit of a line always opens a range, even if it follows directly on the line
      // before, so that a range never spans two lines. This also keeps back() from being asked of
      // an empty list.
      const bool goes_on = &unit != line.data() && ranges.back().second == unit.first;
      if (!goes_on) ranges.push_back(unit);
      ranges.back().second = unit.second;
    }
  }
  return ranges;
}

// The cells of a table stand below each other too, and each says something of its own.
bool qvColumnText::IsProse(std::size_t line) const {
  // Two blanks stand for about three words, which is more than most cells have.
  constexpr std::ptrdiff_t fewest_blanks = 2;
  return std::ranges::count_if(TextOf(line), IsSpace) >= fewest_blanks;
}

// Heads, feet and notes may stand between them: short, further away or in letters of another size.
std::vector<std::pair<qvColumnText::Range, qvColumnText::Range>> qvColumnText::FindAcross(
    const qvColumnText& next, std::u16string_view wanted, bool case_sensitive) const {
  constexpr std::size_t most_lines = 6;
  const auto is_same_size = [](const qvColumnLine& a, const qvColumnLine& b) {
    constexpr float play = 0.1f;
    // A tenth of the first size: letters of 200 go with those from 180 to 220.
    return std::fabs(a.first_glyph.size - b.first_glyph.size) <= play * a.first_glyph.size;
  };
  // A line that has prose of its own size next to it on the same page isn't where the column ends
  // or begins, so it is left out.
  const auto goes_on = [&](const qvColumnText& text, std::size_t line, const Neighbours& there) {
    return there[line] && text.IsProse(*there[line]) &&
           is_same_size(text.lines_[line], text.lines_[*there[line]]);
  };
  std::vector<std::pair<Range, Range>> found;
  // Taking the smaller number first keeps the subtraction from wrapping around on a page with
  // fewer than six lines.
  for (std::size_t i = lines_.size() - std::min(lines_.size(), most_lines); i < lines_.size();
       ++i) {
    if (goes_on(*this, i, below_)) continue;
    const bool is_from_right = qvIsReadFromRight(TextOf(i));
    for (std::size_t j = 0; j < std::min(next.lines_.size(), most_lines); ++j) {
      if (goes_on(next, j, next.above_) || !is_same_size(lines_[i], next.lines_[j])) continue;
      const std::u16string_view here = TextOf(i), there = next.TextOf(j);
      // Read from the right, the earlier line is the right half, so the lower one goes to the
      // left. The swap below makes `last` belong to this page again, before the starts of the two
      // lines are added.
      const auto halves = FindOverBreak(is_from_right ? there : here, is_from_right ? here : there,
                                        wanted, case_sensitive, IsProse(i));
      for (auto [last, first] : halves) {
        if (is_from_right) std::swap(last, first);
        const std::size_t start = lines_[i].first_unit, next_start = next.lines_[j].first_unit;
        found.push_back({{start + last.first, start + last.second},
                         {next_start + first.first, next_start + first.second}});
      }
    }
  }
  return found;
}

// ---- Letters far apart ----

// Digits so far apart are numbers of their own.
void qvColumnText::FindSpreadOut(std::u16string_view wanted, bool case_sensitive,
                                 std::vector<Ranges>& found) const {
  constexpr std::size_t shortest = 3;
  std::u16string letters(wanted);
  std::erase(letters, u' ');
  if (letters.size() < shortest || std::ranges::any_of(letters, qvIsAsciiDigit)) return;
  for (std::size_t line = 0; line < lines_.size(); ++line) {
    // The letters have to be the wanted word from end to end: "total" isn't found in a spread
    // "SUBTOTAL". Blanks in the wanted text don't matter, as they were taken out above.
    const std::size_t first = line, end = FindEndOfSpreadLetters(line);
    if (end == line) continue;
    // The loop goes on behind these letters, so that no run is read a second time from its middle.
    line = end - 1;
    Ranges ranges;
    std::u16string word;
    for (std::size_t i = first; i < end; ++i) {
      word += TextOf(i);
      ranges.emplace_back(lines_[i].first_unit, lines_[i].end_unit);
    }
    const bool is_wanted =
        case_sensitive ? word == letters : IsEqualIgnoringCase(std::u16string_view(word), letters);
    if (is_wanted && !IsRowOfCells(ranges.front().first, ranges.back().second))
      found.push_back(std::move(ranges));
  }
}

// Behind the last of the letters that begin there and are equally far from each other, so far that
// the text has them in columns; the line itself where that are none.
std::size_t qvColumnText::FindEndOfSpreadLetters(std::size_t line) const {
  constexpr float most_play = 0.25f;  // of the distance
  const auto follows = [&](std::size_t next) {
    return next < lines_.size() && TextOf(next).size() == 1 &&
           text_[lines_[next].first_unit - 1] == char16_t(qvSearchBreak::Column);
  };
  const auto distance = [&](std::size_t next) {
    const qvGlyphPlace& before = lines_[next - 1].first_glyph;
    return qvOffsetInLine(before.start, lines_[next].first_glyph.start, before.direction).along;
  };
  if (TextOf(line).size() != 1 || !follows(line + 1)) return line;
  const float usual = distance(line + 1);
  std::size_t end = line + 2;
  // Each distance is compared with the first one, not with the one before, so small differences
  // can't add up. If the first is 400, those from 300 to 500 go on. If it is negative, the run
  // ends after two letters.
  while (follows(end) && std::fabs(distance(end) - usual) <= most_play * usual)
    ++end;
  return end;
}

bool qvColumnText::IsRowOfCells(std::size_t first_unit, std::size_t end_unit) const {
  // Both searches need the lines in the order of the text, as the constructor was given them.
  const auto first = std::ranges::lower_bound(lines_, first_unit, {}, &qvColumnLine::first_unit);
  const auto end = std::ranges::lower_bound(lines_, end_unit, {}, &qvColumnLine::first_unit);
  if (end - first < 2) return false;
  const auto has_own_neighbours = [&](const Neighbours& neighbours) {
    std::set<std::size_t> own;
    for (auto line = first; line != end; ++line) {
      const auto& neighbour = neighbours[static_cast<std::size_t>(line - lines_.begin())];
      // A spread heading above a paragraph has the same line below all its letters, so the second
      // insert fails and it stays a word. Letters that head columns find a different line each.
      if (line->end_unit != line->first_unit + 1 || !neighbour || !own.insert(*neighbour).second)
        return false;
    }
    return true;
  };
  // One side is enough: the top row of a table has its cells below, the bottom row above.
  return has_own_neighbours(below_) || has_own_neighbours(above_);
}
