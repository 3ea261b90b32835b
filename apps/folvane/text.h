// folvane text FILE
#pragma once

class Arguments;

// Writes the text of a page, or of all (0), with a form feed after each. Answers the program's
// exit status.
int ShowText(const Arguments& arguments, int page);
