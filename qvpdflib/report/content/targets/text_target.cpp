/*
 * Gathers the glyphs of a page with their places, then makes text of them, in which words read
 * from the right are embedded. Drawing only fills the parallel lists drawn_ and glyphs_, by way of
 * TakeText and Add. ReadGlyphs goes through them in reading order and lets Read build text_, where
 * Separate puts in blanks and line ends. Several lists hold positions in text_, so
 * JoinSpacedLetters moves them all when it erases blanks. DropRepeatedText belongs between the
 * drawing and ReadGlyphs; Finish does what remains and leaves text_ empty.
 */
#include "report/content/targets/text_target.h"

#include <algorithm>
#include <cmath>

#include "fonts/glyph_gaps.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "report/content/targets/actual_words.h"
#include "report/content/targets/repeated_text.h"
#include "report/content/targets/upright_columns.h"
#include "report/content/targets/vowel_signs.h"
#include "report/text/layout/visual_order.h"

namespace {

// Hebrew and Arabic letters have no case, so the comparison finds Latin, Greek and the like.
// Punctuation ends nothing here; AppendTurningWords gives back what trails behind a word.
bool EndsRightToLeft(char16_t c) {
  const bool is_letter = ToUpper(c) != ToLower(c) || (c >= 0x2E80 && c < 0xFB00);
  return qvIsLatinOrArabicDigit(c) || is_letter || IsSpace(c);
}

// The glyph must not be empty because of front(); Add turns empty ones away before it asks.
bool IsBlank(std::u16string_view glyph) {
  return glyph == u" " || glyph == u"\u00A0" || glyph.front() == 0;
}

// Of signs beyond 16 bits, it is the first half.
char16_t WideSignOf(std::u16string_view glyph) {
  constexpr char16_t first_half = 0xD800, first_half_of_ideographs = 0xD840, first_private = 0xE000;
  const char16_t c = glyph.front();
  // A sign like U+20000 comes as the halves D840 DC00 and yields D840. A ligature that says two
  // Latin letters yields 0.
  const bool is_wide =
      glyph.size() == 1 ? (c >= 0x2E80 && c < first_half) || (c >= 0xF900 && c < 0xFB00) ||
                              (c >= 0xFE10 && c < 0xFE20) || (c >= 0xFE30 && c < 0xFE50) ||
                              (c > 0xFF00 && c < 0xFF61)
                        : glyph.size() == 2 && c >= first_half_of_ideographs && c < first_private;
  return is_wide ? c : u'\0';
}

// The glyphs of one text may be set in any order. It can go on in another line, too. Vowel signs
// have no width, and stand anywhere over their letter.
qvGlyphPlace ReachOver(qvGlyphPlace all, const qvGlyphPlace& next) {
  if (all.HasWidth() != next.HasWidth()) return all.HasWidth() ? all : next;
  const qvPointF way = all.direction;
  const qvLineOffset beyond = qvOffsetInLine(all.end, next.end, way);
  // A glyph that ends more than half the size off the line counts as standing in another one: the
  // end moves there, while start and direction stay.
  if (!all.HasWidth() || std::fabs(beyond.across) > all.size / 2) {
    all.end = next.end;
    return all;
  }
  // With all from 100 to 150 and next from 80 to 95, before is -20 and behind is 0, so the place
  // becomes 80 to 150.
  const float before = std::min(qvOffsetInLine(all.start, next.start, way).along, 0.0f);
  const float behind = std::max(beyond.along, 0.0f);
  all.start = {all.start.x + way.x * before, all.start.y + way.y * before};
  all.end = {all.end.x + way.x * behind, all.end.y + way.y * behind};
  return all;
}

// Blanks, quotation marks and brackets, as they stand before a word too.
bool StandsBesideWords(char16_t c) {
  return !qvIsRightToLeft(c) && (c < 0x0300 || (c >= 0x2000 && c < 0x2E80));
}

// Pages set Hebrew and Arabic from the left like all else. What is read from the right is embedded,
// so that it doesn't take its neighbours along where the text is shown.
std::u16string EmbedFromRight(std::u16string_view text) {
  constexpr char16_t right_to_left_embedding = 0x202B;
  constexpr char16_t end_of_embedding = 0x202C;
  return right_to_left_embedding + qvSpellArabic(text) + end_of_embedding;
}

// Numbers are read from the left there too, with a minus that stands before them. A mark keeps it
// there where the text is shown.
std::u16string ReadFromRight(std::u16string_view shown) {
  constexpr char16_t left_to_right_mark = 0x200E;
  std::u16string text = qvInReadingOrder(std::u16string(shown));
  const std::vector<std::size_t> places = qvFindReadingOrder(shown);
  // Goes backwards because moving a minus shifts only what stands from number on. Before that,
  // text and places still agree.
  for (std::size_t i = text.size(); i-- > 0;) {
    const std::size_t minus = places[i];
    const bool is_minus = text[i] == u'-' || text[i] == u'\u2212' || text[i] == u'\u2013';
    // Only a minus at the start or after a blank, and right before a digit, belongs to a number.
    // The one in 10-12 stays where it is.
    if (!is_minus || (minus > 0 && !IsSpace(shown[minus - 1])) || minus + 1 == shown.size() ||
        !qvIsLatinOrArabicDigit(shown[minus + 1]))
      continue;
    // If the reading order has 12- at 3 to 5, number is 3 and i is 5: the minus moves to 3, the
    // digits to 4 and 5, and the mark goes in before them.
    const auto number = std::ranges::find(places, minus + 1) - places.begin();
    if (number > static_cast<std::ptrdiff_t>(i)) continue;
    std::rotate(text.begin() + number, text.begin() + static_cast<std::ptrdiff_t>(i),
                text.begin() + static_cast<std::ptrdiff_t>(i) + 1);
    text.insert(text.begin() + number, left_to_right_mark);
  }
  return text;
}

// Blanks at the end of the line stay outside of the embedding.
std::u16string EmbedLineFromRight(std::u16string_view line) {
  const auto end = static_cast<std::size_t>(
      std::find_if_not(line.rbegin(), line.rend(), IsSpace).base() - line.begin());
  return EmbedFromRight(ReadFromRight(line.substr(0, end))).append(line.substr(end));
}

// Only where another word that is read from the right follows.
std::u16string_view::iterator SkipBlankBetweenWords(std::u16string_view line,
                                                    std::u16string_view::iterator blank) {
  const auto next = std::find_if_not(blank, line.end(), IsSpace);
  return next != line.end() && qvIsRightToLeft(*next) ? next : blank;
}

// Words in a line that is read from the left. A blank within the text of one glyph ends none of
// them.
void AppendTurningWords(std::u16string& ordered, std::u16string_view line,
                        std::span<const std::size_t> inner_blanks, std::size_t start) {
  for (auto at = line.begin(); at != line.end();) {
    const auto first = std::find_if(at, line.end(), qvIsRightToLeft);
    ordered.append(at, first);
    const auto ends = [&](const char16_t& c) {
      // The blanks are positions in text_, hence start. The place is found from the address of c,
      // so c has to be a reference into line.
      const std::size_t place = start + static_cast<std::size_t>(&c - line.data());
      return EndsRightToLeft(c) && !std::ranges::binary_search(inner_blanks, place);
    };
    auto next = first;
    // Words with only blanks between them are turned together. Turned one by one, they would keep
    // the order in which they stand from the left.
    do {
      at = std::find_if(next, line.end(), ends);
      next = SkipBlankBetweenWords(line, at);
    } while (next != at);
    if (first == at) break;
    // Stops behind first at the latest, as that is read from the right. What is given back is
    // copied as it stands in the next round.
    while (StandsBesideWords(at[-1]))
      --at;
    ordered += EmbedFromRight(
        std::u16string(std::make_reverse_iterator(at), std::make_reverse_iterator(first)));
  }
}

}  // namespace

