// When resources go into a saved file, and how often.
#include <algorithm>

#include "tests/managed/sample_page.h"
#include "tests/support/noisy_bitmap.h"

namespace {

// The tests below take pictures with equal seeds as equal and the others as different. Noise
// hardly compresses, so a picture that is written shows in the length of the stream. A failing
// ASSERT_TRUE returns from this function alone; the calling test goes on without its picture.
void AddNoise(const IqvPage& page, unsigned seed) {
  const IqvObject picture = page.CreateObject(qvObjectTypePicture, "");
  ASSERT_TRUE(picture.Attribute("ImageFileData").SetValue(MakeNoisyBitmap(100, seed)));
  picture.SetCoordinates({1000, 3000, 3000, 5000});
}

// Of the files that `mutool info` lists, by their numbers.
int CountDifferent(const SavedFile& file, const std::string& option) {
  // mutool ends the line of each font or picture with its object number. grep keeps that end, sort
  // -u merges lines that name the same object, and wc counts what is left: object 7 on two pages
  // gives "(7 0 R)" twice but counts once. The pattern finds just objects of generation 0.
  return std::stoi(
      file.Ask("mutool info " + option + " {} | grep -o '([0-9]* 0 R)$' | sort -u | wc -l"));
}

// Takes bytes like its base class until a test sets is_full, and takes them again once the test
// resets it.
class FillingStream : public IqvMemoryStream {
 public:
  bool Write(std::span<const std::uint8_t> bytes) override {
    return !is_full && IqvMemoryStream::Write(bytes);
  }
  bool is_full = false;
};

TEST(PageByPage, EachPageIsInTheStreamAtOnceAndItsFontsFollow) {
  IqvDocument document = MakePages(1);
  const IqvPage page = document.GetPage(1);
  const auto stream = std::make_shared<IqvMemoryStream>();
  ASSERT_TRUE(document.StartSave(stream));
  // The third page has the first one's seed, so its picture is already in the stream and must not
  // go in again.
  for (const auto& [text, seed, is_new] :
       {std::tuple{"one", 1, true}, {"two", 2, true}, {"six", 1, false}}) {
    page.Clear();
    AddText(page, text, {1000, 1000, 5000, 2000}, "Liberation Serif,12,400,0,0,0,0");
    AddNoise(page, seed);
    const std::int64_t before = stream->Length();
    ASSERT_TRUE(document.SavePage(page));
    EXPECT_EQ(stream->Length() - before > 30000, is_new) << text;
  }
  ASSERT_TRUE(document.EndSave());
  const SavedFile file(*stream);
  EXPECT_THAT(file.Texts(), ElementsAre("one", "two", "six"));
  EXPECT_EQ(CountDifferent(file, "-F"), 1);
  EXPECT_EQ(CountDifferent(file, "-I"), 2);
  // The document still has its one page, last filled with "six", so an ordinary save must look
  // like page 3 of the stream.
  EXPECT_EQ(file.Show(Reader::Mu, 3).pixels, SavedFile(document).Show(Reader::Mu).pixels);
}

TEST(PageByPage, AFullStreamFailsThePageAndTheEnd) {
  IqvDocument document = MakePages(2);
  const auto stream = std::make_shared<FillingStream>();
  ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(1));
  stream->is_full = true;
  EXPECT_FALSE(document.SavePageNumber(2));
  // The stream takes bytes again, but page 2 couldn't be written, so the end has to fail as well.
  stream->is_full = false;
  EXPECT_FALSE(document.EndSave());
}

TEST(PageByPage, KeepsFormsPasswordsAndTheFormForTheWeb) {
  for (const bool is_linearized : {false, true}) {
    IqvDocument document = OpenExample("form");
    const std::string text = document.GetPageText(1);
    document.SetLinearized(is_linearized);
    ASSERT_TRUE(document.Encrypt128("owner", ""));
    const auto stream = std::make_shared<IqvMemoryStream>();
    ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(1) && document.EndSave());
    const SavedFile file(*stream);
    EXPECT_THAT(file.Ask("pdfinfo {} | tr -s ' '"),
                AllOf(HasSubstr("Form: AcroForm"), HasSubstr("Encrypted: yes"),
                      HasSubstr(is_linearized ? "Optimized: yes" : "Optimized: no")));
    IqvDocument again;
    ASSERT_TRUE(again.Open(file.Path()));
    EXPECT_EQ(again.GetPageText(1), text);
  }
}

