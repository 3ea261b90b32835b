// The commands of the host program.
#include "tests/managed/sample_page.h"

namespace {

TEST(Program, InfoAndText) {
  EXPECT_THAT(
      Folvane("info examples/letter.pdf").output,
      testing::EndsWith("\"pages\": 2, \"encrypted\": false, \"title\": \"A letter from the "
                        "hills\", \"warnings\": 0, \"sizes\": [[595, 842], [842, 595]]}\n"));
  // The form feed before "P.S." stands between the pages: it comes with the text of the whole
  // document and is absent below, where page 2 alone is asked for and its text must begin the
  // output.
  EXPECT_THAT(Folvane("text examples/letter.pdf").output,
              AllOf(HasSubstr("“so”. Price: 20 €.\n"), HasSubstr("\fP.S.")));
  EXPECT_THAT(Folvane("text examples/letter.pdf --page 2").output, testing::StartsWith("P.S."));
}

// Both keys go into the catalog as they are. The file still opens and only gains a warning, which
// info prints as text in its list.
TEST(Program, InfoSaysWhenAKeyStandsTwice) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "a.pdf", SamplePage{.catalog_keys = "/Own 1/Own 2"}.Bytes());
  EXPECT_THAT(Folvane("info " + ShellQuote(folder / "a.pdf")).output,
              HasSubstr("[\"a key stands twice, or its value makes no sense\"]"));
}

TEST(Program, DrawsEachPage) {
  const TemporaryFolder folder;
  // The program puts the page number in the place of %03d, so one call writes p001.png and
  // p002.png.
  ASSERT_EQ(Folvane("draw examples/letter.pdf --dpi 36 " + ShellQuote(folder / "p%03d.png")).status,
            0);
  // A PNG begins with 8 bytes of signature and 8 of chunk length and type, then has the width as
  // four bytes, the highest first. The last two, at 18 and 19, are enough for widths below 65536.
  const auto width_of = [&](const char* name) {
    const std::vector<std::uint8_t> png = ReadFileBytes(folder / name);
    return png.at(18) * 256 + png.at(19);
  };
  // At 36 dpi a point is half a pixel: the 595 points of page 1 give 297.5, rounded up to 298, and
  // the 842 of page 2 give 421.
  EXPECT_EQ(width_of("p001.png"), 298);
  EXPECT_EQ(width_of("p002.png"), 421);
}

TEST(Program, SavesInTheFormThatIsAskedFor) {
  const TemporaryFolder folder;
  const std::string copy = ShellQuote(folder / "copy.pdf");
  // All later steps read this one copy, so the test stops here if it was not written.
  ASSERT_EQ(
      Folvane("save examples/form.pdf --form linearized --encrypt 256 --user u " + copy).status, 0);
  // Another program judges the file, so a mistake that reading and writing share can't hide. AESv3
  // is the method that belongs to keys of 256 bits.
  EXPECT_THAT(RunCommand("qpdf --check --password=u " + copy).output,
              AllOf(HasSubstr("File is linearized"), HasSubstr("AESv3"), HasSubstr("No syntax")));
  EXPECT_THAT(Folvane("text --password u " + copy).output, HasSubstr("Ada Example"));
  // A wrong password and none at all are told apart by their messages. The first must also be the
  // last thing printed, with no text of the document behind it.
  EXPECT_THAT(Folvane("text --password x " + copy).output, testing::EndsWith(": wrong password\n"));
  EXPECT_THAT(Folvane("text " + copy).output, HasSubstr("needs a password"));
  // qpdf prints "not allowed" beside each right that is withheld. No --allow was given, so none
  // may be.
  EXPECT_THAT(RunCommand("qpdf --show-encryption --password=u " + copy).output,
              Not(HasSubstr("not allowed")));
}

// One call of the program: the words behind its name, quoted for the shell where needed, the exit
// status, and a part of the output. An empty message fits any output, so that only the status
// counts.
struct Case {
  const char* words;
  int status;
  const char* message;
};

void ExpectAnswers(std::span<const Case> cases) {
  // A case that fails does not stop the rest, and its words are added to the failure, as the line
  // number is the same for all.
  for (const Case& test : cases) {
    const CommandResult result = Folvane(test.words);
    EXPECT_EQ(result.status, test.status) << test.words;
    EXPECT_THAT(result.output, HasSubstr(test.message)) << test.words;
  }
}

