/*
 * Arranges the columns of a band of the page and writes them, with paper and margins, as section
 * properties. AddColumn keeps the columns sorted by left edge, and spacing, areas and markup are
 * all worked out from their bounds when asked for. Paper and margins come from the layout's
 * page_section, not from the band, so that one must have its size and content box before areas are
 * computed or markup is written.
 */
#include "export/docx/layout/section_writer.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"

void zwDocxSectionWriter::SetPageSize(int width, int height, bool is_landscape) {
  constexpr int shortest = 144;
  // Returns before anything is set, so the former size and orientation stay together. Otherwise
  // 100 by 40000 becomes 144 by 31680.
  if (width <= 0 || height <= 0) return;
  pageWidth = std::clamp(width, shortest, longest_side);
  pageHeight = std::clamp(height, shortest, longest_side);
  landscape = is_landscape;
}

bool zwDocxSectionWriter::IsLevelWithContent(const DocxBox& box) const {
  return box.top >= GetContentTop() && box.bottom <= GetContentBottom() && box.right < pageWidth;
}

// ---- Columns ---------------------------------------------------------------------------

bool zwDocxSectionWriter::CanAdoptColumn(const zwDocxSectionColumn& column) const {
  // A spanning column can't share a band with others, so neither the new one nor one already here
  // may span.
  return !column.SpansColumns() && column.bounds.bottom > bounds.top &&
         std::ranges::none_of(columns, [](auto* own) { return own->SpansColumns(); });
}

void zwDocxSectionWriter::AddColumn(zwDocxSectionColumn& column, zwDocxSectionColumn* above) {
  ExtendBounds(column, Extend::WithinPage);
  column.SetGroupTagAll(DocxGroupTag::Flow, "it is in a column");
  // The elements get `above` as their parent, and the emptied role of `column` ends here: it gets
  // no section and isn't listed.
  if (above) {
    for (zwDocxElementWriter* element : column.elements)
      above->AddElement(*element);
    return;
  }
  column.section = this;
  const auto left_edge = [](const zwDocxSectionColumn* any) { return any->bounds.left; };
  // Goes behind columns with the same left edge. The loops below compare each column with its left
  // neighbour and rely on this order.
  columns.insert(std::ranges::upper_bound(columns, column.bounds.left, {}, left_edge), &column);
}

int zwDocxSectionWriter::GetColumnSpacing() const {
  if (columns.size() < 2) return 0;
  const zwDocxSectionWriter& page = layout->page_section;
  // Half of an equal share is the upper limit: 2340 for two columns in 9360. The narrowest gap
  // between neighbours lowers it, and overlapping columns bring it to 0.
  int spacing = (page.GetContentRight() - page.GetContentLeft()) / (2 * std::ssize(columns));
  for (std::size_t i = 1; i < columns.size(); ++i)
    spacing = std::min(spacing, columns[i]->bounds.left - columns[i - 1]->bounds.right);
  return std::max(spacing, 0);
}

std::vector<DocxBox> zwDocxSectionWriter::GetEqualAreas() const {
  const zwDocxSectionWriter& page = layout->page_section;
  const int spacing = GetColumnSpacing();
  // There is one gap fewer than columns, so one spacing is added before dividing. With content
  // from 1440 to 10800, two columns and a spacing of 720, the step is 5040 and the areas are 1440
  // to 5760 and 6480 to 10800.
  const int step = (page.GetContentRight() - page.GetContentLeft() + spacing) /
                   std::max(static_cast<int>(columns.size()), 1);
  std::vector<DocxBox> areas;
  for (int left = page.GetContentLeft(); areas.size() < std::max<std::size_t>(columns.size(), 1);
       left += step)
    areas.push_back({left, 0, left + step - spacing, 0});
  return areas;
}

// Readers hide words that lie beside their column.
bool zwDocxSectionWriter::HasEqualColumns() const {
  constexpr int tolerance = 100;
  const std::vector<DocxBox> areas = GetEqualAreas();
  // Checks only the edges that face another column; fewer than two columns always count as equal.
  for (std::size_t i = 1; i < columns.size(); ++i) {
    if (columns[i]->bounds.left < areas[i].left - tolerance ||
        columns[i - 1]->bounds.right > areas[i - 1].right + tolerance)
      return false;
  }
  return true;
}

