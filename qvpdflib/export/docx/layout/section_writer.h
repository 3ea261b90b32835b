// A band of a page in which the text has the same columns, and its w:sectPr. A page's own section
// has no columns: it holds the paper and the margins, which all sections of the page share.
#pragma once

#include <vector>

#include "export/docx/model/element_writer.h"

class zwDocxWriter;

class zwDocxSectionWriter : public zwDocxElementWriter {
 public:
  static constexpr int longest_side = 31680;  // of paper that readers take

  explicit zwDocxSectionWriter(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::Section, &layout) {}

  // ---- Of the page's own section ----
  int pageWidth = 12240;
  int pageHeight = 15840;
  bool landscape = false;
  DocxBox contentBox;  // within the margins
  // The right edges that reach farthest within it.
  int rightmostParagraph = 0;
  int rightmostShapes = 0;

  // A width of 0 means the default paper; sides that readers don't take are cut.
  void SetPageSize(int width, int height, bool is_landscape);
  int GetContentLeft() const { return contentBox.left == DocxBox::unset ? 0 : contentBox.left; }
  int GetContentTop() const { return contentBox.top == DocxBox::unset ? 0 : contentBox.top; }
  int GetContentRight() const { return contentBox.right == 0 ? pageWidth : contentBox.right; }
  int GetContentBottom() const { return contentBox.bottom == 0 ? pageHeight : contentBox.bottom; }
  // Whether a box lies at the height of the content, and ends left of the paper's edge.
  bool IsLevelWithContent(const DocxBox& box) const;

  // ---- Of a band ----
  std::vector<zwDocxSectionColumn*> columns;  // from the left

  bool CanAdoptColumn(const zwDocxSectionColumn& column) const;
  // Beside the others, or its elements below those of one of them.
  void AddColumn(zwDocxSectionColumn& column, zwDocxSectionColumn* above);
  // Where a reader puts the columns, equally wide if their text allows that. Only left and right
  // are set; without any column there is one area.
  std::vector<DocxBox> GetColumnAreas() const;

  // `starts_page` for the first section of a page that begins on a new sheet.
  void WriteSectionProperties(zwDocxWriter& out, bool starts_page) const;

 private:
  int GetColumnSpacing() const;
  std::vector<DocxBox> GetEqualAreas() const;
  bool HasEqualColumns() const;
  void WriteColumns(zwDocxWriter& out) const;
  void WritePageMargins(zwDocxWriter& out) const;
};
