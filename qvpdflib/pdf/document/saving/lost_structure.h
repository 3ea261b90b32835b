// What a file lacks, or has in another form than its document, is so in the structure, too.
#pragma once

#include <span>

#include "platform/base.h"

class qvPDFAlternates;
class qvPDFAnnot;
class qvPDFLostPlaces;
class qvPDFStructTreeRoot;

// The part of qvPDFLostPlaces that looks through the structure: takes out the marked content of
// lost pages, and the elements that have no other. They come back when the alternates go.
void qvLeaveOutStructure(qvPDFStructTreeRoot& root, const qvPDFLostPlaces& places,
                         qvPDFAlternates& alternates);
// The file has these annotations, if any, in place of one that the structure names: they get its
// tag, until the alternates go.
void qvTagInstead(qvPDFStructTreeRoot& root, const qvPDFAnnot& original,
                  std::span<const qvRef<qvPDFAnnot>> stand_ins, qvPDFAlternates& alternates);

// Elements repeat and describe in words what pages show. The file must not say by them what it
// lacks, so the text of each that has lost or changed something goes, with those above it, and also
// the description of each that has nothing left. All come back when the alternates go.
void qvLeaveOutLostTexts(qvPDFStructTreeRoot& root, qvPDFAlternates& alternates);
