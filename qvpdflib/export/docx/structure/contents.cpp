/*
 * Finds tables of contents on the pages, makes entries of their paragraphs and links each entry to
 * the heading or page it names. FinishPage has to see the pages in order, since tables and printed
 * page numbers carry on from one page to the next. Each entry leaves a target that is indexed by
 * heading text and page number, or by linked page, and later pages look it up there until its
 * heading is found. GoesOn and PlaceField then mark where the field begins and ends, and Finish
 * comes last because it judges each table by the headings and ends collected before.
 */
#include "export/docx/structure/contents.h"

#include <algorithm>
#include <cmath>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/contents_entry.h"
#include "export/docx/structure/headings.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "export/docx/structure/page_numbers.h"
#include "platform/page_work.h"

namespace {

// A number that stands left of an entry as a paragraph of its own.
bool IsSectionNumberOf(const zwDocxParagraph& number, const zwDocxParagraph& entry) {
  // The number has to lie wholly to the left on nearly the same baseline, and the entry must not
  // begin with a section number already, or it would get two.
  return number.runs.size() == 1 && zwDocxIsSectionNumberToken(number.FirstRun().text) &&
         !zwDocxIsSectionNumberToken(entry.FirstRun().text) &&
         number.bounds.right < entry.bounds.left &&
         zwDocxIsNear(number.FirstRun().baseline, entry.FirstRun().baseline, 5);
}

bool IsSecondTitleLineOf(const zwDocxParagraph& line, const zwDocxParagraph& entry) {
  // The title is the second run when a section number comes first: in "2.1", "Scope", "14" it is
  // "Scope". The line below is compared with that run and not with the paragraph, whose left edge
  // is that of the number.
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
  other.FirstRun().join_reason = "it is part of an entry of a table of contents";
  entry.runs.insert(entry.runs.end(), other.runs.begin(), other.runs.end());
  entry.RebuildLayout();
  // The paragraph is only marked here, so the list of the page doesn't change while BuildEntries
  // still works through the parts. RemoveDetached drops it afterwards.
  other.detached = true;
}

// Which paragraphs belong to an entry beside them: the entry first.
std::vector<std::pair<zwDocxParagraph*, zwDocxParagraph*>> FindPartsOfEntries(
    const zwDocxPageLayout& page, const std::vector<bool>& is_entry) {
  std::vector<std::pair<zwDocxParagraph*, zwDocxParagraph*>> parts;
  // The index runs through the paragraphs and is_entry alike, so both must have the same order and
  // length. A paragraph joins at most one entry, and the one after it is tried first. An entry may
  // still receive two parts, a number from before it and a title line from after it.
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
  // The separator goes between parts only: "Annual" and "report" with a blank give "Annual
  // report", while the pieces of a number are joined with nothing between them.
  std::u16string text;
  for (const zwDocxTextWriter* const run : entry.runs) {
    if (run->tocPart == first || run->tocPart == continued)
      text.append(text.empty() ? u"" : between).append(run->text);
  }
  return text;
}

// From 1: by its number, or else by how far it is indented among the others.
int GetLevel(const zwDocxParagraph& entry, const std::vector<int>& indents) {
  constexpr int most = 9;
  const zwDocxTextWriter& first = entry.FirstRun();
  std::u16string_view number = first.text;
  if (first.tocPart == DocxTocPart::Section) {
    // Dots at the end don't count as a level: "2.1." becomes "2.1", which has one dot and so level
    // 2.
    while (number.ends_with(u'.'))
      number.remove_suffix(1);
    return std::min(1 + static_cast<int>(std::ranges::count(number, u'.')), most);
  }
  // Each value in indents is the rightmost edge of its level, so the first one that isn't less
  // than the left edge gives the level. With 130 and 400, an entry at 100 is on level 1 and one at
  // 380 on level 2.
  const auto indent = std::ranges::lower_bound(indents, entry.bounds.left);
  return std::min(1 + static_cast<int>(indent - indents.begin()), most);
}

// Of the left edges of the entries, one for each level, from the left; those of one level are
// hardly apart.
std::vector<int> FindLevels(const std::set<int>& indents) {
  constexpr int least_step = 80;
  // The last of each group, so that all of it comes before the next one.
  std::vector<int> last_of_levels;
  // Each edge is compared with the one before it, not with the first of its group. From 100, 130
  // and 400 come 130 and 400; edges that creep on by less than 80 stay one level however far they
  // reach. The set supplies them in ascending order.
  for (const int indent : indents) {
    if (last_of_levels.empty() || indent - last_of_levels.back() >= least_step)
      last_of_levels.push_back(indent);
    else
      last_of_levels.back() = indent;
  }
  return last_of_levels;
}

}  // namespace

