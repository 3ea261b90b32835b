// A straight line: from the top left corner of its rectangle to the bottom right one, which may
// stand in any order.
#pragma once

#include "report/objects/pdf_object.h"

// When objects of a section are printed.
enum class qvPrintWhen : std::uint8_t { Always = 0, StartOfPage = 1, EndOfPage = 2 };

// What lines and arrows have in common: two ends with a handle each, and nothing between them but
// the way from one to the other.
class qvSegment : public qvPDFObject {
 public:
  using qvPDFObject::qvPDFObject;

  qvPrintWhen GetPrintWhen() const { return print_when_; }
  void SetPrintWhen(qvPrintWhen when) { print_when_ = when; }

  void DrawHandles(qvDC& dc) override;
  int HitTestHandle(qvPoint point) const override;
  void NormalizeRect() override {}  // the ends keep their places
  void Init() override;

 protected:
  void ConstrainRect(qvRectF& rect) const override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  // Lines that aren't always printed stand out while the document is designed.
  COLORREF GetDrawnColor() const;

 private:
  qvPrintWhen print_when_ = qvPrintWhen::Always;
};

class qvLine : public qvSegment {
 public:
  explicit qvLine(qvReportDoc* document = nullptr) : qvSegment(qvObjectTypeLine, document) {}

  const AttributeTable& GetAttributeTable() const override;
  std::uint32_t GetAnnotationFlags() const override { return 9; }
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  void DrawBorder(qvDC& dc, bool force = false) override;
  void DrawOutline(qvDC& dc) override;
  qvRectF GetShownRect() const override;

 protected:
  void DrawContent(qvDC& dc) override;
  qvClipRef GetDrawnClip() const override;
  std::string_view GetAnnotationSubtype() const override { return "Line"; }
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  qvRectF GetAppearanceRect() const override;
};

// A shaft with a head on one end or on both, filled with the colour of the pen.
class qvArrow : public qvSegment {
 public:
  enum class Heads : std::int32_t { AtEnd = 0, AtStart = 1, AtBoth = 2 };
  enum class HeadStyle : std::int32_t { Triangle = 0, Lines = 1 };

  explicit qvArrow(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;
  void DrawBorder(qvDC& dc, bool force = false) override;
  void DrawOutline(qvDC& dc) override;
  void Init() override;

 protected:
  void DrawContent(qvDC& dc) override;

 private:
  qvPathRef MakeOutline() const;

  std::int32_t head_width_ = 8;  // points
  Heads heads_ = Heads::AtEnd;
  HeadStyle head_style_ = HeadStyle::Triangle;
};
