/*
 * Writes a PDF as DOCX and then as TIFF; the first failure ends the work and its text is printed.
 */
#include <folvane.h>

#include <iostream>

int main() {
  Varkel::Folvane::IqvDocument document;
  if (!document.Open("letter.pdf")) return 1;
  if (document.ExportToDOCX("letter.docx") && document.ExportToTiff("letter.tif", 200, 0)) return 0;
  std::cerr << document.ExportErrorText() << "\n";
  return 1;
}
