// The operators that call on something else: forms, pictures, shadings and marked content.
#include <algorithm>

#include "fonts/glyph_text.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/syntax/reading/source.h"
#include "report/content/reading/content_brushes.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/content_drawing.h"

constexpr qvRectF everywhere{-1e6, -1e6, 1e6, 1e6};

bool qvContentInterpreter::CallOther(std::uint32_t word) {
  switch (word) {
    case Word("Do"):
      DrawObject(LastName());
      return true;
    case Word("sh"):
      if (auto* const shading = Find<qvPDFShading>(LastName(), ResourceType::Shading)) {
        // The look-up comes first, so that a missing shading is reported even inside hidden
        // content.
        if (!IsHidden()) DrawShading(*shading);
      } else {
        Report(MissingResource, LastName());
      }
      return true;
    case Word("BMC"):
    case Word("BDC"):
      BeginMarkedContent();
      return true;
    case Word("EMC"):
      EndMarkedContent();
      return true;
    case Word("d1"):  // the glyph takes the colour of the text
      keeps_colors_ = true;
      return true;
    case Word("d0"):
    case Word("MP"):
    case Word("DP"):
      return true;
    case Word("BX"):
      ++tolerant_sections_;
      return true;
    case Word("EX"):
      // An EX without its BX is passed over; the unsigned count would wrap around at 0.
      if (tolerant_sections_ > 0) --tolerant_sections_;
      return true;
    default:
      return false;
  }
}

void qvContentInterpreter::BeginMarkedContent() {
  bool hides = false;
  // A tag alone, as BMC has it, hides nothing; nor does a layer that isn't found.
  if (operands_.size() >= 2 && operands_[0].text == "OC") {
    const auto* layer = Find<qvPDFProperties>(LastName(), ResourceType::Properties);
    hides = layer && !context_->IsShown(*layer);
  }
  // Marks that hide nothing are kept too, so that each EMC closes its own. With hidden_ as the
  // count of those that hide, content shows again only after the last of them is closed.
  marks_.push_back(hides);
  if (hides) ++hidden_;
  // Inside a mark with actual text, that of inner marks is ignored: the outer text already stands
  // for their glyphs.
  if (actual_text_depth_ != 0) return;
  const std::optional<std::u16string> text = FindActualText();
  if (!text || qvSaysNothing(*text)) return;
  actual_text_depth_ = marks_.size();
  target_.BeginActualText(*text);
}

// Among the properties that stand in place, or those that are called by name.
std::optional<std::u16string> qvContentInterpreter::FindActualText() const {
  for (std::size_t i = 1; i + 1 < operands_.size(); ++i) {
    if (operands_[i].text == "ActualText" && operands_[i + 1].token == PDFToken::String)
      return context_->ReadActualText(qvVariant::ByteString(operands_[i + 1].text));
  }
  const auto* const named =
      operands_.size() == 2 ? Find<qvPDFProperties>(LastName(), ResourceType::Properties) : nullptr;
  if (!named || !named->Get("ActualText").IsString()) return std::nullopt;
  return context_->ReadActualText(named->Get("ActualText"));
}

void qvContentInterpreter::EndMarkedContent() {
  if (marks_.empty()) return Report(Unbalanced, "EMC");
  // Compared before the mark goes: a text begun by the third open mark has depth 3 and ends while
  // there are still three.
  if (marks_.size() == actual_text_depth_) {
    actual_text_depth_ = 0;
    target_.EndActualText();
  }
  if (marks_.back()) --hidden_;
  marks_.pop_back();
}

void qvContentInterpreter::DrawObject(std::string_view name) {
  auto* const object = Find<qvPDFImage>(name, ResourceType::XObject);
  if (!object) return Report(MissingResource, name);
  if (IsHidden()) return;
  // The object can name a layer itself, whatever the marks around it say.
  if (!shows_all_layers_ && !context_->IsShown(object->Get("OC"), object->GetSource())) return;
  if (object->IsForm()) {
    if (!target_.PlaceForm(state_, *object, resources_)) DrawForm(*object);
  } else {
    DrawImage(*object);
  }
}

