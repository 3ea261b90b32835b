// What the scripts of a form ask of an entry, in words.
#pragma once

#include <string>

class qvFieldEx;
class qvFieldWidget;
class qvString;

// "a number from 1 to 10", or the script itself where that says more; empty without any.
std::string qvDescribeChecks(qvFieldEx& field);
// To the user who made the entry, unless a script has said something since there were so many
// alerts. An empty text is that of a button.
void qvTellRefusal(qvFieldWidget& widget, const qvString& entry, int alerts_before);
