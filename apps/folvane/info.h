// folvane info FILE [--password P]
#pragma once

class Arguments;

// Writes what the document is as one JSON object. Answers the program's exit status.
int ShowInfo(const Arguments& arguments);
