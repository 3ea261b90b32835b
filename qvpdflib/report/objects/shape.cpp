#include "report/objects/shape.h"

#include <cmath>

#include "colorspace/colorvalues.h"
#include "colorspace/image.h"
#include "core/fontnames.h"
#include "dc/pdfdc.h"
#include "fonts/richtextnames.h"
#include "pdf/document/annotex.h"
#include "pdf/syntax/streamwrapper.h"
#include "report/document/reportdoc.h"
#include "report/objects/shaperows.h"
#include "report/text/formattext.h"

namespace {

constexpr COLORREF dragged_color = qvRGB(160, 160, 160);

// The colour with an opacity from 0 to 1.
COLORREF WithOpacity(COLORREF color, double opacity) {
  const auto alpha = static_cast<COLORREF>(std::clamp(opacity, 0.0, 1.0) * 255);
  if (alpha == 0) return qvNoColor;
  return alpha == 255 ? color & 0xFFFFFF : (color & 0xFFFFFF) | alpha << 24;
}

}  // namespace

qvShape::qvShape(ObjectTypeConstants type, qvReportDoc* document) : qvPDFObject(type, document) {
  SetFill({FillStyle::None, HatchStyle::None, qvRGB(255, 255, 255), {}});
  CentreText();
}

bool qvShape::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  text_ = static_cast<qvShape&>(source).text_;
  return true;
}

// ---- Text ----

void qvShape::SetPlainText(const qvString& text) {
  text_.SetPlainText(text);
  ApplyFont();
}

// Inside of rich text, characters that would be taken for tags have codes of their own.
qvString qvShape::GetTaggedText() const {
  if (text_.IsEmpty()) return qvString();
  const qvString built = text_.BuildFormattedText();
  const std::u16string tagged = built.ToWide().substr(built.IsUnicode() ? 2 : 4);
  std::u16string text;
  for (const char16_t character : tagged) {
    constexpr std::u16string_view plain = u"<>\\";
    if (character >= 2 && character <= 4) {
      text += u'\\';
      text += plain[character - 2u];
    } else {
      text += character;
    }
  }
  return qvString::FromWide(text);
}

void qvShape::SetTaggedText(const qvString& text) {
  const std::u16string given = text.ToWide();
  std::u16string tagged = u"u:";
  for (std::size_t i = 0; i < given.size(); ++i) {
    const char16_t next = given[i] == u'\\' && i + 1 < given.size() ? given[i + 1] : u'\0';
    const char16_t code = next == u'<' ? 2 : next == u'>' ? 3 : next == u'\\' ? 4 : 0;
    tagged += code != 0 ? code : given[i];
    if (code != 0) ++i;
  }
  text_.ParseFormattedText(qvString::FromWide(tagged));
}

void qvShape::ApplyFont() {
  const qvTextStyle& style = GetTextStyle();
  qvFontRecord font = qvParseFontKey(style.font.ToWide()).value_or(qvFontRecord());
  if (font.size == 0) font.size = TextFormat().Get(TextAttribute::Size);
  text_.ApplyFont(font, static_cast<std::int32_t>(style.color));
}

void qvShape::ApplyHyperLink() {
  const std::u16string link = GetHyperLink().ToWide();
  text_.SetAttribute(0, text_.GetLength() - 1, TextAttribute::Name,
                     link.empty() ? -1 : qvRegisterFontName(link), !link.empty());
}

void qvShape::DrawRichText(qvDC& dc) {
  qvReportDoc* const document = GetDocument();
  // The editor of an active object draws the text.
  if (!document || text_.IsEmpty() || IsActive()) return;
  const qvTextStyle& style = GetTextStyle();
  const std::u16string face =
      qvParseFontKey(style.font.ToWide()).value_or(qvFontRecord()).face_name;
  std::vector<qvTextPart> parts;
  for (int i = 0; i < text_.GetRunCount(); ++i) {
    const FormatInfo run = text_.GetRun(i);
    qvFontRecord font = run.format.GetFont();
    font.face_name = face.empty() ? u"Times New Roman" : face;
    parts.push_back(
        {.length = static_cast<std::size_t>(run.last - run.first + 1),
         .font = document->CreateAppearanceFont(qvString::FromWide(qvMakeFontKey(font))),
         .color = static_cast<COLORREF>(run.format.Get(TextAttribute::Colour)),
         .background = static_cast<COLORREF>(run.format.Get(TextAttribute::Highlight))});
  }
  if (parts.empty()) {
    parts.push_back({.font = document->CreateAppearanceFont(style.font), .color = style.color});
  }
  qvTextLayout layout;
  layout.box = GetBoundRect().Normalized();
  layout.horizontal = qvTextLayout::Across(std::clamp<int>(style.horizontal_alignment, 1, 4));
  layout.vertical = qvTextLayout::Down(std::clamp<int>(style.vertical_alignment, 1, 3));
  layout.gap = static_cast<float>(style.gap) * 20;
  layout.character_spacing = static_cast<float>(style.character_spacing);
  layout.word_spacing = static_cast<float>(style.word_spacing);
  layout.angle = static_cast<float>(style.angle);
  qvFormatText(text_.GetPlainText().ToWide(), std::move(parts), layout).Draw(dc);
}

