#include "colorspace/classes.h"

#include "colorspace/colorprofile.h"
#include "colorspace/extgstate.h"
#include "colorspace/pattern.h"

void qvAddColorClasses(qvPDFClassTable& classes) {
  classes.Add<qvPDFColorSpace>("ColorSpace");
  classes.Add<qvPDFColorProfile>("ColorProfile");
  classes.Add<qvPDFFunction>("Function");
  classes.Add<qvPDFImage>("Image");
  classes.Add<qvPDFShading>("Shading");
  classes.Add<qvPDFPattern>("Pattern");
  classes.Add<qvPDFExtGState>("ExtGState");
  classes.Add<qvPDFMask>("Mask");
}
