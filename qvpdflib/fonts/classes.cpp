#include "fonts/classes.h"

#include "fonts/font.h"
#include "fonts/fontdescriptor.h"
#include "fonts/fontencoding.h"
#include "pdf/syntax/classtable.h"

void qvAddFontClasses(qvPDFClassTable& classes) {
  classes.Add<qvPDFFont>("Font");
  classes.Add<qvPDFFontDescriptor>("FontDescriptor");
  classes.Add<qvPDFFontEncoding>("Encoding");
  classes.Add<qvPDFFontEncoding>("CMap");
  classes.Add<CIDSystemInfo>("CIDSystemInfo");
}
