/*
 * Adds the font classes to a class table by name; encodings and CMaps share one class.
 */
#include "fonts/classes.h"

#include "fonts/codes/font_encoding.h"
#include "fonts/font.h"
#include "fonts/font_descriptor.h"
#include "pdf/syntax/objects/class_table.h"

void qvAddFontClasses(qvPDFClassTable& classes) {
  classes.Add<qvPDFFont>("Font");
  classes.Add<qvPDFFontDescriptor>("FontDescriptor");
  classes.Add<qvPDFFontEncoding>("Encoding");
  classes.Add<qvPDFFontEncoding>("CMap");
  classes.Add<CIDSystemInfo>("CIDSystemInfo");
}
