// What is shown is what is handed over. Random edits through the host API; after each, the saved
// file shows what the document shows, and so do the other roads. At the end of a sequence, no road
// has left a trace in the document. Who looks for faults raises the number of seeds.
#include <algorithm>
#include <functional>
#include <map>
#include <random>
#include <sstream>

#include "tests/managed/view/shown_document.h"
#include "tests/support/compare_pdf.h"

namespace {

// FOLVANE_SEEDS=100-199 looks at others than these.
constexpr unsigned first_seed = 1, last_seed = 8;
// Edits per seed. As each is followed by a full comparison, the eight usual seeds make 40 of them.
constexpr int steps = 5;

// ---- What somebody sees of a document ----

std::string WithSingleBlanks(const std::string& text) {
  // Splitting at white space and joining with one blank makes line breaks and indents count as
  // equal. The blank after the last word does no harm, since both sides of a comparison get it.
  std::istringstream words(text);
  std::string joined;
  for (std::string word; words >> word;)
    joined += word + ' ';
  return joined;
}

// One entry for each page, so a missing or additional page makes the lists differ too.
std::vector<std::string> TextsOf(IqvDocument& document) {
  std::vector<std::string> texts;
  for (int page = 1; page <= document.PageCount(); ++page)
    texts.push_back(WithSingleBlanks(document.GetPageText(page)));
  return texts;
}

using Pixels = std::vector<std::uint32_t>;

// Drawing works on the current page, so each page is made current in turn and the former one is
// set again at the end. Otherwise looking would change the document that is being tested.
std::vector<Pixels> PicturesOf(IqvDocument& document) {
  constexpr int width = 620, height = 850, actual_size = 100;
  const int current = document.CurrentPageNumber();
  std::vector<Pixels> pictures;
  for (int page = 1; page <= document.PageCount(); ++page) {
    Pixels& pixels = pictures.emplace_back(width * height, 0xFFFFFFFF);
    document.SetCurrentPageNumber(page);
    document.DrawCurrentPageEx({pixels, width}, actual_size);
  }
  document.SetCurrentPageNumber(current);
  return pictures;
}

// Files round the places of annotations, which moves the edges of some letters.
bool LooksLike(const Pixels& shown, const Pixels& saved) {
  // Up to 20 of the 527,000 pixels may differ by more than 8 in their green byte. For 0xFF12A034,
  // the shift and the mask give 0xA0. Both pictures must have the same size, as those of
  // PicturesOf do.
  constexpr int rounding = 20;
  int different = 0;
  for (std::size_t i = 0; i < shown.size(); ++i) {
    const int green = static_cast<int>(shown[i] >> 8 & 0xFF);
    different += std::abs(green - static_cast<int>(saved[i] >> 8 & 0xFF)) > 8;
  }
  return different <= rounding;
}

// Keyed by name, so the order of the fields doesn't matter. Of several fields with one name, the
// last value counts.
std::map<std::string, std::string> FieldsOf(IqvDocument& document) {
  std::map<std::string, std::string> fields;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects())
    fields[field.Name()] = field.Attribute("Value").Value().ToString();
  return fields;
}

// Each title with the page to which it leads.
void AddPlacesBelow(IqvDocument& document, const IqvBookmark& parent,
                    std::vector<std::string>& places) {
  // Each bookmark comes before its children, so the list shows the order and, by its sequence,
  // much of the nesting.
  for (int i = 0; i < parent.Count(); ++i) {
    const IqvBookmark bookmark = parent.GetChild(i);
    // Reaching a bookmark changes the current page, which is read right afterwards. One called
    // "b7" that leads to page 2 gives "b7 2", and one that leads nowhere gives "b7 0".
    const bool leads = bookmark.ReachBookmark();
    places.push_back(bookmark.Title() + ' ' +
                     std::to_string(leads ? document.CurrentPageNumber() : 0));
    AddPlacesBelow(document, bookmark, places);
  }
}

// Following the bookmarks turns the pages, so the current page is kept and set again.
std::vector<std::string> PlacesOf(IqvDocument& document) {
  std::vector<std::string> places;
  const int current = document.CurrentPageNumber();
  AddPlacesBelow(document, document.RootBookmark(), places);
  document.SetCurrentPageNumber(current);
  return places;
}

