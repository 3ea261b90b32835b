// The words of a command line: files, and options with their values.
#pragma once

#include <map>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Ends the program with status 2.
struct UsageError : std::runtime_error {
  UsageError(std::string_view word, const std::string& reason)
      : runtime_error(reason), argument(word) {}
  std::string argument;
};

// Ends the program with the status that its command has for a failure.
struct Failure : std::runtime_error {
  Failure(std::string_view name, const std::string& reason) : runtime_error(reason), file(name) {}
  std::string file;
};

// All members throw UsageError for what can't be meant.
class Arguments {
 public:
  // Options stand anywhere behind the command, each with a value; behind "--" there are none.
  Arguments(std::span<char* const> words, std::span<const std::string_view> options);

  const std::vector<std::string>& Files() const { return files_; }
  bool Has(std::string_view name) const { return options_.contains(name); }
  // The value of an option, or the default.
  std::string Option(std::string_view name, std::string_view otherwise = "") const;
  // A whole number from `least` on.
  int Number(std::string_view name, int otherwise, int least = 1) const;
  static int ReadNumber(std::string_view name, std::string_view text, int least);

  struct Setting {
    std::string name;
    std::string value;
  };
  // Of NAME=VALUE.
  static Setting ReadSetting(std::string_view word);
  // Of each --set, in their order.
  std::vector<Setting> Settings() const;

 private:
  std::vector<std::string> files_;
  std::map<std::string, std::vector<std::string>, std::less<>> options_;
};

std::vector<std::string> SplitAtCommas(const std::string& text);

// With its dot, in small letters.
std::string ExtensionOf(const std::string& file);
