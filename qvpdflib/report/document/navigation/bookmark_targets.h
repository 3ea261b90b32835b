// Bookmarks call the object to which they lead by its name.
#pragma once

#include <functional>

#include "core/text/string.h"

class qvPDFObject;
class qvReportDoc;

// When the object gets another one, in the same step of undo. Names that don't mean it stay.
void qvRenameBookmarkTargets(qvReportDoc& document, const qvPDFObject& renamed,
                             const std::function<qvString(const qvString&)>& new_name);
