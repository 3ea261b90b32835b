/*
 * Copies an annotation's content into a plain dictionary, answers typed questions about it, and
 * carries edits back. Reads go through Resolve, which follows references with the source
 * remembered from the annotation, so a missing or odd entry ends as an empty result. Typed setters
 * end in Set, where an empty value removes the key. Differences names the keys in which two
 * descriptions part, and Follow applies just those to a third dictionary. Nothing reaches the
 * annotation until PutInto is called.
 */
#include "report/objects/annotations/annotation_keys.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "colorspace/spaces/color_values.h"
#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/forms/acro_form.h"
#include "platform/units.h"

namespace {

// Flat lists of x and y in turn. InkList isn't among them because its strokes are nested one level
// deeper, so Transform handles it by itself.
constexpr std::string_view point_keys[] = {"L", "Vertices", "QuadPoints", "CL"};

// Numbers compare by amount, so an integer 1 equals a real 1.0, and 0.5 equals 0.501 but not
// 0.503. Arrays compare item by item through this same function and differ when their lengths do.
// Everything else has to be exactly equal.
bool IsNearlySame(const qvVariant& a, const qvVariant& b) {
  constexpr double rounding = 0.002;  // half a step of a colour
  if (a.IsNumber() && b.IsNumber()) return std::fabs(a.ToDouble() - b.ToDouble()) < rounding;
  if (!a.GetArray() || !b.GetArray()) return a == b;
  return std::ranges::equal(*a.GetArray(), *b.GetArray(), IsNearlySame);
}

qvVariant MakePoints(std::span<const qvPointF> points, const qvMatrix& by) {
  CVariantArray numbers;
  for (const qvPointF& point : points) {
    const qvPointF moved = by.Apply(point);
    numbers.AddFloat(moved.x);
    numbers.AddFloat(moved.y);
  }
  return qvVariant::Array(std::move(numbers));
}

// A parent that the program gave is no value, and would be lost.
void CopyKeepingParent(qvPDFAnnot& annotation, qvPDFCoreObject& from) {
  // Parent is saved before CopyFrom and put back after it, for form fields here and for comments
  // below. An annotation that is neither is simply copied.
  if (auto* const field = dynamic_cast<qvPDFAcroFormField*>(&annotation)) {
    const auto parent = field->Parent;
    field->CopyFrom(from);
    field->Parent = parent;
    return;
  }
  auto* const markup = dynamic_cast<qvPDFAnnotEx*>(&annotation);
  const bool has_parent = markup && markup->comment;
  const auto parent = has_parent ? markup->comment->Parent : qvPDFBackLink<qvPDFAnnot>();
  annotation.CopyFrom(from);
  if (has_parent) markup->comment.Edit().Parent = parent;
}

}  // namespace

// Content that is no dictionary leaves the keys empty.
qvAnnotationKeys::qvAnnotationKeys(qvPDFAnnot& annotation) : source_(annotation.GetSource()) {
  qvVariant all = annotation.CopyContent().value;
  if (all.GetDictionary()) keys_ = std::move(*all.GetDictionary());
}

// The keys are first read into a plain object, from which the annotation then copies. Keys that
// were built by hand have no source, so the annotation's own one serves for their references.
void qvAnnotationKeys::PutInto(qvPDFAnnot& annotation) const {
  const auto plain = qvMakeRef<qvPDFCoreObject>();
  plain->ReadValue(qvVariant::Dictionary(keys_), source_ ? source_ : annotation.GetSource());
  CopyKeepingParent(annotation, *plain);
}

// ---- Reading ----

qvVariant qvAnnotationKeys::Resolve(const qvVariant& value) const {
  // A value that holds the object itself is answered from that object's content. Other values go
  // to the source, and without one they come back as they are.
  if (auto* const object = dynamic_cast<qvPDFCoreObject*>(value.GetObject())) {
    return object->CopyContent().value;
  }
  return source_ ? source_->Resolve(value) : value;
}

