#include "export/docx/structure/header_footer.h"

#include <algorithm>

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

enum ReferenceType : std::size_t { OddPages, EvenPages, FirstPage };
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

// By its middle, and the margins that the settings give.
bool LiesInMargin(const zwDocxElementWriter& element, DocxZone zone) {
  const zwDocxOptions& options = element.GetSettings();
  const int middle = element.bounds.CenterY();
  return zone == DocxZone::Header
             ? middle < options.HFMarginSizeHeader
             : element.layout->PageHeight() - middle < options.HFMarginSizeFooter;
}

// A number at the far end of a running head would make it another one on each page.
void SplitOffPageNumbers(zwDocxPageLayout& page, DocxZone zone) {
  constexpr int least_gap = 7;  // blanks
  for (std::size_t i = 0, count = page.paragraphs.size(); i < count; ++i) {
    zwDocxParagraph& head = *page.paragraphs[i];
    if (head.GetLineCount() != 1 || head.runs.size() < 2 || head.tocEntry || head.marker ||
        head.rotation != 0 || !LiesInMargin(head, zone))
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
  const std::int64_t reach = std::int64_t{options.HFAutomaticResize} +
                             (is_header ? options.HFMarginSizeHeader : options.HFMarginSizeFooter);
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
    if (LiesInMargin(first, zone) && !LiesInMargin(*element, zone) && element->AsParagraph()) break;
    if (element->AsParagraph() && !is_active) continue;
    const DocxBox band = is_header ? DocxBox::Band(edge, edge + free_band)
                                   : DocxBox::Band(edge - free_band, edge - 1);
    if (!page.runs.Any(band))
      boundary = is_header ? std::max(boundary, edge) : std::min(boundary, edge);
  }
  const int usual = is_header ? kUsualMargin : height - kUsualMargin;
  writer.extent = zwDocxIsNear(boundary, usual, 5) ? usual : boundary;
}

void CollectZoneElements(zwDocxPageLayout& page, DocxZone zone,
                         std::span<zwDocxElementWriter* const> elements) {
  zwDocxHFWriter& writer = ZoneOfPage(page, zone);
  auto content = std::make_shared<DocxZoneContent>();
  for (zwDocxElementWriter* const element : elements) {
    const zwDocxParagraph* const paragraph = element->AsParagraph();
    const bool is_within =
        zone == DocxZone::Header ? element->IsInHeaderZone() : element->IsInFooterZone();
    if (!is_within || element->IsMarginTag() || (paragraph && paragraph->tocEntry)) break;
    if (paragraph && paragraph->runs.size() == 1 && !paragraph->HasMarker() &&
        zwDocxIsPageLabel(paragraph->FirstRun().text)) {
      element->SetGroupTag(BandOfZone(zone), "it is the number of a page");
    } else {
      element->SetGroupTag(TagOfZone(zone), "it belongs to a running head or foot");
      content->Add(*element);
      writer.is_in_margin |= LiesInMargin(*element, zone);
    }
  }
  if (!content->IsEmpty()) writer.content = std::move(content);
}

bool HaveSameZone(zwDocxPageLayout& a, zwDocxPageLayout& b, DocxZone zone) {
  const auto& first = ZoneOfPage(a, zone).content;
  const auto& second = ZoneOfPage(b, zone).content;
  return first && second && first->IsSameContent(*second);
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
  if (page.runs.empty() || page.elements.empty()) return;
  for (const DocxZone zone : kBothZones) {
    if (IsActive(zone)) SplitOffPageNumbers(page, zone);
    const std::vector<zwDocxElementWriter*> elements = SortFromEdge(page, zone);
    ComputeZoneBoundaries(page, zone, IsActive(zone), elements);
    CollectZoneElements(page, zone, elements);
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
}

void zwDocxZones::AnalyzeBufferedPages(std::span<const std::unique_ptr<zwDocxPageLayout>> pages) {
  bool headers_repeat = false;
  bool footers_repeat = false;
  for (std::size_t i = 0; pages.size() >= kLeastComparedPages && i + 1 < pages.size(); ++i) {
    headers_repeat = HaveSameZone(*pages[i], *pages[i + 1], DocxZone::Header);
    footers_repeat = HaveSameZone(*pages[i], *pages[i + 1], DocxZone::Footer);
    if (headers_repeat || footers_repeat || i + 2 == pages.size()) continue;
    if (HaveSameZone(*pages[i], *pages[i + 2], DocxZone::Header)) {
      if (!std::exchange(alternates_, true)) first_alternating_page_ = static_cast<int>(i);
    } else if (alternates_) {
      break;
    }
  }
  for (const DocxZone zone : kBothZones)
    Of(zone).is_in_margin = ZoneOfPage(*pages.back(), zone).is_in_margin;
  Of(DocxZone::Header).is_cancelled = !alternates_ && !headers_repeat;
  Of(DocxZone::Footer).is_cancelled = alternates_ || !footers_repeat;
}

// ---- Parts ----

int zwDocxZones::FindOrRegister(zwDocxPageLayout& page, DocxZone zone) {
  const auto& content = ZoneOfPage(page, zone).content;
  std::vector<Part>& parts = Of(zone).parts;
  const auto same = std::ranges::find_if(parts, [&](const Part& part) {
    return part.content && content ? part.content->IsSameContent(*content)
                                   : part.content == content;
  });
  if (same != parts.end()) return static_cast<int>(same - parts.begin()) + 1;

  const DocxElement root = zone == DocxZone::Header ? DocxElement::Header : DocxElement::Footer;
  zwDocxWriter& out = parts.emplace_back(Part{content, {}}).markup;
  out.WriteDeclaration();
  out.OpenRoot(root, DocxPartKind::Story);
  if (content) page.WriteAbsoluteElements(out, TagOfZone(zone));
  WriteClosingParagraph(out);
  out.CloseElement(root);
  return static_cast<int>(parts.size());
}

void zwDocxZones::SettleZones(zwDocxPageLayout& page) {
  is_title_page_ = alternates_ && page.page_index < first_alternating_page_;
  // Pages are numbered from 1.
  const ReferenceType type = is_title_page_                            ? FirstPage
                             : alternates_ && page.page_index % 2 == 1 ? EvenPages
                                                                       : OddPages;
  for (const DocxZone zone : kBothZones) {
    zwDocxHFWriter& writer = ZoneOfPage(page, zone);
    // On a page without the running head, what stands nearest to its place is still the body's.
    const bool is_body = Of(zone).is_in_margin && !writer.is_in_margin;
    if (writer.content && (is_body || !IsActive(zone))) DropZone(page, zone);
    if (!IsActive(zone)) continue;
    for (zwDocxParagraph* const paragraph : page.paragraphs) {
      if (paragraph->groupTag == TagOfZone(zone))
        package_.Lists().DissolveParagraphLabel(*paragraph);
    }
    // A section that names none shows that of the section before it.
    int& needed = Of(zone).needed[type];
    if (writer.content || needed != 0) needed = FindOrRegister(page, zone);
    if (writer.content) writer.part = needed;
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
