/*
 * Cuts the source into tokens from left to right, one for each call of Next. Scan skips blanks,
 * comments and most line breaks and picks a reader by the first character; Next then records what
 * the following call depends on. That is the last token, whether an operand may just have ended,
 * and whether a line break came since. A slash, a line break or a "++" gets its meaning from this,
 * so the order of calls matters. Words point into the source, while string and regex texts are
 * copied into the tree's memory, which the chunk must have by then.
 */
#include "javascript/engine/parser/scanner.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "grammar.h"
#include "javascript/engine/parser/identifiers.h"
#include "javascript/engine/values/numbers.h"
#include "javascript/engine/values/utf8.h"
#include "platform/text.h"

namespace {

// Reserved words that the grammar has no use for share TK_UNUSED_KW, so they don't pass for
// identifiers.
struct Keyword {
  std::string_view text;
  int token;
};

// In alphabetical order.
constexpr Keyword keywords[] = {
    {"abstract", TK_UNUSED_KW},
    {"boolean", TK_UNUSED_KW},
    {"break", TK_BREAK},
    {"byte", TK_UNUSED_KW},
    {"case", TK_CASE},
    {"catch", TK_CATCH},
    {"char", TK_UNUSED_KW},
    {"class", TK_UNUSED_KW},
    {"const", TK_UNUSED_KW},
    {"continue", TK_CONTINUE},
    {"debugger", TK_UNUSED_KW},
    {"default", TK_DEFAULT},
    {"delete", TK_DELETE},
    {"do", TK_DO},
    {"else", TK_ELSE},
    {"enum", TK_UNUSED_KW},
    {"export", TK_UNUSED_KW},
    {"extends", TK_UNUSED_KW},
    {"false", TK_FALSE},
    {"final", TK_UNUSED_KW},
    {"finally", TK_FINALLY},
    {"float", TK_UNUSED_KW},
    {"for", TK_FOR},
    {"function", TK_FUNCTION},
    {"goto", TK_UNUSED_KW},
    {"if", TK_IF},
    {"implements", TK_UNUSED_KW},
    {"in", TK_IN},
    {"instanceof", TK_INSTANCEOF},
    {"int", TK_UNUSED_KW},
    {"interface", TK_UNUSED_KW},
    {"long", TK_UNUSED_KW},
    {"native", TK_UNUSED_KW},
    {"new", TK_NEW},
    {"null", TK_NULL},
    {"package", TK_UNUSED_KW},
    {"private", TK_UNUSED_KW},
    {"protected", TK_UNUSED_KW},
    {"return", TK_RETURN},
    {"short", TK_UNUSED_KW},
    {"static", TK_UNUSED_KW},
    {"super", TK_UNUSED_KW},
    {"switch", TK_SWITCH},
    {"synchronized", TK_UNUSED_KW},
    {"this", TK_THIS},
    {"throw", TK_THROW},
    {"throws", TK_UNUSED_KW},
    {"transient", TK_UNUSED_KW},
    {"true", TK_TRUE},
    {"try", TK_TRY},
    {"typeof", TK_TYPEOF},
    {"var", TK_VAR},
    {"void", TK_VOID},
    {"volatile", TK_UNUSED_KW},
    {"while", TK_WHILE},
    {"with", TK_WITH},
};

// "++", "--" and "/=" are missing from the table below because ScanPunctuator tests for them
// first.
struct Punctuator {
  std::string_view text;
  int token;
};

// Longer ones before those they begin with. Slashes are a matter of their own.
constexpr Punctuator punctuators[] = {
    {">>>=", TK_ASSGN_ZFILL_RSHIFT},
    {">>>", TK_ZFILL_RSHIFT},
    {"<<=", TK_ASSGN_LSHIFT},
    {">>=", TK_ASSGN_RSHIFT},
    {"===", TK_STRICT_EQ},
    {"!==", TK_STRICT_NEQ},
    {">=", TK_GTEQ},
    {"<=", TK_LTEQ},
    {"==", TK_EQ},
    {"!=", TK_NEQ},
    {"&&", TK_AND},
    {"||", TK_OR},
    {">>", TK_RSHIFT},
    {"<<", TK_LSHIFT},
    {"+=", TK_ASSGN_PLUS},
    {"-=", TK_ASSGN_MINUS},
    {"*=", TK_ASSGN_MULT},
    {"&=", TK_ASSGN_AND},
    {"|=", TK_ASSGN_OR},
    {"%=", TK_ASSGN_MOD},
    {"^=", TK_ASSGN_XOR},
};

// Bytes of the name character that stands here; 0 when there is none.
std::size_t NameCharacter(std::string_view source, std::size_t position, bool first) {
  if (position >= source.size()) return 0;
  const char byte = source[position];
  // Digits count only after the first character: "a1" is one name, but "1a" gives a number and
  // then a name.
  if (qvIsAsciiLetter(byte) || byte == '_' || byte == '$' || (!first && qvIsAsciiDigit(byte)))
    return 1;
  // A byte from the middle of a UTF-8 sequence can't begin a character, so it is turned away
  // before decoding.
  if (static_cast<unsigned char>(byte) < 0x80 ||
      !JSIsLeadingByte(static_cast<unsigned char>(byte))) {
    return 0;
  }
  const JSCharacter character = JSDecodeUTF8(source, position);
  const bool fits =
      first ? JSIsIdentifierLetter(character.code) : JSIsIdentifierPart(character.code);
  return fits ? character.length : 0;
}

int KeywordToken(std::string_view word) {
  // The binary search relies on the table's order; a word out of place could be missed and become
  // an identifier. It finds the first entry not less than the word, hence the test for equality:
  // "dog" lands on "else" and is an identifier.
  const auto* found = std::lower_bound(
      std::begin(keywords), std::end(keywords), word,
      [](const Keyword& keyword, std::string_view text) { return keyword.text < text; });
  return found != std::end(keywords) && found->text == word ? found->token : TK_IDENT;
}

// Decides what a slash after this token means: in "a / b" it divides, while after "=", "(" or
// "return" it begins a regex. The variants of "++" and "--" that follow a line break aren't
// listed, so a slash after those begins a regex too.
bool CanEndOperand(int token) {
  switch (token) {
    case TK_INT_LIT:
    case TK_FLOAT_LIT:
    case TK_STR_LIT:
    case TK_REGEX_LIT:
    case TK_IDENT:
    case TK_NULL:
    case TK_TRUE:
    case TK_FALSE:
    case TK_THIS:
    case TK_INCREMENT:
    case TK_DECREMENT:
    case ')':
    case ']':
      return true;
    default:
      return false;
  }
}

}  // namespace

