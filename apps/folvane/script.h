// folvane script FILE.js, or FILE.ps
#pragma once

// Runs JavaScript with the standard names and console.println; or PostScript, when the file begins
// with "%!" or its name ends in .ps or .eps. Answers the program's exit status.
int RunScriptFile(const char* path);
