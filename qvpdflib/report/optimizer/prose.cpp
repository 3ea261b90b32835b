#include "report/optimizer/prose.h"

#include <algorithm>
#include <cmath>

#include "core/text/written_number.h"
#include "platform/text.h"
#include "report/optimizer/paragraph_building.h"
#include "report/text/layout/ideographs.h"

namespace {

// Few addresses have such lines.
bool IsWide(const qvRect& block, float em) {
  return static_cast<float>(block.Width()) >= 25 * em;
}

bool IsSmall(char16_t character) {
  return ToUpper(character) != character;
}

// As those of Korean, Hindi and Thai are.
bool HasNoCase(char16_t character) {
  constexpr char16_t first_letter = 0x590, first_sign = 0x2000, first_ideograph = 0x2E80;
  return (character >= first_letter && character < first_sign && ToLower(character) == character &&
          !IsSmall(character)) ||
         character >= first_ideograph;
}

// What the words of a line say about whether it goes on.
struct LineWords {
  explicit LineWords(const qvTextPiece& line)
      : text(qvGetTrimmedText(line).GetPlainText().ToWide()) {
    for (std::size_t first = 0, end = 0; end < text.size(); first = end + 1) {
      end = std::min(text.find(u' ', first), text.size());
      AddWord(std::u16string_view(text).substr(first, end - first));
    }
  }

  // Before what is a label with something behind it, another line of a form begins.
  bool HasLabel() const {
    constexpr std::size_t longest = 28;
    const std::size_t colon = text.find_first_of(u":=：");
    return colon < longest && colon + 1 < text.size() && text.compare(colon, 3, u"://") != 0;
  }
  bool HasLeader() const {
    constexpr std::u16string_view leaders[] = {u"....", u". . .", u"……", u"___"};
    return std::ranges::any_of(
        leaders, [&](std::u16string_view leader) { return text.find(leader) != text.npos; });
  }
  bool EndsIn(std::u16string_view signs) const {
    return !text.empty() && signs.find(text.back()) != signs.npos;
  }

  std::u16string text;
  std::size_t words = 0;
  std::size_t small_words = 0;  // neither names nor numbers
  bool begins_small = false;    // in the midst of a sentence
  bool ends_small = false;

 private:
  void AddWord(std::u16string_view word) {
    constexpr std::u16string_view signs = u"([{\"'«»„“‚‘”’¿¡<*-–—•+";
    word.remove_prefix(std::min(word.find_first_not_of(signs), word.size()));
    if (word.empty()) return;
    // "c/o" and "www.example.com" are none of a sentence.
    const std::size_t sign = word.find_first_of(u"@:/.", 1);
    const bool is_plain = sign >= word.size() - 1;
    ends_small = is_plain && (IsSmall(word.front()) || HasNoCase(word.front()));
    if (words == 0)
      begins_small = is_plain && (IsSmall(word.front()) || qvIsIdeograph(word.front()));
    ++words;
    small_words += ends_small;
  }
};

qvRect GetExtent(qvProse::Lines lines) {
  qvRect extent = lines.front()->box;
  for (const qvTextPiece* const line : lines)
    extent = extent.United(line->box);
  return extent;
}

// All but the last one end at one edge, and not because as many letters of one width do.
bool AreJustified(qvProse::Lines lines) {
  constexpr std::size_t least = 3;
  const std::int32_t edge = GetExtent(lines).right;
  std::vector<int> lengths;
  for (const qvTextPiece* const line : lines.first(lines.size() - 1)) {
    if (static_cast<float>(edge - line->box.right) < 0.05f * line->em)
      lengths.push_back(qvGetTrimmedText(*line).GetLength());
  }
  return lengths.size() >= least && 2 * lengths.size() >= lines.size() &&
         std::ranges::count(lengths, lengths.front()) < std::ssize(lengths);
}

bool IsShortLabel(const qvTextPiece& text) {
  constexpr std::size_t most_words = 4;
  const LineWords words(text);
  return words.text.size() > 1 && words.words <= most_words &&
         ToLower(words.text.front()) != words.text.front();
}

}  // namespace

// Each line has a label before it or an amount behind it.
bool qvProse::AreRows(Lines lines) const {
  constexpr float farthest = 15;  // em, from a label
  std::size_t with_colon = 0, with_label = 0, with_amount = 0;
  for (const qvTextPiece* const line : lines) {
    const qvTextPiece *before = nullptr, *behind = nullptr;
    qvVisitBaseline(pieces_, *line, [&](const qvTextPiece& other) {
      if (other.box.left >= line->box.right && (!behind || other.box.left < behind->box.left))
        behind = &other;
      if (other.box.right <= line->box.left && (!before || other.box.right > before->box.right))
        before = &other;
    });
    with_amount += behind && qvIsNumberInTable(behind->text->GetText()->ToWide());
    if (!before) continue;
    with_label += IsShortLabel(*before);
    with_colon += LineWords(*before).EndsIn(u":：") &&
                  static_cast<float>(line->box.left - before->box.right) < farthest * line->em;
  }
  // Two lines may stand beside two others by chance.
  return 2 * with_colon > lines.size() || with_amount == lines.size() ||
         (lines.size() > 2 && with_label == lines.size());
}

