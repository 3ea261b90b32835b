// Another list of objects for a page, in which some of its texts look different. It is made beside
// the page and changes places with what the page has, as often as somebody undoes and redoes it.
// Texts that go on stay the objects that they are, so names and handles of hosts stay good.
#pragma once

#include <optional>
#include <unordered_set>

#include "report/document/editing/undo_manager.h"
#include "report/optimizer/text_piece.h"
#include "report/pages/page_links.h"
#include "report/pages/report_page.h"

class qvPageRewrite : public qvUndoManager::qvStackItem {
 public:
  explicit qvPageRewrite(qvReportPage& page) : page_(&page), present_(page.GetObjects()) {}

  // From the lowest object on.
  void Add(qvRef<qvPDFObject> object) { other_.push_back(std::move(object)); }
  void Add(const qvTextPiece& piece);
  // What comes in its place has its link already.
  void TakeLinkAlong(const qvPDFObject& object) { without_heirs_.insert(&object); }
  bool ChangesPage() const { return !looks_.empty() || other_ != present_; }

  void Replay() override;
  bool Forget(qvUndoManager::Lost& lost) override;

 private:
  struct Look {
    qvRef<qvText> text;
    qvRef<qvText> other;
  };

  qvRef<qvReportPage> page_;
  qvReportPage::Objects present_;
  qvReportPage::Objects other_;
  std::vector<Look> looks_;
  std::optional<std::vector<qvPageLinks::Kept>> links_;   // as they were with `other_`
  std::unordered_set<const qvPDFObject*> without_heirs_;  // of `present_` at first
};
