/*
 * Draws a shape from its pen, fill and text, and carries it to and from a PDF annotation. Reading
 * takes pen and fill from the annotation's entries and leaves the shape unmodified; while that
 * lasts, drawing uses the forms that came with the annotation, if there are any. Once an attribute
 * change marks it modified, the figure is built and painted afresh. Writing sets the entries
 * first, then records an appearance by drawing the shape into a stream. Pen widths are kept in
 * twentieths of a point.
 */
#include "report/objects/shape.h"

#include <cmath>

#include "colorspace/colorvalues.h"
#include "colorspace/image.h"
#include "dc/pdfdc.h"
#include "pdf/document/annotex.h"
#include "pdf/syntax/streamwrapper.h"
#include "report/document/reportdoc.h"
#include "report/objects/shaperows.h"

namespace {

constexpr COLORREF dragged_color = qvRGB(160, 160, 160);

// The colour with an opacity from 0 to 1.
COLORREF WithOpacity(COLORREF color, double opacity) {
  // The fraction is cut off, so 0.5 gives 127, or 0x7F in the top byte. Both ends are special:
  // alpha 0 turns into qvNoColor, and 255 leaves the top byte zero, because zero there means
  // opaque.
  const auto alpha = static_cast<COLORREF>(std::clamp(opacity, 0.0, 1.0) * 255);
  if (alpha == 0) return qvNoColor;
  return alpha == 255 ? color & 0xFFFFFF : (color & 0xFFFFFF) | alpha << 24;
}

}  // namespace

// White and the alignments of 2 agree with the Default of BackColor, HorzAlign and VertAlign in
// shaperows.h; change them together.
qvShape::qvShape(ObjectTypeConstants type, qvReportDoc* document) : qvPDFObject(type, document) {
  SetFill({FillStyle::None, HatchStyle::None, qvRGB(255, 255, 255), {}});
  qvTextStyle centred;
  centred.horizontal_alignment = centred.vertical_alignment = 2;
  SetTextStyle(centred);
}

bool qvShape::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  // The cast is unchecked, so source has to be a qvShape once the base has accepted it.
  text_ = static_cast<qvShape&>(source).text_;
  return true;
}

// ---- Drawing ----

qvPen qvShape::GetDrawnPen() const {
  // A copy, so the stored pen keeps its width: 30 is drawn as 1.5 points. While tracking, a thin
  // grey line stands for the shape.
  qvPen pen = GetPen();
  if (GetTracking() == Tracking::None) {
    pen.SetWidthInPoints(pen.GetWidth() / 20, GetDrawnColor());
  } else {
    pen.SetWidth(pen.GetWidth() / 200);
    pen.SetColor(dragged_color);
  }
  return pen;
}

qvFill qvShape::GetDrawnFill() const {
  if (GetTracking() != Tracking::None) return qvFill::None();
  qvFill fill = GetFill();
  // From Pattern on the brush alone paints; below it the colour does, and the brush is dropped
  // from the copy.
  if (fill.style >= FillStyle::Pattern) return qvFill::Brush(fill.brush.get());
  fill.brush = nullptr;
  if (fill.color == qvNoColor) return qvFill::None();
  // An alpha in the colour itself wins over the object's opacity. Otherwise 0x0000FF at 50 percent
  // becomes 0x7F0000FF, and at 0 percent there is no fill.
  const bool has_own = fill.color >> 24 != 0;
  if (GetOpacity() < 100 && !has_own) fill.color = WithOpacity(fill.color, GetOpacity() / 100.0);
  return fill.color == qvNoColor ? qvFill::None() : fill;
}

