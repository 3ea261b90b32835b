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

constexpr unsigned seeds = 12;
constexpr int steps = 6;

// ---- What somebody sees of a document ----

std::string WithSingleBlanks(const std::string& text) {
  std::istringstream words(text);
  std::string joined;
  for (std::string word; words >> word;)
    joined += word + ' ';
  return joined;
}

std::vector<std::string> TextsOf(IqvDocument& document) {
  std::vector<std::string> texts;
  for (int page = 1; page <= document.PageCount(); ++page)
    texts.push_back(WithSingleBlanks(document.GetPageText(page)));
  return texts;
}

std::vector<std::size_t> PicturesOf(IqvDocument& document) {
  std::vector<std::size_t> pictures;
  for (int page = 1; page <= document.PageCount(); ++page) {
    std::ostringstream png;
    EXPECT_TRUE(document.DrawPage(page, png));
    pictures.push_back(std::hash<std::string>()(png.str()));
  }
  return pictures;
}

std::map<std::string, std::string> FieldsOf(IqvDocument& document) {
  std::map<std::string, std::string> fields;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects())
    fields[field.Name()] = field.Attribute("Value").Value().ToString();
  return fields;
}

IqvDocument Open(IqvMemoryStream& file) {
  file.SetPosition(0);
  IqvDocument document;
  EXPECT_TRUE(document.Open(file)) << document.OpenErrorText();
  return document;
}

// ---- Edits ----

class Edits {
 public:
  explicit Edits(unsigned seed) : random_(seed), trail("seed " + std::to_string(seed)) {
    document = seed % 3 == 0 ? MakePages(2) : OpenExample("form");
  }

  void Do() {
    const auto& [name, work] = edits_[Below(edits_.size())];
    trail += ", ";
    trail += name;
    work();
  }
  int Below(std::size_t count) { return static_cast<int>(random_() % count); }

 private:
  std::mt19937 random_;

 public:
  IqvDocument document;
  std::string trail;

 private:
  int AnyPage() { return 1 + Below(document.PageCount()); }
  // Does nothing on an empty page.
  void WithObject(const std::function<void(const IqvObject&)>& work) {
    const std::vector<IqvObject> objects = document.GetPage(AnyPage()).Objects();
    if (!objects.empty()) work(objects[Below(objects.size())]);
  }
  void AddFormula(IqvDocument& to, int page, const std::string& formula) {
    const IqvObject table = to.GetPage(page).CreateObject(qvObjectTypeTable);
    table.Attribute("Rows").SetValue(1);
    table.Attribute("Columns").SetValue(1);
    table.SetCoordinates({1000, 8000, 9000, 9000});
    to.ObjectByName(table.Name() + ".Cells[1,1]").Attribute("Value").SetValue(formula);
  }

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
         const IqvObject layer = document.Attribute("Layers").Value().ToObjects().back();
         for (const char* const state : {"CurrentViewState", "ViewState", "PrintState"})
           layer.Attribute(state).SetValue("OFF");
       }},
      {"annotation",
       [this] { WithObject([](auto& object) { object.SetAnnotation(!object.Annotation()); }); }},
      {"state", [this] {
         document.SetReportState(Below(2) ? IqvReportState::qvReportStateDesign
                                          : IqvReportState::qvReportStateRun);
       }}};
};

// ---- Roads ----

void SavePageByPage(IqvDocument& document, const std::shared_ptr<IqvMemoryStream>& file) {
  EXPECT_TRUE(document.StartSave(file));
  for (int page = 1; page <= document.PageCount(); ++page)
    EXPECT_TRUE(document.SavePageNumber(page));
  EXPECT_TRUE(document.EndSave()) << document.SaveErrorText();
}

void Print(IqvDocument& document, const TemporaryFolder& folder) {
  document.SetPrintFileName(folder / "printed.pdf");
  EXPECT_TRUE(document.Print()) << document.PrintErrorText();
}

