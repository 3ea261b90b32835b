// Which lines are a paragraph.
#include "report/optimizer/paragraph_building.h"

#include <algorithm>

#include "core/values/layout_math.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "report/content/writing/glyph_cutting.h"
#include "report/optimizer/cell_borders.h"
#include "report/optimizer/face_list.h"
#include "report/optimizer/item_labels.h"
#include "report/optimizer/line_columns.h"
#include "report/optimizer/prose.h"
#include "report/optimizer/wide_spacing.h"
#include "report/text/layout/ideographs.h"
#include "report/text/layout/visual_order.h"

namespace {

using LineRun = std::span<const qvTextPiece* const>;

// Hebrew and Arabic stand there as they are seen. Where their lines end at other words, these are
// read in another order; only a single one among others may go anywhere.
bool MayFlow(const qvTextPiece& line) {
  const std::u16string seen = qvGetTrimmedText(line).GetPlainText().ToWide();
  if (std::ranges::none_of(seen, qvIsRightToLeft) || line.text->GetTextLayout().right_to_left)
    return true;
  if (qvIsShownFromRight(seen)) return false;
  const std::vector<std::size_t> order = qvFindReadingOrder(seen);
  const auto has_turned = [&](std::size_t first, std::size_t end) {
    return std::any_of(&seen[first], &seen[end], qvIsRightToLeft);
  };
  std::size_t last_word = 0, farthest = 0;
  for (std::size_t at = 0; at < seen.size(); ++at) {
    if (seen[at] == u' ') {
      if (order[at] != at || farthest > at || (last_word == 0 && has_turned(0, at))) return false;
      last_word = at + 1;
    }
    farthest = std::max(farthest, order[at]);
  }
  return !has_turned(last_word, seen.size());
}

bool CanBeInParagraph(const qvTextPiece& line) {
  return MayFlow(line) && line.text->GetOptimized() != qvText::Optimized::Final &&
         (!line.glyphs || line.CanLayOutAgain(qvLigatures::MayDissolve));
}

bool HasFirstLineIndent(const qvTextPiece& first, const qvTextPiece& second) {
  const std::int32_t indent = first.box.left - second.box.left;
  return indent > 10 && indent < first.box.Width();
}

// Many files have a face as several fonts, each with some of its characters.
bool ShowOneFace(const qvPDFFont& a, const qvPDFFont& b) {
  if (&a.GetRoot() == &b.GetRoot()) return true;
  const std::string name = a.GetBaseName();
  return !name.empty() && b.MatchesName(std::string_view(name).substr(name.find('+') + 1));
}

// Whether lines go on in the look of the one before. A bold line above others is a heading, but not
// in the midst of bold words.
bool GoesOn(const qvTextPiece& last, const qvTextPiece& next) {
  const qvTextFont before = last.text->GetTextFont(), after = next.text->GetTextFont();
  if (!before.own || !after.own) return qvHaveSameFont(last, next);
  const bool is_one_font = &before.own->GetRoot() == &after.own->GetRoot();
  if (last.glyphs && next.glyphs && is_one_font) return qvHaveSameFace(last, next);
  const FString &words = *last.text->GetFormattedText(), &more = *next.text->GetFormattedText();
  return qvAreAsLarge(last, next) &&
         (is_one_font || ShowOneFace(*qvFindFace(before, words.GetFormatForNew(words.GetLength())),
                                     *qvFindFace(after, more.GetFormatForNew(0))));
}

// As the notes at the foot of a page do.
bool BeginsWithRaisedSign(const qvTextPiece& line) {
  return !line.glyphs && line.text->GetFormattedText()->GetFormatAt(0).GetRise() > 0;
}

// How many lines from the first one on look alike, share an edge and stand in one cell and item.
std::size_t CollectParagraphLines(LineRun lines, const qvCellBorders& borders,
                                  const qvItemLabels& labels) {
  std::size_t count = 1;
  qvPaintingRoom room = lines.front()->room;
  for (; count < lines.size(); ++count) {
    const qvTextPiece &last = *lines[count - 1], &next = *lines[count];
    room = room.Shared(next.room);
    if (room.IsEmpty()) break;
    const int left = qvCompareWithTolerance(last.box.left, next.box.left, last.box.Width(), 1);
    const int right = qvCompareWithTolerance(last.box.right, next.box.right, last.box.Width(), 1);
    if (left == right && left != 0 && !(count == 1 && HasFirstLineIndent(last, next))) break;
    if (!qvHaveSamePaint(last, next) || !GoesOn(last, next) || BeginsWithRaisedSign(next)) break;
    if (last.cell != next.cell || borders.PartRows(last, next)) break;
    if (labels.BeginsItem(next, *lines.front()) || labels.BeginsItem(next, last)) break;
  }
  return count;
}

bool HasRaisedSign(const qvTextPiece& line) {
  const FString* const text = line.glyphs ? nullptr : line.text->GetFormattedText();
  for (int i = 0; text && i < text->GetRunCount(); ++i) {
    if (text->GetRun(i).format.IsRaised()) return true;
  }
  return false;
}

// Many programs give a line more room for its raised signs, or for those of the next one.
bool IsPushedDown(const qvTextPiece& last, const qvTextPiece& next, std::int32_t distance) {
  const auto more = static_cast<float>(next.baseline - last.baseline - distance);
  return more > 0 && more < 0.25f * next.em && (HasRaisedSign(last) || HasRaisedSign(next));
}

// That of the first two, unless a sign has pushed the second one down.
std::int32_t FindLineDistance(LineRun lines) {
  constexpr std::size_t most_lines = 6;
  lines = lines.first(std::min(lines.size(), most_lines));
  std::int32_t distance = lines.size() > 1 ? lines[1]->baseline - lines[0]->baseline : 0;
  for (std::size_t i = 2; i < lines.size(); ++i) {
    const std::int32_t other = lines[i]->baseline - lines[i - 1]->baseline;
    if (other > 0 && IsPushedDown(*lines[0], *lines[1], other))
      distance = std::min(distance, other);
  }
  return distance;
}

// How many keep their distance.
std::size_t SplitBySpacing(LineRun lines, const qvWideSpacing& spacing) {
  const std::int32_t distance = FindLineDistance(lines);
  const bool is_near = lines.size() > 1 && (qvCompareBaselines(*lines[0], *lines[1]) >= 0 ||
                                            spacing.GoesOn(*lines[0], *lines[1]));
  if (distance == 0 || !is_near) return 1;
  constexpr float half_a_point = 10;  // in which many programs count
  const auto keeps_distance = [&](const qvTextPiece& last, const qvTextPiece& next) {
    const auto more = static_cast<float>(std::abs(next.baseline - last.baseline - distance));
    return qvCompareBaselines(last, next, distance) == 0 &&
           (more <= std::max(qvUnseenMoveDown * next.em, half_a_point) + 2 ||
            !next.text->GetTextFont().own || IsPushedDown(last, next, distance));
  };
  std::size_t count = 2;
  while (count < lines.size() && keeps_distance(*lines[count - 1], *lines[count]))
    ++count;
  return count;
}

// How many lines there are up to where a picture or a column beside them begins or ends: justified
// ones end at another edge from there on, and the first word of each next one would fit in there.
std::size_t SplitByWidth(LineRun lines) {
  const auto end_alike = [&](std::size_t a, std::size_t b) {
    const auto distance = static_cast<float>(std::abs(lines[a]->box.right - lines[b]->box.right));
    return distance < 0.15f * lines[a]->em;
  };
  const auto is_short = [&](std::size_t line, std::int32_t edge) {
    return static_cast<float>(edge - lines[line]->box.right) >
           lines[line]->em + qvGetFirstWordWidth(*lines[line + 1]);
  };
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const std::int32_t above = lines[i - 1]->box.right, edge = lines[i]->box.right;
    if (i > 1 && edge > above && end_alike(i - 2, i - 1) && is_short(i - 2, edge) &&
        is_short(i - 1, edge))
      return i;
    if (i + 2 < lines.size() && edge < above && end_alike(i, i + 1) && end_alike(i, i + 2) &&
        is_short(i, above))
      return i;
  }
  return lines.size();
}

