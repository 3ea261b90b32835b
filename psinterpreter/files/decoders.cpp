/*
 * Decodes data in pieces of whatever size the caller has. Each Decode appends to `out` and returns
 * how many input bytes it used; what it can't settle yet, such as half a hexadecimal pair, a
 * partly matched mark or an unfinished row, stays in the object for the next call. For marks and
 * rows, Finish gives out what is still held back.
 */
#include "psinterpreter/files/decoders.h"

#include <algorithm>

#include "platform/text.h"

// ---- eexec ---------------------------------------------------------------------

std::size_t psEexecDecoder::Decode(ByteView data, Bytes& out, std::size_t room) {
  const std::size_t before = out.size();
  std::size_t used = 0;
  for (; used < data.size() && out.size() - before < room; ++used) {
    const std::uint8_t character = data[used];
    if (head_.size() < 4) {
      const bool is_space =
          character == ' ' || character == '\t' || character == '\r' || character == '\n';
      // Blanks are skipped only before the first character; later ones count, since binary data
      // may hold them.
      if (head_.empty() && is_space) continue;
      head_.push_back(character);
      if (head_.size() == 4) Begin(out);
    } else if (is_hexadecimal_ && HexDigitValue(character) < 0) {
      // Blanks between digits are skipped. Another character ends the data, and the break leaves
      // it out of `used`, so it stays unread.
      ended_ = !qvIsBlank(character);
      if (ended_) break;
    } else {
      Take(character, out);
    }
  }
  return used;
}

void psEexecDecoder::Begin(Bytes& out) {
  is_hexadecimal_ =
      std::ranges::all_of(head_, [](int character) { return HexDigitValue(character) >= 0; });
  // The four were held back until the form was known. In binary they are just the four bytes that
  // to_drop_ discards; as digits they make two, and two more follow.
  for (const std::uint8_t character : head_)
    Take(character, out);
}

void psEexecDecoder::Take(std::uint8_t character, Bytes& out) {
  unsigned cipher = character;
  if (is_hexadecimal_) {
    if (high_digit_ < 0) {
      high_digit_ = HexDigitValue(character);
      return;
    }
    cipher = static_cast<unsigned>(std::exchange(high_digit_, -1) << 4 | HexDigitValue(character));
  }
  const auto plain = static_cast<std::uint8_t>(cipher ^ key_ >> 8);
  // The cipher byte, not the plain one, moves the key on, also for dropped bytes. At the start a
  // cipher byte 0xD9 gives 0xD9 ^ (55665 >> 8) = 0.
  key_ = static_cast<std::uint16_t>((cipher + key_) * 52845 + 22719);
  if (to_drop_ > 0) {
    --to_drop_;
  } else {
    out.push_back(plain);
  }
}

// ---- Parts of files ------------------------------------------------------------

psSubFileDecoder::psSubFileDecoder(std::int64_t count, std::string_view mark)
    : count_(count), mark_(mark.begin(), mark.end()), fallback_(mark.size() + 1) {
  std::uint32_t length = 0;
  // For `abab` the table becomes 0, 0, 0, 1, 2: when the match fails after `aba`, its last `a` may
  // still begin another.
  for (std::size_t i = 1; i < mark_.size(); ++i) {
    while (length > 0 && mark_[i] != mark_[length])
      length = fallback_[length];
    if (mark_[i] == mark_[length]) ++length;
    fallback_[i + 1] = length;
  }
}

std::size_t psSubFileDecoder::Decode(ByteView data, Bytes& out, std::size_t room) {
  if (mark_.empty()) {
    std::int64_t count = static_cast<std::int64_t>(std::min(data.size(), room));
    if (count_ > 0) count = std::min(count, count_ - passed_);
    out.insert(out.end(), data.begin(), data.begin() + count);
    passed_ += count;
    ended_ = count_ > 0 && passed_ == count_;
    return static_cast<std::size_t>(count);
  }
  std::size_t used = 0;
  while (used < data.size() && !ended_) {
    const std::uint8_t byte = data[used++];
    while (matched_ > 0 && byte != mark_[matched_]) {
      // With the mark `aab` and the input `aaab`, the third `a` fails at matched_ 2; one `a` is
      // released, matched_ falls to 1 and the match goes on.
      Release(matched_ - fallback_[matched_], out);
      matched_ = fallback_[matched_];
    }
    if (byte != mark_[matched_]) {
      out.push_back(byte);
    } else if (++matched_ == mark_.size()) {
      // With count 0 the mark is dropped and the first one ends the data; with 2 both marks are
      // written. matched_ restarts at 0, so occurrences don't overlap.
      if (count_ > 0) Release(matched_, out);
      matched_ = 0;
      ended_ = ++passed_ >= count_;
    }
  }
  return used;
}

void psSubFileDecoder::Release(std::size_t count, Bytes& out) const {
  out.insert(out.end(), mark_.data(), mark_.data() + count);
}

void psSubFileDecoder::Finish(Bytes& out) {
  Release(std::exchange(matched_, 0), out);
  ended_ = true;
}

void psSubFileDecoder::Restart() {
  passed_ = 0;
  matched_ = 0;
  ended_ = false;
}

// ---- Predictors ----------------------------------------------------------------

psPredictorDecoder::psPredictorDecoder(const FilterParameters& parameters, std::size_t row_bytes)
    : parameters_(parameters), row_bytes_(row_bytes) {}

std::size_t psPredictorDecoder::Decode(ByteView data, Bytes& out, std::size_t) {
  waiting_.insert(waiting_.end(), data.begin(), data.end());
  const std::size_t row = row_bytes_ + (IsPng() ? 1 : 0);
  // PNG rows have a tag byte in front: with 3 data bytes a row takes 4, and of 10 waiting bytes 8
  // are undone.
  Undo(waiting_.size() / row * row, out);
  return data.size();
}

void psPredictorDecoder::Undo(std::size_t count, Bytes& out) {
  if (count == 0) return;
  // The row above goes in front, as one that isn't predicted.
  Bytes rows((row_above_.empty() ? 0 : 1) + row_above_.size() + count);
  const auto fresh = rows.end() - static_cast<std::ptrdiff_t>(count);
  std::ranges::copy_backward(row_above_, fresh);
  const auto taken = waiting_.begin() + static_cast<std::ptrdiff_t>(count);
  std::copy(waiting_.begin(), taken, fresh);
  waiting_.erase(waiting_.begin(), taken);

  qvFilterUndoPredictor(rows, parameters_);
  out.insert(out.end(), rows.begin() + std::ssize(row_above_), rows.end());
  if (IsPng() && rows.size() >= row_bytes_) {
    row_above_.assign(rows.end() - static_cast<std::ptrdiff_t>(row_bytes_), rows.end());
  }
}

void psPredictorDecoder::Restart() {
  waiting_.clear();
  row_above_.clear();
}

std::size_t psASCII85Decoder::Decode(ByteView data, Bytes& out, std::size_t room) {
  constexpr std::size_t group = 5;
  std::size_t used = 0;
  for (std::size_t at = 0; at < data.size() && data[at] != '~'; ++at) {
    if (data[at] >= '!' && data[at] <= 'u') ++digits_;
    // The digit count tells whether a `y` stands between groups; inside one it goes to the base
    // decoder. What precedes it is decoded first, so that the four spaces land in order.
    if (data[at] != 'y' || digits_ % group != 0) continue;
    used += ASCII85Decoder::Decode(data.subspan(used, at - used), out, room);
    if (Ended()) return used;
    out.insert(out.end(), 4, ' ');
    ++used;
  }
  return used + ASCII85Decoder::Decode(data.subspan(used), out, room);
}
