// XPS files come in and go out as a host asks.
#include "tests/managed/sample_page.h"
#include "tests/support/matches.h"

namespace {

// Writes documents as XPS packages or XAML, reads such packages back, and checks both sides
// largely with outside programs such as unzip, xmllint and mutool. A Package made from a document
// exports it at once to a path without an ending; made without one, it offers just a folder and a
// path that a test fills itself. After that, Part prints the raw contents of the package and Open
// reads it as a new document. Failures in these steps are reported but do not stop the test, so
// later checks may fail as a consequence.
struct Package {
  Package() = default;
  explicit Package(IqvDocument& document) {
    EXPECT_TRUE(document.ExportToXPS(path)) << document.ExportErrorText();
  }
  // If the pattern matches several entries, their contents come out joined in one string. The
  // quotes keep the shell from expanding the pattern, so unzip matches it against the names in the
  // package.
  std::string Part(const std::string& pattern) const {
    return RunCommand("unzip -p " + ShellQuote(path) + " " + ShellQuote(pattern)).output;
  }
  IqvDocument Open() const {
    IqvDocument document;
    EXPECT_TRUE(document.Open(path)) << document.OpenErrorText();
    return document;
  }

  // Must stay declared before path, because members are initialized in that order and the
  // initializer of path uses the folder.
  TemporaryFolder folder;
  std::filesystem::path path = folder / "no_extension";
};

// xmllint reads the markup from a file and ends with status 0 if it could parse it. Only the
// syntax is checked, not whether the elements make sense in XPS.
bool IsWellFormed(const std::string& markup) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "markup", markup);
  return RunCommand("xmllint --noout " + ShellQuote(folder / "markup")).status == 0;
}

IqvObject AddJpeg(const IqvPage& page) {
  const IqvObject picture = page.CreateObject(qvObjectTypePicture);
  EXPECT_TRUE(
      picture.Attribute("FileName").SetValue(TestFile("tests/imaging/data/quad.jpg").string()));
  // The color checks of the JPEG XR test pick their points inside this rectangle, so both have to
  // be changed together.
  picture.SetCoordinates({2000, 6000, 6000, 9000});
  return picture;
}

TEST(Xps, ItsPagesCanBeReadAgainAndChangedAfterASave) {
  IqvDocument source = MakePages(2);
  const Package package(source);
  IqvDocument document = package.Open();
  // The second round shows that neither reading a page nor saving uses up what was loaded from the
  // package.
  for (int time = 0; time < 2; ++time) {
    EXPECT_THAT(document.GetPageText(2), HasSubstr("Page 2"));
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1", "Page 2"));
  }
  EXPECT_FALSE(document.Modified());
  AddText(document.GetPage(2), "added", {1000, 6000, 4000, 7000});
  EXPECT_THAT(SavedFile(document).Texts(),
              ElementsAre("Page 1", AllOf(HasSubstr("Page 2"), HasSubstr("added"))));
}

TEST(Xps, ItsPagesAreSavedAppendedAndMergedWithoutBeingLookedAt) {
  IqvDocument source = MakePages(2);
  const Package package(source);
  IqvDocument document = package.Open();
  // No page text or object is asked for before these saves, so the pages have to be loaded by the
  // save itself.
  for (int save = 0; save < 2; ++save)
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1", "Page 2"));
  // The three columns of pdffonts say that a font is embedded, is a subset, and has a map to
  // Unicode.
  EXPECT_THAT(SavedFile(document).Ask("pdffonts {}"), HasSubstr("yes yes yes"));

  // The same two pages arrive in three ways: from a shared stream, from another document and from
  // a plain stream. That makes the six texts expected below.
  ASSERT_TRUE(document.OpenEx(std::make_shared<IqvMemoryStream>(ReadFileBytes(package.path))));
  ASSERT_TRUE(document.Append(package.Open()));
  IqvMemoryStream stream(ReadFileBytes(package.path));
  ASSERT_TRUE(document.Append(stream));
  EXPECT_THAT(SavedFile(document).Texts(),
              ElementsAre("Page 1", "Page 2", "Page 1", "Page 2", "Page 1", "Page 2"));

  IqvDocument letter = OpenExample("letter");
  const Package other(letter);
  document = package.Open();
  ASSERT_TRUE(document.Merge(other.Open()));
  // Merging lays the pages over each other instead of adding them at the end, so page 1 has to
  // show the words of both documents.
  EXPECT_THAT(SavedFile(document).Ask("mutool draw -q -F txt {} 1"),
              AllOf(HasSubstr("Page 1"), HasSubstr("Price")));
}