void qvContentInterpreter::DrawImage(qvPDFImage& image) {
  if (state_.transparency.soft_mask && !image.IsStencil() && image.SMask.Get()) {
    qvContentState unmasked = state_;  // its own mask takes the place of that one
    unmasked.transparency.soft_mask = nullptr;
    return target_.DrawImage(unmasked, image, resources_);
  }
  // A stencil is painted with the fill. Where that is a brush, the stencil becomes a mask and the
  // brush fills its box.
  if (!image.IsStencil() || !state_.fill.fill.brush)
    return target_.DrawImage(state_, image, resources_);
  const qvMatrix ctm = state_.ctm;
  // Holds a copy of the matrix and its own reference to the image, so it doesn't depend on what
  // state_ becomes later.
  const auto draw = [ctm, stencil = qvRef<qvPDFImage>(&image)](qvDC& dc, const qvMatrix& moved) {
    dc.SelectBrush(qvFill::Solid(0));
    qvDrawImage(dc, *stencil, {}, ctm.Then(moved));
  };
  FillShape(state_.fill.fill, state_.transparency.fill_alpha,
            qvMakeShapeMask(ctm.BoundsOf({0, 0, 1, 1}), draw));
}

void qvContentInterpreter::DrawShading(qvPDFShading& shading) {
  // The clip says how far it goes; without one, it covers the page.
  qvRectF all = everywhere;
  for (const qvClip* clip = state_.clip.get(); clip; clip = clip->GetParent().get()) {
    // The rectangle of a hole is what it takes away, so it can't bound what remains.
    if (clip->GetKind() != qvClip::Kind::Hole) all = all.Intersected(clip->GetRectangle());
  }
  if (all.IsEmpty()) return;
  qvPathBuilder path;
  // The margin keeps the edge of this rectangle outside the clip, which alone is to cut the
  // shading.
  path.AddRectangle(all.Inflated(20, 20));
  qvContentState state = state_;
  // A shading counts from the matrix of now, whereas patterns count from base_.
  state.fill = {qvMakeShadingFill(shading, state_.ctm), nullptr, nullptr};
  target_.DrawPath(state, path.Finish(), FillRule::Winding, true, false);
}

void qvContentInterpreter::FillShape(const qvFill& fill, float opacity, qvRef<IqvSoftMask> shape) {
  // Read before shape is moved into the state below.
  const qvRectF box = shape->GetBox();
  qvContentState state = state_;
  // A mask that is set already holds for a group around it all.
  const bool is_masked = state.transparency.soft_mask.get() != nullptr;
  if (is_masked) {
    target_.BeginGroup(state, {.box = box, .transparency = state.transparency});
    // The group has taken clip and transparency from the state before; left in place, they would
    // apply a second time to the element inside.
    state.clip = nullptr;
    state.transparency = {};
  } else {
    state.transparency.fill_alpha = opacity;
  }
  state.transparency.soft_mask = std::move(shape);
  state.fill = {fill, nullptr, nullptr};
  qvPathBuilder path;
  path.AddRectangle(box);
  target_.DrawPath(state, path.Finish(), FillRule::Winding, true, false);
  if (is_masked) target_.EndGroup();
}

// A second interpreter reads the form on a copy of the state, with the same context and target.
// Whatever graphics state the form sets ends with it, and state_ stays as it was.
void qvContentInterpreter::DrawForm(qvPDFImage& form) {
  // Lives until the form is read to its end; when it is false, the form is left out.
  const qvContentContext::Running running(*context_, form);
  const auto content = running ? context_->GetContent(form) : nullptr;
  if (!content) return;

  qvContentState state = state_;
  state.ctm = form.GetMatrix().Then(state_.ctm);
  const qvRectF box = form.GetBBox();
  // Four numbers that enclose no area show nothing; fewer than four count as no box.
  if (box.IsEmpty() && form.BBox.GetCount() >= 4) return;  // without any box, all of it shows
  if (!box.IsEmpty()) {
    qvPathBuilder path;
    path.AddRectangle(box);
    state.clip = qvClip::Path(state.clip, path.Finish()->Transformed(state.ctm), FillRule::Winding);
  }
  const auto group = form.GetGroup();
  const qvRectF reach = box.IsEmpty() ? everywhere : state.ctm.BoundsOf(box);
  // Elements that would look the same without the group need none.
  const bool is_group = group && (group->isolated || group->knockout || in_knockout_ ||
                                  !state.transparency.IsOpaque());
  if (is_group) {
    target_.BeginGroup(state, {.box = reach,
                               .transparency = state.transparency,
                               .isolated = group->isolated,
                               .knockout = group->knockout,
                               .gray = group->isolated && qvIsGray(group->space.get())});
    state.clip = nullptr;
    state.transparency = {};
  }
  // Old forms go without resources and use those of the page.
  const bool has_resources = form.GetResources().HasValue();
  qvContentInterpreter inner(context_, target_, has_resources ? form.GetResources() : resources_,
                             std::move(state));
  inner.keeps_colors_ = keeps_colors_;
  // Without a group of its own, the form's elements belong to the group around it, so the knockout
  // of that one holds for them.
  inner.in_knockout_ = is_group ? group->knockout : in_knockout_;
  inner.Run(*content);
  if (is_group) target_.EndGroup();
}
