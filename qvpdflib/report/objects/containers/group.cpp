/*
 * Holds a list of page objects that are placed, drawn, saved and copied as one. The group's own
 * rectangle can change without the members hearing of it, so followed_ keeps the rectangle at
 * which they last stood, and FollowRectangle() carries the difference over to them. Whatever
 * depends on where the members are, such as drawing, saving, transforming or dissolving, has to
 * call it first. origin_ is a token shared between copies: while two groups have the same one,
 * their members correspond by index and CopyMembers() can write into the existing objects.
 */
#include "report/objects/containers/group.h"

#include <algorithm>

#include "report/document/report_doc.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/pdf_object_rows.h"

void qvGroup::SetMembers(Members members) {
  members_ = std::move(members);
  origin_ = std::make_shared<char>();
  followed_ = {};
  for (const qvRef<qvPDFObject>& member : members_) {
    member->SetDocument(GetDocument());
    constexpr float least = 1;  // flat lines count too
    const qvPen& pen = member->GetPen();
    // Half of the line lies outside of the path, so a visible pen of width 6 gives a reach of 3;
    // one of width 1, or an invisible one, still gives 1.
    const float reach = std::max(pen.IsVisible() ? pen.GetWidth() / 2 : 0, least);
    followed_ = followed_.United(member->GetCoveredRect().Inflated(reach, reach));
  }
  SetBoundRect(followed_);
}

qvGroup::Members qvGroup::Dissolve() {
  FollowRectangle();
  // Without the token, a later copy from a group that still has members builds new objects and
  // doesn't write into those given away here.
  origin_ = nullptr;
  for (const qvRef<qvPDFObject>& member : members_) {
    // A member that has a layer of its own keeps it.
    if (member->GetLayer().IsEmpty()) member->SetLayer(GetLayer());
    if (GetHidden() != 0) member->SetHidden(GetHidden());
    if (!IsVisible()) member->SetVisible(false);
  }
  return std::exchange(members_, {});
}

void qvGroup::SetDocument(qvReportDoc* document) {
  qvPDFObject::SetDocument(document);
  for (const qvRef<qvPDFObject>& member : members_)
    member->SetDocument(document);
}

bool qvGroup::IsModified() const {
  return qvPDFObject::IsModified() ||
         std::ranges::any_of(members_, [](const auto& member) { return member->IsModified(); });
}

bool qvGroup::IsWrittenAnew() const {
  return IsModified() || std::ranges::any_of(members_, &qvPDFObject::IsWrittenAnew);
}

void qvGroup::DrawContent(qvDC& dc) {
  FollowRectangle();
  qvRectF box = followed_;
  // followed_ alone may be too small, and what a member draws outside of the box could be lost.
  for (const qvRef<qvPDFObject>& member : members_)
    box = box.United(member->GetCoveredRect());  // it may have been moved by itself
  dc.BeginGroup({box, dc.State().transparency, isolated_, knockout_});
  for (const qvRef<qvPDFObject>& member : members_)
    GetDocument() ? GetDocument()->DrawObject(dc, *member) : member->Draw(dc);
  dc.EndGroup();
}

// ---- Place ----

void qvGroup::FollowRectangle() {
  // When there is no matrix, followed_ stays at the last usable rectangle. If the width goes from
  // 100 to -20 and then to 50, the middle step is passed over and the members are scaled once, by
  // 0.5.
  const auto matrix = qvFitRectangle(followed_, GetBoundRect());
  if (!matrix || followed_ == GetBoundRect()) return;
  followed_ = GetBoundRect();
  for (const qvRef<qvPDFObject>& member : members_)
    member->Transform(*matrix);
}

void qvGroup::Move(const qvRectF& rect) {
  qvPDFObject::Move(rect);
  FollowRectangle();
}

void qvGroup::Transform(const qvMatrix& matrix) {
  // A pending change of the rectangle must reach the members before the matrix does, since
  // followed_ is set anew below and the difference would be forgotten.
  FollowRectangle();
  qvPDFObject::Transform(matrix);
  followed_ = matrix.BoundsOf(followed_);
  for (const qvRef<qvPDFObject>& member : members_)
    member->Transform(matrix);
}

// ---- Attributes ----

const AttributeTable& qvGroup::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  static constexpr auto rows =
      qvJoinRows(Rows::NameAndPlace, Rows::Locked, Rows::ObjectTypeOf(qvObjectTypeGroup),
                 Rows::Hidden, Rows::LayerID, Rows::Visible, Rows::Offsets);
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvGroup::OnAttributeChanged(const Attribute& attribute) {
  // An attribute may have been an edge of the rectangle, so the members are brought along before
  // the base class handles the change.
  FollowRectangle();
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvGroup::Init() {
  SetMembers({});
  SetBlending(false, false);
  qvPDFObject::Init();
}

// ---- Records and copies ----

void qvGroup::Save(qvRecordWriter& writer) {
  FollowRectangle();
  qvPDFObject::Save(writer);
  writer.Write(std::uint8_t{isolated_});
  writer.Write(std::uint8_t{knockout_});
  // A record for a copy gets a count of 0, for which Load() leaves the members alone; CopyFrom()
  // brings them over through CopyMembers().
  qvSaveMembers(writer, writer.IsForCopy() ? Members() : members_);
}

bool qvGroup::Load(qvRecordReader& reader) {
  std::uint8_t isolated = 0;
  std::uint8_t knockout = 0;
  // Read into a local list first, so that a damaged record doesn't replace the members.
  Members members;
  if (!qvPDFObject::Load(reader) || !reader.Read(isolated) || !reader.Read(knockout) ||
      !qvLoadMembers(reader, members)) {
    return false;
  }
  SetBlending(isolated != 0, knockout != 0);
  if (members.empty()) return true;
  // SetMembers() sets the rectangle to the union of what the members cover, which need not be the
  // saved one. The saved one is put back, in followed_ too, or the next FollowRectangle() would
  // scale the members.
  const qvRectF rect = GetBoundRect();
  SetMembers(std::move(members));
  SetBoundRect(followed_ = rect);
  return true;
}

bool qvGroup::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  return &source == this || CopyMembers(static_cast<qvGroup&>(source));
}

bool qvGroup::CopyMembers(const qvGroup& source) {
  // With equal tokens the objects stay and only their contents are overwritten, so pointers to
  // them remain good. Otherwise an object of the same type is made for each member of the source.
  if (origin_ != source.origin_) {
    origin_ = source.origin_;
    members_.clear();
    for (const qvRef<qvPDFObject>& member : source.members_) {
      const qvRef<qvObject> made = qvCreateByType(member->GetType(), GetDocument());
      if (!made) return false;
      members_.emplace_back(static_cast<qvPDFObject*>(made.get()));
    }
  }
  followed_ = source.followed_;
  for (std::size_t i = 0; i < members_.size(); ++i) {
    if (!members_[i]->CopyFrom(*source.members_[i])) return false;
    // Set after copying, so that the flag is that of the source, whatever the copying did to it.
    members_[i]->SetModified(source.members_[i]->IsModified());
  }
  return true;
}

void qvGroup::MakeIndependent() {
  qvPDFObject::MakeIndependent();
  // From here on, copying between this group and its former source no longer pairs their members
  // by index but makes new ones.
  origin_ = std::make_shared<char>();
  for (const qvRef<qvPDFObject>& member : members_)
    member->MakeIndependent();
}
