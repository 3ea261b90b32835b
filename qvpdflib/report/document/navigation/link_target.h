// Where a link of a file leads, in the words of the attribute "HyperLink".
#pragma once

#include "core/text/string.h"
#include "platform/base.h"

class qvPDFDestination;
class qvPDFHyperLink;
class qvPDFPage;

// An address, a path that is launched, or a page as in Pages[2]. Empty for a link that does
// something else.
qvString qvGetLinkTarget(qvPDFHyperLink& link);
// The same with the place on the page, as in  Pages[2] XYZ 30 200 null  : for copies of the words,
// which the file's own link doesn't lie on.
qvString qvGetLinkPlace(qvPDFHyperLink& link);
// Is that what the attribute says, in either form?
bool qvLeadsTo(qvPDFHyperLink& link, const qvString& target);
// The place that it leads to, by itself or by its action; null for any other link.
const qvPDFDestination* qvGetLinkDestination(qvPDFHyperLink& link);

// How a destination shows its page, as files say it: "XYZ 30 200 null".
qvString qvDescribeView(const qvPDFDestination& destination);
// Null for what describes no view.
qvRef<qvPDFDestination> qvMakeDestination(qvPDFPage& page, const qvString& view);
