// What a device may ask of the object for which it draws.
#pragma once

class qvDC;
class qvPDFCoreObject;
class qvPDFDocument;
class qvPDFFont;
struct qvMatrix;

class IqvDrawingOwner {
 public:
  // The document whose resources are used; null for drawings without one.
  virtual qvPDFDocument* GetPdfDocument() const = 0;
  // Height of the page that is drawn, in twips: PDF counts from its bottom.
  virtual int GetPageHeight() const = 0;
  // Draws a piece of content, the glyph of a Type 3 font say, through the device.
  virtual bool InterpretContent(qvDC& /*dc*/, qvPDFCoreObject& /*stream*/,
                                qvPDFCoreObject* /*resources*/, const qvMatrix& /*matrix*/) {
    return false;
  }

 protected:
  ~IqvDrawingOwner() = default;
};