int JSScanner::Next(JS_STYPE& value, JSSourceLocation& location) {
  constexpr std::size_t cost_of_token = 64;
  const std::size_t begin = position_;
  const int token = Scan(value, location);
  heap_.CountWork(cost_of_token);
  // The bytes include the blanks and comments skipped before the token, so a script of nothing but
  // comments is counted as well.
  heap_.CountRead(position_ - begin);
  location.last_line = line_;
  // This is the column just behind the token: "ab" at the start of a line has first column 1 and
  // last column 3.
  location.last_column = static_cast<std::int32_t>(position_ - line_start_) + 1;
  last_token_ = token;
  // A breaking line change leaves same_line_ false, so that a "++" after "return" and a line break
  // still counts as standing on a new line.
  if (token != TK_BREAKING_LINECHANGE) {
    after_operand_ = CanEndOperand(token);
    same_line_ = true;
  }
  return token;
}

int JSScanner::Scan(JS_STYPE& value, JSSourceLocation& location) {
  for (;;) {
    // Set anew in each round, so that the location is that of the token and not of the blanks
    // before it.
    location.first_line = line_;
    location.first_column = static_cast<std::int32_t>(position_ - line_start_) + 1;
    if (AtEnd()) return 0;
    if (TakeLineBreak()) {
      // At most one such token follows a "return": Next makes it the last token, and further line
      // breaks are then skipped.
      if (EndsStatement()) return TK_BREAKING_LINECHANGE;
      continue;
    }
    const char first = Peek();
    if (first == ' ' || first == '\t' || first == '\v' || first == '\f') {
      ++position_;
    } else if (first == '/' && Peek(1) == '/') {
      while (!AtEnd() && Peek() != '\n' && Peek() != '\r')
        ++position_;
    } else if (first == '/' && Peek(1) == '*') {
      if (SkipBlockComment()) return TK_BREAKING_LINECHANGE;
    } else if (qvIsAsciiDigit(first) || (first == '.' && qvIsAsciiDigit(Peek(1)))) {
      return ScanNumber(value);
    } else if (first == '"' || first == '\'') {
      return ScanString(value, first);
    } else if (first == '/' && !after_operand_ && Peek(1) != '=') {
      return ScanRegex(value);
    } else if (NameCharacter(source_, position_, true) != 0) {
      return ScanWord(value);
    } else {
      return ScanPunctuator(first);
    }
  }
}

