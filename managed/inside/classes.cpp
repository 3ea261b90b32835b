#include "managed/inside/classes.h"

#include "ades/classes.h"
#include "colorspace/classes.h"
#include "fonts/classes.h"
#include "pdf/document/classes.h"
#include "pdf/syntax/objects/class_table.h"

const qvPDFClassTable& qvEngineClasses() {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddFontClasses(table);
    qvAddColorClasses(table);
    qvAddDocumentClasses(table);
    qvAddSignatureClasses(table);
    return table;
  }();
  return classes;
}
