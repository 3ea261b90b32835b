// Where a link of a file leads, in the words of the attribute "HyperLink".
#pragma once

#include "core/text/string.h"

class qvPDFHyperLink;

// An address, a path that is launched, or a page as in Pages[2]. Empty for a link that does
// something else.
qvString qvGetLinkTarget(qvPDFHyperLink& link);