TEST(Program, SaysWhyItFails) {
  // Status 1 stands for a file or a value that can't be worked with, 2 for a command line that is
  // wrong in itself. Every write to /dev/full fails for lack of space, while /dev/null takes all,
  // so a failure there comes from the work before the writing.
  const Case cases[] = {
      {"info missing.pdf", 1, "folvane: missing.pdf: no such file\n"},
      {"info README.md", 1, "folvane: README.md: not a PDF document\n"},
      {"text examples/form.pdf --page 2", 1, "has no such page"},
      {"draw examples/form.pdf /dev/full", 1, "the disk is full"},
      {"draw examples/form.pdf /dev/null --dpi 100000", 1, "too large"},
      {"save examples/form.pdf /dev/full", 1, "the disk is full"},
      {"save examples/form.pdf missing/copy.pdf", 1, "no such folder"},
      {"save examples/form.pdf /dev/null --user u", 2,
       "folvane: --user: needs --encrypt; see folvane help save\n"},
      {"text examples/form.pdf --pages 1", 2, "folvane: --pages: "},
      {"export examples/form.pdf missing/x.docx", 1, "no such folder"},
      {"export examples/form.pdf /dev/full --as docx", 1, "the disk is full"},
      {"export examples/form.pdf missing/x.tif", 1, "no such folder"},
      {"export examples/form.pdf /dev/full --as tiff", 1, "the disk is full"},
      {"export examples/form.pdf /dev/full --as jpeg", 1, "the disk is full"},
      {"export examples/form.pdf /dev/null --as tiff --dpi 1000000", 1, "too large"},
      {"export examples/form.pdf /dev/null --as jpeg --option 11", 1, "level"},
      {"export examples/form.pdf /dev/null --as tiff --set PageSequence=7,9", 1, "no page"},
      {"export examples/form.pdf x.tif --set Nothing=1", 2, "folvane: Nothing: "},
  };
  ExpectAnswers(cases);
}

TEST(Program, NamesTheRightCommand) {
  // Most targets lie in a folder that does not exist, so a command that wrongly went ahead would
  // leave no file behind. The ending is compared without regard to case: x.DOCX is answered with
  // .docx. For find, status 1 means that nothing was found and 2 that the search failed, so
  // "Nobody" gives 1 in a good file and 2 in a missing one.
  const Case cases[] = {
      {"save examples/form.pdf /dev/null --allow print", 2, "--encrypt"},
      {"nothing", 2, "folvane help"},
      {"save examples/form.pdf missing/x.DOCX", 2, "for .docx there is folvane export"},
      {"fill examples/form.pdf missing/x.png name=Ada", 2, "folvane draw"},
      {"print examples/form.pdf --to missing/x.xlsx", 2, "no command writes .xlsx"},
      {"export examples/form.pdf missing/x.pdf", 2, "folvane save"},
      {"find examples/form.pdf Nobody", 1, ""},
      {"find missing.pdf Nobody", 2, "no such file"},
      {"find examples/form.pdf ''", 2, "no text to look for"},
      {"draw examples/form.pdf missing/x.jpg", 2, "export"},
      {"export examples/form.pdf x.what", 2, "--as"},
  };
  ExpectAnswers(cases);
}

TEST(Program, HelpsWhoAsks) {
  // Asking for help is no mistake, so the status is 0, and the answer covers several commands.
  for (const char* words : {"help", "--help", "-h"}) {
    const CommandResult result = Folvane(words);
    EXPECT_EQ(result.status, 0) << words;
    EXPECT_THAT(result.output, AllOf(HasSubstr("folvane draw"), HasSubstr("folvane save")));
  }
  // Both ways of asking about one command give its options only. Without the check for "folvane
  // save", the general list could pass here if it named --dpi.
  for (const char* words : {"help draw", "draw --help"})
    EXPECT_THAT(Folvane(words).output, AllOf(HasSubstr("--dpi"), Not(HasSubstr("folvane save"))));
}

