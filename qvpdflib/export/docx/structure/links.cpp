/*
 * Gathers the links of a document, gives them to runs and shapes, and sees that bookmarks stand
 * where they lead. Links come in through AddHyperlink and AddLinkArea; ApplyLinkAreas ties them to
 * the elements of a page and refines links to pages by their words. ResolveTargetsOnPage then
 * hands bookmark names to elements, and WriteBookmarks notes in written_ where in the body each
 * one went. Finish must come last: it inserts what is still unwritten at the positions noted
 * before and cuts out markup whose bookmark exists nowhere.
 */
#include "export/docx/structure/links.h"

#include <algorithm>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/headings.h"
#include "export/docx/structure/link_places.h"
#include "export/docx/structure/lists.h"
#include "platform/text.h"
#include "report/export/export_links.h"

namespace {

// The name that the first run of each page has while it is written.
const std::string kStartOfPage;

void WriteBookmark(zwDocxWriter& out, int id, const std::string& name) {
  out.WriteEmptyElement("w:bookmarkStart", {{"w:id", id}, {"w:name", name}});
  out.WriteEmptyElement("w:bookmarkEnd", {{"w:id", id}});
}

// Where the address begins in an underlined run; npos when it has none.
std::size_t FindWebAddress(std::u16string_view text) {
  return std::min({text.find(u"www."), text.find(u"http:"), text.find(u"https:")});
}

}  // namespace

// ---- One link ----

void zwDocxHyperlinkWriter::WriteStart(zwDocxWriter& out) const {
  // Href sets the same mark. LeadToPagesAndHeadings gives bookmarks to whole pages only for links
  // that have it, so a new way to write a link has to set it too.
  is_written_ = true;
  if (!bookmark_.empty()) return out.OpenElement(DocxElement::Hyperlink, {{"w:anchor", bookmark_}});
  out.UseRelationship(relationship_);
  out.OpenElement(DocxElement::Hyperlink, {{"r:id", relationship_.id}, {"w:history", 1}});
}

void zwDocxHyperlinkWriter::WriteEnd(zwDocxWriter& out) const {
  out.CloseElement(DocxElement::Hyperlink);
}

std::string zwDocxHyperlinkWriter::Href() const {
  is_written_ = true;
  return bookmark_.empty() ? relationship_.target : "#" + bookmark_;
}

// ---- Collecting ----

void zwDocxLinks::SetExportedPages(std::span<const std::size_t> pages) {
  // The position in the span becomes the page index that the rest counts with. A page that is
  // listed twice keeps its first position.
  for (std::size_t i = 0; i < pages.size(); ++i)
    exported_pages_.try_emplace(pages[i], static_cast<int>(i));
}

// Elements of the map stay where they are when others are added, so the returned reference can be
// kept in runs. Equal targets give the same writer and bookmark. {2, 0, 0} without words stands
// for a whole page and gets a "_Page" name with the number 3; {2, 500, 0} gets the next
// "_Bookmark" number.
const zwDocxHyperlinkWriter& zwDocxLinks::AddLinkWithin(const Target& target) {
  const auto [link, is_new] = to_places_.try_emplace(target);
  zwDocxHyperlinkWriter& writer = link->second;
  if (is_new) {
    writer.page_ = target.page;
    writer.height_ = target.y;
    writer.has_place_ = target.x != 0 || !target.words.empty();
    writer.leads_to_whole_page_ = target.y == 0 && !writer.has_place_;
    writer.bookmark_ = writer.leads_to_whole_page_
                           ? zwDocxNumberedName("_Page", target.page + 1, 8)
                           : zwDocxNumberedName("_Bookmark", ++place_count_, 8);
    // Even when no text is found for this place, the bookmark then ends up at the start of its
    // page. Whole pages get the same in LeadToPagesAndHeadings, but only if their link was
    // written.
    if (!writer.leads_to_whole_page_) LeadToPage(writer.bookmark_, target.page);
  }
  return writer;
}

