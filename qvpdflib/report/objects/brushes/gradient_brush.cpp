/*
 * Fills with a gradient of its own, or with a shading or shading pattern from a document.
 * SetGradient, SetShading and SetPattern each choose a source. Shadings and patterns are painted
 * here, through from_page_, the inverse of base_; a gradient is handed out by GetGradient instead,
 * and PaintPixels and ApplyToPdfDC return false for it. Records carry all of these, and Load picks
 * the source by the resource it finds.
 */
#include "report/objects/brushes/gradient_brush.h"

#include <algorithm>
#include <cmath>

#include "dc/pdf/pdf_dc.h"
#include "report/model/records/record.h"
#include "report/objects/containers/packed_resource.h"

namespace {

using Stop = qvGradient::Stop;

COLORREF Mix(COLORREF from, COLORREF to, float part) {
  const auto mix = [part](COLORREF a, COLORREF b) {
    const auto start = static_cast<float>(a);
    return static_cast<COLORREF>(start + (static_cast<float>(b) - start) * part);
  };
  // A top byte of 0 means opaque, so it counts as 255 while mixing and is turned back afterwards.
  // Halfway from opaque to 55 gives 155.
  const auto alpha = [](COLORREF color) { return color >> 24 == 0 ? 255 : color >> 24; };
  COLORREF mixed = mix(alpha(from), alpha(to)) % 255 << 24;  // opaque is 0
  for (int shift = 0; shift < 24; shift += 8)
    mixed |= mix(from >> shift & 255, to >> shift & 255) << shift;
  return mixed;
}

COLORREF ColorAt(const std::vector<Stop>& stops, float place) {
  // Needs sorted stops and at least one of them. The search finds the first stop beyond the place,
  // so where two share a place the later one counts, and the division below can't be by zero. For
  // stops at 0.2 and 0.6, place 0.3 gives a part of 0.25.
  const auto after = std::ranges::upper_bound(stops, place, {}, &Stop::offset);
  if (after == stops.begin()) return after->color;
  const auto before = after - 1;
  if (after == stops.end()) return before->color;
  return Mix(before->color, after->color,
             (place - before->offset) / (after->offset - before->offset));
}

}  // namespace

std::vector<Stop> qvSortStops(std::vector<Stop> stops) {
  // A NaN has no order and would upset the sort and the searches.
  std::erase_if(stops, [](const Stop& stop) { return !std::isfinite(stop.offset); });
  if (stops.empty()) return stops;
  // Stable, because the order of stops at one place decides which colour comes before the edge and
  // which after.
  std::ranges::stable_sort(stops, {}, &Stop::offset);
  std::vector<Stop> sorted;
  const auto add = [&sorted](const Stop& stop) {
    // At one place only the first and the last colour can be seen.
    const std::size_t count = sorted.size();
    // Red, green and blue, all at 0.5, leave red and blue.
    if (count >= 2 && sorted[count - 2].offset == stop.offset) sorted.pop_back();
    sorted.push_back(stop);
  };
  const auto has = [&stops](float place) {
    return std::ranges::binary_search(stops, place, {}, &Stop::offset);
  };
  // The result begins at 0 and ends at 1. Stops at 0.2 and 0.6 get their own colours repeated at
  // the ends; of stops at -1 and 1, the first gives way to one at 0 with the colour halfway
  // between.
  if (!has(0)) add({0, ColorAt(stops, 0)});
  for (const Stop& stop : stops) {
    if (stop.offset >= 0 && stop.offset <= 1) add(stop);
  }
  if (!has(1)) add({1, ColorAt(stops, 1)});
  return sorted;
}

void qvGradientBrush::SetGradient(qvGradient gradient) {
  gradient_ = std::move(gradient);
  gradient_.stops = qvSortStops(std::move(gradient_.stops));
  SetKind(gradient_.kind == qvGradient::Kind::Linear ? FillStyle::LinearGradient
                                                     : FillStyle::RadialGradient);
  // The colour in the middle stands for the gradient where a single one is asked for.
  SetColor(gradient_.stops.empty() ? qvNoColor : ColorAt(gradient_.stops, 0.5f));
}

void qvGradientBrush::SetShading(qvPDFShading& shading, const qvMatrix& to_page) {
  shading_ = qvRef<qvPDFShading>(&shading);
  pattern_ = nullptr;
  base_ = to_page;
  // Stays empty if the matrix has no inverse; painting is then refused.
  from_page_ = to_page.Inverse();
  SetKind(FillStyle::Shading);
}

void qvGradientBrush::SetPattern(qvPDFPattern& pattern, const qvMatrix& base) {
  pattern_ = qvRef<qvPDFPattern>(&pattern);
  // Kept beside the pattern, so that GetColor and the checks before painting work alike for both.
  // A pattern without a shading leaves it null, and nothing is painted.
  shading_ = qvRef<qvPDFShading>(pattern.Shading.Get());
  base_ = base;
  from_page_ = base.Inverse();
  SetKind(FillStyle::ShadingPattern);
}

// Of a shading it is worked out only when somebody wants it.
COLORREF qvGradientBrush::GetColor() const {
  // qvBrush::Save asks for the colour too, so saving also has it worked out.
  return shading_ ? shading_->GetAverageColor() : qvBrush::GetColor();
}

