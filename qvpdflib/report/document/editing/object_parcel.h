// Objects on their way into another document, as bytes that need nothing of their own one: the
// shared objects that they use, their count, their records, what no record can tell, and last the
// layers that they lie on, as they are shown there.
//
// What no record can tell is a small PDF file. Its page shows the objects that came from a content,
// with their glyphs, colours and transparency; it has the annotations that came from a file, and
// the fonts of edited texts.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "report/pages/report_page.h"

// A copy leaves the marked content that says what the glyphs of its original stand for, and the
// links that the file has laid over some of its words, so it has both itself from here on.
void qvTellWords(const qvPDFObject& original, qvPDFObject& copy);

// One at least, all of one document. Empty when parts of it can't be read.
std::string qvPackObjects(std::span<qvPDFObject* const> objects);
// They lie on no page yet, but have their places on that one. None when the bytes are damaged.
qvReportPage::Objects qvUnpackObjects(std::string_view parcel, qvReportPage& page);
