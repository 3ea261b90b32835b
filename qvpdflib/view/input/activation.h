// What a click or a key does with the object that it meets: opens its editor, follows its link,
// works its widget, runs its action.
#pragma once

#include "view/input/hit_test.h"

class qvPicture;
class qvReportViewWnd;

enum class ActivatedBy { Click, DoubleClick };
// False when the object, the host or the document's rights refuse.
bool qvActivateObject(qvReportViewWnd& view, qvPDFObject& object,
                      ActivatedBy by = ActivatedBy::Click);
// The object, if it is the frame for a picture that is still to come; else null.
qvPicture* qvFindVacantPicture(qvPDFObject& object);
// Asks for a file to fill it with. False when it stays as it is.
bool qvChoosePictureFile(qvReportViewWnd& view, qvPicture& picture);
// A reader's press, or an editor's double click.
void qvActivateAtPoint(qvReportViewWnd& view, const qvViewHit& hit, ActivatedBy by);
// A reader's click is complete. The widget that has the focus is worked first, so that its action
// sees the new value.
void qvClickObject(qvReportViewWnd& view, qvPDFObject& object);
// After asking the host.
void qvRunMouseAction(qvPDFObject& object, qvObjectEvent event);

// Whether a reader may change it.
bool qvIsEditableByReader(qvPDFObject& object);
qvString qvFindHyperLink(const qvViewHit& hit);
