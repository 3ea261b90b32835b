#include "apps/folvane/arguments.h"

#include <algorithm>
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

int Fail(std::string_view file, std::string_view reason) {
  std::cout.flush();
  std::cerr << "folvane: " << file << ": " << reason << "\n";
  return 1;
}
