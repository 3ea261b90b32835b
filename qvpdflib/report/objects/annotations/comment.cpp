/*
 * Keeps the mark and the note of a comment in step with the one rectangle that the object has.
 * FollowRect takes in a rectangle that was set from outside and lets the other part follow;
 * ApplyRect goes the other way and gives the object the rectangle of the part that is shown. Both
 * record the result in known_rect_, by which the next change is noticed. Methods that read or
 * replace mark_, note_ or open_ therefore call FollowRect first. Reading and describing an
 * annotation map the mark to its rectangle and the note to its popup.
 */
#include "report/objects/annotations/comment.h"

#include <algorithm>
#include <cmath>

#include "core/text/dates.h"
#include "pdf/document/annotations/annot_ex.h"
#include "platform/system/clock.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/annotations/appearance.h"
#include "report/pages/report_page.h"
#include "report/text/layout/box_text.h"
#include "report/text/object/editable_text.h"

namespace {

// Smaller windows from a file are replaced when opened, and this much of a window has to be on the
// page for it to count as in sight.
constexpr qvPoint least_window{1000, 600};  // with room for words

qvRectF ToFloat(const qvRect& rect) {
  return {static_cast<float>(rect.left), static_cast<float>(rect.top),
          static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
}

qvRect RoundedWithinRange(const qvRectF& rect) {
  const auto rounded = [](float edge) {
    // The limit keeps each edge within 32 bits, and also the difference of two edges, which is at
    // most 2e9.
    return static_cast<std::int32_t>(std::lround(std::clamp(edge, -1e9f, 1e9f)));
  };
  return {rounded(rect.left), rounded(rect.top), rounded(rect.right), rounded(rect.bottom)};
}

}  // namespace

qvComment::qvComment(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document), changed_at_(qvNow()) {}

// As for every new object, nothing is there until somebody gives it a place.
void qvComment::Init() {
  qvPDFObject::Init();
  SetBoundRect(qvRectF{});
  // Equal to the empty rectangle just set, so that FollowRect sees no change in a new object.
  known_rect_ = {};
}

bool qvComment::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  const auto& other = static_cast<const qvComment&>(source);
  changed_at_ = other.changed_at_;
  mark_ = other.mark_;
  note_ = other.note_;
  lacks_window_ = other.lacks_window_;
  // Copied along with the rectangle, so that a change which the source had not followed yet is
  // still noticed in the copy.
  known_rect_ = other.known_rect_;
  SetBoundRect(other.GetBoundRect());
  return true;
}

// ---- Place ----

void qvComment::MakeWindow() {
  constexpr qvPoint usual_size{3600, 2000};
  lacks_window_ = false;
  // The size has to be there before PlaceNote, which needs it to find room on the page.
  note_ = {note_.left, note_.top, note_.left + usual_size.x, note_.top + usual_size.y};
  PlaceNote();
}

std::optional<qvPoint> qvComment::GetPageSize() const {
  const qvReportPage* const page = GetDocument() ? GetDocument()->GetPage(GetPage()) : nullptr;
  return page ? std::optional(page->GetDisplayedSize()) : std::nullopt;
}

void qvComment::PutNoteOnPage(qvPoint corner, std::int32_t foot) {
  if (const std::optional<qvPoint> page = GetPageSize()) {
    constexpr std::int32_t margin = 100;
    // On a page 12240 wide, a note of 3600 that should start at 10000 starts at 8540. One wider
    // than the page starts at 0.
    corner.x = std::max(std::min(corner.x, page->x - margin - note_.Width()), 0);
    // On a page 15840 high, a note of 2000 at 15000 would end below 15740; with a foot of 14700 it
    // stands at 12700 instead.
    if (corner.y + note_.Height() > page->y - margin) corner.y = std::max(foot - note_.Height(), 0);
  }
  note_ = note_.Offset(corner.x - note_.left, corner.y - note_.top);
}

void qvComment::ApplyRect() {
  if (open_ && lacks_window_) MakeWindow();
  const qvRect& rect = open_ ? note_ : mark_;
  // A rectangle without extent isn't passed on; the object then keeps the one it had, and that is
  // recorded as known.
  if (rect.Width() >= 1 && rect.Height() >= 1) SetBoundRect(rect);
  known_rect_ = GetIntegerRect();
}

