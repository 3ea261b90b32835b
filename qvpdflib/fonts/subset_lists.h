// What the embedded program of a subset holds, as its descriptor lists it for archives, which ask
// for that. The lists go with the program (qvPDFFontDescriptor::SetProgram).
#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "fonts/font_descriptor.h"

class qvPDFFont;

void qvListNames(qvPDFFontDescriptor& descriptor, const std::set<std::string>& names);
void qvListCIDs(qvPDFFontDescriptor& descriptor, const std::set<std::uint32_t>& cids);
// Of a TrueType program whose CIDs are its numbers: the blanks between are glyphs, too.
void qvListAllNumbers(qvPDFFontDescriptor& descriptor);

// Has the font a program that is a subset, and no list of what that holds?
bool qvLacksSubsetList(qvPDFFont& font);
// Of the font's own program, into what may be another descriptor.
void qvListSubset(qvPDFFont& font, qvPDFFontDescriptor& descriptor);
