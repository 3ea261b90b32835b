// Files for a program that can't be trusted: only ordinary ones that lie directly in one folder,
// by their plain names, and never through a link.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

#include "platform/system/files.h"

enum class qvPlainOpenResult { Opened, NotFound, Refused };

// WriteNew makes or empties the file.
qvPlainOpenResult qvOpenPlainFile(const std::filesystem::path& folder, std::string_view name,
                                  qvFile::Mode mode, qvFile& file);

struct qvPlainFileStatus {
  std::int64_t size = 0;
  std::int64_t last_read = 0;  // seconds since 1970
  std::int64_t last_written = 0;
};
std::optional<qvPlainFileStatus> qvGetPlainFileStatus(const std::filesystem::path& folder,
                                                      std::string_view name);
