/*
 * Sorts the words of a command line into files and options, and reads values out of them on
 * request. The constructor checks only that an option is known and has a value; whether this is a
 * number or a NAME=VALUE shows when a command asks for it. Words that can't be used end in a
 * UsageError that names the word or option.
 */
#include "apps/folvane/arguments.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <sstream>

Arguments::Arguments(std::span<char* const> words, std::span<const std::string_view> options) {
  for (auto next = words.begin(); next != words.end();) {
    const std::string word = *next++;
    if (word == "--") {
      // Everything after "--" is a file, even if it starts with dashes.
      files_.insert(files_.end(), next, words.end());
      return;
    }
    // A single dash doesn't make an option, so "-" and "-x" are files.
    if (!word.starts_with("--")) {
      files_.push_back(word);
      continue;
    }
    if (std::ranges::find(options, word) == options.end())
      throw UsageError(word, "is no option of this command");
    if (next == words.end()) throw UsageError(word, "needs a value");
    // The next word is the value whatever it looks like, even "--". Repeated options keep all
    // their values, in order.
    options_[word].emplace_back(*next++);
  }
}

std::string Arguments::Option(std::string_view name, std::string_view otherwise) const {
  const auto found = options_.find(name);
  // The last value wins. An entry exists only with at least one value, so back() has something to
  // answer.
  return found != options_.end() ? found->second.back() : std::string(otherwise);
}

int Arguments::Number(std::string_view name, int otherwise, int least) const {
  return Has(name) ? ReadNumber(name, Option(name), least) : otherwise;
}

int Arguments::ReadNumber(std::string_view name, std::string_view text, int least) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // Overflow and empty text come back as an error, and the check of the end refuses "12a".
  if (error != std::errc() || end != text.data() + text.size() || number < least)
    throw UsageError(name, "needs a whole number from " + std::to_string(least) + " on");
  return number;
}

Arguments::Setting Arguments::ReadSetting(std::string_view word) {
  // Only the first sign divides: "a=b=c" is "a" with "b=c". An empty value is allowed, an empty
  // name isn't.
  const std::size_t sign = word.find('=');
  if (sign == 0 || sign == word.npos) throw UsageError(word, "must be NAME=VALUE");
  return {std::string(word.substr(0, sign)), std::string(word.substr(sign + 1))};
}

std::vector<Arguments::Setting> Arguments::Settings() const {
  std::vector<Setting> settings;
  if (const auto found = options_.find("--set"); found != options_.end())
    std::ranges::transform(found->second, std::back_inserter(settings), ReadSetting);
  return settings;
}

std::vector<std::string> SplitAtCommas(const std::string& text) {
  std::vector<std::string> members;
  std::istringstream stream(text);
  // "a,,b" gives three members, the middle one empty, but "a," gives only "a", and an empty text
  // none.
  for (std::string member; std::getline(stream, member, ',');)
    members.push_back(member);
  return members;
}

std::string ExtensionOf(const std::string& file) {
  // Only the last part counts: "A.TAR.GZ" gives ".gz".
  std::string extension = std::filesystem::path(file).extension().string();
  for (char& letter : extension) {
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  }
  return extension;
}
