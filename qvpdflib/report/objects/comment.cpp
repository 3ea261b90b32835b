/*
 * Keeps a comment with two places, the mark on the page and the note with its text, behind the
 * single bounding rectangle of an object. That rectangle stands for the note while the comment is
 * open and for the mark otherwise. ApplyRect writes the current place to it; FollowRect finds
 * changes made elsewhere by comparing it with known_rect_, and carries them over to the current
 * place and its counterpart. Drawing, opening and writing therefore call FollowRect before they
 * use the places. In a PDF, the annotation takes the mark and its popup the note.
 */
#include "report/objects/comment.h"

#include <algorithm>
#include <cmath>

#include "dc/pdfdc.h"
#include "pdf/document/annotex.h"
#include "pdf/syntax/streamwrapper.h"
#include "platform/clock.h"
#include "report/document/reportdoc.h"
#include "report/text/boxtext.h"

namespace {

qvRectF ToFloat(const qvRect& rect) {
  return {static_cast<float>(rect.left), static_cast<float>(rect.top),
          static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
}

}  // namespace

qvComment::qvComment(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document), changed_at_(qvNow()) {}

// As for every new object, nothing is there until somebody gives it a place.
void qvComment::Init() {
  qvPDFObject::Init();
  SetBoundRect(qvRectF{});
  known_rect_ = {};
}

// ---- Place ----

void qvComment::ApplyRect() {
  const qvRect& rect = open_ ? note_ : mark_;
  // A place without extent leaves the bounds as they are.
  if (rect.Width() >= 1 && rect.Height() >= 1) SetBoundRect(rect);
  // Remembered at once, or FollowRect would take this change for one made elsewhere.
  known_rect_ = GetIntegerRect();
}

void qvComment::FollowRect() {
  if (GetIntegerRect() == known_rect_) return;
  known_rect_ = GetIntegerRect();
  const qvRect now = known_rect_.Normalized();
  if (now.Width() < 1 || now.Height() < 1) return;
  qvRect& rect = open_ ? note_ : mark_;
  // The shift of the corner, taken before rect is overwritten: from 100, 100 to 150, 130 it is 50,
  // 30. If just the right or bottom edge has changed, it is 0, 0.
  const qvPoint by{now.left - rect.left, now.top - rect.top};
  rect = now;
  PlaceOther(by);
}

void qvComment::SetOpen(bool open) {
  if (open == open_) return;
  // Called while open_ still tells which place the bounds stand for; later, a pending change would
  // go to the wrong one.
  FollowRect();
  open_ = open;
  ApplyRect();
  if (!GetDocument()) return;
  GetDocument()->InvalidateArea(ToFloat(mark_), GetPage());
  GetDocument()->InvalidateArea(ToFloat(note_), GetPage());
}

void qvComment::Move(const qvRectF& rect) {
  const qvRectF old_mark = ToFloat(mark_);
  const qvRectF old_note = ToFloat(note_);
  qvPDFObject::Move(rect);
  FollowRect();
  if (!GetDocument()) return;
  for (const qvRectF& area : {old_mark, old_note, ToFloat(mark_), ToFloat(note_)})
    GetDocument()->InvalidateArea(area, GetPage());
}

HRESULT qvComment::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  FollowRect();
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  if (SUCCEEDED(result)) SetModified(true);
  return result;
}

// Records hold all three rectangles.
void qvComment::OnAttributeLoaded(const Attribute&) {
  // Taken as known without a shift, or the next FollowRect would move places that the record has
  // already given.
  known_rect_ = GetIntegerRect();
}

// ---- Drawing ----

void qvComment::DrawContent(qvDC& dc) {
  FollowRect();
  // Forms can replace the mark of a closed comment only; an open one gets its mark and then the
  // note over it.
  if (open_ || !DrawForms(dc)) DrawMark(dc);
  if (open_) DrawNote(dc);
}

