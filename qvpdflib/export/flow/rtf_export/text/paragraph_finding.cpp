/*
 * Takes the level lines that are read from the left out of a page's blocks and puts them back, as
 * paragraphs where they read on, else as single lines. Pieces on one baseline are joined first,
 * then the parts of stretched lines; after that each line is linked with the one below it. The
 * chains of these links are columns, which ParagraphEnd cuts into paragraphs. Links are indices,
 * so no line may be erased or moved once they are set.
 */
#include "export/flow/rtf_export/text/paragraph_finding.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>

#include "export/flow/rtf_export/text/line_joining.h"
#include "platform/rounding.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kNoLine = static_cast<std::size_t>(-1);

// em, left and right are derived from the line and its main run, so Measure has to follow a change
// of either.
struct ParagraphLine {
  // main_run is worked out from the line that was just moved in, so line has to be declared before
  // it.
  explicit ParagraphLine(qvDrawnLine drawn)
      : line(std::move(drawn)),
        main_run(static_cast<std::size_t>(&line.GetMainRun() - line.runs.data())) {
    Measure();
  }
  void Measure() {
    em = line.runs[main_run].style.size;
    left = line.origin.x;
    right = left + line.GetWidth();
  }
  // None of them is read from the right.
  void Append(ParagraphLine&& next, bool has_blank) {
    const std::size_t count = line.runs.size();
    qvJoinParts(line, std::move(next.line), has_blank, false);
    for (const std::size_t run : {count - 1, count + next.main_run}) {
      if (line.runs[run].GetWidth() > line.runs[main_run].GetWidth()) main_run = run;
    }
    Measure();
  }
  // The narrower line sets the measure: one from 0 to 100 and one from 80 to 300 share 20, less
  // than 30, so neither lies over the other.
  bool LiesOver(const ParagraphLine& other) const {
    const float shared = std::min(right, other.right) - std::max(left, other.left);
    return shared > 0.3f * std::min(right - left, other.right - other.left);
  }

  qvDrawnLine line;
  std::size_t main_run = 0;
  float em = 0;
  float left = 0, right = 0;
  std::size_t row = 0;  // of those that stand on one baseline
  std::size_t below = kNoLine;
  std::size_t above = kNoLine;
  std::size_t word_count = 0;  // numbers don't count
  bool is_running_text = false;
};

using ParagraphLines = std::span<const ParagraphLine* const>;

std::size_t CountWordsOf(const qvDrawnLine& line) {
  std::size_t count = 0;
  bool is_in_word = false;
  for (const char16_t unit : line.GetText()) {
    // Letters without upper and lower case, as in Chinese, pass for their code above 0x2000. "3.5
    // kg" has one word, and so has "4x4", since digits go on with a word but don't start one.
    const bool has_letter = unit > 0x2000 || ToUpper(unit) != ToLower(unit);
    if (has_letter && !is_in_word) ++count;
    is_in_word = unit != u' ' && (is_in_word || has_letter);
  }
  return count;
}

// Up to its first blank.
float MeasureFirstWord(const qvDrawnLine& line) {
  for (const qvDrawnRun& run : line.runs) {
    const std::size_t blank = run.text.find(u' ');
    if (blank != run.text.npos) return run.places[blank];
  }
  return line.GetWidth();
}

// Sizes may differ by less than 6 percent: 10 and 10.5 are alike, 10 and 11 aren't.
bool LookAlike(const qvDrawnStyle& a, const qvDrawnStyle& b) {
  return std::fabs(a.size - b.size) < 0.06f * a.size && a.bold == b.bold &&
         a.IsVisible() == b.IsVisible() && a.font->family == b.font->family;
}

// A heading doesn't; but one word in another style may stand anywhere.
bool GoesOnInStyle(const qvDrawnLine& line, const qvDrawnLine& next) {
  return LookAlike(line.GetMainRun().style, next.GetMainRun().style) ||
         LookAlike(line.runs.back().style, next.runs.front().style);
}

// Lines below each other that share their column, from the top down. Answers of how many the first
// paragraph consists.
class ParagraphEnd {
 public:
  // WriteColumn sets this up anew for each paragraph. Without the limit, a long column of short
  // paragraphs would be measured to its end again and again.
  explicit ParagraphEnd(ParagraphLines column) : column_(column) {
    constexpr std::size_t most_looks = 60;
    for (const ParagraphLine* const line : column.first(std::min(column.size(), most_looks))) {
      right_ = std::max(right_, line->right);
      width_ = std::max(width_, line->right - line->left);
    }
  }

  std::size_t Find() const {
    std::size_t count = 1;
    while (count < column_.size() && GoesOn(count))
      ++count;
    return count;
  }

 private:
  float DistanceBefore(std::size_t index) const {
    return column_[index]->line.origin.y - column_[index - 1]->line.origin.y;
  }

