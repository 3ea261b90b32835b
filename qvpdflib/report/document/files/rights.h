// What may be done with a document: as far as its encryption permits, for whoever hasn't opened it
// with the owner's password. Hosts and scripts are bound by that alone, a user also by "ReadOnly".
// Reading, exports and saves are always open.
#pragma once

#include <cstddef>
#include <cstdint>

class qvObject;
class qvPDFObject;
class qvReportDoc;
struct Attribute;

enum class qvRight : std::uint8_t {
  Modify,     // contents, and all else
  Assemble,   // pages as a whole, and bookmarks
  Annotate,   // annotations and links
  FillForms,  // the values of fields
  Copy,       // take pages and objects out, to the clipboard or into another document
};

// ---- For hosts and scripts ----
bool qvPermits(const qvReportDoc& document, qvRight right);
bool qvPermitsChange(const qvPDFObject& object);
// Attributes that say how something is shown, printed or saved are open.
bool qvPermitsChange(const qvObject& object, const Attribute& attribute);

// ---- For users ----
bool qvMayModify(qvReportDoc& document);
bool qvMayAssemble(qvReportDoc& document);
bool qvMayAnnotate(qvReportDoc& document);
bool qvMayFillForms(qvReportDoc& document);
bool qvMayCopy(qvReportDoc& document);
// What stands on a locked page stays as it is, and so does the page; only hosts and scripts may
// still change it.
bool qvIsPageLocked(qvReportDoc& document, std::size_t page);
bool qvIsOnLockedPage(qvReportDoc& document, const qvPDFObject& object);
// An object or a page. For an annotation, the right to annotate is enough.
bool qvMayChange(qvReportDoc& document, const qvPDFObject& object);
// All that is selected; false when nothing is.
bool qvMayChangeSelected(qvReportDoc& document);
// Does the object itself allow it, too? The text of a widget is its field's value.
bool qvMayEditText(const qvPDFObject& object);
