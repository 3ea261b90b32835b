// Objects that are drawn as one picture, which is then laid over the page with the transparency of
// the group.
#pragma once

#include <vector>

#include "report/objects/pdfobject.h"

class qvGroup : public qvPDFObject {
 public:
  using Members = std::vector<qvRef<qvPDFObject>>;

  explicit qvGroup(qvReportDoc* document = nullptr) : qvPDFObject(qvObjectTypeGroup, document) {}

  // In the order in which they are drawn.
  const Members& GetMembers() const { return members_; }
  void SetMembers(Members members) { members_ = std::move(members); }
  // Isolated members don't see what lies below the group; in a knockout group each replaces those
  // before it.
  void SetBlending(bool isolated, bool knockout) {
    isolated_ = isolated;
    knockout_ = knockout;
  }

  void SetDocument(qvReportDoc* document) override;

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  Members members_;
  bool isolated_ = false;
  bool knockout_ = false;
};
