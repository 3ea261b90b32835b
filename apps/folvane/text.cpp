#include "apps/folvane/text.h"

#include <iostream>

#include "apps/folvane/arguments.h"
#include "managed/document.h"

int ShowText(const Arguments& arguments, int page) {
  const std::string& file = arguments.Files()[0];
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file, arguments.Option("--password")))
    return Fail(file, document.OpenErrorText());
  if (page > document.PageCount()) return Fail(file, "has no such page");
  const int first = page == 0 ? 1 : page;
  const int last = page == 0 ? document.PageCount() : page;
  for (int number = first; number <= last && std::cout; ++number)
    std::cout << document.GetPageText(number) << '\f';
  std::cout.flush();
  return std::cout ? 0 : Fail(file, "the output can't be written");
}
