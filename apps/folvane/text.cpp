/*
 * Writes the text of one page, or of the whole document when the page number is 0, to standard
 * output. The loop ends early once the output fails, and errors are told after the text.
 */
#include <iostream>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"

using namespace Varkel::Folvane;

int ShowText(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const int page = arguments.Number("--page", 0);
  IqvDocument document = OpenDocument(arguments);
  if (page > document.PageCount()) throw Failure(file, "has no such page");
  const int first = page == 0 ? 1 : page;
  const int last = page == 0 ? document.PageCount() : page;
  for (int number = first; number <= last && std::cout; ++number)
    std::cout << document.GetPageText(number) << '\f';
  TellErrors(document, file);
  FinishOutput(document, file);
  return 0;
}
