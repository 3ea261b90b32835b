/*
 * Checks settings that go to a file and come back, the folder chosen for that file, and the paper
 * size taken from the locale. The environment and the file in use belong to the whole process, so
 * the tests set up what they depend on before they ask.
 */
#include "platform/system/settings.h"

#include <gtest/gtest.h>
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

#include "tests/support/files.h"

TEST(Settings, AreKeptForTheUser) {
  TemporaryFolder folder;
  setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
  qvUseSettingsFile({});
  EXPECT_EQ(qvGetSetting("Paths", "Temp"), std::nullopt);
  // A newline, a backslash, an equals sign and brackets must survive a file that is made of
  // key=value lines and bracketed section names.
  EXPECT_TRUE(qvSetSetting("Paths", "Temp", "C:\\new\nline=[2]"));
  EXPECT_TRUE(qvSetSetting("Interpreter", "Images\\Level", "3"));

  qvUseSettingsFile({});  // reads the file anew
  EXPECT_EQ(qvGetSetting("Paths", "Temp"), "C:\\new\nline=[2]");
  EXPECT_EQ(qvGetSetting("Interpreter", "Images\\Level", 1), 3);
  EXPECT_EQ(qvGetSetting("Paths", "Temp", 7), 7);
  EXPECT_EQ(qvGetSetting("Paths", "Other", 7), 7);

  // /dev/null is no folder, so a file below it can be neither read nor created, even by root.
  qvUseSettingsFile("/dev/null/settings");
  EXPECT_EQ(qvGetSetting("Paths", "Temp"), std::nullopt);
  EXPECT_FALSE(qvSetSetting("Paths", "Temp", "x"));
  qvUseSettingsFile({});
}

TEST(Settings, AreTheUsersOwnAlsoWithoutHome) {
  const auto with = [](const char* home) {
    setenv("HOME", home, 1);
    return qvGetSettingsFolder();
  };
  unsetenv("XDG_CONFIG_HOME");
  qvUseSettingsFile({});
  EXPECT_EQ(with("/home/ada"), "/home/ada/.config/folvane");
  const std::filesystem::path own = getpwuid(geteuid())->pw_dir;
  // An empty or relative HOME is passed over for the home folder in the user database.
  EXPECT_EQ(with(""), own / ".config/folvane");
  EXPECT_EQ(with("relative"), own / ".config/folvane");
}

TEST(Settings, KeepTheRemarksOfTheUser) {
  const TemporaryFolder folder;
  const auto file = folder / "settings";
  WriteFileBytes(file,
                 "# Mine\nplain=1\n\n[Limits]\n; for large scans\nTimeLimit=60\n\n[Paths]\nTemp=a");
  qvUseSettingsFile(file);
  EXPECT_TRUE(qvSetSetting("Limits", "TimeLimit", "90"));
  EXPECT_TRUE(qvSetSetting("Limits", "MemoryLimit", "512"));
  EXPECT_TRUE(qvSetSetting("Paths", "Fonts", "b"));
  EXPECT_TRUE(qvSetSetting("New", "One", "1"));
  const auto bytes = ReadFileBytes(file);
  // A changed value stays on its line, a new key follows the last entry of its section ahead of
  // the blank line, and a new section goes to the end.
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()),
            "# Mine\nplain=1\n\n[Limits]\n; for large scans\nTimeLimit=90\nMemoryLimit=512\n\n"
            "[Paths]\nTemp=a\nFonts=b\n[New]\nOne=1\n");
  EXPECT_EQ(qvGetSetting("Limits", "TimeLimit", 0), 90);
  qvUseSettingsFile({});
}

TEST(Settings, PaperFollowsTheLocale) {
  // LC_ALL goes before LC_PAPER, which goes before LANG, and an empty one counts as unset. In the
  // fourth row de_AT therefore wins over en_US.
  const struct {
    const char* all;
    const char* category;
    const char* lang;
    qvPaper paper;
  } cases[] = {
      {"", "", "", qvPaper::Letter},
      {"", "", "C.UTF-8", qvPaper::Letter},
      {"", "", "fr_CA.UTF-8", qvPaper::Letter},
      {"", "de_AT@euro", "en_US.UTF-8", qvPaper::A4},
      {"en_US", "de_AT", "de_AT", qvPaper::Letter},
  };
  for (const auto& row : cases) {
    setenv("LC_ALL", row.all, 1);
    setenv("LC_PAPER", row.category, 1);
    setenv("LANG", row.lang, 1);
    EXPECT_EQ(qvGetDefaultPaper(), row.paper) << row.lang;
  }
  qvSetDefaultPaper(qvPaper::A4);
  EXPECT_EQ(qvGetDefaultPaper(), qvPaper::A4);
  qvSetDefaultPaper({});
}
