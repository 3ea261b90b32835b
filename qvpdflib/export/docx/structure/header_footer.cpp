#include "export/docx/structure/header_footer.h"

#include <algorithm>
#include <functional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/package/part_store.h"
#include "export/docx/structure/lists.h"
#include "export/docx/structure/page_numbers.h"
#include "export/docx/structure/zone_content.h"

namespace {

constexpr DocxZone kBothZones[] = {DocxZone::Header, DocxZone::Footer};
constexpr int kUsualMargin = zwDocxPageLayout::default_margin;
constexpr std::size_t kLeastComparedPages = 4;

constexpr std::string_view kReferenceTypes[] = {"default", "even", "first"};

zwDocxHFWriter& ZoneOfPage(zwDocxPageLayout& page, DocxZone zone) {
  return zone == DocxZone::Header ? page.header : page.footer;
}
DocxGroupTag TagOfZone(DocxZone zone) {
  return zone == DocxZone::Header ? DocxGroupTag::Header : DocxGroupTag::Footer;
}
// Of what stays in the body, but never flows with it.
DocxGroupTag BandOfZone(DocxZone zone) {
  return zone == DocxZone::Header ? DocxGroupTag::HeaderBand : DocxGroupTag::FooterBand;
}
DocxPart PartOfZone(DocxZone zone) {
  return zone == DocxZone::Header ? DocxPart::Header : DocxPart::Footer;
}

std::int64_t GetMargin(const zwDocxOptions& options, DocxZone zone) {
  return zone == DocxZone::Header ? options.HFMarginSizeHeader : options.HFMarginSizeFooter;
}
// From the paper's edge to its middle.
int GetDistance(const zwDocxElementWriter& element, DocxZone zone) {
  const int middle = element.bounds.CenterY();
  return zone == DocxZone::Header ? middle : element.layout->PageHeight() - middle;
}

// From the paper's edge inwards.
std::vector<zwDocxElementWriter*> SortFromEdge(const zwDocxPageLayout& page, DocxZone zone) {
  std::vector<zwDocxElementWriter*> elements(page.elements.begin(), page.elements.end());
  std::ranges::stable_sort(elements, {}, [=](const zwDocxElementWriter* element) {
    return zone == DocxZone::Header ? element->bounds.top : -element->bounds.bottom;
  });
  return elements;
}

int InnerTopOf(const zwDocxElementWriter& element) {
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  return element.bounds.top + (paragraph ? (paragraph->verticalOffset - 1) / 2 : 0);
}

// Room for the last lines of the body to grow.
int FooterSlack(const zwDocxElementWriter& element) {
  const zwDocxParagraph* const paragraph = element.AsParagraph();
  return paragraph ? paragraph->linePitch * (paragraph->LastRun().bold ? 4 : 3) : 0;
}

// A number at the far end of a running head would make it another one on each page.
void SplitOffPageNumbers(zwDocxPageLayout& page, DocxZone zone) {
  constexpr int least_gap = 7;  // blanks
  for (std::size_t i = 0, count = page.paragraphs.size(); i < count; ++i) {
    zwDocxParagraph& head = *page.paragraphs[i];
    if (head.GetLineCount() != 1 || head.runs.size() < 2 || head.tocEntry || head.marker ||
        head.rotation != 0 || !zwDocxLiesInMargin(head, zone))
      continue;
    const auto is_number = [&](const zwDocxTextWriter* run, const zwDocxTextWriter* neighbour) {
      return zwDocxIsPageLabel(run->text) &&
             run->bounds.HorizontalGap(neighbour->bounds) >= least_gap * run->metrics.blank;
    };
    zwDocxTextWriter* const number = is_number(head.runs.back(), head.runs.end()[-2])
                                         ? head.runs.back()
                                     : is_number(head.runs[0], head.runs[1]) ? head.runs[0]
                                                                             : nullptr;
    if (!number) continue;
    std::erase(head.runs, number);
    number->tabStopX = head.FirstRun().tabStopX = 0;
    number->join_reason = "it looks like the number of the page, beside a running head";
    head.RebuildLayout();
    zwDocxParagraph& own = page.Make<zwDocxParagraph>();
    own.drawOrder = number->drawOrder;
    own.AddRun(*number);
    own.Analyze();
    page.paragraphs.Add(&own);
    page.elements.Add(&own);
  }
}

// The zone ends with the last element near the edge that stands apart from the text beyond it.
void ComputeZoneBoundaries(zwDocxPageLayout& page, DocxZone zone, bool is_active,
                           std::span<zwDocxElementWriter* const> elements) {
  constexpr int free_band = 240;
  const bool is_header = zone == DocxZone::Header;
  const zwDocxOptions& options = page.options;
  const int height = page.PageHeight();
  const std::int64_t reach = GetMargin(options, zone) + options.HFAutomaticResize;
  const zwDocxElementWriter& first = *elements.front();
  zwDocxHFWriter& writer = ZoneOfPage(page, zone);
  int boundary = writer.first_boundary =
      is_header ? std::max(InnerTopOf(first), 0)
                : std::min(first.bounds.bottom + 1 + FooterSlack(first), height - 1);

  for (const zwDocxElementWriter* const element : elements) {
    const int edge = is_header ? element->bounds.bottom + 1
                               : std::min(InnerTopOf(*element), element->bounds.top);
    if ((is_header ? edge : height - edge) >= reach) break;
    // It may grow for a head that stands low, but not by the first line of the body.
    if (zwDocxLiesInMargin(first, zone) && !zwDocxLiesInMargin(*element, zone) &&
        element->AsParagraph())
      break;
    if (element->AsParagraph() && !is_active) continue;
    const DocxBox band = is_header ? DocxBox::Band(edge, edge + free_band)
                                   : DocxBox::Band(edge - free_band, edge - 1);
    if (!page.runs.Any(band))
      boundary = is_header ? std::max(boundary, edge) : std::min(boundary, edge);
  }
  const int usual = is_header ? kUsualMargin : height - kUsualMargin;
  writer.extent = zwDocxIsNear(boundary, usual, 5) ? usual : boundary;
}

void TagZoneElements(DocxZone zone, std::span<zwDocxElementWriter* const> elements) {
  for (zwDocxElementWriter* const element : elements) {
    const zwDocxParagraph* const paragraph = element->AsParagraph();
    const bool is_within =
        zone == DocxZone::Header ? element->IsInHeaderZone() : element->IsInFooterZone();
    if (!is_within || element->IsMarginTag() || (paragraph && paragraph->tocEntry)) break;
    element->SetGroupTag(TagOfZone(zone), "it belongs to a running head or foot");
  }
}

// Also those that stand farther from the edge than the zone reaches.
void TagPageNumbers(zwDocxPageLayout& page, DocxZone zone) {
  zwDocxHFWriter& writer = ZoneOfPage(page, zone);
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    if (paragraph->groupTag == TagOfZone(zone) || !zwDocxPageNumbering::IsNumber(*paragraph) ||
        !zwDocxIsNearMargin(*paragraph, zone))
      continue;
    paragraph->SetGroupTag(TagOfZone(zone), "it is the number of the page");
    // What is typed must not run over it.
    writer.extent = zone == DocxZone::Header ? std::max(writer.extent, paragraph->bounds.bottom + 1)
                                             : std::min(writer.extent, paragraph->bounds.top);
  }
}