TEST(Xps, ItsObjectsAreChangedDeletedAndBroughtBack) {
  IqvDocument source;
  source.InitBlank();
  AddText(source.GetPage(1), "One", {1000, 1000, 5000, 1500}, "DejaVu Sans,12");
  AddBox(source.GetPage(1), {2000, 3000, 4000, 5000}, IqvColor(255, 0, 0));
  AddJpeg(source.GetPage(1));
  IqvDocument document = Package(source).Open();
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  // Reading the objects of an opened package must not leave anything to undo; otherwise the loop
  // at the end would go back further than the changes made here.
  EXPECT_EQ(document.UndoLevels(), 0);
  const SavedFile before(document);
  ASSERT_EQ(objects.size(), 3u);
  EXPECT_TRUE(objects[0].Attribute("Text").SetValue("Other"));
  EXPECT_TRUE(objects[1].Attribute("BackColor").SetValue(IqvColor(0, 0, 255)));
  EXPECT_TRUE(objects[2].Delete());
  const SavedFile after(document);
  EXPECT_THAT(after.Texts(), ElementsAre("Other"));
  // The point is the middle of the box, which spans 2000 to 4000 across and 3000 to 5000 down.
  EXPECT_EQ(after.Show(Reader::Mu).ColorAt(3000, 4000), IqvColor(0, 0, 255));
  EXPECT_THAT(after.Ask("pdfimages -list {}"), Not(HasSubstr("jpeg")));
  while (document.Undo()) {
  }
  // An empty rectangle means that the two pictures do not differ anywhere.
  EXPECT_EQ(SavedFile(document).Show(Reader::Mu).Difference(before.Show(Reader::Mu)),
            IqvRectangle());
}

TEST(Xps, JpegDataGoesThroughBothWays) {
  IqvDocument source = MakePages(1);
  AddJpeg(source.GetPage(1));
  const Package package(source);
  const std::string original = ReadFileText(TestFile("tests/imaging/data/quad.jpg"));
  const std::string part = package.Part("*.jpeg");
  // FF DA marks the start of the scan in a JPEG file. Comparing from there on proves that the
  // compressed data was copied and not encoded again, while the headers before it may differ.
  EXPECT_TRUE(part.ends_with(original.substr(original.find("\xFF\xDA"))));
  IqvDocument document = package.Open();
  // The PDF has to hold the whole part byte for byte, which a picture that was decoded and
  // compressed anew would not give.
  EXPECT_THAT(ReadFileText(SavedFile(document).Path()), HasSubstr(part));
}

TEST(Xps, AFailedOpenSaysWhy) {
  IqvDocument document = MakePages(1);
  const Package package(document);
  // The directory of a ZIP file ends with a record at the very end of the file, so cutting off 50
  // bytes takes that record away and the package can't be listed.
  std::filesystem::resize_file(package.path, std::filesystem::file_size(package.path) - 50);
  EXPECT_FALSE(document.Open(package.path));
  EXPECT_EQ(document.OpenError(), IqvOpenError::Damaged);
  EXPECT_EQ(document.Attribute("Errors").Value().ToObjects().size(), 1u);
}

TEST(Xps, LettersOfACompactFontStayLetters) {
  IqvDocument made = MakePages(1);
  AddText(made.GetPage(1), "Letters", {1000, 4000, 5000, 4400}, "Nimbus Roman,12,400,0,0,0,0");
  const SavedFile file(made);
  EXPECT_THAT(file.Ask("pdffonts {}"), HasSubstr("Type 0C"));
  IqvMemoryStream stream;
  ASSERT_TRUE(made.Save(stream));
  // Reading has to begin at the first byte and not where the writing stopped.
  stream.SetPosition(0);
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  const std::string page = Package(document).Part("*.fpage");
  // The text has to be present as glyphs with their letters. A Path element would mean that the
  // shapes were drawn as outlines, which can't be searched or copied.
  EXPECT_THAT(page, AllOf(HasSubstr("UnicodeString=\"Letters\""), Not(HasSubstr("<Path"))));
}