std::vector<DocxBox> zwDocxSectionWriter::GetColumnAreas() const {
  std::vector<DocxBox> areas = GetEqualAreas();
  if (HasEqualColumns()) return areas;
  areas.back().right = layout->page_section.GetContentRight();
  for (std::size_t i = 1; i < columns.size(); ++i) {
    // Must come before the right edge is set, since clamp needs its lower bound not above its
    // upper one. In content from 1440 to 10800, text at 1500 to 4000 and 4500 to 10700 gives the
    // areas 1440 to 4000 and 4500 to 10800.
    areas[i].left = std::max(columns[i]->bounds.left, areas[i - 1].left + 1);
    areas[i - 1].right =
        std::clamp(columns[i - 1]->bounds.right, areas[i - 1].left + 1, areas[i].left);
  }
  return areas;
}

// ---- Markup ----------------------------------------------------------------------------

void zwDocxSectionWriter::WriteSectionProperties(zwDocxWriter& out, bool starts_page) const {
  const zwDocxSectionWriter& page = layout->page_section;
  // The schema fixes the order of the children, with references first, then type, size, margins,
  // columns and title page, so these calls can't be swapped.
  out.OpenElement(DocxElement::SectionProperties);
  layout->package.Zones().WriteReferences(out);
  out.WriteValue("w:type", starts_page ? "nextPage" : "continuous");
  out.WriteEmptyElement("w:pgSz", {{"w:w", page.pageWidth},
                                   {"w:h", page.pageHeight},
                                   {"w:orient", page.landscape ? "landscape" : "portrait"}});
  page.WritePageMargins(out);
  layout->count.WriteProperties(out, starts_page);
  WriteColumns(out);
  layout->package.Zones().WriteTitlePage(out);
  out.CloseElement(DocxElement::SectionProperties);
}

void zwDocxSectionWriter::WriteColumns(zwDocxWriter& out) const {
  const int count = static_cast<int>(columns.size());
  if (count < 2) return out.WriteEmptyElement("w:cols", {{"w:space", 0}, {"w:num", 1}});
  if (HasEqualColumns())
    return out.WriteEmptyElement(
        "w:cols", {{"w:equalWidth", 1}, {"w:num", count}, {"w:space", GetColumnSpacing()}});
  const std::vector<DocxBox> areas = GetColumnAreas();
  out.WriteStartTag("w:cols", {{"w:equalWidth", 0}, {"w:num", count}});
  for (std::size_t i = 0; i < areas.size(); ++i) {
    // The gap belongs to the column on its left, so the last one has none. Areas of 1440 to 4000
    // and 4500 to 10800 give widths of 2560 and 6300, with spaces of 500 and 0.
    const int space = i + 1 < areas.size() ? areas[i + 1].left - areas[i].right : 0;
    out.WriteEmptyElement("w:col", {{"w:w", areas[i].right - areas[i].left}, {"w:space", space}});
  }
  out.WriteEndTag("w:cols");
}

void zwDocxSectionWriter::WritePageMargins(zwDocxWriter& out) const {
  // A header that doesn't fit between its distance and the margin would push the text down.
  constexpr int zone_height = 120;
  const int top = GetContentTop(), bottom = pageHeight - GetContentBottom();
  // A margin of 1440 gives 720, where the half is the limit; 200 gives 80, and 120 or less gives
  // 0.
  const auto distance = [](int margin) { return std::clamp(margin - zone_height, 0, margin / 2); };
  out.WriteEmptyElement("w:pgMar", {{"w:top", top},
                                    {"w:bottom", bottom},
                                    {"w:left", GetContentLeft()},
                                    {"w:right", std::max(pageWidth - GetContentRight(), 0)},
                                    {"w:header", distance(top)},
                                    {"w:footer", distance(bottom)},
                                    {"w:gutter", 0}});
}
