// Walks a processed flow layout in reading order and tells a subclass what it meets: in each
// section the floating elements, then column by column. A renderer serves one page.
//
// What a subclass doesn't override writes a trace, where there is a stream for one, and else does
// nothing.
#pragma once

#include <string_view>

#include "export/flow/layout/layout_manager.h"

class qvIOBasic;
class qvText;
class TableLayout;

class qvLayoutRenderer {
 public:
  explicit qvLayoutRenderer(const qvLayoutManager& layout, qvIOBasic* trace = nullptr)
      : layout_(layout), trace_(trace) {}
  virtual ~qvLayoutRenderer() = default;

  // In this order.
  virtual void StartPage();
  void Render();
  virtual void EndPage();

  // ---- For the composites ----
  void RenderLine(const LineLayout& line);
  void RenderElement(const qvLayoutElement& element);
  // The layout inside of the current element; the walk then goes on where it was.
  void RenderNested(const qvLayoutManager& layout);
  virtual void WriteTable(const TableLayout& /*table*/) {}

 protected:
  virtual void StartSection(const SectionLayout& section);
  virtual void EndSection(const SectionLayout& section);
  virtual void StartColumn(const ColumnLayout& column);
  virtual void EndColumn(const ColumnLayout& column);
  // Around each element of a column, and each floating one.
  virtual void StartElement(const qvLayoutElement& element);
  virtual void EndElement(const qvLayoutElement& element);
  // For a floating element, after its start. Top and bottom count from the top of the section.
  virtual void WritePosition(const qvLayoutElement& element, const qvRect& rect);
  virtual void StartLine(const LineLayout& line);
  // The position counts from the origin of the line, or is LineLayout::continues.
  virtual void WriteTabbedText(qvText& text, std::int32_t tab_position);
  virtual void EndLine(const LineLayout& line);
  // A text that is an element by itself; also one of a single line that no line has taken.
  virtual void WriteParagraph(qvText& text);
  virtual void WritePicture(qvPDFObject& picture);

  // ---- Where the walk is ----
  const qvLayoutManager& GetLayout() const { return layout_; }
  const SectionLayout* GetSection() const { return place_.section; }
  // These two are null for a floating element.
  const ColumnLayout* GetColumn() const { return place_.column; }
  const ColumnLayout::Entry* GetEntry() const { return place_.entry; }
  bool IsLastColumn() const;

 private:
  struct Place {
    const SectionLayout* section = nullptr;
    const ColumnLayout* column = nullptr;
    const ColumnLayout::Entry* entry = nullptr;
    // How far down the page the output has come: at first the top margin, then the top of a
    // section or the bottom of a line.
    std::int32_t position = 0;
  };

  void RenderSection(const SectionLayout& section);
  void RenderObject(qvPDFObject& object);
  void WriteTrace(std::string_view text);
  void WriteText(const qvText& text);

  const qvLayoutManager& layout_;
  qvIOBasic* trace_;
  Place place_;
};
