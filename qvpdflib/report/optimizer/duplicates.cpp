#include "report/optimizer/duplicates.h"

#include <algorithm>
#include <unordered_map>

#include "platform/rounding.h"
#include "report/objects/shapes/frame.h"

namespace {

constexpr std::int32_t duplicate_reach = 20;

// Thin things that stand side by side, like two letters "l" or the pieces of a border, are two.
bool LieOnEachOther(const qvRect& a, const qvRect& b, std::int32_t pen_width) {
  const auto is_near = [&](std::int32_t first, std::int32_t second, std::int32_t extent) {
    const std::int32_t distance = std::abs(first - second);
    return distance < duplicate_reach && distance <= std::abs(extent) / 2 + pen_width / 2;
  };
  return is_near(a.left, b.left, a.Width()) && is_near(a.right, b.right, a.Width()) &&
         is_near(a.top, b.top, a.Height()) && is_near(a.bottom, b.bottom, a.Height());
}

// The things seen so far, by what they hold and by the square in which their corner lies.
class SpotIndex {
 public:
  // Answers whether `is_same` holds for the number of an earlier one nearby.
  template <class IsSame>
  bool Add(std::size_t number, std::uint64_t content, const qvRect& box, IsSame is_same) {
    // In squares twice as large as the reach, four of them hold all that is near.
    const auto square = [](std::int32_t edge) { return (std::int64_t{edge} + (1 << 30)) / 40; };
    const auto key = [&](std::int64_t x, std::int64_t y) {
      return content * 0x9E3779B97F4A7C15 + static_cast<std::uint64_t>(x << 32 | y);
    };
    bool has_twin = false;
    for (const std::int32_t dx : {-duplicate_reach, duplicate_reach}) {
      for (const std::int32_t dy : {-duplicate_reach, duplicate_reach}) {
        const auto found = has_twin
                               ? squares_.end()
                               : squares_.find(key(square(box.left + dx), square(box.top + dy)));
        has_twin |= found != squares_.end() && std::ranges::any_of(found->second, is_same);
      }
    }
    // A pile of different things is not looked through again and again.
    constexpr std::size_t most = 16;
    std::vector<std::size_t>& own = squares_[key(square(box.left), square(box.top))];
    if (own.size() == most) own.erase(own.begin());
    own.push_back(number);
    return has_twin;
  }

 private:
  std::unordered_map<std::uint64_t, std::vector<std::size_t>> squares_;
};

bool IsSameText(const qvTextPiece& a, const qvTextPiece& b) {
  if (a.kind != b.kind || !LieOnEachOther(a.box, b.box, 0) || a.GetColor() != b.GetColor() ||
      !a.text->GetText()->IsEqual(*b.text->GetText()) || !qvHaveSameFont(a, b)) {
    return false;
  }
  const auto code = &IqvLineFont::Code::code;
  if (a.glyphs && !std::ranges::equal(a.GetLetters().codes, b.GetLetters().codes, {}, code, code))
    return false;
  return qvHaveSamePaint(a, b) && !a.text->GetTransparency();
}

// What shines through looks different when it is painted twice.
bool IsPlainFigure(const qvPDFObject& object) {
  const ObjectTypeConstants type = object.GetType();
  return (type == qvObjectTypeLine || type == qvObjectTypeFrame ||
          (type == qvObjectTypePolygon && object.GetPath())) &&
         !object.IsAnnotation() && !object.GetTransparency() && object.GetOpacity() == 100 &&
         !object.HasValidText() && object.GetHyperLink().IsEmpty();
}

bool IsSameOutline(const qvPDFObject& a, const qvPDFObject& b) {
  if (a.GetType() == qvObjectTypeFrame)
    return static_cast<const qvFrame&>(a).GetShape() == static_cast<const qvFrame&>(b).GetShape();
  const auto is_near = [](qvPointF one, qvPointF other) {
    return std::max(std::fabs(one.x - other.x), std::fabs(one.y - other.y)) < duplicate_reach;
  };
  return a.GetType() == qvObjectTypeLine ||
         (a.GetFillRule() == b.GetFillRule() &&
          std::ranges::equal(a.GetPath()->Verbs(), b.GetPath()->Verbs()) &&
          std::ranges::equal(a.GetPath()->Points(), b.GetPath()->Points(), is_near));
}

bool IsSameFigure(const qvPDFObject& a, const qvPDFObject& b) {
  const qvFill &first = a.GetFill(), &second = b.GetFill();
  const std::int32_t pen_width = a.GetPen().IsVisible() ? qvRounded(a.GetPen().GetWidth()) : 0;
  return a.GetType() == b.GetType() && a.GetPen() == b.GetPen() && first.style == second.style &&
         first.color == second.color && first.hatch == second.hatch &&
         first.brush == second.brush && a.GetClip() == b.GetClip() &&
         a.GetHidden() == b.GetHidden() && a.IsVisible() == b.IsVisible() &&
         a.GetLayer().IsEqual(b.GetLayer()) &&
         LieOnEachOther(a.GetIntegerRect(), b.GetIntegerRect(), pen_width) && IsSameOutline(a, b);
}

}  // namespace

void qvRemoveDuplicates(qvTextPieces& pieces) {
  SpotIndex later;
  std::vector<bool> has_twin(pieces.size());
  for (std::size_t index = pieces.size(); index-- > 0;) {
    const qvTextPiece& piece = pieces[index];
    has_twin[index] =
        piece.kind != qvTextPiece::Kind::Turned &&
        later.Add(index, piece.text->GetText()->Hash(), piece.box,
                  [&](std::size_t other) { return IsSameText(piece, pieces[other]); });
  }
  const qvTextPiece* const first = pieces.data();
  std::erase_if(pieces, [&](const qvTextPiece& piece) { return has_twin[&piece - first]; });
}

void qvRemoveDuplicateFigures(qvMembers& objects) {
  SpotIndex later;
  const qvMembers all = objects;
  for (std::size_t index = all.size(); index-- > 0;) {
    const qvPDFObject* const object = all[index].get();
    if (object && IsPlainFigure(*object) &&
        later.Add(index, object->GetFill().color, object->GetIntegerRect(),
                  [&](std::size_t other) { return IsSameFigure(*object, *all[other]); })) {
      objects[index] = nullptr;
    }
  }
}
