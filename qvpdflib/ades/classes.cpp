/*
 * Registers the signature classes, each under a name of its own that the table ties to its C++
 * type.
 */
#include "ades/classes.h"

#include "ades/signature.h"
#include "pdf/syntax/objects/class_table.h"

void qvAddSignatureClasses(qvPDFClassTable& classes) {
  classes.Add<qvPDFSignature>("Signature");
  classes.Add<qvSigBuildProp>("Prop_Build");
  classes.Add<qvSigBuildData>("SigBuildData");
  classes.Add<qvSigRef>("SigRef");
  classes.Add<qvSigTransformParams>("SigTransformParams");
}