  // Expects that the lines before index were accepted. The distance of the first two is the
  // measure for the rest: with an em of 200 and a first distance of 240, 260 goes on and 280
  // doesn't. For index 1 it is compared with itself, so there only the limit of 1.9 em counts.
  bool GoesOn(std::size_t index) const {
    const ParagraphLine &last = *column_[index - 1], &next = *column_[index];
    const float em = last.em;
    if (!GoesOnInStyle(last.line, next.line)) return false;
    const float distance = index > 1 ? DistanceBefore(1) : DistanceBefore(index);
    if (distance > 1.9f * em || std::fabs(DistanceBefore(index) - distance) > 0.15f * em)
      return false;
    // Behind a short line, the next word would have had room.
    const float with_word = last.right + MeasureFirstWord(next.line) + 0.3f * em;
    // Centered lines have no common edge, so the widest line of the column stands for the room.
    if (IsCentered(index)) return with_word - last.left >= width_;
    // With right_ at 9000 and an em of 200, a line that ends at 8000 before a word of 500 comes to
    // 8560: the word would have fitted, so the paragraph ends.
    if (with_word < right_) return false;
    const float indent = next.left - last.left;
    if (index > 1) return std::fabs(indent) < 0.5f * em;
    if (std::fabs(indent) < 0.25f * em) return true;
    // Only the first line is indented, or only that isn't: where the next one stands tells.
    if (std::fabs(indent) > 6 * em) return false;
    // Of two lines, the first may be indented but not the second, as nothing confirms that. If
    // there is a third, it has to stand below the second.
    if (index + 1 == column_.size()) return indent < 0;
    return std::fabs(column_[index + 1]->left - next.left) < 0.25f * em;
  }

  // The sums of the edges are twice the middles, so these may differ by less than 0.2 em. Lines of
  // about the same width don't count, since their left edges agree.
  bool IsCentered(std::size_t index) const {
    const ParagraphLine &first = *column_[0], &next = *column_[index];
    return std::fabs(first.left - next.left) > 0.5f * first.em &&
           std::fabs(first.left + first.right - next.left - next.right) < 0.4f * first.em;
  }

  ParagraphLines column_;
  // Of the column.
  float right_ = 0;
  float width_ = 0;
};

qvTextBlock::Alignment FindAlignment(ParagraphLines lines) {
  using enum qvTextBlock::Alignment;
  const float near = 0.3f * lines[0]->em;
  const auto agree = [=](ParagraphLines some, auto place) {
    const auto [least, most] = std::ranges::minmax(some, {}, place);
    return std::invoke(place, most) - std::invoke(place, least) < near;
  };
  const auto middle = [](const ParagraphLine* line) { return (line->left + line->right) / 2; };
  const bool has_left = agree(lines, &ParagraphLine::left);
  const bool has_right = agree(lines, &ParagraphLine::right);
  if (!has_left && !has_right && agree(lines, middle)) return Center;
  // Without its first line, a paragraph with an indent has a common left edge and isn't taken for
  // Right. A single line agrees with itself, so two lines are never Right.
  if (!has_left && has_right && !agree(lines.subspan(1), &ParagraphLine::left)) return Right;
  const ParagraphLines full = lines.first(lines.size() - 1);
  // The last line may end early, so it isn't asked. Two others have to end together, so a
  // justified paragraph has three lines at least.
  return full.size() > 1 && agree(full, &ParagraphLine::right) ? Justified : Left;
}

// Needs two lines or more, which IsParagraph sees to: the height is divided by one less than their
// number, and the second line gives the indent.
qvTextBlock MakeParagraphBlock(ParagraphLines lines) {
  using enum qvTextBlock::Alignment;
  const ParagraphLine &first = *lines.front(), &last = *lines.back();
  qvTextBlock block{.alignment = FindAlignment(lines)};
  float left = first.left, right = first.right;
  for (const ParagraphLine* const line : lines) {
    left = std::min(left, line->left);
    right = std::max(right, line->right);
    block.rows.push_back({{line->line}, qvTextBlock::Row::End::Blank});
  }
  const float top = first.line.origin.y, bottom = last.line.origin.y;
  block.box = {qvRounded(left), qvRounded(top - 0.8f * first.em), qvRounded(right),
               qvRounded(bottom + 0.2f * last.em)};
  block.line_height = qvRounded((bottom - top) / static_cast<float>(lines.size() - 1));
  if (block.alignment == Left || block.alignment == Justified)
    block.hanging = qvRounded(lines[1]->left) - block.box.left;
  return block;
}

class ParagraphFinder {
 public:
  explicit ParagraphFinder(std::vector<qvTextBlock>& blocks) : blocks_(blocks) {}

