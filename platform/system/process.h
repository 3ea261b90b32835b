// Other programs of the machine. They are started with a list of arguments and without a shell,
// so nothing in a file's name can become a command.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The words of a command that a user has set: blanks part them, but not between quotes.
std::vector<std::string> qvSplitCommand(std::string_view command);

// What opens a file in the program that the user has chosen for its type.
std::vector<std::string> qvSystemOpener();

// Waits until the program has ended, and answers its status; -1 when a signal ended it, and for a
// host that ignores its children and so never learns it. Nothing when it can't be started. The
// first argument names it, as a path or by the search path. It shares the standard streams and no
// other files.
std::optional<int> qvRunProgram(std::span<const std::string> arguments);

// Gives the program the bytes as its standard input, and answers what it writes to its standard
// output. Nothing when it can't be started, writes more than that, or doesn't end with the status
// 0. Where the host ignores its children, an answer that isn't empty is taken for a success.
std::optional<std::vector<std::uint8_t>> qvAskProgram(std::span<const std::string> arguments,
                                                      std::span<const std::uint8_t> input,
                                                      std::size_t at_most);