void qvShape::DrawContent(qvDC& dc) {
  const Forms& forms = GetForms(Appearance::Normal);
  if (!IsModified() && !forms.empty()) {
    // As whoever made the annotation drew it, the outer half of the line with it.
    const qvRectF area =
        GetSourceAnnotation() && GetDocument()
            ? GetDocument()->GetPageMatrix(GetPage()).BoundsOf(GetSourceAnnotation()->GetRect())
            : GetBoundRect();
    for (const qvRef<qvPDFObject>& form : forms) {
      form->SetBoundRect(area);
      form->Draw(dc);
    }
    return;
  }
  if (const qvPathRef figure = MakeFigure()) {
    dc.SelectPen(GetDrawnPen());
    dc.SelectBrush(GetDrawnFill());
    dc.DrawPath(figure, GetFigureRule());
  }
  // The text of an annotation is its comment.
  if (GetTracking() == Tracking::None && !IsAnnotation()) DrawText(dc);
}

// ---- Attributes ----

HRESULT qvShape::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  OnTextAttributeChanged(attribute);
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  // Attributes with these flags leave the modified state alone, so changing them doesn't make
  // DrawContent give up the annotation's own forms.
  const bool keeps_unmodified = attribute.Is(AttributeIsGlobal | AttributeIsSharedByName);
  if (SUCCEEDED(result) && !keeps_unmodified) SetModified(true);
  return result;
}

// ---- Annotations ----

CVariantArray qvShape::GetNumbers(const qvPDFAnnot& annotation, std::string_view key,
                                  MarkupNumbers member) {
  CVariantArray numbers;
  // Markup annotations keep the numbers in a member, others in the dictionary under the key. With
  // neither, the result is empty.
  if (const auto* const markup = dynamic_cast<const qvPDFAnnotEx*>(&annotation)) {
    for (const double number : markup->*member)
      numbers.Add(qvVariant::Double(number));
  } else if (const CVariantArray* const plain = annotation.Get(key).GetArray()) {
    numbers = *plain;
  }
  return numbers;
}

void qvShape::SetNumbers(qvPDFAnnot& annotation, std::string_view key, MarkupNumbers member,
                         const CVariantArray& numbers) {
  // Mirrors GetNumbers. An empty array empties the member, or removes the key so that no empty
  // entry is left.
  if (auto* const markup = dynamic_cast<qvPDFAnnotEx*>(&annotation)) {
    (markup->*member).RemoveAll();
    for (std::size_t i = 0; i < numbers.GetCount(); ++i)
      (markup->*member).Add(numbers[i].ToDouble());
  } else if (numbers.GetCount() > 0) {
    annotation.Set(key, qvVariant::Array(numbers));
  } else {
    annotation.Remove(key);
  }
}

HRESULT qvShape::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  SetRichTextFromText(annotation.Contents);

  // The interior has a colour of its own; frames in old files are filled with that of the line.
  const CVariantArray interior = GetNumbers(annotation, "IC", &qvPDFAnnotEx::IC);
  const COLORREF line = qvColorToCOLORREF(annotation.C);
  const bool is_frame = annotation.Subtype == "Square" || annotation.Subtype == "Circle";
  COLORREF inside = interior.GetCount() > 0 ? qvColorToCOLORREF(interior)
                    : is_frame              ? line
                                            : qvNoColor;
  if (const auto* const markup = dynamic_cast<const qvPDFAnnotEx*>(&annotation);
      markup && markup->CA != 1 && inside != qvNoColor) {
    // CA ends up in the top byte of the fill colour, where GetDrawnFill later finds it and leaves
    // it as it is. A CA of 0 gives qvNoColor, and the fill isn't set.
    inside = WithOpacity(inside, markup->CA);
  }
  if (inside != qvNoColor) SetFill(qvFill::Solid(inside));

  qvPen pen = GetPen();
  if (line != qvNoColor) pen.SetColor(line);
  const CVariantArray& border = annotation.Border;
  // The width in BS goes before the third number of Border; without either it is 1 point. A Border
  // of 0 0 2 gives a pen width of 40.
  const double width = annotation.BS.Get()      ? annotation.BS.Get()->W
                       : border.GetCount() >= 3 ? border[2].ToDouble()
                                                : 1;
  pen.SetWidth(static_cast<float>(width) * 20);
  SetPen(pen);
  // Has to follow the setters, so that the shape ends up unmodified whatever they did and
  // DrawContent goes on using the annotation's forms.
  SetModified(false);
  return result;
}

