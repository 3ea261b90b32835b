// Archives want to show the same everywhere, so nothing in them is left to the reader to draw.
#pragma once

class qvReportDoc;

// Gives each annotation without a picture the one that readers would make. Only the next file has
// them. False when that would take too long.
bool qvDrawMissingLooks(qvReportDoc& document);
