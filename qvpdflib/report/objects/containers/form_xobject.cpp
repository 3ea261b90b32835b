/*
 * Shows one PDF form on a page and makes a new form of it once its objects have changed. Place
 * sets the source, the inherited state and the rectangle; GetContentDocument reads the content
 * into objects when they are asked for. The matrix in state_ holds for the rectangle in followed_,
 * so drawing, saving, transforming and copying first call FollowRectangle, which carries a changed
 * rectangle into matrix, clips and objects and lets the box grow around changed ones.
 * MakeWholeForm then gives the form to draw, save or copy: the source itself where that will do,
 * otherwise a new one.
 */
#include "report/objects/containers/form_xobject.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "colorspace/images/image.h"
#include "dc/pdf/content.h"
#include "pdf/document/catalog.h"
#include "pdf/document/pages/unused_fonts.h"
#include "pdf/document/pages/unused_resources.h"
#include "pdf/document/structure/structure.h"
#include "platform/units.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/content_drawing.h"
#include "report/content/writing/content_splicer.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"
#include "report/objects/containers/form_content.h"
#include "report/objects/containers/packed_resource.h"
#include "report/objects/pdf_object_rows.h"
#include "report/pages/report_page.h"

qvFormXObject::qvFormXObject(qvReportDoc* document)
    : qvPDFObject(qvObjectTypeFormXObject, document) {
  // The attribute table gives CanActivate a default of 0, and this has to agree with it.
  SetCanActivate(false);
  SetBorder({.color = 0});
  SetFill(qvFill::Solid(0));
}

qvFormXObject::~qvFormXObject() = default;

// ---- Placing a form ----

void qvFormXObject::Place(Source source, const qvContentState& state) {
  source_ = std::move(source);
  state_ = state;
  // Clip, transparency and fill belong to the object. The fill is handed over below; the other two
  // are not, so whoever places the form sets them on the object.
  state_.clip = nullptr;
  state_.transparency = {};
  state_.fill.fill = qvFill::None();
  origin_ = nullptr;
  content_ = nullptr;
  read_ = {};
  clip_as_placed_ = clip_around_members_ = nullptr;
  // Without a form the object keeps its rectangle and fill, and GetContentDocument can make an
  // empty form for it later.
  if (!source_.form) return;
  // The address is what counts, not the value: objects with the same origin_ stem from one
  // placing, by which CopyFrom knows that it may keep the members.
  origin_ = std::make_shared<char>();
  box_ = source_.form->GetBBox();
  // followed_ and the object's rectangle start out equal; otherwise the next FollowRectangle would
  // take the difference for a stretch.
  followed_ = GetMatrixToPage().BoundsOf(box_);
  SetBoundRect(followed_);
  SetFill(state.fill.fill);
}

void qvFormXObject::LoadFromPDFFormInState(qvContentContextRef context, qvPDFImage& form,
                                           const qvResourceMap& around,
                                           const qvContentState& state) {
  Place({std::move(context), qvRef<qvPDFImage>(&form), &around}, state);
}

HRESULT qvFormXObject::LoadFromPDFForm(qvPDFImage* form, const qvRectF& place, std::size_t page) {
  qvPDFPage* const on = GetDocument() ? GetDocument()->Pdf().GetPagePtr(page) : nullptr;
  if (!form || !form->IsForm() || !on) return E_FAIL;
  // The fit starts from the box as the form's own matrix turns it, because GetMatrixToPage applies
  // that matrix before the ctm. Put into the ctm as well, it would count twice.
  const auto fit = qvFitRectangle(form->GetMatrix().BoundsOf(form->GetBBox()), place.Normalized());
  if (!fit) return E_INVALIDARG;
  qvContentState state;
  state.ctm = fit->Then(GetDocument()->GetPageMatrix(static_cast<std::int32_t>(page)));
  Place({std::make_shared<qvContentContext>(*on), qvRef<qvPDFImage>(form)}, state);
  SetModified(true);
  return S_OK;
}

