#include "export/docx/structure/contents_entry.h"

#include <algorithm>
#include <optional>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/structure/page_numbers.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// A character of a line.
struct LinePlace {
  zwDocxTextWriter* run = nullptr;
  std::size_t index = 0;
};

struct EntryEnd {
  LinePlace leader;  // without a run when there is a gap instead
  LinePlace number;
  zwDocxTextWriter* last = nullptr;
};

bool IsLeaderChar(char16_t character) {
  return character == u'.' || zwDocxIsDashChar(character);
}

// Reads a line from its end, over the edges of its runs.
class BackwardReader {
 public:
  explicit BackwardReader(const zwDocxTextLine& line)
      : runs_(line.runs), run_(runs_.size() - 1), index_(runs_.back()->text.size()) {}

  // The character before the place; 0 at the beginning of the line.
  char16_t Peek() const {
    if (index_ > 0) return runs_[run_]->text[index_ - 1];
    return run_ == 0 || runs_[run_ - 1]->text.empty() ? 0 : runs_[run_ - 1]->text.back();
  }
  void Step() {
    if (index_ == 0) index_ = runs_[--run_]->text.size();
    --index_;
  }
  // Between this run and the one before it, in parts of that one's size; 0 within a run.
  float GapBefore() const {
    if (index_ > 0 || run_ == 0) return 0;
    const zwDocxTextWriter& before = *runs_[run_ - 1];
    return static_cast<float>(runs_[run_]->bounds.left - before.bounds.right) /
           std::max(qvPointsToTwips(before.fontSize), 1.0f);
  }
  LinePlace Place() const { return {runs_[run_], index_}; }

 private:
  const std::vector<zwDocxTextWriter*>& runs_;
  std::size_t run_;
  std::size_t index_;
};

// "6.50", as on a menu.
bool IsPrice(std::u16string_view text) {
  const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(text);
  return number && number->HasCents() && !number->whole.empty();
}

// The number of a page or a price. A point within it has digits on both sides.
std::u16string ReadNumber(BackwardReader& reader) {
  constexpr std::size_t longest = 8;
  if (qvIsCurrencySign(reader.Peek())) {
    reader.Step();
    if (reader.Peek() == u' ') reader.Step();
  }
  std::u16string number;
  const auto ends_number = [&] {
    if (!IsLeaderChar(reader.Peek())) return reader.Peek() == u' ';
    BackwardReader before = reader;
    before.Step();
    return number.empty() || reader.Peek() != u'.' || !qvIsAsciiDigit(before.Peek());
  };
  while (reader.Peek() != 0 && !ends_number() && reader.GapBefore() < 0.2f &&
         number.size() <= longest) {
    number.insert(number.begin(), reader.Peek());
    reader.Step();
  }
  return number;
}

// Many dots in a row, maybe with blanks.
bool IsBehindDots(BackwardReader reader) {
  constexpr int least_dots = 6;
  int count = 0;
  for (; count < least_dots && (reader.Peek() == u'.' || reader.Peek() == u' '); reader.Step())
    count += reader.Peek() == u'.';
  return count == least_dots;
}

// Instead of a number there may be a few words: "from 55.00", "on request", the name of a player.
bool SkipWordsBehindDots(BackwardReader& reader) {
  constexpr int longest = 32;
  constexpr float widest_gap = 1;
  for (int length = 0; length <= longest && reader.Peek() != 0; ++length, reader.Step()) {
    if (IsBehindDots(reader)) return length > 0;
    if (reader.GapBefore() > widest_gap) return false;
  }
  return false;
}

// What stands before the number, which the reader has passed.
std::optional<EntryEnd> ReadLeader(BackwardReader reader, const zwDocxTextLine& line,
                                   bool may_be_gap) {
  constexpr int shortest_leader = 2;
  constexpr float gap_for_leader = 2;
  EntryEnd end{{}, reader.Place(), line.runs.back()};
  const bool has_gap = may_be_gap && reader.GapBefore() > gap_for_leader;

  char16_t leader = 0;
  int count = 0;
  while (reader.Peek() == u' ' ||
         (leader ? reader.Peek() == leader : IsLeaderChar(reader.Peek()))) {
    const char16_t character = reader.Peek();
    reader.Step();
    if (character == u' ') continue;
    leader = character;
    ++count;
    end.leader = reader.Place();
  }
  if (count < shortest_leader) end.leader = {};
  const bool has_title = reader.Peek() != 0 || &line != &line.runs.back()->paragraph->lines.front();
  return has_title && (has_gap || end.leader.run) ? std::optional(end) : std::nullopt;
}

