/*
 * Works out colours, border and sign of a widget from its pictures. PictureReader draws the off
 * picture, then for a switch the on picture, into a device that lists shapes, and parts these into
 * boxes and all else. The order matters: the list and the count of boxes start anew with each
 * picture, while the look gathers over both. No value comes back for a button whose pictures don't
 * fit such a look.
 */
#include "report/fields/widgets/pictured_look.h"

#include <algorithm>
#include <string_view>

#include "colorspace/spaces/color_values.h"
#include "dc/device.h"
#include "fonts/font.h"
#include "pdf/document/annotations/appearance_forms.h"
#include "platform/page_work.h"
#include "platform/units.h"
#include "report/document/report_doc.h"

namespace {

using Keys = qvPDFAcroFormField;
using Color = qvWidgetLook::Color;

// A colour is qvNoColor where nothing is filled or drawn as a line.
struct PicturedShape {
  qvPathRef path;  // null for text
  COLORREF fill = qvNoColor;
  COLORREF line = qvNoColor;
  float line_width = 0;  // twips
  char16_t letter = 0;
};

// Lists what is drawn, up to more than any simple box with its sign has.
class PictureShapes : public qvDC {
 public:
  void DrawPath(const qvPathRef& path, FillRule) override {
    const qvFill& fill = State().fill;
    const qvPen& pen = State().pen;
    // A brush or hatching can't be told as one colour.
    is_simple &= !fill.brush && fill.style != FillStyle::Hatch;
    const bool has_line = pen.IsVisible();
    if (!path->IsEmpty() && (fill.IsVisible() || has_line))
      Add({path, fill.IsVisible() ? fill.color : qvNoColor, has_line ? pen.GetColor() : qvNoColor,
           pen.GetWidth()});
  }
  // Images are only noted here; ReadPicture allows them when the widget has an icon.
  bool NeedsImage(const qvRectF&) override {
    has_image = true;
    return false;
  }
  bool TakeText(const qvContentText& text) override {
    const std::string_view font = text.font.BaseFont.View();
    // A single code in such a font is kept as a sign, like "4" for a check mark. Other text is
    // listed with the letter 0.
    const bool is_sign = text.codes.size() == 1 &&
                         (font.find("Dingbats") != font.npos || font.find("ZaD") != font.npos);
    const auto letter = is_sign ? static_cast<char16_t>(text.codes[0].code) : char16_t(0);
    if (!text.codes.empty()) Add({nullptr, State().text_color, qvNoColor, 0, letter});
    return true;
  }

  std::vector<PicturedShape> shapes;
  bool is_simple = true;
  bool has_image = false;

 private:
  void Add(PicturedShape shape) {
    constexpr std::size_t most_shapes = 20;
    // The limit bounds the list: a 21st shape isn't kept and makes the picture count as not
    // simple.
    shapes.size() < most_shapes ? shapes.push_back(std::move(shape)) : void(is_simple = false);
  }
};

// Equal parts become one component, as a form stores greys: 0x808080 gives one number, 0x0000FF
// three.
Color ToComponents(COLORREF rgb) {
  const CVariantArray color = qvCOLORREFToColor(rgb & 0xFFFFFF);
  if (color.GetFloat(0) == color.GetFloat(1) && color.GetFloat(1) == color.GetFloat(2))
    return {color.GetFloat(0)};
  return {color.GetFloat(0), color.GetFloat(1), color.GetFloat(2)};
}

bool HasCurves(const qvPath& path) {
  return std::ranges::count(path.Verbs(), qvPath::Verb::CurveTo) > 0;
}

// A frame or ground as large as the widget; signs are smaller, or are lines.
bool IsBox(const PicturedShape& shape, const qvRectF& area) {
  // On a widget of 400 by 400 twips a box needs at least 300 each way. A large cross of straight
  // lines is no rectangle and has no curves, so it stays a sign.
  if (!shape.path) return false;
  const qvRectF bounds = shape.path->Bounds();
  constexpr float part = 0.75f;
  return bounds.Width() >= area.Width() * part && bounds.Height() >= area.Height() * part &&
         (shape.path->AsRectangle() || HasCurves(*shape.path));
}

class PictureReader {
 public:
  PictureReader(qvReportDoc& document, const Keys& widget)
      : document_(document), widget_(widget), points_(widget.GetRect()) {
    area_ = {0, 0, qvPointsToTwips(points_.Width()), qvPointsToTwips(points_.Height())};
  }

