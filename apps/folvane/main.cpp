// The host program: a thin road through the library for the command line.
#include <algorithm>
#include <csignal>
#include <iostream>

#include "apps/folvane/commands.h"
#include "apps/folvane/script.h"
#include "managed/library.h"

namespace {

struct Command {
  std::string_view name;
  std::string_view usage;
  std::size_t files;
  std::vector<std::string_view> options;
  int (*run)(const Arguments&);
  bool takes_more = false;  // words behind its files
};

int RunScript(const Arguments& arguments) {
  return RunScriptFile(arguments.Files()[0].c_str());
}

// clang-format off
const Command commands[] = {
    {"info", "FILE", 1, {"--password"}, ShowInfo},

    {"draw", "FILE OUT.png [--page N] [--dpi D]   (%d or %03d in OUT draws all pages)",
     2, {"--page", "--dpi", "--password"}, DrawPages},

    {"text", "FILE [--page N]", 1, {"--page", "--password"}, ShowText},

    {"find", "FILE TEXT", 2, {"--password"}, ShowMatches},

    {"redact", "FILE OUT.pdf TEXT", 3, {"--password"}, RedactText},

    {"fill", "FILE OUT.pdf NAME=VALUE...", 2, {"--password"}, FillForm, true},

    {"save", "FILE OUT.pdf [--form classic|compressed|linearized]\n"
     "      [--encrypt 40|128|256 --user P --owner P]",
     2, {"--form", "--encrypt", "--user", "--owner", "--password"}, SaveCopy},

    {"sign", "FILE OUT.pdf --certificate NAME [--mode 0|1|2] [--set NAME=VALUE]...",
     2, {"--certificate", "--mode", "--set", "--password"}, SignDocument},

    {"export", "FILE OUT [--as docx|xps|rtf|text|html|html5|xls|tiff|jpeg]\n"
     "      [--option N] [--dpi D] [--set NAME=VALUE]...",
     2, {"--as", "--option", "--dpi", "--set", "--password"}, ExportDocument},

    {"print", "FILE (--printer NAME | --to OUT.pdf) [--pages A-B] [--set NAME=VALUE]...",
     1, {"--printer", "--to", "--pages", "--set", "--password"}, PrintDocument},

    {"ocr", "FILE OUT.pdf [--language L]", 2, {"--language", "--password"}, RecognizeText},

    {"script", "FILE", 1, {}, RunScript},
};
// clang-format on

int ShowUsage() {
  std::cerr << "Usage:\n";
  for (const Command& command : commands)
    std::cerr << "  folvane " << command.name << " " << command.usage << "\n";
  std::cerr << "  folvane --version\nAn encrypted FILE opens with --password P.\n";
  return 2;
}

int RunCommand(std::string_view name, std::span<char* const> words) {
  const Command* const command = std::ranges::find(commands, name, &Command::name);
  if (command == std::end(commands)) throw UsageError(name, "is no command");
  const Arguments arguments(words, command->options);
  if (arguments.Files().size() < command->files) throw UsageError(name, "needs more arguments");
  if (arguments.Files().size() > command->files && !command->takes_more)
    throw UsageError(arguments.Files()[command->files], "is one argument too many");
  return command->run(arguments);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return ShowUsage();
  if (argc == 2 && argv[1] == std::string_view("--version")) {
    std::cout << "folvane " << Varkel::Folvane::qvFolvaneLib::Version() << "\n";
    return 0;
  }
  // A pipe that nobody reads is an error like others.
  std::signal(SIGPIPE, SIG_IGN);
  try {
    return RunCommand(argv[1], {argv + 2, argv + argc});
  } catch (const UsageError& error) {
    std::cerr << "folvane: " << error.what() << "\n";
    return ShowUsage();
  } catch (const std::exception& failure) {
    std::cout.flush();
    std::cerr << "folvane: " << failure.what() << "\n";
    return 1;
  }
}
