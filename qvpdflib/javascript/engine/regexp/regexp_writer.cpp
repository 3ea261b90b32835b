#include "javascript/engine/regexp/regexp_writer.h"

#include <algorithm>
#include <charconv>

namespace {
using Node = JSRegExpNode;
using Kind = JSRegExpNode::Kind;

class Writer {
 public:
  Writer(bool ignore_case, bool multiline) : ignore_case_(ignore_case), multiline_(multiline) {}

  JSLibraryPattern Write(const Node& root) {
    WriteNode(root, false);
    return std::move(result_);
  }

 private:
  // More turns than this are as good as endless, and the library can't count them.
  static constexpr std::uint32_t most_turns = 65535;

  // Nested loops can need more text than there is room for; the library refuses it then.
  bool IsTooLong() const { return result_.text.size() > JSLibraryPattern::longest; }
  void Text(std::string_view text) {
    if (!IsTooLong()) result_.text += text;
  }
  void Number(std::uint32_t number, int base = 10) {
    char digits[16];
    const auto end = std::to_chars(digits, digits + sizeof digits, number, base).ptr;
    result_.text.append(digits, end);
  }
  // The last group of the library's pattern is this one of the script's.
  void NoteGroup(std::size_t number) {
    if (result_.group_numbers.size() <= number) result_.group_numbers.resize(number + 1);
    result_.group_numbers[number] = last_group_;
  }
  // Sets so many groups, the next ones in the pattern, to the empty text.
  void EmptyGroups(int count) {
    last_group_ += count;
    while (count-- > 0 && !IsTooLong()) {
      Text("()");
    }
  }

  void WriteNode(const Node& node, bool in_loop) {
    if (IsTooLong()) return;
    switch (node.kind) {
      case Kind::Empty:
        Text("(?:)");
        break;
      case Kind::Set:
        WriteSet(ignore_case_ ? node.set.WithoutCase() : node.set, node.negated);
        break;
      case Kind::TextBegin:
        Text(multiline_ ? "(?:^|(?<=[\\n\\r\\x{2028}\\x{2029}]))" : "^");
        break;
      case Kind::TextEnd:
        Text(multiline_ ? "(?![^\\n\\r\\x{2028}\\x{2029}])" : "\\z");
        break;
      case Kind::WordBoundary:
        Text(node.negated ? "\\B" : "\\b");
        break;
      case Kind::BackReference:
        Text(ignore_case_ ? "(?i:\\g{" : "(?:\\g{");
        Number(result_.group_numbers[node.group]);
        Text("})");
        result_.folds_references |= ignore_case_;
        break;
      case Kind::Group:
        ++last_group_;
        NoteGroup(node.group);
        Text("(");
        WriteNode(node.parts[0], in_loop);
        Text(")");
        break;
      case Kind::Lookahead:
        // What a negated one catches is forgotten when it ends, in the library too.
        Text(node.negated ? "(?!" : "(?=");
        WriteNode(node.parts[0], in_loop && !node.negated);
        Text(")");
        break;
      case Kind::Repeat:
        WriteRepeat(node, in_loop);
        break;
      case Kind::Sequence:
        WriteSequence(node, in_loop);
        break;
      case Kind::Choice:
        WriteChoice(node, in_loop);
        break;
    }
  }

  void WriteSequence(const Node& node, bool in_loop) {
    const auto end = node.parts.end();
    for (auto part = node.parts.begin(); part != end; ++part) {
      const auto word_end = ignore_case_ ? std::find_if_not(part, end, HasUsualCase) : part;
      if (part == word_end) {
        WriteNode(*part, in_loop);
        continue;
      }
      Text("(?i)");
      for (; part != word_end; ++part) {
        WriteCharacter(part->set.Ranges()[0].first);
      }
      Text("(?-i)");
      --part;
    }
  }

  // An ASCII character that the library, ignoring case, takes as scripts do: for K and S it
  // knows other characters besides. A set does the same for any character, but takes more room.
  static bool HasUsualCase(const Node& node) {
    if (node.kind != Kind::Set || node.negated || node.set.Ranges().size() != 1) return false;
    const auto [first, last] = node.set.Ranges()[0];
    const char32_t lower = first | 0x20;
    return first == last && first < 0x80 && lower != 'k' && lower != 's';
  }

