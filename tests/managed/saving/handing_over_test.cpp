// What is shown is what is handed over. Random edits through the host API; after each, the saved
// file shows what the document shows, and so do the other roads. At the end of a sequence, no road
// has left a trace in the document. Who looks for faults raises the number of seeds.
#include <algorithm>
#include <functional>
#include <map>
#include <random>
#include <sstream>

#include "tests/managed/host.h"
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

}  // namespace