bool JSScanner::TakeLineBreak() {
  if (Peek() != '\n' && Peek() != '\r') return false;
  if (AtEnd()) return false;
  // CR with LF counts as one line break, or lines would be numbered twice as fast in such scripts.
  position_ += Peek() == '\r' && Peek(1) == '\n' ? 2 : 1;
  ++line_;
  line_start_ = position_;
  same_line_ = false;
  return true;
}

// A line break right after one of these words completes the statement.
bool JSScanner::EndsStatement() const {
  return last_token_ == TK_BREAK || last_token_ == TK_CONTINUE || last_token_ == TK_RETURN ||
         last_token_ == TK_THROW;
}

bool JSScanner::SkipBlockComment() {
  const std::int32_t first_line = line_;
  position_ += 2;
  while (!AtEnd()) {
    heap_.CountWork(1);
    if (Peek() == '*' && Peek(1) == '/') {
      position_ += 2;
      break;
    }
    if (!TakeLineBreak()) ++position_;
  }
  return line_ != first_line && EndsStatement();
}

int JSScanner::ScanNumber(JS_STYPE& value) {
  // Setting bit 0x20 makes a capital X small. Without a hexadecimal digit after it, the "0" is
  // read as a number by itself and the "x" begins a word.
  if (Peek() == '0' && (Peek(1) | 0x20) == 'x' && HexDigitValue(Peek(2)) >= 0) {
    position_ += 2;
    value.number = 0;
    // For "0x1F" the value goes from 0 to 1 and then to 1 * 16 + 15 = 31.
    for (; HexDigitValue(Peek()) >= 0; ++position_)
      value.number = value.number * 16 + HexDigitValue(Peek());
    return TK_INT_LIT;
  }
  const std::size_t start = position_;
  const auto skip_digits = [this] {
    while (qvIsAsciiDigit(Peek()))
      ++position_;
  };
  // Takes nothing for a number such as ".5", which starts with its point.
  skip_digits();
  int token = TK_INT_LIT;
  if (Peek() == '.') {
    token = TK_FLOAT_LIT;
    ++position_;
    skip_digits();
    // Only what has a point can have an exponent.
    if ((Peek() | 0x20) == 'e') {
      const std::size_t sign = Peek(1) == '+' || Peek(1) == '-' ? 1 : 0;
      // The exponent is taken only if a digit follows the "e" and its sign. Otherwise the "e"
      // stays for the next token, so "1.5e3" is one number but "1.5em" is 1.5 and the word "em".
      if (qvIsAsciiDigit(Peek(1 + sign))) {
        position_ += 1 + sign;
        skip_digits();
      }
    }
  }
  std::string_view text = source_.substr(start, position_ - start);
  value.number = JSReadDecimal(text);
  return token;
}

int JSScanner::ScanWord(JS_STYPE& value) {
  const std::size_t start = position_;
  // Only the character at the start must be a letter, "_" or "$"; the later ones may also be
  // digits or marks. The loop ends at the first character that doesn't fit.
  while (const std::size_t length = NameCharacter(source_, position_, position_ == start)) {
    heap_.CountWork(1);
    position_ += length;
  }
  // The text stays in the chunk's source.
  value.text = {source_.data() + start, position_ - start, 0};
  return KeywordToken(value.text);
}

// Hands the collected text over, if it is one.
bool JSScanner::FinishLiteral(JS_STYPE& value, int flags) {
  try {
    // The readers collect bytes beyond ASCII unchecked, so malformed UTF-8 shows only here and
    // becomes a lexical error instead of an exception.
    JSCountCodePoints(literal_);
  } catch (const JSEngineException&) {
    Error("Invalid leading UTF8 character byte");
    return false;
  }
  // The copy is needed because literal_ is cleared and used again for the next literal.
  const std::string_view text = chunk_.Keep(literal_);
  value.text = {text.data(), text.size(), flags};
  return true;
}

