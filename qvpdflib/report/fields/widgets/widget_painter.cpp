/*
 * Draws what a form widget shows, its box and its value, into a device context, in twips with y
 * growing downwards. DrawBox paints background, bevel and border; DrawValue clips to the inside of
 * the border and chooses by the type of field between button, signature, list and text. Text of
 * each kind ends in DrawFrom, which places it by its first baseline and has LayOut pick a font
 * that can show it. The same measures serve DescribeEditing, HasRoomFor and CountRows, so that
 * editing, checking and drawing agree about sizes. An automatic font size, stored as 0, is worked
 * out from the room at hand.
 */
#include "report/fields/widgets/widget_painter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "colorspace/images/image.h"
#include "core/text/font_names.h"
#include "dc/device.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/objects/annotations/appearance.h"
#include "report/signing/signature_field.h"
#include "report/text/layout/long_text.h"
#include "report/text/layout/visual_order.h"

namespace {

using Part = qvWidgetLook::Part;

constexpr float twips = qvTwipsPerPoint;
// In twips like the other lengths here, so 2 points.
constexpr float padding = 40;         // between border and text
constexpr float line_height = 1.15f;  // em, as is the next
constexpr float baseline = 0.9f;      // below the top of a line
constexpr float usual_size = 12;      // points; of lines and lists whose size is automatic
constexpr float smallest_size = 4;
// A comb with a larger maximum length is treated as ordinary text, which bounds the dividers and
// cells to draw.
constexpr int most_cells = 1000;
constexpr COLORREF selection_color = qvRGB(153, 193, 218);

void Fill(qvDC& dc, qvPathBuilder& path, COLORREF color) {
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(color));
  // With the winding rule, the place where two bars of a cross overlap stays filled; both run the
  // same way round.
  dc.DrawPath(path.Finish(), FillRule::Winding);
}

// Needs at least one corner, as the first is read without a check.
void AddPolygon(qvPathBuilder& path, std::initializer_list<qvPointF> corners) {
  path.MoveTo(*corners.begin());
  for (const qvPointF* corner = corners.begin() + 1; corner != corners.end(); ++corner)
    path.LineTo(*corner);
  path.Close();
}

// Changes both sides by half the difference, so the centre stays: a 10 by 20 rectangle and a side
// of 10 give the middle 10 by 10.
qvRectF SquareIn(const qvRectF& rect, float side) {
  return rect.Inflated((side - rect.Width()) / 2, (side - rect.Height()) / 2);
}

qvRectF SquareIn(const qvRectF& rect) {
  return SquareIn(rect, std::min(rect.Width(), rect.Height()));
}

// In the square from 0 to 1. The letters are those of the font that readers take the signs from.
qvPathRef MakeSign(char16_t letter) {
  qvPathBuilder path;
  switch (letter) {
    case u'l':
      path.AddEllipse({0.15f, 0.15f, 0.85f, 0.85f});
      break;
    case u'n':
      path.AddRectangle({0.12f, 0.12f, 0.88f, 0.88f});
      break;
    case u'u':
      AddPolygon(path, {{0.5f, 0}, {1, 0.5f}, {0.5f, 1}, {0, 0.5f}});
      break;
    case u'8':
      AddPolygon(path, {{0.14f, 0}, {1, 0.86f}, {0.86f, 1}, {0, 0.14f}});
      AddPolygon(path, {{0.86f, 0}, {1, 0.14f}, {0.14f, 1}, {0, 0.86f}});
      break;
    case u'H':
      // A five-pointed star: ten corners 36 degrees apart, outer and inner radius in turn,
      // starting at the top at (0.5, 0.01).
      for (int i = 0; i < 10; ++i) {
        const float radius = i % 2 == 0 ? 0.53f : 0.2f;
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 5;
        path.LineTo({0.5f + radius * std::sin(angle), 0.54f - radius * std::cos(angle)});
      }
      path.Close();
      break;
    // The check mark, for u'4' and for any letter without a shape of its own.
    default:
      AddPolygon(
          path,
          {{0, 0.58f}, {0.15f, 0.44f}, {0.36f, 0.66f}, {0.85f, 0.04f}, {1, 0.16f}, {0.38f, 0.96f}});
  }
  return path.Finish();
}

