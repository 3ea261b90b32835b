/*
 * Makes, joins and cuts UTF-8 strings and converts between character positions and byte offsets.
 * Short text lies directly behind its JSString in one allocation; longer text lies in a counted
 * buffer that several strings can share, each with its own start and length. Bytes that a string
 * shows aren't rewritten, so Concatenate can append behind them in the same buffer. The number of
 * characters and the ASCII flag travel with each string and spare most recounting.
 */
#include "javascript/engine/values/string.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_buffer.h"
#include "javascript/engine/values/utf8.h"

namespace {

// Text up to this length stands in the cell itself.
constexpr std::size_t longest_inline = 160;

bool IsAsciiText(std::string_view text) {
  // The top bit of each of eight bytes: UTF-8 sets it in every byte of a character outside ASCII.
  // Copying with memcpy lets the text start at any address.
  constexpr std::uint64_t high_bits = 0x8080808080808080;
  std::size_t position = 0;
  for (; position + 8 <= text.size(); position += 8) {
    std::uint64_t eight;
    std::memcpy(&eight, text.data() + position, 8);
    if (eight & high_bits) return false;
  }
  return std::all_of(text.begin() + static_cast<std::ptrdiff_t>(position), text.end(),
                     [](char byte) { return static_cast<unsigned char>(byte) < 0x80; });
}

// Called before a string is built, because its length is stored in 32 bits.
void CheckLength(std::size_t bytes, JSHeap& heap) {
  if (bytes <= JSString::max_bytes) return;
  JSLocalRoots roots(heap);
  JSThrowError(JSErrorKind::RangeError, "Invalid string length", roots);
}

}  // namespace

JSString::JSString(std::string_view text, std::uint32_t characters, bool ascii,
                   JSTextBuffer* buffer)
    : text_(text.data()),
      buffer_(buffer),
      bytes_(static_cast<std::uint32_t>(text.size())),
      characters_(characters),
      ascii_(ascii) {
  if (buffer) ++buffer->references;
}

JSString::~JSString() {
  // The last string that uses the buffer frees it.
  if (buffer_ && --buffer_->references == 0) std::free(buffer_);
}

void JSString::Mark(JSMarker& marker) const {
  marker.Mark(name_);
  // Several strings may share the buffer, but its memory should count once per cycle; the first
  // one marked leaves the cycle's number there.
  if (buffer_ && buffer_->counted_by != marker.Cycle()) {
    buffer_->counted_by = marker.Cycle();
    marker.CountMemory(buffer_->capacity);
  }
}

std::uint32_t JSString::ByteOffset(std::uint32_t characters) const {
  if (characters >= characters_) return bytes_;
  if (ascii_) return characters;
  const std::string_view text = Text();
  const auto is_begin = [text](std::uint32_t byte) { return (text[byte] & 0xC0) != 0x80; };
  std::uint32_t character = 0;
  std::uint32_t byte = 0;
  // Starts at the remembered position or at the beginning, whichever is nearer. With character
  // 1000 remembered, 600 is reached by going back 400, and 400 by counting from 0.
  if (characters >= last_character_ / 2) {
    character = last_character_;
    byte = last_byte_;
  }
  // A stretch of so many bytes never has more characters than are to be passed.
  constexpr std::uint32_t stretch = 256;
  // May stop inside a character. The loop after it goes back byte by byte and ends on a first
  // byte.
  while (character > characters + stretch) {
    byte -= stretch;
    character -= JSCountKnownCodePoints(text.substr(byte, stretch));
  }
  while (character > characters)
    character -= is_begin(--byte);
  while (character + stretch < characters) {
    character += JSCountKnownCodePoints(text.substr(byte, stretch));
    byte += stretch;
  }
  // Once the count is reached, the rest of the last character still has to be passed. For
  // character 1 of "éa", the count is 1 at byte 1, but that byte belongs to "é", so the answer is
  // 2.
  for (; character < characters || !is_begin(byte); ++byte)
    character += is_begin(byte);
  // Later calls start from here, so walking through a long text costs the steps between positions
  // and not a count from the start each time.
  last_character_ = character;
  last_byte_ = byte;
  return byte;
}

std::uint32_t JSString::CharacterIndex(std::uint32_t bytes) const {
  if (bytes > bytes_) {
    throw JSEngineException("n should be less than or equal to the string byte length");
  }
  if (ascii_) return bytes;
  // An offset equal to the length is allowed and has no byte to test.
  if (bytes < bytes_ && (Text()[bytes] & 0xC0) == 0x80) {
    throw JSEngineException(
        "The nth byte of the byte sequence was not the leading byte of a UTF8 Unicode character "
        "representation");
  }
  // Counts on from the remembered position if the offset isn't before it, otherwise from the
  // start. In "aéb" offset 3 gives 2.
  const bool is_behind = bytes >= last_byte_;
  const std::uint32_t begin = is_behind ? last_byte_ : 0;
  last_character_ = (is_behind ? last_character_ : 0) +
                    JSCountKnownCodePoints(Text().substr(begin, bytes - begin));
  last_byte_ = bytes;
  return last_character_;
}

std::uint32_t JSHeap::CountCharacters(std::string_view text) {
  constexpr std::size_t stretch = std::size_t{1} << 20;
  std::uint32_t characters = 0;
  while (!text.empty()) {
    std::size_t end = std::min(stretch, text.size());
    // Moves the end past the remaining bytes of a character, so that none is cut in two and
    // counted wrongly.
    while (end < text.size() && (text[end] & 0xC0) == 0x80)
      ++end;
    // Counted per stretch, before the stretch is read, rather than once for a text of any length.
    CountWork(end);
    characters += JSCountCodePoints(text.substr(0, end));
    text.remove_prefix(end);
  }
  return characters;
}