int JSScanner::ScanString(JS_STYPE& value, char quote) {
  literal_.clear();
  const auto hexadecimal = [this](std::size_t digits) {
    int code = 0;
    for (std::size_t i = 0; i < digits; ++i) {
      const int digit = HexDigitValue(Peek(i));
      // The position moves only after all digits were found; -1 makes the caller report the
      // escape.
      if (digit < 0) return -1;
      code = code * 16 + digit;
    }
    position_ += digits;
    return code;
  };
  for (++position_; !AtEnd();) {
    heap_.CountWork(1);
    const char character = Peek();
    if (character == '\n' || character == '\r') {
      return Error("Closing quote expected in string literal");
    }
    ++position_;
    if (character == quote) {
      // A zero character ends the text.
      literal_.resize(std::strlen(literal_.c_str()));
      return FinishLiteral(value, 0) ? TK_STR_LIT : TK_LEX_ERROR;
    }
    if (character != '\\') {
      literal_ += character;
      continue;
    }
    const char escaped = Peek();
    // At the end Peek gives a zero character, which is no known escape, so the error below follows
    // without the position leaving the source.
    if (!AtEnd()) ++position_;
    int code = -1;
    switch (escaped) {
      case 'n':
        code = '\n';
        break;
      case 'r':
        code = '\r';
        break;
      case 't':
        code = '\t';
        break;
      case '"':
      case '\'':
      case '\\':
        code = escaped;
        break;
      case 'x':
        // "\x41" gives 4 * 16 + 1 = 65, the letter A.
        code = hexadecimal(2);
        break;
      case 'u':
        code = hexadecimal(4);
        break;
      default:
        break;
    }
    // An escape not listed above, or one with too few digits, has left the code at -1.
    if (code < 0) return Error("Invalid escapement");
    JSEncodeUTF8(static_cast<std::uint32_t>(code), literal_);
  }
  return 0;
}

int JSScanner::ScanRegex(JS_STYPE& value) {
  literal_.clear();
  for (++position_; !AtEnd(); ++position_) {
    heap_.CountWork(1);
    const char character = Peek();
    if (character == '\n' || character == '\r') return Error("Line change in regex literal");
    if (character == '/') {
      int flags = 0;
      // Flags may come in any order and repeat. The first other character ends them and is left
      // for the next token.
      for (++position_;; ++position_) {
        const char flag = Peek();
        if (flag == 'g') {
          flags |= ASTRegexLit::Global;
        } else if (flag == 'i') {
          flags |= ASTRegexLit::IgnoreCase;
        } else if (flag == 'm') {
          flags |= ASTRegexLit::Multiline;
        } else {
          break;
        }
      }
      return FinishLiteral(value, flags) ? TK_REGEX_LIT : TK_LEX_ERROR;
    }
    // "\/" loses its backslash, as the pattern needs no escape for a slash: "a\/b" is kept as
    // "a/b". "\\" is kept whole and taken in one step, so that its second backslash can't escape a
    // closing slash after it. Other escapes pass unchanged, character by character.
    if (character == '\\' && (Peek(1) == '\\' || Peek(1) == '/')) {
      if (Peek(1) == '\\') literal_ += '\\';
      ++position_;
    }
    literal_ += Peek();
  }
  return 0;
}

int JSScanner::ScanPunctuator(char first) {
  const std::string_view rest = source_.substr(position_);
  if (rest.starts_with("++") || rest.starts_with("--")) {
    position_ += 2;
    // A "++" after a line break gets a token of its own, so the grammar can keep it from being
    // applied to the operand on the line before.
    if (same_line_) return first == '+' ? TK_INCREMENT : TK_DECREMENT;
    return first == '+' ? TK_NLINCREMENT : TK_NLDECREMENT;
  }
  if (rest.starts_with("/=")) {
    position_ += 2;
    return TK_ASSGN_DIV;
  }
  // All of the longer ones go on with "=" or with their first character.
  if (Peek(1) == '=' || Peek(1) == first) {
    for (const Punctuator& punctuator : punctuators) {
      if (rest.starts_with(punctuator.text)) {
        position_ += punctuator.text.size();
        return punctuator.token;
      }
    }
  }
  // Also steps over an invalid character, so a later call wouldn't meet it again.
  ++position_;
  constexpr std::string_view single = "!%&()*+,-./:;<=>?[]^{|}~";
  if (single.find(first) == single.npos) return Error("Invalid character");
  // A single character is its own token code, as CanEndOperand expects of ")" and "]".
  return first;
}

// Only the pointer is kept, so the text must outlast the scanner; the callers pass literals.
int JSScanner::Error(const char* text) {
  lexical_error_ = text;
  return TK_LEX_ERROR;
}
