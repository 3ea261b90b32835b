#include "export/docx/groups/ruled_table.h"

#include <algorithm>
#include <map>

#include "export/docx/package/docx_writer.h"
#include "export/docx/text/paragraph_output.h"
#include "export/docx/text/paragraph_setting.h"

namespace {

void WriteWidth(zwDocxWriter& out, std::string_view name, int width) {
  out.WriteEmptyElement(name, {{"w:w", width}, {"w:type", "dxa"}});
}

constexpr std::string_view kSides[] = {"w:top", "w:left", "w:bottom", "w:right"};

void WriteRule(zwDocxWriter& out, std::string_view side, const DocxTableRule& rule) {
  constexpr int eighths_of_a_point = 8;
  if (rule.width == 0) return out.WriteEmptyElement(side, {{"w:val", "nil"}});
  out.WriteEmptyElement(side, {{"w:val", "single"},
                               {"w:sz", rule.width * eighths_of_a_point / 20},
                               {"w:space", 0},
                               {"w:color", zwDocxRunColor(rule.color)}});
}

// Of most sides of its cells.
DocxTableRule GetUsualRule(const DocxTable& table) {
  std::map<DocxTableRule, int> counts;
  for (const DocxTableRow& row : table.rows) {
    for (const DocxTableCell& cell : row) {
      for (const DocxTableRule& rule : cell.rules)
        counts[rule] += rule.width > 0;
    }
  }
  return std::ranges::max_element(counts, {}, [](const auto& rule) { return rule.second; })->first;
}

void WriteTableProperties(zwDocxWriter& out, const DocxTable& table, const DocxTableRule& rule,
                          int text_left) {
  out.WriteStartTag("w:tblPr");
  // Hebrew and Arabic words would change the order of the columns.
  out.WriteValue("w:bidiVisual", 0);
  WriteWidth(out, "w:tblW", table.bounds.Width());
  WriteWidth(out, "w:tblInd", table.bounds.left - text_left);
  out.WriteStartTag("w:tblBorders");
  for (const std::string_view side : kSides)
    WriteRule(out, side, rule);
  WriteRule(out, "w:insideH", rule);
  WriteRule(out, "w:insideV", rule);
  out.WriteEndTag("w:tblBorders");
  out.WriteEmptyElement("w:tblLayout", {{"w:type", "fixed"}});
  // The paragraphs keep their own distance: some readers add that of cells to the height of rows.
  out.WriteStartTag("w:tblCellMar");
  WriteWidth(out, "w:left", 0);
  WriteWidth(out, "w:right", 0);
  out.WriteEndTag("w:tblCellMar");
  out.WriteEndTag("w:tblPr");
  out.WriteStartTag("w:tblGrid");
  for (std::size_t i = 1; i < table.column_edges.size(); ++i)
    out.WriteEmptyElement("w:gridCol",
                          {{"w:w", table.column_edges[i] - table.column_edges[i - 1]}});
  out.WriteEndTag("w:tblGrid");
}

// Up to the rules there is more room than the words had, for faces that are a little wider.
void FitIntoCell(zwDocxParagraphSetting& setting, const DocxTableCell& cell, int spare,
                 bool is_justified) {
  const DocxBox& text = setting.paragraph.bounds;
  const int slack = 2 * setting.paragraph.averageSpaceWidth;
  const bool is_at_left = cell.alignment <= DocxAlignment::Left;
  const bool is_at_right = cell.alignment == DocxAlignment::Right;
  if (!is_justified)
    setting.paragraph.alignment = is_at_left ? DocxAlignment::Left : cell.alignment;
  // Two lines say little, but a label that the second one hangs behind is sure.
  const bool is_short = text.Height() < 2 * setting.line_pitch;
  if (!is_at_left || (is_short && !setting.paragraph.HangsBehindLabel()))
    setting.first_line_indent = 0;
  setting.left = is_at_left ? text.left + std::max(-setting.first_line_indent, 0)
                            : std::min(cell.box.left + spare, text.left - slack);
  constexpr int play = 40;  // for lines that fill the width
  setting.right = is_justified  ? text.right + play
                  : is_at_right ? text.right
                                : std::max(cell.box.right - spare, text.right + slack);
}

// `soffice` takes no room before the first line of turned text, so this is how far it stands from
// the side where its lines begin.
std::string_view GetTurnedPlace(const DocxTableCell& cell) {
  DocxBox text;
  for (const zwDocxParagraph* const paragraph : cell.paragraphs)
    text = text.United(cell.GetLevel(paragraph->bounds));
  const int before = text.top, after = cell.GetLevel(cell.box).bottom - text.bottom;
  return before > 2 * after ? "bottom" : after > 2 * before ? "top" : "center";
}

void WriteCellProperties(zwDocxWriter& out, const DocxTableCell& cell, const DocxTableRule& usual) {
  out.WriteStartTag("w:tcPr");
  WriteWidth(out, "w:tcW", cell.box.Width());
  if (cell.columns > 1) out.WriteValue("w:gridSpan", cell.columns);
  if (cell.goes_on || cell.is_begun)
    out.WriteValue("w:vMerge", cell.is_begun ? "continue" : "restart");
  if (std::ranges::any_of(cell.rules, [&](const auto& rule) { return rule != usual; })) {
    out.WriteStartTag("w:tcBorders");
    for (std::size_t side = 0; side < cell.rules.size(); ++side)
      WriteRule(out, kSides[side], cell.rules[side]);
    out.WriteEndTag("w:tcBorders");
  }
  if (cell.fill != qvNoColor)
    out.WriteEmptyElement("w:shd", {{"w:val", "clear"}, {"w:fill", zwDocxRunColor(cell.fill)}});
  if (cell.rotation != 0) {
    out.WriteValue("w:textDirection", cell.rotation > 0 ? "btLr" : "tbRl");
    out.WriteValue("w:vAlign", GetTurnedPlace(cell));
  }
  out.WriteEndTag("w:tcPr");
}

// Each line is a paragraph, as wide as the cell is high.
void WriteTurnedText(zwDocxParagraphOutput& paragraphs, const DocxTableCell& cell) {
  constexpr int tolerance = 40;
  const DocxBox area = cell.GetLevel(cell.box);
  int middle = 0;  // of the line before
  int room = cell.box.Width();
  int lines_left = static_cast<int>(cell.paragraphs.size());
  for (zwDocxParagraph* const paragraph : cell.paragraphs) {
    const DocxBox text = cell.GetLevel(paragraph->bounds);
    const int step = middle == 0 ? text.Height() : text.CenterY() - middle;
    middle = text.CenterY();
    zwDocxParagraphSetting setting(*paragraph);
    const int slack = 2 * setting.paragraph.averageSpaceWidth;
    const int before = text.left, after = cell.box.Height() - text.right;
    const bool is_centred = zwDocxIsNear(before, after, tolerance);
    const bool is_at_end = !is_centred && after < before;
    setting.paragraph.alignment = is_centred  ? DocxAlignment::Center
                                  : is_at_end ? DocxAlignment::Right
                                              : DocxAlignment::Left;
    setting.first_line_indent = 0;
    setting.left = is_centred || is_at_end ? std::min(area.left, text.left - slack) : text.left;
    setting.right = is_at_end ? text.right : std::max(area.right, text.right + slack);
    // Readers cut off lines that the cell has no room for.
    setting.line_pitch =
        std::min(std::clamp(step, text.Height() / 2, 2 * text.Height()), room / lines_left--);
    room -= setting.line_pitch;
    paragraphs.WriteFlowing(setting, area, 0);
    paragraphs.EndParagraph();
  }
}

void WriteCell(zwDocxWriter& out, zwDocxParagraphOutput& paragraphs, const DocxTableCell& cell,
               const DocxTable& table, const DocxTableRule& usual, int upper_rule) {
  out.WriteStartTag("w:tc");
  WriteCellProperties(out, cell, usual);
  if (cell.rotation != 0) {
    WriteTurnedText(paragraphs, cell);
    return out.WriteEndTag("w:tc");
  }
  // A row that grows by a little, and all others with it, may cost a page.
  const int lowest = cell.box.top + cell.GetInnerHeight(upper_rule) - table.space_below;
  int y = cell.box.top;
  for (zwDocxParagraph* const paragraph : cell.paragraphs) {
    // A box around prose is no narrow cell, in which lines are flush by chance and need all room.
    const bool is_box = table.column_edges.size() == 2;
    const bool is_justified = is_box && paragraph->alignment == DocxAlignment::Justified;
    zwDocxParagraphSetting setting(*paragraph);
    FitIntoCell(setting, cell, is_box ? table.padding : table.padding / 3, is_justified);
    const int room = lowest - y;
    if (setting.GetHeight() > room)
      setting.line_pitch = std::max(room / setting.line_count, setting.line_pitch * 3 / 4);
    const int space_before =
        std::max(std::min(setting.GetTop() - y, room - setting.GetHeight()), 0);
    const bool is_last = paragraph == cell.paragraphs.back();
    paragraphs.WriteFlowing(setting, cell.box, space_before, is_last ? table.space_below : 0);
    paragraphs.EndParagraph();
    y += space_before + setting.GetHeight();
  }
  if (cell.paragraphs.empty()) {
    paragraphs.OpenEmptyParagraph(std::clamp(lowest - y, 1, 240));
    out.CloseElement(DocxElement::ParagraphProperties);
    out.CloseElement(DocxElement::Paragraph);
  }
  out.WriteEndTag("w:tc");
}

int GetRuleWidth(const DocxTableRow& row, DocxTableSide side) {
  int width = 0;
  for (const DocxTableCell& cell : row)
    width = std::max(width, cell.At(side).width);
  return width;
}

void WriteRow(zwDocxWriter& out, zwDocxParagraphOutput& paragraphs, const DocxTableRow& row,
              const DocxTable& table, const DocxTableRule& usual) {
  // Some cell ends where the row does.
  const auto height = [](const DocxTableCell& cell) { return cell.box.Height(); };
  // Readers put the thickest upper rule above all cells, and add it to the least height.
  const int upper_rule = GetRuleWidth(row, DocxTableSide::Top);
  const int least_height = height(std::ranges::min(row, {}, height)) - upper_rule;
  out.WriteStartTag("w:tr");
  out.WriteStartTag("w:trPr");
  out.WriteEmptyElement("w:trHeight",
                        {{"w:val", std::max(least_height, 1)}, {"w:hRule", "atLeast"}});
  out.WriteEndTag("w:trPr");
  for (const DocxTableCell& cell : row)
    WriteCell(out, paragraphs, cell, table, usual, upper_rule);
  out.WriteEndTag("w:tr");
}

}  // namespace

void DocxTable::Write(zwDocxWriter& out, zwDocxParagraphOutput& paragraphs, int text_left) const {
  const DocxTableRule usual = GetUsualRule(*this);
  paragraphs.EndParagraph();
  out.WriteStartTag("w:tbl");
  WriteTableProperties(out, *this, usual, text_left);
  // Readers add the rule at the foot of a table to the height of its rows, which may cost a page.
  // So each row is lower by its share: a single one would lose the room that its words need.
  int foot = GetRuleWidth(rows.back(), DocxTableSide::Bottom);
  int rows_left = static_cast<int>(rows.size());
  for (DocxTableRow row : rows) {
    const int share = foot / rows_left--;
    foot -= share;
    for (DocxTableCell& cell : row)
      cell.box.top += share;
    WriteRow(out, paragraphs, row, *this, usual);
  }
  out.WriteEndTag("w:tbl");
}