// The part keeps the source, so references inside of it can still be followed. A value that is no
// dictionary gives an empty part.
qvAnnotationKeys qvAnnotationKeys::GetPart(std::string_view key) const {
  qvAnnotationKeys part;
  part.source_ = source_;
  qvVariant value = Get(key);
  if (value.GetDictionary()) part.keys_ = std::move(*value.GetDictionary());
  return part;
}

std::vector<float> qvAnnotationKeys::ToNumbers(const qvVariant& value) const {
  // At 20 twips to the point this makes 2e8, well below the 2.1e9 that 32 bits hold.
  constexpr double most = 1e7;  // so that twips still fit into integers
  std::vector<float> numbers;
  const qvVariant array = Resolve(value);
  if (!array.GetArray()) return numbers;
  // The items can be references too, so each is resolved before it is limited.
  for (const qvVariant& item : *array.GetArray())
    numbers.push_back(static_cast<float>(std::clamp(Resolve(item).ToDouble(), -most, most)));
  return numbers;
}

std::vector<qvPointF> qvAnnotationKeys::ToPoints(const qvVariant& value) const {
  const std::vector<float> numbers = ToNumbers(value);
  std::vector<qvPointF> points;
  // A last number without a partner is dropped: five numbers give two points.
  for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
    points.push_back({numbers[i], numbers[i + 1]});
  return points;
}

std::vector<std::vector<qvPointF>> qvAnnotationKeys::GetStrokes() const {
  std::vector<std::vector<qvPointF>> strokes;
  const qvVariant list = Get("InkList");
  if (!list.GetArray()) return strokes;
  // A stroke that can't be read stays in the list as an empty one, so places in the result match
  // those in InkList.
  for (const qvVariant& stroke : *list.GetArray())
    strokes.push_back(ToPoints(stroke));
  return strokes;
}

COLORREF qvAnnotationKeys::GetColor(std::string_view key) const {
  const qvVariant color = Get(key);
  if (!color.GetArray()) return qvNoColor;
  // The array is built anew because ToNumbers has followed references among the components, which
  // the conversion is then spared.
  CVariantArray parts;
  for (const float part : ToNumbers(color))
    parts.AddFloat(part);
  return qvColorToCOLORREF(parts);
}

qvRectF qvAnnotationKeys::GetRect() const {
  const std::vector<float> edges = GetNumbers("Rect");
  if (edges.size() < 4) return {};
  // The file may name any two opposite corners, so the edges are put in order here. Other methods
  // rely on that.
  return qvRectF{edges[0], edges[1], edges[2], edges[3]}.Normalized();
}

// RD lists left, top, right and bottom. A Rect of 0 0 100 50 with an RD of 1 2 3 4 gives left 1,
// top 4, right 97 and bottom 48. When the margins would use up the rectangle, the whole of it is
// returned.
qvRectF qvAnnotationKeys::GetInnerRect() const {
  const qvRectF rect = GetRect();
  const std::vector<float> free = GetNumbers("RD");
  if (free.size() < 4) return rect;
  // With y upwards, "top" is the lower edge.
  const qvRectF inner{rect.left + free[0], rect.top + free[3], rect.right - free[2],
                      rect.bottom - free[1]};
  return inner.IsEmpty() ? rect : inner;
}

qvRectF qvAnnotationKeys::GetFigureRect() const {
  // A line reaches half its width to either side of its path. With a width of 2 points and clouds
  // of intensity 1, the radius is 4 + 1 = 5 and the edge 1 + 5 = 6.
  const float edge = qvTwipsToPoints(GetPen().GetWidth()) / 2 + GetCloudRadius();
  const qvRectF inside = GetRect().Inflated(-edge, -edge);
  // On each side the larger of the two margins counts, that of RD or that of the line. A rectangle
  // too small for its own line is used whole, so the figure doesn't vanish.
  return inside.IsEmpty() ? GetRect() : GetInnerRect().Intersected(inside);
}

