/*
 * Gathers the opaque rectangles of a page and tells whether a text lies wholly beneath ones that
 * come later in the list of objects. The constructor keeps frames and pictures that nothing shows
 * through, cut to their clips. Hide narrows a text's box to the height of its letters and hands it
 * to FindOver, which walks the covers from left to right. Places in the list stand for the order
 * of painting, so a caller must pass them from the same list.
 */
#include "report/optimizer/covered_texts.h"

#include <algorithm>

#include "colorspace/images/image.h"
#include "platform/rounding.h"
#include "report/objects/pictures/picture.h"

namespace {

bool IsOpaque(const qvPDFObject& object) {
  if (object.IsAnnotation() || object.GetTransparency() || object.GetOpacity() < 100 ||
      !object.IsVisible() || object.GetHidden())
    return false;
  if (object.GetType() == qvObjectTypeFrame)
    return !object.GetFill().brush && object.GetFill().IsVisible();
  if (object.GetType() != qvObjectTypePicture) return false;
  const qvPDFImage* const image = static_cast<const qvPicture&>(object).GetImage();
  return image && !image->IsStencil() && image->Mask.IsEmpty() && !image->SMask.Get();
}

// An empty area, as for a clip that is no rectangle, makes the constructor drop the object, since
// what is seen of it isn't known.
qvRect GetSeenArea(const qvPDFObject& object) {
  qvRect area = object.GetIntegerRect().Normalized();
  for (const qvClip* clip = object.GetClip().get(); clip; clip = clip->GetParent().get()) {
    if (clip->GetKind() != qvClip::Kind::Rectangle) return {};
    const qvRectF& seen = clip->GetRectangle();
    area = area.Intersected(
        {qvRounded(seen.left), qvRounded(seen.top), qvRounded(seen.right), qvRounded(seen.bottom)});
  }
  return area;
}

}  // namespace

qvCovers::qvCovers(const qvMembers& objects, const std::optional<qvRect>& area) {
  constexpr std::size_t most = 100;
  for (std::size_t place = 0; place < objects.size(); ++place) {
    if (!IsOpaque(*objects[place])) continue;
    const qvRect seen = GetSeenArea(*objects[place]);
    // The area just chooses the covers; what is stored is their whole seen rectangle.
    if (!(area ? seen.Intersected(*area) : seen).IsEmpty())
      covers_.push_back({objects[place].get(), place, seen});
  }
  if (covers_.size() <= most) return;
  // This puts the largest in front but loses the order of places, so FindOver compares places
  // itself. The product needs 64 bits: 100,000 by 100,000 is more than 32 bits hold.
  std::ranges::nth_element(covers_, covers_.begin() + most, std::greater(), [](const Cover& cover) {
    return std::int64_t{cover.area.Width()} * cover.area.Height();
  });
  covers_.resize(most);
}

bool qvCovers::Hide(const qvText& text, std::size_t place) const {
  if (covers_.empty() || !qvPaintsText(text.GetRenderingMode())) return false;
  // Boxes of fonts are higher than their letters.
  const qvRect box = text.GetIntegerRect().Normalized();
  const std::int32_t margin = box.Height() / 4;
  const qvRect letters{box.left, box.top + margin, box.right, box.bottom - margin};
  return !FindOver(letters, place, text.GetLayer()).empty();
}

std::vector<qvRect> qvCovers::FindOver(const qvRect& letters, std::size_t place,
                                       const qvString& layer) const {
  std::vector<qvRect> over;
  for (const Cover& cover : covers_) {
    const bool hides_height = cover.area.top <= letters.top &&
                              cover.area.bottom >= letters.bottom &&
                              cover.area.left < letters.right && cover.area.right > letters.left;
    const bool is_shown_with_it =
        cover.object->GetLayer().IsEmpty() || cover.object->GetLayer().IsEqual(layer);
    if (cover.place > place && hides_height && is_shown_with_it) over.push_back(cover.area);
  }
  std::ranges::sort(over, {}, &qvRect::left);
  // Between two covers a gap of half the letters' height may stay open, but none at either end.
  // With letters from 0 to 1000 and 120 high, covers 0 to 400 and 450 to 1000 hide them; if the
  // last one ends at 990, the result is empty.
  const std::int32_t blank = letters.Height() / 2;
  std::int32_t seen_from = letters.left;
  for (const qvRect& area : over) {
    if (area.left > seen_from + (seen_from > letters.left ? blank : 0)) return {};
    seen_from = std::max(seen_from, area.right);
  }
  return seen_from >= letters.right ? over : std::vector<qvRect>();
}
