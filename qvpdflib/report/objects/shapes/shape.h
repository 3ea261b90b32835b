// What frames and polygons have in common: a figure that is filled and outlined, with rich text in
// it. The classes say which figure; all else, from the text's attributes to the picture that an
// annotation gets, is here.
#pragma once

#include "core/values/on_demand.h"
#include "fonts/rich_text/rich_text.h"
#include "report/objects/pdf_object.h"

class qvShape : public qvPDFObject {
 public:
  FString* GetFormattedText() override { return &rare_.Edit().text; }
  const qvString* GetText() const override { return &rare_->text.GetPlainText(); }
  const FString& GetRichText() const { return rare_->text; }
  bool GetEditableText(qvEditableText& text) override;
  bool SetEditableText(const FString& text) override;
  // Whether an editor opens when the object is activated.
  bool CanHaveText() const { return rare_->can_have_text; }
  void SetCanHaveText(bool can) { rare_.Set(&Rare::can_have_text, can); }

  std::uint32_t GetAnnotationFlags() const override { return 9; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  // While it is dragged, the figure itself shows where it goes.
  void DrawOutline(qvDC& dc) override { Draw(dc); }
  bool CopyFrom(qvObject& source) override;
  qvRectF GetAppearanceRect() const override;
  qvRectF GetShownRect() const override { return GetAppearanceRect().United(GetTextArea()); }

 protected:
  qvShape(ObjectTypeConstants type, qvReportDoc* document);

  // On the page; null draws none.
  virtual qvPathRef MakeFigure() const = 0;
  virtual COLORREF GetDrawnColor() const { return GetPen().GetColor(); }

  void DrawContent(qvDC& dc) override;
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool KeysTellLook() const override {
    return GetFill().style <= FillStyle::Solid && !HasOwnLook();
  }
  // Of an annotation that this program has written: readers know no key for hatches, for round
  // corners, for the inside of a line or for an outline that is less translucent than that. They
  // stand in own_look_key, and the object draws itself.
  bool HasOwnLook() const { return rare_->has_own_look; }
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  friend struct qvShapeRows;

  qvPen GetDrawnPen() const;
  qvFill GetDrawnFill() const;

  struct Rare {
    FString text;
    bool can_have_text = true;
    bool vertical = false;  // kept for hosts
    bool has_own_look = false;
    AttributeValue::Integers fill_pattern;  // the same
  };
  qvOnDemand<Rare> rare_;
};
