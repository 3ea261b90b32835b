// Stamps that are nothing but a picture are pictures for hosts.
#pragma once

#include "platform/base.h"

class qvPDFAnnot;
class qvPDFPage;
class qvPicture;
class qvReportDoc;

// The picture that fills the annotation's only appearance, at its place on the page; null when that
// shows anything else. It hasn't read the annotation yet.
qvRef<qvPicture> qvMakeImageStamp(qvPDFAnnot& annotation, qvPDFPage& page, qvReportDoc& document);
