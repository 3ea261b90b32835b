#include "managed/library.h"

#include <atomic>

namespace Varkel::Folvane {

namespace {
std::atomic<bool> initialised = false;
}

int qvFolvaneLib::Initialize() {
  initialised = true;
  return 0;
}

void qvFolvaneLib::Terminate() {
  initialised = false;
}

std::string qvFolvaneLib::Version() {
  return FOLVANE_VERSION;
}

}  // namespace Varkel::Folvane
