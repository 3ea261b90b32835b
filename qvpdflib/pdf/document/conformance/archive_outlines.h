// Bookmarks are a list of lists whose members name each other. Most readers only go forwards and
// forgive whatever else is wrong; validators don't.
#pragma once

#include <cstdint>
#include <map>

#include "pdf/syntax/reading/source.h"

// For each bookmark of the file, and for their root: the keys that lead to others, as they should
// be. Empty values stand for keys that must not be there.
std::map<std::uint32_t, qvDictionary> qvMendOutlines(qvPDFSource& source, const qvVariant& root);