void qvComment::FollowRect() {
  if (GetIntegerRect() == known_rect_) return;
  known_rect_ = GetIntegerRect();
  const qvRect now = known_rect_.Normalized();
  // An empty rectangle is remembered as seen but moves nothing, so mark and note keep their last
  // real places.
  if (now.Width() < 1 || now.Height() < 1) return;
  qvRect& rect = open_ ? note_ : mark_;
  // Taken before the shown part is overwritten. An open note whose corner goes from 100, 100 to
  // 150, 80 moves its mark by 50, -20; the mark keeps its size.
  const qvPoint by{now.left - rect.left, now.top - rect.top};
  rect = now;
  open_ ? PlaceMark(by) : PlaceNote();
}

void qvComment::SetOpen(bool open) {
  if (open == open_) return;
  // A pending change belongs to the part that was shown until now, so it has to be taken in before
  // open_ turns over.
  FollowRect();
  open_ = open;
  ApplyRect();
  if (!GetDocument()) return;
  GetDocument()->InvalidateArea(ToFloat(mark_), GetPage());
  GetDocument()->InvalidateArea(ToFloat(note_), GetPage());
}

bool qvComment::IsNoteInSight() const {
  const std::optional<qvPoint> page = GetPageSize();
  if (!page) return true;
  const qvRect seen = note_.Intersected({0, 0, page->x, page->y});
  // Of a note 3600 by 2000, a piece of 1000 by 600 has to be on the page; a note smaller than that
  // has to lie on it entirely.
  return seen.Width() >= std::min(least_window.x, note_.Width()) &&
         seen.Height() >= std::min(least_window.y, note_.Height());
}

// Other programs have room for windows beside the page.
void qvComment::OpenForUser() {
  FollowRect();
  if (note_.IsEmpty()) lacks_window_ = true;
  // This comes before SetOpen, whose ApplyRect gives the object the place of the note. A note that
  // lacks a window is left to MakeWindow, which ApplyRect calls.
  if (!lacks_window_ && !IsNoteInSight()) PlaceNote();
  SetOpen(true);
}

bool qvComment::IsBeingDesigned() const {
  using enum qvReportDoc::ReportState;
  // Without a document the comment counts as being read, not designed.
  const auto state = GetDocument() ? GetDocument()->GetReportState() : qvReportStateRun;
  return GetType() == qvObjectTypeStickyNote && state != qvReportStateRun &&
         state != qvReportStateAnnotate;
}

// Those who design a page open a note by activating it; its readers by a double click.
HRESULT qvComment::Activate(bool activate) {
  if (!activate || open_ || !IsBeingDesigned()) return qvPDFObject::Activate(activate);
  OpenForUser();
  return S_FALSE;
}

HRESULT qvComment::ActivateByDoubleClick() {
  // Holds the object until the end, should deactivating it or a command release it.
  const qvRef<qvPDFObject> alive(this);
  SetActive(false);
  if (!open_) {
    OpenForUser();
  } else if (!IsBeingDesigned()) {
    SetOpen(false);
  } else {
    SetSelected(true);
    if (qvReportView* const view = GetView())
      view->DoCommand(qvReportView::Command::qvCommandToolProperties);
  }
  return S_FALSE;
}

void qvComment::Move(const qvRectF& rect) {
  // The former places are kept from before the move, as both they and the new ones have to be
  // redrawn.
  const qvRectF old_mark = ToFloat(mark_);
  const qvRectF old_note = ToFloat(note_);
  qvPDFObject::Move(rect);
  FollowRect();
  if (!GetDocument()) return;
  for (const qvRectF& area : {old_mark, old_note, ToFloat(mark_), ToFloat(note_)})
    GetDocument()->InvalidateArea(area, GetPage());
}

void qvComment::Transform(const qvMatrix& matrix) {
  FollowRect();
  // Asked before the object changes, since it starts from the present place of the mark. An
  // annotation that stays upright is only shifted by it.
  const qvMatrix move = AsItMoves(matrix);
  qvPDFObject::Transform(matrix);
  mark_ = RoundedWithinRange(move.BoundsOf(ToFloat(mark_)));
  note_ = RoundedWithinRange(move.BoundsOf(ToFloat(note_)));
  // Mark and note were moved each on its own, so this replaces the rectangle that the base class
  // left.
  ApplyRect();
  // On a page that was turned, other numbers say where the same window stands.
  if (IsAnnotation() && (matrix.b != 0 || matrix.a < 0)) SetModified(true);
}

