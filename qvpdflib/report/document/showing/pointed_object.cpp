/*
 * Finds the object that the mouse means. Objects are looked at from the top down, and each is
 * rated as hit, nearly hit or merely around the point, until a hit ends the search. Cheap tests of
 * rectangles, words and pictures come first; what they can't settle is drawn into a tiny canvas
 * whose pixels are examined. Near misses and surrounding frames are remembered on the way, because
 * they may be preferred to a ground or picture that is hit beneath them.
 */
#include "report/document/showing/pointed_object.h"

#include <algorithm>
#include <ranges>

#include "colorspace/images/image.h"
#include "dc/screen/windows_dc.h"
#include "pdf/document/annotations/annot.h"
#include "platform/page_work.h"
#include "report/document/editing/larger_letters.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/objects/pictures/opaque_parts.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/shapes/shape.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"
#include "report/text/object/text_glyphs.h"

namespace {

constexpr double twips_of_pixel = 2000;  // on a screen with a zoom of 1

// The result is a reference, so objects without members share one empty list that outlives the
// call.
const qvMembers& MembersOf(qvPDFObject& object) {
  static const qvMembers none;
  if (auto* const form = dynamic_cast<qvFormXObject*>(&object)) return form->GetObjects();
  const auto* const group = dynamic_cast<const qvGroup*>(&object);
  return group ? group->GetMembers() : none;
}

// Shared edges count as inside, so an object lies in itself, and two with equal rectangles lie in
// each other.
bool LiesIn(const qvPDFObject& object, const qvPDFObject& other) {
  const qvRectF inner = object.GetCoveredRect(), outer = other.GetCoveredRect();
  return inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top &&
         inner.bottom <= outer.bottom;
}

bool ShowsAt(const qvClipRef& clip, qvPointF place) {
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    const bool is_inside = part->GetPath() ? part->GetPath()->Contains(place, part->GetRule())
                                           : part->GetRectangle().Contains(place.x, place.y);
    // Each part of the chain must agree: the place has to be inside an ordinary part and outside a
    // hole. The two values are equal in just the two cases that hide it. No clip at all hides
    // nothing.
    if (is_inside == (part->GetKind() == qvClip::Kind::Hole)) return false;
  }
  return true;
}

bool IsVacant(const qvPDFObject& object) {
  const auto* const picture = dynamic_cast<const qvPicture*>(&object);
  return picture && picture->IsVacant();
}

bool IsWordless(const qvPDFObject& object) {
  return dynamic_cast<const qvShape*>(&object) && !object.HasValidText();
}

// Some fonts say that their letters are many times as high as they are, which mustn't take a click
// from the lines above and below.
void TrimToLetters(const qvText& text, qvRectF& line) {
  const float em = text.HasGlyphs() ? text.GetGlyphs()->GetEm()
                                    : qvGetLargestEm(*const_cast<qvText&>(text).GetFormattedText(),
                                                     text.GetTextFont());
  // For an em of 240, lines up to 360 high stay as they are. One from 0 to 1000 with its baseline
  // at 800 shrinks to 560 at the top and 920 at the bottom.
  if (em <= 0 || line.Height() <= 1.5f * em) return;
  const auto baseline = static_cast<float>(text.MeasureTextHeight().y);
  line.top = std::max(line.top, baseline - em);
  line.bottom = std::min(line.bottom, baseline + em / 2);
}

// What the mouse is to find anywhere in its rectangle. Links are that only to readers.
bool TakesAllOfItsPlace(const qvPDFObject& object, bool is_edited) {
  const qvRef<qvPDFAnnot>& annotation = object.GetSourceAnnotation();
  // While the document is edited, a link is found only by what it draws, so that it doesn't take
  // clicks from the content beneath it.
  if (annotation && annotation->Subtype == "Link") return !is_edited;
  return qvTypeHas(object.GetType(), qvTypeTrait::Solid) ||
         dynamic_cast<const qvFieldWidget*>(&object) != nullptr;
}

}  // namespace

qvPointedObject::qvPointedObject(qvReportDoc& document, qvPoint point)
    : document_(document),
      point_(point),
      place_{static_cast<float>(point.x), static_cast<float>(point.y)} {}

