#include "export/docx/structure/contents.h"

#include <algorithm>
#include <cmath>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/contents_entry.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "export/docx/structure/page_numbers.h"

namespace {

// A number that stands left of an entry as a paragraph of its own.
bool IsSectionNumberOf(const zwDocxParagraph& number, const zwDocxParagraph& entry) {
  return number.runs.size() == 1 && zwDocxIsSectionNumberToken(number.FirstRun().text) &&
         !zwDocxIsSectionNumberToken(entry.FirstRun().text) &&
         number.bounds.right < entry.bounds.left &&
         zwDocxIsNear(number.FirstRun().baseline, entry.FirstRun().baseline, 5);
}

bool IsSecondTitleLineOf(const zwDocxParagraph& line, const zwDocxParagraph& entry) {
  const auto& runs = entry.lines.front().runs;
  const bool has_section = runs.size() > 1 && zwDocxIsSectionNumberToken(runs[0]->text);
  const zwDocxTextWriter& title = *runs[has_section ? 1 : 0];
  return entry.GetLineCount() == 1 && line.GetLineCount() == 1 && !line.HasMarker() &&
         zwDocxIsNear(title.bounds.left, line.bounds.left, 10) &&
         line.bounds.right <= title.bounds.right &&
         std::fabs(line.fontSize - title.fontSize) <= 1 &&
         line.FirstRun().baseline - title.baseline < title.textHeight * 3 / 2;
}

void TakeRuns(zwDocxParagraph& entry, zwDocxParagraph& other) {
  entry.runs.insert(entry.runs.end(), other.runs.begin(), other.runs.end());
  entry.RebuildLayout();
  other.detached = true;
}

// Which paragraphs belong to an entry beside them: the entry first.
std::vector<std::pair<zwDocxParagraph*, zwDocxParagraph*>> FindPartsOfEntries(
    const zwDocxPageLayout& page, const std::vector<bool>& is_entry) {
  std::vector<std::pair<zwDocxParagraph*, zwDocxParagraph*>> parts;
  for (std::size_t i = 0; i < page.paragraphs.size(); ++i) {
    zwDocxParagraph* const part = page.paragraphs[i];
    if (is_entry[i]) continue;
    if (i + 1 < is_entry.size() && is_entry[i + 1] &&
        IsSectionNumberOf(*part, *page.paragraphs[i + 1]))
      parts.emplace_back(page.paragraphs[i + 1], part);
    else if (i > 0 && is_entry[i - 1] && IsSecondTitleLineOf(*part, *page.paragraphs[i - 1]))
      parts.emplace_back(page.paragraphs[i - 1], part);
  }
  return parts;
}

std::u16string JoinParts(const zwDocxParagraph& entry, DocxTocPart first, DocxTocPart continued,
                         std::u16string_view between) {
  std::u16string text;
  for (const zwDocxTextWriter* const run : entry.runs) {
    if (run->tocPart == first || run->tocPart == continued)
      text.append(text.empty() ? u"" : between).append(run->text);
  }
  return text;
}

// Of the paragraphs that have it, the one that has least else. A running head is no heading.
zwDocxTextWriter* FindHeading(const zwDocxPageLayout& page, std::u16string_view title) {
  const zwDocxParagraph* best = nullptr;
  const auto distance = [&](const zwDocxParagraph& paragraph) {
    return std::pair(paragraph.IsInTopMargin() || paragraph.IsInBottomMargin(),
                     std::abs(paragraph.characterCount - static_cast<int>(title.size())));
  };
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    if (!paragraph->tocEntry && (!best || distance(*paragraph) < distance(*best)) &&
        paragraph->FindRunContaining(title))
      best = paragraph;
  }
  return best ? best->FindRunContaining(title) : nullptr;
}

}  // namespace

bool zwDocxContents::IsEntry(const zwDocxParagraph& paragraph) const {
  return zwDocxLooksLikeEntry(paragraph);
}

void zwDocxContents::FinishPage(zwDocxPageLayout& page) {
  if (!package_.Options().GenerateTableOfContent) return;
  if (BuildEntries(page)) AlignPageNumbers(page);
  ResolveTargetsOnPage(page);
}

bool zwDocxContents::BuildEntries(zwDocxPageLayout& page) {
  std::vector<bool> is_entry;
  std::vector<zwDocxParagraph*> entries;
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    is_entry.push_back(IsEntry(*paragraph));
    if (is_entry.back()) entries.push_back(paragraph);
  }
  const auto parts = FindPartsOfEntries(page, is_entry);
  if (entries.size() <= (page.paragraphs.size() - parts.size()) / 2) return false;
  for (const auto& [entry, part] : parts)
    TakeRuns(*entry, *part);
  page.paragraphs.RemoveDetached();

  bool follows_heading = false;
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    if (paragraph == entries.front()) break;
    if (paragraph->IsInTopMargin()) continue;
    follows_heading |= paragraph->FindContentsTitleRun() != nullptr;
    if (!follows_heading) continue;
    MakeEntry(*paragraph);
    for (zwDocxTextWriter* const run : paragraph->runs)
      run->tocPart = DocxTocPart::Heading;
  }
  for (zwDocxParagraph* const paragraph : entries) {
    zwDocxTOCParagraphWriter& entry = MakeEntry(*paragraph);
    zwDocxSplitEntry(*paragraph);
    entry.bookmark_ = zwDocxNumberedName("_Toc", ++bookmark_count_, 8);
    AddTarget(*paragraph, entry.bookmark_);
  }
  return true;
}

