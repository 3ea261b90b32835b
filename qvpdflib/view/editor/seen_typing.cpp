/*
 * Types into a line whose characters are stored as they are seen from the left, while the typing
 * goes on in reading order. A copy of the buffer from before the typing is kept beside the typed
 * text, and each key builds the buffer anew from the two. Replace and Erase start afresh when the
 * buffer was changed by others, then alter the typed text or the copy, read the line again and
 * write. Line places count in reading order and units from the left, and the two must not be
 * mixed.
 */
#include "view/editor/seen_typing.h"

#include "report/text/layout/visual_order.h"

namespace {

bool HasLettersFromRight(std::u16string_view text) {
  return std::ranges::any_of(text, qvIsRightToLeft);
}

// From the reading order to what is seen, and back. What isn't read from the right goes by a Latin
// letter before it.
std::u16string TurnLine(const std::u16string& line, bool is_from_right) {
  if (is_from_right) return qvInVisualOrder(line, true);
  // The Latin letter makes the line one from the left. It comes out first again, so substr(1)
  // removes it.
  return HasLettersFromRight(line) ? qvInVisualOrder(u'A' + line).substr(1) : line;
}

std::vector<std::size_t> FindOrder(const std::u16string& line, bool is_from_right) {
  if (is_from_right) return qvFindVisualOrder(line, true);
  std::vector<std::size_t> order = qvFindVisualOrder(u'A' + line);
  // Drops the Latin letter and counts the others without it: {0, 1, 3, 2} becomes {0, 2, 1}.
  order.erase(order.begin());
  for (std::size_t& at : order)
    --at;
  return order;
}

qvEditBuffer::Range FindLine(std::u16string_view text, int position) {
  constexpr std::u16string_view ends = u"\r\n";
  const auto at = static_cast<std::size_t>(position);
  const std::size_t before = at > 0 ? text.find_last_of(ends, at - 1) : text.npos;
  return {before == text.npos ? 0 : static_cast<int>(before) + 1,
          static_cast<int>(std::min(text.find_first_of(ends, at), text.size()))};
}

std::u16string GetLineAt(const qvEditBuffer& buffer, int position) {
  const std::u16string text = buffer.GetText().GetPlainText().ToWide();
  const auto [start, end] = FindLine(text, position);
  return text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start));
}

}  // namespace

// ---- What was typed ----

bool qvSeenTyping::Goes(const qvEditBuffer& buffer) const {
  // Holds as long as the buffer still has the change count that the last Write or StartAtEnd
  // noted.
  return before_ && buffer.CountChanges() == change_;
}

void qvSeenTyping::Begin(const qvEditBuffer& buffer, std::optional<std::size_t> place) {
  before_ = buffer;
  typed_.clear();
  format_ = {};
  place_ = place;
  // Read from the buffer before Replace takes a selection out of the copy, so the direction
  // survives the loss of all letters.
  was_from_right_ = qvIsShownFromRight(GetLineAt(buffer, buffer.GetCaret()));
  ReadLine();
}

void qvSeenTyping::ReadLine() {
  const std::u16string text = before_->GetText().GetPlainText().ToWide();
  const auto [start, end] = FindLine(text, before_->GetCaret());
  // From here on the caret is counted within the line, not within the text.
  caret_ = before_->GetCaret() - start;
  line_ = {.start = start,
           .seen = WithOwnBrackets(text.substr(static_cast<std::size_t>(start),
                                               static_cast<std::size_t>(end - start)))};
  // A line that lost all its letters stays what it was, and one that lost everything is a new one.
  const bool has_letters = std::ranges::any_of(line_.seen, [](char16_t unit) {
    return qvIsRightToLeft(unit) || ToUpper(unit) != ToLower(unit);
  });
  line_.is_from_right = has_letters          ? qvIsShownFromRight(line_.seen)
                        : line_.seen.empty() ? qvIsReadFromRight(typed_)
                                             : was_from_right_ || qvIsReadFromRight(typed_);
  line_.read = TurnLine(line_.seen, line_.is_from_right);
  // Gives for each place in reading order the unit at which it is seen: three Hebrew letters have
  // {2, 1, 0}.
  line_.units = FindOrder(line_.seen, line_.is_from_right);
}

// From those that are seen to those that the text has, and back.
std::u16string qvSeenTyping::WithOwnBrackets(std::u16string text) const {
  const bool mirrors =
      names_brackets_as_typed_ && (HasLettersFromRight(typed_) ||
                                   HasLettersFromRight(GetLineAt(*before_, before_->GetCaret())));
  // The same exchange serves reading and writing: done twice, it gives the brackets back as they
  // were.
  return mirrors ? qvWithMirroredBrackets(std::move(text)) : text;
}

