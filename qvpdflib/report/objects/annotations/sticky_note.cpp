/*
 * Draws a note as a fixed-size icon with a separate text window, and carries its look between
 * attributes, the keys of the PDF annotation and the keys of its window. The rectangles mark_
 * (icon) and note_ (window) are tied by offset_: PlaceMark works out the icon from the window,
 * PlaceNote the window from the icon. Reading therefore needs an order: the base class fills the
 * rectangle, the icon gets its size, and then the window is placed. The title colour travels as
 * the annotation's C, the other colours and the icon's number with the window.
 */
#include "report/objects/annotations/sticky_note.h"

#include "colorspace/spaces/color_values.h"
#include "pdf/document/annotations/annot_ex.h"
#include "report/objects/annotations/comment_rows.h"
#include "report/objects/annotations/standard_appearance.h"

namespace {

// ReadFromPDFAnnotation gives the icon this size whatever rectangle the file has, and keeps just
// its left and top.
constexpr std::int32_t icon_width = 320;
constexpr std::int32_t icon_height = 380;

}  // namespace

qvStickyNote::qvStickyNote(qvReportDoc* document) : qvComment(qvObjectTypeStickyNote, document) {
  qvStickyNote::Init();
}

const AttributeTable& qvStickyNote::GetAttributeTable() const {
  using This = qvStickyNote;
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace, Rows::Locked, Rows::NoteEdges({}),
      Rows::MarkEdges({u"Icon Left", u"Icon Top", u"Icon Right", u"Icon Bottom"},
                      {icon_width, icon_height}),
      Rows::CanActivate, Rows::WithId(Rows::Visible, 22), Rows::Editable, Rows::Author(17),
      Rows::Open(24, true),
      Attribute{.Id = 25,
                .Category = '*',
                .Name = u"Bitmap",
                .Type = AttributeType::Enum,
                .HelpString = u"Bitmap to use when note is not opened",
                .Values = u"/0Default/1Bitmap 1/2Bitmap 2/3Bitmap 3/4Bitmap 4",
                .Access = qvAccessMember<&This::icon_>()},
      Rows::Border, Rows::TextAndItsLook, Rows::BackColor(qvRGB(255, 255, 255)),
      Rows::Color(7, u"TitleBackColor", qvRGB(255, 255, 0), qvAccessMember<&This::title_color_>()),
      Rows::TitleFont(8), Rows::TitleHeight(9, 0), Rows::ObjectTypeOf(qvObjectTypeStickyNote),
      Rows::Hidden, Rows::WithDefault(Rows::Annotation, 1),
      Attribute{.Id = 26,
                .Category = '*',
                .Name = u"TitleTextColor",
                .Type = AttributeType::Color,
                .HelpString = u"Title text color",
                .Access = qvAccessMember<&This::title_text_color_>()},
      Rows::WithId(Rows::LayerID, 110));
  // Built at the first call and then shared by all notes; the rows themselves are joined at
  // compile time.
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvStickyNote::OnAttributeChanged(const Attribute& attribute) {
  // A change of width or colour makes the border the note's own, unless its width is 0, which
  // takes that back. While it is set, KeysTellLook is false.
  if (attribute.Id == Rows::BorderWidth.Id || attribute.Id == Rows::BorderColor.Id)
    has_own_border_ = GetBorder().width != 0;
  return qvComment::OnAttributeChanged(attribute);
}

bool qvStickyNote::CopyFrom(qvObject& source) {
  if (!qvComment::CopyFrom(source)) return false;
  const auto& other = static_cast<const qvStickyNote&>(source);
  // Neither of these has a row in the attribute table, so they are copied by hand.
  has_own_border_ = other.has_own_border_;
  offset_ = other.offset_;
  return true;
}

