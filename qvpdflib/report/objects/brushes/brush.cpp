/*
 * Holds the plain fill, writes it to records and reads it back, and places document patterns for
 * the brushes derived from it. Save and Load must keep the same order of fields.
 */
#include "report/objects/brushes/brush.h"

#include <cmath>

#include "colorspace/shadings/pattern.h"
#include "dc/pdf/pdf_dc.h"
#include "report/model/records/record.h"

namespace {

// Closer than a page can show: what went to twips and back is the same place.
bool IsSamePlace(const qvMatrix& a, const qvMatrix& b) {
  // Scale and turn are compared more closely than the shift, since their errors grow with the
  // coordinates they multiply.
  const auto near = [](double x, double y, double reach) { return std::fabs(x - y) <= reach; };
  return near(a.a, b.a, 1e-6) && near(a.b, b.b, 1e-6) && near(a.c, b.c, 1e-6) &&
         near(a.d, b.d, 1e-6) && near(a.e, b.e, 1e-3) && near(a.f, b.f, 1e-3);
}

}  // namespace

bool qvBrush::SetKind(FillStyle style) {
  if (style < FillStyle::None || style > FillStyle::Image) return false;
  style_ = style;
  return true;
}

void qvBrush::Init() {
  style_ = FillStyle::None;
  hatch_ = HatchStyle::None;
  color_ = qvNoColor;
  opacity_ = 1;
  qvObject::Init();
}

void qvBrush::Save(qvRecordWriter& writer) {
  qvObject::Save(writer);
  writer.Write(GetStoredStyle());
  writer.Write(hatch_);
  // GetColor is virtual, so a derived brush can store a colour that stands for its whole fill.
  writer.Write(GetColor());
  writer.Write(opacity_);
}

bool qvBrush::Load(qvRecordReader& reader) {
  // Read into a local first, so that SetKind can refuse a number that is no style.
  FillStyle style{};
  return qvObject::Load(reader) && reader.Read(style) && reader.Read(hatch_) &&
         reader.Read(color_) && reader.Read(opacity_) && SetKind(style);
}

void qvBrush::UsePattern(qvPdfDC& dc, qvPDFPattern& pattern, const qvMatrix& base) {
  const qvMatrix m = pattern.GetMatrix().Then(base).Then(dc.GetPatternMatrix());
  if (IsSamePlace(m, pattern.GetMatrix())) return dc.UsePattern(qvRef<qvPDFPattern>(&pattern));
  // The pattern belongs to the document and may be used elsewhere, so a copy gets the new matrix.
  auto placed = qvMakeRef<qvPDFPattern>();
  if (!placed->CopyFrom(pattern)) return;
  placed->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
  dc.UsePattern(std::move(placed));
}