// As the items of a list rarely do.
bool BeginsWithSmallLetter(const qvTextPiece& line) {
  const char16_t first = qvGetTrimmedText(line).GetAt(0);
  return ToUpper(first) != first;
}

// Most of them end at one edge, and not because as many letters of one width do.
bool AreJustified(LineRun lines, std::int32_t edge) {
  constexpr std::size_t least = 3;
  std::vector<int> lengths;
  for (const qvTextPiece* const line : lines) {
    if (static_cast<float>(std::abs(edge - line->box.right)) < 0.2f * line->em)
      lengths.push_back(qvGetTrimmedText(*line).GetLength());
  }
  return lengths.size() >= least && 2 * lengths.size() >= lines.size() &&
         std::ranges::count(lengths, lengths.front()) < std::ssize(lengths);
}

// A justified one would have been stretched, however long the next word is.
bool EndsParagraph(const qvTextPiece& line, std::int32_t edge) {
  return static_cast<float>(edge - line.box.right) > 1.5f * line.em &&
         qvGetTrimmedText(line).GetPlainText().FindCharW(u' ') >= 0;
}

// How many there are up to one behind which the next word would have had room.
std::size_t SplitAtShortLine(LineRun lines, const qvRect& block, bool is_justified) {
  const auto is_flush = [&](const qvTextPiece& line) {
    return static_cast<float>(line.box.left - block.left) < line.em / 2;
  };
  std::size_t count = 1;
  for (; count < lines.size(); ++count) {
    const qvTextPiece &last = *lines[count - 1], &next = *lines[count];
    if (qvHasRoomForNextWord(last, next, block)) break;
    if (is_justified && EndsParagraph(last, block.right)) break;
    // A last line may be full; then only the indent of the next one tells.
    if (count >= 2 && count + 1 < lines.size() && is_flush(last) && !is_flush(next) &&
        is_flush(*lines[count + 1])) {
      break;
    }
  }
  return count;
}

