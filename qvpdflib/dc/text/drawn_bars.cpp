/*
 * Tells whether a text is set in a font whose glyphs are bars. For a Type 3 font the glyph
 * procedures are run on FigureOfProcedure, a device that paints nothing but gathers what it is
 * told into a path, and qvIsFontOfBars judges the figures. The answer is kept for each such font,
 * so its procedures run for one judgement only; other fonts are left to programs_.
 */
#include "dc/text/drawn_bars.h"

#include <algorithm>
#include <span>
#include <vector>

#include "dc/device.h"
#include "fonts/font.h"

namespace {

// The size at which figures are read. The judgement is given the same number, so the two must stay
// equal.
constexpr float kEm = 2000;

// The figure that a glyph's procedure paints: its paths, its lines, and the columns of its picture.
class FigureOfProcedure : public qvDC {
 public:
  explicit FigureOfProcedure(IqvDrawingOwner* owner) { SetOwner(owner); }

  qvPathRef Read(const qvPDFFont& font, std::uint32_t code) {
    // A font with an apparent em of 1000 is enlarged twice.
    const double em = kEm / font.GetApparentEm();
    const IqvLineFont::Code letter{.code = code};
    const qvPointF place;
    font.LayoutGlyphRun(*this, qvMatrix::Scale(em, em), {&letter, 1}, {&place, 1});
    return figure_.Finish();
  }

  void DrawPath(const qvPathRef& path, FillRule /*rule*/) override {
    if (State().fill.IsVisible()) figure_.Append(*path);
    if (!State().pen.IsVisible()) return;
    for (const qvPath::Polygon& line : path->Flattened(1))
      AddLine(line.points);
  }

  void DrawImage(const qvDrawnImage& image) override {
    if (image.rows && image.stencil && image.rows->GetFormat() == qvPictureRows::Format::Bits)
      AddColumns(*image.rows, image.placement);
  }

  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override {
    // A glyph may show text in its own font, which would otherwise run without end.
    if (is_running_) return;
    is_running_ = true;
    RunGlyphProcedure(content, resources, glyph_to_page);
    is_running_ = false;
  }

 private:
  void AddLine(std::span<const qvPointF> points) {
    const float half = State().pen.GetWidth() / 2;
    // An upright line is a bar as wide as the pen: at x = 100 with a width of 30 it reaches from
    // 85 to 115.
    if (points.size() == 2 && points[0].x == points[1].x) {
      const auto [top, bottom] = std::minmax(points[0].y, points[1].y);
      figure_.AddRectangle({points[0].x - half, top, points[0].x + half, bottom});
    } else if (!points.empty()) {
      AddOther(points[0]);
    }
  }

  // What is no bar, whatever its form.
  void AddOther(qvPointF at) {
    // A triangle can't pass for an upright bar, so the figure shows that something else was
    // painted.
    figure_.MoveTo(at);
    figure_.LineTo({at.x + 100, at.y});
    figure_.LineTo({at.x, at.y + 100});
    figure_.Close();
  }

  // A picture of bars has the same row from its top to its end.
  void AddColumns(qvPictureRows& rows, const qvMatrix& placement) {
    std::vector<std::uint8_t> first(rows.RowBytes()), row(rows.RowBytes());
    // A row that can't be read counts as different, so a broken picture is no bar.
    bool is_same = rows.Rewind() && rows.ReadRow(first);
    for (int y = 1; y < rows.Height() && is_same; ++y)
      is_same = rows.ReadRow(row) && row == first;
    if (!is_same) return AddOther(placement.Apply({0, 0}));
    const auto is_painted = [&](int x) {
      // A bit of 0 is painted, the highest bit being leftmost: 00111111 paints pixels 0 and 1. The
      // width is checked first, which also keeps the search from reading past the row.
      return x < rows.Width() && !(first[static_cast<std::size_t>(x / 8)] >> (7 - x % 8) & 1);
    };
    const float width = static_cast<float>(rows.Width());
    // With that byte as a row of 8, the bar reaches from 0 to 2/8 of the width. The search goes on
    // at pixel 3, as pixel 2 is known to be blank.
    for (int left = 0, right = 0; left < rows.Width(); left = right + 1) {
      for (right = left; is_painted(right);)
        ++right;
      if (right > left)
        figure_.AddRectangle(placement.BoundsOf(
            {static_cast<float>(left) / width, 0, static_cast<float>(right) / width, 1}));
    }
  }

  qvPathBuilder figure_;
  bool is_running_ = false;
};

bool AreProceduresBars(const qvPDFFont& font, IqvDrawingOwner* owner) {
  constexpr int codes = 256;
  FigureOfProcedure reader(owner);
  return qvIsFontOfBars(
      codes, kEm, [&](int code) { return reader.Read(font, static_cast<std::uint32_t>(code)); });
}

}  // namespace

bool qvDrawnBars::Has(const qvContentText& text, IqvDrawingOwner* owner) {
  const qvPDFFont& font = text.font.GetRoot();
  if (font.GetKind() != FontKind::Type3) return programs_.Show(text.font, text.codes);
  // Not remembered, so a later call with an owner can still judge the font.
  if (!owner) return false;
  const auto [place, is_new] = procedures_.try_emplace(&font);
  if (is_new)
    place->second = {qvRef(const_cast<qvPDFFont*>(&font)), AreProceduresBars(font, owner)};
  return place->second.has_bars;
}
