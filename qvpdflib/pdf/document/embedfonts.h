// Which fonts a document uses, and whether their programs go with it.
#pragma once

#include <vector>

#include "fonts/font.h"

class qvPDFDocument;

// Those of pages, of the forms that are drawn there, and of form fields; each once.
std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document);
// Fonts whose glyphs are drawn by the document itself count as embedded.
bool qvIsEmbedded(const qvPDFFont& font);
