/*
 * Makes page objects of elements and collects them in one list, that of the innermost group. Add
 * gives them their page, clip, colours and transparency and puts them at the end, so the list
 * keeps the order of painting. BeginGroup sets the list aside and EndGroup brings it back, so the
 * two have to come in pairs. TakeObject hands out what has gathered, and has to wait until no
 * group is open.
 */
#include "report/content/targets/content_objects.h"

#include "pdf/document/layers/optional_content.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/polygon.h"
#include "report/text/object/text.h"

namespace {

qvRef<qvPDFObject> MakeFigure(qvReportDoc* document, const qvPathRef& path, FillRule rule,
                              bool strokes) {
  const auto points = path->Points();
  const bool is_closed = path->Verbs().back() == qvPath::Verb::Close;
  // A single point shows only as the dot of a round pen.
  if (points.size() < 2 && !(strokes && is_closed)) return nullptr;
  const bool is_line = points.size() == 2 && path->Verbs()[1] == qvPath::Verb::LineTo;
  // Four points that aren't closed lack the fourth side when stroked, so they make a polygon; a
  // fifth point draws that side.
  const bool is_frame = path->AsRectangle() && (is_closed || points.size() == 5 || !strokes);
  qvRef<qvPDFObject> figure;
  if (is_line) {
    figure = qvMakeRef<qvLine>(document);
  } else if (is_frame) {
    figure = qvMakeRef<qvFrame>(document, qvFrame::Shape::Rectangle);
  } else {
    figure = qvMakeRef<qvPolygon>(document);
  }
  figure->SetPath(path, rule);
  // The corners are the two ends in the order of drawing, which may put right before left; this
  // tells a rising line from a falling one.
  if (is_line) figure->SetBoundRect(qvRectF{points[0].x, points[0].y, points[1].x, points[1].y});
  return figure;
}

// To objects a width of 0 means no line, and dashes count in points.
qvPen MakePen(const qvContentState& state) {
  constexpr float thinnest = 1e-4f;
  qvPen pen = state.GetPen();
  pen.SetWidth(std::max(pen.GetWidth(), thinnest));
  if (pen.GetDashArray().empty() || pen.GetDashScale() == 1) return pen;
  const qvStroke in_points = pen.GetStroke(1);
  if (in_points.dashes.empty()) return pen;
  pen.SetDashArray(in_points.dashes);
  pen.SetDashPhase(in_points.dash_phase);
  // The dashes are in points now; the old scale would be applied to them once more.
  pen.SetDashScale(1);
  return pen;
}

}  // namespace

void qvContentObjects::Add(const qvContentState& state, qvRef<qvPDFObject> object) {
  object->SetPage(page_);
  object->SetClip(state.clip);
  object->SetColors(state.fill.color, state.stroke.color);
  if (!state.transparency.IsPlain()) {
    // Objects with an opacity of 0.5, none and 0.5 again share one transparency, since plain ones
    // leave the last in place.
    if (!transparency_ || !(*transparency_ == state.transparency))
      transparency_ = std::make_shared<const qvTransparency>(state.transparency);
    object->SetTransparency(transparency_);
  }
  objects_.push_back(std::move(object));
}

void qvContentObjects::DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule,
                                bool fills, bool strokes) {
  qvRef<qvPDFObject> object = MakeFigure(document_, path, rule, strokes);
  if (!object) return;
  if (fills) object->SetFill(state.fill.fill);
  object->SetPen(strokes ? MakePen(state) : qvPen(0, 0));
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
  object->SetLayer(GetLayerOf(image));
  Add(state, std::move(object));
}

bool qvContentObjects::PlaceForm(const qvContentState& state, qvPDFImage& form,
                                 const qvResourceMap& resources) {
  auto object = qvMakeRef<qvFormXObject>(document_);
  object->LoadFromPDFFormInState(context_, form, resources, state);
  object->SetLayer(GetLayerOf(form));
  Add(state, std::move(object));
  return true;
}

qvString qvContentObjects::GetLayerOf(const qvPDFImage& object) const {
  const auto layer = qvLoadOptionalContent(object.Get("OC"), object.GetSource());
  // Empty without optional content, or without a document to ask for the layer.
  return layer && document_ ? document_->GetLayerId(*layer) : qvString();
}

void qvContentObjects::BeginGroup(const qvContentState& state, const qvDC::Group& group) {
  auto object = qvMakeRef<qvGroup>(document_);
  object->SetBlending(group.isolated, group.knockout);
  // Added before the list is set aside, so that the group has its place there: with A before it
  // and B within, A and the group wait while B is collected.
  Add(state, object);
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
    // The members carry their own clips and colours, so the group around them gets only a page.
    group->SetPage(page_);
    group->SetMembers(std::move(objects_));
    object = std::move(group);
  }
  // Leaves the list empty for the next call, whether it was moved from or still holds the one
  // object.
  objects_.clear();
  return object;
}
