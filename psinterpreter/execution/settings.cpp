#include "psinterpreter/execution/settings.h"

#include "platform/system/settings.h"

psSettings psReadInterpreterSettings() {
  constexpr std::string_view section = "PSInterpreter";
  psSettings settings;
  settings.language_level = qvGetSetting(section, "PostscriptLevel", settings.language_level);
  settings.folder = qvGetSetting(section, "PostScriptPath").value_or("");

  const int replacement = qvGetSetting(section, "Images\\MaskProcedureReplacingOptions",
                                       static_cast<int>(settings.mask_replacement));
  const bool is_known =
      replacement >= 0 && replacement <= static_cast<int>(psMaskReplacement::Empty);
  settings.mask_replacement =
      is_known ? static_cast<psMaskReplacement>(replacement) : psMaskReplacement::Keep;

  // Whoever bounds documents means jobs too.
  const auto get_limit = [&](std::string_view name) {
    return qvGetSetting(section, name, qvGetSetting("Limits", name, 0));
  };
  if (const int mebibytes = get_limit("MemoryLimit"); mebibytes > 0) {
    settings.memory = static_cast<std::uint64_t>(mebibytes) << 20;
  }
  if (const int seconds = get_limit("TimeLimit"); seconds > 0) {
    settings.time = std::chrono::seconds(seconds);
  }
  if (const int seconds = qvGetSetting(section, "TimeLimitPerMegabyte", -1); seconds >= 0) {
    settings.time_per_megabyte = std::chrono::seconds(seconds);
  }
  return settings;
}
