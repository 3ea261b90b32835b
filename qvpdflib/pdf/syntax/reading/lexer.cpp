/*
 * Cuts bytes into tokens with three pointers into the bytes at hand: their begin, the next byte
 * and their end. NextToken chooses a reader by the first byte, and the readers call More when the
 * bytes run out, which moves the window on and corrects the pointers. A token's text is a view
 * into these bytes, or into decoded_ where escapes or hex digits had to be undone, so the next
 * call may invalidate it. After the operator ID the next call passes over the picture's data
 * instead of reading a token.
 */
#include "pdf/syntax/reading/lexer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

#include "core/streams/stream.h"
#include "core/values/variant.h"
#include "pdf/syntax/reading/inline_picture.h"

namespace {

enum ByteClass : std::uint8_t { Regular = 0, White = 1, Delimiter = 2, Number = 4 };

// White space is a delimiter as well, so one test ends a word. Bytes without a flag turn a word
// into a keyword.
constexpr auto byte_classes = [] {
  std::array<std::uint8_t, 256> classes{};
  for (const char c : std::string_view("\0\t\n\f\r ", 6))
    classes[std::uint8_t(c)] = White | Delimiter;
  for (const char c : std::string_view("()<>[]{}/%"))
    classes[std::uint8_t(c)] = Delimiter;
  for (const char c : std::string_view("0123456789+-."))
    classes[std::uint8_t(c)] = Number;
  return classes;
}();

// -1 marks what is no hex digit, so that 0 stays a valid result.
constexpr auto hex_values = [] {
  std::array<std::int8_t, 256> digits{};
  digits.fill(-1);
  for (int i = 0; i < 10; ++i)
    digits['0' + i] = static_cast<std::int8_t>(i);
  for (int i = 0; i < 6; ++i) {
    digits['a' + i] = digits['A' + i] = static_cast<std::int8_t>(10 + i);
  }
  return digits;
}();

// Digits that a 64-bit number surely holds.
constexpr std::int64_t most_digits = 100'000'000'000'000'000;
constexpr int most_decimals = 18;

std::string_view AsText(const std::uint8_t* begin, const std::uint8_t* end) {
  return {reinterpret_cast<const char*>(begin), static_cast<std::size_t>(end - begin)};
}

}  // namespace

bool qvPDFLexer::IsWhiteSpace(std::uint8_t byte) {
  return byte_classes[byte] & White;
}

bool qvPDFLexer::IsDelimiter(std::uint8_t byte) {
  return byte_classes[byte] & Delimiter;
}

qvPDFLexer::qvPDFLexer(std::span<const std::uint8_t> bytes)
    : begin_(bytes.data()), next_(begin_), end_(begin_ + bytes.size()) {}

qvPDFLexer::qvPDFLexer(std::string_view text)
    : qvPDFLexer(std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size())) {}

// begin_ stays null until the first call of More, which then takes the start position from the
// stream.
qvPDFLexer::qvPDFLexer(qvIOBasic& stream) : stream_(&stream) {}

// ---- The bytes at hand -----------------------------------------------------------

bool qvPDFLexer::More(const std::uint8_t*& keep) {
  if (!stream_) return false;
  // A null begin_ means that no bytes are at hand, as at the start or after a jump, so the
  // position must come from the stream.
  if (!begin_) base_ = stream_->GetPos();

  // Offsets outlast the change of buffers, pointers don't. If a token began 5 bytes before the
  // window's end, those 5 are kept and the next window is joined to them.
  const auto kept = static_cast<std::size_t>(end_ - keep);
  const auto ahead = next_ - keep;
  if (kept > 0) {  // the window goes with the next call on the stream
    // The kept bytes may lie in joined_ already; then only those before them are removed, as a
    // vector can't be assigned from its own elements.
    const bool is_joined = begin_ == joined_.data();
    if (is_joined)
      joined_.erase(joined_.begin(), joined_.begin() + (keep - begin_));
    else
      joined_.assign(keep, end_);
  }
  base_ += keep - begin_;
  const auto window = stream_->Window();
  stream_->Advance(window.size());  // the window stays valid, the next one will follow it
  if (kept > 0) {
    joined_.insert(joined_.end(), window.begin(), window.end());
    begin_ = joined_.data();
    end_ = begin_ + joined_.size();
  } else {
    // An empty window still needs an address, since a null begin_ would make GetPos ask the stream
    // instead.
    static const std::uint8_t nothing = 0;
    begin_ = window.empty() ? &nothing : window.data();
    end_ = begin_ + window.size();
  }
  // Callers pass their token's start by reference, so it points into the new buffer from here on.
  keep = begin_;
  next_ = begin_ + ahead;
  return !window.empty();
}

