#include "report/optimizer/duplicates.h"

#include <algorithm>
#include <unordered_map>

#include "report/objects/shapes/frame.h"

namespace {

constexpr std::int32_t duplicate_reach = 20;

// Thin letters that stand side by side, like two "l", are two.
bool LieOnEachOther(const qvRect& a, const qvRect& b) {
  const auto is_near = [&](std::int32_t first, std::int32_t second, std::int32_t extent) {
    const std::int32_t distance = std::abs(first - second);
    return distance < duplicate_reach && distance <= std::abs(extent) / 2;
  };
  return is_near(a.left, b.left, a.Width()) && is_near(a.right, b.right, a.Width()) &&
         is_near(a.top, b.top, a.Height()) && is_near(a.bottom, b.bottom, a.Height());
}

// The things that stay, by what they hold and by the square in which their corner lies.
class SpotIndex {
 public:
  // False, and nothing added, when `is_same` holds for the number of one nearby.
  template <class IsSame>
  bool Add(std::size_t number, std::uint64_t content, const qvRect& box, IsSame is_same) {
    // In squares twice as large as the reach, four of them hold all that is near.
    const auto square = [](std::int32_t edge) { return (std::int64_t{edge} + (1 << 30)) / 40; };
    const auto key = [&](std::int64_t x, std::int64_t y) {
      return content * 0x9E3779B97F4A7C15 + static_cast<std::uint64_t>(x << 32 | y);
    };
    for (const std::int32_t dx : {-duplicate_reach, duplicate_reach}) {
      for (const std::int32_t dy : {-duplicate_reach, duplicate_reach}) {
        const auto found = squares_.find(key(square(box.left + dx), square(box.top + dy)));
        if (found != squares_.end() && std::ranges::any_of(found->second, is_same)) return false;
      }
    }
    // A pile of different things is not looked through again and again.
    constexpr std::size_t most = 16;
    std::vector<std::size_t>& own = squares_[key(square(box.left), square(box.top))];
    if (own.size() == most) own.erase(own.begin());
    own.push_back(number);
    return true;
  }

