// A document's way to its host. Always leads somewhere: without a host, to one that wants to
// know nothing and lets everything go on.
#pragma once

#include "report/document/host/control_container.h"

class qvContainerRef {
 public:
  void Set(IqvControlContainer* container) { container_ = container; }
  IqvControlContainer* Get() const { return container_; }
  IqvControlContainer* operator->() const {
    static IqvControlContainer nobody;
    return container_ ? container_ : &nobody;
  }
  bool CanContinuePDFAction(int kind, qvObject* object) const {
    return (*this)->Fire_PDFAction(kind, object);
  }

 private:
  IqvControlContainer* container_ = nullptr;  // outlives the document
};