void CollectContent(zwDocxPageLayout& page, DocxZone zone) {
  zwDocxHFWriter& writer = ZoneOfPage(page, zone);
  auto content = std::make_shared<DocxZoneContent>();
  writer.is_in_margin = false;
  for (const zwDocxElementWriter* const element : SortFromEdge(page, zone)) {
    if (element->groupTag != TagOfZone(zone)) continue;
    content->Add(*element);
    writer.is_in_margin |= zwDocxLiesInMargin(*element, zone);
  }
  writer.content = content->IsEmpty() ? nullptr : std::move(content);
}

// How far the zone comes in from the paper's edge.
int GetReach(const zwDocxElementWriter& element, DocxZone zone) {
  return zone == DocxZone::Header ? element.bounds.bottom
                                  : element.layout->PageHeight() - element.bounds.top;
}
int GetReach(const zwDocxPageLayout& page, DocxZone zone) {
  int reach = 0;
  for (const zwDocxElementWriter* const element : page.elements) {
    if (element->groupTag == TagOfZone(zone)) reach = std::max(reach, GetReach(*element, zone));
  }
  return reach;
}

// Headings and last lines may stand apart from their text, as heads and feet do.
void LeaveTextToBody(zwDocxPageLayout& page, DocxZone zone, int reach) {
  constexpr int tolerance = 40;
  bool has_left = false;
  for (zwDocxElementWriter* const element : page.elements) {
    if (element->groupTag != TagOfZone(zone) || GetReach(*element, zone) <= reach + tolerance)
      continue;
    element->SetGroupTag(DocxGroupTag::Undecided, "no head or foot of other pages reaches so far");
    has_left = true;
  }
  if (!has_left) return;
  ZoneOfPage(page, zone).extent = zone == DocxZone::Header ? reach : page.PageHeight() - reach;
  CollectContent(page, zone);
}