void qvComment::DrawNoteIn(qvDC& dc, const NoteColors& colors) {
  const COLORREF text_color = GetTextStyle().color;
  const qvRectF note = ToFloat(note_);
  if (note.IsEmpty()) return;
  qvRectF title = note;
  // Keeps the height of the title between 0 and that of the note, so that the text box below it
  // can't start beneath the note.
  title.bottom = std::min(note.top + static_cast<float>(std::max(title_height_, 0)), note.bottom);
  dc.SelectPen(qvPen(20, text_color));
  dc.SelectBrush(qvFill::Solid(colors.background));
  dc.DrawRectangle(note);
  dc.SelectBrush(qvFill::Solid(colors.title));
  dc.DrawRectangle(title);

  // The same on the screen at any zoom.
  const int zoom = std::max(dc.zoom, 1);
  // A pixel is 2000 twips at a zoom of 1, so 3 pixels are 60 twips at a zoom of 100.
  const auto margin = static_cast<float>(MulDiv(3, 2000, zoom));
  const auto line = static_cast<float>(MulDiv(1, 2000, zoom));
  qvTextLayout layout;
  layout.box = title.Inflated(0, -line);
  layout.horizontal = qvTextLayout::Across::Center;
  layout.vertical = qvTextLayout::Down::Center;
  layout.single_line = true;
  DrawText(dc, {author_, title_font_, u"DefaultTitleFont", colors.title_text}, layout);

  layout = {};
  layout.box = qvRectF{note.left, title.bottom, note.right, note.bottom}.Inflated(-margin, -margin);
  DrawText(dc, {text_, GetTextStyle().font, u"DefaultFont", text_color}, layout);
}

void qvComment::DrawText(qvDC& dc, const qvBoxText& text, const qvTextLayout& layout) {
  if (!GetDocument()) return;
  dc.SetClipPath(qvClip::Rectangle(GetDrawnClip(), layout.box));
  qvDrawBoxText(dc, *GetDocument(), text, layout);
  // Without this, whatever is drawn next would still be cut to the box of this text.
  dc.SetClipPath(GetDrawnClip());
}

// ---- Annotations ----

qvRect qvComment::ReadRect(const qvPDFAnnot& annotation) const {
  const qvMatrix to_page = GetDocument() ? GetDocument()->GetPageMatrix(GetPage()) : qvMatrix();
  const qvRectF rect = to_page.BoundsOf(annotation.GetRect());
  const auto rounded = [](float edge) {
    // Held within the range of 32 bits before rounding, since a file can give far larger numbers.
    return static_cast<std::int32_t>(std::lround(std::clamp(edge, -1e9f, 1e9f)));
  };
  return {rounded(rect.left), rounded(rect.top), rounded(rect.right), rounded(rect.bottom)};
}

HRESULT qvComment::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  text_ = annotation.Contents;
  author_ = annotation.T;
  changed_at_ = annotation.M;
  // Without a popup, the note shares the place of the mark and the comment is closed.
  mark_ = note_ = GetIntegerRect();
  const qvPDFAnnot* const popup = annotation.Popup.Get();
  open_ = popup && popup->Open;
  if (popup) note_ = ReadRect(*popup);
  return result;
}

// As a form that is drawn from its own corner on.
void qvComment::WriteAppearance(qvPDFAnnot& annotation, const qvRect& area,
                                void (qvComment::*draw)(qvDC&)) {
  StreamWrapper content;
  qvResourceMap resources;
  {
    qvPdfDC dc(content, area.Height(), resources);
    dc.SetViewportOrigin({area.left, area.top});
    IqvDrawingOwner* const former = dc.SetOwner(this);
    (this->*draw)(dc);
    dc.SetOwner(former);
  }
  // The block above ends the device first, so that it has finished with the stream before the
  // content is read back.
  content.Rewind(StreamAccess::Read);
  annotation.AP = {};  // shows the comment as it was
  annotation.SetAppearanceStream(GetDocument()->GetClasses(), PDFAppearance::Normal, {},
                                 content.GetStream().ReadAll(1 << 30), resources);
}

void qvComment::WriteAnnotation(qvPDFAnnot& annotation) {
  FollowRect();
  // Needs a document; a page matrix that can't be inverted is replaced by the identity.
  const qvMatrix to_file = GetDocument()->GetPageMatrix(GetPage()).Inverse().value_or(qvMatrix());
  const auto place = [&](qvPDFAnnot& placed, const qvRect& rect) {
    const qvRectF box = to_file.BoundsOf(ToFloat(rect));
    placed.Rect = CVariantArray();
    for (const float edge : {box.left, box.top, box.right, box.bottom})
      placed.Rect.AddFloat(edge);
  };
  place(annotation, mark_);
  annotation.Contents = text_;
  annotation.T = author_;
  annotation.M = changed_at_;
  WriteAppearance(annotation, mark_, &qvComment::DrawMark);

  if (!annotation.Popup.Get()) {
    auto popup = qvMakeRef<qvPDFAnnotEx>("Popup");
    popup->Parent.Set(&annotation);
    annotation.Popup.Set(std::move(popup));
  }
  qvPDFAnnot& popup = *annotation.Popup.Get();
  place(popup, note_);
  popup.Open = open_;
  WriteAppearance(popup, note_, &qvComment::DrawNote);
  qvPDFObject::WriteAnnotation(annotation);
}
