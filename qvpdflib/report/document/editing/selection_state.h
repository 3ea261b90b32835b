// Each object knows whether it is selected or active. They report their changes here, so that the
// document need not look through all of them: a search selects something on every page.
#pragma once

#include <unordered_map>
#include <vector>

#include "report/objects/pdf_object.h"

class qvSelectionState {
 public:
  // Objects deselect themselves before they go or leave the document.
  void SelectionChanged(qvPDFObject& object, bool selected) {
    if (selected) {
      selected_.emplace(&object, ++last_);
      primary_ = &object;
      return;
    }
    selected_.erase(&object);
    if (primary_ == &object) primary_ = nullptr;
  }
  int GetCount() const { return static_cast<int>(selected_.size()); }
  // In the order in which they were selected, wherever they lie.
  std::vector<qvRef<qvPDFObject>> GetSelected() const;
  // The one that was selected last; null once that is deselected.
  qvPDFObject* GetPrimary() const { return primary_.get(); }

  // The top document keeps these for all that it owns.
  bool MayHaveActive() const { return may_have_active_; }
  void SetMayHaveActive(bool may) { may_have_active_ = may; }
  void ActiveChanged(qvPDFObject& object, bool active);
  // Those that lie on pages of that document.
  std::vector<qvRef<qvPDFObject>> GetActive(const qvReportDoc& document) const;

 private:
  std::unordered_map<qvPDFObject*, std::size_t> selected_;  // with a number that ascends
  std::size_t last_ = 0;
  qvWeak<qvPDFObject> primary_;
  std::vector<qvWeak<qvPDFObject>> active_;
  bool may_have_active_ = false;
};