// Measuring in HasRoomFor and drawing both pass through here, because cutting and joining change
// the width of a text.
qvString Drawable(const qvString& text) {
  return qvString::FromWide(qvJoinArabic(qvCutLongText(text.ToWide())));
}

// Steps by characters and not by UTF-16 units, so a character of two units gets one star.
qvString Stars(const qvString& text) {
  const std::u16string wide = text.ToWide();
  std::u16string stars;
  for (std::size_t at = 0; at < wide.size(); NextCharacter(wide, at))
    stars += u'*';
  return qvString::FromWide(stars);
}

}  // namespace

// Text appearance and border width are read once, here, while colours, style and captions are read
// from the widget at each use. After a change to the widget, make a new painter.
qvWidgetPainter::qvWidgetPainter(const qvFieldEx& field, qvPDFAcroFormField& widget,
                                 const qvRectF& box)
    : field_(field),
      widget_(widget),
      look_(field.GetDocument(), widget),
      text_(look_.GetText()),
      box_(box),
      border_(look_.GetRGB(Part::Border) == qvNoColor ? 0 : look_.GetBorderWidth() * twips) {
  // At most a quarter of the shorter side. A beveled edge is twice as wide as the border, so even
  // then both edges together take no more than the whole box and the inside can't turn negative.
  border_ = std::min({border_, box.Width() / 4, box.Height() / 4});
}

// ---- The box ----

int qvWidgetPainter::GetCellCount() const {
  using enum PDFFieldFlag;
  // Multiline and password fields ignore the comb flag, and a comb without a maximum length has no
  // cells; 0 means ordinary text.
  const bool is_comb = field_.GetType() == qvObjectTypeTextFormField && field_.Has(Comb) &&
                       !field_.Has(Multiline) && !field_.Has(Password);
  const int count = is_comb ? field_.GetKeys().GetMaxLength() : 0;
  return count <= most_cells ? count : 0;
}

char16_t qvWidgetPainter::GetSign() const {
  // The first letter of the normal caption decides. Without one, a radio button gets the circle,
  // and a check box the cross or the check mark, as the document's setting says.
  if (const char16_t letter = look_.GetCaption(PDFAppearance::Normal).GetAt(0)) return letter;
  if (field_.Has(PDFFieldFlag::Radio)) return u'l';
  return field_.GetDocument()->GetSetting(u"CheckboxDrawsX").ToInteger() ? u'8' : u'4';
}

// Box, bevel and border all ask this, so they agree on the shape. A radio button with another
// sign, such as a star, keeps a rectangular box.
bool qvWidgetPainter::IsRound() const {
  const auto* const button = dynamic_cast<const qvButtonField*>(&field_);
  return button && button->GetKind() == qvButtonField::Kind::RadioButton && GetSign() == u'l';
}

qvRectF qvWidgetPainter::GetInner() const {
  const Style style = look_.GetBorderStyle();
  // Beveled and inset borders have a second band of the same width inside the line, which
  // DrawBevel fills.
  const float edge = style == Style::Beveled || style == Style::Inset ? 2 * border_ : border_;
  return box_.Inflated(-edge, -edge);
}

void qvWidgetPainter::DrawBox(qvDC& dc) const {
  if (const COLORREF back = look_.GetRGB(Part::Back); back != qvNoColor) {
    qvPathBuilder area;
    IsRound() ? area.AddEllipse(SquareIn(box_)) : area.AddRectangle(box_);
    Fill(dc, area, back);
  }
  // Without a border the dividers of a comb are missing too, as DrawBorder draws them.
  if (border_ <= 0) return;
  DrawBevel(dc);
  DrawBorder(dc);
}

