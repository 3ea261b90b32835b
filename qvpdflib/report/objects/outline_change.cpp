/*
 * Carries the clip, soft mask and gradient of an object along when its outline changes. The
 * constructor records the old state, the caller then changes the object, and Follow compares the
 * two and sets what has to be different. FindMove turns the old and new frames into one matrix,
 * which FitClip uses to rebuild the clip chain and MovePaint to move gradient and mask. Everything
 * is worked out from the recorded state, not from what the object holds in between.
 */
#include "report/objects/outline_change.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>
#include <vector>

#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// Files round clips and what they draw in different ways.
bool TakesNothing(const qvClip& part, const qvRectF& shown) {
  // The margin is a hundredth of the size, but at most 2 twips: 1 for a width of 100, 2 for one of
  // 1000. An empty area gives false, so a clip counts as cutting when there is nothing to compare
  // it with.
  constexpr float most = 2;  // twips
  const float x = std::min(most, shown.Width() / 100), y = std::min(most, shown.Height() / 100);
  return !shown.IsEmpty() && part.Contains(shown.Inflated(-x, -y));
}

bool IsShift(const qvMatrix& move) {
  constexpr double nothing = 0.001;
  return std::max({std::fabs(move.a - 1), std::fabs(move.b), std::fabs(move.c),
                   std::fabs(move.d - 1)}) < nothing;
}

// While a host sets the edges one by one, a rectangle may be flat, and has to find its way back.
qvMatrix FromUnitSquare(const qvRectF& rect) {
  // At least 1 wide and high, so that the matrix can be inverted in FindMove.
  constexpr float least = 1;
  return {std::max(rect.Width(), least), 0, 0, std::max(rect.Height(), least), rect.left, rect.top};
}

const qvString& WordsOf(const qvPDFObject& object) {
  static const qvString none;
  const qvString* const words = object.GetText();
  return words ? *words : none;
}

// Patterns show more of themselves on a larger area, but a gradient may end.
qvRef<qvBrush> GradientOf(const qvPDFObject& object) {
  const qvFill& fill = object.GetFill();
  const bool is_gradient =
      fill.style >= FillStyle::LinearGradient && fill.style <= FillStyle::ShadingPattern;
  return qvRef<qvBrush>(is_gradient ? dynamic_cast<qvBrush*>(fill.brush.get()) : nullptr);
}

// What lies beyond the paper isn't seen, whatever a clip takes from it.
qvRectF PaperOf(const qvPDFObject& object) {
  const qvReportDoc* const document = object.GetDocument();
  const qvReportPage* const page =
      document && object.IsInDocument()
          ? document->PeekPage(static_cast<std::size_t>(object.GetPage()))
          : nullptr;
  // An empty rectangle, for an object outside of a document, makes TakesNothing false. FitClip
  // then lets a cutting clip go with its object.
  return page && page->Pdf() ? qvShownAreaOf(*page->Pdf()) : qvRectF();
}

}  // namespace

qvOutlineChange::qvOutlineChange(qvObject& object) {
  auto* const drawn = dynamic_cast<qvPDFObject*>(&object);
  if (!drawn) return;
  clip_ = drawn->GetClip();
  if (const auto& transparency = drawn->GetTransparency()) mask_ = transparency->soft_mask;
  gradient_ = GradientOf(*drawn);
  // Without any of these, object_ stays null and Follow does nothing.
  if (!clip_ && !mask_ && !gradient_) return;
  object_ = drawn;
  frame_ = drawn->GetFrame();
  shown_ = drawn->GetShownRect();
  words_ = WordsOf(*drawn);
}

bool qvOutlineChange::HasRoomInClip(const qvPDFObject& object) {
  const qvRectF covered = object.GetCoveredRect();
  const qvClip* part = object.GetClip().get();
  // Goes from the innermost part outwards and stops at the first one that cuts. An object without
  // a clip has room, too.
  while (part && TakesNothing(*part, covered))
    part = part->GetParent().get();
  return !part;
}

void qvOutlineChange::Follow() const {
  if (!object_) return;
  const qvMatrix move = FindMove();
  const qvRectF shown = object_->GetShownRect();
  if (move.IsIdentity() && shown == shown_) return;
  // An unchanged clip isn't set again, because SetClip drops the clip codes that a host has given.
  if (qvClipRef clip = FitClip(shown, move); clip != object_->GetClip())
    object_->SetClip(std::move(clip));
  if (!move.IsIdentity()) MovePaint(move);
}