// ---- Drawing ----

qvPen qvShape::GetDrawnPen() const {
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
  if (fill.style >= FillStyle::Pattern) return qvFill::Brush(fill.brush.get());
  fill.brush = nullptr;
  if (fill.color == qvNoColor) return qvFill::None();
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
    dc.DrawPath(figure, GetFillRule());
  }
  // The text of an annotation is its comment.
  if (GetTracking() == Tracking::None && !IsAnnotation()) DrawRichText(dc);
}

// ---- Attributes ----

HRESULT qvShape::OnAttributeChanged(const Attribute& attribute) {
  HRESULT result = S_OK;
  switch (attribute.Id) {
    case AttributeId::Name:
      if (GetDocument()) GetDocument()->MakeUniqueObjectName(*this);
      break;
    case AttributeId::HyperLink:
      ApplyHyperLink();
      break;
    case qvShapeRows::TextColor.Id:
      text_.SetAttribute(0, text_.GetLength() - 1, TextAttribute::Colour,
                         static_cast<std::int32_t>(GetTextStyle().color));
      break;
    case qvShapeRows::TextFont.Id:
      ApplyFont();
      break;
    default:
      result = qvPDFObject::OnAttributeChanged(attribute);
  }
  const bool keeps_unmodified = attribute.Is(AttributeIsGlobal | AttributeIsSharedByName);
  if (SUCCEEDED(result) && !keeps_unmodified) SetModified(true);
  return result;
}

// ---- Annotations ----

CVariantArray qvShape::GetNumbers(const qvPDFAnnot& annotation, std::string_view key,
                                  MarkupNumbers member) {
  CVariantArray numbers;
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
  SetPlainText(annotation.Contents);

  // The interior has a colour of its own; frames in old files are filled with that of the line.
  const CVariantArray interior = GetNumbers(annotation, "IC", &qvPDFAnnotEx::IC);
  const COLORREF line = qvColorToCOLORREF(annotation.C);
  const bool is_frame = annotation.Subtype == "Square" || annotation.Subtype == "Circle";
  COLORREF inside = interior.GetCount() > 0 ? qvColorToCOLORREF(interior)
                    : is_frame              ? line
                                            : qvNoColor;
  if (const auto* const markup = dynamic_cast<const qvPDFAnnotEx*>(&annotation);
      markup && markup->CA != 1 && inside != qvNoColor) {
    inside = WithOpacity(inside, markup->CA);
  }
  if (inside != qvNoColor) SetFill(qvFill::Solid(inside));

  qvPen pen = GetPen();
  if (line != qvNoColor) pen.SetColor(line);
  const CVariantArray& border = annotation.Border;
  const double width = annotation.BS.Get()      ? annotation.BS.Get()->W
                       : border.GetCount() >= 3 ? border[2].ToDouble()
                                                : 1;
  pen.SetWidth(static_cast<float>(width) * 20);
  SetPen(pen);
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
  const qvObjectBorder former = GetBorder();
  SetBorder(
      {static_cast<std::int32_t>(std::lround(pen.GetWidth() / 20)), pen.GetColor(), former.style});
  qvPDFObject::WriteAnnotation(annotation);
  SetBorder(former);
  WriteAppearance(annotation);
}

// The form is drawn as the page shows it; its matrix turns it to where the file has it.
void qvShape::WriteAppearance(qvPDFAnnot& annotation) {
  const qvMatrix to_file = GetDocument()->GetPageMatrix(GetPage()).Inverse().value_or(qvMatrix());
  const qvPathRef figure = MakeFigure();
  const float reach = std::max(GetPen().GetWidth(), 0.0f) / 2;
  const qvRectF area = (figure ? figure->Bounds() : GetBoundRect().Normalized());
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
  const qvMatrix turn = qvMatrix::Scale(20, -20).Then(to_file);
  drawn->Matrix = {
      std::round(turn.a), std::round(turn.b), std::round(turn.c), std::round(turn.d), 0, 0};
}
