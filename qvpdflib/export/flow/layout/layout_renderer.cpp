/*
 * Walks sections, columns and elements and calls the hooks around each; the default hooks write a
 * trace. The current section, column, entry and output position are kept in one place, which hooks
 * can read while they run. Composites call back into the renderer to draw their lines or an inner
 * layout. An inner layout saves that place and restores it, so the outer walk resumes unchanged.
 */
#include "export/flow/layout/layout_renderer.h"

#include <string>

#include "core/streams/stream.h"
#include "report/text/object/text.h"

void qvLayoutRenderer::Render() {
  RenderNested(layout_);
}

void qvLayoutRenderer::RenderNested(const qvLayoutManager& layout) {
  const Place outer = std::exchange(place_, {.position = layout.GetMargins().top});
  for (const SectionLayout& section : layout.GetSections()) {
    // The position is carried over from the section before while column and entry are cleared.
    // StartSection thus still sees where the output ended: after a line with its bottom at 1200, a
    // section at 1500 has 300 before it. Only RenderSection moves the position to the top of the
    // section.
    place_ = {.section = &section, .position = place_.position};
    StartSection(section);
    RenderSection(section);
    EndSection(section);
  }
  place_ = outer;
}

void qvLayoutRenderer::RenderSection(const SectionLayout& section) {
  place_.position = section.GetRect().top;
  // No column is set yet, and that is how RenderElement tells a floating element from one in a
  // column.
  for (const qvLayoutElement& element : section.GetFloatingElements())
    RenderElement(element);
  for (const ColumnLayout& column : section.GetColumns()) {
    place_.column = &column;
    StartColumn(column);
    for (const ColumnLayout::Entry& entry : column.GetEntries()) {
      place_.entry = &entry;
      RenderElement(entry.element);
    }
    // Cleared before the end is reported, so that EndColumn doesn't see the last entry as current.
    place_.entry = nullptr;
    EndColumn(column);
  }
  place_.column = nullptr;
}

void qvLayoutRenderer::RenderElement(const qvLayoutElement& element) {
  StartElement(element);
  if (!place_.column)
    WritePosition(element, element.GetRect().Offset(0, -place_.section->GetRect().top));
  if (const AdvElement* const composite = element.GetComposite()) {
    // The composite picks the call that suits it, such as RenderLine for each line of a group or
    // RenderNested for a panel.
    composite->Render(*this);
  } else {
    RenderObject(*element.GetObject());
  }
  EndElement(element);
}

// An object that is neither a text nor a picture is passed over without a call, though its element
// is still started and ended.
void qvLayoutRenderer::RenderObject(qvPDFObject& object) {
  if (auto* const text = dynamic_cast<qvText*>(&object)) WriteParagraph(*text);
  if (object.GetType() == qvObjectTypePicture) WritePicture(object);
}

// Texts are written with their tab positions; a picture goes the way of a basic element.
void qvLayoutRenderer::RenderLine(const LineLayout& line) {
  StartLine(line);
  for (const LineLayout::Piece& piece : line.GetPieces()) {
    if (auto* const text = dynamic_cast<qvText*>(piece.object.get())) {
      WriteTabbedText(*text, line.GetTabPosition(piece));
    } else {
      RenderObject(*piece.object);
    }
  }
  EndLine(line);
  // Moved on only after EndLine, so both hooks of a line can measure from the bottom of the output
  // before it.
  place_.position = line.GetTop() + line.GetHeight();
}

// Compares addresses, as place_ points into the section's own columns. False for a floating
// element.
bool qvLayoutRenderer::IsLastColumn() const {
  return place_.column && place_.column == &place_.section->GetColumns().back();
}

// ---- The trace ----

namespace {

std::string Traced(std::string_view name, std::int64_t number) {
  return std::string(name) + ' ' + std::to_string(number) + ' ';
}

}  // namespace

// Adds a line break of its own, so a text that ends in one leaves an empty line in the trace.
void qvLayoutRenderer::WriteTrace(std::string_view text) {
  if (!trace_) return;
  trace_->WriteCountedStringA(text);
  trace_->WriteCountedStringA("\n");
}

void qvLayoutRenderer::WriteText(const qvText& text) {
  if (!trace_) return;
  const qvString& plain = *text.GetText();
  // A text that isn't Unicode goes out as its bytes. The other kind is written wide together with
  // its line break, so one trace can hold both.
  if (!plain.IsUnicode()) return WriteTrace(plain.Bytes());
  trace_->WriteCountedStringW(plain.ToWide());
  trace_->WriteCountedStringW(u"\n");
}

void qvLayoutRenderer::StartPage() {
  WriteTrace("start page.\n");
}

void qvLayoutRenderer::EndPage() {
  WriteTrace("end page.\n");
}

void qvLayoutRenderer::StartSection(const SectionLayout& section) {
  const qvRect& rect = section.GetRect();
  WriteTrace("start section");
  WriteTrace(Traced("space before", rect.top - place_.position));
  WriteTrace(Traced("ncols", std::ssize(section.GetColumns())));
  WriteTrace(Traced("startpos", rect.top) + Traced("endpos", rect.bottom));
}

void qvLayoutRenderer::EndSection(const SectionLayout&) {
  WriteTrace("section end");
}

void qvLayoutRenderer::StartColumn(const ColumnLayout& column) {
  WriteTrace("column start");
  // Both edges count: a column from 100 to 1099 is 1000 wide.
  WriteTrace(Traced("width", column.GetRight() - column.GetLeft() + 1) +
             Traced("nElements", std::ssize(column.GetEntries())));
  WriteTrace(Traced("startpos", column.GetLeft()) + Traced("endpos", column.GetRight()));
}

void qvLayoutRenderer::EndColumn(const ColumnLayout&) {
  WriteTrace("column end");
}

void qvLayoutRenderer::StartElement(const qvLayoutElement& element) {
  WriteTrace(element.GetComposite() ? "Advanced element start" : "Basic element start");
  // A floating element has no entry, and so no space before it.
  if (place_.entry) WriteTrace(Traced("space before", place_.entry->space_before));
}

void qvLayoutRenderer::EndElement(const qvLayoutElement& element) {
  WriteTrace(element.GetComposite() ? "Advanced element end" : "Basic element end");
}

void qvLayoutRenderer::WritePosition(const qvLayoutElement&, const qvRect& rect) {
  WriteTrace("Positions with respect to section.");
  WriteTrace(Traced("Left:", rect.left) + Traced("Top", rect.top) + Traced("Right", rect.right) +
             "Bottom " + std::to_string(rect.bottom));
}

void qvLayoutRenderer::StartLine(const LineLayout& line) {
  WriteTrace("line start");
  // Measured from the last output to the bottom of this line: with the position at 1000, a top of
  // 1040 and a height of 240 give 280.
  WriteTrace(Traced("line spacing", line.GetTop() - place_.position + line.GetHeight()) + '\n');
}

void qvLayoutRenderer::WriteTabbedText(qvText& text, std::int32_t tab_position) {
  // A piece that continues the one before it shows as -1.
  WriteTrace(Traced("tab position", tab_position) + '\n');
  WriteText(text);
}

void qvLayoutRenderer::EndLine(const LineLayout&) {
  WriteTrace("line end");
}

void qvLayoutRenderer::WriteParagraph(qvText& text) {
  WriteTrace("paragraph contents");
  WriteText(text);
}

void qvLayoutRenderer::WritePicture(qvPDFObject&) {
  WriteTrace("picture contents");
}
