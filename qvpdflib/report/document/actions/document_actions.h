// What a document does by itself: the actions of its catalog, the events that run them and those of
// its pages, and the actions that need no script engine. The document makes it on first use.
#pragma once

#include <array>
#include <cstddef>
#include <string>

#include "report/objects/actions/stored_action.h"

class qvDocumentActions {
 public:
  explicit qvDocumentActions(qvReportDoc& document) : document_(document) {}

  // Before the document closes; before and after it is saved, and printed; when it opens; and the
  // scripts that are there from the start.
  enum ActionIndex {
    WillClose,
    WillSave,
    DidSave,
    WillPrint,
    DidPrint,
    DidOpen,
    NamedScripts,
    ActionCount
  };
  qvSharedReference& GetActionReference(std::size_t index);
  // Those that hosts have set go into the catalog.
  void PrepareSave();
  // After the catalog has changed.
  void ReadAgain() { stored_ = {}; }

  // False when the host doesn't want the document to go on.
  bool FireDocumentEvent(qvDocumentEvent event);
  void FirePageEvent(qvPageEvent event);  // of the current page
  void FireOpenEvents();

  // False when it wasn't done (performing.cpp).
  bool PerformAction(qvPDFAction& action, qvObject* target);

 private:
  qvReportDoc& document_;  // owns this
  std::array<qvStoredAction, ActionCount> stored_;
  int depth_ = 0;
  int performed_ = 0;  // since the outermost one began
};

// What a host can open: a path that is relative begins in the document's folder.
std::string qvFindLinkTarget(qvReportDoc& document, std::string link);
