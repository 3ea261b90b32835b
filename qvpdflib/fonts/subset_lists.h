// What the embedded program of a subset holds, as its descriptor lists it for archives, which ask
// for that. The lists go with the program (qvPDFFontDescriptor::SetProgram).
#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "fonts/font_descriptor.h"

void qvListNames(qvPDFFontDescriptor& descriptor, const std::set<std::string>& names);
void qvListCIDs(qvPDFFontDescriptor& descriptor, const std::set<std::uint32_t>& cids);
// Of a TrueType program whose CIDs are its numbers: the blanks between are glyphs, too.
void qvListAllNumbers(qvPDFFontDescriptor& descriptor);