HRESULT qvComment::OnAttributeChanged(const Attribute& attribute) {
  // The change may switch what is shown, so a rectangle set earlier is taken in while open_ still
  // tells whose it was.
  FollowRect();
  // What becomes part of the page is its mark, not the window over other words.
  if (attribute.Id == AttributeId::Annotation && !IsAnnotation()) SetOpen(false);
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  if (SUCCEEDED(result)) SetModified(true);
  return result;
}

// Records hold all three rectangles.
void qvComment::OnAttributeLoaded(const Attribute&) {
  // The three were saved in step; if the loaded rectangle counted as a change, FollowRect would
  // move a part that already stands right.
  known_rect_ = GetIntegerRect();
}

// ---- Drawing ----

void qvComment::DrawContent(qvDC& dc) {
  FollowRect();
  // DrawForms says whether it has dealt with the mark; if so, the comment doesn't draw its own
  // over it. The note comes last and lies on top.
  if (!DrawForms(dc)) DrawMark(dc);
  if (ShowsNote()) DrawNote(dc);
}

// The picture that came with the file shows the mark, never the border of the window.
void qvComment::DrawBorder(qvDC& dc, bool force) {
  if (open_ && !ShowsNote()) return;  // it lies around the window
  const bool has_border = GetBorder().width != 0 && GetBorder().color != qvNoColor;
  // DrawForms notes the border as drawn, which holds for the mark alone, so an open window with a
  // visible border asks for it by force.
  qvPDFObject::DrawBorder(dc, force || (ShowsNote() && has_border));
}

void qvComment::DrawNoteIn(qvDC& dc, const NoteColors& colors) {
  const COLORREF text_color = GetTextStyle().color;
  const qvRectF note = ToFloat(note_);
  if (note.IsEmpty()) return;
  qvRectF title = note;
  // The title takes no more than the note has: a height of 3000 in a note of 2000 fills it, a
  // negative one counts as 0.
  title.bottom = std::min(note.top + static_cast<float>(std::max(title_height_, 0)), note.bottom);
  dc.SelectPen(qvPen(20, text_color));
  dc.SelectBrush(qvFill::Solid(colors.background));
  dc.DrawRectangle(note);
  dc.SelectBrush(qvFill::Solid(colors.title));
  dc.DrawRectangle(title);

  const int zoom = std::max(dc.zoom, 1);
  // One pixel's worth at that zoom: 20 at 100 percent, 10 at 200. It keeps the title off the frame
  // above and below.
  const auto line = static_cast<float>(MulDiv(1, 2000, zoom));
  qvTextLayout layout;
  layout.box = title.Inflated(0, -line);
  layout.horizontal = qvTextLayout::Across::Center;
  layout.vertical = qvTextLayout::Down::Center;
  layout.single_line = true;
  DrawText(dc, {author_, title_font_, u"DefaultTitleFont", colors.title_text}, layout);

  layout = {};
  layout.box = GetTextBox(zoom);
  DrawText(dc, {text_, GetTextStyle().font, u"DefaultFont", text_color}, layout);
}

// The margin is the same on the screen at any zoom.
qvRectF qvComment::GetTextBox(int zoom) const {
  qvRectF body = ToFloat(note_);
  body.top = std::min(body.top + static_cast<float>(std::max(title_height_, 0)), body.bottom);
  // 60 at 100 percent, 30 at 200. Drawing and editing both take their box from here, so the words
  // don't jump when editing starts.
  const auto margin = static_cast<float>(MulDiv(3, 2000, std::max(zoom, 1)));
  return body.Inflated(-margin, -margin);
}

bool qvComment::GetEditableText(qvEditableText& text) {
  if (!open_ || !GetDocument()) return false;
  FollowRect();
  text = {};
  text.color = GetTextStyle().color;
  TextFormat format;
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(text.color));
  text.text = FString(text_, format);
  text.font = GetTextFont();
  text.layout.box = GetTextBox(GetDocument()->GetSetting(u"ZoomFactor").ToInteger());
  text.is_rich = false;
  text.FollowLetters();
  return true;
}

bool qvComment::SetEditableText(const FString& text) {
  const qvUndoManager::Pause recorded(GetDocument() ? GetDocument()->GetUndoManager() : nullptr);
  // A comment holds plain text, so formats of the edited string are dropped. If the attribute
  // refuses the text, OnTextEdited isn't called.
  if (FAILED(SetAttribute(u"Text", text.GetPlainText()))) return false;
  OnTextEdited();
  return true;
}

