#include "apps/folvane/draw.h"

#include <fstream>

#include "managed/document.h"

bool ReadDrawOptions(const Arguments& arguments, DrawOptions& options) {
  return arguments.ReadNumber("--page", options.page) &&
         arguments.ReadNumber("--dpi", options.dots_per_inch);
}

static int DrawPage(Varkel::Folvane::IqvDocument& document, int page, int dots_per_inch,
                    const std::string& target) {
  std::ofstream picture(target, std::ios::binary);
  if (!picture) return Fail(target, "cannot be written");
  if (document.DrawPage(page, picture, dots_per_inch)) return 0;
  return Fail(target, picture ? "the picture would be too large" : "cannot be written");
}

int DrawPages(const Arguments& arguments, const DrawOptions& options) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file, arguments.Option("--password")))
    return Fail(file, document.OpenErrorText());

  const std::size_t place = target.find("%d");
  if (place == std::string::npos) {
    if (options.page > document.PageCount()) return Fail(file, "has no such page");
    return DrawPage(document, options.page, options.dots_per_inch, target);
  }
  for (int page = 1; page <= document.PageCount(); ++page) {
    std::string name = target;
    name.replace(place, 2, std::to_string(page));
    const int status = DrawPage(document, page, options.dots_per_inch, name);
    if (status != 0) return status;
  }
  return 0;
}
