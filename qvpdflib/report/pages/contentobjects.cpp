/*
 * Turns what a content stream shows into page objects, kept in drawing order. Each drawing method
 * makes one object and passes it to Add, which gives it the page, clip, colours and transparency
 * of the state. BeginGroup and EndGroup must pair up, since they swap the list that Add appends
 * to. TakeObject hands over the result once the groups are closed.
 */
#include "report/pages/contentobjects.h"

#include "report/objects/picture.h"
#include "report/pages/text.h"

void qvContentObjects::Add(const qvContentState& state, qvRef<qvPDFObject> object) {
  object->SetPage(page_);
  object->SetClip(state.clip);
  object->SetColors(state.fill.color, state.stroke.color);
  if (!state.transparency.IsOpaque()) {
    // Successive objects with equal transparency share one copy. Opaque ones get none, which
    // qvGroup reads as the default.
    if (!transparency_ || !(*transparency_ == state.transparency))
      transparency_ = std::make_shared<const qvTransparency>(state.transparency);
    object->SetTransparency(transparency_);
  }
  objects_.push_back(std::move(object));
}

void qvContentObjects::DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule,
                                bool fills, bool strokes) {
  auto object = qvMakeRef<qvPDFObject>(qvObjectTypePolygon, document_);
  object->SetPath(path, rule);
  object->SetFill(fills ? state.fill.fill : qvFill::None());
  object->SetPen(strokes ? state.GetPen() : qvPen::None());
  Add(state, std::move(object));
}

void qvContentObjects::DrawText(const qvContentState& state, const qvContentText& text) {
  auto object = qvMakeRef<qvText>(document_);
  object->SetFill(state.fill.fill);
  object->SetPen(state.GetPen());
  object->SetRun(context_, text, state.text_mode);
  Add(state, std::move(object));
}

void qvContentObjects::DrawImage(const qvContentState& state, qvPDFImage& image,
                                 const qvResourceMap& resources) {
  auto object = qvMakeRef<qvPicture>(document_, context_, image, resources, state.ctm);
  object->SetFill(state.fill.fill);
  Add(state, std::move(object));
}

void qvContentObjects::BeginGroup(const qvContentState& state, const qvDC::Group& group) {
  auto object = qvMakeRef<qvGroup>(document_);
  object->SetBoundRect(group.box);
  object->SetBlending(group.isolated, group.knockout);
  Add(state, object);
  // The group is already in the outer list, which is set aside here; what follows collects in an
  // empty one until EndGroup.
  open_.push_back({std::move(object), std::exchange(objects_, {})});
}

void qvContentObjects::EndGroup() {
  open_.back().group->SetMembers(std::move(objects_));
  objects_ = std::move(open_.back().before);
  open_.pop_back();
}

qvRef<qvPDFObject> qvContentObjects::TakeObject() {
  if (objects_.empty()) return nullptr;
  qvRef<qvPDFObject> object = objects_.front();
  if (objects_.size() > 1) {
    auto group = qvMakeRef<qvGroup>(document_);
    group->SetPage(page_);
    group->SetLayer(object->GetLayer());
    group->SetMembers(std::move(objects_));
    object = std::move(group);
  }
  // A moved-from vector has no certain content, so it is cleared before the next use.
  objects_.clear();
  return object;
}