  void Find() {
    TakeLines();
    JoinRows();
    for (ParagraphLine& line : lines_)
      line.word_count = CountWordsOf(line.line);
    JoinLooseLines();
    FindNeighbours();
    MarkRunningText();
    // Links lead to later lines only and no line has two above it, so each is written exactly
    // once, with the column it belongs to.
    for (std::size_t first = 0; first < lines_.size(); ++first) {
      if (lines_[first].above == kNoLine) WriteColumn(GetColumn(first));
    }
  }

 private:
  void TakeLines() {
    std::vector<qvTextBlock> others;
    for (qvTextBlock& block : blocks_) {
      const qvDrawnLine* const line = block.AsLine();
      if (line && line->angle == 0 && !line->IsRightToLeft())
        lines_.emplace_back(std::move(block.rows[0].pieces[0]));
      else
        others.push_back(std::move(block));
    }
    blocks_ = std::move(others);
    std::ranges::stable_sort(lines_, {}, [](const auto& line) { return line.line.origin.y; });
  }

  // Each from the left; what stands on one baseline without a gap becomes one line.
  void JoinRows() {
    std::vector<ParagraphLine> joined;
    std::size_t row = 0;
    for (auto first = lines_.begin(); first != lines_.end(); ++row) {
      // Measured from the first line of the row, not from the one before, so that small steps
      // don't add up. With an em of 200, 16 twips are still one row.
      const auto end = std::find_if(first, lines_.end(), [&](const ParagraphLine& line) {
        return line.line.origin.y - first->line.origin.y > 0.08f * first->em;
      });
      std::stable_sort(first, end, [](const auto& a, const auto& b) { return a.left < b.left; });
      const std::size_t begin = joined.size();
      for (; first != end; ++first) {
        ParagraphLine* const before = joined.size() > begin ? &joined.back() : nullptr;
        const auto room =
            before ? std::optional<qvRoomBetween>(
                         {before->line, before->line.runs[before->main_run], first->line})
                   : std::nullopt;
        if (room && room->is_line) {
          before->Append(std::move(*first), room->has_blank);
        } else {
          joined.push_back(std::move(*first));
          joined.back().row = row;
        }
      }
    }
    lines_ = std::move(joined);
  }

  // The only one in the next row that lies below it.
  std::size_t FindBelow(std::size_t index) const {
    const ParagraphLine& line = lines_[index];
    constexpr std::size_t most = 200;
    std::size_t found = kNoLine;
    for (std::size_t i = index + 1; i < std::min(lines_.size(), index + most); ++i) {
      const float distance = lines_[i].line.origin.y - line.line.origin.y;
      // Once a line is found the limit is wider, so that a second one in its row, standing
      // slightly lower, isn't missed.
      if (distance > (found == kNoLine ? 2.5f : 3) * line.em) break;
      if (found != kNoLine &&
          lines_[i].line.origin.y - lines_[found].line.origin.y > 0.3f * line.em)
        break;
      if (distance < 0.6f * line.em || !line.LiesOver(lines_[i])) continue;
      if (found != kNoLine) return kNoLine;
      found = i;
    }
    return found;
  }

  // Blanks of a justified line may be stretched so far that it was cut at them. The line above or
  // below then runs across those gaps, and ends where the parts do.
  void JoinLooseLines() {
    std::vector<bool> is_taken(lines_.size());
    // Parts that were joined stay in lines_ until both passes are over, so that the indices keep
    // their meaning.
    const auto join = [&](std::size_t index, bool is_above) {
      const ParagraphLine& line = lines_[index];
      if (is_taken[index] || line.word_count < 4) return;
      const std::vector<std::size_t> parts = FindLooseParts(index, is_above, is_taken);
      for (std::size_t i = 1; i < parts.size(); ++i) {
        lines_[parts[0]].Append(std::move(lines_[parts[i]]), true);
        is_taken[parts[i]] = true;
      }
      if (parts.empty()) return;
      lines_[parts[0]].word_count = CountWordsOf(lines_[parts[0]].line);
    };
    // A joined line is reached later in the same pass, with its new word count, and can then serve
    // as the measure for the next one. The second pass does the same upwards.
    for (std::size_t i = 0; i < lines_.size(); ++i)
      join(i, true);
    for (std::size_t i = lines_.size(); i-- > 0;)
      join(i, false);
    std::erase_if(lines_, [&](const ParagraphLine& line) {
      return is_taken[static_cast<std::size_t>(&line - lines_.data())];
    });
  }

