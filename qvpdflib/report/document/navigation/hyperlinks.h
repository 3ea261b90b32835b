// The "HyperLink" of an object is an attribute here, and a link annotation for every other reader.
// These two lead from the one to the other and back.
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <span>

#include "core/text/string.h"
#include "platform/base.h"
#include "platform/geometry.h"

class qvPDFObject;
class qvPDFPage;
class qvReportDoc;
class qvUndoManager;

// Behind the annotations that the page has.
void qvAddLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page);
// For objects that came back with their attributes: the annotations that stood for them go.
void qvRemoveLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page);

// The link of the object, or else of the annotation that lies on it, as in a file that was opened.
qvString qvFindHyperLink(const qvPDFObject& object);
// The annotation goes, or leaves the object when it lies on others too.
void qvEndLinkOn(qvPDFObject& object);
// Before the objects are deleted, in the same step of undo: it goes with the last that it lies on.
void qvDeleteLinksOn(std::span<qvPDFObject* const> objects);
// The link follows an object that has left that place.
void qvTakeLinkAlong(qvPDFObject& object, const qvRectF& former_place);

// The index of the page to which  "Pages[3]"  or  "#Pages[3]"  leads.
std::optional<std::size_t> qvFindLinkedPage(const qvString& link);
// Changes the link of the object, and those of its characters.
void qvChangeLinks(qvPDFObject& object, const std::function<qvString(const qvString&)>& change);
// Once pages have come, gone or moved: where each of them stands now.
void qvFollowPages(qvReportDoc& document, const std::function<std::size_t(std::size_t)>& new_index);
// Before the page goes: links to it lead nowhere, until an undo brings them back; it may be null.
void qvEndLinksToPage(qvReportDoc& document, std::size_t index, qvUndoManager* undo);