float qvAnnotationKeys::GetCloudRadius() const {
  static constexpr std::string_view figures[] = {"Square", "Circle", "Polygon", "FreeText"};
  const qvAnnotationKeys effect = GetPart("BE");
  if (!effect.Get("S").IsName("C") ||
      std::ranges::find(figures, Get("Subtype").Bytes()) == std::end(figures))
    return 0;
  // A missing intensity counts as 1. An intensity of 2 with a line of 2 points gives 4 * 2 + 1 = 9
  // points.
  const auto intensity = static_cast<float>(std::clamp(effect.Get("I").ToDouble(1), 0.0, 2.0));
  return intensity == 0 ? 0 : 4 * intensity + qvTwipsToPoints(GetPen().GetWidth()) / 2;
}

qvPen qvAnnotationKeys::GetPen() const {
  double width = 1;
  std::vector<float> dashes;
  const qvAnnotationKeys style = GetPart("BS");
  const qvVariant border = Get("Border");
  // A BS with any entry wins, and Border isn't looked at then. In Border the width is the third
  // item and the dashes are the optional fourth; a width missing from either is 1 point.
  if (!style.keys_.IsEmpty()) {
    width = style.Get("W").ToDouble(1);
    if (style.Get("S").IsName("D")) dashes = style.GetNumbers("D");
  } else if (const CVariantArray* const old = border.GetArray(); old && old->GetCount() >= 3) {
    width = Resolve((*old)[2]).ToDouble(1);
    if (old->GetCount() > 3) dashes = ToNumbers((*old)[3]);
  }
  // A colour inside of BS goes before that of the annotation.
  const COLORREF own = style.GetColor("C");
  qvPen pen(qvPointsToTwips(static_cast<float>(std::clamp(width, 0.0, 1e5))),
            own != qvNoColor ? own : GetColor("C"));
  // A single length stands for both dash and gap, so 3 becomes 3 3. A pattern without a positive
  // length is left out, and the line stays solid.
  if (dashes.size() == 1) dashes.push_back(dashes.front());
  if (std::ranges::any_of(dashes, [](float length) { return length > 0; })) {
    pen.SetDashArray(dashes);
  }
  return pen;
}

// Notes of subtype Text are upright whatever their flags say; others need the bit NoRotate.
bool qvAnnotationKeys::IsUpright() const {
  return Get("Subtype").IsName("Text") || (Get("F").ToInteger() & AnnotationFlag::NoRotate) != 0;
}

// ---- Writing ----

void qvAnnotationKeys::Set(std::string_view key, qvVariant value) {
  if (value.IsEmpty()) {
    keys_.Remove(key);
  } else {
    keys_.Set(key, std::move(value));
  }
}

void qvAnnotationKeys::SetNumbers(std::string_view key, std::span<const float> numbers) {
  CVariantArray array;
  for (const float number : numbers)
    array.AddFloat(number);
  Set(key, numbers.empty() ? qvVariant() : qvVariant::Array(std::move(array)));
}

void qvAnnotationKeys::SetPoints(std::string_view key, std::span<const qvPointF> points,
                                 const qvMatrix& by) {
  Set(key, points.empty() ? qvVariant() : MakePoints(points, by));
}

void qvAnnotationKeys::SetText(std::string_view key, const qvString& text) {
  Set(key, text.IsEmpty() ? qvVariant() : qvVariant::WideText(text.ToWide()));
}

void qvAnnotationKeys::SetColor(std::string_view key, COLORREF color) {
  // The mask keeps the three colour bytes and drops the highest one.
  Set(key,
      color == qvNoColor ? qvVariant() : qvVariant::Array(qvCOLORREFToColor(color & 0xFFFFFF)));
}

void qvAnnotationKeys::SetRect(const qvRectF& rect) {
  // With y upwards, an ordered rectangle is written as its lower left and then its upper right
  // corner, the usual order of Rect.
  const float edges[] = {rect.left, rect.top, rect.right, rect.bottom};
  SetNumbers("Rect", edges);
}

