// Most files have several texts in a line. When somebody writes into one of them, those that go on
// with it move along, so that no word lies over another.
#pragma once

#include <vector>

#include "report/document/editing/leaders.h"

class qvSurroundings;

// A map has none, and a host may write into each of its labels. A page of prose may have a text for
// each letter.
bool qvMayHaveLines(const qvSurroundings& around);

// Without the blanks at its ends, with which some programs fill the cells of a table. A single one
// parts words, unless it is as wide as the gap between two columns.
qvRectF qvGetBoxOfWords(const qvText& text);

// All texts that make a line, up to the next columns. The words of one of them are given: those
// that it had when it was as large as its former box.
struct qvWholeLine {
  qvRectF box;
  std::u16string words;  // from the left
  bool has_more_texts = false;
  bool is_from_right = false;  // a Latin name in it is not
};
qvWholeLine qvFindWholeLine(const qvText& text, const qvString& words, const qvRectF& former,
                            const qvSurroundings& around);

struct qvPushed {
  qvPDFObject* object;
  float by;            // to the right
  bool wraps = false;  // ... and onto the next line
};
// What moves after the text has changed, on the sides where it ends elsewhere now, with its
// underlines. Other cells of a row and other columns stay as long as nothing covers them.
struct qvRestOfLine {
  std::vector<qvPushed> pushed;
  std::vector<qvLeaderChange> leaders;  // behind which nothing moves
  bool has_room = true;                 // for all of it
  // Where the last texts wrap: the whole line as it was, and how high the new one is.
  qvRectF line = {};
  float new_line = 0;
  float down = 0;  // what is pushed, behind a text that has wrapped itself
};
enum class qvMayWrap : bool { No, Yes };
qvRestOfLine qvFindRestOfLine(const qvText& text, const qvRectF& former,
                              const qvSurroundings& around, qvMayWrap may_wrap);

// Of a line that has become several: what went on with it goes on behind its last one, or below.
qvRestOfLine qvFindRestOfWrapped(const qvText& text, const qvRectF& former,
                                 const qvSurroundings& around);

// When the text gets so much wider, and other texts go on with it: how much of that the line has no
// room for.
float qvFindExcessOfLine(const qvText& text, const qvRectF& former, float growth);

// Some texts have a wide gap with other texts in it. These move when the words before the gap end
// further to the right by so much, as far as there is room up to the end of the gap.
std::vector<qvPushed> qvFindPushedInGap(const qvText& text, const qvRectF& words_before, float by,
                                        float end_of_gap, const qvSurroundings& around);
