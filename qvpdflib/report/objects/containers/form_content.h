// The document in a form, which holds its objects. From them, it leads back to the form.
#pragma once

#include "report/document/report_doc.h"

class qvFormContent final : public qvReportDoc {
 public:
  qvFormContent(qvReportDoc& parent, qvPDFObject& form)
      : qvReportDoc(parent, DocumentUsage::Form), form_(&form) {}

  qvPDFObject* GetHolder() const { return form_.get(); }

 private:
  ~qvFormContent() override = default;

  qvWeak<qvPDFObject> form_;
};

// The form in which an object lies; null for what lies on a page itself.
inline qvPDFObject* qvFindFormAround(const qvPDFObject& object) {
  const auto* const content = dynamic_cast<const qvFormContent*>(object.GetDocument());
  return content ? content->GetHolder() : nullptr;
}
