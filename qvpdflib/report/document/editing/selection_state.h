// Each object knows whether it is selected or active. They report their changes here, so that the
// document need not look through all of them for the usual answer, which is none.
#pragma once

#include "report/objects/pdf_object.h"

class qvSelectionState {
 public:
  void SelectionChanged(qvPDFObject& object, bool selected) {
    count_ += selected ? 1 : -1;
    if (selected) {
      primary_ = &object;
    } else if (primary_ == &object) {
      primary_ = nullptr;
    }
  }
  int GetCount() const { return count_; }
  // The one that was selected last; null once that is deselected.
  qvPDFObject* GetPrimary() const { return primary_.get(); }

  // The top document keeps this for all that it owns.
  bool MayHaveActive() const { return may_have_active_; }
  void SetMayHaveActive(bool may) { may_have_active_ = may; }

 private:
  qvWeak<qvPDFObject> primary_;
  int count_ = 0;
  bool may_have_active_ = false;
};
