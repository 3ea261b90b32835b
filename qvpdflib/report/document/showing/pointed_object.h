// Which of the objects that lie over each other the mouse means: for clicks, double clicks and tool
// tips alike. What has words or ink under it comes before what has only its rectangle there, as an
// empty frame or a form that covers its page.
#pragma once

#include "report/objects/pdf_object.h"

class qvFormXObject;

class qvPointedObject {
 public:
  // Twips of the page. The document is the one that is shown, whose zoom says how large a pixel is.
  qvPointedObject(qvReportDoc& document, qvPoint point);

  // Called for one object after the other, from the top down. False once nothing below is meant.
  bool LookAt(qvPDFObject& object);
  void LookAtAll(const std::vector<qvRef<qvPDFObject>>& objects);  // in the order of drawing
  // For an object without a look of its own, that what it stands for is meant rather than nothing.
  void Suggest(qvPDFObject& object);

  // Null when none of them is there.
  qvPDFObject* GetObject() const { return GetFound().object; }
  // A qvPDFObject::Handle.
  int GetHandle() const { return GetFound().handle; }

 private:
  struct Found {
    qvPDFObject* object = nullptr;
    int handle = qvPDFObject::Nowhere;
  };
  // Only its rectangle is there; its words or ink are some pixels away; they are there.
  enum class Closeness { Around, Near, On };

  const Found& GetFound() const;
  Closeness LookAtWords(const qvPDFObject& object) const;
  Closeness LookAtPixels(qvPDFObject& object) const;
  int GetZoom() const;
  Closeness LookAtPicture(qvPDFObject& object) const;
  Closeness LookAtForm(qvFormXObject& form) const;
  Closeness LookInto(const std::vector<qvRef<qvPDFObject>>& members) const;
  Closeness HowClose(qvPDFObject& object) const;

  qvReportDoc& document_;
  qvPoint point_;
  qvPointF place_;
  Found on_, near_, around_;
};

// Who double clicks on a form or a group means what that shows there: a text in it, however deep.
// The object itself where it shows none, and for any other object.
qvPDFObject& qvFindEditedObject(qvReportDoc& document, qvPDFObject& object, qvPoint point);
// Whether other objects lie on it, or in it where it is no more than a line around them, and it has
// no words of its own: what is typed would hide them, and stand in the middle.
bool qvIsGround(qvPDFObject& object);
