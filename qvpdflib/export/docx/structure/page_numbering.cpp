/*
 * Finds the page number printed in heads, feet and margins, makes a field of it, and counts on
 * over pages that show none. Follow reads the candidate words of the pages it is given, then takes
 * these in order: ChooseNumber weighs each word against nearby pages and the last count, and
 * MakeFields cuts the chosen number out of its run. The last count, the last field's baseline and
 * the words of the last two pages are kept between calls, so pages must come in document order.
 * Reading and cutting both join runs through ParagraphText, so their text offsets agree.
 */
#include "export/docx/structure/page_numbering.h"

#include <algorithm>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/header_footer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/structure/page_numbers.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

constexpr int kReach = 2;  // pages; odd and even ones may differ
constexpr int kSameLine = 40;
constexpr std::size_t kLongestHead = 60;  // "Anna Example, page 2"

// Letters without case, as in Hebrew or Chinese, don't count. They end a word, so a digit right
// beside them is still read as a number, whereas "page2" is one word and no number.
bool IsLetter(char16_t character) {
  return ToUpper(character) != ToLower(character);
}

bool IsOfWord(char16_t character) {
  return IsLetter(character) || qvIsAsciiDigit(character);
}

// Of a whole word. Leading zeros wouldn't come back.
DocxPageNumber ReadPageNumber(std::u16string_view word) {
  // "xxxviii" (38) has seven letters. Only i, v and x in one case are read, so "mix" or "Iv" is no
  // number.
  constexpr std::size_t longest_roman = 7;
  using enum DocxNumberFormat;
  // The word must not be empty, which ReadWords ensures, as word[0] is read here. Five digits fit
  // an int; "123456" and "07" get the value 0, which is none.
  if (std::ranges::all_of(word, qvIsAsciiDigit))
    return {word.size() <= 5 && word[0] != u'0' ? ReadInteger(word) : 0, Decimal};
  if (word.size() > longest_roman) return {};
  if (word.find_first_not_of(u"ivx") == word.npos) return {zwDocxRomanValue(word), LowerRoman};
  if (word.find_first_not_of(u"IVX") == word.npos) return {zwDocxRomanValue(word), UpperRoman};
  return {};
}

// The digits beside this sign go on with an amount, a time or a date.
bool IsWithinNumber(std::u16string_view text, std::size_t sign) {
  constexpr std::u16string_view signs = u".,:";
  // In "12:30" neither side is a page number, but the full stop of "Page 3." has no digit after it
  // and does no harm.
  return sign > 0 && sign + 1 < text.size() && signs.find(text[sign]) != signs.npos &&
         qvIsAsciiDigit(text[sign - 1]) && qvIsAsciiDigit(text[sign + 1]);
}

// All that a paragraph says, with the label that it seems to begin with.
struct ParagraphText {
  std::vector<zwDocxTextWriter*> runs;
  std::vector<std::size_t> starts;
  std::u16string text;

  explicit ParagraphText(const zwDocxParagraph& paragraph) : runs(paragraph.runs) {
    // A label that has moved to the paragraph is no longer among its runs. It goes first again, so
    // that a number taken for a list label is still read.
    if (paragraph.marker && paragraph.marker->run) runs.insert(runs.begin(), paragraph.marker->run);
    for (std::size_t i = 0; i < runs.size(); ++i) {
      // The space keeps words of different lines or columns apart. It belongs to no run: each
      // start is noted after it.
      if (i > 0 && (runs[i]->lineStart || runs[i]->StandsApartFrom(*runs[i - 1]))) text += u' ';
      starts.push_back(text.size());
      text += runs[i]->text;
    }
  }
  // Null when no single run has all of it.
  zwDocxTextWriter* FindRun(std::size_t start, std::size_t length) const {
    // Takes the last run that starts at or before the place. With runs "Page " and "12" the starts
    // are 0 and 5, so (5, 2) gives the second run, while a number split over two runs gives null.
    const auto next = std::ranges::upper_bound(starts, start);
    const auto index = static_cast<std::size_t>(next - starts.begin()) - 1;
    return start + length <= starts[index] + runs[index]->text.size() ? runs[index] : nullptr;
  }
  std::size_t GetStart(const zwDocxTextWriter& run) const {
    return starts[static_cast<std::size_t>(std::ranges::find(runs, &run) - runs.begin())];
  }
};

