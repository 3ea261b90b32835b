// The installed family that looks most like a font of a document, for the letters that it lacks.
#pragma once

#include <string>

class qvPDFFont;

// The wanted family itself where the machine has it, or one with its measures.
std::u16string qvFindSimilarFamily(const qvPDFFont& font, std::u16string wanted);
