// The installed family that looks most like a font of a document, for the letters that it lacks.
#pragma once

#include <optional>
#include <string>

class qvFontFace;
class qvPDFFont;

// Whether the letters of an installed face have feet.
bool qvShowsSerifs(const qvFontFace& face);
// The same for a font of a document. Many producers set its flags at random, but its stems tell, or
// the strokes of its round letters. Nothing when it has no program or none of the letters that are
// asked.
std::optional<bool> qvShowsSerifs(const qvPDFFont& font);

// The wanted family itself where the machine has it, or one with its measures.
std::u16string qvFindSimilarFamily(const qvPDFFont& font, std::u16string wanted);
