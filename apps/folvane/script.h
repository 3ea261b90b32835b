// folvane script FILE.js
#pragma once

// Runs a script with the standard names and console.println. Answers the program's exit status.
int RunScriptFile(const char* path);