const zwDocxHyperlinkWriter* zwDocxLinks::AddHyperlink(std::string_view text,
                                                       std::optional<qvPointF> place) {
  text = opc::Trim(text);
  if (!package_.Options().GenerateHyperlinks || text.empty()) return nullptr;
  // References to pages are tried before the text is checked as an address.
  if (const auto page = qvReadLinkedPage(text)) {
    const auto exported = exported_pages_.find(*page);
    if (exported == exported_pages_.end()) return nullptr;
    // The limits keep the conversion to int in range. A height above the page becomes 0, which
    // stands for the whole page, and the x is dropped with it so that all such links are equal.
    const auto whole = [](float twips) { return static_cast<int>(std::clamp(twips, 0.0f, 1e6f)); };
    const qvPointF corner = place.value_or(qvPointF());
    const int y = whole(corner.y);
    return &AddLinkWithin({exported->second, y, y == 0 ? 0 : whole(corner.x)});
  }
  if (!qvIsSafeLink(text)) return nullptr;
  // The finished address is the key, so different texts that give the same one share a
  // relationship. The size already includes the new entry, so the ids count from 1.
  const auto [link, is_new] = to_addresses_.try_emplace(qvMakeLinkUri(text));
  if (is_new) {
    link->second.relationship_ = {
        zwDocxNumberedName("rHyperlinkId", static_cast<int>(to_addresses_.size())), "hyperlink",
        link->first, true};
  }
  return &link->second;
}

void zwDocxLinks::AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRect& area) {
  if (link) areas_.push_back({area.Normalized(), link});
}

// A link to a page as a whole leads to the text there that has its words. So does one to a height,
// which says nothing of the column.
void zwDocxLinks::ReadWords(const std::vector<zwDocxTextWriter*>& linked) {
  // Expects runs that share one link and reads only that of the first. Where that link leads to a
  // page without a closer place, all the runs move to another link, whose target has the same page
  // and height and also their words.
  if (linked.empty()) return;
  const zwDocxHyperlinkWriter& given = *linked.front()->hyperlink;
  if (!given.page_ || given.has_place_) return;
  // The runs "Intro", "..." and "5" give "Intro ... 5", which is cut at the first ".." to "Intro
  // ". Nothing is cut without a leader, and if the line begins with one, the empty words lead back
  // to the link that the runs had.
  std::u16string words;
  for (const zwDocxTextWriter* const run : linked)
    words.append(words.empty() ? u"" : u" ").append(run->text);
  // The leader to the number of a page.
  words.resize(std::min({words.find(u".."), words.find(u". ."), words.size()}));
  const zwDocxHyperlinkWriter& link =
      AddLinkWithin({*given.page_, given.height_, 0, std::move(words)});
  for (zwDocxTextWriter* const run : linked)
    run->hyperlink = &link;
}

// Those that objects have.
void zwDocxLinks::ReadWordsOfLines(const zwDocxPageLayout& page) {
  std::vector<zwDocxTextWriter*> line;
  for (zwDocxTextWriter* const run : page.runs) {
    // A change of link or baseline ends the group. The exchange leaves the vector empty for the
    // next line.
    if (!line.empty() &&
        (run->hyperlink != line.back()->hyperlink || !run->IsSameBaseline(*line.back())))
      ReadWords(std::exchange(line, {}));
    if (run->hyperlink) line.push_back(run);
  }
  // The last group has no run behind it that would end it.
  ReadWords(line);
}

void zwDocxLinks::ApplyLinkAreas(zwDocxPageLayout& page) {
  // Links that runs already have are read first, while the runs are still uncut. Taking the areas
  // out of the member keeps them from being applied to the next page.
  ReadWordsOfLines(page);
  for (const Area& area : std::exchange(areas_, {})) {
    const DocxBox box{area.box.left, area.box.top, area.box.right, area.box.bottom};
    const auto is_free = [](const zwDocxElementWriter& element) { return !element.hyperlink; };
    std::vector<zwDocxTextWriter*> linked;
    for (zwDocxTextWriter* const run : page.runs.Collect(box, is_free)) {
      // The middle of the run decides, so an area that only touches the line above or below
      // doesn't link that.
      const int x = run->bounds.CenterX(), y = run->bounds.CenterY();
      // A link lies on its text: over a watermark it has nothing to do with that.
      if (y < box.top || y > box.bottom || run->textHeight > 2 * box.Height()) continue;
      // Turned runs and those with a list marker are not cut: they are taken whole when their
      // middle lies between the edges of the area.
      const bool stays_whole = run->rotation != 0 || run->marker;
      if (!(stays_whole ? x >= box.left && x <= box.right : page.CutRun(*run, box.left, box.right)))
        continue;
      run->hyperlink = area.link;
      linked.push_back(run);
    }
    ReadWords(linked);
    for (zwDocxShapeWriter* const shape : page.shapes.Collect(box, is_free)) {
      // A shape is linked only when all of it lies in the area, with 20 to spare at each side. A
      // link on a part of a picture doesn't spread to the rest.
      if (box.Inflated(20).Contains(shape->bounds)) shape->hyperlink = area.link;
    }
  }
}