void qvWidgetPainter::DrawBorder(qvDC& dc) const {
  const Style style = look_.GetBorderStyle();
  qvPen pen(border_, look_.GetRGB(Part::Border));
  if (style == Style::Dashed) pen.SetDashArray(look_.GetDashes());
  dc.SelectPen(pen);
  dc.SelectBrush(qvFill::None());
  // A pen covers half its width on either side of the line. Moved inwards by that half, a border
  // of 20 runs 10 inside the edge and covers 0 to 20, all within the box.
  const qvRectF middle = box_.Inflated(-border_ / 2, -border_ / 2);
  // Returns before the dividers, so an underlined comb has none.
  if (style == Style::Underline)
    return dc.DrawLine(box_.left, middle.bottom, box_.right, middle.bottom);
  IsRound() ? dc.DrawEllipse(SquareIn(middle)) : dc.DrawRectangle(middle);

  const int cells = GetCellCount();
  // Only the lines between cells: 4 cells in a width of 400 give 100, 200 and 300. They divide the
  // whole box, as DrawComb does for its characters.
  for (int i = 1; i < cells; ++i) {
    const float x = box_.left + box_.Width() * static_cast<float>(i) / static_cast<float>(cells);
    dc.DrawLine(x, middle.top, x, middle.bottom);
  }
}

// The light comes from the upper left.
void qvWidgetPainter::DrawBevel(qvDC& dc) const {
  const Style style = look_.GetBorderStyle();
  if (style != Style::Beveled && style != Style::Inset) return;
  const COLORREF back = look_.GetRGB(Part::Back);
  // Halves each channel at once. The mask drops the bit that the shift moves in from the
  // neighbouring channel, so 0xC0C0C0 becomes 0x606060. Without a background, white is halved.
  const COLORREF shaded = (back == qvNoColor ? 0xFFFFFF : back) >> 1 & 0x7F7F7F;
  const COLORREF upper = style == Style::Beveled ? qvRGB(255, 255, 255) : qvRGB(128, 128, 128);
  const COLORREF lower = style == Style::Beveled ? shaded : qvRGB(191, 191, 191);
  const qvRectF out = box_.Inflated(-border_, -border_);
  const qvRectF in = GetInner();
  // The band between the border and the inside is filled in two halves that meet at the lower left
  // and upper right corners.
  for (const bool is_upper : {true, false}) {
    qvPathBuilder half;
    if (IsRound()) {
      // The inner arc runs back against the outer one, so together they enclose half a ring.
      half.AddArc(SquareIn(out), is_upper ? 135 : -45, 180);
      half.AddArc(SquareIn(in), is_upper ? 315 : 135, -180);
    } else {
      AddPolygon(half, {{out.left, out.bottom},
                        is_upper ? qvPointF{out.left, out.top} : qvPointF{out.right, out.bottom},
                        {out.right, out.top},
                        {in.right, in.top},
                        is_upper ? qvPointF{in.left, in.top} : qvPointF{in.right, in.bottom},
                        {in.left, in.bottom}});
    }
    Fill(dc, half, is_upper ? upper : lower);
  }
}

// The moment matters only to push buttons, which may have a caption for each, and the state only
// to buttons with a sign. Combo boxes fall through to DrawText like text fields.
void qvWidgetPainter::DrawValue(qvDC& dc, PDFAppearance when, bool on) const {
  if (GetInner().IsEmpty()) return;
  dc.SetClipPath(qvClip::Rectangle(nullptr, GetInner()));
  const auto* const choice = dynamic_cast<const qvChoiceField*>(&field_);
  if (field_.GetType() == qvObjectTypeButtonFormField) {
    if (field_.Has(PDFFieldFlag::PushButton)) DrawPushButton(dc, when);
    if (on) DrawSign(dc);
  } else if (const auto* const signature = dynamic_cast<const qvSignatureField*>(&field_)) {
    DrawSignature(dc, signature->GetPrepared());
  } else if (choice && !choice->IsComboBox()) {
    DrawList(dc, *choice);
  } else {
    DrawText(dc);
  }
}

