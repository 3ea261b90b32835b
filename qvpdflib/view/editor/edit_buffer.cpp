/*
 * Holds a text under edit and keeps three things in step: the units, the list of where each came
 * from, and the caret with its anchor. Replace is where units come and go; it makes the same cut
 * and insertion in both lists and then sets the caret. Caret and range ends pass through Whole,
 * which draws them back out of a pair. Changes raise a count that callers can compare.
 */
#include "view/editor/edit_buffer.h"

#include <numeric>

#include "report/text/layout/visual_order.h"

namespace {

constexpr std::u16string_view opening_signs = u"\"'([{\u00AB\u00A1\u00BF\u2018\u201A\u201C\u201E";
constexpr std::u16string_view closing_signs =
    u"\"')]}.,:;!?\u00BB\u2019\u201C\u201D\u2026\u060C\u061B\u061F\u3001\u3002\uFF0C";

bool IsOneOf(char16_t character, std::u16string_view signs) {
  return signs.find(character) != signs.npos;
}

}  // namespace

// Starting from "abc" the origins are 0, 1, 2; once "b" has become "xy" they are 0, new, new, 2.
// GetLength reads text_, so that member must stay declared before origins_.
qvEditBuffer::qvEditBuffer(FString text, const TextFormat& format)
    : text_(std::move(text)), origins_(static_cast<std::size_t>(GetLength())), format_(format) {
  std::iota(origins_.begin(), origins_.end(), 0);
}

int qvEditBuffer::Whole(int position) const {
  position = std::clamp(position, 0, GetLength());
  const char16_t before = position > 0 ? text_.GetAt(position - 1) : 0;
  const char16_t next = text_.GetAt(position);
  // A high surrogate before and a low one behind. Likewise in "a\r\nb" position 2 lies inside the
  // line end and becomes 1.
  const bool is_pair = (before & 0xFC00) == 0xD800 && (next & 0xFC00) == 0xDC00;
  return is_pair || (before == u'\r' && next == u'\n') ? position - 1 : position;
}

void qvEditBuffer::MoveCaret(int position, Selecting selecting) {
  caret_ = Whole(position);
  if (selecting == Selecting::No) anchor_ = caret_;
  ++changes_;
}

int qvEditBuffer::Behind(int position) const {
  const int next = Whole(position + 1);
  // Before a pair at 0, Whole(1) falls back to 0, so the step is tried again with 2. At the end of
  // the text both are clamped and the position stays.
  return next > position ? next : Whole(position + 2);
}

int qvEditBuffer::WordBefore(int position) const {
  // Blanks go first, then the word: in "one two " position 8 leads to 4.
  while (position > 0 && !IsInWord(position - 1))
    --position;
  while (position > 0 && IsInWord(position - 1))
    --position;
  return position;
}

int qvEditBuffer::WordBehind(int position) const {
  while (IsInWord(position))
    ++position;
  // Goes one step past the word, so a second blank isn't skipped: in "one  two" position 0 leads
  // to 4.
  return Behind(position);
}

qvEditBuffer::Range qvEditBuffer::WordAt(int position) const {
  Range word{position, position};
  if (!IsInWord(position)) return word;
  while (word.start > 0 && IsInWord(word.start - 1))
    --word.start;
  while (IsInWord(word.end))
    ++word.end;
  // Words that are read from the right may end at either side.
  const std::u16string letters =
      text_.GetPlainText().Mid(word.start, word.end - word.start).ToWide();
  const bool is_from_right = qvIsReadFromRight(letters);
  const auto stands_beside = [&](int at, std::u16string_view signs) {
    const char16_t sign = text_.GetAt(at);
    return IsOneOf(sign, signs) ||
           (is_from_right && (IsOneOf(sign, opening_signs) || IsOneOf(sign, closing_signs)));
  };
  // "(one)," shrinks to "one", while signs inside a word, as in "don't", remain. A word of nothing
  // but signs, such as "...", would shrink to nothing and is returned whole.
  Range bare = word;
  while (bare.start < bare.end && stands_beside(bare.start, opening_signs))
    ++bare.start;
  while (bare.start < bare.end && stands_beside(bare.end - 1, closing_signs))
    --bare.end;
  return bare.IsEmpty() ? word : bare;
}

FString qvEditBuffer::InPresentFormat(const qvString& text, Range range) const {
  const auto [start, end] = std::minmax(range.start, range.end);
  return FString(text, text_.IsEmpty() ? format_ : text_.GetFormatForNew(start, end - start));
}

void qvEditBuffer::Replace(Range range, const FString& text) {
  const int start = Whole(std::min(range.start, range.end));
  const int end = Whole(std::max(range.start, range.end));
  // Taken before the deletion, so that a text emptied here still has a format for what is typed
  // next.
  if (!text_.IsEmpty()) format_ = text_.GetFormatForNew(0, GetLength());
  text_.DeleteRange(start, end - start);
  text_.Insert(start, text);
  origins_.insert(origins_.erase(origins_.begin() + start, origins_.begin() + end),
                  static_cast<std::size_t>(text.GetLength()), qvNewUnit);
  MoveCaret(start + text.GetLength(), Selecting::No);
}

bool qvEditBuffer::HasStyle(TextAttribute style) const {
  const Range range = GetSelection();
  // Without a selection the unit before the caret decides; at the very beginning it is the first
  // unit.
  if (range.IsEmpty()) return text_.GetFormatAt(std::max(caret_ - 1, 0)).Has(style);
  return text_.HasAttributeInRange(style, range.start, range.end - 1);
}

void qvEditBuffer::SetStyle(TextAttribute style, Range range, bool on) {
  text_.SetAttribute(range.start, range.end - 1, style, 1, on);
  ++changes_;
}
