/*
 * Keeps the name of an output file in step with what is written into it. NeedFormat lets the
 * wanted extension pass, names the right command for one that another command writes, and refuses
 * those in the foreign list; whatever is left, such as a name without extension, passes too.
 */
#include "apps/folvane/formats.h"

#include <algorithm>

#include "apps/folvane/commands.h"

namespace {

// Formats that none of the commands writes.
constexpr std::string_view foreign[] = {".bmp",  ".csv",  ".doc", ".eps", ".epub", ".gif", ".odp",
                                        ".ods",  ".odt",  ".ppt", ".ps",  ".pptx", ".svg", ".webp",
                                        ".xlsx", ".json", ".xml", ".md",  ".oxps"};

}  // namespace

std::string_view CommandFor(std::string_view extension) {
  if (extension == ".pdf") return "save";
  if (extension == ".png") return "draw";
  return CanExport(extension) ? "export" : "";
}

void NeedFormat(const std::string& target, std::string_view wanted) {
  const std::string extension = ExtensionOf(target);
  if (extension == wanted) return;
  // Comes before the foreign list because this answer helps more. The word "folvane " in it also
  // keeps main from adding its hint about the help.
  if (const std::string_view command = CommandFor(extension); !command.empty())
    throw UsageError(target, "for " + extension + " there is folvane " + std::string(command));
  if (std::ranges::count(foreign, extension) != 0)
    throw UsageError(target, "no command writes " + extension + ", and this one " +
                                 std::string(wanted) + " files");
}