// The run that has only these characters of its text; what stands around them goes to others.
zwDocxTextWriter& CutOut(zwDocxTextWriter& run, std::size_t start, std::size_t length) {
  // After the first split the run holds what begins at start, so the second one counts from there.
  // It answers null when nothing was left to cut off behind the number, and then the run itself is
  // the result.
  run.layout->SplitRun(run, start);
  zwDocxTextWriter* const front = run.layout->SplitRun(run, length);
  return front ? *front : run;
}

// Where more than the number may stand.
bool IsHeadOrFoot(const zwDocxParagraph& paragraph) {
  return paragraph.groupTag == DocxGroupTag::Header || paragraph.groupTag == DocxGroupTag::Footer;
}

bool MayHoldNumber(const zwDocxParagraph& paragraph) {
  constexpr int most_lines = 4;
  if (paragraph.rotation != 0 || paragraph.tocEntry || paragraph.GetLineCount() > most_lines)
    return false;
  return IsHeadOrFoot(paragraph) ||
         (paragraph.runs.size() <= 3 && (zwDocxIsNearMargin(paragraph, DocxZone::Header) ||
                                         zwDocxIsNearMargin(paragraph, DocxZone::Footer)));
}

}  // namespace

void DocxPageCount::WriteProperties(zwDocxWriter& out, bool starts_page) const {
  // Indexed by DocxNumberFormat, so the order must match that enum. A Roman format is written even
  // without a start, as the element's default is decimal.
  constexpr std::string_view formats[] = {"", "lowerRoman", "upperRoman"};
  const bool has_start = start != 0 && starts_page;
  if (!has_start && number.format == DocxNumberFormat::Decimal) return;
  out.WriteEmptyElement("w:pgNumType",
                        {{"w:fmt", formats[static_cast<std::size_t>(number.format)]},
                         {"w:start", has_start ? std::optional(start) : std::nullopt}});
}

// ---- Reading the words -----------------------------------------------------------------

bool zwDocxPageNumbering::Word::IsSameApartFromNumber(const Word& other) const {
  // "Page 9 of 12" and "Page 10 of 12" are the same here: each text is cut by its own number's
  // length, leaving "Page " and " of 12".
  const std::u16string_view own = text, others = other.text;
  return own.substr(0, start) == others.substr(0, other.start) &&
         own.substr(start + length) == others.substr(other.start + other.length);
}

std::vector<zwDocxPageNumbering::Word> zwDocxPageNumbering::ReadWords(
    const zwDocxParagraph& paragraph) {
  const ParagraphText all(paragraph);
  const std::u16string& text = all.text;
  const bool is_in_margin = zwDocxLiesInMargin(paragraph, DocxZone::Header) ||
                            zwDocxLiesInMargin(paragraph, DocxZone::Footer);
  std::vector<Word> words;
  for (std::size_t i = 0, end = 0; i < text.size(); i = end + 1) {
    for (end = i; end < text.size() && IsOfWord(text[end]);)
      ++end;
    if (end == i) continue;
    const DocxPageNumber number = ReadPageNumber(std::u16string_view(text).substr(i, end - i));
    const zwDocxTextWriter* const run = all.FindRun(i, end - i);
    // A number spread over several runs is passed over too, since a field is made from a single
    // run.
    if (number.value == 0 || !run || IsWithinNumber(text, end) ||
        (i > 0 && IsWithinNumber(text, i - 1)))
      continue;
    // Each word holds the whole text, which is no label with so many numbers.
    constexpr std::size_t most_words = 100;
    if (words.size() == most_words) return {};
    Word word{number, text, i, end - i};
    word.baseline = run->baseline;
    word.is_at_edge = is_in_margin && (i == 0 || end == text.size());
    words.push_back(std::move(word));
  }
  // "2-14" is a page of the second chapter.
  if (words.size() == 2 && words[0].start == 0 && words[0].length + 1 == words[1].start &&
      zwDocxIsDashChar(text[words[0].length]))
    words.erase(words.begin());
  const int total = paragraph.layout->package.page_total;
  const bool has_letters = std::ranges::any_of(text, IsLetter);
  // Characters stand as they are drawn, so in Hebrew the count comes first.
  const bool is_from_right = qvIsReadFromRight(text);
  for (std::size_t i = 0; i < words.size(); ++i) {
    Word& word = words[i];
    // For the first word of a text read from the right, i - 1 wraps to the largest size_t, and the
    // check below turns it away.
    const std::size_t following = is_from_right ? i - 1 : i + 1;
    if (following < words.size()) {
      // "3 of 12", "3/12"
      constexpr std::size_t longest_between = 6;
      const Word& next = words[following];
      const auto [left, right] = std::ranges::minmax(word, next, {}, &Word::start);
      // In "3 of 12" the words start at 0 and 5, which leaves 5 - 0 - 1 = 4 characters between
      // them. The 12 must equal the document's page total.
      if (next.number == DocxPageNumber{total} &&
          right.start - left.start - left.length <= longest_between && word.number.value <= total)
        word.total_start = next.start;
    }
    // A count that follows is the one other number a label may have. The count itself has no
    // total_start, so beside another word it is no label.
    const bool is_alone = words.size() == (word.total_start ? 2 : 1);
    const bool ends_head = word.start + word.length == text.size() && text.size() <= kLongestHead &&
                           zwDocxEndsInPageWord(std::u16string_view(text).substr(0, word.start));
    // The comparison of lengths lets a bare "iv" through, which has letters of its own.
    word.is_label = is_alone && (zwDocxIsPageLabel(text) || !has_letters ||
                                 word.length == text.size() || ends_head);
  }
  return words;
}