// Where its units stand then; nothing where others would have to move for them.
std::optional<qvSeenTyping::Units> qvSeenTyping::FindUnits(std::size_t place,
                                                           std::u16string_view typed) const {
  std::u16string read = line_.read;
  read.insert(place, typed);
  const std::u16string seen = TurnLine(read, line_.is_from_right);
  const std::vector<std::size_t> order = FindOrder(read, line_.is_from_right);
  const std::size_t end = place + typed.size();
  Units units;
  std::size_t next = 0;
  // Walks over the new line from the left, and `next` counts the old units met so far. Two Hebrew
  // letters have units {1, 0}; a third typed at place 2 gives the order {2, 1, 0}, so it stands
  // before unit 0. The old ones then follow as 0 and 1, and nothing had to move.
  for (std::size_t i = 0; i < order.size(); ++i) {
    const std::size_t at = order[i];
    if (at >= place && at < end) {
      units.push_back({static_cast<int>(next), seen[i], at + 1 == end});
    } else if (line_.units[at < place ? at : at - typed.size()] != next++) {
      return std::nullopt;
    }
  }
  return units;
}

// Where the caret stands, whatever is around it.
qvSeenTyping::Units qvSeenTyping::SetApart(std::u16string_view typed) const {
  const std::u16string words(typed);
  const std::u16string seen = TurnLine(words, line_.is_from_right);
  const std::vector<std::size_t> order = FindOrder(words, line_.is_from_right);
  Units units;
  for (std::size_t i = 0; i < order.size(); ++i)
    units.push_back({caret_, seen[i], order[i] + 1 == order.size()});
  return units;
}

qvSeenTyping::Units qvSeenTyping::SetTyped(std::u16string_view typed) const {
  // Falls back to the caret itself where the place is unknown, or where the typed text would
  // rearrange its neighbours.
  const std::optional<Units> units = place_ ? FindUnits(*place_, typed) : std::nullopt;
  return units ? *units : SetApart(typed);
}

// Between words of both sides, the caret can be at two places: it is at that where the next letter
// appears beside it.
std::optional<std::size_t> qvSeenTyping::FindPlace(char16_t typed) const {
  std::vector<std::size_t> places;
  for (std::size_t place = 0; place < line_.units.size(); ++place) {
    const int unit = static_cast<int>(line_.units[place]);
    // A unit touches the caret with its left or right edge. Since it may be read in either
    // direction, the places before and behind it are both tried.
    if (unit == caret_ || unit + 1 == caret_) places.insert(places.end(), {place, place + 1});
  }
  // The ends of the line come last; in an empty line they are the only places to try.
  places.insert(places.end(), {0, line_.units.size()});
  for (const std::size_t place : places) {
    const std::optional<Units> units = FindUnits(place, {&typed, 1});
    if (units && units->front().at == caret_) return place;
  }
  return std::nullopt;
}

void qvSeenTyping::Write(qvEditBuffer& buffer) {
  buffer = *before_;
  if (typed_.empty()) {
    change_ = buffer.CountChanges();
    return;
  }
  const Units units = SetTyped(typed_);
  // The index of the last typed unit in the new line: the old units before it plus the typed ones
  // to its left.
  const auto find_last = [](const Units& all) {
    const auto last = std::ranges::find(all, true, &Unit::is_last);
    return last->at + static_cast<int>(last - all.begin());
  };
  // Goes from the right, so that an insertion doesn't shift the places still to come. Units that
  // belong before the same old unit are put in together.
  for (std::size_t end = units.size(), first = end; end > 0; end = first) {
    std::u16string words;
    while (first > 0 && units[first - 1].at == units[end - 1].at)
      words.insert(words.begin(), units[--first].character);
    const int at = line_.start + units[first].at;
    buffer.Replace({at, at}, FString(qvString::FromWide(WithOwnBrackets(words)), format_));
  }
  // On the side where the same letter would follow.
  const int last = find_last(units);
  // Tries the last unit once more. After "ab" another b lands at 2 instead of 1, so the caret goes
  // behind; after two Hebrew letters a third lands at 0 again, so it stays before them.
  const bool goes_right = find_last(SetTyped(typed_ + typed_.back())) > last;
  buffer.MoveCaret(line_.start + last + goes_right, qvEditBuffer::Selecting::No);
  change_ = buffer.CountChanges();
}

