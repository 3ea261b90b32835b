#include "report/objects/shape.h"

#include <cmath>

#include "core/fontnames.h"
#include "fonts/richtextnames.h"
#include "pdf/document/annot.h"
#include "report/document/reportdoc.h"
#include "report/objects/shaperows.h"
#include "report/text/formattext.h"
#include "report/objects/annotationkeys.h"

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
  qvTextStyle centred;
  centred.horizontal_alignment = centred.vertical_alignment = 2;
  SetTextStyle(centred);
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
  if (GetTracking() == Tracking::None && DrawForms(dc)) return;
  if (const qvPathRef figure = MakeFigure()) {
    dc.SelectPen(GetDrawnPen());
    dc.SelectBrush(GetDrawnFill());
    dc.DrawPath(figure, GetFigureRule());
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

HRESULT qvShape::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  SetPlainText(annotation.Contents);

  // The interior has a colour of its own; frames in old files are filled with that of the line.
  const qvAnnotationKeys keys(annotation);
  const bool is_frame = annotation.Subtype == "Square" || annotation.Subtype == "Circle";
  COLORREF inside = keys.GetColor("IC");
  if (inside == qvNoColor && is_frame) inside = keys.GetColor("C");
  if (inside != qvNoColor) inside = WithOpacity(inside, keys.Get("CA").ToDouble(1));
  if (inside != qvNoColor) SetFill(qvFill::Solid(inside));

  qvPen pen = keys.GetPen();
  if (pen.GetColor() == qvNoColor) pen.SetColor(0);
  SetPen(pen);
  SetBorder({});
  return result;
}

void qvShape::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  qvAnnotationKeys& keys = description.keys;
  keys.SetText("Contents", text_.GetPlainText());
  keys.SetPen(GetPen());
  const qvFill fill = GetDrawnFill();
  if (fill.style != FillStyle::Solid) return;
  keys.SetColor("IC", fill.color);
  if (qvOpacity(fill.color) < 1) keys.Set("CA", qvVariant::Real(qvOpacity(fill.color)));
}

// The outer half of the line belongs to it; sharp corners reach further.
qvRectF qvShape::GetAppearanceRect() const {
  const qvPathRef figure = MakeFigure();
  const float width = std::max(GetPen().GetWidth(), 0.0f);
  const float reach = GetType() == qvObjectTypePolygon ? width * 2 : width / 2;
  return (figure ? figure->Bounds() : GetAnnotatedRect()).Inflated(reach, reach);
}