// BS is replaced as a whole, so a colour it had is gone and GetPen finds the new one under C. An
// old Border may stay, since GetPen prefers BS. An invisible pen is noted as width 0.
void qvAnnotationKeys::SetPen(const qvPen& pen) {
  const qvStroke stroke = pen.GetStroke(1);
  const std::vector<float> dashes(stroke.dashes.begin(), stroke.dashes.end());
  qvAnnotationKeys style;
  style.Set("W", qvVariant::Real(pen.IsVisible() ? qvTwipsToPoints(pen.GetWidth()) : 0));
  style.Set("S", qvVariant::Name(dashes.empty() ? "S" : "D"));
  style.SetNumbers("D", dashes);
  Set("BS", qvVariant::Dictionary(std::move(style.keys_)));
  SetColor("C", pen.GetColor());
}

// ---- Changes ----

std::vector<std::string_view> qvAnnotationKeys::Differences(const qvAnnotationKeys& other) const {
  // The first pass finds keys that changed or are missing in the other, the second those that only
  // the other has, so no name comes twice. The names are views into the two dictionaries and must
  // not outlive them.
  std::vector<std::string_view> names;
  for (const auto& [name, value] : keys_) {
    if (!IsNearlySame(value, other.keys_[name])) names.push_back(name);
  }
  for (const auto& [name, value] : other.keys_) {
    if (!keys_.Find(name)) names.push_back(name);
  }
  return names;
}

// Neither description may be this object, since its keys change while their names are walked.
// Where this object has a dictionary under the key, only the entries that differ change inside of
// it: if just W of BS went from 1 to 2, its own S and D stay. A key that is gone from the new
// description is removed.
void qvAnnotationKeys::Follow(const qvAnnotationKeys& before, const qvAnnotationKeys& now) {
  for (const std::string_view key : before.Differences(now)) {
    const qvVariant& value = now.keys_[key];
    qvAnnotationKeys part = value.GetDictionary() ? GetPart(key) : qvAnnotationKeys();
    if (part.keys_.IsEmpty()) {
      Set(key, value);
      continue;
    }
    part.Follow(before.GetPart(key), now.GetPart(key));
    Set(key, qvVariant::Dictionary(std::move(part.keys_)));
  }
}

void qvAnnotationKeys::Transform(const qvMatrix& matrix) {
  if (keys_.Find("Rect")) SetRect(matrix.BoundsOf(GetRect()));
  // Left and right margins scale by a, top and bottom by d. They are left alone when b isn't 0.
  if (std::vector<float> free = GetNumbers("RD"); free.size() == 4 && matrix.b == 0) {
    for (std::size_t side = 0; side < 4; ++side)
      free[side] *= static_cast<float>(side % 2 == 0 ? matrix.a : matrix.d);
    SetNumbers("RD", free);
  }
  // Keys that aren't there give no points, and setting none leaves them absent.
  for (const std::string_view key : point_keys)
    SetPoints(key, GetPoints(key), matrix);
  CVariantArray strokes;
  for (const std::vector<qvPointF>& stroke : GetStrokes())
    strokes.Add(MakePoints(stroke, matrix));
  if (!strokes.IsEmpty()) Set("InkList", qvVariant::Array(std::move(strokes)));
  // The angle in quarter turns, from -2 to 2: a = 0 and b = 1 give 1.
  const long turns = std::lround(std::atan2(matrix.b, matrix.a) * 2 / std::numbers::pi);
  if (turns == 0 || !Get("Subtype").IsName("FreeText")) return;
  const int angle = Get("Rotate").ToInteger() % 360 + static_cast<int>(turns) * 90;
  // The sum lies above -540, so adding 720 keeps the remainder positive: -90 becomes 630 and then
  // 270.
  Set("Rotate", qvVariant::Integer((angle + 720) % 360));
}

bool qvAnnotationKeys::HoldsPoints(std::string_view key) {
  return std::ranges::find(point_keys, key) != std::end(point_keys);
}
