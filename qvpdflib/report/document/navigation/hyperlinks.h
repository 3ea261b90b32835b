// The "HyperLink" of an object is an attribute here, and a link annotation for every other reader.
// These two lead from the one to the other and back.
#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "core/text/string.h"
#include "platform/base.h"
#include "platform/geometry.h"

class qvPDFAnnot;
class qvPDFDestination;
class qvPDFObject;
class qvPDFPage;
class qvReportDoc;
class qvReportPage;
class qvUndoManager;

// What files have in place of annotations whose words have parted.
using qvLinkStandIns = std::map<const qvPDFAnnot*, std::vector<qvRef<qvPDFAnnot>>>;
// The annotations for the links of the page's objects, which stand in files only: on the page they
// would be objects of their own. They lead to pages that are known by then, so a save asks before
// it gives these their numbers.
std::vector<qvRef<qvPDFAnnot>> qvMakeLinks(qvReportPage& page, qvLinkStandIns* stand_ins = nullptr);
// For objects that came back with their attributes: the annotations that stood for them go.
void qvRemoveLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page);

// The link of the object, or else the one that the file has laid over all of it.
qvString qvFindHyperLink(const qvPDFObject& object);
// The same with the place on the page to which it leads.
qvString qvFindLinkForCopy(const qvPDFObject& object);
// Has the file laid any link over the object, or over some of its words?
bool qvHasLinkOfFile(const qvPDFObject& object);
// Before some of the objects are moved by a distance: the links among them go to where they are
// shown.
void qvSettleLinks(std::span<const qvRef<qvPDFObject>> objects);

// The index of the page to which  "Pages[3]"  or  "#Pages[3]"  leads.
std::optional<std::size_t> qvFindLinkedPage(const qvString& link);
// How it shows that page, if it says so:  "Pages[3] XYZ 30 200 null".
qvString qvFindLinkedView(const qvString& link);
// The objects and cells of the known pages of which a link, or one of their characters, passes the
// test.
std::vector<qvPDFObject*> qvFindLinked(qvReportDoc& document,
                                       const std::function<bool(const qvString&)>& test);
// Where any link leads in the document, as its files will say; null for an address.
qvRef<qvPDFDestination> qvFindLinkedPlace(qvReportDoc& document, const qvString& link);
// Before the links of these objects change.
void qvRecordLinks(std::vector<qvPDFObject*> linked, qvUndoManager& undo);
// Changes the link of the object, and those of its characters.
void qvChangeLinks(qvPDFObject& object, const std::function<qvString(const qvString&)>& change);
// Once pages have come, gone or moved: where each of them stands now.
void qvFollowPages(qvReportDoc& document, const std::function<std::size_t(std::size_t)>& new_index);
// Before the page goes: links to it lead nowhere, until an undo brings them back; it may be null.
void qvEndLinksToPage(qvReportDoc& document, std::size_t index, qvUndoManager* undo);
