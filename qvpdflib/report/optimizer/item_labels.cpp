#include "report/optimizer/item_labels.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::u16string_view digits = u"0123456789";

bool HasOnly(std::u16string_view text, std::u16string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

// Like "2.", "b)", "(iv)" and "1.3".
struct Label {
  explicit Label(std::u16string_view word) {
    constexpr std::size_t longest = 6;
    if (word.size() > longest) return;
    behind = word.substr(word.find_last_not_of(u".)") + 1);
    word.remove_suffix(behind.size());
    before = word.substr(0, word.find_last_of(u".(") + 1);
    number = word.substr(before.size());
  }

  bool IsNumber() const { return !number.empty() && HasOnly(number, digits); }
  bool IsLetter() const { return number.size() == 1 && qvIsAsciiLetter(number[0]); }
  bool IsItem() const {
    const bool is_roman = HasOnly(number, u"ivx") || HasOnly(number, u"IVX");
    return (IsNumber() || IsLetter() || (is_roman && !number.empty())) &&
           before.size() + behind.size() > 0 && HasOnly(before, u"(.0123456789");
  }
  bool IsFollowedBy(const Label& next) const {
    if (!IsItem() || !next.IsItem() || before != next.before || behind != next.behind) return false;
    if (IsNumber()) return next.IsNumber() && ReadInteger(next.number) == ReadInteger(number) + 1;
    return IsLetter() && next.IsLetter() ? next.number[0] == number[0] + 1
                                         : number != next.number && !next.IsNumber();
  }

  std::u16string_view before, number, behind;
};

// Its sign has the code that its font likes.
bool IsBullet(std::u16string_view word) {
  return word.size() == 1 && !qvIsAsciiDigit(word[0]) && ToUpper(word[0]) == ToLower(word[0]) &&
         !HasOnly(word, u"\"'([{<$&=+/|_\u00A3\u00A5\u00A7\u201C\u201E\u20AC");
}

std::u16string GetWords(const qvTextPiece& line) {
  return qvGetTrimmedText(line).GetPlainText().ToWide();
}

std::u16string_view FirstWord(std::u16string_view words) {
  return words.substr(0, words.find(u' '));
}

bool BeginsSmall(const qvTextPiece& line) {
  const char16_t first = GetWords(line).front();
  return ToUpper(first) != first;
}

}  // namespace

qvItemLabels::qvItemLabels(const qvTextPieces& pieces)
    : pieces_(pieces), has_label_before_(pieces.size()) {
  std::vector<const qvTextPiece*> numbered;
  const auto mark = [&](const qvTextPiece* line) {
    has_label_before_[static_cast<std::size_t>(line - pieces_.data())] = true;
  };
  for (std::size_t at = 0; at < pieces.size(); ++at) {
    constexpr int longest = 7;
    if (!pieces[at].IsLine() || pieces[at].text->GetText()->GetLength() > longest) continue;
    const std::u16string word = GetWords(pieces[at]);
    const Label label(word);
    const bool is_form_line =  // like "9a" or "b"
        label.IsLetter() || (!word.empty() && qvIsAsciiLetter(word.back()) && word.size() > 1 &&
                             HasOnly(std::u16string_view(word).substr(0, word.size() - 1), digits));
    const bool is_sure = label.IsItem() || IsBullet(word) || is_form_line;
    const qvTextPiece* const line = is_sure || label.IsNumber() ? FindLineBehind(at) : nullptr;
    if (!line) continue;
    if (is_sure)
      mark(line);
    else
      numbered.push_back(line);
  }
  // Makers of contracts also number all lines of their text.
  if (2 * std::ranges::count_if(numbered, [](auto* line) { return BeginsSmall(*line); }) <
      std::ssize(numbered))
    std::ranges::for_each(numbered, mark);
}

// Null where other words stand closely before the label: then it is the end of these.
const qvTextPiece* qvItemLabels::FindLineBehind(std::size_t label) const {
  constexpr std::int32_t same_baseline = 10;
  constexpr std::size_t most = 50;
  constexpr float farthest = 6;  // em; beyond it stands another column
  const qvTextPiece& it = pieces_[label];
  const qvTextPiece* line = nullptr;
  bool is_end = false;
  const auto look = [&](std::size_t first, std::size_t step) {
    for (std::size_t at = first, looks = 0; at < pieces_.size() && looks < most;
         at += step, ++looks) {
      const qvTextPiece& piece = pieces_[at];
      if (std::abs(piece.baseline - it.baseline) > same_baseline) break;
      if (piece.box.left > it.box.left)
        line = line && line->box.left <= piece.box.left ? line : &piece;
      else
        is_end |= static_cast<float>(it.box.left - piece.box.right) < 2 * it.em;
    }
  };
  look(label + 1, 1);
  look(label - 1, static_cast<std::size_t>(-1));
  if (!line || is_end || !line->IsLine() || GetWords(*line).empty()) return nullptr;
  // The signs of a formula are nearer.
  const bool is_apart = static_cast<float>(line->box.left - it.box.right) > 0.33f * line->em;
  const bool is_near = static_cast<float>(line->box.left - it.box.left) < farthest * line->em;
  return is_apart && is_near ? line : nullptr;
}

bool qvItemLabels::BeginsItem(const qvTextPiece& line, const qvTextPiece& item_above) const {
  // The number of an equation may stand there by chance, at the end of another column.
  const auto has_label = [&](const qvTextPiece& piece) {
    return has_label_before_[static_cast<std::size_t>(&piece - pieces_.data())];
  };
  if (has_label(line) && has_label(item_above)) return true;
  const std::u16string words = GetWords(line), above = GetWords(item_above);
  const std::u16string_view label = FirstWord(words), label_above = FirstWord(above);
  return label.size() < words.size() && ((IsBullet(label) && label == label_above) ||
                                         Label(label_above).IsFollowedBy(Label(label)));
}
