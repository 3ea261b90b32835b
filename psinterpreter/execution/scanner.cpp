/*
 * Turns the bytes of a file or string into one object for each call. Scan takes one token, chosen
 * by its first byte; Next returns a plain object and hands an opening brace to ScanProcedure,
 * which calls Scan until the braces balance. Bytes are consumed from the psFile's window as they
 * are used, so the file keeps the position and nothing here outlives a call. Strings, comments and
 * words that cross a window share the buffer text_, so its content must be used before the next of
 * them is scanned.
 */
#include "psinterpreter/execution/scanner.h"

#include <algorithm>
#include <array>

#include "core/filters/ascii_hex.h"
#include "platform/text.h"
#include "psinterpreter/execution/comments.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/decoders.h"
#include "psinterpreter/files/sources.h"

namespace {

enum class CharacterClass : std::uint8_t { Regular, Space, Delimiter, Control };

// Entries left at zero are Regular, so bytes from 127 up belong to names. Codes below the blank
// become Control first; the white space among them is set afterwards and would be lost in the
// other order.
constexpr std::array<CharacterClass, 256> character_classes = [] {
  std::array<CharacterClass, 256> classes{};
  std::fill_n(classes.begin(), ' ', CharacterClass::Control);
  for (const char space : {'\0', '\t', '\n', '\f', '\r', ' '})
    classes[static_cast<std::uint8_t>(space)] = CharacterClass::Space;
  for (const char delimiter : std::string_view("()<>[]{}/%"))
    classes[static_cast<std::uint8_t>(delimiter)] = CharacterClass::Delimiter;
  return classes;
}();

constexpr int escape_character = 27;  // begins the line with which a printer changes its language
constexpr std::size_t longest_name = 16383;
constexpr std::size_t longest_comment = 255;

std::size_t SkipDigits(std::string_view text, std::size_t at) {
  while (at < text.size() && text[at] >= '0' && text[at] <= '9')
    ++at;
  return at;
}

std::size_t SkipSign(std::string_view text, std::size_t at) {
  return at < text.size() && (text[at] == '+' || text[at] == '-') ? at + 1 : at;
}

// Unsigned arithmetic lets a value fill all 32 bits and turn negative in the cast: 16#FFFFFFFF
// gives -1.
std::optional<psObject> ParseRadixNumber(int radix, std::string_view digits) {
  if (radix < 2 || radix > 36 || digits.empty()) return std::nullopt;
  std::uint32_t value = 0;
  for (const char character : digits) {
    const int digit = DigitValue(character, radix);
    if (digit < 0) return std::nullopt;
    value = value * static_cast<std::uint32_t>(radix) + static_cast<std::uint32_t>(digit);
  }
  return psObject::Integer(static_cast<std::int32_t>(value));
}

// Nothing means that the word is a name, as for `+`, `.` or `1e`; a number too large for a real
// throws instead.
std::optional<psObject> ParseNumber(std::string_view text) {
  const std::size_t first = SkipSign(text, 0);
  std::size_t at = SkipDigits(text, first);
  std::size_t digits = at - first;
  // Eighteen digits can't overflow 64 bits. A whole number outside 32 bits, such as 2147483648,
  // falls through and becomes a real.
  if (digits > 0 && at == text.size() && digits <= 18) {
    std::int64_t value = 0;
    for (const char digit : text.substr(first))
      value = value * 10 + (digit - '0');
    if (text[0] == '-') value = -value;
    if (std::in_range<std::int32_t>(value))
      return psObject::Integer(static_cast<std::int32_t>(value));
  }
  // A sign rules out this form. 8#17 gives 1 * 8 + 7 = 15, while a bad radix or digit makes the
  // whole word a name.
  if (first == 0 && digits > 0 && at < text.size() && text[at] == '#') {
    return ParseRadixNumber(ReadInteger(text), text.substr(at + 1));
  }
  if (at < text.size() && text[at] == '.') {
    at = SkipDigits(text, at + 1);
    // The point isn't a digit: `-12.5` gives 5 - 1 - 1 = 3, and a lone `.` gives 0.
    digits = at - first - 1;
  }
  if (digits == 0) return std::nullopt;
  if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
    const std::size_t exponent = SkipSign(text, at + 1);
    at = SkipDigits(text, exponent);
    if (at == exponent) return std::nullopt;
  }
  if (at != text.size()) return std::nullopt;
  const double value = ReadNumber(text);
  // Written as a negation so that NaN, for which `<=` is false, fails too.
  if (!(std::fabs(value) <= std::numeric_limits<float>::max())) psThrow(psErrorCode::LimitCheck);
  return psObject::Real(value);
}

class Scanner {
 public:
  Scanner(psInterpreter& ps, psFile& file) : ps_(ps), file_(file) {}

