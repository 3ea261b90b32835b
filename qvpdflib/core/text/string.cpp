/*
 * Implements a string of 8-bit or 16-bit characters whose buffer is counted and may have several
 * owners. Methods first choose the width, converting through Windows-1252 where the two sides
 * differ, and then call a template for that width. Whatever writes goes through MakeRoom, which
 * gives a shared string its own copy first; the writer then sets the closing zero and the length.
 * The width and the encoding mark are kept beside the buffer, so an empty string has them, too.
 * Text from PDF files is decoded into the narrower form when both encodings agree on its bytes.
 */
#include "core/text/string.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <limits>
#include <new>
#include <optional>

#include "platform/text.h"

namespace {

// PDFDocEncoding where it differs from Windows-1252: 0x18 to 0x1F and 0x80 to 0xA0. Codes
// without a character stand for themselves.
constexpr char16_t kPDFDocAccents[8] = {0x02D8, 0x02C7, 0x02C6, 0x02D9,
                                        0x02DD, 0x02DB, 0x02DA, 0x02DC};
constexpr char16_t kPDFDocUpper[33] = {
    0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039, 0x203A, 0x2212,
    0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A, 0x2122, 0xFB01, 0xFB02, 0x0141,
    0x0152, 0x0160, 0x0178, 0x017D, 0x0131, 0x0142, 0x0153, 0x0161, 0x017E, 0x009F, 0x20AC};

char16_t PDFDocToWide(char character) {
  // Char may be signed; without the cast, codes from 0x80 on would be negative and miss the
  // tables. 0x19 gives entry 1, U+02C7.
  const auto code = static_cast<unsigned char>(character);
  if (code >= 0x18 && code < 0x20) return kPDFDocAccents[code - 0x18];
  return code >= 0x80 && code <= 0xA0 ? kPDFDocUpper[code - 0x80] : code;
}

// Which language the text behind it is in stands between two escapes: "en", "enUS" or "en-US".
std::u16string WithoutLanguages(std::u16string_view text) {
  constexpr char16_t escape = 0x1B;
  constexpr std::size_t longest = 5;
  const auto is_in_mark = [](char16_t c) { return qvIsAsciiLetter(c) || c == u'-'; };
  std::u16string rest;
  for (std::size_t at = 0; at < text.size(); ++at) {
    // One unit more than the longest mark is taken, so that the closing escape is still found
    // behind five characters.
    const std::u16string_view mark = text.substr(at).substr(1, longest + 1);
    const std::size_t length = text[at] == escape ? mark.find(escape) : mark.npos;
    if (length != mark.npos && length > 0 &&
        std::ranges::all_of(mark.substr(0, length), is_in_mark))
      at += length + 1;
    else
      rest += text[at];
  }
  return rest;
}

// Tells whether bytes can stay as they are: each must mean the same character in PDFDocEncoding
// and in Windows-1252.
bool ReadsTheSameInPDF(std::string_view text) {
  return std::all_of(text.begin(), text.end(),
                     [](char c) { return PDFDocToWide(c) == Windows1252ToWide(c); });
}

template <class C>
std::basic_string_view<C> UpToZero(std::basic_string_view<C> text) {
  // Without a zero, find gives npos and the whole text remains.
  return text.substr(0, text.find(C(0)));
}

template <class C>
bool Equal(std::basic_string_view<C> a, std::basic_string_view<C> b, bool case_sensitive) {
  return case_sensitive ? a == b : IsEqualIgnoringCase(a, b);
}

// 8-bit text that stands for the same characters, or nothing.
std::optional<std::string> Narrowed(std::u16string_view text) {
  // Nothing means that an 8-bit string can't contain this text, which the callers use to answer
  // without searching.
  if (!FitsWindows1252(text)) return std::nullopt;
  return WideToWindows1252(text);
}

}  // namespace

// ---- The buffer ----------------------------------------------------------------

