// The text of an editor as it stands in its area: the one layout behind drawing, caret and mouse.
// It is made anew after each change. Lengths are twips.
#pragma once

#include "report/text/object/editable_text.h"
#include "view/editor/edit_buffer.h"

class qvEditLayout {
 public:
  // The area is the box of the form's layout; where the form says so it grows with the text, or the
  // text gets smaller.
  qvEditLayout(const qvEditableText& form, const qvEditBuffer& buffer, bool is_modified);

  // With the advances and the size that it is shown with.
  const FString& GetText() const { return text_; }
  const qvRectF& GetArea() const { return area_; }
  float GetFittedSize() const { return fitted_size_; }  // points; 0 when it fitted
  const qvFormatText& GetFormatText() const { return laid_out_; }

  // Without a width.
  qvRectF GetCaret(int position) const;
  // The position that is nearest to the point, in the line that is.
  int FindPosition(qvPointF point) const;
  // The same a line above or below; nothing where there is none.
  std::optional<int> FindPositionInNextLine(int position, int direction) const;

 private:
  qvFormatText LayOut(const qvEditableText& form, const qvTextOrigins& origins, bool is_modified);

  FString text_;
  qvRectF area_;
  float fitted_size_ = 0;
  qvFormatText laid_out_;
  std::vector<qvPointF> carets_;
  std::vector<qvFormatText::Caret> places_;  // for the mouse
};