void zwDocxLinks::DetectWebAddressRuns(zwDocxPageLayout& page) {
  const auto is_candidate = [](const zwDocxTextWriter* run) {
    return run->underline && !run->hyperlink;
  };
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    const auto& runs = paragraph->runs;
    for (auto first = runs.begin(); first != runs.end(); ++first) {
      // Only the first run must hold the beginning of an address; the underlined, unlinked runs
      // behind it join, since one address is often drawn in pieces.
      const std::size_t start =
          is_candidate(*first) ? FindWebAddress((*first)->text) : std::u16string::npos;
      if (start == std::u16string::npos) continue;
      const auto end = std::find_if_not(first, runs.end(), is_candidate);
      std::u16string address;
      for (auto run = first; run != end; ++run)
        address += (*run)->text;
      address.erase(0, start);
      // Blanks between the pieces are not part of the address.
      std::erase(address, u' ');
      const zwDocxHyperlinkWriter* const link = AddHyperlink(WideToUTF8(address));
      // Runs that got a link are no candidates any more, so the outer loop passes over them. With
      // a null link they stay plain text.
      for (auto run = first; run != end; ++run)
        (*run)->hyperlink = link;
    }
  }
}

// ---- Writing ----

void zwDocxLinks::LeadLike(const std::string& bookmark, const zwDocxHyperlinkWriter& link) {
  // Replaces all that was noted for this bookmark, a page from LeadToPage included. A link to an
  // address has no page and counts as page 0, with no bookmark to follow.
  fallbacks_[bookmark] = {link.page_.value_or(0), link.bookmark_};
}

void zwDocxLinks::AddHeading(const zwDocxWriter& out, const zwDocxParagraph& paragraph) {
  constexpr int most_lines = 3;
  const zwDocxHyperlinkWriter* const link = paragraph.FirstRun().hyperlink;
  // Positions are only meaningful in the body. A paragraph that itself leads to a page, like an
  // entry of a contents table, has the words of a heading without being one.
  if (&out != &package_.Body() || paragraph.GetLineCount() > most_lines || (link && link->page_))
    return;
  const int page = paragraph.layout->page_index;
  const std::u16string key = zwDocxKeyOfHeading(paragraph.GetText());
  const auto& label = paragraph.marker;
  // A labelled heading is known by two keys, with and without its label, as a link may quote
  // either. Of equal headings on a page, the first keeps the entry.
  if (label && label->run)
    headings_.try_emplace({page, zwDocxKeyOfHeading(label->run->text) + key}, out.Position());
  headings_.try_emplace({page, key}, out.Position());
}

void zwDocxLinks::BeginPageHere(const zwDocxWriter& out) {
  // Changes nothing once a position is known, so it can be called after the first run was written.
  if (!page_starts_.empty() && page_starts_.back() == 0) page_starts_.back() = out.Position();
}