// Gives the string a buffer of its own with room for so many characters of C, and what of its
// text fits; the caller sets the length and the closing zero. Buffers grow by half, so that
// appending in a loop costs no more than the text.
template <class C>
C* qvString::MakeRoom(std::int64_t length) {
  // Writing in place is for a sole owner; with others, the change would show in their strings,
  // too.
  const bool alone = buffer_ && buffer_->references.load(std::memory_order_acquire) == 1;
  if (alone && length <= buffer_->capacity) return buffer_->Characters<C>();
  // The limit is 1073741823 characters, so that lengths and capacities fit in 32 bits.
  constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max() / 2;
  if (length > most) throw qvResultException(E_OUTOFMEMORY);
  // A sole owner with room for 100 that needs 101 gets 150. A new or shared string gets just what
  // was asked for.
  const std::int64_t grown = alone ? std::int64_t{buffer_->capacity} * 3 / 2 : 0;
  const auto capacity =
      static_cast<std::int32_t>(std::min(std::max<std::int64_t>(length, grown), most));
  // The extra character is for the closing zero, which capacity doesn't count.
  const std::size_t bytes = sizeof(Buffer) + (static_cast<std::size_t>(capacity) + 1) * sizeof(C);

  // If realloc fails, the old block is still there and buffer_ still points to it, so the string
  // keeps its text when the exception is thrown.
  auto* const fresh =
      static_cast<Buffer*>(alone ? std::realloc(buffer_, bytes) : std::malloc(bytes));
  if (!fresh) throw qvResultException(E_OUTOFMEMORY);
  if (!alone) {
    // Memory from malloc holds no objects yet, so the counter is constructed in place. After
    // realloc, the header and the text have come along.
    new (&fresh->references) std::atomic<std::int32_t>(1);
    // When less room is asked for than the text needs, the copy is cut; callers that need it all
    // must ask for at least the old length.
    fresh->length = std::min(GetLength(), capacity);
    if (buffer_) {
      std::memcpy(fresh->Characters<C>(), buffer_->Characters<C>(),
                  static_cast<std::size_t>(fresh->length) * sizeof(C));
    }
    // The old buffer is given up only now, as its length and text were needed until here.
    Release();
  }
  fresh->capacity = capacity;
  buffer_ = fresh;
  return fresh->Characters<C>();
}

// The characters, to be changed in place.
template <class C>
C* qvString::Writable() {
  C* const characters = MakeRoom<C>(GetLength());
  // MakeRoom copies the text without its zero, so it is set again.
  characters[GetLength()] = 0;
  return characters;
}

// Puts text of the string's own width in the place of some characters.
template <class C>
int qvString::Splice(int position, int removed, std::basic_string_view<C> inserted) {
  // What is inserted may be a view of this very string; a second owner keeps it in place.
  qvString keeper;
  // The order of pointers into different blocks is defined for std::less, but not for a plain "<".
  if (buffer_ && std::less_equal<>()(buffer_->Characters<C>(), inserted.data()) &&
      std::less<>()(inserted.data(), buffer_->Characters<C>() + buffer_->length)) {
    // With a second owner MakeRoom can't reuse or move the buffer, so the inserted view stays
    // valid until the keeper goes.
    keeper = *this;
  }
  const int old_length = GetLength();
  // Counted in 64 bits, so that a sum too large reaches the check in MakeRoom instead of
  // overflowing.
  const std::int64_t length = old_length - removed + static_cast<std::int64_t>(inserted.size());
  // Room for the longer of the two texts: the tail is still to be moved from its old place, and a
  // smaller copy would have lost it.
  C* const characters = MakeRoom<C>(std::max<std::int64_t>(old_length, length));
  C* const place = characters + position;
  const auto tail = static_cast<std::size_t>(old_length - position - removed);
  // The tail goes first, or the inserted text would overwrite it, and by memmove, as both places
  // may overlap. In "abcd" with 1 removed at 1 and "XY" inserted, "cd" moves from 2 to 3 and the
  // result is "aXYcd".
  std::memmove(place + inserted.size(), place + removed, tail * sizeof(C));
  std::copy(inserted.begin(), inserted.end(), place);
  characters[length] = 0;
  buffer_->length = static_cast<std::int32_t>(length);
  return buffer_->length;
}

// ---- Making strings ------------------------------------------------------------

template <class C>
qvString qvString::Make(std::basic_string_view<C> text, int encoding) {
  qvString string;
  // Width and encoding are set before the test for empty text, so an empty result has them without
  // owning a buffer.
  string.character_size_ = SizeOf<C>;
  string.setEncoding(encoding);
  if (text.empty()) return string;
  // The new string has no buffer yet, so the text is copied into fresh memory and may be a view of
  // the string that the result replaces.
  C* const characters = string.MakeRoom<C>(static_cast<std::int64_t>(text.size()));
  std::copy(text.begin(), text.end(), characters);
  characters[text.size()] = 0;
  string.buffer_->length = static_cast<std::int32_t>(text.size());
  return string;
}

