// The String constructor and the methods of strings. Positions count characters.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

#include "javascript/engine/library/library.h"
#include "javascript/engine/library/string_case.h"
#include "javascript/engine/regexp/regexp.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_builder.h"
#include "javascript/engine/values/utf8.h"
#include "javascript/engine/values/wrappers.h"

namespace {

// The text that a method is called on.
JSString* ThisText(JSEnvironment& environment, JSLocalRoots& roots) {
  // Whatever the method is called on is converted first, so these methods also work on numbers and
  // on objects that aren't Strings.
  return environment.ThisValue().ToString(roots);
}

// A position among so many characters, moved to the nearest one there is.
std::uint32_t Clamp(double position, std::uint32_t length) {
  // Written so that NaN ends up here too. The cast below then sees only numbers from 0 up to the
  // length, and infinity becomes the length.
  if (!(position > 0)) return 0;
  return position < length ? static_cast<std::uint32_t>(position) : length;
}

// The same, but a negative one counts from the end.
std::uint32_t ClampFromEnd(double position, std::uint32_t length) {
  // Among 5 characters, -2 becomes 3, while -9 becomes -4 and is then moved to 0.
  return Clamp(position < 0 ? position + length : position, length);
}

// An argument that may be missing and stands for the end of the text then.
double EndArgument(JSValue argument, JSLocalRoots& roots) {
  // Clamp turns the infinity into the length. An undefined that is passed explicitly counts as
  // missing as well.
  return argument.IsUndefined() ? std::numeric_limits<double>::infinity()
                                : argument.ToInteger(roots);
}

// Doesn't convert like ThisText: only a string, or an object that holds one, has an answer here.
JSValue StringToText(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSValue value = environment.ThisValue();
  if (value.IsString()) return value;
  const auto* object = JSCast<JSStringObject>(value);
  if (object == nullptr) {
    // This has to leave the method by throwing, because object is null and is used right below.
    JSThrowError(JSErrorKind::TypeError, "String method applied to an object which isn't a String",
                 roots);
  }
  return object->Value();
}

JSValue CharAt(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  const double position = arguments[0].ToInteger(roots);
  // Compares the number before it is cast, so that a negative, too large or infinite position
  // gives an empty text and never becomes an index.
  if (!(position >= 0 && position < text->Length())) return roots.NewString("");
  const auto index = static_cast<std::uint32_t>(position);
  return roots.CharacterRange(text, index, index + 1);
}

JSValue CharCodeAt(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const JSString* text = ThisText(environment, roots);
  const double position = arguments[0].ToInteger(roots);
  // The same check as in CharAt, but no character means NaN here.
  if (!(position >= 0 && position < text->Length()))
    return std::numeric_limits<double>::quiet_NaN();
  // The text is UTF-8, so the position in characters has to become an offset in bytes before
  // anything can be decoded there.
  return JSDecodeUTF8(text->Text(), text->ByteOffset(static_cast<std::uint32_t>(position))).code;
}

JSValue Slice(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  // Both ends may count from the back: of "abcdef", slice(-3, -1) takes the characters from 3 up
  // to 5, "de".
  const std::uint32_t begin = ClampFromEnd(arguments[0].ToInteger(roots), text->Length());
  const std::uint32_t end = ClampFromEnd(EndArgument(arguments[1], roots), text->Length());
  // An end before the beginning gives an empty text; unlike in Substring, the two aren't swapped.
  return roots.CharacterRange(text, begin, std::max(begin, end));
}

JSValue Substring(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  // Negative positions become 0 here and don't count from the end.
  const std::uint32_t one = Clamp(arguments[0].ToInteger(roots), text->Length());
  const std::uint32_t other = Clamp(EndArgument(arguments[1], roots), text->Length());
  // The smaller position is the beginning, whatever the order: of "abcdef", both substring(4, 1)
  // and substring(1, 4) give "bcd".
  return roots.CharacterRange(text, std::min(one, other), std::max(one, other));
}

JSValue Substr(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  const std::uint32_t begin = ClampFromEnd(arguments[0].ToInteger(roots), text->Length());
  // The second argument is a number of characters, not a position. It is limited to what is left
  // behind begin, so the sum below can't pass the end: of "abcdef", substr(-3, 9) has begin 3 and
  // count 3.
  const std::uint32_t count = Clamp(EndArgument(arguments[1], roots), text->Length() - begin);
  return roots.CharacterRange(text, begin, begin + count);
}

JSValue Concat(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  // Joins from left to right and converts each argument just before it is added. Without arguments
  // the text itself is the answer.
  for (const JSValue argument : arguments) {
    text = roots.Concatenate(text, argument.ToString(roots));
  }
  return text;
}

// ---- Searching for text ----

constexpr std::size_t nowhere = std::string_view::npos;

// Of a longer search, so much is done at a time before somebody may look at the clock.
constexpr std::size_t stretch = std::size_t{1} << 20;

// Searches for a text of any length in one pass: by a number that stands for the characters of a
// place as a whole, and follows from that of the place before. Knows no directions: it takes
// iterators either way.
template <class Iterator>
Iterator FindInOnePass(Iterator begin, Iterator end, Iterator wanted, Iterator wanted_end,
                       JSHeap& heap) {
  // Every number stays below the prime, which is less than 2 to the 31st, and the base is smaller
  // still. A product and one more character therefore fit into 64 bits without overflow.
  constexpr std::uint64_t prime = 0x7FFFFFFF;
  constexpr std::uint64_t base = 0x3C6EF373;
  const auto add = [](std::uint64_t number, char next) {
    return (number * base + static_cast<unsigned char>(next)) % prime;
  };
  // The number of a place is that of its characters read as digits to the given base, modulo the
  // prime.
  std::uint64_t wanted_number = 0;
  std::uint64_t number = 0;
  std::uint64_t weight = 1;  // of a place's first character once the place is left
  Iterator place_end = begin;
  // Reads as many characters from begin as the wanted text has, without looking at end. The caller
  // has to make sure that there are so many; Find and FindLast both compare the sizes first.
  for (Iterator next = wanted; next != wanted_end; ++next, ++place_end) {
    wanted_number = add(wanted_number, *next);
    number = add(number, *place_end);
    // Ends up as the base to the power of the wanted length, because the first character has been
    // multiplied once more by the time it is taken out.
    weight = weight * base % prime;
    heap.CountWork(1);
  }
  for (;; ++begin, ++place_end) {
    // Different characters can share a number, so equal numbers only make a place worth comparing.
    // Without the comparison a wrong place could be answered.
    if (number == wanted_number) {
      heap.CountRead(static_cast<std::size_t>(wanted_end - wanted));
      if (std::equal(wanted, wanted_end, begin)) return begin;
    }
    // Stands behind the comparison, so that the last possible place is looked at too.
    if (place_end == end) return end;
    // begin is still the place being left. With two characters, "ab" becomes "bc" as (a * base +
    // b) * base + c, less a * base * base, which is b * base + c.
    const std::uint64_t left = weight * static_cast<unsigned char>(*begin) % prime;
    // The prime is added before the subtraction because the numbers have no sign: left may be
    // larger, and the difference would wrap around.
    number = (add(number, *place_end) + prime - left) % prime;
    heap.CountWork(1);
  }
}

// In time that doesn't depend on how often the beginning of the wanted text occurs.
std::size_t Find(std::string_view text, std::string_view wanted, std::size_t position,
                 JSHeap& heap) {
  // An empty text is found at position itself, and a single character needs no more than a plain
  // search.
  if (wanted.size() < 2) return text.find(wanted, position);
  // position must not be greater than the size of the text, or the subtraction wraps around and
  // the check lets everything pass.
  if (wanted.size() > text.size() - position) return nowhere;
  // Neighbouring parts in the loop below overlap by nearly the length of the wanted text. Beyond a
  // stretch they would share more than they advance, and the same bytes would be read many times.
  if (wanted.size() > stretch) {
    const char* found = FindInOnePass(text.data() + position, text.data() + text.size(),
                                      wanted.data(), wanted.data() + wanted.size(), heap);
    // The end of the text means that nothing was found. A real match can't begin there, since the
    // wanted text isn't empty.
    return found == text.data() + text.size() ? nowhere : found - text.data();
  }
  for (; position + wanted.size() <= text.size(); position += stretch) {
    // Each part is longer than a stretch by one byte less than the wanted text, so a match across
    // the border isn't lost. For 3 wanted bytes, a part has 1048578 bytes and covers the
    // beginnings 0 to 1048575; the next part goes on at 1048576.
    const std::string_view part = text.substr(position, stretch + wanted.size() - 1);
    const void* found = memmem(part.data(), part.size(), wanted.data(), wanted.size());
    const std::size_t passed = found ? static_cast<const char*>(found) - part.data() : part.size();
    // Counted after every part, found or not, and only as far as the search had to go.
    heap.CountWork(passed);
    if (found) return position + passed;
  }
  return nowhere;
}

// Finds the last match that begins at position or before it.
std::size_t FindLast(std::string_view text, std::string_view wanted, std::size_t position,
                     JSHeap& heap) {
  constexpr std::size_t short_text = 16;
  // Has to come first: the next line subtracts the sizes, which would wrap around.
  if (wanted.size() > text.size()) return nowhere;
  // Cuts the text where a match beginning at the last allowed place would end. With 10 bytes, 3
  // wanted ones and position 4, the first 7 bytes remain; with position 20 all 10 do.
  text = text.substr(0, std::min(position, text.size() - wanted.size()) + wanted.size());
  // rfind may compare the wanted text anew at every place, so it gets only sizes for which that
  // stays cheap.
  if (wanted.empty() || (wanted.size() <= short_text && text.size() <= stretch)) {
    return text.rfind(wanted);
  }
  // Both texts are read backwards, so the first match found is the last one in the text.
  const auto found =
      FindInOnePass(text.rbegin(), text.rend(), wanted.rbegin(), wanted.rend(), heap);
  // found stands on the last character of the match, seen from the front. For "ab" in "abcab" that
  // would be 5 bytes up to there, less 2 wanted ones, so the match begins at byte 3.
  return found == text.rend() ? nowhere : text.rend() - found - wanted.size();
}

// The searches work in bytes, but scripts get positions in characters, or -1 for nothing found.
JSValue IndexAt(const JSString* text, std::size_t byte) {
  return byte == nowhere ? -1.0 : text->CharacterIndex(static_cast<std::uint32_t>(byte));
}

// Where a search begins, in bytes. A position before the text counts as one behind it.
std::uint32_t SearchStart(const JSString* text, double position) {
  // In "abc", a start of -1 becomes byte 3, so a search forward for "a" finds nothing, while one
  // backward covers the whole text.
  return position < 0 ? text->ByteLength() : text->ByteOffset(Clamp(position, text->Length()));
}

JSValue IndexOf(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const JSString* text = ThisText(environment, roots);
  const JSString* wanted = arguments[0].ToString(roots);
  const std::uint32_t start = SearchStart(text, arguments[1].ToInteger(roots));
  return IndexAt(text, Find(text->Text(), wanted->Text(), start, roots.Heap()));
}

JSValue LastIndexOf(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const JSString* text = ThisText(environment, roots);
  const JSString* wanted = arguments[0].ToString(roots);
  // The number of arguments decides, not the value: without a second argument the search begins at
  // the end, and only a given one is converted to a number.
  const std::uint32_t start =
      arguments.Count() < 2 ? text->ByteLength() : SearchStart(text, arguments[1].ToInteger(roots));
  return IndexAt(text, FindLast(text->Text(), wanted->Text(), start, roots.Heap()));
}

// ---- Regular expressions ----

JSValue Match(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // The argument becomes an expression before this becomes text, so if both conversions fail, the
  // error is that of the argument.
  JSRegExp* expression = JSToRegExp(arguments[0], roots);
  return JSStringMatch(expression, ThisText(environment, roots), roots);
}

JSValue Search(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSRegExp* expression = JSToRegExp(arguments[0], roots);
  return JSStringSearch(expression, ThisText(environment, roots), roots);
}

// Builds the result of String.replace from one match after the other.
class Replacement {
 public:
  // The value is a function to ask, or text with marks like $1.
  Replacement(JSString* text, JSValue value, JSLocalRoots& roots)
      : text_(text), roots_(roots), result_(roots) {
    if (value.IsObject() && value.AsObject()->IsFunction()) {
      function_ = value.AsObject();
    } else {
      // Only a view of the converted string is kept, so that string has to outlive this object.
      pattern_ = value.ToString(roots)->Text();
    }
  }

