#include "managed/library.h"

#include <atomic>

#include "platform/crypto/crypto.h"

namespace Varkel::Folvane {

namespace {
std::atomic<bool> initialised = false;
}

int qvFolvaneLib::Initialize() {
  initialised = true;
  return 0;
}

void qvFolvaneLib::Terminate() {
  qvForgetCertificates();

  initialised = false;
}

std::string qvFolvaneLib::Version() {
  return FOLVANE_VERSION;
}

}  // namespace Varkel::Folvane
