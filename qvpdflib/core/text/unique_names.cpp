/*
 * Builds names from the sixteen bytes of a fresh GUID.
 */
#include "core/text/unique_names.h"

#include <array>
#include <cstdint>

#include "platform/base.h"
#include "platform/text.h"

std::string qvNewGuidString() {
  const GUID guid = qvNewGuid();
  const auto* const bytes = reinterpret_cast<const unsigned char*>(&guid);
  static_assert(sizeof guid == 16);
  std::string text;
  for (int i = 0; i < 16; ++i) {
    // Dashes before these bytes make groups of 8, 4, 4, 4 and 12 digits.
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    AppendHex(text, bytes[i], 2);
  }
  return text;
}

std::filesystem::path qvMakeUniqueFileName(const std::filesystem::path& folder,
                                           std::string_view prefix, std::string_view suffix) {
  // The suffix follows directly, so an extension brings its own dot.
  return folder / (std::string(prefix) + qvNewGuidString() + std::string(suffix));
}
