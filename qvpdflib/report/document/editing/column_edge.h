// Where a line that was read from a page has to end when somebody makes it longer.
#pragma once

#include <optional>

class qvText;

// Null while it has room: beside the joined paragraphs of its column up to their edge, elsewhere up
// to that of the paper.
std::optional<float> qvFindEdgeForLongLine(const qvText& line, float right);
