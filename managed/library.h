// Start and end of the engine's use, and its version.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "managed/export.h"

namespace Varkel::Folvane {

class FOLVANE_API qvFolvaneLib {
 public:
  // Makes the engine ready. Every document does so itself; 0 = done.
  static int Initialize();
  // Gives back what the process holds for the engine.
  static void Terminate();
  static std::string Version();

  // Counts in place of the user's setting while the process runs; an empty value ends that. The
  // section "Signatures" has "TimeStampServerUrl", and "StoreFolder", which holds the stores of
  // certificates: HKCU/MY is the usual one.
  static void OverrideSetting(std::string_view section, std::string_view name,
                              std::string_view value);
  // A value for the attribute "CertificationContext": the certificate of that PEM or PKCS#12 file
  // then signs in place of one from a store, until Terminate. Empty when the file gives none with
  // its key.
  static std::vector<std::uint8_t> MakeCertificationContext(std::span<const std::uint8_t> file,
                                                            const std::string& pass_phrase = {});
};

}  // namespace Varkel::Folvane
