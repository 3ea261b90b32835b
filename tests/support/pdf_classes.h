// The classes of PDF objects, for tests and benchmarks that make documents below the host API.
#pragma once

#include "colorspace/classes.h"
#include "fonts/classes.h"
#include "pdf/document/classes.h"
#include "pdf/syntax/objects/class_table.h"

inline const qvPDFClassTable& PageClasses() {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddFontClasses(table);
    qvAddColorClasses(table);
    qvAddDocumentClasses(table);
    return table;
  }();
  return classes;
}
