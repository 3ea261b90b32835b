// Objects that are one on their page: they are moved, resized, copied and deleted together, and
// drawn as one picture, which is then laid over the page with the transparency of the group.
#pragma once

#include <memory>

#include "report/objects/containers/members.h"

class qvGroup : public qvPDFObject {
 public:
  using Members = qvMembers;

  explicit qvGroup(qvReportDoc* document = nullptr) : qvPDFObject(qvObjectTypeGroup, document) {}

  // In the order in which they are drawn, each at its place on the page.
  const Members& GetMembers() const { return members_; }
  // The rectangle becomes that of all of them.
  void SetMembers(Members members);
  // Isolated members don't see what lies below the group; in a knockout group each replaces those
  // before it.
  void SetBlending(bool isolated, bool knockout) {
    isolated_ = isolated;
    knockout_ = knockout;
  }
  // Would the members look different without the group?
  bool ChangesLook() const { return isolated_ || knockout_ || GetTransparency(); }
  // Gives the members away, with the layer and the visibility that they had by the group.
  Members Dissolve();

  using qvPDFObject::Move;
  void Move(const qvRectF& rect) override;
  void Transform(const qvMatrix& matrix) override;
  void MakeIndependent() override;

  const AttributeTable& GetAttributeTable() const override;
  bool IsModified() const override;
  bool IsWrittenAnew() const override;
  void SetDocument(qvReportDoc* document) override;
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  void DrawContent(qvDC& dc) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  void FollowRectangle();
  bool CopyMembers(const qvGroup& source);

  Members members_;
  qvRectF followed_;  // the rectangle in which the members stand
  // Shared with copies. One that is copied back, by an undo, leaves the members who they are.
  std::shared_ptr<const void> origin_;
  bool isolated_ = false;
  bool knockout_ = false;
};
