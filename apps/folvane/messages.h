// What the program says on standard error: messages, and on a terminal how far long work is.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// "folvane: letter.pdf: the disk is full"
void Tell(std::string_view about, std::string_view text);

// "page 2", "pages 2, 4-6"
std::string NamePages(const std::vector<int>& pages);

// Tells why a command failed, after all that it has printed; answers the program's exit status.
int Fail(std::string_view file, std::string_view reason);

// Tells that a part is missing from all that the command makes. It goes on, and the program ends as
// after a failure.
void TellPartialFailure(std::string_view about, std::string_view text);
bool HasFailedPartly();

// One line that is written over and over, and nothing for what is done within a second. Fewer steps
// than none end it.
void ShowProgress(std::int64_t steps, std::int64_t step);