// ---- Text ----

qvTextFont qvWidgetPainter::FontAt(float size) const {
  qvFontRecord font = qvParseFontKey(text_.font_key.ToWide()).value_or(qvFontRecord());
  // Rounds to a hundredth of a point, then scales to the ten-thousandths of a font key: 12.346
  // gives 1235, so 123500.
  font.size = static_cast<std::int32_t>(std::lround(size * 100)) * 100;
  return {field_.GetDocument(), qvString::FromWide(qvMakeFontKey(font)), text_.font};
}

// That of the widget. For letters that neither this nor any installed font has, one by which the
// widget has shown such letters so far.
qvRef<qvPDFFont> qvWidgetPainter::FindFontFor(const qvString& text) const {
  // Text whose letters all lie below this code keeps the widget's font without any search.
  constexpr char16_t first_foreign = 0x250;
  const std::u16string wide = text.ToWide();
  // Spaces and control characters don't count as missing, as they have no shape to show.
  const auto count_missing = [&](const qvPDFFont& font) {
    return std::ranges::count_if(wide,
                                 [&](char16_t c) { return c > u' ' && !font.FindShownCode(c); });
  };
  if (std::ranges::none_of(wide, [](char16_t c) { return c >= first_foreign; }) ||
      (text_.font && count_missing(*text_.font) == 0))
    return text_.font;
  // If an installed font of this key has all the letters, the search through the old pictures
  // isn't needed.
  const qvRef<qvPDFFont> installed = field_.GetDocument()->CreateAppearanceFont(text_.font_key);
  if (installed && std::ranges::none_of(installed->ReadCodes(text), &IqvLineFont::Code::missing))
    return text_.font;

  const qvRef<qvPDFResource> shown = widget_.FindAppearanceByState();
  qvRef<qvPDFFont> best = text_.font;
  // A font must miss fewer letters than the best so far to replace it, so the widget's own stays
  // if none does, and the first of equals wins.
  auto fewest = static_cast<std::ptrdiff_t>(wide.size());
  if (!shown) return best;
  for (const auto& [key, link] : shown->GetResources().GetLinks()) {
    auto* const font =
        key.type == ResourceType::Font ? dynamic_cast<qvPDFFont*>(link.Get()) : nullptr;
    // A resource that is no font gets the very count it would have to beat. The next test
    // therefore skips it, and past that test the pointer isn't null.
    const std::ptrdiff_t missing = font ? count_missing(*font) : fewest;
    if (missing >= fewest) continue;
    best = qvRef<qvPDFFont>(font);
    fewest = missing;
  }
  return best;
}

// Measuring and drawing both come through here, so a width that was measured is one for the same
// font that is drawn.
qvFormatText qvWidgetPainter::LayOut(const qvString& text, float size,
                                     const qvTextLayout& layout) const {
  qvTextFont font = FontAt(size);
  font.own = FindFontFor(text);
  return qvFormatText(text, text_.color, font, layout);
}

