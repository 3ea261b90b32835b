// What stands below a joined paragraph moves down when that gets longer, so that no word lies over
// another. It keeps its distances, up to a gap across the column that takes the growth up; frames
// and the rows of tables get longer. On a full page the gaps shrink, as far as they go, and what
// belongs to the foot of the page stays. Nothing moves where all that isn't enough. What marks
// words of the paragraph goes with them.
#pragma once

#include "report/document/editing/marks_on_words.h"
#include "report/text/object/text.h"

// Whether a text could be so much higher. Without room it would cover the words below.
bool qvHasRoomBelow(const qvText& text, float growth);

class qvTable;
// The same after a table has got higher from that y on. What lies in it further down without being
// part of it, like the grounds of its rows, goes with them.
void qvMakeRoomBelowTable(qvTable& table, const qvRectF& former, float from);

class qvRoomBelow {
 public:
  // Before the object changes. Lines only push what goes on with them (rest_of_line.h), and all but
  // texts leave the others where they are.
  explicit qvRoomBelow(qvPDFObject& object);
  // Where the line goes on behind what other texts on it have given up.
  void EndLineAt(float side);
  // Afterwards; recorded for undo as a level of its own. Does nothing where the undo pauses: then
  // whoever pauses it makes the room.
  void Make() const;

 private:
  qvRef<qvText> paragraph_;  // or a line that may become one; null for all else
  qvRectF former_;
  qvString words_;  // of a line
  qvMarksOnWords marks_;
};
