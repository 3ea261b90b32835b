// Objects on the clipboard. The view's own format is one block: the identifier of the document with
// its length before it, and the objects as a parcel (report/document/editing/object_parcel.h).
// Texts and pictures of other programs become new objects.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "report/objects/pdf_object.h"

class qvReportViewWnd;

// What comes out of a parcel brings fonts and pictures of its own. Within a document the copies are
// to share those of the originals, so a view keeps whole copies of what it has copied last, and
// pastes those for as long as the clipboard holds their block.
struct qvCopiedObjects {
  struct Copy {
    qvRef<qvObject> object;  // without a name, which it would keep others from having
    qvString name;
  };
  std::size_t block_hash = 0;
  std::vector<Copy> copies;
};

// The selected objects, and their text for other programs. False when there are none, or the
// document forbids it.
bool qvCopyToClipboard(qvReportViewWnd& view);
bool qvCutToClipboard(qvReportViewWnd& view);
bool qvCanPaste(qvReportViewWnd& view);
// Onto the current page, selected, as one step of undo. A text or a picture goes to the point of
// the window, or else where the page begins to show. Of a damaged block nothing is pasted.
bool qvPasteFromClipboard(qvReportViewWnd& view, std::optional<qvPoint> point);
