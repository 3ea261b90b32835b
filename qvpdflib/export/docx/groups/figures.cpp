/*
 * Joins drawings and the words in and around them into figures, which then stand in the flow of
 * the page as one element each. Labels and groups of shapes are sorted by lane and height and
 * gathered into bands. A band becomes a figure if it has both a fixed drawing and words, lies
 * outside the header and footer zones and has nothing foreign beside it. The parts of a figure
 * leave the lists of the page, and the figure is added in their place.
 */
#include "export/docx/groups/figures.h"

#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

constexpr int kReachOfLines = 41;  // by which the boxes of lines reach into each other

bool IsFixed(const zwDocxElementWriter& element) {
  return element.groupTag == DocxGroupTag::Absolute;
}

// Prose beside a drawing goes around it.
bool IsLabel(const zwDocxParagraph& paragraph) {
  // Fixed words are labels. Undecided ones are, too, unless their line is wrapped around
  // something; a run without a line counts as not wrapped.
  const zwDocxProseLine* const line = paragraph.FirstRun().line;
  return !paragraph.tocEntry && !paragraph.FirstRun().dropCapPartner &&
         (IsFixed(paragraph) ||
          (paragraph.groupTag == DocxGroupTag::Undecided && !(line && line->is_wrapped)));
}

bool IsPart(const zwDocxElementWriter& element) {
  if (const zwDocxParagraph* const paragraph = element.AsParagraph()) return IsLabel(*paragraph);
  const zwDocxShapesGroupWriter* const group = element.AsGroup();
  return group && !group->table && !group->IsMarginTag() && !group->IsFullHeight();
}

// What stands side by side, from the top. Fixed words below a drawing belong to it, too.
std::vector<zwDocxFigure*> CollectBands(zwDocxPageLayout& page) {
  constexpr int distance = 120;
  std::vector<zwDocxElementWriter*> parts;
  std::ranges::copy_if(page.elements, std::back_inserter(parts),
                       [](const auto* element) { return IsPart(*element); });
  // Each part is compared with the last band alone, so the parts of a lane must come together and
  // from the top.
  std::ranges::stable_sort(
      parts, {}, [](const auto* part) { return std::pair(part->GetLane(), part->bounds.top); });
  std::vector<zwDocxFigure*> bands;
  bool is_fixed = false;
  for (zwDocxElementWriter* const part : parts) {
    // Parts join a band when they reach into it by at least 41: with a bottom at 1000, a top at
    // 959 still joins. Once the band has a fixed part, another fixed one joins across a gap, up to
    // a top at 1120.
    const int reach = is_fixed && IsFixed(*part) ? distance : -kReachOfLines;
    if (bands.empty() || part->bounds.top > bands.back()->bounds.bottom + reach ||
        part->GetLane() != bands.back()->parts.front()->GetLane()) {
      bands.push_back(&page.Make<zwDocxFigure>());
      is_fixed = false;
    }
    bands.back()->AddPart(*part);
    is_fixed = is_fixed || IsFixed(*part);
  }
  return bands;
}

bool IsFigure(const zwDocxFigure& band) {
  // Rules alone are the lines of a form or the bars of fractions.
  const auto is_fixed_drawing = [](const auto* part) {
    return part->AsGroup() && IsFixed(*part) &&
           !zwDocxAreAllHorizontalRules(part->AsGroup()->shapes);
  };
  const auto is_word = [](const auto* part) { return part->AsParagraph() != nullptr; };
  // A drawing without words needs no figure, and words without a fixed drawing are no figure.
  if (std::ranges::none_of(band.parts, is_fixed_drawing) ||
      std::ranges::none_of(band.parts, is_word) || band.IsInHeaderZone() || band.IsInFooterZone())
    return false;
  const DocxBox& box = band.bounds;
  const int lane = band.GetLane();
  // Any other element at the same height speaks against the figure, as it would have to stand
  // beside it in the flow. Lane -1 meets every lane. Parts of the same lane are left out of this,
  // or the band would be refused because of its own members.
  return !band.layout->elements.Any(DocxBox::Band(box.top, box.bottom), [&](const auto& other) {
    const int other_lane = other.GetLane();
    const bool is_beside = lane == other_lane || lane == -1 || other_lane == -1;
    return is_beside && !(lane == other_lane && IsPart(other)) && !other.IsFullHeight() &&
           box.OverlapsVerticallyBy(other.bounds, kReachOfLines);
  });
}

}  // namespace

void zwDocxFigure::AddPart(zwDocxElementWriter& part) {
  // The figure is drawn as early as its earliest part. The first part sets the value, whatever it
  // was before.
  if (parts.empty() || part.drawOrder < drawOrder) drawOrder = part.drawOrder;
  parts.push_back(&part);
  ExtendBounds(part);
}

std::vector<zwDocxFigure*> zwDocxTakeFigures(zwDocxPageLayout& page) {
  std::vector<zwDocxFigure*> figures = CollectBands(page);
  // The parts of a refused band have not been changed yet, so they stay on the page as they were.
  std::erase_if(figures, [](const auto* band) { return !IsFigure(*band); });
  for (zwDocxFigure* const figure : figures) {
    for (zwDocxElementWriter* const part : figure->parts) {
      part->SetGroupTag(DocxGroupTag::Absolute, "it is a part of a figure");
      part->detached = true;
    }
  }
  // Both lists have the same elements, and the mark is taken off by the first.
  const auto is_taken = [](const zwDocxElementWriter* element) { return element->detached; };
  // The mark is read here but not taken off, so this must come before the two calls below, which
  // still need it.
  std::erase_if(page.elements.Edit(), is_taken);
  page.paragraphs.RemoveDetached();
  page.groups.RemoveDetached();
  for (zwDocxFigure* const figure : figures) {
    figure->SetGroupTag(DocxGroupTag::Flow, "it is a drawing with its words");
    // Figures are added after the removal, so the list never holds a figure together with its
    // parts.
    page.elements.Add(figure);
  }
  return figures;
}
