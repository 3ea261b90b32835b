/*
 * Compiles the pattern once and walks through the text from match to match, copying the groups of
 * each. A pattern that doesn't compile throws.
 */
#include "tests/support/matches.h"

// The header needs this before it is included; it selects the functions for 8-bit text.
#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <memory>
#include <stdexcept>

std::vector<std::vector<std::string>> FindMatches(std::string_view text, std::string_view pattern) {
  const auto bytes = [](std::string_view s) { return reinterpret_cast<PCRE2_SPTR>(s.data()); };
  int error = 0;
  PCRE2_SIZE place = 0;
  const std::unique_ptr<pcre2_code, decltype(&pcre2_code_free)> code(
      pcre2_compile(bytes(pattern), pattern.size(), 0, &error, &place, nullptr), pcre2_code_free);
  if (!code) throw std::invalid_argument("no regular expression: " + std::string(pattern));
  const std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> match(
      pcre2_match_data_create_from_pattern(code.get(), nullptr), pcre2_match_data_free);
  const PCRE2_SIZE* const ends = pcre2_get_ovector_pointer(match.get());

  std::vector<std::vector<std::string>> matches;
  // Each search overwrites the offsets behind `ends`, and the next one starts where the last match
  // ended. Without empty matches that place moves on, so the loop ends.
  for (PCRE2_SIZE from = 0;; from = ends[1]) {
    const int count = pcre2_match(code.get(), bytes(text), text.size(), from, PCRE2_NOTEMPTY,
                                  match.get(), nullptr);
    if (count <= 0) return matches;
    std::vector<std::string>& groups = matches.emplace_back();
    // Pair 0 is the whole match, which is left out.
    for (int i = 1; i < count; ++i)
      groups.emplace_back(text.substr(ends[2 * i], ends[2 * i + 1] - ends[2 * i]));
  }
}