bool zwDocxContents::IsEntry(const zwDocxParagraph& paragraph) const {
  return zwDocxLooksLikeEntry(paragraph);
}

// Pages without a table go through ResolveTargetsOnPage as well, since they hold the headings and
// supply the page numbers. The entries are built first, so that a heading on the same page as its
// table can be found.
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
  // More than half of the paragraphs must be entries, with the parts that would join them left
  // out: of 10 paragraphs with 2 parts, at least 5. An empty page fails this test too, so
  // entries.front() below always exists.
  if (entries.size() <= (page.paragraphs.size() - parts.size()) / 2) {
    SplitRows(entries);
    return false;
  }
  for (const auto& [entry, part] : parts)
    TakeRuns(*entry, *part);
  page.paragraphs.RemoveDetached();

  // Everything from the title of the table down to the first entry becomes part of it as heading
  // text. These paragraphs get no bookmark, and PlaceField tells them from real entries by that.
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
  // Without a title of its own, a page carries on the table of the page just before it. A title,
  // or a page between them without a table, starts a new one.
  const bool goes_on =
      !follows_heading && !tables_.empty() && tables_.back().last_page == page.page_index - 1;
  if (!goes_on)
    tables_.push_back({zwDocxNumberedName("_Contents", static_cast<int>(tables_.size()) + 1, 8)});
  Table& table = tables_.back();
  table.last_page = page.page_index;
  // The edges are gathered over all pages of the table so far, so a page that has only deeper
  // entries is still measured against the outer ones.
  for (const zwDocxParagraph* const paragraph : entries)
    table.indents.insert(paragraph->bounds.left);
  const std::vector<int> indents = FindLevels(table.indents);
  for (zwDocxParagraph* const paragraph : entries) {
    zwDocxTOCParagraphWriter& entry = MakeEntry(*paragraph);
    zwDocxSplitEntry(*paragraph);
    // The count is also the id under which AddTarget files the entry, so it has to be raised
    // before that call.
    entry.bookmark_ = zwDocxNumberedName("_Toc", ++bookmark_count_, 8);
    AddTarget(*paragraph, entry.bookmark_, GetLevel(*paragraph, indents));
  }
  // The heading lines get the name of the table too, because GoesOn and PlaceField know by it
  // which table a paragraph belongs to.
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    if (paragraph->tocEntry) paragraph->tocEntry->table_ = table.name;
  }
  return true;
}

// A few dishes with their prices are written like entries, but belong to no table.
void zwDocxContents::SplitRows(const std::vector<zwDocxParagraph*>& rows) {
  for (zwDocxParagraph* const row : rows) {
    // These rows get neither a bookmark nor a table, so PlaceField passes over a section that
    // holds nothing else.
    if (!zwDocxHasLeader(*row)) continue;
    MakeEntry(*row);
    zwDocxSplitEntry(*row);
  }
}

zwDocxTOCParagraphWriter& zwDocxContents::MakeEntry(zwDocxParagraph& paragraph) {
  package_.Lists().DissolveParagraphLabel(paragraph);
  paragraph.FirstRun().marker = nullptr;
  paragraph.tocEntry = std::make_shared<zwDocxTOCParagraphWriter>(paragraph);
  return *paragraph.tocEntry;
}

// Moves the right edges of the page numbers to their average: 9000, 9006 and 9003 all end at 9003.
// Entries whose number is split over several runs are left out, as shifting one run would tear the
// number apart.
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
  // Runs and bounds have moved, so both lists of the page are refreshed, once after all the moves.
  page.runs.Refresh();
  page.paragraphs.Refresh();
}

// ---- Finding the headings ----

