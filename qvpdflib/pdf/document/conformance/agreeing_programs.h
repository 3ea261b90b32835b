// Strict readers compare an embedded font program with what the document says of the font: how wide
// the glyphs are, which ones there are, and which codes lead to them.
#pragma once

#include "fonts/font.h"

class qvPDFDocument;

enum class qvAgreement { Sound, Mended, Lacking };

// Of a font with a program. Where the two don't agree on what is shown, the next file gets a
// program that was drawn anew, with the glyphs as wide as they are on the pages. A font that we may
// have misread stays as it is, and is lacking.
qvAgreement qvMakeProgramAgree(qvPDFDocument& document, qvPDFFont& font,
                               const qvPDFFont::ShownCodes& shown, int part);
