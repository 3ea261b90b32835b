// Finds the PostScript in a file: behind the commands for a printer, or between the binary header
// of an EPS and its preview.
#pragma once

#include <optional>

#include "core/filters/coder.h"
#include "platform/geometry.h"

struct qvPSJobInput {
  explicit qvPSJobInput(ByteView file);

  // By its beginning, or by a word of the language anywhere in it. Other formats have such words
  // too, so ask for them first.
  bool IsPostScript() const;
  // What the last comments say, for an EPS that tells it behind its `showpage`.
  std::optional<qvRectF> FindLastBox() const;
  bool IsLandscapeAtEnd() const;

  ByteView program;
  bool says_so = false;  // it begins as PostScript does
  bool is_eps = false;
  bool is_cut = false;  // the binary header names bytes that the file doesn't have
};