bool HaveSameZone(zwDocxPageLayout& a, zwDocxPageLayout& b, DocxZone zone) {
  const auto& first = ZoneOfPage(a, zone).content;
  const auto& second = ZoneOfPage(b, zone).content;
  return first && second && first->IsSameContent(*second);
}

// Whether anything but its zones can be read on the page.
bool HasTextInBody(const zwDocxPageLayout* page) {
  return std::ranges::any_of(page->paragraphs,
                             [](const auto* paragraph) { return !paragraph->IsMarginTag(); });
}

// How a zone comes back on the pages that are compared.
struct Repetition {
  bool repeats = false;
  bool alternates = false;
  bool is_on_all = false;  // from the first page on that has it
  int first_page = 0;      // that has what comes back
  int reach = 0;

  // Two pages may begin alike by chance, so the pages of a short document all have to.
  bool IsFound(std::size_t pages) const {
    return pages < kLeastComparedPages ? is_on_all : repeats || alternates;
  }
};

Repetition FindRepetition(std::span<zwDocxPageLayout* const> pages, DocxZone zone) {
  Repetition found;
  int first_page = -1, pairs = 0;
  const auto begin_at = [&](std::size_t page) {
    if (first_page < 0) first_page = static_cast<int>(page);
    found.reach = std::max(found.reach, GetReach(*pages[page], zone));
  };
  for (std::size_t i = 0; i + 1 < pages.size(); ++i) {
    const bool is_same = HaveSameZone(*pages[i], *pages[i + 1], zone);
    if (is_same) begin_at(i);
    pairs += is_same;
    found.repeats = is_same || pairs >= 2;
    if (is_same || i + 2 == pages.size()) continue;
    if (HaveSameZone(*pages[i], *pages[i + 2], zone)) {
      begin_at(i);
      found.alternates = true;
    } else if (found.alternates) {
      break;
    }
  }
  found.is_on_all = pairs > 0 && first_page + pairs + 1 == std::ssize(pages) &&
                    std::ranges::all_of(pages, HasTextInBody);
  // The second page of a letter has its number, the first one doesn't.
  if (pages.size() == 2 && !ZoneOfPage(*pages[0], zone).content &&
      ZoneOfPage(*pages[1], zone).content)
    begin_at(1);
  found.first_page = std::max(first_page, 0);
  return found;
}

// A part needs a paragraph that is in no frame; this one takes next to no room.
void WriteClosingParagraph(zwDocxWriter& out) {
  out.OpenElement(DocxElement::Paragraph);
  out.OpenElement(DocxElement::ParagraphProperties);
  out.WriteEmptyElement("w:spacing",
                        {{"w:line", 40}, {"w:before", 0}, {"w:after", 0}, {"w:lineRule", "exact"}});
  out.CloseElement(DocxElement::ParagraphProperties);
  out.CloseElement(DocxElement::Paragraph);
}

}  // namespace

bool zwDocxLiesInMargin(const zwDocxElementWriter& element, DocxZone zone) {
  return GetDistance(element, zone) < GetMargin(element.GetSettings(), zone);
}

bool zwDocxIsNearMargin(const zwDocxElementWriter& element, DocxZone zone) {
  const zwDocxOptions& options = element.GetSettings();
  return GetDistance(element, zone) < GetMargin(options, zone) + options.HFAutomaticResize;
}

zwDocxZones::zwDocxZones(DocxPackage& package) : package_(package) {
  Of(DocxZone::Header).is_wanted = package.Options().HFGenerateHeader;
  Of(DocxZone::Footer).is_wanted = package.Options().HFGenerateFooter;
}

bool zwDocxZones::IsActive(DocxZone zone) const {
  return Of(zone).is_wanted && !Of(zone).is_cancelled;
}

// ---- Finding them ----

void zwDocxZones::DetectZones(zwDocxPageLayout& page) {
  page.header.extent = 0;
  page.footer.extent = page.footer.first_boundary = page.PageHeight();
  if (!page.runs.empty() && !page.elements.empty()) {
    for (const DocxZone zone : kBothZones) {
      if (Of(zone).is_wanted) SplitOffPageNumbers(page, zone);
      const std::vector<zwDocxElementWriter*> elements = SortFromEdge(page, zone);
      ComputeZoneBoundaries(page, zone, IsActive(zone), elements);
      TagZoneElements(zone, elements);
    }
  }
  // The first pages are compared with each other before.
  const bool is_kept = page.page_index < page.options.HFAutoDiscoveryPages;
  zwDocxPageLayout* const pages[] = {&page};
  if (!is_kept) numbering_.Follow(pages);
  CollectContents(page);
}