qvString qvString::FromBytes(std::string_view bytes, int encoding) {
  return Make(bytes, encoding);
}
qvString qvString::FromWide(std::u16string_view text, int encoding) {
  return Make(text, encoding);
}

qvString qvString::FromUTF8(std::string_view text) {
  return FromWide(UTF8ToWide(text));
}

qvString qvString::FromPDFText(std::string_view bytes) {
  qvString string;
  string.SetFromPDFText(bytes);
  return string;
}

// ---- Reading -------------------------------------------------------------------

std::u16string qvString::ToWide() const {
  // Bytes are read as Windows-1252 here, whatever the encoding mark says.
  return IsUnicode() ? std::u16string(Wide()) : Windows1252ToWide(Bytes());
}

std::string qvString::ToUTF8() const {
  return IsUnicode() ? WideToUTF8(Wide()) : WideToUTF8(Windows1252ToWide(Bytes()));
}

bool qvString::IsLatin1() const {
  // Reads the wide characters without a check, so the caller has to know that the string is wide.
  const std::u16string_view text = Wide();
  return std::all_of(text.begin(), text.end(), [](char16_t c) { return c < 256; });
}

// ---- Comparing -----------------------------------------------------------------

bool qvString::IsEqual(const qvString& other, bool case_sensitive) const {
  return other.IsUnicode() ? IsEqualW(other.Wide(), case_sensitive)
                           : IsEqualA(other.Bytes(), case_sensitive);
}

bool qvString::IsEqualA(std::string_view text, bool case_sensitive) const {
  // Lengths can be compared across widths, because in Windows-1252 one byte is one wide character.
  if (text.size() != static_cast<std::size_t>(GetLength())) return false;
  return IsUnicode() ? Equal<char16_t>(Wide(), Windows1252ToWide(text), case_sensitive)
                     : Equal(Bytes(), text, case_sensitive);
}

bool qvString::IsEqualW(std::u16string_view text, bool case_sensitive) const {
  if (text.size() != static_cast<std::size_t>(GetLength())) return false;
  // The converted text is a temporary that lives to the end of this statement, long enough for the
  // view of it.
  return Equal<char16_t>(IsUnicode() ? Wide() : Windows1252ToWide(Bytes()), text, case_sensitive);
}

std::uint64_t qvString::Hash() const {
  return IsUnicode() ? HashText(Wide()) : HashText(Bytes());
}

// ---- Searching -----------------------------------------------------------------

template <class C>
int qvString::FindSame(std::basic_string_view<C> text, int start, bool case_sensitive) const {
  // A start at the very end finds nothing, which is what ends loops like the one in Split.
  if (start < 0 || start >= GetLength()) return -1;
  const std::basic_string_view<C> all = View<C>();
  const auto from = static_cast<std::size_t>(start);
  const std::size_t found =
      case_sensitive ? all.find(text, from) : FindIgnoringCase(all, text, from);
  return found == all.npos ? -1 : static_cast<int>(found);
}

int qvString::Find(const qvString& text, int start, bool case_sensitive) const {
  return text.IsUnicode() ? FindW(text.Wide(), start, case_sensitive)
                          : FindA(text.Bytes(), start, case_sensitive);
}

int qvString::FindA(std::string_view text, int start, bool case_sensitive) const {
  if (text.empty()) return -1;
  return IsUnicode() ? FindSame<char16_t>(Windows1252ToWide(text), start, case_sensitive)
                     : FindSame(text, start, case_sensitive);
}

int qvString::FindW(std::u16string_view text, int start, bool case_sensitive) const {
  if (IsUnicode()) return FindSame(text, start, case_sensitive);
  // The search runs in the string's own width, so positions need no conversion; a text without an
  // 8-bit form can't be found.
  const auto narrow = Narrowed(text);
  return narrow ? FindSame<char>(*narrow, start, case_sensitive) : -1;
}

int qvString::FindCharA(char character, int start, bool case_sensitive) const {
  return FindA({&character, 1}, start, case_sensitive);
}

int qvString::FindCharW(char16_t character, int start, bool case_sensitive) const {
  return FindW({&character, 1}, start, case_sensitive);
}

int qvString::ReverseFind(char character, int before) const {
  return ReverseFindW(Windows1252ToWide(character), before);
}