TEST(Program, TellsWhatAFormTakes) {
  const TemporaryFolder folder;
  // Each call aims at the same out.pdf, so one look at the end shows whether any of them left a
  // file.
  const auto fill = [&](const std::string& entry) {
    return Folvane("fill examples/form.pdf " + ShellQuote(folder / "out.pdf") + " " + entry);
  };
  // An unknown name is answered with the fields that exist. A text field stands alone on its line,
  // while a field with fixed values has them behind its name.
  EXPECT_THAT(fill("nobody=1").output,
              AllOf(HasSubstr("nobody: no such field"), HasSubstr("\n  name\n"),
                    HasSubstr("\n  express: Yes or Off\n")));
  EXPECT_THAT(fill("colour=Pink").output, HasSubstr("colour: takes only Red, Green or Blue\n"));
  // A file of form values without pages or a cross-reference table. It can be read, but there is
  // nothing in it to save as a document.
  WriteFileBytes(folder / "values.fdf",
                 "%FDF-1.2\n1 0 obj<</FDF<<>>>>endobj trailer<</Root 1 0 R>>");
  EXPECT_THAT(
      Folvane("save " + ShellQuote(folder / "values.fdf") + " " + ShellQuote(folder / "out.pdf"))
          .output,
      HasSubstr("has only the values of a form"));
  // This holds for both refused values above as well as for the refused save.
  EXPECT_FALSE(std::filesystem::exists(folder / "out.pdf"));
  EXPECT_THAT(Folvane("info examples/form.pdf").output,
              HasSubstr("{\"name\": \"name\", \"kind\": \"text\""));
}

TEST(Program, SaysFirstThatPagesAreMissing) {
  const TemporaryFolder folder;
  const std::string whole = ShellQuote(folder / "whole.pdf");
  // A linearized file has its first page and the number of its pages near the start, so the total
  // of 40 is still known when the end is cut off.
  ASSERT_TRUE(MakePages(40).Save(folder / "whole.pdf", IqvSaveForm::Linearized));
  const std::string bytes = ReadFileText(folder / "whole.pdf");
  WriteFileBytes(folder / "cut.pdf", bytes.substr(0, bytes.size() * 2 / 3));
  const std::string cut = ShellQuote(folder / "cut.pdf"), copy = ShellQuote(folder / "copy.pdf");
  // The ^ ties the message to the start of the whole output: it must come before anything else the
  // command says. How many pages survive depends on the layout of the file, so any number is
  // accepted.
  EXPECT_THAT(Folvane("save " + cut + " " + copy).output,
              testing::ContainsRegex("^folvane: [^\n]*The end of the file is missing; found "
                                     "[0-9]+ pages of 40\n"));
  // Now the whole file is there, followed by an object that breaks off, as when an appended change
  // was cut. No page is missing, so the message speaks of the changes instead.
  WriteFileBytes(folder / "cut.pdf", bytes + "4 0 obj\n<</Type/Pa");
  EXPECT_THAT(Folvane("save " + cut + " " + copy).output,
              HasSubstr("The end of the file is missing, and with it the last changes\n"));
}

TEST(Program, KeepsTheOldPictureWhenItCanNotDrawTheNewOne) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "old.png", "old");
  const std::string target = ShellQuote(folder / "old.png");
  // At this resolution page 1 would be over 826000 pixels wide (595 / 72 * 100000). The refusal
  // has to come before the target is opened for writing, or the old content would be gone.
  EXPECT_EQ(Folvane("draw examples/letter.pdf --dpi 100000 " + target).status, 1);
  EXPECT_EQ(ReadFileText(folder / "old.png"), "old");
}

