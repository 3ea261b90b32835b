/*
 * Opens the PDF named by the first argument, prints its title, page count and the size of page 1,
 * and saves it to the second argument if given.
 */
#include <folvane.h>

#include <iostream>

int main(int count, char** words) {
  Varkel::Folvane::IqvDocument document;
  if (count < 2 || !document.Open(words[1])) {
    std::cerr << document.OpenErrorText() << "\n";
    return 1;
  }
  const auto size = document.GetPageSize(1);
  std::cout << document.Title() << ": " << document.PageCount() << " pages, the first one "
            << size.width << " x " << size.height << " points\n";
  if (count > 2 && !document.Save(words[2])) {
    std::cerr << document.SaveErrorText() << "\n";
    return 1;
  }
}
