// What one user has set for the engine on this machine, as texts by section and name, and what
// the user's locale says about paper and units. The values stand in one file for each user
// ($XDG_CONFIG_HOME/folvane/settings); several threads may ask at once.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

std::optional<std::string> qvGetSetting(std::string_view section, std::string_view name);
// The value as a whole number; the default when it is missing or none.
std::int32_t qvGetSetting(std::string_view section, std::string_view name, std::int32_t otherwise);
// Stored at once; false when the file can't be written. Names have no "=" and no line ends,
// sections no "]".
bool qvSetSetting(std::string_view section, std::string_view name, std::string_view value);

// Counts in place of the stored value as long as the process runs; an empty one ends that.
void qvOverrideSetting(std::string_view section, std::string_view name, std::string_view value);

// Tests and hosts may keep the values elsewhere; an empty path means the user's file again.
void qvUseSettingsFile(const std::filesystem::path& file);

// The one in which that file stands.
std::filesystem::path qvGetSettingsFolder();

// ---- Paper ---------------------------------------------------------------------

enum class qvPaper { Letter, A4 };

// As the user's locale has it; Letter when there is none.
qvPaper qvGetDefaultPaper();
// Hosts (and tests) may decide for themselves; nothing means the locale again.
void qvSetDefaultPaper(std::optional<qvPaper> paper);
