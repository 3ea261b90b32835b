// PostScript jobs through the host API, and as another converter makes them.
#pragma once

#include <string>

#include "tests/managed/host.h"

// Whether it opens is for the caller to ask.
IqvDocument OpenJob(const std::string& job);
// Saves the job as a document, and expects pages that look like those of the other converter.
void ExpectLikeOtherConverter(const std::string& job, const SavedFile& ours, int pages = 1);