HRESULT qvFormXObject::ReadFromPDFForm(qvPDFImage* form) {
  if (!form || !GetDocument()) return E_FAIL;
  // An object that is on no page yet is measured by the document's current page.
  const std::size_t page = GetPage() == no_page ? GetDocument()->Pdf().GetCurrentPageIndex()
                                                : static_cast<std::size_t>(GetPage());
  const HRESULT result = LoadFromPDFForm(form, form->GetBBox(), page);
  if (SUCCEEDED(result)) SetName(qvString::FromBytes(form->GetId()));
  return result;
}

HRESULT qvFormXObject::LoadUpright(qvPDFImage& form) {
  qvPDFPage* const page =
      GetDocument() ? GetDocument()->topDocument().Pdf().GetCurrentPage() : nullptr;
  if (!page) return E_FAIL;
  const qvRectF box = form.GetBBox();
  qvContentState state;
  // Twenty twips to a point, with y turned downwards. The bottom of the box is its larger y: with
  // left 10, top 20, right 110 and bottom 70, the point (10, 70) goes to (0, 0) and (110, 20) to
  // (2000, 1000).
  state.ctm = {20, 0, 0, -20, -20.0 * box.left, 20.0 * box.bottom};
  Place({std::make_shared<qvContentContext>(*page), qvRef<qvPDFImage>(&form)}, state);
  return S_OK;
}

// ---- Place ----

double qvFormXObject::GetAspectRatio() const {
  if (!source_.form) return 0;
  const qvRectF box = source_.form->GetMatrix().BoundsOf(source_.form->GetBBox());
  return box.IsEmpty() ? 0 : double{box.Height()} / box.Width();
}

// Moves what lies inside, but neither the object's rectangle nor followed_. The caller has to
// bring those in line, or the same change is applied again by FollowRectangle.
void qvFormXObject::TransformContent(const qvMatrix& matrix) {
  state_.ctm = state_.ctm.Then(matrix);
  clip_as_placed_ = qvClip::Moved(clip_as_placed_, matrix);
  clip_around_members_ = qvClip::Moved(clip_around_members_, matrix);
  for (const qvRef<qvPDFObject>& member : GetMembers())
    member->Transform(matrix);
}

// The rectangle can be changed without the content hearing of it, so the difference is made up
// here. If followed_ is 1000 wide and the rectangle is now 2000, matrix, clips and members are
// stretched to double width. Where no fit is found, followed_ stays, and a later rectangle is
// fitted from the last one that held.
void qvFormXObject::FollowRectangle() {
  const auto matrix = qvFitRectangle(followed_, GetBoundRect());
  if (matrix && followed_ != GetBoundRect()) {
    followed_ = GetBoundRect();
    TransformContent(*matrix);
  }
  if (content_ && IsInDocument()) FollowMembers();
}

// Needs a form. Code that has content_ may rely on one, since GetContentDocument places a form
// before it sets content_.
qvMatrix qvFormXObject::GetMatrixToPage() const {
  return source_.form->GetMatrix().Then(state_.ctm);
}

// A text that has got longer is seen, and found by the mouse.
void qvFormXObject::FollowMembers() {
  // Inner forms go first, because their grown rectangles count in the box of this one.
  for (const qvRef<qvPDFObject>& member : GetMembers()) {
    if (auto* const inner = dynamic_cast<qvFormXObject*>(member.get())) inner->FollowRectangle();
  }
  const qvRectF box = FindBoxAroundMembers();
  if (box == box_) return;
  const qvMatrix to_page = GetMatrixToPage();
  const qvRectF before = to_page.BoundsOf(std::exchange(box_, box)), now = to_page.BoundsOf(box);
  const qvRectF rect = GetBoundRect().Normalized();
  // Each edge moves as far as that edge of the box moved on the page. If the box's right edge goes
  // from 3000 to 3400, the rectangle gains 400 on the right and the other edges stay, so the
  // content is not stretched.
  followed_ = {rect.left + now.left - before.left, rect.top + now.top - before.top,
               rect.right + now.right - before.right, rect.bottom + now.bottom - before.bottom};
  SetBoundRect(followed_);
  // A clip other than the one last set here was given to the object in the meantime, and becomes
  // the one to start from. The new rectangle must be set before this, as FindClipAroundMembers
  // compares the parts with it.
  if (GetClip() != clip_around_members_) clip_as_placed_ = GetClip();
  clip_around_members_ = FindClipAroundMembers();
  SetClip(clip_around_members_);
}

