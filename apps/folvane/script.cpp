/*
 * Runs a script file as PostScript or JavaScript. The whole file is read into memory, its kind is
 * chosen by its first bytes or its name, and each failure is told through Fail, which makes the
 * status 1.
 */
#include "apps/folvane/script.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

#include "apps/folvane/arguments.h"
#include "managed/script_console.h"

namespace {

bool IsPostScript(const char* path, std::string_view source) {
  const std::string extension = ExtensionOf(path);
  return source.starts_with("%!") || extension == ".ps" || extension == ".eps";
}

}  // namespace

int RunScriptFile(const char* path) {
  // A stream may open a directory without an error, and it would then look like an empty script.
  if (std::filesystem::is_directory(path)) return Fail(path, std::strerror(EISDIR));
  std::ifstream file(path, std::ios::binary);
  if (!file) return Fail(path, std::strerror(errno));
  std::string source{std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
  // Must go before IsPostScript looks, or "%!" would not stand at the beginning.
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  if (source.starts_with(byte_order_mark)) source.erase(0, byte_order_mark.size());

  int status = 0;
  const auto failed = [&](const std::string& reason) { status = Fail(path, reason); };
  if (IsPostScript(path, source)) {
    Varkel::Folvane::qvRunPostScript(
        {reinterpret_cast<const std::uint8_t*>(source.data()), source.size()}, failed);
  } else {
    Varkel::Folvane::qvRunJavaScript(source, path, failed);
  }
  // Output that got lost makes even a script without errors a failure.
  return std::cout ? status : Fail(path, "the output can't be written");
}
