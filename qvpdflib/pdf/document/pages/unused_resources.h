// A file holds whatever a list of resources names, shown or not, and pages often share one list.
// These functions find what no content calls, and take it out. Colours stay, and so do fonts.
#pragma once

#include <span>
#include <vector>

#include "core/filters/coder.h"
#include "pdf/syntax/objects/resource.h"

class qvPDFDocument;

using qvResourceList = std::vector<qvRef<qvPDFResource>>;

// Those that went are added to the list, where one is given.
void qvRemoveUnusedResources(ByteView content, qvResourceMap& resources,
                             qvResourceList* removed = nullptr);
// A content may call what its list lacks, and is shown without it. What is new must not get such a
// name.
void qvReserveCalledNames(ByteView content, qvResourceMap& resources);

// Those of the pictures, forms, patterns and states that nothing calls in a file with these pages,
// as they are written.
qvResourceList qvFindUncalled(qvPDFDocument& document, std::span<const std::size_t> pages,
                              const qvResourceList& resources);
// Takes them out of the lists of each page, form, pattern and appearance of the document that
// doesn't call them.
void qvForgetResources(qvPDFDocument& document, const qvResourceList& resources);
// Keys that nobody here knows may refer to a form, too. So those that no page shows lose their
// content.
void qvEmptyUnshownForms(qvPDFDocument& document, const qvResourceList& forms);
