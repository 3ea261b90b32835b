// A table that is written as one, so that somebody can add rows to it and its cells grow with what
// is typed. It hangs on the group of its rules and flows in that one's place; the paragraphs of its
// cells stand in no list of the page.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "dc/drawing/fill.h"
#include "export/docx/model/element_list.h"
#include "export/docx/text/paragraph.h"

class zwDocxPageLayout;
class zwDocxParagraphOutput;
class zwDocxWriter;

struct DocxTableRule {
  int width = 0;  // 0 where there is none
  COLORREF color = 0;

  friend auto operator<=>(const DocxTableRule&, const DocxTableRule&) = default;
};

enum class DocxTableSide { Top, Left, Bottom, Right };

struct DocxTableCell {
  DocxBox box;            // between the middles of its rules, through all of its rows
  int columns = 1;        // that it spans
  bool goes_on = false;   // in the next row
  bool is_begun = false;  // by a cell of the row above, which has the words
  std::array<DocxTableRule, 4> rules;
  std::vector<zwDocxTextWriter*> words;
  int rotation = 0;  // of all its words: 90 where they run up, like the heads of narrow columns
  std::vector<zwDocxParagraph*> paragraphs;  // of the words, once it is sure that the table flows
  // What its words keep to; None while they fill the cell.
  DocxAlignment alignment = DocxAlignment::None;
  COLORREF fill = qvNoColor;

  DocxTableRule& At(DocxTableSide side) { return rules[static_cast<std::size_t>(side)]; }
  const DocxTableRule& At(DocxTableSide side) const {
    return rules[static_cast<std::size_t>(side)];
  }
  // Within the cell when that is turned so that its words are level.
  DocxBox GetLevel(const DocxBox& place) const;
  // Below a rule of this width. Readers differ by a little in what they add to it.
  int GetInnerHeight(int upper_rule) const {
    constexpr int spare = 2;
    return box.Height() - std::max(upper_rule, At(DocxTableSide::Bottom).width) - spare;
  }
};

using DocxTableRow = std::vector<DocxTableCell>;

struct DocxTable {
  DocxBox bounds;
  std::vector<int> column_edges;
  std::vector<DocxTableRow> rows;
  int padding = 0;                       // the usual room between a rule and the words
  int space_below = 0;                   // the least between the words and the rule below them
  std::vector<zwDocxParagraph*> former;  // that the words made before
  std::vector<zwDocxShapesGroupWriter*> rules;  // of its own that stood in other groups

  // Its rules at the left and right may lie in the margins.
  DocxBox GetTextArea() const {
    return {bounds.left + padding, bounds.top, bounds.right - padding, bounds.bottom};
  }
  void AddParagraphsTo(zwDocxElementList<zwDocxParagraph>& list) const;
  // Relative to the left edge of the text around it. Ends the open paragraph.
  void Write(zwDocxWriter& out, zwDocxParagraphOutput& paragraphs, int text_left) const;
};

// Whether it has become one, which is as good as text.
bool zwDocxIsRuledTable(const zwDocxElementWriter& element);
// Takes tables that have the width of the page for themselves out of it, before it is decided what
// flows. The others get their chance at the end, if all that stands in them flows. Answers whether
// there are any.
bool zwDocxFindTables(zwDocxPageLayout& page);
// Once the placements are settled. What stands in a table that can't flow returns to the page.
void zwDocxMakeTables(zwDocxPageLayout& page);