// The stream stands at its end after writing and has to be rewound. A failure is reported, but the
// document is returned all the same.
IqvDocument Open(IqvMemoryStream& file) {
  file.SetPosition(0);
  IqvDocument document;
  EXPECT_TRUE(document.Open(file)) << document.OpenErrorText();
  return document;
}

// ---- Edits ----

class Edits {
 public:
  // Everything random comes from this one generator, so a seed repeats its whole sequence. Seeds
  // divisible by 3, here 3 and 6, start with two empty pages, the others with the example form.
  explicit Edits(unsigned seed) : random_(seed), trail("seed " + std::to_string(seed)) {
    document = seed % 3 == 0 ? MakePages(2) : OpenExample("form");
  }

  void Do() {
    const auto& [name, work] = edits_[Below(edits_.size())];
    // The name is noted before the work is done, so that a failure inside the edit is already
    // reported with it.
    trail += ", ";
    trail += name;
    work();
  }
  // Gives 0 to count - 1, and count must not be 0. Each call moves the generator on, so one more
  // call anywhere changes what later steps of a seed do.
  int Below(std::size_t count) { return static_cast<int>(random_() % count); }

 private:
  std::mt19937 random_;

 public:
  IqvDocument document;
  std::string trail;
  // Set to false once an edit may have made paper and screen differ. It stays so for the rest of
  // the sequence, and CompareRoads then leaves out the text of the print.
  bool shows_all = true;  // on paper and on the screen

 private:
  int AnyPage() { return 1 + Below(document.PageCount()); }
  // Does nothing on an empty page.
  void WithObject(const std::function<void(const IqvObject&)>& work) {
    // One page is chosen first and then an object on it, so that the choice never runs over an
    // empty list.
    const std::vector<IqvObject> objects = document.GetPage(AnyPage()).Objects();
    if (!objects.empty()) work(objects[Below(objects.size())]);
  }
  // Not every object has it.
  static void Set(const IqvObject& object, const char* name, const IqvValue& value) {
    if (const IqvAttribute attribute = object.Attribute(name)) attribute.SetValue(value);
  }
  // The cell is found by a name made from the table's, such as ".Cells[1,1]" behind it, after rows
  // and columns have been set.
  void AddFormula(IqvDocument& to, int page, const std::string& formula) {
    const IqvObject table = to.GetPage(page).CreateObject(qvObjectTypeTable);
    table.Attribute("Rows").SetValue(1);
    table.Attribute("Columns").SetValue(1);
    table.SetCoordinates({1000, 8000, 9000, 9000});
    to.ObjectByName(table.Name() + ".Cells[1,1]").Attribute("Value").SetValue(formula);
  }

