#include "pdf/document/pages/page_overlay.h"

#include <algorithm>

#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/syntax/objects/class_table.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// The name by which the page calls the resource.
std::string NameOn(qvPDFPage& page, const qvRef<qvPDFResource>& resource) {
  qvResourceMap& names = page.GetResourceMap();
  const ResourceType type = resource->GetResourceType();
  for (const auto& [key, link] : names.GetLinks()) {
    if (key.type == type && link.GetValue().GetObject() == resource.get()) return key.name;
  }
  std::string name = names.MakeName(type);
  names.SetAt(name, resource);
  return name;
}

// The corner of the media box that is shown at the lower left.
qvPointF ShownCorner(const qvPageFormat& format) {
  const auto left = static_cast<float>(format.Origin.x);
  const auto bottom = static_cast<float>(format.Origin.y);
  const auto right = left + static_cast<float>(format.Width);
  const auto top = bottom + static_cast<float>(format.Length);
  switch (format.Rotation) {
    case 90:
      return {right, bottom};
    case 180:
      return {right, top};
    case 270:
      return {left, top};
    default:
      return {left, bottom};
  }
}

// Pairs of coordinates, also inside further arrays.
void Transform(CVariantArray& points, const qvMatrix& matrix) {
  for (qvVariant& item : points) {
    if (CVariantArray* strokes = item.GetArray()) Transform(*strokes, matrix);
  }
  for (std::size_t i = 0; i + 1 < points.GetCount(); i += 2) {
    if (!points[i].IsNumber() || !points[i + 1].IsNumber()) return;
    const double x = points[i].ToDouble();
    const double y = points[i + 1].ToDouble();
    points[i] = qvVariant::Double(matrix.a * x + matrix.c * y + matrix.e);
    points[i + 1] = qvVariant::Double(matrix.b * x + matrix.d * y + matrix.f);
  }
}

void Transform(qvPDFAnnot& annotation, const qvMatrix& matrix) {
  if (matrix.IsIdentity()) return;
  Transform(annotation.Rect, matrix);
  if (annotation.figure) {
    auto& [quads, line, vertices] = annotation.figure.Edit();
    for (CVariantArray* points : {&quads, &line, &vertices})
      Transform(*points, matrix);
  }
  auto* const markup = dynamic_cast<qvPDFAnnotEx*>(&annotation);
  if (markup && markup->comment) {
    Transform(markup->comment.Edit().InkList, matrix);
    Transform(markup->comment.Edit().CL, matrix);
  }
  // A turned rectangle has other corners.
  CVariantArray& rect = annotation.Rect;
  for (std::size_t i = 0; i < 2 && rect.GetCount() == 4; ++i) {
    if (rect[i].ToDouble() > rect[i + 2].ToDouble()) std::swap(rect[i], rect[i + 2]);
  }
}

}  // namespace

qvMatrix qvPDFPageOverlay::GetPlace(const qvPDFPage& page, const qvPDFPage& target,
                                    std::uint32_t options) {
  const qvPageFormat below = target.GetFormatInFile();
  const qvPageFormat own = page.GetFormatInFile();
  if (options & (MergeAtOrigin | MergeAtTop)) {
    const std::int32_t x = below.Origin.x - own.Origin.x;
    std::int32_t y = below.Origin.y - own.Origin.y;
    if (options & MergeAtTop) y += below.Length - own.Length;
    return qvMatrix::Translation(x / qvTwipsPerPoint, y / qvTwipsPerPoint);
  }
  const int turn = (below.Rotation - own.Rotation + 360) % 360;
  if (!(options & MergeTurned) || turn == 0) return {};
  constexpr qvMatrix quarters[] = {
      {}, {0, 1, -1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, -1, 1, 0, 0, 0}};
  qvMatrix matrix = quarters[turn / 90 % 4];
  const qvPointF corner = ShownCorner(below);
  const qvPointF turned = matrix.Apply(ShownCorner(own));
  matrix.e = (corner.x - turned.x) / qvTwipsPerPoint;
  matrix.f = (corner.y - turned.y) / qvTwipsPerPoint;
  return matrix;
}