qvEditableText qvWidgetPainter::DescribeEditing() const {
  const bool has_lines = field_.Has(PDFFieldFlag::Multiline);
  qvRectF area = GetInner().Inflated(-padding, has_lines ? -padding / 2 : 0);
  // With an empty text FitLine has no width to respect, so the height alone sets the size and it
  // doesn't change while typing. A multiline field starts at the usual size instead.
  const float automatic = has_lines ? usual_size : FitLine({}, area.Inflated(0, -padding / 2));
  const float size = text_.size > 0 ? text_.size : automatic;
  // Some fields are lower than a line of their font.
  area = area.Inflated(0, std::max(size * twips * line_height - area.Height(), 0.0f) / 2);
  TextFormat format;
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(text_.color));
  // A value of the widget's own goes before that of the field, as in GetShownText.
  const qvVariant own = widget_.GetWidgetValue();
  const qvString value = own.IsEmpty() ? field_.GetValue() : field_.ReadValue(own);
  // Only a multiline text of automatic size asks to have its font fitted while editing; a single
  // line has its size from above.
  qvEditableText editable{
      .text = FString(value, format),
      .font = FontAt(size),
      .layout = {.box = area,
                 .horizontal = static_cast<Across>(look_.GetAlignment() + 1),
                 .vertical = has_lines ? qvTextLayout::Down::Top : qvTextLayout::Down::Center,
                 .line_height = has_lines ? size * twips * line_height : 0,
                 .single_line = !has_lines,
                 .masked = field_.Has(PDFFieldFlag::Password)},
      .color = text_.color,
      .background = look_.GetRGB(Part::Back),
      .is_rich = false,
      .fits_font = has_lines && text_.size <= 0,
      .max_length = field_.GetKeys().GetMaxLength()};
  editable.FollowLetters();
  return editable;
}

// What fonts say of their height differs too much to place a line by it.
void qvWidgetPainter::DrawFrom(qvDC& dc, const qvString& text, float size, qvTextLayout layout,
                               float first_baseline) const {
  if (text.IsEmpty()) return;
  layout.line_height = size * twips * line_height;
  // The first layout serves to learn the ascent and the line breaks. The box is then moved so that
  // the first baseline falls where the caller wants it, whatever ascent the font reports.
  const qvFormatText measured = LayOut(text, size, layout);
  layout.box.top = first_baseline - measured.GetAscent();
  const std::u16string characters = text.ToWide();
  if (std::ranges::none_of(characters, qvIsRightToLeft)) return LayOut(text, size, layout).Draw(dc);
  // Lines are broken in reading order first and each is reordered after that; reordering the whole
  // text would put its end on the first line. As single lines they can't break a second time.
  layout.single_line = true;
  for (const qvFormatText::Line& line : measured.GetLines()) {
    const std::u16string shown =
        qvInVisualOrder(characters.substr(line.start, line.visible_end - line.start));
    LayOut(qvString::FromWide(shown), size, layout).Draw(dc);
    layout.box.top += layout.line_height;
  }
}

// The size in points. An automatic one is the largest at which the line fits.
float qvWidgetPainter::FitLine(const qvString& text, const qvRectF& area) const {
  if (text_.size > 0) return text_.size;
  // The size at which a line fills the height: 276 twips give 276 / 20 / 1.15 = 12 points.
  const float size = std::min(area.Height() / twips / line_height, 1000.0f);
  const float width = LayOut(text, size, {.single_line = true}).GetTextWidth();
  // Width grows with size, so one division is enough: a text 400 wide at 12 points in a room of
  // 200 gets 6. Below the smallest size it doesn't shrink, and what is too long is cut by the clip
  // of DrawValue.
  return std::max(width > area.Width() ? size * area.Width() / width : size, smallest_size);
}

void qvWidgetPainter::DrawLine(qvDC& dc, const qvString& text, float size, const qvRectF& area,
                               Across across) const {
  // Centres the line and not the letters. At 10 points a line is 230 high, so in an area from 0 to
  // 400 it starts at 85 and its baseline is at 85 + 180 = 265.
  const float top = (area.top + area.bottom - size * twips * line_height) / 2;
  DrawFrom(dc, text, size, {.box = area, .horizontal = across, .single_line = true},
           top + size * twips * baseline);
}

