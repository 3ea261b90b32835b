/*
 * Carries an annotation along when the content of its page is moved, scaled or turned by a matrix.
 * Move changes Rect and all points first, then the sizes of text and border, and after a turn also
 * the direction of the text and the pictures; what stands upright takes the path of MoveUpright
 * instead. Objects that others may share are copied before they change. One qvAnnotMove can serve
 * many annotations: it remembers the forms it has turned, so a shared form is copied once.
 */
#include "pdf/document/annotations/annot_move.h"

#include <array>
#include <cmath>
#include <numbers>

#include "colorspace/images/image.h"
#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/forms/acro_form.h"
#include "platform/text.h"

namespace {

constexpr std::int32_t no_rotate =
    16;  // a flag: it stands upright whichever way its page is turned

// Notes and their windows count as upright even without the flag.
bool StandsUpright(const qvPDFAnnot& annotation) {
  return annotation.Subtype == "Text" || annotation.Subtype == "Popup" ||
         (annotation.F & no_rotate) != 0;
}

// Pairs of coordinates, also inside further arrays.
void Transform(CVariantArray& points, const qvMatrix& matrix) {
  // Strokes are handled first, each as a list of its own. The loop below then stops at once in a
  // list of arrays, since its items are no numbers.
  for (qvVariant& item : points) {
    if (CVariantArray* strokes = item.GetArray()) Transform(*strokes, matrix);
  }
  // Both coordinates are read before either is written, as each result needs both. With the matrix
  // 0 1 -1 0 792 0 the point (100, 50) becomes (742, 100). A last number without a partner stays
  // as it is.
  for (std::size_t i = 0; i + 1 < points.GetCount(); i += 2) {
    if (!points[i].IsNumber() || !points[i + 1].IsNumber()) return;
    const double x = points[i].ToDouble();
    const double y = points[i + 1].ToDouble();
    points[i] = qvVariant::Double(matrix.a * x + matrix.c * y + matrix.e);
    points[i + 1] = qvVariant::Double(matrix.b * x + matrix.d * y + matrix.f);
  }
}

// A turned rectangle has other corners.
void TransformRect(CVariantArray& rect, const qvMatrix& matrix) {
  // With the matrix 0 1 -1 0 792 0, the corners 10, 20, 110, 70 become 772, 10, 722, 110; the swap
  // makes that 722, 10, 772, 110.
  Transform(rect, matrix);
  for (std::size_t i = 0; i < 2 && rect.GetCount() == 4; ++i) {
    if (rect[i].ToDouble() > rect[i + 2].ToDouble()) std::swap(rect[i], rect[i + 2]);
  }
}

int WithTurn(int angle, int turn) {
  // The remainder of a negative number is negative in C++, hence the added 360: -90 with no turn
  // gives 270.
  return (angle % 360 + turn + 360) % 360;
}

int TurnOf(const qvMatrix& matrix) {
  // Takes the direction of the turned x axis and rounds it to quarters, so the result is 0, 90,
  // 180 or 270; a slant of 30 degrees counts as 0.
  const long quarters = std::lround(std::atan2(matrix.b, matrix.a) * 2 / std::numbers::pi);
  return WithTurn(static_cast<int>(quarters) * 90, 0);
}

// "/Helv 12 Tf": 12 becomes another size, 0 stays as large as fits.
std::string WithFontSize(std::string text, double scale) {
  // Finds the last Tf and replaces the word before it: "/Helv 12 Tf 0 g" with a scale of 1.5
  // becomes "/Helv 18 Tf 0 g". Text without Tf, or without a number in front of it, comes back
  // unchanged.
  constexpr std::string_view blanks = " \t\r\n";
  const std::size_t font = text.rfind("Tf");
  if (font == text.npos || font == 0) return text;
  const std::size_t last = text.find_last_not_of(blanks, font - 1);
  if (last == text.npos) return text;
  const std::size_t before = text.find_last_of(blanks, last);
  const std::size_t first = before == text.npos ? 0 : before + 1;
  std::size_t used = 0;
  const double former = ReadNumber(std::string_view(text).substr(first), &used);
  if (used == 0) return text;
  std::string size;
  WriteNumber(size, former * scale);
  return text.replace(first, last + 1 - first, size);
}

void ScaleText(qvPDFAnnot& annotation, double scale) {
  // A form field may have this text from its parents. The result goes into the annotation's own
  // DA, so the other children of that parent keep their size.
  const std::string& look = annotation.GetDefaultAppearance();
  if (!look.empty()) annotation.DA = WithFontSize(look, scale);
  if (!annotation.BS.Get()) return;
  const auto border = qvMakeRef<qvPDFAnnotBorder>();
  border->CopyFrom(*annotation.BS.Get());
  border->W *= scale;
  annotation.BS.Set(border);
}

// Another annotation may have the same object.
void TurnLook(qvPDFLink<qvPDFAppearanceMK>& look, int turn) {
  // Without a look an empty one is made, so that the turn is not lost. R stays below 360: 270
  // turned by 90 becomes 0.
  const auto own = qvMakeRef<qvPDFAppearanceMK>();
  if (look.Get()) own->CopyFrom(*look.Get());
  own->R = WithTurn(own->R, turn);
  look.Set(own);
}

}  // namespace