  // The functions hold this object's address, so a copy of it would go on editing the first one's
  // document. The position in the list decides which edit a number stands for, so inserting one
  // changes the sequences of all seeds.
  const std::vector<std::pair<std::string_view, std::function<void()>>> edits_{
      {"value",
       [this] {
         const auto fields = document.Attribute("FormFields").Value().ToObjects();
         if (fields.empty()) return;
         const IqvObject& field = fields[Below(fields.size())];
         field.Attribute("Value").SetValue(std::to_string(Below(90)));
       }},
      {"text",
       [this] {
         // Left is 1000 to 5999 and the top 5000 to 9999. With the bottom at 11000, the box is at
         // least 1001 high.
         const int left = 1000 + Below(5000);
         AddText(document.GetPage(AnyPage()), "w" + std::to_string(Below(999)),
                 {left, 5000 + Below(5000), left + 3000, 11000});
       }},
      {"move",
       [this] {
         WithObject([&](auto& object) { object.Attribute("Left").SetValue(1000 + Below(3000)); });
       }},
      {"delete", [this] { WithObject([](auto& object) { object.Delete(); }); }},
      {"formula",
       [this] {
         AddFormula(document, AnyPage(), Below(2) ? "=Document.PageCount" : "=pieces.Value");
       }},
      {"duplicate", [this] { document.DuplicatePage(AnyPage()); }},
      {"add page", [this] { document.AddPage(AnyPage()); }},
      {"delete page", [this] { document.DeletePage(AnyPage()); }},
      {"move page", [this] { document.MovePages(1, 1, AnyPage()); }},
      {"turn page",
       [this] { document.RotatePage(AnyPage(), IqvRotatePageOption::qvRotatePageFull); }},
      {"undo", [this] { document.Undo(); }},
      {"layer",
       [this] {
         const std::string id = document.AddLayer("L");
         WithObject([&](auto& object) { object.Attribute("LayerID").SetValue(id); });
         // The layer just added is expected at the end of the list. All three states are switched
         // off together, so screen and paper still agree and shows_all can stay true.
         const IqvObject layer = document.Attribute("Layers").Value().ToObjects().back();
         for (const char* const state : {"CurrentViewState", "ViewState", "PrintState"})
           layer.Attribute(state).SetValue("OFF");
       }},
      {"hatch",
       [this] {
         const int left = 1000 + Below(5000);
         const IqvObject box =
             AddBox(document.GetPage(AnyPage()), {left, 9000, left + 2000, 10000}, Below(0xFFFFFF));
         box.Attribute("FillStyle").SetValue(2);
         box.Attribute("HatchStyle").SetValue(Below(6));
         box.Attribute("Opacity").SetValue(30 + Below(70));
       }},
      {"visible",
       [this] {
         // The two attributes are set independently, so an object can end up on only one of screen
         // and paper.
         shows_all = false;
         WithObject([&](auto& object) {
           Set(object, "Visible", Below(2));
           Set(object, "Hidden", Below(2));
         });
       }},
      {"bookmark",
       [this] {
         const IqvBookmark root = document.RootBookmark();
         // A new bookmark goes to the top or below the first one there, which builds deeper trees
         // over time. Without bookmarks, the first child is not asked for.
         const IqvBookmark parent = root.Count() && Below(2) ? root.GetChild(0) : root;
         parent.InsertChild(0, "b" + std::to_string(Below(99)),
                            "Pages[" + std::to_string(AnyPage()) + "]");
       }},
      {"link",
       [this] {
         const std::string target =
             Below(2) ? "http://a.b" : "Pages[" + std::to_string(AnyPage()) + "]";
         WithObject([&](auto& object) { Set(object, "HyperLink", target); });
       }},
      {"passwords", [this] { document.Encrypt256(Below(2) ? "owner" : "", ""); }},
      {"append", [this] { EXPECT_TRUE(document.Append(OpenExample("form"))); }},
      {"annotation",
       [this] { WithObject([](auto& object) { object.SetAnnotation(!object.Annotation()); }); }},
      {"state", [this] {
         document.SetReportState(Below(2) ? IqvReportState::qvReportStateDesign
                                          : IqvReportState::qvReportStateRun);
       }}};
};

// ---- Roads ----

void SavePageByPage(IqvDocument& document, const std::shared_ptr<IqvMemoryStream>& file) {
  // The order is fixed: start, each page by its number, end. The file is complete only after
  // EndSave.
  EXPECT_TRUE(document.StartSave(file));
  for (int page = 1; page <= document.PageCount(); ++page)
    EXPECT_TRUE(document.SavePageNumber(page));
  EXPECT_TRUE(document.EndSave()) << document.SaveErrorText();
}

// The print goes into a file in the folder, so the folder must live until that file has been read.
void Print(IqvDocument& document, const TemporaryFolder& folder) {
  document.SetPrintFileName(folder / "printed.pdf");
  EXPECT_TRUE(document.Print()) << document.PrintErrorText();
}