void qvPDFPageOverlay::MakeForm() {
  Bytes content = page_->GetContent();
  if (content.size() < 2 || !page_->GetDocument()) return;
  const qvPageFormat format = page_->GetFormatInFile();
  CVariantArray box;
  for (const std::int32_t corner :
       {format.Origin.x, format.Origin.y, format.Origin.x + format.Width,
        format.Origin.y + format.Length})
    box.Add(qvVariant::Double(corner / qvTwipsPerPoint));

  qvDictionary resources;
  for (const auto& [key, link] : page_->GetResourceMap().GetLinks()) {
    const std::string_view category = qvResourceCategoryName(key.type);
    if (!resources.Find(category)) resources.Append(category, qvVariant::Dictionary({}));
    resources.Find(category)->GetDictionary()->Append(std::string_view(key.name), link.GetValue());
  }
  qvDictionary keys{{"Type", qvVariant::Name("XObject")},
                    {"Subtype", qvVariant::Name("Form")},
                    {"BBox", qvVariant::Array(std::move(box))},
                    {"Resources", qvVariant::Dictionary(std::move(resources))}};
  if (!page_->Get("Group").IsEmpty()) keys.Append("Group", page_->Get("Group"));

  const qvRef<qvPDFCoreObject> object =
      page_->GetDocument()->GetClassTable().Create("Image");  // pictures and forms are one class
  form_ = qvRef<qvPDFResource>(dynamic_cast<qvPDFResource*>(object.get()));
  if (!form_ || !form_->ReadValue(qvVariant::Dictionary(std::move(keys)), page_->GetSource()))
    return form_.reset();
  form_->GetBody().SetData(std::move(content));
}

void qvPDFPageOverlay::MergeAnnotations(qvPDFPage& target, const qvMatrix& place) {
  for (std::size_t i = 0; i < page_->GetAnnotCount(); ++i) {
    qvRef<qvPDFAnnot> annotation(page_->GetAnnot(i));
    if (!annotation) continue;
    if (is_used_) {
      if (dynamic_cast<qvPDFAcroFormField*>(annotation.get())) continue;
      const qvRef<qvPDFCoreObject> copy =
          page_->GetDocument()->GetClassTable().Create(annotation->GetTypeName());
      if (!copy || !copy->CopyFrom(*annotation)) continue;
      annotation = qvRef<qvPDFAnnot>(dynamic_cast<qvPDFAnnot*>(copy.get()));
    }
    annotation->Remove("P");  // the page that it was on
    Transform(*annotation, moved_by_.Inverse().value_or(qvMatrix()).Then(place));
    target.AddAnnot(std::move(annotation));
  }
}

qvRef<qvPDFResource> qvPDFPageOverlay::MergePage(qvPDFPage& target, std::uint32_t options,
                                                 const qvRef<qvPDFOptionalContentGroup>& layer) {
  const qvMatrix place = GetPlace(*page_, target, options);
  MergeAnnotations(target, place);
  if (!std::exchange(is_used_, true)) {
    moved_by_ = place;
    MakeForm();
  }
  if (!form_) return {};

  std::string text = "\nq";
  if (!place.IsIdentity()) {
    for (const double number : {place.a, place.b, place.c, place.d, place.e, place.f}) {
      text += ' ';
      WriteNumber(text, number);
    }
    text += " cm";
  }
  text += " /" + NameOn(target, form_) + " Do Q\n";
  if (layer) text = "\n/OC /" + NameOn(target, layer) + " BDC" + text + "EMC\n";
  if (options & MergeOver)
    target.AddContent(ToBytes("q\n"), ToBytes("\nQ" + text));
  else
    target.AddContent(ToBytes(text), {});
  return form_;
}

void qvWrapContentInLayer(qvPDFPage& page, const qvRef<qvPDFOptionalContentGroup>& layer) {
  page.AddContent(ToBytes("/OC /" + NameOn(page, layer) + " BDC\n"), ToBytes("\nEMC"));
}
