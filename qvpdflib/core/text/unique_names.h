// Names that nobody else has: identifiers, file names, and the letters before the names of
// embedded font subsets.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// A new identifier as "01234567-89AB-CDEF-0123-456789ABCDEF": the bytes of the record as they
// stand in memory, so the first three groups are the reverse of the usual form.
std::string qvNewGuidString();

// A path in the folder that no other file has; nothing is created there.
std::filesystem::path qvMakeUniqueFileName(const std::filesystem::path& folder,
                                           std::string_view prefix = {},
                                           std::string_view suffix = {});