void qvWidgetPainter::DrawLines(qvDC& dc, const qvString& text, const qvRectF& area,
                                Across across) const {
  const qvTextLayout layout{.box = area, .horizontal = across};
  // Lays out the whole text again at each size, as the number of lines changes with it.
  const auto height_at = [&](float size) {
    const auto lines = static_cast<float>(LayOut(text, size, layout).GetLines().size());
    return lines * size * twips * line_height;
  };
  float size = text_.size > 0 ? text_.size : usual_size;
  // Shrinks from 12 points by halves down to 4, at most 16 steps. If the time for the page is
  // over, the size reached so far is used. A size given by the widget isn't touched, even if the
  // text is too high.
  while (text_.size <= 0 && size > smallest_size && height_at(size) > area.Height() &&
         !qvPageWork::IsOver())
    size -= 0.5f;
  // A box that is lower than a line shows its middle.
  const float top = area.top + std::min(area.Height() - size * twips * line_height, 0.0f) / 2;
  DrawFrom(dc, text, size, layout, top + size * twips * baseline);
}

qvString qvWidgetPainter::GetShownText() const {
  const qvVariant own = widget_.GetWidgetValue();
  return own.IsEmpty() ? field_.GetShownText() : field_.ReadValue(own);
}

void qvWidgetPainter::DrawText(qvDC& dc) const {
  const bool is_text = field_.GetType() == qvObjectTypeTextFormField;
  qvString text = GetShownText();
  if (is_text && field_.Has(PDFFieldFlag::Password)) text = Stars(text);
  // The comb gets the text before letters are joined, since each character stands alone in its
  // cell.
  if (GetCellCount() > 0) return DrawComb(dc, text);
  text = Drawable(text);
  const auto across = static_cast<Across>(look_.GetAlignment() + 1);
  const qvRectF area = GetInner().Inflated(-padding, 0);
  if (is_text && field_.Has(PDFFieldFlag::Multiline))
    return DrawLines(dc, text, area.Inflated(0, -padding / 2), across);
  // The padding above and below only limits the size; the line is centred in the full height.
  DrawLine(dc, text, FitLine(text, area.Inflated(0, -padding / 2)), area, across);
}

bool qvWidgetPainter::HasRoomFor(const qvString& text) const {
  if (GetCellCount() > 0) return true;  // its characters are counted
  // Spaces and line ends after the last visible character take no room.
  int end = text.GetLength();
  while (end > 0 && text.GetAt(end - 1) <= u' ')
    --end;
  const qvString seen = text.Left(end);
  const qvString shown = Drawable(field_.Has(PDFFieldFlag::Password) ? Stars(seen) : seen);
  // An automatic size could shrink, so the text fits if it does at the smallest size.
  const float size = text_.size > 0 ? text_.size : smallest_size;
  const qvRectF inner = GetInner();
  const qvRectF area = inner.Inflated(-padding, -padding / 2);
  if (!field_.Has(PDFFieldFlag::Multiline))
    return LayOut(shown, size, {.single_line = true}).GetTextWidth() <= area.Width() + padding;
  const std::size_t lines = LayOut(shown, size, {.box = area}).GetLines().size();
  // Only the last baseline has to lie inside, so descenders may reach over the edge. Three lines
  // at 10 points end at (2 * 1.15 + 0.9) * 200 = 640 below the top. A single line counts as
  // fitting at any height.
  const float last_baseline =
      area.top + (static_cast<float>(lines - 1) * line_height + baseline) * size * twips;
  return lines <= 1 || last_baseline <= inner.bottom;
}