namespace {

// By more than a letter's edge.
bool ShowsMore(const qvRectF& object, const qvRectF& box, const qvRectF& larger, float unseen) {
  // Compares what the two boxes let through. With an object from 0 to 100, a box that ends at 50,
  // a larger one that ends at 90 and 30 as unseen, 40 more come into sight, and the answer is
  // true. A strip no wider or higher than unseen does not count.
  const qvRectF before = object.Intersected(box), now = object.Intersected(larger);
  if (now.Width() <= unseen || now.Height() <= unseen) return false;
  return before.IsEmpty() || before.left - now.left > unseen || now.right - before.right > unseen ||
         before.top - now.top > unseen || now.bottom - before.bottom > unseen;
}

// Rectangles that merely touch count as apart.
bool LiesBeyond(const qvRectF& rect, const qvRectF& box) {
  return rect.left >= box.right || rect.right <= box.left || rect.top >= box.bottom ||
         rect.bottom <= box.top;
}

qvRectF GetShownPart(const qvPDFObject& object) {
  qvRectF rect =
      object.GetType() == qvObjectTypeText ? object.GetShownRect() : object.GetCoveredRect();
  // Clips are taken by their rectangles, so for one of another shape the result may be larger than
  // what is seen.
  for (const qvClip* part = object.GetClip().get(); part; part = part->GetParent().get()) {
    if (part->GetKind() != qvClip::Kind::Hole) rect = rect.Intersected(part->GetRectangle());
  }
  return rect;
}

}  // namespace

// It stays as it is where it hides a part of something else.
qvRectF qvFormXObject::FindBoxAroundMembers() const {
  // The form's original box is the answer whenever nothing has changed, the matrix cannot be
  // inverted or growing would do harm. Otherwise it grows, and never shrinks.
  const qvRectF own = source_.form->GetBBox();
  const auto to_form = GetMatrixToPage().Inverse();
  if (!to_form || !IsContentChanged()) return own;
  // Turns twips into units of the form. At 20 twips to a unit the inverse has a determinant of
  // 1/400, so the scale is 0.05: 30 twips become 1.5 units and 2 twips 0.1.
  const auto scale = static_cast<float>(std::sqrt(std::fabs(to_form->Determinant())));
  constexpr float unseen_on_page = 30, rounding_on_page = 2;  // twips
  const float rounding = rounding_on_page * scale;
  qvRectF box = own;
  for (const qvRef<qvPDFObject>& member : GetMembers()) {
    if (!member->IsWrittenAnew()) continue;
    // What a host puts into a form knows how large that is.
    const auto as_read = rects_as_read_.find(member.get());
    // Passed over are members that did not come from reading this form, those without operators in
    // it, and those that lay wholly outside of the box and were never seen.
    if (as_read == rects_as_read_.end() || read_.CountOperators(*member) == 0 ||
        LiesBeyond(as_read->second, own))
      continue;
    // Whether a member has grown is judged by what its clips let through, but the box then makes
    // room for the whole of it.
    const qvRectF seen = to_form->BoundsOf(GetShownPart(*member));
    const qvRectF all = to_form->BoundsOf(member->GetCoveredRect()).United(seen);
    if (seen.IsEmpty()) continue;
    // A part that was hidden stays so in another colour.
    const qvRectF known = own.United(as_read->second).Inflated(rounding, rounding);
    // With own and the rectangle as read both ending at 100 on the right, and a rounding of 0.1, a
    // member now seen up to 130 and reaching 140 moves the right edge to 140. Had it already
    // reached 135 when read, 130 would change nothing.
    if (seen.left < known.left) box.left = std::min(box.left, all.left);
    if (seen.top < known.top) box.top = std::min(box.top, all.top);
    if (seen.right > known.right) box.right = std::max(box.right, all.right);
    if (seen.bottom > known.bottom) box.bottom = std::max(box.bottom, all.bottom);
  }
  if (box == own) return own;
  // A larger box could uncover unchanged members that the old one cut off. One such member is
  // enough to give up the growth on all sides.
  const bool hides_others = std::ranges::any_of(GetMembers(), [&](const auto& member) {
    return !member->IsWrittenAnew() &&
           ShowsMore(to_form->BoundsOf(GetShownPart(*member)), own, box, unseen_on_page * scale);
  });
  return hides_others ? own : box;
}