void zwDocxZones::CollectContents(zwDocxPageLayout& page) {
  if (page.runs.empty() || page.elements.empty()) return;
  for (const DocxZone zone : kBothZones) {
    CollectContent(page, zone);
    if (IsActive(zone) && Of(zone).reach > 0) LeaveTextToBody(page, zone, Of(zone).reach);
    if (!IsActive(zone) || !ZoneOfPage(page, zone).content) DropZone(page, zone);
  }
}

void zwDocxZones::DropZone(zwDocxPageLayout& page, DocxZone zone) const {
  const bool is_header = zone == DocxZone::Header;
  const int height = page.PageHeight();
  for (zwDocxElementWriter* const element : page.elements) {
    if (element->groupTag != TagOfZone(zone)) continue;
    // The first line of a letter is text like any other, and pushes the next ones down.
    const bool is_text = is_header && element->AsParagraph() &&
                         element->bounds.top > kUsualMargin / 2 &&
                         (!page.HasColumns() || element->SpansColumns());
    const bool is_in_margin = is_header ? element->bounds.top < kUsualMargin && !is_text
                                        : element->bounds.bottom >= height - kUsualMargin;
    element->SetGroupTag(is_in_margin ? BandOfZone(zone) : DocxGroupTag::Flow,
                         "its running head or foot was given up");
  }
  zwDocxHFWriter& writer = ZoneOfPage(page, zone);
  const zwDocxOptions& options = page.options;
  writer.content = nullptr;
  if (!Of(zone).is_wanted)
    writer.extent = is_header ? 0 : height - 1;
  else if (is_header)
    writer.extent = std::min(std::max(options.HFMarginSizeHeader, 0), writer.first_boundary);
  else
    writer.extent =
        std::max(height - std::clamp(options.HFMarginSizeFooter, 0, height), writer.first_boundary);
  if (!Of(zone).is_wanted) return;
  TagPageNumbers(page, zone);
  CollectContent(page, zone);
}

void zwDocxZones::AnalyzeBufferedPages(std::span<const std::unique_ptr<zwDocxPageLayout>> kept) {
  std::vector<zwDocxPageLayout*> pages;
  for (const auto& page : kept)
    pages.push_back(page.get());
  numbering_.Follow(pages);
  for (zwDocxPageLayout* const page : pages)
    CollectContents(*page);
  for (const DocxZone zone : kBothZones) {
    Of(zone).is_in_margin = ZoneOfPage(*pages.back(), zone).is_in_margin;
    Repetition found = FindRepetition(pages, zone);
    Of(zone).is_cancelled = !found.IsFound(pages.size());
    if (Of(zone).is_cancelled) {
      for (zwDocxPageLayout* const page : pages)
        DropZone(*page, zone);
    } else {
      Of(zone).reach = found.reach;
      for (zwDocxPageLayout* const page : pages)
        LeaveTextToBody(*page, zone, found.reach);
      // The letterhead is the first thing that somebody changes.
      if (pages.size() < kLeastComparedPages) {
        for (int page = 0; page < found.first_page; ++page)
          DropZone(*pages[page], zone);
      }
    }
    found = FindRepetition(pages, zone);
    alternates_ |= found.alternates && !found.repeats;
    title_pages_ = std::max(title_pages_, found.first_page);
  }
  // Some readers go by the number that a page has, others by its sheet. Where these differ from the
  // beginning, each page names its own parts.
  if (pages.front()->count.number.value % 2 == 0) alternates_ = false;
  if (title_pages_ > 0 || alternates_) NamePartsOfNextPages(pages);
}

// ---- Parts ----

bool zwDocxZones::Part::Shows(const DocxZoneContent* other) const {
  return content && other ? content->IsSameContent(*other) : content.get() == other;
}

