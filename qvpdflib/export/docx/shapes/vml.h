// Shapes and pictures as VML: each function writes one w:pict.
#pragma once

#include <string>
#include <string_view>

#include "export/docx/shapes/shape_writer.h"

struct DocxVmlPlacement {
  std::string style;
  std::string href = {};
  std::string_view wrap = {};       // the type; empty = none is said
  std::string_view text_side = {};  // of it; empty = both
  bool is_locked = false;           // to its place in the line
};

void zwDocxWriteVmlShape(zwDocxWriter& out, const DocxShapeLook& look,
                         const DocxVmlPlacement& placement);
void zwDocxWriteVmlBullet(zwDocxWriter& out, const DocxShapeLook& picture);
