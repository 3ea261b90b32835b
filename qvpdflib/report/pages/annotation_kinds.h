// Which class of object stands for an annotation of a file.
#pragma once

#include "platform/base.h"

class qvPDFAnnot;
class qvPDFObject;
class qvPDFPage;
class qvReportDoc;

// It hasn't read the annotation yet.
qvRef<qvPDFObject> qvMakeAnnotationObject(qvPDFAnnot& annotation, qvPDFPage& page,
                                          qvReportDoc& document);
