// What stands below a joined paragraph moves down when that gets longer, so that no word lies over
// another (room_finder.h). What marks words of the paragraph goes with them, and nothing covers
// what could be read (words_in_sight.h).
#pragma once

#include <vector>

#include "report/document/editing/marks_on_words.h"
#include "report/document/editing/rest_of_line.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

// Whether a text could be so much higher. Without room it would cover the words below.
bool qvHasRoomBelow(const qvText& text, float growth);

class qvSurroundings;
class qvWordsInSight;
struct qvShift;

class qvRoomBelow {
 public:
  // Before the object changes. Lines push what goes on with them (rest_of_line.h), and all but
  // texts leave the others where they are.
  explicit qvRoomBelow(qvPDFObject& object);
  // Where the line goes on behind what other texts on it have given up.
  void EndLineAt(float side);
  // Afterwards; recorded for undo as a level of its own. Does nothing where the undo pauses: then
  // whoever pauses it makes the room. False where a line of several texts has become too long for
  // its place, and words lie over each other: only one text can wrap.
  bool Make() const;
  // For who pauses the undo, as nobody is to take the change back.
  void MakeUnrecorded() const;

 private:
  bool IsPaused() const;
  bool HasOtherLook() const;
  bool HasOtherWidth() const;
  void PushInGaps(const qvSurroundings& around, std::vector<qvPushed>& pushed) const;
  std::vector<qvShift> FindUnderlines(const qvSurroundings& around) const;
  float GetFormerLine() const;
  float PartLines(const qvSurroundings& around) const;
  void MakeBelow(const qvRectF& former, const qvSurroundings& around, qvWordsInSight& words) const;
  bool StaysHidden(const qvSurroundings& around) const;
  bool MakeNow() const;

  qvRef<qvText> paragraph_;  // or a line; null for all else
  qvRectF former_;
  qvClipRef former_clip_;
  FString former_text_;
  qvTextFont font_;      // that it had
  qvTextLayout layout_;  // the same
  qvMarksOnWords marks_;
};