std::u16string qvTextTarget::InReadingOrder() const {
  if (std::ranges::none_of(text_, qvIsRightToLeft)) return text_;
  std::u16string ordered;
  int typed_pairs = 0;
  auto typed = typed_lines_.begin();
  // Each round takes one line and leaves start on its line end, which the increment skips.
  for (std::size_t start = 0; start < text_.size(); ++start) {
    const std::size_t end = std::min(text_.find(u'\n', start), text_.size());
    // Needs the typed lines sorted by where they begin. Those of which no glyph was read have a
    // number beyond the text there, so they come last and are not reached.
    for (; typed != typed_lines_.end() && typed->first < end; ++typed) {
      const auto& [words, rest, first, last] = *typed;
      // The typed words are used only if their glyphs lie within this line and have the same
      // letters. Otherwise the order is worked out from the page, as for the rest of the line.
      if (first < start || last > end ||
          !qvHaveSameLetters(text_.substr(first, last - first), words))
        continue;
      AppendInReadingOrder(ordered, start, first, typed_pairs);
      ordered += EmbedFromRight(words);
      start = last;
    }
    AppendInReadingOrder(ordered, start, end, typed_pairs);
    if (end < text_.size()) ordered += u'\n';
    start = end;
  }
  return ordered;
}

void qvTextTarget::AppendInReadingOrder(std::u16string& ordered, std::size_t start, std::size_t end,
                                        int& typed_pairs) const {
  const std::u16string line = qvWithSeenBrackets(text_.substr(start, end - start), typed_pairs);
  // Beside typed words, each remaining stretch is judged by itself, not by the whole line.
  if (qvIsShownFromRight(line))
    ordered += EmbedLineFromRight(line);
  else
    AppendTurningWords(ordered, line, inner_blanks_, start);
}