// Each road has what a document in use shows, whatever state this one is in.
void CompareRoads(IqvDocument& document, bool is_printed_as_shown) {
  // All three files are written before anything is read, in whatever state the edits left the
  // document.
  IqvMemoryStream file;
  ASSERT_TRUE(document.Save(file)) << document.SaveErrorText();
  const auto by_page = std::make_shared<IqvMemoryStream>();
  SavePageByPage(document, by_page);
  const TemporaryFolder folder;
  Print(document, folder);

  const IqvReportState state = document.ReportState();
  // From here on, the document is read as in use, because that is what its files must show. Its
  // former state is set again at the end, so that the next edit goes on from it.
  document.SetReportState(IqvReportState::qvReportStateRun);
  const std::vector<std::string> texts = TextsOf(document);
  const auto fields = FieldsOf(document);
  const std::vector<std::string> places = PlacesOf(document);
  IqvDocument saved = Open(file);
  EXPECT_EQ(TextsOf(saved), texts);
  EXPECT_EQ(FieldsOf(saved), fields);
  EXPECT_EQ(PlacesOf(saved), places);
  // Also fails if the numbers of pages differ. Only the usual save is compared by pixels; the
  // other roads are compared by their texts and, page by page, also by fields and bookmarks.
  EXPECT_TRUE(std::ranges::equal(PicturesOf(document), PicturesOf(saved), LooksLike));
  IqvDocument saved_by_page = Open(*by_page);
  EXPECT_EQ(TextsOf(saved_by_page), texts) << "page by page";
  EXPECT_EQ(FieldsOf(saved_by_page), fields) << "page by page";
  EXPECT_EQ(PlacesOf(saved_by_page), places) << "page by page";
  IqvDocument printed;
  ASSERT_TRUE(printed.Open(folder / "printed.pdf"));
  // Objects may be meant for the screen or for paper alone, and then a different text in the print
  // is right.
  if (is_printed_as_shown) {
    EXPECT_EQ(TextsOf(printed), texts) << "printed";
  }
  document.SetReportState(state);
}

// A standard that the document can't keep may refuse its copy, but not leave anything behind.
void CopyAs(IqvDocument& document, IqvFileSaveOption standard) {
  const IqvAttribute option = document.Attribute("FileSaveOption");
  // The option is kept and set again, so that the standard of this copy can't carry over into the
  // next save. Whether the save succeeded is not asked.
  const IqvValue usual = option.Value();
  IqvMemoryStream file;
  document.Save(file, standard);
  option.SetValue(usual);
}

void TakeRoad(IqvDocument& document, int number, std::string& trail) {
  using enum IqvFileSaveOption;
  const TemporaryFolder folder;
  const std::pair<const char*, std::function<void()>> roads[] = {
      {"PDF/A", [&] { CopyAs(document, qvFileSavePDFA); }},
      {"PDF 1.4", [&] { CopyAs(document, qvFileSavePDF14); }},
      {"PDF/UA", [&] { CopyAs(document, qvFileSavePDFUA); }},
      {"design", [&] { CopyAs(document, qvFileSaveAll); }},
      {"page by page", [&] { SavePageByPage(document, std::make_shared<IqvMemoryStream>()); }},
      {"print", [&] { Print(document, folder); }},
      {"RTF", [&] { EXPECT_TRUE(document.ExportToRTF(folder / "out.rtf")); }},
      {"DOCX", [&] { EXPECT_TRUE(document.ExportToDOCX(folder / "out.docx")); }}};
  // The remainder picks one of eight roads: 42 gives 2, which is PDF/UA. From numbers 0 to 99, the
  // first four roads come up 13 times each and the others 12 times.
  const auto& [name, road] = roads[number % std::size(roads)];
  trail += std::string(", then ") + name;
  road();
}

TEST(HandingOver, EachRoadHasWhatIsShownAndLeavesNoTrace) {
  unsigned seed = first_seed, last = last_seed;
  // Both numbers are needed to choose a range. A single "5" would change the first seed and leave
  // the last at 8.
  if (const char* const others = std::getenv("FOLVANE_SEEDS"))
    std::sscanf(others, "%u-%u", &seed, &last);
  // Stops at the first failure, so that the trail reported last is the one that leads to it.
  for (; seed <= last && !testing::Test::HasFailure(); ++seed) {
    Edits edits(seed);
    for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
      edits.Do();
      SCOPED_TRACE(edits.trail);
      CompareRoads(edits.document, edits.shows_all);
    }
    // The document is saved before and after the road and the two files are compared. Whatever the
    // road changed in the document shows up as a difference.
    const SavedFile before(edits.document);
    TakeRoad(edits.document, edits.Below(100), edits.trail);
    const SavedFile after(edits.document);
    SCOPED_TRACE(edits.trail);
    EXPECT_THAT(ComparePDF({before.Path()}, {after.Path()}), testing::IsEmpty());
  }
}