// The window may reach over the edge of the page, but nobody finds an icon there.
void qvStickyNote::PlaceMark(qvPoint) {
  // The icon goes where the window's corner and the remembered offset put it. offset_ stays as it
  // is even if the page edge holds the icon back, so the old distance returns once there is room.
  qvPoint corner{note_.left - offset_.x, note_.top - offset_.y};
  if (const std::optional<qvPoint> page = GetPageSize()) {
    // The lower bound comes last, so on a page narrower than the icon the result is 0, not
    // negative. With a page 12000 wide and an icon of 320, a wanted 11740 becomes 11680.
    corner.x = std::max(std::min(corner.x, page->x - mark_.Width()), 0);
    corner.y = std::max(std::min(corner.y, page->y - mark_.Height()), 0);
  }
  mark_ = mark_.Offset(corner.x - mark_.left, corner.y - mark_.top);
}

void qvStickyNote::PlaceNote() {
  // The usual offset is half the icon's size: an icon at 1000, 2000 asks for a window at 1160,
  // 2190.
  const qvPoint corner{mark_.left + usual_offset.x, mark_.top + usual_offset.y};
  PutNoteOnPage(corner, corner.y);
  // Measured from where the window really ended up, so that PlaceMark leads back to the same icon
  // corner.
  offset_ = {note_.left - mark_.left, note_.top - mark_.top};
}

void qvStickyNote::DrawMark(qvDC& dc) {
  qvDrawNoteIcon(dc, GetAnnotatedRect(), icon_, title_color_, title_text_color_);
}

void qvStickyNote::DrawNote(qvDC& dc) {
  DrawNoteIn(dc, {title_color_, title_text_color_, back_color_});
}

// While it is open, the border lies around the note.
void qvStickyNote::DrawAppearance(qvDC& dc) {
  DrawMark(dc);
  const qvObjectBorder& border = GetBorder();
  if (!open_ && border.width != 0 && border.color != qvNoColor) DrawBorder(dc, true);
}

HRESULT qvStickyNote::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  const HRESULT result = qvComment::ReadFromPDFAnnotation(annotation);
  if (FAILED(result)) return result;
  // Without a C in the file the title keeps the colour it had.
  if (annotation.C.GetCount() > 0) title_color_ = qvColorToCOLORREF(annotation.C);
  mark_.right = mark_.left + icon_width;
  mark_.bottom = mark_.top + icon_height;
  PlaceNote();
  ApplyRect();
  // Comes last, so that the placing above doesn't leave a freshly read note marked as changed.
  SetModified(false);
  return result;
}

void qvStickyNote::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvComment::DescribeAnnotation(description);
  description.keys.SetColor("C", title_color_);
  // Not all readers know that of notes.
  const std::int32_t flags = description.keys.Get("F").ToInteger() | AnnotationFlag::NoRotate;
  // Added to the flags that the base method has put there, so it has to run after it.
  description.keys.Set("F", qvVariant::Integer(flags));
}

void qvStickyNote::ReadWindowLook(const qvAnnotationKeys& look) {
  qvComment::ReadWindowLook(look);
  // With no keys at all the fields keep their values; as soon as there is one, all four are taken
  // from the keys.
  if (look.GetAll().IsEmpty()) return;
  back_color_ = ToColor(look.Get("BackColor"));
  title_text_color_ = ToColor(look.Get("TitleTextColor"));
  icon_ = look.Get("Bitmap").ToInteger();
  has_own_border_ = look.Get("HasBorder").ToBoolean();
}

void qvStickyNote::DescribeWindowLook(qvAnnotationKeys& look) const {
  qvComment::DescribeWindowLook(look);
  // The key names must match those in ReadWindowLook. The title colour is missing here because C
  // carries it.
  look.Set("BackColor", FromColor(back_color_));
  look.Set("TitleTextColor", FromColor(title_text_color_));
  look.Set("Bitmap", qvVariant::Integer(icon_));
  look.Set("HasBorder", qvVariant::Boolean(has_own_border_));
}
