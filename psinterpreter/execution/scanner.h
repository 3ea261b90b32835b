// Cuts text into objects. It takes no byte behind a token but the one white-space character (or
// line end) that closes it, so whoever reads next finds its data there.
#pragma once

#include <optional>
#include <string_view>

#include "psinterpreter/objects/object.h"

// Nothing at the end. A procedure is one token. Throws syntaxerror.
std::optional<psObject> psNextToken(psInterpreter& ps, psFile& file);
// The same for a string, which becomes its own unread rest.
std::optional<psObject> psNextToken(psInterpreter& ps, psObject& string);