// Their glyphs stand from the left, and the first of them says all of it.
TEST(Xps, LettersWithVowelSignsAreNamedAsTheyAreTyped) {
  // ActualText holds UTF-16 after the mark FEFF. The first span is the letter 05D1; the second
  // draws two glyphs, x and y, for the letter 05E9 with its vowel sign 05B8.
  IqvDocument document = SamplePage{SampleText(50, 50,
                                               "/Span<</ActualText<FEFF05D1>>>BDC (a) Tj EMC "
                                               "/Span<</ActualText<FEFF05E905B8>>>BDC (xy) Tj EMC")}
                             .Open();
  const Package package(document);
  // Hebrew is read from the right, so the span drawn last comes first in the word: 05E9, 05B8,
  // 05D1.
  const std::string word = "\u05E9\u05B8\u05D1";
  EXPECT_THAT(package.Part("*.fpage"), HasSubstr("UnicodeString=\"" + word + "\""));
  EXPECT_THAT(package.Open().GetPageText(1), HasSubstr(word));
}

TEST(Xps, ASignOfAnotherFaceCostsNoLetters) {
  IqvDocument made = MakePages(1);
  AddText(made.GetPage(1), "done \u2713", {1000, 4000, 5000, 4400}, "Helvetica,12");
  IqvMemoryStream stream;
  ASSERT_TRUE(made.Save(stream));
  stream.SetPosition(0);
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  const TemporaryFolder folder;
  ASSERT_TRUE(document.ExportToXPS(folder / "a.xps"));
  // Error output is joined to the normal output, because mutool can warn about a glyph and still
  // end with status 0.
  const CommandResult drawn = RunCommand("mutool draw -o " + ShellQuote(folder / "a.png") + " " +
                                         ShellQuote(folder / "a.xps") + " 2>&1");
  EXPECT_EQ(drawn.status, 0);
  EXPECT_THAT(drawn.output, Not(HasSubstr("glyph")));
}

TEST(Xps, TheOutlineLeadsToTheChosenPages) {
  IqvDocument document = MakePages(4);
  const IqvObject heading = AddText(document.GetPage(4), "Heading", {1000, 4000, 5000, 4400});
  // A digit at the start, blanks and an ampersand are not allowed in an XML name, so the export
  // can't use this name as it stands.
  heading.SetName("1 & all");
  const IqvBookmark root = document.RootBookmark();
  // Index 99 lies beyond the end and so appends. The entry for page 1 will be outside the exported
  // range, while its child for page 2 is inside it.
  root.InsertChild(99, "Left out", "Pages[1]").InsertChild(0, "<Two>", "Pages[2]");
  root.InsertChild(99, "Four", "Pages[4]").InsertChild(0, "Below", heading.Name());
  const Package package;
  // Lists one line for each entry, with a dash for each level below the top and the page it leads
  // to, and then the number of pages. It reads whatever package lies at the path at the time of
  // the call.
  const auto outline = [&] {
    const std::string structure = package.Part("*.struct");
    EXPECT_TRUE(IsWellFormed(structure));
    std::filesystem::copy(package.path, package.folder / "a.xps",
                          std::filesystem::copy_options::overwrite_existing);
    return RunOnDocument(package.folder / "a.xps", R"(
        function list(items, level) {
          (items || []).forEach(function(item) {
            print(level + item.title, pageOf(item.uri));
            list(item.down, level + "-");
          });
        }
        list(file.loadOutline(), "");
        print(file.countPages());)");
  };
  ASSERT_TRUE(document.ExportToXPS(package.path, {}, 2, 4));
  // Pages 2 to 4 become 1 to 3. The entry for page 1 is gone and its child has moved up to the top
  // level, which is why it has no dash.
  EXPECT_EQ(outline(), "<Two> 1\nFour 3\n-Below 3\n3\n");
  EXPECT_THAT(package.Part("Pages/page_3.fpage"), testing::ContainsRegex("<Glyphs.* Name=\"_"));
  ASSERT_TRUE(document.Attribute("PageSequence").SetValue(IqvValue::Integers{4, 2}));
  ASSERT_TRUE(document.ExportToXPS(package.path));
  // With the sequence 4, 2 the targets follow the new places of their pages, page 4 to 1 and page
  // 2 to 2, but the entries keep their own order.
  EXPECT_EQ(outline(), "<Two> 2\nFour 1\n-Below 1\n2\n");
  EXPECT_THAT(package.Open().GetPageText(2), HasSubstr("Page 2"));
}

