// One path or picture of a page. It keeps its outline in a square of 1000 that stands for its box,
// answers what the layout asks about its look, and writes itself as VML (a picture also as
// DrawingML). The page layout owns it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "dc/drawing/fill.h"
#include "dc/drawing/pen.h"
#include "export/docx/model/element_writer.h"
#include "export/docx/package/docx_writer.h"

class zwDocxParagraph;
class zwDocxShapesGroupWriter;
struct DocxVmlPlacement;
struct qvKeptDrawing;
struct zwDocxGradientBrush;

enum class DocxShapeKind : std::uint8_t { Path, Line, Rectangle, Picture };

struct DocxPathPoint {
  enum class Code : std::uint8_t { Move, Line, Control, CurveEnd };
  std::int16_t x = 0;
  std::int16_t y = 0;
  Code code = Code::Move;
  bool closes = false;  // the figure ends here

  friend bool operator==(const DocxPathPoint&, const DocxPathPoint&) = default;
};

// What can be seen of a shape, wherever it stands. It outlives its page in headers and lists.
struct DocxShapeLook {
  DocxShapeKind shape_kind = DocxShapeKind::Path;
  std::vector<DocxPathPoint> points;
  qvPen pen = qvPen::None();
  FillStyle fill_style = FillStyle::None;
  HatchStyle hatch = HatchStyle::None;
  // With their opacity; qvNoColor for what isn't painted.
  COLORREF fill_color = qvNoColor;
  COLORREF line_color = qvNoColor;
  std::shared_ptr<const zwDocxGradientBrush> brush;

  // Of a picture: its media part, its size in twips, and how many drawings were rendered into it.
  DocxRelationship image;
  int image_width = 0;
  int image_height = 0;
  int rendered_count = 0;

  // Pictures with a tolerance (percent) by their sizes, without one by their part.
  bool IsSameGeometry(const DocxShapeLook& other, int tolerance) const;
};

class zwDocxShapeWriter : public zwDocxElementWriter, public DocxShapeLook {
 public:
  // A path, with the pen and the fill that it was drawn with.
  zwDocxShapeWriter(std::shared_ptr<const qvKeptDrawing> path, const qvMatrix& to_paper);
  // A picture that is a part of the package already.
  zwDocxShapeWriter(const qvRectF& box, DocxRelationship part);

  bool IsPicture() const { return shape_kind == DocxShapeKind::Picture; }

  // ---- What it looks like (shape_geometry.cpp) ----
  bool IsHorizontalRule(int least_width) const;
  bool IsVerticalRule(int least_height) const;
  bool IsRule() const { return IsHorizontalRule(10) || IsVerticalRule(10); }
  // A rectangle, or what is drawn like one; 0 = of any size.
  bool IsSmallRectangle(int most_width, int most_height) const;
  bool IsOpaqueBox() const;
  // It paints nothing that white paper doesn't show.
  bool IsPlainBox() const;
  // Whether its fill covers the place; whether one of its lines may run through the box. Without
  // one the fill covers all of the box or nothing. For paths.
  bool FillsAt(qvPoint place) const;
  bool HasLineIn(const DocxBox& box) const;
  // A rule becomes a line as thick as its box, in the colour that painted it.
  void ConvertRuleToLine();
  // Of its fill, or else of its pen.
  COLORREF PaintColor() const { return fill_color != qvNoColor ? fill_color : line_color; }

  // ---- Writing; each makes a w:r in the open paragraph ----
  // Absolute: the place is on the page. Otherwise it is relative to the paragraph, and the wrap
  // writer says how text flows around the shape.
  void WriteAnchored(zwDocxWriter& out, bool absolute, qvPoint place) const;
  // How a text box that belongs to it stands by the same paragraph.
  DocxVmlPlacement PlaceTextBox(const DocxBox& box) const;
  // A picture as DrawingML, at its place on the page.
  void WriteDrawingMLAnchor(zwDocxWriter& out) const;

  std::shared_ptr<const qvKeptDrawing> drawing;  // of a path
  zwDocxShapesGroupWriter* group = nullptr;      // the one that holds it
  zwDocxParagraph* caption = nullptr;            // that stays below a picture
  bool behind_text = false;
  bool is_bullet = false;  // it stands before a line like that of a list
  bool is_merged = false;  // from several rules
  bool is_watermark = false;

 private:
  bool HasBoxPoints() const;
  // On the page, as straight lines from point to point.
  std::vector<std::pair<qvPoint, qvPoint>> GetEdges() const;
};

// Is there a shape of some size, and is each of those such a rule?
bool zwDocxAreAllHorizontalRules(std::span<zwDocxShapeWriter* const> shapes);
bool zwDocxAreAllVerticalRules(std::span<zwDocxShapeWriter* const> shapes);
