#include "colorspace/classes.h"

#include "colorspace/colorspace.h"
#include "colorspace/function.h"
#include "colorspace/image.h"

void qvAddColorClasses(qvPDFClassTable& classes) {
  classes.Add<qvPDFColorSpace>("ColorSpace");
  classes.Add<qvPDFFunction>("Function");
  classes.Add<qvPDFImage>("Image");
}