zwDocxPageNumbering::PageWords zwDocxPageNumbering::Collect(const zwDocxPageLayout& page) {
  PageWords all{page.page_index};
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    if (!MayHoldNumber(*paragraph)) continue;
    std::vector<Word> words = ReadWords(*paragraph);
    if (!IsHeadOrFoot(*paragraph)) std::erase_if(words, [](const Word& w) { return !w.is_label; });
    std::ranges::move(words, std::back_inserter(all.words));
  }
  return all;
}

// ---- Which of them is the number -------------------------------------------------------

bool zwDocxPageNumbering::StandsOnNeighbours(const Word& word, int page_index) const {
  // Short documents that were joined have the same bare numbers on every other page.
  const int reach = word.is_label ? 1 : kReach;
  return std::ranges::any_of(known_, [&](const PageWords& page) {
    const int distance = std::abs(page.page_index - page_index);
    return distance > 0 && distance <= reach &&
           std::ranges::any_of(page.words,
                               [&](const Word& other) { return other.IsSameText(word); });
  });
}

// Up to two pages on either side add 2 for the same wording or two labels, or 1 for two words at
// the edge of margin texts. The value must shift with the distance: a 7 here needs a 9 two pages
// on, in the same format and at about the same height.
int zwDocxPageNumbering::CountSupport(const Word& word, int page_index) const {
  int support = 0;
  for (const PageWords& page : known_) {
    const int distance = page.page_index - page_index;
    if (distance == 0 || std::abs(distance) > kReach) continue;
    int best = 0;
    for (const Word& other : page.words) {
      if (other.number != DocxPageNumber{word.number.value + distance, word.number.format} ||
          !zwDocxIsNear(other.baseline, word.baseline, kSameLine))
        continue;
      const bool is_same = other.IsSameApartFromNumber(word) || (other.is_label && word.is_label);
      best = std::max(best, is_same ? 2 : static_cast<int>(other.is_at_edge && word.is_at_edge));
    }
    support += best;
  }
  return support;
}

DocxPageNumber zwDocxPageNumbering::ChooseNumber(const PageWords& page) const {
  DocxPageNumber chosen;
  int best = 0;
  // Before the first number is found this is 1, which proves nothing; has_numbers_ therefore
  // guards its use below.
  const DocxPageNumber expected{last_.number.value + 1, last_.number.format};
  for (const Word& word : page.words) {
    if (StandsOnNeighbours(word, page.page_index)) continue;
    const int support = CountSupport(word, page.page_index);
    const bool goes_on = has_numbers_ && word.number == expected;
    // page_index counts from 0. A bare 1 on the first page is weak evidence, so there the count of
    // pages must follow it.
    const bool is_place =
        word.number.value == page.page_index + 1 && (page.page_index > 0 || word.total_start);
    // The text itself begins after a preface with numbers of its own.
    const bool begins_text = last_.number.format != DocxNumberFormat::Decimal &&
                             word.number == DocxPageNumber{1} && word.is_at_edge &&
                             zwDocxIsNear(word.baseline, last_baseline_, kSameLine);
    const bool is_sure =
        support >= 2 || begins_text || (goes_on && (word.is_label || word.is_at_edge)) ||
        (word.is_label &&
         (is_place || (has_numbers_ && zwDocxIsNear(word.baseline, last_baseline_, kSameLine))));
    // Going on from the last page outweighs moderate support: 1 + 2 + 4 = 7 beats a label with
    // support 4 that doesn't go on, 1 + 4 + 1 = 6. Unsure words get 0 and can't win, and on a tie
    // the earlier word stays.
    const int rank = is_sure ? 1 + support + 4 * goes_on + word.is_label : 0;
    if (rank <= best) continue;
    best = rank;
    chosen = word.number;
  }
  return chosen;
}