// Returns whether to go on to the objects below. Handles above Nowhere win at once, and the
// remembered candidates are dropped, since GetFound would prefer them.
bool qvPointedObject::LookAt(qvPDFObject& object) {
  const Found found{&object, object.HitTestHandle(point_)};
  if (found.handle == qvPDFObject::Nowhere || !document_.IsShown(qvDC(), object)) return true;
  if (found.handle > qvPDFObject::Nowhere) {
    on_ = found;
    near_ = around_ = {};
    return false;
  }
  switch (HowClose(object)) {
    case Closeness::Around:
      // The innermost one stays: a later object replaces the one kept only if it lies within it.
      if (!around_.object || LiesIn(object, *around_.object)) around_ = found;
      return true;
    case Closeness::Near:
      // The first is the topmost, so later near misses don't replace it.
      if (!near_.object) near_ = found;
      return true;
    case Closeness::On:
      break;
  }
  // On a ground or a picture, lines are too thin to be hit exactly; and who clicks into an empty
  // frame doesn't mean the ground on which that lies.
  const bool is_picture = object.GetType() == qvObjectTypePicture;
  const bool is_ground = (IsWordless(object) && object.GetFill().IsVisible()) ||
                         (is_picture && around_.object && IsVacant(*around_.object));
  // A hit on anything but a ground or a picture is meant exactly, so near misses above it are
  // forgotten.
  if (!is_ground && !is_picture) near_ = {};
  // A surrounding object survives only over a ground that contains it. An empty frame inside a
  // filled rectangle is thus found instead of the rectangle, but one that sticks out of it is not.
  if (!is_ground || (around_.object && !LiesIn(*around_.object, object))) around_ = {};
  on_ = found;
  return false;
}

void qvPointedObject::LookAtAll(const qvMembers& objects) {
  // A page draws its objects in the order of the list, so the last one covers the others and has
  // to be asked first.
  for (const qvRef<qvPDFObject>& object : objects | std::views::reverse) {
    if (!LookAt(*object)) return;
  }
}

// Counts as a near miss: it yields to one already remembered, and is dropped by a later hit on
// something that is neither ground nor picture.
void qvPointedObject::Suggest(qvPDFObject& object) {
  if (!near_.object) near_ = {&object, qvPDFObject::Inside};
}

// After a hit, near_ and around_ hold only what LookAt chose to keep, so they go before it. The
// object is null when nothing was found.
const qvPointedObject::Found& qvPointedObject::GetFound() const {
  return near_.object ? near_ : around_.object ? around_ : on_;
}

qvPointedObject::Closeness qvPointedObject::HowClose(qvPDFObject& object) const {
  if (auto* const form = dynamic_cast<qvFormXObject*>(&object)) return LookAtForm(*form);
  if (const auto* const group = dynamic_cast<const qvGroup*>(&object))
    return LookInto(group->GetMembers());
  if (TakesAllOfItsPlace(object, document_.IsEditing())) {
    return object.GetCoveredRect().Contains(place_.x, place_.y) ? Closeness::On : Closeness::Near;
  }
  if (!object.IsAnnotation()) {
    // Words can only add a hit here. A miss still leaves the fill, border or picture to be tested,
    // except for a text without a box, which has nothing else to hit.
    if (const Closeness words = LookAtWords(object); words != Closeness::Around) return words;
    if (const auto* const text = dynamic_cast<const qvText*>(&object); text && !text->HasBox())
      return Closeness::Around;
    if (object.GetType() == qvObjectTypePicture) return LookAtPicture(object);
  }
  return LookAtPixels(object);
}

qvPointedObject::Closeness qvPointedObject::LookInto(const qvMembers& members) const {
  qvPointedObject inner(document_, point_);
  inner.LookAtAll(members);
  // The order differs from GetFound: the group only asks whether some member was hit, not which
  // one is preferred.
  return inner.on_.object     ? Closeness::On
         : inner.near_.object ? Closeness::Near
                              : Closeness::Around;
}

qvPointedObject::Closeness qvPointedObject::LookAtForm(qvFormXObject& form) const {
  const auto shows_within = [&](int pixels) {
    return form.GetInk().IsNear(form, place_, GetZoom(), pixels);
  };
  return shows_within(0) ? Closeness::On : shows_within(2) ? Closeness::Near : Closeness::Around;
}

// Between letters and words, too.
qvPointedObject::Closeness qvPointedObject::LookAtWords(const qvPDFObject& object) const {
  if (!object.HasValidText() || !ShowsAt(object.GetClip(), place_)) return Closeness::Around;
  // The lines are measured unturned, so the point is turned back instead of turning each line.
  const qvPointF place = object.GetTurn().Inverse().value_or(qvMatrix()).Apply(place_);
  const auto* const text = dynamic_cast<const qvText*>(&object);
  const auto length = static_cast<std::size_t>(object.GetText()->GetLength());
  std::vector<qvRectF> lines = text && text->HasGlyphs()
                                   ? std::vector{text->GetBoundRect().Normalized()}
                                   : object.FormatText().GetTextRangeRects({0, length - 1});
  // Only one baseline is measured, which can't serve several lines.
  if (text && lines.size() == 1) TrimToLetters(*text, lines.front());
  Closeness closest = Closeness::Around;
  // In twips, whatever the zoom: 2 pixels at zoom 100, 4 at zoom 200.
  constexpr float reach = 40;
  for (const qvRectF& line : lines) {
    if (line.Contains(place.x, place.y)) return Closeness::On;
    if (line.Inflated(reach, reach).Contains(place.x, place.y)) closest = Closeness::Near;
  }
  return closest;
}

