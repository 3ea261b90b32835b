// The comments that mean something: those that describe the document, and a few that print
// drivers write.
#pragma once

#include <string_view>

#include "core/filters/coder.h"
#include "psinterpreter/objects/object.h"

// The scanner has read a comment from the file; `text` is what follows its first percent sign.
void psReadComment(psInterpreter& ps, psFile& file, std::string_view text);

// Whether the job's first line calls it an encapsulated file.
bool psIsEncapsulated(ByteView job);