// Of the clip that it came with, what took nothing from its own box takes nothing now.
qvClipRef qvFormXObject::FindClipAroundMembers() const {
  const qvRectF own = GetMatrixToPage().BoundsOf(source_.form->GetBBox());
  if (box_ == source_.form->GetBBox()) return clip_as_placed_;
  constexpr float rounding = 10;  // twips
  std::vector<const qvClip*> parts;
  for (const qvClip* part = clip_as_placed_.get(); part; part = part->GetParent().get())
    parts.push_back(part);
  // The list runs from the innermost part outwards, and a clip is built from the outermost
  // inwards, hence the reverse order. A part is dropped if it contained the original box but not
  // the grown rectangle: one that ends at 2000 with the box goes when the rectangle reaches 2400.
  // Null means that no part is left.
  qvClipRef clip;
  for (const qvClip* const part : parts | std::views::reverse) {
    if (!part->Contains(own.Inflated(-rounding, -rounding)) || part->Contains(GetBoundRect()))
      clip = qvClip::WithPart(std::move(clip), *part, {});
  }
  return clip;
}

void qvFormXObject::Move(const qvRectF& rect) {
  qvPDFObject::Move(rect);
  FollowRectangle();
}

// A rectangle changed earlier is settled first, under the old matrix. Afterwards followed_ takes
// the new rectangle, since the content gets the exact matrix here: a fit between two upright
// rectangles could not express a turn.
void qvFormXObject::Transform(const qvMatrix& matrix) {
  FollowRectangle();
  qvPDFObject::Transform(matrix);
  followed_ = GetBoundRect();
  TransformContent(matrix);
}

// ---- Its objects ----

// Old forms go without resources, and use those around them.
const qvResourceMap& qvFormXObject::GetResources() const {
  if (source_.form->GetResources().HasValue()) return source_.form->GetResources();
  // The pointer to the surrounding resources is good for as long as the context has its page, so
  // that is asked before it is used.
  const bool is_there = source_.around && source_.context->GetPage();
  return is_there ? *source_.around : source_.context->GetResources();
}

bool qvFormXObject::BlendsWithPaper() const {
  return source_.form && qvBlendsWithPaper(GetResources());
}

// Reading and writing both start from this state, with the object's own fill in place of the one
// that Place took out.
qvEditableContent::Source qvFormXObject::GetContentSource(ByteView bytes) const {
  qvContentState start = state_;
  start.ctm = source_.form->GetMatrix().Then(state_.ctm);
  start.fill.fill = GetFill();
  // The transparency of a group is for all of it; without one, each element has it.
  if (GetTransparency() && !source_.form->GetGroup()) start.transparency = *GetTransparency();
  return {source_.context, bytes, GetResources(), std::move(start)};
}

// Follows the chain of outer forms by the identity of the PDF form. If A shows B and B shows A,
// the inner A finds itself two steps out. A chain of 40 counts as endless too, which bounds the
// depth of reading.
bool qvFormXObject::LiesInItself() const {
  constexpr int deepest = 40;
  int depth = 0;
  for (const Nesting* outer = source_.nesting.get(); outer; outer = outer->outer.get()) {
    if (outer->form == source_.form.get() || ++depth == deepest) return true;
  }
  return false;
}

