/*
 * Finds lines that have an item label before them as a piece of its own, and tells from that, or
 * from labels within the lines, whether a line begins a new item below another. The constructor
 * marks such lines once in has_label_before_; BeginsItem looks the marks up by the place of a
 * piece in pieces_, so both of its lines must be elements of that list.
 */
#include "report/optimizer/item_labels.h"

#include <algorithm>

#include "core/text/item_label.h"
#include "fonts/rich_text/rich_text.h"
#include "platform/text.h"

namespace {

std::u16string GetWords(const qvTextPiece& line) {
  return qvGetTrimmedText(line).GetPlainText().ToWide();
}

// The line must have words; FindLineBehind returns none without.
bool BeginsSmall(const qvTextPiece& line) {
  const char16_t first = GetWords(line).front();
  return ToUpper(first) != first;
}

}  // namespace

qvItemLabels::qvItemLabels(const qvTextPieces& pieces)
    : pieces_(pieces), has_label_before_(pieces.size()) {
  // Lines behind bare numbers wait for a vote and are marked if fewer than half of them begin
  // small. Of five, two small ones let all be marked (4 < 5), three let none.
  std::vector<const qvTextPiece*> numbered;
  const auto mark = [&](const qvTextPiece* line) {
    has_label_before_[static_cast<std::size_t>(line - pieces_.data())] = true;
  };
  for (std::size_t at = 0; at < pieces.size(); ++at) {
    constexpr int longest = 7;
    if (!pieces[at].IsLine() || pieces[at].text->GetText()->GetLength() > longest) continue;
    const std::u16string word = GetWords(pieces[at]);
    const std::optional<qvItemLabel> label = qvReadItemLabel(word);
    if (!label || label->GetLength() < word.size()) continue;
    const qvTextPiece* const line = FindLineBehind(at);
    if (!line) continue;
    if (label->kind == qvItemLabel::Kind::Bare && label->IsNumber())
      numbered.push_back(line);
    else
      mark(line);
  }
  // Makers of contracts also number all lines of their text.
  if (2 * std::ranges::count_if(numbered, [](auto* line) { return BeginsSmall(*line); }) <
      std::ssize(numbered))
    std::ranges::for_each(numbered, mark);
}

// Null where other words stand closely before the label: then it is the end of these.
const qvTextPiece* qvItemLabels::FindLineBehind(std::size_t label) const {
  constexpr float farthest = 6;  // em; beyond it stands another column
  const qvTextPiece& it = pieces_[label];
  const qvTextPiece* line = nullptr;
  bool is_end = false;
  // Of the pieces to the right the leftmost is kept. At an em of 200, a piece on the left that
  // ends less than 400 before the label makes it an end.
  qvVisitBaseline(pieces_, it, [&](const qvTextPiece& piece) {
    if (piece.box.left > it.box.left)
      line = line && line->box.left <= piece.box.left ? line : &piece;
    else
      is_end |= static_cast<float>(it.box.left - piece.box.right) < 2 * it.em;
  });
  if (!line || is_end || !line->IsLine() || GetWords(*line).empty()) return nullptr;
  // The signs of a formula are nearer.
  const bool is_apart = static_cast<float>(line->box.left - it.box.right) > 0.33f * line->em;
  // Measured from the left edge of the label, unlike the gap above: at an em of 200 the line must
  // start more than 66 behind its right edge and less than 1200 behind its left one.
  const bool is_near = static_cast<float>(line->box.left - it.box.left) < farthest * line->em;
  return is_apart && is_near ? line : nullptr;
}

bool qvItemLabels::BeginsItem(const qvTextPiece& line, const qvTextPiece& item_above) const {
  // The number of an equation may stand there by chance, at the end of another column.
  const auto has_label = [&](const qvTextPiece& piece) {
    return has_label_before_[static_cast<std::size_t>(&piece - pieces_.data())];
  };
  if (has_label(line) && has_label(item_above)) return true;
  const std::u16string words = GetWords(line), words_above = GetWords(item_above);
  const std::optional<qvItemLabel> label = qvReadItemLabel(words),
                                   above = qvReadItemLabel(words_above);
  // A label that fills the whole line begins no item here, though the one above may stand alone.
  if (!label || !above || label->GetLength() == words.size()) return false;
  return above->IsFollowedBy(*label) ||
         (label->IsBullet() && above->IsBullet() && label->sign == above->sign);
}
