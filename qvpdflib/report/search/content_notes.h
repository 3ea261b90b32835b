// What the content of a page or form says beside the text that it draws.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Comments, the names of marks, and the texts that belong to marks.
std::vector<std::string> qvNotesInContent(std::string_view content);

// Do programs give that name by themselves, to a resource, an ink or a mark?
bool qvIsUsualName(std::string_view name);