qvReportDoc* qvFormXObject::GetContentDocument() {
  FollowRectangle();
  if (content_ || !GetDocument() || LiesInItself()) return content_.get();
  auto content = qvMakeRef<qvFormContent>(*GetDocument(), *this);
  content->Pdf().SetPageCount(1);
  content->GetPage(0)->SetInterpreted(true);
  if (!source_.form) {
    // An empty one, for a host to fill.
    const qvRectF rect = GetBoundRect().Normalized();
    auto form = qvMakeRef<qvPDFImage>();
    form->Subtype = "Form";
    // The box has the size of the rectangle in points, and its origin lies at the lower left
    // corner. For a rectangle 1000, 2000, 3000, 3000 it is 100 by 50; (0, 0) lands on (1000, 3000)
    // and (100, 50) on (3000, 2000).
    form->BBox = {0, 0, qvTwipsToPoints(rect.Width()), qvTwipsToPoints(rect.Height())};
    form->GetBody().SetData({});
    qvContentState state;
    state.ctm = {20, 0, 0, -20, rect.left, rect.bottom};
    Place({std::make_shared<qvContentContext>(*content->Pdf().GetPagePtr(0)), form}, state);
  }
  // This has to follow Place, which clears content_, and precede ReadObjects, which adds to its
  // page.
  content_ = std::move(content);
  ReadObjects();
  return content_.get();
}

void qvFormXObject::ReadObjects() {
  const auto bytes = source_.context->GetContent(*source_.form);
  if (!bytes) return;
  rects_as_read_.clear();
  // These rectangles are kept in the form's space, so they stay comparable when the placement is
  // moved or stretched later.
  const qvMatrix to_form = GetMatrixToPage().Inverse().value_or(qvMatrix());
  const auto nesting = std::make_shared<const Nesting>(source_.form.get(), source_.nesting);
  for (qvRef<qvPDFObject>& object : read_.Read(GetContentSource(*bytes), content_.get(), 0)) {
    if (auto* const inner = dynamic_cast<qvFormXObject*>(object.get())) {
      // Each inner form learns what surrounds it, which LiesInItself needs before the objects of
      // that form are read in turn.
      inner->source_.nesting = nesting;
    }
    // Must come before the object is moved into the page; the map knows it by its address.
    rects_as_read_.emplace(object.get(), to_form.BoundsOf(object->GetCoveredRect()));
    content_->GetPage(0)->AddObject(std::move(object));
  }
}

const qvMembers& qvFormXObject::GetMembers() const {
  static const qvMembers none;
  qvReportPage* const page = content_ ? content_->GetPage(0) : nullptr;
  return page ? page->GetObjects() : none;
}

const qvMembers& qvFormXObject::GetObjects() {
  GetContentDocument();
  return GetMembers();
}

bool qvFormXObject::IsContentChanged() const {
  return content_ && read_.IsChanged(GetMembers());
}

bool qvFormXObject::IsModified() const {
  return qvPDFObject::IsModified() || IsContentChanged();
}

qvRef<qvPDFImage> qvFormXObject::MakeWholeForm() const {
  if (!source_.form) return nullptr;
  const bool is_changed = IsContentChanged();
  // This is the shared source, not a copy, so callers must not change it. A form without resources
  // is copied below and given those it uses here, to make it complete elsewhere.
  if (!is_changed && source_.form->GetResources().HasValue()) return source_.form;
  auto form = qvMakeRef<qvPDFImage>();
  if (!form->CopyFrom(*source_.form)) return nullptr;
  if (!is_changed) {
    form->GetResources() = GetResources();
    return form;
  }
  const auto bytes = source_.context->GetContent(*source_.form);
  auto written = read_.Write(GetContentSource(bytes ? ByteView(*bytes) : ByteView()), GetMembers(),
                             0, qvEditableContent::Streams::One);
  if (!written) return nullptr;
  qvRemoveUnusedResources(written->bytes, written->resources);
  qvRemoveUnusedFonts(written->bytes, written->resources);
  // box_ is as the last FollowRectangle left it; drawing and saving call that beforehand.
  form->BBox = {box_.left, box_.top, box_.right, box_.bottom};
  form->GetResources() = std::move(written->resources);
  form->GetBody().SetData(std::move(written->bytes));
  return form;
}

std::int32_t qvFormXObject::GetStructureKey() const {
  return source_.form ? source_.form->Get("StructParents").ToInteger(qvLostTags::no_form)
                      : qvLostTags::no_form;
}