void qvComment::DrawText(qvDC& dc, const qvBoxText& text, const qvTextLayout& layout) {
  if (!GetDocument()) return;
  // The clip is narrowed for this text and set back afterwards, or what is drawn next would be cut
  // to the same box.
  dc.SetClipPath(qvClip::Rectangle(GetDrawnClip(), layout.box));
  qvDrawBoxText(dc, *GetDocument(), text, layout);
  dc.SetClipPath(GetDrawnClip());
}

// ---- Annotations ----

HRESULT qvComment::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const COLORREF border_color = GetBorder().color;
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  // The colour of a comment is that of its mark, not of the frame around its text.
  qvObjectBorder border = GetBorder();
  border.color = border_color;
  SetBorder(border);
  text_ = annotation.Contents;
  author_ = annotation.T;
  changed_at_ = annotation.M;
  // Taken after the base class has read the rectangle. Without a popup the note stays here until
  // it is opened. ApplyRect is not called, so a derived class has to do that once open_ is
  // settled.
  mark_ = note_ = GetIntegerRect();
  ReadWindowLook(qvAnnotationKeys(annotation).GetPart(own_look_key));
  const qvPDFAnnot* const popup = annotation.Popup.Get();
  open_ = popup && popup->Open;
  if (popup) note_ = RoundedWithinRange(GetPageMatrix().BoundsOf(popup->GetRect()));
  lacks_window_ = !popup || note_.Width() < least_window.x || note_.Height() < least_window.y;
  return result;
}

// No key of the format says how the window looks.
void qvComment::ReadWindowLook(const qvAnnotationKeys& look) {
  // Without the entry, the colour, font and height that the object already has stay.
  if (look.GetAll().IsEmpty()) return;
  qvObjectBorder border = GetBorder();
  border.color = ToColor(look.Get("BorderColor"));
  SetBorder(border);
  title_font_ = look.Get("TitleFont").PDFText();
  title_height_ = look.Get("TitleHeight").ToInteger();
}

void qvComment::DescribeWindowLook(qvAnnotationKeys& look) const {
  // These keys have to match those that ReadWindowLook reads: the look is compared as a whole to
  // find out whether it changed.
  look.Set("BorderColor", FromColor(GetBorder().color));
  look.SetText("TitleFont", title_font_);
  look.Set("TitleHeight", qvVariant::Integer(title_height_));
}

qvVariant qvComment::FromColor(COLORREF color) {
  // The bits pass through a signed number unchanged, so 0xFFFFFFFF is written as -1, and ToColor
  // turns it back.
  return qvVariant::Integer(static_cast<std::int32_t>(color));
}

COLORREF qvComment::ToColor(const qvVariant& value) {
  return static_cast<COLORREF>(value.ToInteger());
}

qvRectF qvComment::GetAnnotatedRect() const {
  // An open window doesn't count here; otherwise opening a comment would move its annotation.
  return ToFloat(mark_).Normalized();
}

void qvComment::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  description.keys.SetText("Contents", text_);
  description.keys.SetText("T", author_);
  description.keys.Set("M", qvVariant::ByteString(qvFormatPDFDate(changed_at_)));
  qvAnnotationKeys look;
  DescribeWindowLook(look);
  description.keys.Set(own_look_key, qvVariant::Dictionary(look.GetAll()));

  description.popup.Set("Type", qvVariant::Name("Annot"));
  description.popup.Set("Subtype", qvVariant::Name("Popup"));
  description.popup.Set("Open", qvVariant::Boolean(open_));
  description.popup.SetRect(
      GetPageMatrix().Inverse().value_or(qvMatrix()).BoundsOf(ToFloat(note_).Normalized()));
}

bool qvComment::WriteAnnotation(qvPDFAnnot& annotation) {
  // The base class finds out what moved by the place of the mark, so a change of the rectangle has
  // to reach it first.
  FollowRect();
  if (!qvPDFObject::WriteAnnotation(annotation)) return false;
  // Readers draw the window themselves. A picture of it, which some files have, would cover the
  // page for good.
  qvPDFAnnot* const popup = annotation.Popup.Get();
  if (popup && !popup->AP.IsEmpty()) GetAnnotationSource()->Change(*popup, [&] { popup->AP = {}; });
  return true;
}