TEST(Xps, AnExportLeavesTheDocumentAsItWas) {
  // Both runs do the same except for the export, and the text is added after it, so any trace that
  // an export leaves in the fonts or the drawing would make the results differ.
  const auto saved = [](bool exports) {
    IqvDocument document = OpenExample("letter");
    document.SetCurrentPageNumber(2);
    if (exports) Package{document};
    EXPECT_EQ(document.CurrentPageNumber(), 2);
    EXPECT_FALSE(document.Modified());
    AddText(document.GetPage(1), "More", {100, 100, 3000, 500});
    const SavedFile file(document);
    // tail starts at the third line, so the first two lines of the trace are not compared.
    return file.Ask("pdffonts {}") + file.Ask("mutool draw -q -F trace {} | tail -n +3");
  };
  EXPECT_EQ(saved(true), saved(false));
}

TEST(Xps, AFailedExportLeavesTheOldFile) {
  IqvDocument document = MakePages(3);
  // On Linux, each write to this device fails as if no space were left.
  EXPECT_FALSE(document.ExportToXPS("/dev/full"));
  EXPECT_THAT(document.ExportErrorText(), HasSubstr("the disk is full"));

  const Package package;
  WriteFileBytes(package.path, "old");
  // Returning 0 from step 3 on cancels the export after it has begun its work.
  document.Events().ProcessingProgress.Add(
      [](IqvEventSender*, IqvEventArgsProcessingProgress& step) {
        return step.CurrentStep < 3 ? 1 : 0;
      });
  EXPECT_FALSE(document.ExportToXPS(package.path));
  EXPECT_EQ(ReadFileText(package.path), "old");
  // The old file has to be the only entry, so a cancelled export may not leave a partly written
  // file beside it.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(package.folder.Path()), {}), 1);
}

TEST(Xaml, OfAnObjectIsWhatItDrewLast) {
  IqvDocument document = MakePages(1);
  const IqvPage page = document.GetPage(1);
  const auto placed = [&](IqvObjectType type) {
    const IqvObject object = page.CreateObject(type);
    object.SetCoordinates({1500, 3000, 4500, 6000});
    if (type == qvObjectTypePolygon) object.Attribute("Points").SetValue(3);
    return object;
  };
  // Each word is one that only the right kind of drawing brings. For the line it is the end point
  // in units of 1/96 inch: 4500 / 15 = 300 and 6000 / 15 = 400.
  const std::pair<IqvObject, std::string> cases[] = {
      {AddBox(page, {1500, 3000, 4500, 6000}, IqvColor(255, 0, 0)), "#FFFF0000"},
      {placed(qvObjectTypeLine), "300.00,400.00"},
      {placed(qvObjectTypePolygon), "PolyLineSegment"},
      {AddJpeg(page), "ImageBrush"}};
  for (const auto& [object, word] : cases) {
    const std::string markup = object.Attribute("XAML").Value().ToString();
    EXPECT_TRUE(IsWellFormed(markup)) << markup;
    EXPECT_THAT(markup, AllOf(testing::StartsWith("<Path "), HasSubstr(word)));
  }
}

TEST(Xaml, OfADocumentIsAPackageOfCanvases) {
  IqvDocument document = MakePages(2);
  for (const bool obfuscates : {false, true}) {
    ASSERT_TRUE(document.Attribute("ObfuscateFonts").SetValue(obfuscates));
    const Package package;
    const IqvValue::Bytes bytes = document.Attribute("XAML").Value().ToBytes();
    WriteFileBytes(package.path, std::string(bytes.begin(), bytes.end()));
    const std::string page = package.Part("Pages/page_2.fpage");
    EXPECT_TRUE(IsWellFormed(page));
    EXPECT_THAT(page, AllOf(testing::StartsWith("<Canvas "), HasSubstr("\"Page 2\"")));
    const std::string font = package.Part(obfuscates ? "*.odttf" : "*.otf");
    ASSERT_GT(font.size(), 32u);
    EXPECT_NE(font.starts_with("OTTO") || font.starts_with(std::string("\0\1\0\0", 4)), obfuscates);
  }
}

