/*
 * Turns the pattern of a regular expression into a tree of nodes in two passes. The first decodes
 * the UTF-8 to characters and reads them by recursive descent: choice, sequence, term, atom,
 * quantifier, with every rule moving the same position and reporting errors through one shared
 * flag. The second walks the finished tree from the leaves up and works out which pieces can match
 * no text and which loops must check their turns. It needs the whole tree, so it runs only when
 * the first pass succeeded.
 */
#include "javascript/engine/regexp/regexp_tree.h"

#include <algorithm>
#include <string>
#include <utility>

#include "javascript/engine/values/utf8.h"
#include "platform/text.h"

namespace {
using Node = JSRegExpNode;
using Kind = JSRegExpNode::Kind;

const JSCharacterSet decimal_digits = {{'0', '9'}};
const JSCharacterSet word_characters = {{'0', '9'}, {'A', 'Z'}, {'_', '_'}, {'a', 'z'}};
const JSCharacterSet white_space = {
    {0x9, 0xD},       {0x20, 0x20},     {0xA0, 0xA0},     {0x1680, 0x1680}, {0x180E, 0x180E},
    {0x2000, 0x200A}, {0x2028, 0x2029}, {0x202F, 0x202F}, {0x205F, 0x205F}, {0x3000, 0x3000}};

// Setting bit 0x20 folds "A" to "F" onto "a" to "f". Whatever is no hexadecimal digit, the end
// marker included, gives -1.
int HexValue(char32_t character) {
  if (qvIsAsciiDigit(character)) return static_cast<int>(character - '0');
  const char32_t lower = character | 0x20;
  return lower >= 'a' && lower <= 'f' ? static_cast<int>(lower - 'a' + 10) : -1;
}

// One function for each rule of the grammar. Where no rule allows a character they set failed_,
// and what they answer doesn't matter any more.
class Parser {
 public:
  explicit Parser(std::u32string_view pattern) : pattern_(pattern) {}

  std::optional<JSRegExpNode> Parse() {
    Node root = ParseChoice();
    // A ")" without its "(" stops the outermost choice early, so text left over means an error.
    // References can be checked only here, because "\2" may stand before the second group opens.
    if (failed_ || !AtEnd() || highest_reference_ > group_count_) return std::nullopt;
    return root;
  }

 private:
  // Parentheses in parentheses. Reading, writing and compiling a pattern all recurse so deep.
  static constexpr int deepest = 250;

  bool AtEnd() const { return position_ == pattern_.size(); }
  // Behind the end this answers a value that equals no character the rules compare with, so
  // callers can look ahead without testing for the end first.
  char32_t Peek(std::size_t ahead = 0) const {
    return position_ + ahead < pattern_.size() ? pattern_[position_ + ahead] : nothing;
  }
  bool Skip(char32_t character) {
    if (Peek() != character) return false;
    ++position_;
    return true;
  }
  Node Fail() {
    failed_ = true;
    return {};
  }

  Node ParseChoice() {
    Node first = ParseSequence();
    if (Peek() != '|') return first;
    Node choice;
    choice.kind = Kind::Choice;
    choice.parts.push_back(std::move(first));
    while (!failed_ && Skip('|')) {
      choice.parts.push_back(ParseSequence());
    }
    return choice;
  }

  Node ParseSequence() {
    Node sequence;
    sequence.kind = Kind::Sequence;
    while (!failed_ && !AtEnd() && Peek() != '|' && Peek() != ')') {
      sequence.parts.push_back(ParseTerm());
    }
    // "a||b" has an empty alternative in the middle, which becomes an Empty node. A single term
    // stands for itself, so a Sequence has at least two parts, and Describe relies on there being
    // some.
    if (sequence.parts.empty()) return {};
    if (sequence.parts.size() == 1) return std::exchange(sequence.parts.front(), {});
    return sequence;
  }

  Node ParseTerm() {
    // Assertions return before a quantifier is looked for, so in "^*" the star arrives at
    // ParseAtom as a term of its own and fails. A lookahead comes through ParseAtom and can be
    // repeated.
    if (Skip('^')) return Simple(Kind::TextBegin);
    if (Skip('$')) return Simple(Kind::TextEnd);
    if (Peek() == '\\' && (Peek(1) == 'b' || Peek(1) == 'B')) {
      Node boundary = Simple(Kind::WordBoundary);
      boundary.negated = Peek(1) == 'B';
      position_ += 2;
      return boundary;
    }
    Node atom = ParseAtom();
    return failed_ ? atom : ParseQuantifier(std::move(atom));
  }

