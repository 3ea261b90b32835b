// What contents and scripts say beside the text that is shown, and what of it nobody has chosen.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"

// Comments, the names of marks, and the texts that belong to marks.
std::vector<std::string> qvNotesInContent(std::string_view content);

// JPEG files that stand in the content itself.
std::vector<ByteView> qvPhotosInContent(ByteView content);

// Do programs give that name by themselves, to a resource, an ink or a mark?
bool qvIsUsualName(std::string_view name);

// Without the functions that each form calls to format, check and add up its values.
std::u16string qvWithoutFormFunctions(std::u16string_view script);