std::int64_t qvPDFLexer::StreamPos() const {
  return stream_ ? stream_->GetPos() : 0;
}

void qvPDFLexer::Sync() {
  if (!stream_ || !begin_) return;
  // Must come before the pointers are cleared, because GetPos computes from them.
  stream_->SetPos(GetPos());
  begin_ = next_ = end_ = nullptr;
}

bool qvPDFLexer::SetPos(std::int64_t position) {
  // A jump leaves the picture, so the next token is read as ordinary text even if ID came last.
  in_image_ = false;
  picture_ = nullptr;
  // Within the bytes at hand, their end included, only the pointer moves. A block of memory allows
  // nothing else; a stream can be asked to seek.
  if (begin_ && position >= base_ && position <= base_ + (end_ - begin_)) {
    next_ = begin_ + (position - base_);
    return true;
  }
  if (!stream_ || !stream_->SetPos(position)) return false;
  begin_ = next_ = end_ = nullptr;
  return true;
}

std::string_view qvPDFLexer::Peek(std::size_t count) {
  // More keeps everything from next_ on, so the bytes peeked at lie in one piece, even across
  // several windows.
  while (static_cast<std::size_t>(end_ - next_) < count && More()) {
  }
  return AsText(next_,
                next_ + std::min<std::size_t>(count, static_cast<std::size_t>(end_ - next_)));
}

bool qvPDFLexer::SkipPast(std::string_view word) {
  for (;;) {
    const std::string_view rest = AsText(next_, end_);
    const std::size_t found = rest.find(word);
    if (found != rest.npos) {
      next_ += found + word.size();
      return true;
    }
    // The word may begin in the last bytes at hand.
    next_ = end_ - std::min(rest.size(), word.size() - 1);
    if (!More()) {
      next_ = end_;
      return false;
    }
  }
}

// ---- Tokens ----------------------------------------------------------------------

bool qvPDFLexer::SkipWhiteSpace() {
  for (;;) {
    while (next_ != end_ && byte_classes[*next_] & White)
      ++next_;
    if (next_ == end_) {
      if (!More()) return false;
      continue;
    }
    if (*next_ != '%') return true;
    for (;;) {  // a comment, up to its line end
      while (next_ != end_ && *next_ != '\n' && *next_ != '\r')
        ++next_;
      // The line end itself is left to the outer loop, which skips it as white space.
      if (next_ != end_) break;
      if (!More()) return false;
    }
  }
}

PDFToken qvPDFLexer::Finish(PDFToken token, const std::uint8_t* start) {
  // Copies nothing. The start must be the one that More has kept up to date, or the view would
  // point into an old window.
  text_ = AsText(start, next_);
  return token_ = token;
}

PDFToken qvPDFLexer::NextToken() {
  text_ = {};
  digits_ = 0;
  decimals_ = 0;
  // Must come before white space is skipped, since in a picture's data such bytes and "%" are
  // samples.
  if (in_image_) return SkipImageData();
  if (!SkipWhiteSpace()) {
    token_position_ = GetPos();
    return token_ = PDFToken::End;
  }
  token_position_ = GetPos();
  const std::uint8_t first = *next_;
  if (!(byte_classes[first] & Delimiter)) return ReadBareToken();
  ++next_;
  switch (first) {
    case '/':
      return ReadName();
    case '(':
      return ReadLiteralString();
    case '<':
      // The second "<" may lie in the next window, so HasByte comes before the look at it.
      if (!HasByte() || *next_ != '<') return ReadHexString();
      ++next_;
      return token_ = PDFToken::DictionaryStart;
    case '>':
      if (!HasByte() || *next_ != '>') break;
      ++next_;
      return token_ = PDFToken::DictionaryEnd;
    case '[':
    case ']':
    case '{':
    case '}':
      text_ = AsText(next_ - 1, next_);
      // The enumerators of the four brackets have the values of their characters.
      return token_ = static_cast<PDFToken>(first);
    default:
      break;
  }
  text_ = first == '>' ? ">" : ")";
  return token_ = PDFToken::Keyword;
}