const qvGradient* qvGradientBrush::GetGradient() const {
  return gradient_.stops.empty() ? nullptr : &gradient_;
}

bool qvGradientBrush::PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                                  std::span<std::uint32_t> pixels) const {
  if (!shading_ || !from_page_) return false;
  // From pixels to the page, then back into the space in which the shading or the pattern's matrix
  // is given.
  const qvMatrix to_base = pixel_to_page.Then(*from_page_);
  if (pattern_) return pattern_->Paint(to_base, width, height, pixels);
  if (!shading_->Prepare()) return false;
  shading_->Paint(to_base, width, height, pixels);
  return true;
}

bool qvGradientBrush::ApplyToPdfDC(qvPdfDC& dc) const {
  if (!shading_ || !from_page_ || !shading_->Prepare()) return false;
  if (pattern_) {
    UsePattern(dc, *pattern_, base_);
    return true;
  }
  qvRef<qvPDFShading> shading = shading_;
  if (shading_->Background.GetCount() > 0) {
    // A pattern would paint that too.
    shading = qvMakeRef<qvPDFShading>();
    // The background is taken out of a copy, since the shading itself belongs to the document.
    if (!shading->CopyFrom(*shading_)) return false;
    shading->Background.RemoveAll();
  }
  const auto around = qvMakeRef<qvPDFPattern>();
  // Type 2 is a shading pattern. Its matrix is left alone, so base_ says where it lies.
  around->PatternType = 2;
  around->Shading.Set(shading);
  UsePattern(dc, *around, base_);
  return true;
}

qvRef<qvBrush> qvGradientBrush::MakeMoved(const qvMatrix& move) const {
  const auto moved = qvMakeRef<qvGradientBrush>(GetDocument());
  // SetPattern fills shading_ as well, so the pattern has to be asked for first.
  if (pattern_) {
    moved->SetPattern(*pattern_, base_.Then(move));
  } else if (shading_) {
    moved->SetShading(*shading_, base_.Then(move));
  } else {
    qvGradient gradient = gradient_;
    gradient.matrix = gradient.matrix.Then(move);
    moved->SetGradient(std::move(gradient));
  }
  // None of the three setters touches the opacity.
  moved->SetOpacity(GetOpacity());
  return moved;
}

void qvGradientBrush::Init() {
  gradient_ = {};
  shading_ = nullptr;
  pattern_ = nullptr;
  from_page_.reset();
  qvBrush::Init();
}

// ---- Records ----

void qvGradientBrush::Save(qvRecordWriter& writer) {
  qvBrush::Save(writer);
  // One place serves for both; Load tells them apart by the type of the object.
  qvWritePackedResource(writer, pattern_ ? qvRef<qvPDFResource>(pattern_) : shading_);
  writer.Write(base_);
  writer.Write(gradient_.kind);
  writer.Write(gradient_.spread);
  writer.Write(std::uint8_t{gradient_.linear_light});
  writer.Write(gradient_.start);
  writer.Write(gradient_.end);
  writer.Write(gradient_.start_radius);
  writer.Write(gradient_.end_radius);
  writer.Write(gradient_.matrix);
  writer.Write(static_cast<std::uint32_t>(gradient_.stops.size()));
  for (const Stop& stop : gradient_.stops)
    writer.Write(stop);
}

bool qvGradientBrush::Load(qvRecordReader& reader) {
  // Collected in locals, so a record that breaks off leaves the old gradient and shading in place,
  // though fields of the base class may have changed.
  qvGradient gradient;
  std::uint8_t linear_light = 0;
  std::uint32_t count = 0;
  qvUnpackedResource given;
  qvMatrix base;
  // The count is checked by division, which can't overflow, before memory is taken for the stops.
  // A damaged count thus can't ask for more stops than the bytes left could hold.
  if (!qvBrush::Load(reader) || !qvReadPackedResource(reader, given) || !reader.Read(base) ||
      !reader.Read(gradient.kind) || !reader.Read(gradient.spread) || !reader.Read(linear_light) ||
      !reader.Read(gradient.start) || !reader.Read(gradient.end) ||
      !reader.Read(gradient.start_radius) || !reader.Read(gradient.end_radius) ||
      !reader.Read(gradient.matrix) || !reader.Read(count) ||
      gradient.kind > qvGradient::Kind::Radial || gradient.spread > qvGradient::Spread::Repeat ||
      count > reader.BytesLeft() / sizeof(Stop)) {
    return false;
  }
  gradient.linear_light = linear_light != 0;
  gradient.stops.resize(count);
  for (Stop& stop : gradient.stops)
    reader.Read(stop);
  // SetGradient doesn't clear these, and a shading left over would win over the gradient in
  // GetColor and PaintPixels.
  shading_ = nullptr;
  pattern_ = nullptr;
  if (auto* const pattern = dynamic_cast<qvPDFPattern*>(given.resource.get())) {
    SetPattern(*pattern, base);
  } else if (auto* const shading = dynamic_cast<qvPDFShading*>(given.resource.get())) {
    SetShading(*shading, base);
  } else if (count > 0) {
    // Sorts the stops again and sets style and colour anew. With neither resource nor stops, what
    // the base class has read stands.
    SetGradient(std::move(gradient));
  }
  return true;
}