  std::optional<psObject> Next() {
    psObject object;
    switch (Scan(object)) {
      case Token::Object:
        return object;
      case Token::Open:
        return ScanProcedure();
      case Token::Close:
        psThrow(psErrorCode::SyntaxError);
      default:
        return std::nullopt;
    }
  }

 private:
  enum class Token { Object, Open, Close, End };

  // Without recursion: the elements of all open procedures lie in one list.
  psObject ScanProcedure() {
    constexpr std::size_t tokens_between_checks = 4096;
    std::vector<psObject> elements;
    // Where the elements of each open procedure begin. For `{1 {2 3} 4}` the inner brace pushes 1;
    // its end makes an array of the elements from index 1, cuts the list back to `1` and adds the
    // array as the next element.
    std::vector<std::size_t> starts = {0};
    psCharge charge(ps_.Memory());
    for (std::size_t count = 1;; ++count) {
      // Charges the lists while a long procedure still grows; twice the size allows for a vector's
      // spare capacity.
      if (count % tokens_between_checks == 0) {
        charge.Set(2 * (elements.size() * sizeof(psObject) + starts.size() * sizeof(std::size_t)));
      }
      psObject object;
      const Token token = Scan(object);
      if (token == Token::End) psThrow(psErrorCode::SyntaxError);
      if (token == Token::Open) {
        starts.push_back(elements.size());
        continue;
      }
      if (token == Token::Close) {
        object = ps_.Memory().NewArray(std::span(elements).subspan(starts.back())).Executable();
        if (ps_.registers.modes.packing) object = object.Packed();
        elements.resize(starts.back());
        starts.pop_back();
        // The outermost array is the token; an inner one falls through to the line that adds it to
        // its parent.
        if (starts.empty()) return object;
      }
      elements.push_back(object);
    }
  }

  Token Scan(psObject& object) {
    for (;;) {
      const int character = file_.Peek();
      if (character == psFile::end_of_file) return Token::End;
      if (ClassOf(character) == CharacterClass::Regular) {
        const std::string_view word = ScanWord();
        if (word.starts_with("@PJL")) {
          SkipLine();
          continue;
        }
        const std::optional<psObject> number = ParseNumber(word);
        // The name is made before the closing space is taken, since that may read on and
        // invalidate the word.
        object = number ? *number : ps_.Name(word).Executable();
        SkipClosingSpace();
        return Token::Object;
      }
      file_.Consume(1);
      switch (character) {
        case '%':
          ScanComment();
          continue;
        case escape_character:
          SkipLine();
          continue;
        case '{':
          return Token::Open;
        case '}':
          return Token::Close;
        case '[':
        case ']':
          object = ps_.Name(character == '[' ? "[" : "]").Executable();
          return Token::Object;
        case '/':
          object = ScanSlashedName();
          return Token::Object;
        case '(':
          object = ScanString();
          return Token::Object;
        case '<':
          object = Take('<')   ? ps_.Name("<<").Executable()
                   : Take('~') ? ScanEncoded<psASCII85Decoder>()
                               : ScanEncoded<ASCIIHexDecoder>();
          return Token::Object;
        case '>':
          if (!Take('>')) psThrow(psErrorCode::SyntaxError);
          object = ps_.Name(">>").Executable();
          return Token::Object;
        default:  // white space, control characters, a stray parenthesis
          continue;
      }
    }
  }

  static CharacterClass ClassOf(int character) {
    return character == psFile::end_of_file
               ? CharacterClass::Delimiter
               : character_classes[static_cast<std::size_t>(character)];
  }

  bool Take(int character) {
    if (file_.Peek() != character) return false;
    file_.Consume(1);
    return true;
  }

  void SkipClosingSpace() {
    if (Take('\r')) {
      Take('\n');
    } else if (ClassOf(file_.Peek()) == CharacterClass::Space) {
      file_.Consume(1);
    }
  }

  // Good until the file is read again.
  std::string_view ScanWord() {
    const ByteView window = file_.Window();
    std::size_t length = 0;
    while (length < window.size() && ClassOf(window[length]) == CharacterClass::Regular)
      ++length;
    if (length > longest_name) {
      file_.Consume(length);
      psThrow(psErrorCode::LimitCheck);
    }
    const std::string_view word(reinterpret_cast<const char*>(window.data()), length);
    file_.Consume(length);
    // The word is returned without a copy only if the window shows the character that ends it: at
    // the window's end it could go on, and control characters have to be left out.
    if (length < window.size() && ClassOf(window[length]) != CharacterClass::Control) return word;

    // Copied before Peek, which may replace the window. From here `ab`, a control character and
    // `cd` make `abcd`; the end of the file counts as a delimiter.
    text_ = word;
    for (;;) {
      const CharacterClass next = ClassOf(file_.Peek());
      if (next == CharacterClass::Space || next == CharacterClass::Delimiter) return text_;
      const int character = file_.Read();
      if (next == CharacterClass::Regular) Append(character, longest_name);
    }
  }

