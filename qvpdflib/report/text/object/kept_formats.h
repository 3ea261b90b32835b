// A host that changes some words of a text hands over all of it, and says little or nothing of how
// it looks. Where words stand in several faces, those that it left alone keep theirs.
#pragma once

#include "fonts/rich_text/rich_text.h"

enum class qvGivenFormats { None, Tags };  // tags say all but the faces

// Nothing happens when the changed text has hardly anything of the former one.
void qvKeepFormats(const FString& former, FString& changed, qvGivenFormats given);