TEST(PageByPage, AFieldThatChangesAfterItsPageKeepsItsValueThere) {
  IqvDocument document = OpenExample("form");
  ASSERT_TRUE(document.AddPage(1));
  const auto stream = std::make_shared<IqvMemoryStream>();
  ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(1));
  ASSERT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue("Too late"));
  AddText(document.GetPage(2), "Made later", {1000, 1000, 5000, 2000});
  document.Attribute("Title").SetValue("Later");
  // Page 1 goes out a second time and becomes page 3 of the file, now with the changed value.
  ASSERT_TRUE(document.SavePageNumber(2) && document.SavePageNumber(1) && document.EndSave());

  IqvDocument saved;
  ASSERT_TRUE(saved.Open(SavedFile(*stream).Path()));
  EXPECT_EQ(saved.Attribute("FormFields").Value().ToObjects().size(), 6);
  // One field can't have two values: it keeps the one with which its page was first written, while
  // page 3 shows the later one.
  EXPECT_EQ(saved.ObjectByName("name").Attribute("Value").Value(), "Ada Example");
  EXPECT_EQ(document.ObjectByName("name").Attribute("Value").Value(), "Too late");
  EXPECT_THAT(saved.GetPageText(1), HasSubstr("Ada Example"));
  EXPECT_THAT(saved.GetPageText(3), HasSubstr("Too late"));
  ASSERT_TRUE(saved.ObjectByName("pieces").Attribute("Value").SetValue("4711"));
  EXPECT_THAT(saved.GetPageText(1), HasSubstr("4711"));
}

TEST(EqualResources, AreWrittenOnceUnlessTheHostWantsThemAll) {
  IqvDocument original = MakePages(2);
  AddText(original.GetPage(1), "Words", {1000, 2000, 5000, 2500},
          "Liberation Serif,12,400,0,0,0,0");
  for (const int page : {1, 2})
    AddNoise(original.GetPage(page), 1);
  AddNoise(original.GetPage(2), 2);
  const SavedFile once(original);
  EXPECT_EQ(CountDifferent(once, "-I"), 2);

  IqvDocument joined, part;
  ASSERT_TRUE(joined.Open(once.Path()) && part.Open(once.Path()));
  // Two pages become six; page + 4 below picks the last copies.
  ASSERT_TRUE(joined.Append(part) && joined.Append(part));
  const SavedFile thrice(joined);
  for (const char* const kind : {"-I", "-F"})
    EXPECT_EQ(CountDifferent(thrice, kind), CountDifferent(once, kind));
  for (const int page : {1, 2})
    EXPECT_EQ(thrice.Show(Reader::Mu, page + 4).pixels, once.Show(Reader::Mu, page).pixels);

  ASSERT_TRUE(joined.Attribute("SaveDuplicateResources").SetValue(true));
  EXPECT_GT(CountDifferent(SavedFile(joined), "-I"), 2);
}

TEST(EqualResources, EqualLayersStayTwo) {
  const auto on_layer = [](int layer) {
    return SampleForm("0 0 9 9 re f", "/OC " + std::to_string(layer) + " 0 R");
  };
  // The objects are numbered from 10, so 12 and 13 are the layers. Their dictionaries are equal,
  // but 12 is off. Were they written as one, both squares would share a layer and the one on 13
  // could vanish.
  IqvDocument document =
      SamplePage{
          .content = "/A Do /B Do",
          .resources = "/XObject<</A 10 0 R/B 11 0 R>>",
          .catalog_keys = "/OCProperties<</OCGs[12 0 R 13 0 R]/D<</OFF[12 0 R]>>>>",
          .objects = {on_layer(12), on_layer(13), "<</Type/OCG/Name(L)>>", "<</Type/OCG/Name(L)>>"}}
          .Open();
  EXPECT_EQ(SavedFile(document).Show(Reader::Mu).ColorAt(80, 1920), 0);
}

TEST(SavedResources, AnOldFormThatWasLookedAtStillUsesThoseOfItsPage) {
  // The form brings no resources of its own and has to find its font in those of the page.
  IqvDocument document = SamplePage{.content = "/A Do",
                                    .resources = "/XObject<</A 10 0 R>>",
                                    .objects = {SampleForm(SampleText(10, 50, "(Old) Tj"))}}
                             .Open();
  const Picture before = SavedFile(document).Show(Reader::Mu);
  // Counting the objects makes the document look into the page, so this has to come after the
  // first save and before the second.
  ASSERT_EQ(document.GetPage(1).ObjectCount(), 1);
  EXPECT_TRUE(SavedFile(document).Show(Reader::Mu).pixels == before.pixels);
}

TEST(ArchivalSave, OfPartThreeNamesItsAttachments) {
  // own.txt, object 12, is already in /AF with a relationship; invoice.xml, object 10, is just in
  // the name tree and has none.
  IqvDocument document =
      SamplePage{
          .content = "",
          .catalog_keys = "/AF[12 0 R]/Names<</EmbeddedFiles<</Names[(invoice.xml)10 0 R]>>>>",
          .objects = {"<</Type/Filespec/F(invoice.xml)/EF<</F 11 0 R>>>>", MakeStream("<a/>"),
                      "<</Type/Filespec/F(own.txt)/AFRelationship/Source/EF<</F 11 0 R>>>>"}}
          .Open();
  ASSERT_TRUE(document.Attribute("PDFALevel").SetValue(3));
  IqvMemoryStream stream;
  ASSERT_TRUE(document.Save(stream, IqvFileSaveOption::qvFileSavePDFA));
  // mutool prints both names first, then both relationships, in the order of /AF: the entry that
  // was there stays first, and the added one gets /Unspecified.
  EXPECT_EQ(SavedFile(stream).Ask("mutool show -g {} 'Root/AF/*/F' 'Root/AF/*/AFRelationship'"),
            "(own.txt)\n(invoice.xml)\n/Source\n/Unspecified\n");
}

}  // namespace