qvLostTags qvFormXObject::FindLostTags() const {
  return content_ ? read_.FindLostTags(GetMembers(), GetStructureKey()) : qvLostTags();
}

void qvFormXObject::UpdateStructure(const qvPDFPage& page) const {
  // An end of 0 marks a form that was not read from a page's content; there is nothing to update
  // for it.
  if (!content_ || GetSourceRange().end == 0 || !page.GetDocument()) return;
  for (const qvRef<qvPDFObject>& member : GetMembers()) {
    if (const auto* const inner = dynamic_cast<const qvFormXObject*>(member.get()))
      inner->UpdateStructure(page);
  }
  const std::int32_t key = GetStructureKey();
  auto* const root = key < 0 ? nullptr : page.GetDocument()->GetCatalog().StructTreeRoot.Get();
  // written_ is set while the form is drawn into PDF, so a changed form is found here after that
  // drawing. Until then the source form stands in.
  if (root)
    root->SetContentStream(key, page, IsContentChanged() && written_ ? written_ : source_.form);
}

std::optional<qvFormXObject::Content> qvFormXObject::GetContentToOpen() const {
  // Asks the base class about modification, because changed members are no obstacle: MakeWholeForm
  // includes them.
  const bool is_as_read = GetSourceRange().end != 0 && !WasSet() && !qvPDFObject::IsModified() &&
                          GetName().IsEmpty() && !GetTransparency();
  qvPDFPage* const page = is_as_read && source_.form ? source_.context->GetPage() : nullptr;
  const auto to_user_space = page ? qvPageToTwips(*page).Inverse() : std::nullopt;
  const qvRef<qvPDFImage> form = to_user_space ? MakeWholeForm() : nullptr;
  // An OC entry ties the form's visibility to optional content, and that tie would be lost with
  // the call.
  if (!form || !form->Get("OC").IsEmpty()) return std::nullopt;
  const auto group = form->GetGroup();
  // These groups are composed as a unit, so their elements painted one by one could give another
  // picture.
  const bool is_plain = !group || !(group->knockout || qvIsGray(group->space.get()) ||
                                    (group->isolated && qvBlendsWithPaper(form->GetResources())));
  const auto bytes = is_plain ? source_.context->GetContent(*form) : nullptr;
  const qvRectF box = form->GetBBox();
  if (!bytes || box.IsEmpty() || !qvIsBalancedContent(*bytes)) return std::nullopt;
  // A viewer clips a form to its BBox; put in place of the call, the content needs that clip
  // written out. It follows the form's matrix, as the box is in the form's space.
  const std::string clip =
      qvExactOperator({box.left, box.top, box.Width(), box.Height()}, "re") + "W n\n";
  return Content{form, *bytes, form->GetResources(), qvExactConcatenation(form->GetMatrix()) + clip,
                 form->GetMatrix().Then(state_.ctm).Then(*to_user_space)};
}

void qvFormXObject::SetDocument(qvReportDoc* document) {
  qvPDFObject::SetDocument(document);
  if (content_) content_->setTopDocument(document);
}

// ---- Drawing ----

void qvFormXObject::WriteInheritedState(qvPdfContent& content) const {
  // A form starts with the graphics state at its call, so what state_ holds is written before that
  // call. Horizontal scale is kept as a fraction and Tz wants percent: 0.8 is written as 80.
  const auto set = [&](double value, std::string_view name) {
    content.Number(value).Operator(name);
  };
  set(state_.line_width, "w");
  set(static_cast<int>(state_.line_cap), "J");
  set(static_cast<int>(state_.line_join), "j");
  set(state_.miter_limit, "M");
  // Without dashes the array stays empty, which in PDF means a solid line.
  content.Bytes("[");
  for (const float length : state_.dashes ? *state_.dashes : std::vector<float>())
    content.Number(length);
  content.Bytes("]");
  set(state_.dash_phase, "d");
  if (state_.font) {
    content.Name(content.NameOf(qvRef<qvPDFResource>(&state_.font->GetRoot())));
    set(state_.font_size, "Tf");
  }
  set(state_.character_spacing, "Tc");
  set(state_.word_spacing, "Tw");
  set(state_.horizontal_scale * 100, "Tz");
  set(state_.leading, "TL");
  set(state_.rise, "Ts");
  set(static_cast<int>(state_.text_mode), "Tr");
}