bool qvTextTarget::TakeText(const qvContentText& text) {
  if (!places_.Begin(text, State().text_render_mode) && !takes_points) return true;
  // Stays set until Add keeps a glyph. If the first ones lie outside of the visible area, the next
  // one that is kept begins the run.
  begins_run_ = true;
  for (std::size_t i = 0; i < text.codes.size(); ++i) {
    Place place = places_.Of(text, i);
    // These glyphs give only their place; EndActualText adds the text once for all of them.
    if (actual_text_) {
      actual_place_ = actual_place_ ? ReachOver(*actual_place_, place) : place;
      OnStoodFor(place, text.font, text.codes[i].code);
      continue;
    }
    is_alone_ = text.codes.size() == 1;
    const std::u16string said = qvTextOfCode(text.font, text.codes[i].code);
    // Codes whose text the one before has already said only widen its place, and i moves past
    // them.
    while (!said.empty() && i + 1 < text.codes.size() &&
           qvIsSaidBefore(text.font, text.codes[i + 1].code))
      place = ReachOver(place, places_.Of(text, ++i));
    Add(said, place);
  }
  return true;
}

void qvTextTarget::BeginActualText(std::u16string_view text) {
  actual_text_ = text;
  actual_place_.reset();
}

// If glyphs came, the text takes their place; an empty one makes them vanish, as Add refuses it.
// If none came, it announces the line that follows. The reset comes last because Add marks the
// glyph by whether actual_text_ is set.
void qvTextTarget::EndActualText() {
  if (actual_text_ && actual_place_)
    Add(*actual_text_, *actual_place_);
  else if (actual_text_)
    BeginTypedLine(*actual_text_);
  actual_text_.reset();
}

void qvTextTarget::BeginTypedLine(std::u16string_view text) {
  typed_lines_.push_back({std::u16string(text), qvCountLetters(text)});
  if (std::ranges::none_of(text, qvIsRightToLeft)) return;
  // A letter read from the right is there, so neither search can fail.
  const std::size_t first = text.find_first_not_of(u' ');
  OnTypedLine(text.substr(first, text.find_last_not_of(u' ') + 1 - first));
}