// The field is still being edited when the road is taken, so each road has to take over the typed
// text by itself. Every road gets its own document, as it may end the typing.
TEST(HandingOver, WhatIsBeingTypedIsOnEachRoad) {
  const TemporaryFolder folder;
  const auto text_of = [&](const char* name) {
    IqvDocument file;
    EXPECT_TRUE(file.Open(folder / name));
    return file.GetPageText(file.PageCount());
  };
  const std::pair<const char*, std::function<std::string(IqvDocument&)>> roads[] = {
      {"print",
       [&](IqvDocument& document) {
         Print(document, folder);
         return text_of("printed.pdf");
       }},
      {"export",
       [&](IqvDocument& document) {
         EXPECT_TRUE(
             document.ExportToRTF(folder / "out.txt", IqvRtfExportOption::qvRtfExportOptionText));
         return ReadFileText(folder / "out.txt");
       }},
      {"page by page",
       [&](IqvDocument& document) {
         const auto file = std::make_shared<IqvMemoryStream>();
         SavePageByPage(document, file);
         return Open(*file).GetPageText(1);
       }},
      {"append", [&](IqvDocument& document) {
         // The empty page is the first, so what was appended is read from page 2.
         IqvDocument joined = MakePages(1);
         EXPECT_TRUE(joined.Append(document));
         return joined.GetPageText(2);
       }}};
  for (const auto& [name, road] : roads) {
    ShownDocument shown(OpenExample("form"));
    const IqvRectangle place = shown.document.ObjectByName("pieces").Coordinates();
    shown.Click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    // End puts the cursor behind the present value. As "37" is expected, that value has to end
    // with 3.
    shown.Press(IqvKey::End);
    shown.SendText("7");
    EXPECT_THAT(road(shown.document), HasSubstr("37")) << name;
  }
}

TEST(HandingOver, LooksOfDesignersStayOnTheirScreen) {
  IqvDocument document = MakePages(1);
  const IqvObject line = document.GetPage(1).CreateObject(qvObjectTypeLine);
  line.SetCoordinates({1000, 4000, 5000, 4000});
  ASSERT_TRUE(line.Attribute("PrintWhen").SetValue(1));
  // The file and the drawing of the document in use are the measure. In design, with everything
  // selected, both must come out the same, and saving must not end the design state.
  const Picture in_use = SavedFile(document).Show(Reader::Mu);
  const std::string drawn = PngOf(document);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  document.SelectAllObjects(true);
  EXPECT_TRUE(PngOf(document) == drawn);
  EXPECT_EQ(SavedFile(document).Show(Reader::Mu).Difference(in_use), IqvRectangle());
  EXPECT_EQ(document.ReportState(), IqvReportState::qvReportStateDesign);
}

// A network that fails so many reads from now on.
class FailingStream : public IqvMemoryStream {
 public:
  using IqvMemoryStream::IqvMemoryStream;
  std::optional<std::size_t> Read(std::span<std::uint8_t> buffer) override {
    // Each refused read uses up one failure, so the number left tells how many reads were tried.
    if (failures > 0 && failures--) return std::nullopt;
    if (position_ == lost_place) return std::nullopt;
    // A read that starts before the lost place ends there, so the lost bytes don't come along with
    // earlier ones. With the place at 100 and the position at 60, a buffer of 64 gets 40 bytes.
    // The default, npos, shortens nothing.
    if (position_ < lost_place)
      buffer = buffer.first(std::min(buffer.size(), lost_place - position_));
    return IqvMemoryStream::Read(buffer);
  }
  int failures = 0;
  std::size_t lost_place = std::string::npos;  // can't be read at all
};

// Its only words stand so far from both ends that nothing has read them when it opens.
std::string MakeLongFile() {
  // The blanks stand as objects 4 and 6 on both sides of the content, object 5. The page and its
  // font are near the two ends.
  const std::string far(200'000, ' ');
  return MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
                  "<</Type/Pages/Count 1/MediaBox[0 0 300 300]/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font<</F 7 0 R>>>>>>",
                  '(' + far + ')', MakeStream("BT /F 12 Tf 50 50 Td (The end) Tj ET"),
                  '(' + far + ')', "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"});
}

