// What the operators of a content have to do with the standards for archives.
#pragma once

#include <optional>
#include <string_view>

#include "core/filters/coder.h"

// Colours that mean nothing without a device.
struct qvDeviceColors {
  bool rgb = false;
  bool cmyk = false;
  void NoteSpace(std::string_view name);
};

// The content with its own pictures (between "BI" and "EI") as archives allow them; nothing when it
// can stay as it is. Adds the colours that it uses.
std::optional<Bytes> qvCleanPictures(ByteView content, qvDeviceColors& colors);