void qvTextTarget::Add(std::u16string_view text, const Place& place) {
  const qvRectF box = qvRectF{place.start.x, place.start.y, place.end.x, place.end.y}.Normalized();
  // The box of level text is flat, from start to end of the baseline, and would meet nothing if it
  // weren't inflated. An empty visible area leaves nothing out.
  const bool is_outside = !visible.IsEmpty() && box.Inflated(1, 1).Intersected(visible).IsEmpty();
  if (text.empty() || is_outside) return;
  // drawn_ and glyphs_ grow together, and OnTaken follows for just these glyphs, so one number
  // fits both lists and what subclasses keep beside them.
  drawn_.push_back({place, IsBlank(text), qvMarkOfAccent(text) != 0,
                    std::ranges::any_of(text, qvIsRightToLeft), WideSignOf(text)});
  glyphs_.push_back({std::u16string(text), actual_text_.has_value(),
                     State().text_render_mode != TextRenderMode::Invisible,
                     std::exchange(begins_run_, false), is_alone_, TakeFromTypedLine(text)});
  OnTaken();
}

// The number of the line that was said and has this glyph.
std::size_t qvTextTarget::TakeFromTypedLine(std::u16string_view glyph) {
  // Only the line announced last takes glyphs, until its letters are used up. What comes after
  // that belongs to no line.
  if (typed_lines_.empty()) return no_line;
  std::size_t& to_come = typed_lines_.back().letters_to_come;
  if (to_come == 0) return no_line;
  // A glyph of two letters with one to come would make the count wrap around without the minimum.
  to_come -= std::min(to_come, qvCountLetters(glyph));
  return typed_lines_.size() - 1;
}

// Has to run before ReadGlyphs, which empties the lists. The glyphs are grouped into runs, and a
// repeated run goes as a whole, with its blanks.
void qvTextTarget::DropRepeatedText() {
  std::vector<qvRectF> boxes;
  std::vector<std::size_t> runs;  // of the glyphs
  for (std::size_t i = 0; i < glyphs_.size(); ++i) {
    // One operator may set a word, go back, and set it again.
    if (i == 0 || glyphs_[i].begins_run || !qvGoesOnInLine(drawn_[i - 1].place, drawn_[i].place))
      boxes.emplace_back();
    if (!drawn_[i].is_blank) boxes.back() = boxes.back().United(drawn_[i].place.GetBox());
    runs.push_back(boxes.size() - 1);
  }
  const std::vector<bool> has_other = qvFindOverlaps(boxes);
  qvRepeatedText repeated;
  for (std::size_t i = 0; i < glyphs_.size(); ++i) {
    // Runs that nothing overlaps are started too, so that the numbers in is_repeat match those in
    // runs.
    if (i == 0 || runs[i] != runs[i - 1]) repeated.StartRun(glyphs_[i].is_visible);
    const Place& place = drawn_[i].place;
    if (!drawn_[i].is_blank && has_other[runs[i]])
      repeated.AddLetter(glyphs_[i].text, place.start, place.end, place.size);
  }
  const std::vector<bool> is_repeat = repeated.Find();
  std::vector<std::size_t> dropped;
  for (std::size_t i = 0; i < glyphs_.size(); ++i) {
    if (is_repeat[runs[i]]) dropped.push_back(i);
  }
  EraseAt(glyphs_, dropped);
  EraseAt(drawn_, dropped);
}

// Signs and columns are put in place first, as the reading order is found from drawn_. The lists
// are emptied at the end, so a further call, such as the one in Finish, adds no glyph twice.
void qvTextTarget::ReadGlyphs() {
  seen_signs_ = qvPlaceSignsAtLetters(drawn_);
  qvStandColumnsUpright(drawn_);
  for (const std::size_t index : qvReadingOrderOf(drawn_))
    Read(index);
  drawn_.clear();
  glyphs_.clear();
  seen_signs_.clear();
  JoinSpacedLetters();
}

