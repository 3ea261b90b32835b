// Steps that are right each by itself, one after the other: saves between a change and its undo,
// copies of what was flattened, forms that were joined.
#include <algorithm>
#include <climits>
#include <functional>
#include <random>
#include "tests/managed/sample_page.h"

namespace {

TEST(Interplay, UndoAfterASaveShowsAFormWhosePicturesReadersHadToMake) {
  IqvDocument document = OpenExample("form");
  const std::string first = PngOf(document);
  ASSERT_TRUE(document.ObjectByName("colour").Attribute("Value").SetValue("Blue"));
  // Nothing reads this variable. Constructing it is the save that has to lie between the change
  // and its undo, so it can't be dropped as unused or moved below Undo.
  const SavedFile changed(document);
  ASSERT_TRUE(document.Undo());
  EXPECT_TRUE(PngOf(document) == first);

  IqvDocument reopened;
  const SavedFile undone(document);
  ASSERT_TRUE(reopened.Open(undone.Path()));
  EXPECT_TRUE(PngOf(reopened) == first);
}

TEST(Interplay, AWidgetThatWasDeletedBeforeAnybodyAskedForFieldsComesBackWithItsField) {
  IqvDocument document = OpenExample("form");
  // The last object of the page is taken to be the widget of "total". No call before this one
  // looks up a field, so the undo has to bring back the field and not just its widget.
  ASSERT_TRUE(document.GetPage(1).Objects().back().Delete());
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(SavedFile(document).Ask("qpdf --json --json-key=acroform {}"),
              HasSubstr(R"("fullname": "total")"));
}

TEST(Interplay, AFlattenedFieldIsOnTheDuplicateOfItsPage) {
  IqvDocument document = MakePages(1);
  const IqvObject field = document.GetPage(1).CreateObject(qvObjectTypeField);
  field.SetCoordinates({1000, 4000, 5000, 4600});
  ASSERT_TRUE(field.Attribute("Value").SetValue("Filled"));
  ASSERT_TRUE(field.SetAnnotation(false));
  ASSERT_TRUE(document.DuplicatePage(1));
  EXPECT_THAT(document.GetPageText(2), HasSubstr("Filled"));
}

TEST(Interplay, AChoiceShowsOnTheDuplicateOfItsPage) {
  // Both widgets begin alike. The string breaks off behind the slash of a name, so that "S 13 0 R"
  // or "L 13 0 R" completes it and gives the widget a state of its own.
  const std::string keys = "<</Type/Annot/Subtype/Widget/Parent 10 0 R/F 4/AS/Off/AP<</N<</";
  // The objects are numbered from 10: the field, its widgets 11 and 12, then the pictures they
  // share, 13 filled for the chosen state and 14 outlined for Off.
  IqvDocument document =
      SamplePage{.page_keys = "/Annots[11 0 R 12 0 R]",
                 .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
                 .objects = {"<</FT/Btn/Ff 32768/T(size)/Kids[11 0 R 12 0 R]>>",
                             keys + "S 13 0 R/Off 14 0 R>>>>/Rect[10 10 30 30]>>",
                             keys + "L 13 0 R/Off 14 0 R>>>>/Rect[50 10 70 30]>>",
                             MakeStream("0 0 20 20 re f", "/Subtype/Form/BBox[0 0 20 20]"),
                             MakeStream("0 0 20 20 re S", "/Subtype/Form/BBox[0 0 20 20]")}}
          .Open();
  ASSERT_TRUE(document.DuplicatePage(1));
  const std::string nothing_chosen = PngOf(document, 2);
  ASSERT_TRUE(document.ObjectByName("size").Attribute("Value").SetValue("L"));
  // Equal pages alone would prove little, as they would also be equal if the choice had changed
  // neither. So the duplicate is first compared with its own picture from before.
  EXPECT_NE(PngOf(document, 2), nothing_chosen);
  EXPECT_TRUE(PngOf(document, 2) == PngOf(document, 1));
}

TEST(Interplay, ACopyOfATranslucentShapeStaysSoOnTheDuplicateOfItsPage) {
  IqvDocument document = OpenExample("drawing");
  const IqvPage page = document.GetPage(1);
  const IqvObject circle = page.Objects().at(2);
  // Guards the index above: if the example's objects came in another order, the steps below would
  // test some other shape.
  ASSERT_EQ(circle.Coordinates().left, 3100);
  ASSERT_TRUE(page.CreateObjectCopy(circle));
  ASSERT_TRUE(circle.Delete());
  ASSERT_TRUE(document.DuplicatePage(1));
  EXPECT_TRUE(PngOf(document, 2) == PngOf(document, 1));
}

TEST(Interplay, ATextThatRunsOutOfItsBoxIsWholeAsAnAnnotation) {
  IqvDocument document = OpenExample("letter");
  const IqvObject heading = FindText(document.GetPage(1), "A letter");
  // A point has 20 units, so the box is now 25 points wide and the words run out of it at the
  // right.
  ASSERT_TRUE(heading.Attribute("Right").SetValue(heading.Coordinates().left + 500));
  const Picture as_content = SavedFile(document).Show(Reader::Mu);
  ASSERT_TRUE(heading.SetAnnotation(true));
  const Picture as_annotation = SavedFile(document).Show(Reader::Mu);
  const auto ink = [](const Picture& picture) {
    // Counts the bytes of the picture that aren't at full brightness. Both sides of the comparison
    // are char, so it holds whether char is signed or not.
    return std::ranges::count_if(picture.pixels, [](char value) { return value != '\xFF'; });
  };
  EXPECT_NEAR(ink(as_annotation), ink(as_content), 200);
}

TEST(Interplay, DesignedAnnotationsComeBackAsTheyWereAndCanBeChanged) {
  IqvDocument document = MakePages(1);
  const IqvObject frame = document.GetPage(1).CreateObject(qvObjectTypeRoundFrame, "frame");
  frame.SetCoordinates({1000, 3000, 3000, 4000});
  const IqvObject text = AddText(document.GetPage(1), "Note", {1000, 5000, 3000, 5500});
  ASSERT_TRUE(frame.SetAnnotation(true) && text.SetAnnotation(true) && text.SetName("text"));

  IqvDocument joined = MakePages(1);
  document.SetModified(false);
  ASSERT_TRUE(joined.Append(document));
  EXPECT_EQ(joined.ObjectByName("frame").Attribute("FillStyle").Value().ToInt(), 0);
  ASSERT_TRUE(joined.ObjectByName("text").Attribute("Text").SetValue("Changed"));
  EXPECT_THAT(SavedFile(joined).Texts().at(1), HasSubstr("Changed"));
}

TEST(Interplay, ALinkAmongTheObjectsOfADesignLeavesThatReadable) {
  IqvDocument source = MakePages(1);
  AddText(source.GetPage(1), "http://example.org", {1000, 3000, 5000, 3500});
  ASSERT_TRUE(source.AutoHyperlinks("http://"));
  IqvDocument document;
  ASSERT_TRUE(document.Open(SavedFile(source).Path()));
  // The link becomes part of the page's content here. The box that is named after it then shows
  // whether the page's objects can still be read when the document is appended.
  ASSERT_TRUE(document.GetPage(1).Objects().back().SetAnnotation(false));
  ASSERT_TRUE(AddBox(document.GetPage(1), {1000, 5000, 2000, 6000}, 0).SetName("box"));

  IqvDocument joined = MakePages(1);
  document.SetModified(false);
  ASSERT_TRUE(joined.Append(document));
  EXPECT_TRUE(joined.ObjectByName("box"));
}

TEST(Interplay, ANoteTakesEdgesFarOutside) {
  IqvDocument document = MakePages(1);
  const IqvObject note = document.GetPage(1).CreateObject(qvObjectTypeStickyNote);
  note.SetCoordinates({1000, 3000, 3000, 4000});
  // The width, 3000 - INT_MIN, doesn't fit into an int. The checks ask for a left edge outside the
  // page and a right edge that stays, so the value itself may be limited.
  ASSERT_TRUE(note.Attribute("Note Left").SetValue(INT_MIN));
  EXPECT_LT(note.Coordinates().left, 0);
  EXPECT_EQ(note.Coordinates().right, 3000);
}

TEST(Interplay, AnyStepsWithSavesBetweenThemCanBeUndoneAndDoneAgain) {
  IqvDocument document = OpenExample("form");
  // The seed is fixed, so each run takes the same steps and a failure can be repeated.
  std::mt19937 random(1);
  // Gives 0 to count - 1. The count is the divisor and must not be 0.
  const auto below = [&](std::size_t count) { return static_cast<int>(random() % count); };
  const auto any_page = [&] { return 1 + below(document.PageCount()); };
  // The results of the steps aren't looked at, so one that is refused merely leaves things as they
  // are. The last step changes nothing and saves, which puts saves at random places in the
  // history.
  const std::function<void(const IqvObject&)> steps[] = {
      [&](auto& object) { object.Delete(); },
      [&](auto& object) { object.SetAnnotation(!object.Annotation()); },
      [&](auto& object) { object.Attribute("Left").SetValue(1000 + below(2000)); },
      [&](auto& object) { document.CreateObjectCopy(object, "", any_page()); },
      [&](auto&) { document.DuplicatePage(any_page()); },
      [&](auto&) { document.DeletePage(any_page()); },
      [&](auto&) { document.RotatePage(any_page(), IqvRotatePageOption::qvRotatePageFull); },
      [&](auto&) { const SavedFile saved(document); }};
  const auto draw_all = [&] {
    std::string all;
    for (int page = 1; page <= document.PageCount(); ++page)
      all += PngOf(document, page);
    return all;
  };

  const std::string first = draw_all();
  for (int i = 0; i < 30; ++i) {
    // Objects are fetched anew in each round, because an earlier step may have deleted one or its
    // page.
    const std::vector<IqvObject> objects = document.GetPage(any_page()).Objects();
    const IqvObject object = objects.at(below(objects.size()));
    steps[below(std::size(steps))](object);
  }
  const std::string last = draw_all();
  // If the steps had changed nothing, both comparisons below would hold without undo or redo doing
  // any work.
  ASSERT_TRUE(last != first);
  while (document.Undo()) {
  }
  EXPECT_TRUE(draw_all() == first);
  while (document.Redo()) {
  }
  EXPECT_TRUE(draw_all() == last);
}

TEST(Interplay, ALayerOfALaterPageLeavesTheHintsOfALinearizedFileTrue) {
  IqvDocument document = MakePages(2);
  const IqvObject box = AddBox(document.GetPage(2), {1000, 3000, 2000, 4000}, 0);
  // The layer is used by an object of the second page alone. A linearized file keeps the objects
  // of its first page apart and has hints about where those of the others are, which qpdf compares
  // with the file.
  ASSERT_TRUE(box.Attribute("LayerID").SetValue(document.AddLayer("Boxes")));
  document.SetLinearized(true);
  EXPECT_THAT(SavedFile(document).Ask("qpdf --check-linearization {}"),
              HasSubstr("no linearization errors"));
}

TEST(Interplay, NoObjectHoldsItsOwnPageAsAnAction) {
  IqvDocument document = MakePages(1);
  const IqvObject field = document.GetPage(1).CreateObject(qvObjectTypeField);
  EXPECT_FALSE(field.Attribute("FocusAction").SetValue(document.GetPage(1)));
  EXPECT_FALSE(field.Attribute("FormatAction").SetValue(document));
}

TEST(Interplay, FieldsOfBothDocumentsCanBeFilledAfterAMerge) {
  IqvDocument document = OpenExample("form");
  ASSERT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue("Before"));
  ASSERT_TRUE(document.AddPage(1));
  // This name begins with "name" like the ones that are counted below. The count of 2 therefore
  // also proves that the field left the form together with its page.
  ASSERT_TRUE(document.GetPage(2).CreateObject(qvObjectTypeField, "name_on_a_page_that_goes"));
  ASSERT_TRUE(document.Merge(OpenExample("form")));

  std::vector<IqvObject> names = document.Attribute("FormFields").Value().ToObjects();
  std::erase_if(names, [](const IqvObject& field) { return !field.Name().starts_with("name"); });
  ASSERT_EQ(names.size(), 2u);
  EXPECT_THAT(document.GetPageText(1), HasSubstr("Before"));
  ASSERT_TRUE(names[0].Attribute("Value").SetValue("First"));
  ASSERT_TRUE(names[1].Attribute("Value").SetValue("Second"));
  const auto shows_both = testing::AllOf(HasSubstr("First"), HasSubstr("Second"));
  EXPECT_THAT(document.GetPageText(1), shows_both);
  EXPECT_THAT(SavedFile(document).Ask("pdftotext -raw {} -"), shows_both);
}

}  // namespace
