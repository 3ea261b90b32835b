// What a user has chosen in a printer's set-up, and the block in which "PrinterDevMode" keeps it.
// What a printer doesn't have is passed over, so the same block serves all of them.
#pragma once

#include <string>
#include <string_view>

#include "platform/printing/printing.h"

struct qvPrinterSettings {
  // Nothing is chosen in a block that another program has made.
  static qvPrinterSettings Read(std::string_view block);
  // Without the count that stands before it in a block.
  std::string Write() const;

  int paper_width = 0;  // twips; 0 = the printer's default paper
  int paper_length = 0;
  bool landscape = false;
  qvPrintSides sides = qvPrintSides::AsPrinterLikes;
  std::string tray;
  std::string media_type;
};

// As the printer likes, for a number that means nothing.
qvPrintSides qvToPrintSides(int number);
