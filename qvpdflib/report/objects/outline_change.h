// What becomes of the clip of an object whose outline changes: it gets larger or turned, has more
// words, a thicker line, or another picture. Programs draw many a thing within a clip of just its
// size, so one that took nothing from its object takes nothing afterwards. One that does cut is
// turned and stretched with the object, as its mask and a gradient are, and shows the same part of
// it. Clips themselves never change: other objects may have them, too.
#pragma once

#include "report/objects/brushes/brush.h"
#include "report/objects/pdf_object.h"

class qvOutlineChange {
 public:
  // Before the object changes.
  explicit qvOutlineChange(qvObject& object);
  // Whether the object's clip has room for its whole rectangle.
  static bool HasRoomInClip(const qvPDFObject& object);
  // Once it has its new outline.
  void Follow() const;

 private:
  qvMatrix FindMove() const;
  qvClipRef FitClip(const qvRectF& shown, const qvMatrix& move) const;
  void MovePaint(const qvMatrix& move) const;
  qvClipRef Stretch(qvClipRef clip, const qvClip& part, const qvMatrix& move) const;

  qvPDFObject* object_ = nullptr;  // null where nothing can go with it
  qvClipRef clip_;
  qvRef<IqvSoftMask> mask_;
  qvRef<qvBrush> gradient_;
  qvPDFObject::Frame frame_;
  qvRectF shown_;
  qvString words_;
};
