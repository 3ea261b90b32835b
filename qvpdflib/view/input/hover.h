// The object that a reader has the mouse over, and the one on which the button went down: their
// actions, their pictures and their tool tip.
#pragma once

#include <optional>
#include <string>

#include "report/objects/pdf_object.h"

class qvReportViewWnd;

class qvViewHover {
 public:
  explicit qvViewHover(qvReportViewWnd& view) : view_(view) {}

  void SetHoverObject(qvPDFObject* object);
  void Press(qvPDFObject* object);
  // It is a click when the button comes up over the object on which it went down.
  void Release(qvPDFObject* object);
  // Without any action.
  void Forget();
  // Shown now, and until the mouse comes to an object with a tip of its own; then again behind it.
  void SetUsualToolTip(std::string text);

  std::optional<PDFAppearance> GetAppearance(const qvPDFObject& object) const;

 private:
  void InvalidatePicture(qvPDFObject* object);
  void ShowToolTip(qvPDFObject* object);
  void ShowToolTip(const std::string& text);

  qvReportViewWnd& view_;
  qvWeak<qvPDFObject> hovered_;
  qvWeak<qvPDFObject> pressed_;
  std::string usual_tool_tip_;
  std::string tool_tip_;  // the one that is shown
};
