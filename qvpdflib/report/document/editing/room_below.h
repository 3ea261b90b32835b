// What stands below a joined paragraph or a table moves down when that gets longer, so that no word
// lies over another. It keeps its distances, up to a gap across the column that takes the growth
// up; frames and drawn rows get longer. On a full page the gaps shrink, as far as they go, and what
// belongs to the foot of the page stays. Nothing moves where all that isn't enough. What marks
// words of the paragraph goes with them, and what lies in a table with its rows and columns.
#pragma once

#include <vector>

#include "report/document/editing/marks_on_words.h"
#include "report/document/editing/rest_of_line.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

// Whether a text could be so much higher. Without room it would cover the words below.
bool qvHasRoomBelow(const qvText& text, float growth);

class qvTable;

// How far down things in and below a table move when rows of it get higher; up where it is
// negative.
struct qvShiftOfRows {
  struct Step {
    float from;
    float by;
  };
  std::vector<Step> steps;  // from each height of the page on
  // Grounds of rows and rules around them end near the first step. Edges from here on go along.
  float edges_from;

  float At(float y) const;
  float OfEdge(float y) const;
};
// Before the table changes. False where there is no room: then nothing moves. What lies in the
// table without being part of it, like the grounds of its rows, goes with them.
bool qvMakeRoomForRows(qvTable& table, const qvShiftOfRows& shift);

// The same for columns: what lies behind one place moves to the right, or over what goes where `by`
// is negative. Then all of it is made narrower.
struct qvShiftOfColumns {
  float from;
  float by;
  float left = 0;  // of the table
  float scale = 1;

  float At(float x) const;
};
void qvMoveWithColumns(qvTable& table, const qvShiftOfColumns& shift);
// How far it can go to the right.
float qvFindEndBeside(const qvTable& table);

struct qvLooseThing {  // lies in the table without being part of it
  qvRectF rect;
  bool is_figure;  // only its edges take room
};
std::vector<qvLooseThing> qvFindLooseThings(const qvTable& table);

class qvReportPage;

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
  void PushInGaps(const qvReportPage& page, std::vector<qvPushed>& pushed) const;
  float GetFormerLine() const;
  float PartLines(qvReportPage& page) const;
  bool MakeNow() const;

  qvRef<qvText> paragraph_;  // or a line; null for all else
  qvRectF former_;
  FString former_text_;
  qvTextFont font_;      // that it had
  qvTextLayout layout_;  // the same
  qvMarksOnWords marks_;
};
