// Runs programs that belong to no document, as a console does: what they print goes to standard
// output. Few hosts need it, so that folvane.h leaves it out.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "managed/export.h"

namespace Varkel::Folvane {

// Hears of each error that the program didn't catch: what it is, and where it happened.
using qvScriptFailed = std::function<void(const std::string& reason)>;

// JavaScript with the standard names and console.println; returns when the last timer has run. The
// name is what errors call the program.
FOLVANE_API void qvRunJavaScript(const std::string& source, const std::string& name,
                                 const qvScriptFailed& failed);

// PostScript; its pages are dropped.
FOLVANE_API void qvRunPostScript(std::span<const std::uint8_t> file, const qvScriptFailed& failed);

}  // namespace Varkel::Folvane