zwDocxTOCParagraphWriter& zwDocxContents::MakeEntry(zwDocxParagraph& paragraph) {
  package_.Lists().DissolveParagraphLabel(paragraph);
  paragraph.FirstRun().marker = nullptr;
  paragraph.tocEntry = std::make_shared<zwDocxTOCParagraphWriter>(paragraph);
  return *paragraph.tocEntry;
}

void zwDocxContents::AlignPageNumbers(zwDocxPageLayout& page) {
  std::vector<zwDocxTextWriter*> numbers;
  std::int64_t sum = 0;
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    const auto& entry = paragraph->tocEntry;
    zwDocxTextWriter* const number =
        entry ? entry->FindRunByRole(DocxTocPart::PageNumber) : nullptr;
    if (!number || entry->FindRunByRole(DocxTocPart::PageNumberContinued)) continue;
    numbers.push_back(number);
    sum += number->bounds.right;
  }
  for (zwDocxTextWriter* const number : numbers) {
    number->Offset(static_cast<int>(sum / std::ssize(numbers)) - number->bounds.right, 0);
    number->paragraph->ExtendBounds(*number);
  }
  page.runs.Refresh();
  page.paragraphs.Refresh();
}

// ---- Finding the headings ----

void zwDocxContents::AddTarget(const zwDocxParagraph& entry, const std::string& bookmark) {
  using enum DocxTocPart;
  Target target{bookmark, JoinParts(entry, Title, TitleContinued, u" ")};
  // A link of the document itself knows better than the numbers that pages seem to have.
  for (const zwDocxTextWriter* const run : entry.runs) {
    if (const auto page = run->hyperlink ? run->hyperlink->GetPage() : std::nullopt) {
      package_.Links().LeadToPage(bookmark, *page);
      linked_targets_.emplace(*page, std::move(target));
      return;
    }
  }
  const int number = zwDocxPageNumberValue(JoinParts(entry, PageNumber, PageNumberContinued, u""));
  // The table may stand behind what it lists.
  if (const auto page = pages_by_number_.find(number); page != pages_by_number_.end())
    package_.Links().LeadToPage(bookmark, page->second);
  if (number != 0) targets_.emplace(number, std::move(target));
}

void zwDocxContents::FindHeadings(zwDocxPageLayout& page, std::multimap<int, Target>& targets,
                                  int key) {
  for (auto [target, end] = targets.equal_range(key); target != end;) {
    zwDocxTextWriter* const heading = FindHeading(page, target->second.title);
    if (heading) {
      heading->names.push_back(target->second.bookmark);
      package_.Links().LeadToPage(target->second.bookmark, page.pageIndex);
    }
    target = heading ? targets.erase(target) : std::next(target);
  }
}

void zwDocxContents::ResolveTargetsOnPage(zwDocxPageLayout& page) {
  const int last = last_printed_number_;
  const int printed = zwDocxReadPrintedPageNumber(page, last);
  const bool is_printed = printed != 0 && (last == 0 || printed > last);
  const bool is_counted_on = printed == 0 && last != 0;
  const int number = is_printed ? printed : is_counted_on ? last + 1 : page.pageIndex + 1;
  if (is_printed || is_counted_on) last_printed_number_ = number;

  FindHeadings(page, linked_targets_, page.pageIndex);
  FindHeadings(page, targets_, number);
  if (!is_printed && pages_by_number_.contains(number)) return;
  // Without its heading an entry leads to the page, unless a later one of that number has it.
  pages_by_number_[number] = page.pageIndex;
  for (auto [target, end] = targets_.equal_range(number); target != end; ++target)
    package_.Links().LeadToPage(target->second.bookmark, page.pageIndex);
}

// ---- The field ----

void zwDocxContents::PlaceField(zwDocxPageLayout& page) {
  // It can't reach from one section into the next, nor from the flow into frames.
  std::vector<zwDocxTOCParagraphWriter*> entries;
  const auto collect = [&](const auto& elements, DocxGroupTag tag) {
    for (const zwDocxElementWriter* const element : elements) {
      const zwDocxParagraph* const paragraph = element->AsParagraph();
      if (paragraph && paragraph->tocEntry && paragraph->groupTag == tag)
        entries.push_back(paragraph->tocEntry.get());
    }
  };
  const auto enclose = [&] {
    const auto first =
        std::ranges::find_if(entries, [](const auto* e) { return !e->bookmark_.empty(); });
    if (first != entries.end())
      entries.front()->begins_table_ = (*first)->begins_field_ = entries.back()->ends_table_ = true;
    entries.clear();
  };
  for (const zwDocxSectionWriter* const section : page.sections) {
    for (const zwDocxSectionColumn* const column : section->columns)
      collect(column->elements, DocxGroupTag::Flow);
    enclose();
  }
}
