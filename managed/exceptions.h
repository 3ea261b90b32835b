// What the host API throws: ArgumentException for what a caller should not have passed, and
// IqvException (core/vocabulary.h) for what is not allowed, not there any more, or went wrong in a
// host's stream. Beside them only what a host's own event handler threw comes back to it. All
// other failures are answers: false, 0, or an empty handle.
#pragma once

#include <stdexcept>

#include "core/vocabulary.h"
#include "managed/export.h"

namespace Varkel::Folvane {

class FOLVANE_API ArgumentException : public std::invalid_argument {
 public:
  using std::invalid_argument::invalid_argument;
};

}  // namespace Varkel::Folvane