JSString* JSHeap::MakeString(std::string_view text) {
  const bool ascii = IsAsciiText(text);
  return MakeString(text, ascii ? static_cast<std::uint32_t>(text.size()) : CountCharacters(text),
                    ascii);
}

JSString* JSHeap::MakeString(JSTextBuffer* buffer) {
  const std::string_view text(buffer->Text(), buffer->used);
  const bool ascii = IsAsciiText(text);
  // Uses the text where it lies; the new string adds its own reference to the buffer.
  return MakeSharingString(text, ascii ? buffer->used : CountCharacters(text), ascii, buffer);
}

JSString* JSHeap::MakeString(std::string_view text, std::uint32_t characters, bool ascii) {
  // Strings of one ASCII character are made once and shared, so the same cell comes back each
  // time.
  if (text.size() == 1 && ascii) return MakeCharacter(text[0]);
  CheckLength(text.size(), *this);
  if (text.size() <= longest_inline) return MakeInlineString(text, {}, characters, ascii);
  CountMemory(text.size());
  JSTextBuffer* buffer = JSTextBuffer::Make(text.size());
  buffer->Append(text);
  return MakeSharingString({buffer->Text(), text.size()}, characters, ascii, buffer);
}

JSString* JSHeap::MakeCharacter(char character) {
  JSString*& known = characters_[static_cast<unsigned char>(character)];
  if (known == nullptr) known = MakeInlineString({&character, 1}, {}, 1, true);
  return known;
}

// Takes two parts so that Concatenate can join short texts without a buffer in between. The
// characters go behind the space for the JSString, which is then built in front of them; no zero
// byte ends the text.
JSString* JSHeap::MakeInlineString(std::string_view first, std::string_view second,
                                   std::uint32_t characters, bool ascii) {
  void* place = Allocate(sizeof(JSString) + first.size() + second.size());
  char* text = static_cast<char*>(place) + sizeof(JSString);
  std::copy(first.begin(), first.end(), text);
  std::copy(second.begin(), second.end(), text + first.size());
  return new (place) JSString({text, first.size() + second.size()}, characters, ascii, nullptr);
}

JSString* JSHeap::MakeSharingString(std::string_view text, std::uint32_t characters, bool ascii,
                                    JSTextBuffer* buffer) {
  return new (Allocate(sizeof(JSString))) JSString(text, characters, ascii, buffer);
}

JSString* JSLocalRoots::NewString(std::string_view text) {
  return Protect(heap_.MakeString(text));
}

JSString* JSLocalRoots::Concatenate(JSString* left, JSString* right) {
  return Protect(heap_.Concatenate(left, right));
}

JSString* JSHeap::Concatenate(JSString* left, JSString* right) {
  if (right->IsEmpty()) return left;
  if (left->IsEmpty()) return right;
  // Widened first, as the sum of two 32-bit lengths might not fit before CheckLength sees it.
  const std::size_t bytes = std::size_t{left->bytes_} + right->bytes_;
  const std::uint32_t characters = left->characters_ + right->characters_;
  const bool ascii = left->ascii_ && right->ascii_;
  if (bytes <= longest_inline) {
    return MakeInlineString(left->Text(), right->Text(), characters, ascii);
  }
  CheckLength(bytes, *this);
  JSTextBuffer* buffer = left->buffer_;
  // The right text can be appended in place only if nothing stands behind the left one. Say left
  // ends at byte 200 of 400: adding 50 bytes uses 250. Adding to the same left again finds its end
  // at 200, not 250, and copies, or it would overwrite the first result.
  const bool can_grow = buffer && left->text_ + left->bytes_ == buffer->Text() + buffer->used &&
                        buffer->capacity - buffer->used >= right->bytes_;
  if (!can_grow) {
    // Room for as much again: appending over and over copies each byte only a few times.
    CountMemory(2 * bytes);
    buffer = JSTextBuffer::Make(2 * bytes);
    buffer->Append(left->Text());
    buffer->Append(right->Text());
    return MakeSharingString({buffer->Text(), bytes}, characters, ascii, buffer);
  }
  buffer->Append(right->Text());
  // Left keeps its own length and doesn't see the added bytes.
  return MakeSharingString({left->text_, bytes}, characters, ascii, buffer);
}

// Begin and end are byte offsets here and must lie between characters, with begin not after end;
// CharacterRange takes character positions.
JSString* JSLocalRoots::Substring(JSString* text, std::uint32_t begin, std::uint32_t end) {
  const std::string_view part = text->Text().substr(begin, end - begin);
  const std::uint32_t characters = text->ascii_ ? end - begin : JSCountKnownCodePoints(part);
  return Protect(heap_.MakePart(text, part, characters));
}

JSString* JSLocalRoots::CharacterRange(JSString* text, std::uint32_t begin, std::uint32_t end) {
  const std::uint32_t first = text->ByteOffset(begin);
  const std::uint32_t last = text->ByteOffset(end);
  // The end must not exceed the number of characters: ByteOffset would stop at the last byte, but
  // the difference is taken as the count.
  return Protect(heap_.MakePart(text, text->Text().substr(first, last - first), end - begin));
}

JSString* JSHeap::MakePart(JSString* whole, std::string_view part, std::uint32_t characters) {
  if (part.size() == whole->bytes_) return whole;
  // As many characters as bytes means ASCII, since any other character takes at least two bytes. A
  // part of a mixed text can so regain the quick paths.
  const bool ascii = whole->ascii_ || characters == part.size();
  // A small part must not keep a big buffer alive.
  const bool shares =
      part.size() > longest_inline && whole->buffer_ && part.size() > whole->buffer_->capacity / 4;
  if (shares) return MakeSharingString(part, characters, ascii, whole->buffer_);
  return MakeString(part, characters, ascii);
}