int qvString::ReverseFindW(char16_t character, int before) const {
  const auto last = [before](auto text, auto wanted) {
    // The limit itself is excluded: with before at 3, the places 0 to 2 are searched. A negative
    // one searches all.
    if (before >= 0) text = text.substr(0, static_cast<std::size_t>(before));
    const std::size_t found = text.rfind(wanted);
    return found == text.npos ? -1 : static_cast<int>(found);
  };
  if (IsUnicode()) return last(Wide(), character);
  const int code = WideToWindows1252(character);
  // A negative code means that the character has none in Windows-1252, so an 8-bit string can't
  // hold it.
  return code < 0 ? -1 : last(Bytes(), static_cast<char>(code));
}

// ---- Changing ------------------------------------------------------------------

// 8-bit text as wide text, for operations that bring in wide characters.
void qvString::Widen() {
  // The whole buffer is replaced, so pointers and views taken from the string before are no longer
  // to be used.
  if (!IsUnicode()) *this = Make<char16_t>(Windows1252ToWide(Bytes()), Wide16);
}

int qvString::Insert(int position, const qvString& text) {
  return text.IsUnicode() ? InsertW(position, text.Wide()) : InsertA(position, text.Bytes());
}

int qvString::InsertA(int position, std::string_view text) {
  if (text.empty()) return GetLength();
  if (IsUnicode()) return InsertW(position, Windows1252ToWide(text));
  // An empty string has no text that its encoding mark could describe, so it takes the ordinary
  // one of what comes in.
  if (IsEmpty()) encoding_ = Narrow8;
  return Splice(std::clamp(position, 0, GetLength()), 0, text);
}

int qvString::InsertW(int position, std::u16string_view text) {
  if (text.empty()) return GetLength();
  // Has to come before Splice, which treats the buffer as having the width of what is inserted.
  Widen();
  if (IsEmpty()) encoding_ = Wide16;
  return Splice(std::clamp(position, 0, GetLength()), 0, text);
}

int qvString::Delete(int position, int count) {
  const int length = GetLength();
  position = std::clamp(position, 0, length);
  // Limiting both values keeps Splice within the text: position 3 and count 10 in a text of 5
  // remove the last 2.
  count = std::clamp(count, 0, length - position);
  // Without anything to remove, a shared buffer is left shared.
  if (count != 0) {
    if (IsUnicode()) {
      Splice<char16_t>(position, count, {});
    } else {
      Splice<char>(position, count, {});
    }
  }
  return length;
}

void qvString::SetAtA(int index, char character) {
  if (index < 0 || index >= GetLength()) return;
  if (IsUnicode()) {
    Writable<char16_t>()[index] = Windows1252ToWide(character);
  } else {
    Writable<char>()[index] = character;
  }
}

void qvString::SetAtW(int index, char16_t character) {
  if (index < 0 || index >= GetLength()) return;
  // An 8-bit string becomes wide even if the character would fit; Windows-1252 maps one to one, so
  // the index stays right.
  Widen();
  Writable<char16_t>()[index] = character;
}

template <class C>
int qvString::ReplaceAll(std::basic_string_view<C> old_text, std::basic_string_view<C> new_text) {
  if (IsEmpty() || old_text.empty()) return 0;
  // The result is collected apart, so this view and the two arguments stay valid up to the
  // assignment, even if they point into this string.
  const std::basic_string_view<C> all = View<C>();
  std::size_t found = all.find(old_text);
  if (found == all.npos) return 0;
  std::basic_string<C> result;
  std::size_t rest = 0;
  int count = 0;
  // The search goes on behind what was replaced, so new text is not searched again: "aaa" with
  // "aa" replaced by "b" gives "ba" and a count of 1.
  for (; found != all.npos; found = all.find(old_text, rest)) {
    result.append(all, rest, found - rest).append(new_text);
    rest = found + old_text.size();
    ++count;
  }
  result.append(all, rest);
  *this = Make<C>(result, encoding_);
  return count;
}

int qvString::ReplaceA(std::string_view old_text, std::string_view new_text) {
  return IsUnicode()
             ? ReplaceAll<char16_t>(Windows1252ToWide(old_text), Windows1252ToWide(new_text))
             : ReplaceAll(old_text, new_text);
}

