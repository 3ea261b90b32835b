// Takes annotations along with content that is turned, scaled or shifted: their points, and the
// pictures and texts that have to stand as that does. Several can share a picture, so one move
// serves all annotations of a page.
#pragma once

#include <unordered_map>

#include "pdf/document/annotations/annot.h"

// How the text of a "FreeText" stands, in degrees against the clock. On turned pages many programs
// say it only by the matrix of its picture.
int qvFindTurnOfText(const qvPDFAnnot& annotation);

class qvAnnotMove {
 public:
  // In points; it turns by whole quarters.
  explicit qvAnnotMove(const qvMatrix& matrix);

  void Move(qvPDFAnnot& annotation);

 private:
  void MoveUpright(qvPDFAnnot& annotation) const;
  void TurnPictures(qvPDFAnnot& annotation);
  void TurnText(qvPDFAnnot& annotation) const;
  qvVariant Turned(const qvVariant& form);

  qvMatrix matrix_;
  int turn_;  // degrees against the clock
  struct TurnedForm {
    qvRef<qvPDFObjBase> original;  // so that its address stays its own
    qvRef<qvPDFObjBase> turned;
  };
  std::unordered_map<const qvPDFObjBase*, TurnedForm> forms_;
};
