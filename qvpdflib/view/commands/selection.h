// What mouse, keys and commands all do with the selected objects.
#pragma once

#include "core/vocabulary.h"
#include "platform/geometry.h"

class qvPDFObject;
class qvReportDoc;
class qvReportViewWnd;

// An object or a cell; all others of both kinds are deselected.
void qvSelectOnly(qvReportDoc& document, qvPDFObject& object);
// The object that was selected last, or else the first selected cell; null without either.
qvPDFObject* qvFindChiefOfSelection(qvReportDoc& document);

// There are some, the document is being edited, and its rights cover all of them. A reader's
// search selects too.
bool qvMayChangeSelection(qvReportDoc& document);
// In twips; it records no undo. False when nothing moved.
bool qvMoveSelection(qvReportDoc& document, qvPoint by);
void qvRecordMoveOfSelection(qvReportDoc& document, qvPoint by);

// Opens the host's list of attributes for selection, page or document. False without a list, and
// without anything to show in it.
bool qvDoPropertiesCommand(qvReportViewWnd& view, Varkel::Folvane::IqvCommandTool command);
// The same for any object, which needn't be selected.
bool qvShowProperties(qvReportViewWnd& view, qvPDFObject& object, bool modal);
// A list that is open shows what is selected now.
void qvFollowSelectionInProperties(qvReportViewWnd& view);