  static Node Simple(Kind kind) {
    Node node;
    node.kind = kind;
    return node;
  }

  static Node Character(char32_t character) {
    Node node = Simple(Kind::Set);
    node.set = {{character, character}};
    return node;
  }

  Node ParseAtom() {
    std::uint32_t ignored;
    std::uint32_t also_ignored;
    switch (const char32_t character = Peek()) {
      case '(':
        return ParseParentheses();
      case '[':
        return ParseClass();
      case '\\':
        return ParseEscape();
      case '.': {
        ++position_;
        Node any = Simple(Kind::Set);
        any.negated = true;
        any.set = {{'\n', '\n'}, {'\r', '\r'}, {0x2028, 0x2029}};
        return any;
      }
      case '*':
      case '+':
      case '?':
        return Fail();
      case '{':
        // "{2}" with nothing before it is a quantifier without an atom and fails. With "{a"
        // ParseBraces puts the position back, and the brace is taken as an ordinary character.
        if (ParseBraces(ignored, also_ignored)) return Fail();
        [[fallthrough]];
      default:
        ++position_;
        return Character(character);
    }
  }

  Node ParseParentheses() {
    if (++depth_ > deepest) return Fail();
    ++position_;
    Node node;
    if (Skip('?')) {
      const char32_t mark = Peek();
      if (mark != ':' && mark != '=' && mark != '!') return Fail();
      ++position_;
      if (mark != ':') {
        node.kind = Kind::Lookahead;
        node.negated = mark == '!';
      }
    } else {
      node.kind = Kind::Group;
      // The number is taken before the contents are read, so groups count by their opening
      // parentheses: in "((a)b)" the outer one is 1 and "(a)" is 2.
      node.group = ++group_count_;
      closed_.push_back(false);
    }
    Node inner = ParseChoice();
    if (failed_ || !Skip(')')) return Fail();
    --depth_;
    // The kind is still Empty only for "(?:", which needs no node of its own: its contents already
    // form one piece that a quantifier can apply to.
    if (node.kind == Kind::Empty) return inner;
    if (node.kind == Kind::Group) closed_[node.group - 1] = true;
    node.parts.push_back(std::move(inner));
    return node;
  }

  Node ParseQuantifier(Node atom) {
    std::uint32_t minimum = 0;
    std::uint32_t maximum = Node::endless;
    if (Skip('?')) {
      maximum = 1;
    } else if (Skip('+')) {
      minimum = 1;
    } else if (!Skip('*') && !ParseBraces(minimum, maximum)) {
      // ParseBraces may have changed both numbers before it gave up, as with "a{3", but they are
      // dropped here and the brace is read again as the next term.
      return atom;
    }
    if (minimum > maximum) return Fail();
    Node repeat = Simple(Kind::Repeat);
    repeat.minimum = minimum;
    repeat.maximum = maximum;
    repeat.lazy = Skip('?');
    repeat.parts.push_back(std::move(atom));
    return repeat;
  }

  // {2}, {2,} or {2,5}; anything else begins with an ordinary brace.
  bool ParseBraces(std::uint32_t& minimum, std::uint32_t& maximum) {
    const std::size_t begin = position_;
    if (Skip('{') && qvIsAsciiDigit(Peek())) {
      minimum = maximum = ParseDecimal();
      if (Skip(',')) maximum = qvIsAsciiDigit(Peek()) ? ParseDecimal() : Node::endless;
      if (Skip('}')) return true;
    }
    position_ = begin;
    return false;
  }

  std::uint32_t ParseDecimal() {
    std::uint64_t value = 0;
    while (qvIsAsciiDigit(Peek())) {
      // Stopping one below endless keeps a huge number apart from "no upper limit". The 64 bits
      // hold the product before it is cut down.
      value = std::min<std::uint64_t>(value * 10 + (Peek() - '0'), Node::endless - 1);
      ++position_;
    }
    return static_cast<std::uint32_t>(value);
  }

  Node ParseEscape() {
    ++position_;
    if (AtEnd()) return Fail();
    // Back references go first, so outside a class only "\0" can begin an octal number. In a class
    // there are no references, and "[\1]" is the character 1.
    if (Peek() >= '1' && Peek() <= '9') return ParseBackReference();
    Node node = Simple(Kind::Set);
    if (ParseClassEscape(node.set)) return node;
    return Character(ParseCharacterEscape());
  }