TEST(HandingOver, OneFailedReadIsNoFailure) {
  const std::string bytes = MakeLongFile();
  const auto stream =
      std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  IqvDocument document;
  ASSERT_TRUE(document.OpenEx(stream));
  // Set after opening, so that it hits the read of the page's content. The counter at 0 further
  // down proves that this read did fail once and was repeated.
  stream->failures = 1;
  EXPECT_EQ(document.GetPageText(1), "The end\n");
  EXPECT_EQ(stream->failures, 0);
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("The end"));
}

TEST(HandingOver, WhatANetworkFailedToGiveIsReadAnewOnceItWorks) {
  const std::string bytes = MakeLongFile();
  const auto stream =
      std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  IqvDocument document;
  ASSERT_TRUE(document.OpenEx(stream));
  // Enough to outlast repeated tries, so the page appears empty for now.
  stream->failures = 1000;
  EXPECT_EQ(document.GetPageText(1), "");
  EXPECT_TRUE(document.GetPage(1).Objects().empty());
  IqvMemoryStream file;
  // Saving must refuse here, since the file would otherwise have an empty page in place of the
  // words.
  EXPECT_FALSE(document.Save(file));
  stream->failures = 0;
  AddText(document.GetPage(1), "More", {100, 100, 3000, 600});
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("The end More"));
  // The file's text and the added one, each once: reading anew must not double what is there.
  EXPECT_EQ(document.GetPage(1).Objects().size(), 2u);
}

TEST(HandingOver, APageThatANetworkFailedToGiveIsWholeOnceItWorks) {
  const std::string far(200'000, ' ');
  const std::string page =
      "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Resources<</Font<</F 7 0 R>>>>>>";
  // Page 1 is object 8, near the end, and page 2 is object 4, between the two stretches of blanks.
  // Both share content 6 and font 7.
  const std::string bytes =
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
               "<</Type/Pages/Count 2/MediaBox[0 0 300 300]/Kids[8 0 R 4 0 R]>>", '(' + far + ')',
               page, '(' + far + ')', MakeStream("BT /F 12 Tf 50 50 Td (The end) Tj ET"),
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", page});
  const auto stream =
      std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  IqvDocument document;
  ASSERT_TRUE(document.OpenEx(stream));
  // Reading page 1 fetches the shared content and font, so that afterwards object 4 itself is what
  // page 2 lacks.
  EXPECT_EQ(document.GetPageText(1), "The end\n");
  stream->failures = 1000;
  EXPECT_TRUE(document.GetPage(2).Objects().empty());
  stream->failures = 0;
  EXPECT_EQ(document.GetPage(2).Objects().size(), 1u);
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("The end", "The end"));
}

// Each of its objects stands in a block of its own.
std::string MakeBlocks() {
  std::vector<std::string> objects{
      "<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/OCProperties<</OCGs[7 0 R]/D 8 0 R>>"
      "/AcroForm 9 0 R>>",
      "<</Type/Pages/Count 1/MediaBox[0 0 300 300]/Kids[3 0 R]>>",
      "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots 12 0 R/Resources<</Font<</F 13 0 R>>"
      "/Properties<</L 7 0 R>>>>>>",
      MakeStream("/OC /L BDC BT /F 12 Tf 50 50 Td (12,00) Tj ET EMC"),
      "<</Type/Outlines/First 6 0 R/Last 6 0 R/Count 1>>",
      "<</Title(One)/Parent 5 0 R/Dest[3 0 R/Fit]>>",
      "<</Type/OCG/Name(Price)>>",
      "<</OFF[7 0 R]/Order[7 0 R]>>",
      "<</Fields[10 0 R 11 0 R]/DA(/F 10 Tf 0 g)/DR<</Font<</F 13 0 R>>>>>>",
      "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/V(Ada)/Rect[30 100 200 120]>>",
      "<</Type/Annot/Subtype/Widget/FT/Tx/T(town)/V(Bern)/Rect[30 60 200 80]>>",
      "[10 0 R 11 0 R]",
      "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
      "<</Title(Prices)/Author(Ada)>>",
      "null"};
  // More than 8192 bytes of comment behind each object keep the next one away from it. The "null"
  // at the end does the same for the title and author in object 14, which would otherwise be the
  // last object.
  for (std::string& object : objects)
    object += "\n%" + std::string(8192, '-');
  return MakePDF(objects, "/Info 14 0 R");
}