// Letters that are set apart are no words.
int CountWords(const qvTextPiece& line) {
  const int words = qvCountWordsOfProse(*line.text->GetText());
  return words > 2 && qvGetTrimmedText(line).GetLength() < 2 * words ? 1 : words;
}

// One or two words below each other are a list, or the column of a table or form.
bool HasEnoughWords(LineRun lines) {
  if (lines.size() < 3) return lines.size() == 2 && qvIsLongLine(*lines[0]);
  std::size_t words = 0;
  for (const qvTextPiece* const line : lines)
    words += static_cast<std::size_t>(CountWords(*line));
  return words > 2 * lines.size();
}

class ParagraphBuilder {
 public:
  ParagraphBuilder(qvTextPieces& pieces, const qvRect* area, const qvCellBorders& borders,
                   qvDocumentWords& words)
      : pieces_(pieces),
        area_(area),
        borders_(borders),
        labels_(pieces),
        spacing_(pieces),
        prose_(pieces),
        words_(words),
        is_taken_(pieces.size()) {}

  void Build() {
    for (const std::vector<std::size_t>& column : qvOrderByColumns(pieces_, spacing_)) {
      Lines lines;
      for (const std::size_t index : column) {
        const qvTextPiece& line = pieces_[index];
        const bool may_begin = !area_ || line.text->IntersectsRect(*area_);
        if (column.size() > 1 && (may_begin || !lines.empty()) && CanBeInParagraph(line)) {
          lines.push_back(&line);
        } else {
          BuildFromColumn(std::exchange(lines, {}));
        }
      }
      BuildFromColumn(lines);
    }
    for (const Lines& lines : candidates_)
      prose_.LearnColumns(lines);
    for (const Lines& lines : candidates_) {
      // A first line that stands apart is left before the rest.
      if (!Replace(lines)) Replace(LineRun(lines).subspan(1));
    }
    std::erase_if(pieces_, [&](const qvTextPiece& piece) { return is_taken_[NumberOf(&piece)]; });
  }

 private:
  using Lines = std::vector<const qvTextPiece*>;

  std::size_t NumberOf(const qvTextPiece* piece) const {
    return static_cast<std::size_t>(piece - pieces_.data());
  }

  void BuildFromColumn(LineRun lines) {
    while (!lines.empty()) {
      LineRun alike = lines.first(CollectParagraphLines(lines, borders_, labels_));
      lines = lines.subspan(alike.size());
      while (!alike.empty()) {
        const LineRun block = alike.first(SplitBySpacing(alike, spacing_));
        alike = alike.subspan(BuildFromBlock(block.first(SplitByWidth(block))));
      }
    }
  }

  // Answers how many lines it has dealt with. A single one at its end may begin the next block.
  std::size_t BuildFromBlock(LineRun block) {
    qvRect extent = block.front()->box;
    for (const qvTextPiece* const line : block)
      extent = extent.United(line->box);
    const bool is_justified = AreJustified(block, extent.right);
    std::size_t done = 0;
    do {
      const LineRun lines =
          block.subspan(done, SplitAtShortLine(block.subspan(done), extent, is_justified));
      done += lines.size();
      if (lines.size() > 1) candidates_.emplace_back(lines.begin(), lines.end());
    } while (done + 1 < block.size());
    return done;
  }