  std::optional<qvPicturedLook> Read() {
    const std::uint32_t flags = widget_.GetFieldFlags();
    const std::string_view type = widget_.GetFieldType();
    const bool is_text = type == "Tx" || type == "Ch";
    const bool is_push = (flags & static_cast<std::uint32_t>(PDFFieldFlag::PushButton)) != 0;
    const bool is_switch = type == "Btn" && !is_push;
    const qvAppearanceForms pictures(widget_, PDFAppearance::Normal);
    // A picture without states counts as off, so there is no separate one for on.
    const auto is_off = [&](std::string_view state) {
      return !pictures.HasStates() || state == "Off";
    };
    const qvRef<qvPDFResource> off = pictures.Find(is_off);
    const qvRef<qvPDFResource> on =
        is_switch ? pictures.Find([&](std::string_view state) { return !is_off(state); }) : nullptr;
    // A missing off picture is no failure: a check box may have only the one for on.
    const bool is_read = !off || ReadPicture(*off);
    // Text and choice fields always get an answer, though an empty one when the picture is too
    // complex.
    if (is_text) return is_read ? look_ : qvPicturedLook();
    if (!is_read) return std::nullopt;
    // While off, a button may show nothing but its box; only a push button may add its caption.
    if (!others_.empty() && !(is_push && HasCaption())) return std::nullopt;
    // Kept now, since reading the second picture resets the count.
    const std::size_t boxes = boxes_;
    if (on && !ReadPicture(*on)) return std::nullopt;
    // What is there only while the button is on is its sign, as large as it may be.
    if (boxes == 0 && boxes_ > 0) {
      if (!others_.empty()) return std::nullopt;
      // The new look is built in full before it replaces the old one, so the old colours can still
      // be read. A black disc that is there only when on becomes the sign "l" with black as text
      // colour and no ground.
      look_ = {.back = {},
               .border = {},
               .sign = is_round_ ? u'l' : u'n',
               .text = look_.back.empty() ? look_.border : look_.back};
    }
    if (is_switch && !ReadSign((flags & static_cast<std::uint32_t>(PDFFieldFlag::Radio)) != 0))
      return std::nullopt;
    return look_;
  }

 private:
  bool HasCaption() const {
    const qvPDFAppearanceMK* const look = widget_.MK.Get();
    const auto is_text = [](const PicturedShape& shape) { return !shape.path; };
    return look && !look->CA.IsEmpty() && std::ranges::all_of(others_, is_text);
  }

  // Parts it into the box and all else.
  bool ReadPicture(qvPDFResource& picture) {
    const qvPageWork work;
    PictureShapes device;
    // Points become twips and the direction turns over: in a widget 20 points high, 20 lands on 0
    // and 0 on 400.
    qvDrawAppearance(document_, picture, {0, 0, points_.Width(), points_.Height()},
                     {qvTwipsPerPoint, 0, 0, -qvTwipsPerPoint, 0, area_.bottom}, device);
    others_.clear();
    boxes_ = 0;
    bool is_like_a_box = true;
    for (const PicturedShape& shape : device.shapes) {
      if (!IsBox(shape, area_)) {
        others_.push_back(shape);
        continue;
      }
      ++boxes_;
      const bool is_round = HasCurves(*shape.path);
      // The first box of a picture sets the form, and further ones must match it. It isn't
      // compared with the box of the other picture.
      is_like_a_box &= boxes_ == 1 || is_round == is_round_;
      is_round_ = is_round;
      is_like_a_box &= TakeBox(shape);
    }
    const bool has_icon = widget_.MK.Get() && !widget_.MK.Get()->I.IsEmpty();
    return is_like_a_box && device.is_simple && (!device.has_image || has_icon);
  }

  // Both pictures of a button have it. False for a second ground or frame that looks otherwise.
  bool TakeBox(const PicturedShape& shape) {
    bool is_alike = true;
    if (shape.fill != qvNoColor) {
      const Color back = ToComponents(shape.fill);
      // Empty means that no ground was seen yet, so the first one always fits.
      is_alike &= look_.back.empty() || look_.back == back;
      look_.back = back;
    }
    if (shape.line != qvNoColor) {
      const Color border = ToComponents(shape.line);
      is_alike &= look_.border.empty() || look_.border == border;
      look_.border = border;
      // Back to points: a line of 30 twips is stored as 1.5.
      look_.border_width = shape.line_width / qvTwipsPerPoint;
    }
    return is_alike;
  }

  // False for a box of another form than it would get.
  bool ReadSign(bool is_radio) {
    constexpr std::u16string_view known = u"l4nu8H";
    const qvPDFAppearanceMK* const stored = widget_.MK.Get();
    // The stored caption goes before the drawn sign when the form of the box is checked below, but
    // doesn't replace the sign in the look.
    char16_t sign = stored ? stored->CA.GetAt(0) : char16_t(0);
    for (const PicturedShape& shape : others_) {
      look_.text = ToComponents(shape.fill != qvNoColor ? shape.fill : shape.line);
      if (shape.path) {
        // Curves are tried first, so a round shape is never taken for a check mark. Two crossed
        // lines without a fill give "8"; a filled outline that is no rectangle gives "4".
        look_.sign = HasCurves(*shape.path)      ? u'l'
                     : shape.path->AsRectangle() ? u'n'
                     : shape.fill == qvNoColor   ? u'8'
                                                 : u'4';
      } else if (known.find(shape.letter) != known.npos) {
        look_.sign = shape.letter;
      }
    }
    if (!sign) sign = look_.sign;
    // Only a radio button with a disc, or without a sign, is expected to be round. A round box
    // around a "4" is therefore refused, while without ground and frame any form will do.
    const bool is_drawn_round = is_radio && (sign == u'l' || !sign);
    return (look_.back.empty() && look_.border.empty()) || is_drawn_round == is_round_;
  }

  qvReportDoc& document_;
  const Keys& widget_;
  qvRectF points_;
  qvRectF area_;  // twips
  qvPicturedLook look_;
  std::vector<PicturedShape> others_;  // of the picture that was read last
  std::size_t boxes_ = 0;
  // Of the box seen last; a picture without a box leaves it as it was.
  bool is_round_ = false;
};

}  // namespace

std::optional<qvPicturedLook> qvReadPicturedLook(qvReportDoc& document, const Keys& widget) {
  // In an empty rectangle every rectangle or curved shape would pass as a box, so nothing is read.
  if (widget.AP.IsEmpty() || widget.GetRect().IsEmpty()) return qvPicturedLook();
  return PictureReader(document, widget).Read();
}