// The results are dropped. What matters is that picture, title, bookmarks and objects have each
// been read once, with whatever part was missing.
void LookAtAll(IqvDocument& document) {
  PngOf(document);
  document.Title();
  PlacesOf(document);
  document.GetPage(1).Objects();
}

TEST(HandingOver, WhatWasLookedAtWithoutAPartIsSavedWhole) {
  const std::string bytes = MakeBlocks();
  const auto save = [&](int lost, const std::filesystem::path& file) {
    const auto stream =
        std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
    IqvDocument document;
    EXPECT_TRUE(document.OpenEx(stream));
    // The line break in front keeps "3 0 obj" from being found inside "13 0 obj". One more byte
    // leads to the object's first digit. This comes after opening, which needs the file whole.
    if (lost) stream->lost_place = bytes.find('\n' + std::to_string(lost) + " 0 obj") + 1;
    // What was missing here must not be remembered as absent: when the file can be read again, the
    // save has to fetch it.
    LookAtAll(document);
    stream->lost_place = std::string::npos;
    document.RootBookmark().InsertChild(1, "Two");
    EXPECT_TRUE(document.Save(file)) << lost;
  };
  const TemporaryFolder folder;
  // The same steps with nothing lost give the file that all others must equal.
  save(0, folder / "good.pdf");
  for (int lost = 3; lost <= 14; ++lost) {
    save(lost, folder / "saved.pdf");
    EXPECT_THAT(ComparePDF({folder / "good.pdf"}, {folder / "saved.pdf"}), testing::IsEmpty())
        << lost;
  }
}

// Unlike looking, a change made while a part is missing is built on incomplete data. Saving it
// could replace what the file really has, so it must be refused even after the stream works again.
TEST(HandingOver, WhatWasChangedWithoutAPartIsNotSaved) {
  const std::string bytes = MakeBlocks();
  // Each number is an object that the change has to read: the outlines and their one entry, the
  // layers' settings, a field, the other field, and the document's title and author.
  const std::pair<int, std::function<void(IqvDocument&)>> changes[] = {
      {5, [](IqvDocument& d) { d.RootBookmark().InsertChild(1, "Two"); }},
      {6, [](IqvDocument& d) { d.RootBookmark().InsertChild(1, "Two"); }},
      {8, [](IqvDocument& d) { d.AddLayer("Notes"); }},
      {9, [](IqvDocument& d) { d.ObjectByName("name").Attribute("Value").SetValue("Eve"); }},
      {11, [](IqvDocument& d) { d.Attribute("FormFields").Value(); }},  // mends the form
      {14, [](IqvDocument& d) {
         PngOf(d);  // what was read last is still at hand
         d.Attribute("Title").SetValue("Spring");
       }}};
  for (const auto& [lost, change] : changes) {
    const auto stream =
        std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
    IqvDocument document;
    ASSERT_TRUE(document.OpenEx(stream));
    stream->lost_place = bytes.find('\n' + std::to_string(lost) + " 0 obj") + 1;
    change(document);
    stream->lost_place = std::string::npos;
    IqvMemoryStream file;
    EXPECT_FALSE(document.Save(file)) << lost;
    EXPECT_THAT(document.SaveErrorText(), HasSubstr("could not be read")) << lost;
    // Opening the same stream again drops the change, and with it the reason to refuse.
    stream->SetPosition(0);
    ASSERT_TRUE(document.OpenEx(stream));
    EXPECT_TRUE(document.Save(file)) << lost;
  }
}

bool CopyIntoAnother(IqvDocument& document) {
  IqvDocument other = MakePages(1);
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  // all_of is true for an empty list, so a page whose objects could not be read has to be ruled
  // out first.
  return !objects.empty() && std::ranges::all_of(objects, [&](const IqvObject& object) {
    return other.CreateObjectCopy(object, "", 1).IsAlive();
  });
}