// Each road has what a document in use shows, whatever state this one is in.
void CompareRoads(IqvDocument& document) {
  IqvMemoryStream file;
  ASSERT_TRUE(document.Save(file)) << document.SaveErrorText();
  const auto by_page = std::make_shared<IqvMemoryStream>();
  SavePageByPage(document, by_page);
  const TemporaryFolder folder;
  Print(document, folder);

  const IqvReportState state = document.ReportState();
  document.SetReportState(IqvReportState::qvReportStateRun);
  const std::vector<std::string> texts = TextsOf(document);
  const auto fields = FieldsOf(document);
  IqvDocument saved = Open(file);
  EXPECT_EQ(TextsOf(saved), texts);
  EXPECT_EQ(FieldsOf(saved), fields);
  EXPECT_EQ(PicturesOf(saved), PicturesOf(document));
  IqvDocument saved_by_page = Open(*by_page);
  EXPECT_EQ(TextsOf(saved_by_page), texts) << "page by page";
  EXPECT_EQ(FieldsOf(saved_by_page), fields) << "page by page";
  IqvDocument printed;
  ASSERT_TRUE(printed.Open(folder / "printed.pdf"));
  EXPECT_EQ(TextsOf(printed), texts) << "printed";
  document.SetReportState(state);
}

void TakeRoad(IqvDocument& document, int number, std::string& trail) {
  const TemporaryFolder folder;
  const std::pair<const char*, std::function<bool()>> roads[] = {
      {"page by page",
       [&] {
         SavePageByPage(document, std::make_shared<IqvMemoryStream>());
         return true;
       }},
      {"print",
       [&] {
         Print(document, folder);
         return true;
       }},
      {"RTF", [&] { return document.ExportToRTF(folder / "out.rtf"); }},
      {"DOCX", [&] { return document.ExportToDOCX(folder / "out.docx"); }}};
  const auto& [name, road] = roads[number % std::size(roads)];
  trail += std::string(", then ") + name;
  EXPECT_TRUE(road());
}

TEST(HandingOver, EachRoadHasWhatIsShownAndLeavesNoTrace) {
  for (unsigned seed = 1; seed <= seeds && !testing::Test::HasFailure(); ++seed) {
    Edits edits(seed);
    for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
      edits.Do();
      SCOPED_TRACE(edits.trail);
      CompareRoads(edits.document);
    }
    const SavedFile before(edits.document);
    TakeRoad(edits.document, edits.Below(100), edits.trail);
    const SavedFile after(edits.document);
    SCOPED_TRACE(edits.trail);
    EXPECT_THAT(ComparePDF({before.Path()}, {after.Path()}), testing::IsEmpty());
  }
}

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
         IqvDocument joined = MakePages(1);
         EXPECT_TRUE(joined.Append(document));
         return joined.GetPageText(2);
       }}};
  for (const auto& [name, road] : roads) {
    ShownDocument shown(OpenExample("form"));
    const IqvRectangle place = shown.document.ObjectByName("pieces").Coordinates();
    shown.Click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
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
  const Picture in_use = SavedFile(document).Show(Reader::Mu);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  EXPECT_EQ(SavedFile(document).Show(Reader::Mu).Difference(in_use), IqvRectangle());
  EXPECT_EQ(document.ReportState(), IqvReportState::qvReportStateDesign);
}

// A network that fails so many reads from now on.
class FailingStream : public IqvMemoryStream {
 public:
  using IqvMemoryStream::IqvMemoryStream;
  std::optional<std::size_t> Read(std::span<std::uint8_t> buffer) override {
    if (failures > 0 && failures--) throw std::runtime_error("no network");
    return IqvMemoryStream::Read(buffer);
  }
  int failures = 0;
};

// Its only words stand so far from both ends that nothing has read them when it opens.
std::string MakeLongFile() {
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
  stream->failures = 1;
  EXPECT_EQ(document.GetPageText(1), "The end\n");
  EXPECT_EQ(stream->failures, 0);
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("The end"));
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
  for (const auto& road : roads) {
    IqvDocument document;
    WriteFileBytes(folder / "source", MakeLongFile());
    ASSERT_TRUE(document.Open(folder / "source"));
    std::filesystem::resize_file(folder / "source", 2000);
    EXPECT_FALSE(road(document)) << &road - roads;
    EXPECT_THAT(document.ExportErrorText() + document.PrintErrorText(),
                HasSubstr("cannot be read any more"));
    std::filesystem::remove(folder / "source");
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path())) << &road - roads;
  }
}

}  // namespace
