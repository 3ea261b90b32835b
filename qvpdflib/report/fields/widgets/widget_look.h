// How a widget looks, as its dictionary says it: colours, border, font, captions. The object is
// only a way to the dictionary; each change marks the widget's appearance as outdated, after the
// dictionary has taken what only that appearance said. Parts of the dictionary that other widgets
// may share are replaced, never changed.
#pragma once

#include <string>
#include <vector>

#include "pdf/document/forms/acro_form.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/pdf_object.h"

class qvWidgetLook {
 public:
  using Keys = qvPDFAcroFormField;
  using Style = qvObjectBorder::Style;
  // None, gray, RGB or CMYK; each from 0 to 1.
  using Color = std::vector<float>;
  enum class Part { Back, Border, Text };

  // Whether the widget is drawn anew with a change, or its pictures show it already.
  enum class Pictures { Outdate, Keep };

  qvWidgetLook(qvReportDoc* document, Keys& widget, Pictures pictures = Pictures::Outdate)
      : document_(document), keys_(widget), pictures_(pictures) {}

  // False for a button whose pictures show more than a look can say: they stay.
  bool CanChange() const;
  // The pictures will be made anew.
  void Outdate();

  Color GetColor(Part part) const;
  COLORREF GetRGB(Part part) const;
  void SetColor(Part part, const Color& color);

  // In points. A border without a colour isn't drawn.
  float GetBorderWidth() const;
  void SetBorderWidth(float points);
  Style GetBorderStyle() const;
  void SetBorderStyle(Style style);
  std::vector<float> GetDashes() const;

  // 0, 90, 180 or 270, counter-clockwise in the page's user space.
  int GetRotation() const;
  void SetRotation(int degrees);
  // 0 left, 1 centred, 2 right.
  int GetAlignment() const;
  void SetAlignment(int alignment);

  // Of check boxes and radio buttons, the normal one is a letter that stands for their sign.
  qvString GetCaption(PDFAppearance when) const;
  void SetCaption(PDFAppearance when, const qvString& caption);

  qvDefaultAppearance GetText() const;
  // A size of 0 is as large as fits. Another face joins the resources of the form.
  qvString GetFontKey() const;
  void SetFontKey(const qvString& key);

 private:
  bool HasBox() const;
  void OutdateText();
  qvPDFAppearanceMK& ChangeCharacteristics();
  qvPDFAnnotBorder& ChangeBorder();
  void WriteText(const qvDefaultAppearance& text);

  qvReportDoc* document_;
  Keys& keys_;
  Pictures pictures_;
};

// The look of a widget and its pictures at one moment.
class qvSavedLook {
 public:
  explicit qvSavedLook(qvPDFAcroFormField& widget);

  bool IsOf(const qvPDFAcroFormField& widget) const { return widget_ == &widget; }
  qvPDFAcroFormField& GetWidget() const { return *widget_; }
  std::uint32_t GetRank() const { return rank_; }
  // Whether saving the widget now would tell the same.
  bool IsCurrent(const qvPDFAcroFormField& widget) const;
  void ApplyTo(qvPDFAcroFormField& widget) const;

 private:
  qvRef<qvPDFAcroFormField> widget_;
  qvPDFLink<qvPDFAppearanceMK> characteristics_;
  qvPDFLink<qvPDFAnnotBorder> border_;
  std::string text_;
  std::int32_t alignment_;
  qvVariant appearances_;
  qvVariant value_;  // empty unless it has one of its own
  qvName state_;
  qvPDFAcroFormField::Drawn drawn_;
  qvRectF rect_;
  std::uint32_t rank_;
};
