// The host program: a thin road through the library for the command line.
#include <algorithm>
#include <csignal>
#include <iostream>

#include "apps/folvane/commands.h"
#include "apps/folvane/formats.h"
#include "apps/folvane/messages.h"
#include "apps/folvane/script.h"
#include "managed/library.h"

namespace {

// One row of the table that drives parsing, help and exit status. RunCommand checks the words
// against files, options, makes and takes_more before it calls run, so run may index Files() up to
// that count without asking.
struct Command {
  std::string_view name;
  std::string_view usage;
  std::size_t files;
  std::vector<std::string_view> options;
  int (*run)(const Arguments&);
  std::string_view makes = {};  // the extension of its second file
  bool takes_more = false;      // words behind its files
  int failure = 1;              // its exit status then
};

// Gives RunScriptFile, which takes a path, the signature that the table needs.
int RunScript(const Arguments& arguments) {
  return RunScriptFile(arguments.Files()[0].c_str());
}

// clang-format off
const Command commands[] = {
    {"info", "FILE", 1, {"--password"}, ShowInfo},

    {"draw", "FILE OUT.png [--page N] [--dpi D]   (%d or %03d in OUT draws all pages)",
     2, {"--page", "--dpi", "--password"}, DrawPages, ".png"},

    {"text", "FILE [--page N]", 1, {"--page", "--password"}, ShowText},

    // As for grep, 1 says that nothing was found.
    {"find", "FILE TEXT", 2, {"--password"}, ShowMatches, {}, false, 2},

    {"redact", "FILE OUT.pdf TEXT", 3, {"--password"}, RedactText, ".pdf"},

    {"fill", "FILE OUT.pdf NAME=VALUE...", 2, {"--password"}, FillForm, ".pdf", true},

    {"save", "FILE OUT.pdf [--form classic|compressed|linearized]\n"
     "      [--encrypt 40|128|256 --user P --owner P [--allow print,copy,change,comment,fill]]",
     2, {"--form", "--encrypt", "--user", "--owner", "--allow", "--password"}, SaveCopy, ".pdf"},

    {"sign", "FILE OUT.pdf --certificate NAME [--mode 0|1|2] [--set NAME=VALUE]...",
     2, {"--certificate", "--mode", "--set", "--password"}, SignDocument, ".pdf"},

    {"export", "FILE OUT [--as docx|xps|rtf|text|html|html5|xls|tiff|jpeg]\n"
     "      [--option N] [--dpi D] [--set NAME=VALUE]...",
     2, {"--as", "--option", "--dpi", "--set", "--password"}, ExportDocument},

    {"print", "FILE (--printer NAME | --to OUT.pdf) [--pages A-B] [--set NAME=VALUE]...",
     1, {"--printer", "--to", "--pages", "--set", "--password"}, PrintDocument},

    {"ocr", "FILE OUT.pdf [--language L]", 2, {"--language", "--password"}, RecognizeText, ".pdf"},

    {"script", "FILE", 1, {}, RunScript},
};
// clang-format on

const Command* FindCommand(std::string_view name) {
  // Compares whole names, without abbreviations; null for an unknown or empty one.
  const Command* const command = std::ranges::find(commands, name, &Command::name);
  return command == std::end(commands) ? nullptr : command;
}

void ShowUsage(std::ostream& output, const Command* only = nullptr) {
  output << "Usage:\n";
  for (const Command& command : commands) {
    // Compares addresses and not names, so only must point into the table, as what FindCommand
    // gives does.
    if (!only || &command == only)
      output << "  folvane " << command.name << " " << command.usage << "\n";
  }
  if (!only) output << "  folvane help [COMMAND]\n  folvane --version\n";
  output << "An encrypted FILE opens with --password P. What follows -- is no option.\n";
}

// Answers whether somebody asked for it: "help", "help draw", "draw --help".
bool ShowHelp(std::span<char* const> words) {
  const auto asks = [](std::string_view word) { return word == "--help" || word == "-h"; };
  // Needs at least one word; main has made sure of that.
  const std::string_view first = words[0];
  const bool asks_first = first == "help" || asks(first);
  // Behind a command, --help counts only as the sole other word. In "find a.pdf --help" there are
  // three words, so they go on to the command.
  if (!asks_first && (words.size() != 2 || !asks(words[1]))) return false;
  // "help draw" and "draw --help" both give "draw". Plain "help" gives an empty name, for which
  // FindCommand answers null, and so the whole list is shown; the same goes for "help" with an
  // unknown name.
  const std::string_view about = !asks_first ? first : words.size() > 1 ? words[1] : "";
  ShowUsage(std::cout, FindCommand(about));
  return true;
}

// Checks from the general to the special, and all of it before the command runs, so a wrong call
// ends before any file is opened.
int RunCommand(const Command& command, std::span<char* const> words) {
  const Arguments arguments(words, command.options);
  const std::vector<std::string>& files = arguments.Files();
  if (files.size() < command.files) throw UsageError(command.name, "needs more arguments");
  // For fill, which takes more, the words behind its two files are the NAME=VALUE pairs. Elsewhere
  // the first word too many is the one named in the message.
  if (files.size() > command.files && !command.takes_more)
    throw UsageError(files[command.files], "is one argument too many");
  // files[1] exists here, because each row with an extension in makes asks for at least two files.
  if (!command.makes.empty()) NeedFormat(files[1], command.makes);
  return command.run(arguments);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) {
    ShowUsage(std::cerr);
    // Wrong use ends with 2 throughout main, whatever the command.
    return 2;
  }
  const std::span<char* const> words(argv + 1, argv + argc);
  const std::string_view name = words[0];
  // Comes before the search for a command, since "help" and "--help" are not in the table.
  if (ShowHelp(words)) return 0;
  if (words.size() == 1 && name == "--version") {
    std::cout << "folvane " << Varkel::Folvane::qvFolvaneLib::Version() << "\n";
    return 0;
  }
  const Command* const command = FindCommand(name);
  if (!command) {
    Tell(name, "is no command; folvane help lists them");
    return 2;
  }
  // A pipe that nobody reads is an error like others.
  std::signal(SIGPIPE, SIG_IGN);
  try {
    const int status = RunCommand(*command, words.subspan(1));
    // A command that went on after TellPartialFailure returns 0 like a successful one, so the flag
    // has the last word. For find this gives 2, because its 1 already means that nothing was
    // found.
    return HasFailedPartly() ? command->failure : status;
  } catch (const UsageError& error) {
    std::string text = error.what();
    // A message that already names a folvane command, as those of NeedFormat can, needs no second
    // hint.
    if (text.find("folvane ") == text.npos) text += "; see folvane help " + std::string(name);
    Tell(error.argument, text);
    return 2;
  } catch (const Failure& failure) {
    Tell(failure.file, failure.what());
    // The row decides the status: 2 for find and 1 for the others.
    return command->failure;
  } catch (const std::exception& failure) {
    Tell(name, failure.what());
    return command->failure;
  }
}
