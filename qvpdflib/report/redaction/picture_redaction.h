// Overwrites the pixels of a picture that lie under a redaction. The samples stay in their own
// colour space and are packed without loss, so all other pixels are what they were. A JPEG picture
// stays one, and changes only in the blocks that lose something.
#pragma once

#include "colorspace/images/image.h"
#include "report/redaction/redaction_area.h"

// The matrix leads from the picture's unit square to the page. Answers a new picture with new
// masks; the picture itself when none of its pixels lies there; null when it can't be decoded.
qvRef<qvPDFImage> qvRedactPicture(qvPDFImage& picture, const qvResourceMap& resources,
                                  const qvMatrix& to_page, const qvRedactionArea& area);