  // Matches have to come in the order of the text and must not overlap, because each call first
  // copies what lies between done_ and the match. With "-" replaced by "+" in "a-b-c", done_ goes
  // from 0 to 2 to 4, and Finish adds the "c".
  void Replace(const JSRegExpMatch& match) {
    result_.Append(Text(done_, match.Begin()));
    if (function_ != nullptr) {
      AppendAnswer(match);
    } else {
      AppendPattern(match);
    }
    done_ = match.End();
    changed_ = true;
  }

  JSString* Finish() {
    // Without a match the original string is the answer, and nothing is copied.
    if (!changed_) return text_;
    return result_.Append(Text(done_, text_->ByteLength())).Finish();
  }

 private:
  // Takes bytes, not characters. begin must not be greater than end, or the length wraps around.
  std::string_view Text(std::uint32_t begin, std::uint32_t end) const {
    return text_->Text().substr(begin, end - begin);
  }

  void AppendAnswer(const JSRegExpMatch& match) {
    // Each call has roots of its own, so what one match needs is let go before the next and
    // doesn't pile up over a long text.
    JSLocalRoots roots(roots_.Heap());
    std::vector<JSValue> arguments;
    // Group 0 is the whole match. For /a(b)/ in "xaby" the function gets "ab", "b", 1 and "xaby".
    for (std::size_t group = 0; group < match.GroupCount(); ++group) {
      arguments.push_back(roots.Substring(text_, match.Begin(group), match.End(group)));
    }
    arguments.push_back(text_->CharacterIndex(match.Begin()));
    arguments.push_back(text_);
    JSEnvironment environment(roots.Heap());
    // The answer is copied into the result while the local roots still hold it.
    result_.Append(function_->Call(environment, arguments, roots).ToString(roots)->Text());
  }

