/*
 * Prints the title, page count and first page's text of a PDF, then draws that page into a picture
 * file.
 */
#include <folvane.h>

#include <fstream>
#include <iostream>

int main() {
  Varkel::Folvane::IqvDocument document;
  if (!document.Open("letter.pdf")) {
    std::cerr << document.OpenErrorText() << "\n";
    return 1;
  }
  std::cout << document.Title() << ": " << document.PageCount() << " pages\n"
            << document.GetPageText(1);
  // Binary mode keeps Windows from altering line feeds inside the picture.
  std::ofstream picture("letter.png", std::ios::binary);
  return document.DrawPage(1, picture, 150) ? 0 : 1;
}
