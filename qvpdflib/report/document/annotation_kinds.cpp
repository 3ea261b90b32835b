/*
 * Makes the report object that stands for an annotation: a stamp is tried as a picture first, then
 * come form fields, and what is left gets its type from a table of subtypes.
 */
#include "report/pages/annotation_kinds.h"

#include <algorithm>

#include "pdf/document/annotations/annot.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/image_stamp.h"

namespace {

struct Kind {
  std::string_view subtype;
  ObjectTypeConstants type;
};
constexpr Kind kinds[] = {
    {"Text", qvObjectTypeStickyNote},  {"Highlight", qvObjectTypeHighlight},
    {"Line", qvObjectTypeLine},        {"Square", qvObjectTypeFrame},
    {"Circle", qvObjectTypeEllipse},   {"Polygon", qvObjectTypePolygon},
    {"PolyLine", qvObjectTypePolygon},
};

}  // namespace

qvRef<qvPDFObject> qvMakeAnnotationObject(qvPDFAnnot& annotation, qvPDFPage& page,
                                          qvReportDoc& document) {
  if (annotation.Subtype == "Stamp") {
    // A stamp that gives no picture goes on to the tries below.
    if (qvRef<qvPicture> picture = qvMakeImageStamp(annotation, page, document)) return picture;
  }
  if (qvRef<qvFieldWidget> widget = qvFieldWidget::Make(document, annotation)) return widget;
  const auto kind = std::ranges::find(kinds, annotation.Subtype.View(), &Kind::subtype);
  // Subtypes that the table lacks become plain annotations.
  const qvRef<qvObject> object =
      qvCreateByType(kind != std::end(kinds) ? kind->type : qvObjectTypeAnnotation, &document);
  // The cast is unchecked, so each type used above must create a class derived from qvPDFObject.
  return qvRef<qvPDFObject>(static_cast<qvPDFObject*>(object.get()));
}