// One program is written as it stands in its file, the other anew.
TEST(Xps, FontsComeWholeWhereTheyAreToBeEmbeddedFully) {
  using enum IqvEmbedFontOption;
  IqvDocument text = MakePages(1);
  AddText(text.GetPage(1), "Größe", {1000, 3000, 5000, 4000}, "DejaVu Sans,20,400,0,0,0,0");
  ASSERT_TRUE(text.EmbedFont("DejaVu Sans", qvEmbedFontOptionFull));
  const std::string file = RunCommand("fc-match -f '%{file}' 'DejaVu Sans'").output;
  constexpr std::size_t obfuscated = 32;
  const std::string program = ReadFileText(file).substr(obfuscated);
  const Package package(text);
  EXPECT_NE(package.Part("*.odttf").find(program), std::string::npos);
  const std::string renamed = ShellQuote(package.folder / "a.xps");
  EXPECT_THAT(RunCommand("cp " + ShellQuote(package.path) + " " + renamed +
                         " && mutool draw -q -F txt " + renamed)
                  .output,
              HasSubstr("Größe"));

  IqvDocument pdf = SamplePage{SampleText(10, 50, "(Some words) Tj")}.Open();
  const std::size_t size = Package(pdf).Part("*.odttf").size();
  ASSERT_TRUE(pdf.EmbedFont("Courier", qvEmbedFontOptionFull));
  const Package whole(pdf);
  // The first export holds only the glyphs in use, so a complete font has to be many times larger.
  EXPECT_GT(whole.Part("*.odttf").size(), 4 * size);
  EXPECT_THAT(whole.Open().GetPageText(1), HasSubstr("Some words"));
}

// The command makes a.jxr of image1.jpeg, which it replaces.
Picture ShowWithJpegXr(const Package& package, const std::string& command) {
  // The picture is replaced under its old name, so the references in the package still hold, but
  // its data is now JPEG XR. The package is renamed first because zip adds an ending to an archive
  // name that has none. Its path is then no longer valid, so each call needs a new Package.
  const CommandResult changed = RunCommand(
      "cd " + ShellQuote(package.folder.Path()) +
      " && mv no_extension a.xps && unzip -q a.xps 'Resources/*' && cd Resources && " + command +
      " && mv a.jxr image1.jpeg && cd .. && zip -q a.xps Resources/image1.jpeg");
  EXPECT_EQ(changed.status, 0) << changed.output;
  IqvDocument opened;
  EXPECT_TRUE(opened.Open(package.folder / "a.xps"));
  return SavedFile(opened).Show(Reader::Poppler);
}

TEST(Xps, JpegXrPicturesAreShown) {
  IqvDocument document = MakePages(1);
  AddJpeg(document.GetPage(1));
  const Picture expected = SavedFile(document).Show(Reader::Poppler);
  const Picture shown = ShowWithJpegXr(
      Package(document), "convert image1.jpeg BMP3:a.bmp && JxrEncApp -i a.bmp -o a.jxr -q 0.95");
  // One point in each quarter of the picture, which catches a flipped or shifted one. The limit of
  // 12 leaves room for the lossy encoding.
  for (const int x : {2500, 5500}) {
    for (const int y : {6500, 8500})
      EXPECT_LT(ColorDistance(shown.ColorAt(x, y), expected.ColorAt(x, y)), 12) << x << ' ' << y;
  }
  // Black ink that lets half of the paper through.
  const Picture inks =
      ShowWithJpegXr(Package(document),
                     "convert -size 64x64 'xc:cmyka(0%,0%,0%,100%,0.5)' -depth 8 -compress none"
                     " a.tif && JxrEncApp -i a.tif -o a.jxr -c 32");
  // The expected gray of 145, 143, 143 lies about halfway between black ink and white paper. If
  // the transparency were ignored the point would be near black, and without the ink it would be
  // white; both are further away than 20.
  EXPECT_LT(ColorDistance(inks.ColorAt(2500, 6500), 0x918F8F), 20);
}

TEST(Xps, TheProgramConvertsBothWays) {
  const TemporaryFolder folder;
  const std::string package = ShellQuote(folder / "letter.xps"),
                    copy = ShellQuote(folder / "copy.pdf");
  ASSERT_EQ(Folvane("export examples/letter.pdf " + package).status, 0);
  EXPECT_THAT(Folvane("info " + package).output, HasSubstr("\"pages\": 2"));
  ASSERT_EQ(Folvane("save " + package + " " + copy).status, 0);
  // The quotation marks and the euro sign are outside ASCII, so they show that the characters
  // survive both conversions.
  EXPECT_THAT(RunCommand("pdftotext " + copy + " -").output, HasSubstr("“so”. Price: 20 €."));
}

}  // namespace
