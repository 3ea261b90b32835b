// folvane find FILE TEXT, and folvane redact FILE OUT.pdf TEXT
#pragma once

class Arguments;

// Both answer the program's exit status; finding nothing is no failure.
// Writes "PAGE LEFT TOP RIGHT BOTTOM" in twips for each line of each match.
int ShowMatches(const Arguments& arguments);
// Saves a copy in which each match is removed and blacked out, or no file at all.
int RedactText(const Arguments& arguments);