  void AppendPattern(const JSRegExpMatch& match) {
    std::string_view rest = pattern_;
    for (;;) {
      // With "<$&>" and the match "ab", this appends "<", then AppendMark adds "ab" and takes the
      // "&", and the last turn appends ">" and returns.
      const std::size_t mark = rest.find('$');
      result_.Append(rest.substr(0, mark));
      if (mark == nowhere) return;
      rest.remove_prefix(mark + 1);
      rest.remove_prefix(AppendMark(rest, match));
    }
  }

  // What "$" stands for with the characters behind it; answers how many of those belong to it.
  std::size_t AppendMark(std::string_view behind, const JSRegExpMatch& match) {
    // A "$" at the very end has nothing behind it. The zero matches no case, so it ends up as a
    // plain "$" below.
    switch (behind.empty() ? '\0' : behind[0]) {
      case '$':
        result_.Append("$");
        return 1;
      case '&':
        result_.Append(Text(match.Begin(), match.End()));
        return 1;
      case '`':
        result_.Append(Text(0, match.Begin()));
        return 1;
      case '\'':
        result_.Append(Text(match.End(), text_->ByteLength()));
        return 1;
      default:
        break;
    }
    // $12 is group 12 if there is one, else group 1 and a "2".
    for (const std::size_t digits : {2, 1}) {
      std::size_t group = 0;
      const char* end = behind.data() + std::min(digits, behind.size());
      const auto read = std::from_chars(behind.data(), end, group);
      // Two digits count only if both were read. Group 0 is no mark, and the check also catches an
      // empty rest, for which the number stays 0. GroupCount includes group 0, so with one group
      // it is 2, and 12 is refused before 1 is accepted.
      if (read.ptr != end || group == 0 || group >= match.GroupCount()) continue;
      result_.Append(Text(match.Begin(group), match.End(group)));
      return read.ptr - behind.data();
    }
    // No mark at all: the "$" stands for itself, and AppendPattern goes on with the characters
    // behind it.
    result_.Append("$");
    return 0;
  }

