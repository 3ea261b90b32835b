// Fills that are more than a colour. Brushes are objects of a document: several drawable objects
// can hold the same one, the document's registry knows it by name, and streams of undo and
// clipboard carry it. To a device each is an IqvFill, which says what it can draw.
//
// A brush is set up once, by whoever makes it. After that it doesn't change: devices keep what
// they made of it.
#pragma once

#include "dc/drawing/fill.h"
#include "report/document/report_doc.h"

class qvPDFPattern;

// The plain one: a colour or a hatch, and the base of all others.
class qvBrush : public qvObject, public IqvFill {
 public:
  explicit qvBrush(qvReportDoc* document = nullptr) : qvBrush(qvObjectTypeBrush, document) {}

  void AddRef() override { qvObject::AddRef(); }
  int Release() override { return qvObject::Release(); }

  FillStyle GetStyle() const override { return style_; }
  // False, and nothing changed, for a style that doesn't exist.
  bool SetKind(FillStyle style);
  COLORREF GetColor() const override { return color_; }
  void SetColor(COLORREF color) { color_ = color; }
  float GetOpacity() const override { return opacity_; }
  void SetOpacity(float opacity) { opacity_ = opacity; }

  // The same, elsewhere on the page: others may hold this one. Null when that makes no
  // difference.
  virtual qvRef<qvBrush> MakeMoved(const qvMatrix& /*move*/) const { return nullptr; }

  std::string_view GetTypeName() const override { return "brush"; }
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 protected:
  qvBrush(ObjectTypeConstants type, qvReportDoc* document) : qvObject(type, document) {}

  // What records say of the brush when it can't be carried as it is.
  virtual FillStyle GetStoredStyle() const { return style_; }

  // Selects the pattern as the document has it, laid where it belongs on the device's page. The
  // matrix leads from the space of the pattern's own matrix to the page.
  static void UsePattern(qvPdfDC& dc, qvPDFPattern& pattern, const qvMatrix& base);

 private:
  FillStyle style_ = FillStyle::None;
  HatchStyle hatch_ = HatchStyle::None;
  COLORREF color_ = qvNoColor;
  float opacity_ = 1;
};

// A brush that the document's registry knows, under a name of its own.
template <class Brush>
qvRef<Brush> qvCreateBrush(qvReportDoc& document) {
  auto brush = qvMakeRef<Brush>(&document);
  brush->SetSharedObjects(&document.GetSharedObjects());
  return brush;
}
