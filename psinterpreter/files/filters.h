// Files that decode another file while they are read. What can't be decoded is an ioerror, for
// the reader who gets that far.
#pragma once

#include <span>
#include <string_view>

#include "psinterpreter/files/file.h"

// Those that psOpenFilter knows.
std::span<const std::string_view> psFilterNames();

// `parameters` may be null. Encoding filters throw NotImplemented, unknown ones undefined.
psFile& psOpenFilter(psInterpreter& ps, std::string_view name, psFile& source,
                     const psDict* parameters);
psFile& psOpenEexec(psInterpreter& ps, psFile& source);
