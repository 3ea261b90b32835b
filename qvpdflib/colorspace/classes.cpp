/*
 * Registers eight classes under the names by which key tables ask for them in object_type, as
 * SMask does with "Mask".
 */
#include "colorspace/classes.h"

#include "colorspace/ext_gstate.h"
#include "colorspace/shadings/pattern.h"
#include "colorspace/spaces/color_profile.h"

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