  // From the left; none unless they are the parts of a line as long as this one.
  std::vector<std::size_t> FindLooseParts(std::size_t index, bool is_above,
                                          const std::vector<bool>& is_taken) const {
    const ParagraphLine& line = lines_[index];
    constexpr std::size_t most = 200;
    std::vector<std::size_t> parts;
    for (std::size_t step = 1; step < most; ++step) {
      const std::size_t other = is_above ? index + step : index - step;
      // Below zero, the index wraps round to a huge number, so this stops the walk at both ends.
      if (other >= lines_.size()) break;
      const ParagraphLine& part = lines_[other];
      const float distance = std::fabs(part.line.origin.y - line.line.origin.y);
      if (distance > 1.6f * line.em || (!parts.empty() && part.row != lines_[parts[0]].row)) break;
      if (distance < 0.6f * line.em || is_taken[other] || part.right < line.left ||
          part.left > line.right) {
        continue;
      }
      parts.insert(is_above ? parts.end() : parts.begin(), other);
    }
    if (parts.size() < 2 || std::fabs(lines_[parts.front()].left - line.left) > 3 * line.em ||
        std::fabs(lines_[parts.back()].right - line.right) > 0.5f * line.em) {
      return {};
    }
    for (std::size_t i = 1; i < parts.size(); ++i) {
      const ParagraphLine &before = lines_[parts[i - 1]], &next = lines_[parts[i]];
      if (next.left - before.right > 3 * line.em || next.left < before.right ||
          !LookAlike(before.line.runs.back().style, next.line.runs.front().style)) {
        return {};
      }
    }
    return parts;
  }

  void FindNeighbours() {
    // Counts how many lines claim the same one. All have to be asked before a link is dropped,
    // since a later line may claim it too.
    std::vector<std::size_t> counts(lines_.size());
    for (std::size_t i = 0; i < lines_.size(); ++i) {
      lines_[i].below = FindBelow(i);
      if (lines_[i].below != kNoLine) ++counts[lines_[i].below];
    }
    for (std::size_t i = 0; i < lines_.size(); ++i) {
      std::size_t& below = lines_[i].below;
      if (below != kNoLine && counts[below] > 1) below = kNoLine;
      if (below != kNoLine) lines_[below].above = i;
    }
  }

  std::vector<ParagraphLine*> GetColumn(std::size_t first) {
    std::vector<ParagraphLine*> column;
    for (std::size_t index = first; index != kNoLine; index = lines_[index].below)
      column.push_back(&lines_[index]);
    return column;
  }

  // The mean decides for the whole column: three lines with 12 words pass, and a short last line
  // is marked like the rest.
  void MarkRunningText() {
    constexpr std::size_t least_words = 4;
    for (std::size_t first = 0; first < lines_.size(); ++first) {
      if (lines_[first].above != kNoLine) continue;
      const std::vector<ParagraphLine*> column = GetColumn(first);
      std::size_t words = 0;
      for (const ParagraphLine* const line : column)
        words += line->word_count;
      for (ParagraphLine* const line : column)
        line->is_running_text = words >= least_words * column.size();
    }
    for (const ParagraphLine& line : lines_) {
      if (!line.is_running_text) ++cells_in_row_[line.row];
    }
  }

  // Text in a column of a table stands on the same baselines as the other columns.
  bool IsInTable(ParagraphLines lines) const {
    // A line that isn't running text was counted itself and is taken off: in a row with three such
    // pieces, each has two others.
    const auto count = std::ranges::count_if(lines, [&](const ParagraphLine* line) {
      const auto cells = cells_in_row_.find(line->row);
      return cells != cells_in_row_.end() && cells->second - !line->is_running_text >= 2;
    });
    return static_cast<std::size_t>(count) * 3 > lines.size();
  }

  bool IsParagraph(ParagraphLines lines) const {
    std::size_t words = 0;
    for (const ParagraphLine* const line : lines)
      words += line->word_count;
    // From three lines on, more than two words a line are enough; of two, the first needs four. A
    // single line is never a paragraph.
    const bool has_text = lines.size() > 2 ? words > 2 * lines.size()
                                           : lines.size() == 2 && lines[0]->word_count >= 4;
    return has_text && !IsInTable(lines);
  }

  void WriteColumn(const std::vector<ParagraphLine*>& column) {
    const std::vector<const ParagraphLine*> lines(column.begin(), column.end());
    for (ParagraphLines rest = lines; !rest.empty();) {
      const ParagraphLines paragraph = rest.first(ParagraphEnd(rest).Find());
      rest = rest.subspan(paragraph.size());
      if (IsParagraph(paragraph)) {
        blocks_.push_back(MakeParagraphBlock(paragraph));
        continue;
      }
      for (const ParagraphLine* const line : paragraph)
        blocks_.push_back(qvTextBlock::OfLine(line->line));
    }
  }

  std::vector<qvTextBlock>& blocks_;
  std::vector<ParagraphLine> lines_;  // from the top down
  // How many lines of a row, by its number, aren't running text; rows without one have no entry.
  std::map<std::size_t, std::size_t> cells_in_row_;
};

}  // namespace

void qvFindParagraphs(qvPageText& text) {
  ParagraphFinder(text.blocks).Find();
}