 private:
  std::unordered_map<std::uint64_t, std::vector<std::size_t>> squares_;
};

bool IsSameText(const qvTextPiece& a, const qvTextPiece& b) {
  if (a.kind != b.kind || !LieOnEachOther(a.box, b.box) || a.GetColor() != b.GetColor() ||
      !a.text->GetText()->IsEqual(*b.text->GetText()) || !qvHaveSameFont(a, b)) {
    return false;
  }
  const auto code = &IqvLineFont::Code::code;
  if (a.glyphs && !std::ranges::equal(a.GetLetters().codes, b.GetLetters().codes, {}, code, code))
    return false;
  // A page may also paint all of its words once more, above a picture that hides the first ones.
  return qvHaveSamePaint(a, b) && !a.text->GetTransparency() && !a.room.Shared(b.room).IsEmpty();
}

// What shines through looks different when it is painted twice.
bool IsPlainFigure(const qvPDFObject& object) {
  const ObjectTypeConstants type = object.GetType();
  const qvFill& fill = object.GetFill();
  const bool is_opaque = (fill.style == FillStyle::None || fill.style == FillStyle::Solid) &&
                         fill.Opacity() == 1 && qvOpacity(object.GetPen().GetColor()) == 1;
  return (type == qvObjectTypeLine || type == qvObjectTypeFrame ||
          (type == qvObjectTypePolygon && object.GetPath())) &&
         is_opaque && !object.IsAnnotation() && !object.GetTransparency() &&
         object.GetOpacity() == 100 && !object.HasValidText() && object.GetHyperLink().IsEmpty();
}

// To objects a width of 0 means none.
bool HasLine(const qvPDFObject& object) {
  return object.GetPen().IsVisible() && object.GetPen().GetWidth() > 0;
}

// So do the edges of thin things, which are smoothed: these seem darker, then.
bool IsThin(const qvPDFObject& object) {
  constexpr float least = 60;  // twips, so that some of it is more than an edge on any screen
  if (HasLine(object)) return object.GetPen().GetWidth() < least;
  if (object.GetType() != qvObjectTypePolygon) {
    const qvRectF box = object.GetBoundRect().Normalized();
    return std::min(box.Width(), box.Height()) < least;
  }
  double area = 0, length = 0;
  for (const qvPath::Polygon& polygon : object.GetPath()->Flattened(1)) {
    qvPointF before = polygon.points.empty() ? qvPointF() : polygon.points.back();
    for (const qvPointF point : polygon.points) {
      area += (double{before.x} * point.y - double{point.x} * before.y) / 2;
      length += std::hypot(point.x - before.x, point.y - before.y);
      before = point;
    }
  }
  return 2 * std::fabs(area) < least * length;
}

// All that the one shows, the other, which is painted like it, shows as well.
bool Covers(const qvPDFObject& object, const qvPDFObject& other) {
  constexpr float rounding = 1;
  const qvRectF own = object.GetBoundRect(), rect = other.GetBoundRect();
  if (object.GetType() == qvObjectTypeFrame) {
    const auto shape = static_cast<const qvFrame&>(object).GetShape();
    if (shape != static_cast<const qvFrame&>(other).GetShape()) return false;
    if (shape == qvFrame::Shape::Rectangle && !HasLine(object)) {
      const qvRectF around = own.Normalized().Inflated(rounding, rounding);
      return own.DistanceOfEdges(rect) < duplicate_reach &&
             around.United(rect.Normalized()) == around;
    }
  }
  const auto is_near = [](qvPointF one, qvPointF another) {
    return std::max(std::fabs(one.x - another.x), std::fabs(one.y - another.y)) <= rounding;
  };
  return own.DistanceOfEdges(rect) <= rounding &&
         (object.GetType() != qvObjectTypePolygon ||
          (object.GetFillRule() == other.GetFillRule() &&
           std::ranges::equal(object.GetPath()->Verbs(), other.GetPath()->Verbs()) &&
           std::ranges::equal(object.GetPath()->Points(), other.GetPath()->Points(), is_near)));
}

bool IsPaintedAlike(const qvPDFObject& a, const qvPDFObject& b) {
  return a.GetType() == b.GetType() && a.GetPen() == b.GetPen() && a.GetFill() == b.GetFill() &&
         a.GetClip() == b.GetClip() && a.GetHidden() == b.GetHidden() &&
         a.IsVisible() == b.IsVisible() && a.GetLayer().IsEqual(b.GetLayer());
}

// How far twins of a text lie around it.
using Offsets = qvRectF;

// Nobody can outline the glyphs of fonts that are procedures.
bool CanBeEmboldened(const qvTextPiece& piece) {
  return piece.glyphs && piece.glyphs->GetFont()->GetFace() && !piece.text->GetFill().brush &&
         piece.text->GetRenderingMode() == TextRenderMode::Fill;
}

void TakeIn(Offsets& offsets, const qvTextPiece& twin, const qvTextPiece& piece) {
  const qvPointF from = piece.GetLetters().places[0], to = twin.GetLetters().places[0];
  offsets = {std::min(offsets.left, to.x - from.x), std::min(offsets.top, to.y - from.y),
             std::max(offsets.right, to.x - from.x), std::max(offsets.bottom, to.y - from.y)};
}

// With an outline, the letters are as bold as all of them were together.
void Embolden(qvTextPiece& piece, const Offsets& offsets) {
  constexpr float unseen = 1;  // twips
  if (std::max(offsets.Width(), offsets.Height()) < unseen) return;
  // Twins beside each other only made the upright strokes bolder, an outline does it to all.
  constexpr float in_all_directions = 2 / 3.0f;
  const float width = (offsets.Width() + offsets.Height()) * in_all_directions;
  const auto middle =
      qvMatrix::Translation((offsets.left + offsets.right) / 2, (offsets.top + offsets.bottom) / 2);
  piece.text = piece.text->MakeWithGlyphs(piece.glyphs->Transformed(middle)->AsShown(),
                                          piece.glyphs->GetWords());
  const Attribute& mode = *piece.text->FindAttribute(u"TextRenderingMode");
  mode.Access.set(*piece.text, mode, static_cast<std::int32_t>(TextRenderMode::FillAndStroke));
  qvPen outline(width, piece.GetColor());
  outline.SetLineJoin(LineJoin::Round);  // no twin has longer tips
  piece.text->SetPen(outline);
  piece.glyphs = piece.text->GetGlyphs();
}

}  // namespace

void qvRemoveDuplicates(qvTextPieces& pieces, qvMembers* objects) {
  SpotIndex later;
  std::vector<bool> has_twin(pieces.size());
  std::unordered_map<std::size_t, Offsets> offsets;
  for (std::size_t index = pieces.size(); index-- > 0;) {
    const qvTextPiece& piece = pieces[index];
    has_twin[index] =
        piece.kind != qvTextPiece::Kind::Turned &&
        !later.Add(index, piece.text->GetText()->Hash(), piece.box, [&](std::size_t other) {
          if (!IsSameText(piece, pieces[other])) return false;
          if (CanBeEmboldened(piece))
            TakeIn(offsets[other], piece, pieces[other]);
          else if (objects && piece.glyphs && piece.text == piece.original)
            (*objects)[piece.place] = piece.text;
          return true;
        });
  }
  for (const auto& [place, around] : offsets)
    Embolden(pieces[place], around);
  const qvTextPiece* const first = pieces.data();
  std::erase_if(pieces, [&](const qvTextPiece& piece) { return has_twin[&piece - first]; });
}

void qvRemoveDuplicateFigures(qvMembers& objects) {
  SpotIndex later;
  const qvMembers all = objects;
  for (std::size_t index = all.size(); index-- > 0;) {
    const qvPDFObject* const object = all[index].get();
    if (!object || !IsPlainFigure(*object)) continue;
    const auto is_twin = [&](std::size_t other) {
      return IsPaintedAlike(*object, *all[other]) && Covers(*all[other], *object) &&
             !IsThin(*object);
    };
    if (!later.Add(index, object->GetFill().color, object->GetIntegerRect(), is_twin))
      objects[index] = nullptr;
  }
}