void qvWidgetPainter::DrawComb(qvDC& dc, const qvString& text) const {
  std::u16string wide = text.ToWide();
  const auto cells = static_cast<std::size_t>(GetCellCount());
  // Cuts to the number of cells before reordering. In visual order the beginning of such a text
  // stands at the right, and a later cut would lose it instead of the end.
  if (std::ranges::any_of(wide, qvIsRightToLeft)) {
    std::size_t end = 0;
    for (std::size_t i = 0; i < cells && end < wide.size(); ++i)
      NextCharacter(wide, end);
    wide = qvInVisualOrder(wide.substr(0, end));
  }
  std::vector<qvString> characters;
  for (std::size_t at = 0; at < wide.size() && characters.size() < cells;) {
    const std::size_t start = at;
    NextCharacter(wide, at);
    characters.push_back(qvString::FromWide(wide.substr(start, at - start)));
  }
  const float width = box_.Width() / static_cast<float>(cells);
  qvRectF cell{box_.left, GetInner().top, box_.left + width, GetInner().bottom};
  // All cells share one size, measured by a wide letter, so characters don't differ in size with
  // their width.
  const float size = FitLine(qvString::FromBytes("W"), cell.Inflated(-border_, -padding / 2));
  // The free cells go before the text by alignment 0, 1 or 2: with 10 cells and 4 characters that
  // is 0, 3 or 6. There are never more characters than cells, so the difference can't wrap around.
  const std::size_t first = (cells - characters.size()) * look_.GetAlignment() / 2;
  cell = cell.Offset(width * static_cast<float>(first), 0);
  for (const qvString& character : characters) {
    DrawLine(dc, character, size, cell, Across::Center);
    cell = cell.Offset(width, 0);
  }
}

// The lower limit of one point keeps the height above zero, as CountRows divides by it; DrawList
// limits its font size alike.
float qvWidgetPainter::GetItemHeight() const {
  return (text_.size > 0 ? std::max(text_.size, 1.0f) : usual_size) * twips * line_height;
}

int qvWidgetPainter::CountRows() const {
  // A list that is up to a point too low for its last row still counts it: at 276 a row, a height
  // of 1370 gives 1390 / 276, so 5 rows and not 4.
  constexpr float missing = twips;  // lines of others are a little lower
  const float rows = (GetInner().Height() + missing) / GetItemHeight();
  // At least one row, even in a very low box, and few enough that the conversion to int can't
  // overflow.
  return static_cast<int>(std::clamp(rows, 1.0f, 1e6f));
}

void qvWidgetPainter::DrawList(qvDC& dc, const qvChoiceField& list) const {
  const std::vector<qvChoiceField::Item> items = list.GetItems();
  const std::vector<int> selected = list.GetSelectedIndices();
  const qvRectF inner = GetInner();
  const float size = text_.size > 0 ? std::max(text_.size, 1.0f) : usual_size;
  const float height = GetItemHeight();
  const int count = static_cast<int>(items.size());
  // Decides how far a list without a top index moves to show its first choice: with 5 rows and
  // choice 7 it starts at 7 - 5 + 1 = 3, so the choice is the last row.
  const int rows = CountRows();
  int index = std::clamp(list.GetTopIndex(), 0, count);
  // A list that says nothing of where it stands shows what was chosen.
  if (index == 0 && !selected.empty() && selected[0] >= rows) index = selected[0] - rows + 1;

  qvRectF row{inner.left, inner.top, inner.right, inner.top + height};
  // A last row that fits only in part is drawn as well, and the clip cuts it.
  for (; index < count && row.top < inner.bottom; ++index, row = row.Offset(0, height)) {
    // Relies on the selected indices being in ascending order, as does taking the first of them
    // for the topmost choice above.
    if (std::ranges::binary_search(selected, index)) {
      qvPathBuilder bar;
      bar.AddRectangle(row);
      Fill(dc, bar, selection_color);
    }
    DrawLine(dc, Drawable(items[static_cast<std::size_t>(index)].text), size,
             row.Inflated(-padding, 0), static_cast<Across>(look_.GetAlignment() + 1));
  }
}

// ---- Buttons ----