  void WriteSet(JSCharacterSet set, bool negated) {
    // The library is quickest with sets that leave out what lies beyond ASCII.
    if (set.Contains(JSCharacterSet::last_character)) {
      set = set.Complement();
      negated = !negated;
    }
    const auto& ranges = set.Ranges();
    if (ranges.empty()) return Text(negated ? "." : "[^\\x{0}-\\x{10ffff}]");
    if (!negated && ranges.size() == 1 && ranges[0].first == ranges[0].last) {
      return WriteCharacter(ranges[0].first);
    }
    Text(negated ? "[^" : "[");
    for (const auto& range : ranges) {
      WriteCharacter(range.first);
      if (range.last == range.first) continue;
      Text("-");
      WriteCharacter(range.last);
    }
    Text("]");
  }

  void WriteCharacter(char32_t character) {
    const char32_t lower = character | 0x20;
    if ((lower >= 'a' && lower <= 'z') || (character >= '0' && character <= '9')) {
      result_.text += static_cast<char>(character);
      return;
    }
    Text("\\x{");
    Number(character, 16);
    Text("}");
  }

  // In "(?|" the groups of each alternative are counted from the same number, so that each can
  // empty those of the others.
  void WriteChoice(const Node& node, bool in_loop) {
    const bool forget = in_loop && node.group_count > 0;
    const int first = last_group_;
    int before = 0;
    Text(forget ? "(?|" : "(?:");
    for (const Node& part : node.parts) {
      if (&part != &node.parts.front()) Text("|");
      if (forget) {
        last_group_ = first;
        EmptyGroups(before);
      }
      WriteNode(part, in_loop);
      before += part.group_count;
      if (forget) EmptyGroups(node.group_count - before);
    }
    Text(")");
  }

  void WriteRepeat(const Node& node, bool in_loop) {
    const Node& body = node.parts[0];
    // What can always match no text needs no turn for it; what sometimes can needs just one.
    const bool no_turn_needed =
        node.minimum == 0 || (node.checks_turns && body.emptiness == JSEmptiness::Always);
    const bool one_empty_turn = node.checks_turns && !no_turn_needed;
    const bool forget = in_loop && no_turn_needed && node.maximum > 0 && node.group_count > 0;
    if (!forget && !one_empty_turn) {
      WriteTurns(node, in_loop, no_turn_needed ? 0 : node.minimum);
      return;
    }

    const int first = last_group_;
    Text("(?|");
    if (forget && node.lazy) {
      EmptyGroups(node.group_count);
      Text("|");
      last_group_ = first;
    }
    WriteTurns(node, in_loop, 1);
    if (!node.lazy) {
      Text("|");
      last_group_ = first;
      EmptyGroups(forget ? node.group_count : 1);
      if (!forget) WriteNode(body, in_loop);
    }
    Text(")");
  }

  void WriteTurns(const Node& node, bool in_loop, std::uint32_t minimum) {
    const Node& body = node.parts[0];
    const bool wrap = node.checks_turns || (body.kind != Kind::Set && body.kind != Kind::Group);
    if (wrap) Text("(?:");
    if (node.checks_turns) EmptyGroups(1);
    const int turn_begin = last_group_;
    WriteNode(body, in_loop || node.maximum > 1);
    if (node.checks_turns) {
      Text("(?C{");
      Number(turn_begin);
      Text("})");
    }
    if (wrap) Text(")");

    if (minimum == 1 && node.maximum == 1) return;
    Text("{");
    Number(minimum);
    Text(",");
    if (node.maximum <= most_turns) Number(node.maximum);
    Text(node.lazy ? "}?" : "}");
  }

  const bool ignore_case_;
  const bool multiline_;
  int last_group_ = 0;
  JSLibraryPattern result_{"", {0}, false};
};
}  // namespace

JSLibraryPattern JSWriteLibraryPattern(const JSRegExpNode& root, bool ignore_case, bool multiline) {
  return Writer(ignore_case, multiline).Write(root);
}
