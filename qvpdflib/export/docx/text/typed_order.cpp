/*
 * Brings the runs of a line from the order in which they are drawn into the order in which their
 * text was typed. A line without letters that are read from the right keeps its order, unless its
 * paragraph is typed from the right. Any other is divided at its tab stops; the runs of such a
 * cell are joined into one string, whose typed order decides where runs are cut and how the pieces
 * are sorted. Each piece is handed on with a note whether a tab or a blank goes before it.
 */
#include "export/docx/text/typed_order.h"

#include <span>

#include "export/docx/layout/page_layout.h"
#include "fonts/glyph_gaps.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/text/layout/visual_order.h"

namespace {

using Runs = std::span<zwDocxTextWriter* const>;

bool HasBlankBetween(const zwDocxTextWriter& before, const zwDocxTextWriter& run) {
  const int gap = run.bounds.left - before.bounds.right;
  const bool holds_blank = before.trailingBlankWidth != 0 || run.leadingBlankWidth != 0;
  // A run that starts far to the left of the end of the one before doesn't continue its word.
  if (run.IsQuarterTurn() || gap < -3 * run.metrics.wide) return true;
  // Spacing behind the last letter is part of the gap, but says nothing about a blank.
  const int room = gap - std::max(before.characterSpacing, 0);
  return qvIsBlankGap(static_cast<float>(room),
                      qvPointsToTwips(std::min(before.fontSize, run.fontSize)), holds_blank);
}

// Whether its line says in which order the text was typed.
bool TellsOrder(const zwDocxTextWriter& run, const std::u16string& text) {
  return run.typed_line && run.typed_line->size() == text.size() &&
         qvHaveSameLetters(text, *run.typed_line);
}

// The place of each character that is typed, one after the other.
std::vector<std::size_t> FindTypedOrder(const std::u16string& text, const zwDocxTextWriter& first,
                                        bool is_from_right) {
  if (TellsOrder(first, text)) {
    // `seen` names the typed character at each place, and the loop turns that round: {2, 0, 1}
    // becomes {1, 2, 0}.
    const std::vector<std::size_t> seen = qvFindVisualOrder(*first.typed_line, true);
    std::vector<std::size_t> order(seen.size());
    for (std::size_t place = 0; place < seen.size(); ++place)
      order[seen[place]] = place;
    return order;
  }
  if (is_from_right) return qvFindVisualOrder(text, true);
  // A line goes by its first letter, so a Latin one is lent to it.
  std::vector<std::size_t> order = qvFindVisualOrder(u"A" + text);
  // The lent letter is at the front and goes; the other places move down by one, so {0, 1, 3, 2}
  // becomes {0, 2, 1}.
  order.erase(order.begin());
  for (std::size_t& place : order)
    --place;
  return order;
}

bool IsLetterFromLeft(char16_t c) {
  // Digits and most signs have no case, so they aren't letters here and get their direction from
  // their neighbours.
  return !qvIsRightToLeft(c) && (ToUpper(c) != ToLower(c) || c >= 0x2E80);
}

// Letters that are read from the left, and the signs and numbers that go with them.
std::vector<bool> FindReadFromLeft(const std::u16string& text,
                                   const std::vector<std::size_t>& order) {
  std::vector<bool> from_left(text.size());
  const auto join = [&](std::size_t place, std::size_t neighbour) {
    if (from_left[neighbour] && !qvIsRightToLeft(text[place])) from_left[place] = true;
  };
  // The first pass carries the direction on to what is typed after a letter, the second back to
  // what is typed before it. Both go on only where the places also follow each other from left to
  // right, and stop at a letter read from the right.
  for (std::size_t i = 0; i < order.size(); ++i) {
    if (IsLetterFromLeft(text[order[i]])) from_left[order[i]] = true;
    if (i > 0 && order[i] == order[i - 1] + 1) join(order[i], order[i - 1]);
  }
  for (std::size_t i = order.size(); i-- > 1;) {
    if (order[i] == order[i - 1] + 1) join(order[i - 1], order[i]);
  }
  return from_left;
}

// The runs between two tabs.
std::vector<zwDocxTypedRun> OrderCell(Runs runs, bool is_from_right) {
  std::u16string text;
  std::vector<std::size_t> starts;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    if (i > 0 && HasBlankBetween(*runs[i - 1], *runs[i])) text += u' ';
    starts.push_back(text.size());
    text += runs[i]->text;
  }
  const std::vector<std::size_t> order = FindTypedOrder(text, *runs.front(), is_from_right);
  const std::vector<bool> from_left = FindReadFromLeft(text, order);
  std::vector<std::size_t> typed_at(text.size());
  for (std::size_t i = 0; i < order.size(); ++i)
    typed_at[order[i]] = i;

