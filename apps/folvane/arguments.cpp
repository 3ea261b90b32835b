#include "apps/folvane/arguments.h"

#include <algorithm>
#include <charconv>
#include <iostream>

Arguments::Arguments(int argc, char** argv, std::initializer_list<std::string_view> options) {
  for (int i = 2; i < argc; ++i) {
    const std::string_view word = argv[i];
    if (!word.starts_with("--")) {
      files_.emplace_back(word);
    } else if (std::find(options.begin(), options.end(), word) != options.end() && i + 1 < argc) {
      options_[std::string(word)] = argv[++i];
    } else {
      is_valid_ = false;
    }
  }
}

std::string Arguments::Option(std::string_view name, std::string_view otherwise) const {
  const auto found = options_.find(name);
  return found != options_.end() ? found->second : std::string(otherwise);
}

bool Arguments::ReadNumber(std::string_view name, int& number) const {
  const std::string text = Option(name);
  if (text.empty()) return !options_.contains(name);
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() && number > 0;
}

int Fail(std::string_view file, std::string_view reason) {
  std::cout.flush();
  std::cerr << "folvane: " << file << ": " << reason << "\n";
  return 1;
}