  // A group that is still open, or comes later, has caught nothing in this turn of whatever
  // loop is around.
  Node ParseBackReference() {
    const std::uint32_t number = ParseDecimal();
    // Noted before the early return, so that Parse also refuses a reference to a group that never
    // comes. All digits belong to the number: "\10" needs ten groups.
    highest_reference_ = std::max<std::int64_t>(highest_reference_, number);
    if (number > closed_.size() || !closed_[number - 1]) return {};
    Node node = Simple(Kind::BackReference);
    node.group = static_cast<int>(number);
    return node;
  }

  bool ParseClassEscape(JSCharacterSet& set) {
    const char32_t letter = Peek();
    const JSCharacterSet* members = nullptr;
    switch (letter | 0x20) {
      case 'd':
        members = &decimal_digits;
        break;
      case 's':
        members = &white_space;
        break;
      case 'w':
        members = &word_characters;
        break;
      default:
        return false;
    }
    ++position_;
    // A capital letter means the complement. The members are added to what the set holds already,
    // since a class collects several of them.
    set.Add(letter < 'a' ? members->Complement() : *members);
    return true;
  }

  char32_t ParseCharacterEscape() {
    // The caller has made sure that a character follows the backslash.
    const char32_t character = pattern_[position_++];
    switch (character) {
      case 'f':
        return '\f';
      case 'n':
        return '\n';
      case 'r':
        return '\r';
      case 't':
        return '\t';
      case 'v':
        return '\v';
      case 'x':
        return ParseHexadecimal(2, character);
      case 'u':
        return ParseHexadecimal(4, character);
      case 'c': {
        const char32_t letter = Peek() | 0x20;
        // The remainder is the same for both cases: "J" is 74 and "j" is 106, and both give 10.
        if (letter >= 'a' && letter <= 'z') return pattern_[position_++] % 32;
        // Without a letter the backslash stands for itself and the "c" is read again, so "\c1"
        // matches those three characters.
        --position_;
        return '\\';
      }
      default:
        break;
    }
    if (character < '0' || character > '7') return character;
    char32_t value = character - '0';
    // A further digit is taken only below 32, so the value can't pass 31 * 8 + 7 = 255. "[\101]"
    // goes 1, 8, 65; "[\400]" stops at 32 and leaves the last "0" as a character.
    while (Peek() >= '0' && Peek() <= '7' && value < 32) {
      value = value * 8 + (pattern_[position_++] - '0');
    }
    return value;
  }

  char32_t ParseHexadecimal(int digits, char32_t otherwise) {
    char32_t value = 0;
    for (int i = 0; i < digits; ++i) {
      const int digit = HexValue(Peek(i));
      // The position has not moved yet, so with too few digits the letter stands for itself: "\x4"
      // reads as "x4".
      if (digit < 0) return otherwise;
      value = value * 16 + digit;
    }
    position_ += digits;
    return value;
  }

  Node ParseClass() {
    ++position_;
    Node node = Simple(Kind::Set);
    node.negated = Skip('^');
    // A "]" right at the start ends the class: "[]" is an empty set that matches nothing, and
    // "[^]" takes any character.
    while (!Skip(']')) {
      if (AtEnd()) return Fail();
      JSCharacterSet first;
      const bool from_character = ParseClassAtom(first);
      // A "-" before the closing bracket is no range; the next turn reads it as an ordinary
      // character.
      if (Peek() != '-' || Peek(1) == ']') {
        node.set.Add(first);
        continue;
      }
      ++position_;
      if (AtEnd()) return Fail();
      JSCharacterSet last;
      // The second atom must be read first in this condition, even when the first was a set, or it
      // would stay unread. In "[\w-.]" no range is possible, so the word characters, "-" and "."
      // are all added.
      if (ParseClassAtom(last) && from_character) {
        const char32_t begin = first.Ranges().front().first;
        const char32_t end = last.Ranges().front().first;
        if (begin > end) return Fail();
        node.set.Add(begin, end);
      } else {
        node.set.Add('-', '-');
        node.set.Add(first);
        node.set.Add(last);
      }
    }
    return node;
  }

