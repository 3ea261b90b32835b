// The files that a program can open by name: its standard output and error, and, only when the
// settings name a folder, plain files inside of that.
#pragma once

#include <string_view>

#include "psinterpreter/files/file.h"

// `access` is "r", "w" or "a", perhaps with a "+". Throws invalidfileaccess for all that is
// forbidden, and undefinedfilename for a missing file that would be allowed.
psFile& psOpenNamedFile(psInterpreter& ps, std::string_view name, std::string_view access);

// To the client, and to "ps_stdout.txt" when there is a folder.
void psStdoutWrite(psInterpreter& ps, std::string_view text);