void qvTextTarget::Read(std::size_t index) {
  const Place& place = drawn_[index].place;
  const std::u16string& text = glyphs_[index].text;
  const bool is_actual_text = glyphs_[index].is_actual_text;
  // last_ stays at the first copy, so a third one is measured against that as well.
  if (glyphs_[index].is_alone && !is_actual_text && Overprints(text, place)) return;
  if (IsBlank(text)) {
    // Nothing is added yet: Separate decides when the next glyph comes, so blanks at the end of a
    // line are left out. Of several blanks, the first counts.
    if (!blank_) blank_ = place.start;
    return;
  }
  const auto sign = seen_signs_.find(index);
  // Gaps are measured from place, while subclasses are told where the sign is seen.
  const Place& seen = sign != seen_signs_.end() ? sign->second : place;
  if (last_ && !blank_ && JoinAccent(text, place)) return OnAdded(seen, index);
  if (last_) Separate(place, text.front());
  std::u16string turned;
  std::u16string_view shown = text;
  if (text.size() > 1 && std::ranges::any_of(text, qvIsRightToLeft)) {
    // The letters stay as typed until Finish turns them. The inner blanks are counted in the
    // turned text already, as that is what AppendTurningWords gets.
    typed_.emplace_back(text_.size(), text.size());
    shown = turned = qvTurnLettersOfGlyph(text);
  }
  for (std::size_t i = 0; !is_actual_text && i < shown.size(); ++i) {
    if (shown[i] == u' ') inner_blanks_.push_back(text_.size() + i);
  }
  // The text grows with each glyph, so the first one of the line replaces no_line in first, and
  // the last one settles end.
  if (const std::size_t typed_line = glyphs_[index].typed_line; typed_line != no_line) {
    TypedLine& line = typed_lines_[typed_line];
    line.first = std::min(line.first, text_.size());
    line.end = text_.size() + text.size();
  }
  text_ += text;
  last_ = place;
  blank_.reset();
  OnAdded(seen, index);
}

// An accent that is set over a letter as a glyph of its own, before or after it.
bool qvTextTarget::JoinAccent(std::u16string_view text, const Place& place) {
  const char16_t mark = qvMarkOfAccent(text);
  const char16_t last_mark = qvMarkOfAccent(text_.back());
  // Just one of the two has to be an accent; two letters or two accents are not joined.
  if ((mark == 0) == (last_mark == 0)) return false;
  const Place& letter = mark ? *last_ : place;
  const auto middle = [](const Place& p) {
    return qvPointF{(p.start.x + p.end.x) / 2, (p.start.y + p.end.y) / 2};
  };
  const qvLineOffset off = qvOffsetInLine(middle(*last_), middle(place), letter.direction);
  const float width = qvOffsetInLine(letter.start, letter.end, letter.direction).along;
  if (!qvIsAccentOverLetter(off.along, width) || std::fabs(off.across) >= 0.4f * letter.size)
    return false;
  // last_ stays at the letter, from which the next gap is measured.
  if (mark) {
    text_ += mark;
    return true;
  }
  // The accent stands in the text already. A combining mark follows its letter, so the accent is
  // taken off and its mark goes in behind the letter.
  text_.pop_back();
  text_.append(text).push_back(last_mark);
  last_ = place;
  return true;
}

// Bold is imitated by setting each glyph again, a little to the side.
bool qvTextTarget::Overprints(std::u16string_view text, const Place& place) const {
  if (!last_ || blank_ || text.empty() || !text_.ends_with(text)) return false;
  const qvLineOffset step = qvOffsetInLine(last_->start, place.start, last_->direction);
  // At a size of 200, copies lie less than 16 apart. The second of two equal letters in a word
  // normally starts a letter's width further on.
  return std::hypot(step.along, step.across) < 0.08f * last_->size;
}

