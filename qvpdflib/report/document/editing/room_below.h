// What stands below a joined paragraph moves down when that gets longer, so that no word lies over
// another. It keeps its distances, up to a gap that takes the growth up. Nothing moves where the
// paper has no room for that, or where a frame or the grid of a table would be left behind.
#pragma once

#include "report/text/object/text.h"

class qvRoomBelow {
 public:
  // Before the object changes. All but joined paragraphs leave the others where they are.
  explicit qvRoomBelow(qvPDFObject& object);
  // Afterwards; recorded for undo as a level of its own. Does nothing where the undo pauses: then
  // whoever pauses it makes the room.
  void Make() const;

 private:
  qvRef<qvText> paragraph_;  // null for all else
  qvRectF former_;
};