void qvFormXObject::DrawContent(qvDC& dc) {
  FollowRectangle();
  DrawMoved(dc, {});
}

void qvFormXObject::DrawOn(qvDC& dc, const qvMatrix& placement) {
  FollowRectangle();
  const qvRectF rect = GetBoundRect();
  // The inverse of the matrix that takes the unit square to the rectangle, (0, 0) to its lower
  // left and (1, 1) to its upper right corner. A rectangle without area has no inverse, and then
  // nothing is drawn.
  const auto to_square =
      qvMatrix{rect.Width(), 0, 0, -rect.Height(), rect.left, rect.bottom}.Inverse();
  if (to_square && placement.Determinant() != 0) DrawMoved(dc, to_square->Then(placement));
}

void qvFormXObject::DrawMoved(qvDC& dc, const qvMatrix& matrix) {
  // The form's own matrix is not in here, as showing a form in PDF applies it anyway.
  const qvMatrix ctm = state_.ctm.Then(matrix);
  // Elsewhere than on its own page, a form without resources would miss them.
  const bool is_new = IsContentChanged() || (dc.SupportsXObjects() && GetSourceRange().end == 0);
  const qvRef<qvPDFImage> form = is_new ? MakeWholeForm() : source_.form;
  if (!form) return;
  if (dc.SupportsXObjects()) {
    // Kept for UpdateStructure, which points the structure at the form that was put out last.
    written_ = form;
    dc.SelectBrush(GetFill());
    dc.SelectPen(qvPen(0, state_.stroke.fill.color));
    dc.SetColors(GetFillColor(), state_.stroke.color);
    const auto inherit = [this](qvPdfContent& content) { WriteInheritedState(content); };
    // If the device declines, the content is interpreted below, as for devices without forms.
    if (dc.DrawXObject({.object = form.get(), .placement = ctm, .inherit = inherit})) return;
  }
  qvContentState state = state_;
  state.ctm = ctm;
  state.fill.fill = GetFill();
  state.clip = dc.State().clip;
  state.transparency = dc.State().transparency;
  // A context keeps what it has read, and a new form is for this one drawing.
  qvPDFPage* const page = source_.context->GetPage();
  const auto context = is_new && page ? std::make_shared<qvContentContext>(*page) : source_.context;
  qvContentDrawing drawing(dc, context);
  // Copied before the state is moved into the interpreter, to be put back for the border.
  const qvClipRef clip = state.clip;
  const qvTransparency transparency = state.transparency;
  qvContentInterpreter(context, drawing, GetResources(), std::move(state)).DrawForm(*form);
  // The border is no part of the form: it stands half outside of its clip, and what the form drew
  // last may have been transparent.
  dc.SetClipPath(clip);
  dc.SetTransparency(transparency);
}

// ---- Attributes ----

