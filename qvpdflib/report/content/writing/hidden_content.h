// For files whose readers know no layers: what is hidden would show there, so it leaves their
// contents.
#pragma once

class qvPDFPage;

// Prepares the page's content without it, and gives forms alternates for the save that is going on.
void qvCutHiddenContent(qvPDFPage& page);