void zwDocxContents::AddTarget(const zwDocxParagraph& entry, const std::string& bookmark,
                               int level) {
  using enum DocxTocPart;
  const std::u16string title = JoinParts(entry, Title, TitleContinued, u" ");
  Target target{bookmark, title,
                zwDocxKeyOfHeading(JoinParts(entry, Section, SectionContinued, u"") + title),
                zwDocxPageNumberValue(JoinParts(entry, PageNumber, PageNumberContinued, u""))};
  target.table = tables_.size() - 1;
  target.level = level;
  // A link of the document itself knows better than the numbers that pages seem to have.
  const auto leads_to_page = [](const zwDocxTextWriter* run) {
    return run->hyperlink && run->hyperlink->GetPage();
  };
  const auto linked = std::ranges::find_if(entry.runs, leads_to_page);
  const zwDocxHyperlinkWriter* const link =
      linked == entry.runs.end() ? nullptr : (*linked)->hyperlink;
  if (link) target.linked_page = link->GetPage();
  tables_.back().bookmarks.push_back(bookmark);
  tables_.back().has_links |= target.linked_page.has_value();
  // The table may stand behind what it lists.
  const auto earlier = pages_by_number_.find(target.number);
  // A link is followed first, then a page already seen with that number. If there is neither, the
  // entry waits for ResolveTargetsOnPage to reach its page or heading.
  if (link) {
    package_.Links().LeadLike(bookmark, *link);
  } else if (earlier != pages_by_number_.end()) {
    package_.Links().LeadToPage(bookmark, earlier->second);
  }
  // A linked target is filed under its page alone, so that a heading with the same words elsewhere
  // can't claim it.
  if (target.linked_page) {
    targets_by_linked_page_[*target.linked_page].push_back(bookmark_count_);
  } else {
    targets_by_key_[target.key].insert(bookmark_count_);
    targets_by_number_[target.number].push_back(bookmark_count_);
  }
  // This comes last because the move empties the target, whose key and number are used above.
  targets_.emplace(bookmark_count_, std::move(target));
}

void zwDocxContents::ForgetTarget(int id) {
  const auto target = targets_.find(id);
  const auto same = targets_by_key_.find(target->second.key);
  // A linked target was never filed by its key, so the set found here may belong to others and is
  // left alone. An empty set must go, because ResolveTargetsOnPage takes the first id of each set
  // without looking.
  if (same != targets_by_key_.end() && same->second.erase(id) > 0 && same->second.empty())
    targets_by_key_.erase(same);
  targets_.erase(target);
}

void zwDocxContents::MarkHeading(zwDocxTextWriter& heading, const Target& target) {
  heading.names.push_back(target.bookmark);
  ++tables_[target.table].headings;
  std::u16string text;
  for (const zwDocxTextWriter* const run : heading.paragraph->runs)
    text += zwDocxKeyOfHeading(run->text);
  // The text that some headings begin would come into the table with them.
  if (text.size() <= 2 * target.key.size()) heading.paragraph->outline_level = target.level;
}

void zwDocxContents::ResolveTargetsOnPage(zwDocxPageLayout& page) {
  const int last = last_printed_number_;
  const int printed = zwDocxReadPrintedPageNumber(page, last);
  // A printed number counts only if it is higher than the last one, and a page without any goes on
  // counting. After 7, a page without a number is 8; one that prints 3 falls back to its position
  // in the document and leaves the 7 in place.
  const bool is_printed = printed != 0 && (last == 0 || printed > last);
  const bool is_known = is_printed || (printed == 0 && last != 0);
  const int number = is_printed ? printed : is_known ? last + 1 : page.page_index + 1;
  if (is_known) last_printed_number_ = number;
  // A printed number replaces an earlier page with the same number, while a counted or assumed one
  // never does.
  const bool owns_number = is_printed || !pages_by_number_.contains(number);
  if (owns_number) pages_by_number_[number] = page.page_index;
  if (targets_.empty()) return;

  // A heading that says just what its entry says needs no number. Without any, the entry leads to
  // the page of its number, unless the heading turns up later.
  zwDocxHeadings headings = zwDocxCollectHeadings(page, false),
                 in_margins = zwDocxCollectHeadings(page, true);
  std::set<int> candidates;
  for (const auto& [key, heading] : headings) {
    const auto same = targets_by_key_.find(key);
    // Of several entries with the same text only the first one still open is taken. If "Summary"
    // is listed as 4 and 9, the first such heading goes to 4, and 9 has its turn on a later page.
    if (same != targets_by_key_.end()) candidates.insert(*same->second.begin());
  }
  for (const auto& [list, place] : {std::pair(&targets_by_linked_page_, page.page_index),
                                    std::pair(&targets_by_number_, number)}) {
    const auto of_page = list->find(place);
    if (of_page != list->end()) candidates.insert(of_page->second.begin(), of_page->second.end());
  }
  for (const int id : candidates) {
    const auto candidate = targets_.find(id);
    // The lists by number and by linked page keep the ids of targets that were forgotten, so an id
    // may lead nowhere.
    if (candidate == targets_.end()) continue;
    const Target& target = candidate->second;
    const bool is_its_page =
        target.linked_page ? target.linked_page == page.page_index : target.number == number;
    zwDocxTextWriter* heading = nullptr;
    const auto take_from = [&](zwDocxHeadings& list, const std::u16string& key) {
      if (heading) return;
      // Taking the heading out of the list keeps two entries from sharing it.
      if (const auto same = list.extract(key)) heading = same.mapped();
    };
    take_from(headings, target.key);
    // The weaker matches need a page that is known to be the right one; a number assumed from the
    // position isn't enough. They go from strict to loose, and the search through the page is left
    // out when the time for it is over.
    if (is_its_page && (is_known || target.linked_page)) {
      take_from(in_margins, target.key);
      // Its number may stand beside it.
      take_from(headings, zwDocxKeyOfHeading(target.title));
      take_from(in_margins, zwDocxKeyOfHeading(target.title));
      if (!heading && !qvPageWork::IsOver()) heading = zwDocxFindHeading(page, target.title);
    }
    if (heading) MarkHeading(*heading, target);
    if (!target.linked_page && (heading || (is_its_page && owns_number)))
      package_.Links().LeadToPage(target.bookmark, page.page_index);
    // An entry that only has its page stays open, so a heading found later can still correct it.
    // This has to be the last step, since target refers into the map.
    if (heading) ForgetTarget(id);
  }
}