PDFToken qvPDFLexer::ReadName() {
  const std::uint8_t* start = next_;
  bool has_escapes = false;
  for (;;) {
    while (next_ != end_ && !(byte_classes[*next_] & Delimiter))
      has_escapes |= *next_++ == '#';
    // More is asked only when the window ran out; at a delimiter the name is complete. A slash
    // with nothing behind it gives an empty name.
    if (next_ != end_ || !More(start)) break;
  }
  Finish(PDFToken::Name, start);
  if (!has_escapes) return token_;

  decoded_.clear();
  for (std::size_t i = 0; i < text_.size(); ++i) {
    const auto digit = [&](std::size_t at) {
      return at < text_.size() ? hex_values[static_cast<std::uint8_t>(text_[at])] : -1;
    };
    // "A#20B" becomes "A B". A "#" without two hex digits behind it stays as it is.
    if (text_[i] == '#' && digit(i + 1) >= 0 && digit(i + 2) >= 0) {
      decoded_ += static_cast<char>(digit(i + 1) << 4 | digit(i + 2));
      i += 2;
    } else {
      decoded_ += text_[i];
    }
  }
  text_ = decoded_;
  return token_;
}

namespace {

// Undoes the escapes of a literal string. A line end counts as one LF, whatever it is made of.
void DecodeLiteral(std::string_view text, std::string& out) {
  out.clear();
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto next_is = [&](char c) { return i + 1 < text.size() && text[i + 1] == c; };
    char c = text[i];
    if (c == '\r') {
      if (next_is('\n')) ++i;
      out += '\n';
      continue;
    }
    // A backslash that is the very last byte has nothing to escape and is kept.
    if (c != '\\' || i + 1 == text.size()) {
      out += c;
      continue;
    }
    c = text[++i];
    // A backslash before a line end joins the two lines, so neither gets into the text.
    if (c == '\n') continue;
    if (c == '\r') {
      if (next_is('\n')) ++i;
      continue;
    }
    if (c >= '0' && c <= '7') {
      int value = c - '0';
      // Takes three octal digits at most: "\0053" is the byte 5 and then the character 3. Of
      // values above 255 the cast keeps the low eight bits.
      for (int digits = 1; digits < 3 && i + 1 < text.size(); ++digits) {
        const char digit = text[i + 1];
        if (digit < '0' || digit > '7') break;
        value = value * 8 + digit - '0';
        ++i;
      }
      out += static_cast<char>(value);
      continue;
    }
    constexpr std::string_view escapes = "bfnrt";
    constexpr std::string_view meanings = "\b\f\n\r\t";
    const std::size_t index = escapes.find(c);
    // The two strings run in parallel. Other characters only lose their backslash, which covers
    // brackets and the backslash itself.
    out += index == escapes.npos ? c : meanings[index];
  }
}

}  // namespace

PDFToken qvPDFLexer::ReadLiteralString() {
  const std::uint8_t* start = next_;
  bool is_plain = true;
  for (int depth = 1;;) {
    if (next_ == end_ && !More(start)) {  // the end of the data ends the string
      Finish(PDFToken::String, start);
      break;
    }
    const std::uint8_t byte = *next_++;
    if (byte == '(') {
      ++depth;
    } else if (byte == ')') {
      // Inner pairs of brackets belong to the text, so only the one that brings the depth to 0
      // ends the string.
      if (--depth > 0) continue;
      Finish(PDFToken::String, start);
      text_.remove_suffix(1);
      break;
    } else if (byte == '\\') {
      is_plain = false;
      // Passes over the escaped byte unseen, so that "\)" doesn't change the depth.
      if (next_ != end_ || More(start)) ++next_;
    } else if (byte == '\r') {
      is_plain = false;
    }
  }
  // Without a backslash or CR the bytes are the text already, and no copy is made.
  if (is_plain) return token_;
  DecodeLiteral(text_, decoded_);
  text_ = decoded_;
  return token_;
}

PDFToken qvPDFLexer::ReadHexString() {
  decoded_.clear();
  int high = -1;
  // Digits are decoded at once, so no start has to be kept when the window changes.
  while (HasByte()) {
    const std::uint8_t byte = *next_++;
    if (byte == '>') break;
    const int digit = hex_values[byte];
    if (digit < 0) continue;
    if (high < 0) {
      high = digit;
    } else {
      decoded_ += static_cast<char>(high << 4 | digit);
      high = -1;
    }
  }
  // A missing last digit counts as 0: "<901>" gives the bytes 90 and 10 in hex.
  if (high >= 0) decoded_ += static_cast<char>(high << 4);
  text_ = decoded_;
  return token_ = PDFToken::String;
}