  void Append(int character, std::size_t longest = psObject::max_length) {
    if (text_.size() >= longest) psThrow(psErrorCode::LimitCheck);
    text_.push_back(static_cast<char>(character));
  }

  psObject ScanSlashedName() {
    const bool is_immediate = Take('/');
    const psObject name = ps_.Name(ScanWord());
    SkipClosingSpace();
    if (!is_immediate) return name;
    // `//name` gives the value at once: what Lookup finds, else the entry in internaldict. The
    // closing space is already gone, so after an error reading goes on behind the name.
    const psObject* value = ps_.Lookup(name.AsName());
    if (!value) value = ps_.Dicts().internaldict->Find(name);
    if (!value) ps_.Blame(psErrorCode::Undefined, name);
    return *value;
  }

  psObject ScanString() {
    text_.clear();
    // Scan has taken the first parenthesis, so depth starts at 1. Inner pairs stay in the text:
    // `(a(b)c)` goes to 2, back to 1 and ends at 0. Escaped ones aren't counted, as ScanEscape
    // reads them.
    for (std::size_t depth = 1;;) {
      const int character = file_.Read();
      if (character == psFile::end_of_file) psThrow(psErrorCode::SyntaxError);
      if (character == '(') ++depth;
      if (character == ')' && --depth == 0) return ps_.Memory().NewString(text_);
      if (character == '\\') {
        ScanEscape();
      } else if (character == '\r') {
        Take('\n');
        Append('\n');
      } else {
        Append(character);
      }
    }
  }

  void ScanEscape() {
    constexpr std::string_view letters = "nrtbf", meanings = "\n\r\t\b\f";
    const auto is_octal = [](int character) { return character >= '0' && character <= '7'; };
    const int character = file_.Read();
    if (character == '\r') Take('\n');
    // A line end behind a backslash adds nothing to the string. The end of the file is left for
    // ScanString to report.
    if (character == '\r' || character == '\n' || character == psFile::end_of_file) return;
    if (is_octal(character)) {
      int value = character - '0';
      // Takes at most three digits: `\0534` gives 5 * 8 + 3 = 43 and leaves the 4. The cast in
      // Append keeps the low eight bits, so `\777` becomes 255.
      for (int digits = 1; digits < 3 && is_octal(file_.Peek()); ++digits)
        value = value * 8 + file_.Read() - '0';
      return Append(value);
    }
    const std::size_t at = letters.find(static_cast<char>(character));
    Append(at == letters.npos ? character : meanings[at]);
  }

  template <class LiteralDecoder>
  psObject ScanEncoded() {
    constexpr std::size_t piece = 128;
    LiteralDecoder decoder;
    Bytes bytes;
    while (!decoder.Ended()) {
      const ByteView data = file_.Available(1);
      if (data.empty()) break;
      if (bytes.size() > psObject::max_length) psThrow(psErrorCode::LimitCheck);
      // Decoders reserve room for all that they are shown.
      if (bytes.capacity() - bytes.size() <= piece) bytes.reserve(2 * bytes.size() + piece);
      // The decoder says how much it used, so bytes behind its end mark stay in the file.
      file_.Consume(decoder.Decode(data.first(std::min(data.size(), piece)), bytes, piece));
    }
    if (!decoder.Complete()) psThrow(psErrorCode::SyntaxError);
    return ps_.Memory().NewString(bytes);
  }

  // Keeps the beginning of the line's rest in `text_`.
  void SkipLine() {
    text_.clear();
    // The line end is consumed too, with CR LF as one. What exceeds longest_comment is read but
    // not kept.
    for (int character = file_.Read(); character != psFile::end_of_file; character = file_.Read()) {
      if (character == '\r') Take('\n');
      if (character == '\n' || character == '\r' || character == '\f') return;
      if (text_.size() < longest_comment) text_.push_back(static_cast<char>(character));
    }
  }

  void ScanComment() {
    SkipLine();
    psReadComment(ps_, file_, text_);
  }

  psInterpreter& ps_;
  psFile& file_;
  std::string text_;
};

}  // namespace

std::optional<psObject> psNextToken(psInterpreter& ps, psFile& file) {
  return Scanner(ps, file).Next();
}

std::optional<psObject> psNextToken(psInterpreter& ps, psObject& string) {
  psStringFile file(string);
  // Also after an error the string goes on behind what was read.
  struct Advance {
    // Runs on return and on a throw, and before `file` is destroyed, because it is declared later.
    // With 10 characters and 4 unread, the string becomes the interval of 4 that starts at 6.
    ~Advance() {
      const std::int64_t rest = std::ssize(file.Window());
      string = string.Interval(string.Length() - rest, rest);
    }
    psObject& string;
    const psFile& file;
  } const advance{string, file};
  return Scanner(ps, file).Next();
}
