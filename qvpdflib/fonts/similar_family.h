// The installed family that looks most like a font of a document, for the letters that it lacks.
#pragma once

#include <string>

class qvFontFace;
class qvPDFFont;

// Whether the letters of an installed face have feet.
bool qvShowsSerifs(const qvFontFace& face);

// The wanted family itself where the machine has it, or one with its measures.
std::u16string qvFindSimilarFamily(const qvPDFFont& font, std::u16string wanted);