int qvString::ReplaceW(std::u16string_view old_text, std::u16string_view new_text) {
  if (!IsUnicode()) {
    const auto narrow_old = Narrowed(old_text);
    const auto narrow_new = Narrowed(new_text);
    // Text that has no 8-bit form can't occur here, so the string is left as it is.
    if (!narrow_old) return -1;
    if (narrow_new) return ReplaceAll<char>(*narrow_old, *narrow_new);
    // The old text would fit but the new one doesn't, so the whole string has to become wide
    // before it can take it.
    Widen();
  }
  return ReplaceAll(old_text, new_text);
}

int qvString::ReplaceCharA(char old_character, char new_character) {
  if (IsUnicode()) {
    return ReplaceCharW(Windows1252ToWide(old_character), Windows1252ToWide(new_character));
  }
  // A character replaced by itself counts as no replacement and spares the copy.
  if (old_character == new_character) return 0;
  return ReplaceAll<char>({&old_character, 1}, {&new_character, 1});
}

int qvString::ReplaceCharW(char16_t old_character, char16_t new_character) {
  if (!IsUnicode()) return -1;
  if (old_character == new_character) return 0;
  return ReplaceAll<char16_t>({&old_character, 1}, {&new_character, 1});
}

int qvString::BlankControlChars() {
  // Generic, so that one body serves both widths. Writable has run before it, so GetAt reads the
  // same buffer that is written here.
  const auto blank = [this](auto* characters) {
    int count = 0;
    for (int i = 0; i < GetLength(); ++i) {
      if (GetAt(i) >= 32) continue;
      characters[i] = ' ';
      ++count;
    }
    return count;
  };
  if (IsEmpty()) return 0;
  return IsUnicode() ? blank(Writable<char16_t>()) : blank(Writable<char>());
}

// ---- Parts of the text ---------------------------------------------------------

qvString qvString::Mid(int start, int count) const {
  const int length = GetLength();
  // A request that covers everything returns the string itself, with its width and mark.
  if (start <= 0 && count >= length) return *this;
  start = std::clamp(start, 0, length);
  // A negative start moves to 0 without shortening the count: start -2 and count 3 give the first
  // 3 characters. Subtracting the start after its limit keeps the sum within the text.
  count = std::clamp(count, 0, length - start);
  qvString part;  // when empty it is wide, like every new string
  if (count == 0) {
    part.encoding_ = encoding_;
  } else if (IsUnicode()) {
    part = Make(Wide().substr(static_cast<std::size_t>(start), static_cast<std::size_t>(count)),
                encoding_);
  } else {
    part = Make(Bytes().substr(static_cast<std::size_t>(start), static_cast<std::size_t>(count)),
                encoding_);
  }
  return part;
}

qvString qvString::GetToken(int start, std::u16string_view delimiters) const {
  if (IsEmpty() || delimiters.empty()) return *this;
  int end = start;
  // The delimiter isn't part of the token; a start that is on one gives an empty token, and
  // without any the token runs to the end.
  while (end < GetLength() && delimiters.find(GetAt(end)) == delimiters.npos)
    ++end;
  return Mid(start, end - start);
}

HRESULT qvString::Split(std::u16string_view separator, qvArray<qvString>& pieces) const {
  if (separator.empty() || IsEmpty()) return E_FAIL;
  const int step = static_cast<int>(separator.size());
  int start = 0;
  // "a,b,," gives "a", "b", "" and, from the call behind the loop, another "". There are as many
  // pieces as separators and one more.
  for (int found = 0; (found = FindW(separator, start)) >= 0; start = found + step) {
    pieces.Add(Mid(start, found - start));
  }
  pieces.Add(Mid(start));
  return S_OK;
}

HRESULT qvString::SplitChar(char16_t separator, qvArray<qvString>& pieces) const {
  if (!IsUnicode() && separator > 255) return E_FAIL;
  // Unlike Split, which fails on an empty string, this gives one empty piece.
  if (IsEmpty()) {
    pieces.Add(*this);
    return S_OK;
  }
  return Split({&separator, 1}, pieces);
}

// ---- Formatting ----------------------------------------------------------------

template <class C>
void qvString::SetFormatted(std::basic_string<C> text) {
  // A marked encoding survives if the new text has the width it belongs to; otherwise the text
  // gets the ordinary one for its width.
  const int ordinary = sizeof(C) == 1 ? Narrow8 : Wide16;
  const int marked = sizeof(C) == 1 ? MarkedNarrow : MarkedWide;
  *this = Make<C>(text, encoding_ == marked ? marked : ordinary);
}
// The template is defined in this source, so the two widths have to be instantiated here for
// callers elsewhere.
template void qvString::SetFormatted(std::string text);
template void qvString::SetFormatted(std::u16string text);

