// Redaction of what photos say of themselves.
#pragma once

#include <cstddef>

#include "core/text/string.h"

class qvReportDoc;

// Takes those notes out of the files of all pictures that say the text, in whatever capitals; the
// pixels keep their bytes. Answers how many pictures had any.
std::size_t qvRedactPictureNotes(qvReportDoc& document, const qvString& text);