void zwDocxPageNumbering::Follow(std::span<zwDocxPageLayout* const> pages) {
  // All pages are read before any is decided, so that support can come from later pages, and
  // before fields split their runs.
  for (const zwDocxPageLayout* const page : pages)
    known_.push_back(Collect(*page));
  for (std::size_t i = 0; i < pages.size(); ++i) {
    const DocxPageNumber printed = ChooseNumber(known_[known_.size() - pages.size() + i]);
    const int expected = last_.number.value + 1;
    // After 12, a printed 1 gives start 1. A printed 13 gives 0, and so does a page without a
    // number, which silently counts as 13 in the same format.
    last_.start = printed.value != expected ? printed.value : 0;
    last_.number = printed.value != 0 ? printed : DocxPageNumber{expected, last_.number.format};
    pages[i]->count = last_;
    if (printed.value != 0) MakeFields(*pages[i]);
  }
  // The next call needs no more than its reach back. The words own copies of their text, so they
  // don't depend on the pages they came from.
  while (known_.size() > kReach)
    known_.pop_front();
}

// ---- Fields ----------------------------------------------------------------------------

void zwDocxPageNumbering::MakeFields(zwDocxPageLayout& page) {
  has_numbers_ = true;
  // A copy, so the loop doesn't depend on the page's own list while fields are made. A head and a
  // foot may each get a field, but one paragraph gets at most one number.
  const std::vector<zwDocxParagraph*> paragraphs(page.paragraphs.begin(), page.paragraphs.end());
  for (zwDocxParagraph* const paragraph : paragraphs) {
    if (!MayHoldNumber(*paragraph)) continue;
    const std::vector<Word> words = ReadWords(*paragraph);
    const Word* number = nullptr;
    // Starts below 0 so that a label or a word at the edge can be taken without support, as when
    // ChooseNumber went by the last count alone.
    int best = -1;
    for (const Word& word : words) {
      if (word.number != page.count.number || (!word.is_label && !IsHeadOrFoot(*paragraph)) ||
          StandsOnNeighbours(word, page.page_index))
        continue;
      const int support = CountSupport(word, page.page_index);
      if (support > best && (support > 0 || word.is_label || word.is_at_edge)) {
        best = support;
        number = &word;
      }
    }
    if (!number) continue;
    last_baseline_ = number->baseline;
    MakeField(*paragraph, *number);
  }
}

void zwDocxPageNumbering::MakeField(zwDocxParagraph& paragraph, const Word& word) {
  // "- 3 -" is no item of a list.
  paragraph.layout->package.Lists().DissolveParagraphLabel(paragraph);
  paragraph.FirstRun().marker = nullptr;
  // Clearing the flag comes before the cuts, and the layout is rebuilt only if it was set.
  if (std::exchange(paragraph.FirstRun().is_label, false)) paragraph.RebuildLayout();
  const auto make = [&](std::size_t start, std::size_t length, DocxPageField field) {
    // Read anew for each field, since the cut for the count has changed the runs by the time the
    // number is cut.
    const ParagraphText all(paragraph);
    if (zwDocxTextWriter* const run = all.FindRun(start, length))
      CutOut(*run, start - all.GetStart(*run), length).page_field = field;
  };
  if (const auto start = word.total_start) {
    // Where the count ends the text the search finds nothing, and the text's size is taken: in "3
    // of 12" that is 7 - 5 = 2 characters.
    const std::size_t end = word.text.find_first_not_of(u"0123456789", *start);
    make(*start, std::min(end, word.text.size()) - *start, DocxPageField::Count);
  }
  make(word.start, word.length, DocxPageField::Number);
}

bool zwDocxPageNumbering::IsNumber(const zwDocxParagraph& paragraph) {
  constexpr std::ptrdiff_t most_letters = 12;
  std::u16string before;
  std::ptrdiff_t letters = 0;
  bool has_field = false;
  for (const zwDocxTextWriter* const run : paragraph.runs) {
    has_field |= run->page_field == DocxPageField::Number;
    // Neither the number nor the count of pages adds to the text that is weighed.
    if (run->page_field != DocxPageField::None) continue;
    letters += std::ranges::count_if(run->text, IsLetter);
    before += run->text + u' ';
  }
  // "Page 3 of 12" has 6 letters outside its fields and passes at once. "Anna Example, page 2" has
  // 15, so it must be short and end in a page word.
  return has_field && (letters <= most_letters ||
                       (before.size() <= kLongestHead && zwDocxEndsInPageWord(before)));
}