PDFToken qvPDFLexer::ReadBareToken() {
  const std::uint8_t* start = next_;
  bool is_negative = false;
  int points = 0;
  for (;; ++next_) {
    if (next_ == end_ && !More(start)) break;
    const std::uint8_t byte = *next_;
    if (byte >= '0' && byte <= '9') {
      // Digits behind a second point are ignored. Decimals need a limit of their own, because the
      // zeros in 0.0001 raise their number but not digits_.
      if (points > 1 || decimals_ == most_decimals) continue;
      // Below this limit one more digit always fits. A whole number that goes on is set to the
      // largest value and stays there; surplus decimals are dropped.
      if (digits_ >= most_digits) {
        if (points == 0) digits_ = std::numeric_limits<std::int64_t>::max();
        continue;
      }
      digits_ = digits_ * 10 + (byte - '0');
      // points is 0 or 1 here, so "12.50" ends with the digits 1250 and 2 decimals.
      decimals_ += points;
      continue;
    }
    const std::uint8_t kind = byte_classes[byte];
    if (kind & Delimiter) break;
    if (!(kind & Number)) {
      // One foreign byte makes the whole word a keyword, so "6.1E-17" arrives in one piece for
      // qvContentLexer to mend.
      while (next_ != end_ || More(start)) {
        if (byte_classes[*next_] & Delimiter) break;
        ++next_;
      }
      Finish(PDFToken::Keyword, start);
      // Only in a block of memory does this pointer stay valid; in a stream, More could replace
      // the bytes under it.
      if (text_ == "BI" && !stream_) picture_ = next_;
      if (text_ == "ID") {
        // The exchange uses up the BI, so a later ID without one of its own gets no keys and is
        // not measured with old ones.
        picture_keys_ = picture_ ? AsText(std::exchange(picture_, nullptr), start) : "";
        // One blank belongs to the operator, then the picture begins.
        if (HasByte() && byte_classes[*next_] & White) ++next_;
        // HasByte may have changed the window, so the view is replaced by a constant.
        text_ = "ID";
        in_image_ = true;
        token_ = PDFToken::ImageData;
      }
      return token_;
    }
    if (byte == '.') ++points;
    if (byte == '-') is_negative = true;
  }
  // The sign is applied last, as the limit above compares positive digits. "--5" is -5, too.
  if (is_negative) digits_ = -digits_;
  return Finish(points > 0 ? PDFToken::Real : PDFToken::Integer, start);
}

// Where the data doesn't tell its end, the letters EI may stand in it by chance: after the real
// ones comes text, up to a string.
bool qvPDFLexer::IsEndOfImage() {
  const std::string_view next = Peek(12);
  // At the end of the data nothing can contradict the letters.
  if (next.empty()) return true;
  if (!IsWhiteSpace(static_cast<std::uint8_t>(next[0]))) return false;
  // A string may hold bytes of any kind, so the test stops at its bracket.
  const std::string_view rest = next.substr(0, next.find('('));
  return std::all_of(rest.begin(), rest.end(), [](char c) {
    const auto byte = static_cast<std::uint8_t>(c);
    return byte < 127 && (byte >= 32 || IsWhiteSpace(byte));
  });
}

PDFToken qvPDFLexer::SkipImageData() {
  in_image_ = false;
  token_position_ = GetPos();
  // Keys are known only in a block of memory, where end_ is the end of all data and not just of a
  // window.
  const std::size_t length =
      picture_keys_.empty() ? 0 : qvMeasurePicture(picture_keys_, {next_, end_});
  next_ += length;
  while (SkipPast("EI")) {
    // Behind a measured length, EI needs only a delimiter or the end after it. Without one, the
    // bytes that follow must look like text.
    const bool is_end = length > 0 ? !HasByte() || IsDelimiter(*next_) : IsEndOfImage();
    if (is_end) return token_ = PDFToken::EndOfImage;
  }
  return token_ = PDFToken::End;
}

// ---- Numbers ---------------------------------------------------------------------

std::int64_t qvPDFLexer::GetInteger() const {
  // Whole numbers skip the way through a double, which can't hold every 18-digit value exactly.
  // Decimals are cut off, so 12.7 gives 12.
  if (decimals_ == 0) return digits_;
  return static_cast<std::int64_t>(GetRealValue());
}

double qvPDFLexer::GetRealValue() const {
  return GetNumber().ToDouble();
}

qvVariant qvPDFLexer::GetNumber() const {
  if (token_ == PDFToken::Integer) return qvVariant::Integer(digits_);
  // "-12.50" is passed on as -1250 with 2 decimals, without rounding to a binary fraction.
  return qvVariant::Decimal(digits_, decimals_);
}