void qvTextTarget::Separate(const Place& place, char16_t next) {
  const Place& last = *last_;
  if (!qvGoesOnInLine(last, place)) {
    FinishLine();
    text_ += u'\n';
    return;
  }
  const auto along = [&](qvPointF from, qvPointF to) {
    return qvOffsetInLine(from, to, last.direction).along;
  };
  const float gap = along(last.end, place.start);
  // A blank overlaps its neighbours like any other glyph.
  const bool is_between = blank_ && along(last.start, *blank_) > 0;
  // If the last glyph ends at 100, a blank starts at 98 and the next glyph at 105, the gap is 5
  // but the room is 7.
  const float room = is_between ? std::max(gap, along(*blank_, place.start)) : gap;
  // Room is kept in ems, so that FinishLine can compare letters of different sizes.
  gaps_.push_back({last.em > 0 ? room / last.em : 0, blank_.has_value(), text_.back(), next});
  // Letters set close to each other have narrower blanks, too: FinishLine knows how close.
  const bool has_blank =
      qvIsBlankGap(room + qvMostTightening * last.em, last.em, blank_.has_value());
  // Noted before the blank is added, so this is the blank's own position. Gaps without one get an
  // entry too, which keeps both lists equally long.
  blanks_of_gaps_.push_back(has_blank ? text_.size() : text_.npos);
  if (has_blank) text_ += u' ';
}

// Judges the gaps of a line once all of them are known. It can only withdraw blanks that Separate
// put in, not add any. They are noted and not erased yet, as positions kept elsewhere would no
// longer fit.
void qvTextTarget::FinishLine() {
  const std::vector<bool> is_spacing = qvFindSpacedLetters(gaps_);
  const float tightening = qvTighteningOf(gaps_);
  for (std::size_t i = 0; i < gaps_.size(); ++i) {
    const bool parts_words =
        !is_spacing[i] && qvIsBlankGap(gaps_[i].room + tightening, 1, gaps_[i].holds_blank);
    if (!parts_words && blanks_of_gaps_[i] != text_.npos)
      spacing_blanks_.push_back(blanks_of_gaps_[i]);
  }
  gaps_.clear();
  blanks_of_gaps_.clear();
}

void qvTextTarget::JoinSpacedLetters() {
  // No other line follows the last one, so Separate has not closed it.
  FinishLine();
  const std::vector<std::size_t> blanks = std::exchange(spacing_blanks_, {});
  if (blanks.empty()) return;
  // Comes before the erasing, as the positions are those of the text that still has the blanks.
  OnJoined(blanks);
  // With blanks at 3 and 7, position 8 becomes 6 and 3 stays 3. The search needs ascending
  // positions, which holds because they were noted in the order of the text.
  const auto without = [&](std::size_t position) {
    return position -
           static_cast<std::size_t>(std::ranges::lower_bound(blanks, position) - blanks.begin());
  };
  // The lengths stay as they are, since blanks for gaps go between glyphs and not into the text of
  // one.
  for (auto& [start, length] : typed_)
    start = without(start);
  for (std::size_t& blank : inner_blanks_)
    blank = without(blank);
  for (TypedLine& line : typed_lines_) {
    line.first = without(line.first);
    line.end = without(line.end);
  }
  EraseAt(text_, blanks);
}

std::string qvTextTarget::Finish() {
  // An actual text that is still open is added here.
  EndActualText();
  ReadGlyphs();
  if (!text_.empty()) text_ += u'\n';
  // The starts further on fit only as long as turning leaves the length unchanged.
  for (const auto& [start, length] : std::exchange(typed_, {}))
    text_.replace(start, length, qvTurnLettersOfGlyph(text_.substr(start, length)));
  // JoinAccent takes the last character of the text whenever last_ is set, so last_ must not
  // outlive the text.
  last_.reset();
  // Waits until ReadGlyphs is done, because the glyphs refer to these lines by number.
  std::ranges::sort(typed_lines_, {}, &TypedLine::first);
  const std::string read = WideToUTF8(InReadingOrder());
  text_.clear();
  inner_blanks_.clear();
  typed_lines_.clear();
  return read;
}