// ---- Width and encoding --------------------------------------------------------

void qvString::Resize(int character_size) {
  if ((character_size != 1 && character_size != 2) || character_size == character_size_) return;
  if (IsEmpty()) {
    // An empty string may still own a buffer, whose capacity counts characters of the old width,
    // so it can't be kept.
    Release();
    character_size_ = static_cast<std::int16_t>(character_size);
  } else if (character_size == 2) {
    const std::string_view text = Bytes();
    std::u16string wide(text.size(), u'\0');
    // Codes are carried over by number, not through Windows-1252: 0x80 becomes U+0080, where Widen
    // would make it U+20AC.
    std::transform(text.begin(), text.end(), wide.begin(),
                   [](char c) { return static_cast<unsigned char>(c); });
    *this = Make<char16_t>(wide, Wide16);
  } else {
    const std::u16string_view text = Wide();
    std::string narrow(text.size(), '\0');
    // Only the low byte is kept, so U+20AC would become 0xAC; who needs the characters preserved
    // has to check first.
    std::transform(text.begin(), text.end(), narrow.begin(),
                   [](char16_t c) { return static_cast<char>(c); });
    *this = Make<char>(narrow, Narrow8);
  }
}

bool qvString::NarrowIfPossible() {
  // With all units below 256, dropping the high byte in Resize loses nothing.
  if (IsEmpty() || !IsUnicode() || !IsLatin1()) return false;
  Resize(1);
  return true;
}

void qvString::ToMultiByte() {
  if (!IsUnicode()) return;
  if (IsEmpty()) {
    // An empty string has nothing to convert, so changing its width is enough.
    Resize(1);
  } else {
    *this = Make<char>(WideToWindows1252(Wide()), Narrow8);
  }
}

void qvString::SetFromPDFText(std::string_view bytes) {
  // Taking a part of a shorter text is allowed, so one byte or none simply matches no mark.
  const std::string_view mark = bytes.substr(0, 2);
  if (bytes.empty()) {
    Release();
  } else if (mark == "\xFE\xFF" || mark == "\xFF\xFE") {
    const std::u16string text =
        DecodeText(bytes.substr(2), mark[0] == '\xFE' ? TextEncoding::UTF16BigEndian
                                                      : TextEncoding::UTF16LittleEndian);
    // The cut at a zero has to wait for the decoding, since in UTF-16 every plain ASCII letter has
    // a zero byte.
    SetFormatted(WithoutLanguages(UpToZero<char16_t>(text)));
  } else if (bytes.starts_with("\xEF\xBB\xBF")) {
    // In UTF-8 a zero byte is nothing but the character zero, so here the bytes can be cut before
    // decoding.
    SetFormatted(WithoutLanguages(UTF8ToWide(UpToZero(bytes.substr(3)))));
  } else if (bytes = UpToZero(bytes); ReadsTheSameInPDF(bytes)) {
    SetFormatted(std::string(bytes));
  } else {
    // Some byte means another character in PDFDocEncoding, such as 0x80 for U+2022, so the text
    // becomes wide, one unit for each byte.
    std::u16string text(bytes.size(), u'\0');
    std::transform(bytes.begin(), bytes.end(), text.begin(), PDFDocToWide);
    SetFormatted(std::move(text));
  }
}

std::string qvString::GetBytes() const {
  if (IsEmpty()) return {};
  // Bytes without a mark are read back as PDFDocEncoding, so they go out unchanged only if that
  // gives the same characters.
  if (!IsUnicode() && ReadsTheSameInPDF(Bytes())) return std::string(Bytes());
  const std::u16string text = ToWide();
  std::string bytes = "\xFE\xFF";
  // Two bytes for the mark and two for each unit.
  bytes.reserve(2 + 2 * text.size());
  for (const char16_t unit : text) {
    // The high byte comes first, as the mark announces: U+20AC is written as 0x20, 0xAC. Surrogate
    // pairs go out unit by unit in their order.
    bytes += static_cast<char>(unit >> 8);
    bytes += static_cast<char>(unit);
  }
  return bytes;
}
