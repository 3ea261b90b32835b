// Writes the table that closes a file, or the first part of a linearized one, in the form that
// the file has: a classic table with its trailer, or a cross-reference stream.
#pragma once

#include "pdf/syntax/writing/target.h"

bool qvWriteXrefSection(qvPDFTarget& target, const qvPDFXrefSection& section);

// What a row of a classic table has room for.
constexpr std::int64_t qvLongestClassicFile = 9'999'999'999;
