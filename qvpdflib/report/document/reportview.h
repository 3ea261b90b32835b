// What a document and its objects ask of the window that shows them.
#pragma once

#include "core/vocabulary.h"
#include "platform/geometry.h"

class IqvControlContainer;
class qvReportDoc;

class qvReportView {
 public:
  virtual ~qvReportView() = default;

  virtual qvReportDoc* GetDocument() = 0;
  virtual IqvControlContainer* GetContainer() = 0;
  // Places are twips of a page.
  virtual void InvalidatePageRect(const qvRect& rect, int page) = 0;
  virtual void Refresh(Varkel::Folvane::qvRefreshEventReasons reason) = 0;
  virtual void ScrollIntoView(const qvRect& rect) = 0;
};