void qvOutlineChange::MovePaint(const qvMatrix& move) const {
  // Starts from the recorded gradient, so the move isn't applied to one that has moved already. An
  // object that has lost its gradient since then doesn't get it back.
  if (const qvRef<qvBrush> moved =
          GradientOf(*object_) && gradient_ ? gradient_->MakeMoved(move) : nullptr) {
    qvFill fill = object_->GetFill();
    fill.brush = qvRef<IqvFill>(moved.get());
    object_->SetFill(fill);
  }
  const auto& transparency = object_->GetTransparency();
  if (!mask_ || !transparency) return;
  qvTransparency moved = *transparency;
  moved.soft_mask = mask_->MakeMoved(move);
  if (moved.soft_mask)
    object_->SetTransparency(std::make_shared<const qvTransparency>(std::move(moved)));
}

qvMatrix qvOutlineChange::FindMove() const {
  const qvPDFObject::Frame now = object_->GetFrame();
  if (now.to_page == frame_.to_page) return {};
  const auto back = frame_.to_page.Inverse();
  // Undoes the old frame, then applies the new one, which keeps turns and slants. This needs two
  // frames that can be inverted and the same picture.
  if (back && now.to_page.Inverse() && now.picture == frame_.picture)
    return back->Then(now.to_page);
  constexpr qvRectF unit_square{0, 0, 1, 1};
  // Otherwise only the bounds count. If they go from 100..300 to 100..500 across, x = 200 is
  // halfway and lands on 300.
  const qvMatrix from = FromUnitSquare(frame_.to_page.BoundsOf(unit_square));
  return from.Inverse()
      .value_or(qvMatrix())
      .Then(FromUnitSquare(now.to_page.BoundsOf(unit_square)));
}

qvClipRef qvOutlineChange::FitClip(const qvRectF& shown, const qvMatrix& move) const {
  std::vector<qvClipRef> parts;
  for (qvClipRef part = clip_; part; part = part->GetParent())
    parts.push_back(part);
  const qvRectF paper = PaperOf(*object_);
  const bool is_shift = IsShift(move) && !move.IsIdentity();
  // Letters that have grown may have lower ends, too.
  const qvRectF free = is_shift ? shown : shown.United(object_->GetCoveredRect());
  qvClipRef fitted;
  // From the outermost part inwards, since each new part is built on the chain fitted so far. A
  // part is reused as it is only if it doesn't move and its parent is still the same.
  for (const qvClipRef& part : parts | std::views::reverse) {
    const auto moved_by = [&](const qvMatrix& matrix) {
      const bool is_same = matrix.IsIdentity() && fitted == part->GetParent();
      return is_same ? part : qvClip::WithPart(fitted, *part, matrix);
    };
    if (!TakesNothing(*part, shown_)) {
      // A clip that leaves the whole paper free belongs to the page rather than to the object, and
      // stays where it is.
      const bool stays = move.IsIdentity() || TakesNothing(*part, paper);
      fitted = stays ? moved_by({}) : Stretch(fitted, *part, move);
    } else if (qvClipRef moved = moved_by(is_shift ? move : qvMatrix());
               TakesNothing(*moved, free)) {
      // A part that took nothing before but would cut now is left out, and the parts inside it are
      // built on its parent instead.
      fitted = std::move(moved);
    }
  }
  return fitted;
}

qvClipRef qvOutlineChange::Stretch(qvClipRef clip, const qvClip& part, const qvMatrix& move) const {
  const bool has_other_words = !words_.IsEqual(WordsOf(*object_));
  if (!has_other_words || part.GetKind() != qvClip::Kind::Rectangle || !move.KeepsRectangles())
    return qvClip::WithPart(std::move(clip), part, move);
  // Fewer words have the room that there was.
  const qvMatrix now = object_->GetFrame().to_page;
  // Joins the clip that only moved with the one that was stretched. If a frame at 100 shrinks from
  // 200 to 100 wide, a clip of 100..300 would become 100..200, but the union keeps 100..300.
  const qvRectF moved = part.GetRectangle().Offset(static_cast<float>(now.e - frame_.to_page.e),
                                                   static_cast<float>(now.f - frame_.to_page.f));
  return qvClip::Rectangle(std::move(clip), moved.United(move.BoundsOf(part.GetRectangle())));
}
