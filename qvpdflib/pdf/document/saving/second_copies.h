// Beside its pages, a document may say or show once more what stands there: a form has a second
// description in XML, pages that were captured from the web are kept by their addresses, and the
// look of a signature stands among the resources of the form. What leaves the pages must not stay
// in the file by these. All come back when the alternates of the save go.
#pragma once

#include <cstddef>
#include <span>

#include "pdf/document/pages/unused_resources.h"

// Readers that know it would show it in place of the pages. They show the fields without it.
void qvLeaveOutFormDescription(qvPDFDocument& document);
// The file has these pages of the document, and no page shows those resources any more.
void qvLeaveOutSecondCopies(qvPDFDocument& document, std::span<const std::size_t> pages,
                            const qvResourceList& uncalled);