const AttributeTable& qvFormXObject::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  constexpr auto count = [](std::uint16_t id, std::u16string_view name, std::u16string_view help) {
    return Attribute{
        .Id = id,
        .Category = '*',
        .Name = name,
        .Type = AttributeType::Int32,
        .Options = AttributeIsNotSaved,
        .HelpString = help,
        .Access = qvAccess<qvFormXObject>([](const qvFormXObject& form) { return form.columns_; },
                                          [](qvFormXObject& form, AttributeValue&& value) {
                                            form.columns_ = value.ToInteger();
                                          })};
  };
  constexpr Attribute editable = Rows::Editable(true, qvAccessMember<&qvFormXObject::editable_>());
  static constexpr auto rows = qvJoinRows(
      Rows::Name, Rows::Edges, Rows::Border, Rows::Page, Rows::Locked,
      Rows::WithOptions(editable, AttributeIsHidden), count(24, u"Columns", u"Column count"),
      count(25, u"Rows", u"Row count"), Rows::WithDefault(Rows::WithId(Rows::CanActivate, 26), 0),
      Rows::ObjectTypeOf(qvObjectTypeFormXObject), Rows::Hidden, Rows::Annotation,
      Rows::WithId(Rows::LayerID, 103));
  // Built at the first call and shared by all forms.
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvFormXObject::OnAttributeChanged(const Attribute& attribute) {
  // A name has no bearing on geometry. Other attributes may be an edge, so the content follows
  // before the base class acts.
  if (attribute.Id == AttributeId::Name) return qvPDFObject::OnAttributeChanged(attribute);
  FollowRectangle();
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvFormXObject::Init() {
  Place({}, {});
  qvPDFObject::Init();
  // Place sets no fill when there is no form, so the constructor's fill is restored here.
  SetFill(qvFill::Solid(0));
}

// ---- Records and copies ----

void qvFormXObject::Save(qvRecordWriter& writer) {
  FollowRectangle();
  qvPDFObject::Save(writer);
  // Load must read in this same order. A record for a copy carries no form, and Load then leaves
  // the object without one.
  qvWritePackedResource(writer, writer.IsForCopy() ? nullptr : MakeWholeForm());
  writer.Write(state_.ctm);
  writer.Write(GetFill().color);
  writer.Write(state_.stroke.fill.color);
  writer.Write(state_.line_width);
}

bool qvFormXObject::Load(qvRecordReader& reader) {
  qvUnpackedResource unpacked;
  qvContentState state;
  std::uint16_t unused = 0;
  // Records of earlier versions have one more 16-bit value at this place. It is read and dropped
  // to keep the rest aligned.
  if (!qvPDFObject::Load(reader) || (GetVersion() < current_version && !reader.Read(unused)) ||
      !qvReadPackedResource(reader, unpacked) || !reader.Read(state.ctm) ||
      !reader.Read(state.fill.fill.color) || !reader.Read(state.stroke.fill.color) ||
      !reader.Read(state.line_width)) {
    return false;
  }
  if (!unpacked.resource) return true;
  auto* const form = dynamic_cast<qvPDFImage*>(unpacked.resource.get());
  if (!form || !form->IsForm()) return false;
  // Place computes a rectangle from box and matrix, so the loaded one is put back, and followed_
  // with it. The saved matrix already fits it, and nothing gets stretched.
  const qvRectF rect = GetBoundRect();
  Place({std::move(unpacked.context), qvRef<qvPDFImage>(form)}, state);
  SetBoundRect(followed_ = rect);
  return true;
}

bool qvFormXObject::CopyFrom(qvObject& source) {
  if (auto* const form = dynamic_cast<qvFormXObject*>(&source)) form->FollowRectangle();
  if (!qvPDFObject::CopyFrom(source)) return false;
  const auto& other = static_cast<const qvFormXObject&>(source);
  columns_ = other.columns_;
  // Of the same origin, the members stay and are merely moved: back to before this placement, then
  // into the other's. If this one is shifted by 300 and the other by 100, they move by -200. This
  // needs the old ctm, so state_ is replaced further down.
  if (content_ && origin_ == other.origin_) {
    const auto back = state_.ctm.Inverse();
    if (back && state_.ctm != other.state_.ctm) TransformContent(back->Then(other.state_.ctm));
  } else {
    Source whole = other.source_;
    // Changes to the other's objects are carried over inside a new form; the objects are read from
    // it again when asked for.
    if (other.IsContentChanged()) whole.form = other.MakeWholeForm();
    if (!whole.form && other.source_.form) return false;
    source_ = std::move(whole);
    origin_ = other.origin_;
    content_ = nullptr;
    read_ = {};
  }
  state_ = other.state_;
  followed_ = other.followed_;
  box_ = other.box_;
  clip_as_placed_ = other.clip_as_placed_;
  clip_around_members_ = other.clip_around_members_;
  return true;
}

void qvFormXObject::MakeIndependent() {
  qvPDFObject::MakeIndependent();
  // With an origin of its own, a later copy to or from its former twins takes over the form
  // instead of keeping the members.
  origin_ = std::make_shared<char>();
}