TEST(HandingOver, WhatLacksAPartOfItsFileIsPutIntoNoDocument) {
  const std::string far = '(' + std::string(70'000, ' ') + ')';
  // Blanks stand between the parts, so that each can be lost alone. The page leads to resources 6,
  // from there to font 8 with its widths 10, and to image 12 with its palette 14.
  const std::string bytes = MakePDF(
      {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/MediaBox[0 0 300 300]/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources 6 0 R>>",
       MakeStream("q 99 0 0 99 9 99 cm /Im Do Q BT /F 40 Tf 50 50 Td (End) Tj ET"), far,
       "<</Font<</F 8 0 R>>/XObject<</Im 12 0 R>>>>", far,
       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 69/Widths 10 0 R>>", far, "[900]",
       far,
       MakeStream("\x01",
                  "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                  "/ColorSpace[/Indexed/DeviceRGB 1 14 0 R]"),
       far, MakeStream("\x01\x02\x03\xFF\x80\x40")});
  const auto open = [&](IqvDocument& document) {
    auto stream =
        std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
    EXPECT_TRUE(document.OpenEx(stream));
    return stream;
  };
  IqvDocument good;
  open(good);
  // With nothing lost, copying and flattening must work, or the refusals below would prove
  // nothing.
  EXPECT_TRUE(CopyIntoAnother(good));
  EXPECT_TRUE(good.FlattenPageContents(1, 72));
  for (const char* const part : {"6 0 obj", "8 0 obj", "10 0 obj", "12 0 obj", "14 0 obj"}) {
    IqvDocument document;
    const auto stream = open(document);
    // One byte further than in the tests above: the first digit of the object's number can still
    // be read, and reading breaks off right behind it.
    stream->lost_place = bytes.find(std::string("\n") + part) + 2;
    // Drawing comes first, so that the gap has already been met when the objects are copied.
    PngOf(document);
    EXPECT_FALSE(CopyIntoAnother(document)) << part;
    EXPECT_FALSE(document.FlattenPageContents(1, 72)) << part;
    stream->lost_place = std::string::npos;
    // Hosts that didn't ask whether the page was flattened hear of it here.
    IqvMemoryStream file;
    EXPECT_FALSE(document.Save(file)) << part;
    // Flattening again, now with all parts, makes good the failed attempt. Saving then works, and
    // the picture equals that of the document that lost nothing.
    EXPECT_TRUE(document.FlattenPageContents(1, 72)) << part;
    EXPECT_TRUE(document.Save(file)) << part;
    EXPECT_TRUE(PngOf(document) == PngOf(good)) << part;
  }
}

TEST(HandingOver, AFileThatCannotBeReadAnyMoreFailsEachRoadAndLeavesNoFile) {
  const TemporaryFolder folder;
  const std::function<bool(IqvDocument&)> roads[] = {
      [&](IqvDocument& d) { return d.ExportToRTF(folder / "out.rtf"); },
      [&](IqvDocument& d) { return d.ExportToDOCX(folder / "out.docx"); },
      [&](IqvDocument& d) { return d.ExportToXPS(folder / "out.xps"); },
      [&](IqvDocument& d) { return d.ExportToHTML5(folder / "out.html"); },
      [&](IqvDocument& d) { return d.ExportToTiff(folder / "out.tif", 50, 0); },
      [&](IqvDocument& d) {
        d.SetPrintFileName(folder / "out.pdf");
        return d.Print();
      }};
  const std::string bytes = MakeLongFile();
  // Each road gets a newly opened document that fails from then on, so nothing read by an earlier
  // road can help it.
  for (const auto& road : roads) {
    const auto stream =
        std::make_shared<FailingStream>(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
    IqvDocument document;
    ASSERT_TRUE(document.OpenEx(stream));
    stream->failures = 1000;
    EXPECT_FALSE(road(document)) << &road - roads;
    // Exports and prints report their errors in different places, so both texts are searched
    // together.
    EXPECT_THAT(document.ExportErrorText() + document.PrintErrorText(),
                HasSubstr("cannot be read any more"));
    // The roads share this folder, and it must be empty after each of them, so a half-written file
    // is found right after the road that left it.
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path())) << &road - roads;
  }
}

}  // namespace