int zwDocxZones::FindOrRegister(zwDocxPageLayout& page, DocxZone zone) {
  const auto& content = ZoneOfPage(page, zone).content;
  std::vector<Part>& parts = Of(zone).parts;
  // Pages that put the same texts at ever new places are no reason to compare each with all.
  constexpr std::size_t most_compared = 100;
  std::vector<int>& alike = Of(zone).by_fingerprint[content ? content->Fingerprint() : 0];
  for (std::size_t i = alike.size() - std::min(alike.size(), most_compared); i < alike.size();
       ++i) {
    if (parts[alike[i] - 1].Shows(content.get())) return alike[i];
  }

  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    if (paragraph->groupTag == TagOfZone(zone)) package_.Lists().DissolveParagraphLabel(*paragraph);
  }
  const DocxElement root = zone == DocxZone::Header ? DocxElement::Header : DocxElement::Footer;
  zwDocxWriter& out = parts.emplace_back(Part{content, {}}).markup;
  out.WriteDeclaration();
  out.OpenRoot(root, DocxPartKind::Story);
  if (content) page.WriteAbsoluteElements(out, TagOfZone(zone));
  WriteClosingParagraph(out);
  out.CloseElement(root);
  alike.push_back(static_cast<int>(parts.size()));
  return alike.back();
}

// Readers go by the number that a page has.
zwDocxZones::ReferenceType zwDocxZones::GetReferenceType(const zwDocxPageLayout& page) const {
  if (page.page_index < title_pages_) return FirstPage;
  return alternates_ && page.count.number.value % 2 == 0 ? EvenPages : OddPages;
}

// What somebody types may take the first section to a second page, which is to look like the
// others.
void zwDocxZones::NamePartsOfNextPages(Pages pages) {
  for (const DocxZone zone : kBothZones) {
    for (zwDocxPageLayout* const page : pages) {
      int& needed = Of(zone).needed[GetReferenceType(*page)];
      if (needed == 0 && ZoneOfPage(*page, zone).content) needed = FindOrRegister(*page, zone);
    }
  }
}

void zwDocxZones::SettleZones(zwDocxPageLayout& page) {
  for (const DocxZone zone : kBothZones) {
    const zwDocxHFWriter& writer = ZoneOfPage(page, zone);
    // On a page without the running head, what stands nearest to its place is still the body's.
    if (writer.content && IsActive(zone) && Of(zone).is_in_margin && !writer.is_in_margin)
      DropZone(page, zone);
  }
}

bool zwDocxZones::CanShareSection(const zwDocxPageLayout& before,
                                  const zwDocxPageLayout& page) const {
  const ReferenceType type = GetReferenceType(page);
  if (type == FirstPage || page.count.start != 0 ||
      page.count.number.format != before.count.number.format)
    return false;
  const bool is_same_type = type == GetReferenceType(before);
  return std::ranges::all_of(kBothZones, [&](DocxZone zone) {
    const auto& content = (zone == DocxZone::Header ? page.header : page.footer).content;
    const int part = Of(zone).needed[type];
    return part == 0 ? !content || !is_same_type : Of(zone).parts[part - 1].Shows(content.get());
  });
}

void zwDocxZones::NameParts(zwDocxPageLayout& page, bool shares_section) {
  const ReferenceType type = GetReferenceType(page);
  is_title_page_ = type == FirstPage || (shares_section && is_title_page_);
  for (const DocxZone zone : kBothZones) {
    if (!Of(zone).is_wanted) continue;
    // A section that names none shows that of the section before it. Where only other pages have
    // one, readers put an empty line there, which moves the text.
    zwDocxHFWriter& writer = ZoneOfPage(page, zone);
    auto& needed = Of(zone).needed;
    if (writer.content || std::ranges::any_of(needed, std::identity()))
      needed[type] = FindOrRegister(page, zone);
    if (writer.content) writer.part = needed[type];
  }
}

void zwDocxZones::WriteReferences(zwDocxWriter& out) {
  for (const DocxZone zone : kBothZones) {
    for (std::size_t type = 0; type < std::size(kReferenceTypes); ++type) {
      const int part = Of(zone).needed[type];
      if (std::exchange(Of(zone).named[type], part) == part) continue;
      out.WriteEmptyElement(zone == DocxZone::Header ? "w:headerReference" : "w:footerReference",
                            {{"w:type", kReferenceTypes[type]},
                             {"r:id", DocxPartStore::RelationshipId(PartOfZone(zone), part)}});
    }
  }
}

void zwDocxZones::WriteTitlePage(zwDocxWriter& out) {
  if (std::exchange(is_title_page_, false)) out.WriteEmptyElement("w:titlePg");
}

void zwDocxZones::WriteParts() {
  for (const DocxZone zone : kBothZones) {
    int number = 0;
    for (Part& part : Of(zone).parts)
      package_.Parts().WritePart(PartOfZone(zone), std::move(part.markup), ++number);
  }
}
