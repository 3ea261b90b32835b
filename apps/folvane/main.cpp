// The host program: a thin road through the library for the command line.
#include <iostream>
#include <string>
#include <string_view>

#include "apps/folvane/arguments.h"
#include "apps/folvane/draw.h"
#include "apps/folvane/find.h"
#include "apps/folvane/info.h"
#include "apps/folvane/save.h"
#include "apps/folvane/script.h"
#include "apps/folvane/text.h"
#include "managed/library.h"

namespace {

constexpr std::string_view usage =
    "Usage:\n"
    "  folvane info FILE [--password P]\n"
    "  folvane draw FILE OUT.png [--page N] [--dpi D] [--password P]\n"
    "      (%d in OUT draws all pages)\n"
    "  folvane text FILE [--page N] [--password P]\n"
    "  folvane find FILE TEXT [--password P]\n"
    "  folvane redact FILE OUT.pdf TEXT [--password P]\n"
    "  folvane save FILE OUT.pdf [--form classic|compressed|linearized]\n"
    "      [--encrypt 40|128|256 --user P --owner P] [--password P]\n"
    "  folvane script FILE.js\n"
    "  folvane --version\n";

}  // namespace

int main(int argc, char** argv) {
  const std::string_view command = argc > 1 ? argv[1] : "";
  if (command == "--version" && argc == 2) {
    std::cout << "folvane " << Varkel::Folvane::qvFolvaneLib::Version() << "\n";
    return 0;
  }
  if (command == "info") {
    const Arguments arguments(argc, argv, {"--password"});
    if (arguments.IsValid() && arguments.Files().size() == 1) return ShowInfo(arguments);
  }
  if (command == "draw") {
    const Arguments arguments(argc, argv, {"--page", "--dpi", "--password"});
    DrawOptions options;
    if (arguments.IsValid() && arguments.Files().size() == 2 && ReadDrawOptions(arguments, options))
      return DrawPages(arguments, options);
  }
  if (command == "text") {
    const Arguments arguments(argc, argv, {"--page", "--password"});
    int page = 0;
    if (arguments.IsValid() && arguments.Files().size() == 1 &&
        arguments.ReadNumber("--page", page)) {
      return ShowText(arguments, page);
    }
  }
  if (command == "find" || command == "redact") {
    const Arguments arguments(argc, argv, {"--password"});
    const std::size_t words = arguments.IsValid() ? arguments.Files().size() : 0;
    if (command == "find" && words == 2) return ShowMatches(arguments);
    if (command == "redact" && words == 3) return RedactText(arguments);
  }
  if (command == "save") {
    const Arguments arguments(argc, argv,
                              {"--form", "--encrypt", "--user", "--owner", "--password"});
    SaveOptions options;
    if (arguments.IsValid() && arguments.Files().size() == 2 && ReadSaveOptions(arguments, options))
      return SaveCopy(arguments, options);
  }
  if (command == "script" && argc == 3) return RunScriptFile(argv[2]);
  std::cerr << usage;
  return 2;
}
