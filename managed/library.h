// Start and end of the engine's use, and its version.
#pragma once

#include <string>

#include "managed/export.h"

namespace Varkel::Folvane {

class FOLVANE_API qvFolvaneLib {
 public:
  // Makes the engine ready. Every document does so itself; 0 = done.
  static int Initialize();
  // Gives back what the process holds for the engine.
  static void Terminate();
  static std::string Version();
};

}  // namespace Varkel::Folvane
