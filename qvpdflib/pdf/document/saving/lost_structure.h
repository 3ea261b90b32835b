// The part of qvPDFLostPlaces that looks through the structure of a document.
#pragma once

class qvPDFAlternates;
class qvPDFLostPlaces;
class qvPDFStructTreeRoot;

// Takes out the marked content of lost pages, and the elements that have no other. They come back
// when the alternates go.
void qvLeaveOutStructure(qvPDFStructTreeRoot& root, const qvPDFLostPlaces& places,
                         qvPDFAlternates& alternates);
