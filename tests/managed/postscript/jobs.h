// PostScript jobs through the host API, and as another converter makes them.
#pragma once

#include <string>

#include "tests/managed/host.h"

// Whether it opens is for the caller to ask.
IqvDocument OpenJob(const std::string& job);
// At most a hundredth of the ink may be further than a pixel from where the other file has it.
void ExpectSameLook(const SavedFile& ours, const SavedFile& theirs, int pages);
// For a job of one page.
void ExpectLikeOtherConverter(const std::string& job, const SavedFile& ours);
