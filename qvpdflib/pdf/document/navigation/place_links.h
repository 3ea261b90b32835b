// What leads to places in a document: links, bookmarks, and the actions of annotations, pages and
// the document. For who has to make all of them follow a change.
#pragma once

#include <functional>

#include "pdf/document/navigation/actions.h"

class qvPDFBookmark;
class qvPDFDocument;
class qvPDFPage;
class qvPDFPageList;

// The destination of a link, or a name.
using qvPlaceLinkVisitor = std::function<void(qvPDFLink<qvPDFDestination>&)>;

// What nobody has read stays in its file where it can't be meant: where it leads nowhere or, when
// only those are wanted that count pages, calls them by their objects or names.
enum class qvPlaceLinks { All, CountingPages };
void qvForEachPlaceLink(qvPDFPageList& pages, const qvPlaceLinkVisitor& visit,
                        qvPlaceLinks wanted = qvPlaceLinks::All);
// And all below it.
void qvForEachPlaceLink(qvPDFBookmark& root, const qvPlaceLinkVisitor& visit);
void qvForEachPlaceLink(qvPDFAction* first, const qvPlaceLinkVisitor& visit);
void qvForEachPlaceLink(qvPDFAdditionalActions* actions, const qvPlaceLinkVisitor& visit);

// What the page does when it opens and closes; null when that is nothing.
qvRef<qvPDFAdditionalActions> qvFindPageActions(qvPDFPage& page);
// They stand in the page itself: some readers know no others.
void qvSetPageActions(qvPDFPage& page, qvPDFAdditionalActions& actions);
