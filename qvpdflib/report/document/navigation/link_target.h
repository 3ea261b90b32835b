// Where a link of a file leads, in the words of the attribute "HyperLink".
#pragma once

#include "core/text/string.h"

class qvPDFDestination;
class qvPDFHyperLink;

// An address, a path that is launched, or a page as in Pages[2]. Empty for a link that does
// something else.
qvString qvGetLinkTarget(qvPDFHyperLink& link);
// The place that it leads to, by itself or by its action; null for any other link.
const qvPDFDestination* qvGetLinkDestination(qvPDFHyperLink& link);
