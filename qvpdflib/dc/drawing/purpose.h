// What a drawing is for. By this alone objects, layers and marks of the editor decide whether they
// are shown.
#pragma once

#include <cstdint>

enum class DrawingPurpose : std::uint8_t {
  View,        // a screen, where an editor shows its marks
  Print,       // paper
  Export,      // a file that shows what paper does: PDF, XPS, DOCX, RTF, text
  ViewExport,  // a file that shows what the screen does: pictures, HTML, Excel
};
