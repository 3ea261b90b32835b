// What the user has set for the interpreter (section "PSInterpreter"), read once for each
// instance. A host may change the values before psiCreate.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>

// What becomes of a mask that two loops paint as a grid of tiles.
enum class psMaskReplacement { Keep, Solid, Replicate, Coverage, Empty };

struct psSettings {
  int language_level = 3;  // "PostscriptLevel"
  // "PostScriptPath": the only folder whose files a job may touch; empty for none.
  std::filesystem::path folder;
  // "Images\MaskProcedureReplacingOptions"
  psMaskReplacement mask_replacement = psMaskReplacement::Replicate;
  std::uint64_t memory = std::uint64_t{1} << 30;        // "MemoryLimit", in MiB
  std::chrono::milliseconds time{20'000};               // "TimeLimit", in seconds
  std::chrono::milliseconds time_per_megabyte{10'000};  // "TimeLimitPerMegabyte", in seconds
  // Installed fonts take the place of the job's own ones of the same name. Only hosts set it.
  bool use_system_fonts = false;
  // How fine the device seems to the job; records are in points all the same. Drivers round their
  // lines to its dots. Only hosts set it.
  int dots_per_point = 1;
};

psSettings psReadInterpreterSettings();