  // How many short texts stand on its baseline.
  std::size_t CountCellsBeside(const qvTextPiece& line) const {
    constexpr int least_words_of_text = 4;
    std::size_t count = 0;
    qvVisitBaseline(pieces_, line, [&](const qvTextPiece& other) {
      count += qvCountWordsOfProse(*other.text->GetText()) < least_words_of_text;
    });
    return count;
  }

  // However many words its lines have, the column of a table is none.
  bool IsInTable(LineRun lines) const {
    const auto count = std::ranges::count_if(
        lines, [&](const qvTextPiece* line) { return CountCellsBeside(*line) >= 2; });
    return static_cast<std::size_t>(count) * 3 > lines.size();
  }

  // Of a form in Chinese or Japanese.
  static bool HasLabel(const qvTextPiece* line) {
    constexpr int longest = 16;
    const int colon = line->text->GetText()->FindCharW(u'：');
    return colon > 0 && colon < longest;
  }

  // Where a line could end anywhere, the longest one of a list seems to be full as well. In prose,
  // others end there, too.
  bool EndsWithOthers(LineRun lines) const {
    const qvTextPiece& last = *lines.back();
    if (qvCountIdeographs(*last.text->GetText()) == 0) return true;
    if (std::ranges::count_if(lines, HasLabel) > 1) return false;
    const std::int32_t edge = std::ranges::max(lines, {}, [](const qvTextPiece* line) {
                                return line->box.right;
                              })->box.right;
    constexpr std::size_t most_looks = 100;
    const std::size_t number = NumberOf(lines.front());
    const std::size_t first = number - std::min(number, most_looks);
    const std::size_t end = std::min(pieces_.size(), number + most_looks);
    const auto count = std::count_if(
        pieces_.begin() + static_cast<std::ptrdiff_t>(first),
        pieces_.begin() + static_cast<std::ptrdiff_t>(end), [&](const qvTextPiece& line) {
          return static_cast<float>(std::abs(line.box.right - edge)) < 0.3f * last.em;
        });
    return count > 1;
  }

  bool IsParagraph(LineRun lines) const {
    return HasEnoughWords(lines) && !IsInTable(lines) && EndsWithOthers(lines) && prose_.Is(lines);
  }

  bool Replace(LineRun lines) {
    qvRef<qvText> paragraph = IsParagraph(lines) ? qvMakeParagraph(lines, words_) : nullptr;
    if (!paragraph) return false;
    for (const qvTextPiece* const line : lines.subspan(1))
      is_taken_[NumberOf(line)] = true;
    // It keeps the box of its first line, by which it is sorted.
    qvTextPiece& head = pieces_[NumberOf(lines.front())];
    head.text = std::move(paragraph);
    head.room = qvFindSharedRoom(lines);
    head.kind = qvTextPiece::Kind::Lines;
    head.glyphs = nullptr;
    return true;
  }

  qvTextPieces& pieces_;
  const qvRect* area_;
  const qvCellBorders& borders_;
  const qvItemLabels labels_;
  const qvWideSpacing spacing_;
  qvProse prose_;
  std::vector<Lines> candidates_;  // by their geometry
  qvDocumentWords& words_;
  std::vector<bool> is_taken_;
};

}  // namespace

bool qvHasRoomForNextWord(const qvTextPiece& line, const qvTextPiece& next, const qvRect& block) {
  const std::int32_t length = line.box.right - block.left;
  const float blank = BeginsWithSmallLetter(next) ? line.blank_width : 0;
  const std::int32_t with_word =
      qvRounded(static_cast<float>(length) + blank + qvGetFirstWordWidth(next));
  return qvCompareWithTolerance(with_word, block.Width() + 1, length, 1) < 0;
}

bool qvIsLongLine(const qvTextPiece& line) {
  constexpr int least_words = 6;
  return CountWords(line) >= least_words;
}

void qvBuildParagraphs(qvTextPieces& pieces, const qvRect* area, const qvCellBorders& borders,
                       qvDocumentWords& words) {
  if (area) {
    std::ranges::stable_sort(pieces, {}, &qvTextPiece::baseline);
  } else {
    qvRejoinLooseLines(pieces);
  }
  ParagraphBuilder(pieces, area, borders, words).Build();
  qvSortPieces(pieces);
}
