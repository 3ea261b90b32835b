// The dots that lead from the entry of a list of contents to the number of its page. They give way
// to a longer entry, and fill the place of a shorter one, so that the numbers stay in their column.
#pragma once

#include "report/text/object/text.h"

struct qvLeaderChange {
  qvRef<qvText> leader;
  int dots = 0;  // so many less; below 0, so many more
};

// For an entry that ends so much further to the right. Nothing for a text of anything but dots, and
// for one that has too few of them. Some programs make a leader of several texts: but for the last
// one, these can give all.
enum class qvLeaderPart : std::uint8_t { Last, Former };
std::optional<qvLeaderChange> qvFindLeaderChange(qvPDFObject& object, float growth,
                                                 qvLeaderPart part = qvLeaderPart::Last);

// The last dot stays where it is.
void qvChangeLeader(const qvLeaderChange& change);
