// Writes a page whose placements are settled: the sections with their columns, the white space
// between what flows as space before paragraphs, and the rest as frames and anchored shapes. It
// keeps count of how far down a reader has come, so that small errors don't add up.
#pragma once

#include <functional>
#include <vector>

#include "export/docx/layout/page_layout.h"
#include "export/docx/text/paragraph_output.h"

class zwDocxPageOutput {
 public:
  zwDocxPageOutput(zwDocxPageLayout& page, zwDocxWriter& out);

  // What comes next begins a page within the section that is open.
  void BreakPage() { paragraphs_.breaks_page = true; }
  // All but the properties of the last section. Answers whether that one starts the sheet.
  bool WriteBody(bool starts_sheet);
  void WriteLastSection(bool starts_sheet, bool ends_document);
  void WriteAbsoluteElements(DocxGroupTag tag);

 private:
  void FindCoveredSpans();
  bool DisplacesText(const zwDocxElementWriter& element) const;
  // Past the frames on the way. Answers what is left for the next paragraph's space before.
  int AdvanceTo(int y);
  void WriteSpacer(int height);
  void EndSection(const zwDocxSectionWriter& section);
  void WriteColumns(const zwDocxSectionWriter& section);
  void WriteColumn(const zwDocxSectionColumn& column, const DocxBox& area, bool continues);
  void WriteFlowParagraph(zwDocxParagraph& paragraph, const DocxBox& area);
  void WriteFlowTable(const DocxTable& table, const DocxBox& area);
  int GetHeightOfDrawing(int bottom) const;
  void WriteFigure(const zwDocxFigure& figure, const DocxBox& area, int bottom);
  void WriteFlowGroup(const zwDocxShapesGroupWriter& group, const DocxBox& area, int bottom);
  void WriteColumnBreak();
  void WriteHolderOfFrames();
  void WriteElementsBeforeText();
  bool IsBeforeText(const zwDocxElementWriter& element) const;
  void WritePlacedElements(const std::function<bool(const zwDocxElementWriter&)>& test);
  // Leaves the paragraph open when the next group may share it.
  void WriteAbsoluteGroup(const zwDocxShapesGroupWriter& group);
  bool IsFramed(const zwDocxShapesGroupWriter& group) const;

  zwDocxPageLayout& page_;
  zwDocxWriter& out_;
  zwDocxParagraphOutput paragraphs_;
  bool starts_sheet_ = false;
  int end_of_text_ = 0;  // unless the page begins with a break
  int y_ = 0;
  int line_height_ = 240;  // of empty paragraphs
  // Below a frame and at the top of a column, readers don't give a paragraph the space before it.
  bool needs_line_ = false;
  zwDocxElementList<zwDocxParagraph> flowing_;
  std::vector<DocxBox> covered_;  // by frames that the text goes around, from the top
  std::size_t next_covered_ = 0;
};
