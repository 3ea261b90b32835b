// The markup of paragraphs: in the flow, as frames on the page, as turned text boxes, as drop
// capitals, and the empty ones that stand for white space.
#pragma once

#include "export/docx/package/docx_writer.h"
#include "export/docx/text/paragraph_setting.h"

class DocxPackage;

class zwDocxParagraphOutput {
 public:
  zwDocxParagraphOutput(zwDocxWriter& out, DocxPackage& package) : out_(out), package_(package) {}

  // Indents and tab stops count from the edges of the column. The paragraph stays open until
  // EndParagraph, so that the next column can go on with it.
  void WriteFlowing(const zwDocxParagraphSetting& setting, const DocxBox& column, int space_before,
                    int space_after = 0);
  void WriteContinuation(const zwDocxParagraphSetting& setting);
  // After the last word of a column.
  void WriteBlankBefore(const zwDocxParagraph& next);
  void EndParagraph();
  void WriteDropCap(zwDocxParagraph& letter, const zwDocxParagraph& body);
  // At its place on the page: as a frame, or as a text box where a frame would hide what is there.
  // One that doesn't displace text lies over the flow. A paragraph may stay open after boxes.
  void WritePlaced(const zwDocxParagraphSetting& setting, bool displaces_text);

  // Opens a paragraph in the flow, on which drawings hang, as far as its runs.
  void OpenLineOfDrawing(int height);
  // The words of a figure that hangs on the open paragraph. The origin is that paragraph's place.
  void WriteLabel(const zwDocxParagraphSetting& setting, qvPoint origin);
  // Of a picture that hangs on the open paragraph. The origin is that paragraph's place.
  void WriteCaption(const zwDocxShapeWriter& picture, qvPoint origin);

  // An empty paragraph, as high as a line where there is room. Answers the height that was written.
  int WriteVerticalSpace(int height, int line_height);
  // Opens a paragraph of this height and its properties, which the caller closes.
  void OpenEmptyParagraph(int height);
  // Opens one that is a twip high, on which the things that stand at their place hang.
  void OpenHolder(const char* comment = nullptr);
  int GetHolderCount() const { return holders_; }
  void WriteSpacing(int line, int before = 0, bool is_exact = true, int after = 0);

  bool breaks_page = false;  // before the next paragraph that flows

 private:
  void WritePageBreak();
  void OpenProperties(const zwDocxParagraph& paragraph);
  void WriteTabs(const zwDocxParagraphSetting& setting, const DocxBox& area);
  void WriteIndents(const zwDocxParagraphSetting& setting, const DocxBox& area);
  void WriteJustification(DocxAlignment alignment, bool is_from_right = false);
  void WriteOutlineLevel(const zwDocxParagraph& paragraph);
  void WriteFrame(const DocxBox& frame, bool displaces_text);
  void WriteTurned(const zwDocxParagraphSetting& setting, const qvPoint* origin);
  // Ends the properties of the open paragraph.
  void WriteTextWithin(const DocxBox& frame, const zwDocxParagraphSetting& setting);
  void OpenBoxOnPage(const DocxBox& box, std::string_view flow = {});
  void OpenPlacedBox(const DocxBox& box, std::string_view anchor, std::string_view flow);
  void OpenTextBox(std::string_view style, std::string_view flow = {});
  void CloseTextBox(std::string_view wrap = {}, std::string_view text_side = {});
  void WriteRuns(const zwDocxParagraphSetting& setting);

  zwDocxWriter& out_;
  DocxPackage& package_;
  const zwDocxParagraph* open_ = nullptr;
  int holders_ = 0;  // opened so far
};