  JSString* text_;
  JSLocalRoots& roots_;
  JSObject* function_ = nullptr;
  std::string_view pattern_;
  JSTextBuilder result_;
  std::uint32_t done_ = 0;  // bytes of the text that the result covers
  bool changed_ = false;
};

JSValue Replace(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  auto* expression = JSCast<JSRegExp>(arguments[0]);
  // Anything but a regular expression is looked for as plain text, and only its first occurrence
  // is replaced.
  if (expression == nullptr) {
    const JSString* wanted = arguments[0].ToString(roots);
    Replacement replacement(text, arguments[1], roots);
    const std::size_t found = Find(text->Text(), wanted->Text(), 0, roots.Heap());
    if (found != nowhere) {
      const auto begin = static_cast<std::uint32_t>(found);
      replacement.Replace({begin, begin + wanted->ByteLength()});
    }
    return replacement.Finish();
  }

  Replacement replacement(text, arguments[1], roots);
  const bool global = expression->Flags().global;
  JSRegExpMatch match;
  // Only a global expression goes on after the first match.
  for (bool found = expression->Search(text, 0, match, roots); found;
       found = global && expression->SearchNext(text, match, roots)) {
    replacement.Replace(match);
  }
  // Done even if nothing matched, so that a later use of the same expression begins at the front.
  if (global) expression->SetLastIndex(0, roots);
  return replacement.Finish();
}

// ---- Splitting ----

// The pieces of a text, up to a limit.
class Pieces {
 public:
  Pieces(JSString* text, double limit, JSLocalRoots& roots)
      : text_(text), limit_(limit), array_(roots.Make<JSArray>()) {}

