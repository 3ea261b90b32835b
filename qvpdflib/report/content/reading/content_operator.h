// An operator of a content stream with the bytes that it takes, for those who follow an interpreter
// to find out where things stand in the content.
#pragma once

#include <cstddef>
#include <string_view>

struct qvContentOperator {
  enum class Kind {
    BuildsPath,
    ClipsToPath,
    EndsPath,  // by painting it or not
    ShowsText,
    Other,
  };
  Kind GetKind() const;

  std::string_view name;
  // From the end of the operator before it to its own: all operators together leave no byte out.
  std::size_t start = 0;
  std::size_t end = 0;
};