// Decoding it only pays where it may have holes.
qvPointedObject::Closeness qvPointedObject::LookAtPicture(qvPDFObject& object) const {
  const auto& picture = static_cast<const qvPicture&>(object);
  const qvPDFImage* const image = picture.GetImage();
  const auto& transparency = object.GetTransparency();
  const auto to_square = picture.GetPlacement().Inverse();
  // These cases depend on more than the image's own holes, or have no square to look into, so the
  // drawn result decides.
  if (!image || !to_square || (transparency && transparency->soft_mask) || object.GetAlpha() == 0)
    return LookAtPixels(object);
  if (!ShowsAt(object.GetClip(), place_)) return Closeness::Around;
  const bool has_holes = image->IsStencil() || !image->Mask.IsEmpty() || image->SMask.Get();
  if (!has_holes) {
    // The placement maps the unit square onto the page. Going backwards tests turned and slanted
    // pictures exactly, where their bounding rectangle would take in empty corners.
    const qvPointF in_square = to_square->Apply(place_);
    return qvRectF{0, 0, 1, 1}.Contains(in_square.x, in_square.y) ? Closeness::On : Closeness::Near;
  }
  const float pixel = static_cast<float>(twips_of_pixel / GetZoom());
  const auto shows_within = [&](float pixels) {
    const qvRectF spot{place_.x, place_.y, place_.x, place_.y};
    return picture.FindOpaqueParts().AreIn(
        to_square->BoundsOf(spot.Inflated(pixels * pixel, pixels * pixel)));
  };
  // At zoom 100 a pixel is 20 twips. Half a pixel each way makes a spot one pixel wide, and 2.5
  // make one of five, the same width that LookAtPixels draws.
  return shows_within(0.5f)   ? Closeness::On
         : shows_within(2.5f) ? Closeness::Near
                              : Closeness::Around;
}

int qvPointedObject::GetZoom() const {
  // At least 1, because twips_of_pixel and the margin of the spot are divided by it.
  return std::max(document_.GetSetting(u"ZoomFactor").ToInteger(), 1);
}

// Draws the spot under the mouse as the screen shows it.
qvPointedObject::Closeness qvPointedObject::LookAtPixels(qvPDFObject& object) const {
  constexpr int reach = 2, side = 2 * reach + 1;
  const qvPageWork work;
  const int zoom = GetZoom();
  const double scale = zoom / twips_of_pixel;
  const float margin = static_cast<float>((reach + 1) / scale);
  qvCanvas spot(side, side);
  // Puts the point at 2.5, 2.5, the centre of the middle one of 5 by 5 pixels. At zoom 100 the
  // margin is 3 / 0.05 = 60 twips, slightly more than the canvas shows.
  spot.SetMatrix(
      {scale, 0, 0, scale, side / 2.0 - place_.x * scale, side / 2.0 - place_.y * scale});
  {
    qvGdiplusDC dc(spot);
    dc.visible = {place_.x - margin, place_.y - margin, place_.x + margin, place_.y + margin};
    dc.zoom = zoom;
    dc.LimitWork();
    object.Draw(dc);
  }
  // The top 8 bits are the opacity. The colour doesn't matter, so white on white paper is hit as
  // well.
  if (spot.Row(reach)[reach] >> 24 != 0) return Closeness::On;
  for (int y = 0; y < side; ++y) {
    if (std::ranges::any_of(spot.Row(y), [](std::uint32_t pixel) { return pixel >> 24 != 0; }))
      return Closeness::Near;
  }
  return Closeness::Around;
}

// Descends one level of groups and forms in each round, until it meets an object without members
// or finds nothing. The result is the innermost object if that has text, or else the one passed
// in.
qvPDFObject& qvFindEditedObject(qvReportDoc& document, qvPDFObject& object, qvPoint point) {
  qvPDFObject* found = &object;
  while (found) {
    const qvMembers& members = MembersOf(*found);
    if (members.empty()) break;
    qvPointedObject inner(document, point);
    inner.LookAtAll(members);
    found = inner.GetObject();
  }
  return found && found->HasValidText() ? *found : object;
}

bool qvIsGround(qvPDFObject& object) {
  qvReportPage* const page = object.GetDocument() && object.GetPage() != qvPDFObject::no_page
                                 ? object.GetDocument()->GetPage(object.GetPage())
                                 : nullptr;
  if (!page || !IsWordless(object) || object.IsAnnotation()) return false;
  const qvRectF ground = object.GetCoveredRect();
  const qvReportPage::Objects& objects = page->GetObjects();
  // Nobody sees what a filled one hides.
  const auto first = object.GetFill().IsVisible()
                         ? std::ranges::find(objects, &object, &qvRef<qvPDFObject>::get)
                         : objects.begin();
  // An object lies on the ground if its centre does: with a ground from 0 to 1000, a box from 800
  // to 1100 counts, one from 900 to 1300 doesn't. Whatever encloses the ground is left out, and so
  // is the ground itself, which lies in its own rectangle.
  return std::any_of(first, objects.end(), [&](const auto& other) {
    const qvRectF box = other->GetCoveredRect();
    return !other->IsAnnotation() && !LiesIn(object, *other) &&
           ground.Contains((box.left + box.right) / 2, (box.top + box.bottom) / 2);
  });
}