void qvSeenTyping::Replace(qvEditBuffer& buffer, Range range, const FString& text) {
  const std::u16string words = text.GetPlainText().ToWide();
  // Empty text, several lines or several formats don't fit the one line and one format that are
  // kept here, and go straight to the buffer.
  if (words.empty() || words.find_first_of(u"\r\n") != words.npos || text.GetRunCount() > 1) {
    buffer.Replace(range, text);
    return;
  }
  const bool goes_on = range.IsEmpty() && Goes(buffer);
  if (!goes_on) {
    Begin(buffer);
    // The selection goes from the copy, as Write fills the buffer from that.
    if (!range.IsEmpty()) before_->Replace(range, {});
  }
  if (typed_.empty()) format_ = text.GetFormatAt(0);
  typed_ += words;
  ReadLine();
  // The place is looked for only with the first text of a run. If it can't be found then, later
  // keys don't try again and set the text at the caret.
  if (!place_ && typed_.size() == words.size()) place_ = FindPlace(words.front());
  Write(buffer);
}

// ---- Keys ----

std::optional<std::size_t> qvSeenTyping::FindPlaceBeside(Side side) const {
  const auto is_beside = [&](std::size_t place) {
    // For place 0 the subtraction wraps around to a huge number, which the size check below turns
    // into "no unit".
    const std::size_t at = side == Side::Before ? place - 1 : place;
    const int unit = at < line_.units.size() ? static_cast<int>(line_.units[at]) : -1;
    return unit >= 0 && (unit == caret_ || unit + 1 == caret_);
  };
  // Tries a character that runs against the line first, a digit or a Hebrew letter. If a word of
  // that kind touches the caret, its place wins over that of the line's own direction.
  const std::optional<std::size_t> in_word = FindPlace(line_.is_from_right ? u'0' : u'\u05D0');
  if (in_word && is_beside(*in_word)) return in_word;
  return FindPlace(line_.is_from_right ? u'\u05D0' : u'a');
}

qvEditBuffer::Range qvSeenTyping::FindLetter(Side side) const {
  const std::optional<std::size_t> place = place_ ? place_ : FindPlaceBeside(side);
  int at = before_->GetCaret();
  if (place && side == Side::Before && *place > 0) {
    // The unit's right edge, from which Before takes it. With units {2, 1, 0} and place 3 that is
    // unit 0, the letter read last, although it stands farthest left.
    at = line_.start + static_cast<int>(line_.units[*place - 1]) + 1;
  } else if (place && side == Side::Behind && *place < line_.units.size()) {
    at = line_.start + static_cast<int>(line_.units[*place]);
  } else if (place) {  // the break beside the line
    at = line_.start + (side == Side::Before ? 0 : static_cast<int>(line_.seen.size()));
  }
  return side == Side::Before ? Range{before_->Before(at), at} : Range{at, before_->Behind(at)};
}

qvEditBuffer::Range qvSeenTyping::FindNext(const qvEditBuffer& buffer) {
  // A passing object without bracket names is enough, since only a range is asked for and nothing
  // is written.
  qvSeenTyping typing(false);
  typing.Begin(buffer);
  return typing.FindLetter(Side::Behind);
}

bool qvSeenTyping::Erase(qvEditBuffer& buffer, Side side) {
  if (!Goes(buffer)) Begin(buffer);
  if (side == Side::Before && !typed_.empty()) {
    // A character beyond 0xFFFF was typed as two units, such as D83D DE00, and both must go
    // together.
    const bool is_pair = typed_.size() > 1 && (typed_.back() & 0xFC00) == 0xDC00;
    typed_.resize(typed_.size() - (is_pair ? 2 : 1));
  } else {
    const Range letter = FindLetter(side);
    if (letter.IsEmpty()) return false;
    // Must come before the letter is taken, because the place is found by the units beside the
    // caret.
    if (!place_) place_ = FindPlaceBeside(side);
    if (place_ && side == Side::Before)
      *place_ -= std::min(*place_, static_cast<std::size_t>(letter.end - letter.start));
    before_->Replace(letter, {});
  }
  ReadLine();
  Write(buffer);
  return true;
}

int qvSeenTyping::FindEnd(const qvEditBuffer& buffer, Side side) {
  const std::u16string text = buffer.GetText().GetPlainText().ToWide();
  const auto [start, end] = FindLine(text, side == Side::Before ? 0 : buffer.GetLength());
  const std::u16string line =
      text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start));
  // For a Hebrew line of four letters, Before gives 4 and Behind gives 0. A Latin line has them
  // the other way round.
  return qvIsShownFromRight(line) == (side == Side::Before) ? end : start;
}

void qvSeenTyping::StartAtEnd(const qvEditBuffer& buffer, Side side) {
  Begin(buffer, 0);
  // The number of places is known only after Begin has read the line.
  if (side == Side::Behind) place_ = line_.units.size();
  // Without this Goes would fail at the next key, and the place would be lost.
  change_ = buffer.CountChanges();
}