// Without headings, its numbers are prices or the like, which must not become those of pages; and
// readers would leave little of a table when they update it.
void zwDocxContents::Finish() {
  const auto confirm = [&](const std::string& name) { package_.Links().Confirm(name); };
  for (const Table& table : tables_) {
    // A table of 10 entries needs 5 headings, or a single link, to be confirmed. One with fewer
    // headings isn't confirmed, but its entries keep their pages; only a table with no heading and
    // no link loses those.
    if (table.has_links || 2 * table.headings >= table.bookmarks.size())
      confirm(table.name), std::ranges::for_each(table.ends, confirm);
    if (table.has_links || table.headings > 0) continue;
    for (const std::string& bookmark : table.bookmarks)
      package_.Links().ForgetPage(bookmark);
  }
}

// ---- The field ----

namespace {

using Entries = std::vector<zwDocxTOCParagraphWriter*>;

// Those that flow, in their order; null stands for anything else.
Entries CollectFlow(const zwDocxSectionWriter& section) {
  Entries entries;
  for (const zwDocxSectionColumn* const column : section.columns) {
    for (const zwDocxElementWriter* const element : column->elements) {
      const zwDocxParagraph* const paragraph = element->AsParagraph();
      if (element->IsFlowTag()) entries.push_back(paragraph ? paragraph->tocEntry.get() : nullptr);
    }
  }
  return entries;
}

}  // namespace

// The field may run on only if the table ends the flow of one page and begins that of the next,
// with equal page sizes and single columns. The null entries of CollectFlow make other text at
// either edge count as a break.
bool zwDocxContents::GoesOn(const zwDocxPageLayout& before, const zwDocxPageLayout& page) const {
  if (before.sections.empty() || page.sections.empty() ||
      before.page_section.pageWidth != page.PageWidth() ||
      before.PageHeight() != page.PageHeight() || !package_.Options().UsePageBreaks)
    return false;
  const zwDocxSectionWriter &last = *before.sections.back(), &first = *page.sections.front();
  if (last.columns.size() != 1 || first.columns.size() != 1) return false;
  const Entries above = CollectFlow(last), entries = CollectFlow(first);
  // What is no text would be lost when the field is updated.
  const auto is_lost = [](const zwDocxElementWriter* element) {
    return element->IsPlaced() || element->figure;
  };
  return !above.empty() && !entries.empty() && above.back() && entries.front() &&
         above.back()->table_ == entries.front()->table_ &&
         std::ranges::none_of(before.elements, is_lost);
}

// Frames within it would lose their places.
void zwDocxContents::PlaceField(zwDocxPageLayout& page, bool goes_on) {
  for (const zwDocxSectionWriter* const section : page.sections) {
    Entries entries = CollectFlow(*section);
    std::erase(entries, nullptr);
    const auto first =
        std::ranges::find_if(entries, [](const auto* e) { return !e->bookmark_.empty(); });
    if (first == entries.end()) continue;
    Table& table = *std::ranges::find(tables_, entries.back()->table_, &Table::name);
    // Only the first section with entries can continue the field. The end noted on the page before
    // is then removed, so that Finish confirms only the new one; goes_on therefore requires that
    // an end was recorded for this table.
    if (std::exchange(goes_on, false))
      table.ends.pop_back();
    else
      entries.front()->begins_table_ = (*first)->begins_field_ = true;
    entries.back()->end_ = zwDocxNumberedName("_ContentsEnd", ++end_count_, 8);
    table.ends.push_back(entries.back()->end_);
  }
}
