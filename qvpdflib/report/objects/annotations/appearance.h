// The pictures that annotations carry, and the operators by which they say how their text looks.
// All classes write and show them through these functions, which know about turned and cropped
// pages. Areas are twips of the object's page.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "dc/drawing/pen.h"
#include "fonts/font.h"
#include "pdf/document/annotations/annot.h"

class qvAnnotationKeys;
class qvDC;
class qvPDFImage;
class qvPDFObject;
class qvReportDoc;

// What the function draws of the area becomes a picture of the annotation, in place of that of the
// state (without a state: of all of that kind), and the area its rectangle. The picture has
// resources of its own. False when it can't be made.
bool qvWriteAppearance(qvPDFObject& object, qvPDFAnnot& annotation, const qvRectF& area,
                       const std::function<void(qvDC&)>& draw,
                       PDFAppearance kind = PDFAppearance::Normal, std::string_view state = {});

// A picture of the object, stretched over the area.
void qvDrawAppearance(qvPDFObject& object, qvPDFResource& form, const qvRectF& area, qvDC& dc);
// The same over a rectangle of a space that the matrix leads to the page.
void qvDrawAppearance(qvPDFObject& object, qvPDFResource& form, const qvRectF& rect,
                      const qvMatrix& to_page, qvDC& dc);

// Stretches the form's box, as its matrix turns it, to the rectangle.
qvMatrix qvFitAppearance(const qvPDFImage& form, const qvRectF& rect);

// The page's matrix as it holds for an annotation that stays upright: that hangs from its upper
// left corner, a point of user space.
qvMatrix qvUprightMatrix(const qvMatrix& to_page, qvPointF corner);
// The one or the other, as the keys want it.
qvMatrix qvAnnotationMatrix(const qvAnnotationKeys& keys, const qvMatrix& to_page);

// What the key DA says.
struct qvDefaultAppearance {
  std::string font_name;  // among the resources of the form; empty when no font is set
  qvRef<qvPDFFont> font;  // null when the form has none of that name
  float size = 0;         // points; 0 = as large as fits
  qvString font_key;      // of that font or the nearest one; 12 points when the size is 0
  COLORREF color = 0;
  std::vector<float> components;  // of the colour: one, three or four
};
// An empty text stands for that of the document's form.
qvDefaultAppearance qvReadDefaultAppearance(qvReportDoc& document, std::string_view text);
// The font is called by its PostScript name.
std::string qvMakeDefaultAppearance(const qvString& font_key, COLORREF color);
