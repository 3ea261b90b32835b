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

// Lists the font's descriptor something else than its program holds? Without any list that is so
// for subsets, where these need one.
bool qvHasWrongList(qvPDFFont& font, bool subsets_need_one);
// Of the font's own program, into what may be another descriptor.
void qvListSubset(qvPDFFont& font, qvPDFFontDescriptor& descriptor);