void zwDocxLinks::ResolveTargetsOnPage(zwDocxPageLayout& page) {
  // The last element is now that of the page being written, on which WriteBookmarks and
  // BeginPageHere rely. So pages must come in rising order: a lower index would cut off the starts
  // of later ones.
  page_starts_.resize(static_cast<std::size_t>(page.page_index) + 1);
  zwDocxParagraph* first = nullptr;
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    if (!paragraph->IsFlowTag() || paragraph->rotation != 0) continue;
    if (!first || paragraph->bounds.top < first->bounds.top) first = paragraph;
  }
  if (first) first->FirstRun().names.push_back(kStartOfPage);

  // Targets are sorted by page first, and one with only a page is the smallest of its page, so the
  // loop meets all targets of this page in a row.
  auto next = to_places_.lower_bound({page.page_index});
  if (next == to_places_.end() || next->first.page != page.page_index) return;
  const zwDocxLinkPlaces places(page);
  const qvMatrix to_paper = page.ToPaper();
  for (std::size_t i = 0; next != to_places_.end() && next->first.page == page.page_index; ++next) {
    // Targets that are left when time runs out still have the fallback to their page from
    // AddLinkWithin.
    if (!page.HasTimeFor(i++)) return;
    if (next->second.leads_to_whole_page_) continue;
    const Target& target = next->first;
    const qvPointF exact =
        to_paper.Apply({static_cast<float>(target.x), static_cast<float>(target.y)});
    // Words go before the place, as they tell which of several texts at one height is meant.
    const qvPoint place{static_cast<int>(exact.x), static_cast<int>(exact.y)};
    zwDocxElementWriter* found =
        target.words.empty() ? nullptr : places.FindWords(target.words, place.y);
    if (!found) found = places.FindAt(place);
    if (found) found->names.push_back(next->second.bookmark_);
  }
}

void zwDocxLinks::WriteBookmarks(zwDocxWriter& out, std::span<const std::string> names) {
  // A header shows on many pages; what leads into it leads to its page in the end.
  if (&out != &package_.Body()) return;
  // A name is written only the first time, since bookmark names must be unique in the document.
  // The start of a page only notes a position and writes nothing.
  for (const std::string& name : names) {
    if (name == kStartOfPage)
      page_starts_.back() = out.Position();
    else if (written_.try_emplace(name, out.Position()).second)
      WriteBookmark(out, bookmark_count_++, name);
  }
}

void zwDocxLinks::BeginDependent(zwDocxWriter& out, const std::string& bookmark) {
  // Begin and end are equal at first, so a range that is never closed removes nothing.
  // EndDependent closes the latest one, so ranges can't be nested.
  dependents_.push_back({bookmark, out.Position(), out.Position()});
}

void zwDocxLinks::EndDependent(zwDocxWriter& out) {
  dependents_.back().end = out.Position();
}

void zwDocxLinks::LeadToPagesAndHeadings() {
  for (const auto& [target, link] : to_places_) {
    // By now all links are written and all headings known, even those of pages that came after the
    // link.
    if (link.leads_to_whole_page_ && link.is_written_) LeadToPage(link.bookmark_, target.page);
    if (target.words.empty() || written_.contains(link.bookmark_)) continue;
    const auto heading = headings_.find({target.page, zwDocxKeyOfHeading(target.words)});
    // Only the place is set; the page from AddLinkWithin stays.
    if (heading != headings_.end()) fallbacks_[link.bookmark_].place = heading->second;
  }
}

void zwDocxLinks::Finish(zwDocxWriter& body) {
  LeadToPagesAndHeadings();
  // All positions refer to the body as it was written. An edit applied at once would shift those
  // behind it, so they are collected and applied together.
  std::vector<zwDocxWriter::Edit> edits;
  for (const auto& [name, fallback] : fallbacks_) {
    const auto page = static_cast<std::size_t>(fallback.page);
    // A page that was never begun has no start, so its bookmark stays unwritten and the markup
    // that depends on it goes below.
    if (page >= page_starts_.size() || written_.contains(name)) continue;
    const auto other = written_.find(fallback.bookmark);
    // A known heading wins, then the place of the bookmark to follow, then the start of the page.
    const std::size_t place = fallback.place != 0       ? fallback.place
                              : other == written_.end() ? page_starts_[page]
                                                        : other->second;
    zwDocxWriter bookmark;
    WriteBookmark(bookmark, bookmark_count_++, name);
    edits.push_back({place, 0, bookmark.TakeText()});
    // Counts as written from here on, for the dependents and for later names that follow this one.
    written_.emplace(name, place);
  }
  // Confirm has entered names that need no bookmark, so what depends on those stays.
  for (const Dependent& dependent : dependents_) {
    if (!written_.contains(dependent.bookmark))
      edits.push_back({dependent.begin, dependent.end - dependent.begin});
  }
  body.Apply(std::move(edits));
}
