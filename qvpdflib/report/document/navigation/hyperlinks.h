// The "HyperLink" of an object is an attribute here, and a link annotation for every other reader.
// These two lead from the one to the other and back.
#pragma once

#include <span>

#include "core/text/string.h"
#include "platform/base.h"

class qvPDFObject;
class qvPDFPage;

// Behind the annotations that the page has.
void qvAddLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page);
// For objects that came back with their attributes: the annotations that stood for them go.
void qvRemoveLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page);

// That of the object, or else of the annotation that lies on it, as in a file that was opened.
qvString qvFindHyperLink(const qvPDFObject& object);
// The annotation goes, unless it lies on other objects too.
void qvDeleteLinkOn(const qvPDFObject& object);
