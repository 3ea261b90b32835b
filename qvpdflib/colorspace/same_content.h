// Are two objects the same for a reader? References lead to the objects behind them, so parts
// that were written twice are the same too.
#pragma once

#include "pdf/syntax/objects/core_object.h"

bool qvIsSameContent(const qvPDFCoreObject& a, const qvPDFCoreObject& b);

// Of a stream's bytes, for those who look among many: streams with different hashes differ.
std::uint64_t qvHashStream(const qvPDFStreamBody* body);
