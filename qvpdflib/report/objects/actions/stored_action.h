// An action that a page or the document keeps in its dictionary, as the attribute that hosts see:
// read when somebody asks, and written when it has become another one.
#pragma once

#include <functional>

#include "report/model/attributes/attribute_value.h"

class qvAction;
class qvPDFAction;

// What happens to pages and documents. Numbers as hosts know them, beside those of qvObjectEvent.
enum class qvPageEvent { Visible = 9, Invisible = 10, Open = 11, Close = 12 };
enum class qvDocumentEvent {
  Open = 13,
  WillClose = 14,
  WillSave = 15,
  DidSave = 16,
  WillPrint = 17,
  DidPrint = 18,
};

class qvStoredAction {
 public:
  // The function is asked once.
  qvSharedReference& Read(qvReportDoc* document, const std::function<qvRef<qvPDFAction>()>& read);
  // The function gets the action, or null for none, when the file has another.
  void Write(qvObject& user, const std::function<void(qvRef<qvPDFAction>)>& write);

 private:
  qvSharedReference reference_;
  qvRef<qvObject> in_file_;
  bool is_read_ = false;
};

// Null when the reference leads to none.
qvAction* qvFindAction(qvObject& user, qvSharedReference& reference);