  // True for a single character, which can begin or end a range.
  bool ParseClassAtom(JSCharacterSet& set) {
    char32_t character = pattern_[position_++];
    if (character == '\\') {
      if (AtEnd()) {
        failed_ = true;
        return false;
      }
      if (ParseClassEscape(set)) return false;
      // Within a class "\b" is a backspace, not a word boundary.
      character = Skip('b') ? '\b' : ParseCharacterEscape();
    }
    set.Add(character, character);
    return true;
  }

  static constexpr char32_t nothing = 0xFFFFFFFF;

  std::u32string_view pattern_;
  std::size_t position_ = 0;
  int depth_ = 0;
  int group_count_ = 0;
  // Wider than int, because ParseDecimal can answer nearly 2^32 and the comparison with the group
  // count must stay right.
  std::int64_t highest_reference_ = 0;
  std::vector<bool> closed_;  // for each group so far
  bool failed_ = false;
};

// Fills in what loops must know, from the innermost pieces outwards.
void Describe(Node& node) {
  for (Node& part : node.parts) {
    Describe(part);
    node.group_count += part.group_count;
    node.prefers_text &= part.prefers_text;
  }
  const auto easier = [](const Node& a, const Node& b) { return a.emptiness < b.emptiness; };
  switch (node.kind) {
    case Kind::Empty:
      break;
    case Kind::Set:
      node.emptiness = JSEmptiness::Never;
      break;
    case Kind::Group:
      ++node.group_count;
      node.emptiness = node.parts[0].emptiness;
      break;
    case Kind::Repeat: {
      // An empty turn counts only where the minimum asks for it. Otherwise it does no harm when
      // nothing else is left to try and nothing is caught. (Behind a minimum of 2 or more the
      // difference is left alone: it shows in contrived patterns only.)
      const Node& body = node.parts[0];
      const bool may_be_extra = node.minimum == 0 || (node.minimum == 1 && !node.lazy);
      const bool matters = !body.prefers_text || (node.maximum > 1 && body.group_count > 0);
      // "(a*)*" needs the check: its body can be empty, and an extra empty turn would overwrite
      // what the group caught. "(?:a*)*" doesn't, as it catches nothing and tries text first.
      // "(?:a*?)*" does, since its body tries the empty text first.
      node.checks_turns = body.emptiness != JSEmptiness::Never && may_be_extra && matters &&
                          node.maximum > node.minimum;
      // The check takes a group of its own in the library's pattern. It must be counted before the
      // parents add up their parts, because the writer empties groups by these counts.
      node.group_count += node.checks_turns;
      // With a minimum of 0 no turn at all is possible, so the default Always stays.
      if (node.minimum > 0) node.emptiness = body.emptiness;
      node.prefers_text &= !node.lazy;
      break;
    }
    case Kind::Sequence:
      // A sequence is empty only if all its parts are, so the hardest one decides: "a*b" is Never.
      // For a choice the easiest decides.
      node.emptiness = std::ranges::min_element(node.parts, easier)->emptiness;
      break;
    case Kind::Choice:
      node.emptiness = std::ranges::max_element(node.parts, easier)->emptiness;
      // An alternative that can be empty leaves the later ones untried, so only the last may be:
      // "a|" prefers text, "|a" doesn't.
      node.prefers_text &=
          std::all_of(node.parts.begin(), node.parts.end() - 1,
                      [](const Node& part) { return part.emptiness == JSEmptiness::Never; });
      break;
    default:
      // What a lookahead catches shows, though the lookahead takes no text itself.
      node.emptiness = JSEmptiness::Sometimes;
      node.prefers_text = node.group_count == 0;
  }
  // What can't match without text fulfils the condition trivially, whatever its parts said: "a+?"
  // is lazy and still counts.
  node.prefers_text |= node.emptiness == JSEmptiness::Never;
}
}  // namespace

std::optional<JSRegExpNode> JSParseRegExp(std::string_view pattern) {
  std::u32string characters;
  characters.reserve(pattern.size());
  for (std::size_t position = 0; position < pattern.size();) {
    const JSCharacter character = JSDecodeUTF8(pattern, position);
    characters.push_back(character.code);
    position += character.length;
  }
  // The parser only views the decoded characters, and the tree keeps no view of them, so it can
  // outlive this function.
  std::optional<Node> root = Parser(characters).Parse();
  if (root) Describe(*root);
  return root;
}