qvProse::Answer qvProse::AskWords(Lines lines) const {
  if (AreJustified(lines)) return Answer::Yes;
  std::vector<LineWords> all;
  std::size_t words = 0, small_words = 0;
  for (const qvTextPiece* const line : lines) {
    all.emplace_back(*line);
    words += all.back().words;
    small_words += all.back().small_words;
  }
  const auto is_any = [&](auto goes_on) {
    return std::ranges::adjacent_find(all, goes_on) != all.end();
  };
  const auto is_in_word = [](const LineWords& line, const LineWords& next) {
    const std::u16string text = line.text + next.text.substr(0, 1);
    return next.begins_small && qvIsBehindHyphen(text, text.size() - 1);
  };
  if (is_any(is_in_word)) return Answer::Yes;
  if (AreRows(lines)) return Answer::No;
  // An address may go on in "rue de la Paix" or "van Goghstraat 12", but most of it are names.
  const float share =
      static_cast<float>(small_words) / static_cast<float>(std::max<std::size_t>(words, 1));
  constexpr float of_prose = 0.57f, of_sentence = 0.4f;
  const auto is_in_sentence = [&](const LineWords& line, const LineWords& next) {
    return next.begins_small && (share >= of_prose || (share >= of_sentence && line.ends_small &&
                                                       !line.EndsIn(u".:;?!")));
  };
  if (is_any(is_in_sentence)) return Answer::Yes;
  constexpr float of_names = 0.3f;
  if (share >= of_names) return Answer::Unsure;
  return IsWide(GetExtent(lines), lines[0]->em) ? Answer::OnlyInColumn : Answer::No;
}

void qvProse::LearnColumns(Lines lines) {
  constexpr std::size_t most_columns = 200;
  const bool is_in_cell = lines[0]->left_border != qvTextPiece().left_border;
  if (is_in_cell || columns_.size() == most_columns || AskWords(lines) != Answer::Yes) return;
  const qvRect extent = GetExtent(lines);
  columns_.push_back({extent.left, extent.right, lines.size()});
}

// That in which a block stands; null where nobody knows it. What is indented may end earlier than
// the column does.
const qvProse::Column* qvProse::FindColumn(const qvRect& block, float em) const {
  constexpr float flush = 0.5f, deepest_indent = 4;  // em
  const Column* const column = FindColumn(block, em, flush);
  return column ? column : FindColumn(block, em, deepest_indent);
}

// The lines of a list may fit a narrow column by chance, so it takes more prose to know that.
const qvProse::Column* qvProse::FindColumn(const qvRect& block, float em, float most_indent) const {
  constexpr std::size_t least_lines = 8;
  const auto holds = [&](const Column& column) {
    const auto indent = static_cast<float>(block.left - column.left);
    return indent >= -em / 2 && indent <= most_indent * em &&
           static_cast<float>(block.right - column.right) <= em / 2;
  };
  const Column* widest = nullptr;
  for (const Column& column : columns_) {
    if (holds(column) && (!widest || column.right > widest->right)) widest = &column;
  }
  if (!widest) return nullptr;
  std::size_t lines = 0;
  for (const Column& column : columns_) {
    if (holds(column) && static_cast<float>(widest->right - column.right) < em)
      lines += column.lines;
  }
  const bool is_wide = IsWide({widest->left, 0, widest->right, 0}, em);
  return is_wide || lines >= least_lines ? widest : nullptr;
}

// Lines that are indented as far at both sides, like those of an abstract, never fill the column.
// Centred ones don't begin below each other.
bool qvProse::AreQuotation(Lines lines, const Column& column) {
  const qvRect block = GetExtent(lines);
  const float em = lines[0]->em;
  const auto before = static_cast<float>(block.left - column.left);
  const auto behind = static_cast<float>(column.right - block.right);
  return IsWide(block, em) && before > em && std::fabs(before - behind) <= em / 2 &&
         static_cast<float>(lines.back()->box.left - block.left) <= em / 2;
}

bool qvProse::Is(Lines lines) const {
  const Answer answer = AskWords(lines);
  if (answer == Answer::No || answer == Answer::Yes) return answer == Answer::Yes;
  qvRect block = GetExtent(lines);
  const Column* const column = FindColumn(block, lines[0]->em);
  const bool has_own_width = answer == Answer::Unsure &&
                             (column ? AreQuotation(lines, *column) : IsWide(block, lines[0]->em));
  if (!column && !has_own_width) return false;
  if (column) block.right = std::max(block.right, column->right);
  const auto stops = [&](const qvTextPiece* line, const qvTextPiece* next) {
    const LineWords words(*line);
    const bool is_full = column && !qvHasRoomForNextWord(*line, *next, block);
    return words.HasLeader() || words.EndsIn(u":") || LineWords(*next).HasLabel() ||
           (!is_full && (!has_own_width || words.EndsIn(u".;?!")));
  };
  return std::ranges::adjacent_find(lines, stops) == lines.end();
}
