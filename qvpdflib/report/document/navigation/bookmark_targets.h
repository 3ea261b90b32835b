// Bookmarks call the object to which they lead by its name.
#pragma once

#include <cstddef>
#include <functional>

#include "core/text/string.h"

class qvPDFObject;
class qvReportDoc;

// When the object gets another one, in the same step of undo. Names that don't mean it stay.
void qvRenameBookmarkTargets(qvReportDoc& document, const qvPDFObject& renamed,
                             const std::function<qvString(const qvString&)>& new_name);
// Once pages have come, gone or moved: bookmarks that wait for a page lead there when it has come.
void qvFollowAwaitedPages(qvReportDoc& document,
                          const std::function<std::size_t(std::size_t)>& new_index);