void qvShape::WriteAnnotation(qvPDFAnnot& annotation) {
  annotation.Subtype = GetAnnotationSubtype();
  annotation.Contents = text_.GetPlainText();
  const qvPen& pen = GetPen();
  annotation.C = qvCOLORREFToColor(pen.GetColor());
  const qvFill fill = GetDrawnFill();
  SetNumbers(annotation, "IC", &qvPDFAnnotEx::IC,
             fill.style == FillStyle::Solid ? qvCOLORREFToColor(fill.color) : CVariantArray());
  // The base class is shown the pen as a border in whole points, so 50 becomes 3, and the shape's
  // own border is put back afterwards.
  const qvObjectBorder former = GetBorder();
  SetBorder(
      {static_cast<std::int32_t>(std::lround(pen.GetWidth() / 20)), pen.GetColor(), former.style});
  qvPDFObject::WriteAnnotation(annotation);
  SetBorder(former);
  // Comes last because it replaces Rect and AP.
  WriteAppearance(annotation);
}

// The form is drawn as the page shows it; its matrix turns it to where the file has it.
void qvShape::WriteAppearance(qvPDFAnnot& annotation) {
  // The shape must belong to a document here. A page matrix without an inverse counts as the
  // identity.
  const qvMatrix to_file = GetDocument()->GetPageMatrix(GetPage()).Inverse().value_or(qvMatrix());
  const qvPathRef figure = MakeFigure();
  const float reach = std::max(GetPen().GetWidth(), 0.0f) / 2;
  const qvRectF area = (figure ? figure->Bounds() : GetBoundRect().Normalized());
  // Half the line lies outside the figure. Rounding outwards keeps it all inside: with a reach of
  // 10, a left edge of 100.4 gives 90.
  const qvRectF box{std::floor(area.left - reach), std::floor(area.top - reach),
                    std::ceil(area.right + reach), std::ceil(area.bottom + reach)};
  const qvRectF in_file = to_file.BoundsOf(box);
  annotation.Rect.RemoveAll();
  for (const float edge : {in_file.left, in_file.top, in_file.right, in_file.bottom})
    annotation.Rect.AddFloat(edge);

  StreamWrapper stream;
  qvResourceMap resources;
  {
    qvPdfDC dc(stream, 0, resources);
    dc.output = true;
    // The form's origin is the lower left corner of the box, which is its bottom since y grows
    // downwards. The box has whole edges, so the casts lose nothing.
    dc.SetViewportOrigin({static_cast<int>(box.left), static_cast<int>(box.bottom)});
    Draw(dc);
  }
  stream.Rewind(StreamAccess::Read);
  annotation.AP = {};
  const qvRef<qvPDFResource> form = annotation.SetAppearanceStream(
      GetDocument()->GetClasses(), PDFAppearance::Normal, {},
      stream.GetStream().ReadAll(static_cast<std::uint64_t>(stream.GetStream().GetLength())),
      resources);
  auto* const drawn = dynamic_cast<qvPDFImage*>(form.get());
  if (!drawn) return;
  drawn->BBox = {0, 0, box.Width() / 20, box.Height() / 20};
  // Undoes the scale and flip of the form's points before turning them. Where to_file scales by
  // 0.05 and flips y, this gives 1 0 0 1. Rounding removes float noise, and no offset is needed
  // because viewers fit the form into Rect.
  const qvMatrix turn = qvMatrix::Scale(20, -20).Then(to_file);
  drawn->Matrix = {
      std::round(turn.a), std::round(turn.b), std::round(turn.c), std::round(turn.d), 0, 0};
}
