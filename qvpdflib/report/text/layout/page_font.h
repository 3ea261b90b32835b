// A cell that was made of a page's texts goes on with the font of that page.
#pragma once

#include "report/text/layout/text_parts.h"

// Glyphs that are procedures need the content that they came from, so these stay out.
void qvTakePageFont(const qvRef<qvPDFFont>& own, const qvTextFaces& faces, qvTextFont& font);
