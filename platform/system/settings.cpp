/*
 * Keeps texts by section and name in one file and answers them from memory. All calls for settings
 * go to a single Store, whose mutex guards both the values and the file access. A question looks
 * at the overrides first, then at the values, which are read at the first question that needs
 * them. A change reads the file anew, alters one line of its text, renews the values and replaces
 * the file. The default paper is kept apart, under a mutex of its own, and comes from the locale's
 * environment variables unless a host has chosen one.
 */
#include "platform/system/settings.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>
#include <mutex>
#include <span>
#include <vector>

#include "platform/system/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

std::string Variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

// Services are started without HOME. "/" for a user who has no folder: what stands in the folder
// that the program works in may come from anybody.
fs::path HomeFolder() {
  // A relative HOME is passed over as if it were unset.
  if (fs::path home = Variable("HOME"); home.is_absolute()) return home;
  std::array<char, 16384> texts;
  passwd user{};
  passwd* found = nullptr;
  const bool is_known =
      getpwuid_r(geteuid(), &user, texts.data(), texts.size(), &found) == 0 && found;
  const fs::path home = is_known ? user.pw_dir : "";
  return home.is_absolute() ? home : "/";
}

// ---- The file ------------------------------------------------------------------
//
// Lines "[section]" and "name=value"; in values, "\n" and "\\" stand for a line end and a
// backslash. All other lines are the user's own remarks.

class Store {
 public:
  std::optional<std::string> Get(std::string_view section, std::string_view name) {
    const std::lock_guard lock(mutex_);
    const auto override = overrides_.find({std::string(section), std::string(name)});
    // An empty override counts as none, which is how one is ended: its entry stays, and the stored
    // value shows again.
    if (override != overrides_.end() && !override->second.empty()) return override->second;
    if (!loaded_) Load();
    const auto in_section = values_.find(section);
    if (in_section == values_.end()) return std::nullopt;
    const auto found = in_section->second.find(name);
    if (found == in_section->second.end()) return std::nullopt;
    return found->second;
  }

  bool Set(std::string_view section, std::string_view name, std::string_view value) {
    const std::lock_guard lock(mutex_);
    // Another process may have changed the file; one that can't be read isn't replaced.
    std::optional<std::string> text = Read();
    if (!text) return false;
    // Overrides are left alone here, so one with the same name goes on hiding the new value.
    PutLine(*text, section, name, value);
    TakeValues(*text);
    return Save(*text);
  }

  void Override(std::string_view section, std::string_view name, std::string_view value) {
    const std::lock_guard lock(mutex_);
    overrides_[{std::string(section), std::string(name)}] = value;
  }

  void Use(const fs::path& file) {
    const std::lock_guard lock(mutex_);
    file_ = file;
    // Nothing is read yet; the next Get that needs the file does that.
    loaded_ = false;
  }

  fs::path Folder() {
    const std::lock_guard lock(mutex_);
    return File().parent_path();
  }

 private:
  fs::path File() const {
    if (!file_.empty()) return file_;
    fs::path folder = Variable("XDG_CONFIG_HOME");
    if (!folder.is_absolute()) folder = HomeFolder() / ".config";
    return folder / "folvane" / "settings";
  }

  void Load() {
    // A file that can't be read counts as an empty one here, and Get doesn't try it again until
    // Use names a file.
    TakeValues(Read().value_or(""));
    loaded_ = true;
  }

  // Empty when there is no file yet.
  std::optional<std::string> Read() const {
    std::error_code error;
    if (!fs::exists(File(), error)) return "";
    qvFile file;
    if (file.Open(File(), qvFile::Mode::Read) != 0 || file.Size() < 0) return std::nullopt;
    std::string text(static_cast<std::size_t>(file.Size()), '\0');
    if (file.ReadAt(0, text.data(), text.size()) != file.Size()) return std::nullopt;
    return text;
  }

  struct Line {
    std::size_t begin;
    std::size_t end;  // behind the line end
    std::string_view section;
    std::string_view name;  // empty: no value stands there
    std::string_view value;
  };

  // The lines cover the text without a gap, so their offsets can be used to cut and insert. The
  // views point into the text and are void once it changes. From [a] and b=c, each with a line
  // end, come 0 to 4 with section a and no name, and 4 to 8 with name b and value c.
  static std::vector<Line> SplitLines(std::string_view text) {
    std::vector<Line> lines;
    std::string_view section;
    for (std::size_t begin = 0; begin < text.size(); begin = lines.back().end) {
      const std::size_t end = std::min(text.find('\n', begin), text.size());
      const std::string_view line = text.substr(begin, end - begin);
      const bool is_title = line.starts_with('[') && line.ends_with(']');
      if (is_title) section = line.substr(1, line.size() - 2);
      lines.push_back({begin, std::min(end + 1, text.size()), section, {}, {}});
      // Only the first = parts name and value, so a value may hold more of them.
      const std::size_t equals = is_title ? line.npos : line.find('=');
      if (equals == line.npos) continue;
      lines.back().name = line.substr(0, equals);
      lines.back().value = line.substr(equals + 1);
    }
    return lines;
  }

  void TakeValues(std::string_view text) {
    values_.clear();
    for (const Line& line : SplitLines(text)) {
      // When a name stands twice in a section, the later line wins; PutLine looks from the end for
      // the same reason.
      if (!line.name.empty())
        values_[std::string(line.section)][std::string(line.name)] = Unescape(line.value);
    }
  }

