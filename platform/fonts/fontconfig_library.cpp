/*
 * Finds the machine's fonts without making fontconfig read all its rules. LoadFonts parses the
 * main settings with their include of conf.d cut out, then only those files of conf.d whose text
 * mentions directories, caches, scanning or selection. This works for the usual layout alone; with
 * settings from the environment or another set of includes, fontconfig loads everything itself.
 */
#include "platform/fonts/fontconfig_library.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>
#include <vector>

#include "platform/system/files.h"

namespace {

constexpr const char* main_settings = "/etc/fonts/fonts.conf";
constexpr const char* more_settings = "/etc/fonts/conf.d";

// Empty when the file can't be read. For the main settings this means that no include is found,
// and LoadFonts leaves the work to fontconfig.
std::string ReadSettings(const std::filesystem::path& path) {
  qvFile file;
  if (file.Open(path, qvFile::Mode::Read) != 0) return {};
  std::string text(static_cast<std::size_t>(std::max<std::int64_t>(file.Size(), 0)), '\0');
  const std::int64_t got = file.ReadAt(0, text.data(), text.size());
  text.resize(static_cast<std::size_t>(std::max<std::int64_t>(got, 0)));
  return text;
}

// Does the file say where fonts are, which of them don't count, or what is wrong with one?
bool ConcernsFonts(std::string_view text) {
  return std::ranges::any_of(
      std::initializer_list<std::string_view>{"<dir", "<cachedir", "-dir", "<selectfont", "scan",
                                              "<include"},
      [&](std::string_view mark) { return text.find(mark) != text.npos; });
}

// The files that the main one includes, in their order.
std::vector<std::filesystem::path> ListRuleFiles() {
  std::vector<std::filesystem::path> files;
  std::error_code error;
  // A missing directory sets the error, and the list stays empty.
  for (std::filesystem::directory_iterator entry(more_settings, error), end; !error && entry != end;
       entry.increment(error)) {
    // Fontconfig itself takes only names that begin with a digit and end in .conf.
    const char first = entry->path().filename().native()[0];
    if (first >= '0' && first <= '9' && entry->path().extension() == ".conf")
      files.push_back(entry->path());
  }
  // Directories are listed in no certain order, but the numbers in the names set the order of the
  // rules.
  std::ranges::sort(files);
  return files;
}

}  // namespace

const Fontconfig* Fontconfig::Find() {
  return qvOpenOnce<Fontconfig>();
}

bool qvHasOwnFontSettings() {
  return std::ranges::any_of(
      std::initializer_list<const char*>{"FONTCONFIG_FILE", "FONTCONFIG_PATH",
                                         "FONTCONFIG_SYSROOT"},
      [](const char* name) { return std::getenv(name) != nullptr; });
}

FcConfig* Fontconfig::LoadFonts() const {
  std::string main = ReadSettings(main_settings);
  constexpr std::string_view all_rules = R"(<include ignore_missing="yes">conf.d</include>)";
  const std::size_t rules = main.find(all_rules);
  // The known include must be the first and the last one. Any other would be read with the main
  // text or tell of a layout not handled here.
  const bool is_usual = rules != main.npos && main.find("<include") == rules &&
                        main.find("<include", rules + 1) == main.npos;
  if (qvHasOwnFontSettings() || !is_usual) return FcInitLoadConfigAndFonts();

  FcConfig* const config = FcConfigCreate();
  // Left in, it would make fontconfig read the whole of conf.d after all.
  main.erase(rules, all_rules.size());
  FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(main.c_str()), FcFalse);
  for (const auto& file : ListRuleFiles()) {
    if (ConcernsFonts(ReadSettings(file)))
      FcConfigParseAndLoad(config, reinterpret_cast<const FcChar8*>(file.c_str()), FcFalse);
  }
  FcConfigBuildFonts(config);
  return config;
}
