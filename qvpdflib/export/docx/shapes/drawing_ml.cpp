/*
 * Writes two fixed pieces of markup for a DrawingML shape; each closes all that it opens, so a
 * caller can put it between other elements.
 */
#include "export/docx/shapes/drawing_ml.h"

#include "export/docx/package/docx_writer.h"

void zwDocxWriteWpsStyle(zwDocxWriter& out) {
  out.WriteMarkup(
      R"(<wps:style><a:lnRef idx="2"><a:schemeClr val="accent1"><a:shade val="50000"/>)"
      R"(</a:schemeClr></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef>)"
      R"(<a:effectRef idx="0"><a:schemeClr val="accent1"/></a:effectRef>)"
      R"(<a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></wps:style>)");
}

// The insets are in EMUs, 12700 to the point: 91440 at the sides are 7.2 points, 45720 above and
// below 3.6.
void zwDocxWriteWpsBodyProperties(zwDocxWriter& out) {
  out.WriteMarkup(
      R"(<wps:bodyPr rot="0" spcFirstLastPara="0" vertOverflow="overflow" horzOverflow="overflow")"
      R"( vert="horz" wrap="square" lIns="91440" tIns="45720" rIns="91440" bIns="45720" numCol="1")"
      R"( spcCol="0" rtlCol="0" fromWordArt="0" anchor="ctr" anchorCtr="0" forceAA="0")"
      R"( compatLnSpc="1"><a:prstTxWarp prst="textNoShape"><a:avLst/></a:prstTxWarp>)"
      R"(<a:noAutofit/></wps:bodyPr>)");
}