TEST(Program, TellsWhatItCanNotReadOrShow) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "no_fonts.conf", "<fontconfig/>");
  // The page draws form 10, which draws form 11, and so on down to form 69, the only one with
  // text. That is deeper than the program follows.
  SamplePage deep{"/Form10 Do", "", "", "", {}};
  constexpr int forms = 60;
  std::string names;
  for (int number = 10; number < 10 + forms; ++number) {
    names += "/Form" + std::to_string(number) + " " + MakeReference(number);
    // The first of these objects has the number 10, so the form called /Form10 is object 10 and
    // each name fits its reference. For 68 the condition still holds and it draws 69; for 69 it
    // fails and the text is put in.
    deep.objects.push_back(SampleForm(number + 1 < 10 + forms
                                          ? "/Form" + std::to_string(number + 1) + " Do"
                                          : SampleText(10, 50, "(secret) Tj")));
  }
  deep.resources = "/XObject<<" + names + ">>";
  WriteFileBytes(folder / "deep.pdf", deep.Bytes());

  // One "secret" stands on the page itself and can be read, the other in a damaged form. Finding
  // the first must not hide that the second was missed.
  SamplePage partly{SampleText(10, 80, "(a secret) Tj") + " /Form10 Do"};
  partly.resources = "/XObject<</Form10 " + MakeReference(10) + ">>";
  partly.objects = {DamagedForm(SampleText(10, 50, "(secret) Tj"))};
  WriteFileBytes(folder / "damaged.pdf", partly.Bytes());

  SamplePage busy{""};
  // The script runs when the document is opened and never ends by itself. The backslashes keep its
  // parentheses from closing the PDF string.
  busy.catalog_keys = "/OpenAction<</S/JavaScript/JS(while \\(true\\);)>>";
  WriteFileBytes(folder / "busy.pdf", busy.Bytes());

  SamplePage slow{""};
  // WS is the action before saving, so this loop is met by save and not by opening alone.
  slow.catalog_keys = "/AA<</WS<</S/JavaScript/JS(while \\(true\\);)>>>>";
  WriteFileBytes(folder / "slow.pdf", slow.Bytes());

  const std::string usual = "env";
  // Fontconfig reads this file in place of the system's own. It names no folder, so no installed
  // font is found.
  const std::string no_fonts = "env FONTCONFIG_FILE=" + ShellQuote(folder / "no_fonts.conf");
  const std::string target = " " + ShellQuote(folder / "out");
  const std::string in_forms = ShellQuote(folder / "deep.pdf");
  const std::string in_damage = ShellQuote(folder / "damaged.pdf");
  // The environment is a reference to one of the two strings above, which outlive the table. Where
  // something can't be read, find gives 2 and not the 1 of "nothing found", and redact refuses,
  // since text could stay behind unseen. Without fonts, drawing and exporting go on with a
  // warning, but redact and fill fail.
  const struct {
    const std::string& environment;
    std::string command;
    int status;
    const char* message;
  } cases[] = {
      {usual, "info " + ShellQuote(folder / "busy.pdf"), 0, "ran for too long"},
      {usual, "save " + ShellQuote(folder / "slow.pdf") + target, 0, "ran for too long"},
      {usual, "find " + in_forms + " secret", 2, "can't be read"},
      {usual, "redact " + in_forms + target + " secret", 1, "can't be read"},
      {usual, "find " + in_damage + " unseen", 2, "can't be read"},
      {usual, "redact " + in_damage + target + " secret", 1, "can't be read"},
      {no_fonts, "draw examples/letter.pdf" + target, 0, "No font"},
      {no_fonts, "export examples/letter.pdf --as jpeg" + target, 0, "No font"},
      {no_fonts, "redact examples/letter.pdf" + target + " Price", 1, "can't be read"},
      {no_fonts, "redact examples/letter.pdf" + target + " 'the hills'", 1, "can't be read"},
      {no_fonts, "fill examples/form.pdf" + target + " 'name=Grace Example'", 1, "No font"}};
  for (const auto& [environment, command, status, message] : cases) {
    const CommandResult result =
        RunCommand(environment + " " + ShellQuote(FOLVANE_PROGRAM) + " " + command);
    EXPECT_EQ(result.status, status) << command;
    EXPECT_THAT(result.output, HasSubstr(message)) << command;
  }
}

TEST(Program, FindsTextInItsPlaceWithoutTheUsualFonts) {
  const TemporaryFolder folder;
  // Only this folder of fonts is offered, so the fonts that stand in for missing ones have other
  // widths than usual.
  WriteFileBytes(folder / "fonts.conf",
                 "<fontconfig><dir>/usr/share/fonts/truetype/dejavu</dir></fontconfig>");
  const std::string find = ShellQuote(FOLVANE_PROGRAM) + " find examples/letter.pdf ";
  for (const char* const word : {"quotation", "hills", "engineers"}) {
    const std::string usual = RunCommand(find + word).output;
    // Without this, two equal error messages would pass the comparison below.
    EXPECT_THAT(usual, testing::StartsWith("1 "));
    EXPECT_EQ(RunCommand("FONTCONFIG_FILE=" + ShellQuote(folder / "fonts.conf") + " " + find + word)
                  .output,
              usual);
  }
}