  // All other lines stay as they are.
  static void PutLine(std::string& text, std::string_view section, std::string_view name,
                      std::string_view value) {
    // Otherwise a new line would be joined to a last one that has no line end.
    if (!text.empty() && !text.ends_with('\n')) text += '\n';
    const std::string changed = std::string(name) + "=" + Escape(value) + "\n";
    const std::vector<Line> lines = SplitLines(text);
    const auto is_in_section = [&](const Line& line) {
      // Blank lines don't count, so that a new value goes directly below the section's last filled
      // line and not behind the blank ones before the next title.
      return line.section == section && line.end - line.begin > 1;
    };
    const auto old = std::find_if(lines.rbegin(), lines.rend(), [&](const Line& line) {
      return is_in_section(line) && line.name == name;
    });
    if (old != lines.rend()) return void(text.replace(old->begin, old->end - old->begin, changed));
    const auto last = std::find_if(lines.rbegin(), lines.rend(), is_in_section);
    if (last != lines.rend()) return void(text.insert(last->end, changed));
    // Values without a section can only stand before the first title.
    if (section.empty()) return void(text.insert(0, changed));
    text.append("[").append(section).append("]\n").append(changed);
  }

  bool Save(const std::string& text) const {
    std::error_code ignored;
    fs::create_directories(File().parent_path(), ignored);
    qvReplaceFile file(File());
    return file.Error() == 0 && file.File().Append(text.data(), text.size()) && file.Commit() == 0;
  }

  // Keeps a value on one line. Backslashes are doubled, or a backslash followed by n in the value
  // would come back as a line end.
  static std::string Escape(std::string_view value) {
    std::string text;
    for (const char c : value) {
      if (c == '\n') {
        text += "\\n";
      } else {
        text.append(c == '\\' ? 2 : 1, c);
      }
    }
    return text;
  }

  static std::string Unescape(std::string_view text) {
    std::string value;
    for (std::size_t i = 0; i < text.size(); ++i) {
      // Read in pairs from the left: two backslashes and an n give one backslash and an n. Before
      // other characters the backslash falls away, and a single one at the end stays.
      const bool escaped = text[i] == '\\' && i + 1 < text.size();
      if (escaped) ++i;
      value += escaped && text[i] == 'n' ? '\n' : text[i];
    }
    return value;
  }

  using Values = std::map<std::string, std::string, std::less<>>;
  std::mutex mutex_;
  fs::path file_;  // empty: the user's own
  bool loaded_ = false;
  std::map<std::string, Values, std::less<>> values_;
  std::map<std::pair<std::string, std::string>, std::string> overrides_;
};

Store& TheStore() {
  static Store store;
  return store;
}

// ---- Paper ---------------------------------------------------------------------

constexpr std::array<std::string_view, 14> kLetterCountries = {
    "BZ", "CA", "CL", "CO", "CR", "GT", "MX", "NI", "PA", "PH", "PR", "SV", "US", "VE"};

// Whether the locale's country ("de_AT.UTF-8": AT) is one of these, or unknown. The name alone
// is asked, because small machines name locales that they haven't installed.
bool IsCountryIn(const char* category, std::span<const std::string_view> countries) {
  // The first of the three that isn't empty decides, as elsewhere in POSIX. A name such as C has
  // no country and counts as unknown.
  std::string locale = Variable("LC_ALL");
  if (locale.empty()) locale = Variable(category);
  if (locale.empty()) locale = Variable("LANG");
  const std::size_t country = locale.find('_');
  if (country == locale.npos) return true;
  return std::find(countries.begin(), countries.end(), locale.substr(country + 1, 2)) !=
         countries.end();
}

std::mutex choice_mutex;
std::optional<qvPaper> chosen_paper;

}  // namespace

std::optional<std::string> qvGetSetting(std::string_view section, std::string_view name) {
  return TheStore().Get(section, name);
}

std::int32_t qvGetSetting(std::string_view section, std::string_view name, std::int32_t otherwise) {
  const std::optional<std::string> text = qvGetSetting(section, name);
  std::size_t used = 0;
  const std::int32_t value = text ? ReadInteger(*text, &used) : 0;
  // A text 0 was read and gives 0; the default only comes when not even one digit was used. 12 mm
  // gives 12.
  return used ? value : otherwise;
}

bool qvSetSetting(std::string_view section, std::string_view name, std::string_view value) {
  return TheStore().Set(section, name, value);
}

void qvOverrideSetting(std::string_view section, std::string_view name, std::string_view value) {
  TheStore().Override(section, name, value);
}

void qvUseSettingsFile(const fs::path& file) {
  TheStore().Use(file);
}

fs::path qvGetSettingsFolder() {
  return TheStore().Folder();
}

qvPaper qvGetDefaultPaper() {
  const std::lock_guard lock(choice_mutex);
  if (chosen_paper) return *chosen_paper;
  return IsCountryIn("LC_PAPER", kLetterCountries) ? qvPaper::Letter : qvPaper::A4;
}

void qvSetDefaultPaper(std::optional<qvPaper> paper) {
  const std::lock_guard lock(choice_mutex);
  chosen_paper = paper;
}
