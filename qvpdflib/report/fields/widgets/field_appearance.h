// The pictures that widgets carry, made from the value of their field and their own look. Nothing
// here needs a page: a picture is drawn in the widget's own rectangle.
#pragma once

#include <string>

#include "pdf/document/forms/acro_form.h"

class qvFieldEx;
class qvReportDoc;

// Has it a picture at all? A check box needs one for being on.
bool qvHasAppearance(const qvFieldEx& field, const qvPDFAcroFormField& widget);
// Is what it has not to be shown: missing, outdated, or left to the reader by the form?
bool qvNeedsAppearance(const qvFieldEx& field, const qvPDFAcroFormField& widget);
// Does a picture that came with the file write anything, like the stars of a password?
bool qvShowsStoredText(const qvPDFAcroFormField& widget);

// A field without a value may say in its picture what belongs there. Nothing could draw that anew.
bool qvShowsHint(const qvFieldEx& field, const qvPDFAcroFormField& widget);
// While one lives, the look of a widget changes around the hint that it shows.
class qvKeptHint {
 public:
  // The widget may be one without a document.
  qvKeptHint(qvReportDoc* document, qvPDFAcroFormField& widget);
  ~qvKeptHint();
  qvKeptHint(const qvKeptHint&) = delete;
  qvKeptHint& operator=(const qvKeptHint&) = delete;

 private:
  const qvFieldEx* field_ = nullptr;  // null without a hint
  qvPDFAcroFormField& widget_;
  std::string content_;
  qvResourceMap resources_;
};
// The whole items that a list box has room for; at least one.
int qvCountListRows(const qvFieldEx& list, qvPDFAcroFormField& widget);
// Would the widget of a text field show all of this text?
bool qvHasRoomFor(const qvFieldEx& field, qvPDFAcroFormField& widget, const qvString& text);

// Can the machine show a text in all its widgets? Not without a font.
bool qvHasFaces(const qvFieldEx& field);
// What it shows while the mouse is elsewhere: the picture that it has, or one as the next function
// makes it. Null when there is none.
qvRef<qvPDFResource> qvFindShownAppearance(const qvFieldEx& field, qvPDFAcroFormField& widget);
// The picture of the widget as it is now; the widget keeps its own. Null without a document.
qvRef<qvPDFResource> qvMakeAppearance(const qvFieldEx& field, qvPDFAcroFormField& widget);
// Gives the widget new pictures for all its states, if it needs them. False when they can't be
// made.
bool qvUpdateAppearance(const qvFieldEx& field, qvPDFAcroFormField& widget);