// Codes of Chinese fonts mean nothing without the character maps of poppler-data.
TEST(Program, SaysWhichPagesNeedACharacterMapThatIsMissing) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder / "folvane");
  // /dev/null is not a folder, so no map is found even where poppler-data is installed. The
  // program finds these settings because XDG_CONFIG_HOME is set to the temporary folder below.
  WriteFileBytes(folder / "folvane/settings", "[Fonts]\nCMapFolder=/dev/null\n");
  // The first two encodings need a map themselves. Identity-H with Japan1 needs one from the
  // numbers of that collection to characters. The ordering Identity names no collection, so there
  // is no map to miss.
  const struct {
    const char* encoding;
    const char* ordering;
    const char* codes;
    bool is_readable;  // even so
  } cases[] = {{"GBK-EUC-H", "GB1", "D6D0", false},
               {"UniGB-UCS2-H", "GB1", "4E2D", false},
               {"Identity-H", "Japan1", "0D4A", false},
               {"Identity-H", "Identity", "4E2D", true}};
  for (const auto& [encoding, ordering, codes, is_readable] : cases) {
    SamplePage page{SampleText(10, 50, "/F9 12 Tf <" + std::string(codes) + "> Tj")};
    // The font has neither an embedded file nor a ToUnicode map, so encoding and ordering alone
    // can tell what its codes mean.
    page.resources = std::string("/Font<</F9<</Type/Font/Subtype/Type0/BaseFont/Song/Encoding/") +
                     encoding +
                     "/DescendantFonts[<</Type/Font/Subtype/CIDFontType0/BaseFont/Song"
                     "/CIDSystemInfo<</Registry(Adobe)/Ordering(" +
                     ordering + ")/Supplement 0>>>>]>>>>";
    WriteFileBytes(folder / "a.pdf", page.Bytes());
    const CommandResult result =
        RunCommand("XDG_CONFIG_HOME=" + ShellQuote(folder.Path()) + " " +
                   ShellQuote(FOLVANE_PROGRAM) + " find " + ShellQuote(folder / "a.pdf") + " x");
    // No page has an x. The readable one gives 1 for "not found"; the others must give 2, as the
    // program can't know.
    EXPECT_EQ(result.status, is_readable ? 1 : 2) << encoding << ' ' << result.output;
    if (!is_readable) {
      EXPECT_THAT(result.output, HasSubstr("character map"));
    }
  }
}

TEST(Program, NamesTheLibraryThatIsNotInstalled) {
  const TemporaryFolder folder;
  const std::string package = ShellQuote(folder / "letter.xps");
  // An XPS file is a ZIP archive of XML parts, so reading it takes both libraries. It is made
  // here, while they can still be loaded.
  ASSERT_EQ(Folvane("export examples/letter.pdf " + package).status, 0);
  const struct {
    std::string name;
    std::string command;
  } cases[] = {{"libzip", "info " + package}, {"libxml2", "text " + package}};
  for (const auto& [name, command] : cases) {
    // What stands there in its place can't be loaded, whichever version was built with.
    const TemporaryFolder libraries;
    // LD_LIBRARY_PATH is searched before the system's folders. Each case has a fresh folder, so
    // only the library it names is blocked.
    for (int version = 0; version < 30; ++version)
      WriteFileBytes(libraries / (name + ".so." + std::to_string(version)), "none");
    const CommandResult result = RunCommand("LD_LIBRARY_PATH=" + ShellQuote(libraries.Path()) +
                                            " " + ShellQuote(FOLVANE_PROGRAM) + " " + command);
    EXPECT_EQ(result.status, 1) << command;
    EXPECT_THAT(result.output, AllOf(HasSubstr(name), HasSubstr("is not installed"))) << command;
  }
}

TEST(PostScriptCommand, PrintsAndNamesTheError) {
  const TemporaryFolder folder;
  // One script has the ending .ps but no %! at its start, the other %! but no ending. The command
  // has to take both.
  WriteFileBytes(folder / "by_name.ps", "1 2 add = showpage");
  WriteFileBytes(folder / "by_content", "%!\n1 (a) add");
  const CommandResult good = Folvane("script " + ShellQuote(folder / "by_name.ps"));
  EXPECT_EQ(good.status, 0);
  EXPECT_EQ(good.output, "3\n");
  const CommandResult bad = Folvane("script " + ShellQuote(folder / "by_content"));
  EXPECT_EQ(bad.status, 1);
  // The operator add meets a string where it needs a number. The message has to give both the
  // error and the operator.
  EXPECT_NE(bad.output.find("typecheck in add"), std::string::npos) << bad.output;
}

}  // namespace