  std::vector<std::pair<std::size_t, zwDocxTypedRun>> pieces;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    zwDocxTextWriter& run = *runs[i];
    const std::size_t end = starts[i] + run.text.size();
    std::size_t first = text.size();
    for (std::size_t place = starts[i]; place < end; ++place) {
      if (text[place] != u' ') first = std::min(first, typed_at[place]);
      const bool is_last = place + 1 == end;
      if (!is_last && from_left[place] == from_left[place + 1]) continue;
      // The index is counted from the end because earlier cuts took characters off the front of
      // the run. In a run of 10, a cut behind place 3 is at 10 - 6 = 4; the next, behind place 7,
      // is at 6 - 2 = 4 of what is left.
      zwDocxTextWriter* const piece =
          is_last ? &run : run.layout->SplitRun(run, run.text.size() - (end - place - 1));
      // When the cut fails, `first` is kept, so the characters count towards the next piece. A
      // piece of nothing but blanks is left out.
      if (!piece || first == text.size()) continue;
      piece->is_from_right = !from_left[place];
      const bool follows_blank = first > 0 && text[order[first - 1]] == u' ';
      pieces.push_back({first, {piece, false, follows_blank}});
      first = text.size();
    }
  }
  std::ranges::stable_sort(pieces, {}, [](const auto& piece) { return piece.first; });
  std::vector<zwDocxTypedRun> typed;
  for (const auto& [place, piece] : pieces)
    typed.push_back(piece);
  return typed;
}

}  // namespace

bool zwDocxIsTypedFromRight(const zwDocxParagraph& paragraph) {
  if (paragraph.rotation != 0 || paragraph.tocEntry) return false;
  std::u16string text;
  for (const zwDocxTextWriter* run : paragraph.runs) {
    // One run that matches its whole typed line settles it; otherwise the letters of all runs are
    // judged together.
    if (TellsOrder(*run, run->text)) return true;
    text += run->text;
  }
  return qvIsReadFromRight(text);
}

std::vector<zwDocxTypedRun> zwDocxInTypedOrder(const zwDocxTextLine& line, bool is_from_right) {
  std::vector<zwDocxTypedRun> typed;
  const std::vector<zwDocxTextWriter*> runs = line.runs;  // cutting a run changes the line's
  const bool is_plain = !is_from_right && std::ranges::none_of(runs, [](const auto* run) {
    return std::ranges::any_of(run->text, qvIsRightToLeft);
  });
  for (std::size_t i = 0; is_plain && i < runs.size(); ++i) {
    typed.push_back({runs[i], i > 0 && runs[i]->tabStopX != 0,
                     i > 0 && HasBlankBetween(*runs[i - 1], *runs[i])});
  }
  // The search starts behind the first run, so a tab stop there doesn't make an empty cell.
  for (auto first = runs.begin(); !is_plain && first != runs.end();) {
    const auto end =
        std::find_if(first + 1, runs.end(), [](const auto* run) { return run->tabStopX != 0; });
    std::vector<zwDocxTypedRun> cell = OrderCell({first, end}, is_from_right);
    if (!cell.empty()) {
      // From the right, a later cell goes in front, so the tab is noted on the cell that was first
      // until now: A, B, C becomes C, tab, B, tab, A. This must happen before the insertion.
      if (is_from_right && !typed.empty()) typed.front().follows_tab = true;
      if (!is_from_right && !typed.empty()) cell.front().follows_tab = true;
    }
    typed.insert(is_from_right ? typed.begin() : typed.end(), cell.begin(), cell.end());
    first = end;
  }
  return typed;
}