std::optional<EntryEnd> ReadEntryEnd(const zwDocxTextLine& line) {
  constexpr int farthest_from_margin = 1000;
  if (line.runs.back()->bounds.right <
      line.layout->page_section.GetContentRight() - farthest_from_margin)
    return std::nullopt;

  BackwardReader reader(line);
  const bool has_currency = qvIsCurrencySign(reader.Peek());
  const std::u16string number = ReadNumber(reader);
  const bool is_price = IsPrice(number);
  if ((is_price || zwDocxIsPageNumberToken(number)) && reader.Peek() != 0) {
    if (const auto end = ReadLeader(reader, line, !has_currency && !is_price)) return end;
  }
  BackwardReader words(line);
  return SkipWordsBehindDots(words) ? ReadLeader(words, line, false) : std::nullopt;
}

// To any one, also to what is no page.
bool LeadsToNumber(const zwDocxTextLine& line) {
  const zwDocxTextWriter& last = *line.runs.back();
  return (last.tabGap != 0 && qvIsNumberInTable(last.text)) || ReadEntryEnd(line);
}

std::optional<EntryEnd> FindEntryEnd(const zwDocxParagraph& paragraph) {
  const auto end = ReadEntryEnd(paragraph.lines.back());
  if (paragraph.GetLineCount() == 1) return end;
  // Several are the rows of a list.
  if (std::ranges::count_if(paragraph.lines, LeadsToNumber) > 1) return std::nullopt;
  return end ? end : ReadEntryEnd(paragraph.lines.front());
}

void SplitSectionNumber(zwDocxParagraph& paragraph) {
  zwDocxTextWriter& first = paragraph.FirstRun();
  const std::u16string_view word = std::u16string_view(first.text).substr(0, first.text.find(u' '));
  if (first.tocPart != DocxTocPart::Title || !zwDocxIsSectionNumberToken(word)) return;
  if (zwDocxTextWriter* const number = paragraph.layout->SplitRun(first, word.size())) {
    number->tocPart = DocxTocPart::Section;
  } else if (paragraph.runs.size() > 1 &&
             paragraph.runs[1]->tocPart == DocxTocPart::TitleContinued) {
    first.tocPart = DocxTocPart::Section;
    paragraph.runs[1]->tocPart = DocxTocPart::Title;
  }
}

}  // namespace

bool zwDocxLooksLikeEntry(const zwDocxParagraph& paragraph) {
  if (paragraph.lines.empty() || paragraph.rotation != 0 || paragraph.IsInColumns() ||
      paragraph.IsInTopMargin() || paragraph.IsInBottomMargin())
    return false;
  // The row of a table has more columns; dots that stand far apart are none.
  const auto starts_column = [](const zwDocxTextWriter* run) {
    return run->tabStopX != 0 && !IsLeaderChar(run->text.front());
  };
  if (!FindEntryEnd(paragraph)) return false;
  if (paragraph.GetLineCount() > 1) return true;
  // Or a number in the one before the last.
  const std::vector<zwDocxTextWriter*>& runs = paragraph.lines[0].runs;
  const zwDocxTextWriter* const before = runs.size() > 2 ? runs[runs.size() - 2] : nullptr;
  const bool ends_in_values = before && starts_column(runs.back()) && starts_column(before) &&
                              qvIsNumberInTable(before->text);
  return !ends_in_values && std::ranges::count_if(paragraph.runs, starts_column) <= 2;
}

bool zwDocxHasLeader(const zwDocxParagraph& paragraph) {
  const std::optional<EntryEnd> end = FindEntryEnd(paragraph);
  return end && end->leader.run;
}

void zwDocxSplitEntry(zwDocxParagraph& paragraph) {
  using enum DocxTocPart;
  std::optional<EntryEnd> end = FindEntryEnd(paragraph);
  if (!end) return;
  zwDocxPageLayout& page = *paragraph.layout;
  // A run that is cut keeps what follows the cut.
  zwDocxTextWriter* const before_number = page.SplitRun(*end->number.run, end->number.index);
  if (end->leader.run == end->number.run) end->leader.run = before_number;
  if (end->leader.run) page.SplitRun(*end->leader.run, end->leader.index);

  DocxTocPart next = Title;
  for (zwDocxTextWriter* const run : paragraph.runs) {
    run->tocPart = run == end->number.run ? PageNumber : run == end->leader.run ? Leader : next;
    next = run == end->last || run->tocPart <= TitleContinued ? TitleContinued
           : run->tocPart <= LeaderContinued                  ? LeaderContinued
                                                              : PageNumberContinued;
  }
  SplitSectionNumber(paragraph);
}
