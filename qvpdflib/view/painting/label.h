// Short texts of the window's own, such as the numbers on a ruler. No document gets their font.
#pragma once

#include <string_view>

#include "platform/window.h"

struct qvLabel {
  std::u16string_view text;
  qvPoint place;  // of the middle of its height, in the window
  int height = 9;
  bool is_centred = true;  // else it begins at the place
  bool runs_upwards = false;
};
void qvDrawLabel(const qvPainting& painting, const qvLabel& label);