// Rotate, where it is given, counts more than the matrix of the shown appearance; without either
// the text is not turned.
int qvFindTurnOfText(const qvPDFAnnot& annotation) {
  const qvVariant said = annotation.Get("Rotate");
  if (said.IsNumber()) return WithTurn(said.ToInteger(), 0);
  const qvRef<qvPDFResource> picture = annotation.FindAppearanceByState();
  const auto* const form = dynamic_cast<const qvPDFImage*>(picture.get());
  return form ? TurnOf(form->GetMatrix()) : 0;
}

qvAnnotMove::qvAnnotMove(const qvMatrix& matrix) : matrix_(matrix), turn_(TurnOf(matrix)) {}

void qvAnnotMove::Move(qvPDFAnnot& annotation) {
  if (matrix_.IsIdentity()) return;
  if (turn_ != 0 && StandsUpright(annotation)) return MoveUpright(annotation);
  TransformRect(annotation.Rect, matrix_);
  // Edit would make a Figure, so it is called only where there is one; the same holds for the
  // Comment below.
  if (annotation.figure) {
    auto& [quads, line, vertices] = annotation.figure.Edit();
    for (CVariantArray* points : {&quads, &line, &vertices})
      Transform(*points, matrix_);
  }
  auto* const markup = dynamic_cast<qvPDFAnnotEx*>(&annotation);
  if (markup && markup->comment) {
    Transform(markup->comment.Edit().InkList, matrix_);
    Transform(markup->comment.Edit().CL, matrix_);
  }
  // The tolerance keeps a pure turn, whose scale may be off by rounding, from rewriting text and
  // border.
  if (const double scale = matrix_.MeanScale(); std::fabs(scale - 1) > 1e-6)
    ScaleText(annotation, scale);
  if (turn_ == 0) return;
  // Text has to come before pictures: without Rotate, its turn is read from the matrix of the
  // appearance, and TurnPictures would already have added the new turn there.
  TurnText(annotation);
  TurnPictures(annotation);
}

// It hangs from its upper left corner.
void qvAnnotMove::MoveUpright(qvPDFAnnot& annotation) const {
  // The box keeps its directions and only its upper left corner follows the matrix. A Rect of 100,
  // 700, 120, 720 under 0 1 -1 0 792 0 has that corner at (72, 100) and becomes 72, 80, 92, 100.
  const qvRectF rect = annotation.GetRect();
  const qvPointF corner = matrix_.Apply({rect.left, rect.bottom});
  const auto scale = static_cast<float>(matrix_.MeanScale());
  annotation.SetRect(
      {corner.x, corner.y - rect.Height() * scale, corner.x + rect.Width() * scale, corner.y});
  annotation.F |= no_rotate;  // not all readers know that of notes
}

void qvAnnotMove::TurnText(qvPDFAnnot& annotation) const {
  if (auto* const field = dynamic_cast<qvPDFAcroFormField*>(&annotation))
    return TurnLook(field->MK, turn_);
  if (annotation.Subtype == "FreeText")
    annotation.Set("Rotate", qvVariant::Integer(WithTurn(qvFindTurnOfText(annotation), turn_)));
  auto* const markup = dynamic_cast<qvPDFAnnotEx*>(&annotation);
  if (!markup || !markup->comment) return;
  qvPDFAnnotEx::Comment& comment = markup->comment.Edit();
  if (comment.MK.Get()) TurnLook(comment.MK, turn_);
  if (comment.RD.GetCount() != 4) return;
  std::array<double, 4> distances{};  // left, top, right, bottom
  // Each side takes the distance of the side that was turned onto it. After 90 degrees the old top
  // is on the left, so 1, 2, 3, 4 becomes 2, 3, 4, 1.
  for (std::size_t side = 0; side < 4; ++side)
    distances[side] = comment.RD[(side + static_cast<std::size_t>(turn_) / 90) % 4];
  comment.RD.RemoveAll();
  for (const double distance : distances)
    comment.RD.Add(distance);
}

// A reader stretches the box of a form, as its matrix turns it, to the rectangle.
void qvAnnotMove::TurnPictures(qvPDFAnnot& annotation) {
  // References are replaced by objects first, since Turned can only copy a loaded form. If none
  // could be loaded, AP is left as it was.
  const qvVariant loaded = annotation.LoadAppearances();
  qvDictionary kinds;
  for (const auto& [kind, value] : *loaded.GetDictionary()) {
    if (!value.GetDictionary()) {
      kinds.Append(kind, Turned(value));
      continue;
    }
    qvDictionary states;
    for (const auto& [state, form] : *value.GetDictionary())
      states.Append(state, Turned(form));
    kinds.Append(kind, qvVariant::Dictionary(std::move(states)));
  }
  if (!kinds.IsEmpty()) annotation.AP = qvVariant::Dictionary(std::move(kinds));
}

qvVariant qvAnnotMove::Turned(const qvVariant& form) {
  auto* const picture = dynamic_cast<qvPDFImage*>(form.GetObject());
  if (!picture) return form;
  // The map goes by the address of the form. Keeping the original beside its copy holds it in
  // memory, so that no other form can get the same address while the map lives.
  auto& [original, turned] = forms_[picture];
  if (!turned) {
    const auto copy = qvMakeRef<qvPDFImage>();
    if (!copy->CopyFrom(*picture)) return form;
    // Only the turn is added. Place and size follow from Rect, to which the turned box is fitted.
    const qvMatrix matrix = picture->GetMatrix().Then(qvMatrix::Rotation(turn_));
    copy->Matrix = {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f};
    original = qvRef<qvPDFObjBase>(picture);
    turned = copy;
  }
  return qvVariant::Object(turned);
}