void qvWidgetPainter::DrawPushButton(qvDC& dc, PDFAppearance when) const {
  // Where the caption stands, as TP says it.
  enum Position { NoIcon, NoCaption, Below, Above, Right, Left, Overlaid };
  // A moment without a caption of its own shows the normal one.
  qvString caption = look_.GetCaption(when);
  if (caption.IsEmpty()) caption = look_.GetCaption(PDFAppearance::Normal);
  const qvPDFAppearanceMK* const characteristics = widget_.MK.Get();
  auto* const icon =
      dynamic_cast<qvPDFImage*>(characteristics ? characteristics->I.Get() : nullptr);
  // TP counts only with a usable icon. Without one the caption gets the whole inside, even if TP
  // asks for the icon alone.
  const int position = icon && icon->IsForm() ? characteristics->TP : NoIcon;

  qvRectF of_icon = GetInner();
  qvRectF of_text = of_icon;
  const float line = (text_.size > 0 ? text_.size : usual_size) * twips * line_height;
  const float middle = (of_icon.left + of_icon.right) / 2;
  // Each of these sets one edge for both parts, so icon and caption share the room without
  // overlapping. When overlaid, both keep all of it.
  if (position == Below) of_text.top = of_icon.bottom -= line;
  if (position == Above) of_text.bottom = of_icon.top += line;
  if (position == Right) of_text.left = of_icon.right = middle;
  if (position == Left) of_text.right = of_icon.left = middle;

  const qvRectF own = position == NoIcon ? qvRectF() : icon->GetMatrix().BoundsOf(icon->GetBBox());
  // A high caption line can leave no room for the icon, and an empty box of its own would mean
  // dividing by zero.
  if (!own.IsEmpty() && !of_icon.IsEmpty()) {
    // One scale for both directions keeps the proportions. The vertical one is negated in the
    // matrix, as the icon's y grows upwards, and for that reason the offset y adds the icon's
    // middle where x subtracts it.
    const float scale = std::min(of_icon.Width() / own.Width(), of_icon.Height() / own.Height());
    const float x = (of_icon.left + of_icon.right - (own.left + own.right) * scale) / 2;
    const float y = (of_icon.top + of_icon.bottom + (own.top + own.bottom) * scale) / 2;
    dc.DrawXObject({icon, {scale, 0, 0, -scale, x, y}});
  }
  if (position == NoCaption) return;
  caption = Drawable(caption);
  DrawLine(dc, caption, FitLine(caption, of_text.Inflated(-padding, -padding)), of_text,
           Across::Center);
}

void qvWidgetPainter::DrawSign(qvDC& dc) const {
  const qvRectF inner = GetInner();
  const float largest = SquareIn(inner).Width() * 0.8f;
  // The sign takes 0.8 of its font size, but at most 0.8 of the inner square: 10 points give 160
  // twips where 240 would fit.
  const float side = text_.size > 0 ? std::min(text_.size * twips * 0.8f, largest) : largest;
  const qvRectF square = SquareIn(inner, side);
  qvPathBuilder sign;
  sign.Append(*MakeSign(GetSign()), {side, 0, 0, side, square.left, square.top});
  Fill(dc, sign, text_.color);
}

// ---- Signatures ----

// The picture takes up to the left half, and all where there is no text.
void qvWidgetPainter::DrawSignature(qvDC& dc, const qvPreparedSignature& signature) const {
  qvRectF area = GetInner().Inflated(-padding, -padding);
  // Without a picture the size stays zero, which skips the drawing below and leaves the whole area
  // to the text.
  const qvPointF size =
      signature.shown_picture ? signature.shown_picture->GetSeenSize() : qvPointF();
  if (area.IsEmpty()) return;
  if (size.x > 0 && size.y > 0) {
    // Picture of 100 by 100, area of 400 by 200 with text: the room is 200, the scale 2, and the
    // text starts 240 from the left, after the picture and the padding. A narrower picture leaves
    // more than half to the text.
    const float room = signature.shown_text.IsEmpty() ? area.Width() : area.Width() / 2;
    const float scale = std::min(room / size.x, area.Height() / size.y);
    const float width = size.x * scale, height = size.y * scale;
    signature.shown_picture->DrawSeenImage(
        dc, {width, 0, 0, -height, area.left, (area.top + area.bottom + height) / 2});
    area.left += width + padding;
  }
  if (!signature.shown_text.IsEmpty()) DrawLines(dc, signature.shown_text, area, Across::Left);
}
