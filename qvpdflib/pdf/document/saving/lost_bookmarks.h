// The part of qvPDFLostPlaces that looks through the bookmarks and the threads of articles.
#pragma once

class Limits;
class qvPDFAlternates;
class qvPDFBookmark;
class qvPDFCatalog;
class qvPDFLostPlaces;

// Takes out the bookmarks of lost pages, and what leads nowhere below them. One that has others of
// these pages below it leads to the first of them. They come back when the alternates go.
void qvLeaveOutBookmarks(qvPDFBookmark& root, const qvPDFLostPlaces& places,
                         qvPDFAlternates& alternates, Limits& limits);
// Articles go on from page to page: the file keeps the parts that it has.
void qvLeaveOutThreads(qvPDFCatalog& catalog, const qvPDFLostPlaces& places,
                       qvPDFAlternates& alternates);
