// How far undo reaches back when a document is joined with another, or a page loses its content.
#include "tests/managed/host.h"
#include "tests/managed/sample_page.h"

namespace {

TEST(UndoReach, LosesOnlyWhatWasDoneOnAPageThatIsClearedOrFlattened) {
  for (const bool flattens : {false, true}) {
    IqvDocument document = MakePages(2);
    const IqvPage page = document.GetPage(2);
    // The one change on the other page. It has to outlast what happens to page 2, and is the last
    // that can be undone.
    FindText(document.GetPage(1), "Page 1").Attribute("Text").SetValue("First");

    const IqvObject deleted = AddText(page, "Gone", {100, 3000, 3000, 3500});
    deleted.Delete();
    page.CreateObject(qvObjectTypeTable, "table");
    document.ObjectByName("table.Cells[1,1]").Attribute("Text").SetValue("Cell");
    document.RotatePage(2, IqvRotatePageOption::qvRotatePageRight);
    // The handle in page has to go on meaning the same page after this, since the box is added and
    // the content cleared through it.
    document.MovePages(2, 1, 1);
    AddBox(page, {0, 0, 500, 500}, 0);
    // Leaves something to redo, which must be gone once the page has lost its content.
    document.Undo();

    // The cast gives both branches the type void, as the conditional operator needs here.
    flattens ? void(page.FlattenContents(10)) : page.Clear();
    EXPECT_EQ(document.RedoLevels(), 0);
    EXPECT_EQ(document.UndoLevels(), 2);
    ASSERT_TRUE(document.Undo());
    // The second page stays empty: neither undo brings back its words, the cell or the deleted
    // text. After flattening there is no text to read either.
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("First", ""));
    ASSERT_TRUE(document.Undo());
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1", ""));
  }
}

TEST(UndoReach, NotesComeBackWithTheNameThatTheirFileGaveToAll) {
  const std::string note = "<</Type/Annot/Subtype/Text/Rect[9 9 30 30]/NM(same)>>";
  IqvDocument document =
      SamplePage{.content = {}, .page_keys = "/Annots[" + note + note + note + "]"}.Open();
  const IqvPage page = document.GetPage(1);
  for (const IqvObject& object : page.Objects())
    object.Delete();
  // Takes back the deletions one by one, so a note returns while others may already have the same
  // name; it must not get a new one.
  while (document.UndoLevels() > 0)
    ASSERT_TRUE(document.Undo());
  for (const IqvObject& object : page.Objects())
    EXPECT_EQ(object.Name(), "same");
  // The loop above would also pass for a page without notes, so their number is checked as well.
  EXPECT_EQ(page.ObjectCount(), 3);
}

TEST(UndoReach, AFieldComesBackWithThePictureThatOthersDrew) {
  // Both widgets share one appearance, object 13, which is a picture from the file and not one
  // drawn from the field's attributes.
  const std::string widget = "<</Subtype/Widget/Parent 10 0 R/F 4/AP<</N 13 0 R>>/Rect";
  IqvDocument document =
      SamplePage{
          .page_keys = "/Annots[11 0 R 12 0 R]",
          .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
          .objects = {"<</FT/Tx/T(name)/Kids[11 0 R 12 0 R]>>", widget + "[20 20 80 40]>>",
                      widget + "[20 60 80 80]>>", SampleForm(SampleText(0, 0, "(theirs) Tj"))}}
          .Open();
  const std::string before = document.GetPageText(1);
  ASSERT_THAT(before, HasSubstr("theirs"));
  ASSERT_TRUE(document.ObjectByName("name.0").Delete());
  ASSERT_TRUE(document.ObjectByName("name").Attribute("BackColor").SetValue(IqvColor(1, 2, 3)));
  // One undo for the colour and one for the deletion. Both widgets must then show the file's own
  // form again, and not a newly drawn one.
  ASSERT_TRUE(document.Undo() && document.Undo());
  EXPECT_EQ(document.GetPageText(1), before);
}

TEST(UndoReach, GoesBackBeyondAnAppendButNotAMerge) {
  IqvDocument document = OpenExample("form");
  const std::string name = document.ObjectByName("name").Attribute("Value").Value().ToString();
  document.ObjectByName("name").Attribute("Value").SetValue("Ada");
  document.AddPage(document.PageCount());
  const int pages = document.PageCount();
  ASSERT_TRUE(document.Append(OpenExample("form")));
  // The append is no step of its own and leaves the two earlier ones in place.
  ASSERT_EQ(document.UndoLevels(), 2);
  ASSERT_TRUE(document.Undo() && document.Undo());
  EXPECT_EQ(document.ObjectByName("name").Attribute("Value").Value(), name);
  // The count in pages includes the added page, so the form has pages - 1. With a form of one page
  // that is 3 pages after the append, and 2 after the undo.
  EXPECT_EQ(std::ssize(SavedFile(document).Texts()), 2 * (pages - 1));

  // One redo after two undos leaves a step on either side, so the merge has both to drop.
  ASSERT_TRUE(document.Redo() && document.Merge(OpenExample("letter")));
  EXPECT_EQ(document.UndoLevels() + document.RedoLevels(), 0);
}

TEST(UndoReach, NeverGivesAFieldTheNameThatItHadBeforeAnAppend) {
  IqvDocument document = OpenExample("form");
  constexpr int prefix_own_fields = 1;
  // Lets the append rename the fields that the document already has, as the changed name below
  // shows.
  document.Attribute("AppendMergeOptions").SetValue(prefix_own_fields);
  const IqvObject field = document.ObjectByName("name");
  document.AddPage(1);
  field.Attribute("Value").SetValue("Ada");
  ASSERT_TRUE(document.Append(OpenExample("form")));
  const std::string name = field.Name();
  EXPECT_NE(name, "name");
  // Takes back the value, which was set while the field still had its old name. Only the value may
  // return, not the name.
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(field.Name(), name);
}

}  // namespace
