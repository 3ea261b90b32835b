// A file holds whatever a list of resources names, shown or not, and pages often share one list.
// These functions take out the pictures, forms, patterns, states and properties that no content
// calls. Fonts and colours stay.
#pragma once

#include <vector>

#include "core/filters/coder.h"
#include "pdf/syntax/objects/resource.h"

class qvPDFDocument;

using qvResourceList = std::vector<qvRef<qvPDFResource>>;

// Those that went are added to the list, where one is given.
void qvRemoveUnusedResources(ByteView content, qvResourceMap& resources,
                             qvResourceList* removed = nullptr);
// The same for each page, form, pattern and appearance of the document that lists one of these.
void qvForgetResources(qvPDFDocument& document, const qvResourceList& resources);
// Keys that nobody here knows may refer to a form, too. So those that no page shows lose their
// content.
void qvEmptyUnshownForms(qvPDFDocument& document, const qvResourceList& forms);