  // The limit is a double so that it can be infinity, which no length reaches. With a limit of 0
  // or less, even the empty array is enough.
  bool AreEnough() const { return array_->Length() >= limit_; }
  void Add(std::uint32_t begin, std::uint32_t end, JSLocalRoots& roots) {
    constexpr std::size_t cost_of_piece = 32;
    // Checked here too, so that the splitting functions can add their last piece without asking.
    if (AreEnough()) return;
    roots.Heap().CountWork(cost_of_piece);
    // The piece needs a root only until the array holds it; otherwise a long text would leave one
    // root for every piece.
    JSLocalRoots turn(roots.Heap());
    array_->Push(turn.Substring(text_, begin, end));
  }
  JSArray* Array() const { return array_; }

 private:
  JSString* text_;
  double limit_;
  JSArray* array_;
};

void SplitIntoCharacters(JSString* text, Pieces& pieces, JSLocalRoots& roots) {
  for (std::uint32_t begin = 0; begin < text->ByteLength() && !pieces.AreEnough();) {
    // Steps by the bytes of each character: "é" has two, so "aé" gives the bytes 0 to 1 and 1 to
    // 3.
    const std::uint32_t end = begin + JSDecodeUTF8(text->Text(), begin).length;
    pieces.Add(begin, end, roots);
    begin = end;
  }
}

void SplitAtText(JSString* text, std::string_view separator, Pieces& pieces, JSLocalRoots& roots) {
  // An empty separator would be found at begin again and again, and the loop below would never
  // advance.
  if (separator.empty()) return SplitIntoCharacters(text, pieces, roots);
  std::uint32_t begin = 0;
  while (!pieces.AreEnough()) {
    const std::size_t found = Find(text->Text(), separator, begin, roots.Heap());
    if (found == nowhere) break;
    pieces.Add(begin, static_cast<std::uint32_t>(found), roots);
    begin = static_cast<std::uint32_t>(found + separator.size());
  }
  // What is left behind the last separator is a piece even when empty: "a,b," gives "a", "b" and
  // "".
  pieces.Add(begin, text->ByteLength(), roots);
}

// What the groups of the separator caught stands between the pieces.
void SplitAtMatches(JSString* text, const JSRegExp* separator, Pieces& pieces,
                    JSLocalRoots& roots) {
  std::uint32_t begin = 0;
  JSRegExpMatch match;
  for (bool found = separator->Search(text, 0, match, roots); found && !pieces.AreEnough();
       found = separator->SearchNext(text, match, roots)) {
    // A match at the very end would only split off an empty piece.
    if (match.Begin() == text->ByteLength()) break;
    if (match.End() == begin) continue;  // no text, right behind the last separator
    pieces.Add(begin, match.Begin(), roots);
    // Groups count towards the limit like other pieces. Splitting "a1b" at /([0-9])/ gives "a",
    // "1" and "b".
    for (std::size_t group = 1; group < match.GroupCount(); ++group) {
      pieces.Add(match.Begin(group), match.End(group), roots);
    }
    begin = match.End();
  }
  pieces.Add(begin, text->ByteLength(), roots);
}

JSValue Split(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  if (arguments.Count() == 0) {
    JSThrowError(JSErrorKind::SyntaxError, "Missing argument", roots);
  }
  const auto* expression = JSCast<JSRegExp>(arguments[0]);
  // An expression isn't converted to text; separator stays null then and isn't used below.
  const JSString* separator = expression ? nullptr : arguments[0].ToString(roots);
  const double limit = arguments.Count() == 2 ? EndArgument(arguments[1], roots)
                                              : std::numeric_limits<double>::infinity();
  Pieces pieces(text, limit, roots);
  // An empty text gives an empty array, whatever the separator.
  if (text->IsEmpty()) return pieces.Array();
  if (expression != nullptr) {
    SplitAtMatches(text, expression, pieces, roots);
  } else {
    SplitAtText(text, separator->Text(), pieces, roots);
  }
  return pieces.Array();
}

// ---- Changing characters ----

template <char32_t (*change)(char32_t)>
JSValue ChangeCase(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSString* string = ThisText(environment, roots);
  std::string_view text = string->Text();
  JSTextBuilder result(roots);
  // Of ASCII text, several characters at a time.
  for (char piece[256]; string->IsAscii() && !text.empty();) {
    // Takes at most 256 bytes and answers how many there were, so the last piece may be shorter.
    const std::size_t size = text.copy(piece, sizeof piece);
    // A byte is a whole character here, and change has to answer ASCII for ASCII, as the result is
    // cut to one byte.
    std::transform(piece, piece + size, piece, [](char character) {
      return static_cast<char>(change(static_cast<unsigned char>(character)));
    });
    result.Append({piece, size});
    text.remove_prefix(size);
  }
  // Nothing is left for this loop if the text was ASCII. Other text arrives here whole.
  for (std::size_t position = 0; position < text.size();) {
    const JSCharacter character = JSDecodeUTF8(text, position);
    result.AppendCharacter(change(character.code));
    // Moves by the length of the character that was read; the changed one may take a different
    // number of bytes.
    position += character.length;
  }
  return result.Finish();
}

// Blanks only; tabs and line ends stay.
JSValue Trim(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  JSString* text = ThisText(environment, roots);
  // Looking at single bytes is enough: in UTF-8 the byte of a blank is never part of another
  // character.
  const std::size_t begin = text->Text().find_first_not_of(' ');
  if (begin == nowhere) return roots.NewString("");
  // Can't fail, since the search above has found something other than a blank.
  const std::size_t end = text->Text().find_last_not_of(' ') + 1;
  return roots.Substring(text, static_cast<std::uint32_t>(begin), static_cast<std::uint32_t>(end));
}

// JSCreateStringPrototype puts in the whole table, so a new method needs only its function and a
// row here.
constexpr JSMethod string_methods[] = {
    {"toString", 0, StringToText},
    {"valueOf", 0, StringToText},
    {"charAt", 1, CharAt},
    {"charCodeAt", 1, CharCodeAt},
    {"slice", 2, Slice},
    {"concat", 1, Concat},
    {"indexOf", 1, IndexOf},
    {"lastIndexOf", 1, LastIndexOf},
    {"match", 1, Match},
    {"search", 1, Search},
    {"toLowerCase", 0, ChangeCase<JSToLowerCase>},
    {"toUpperCase", 0, ChangeCase<JSToUpperCase>},
    {"substring", 2, Substring},
    {"substr", 2, Substr},
    {"replace", 2, Replace},
    {"trim", 0, Trim},
    {"split", 2, Split},
};

// ---- The constructor ----

JSValue FromCharCode(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  JSTextBuilder text(roots);
  // Codes are cut to 16 bits: 65601 gives 65, an "A", while 65536 becomes 0 and adds nothing.
  for (const JSValue argument : arguments) {
    // As in a literal, a zero character is none.
    if (const std::uint16_t code = argument.ToUint16(roots)) text.AppendCharacter(code);
  }
  return text.Finish();
}

constexpr JSMethod string_functions[] = {{"fromCharCode", 1, FromCharCode}};

// Goes by the number of arguments, so an undefined that is passed is converted like any other
// value and isn't taken as missing.
JSString* TextArgument(JSArguments arguments, JSLocalRoots& roots) {
  return arguments.Count() == 0 ? roots.NewString("") : arguments[0].ToString(roots);
}

// Called without new, String only converts and gives a plain string; ConstructString wraps it in
// an object.
JSValue CallString(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return TextArgument(arguments, roots);
}

JSValue ConstructString(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return roots.Make<JSStringObject>(TextArgument(arguments, roots));
}

}  // namespace

JSObject* JSCreateStringPrototype(JSLocalRoots& roots) {
  // The prototype is a String object itself, so StringToText accepts it. Its own prototype is
  // handed over here, unlike in ConstructString, because the one for Strings is just being made.
  auto* prototype =
      roots.Make<JSStringObject>(roots.NewString(""), roots.Heap().GetObjectPrototype());
  JSPutMethods(prototype, string_methods, JSDontEnum | JSDontDelete, roots);
  return prototype;
}

JSFunction* JSCreateStringConstructor(JSLocalRoots& roots) {
  auto* constructor = roots.Make<JSNativeFunction>(CallString, 1, ConstructString);
  JSPutMethods(constructor, string_functions, 0, roots);
  return constructor;
}
