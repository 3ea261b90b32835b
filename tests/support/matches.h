// Picks values out of what other programs print. (std::regex would do, but takes half a minute to
// compile with the sanitizers.)
#pragma once

#include <string>
#include <string_view>
#include <vector>

// For each place where the regular expression matches: the texts of its groups, from 0.
std::vector<std::vector<std::string>> FindMatches(std::string_view text, std::string_view pattern);
