/*
 * Fills a psSettings from the stored settings, beginning with the struct's defaults. The level and
 * the mask option go through GetStoredSetting, which may also write them; the folder and the
 * limits are only read, and limits out of range leave the defaults standing.
 */
#include "psinterpreter/execution/settings.h"

#include <string>

#include "platform/system/settings.h"

namespace {

constexpr std::string_view section = "PSInterpreter";

// One that is missing is stored, so that the user finds it. Jobs run also where that can't be done.
int GetStoredSetting(std::string_view name, int usual) {
  const bool has_place = qvGetSettingsFolder().is_absolute();
  if (has_place && !qvGetSetting(section, name)) qvSetSetting(section, name, std::to_string(usual));
  return qvGetSetting(section, name, usual);
}

}  // namespace

psSettings psReadInterpreterSettings() {
  psSettings settings;
  settings.language_level = GetStoredSetting("PostscriptLevel", settings.language_level);
  settings.folder = qvGetSetting(section, "PostScriptPath").value_or("");

  const int replacement = GetStoredSetting("Images\\MaskProcedureReplacingOptions",
                                           static_cast<int>(settings.mask_replacement));
  // Checked before the cast, which needs Empty to stay the last enumerator. Other numbers give
  // Keep, not the default.
  const bool is_known =
      replacement >= 0 && replacement <= static_cast<int>(psMaskReplacement::Empty);
  settings.mask_replacement =
      is_known ? static_cast<psMaskReplacement>(replacement) : psMaskReplacement::Keep;

  // Whoever bounds documents means jobs too.
  const auto get_limit = [&](std::string_view name) {
    // The interpreter's own section wins, even with a 0, which then leaves the default.
    return qvGetSetting(section, name, qvGetSetting("Limits", name, 0));
  };
  if (const int mebibytes = get_limit("MemoryLimit"); mebibytes > 0) {
    settings.memory = static_cast<std::uint64_t>(mebibytes) << 20;
  }
  if (const int seconds = get_limit("TimeLimit"); seconds > 0) {
    settings.time = std::chrono::seconds(seconds);
  }
  // Here 0 is a valid value, so -1 stands for a missing one.
  if (const int seconds = qvGetSetting(section, "TimeLimitPerMegabyte", -1); seconds >= 0) {
    settings.time_per_megabyte = std::chrono::seconds(seconds);
  }
  return settings;
}
