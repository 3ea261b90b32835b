// What objects call by names and ids stays the same thing when they come into another document, are
// copied, or when what they mean is moved or renamed.
#include "tests/managed/host.h"
#include "tests/managed/sample_page.h"
#include "tests/support/make_pdf.h"

namespace {

// Its second page has a text "goal"; the first one a link to that, a field, a table that reads
// both, and a text on a layer.
IqvDocument MakeReport(const std::string& name, const std::string& value, bool shows_layer) {
  IqvDocument document = MakePages(2);
  const IqvPage page = document.GetPage(1);
  AddText(document.GetPage(2), "goal of " + name, {1000, 3000, 6000, 3400}).SetName("goal");
  const IqvObject link = AddText(page, "link", {1000, 3000, 3000, 3400});
  link.Attribute("HyperLink").SetValue("#goal");
  const IqvObject field = page.CreateObject(qvObjectTypeField, "amount");
  field.SetCoordinates({1000, 4000, 4000, 4400});
  field.Attribute("Value").SetValue(value);
  page.CreateObject(qvObjectTypeTable, "sums").SetCoordinates({1000, 5000, 9000, 6000});
  const auto set_cell = [&](const std::string& cell, const std::string& formula) {
    document.ObjectByName("sums.Cells[" + cell + "]").Attribute("Value").SetValue(formula);
  };
  // With a value of "10" the first cell gives 20 and the cell "2,1" gives 21; with "20" they are
  // 40 and 41. The tests tell the two reports apart by these numbers.
  set_cell("1,1", "=amount.Value * 2");
  set_cell("1,2", "=goal.Text");
  // The name of a cell has a dot, brackets and a comma in it, so it stands in quotes before the
  // property that is read.
  set_cell("2,1", "=\"sums.Cells[1,1]\".Result + 1");
  const IqvObject note = AddText(page, "note" + name, {1000, 7000, 4000, 7400});
  note.Attribute("LayerID").SetValue(document.AddLayer("Layer of " + name));
  const IqvObject layer = document.Attribute("Layers").Value().ToObjects().at(0);
  // All three states are set alike, so that the layer is equally shown or hidden for whoever reads
  // the page, be it on screen, in print or in an export.
  for (const char* state : {"ViewState", "PrintState", "ExportState"})
    layer.Attribute(state).SetValue(shows_layer ? "ON" : "OFF");
  document.SetModified(false);
  return document;
}

TEST(Joining, ObjectsGoOnMeaningTheirOwnDocument) {
  // The layers of the two reports are set to opposite states, and both ways round, so a note that
  // ended up on the other report's layer would be noticed.
  for (const bool shows_own : {false, true}) {
    IqvDocument document = MakeReport("A", "10", shows_own);
    ASSERT_TRUE(document.Append(MakeReport("B", "20", !shows_own)));
    // Also once an object there has been changed, and the page is written anew.
    for (const bool moves : {false, true}) {
      if (moves) {
        // The first document has two pages, so page 3 is the first one of the appended report. Its
        // text is at index 2 of the saved file's texts.
        const IqvObject added = document.GetPage(3).Objects().front();
        const IqvRectangle place = added.Coordinates();
        // Both edges move by 20 units, one point, so the object keeps its width and its text has
        // no reason to wrap.
        added.SetCoordinates({place.left + 20, place.top, place.right + 20, place.bottom});
      }
      const std::vector<std::string> texts = SavedFile(document).Texts();
      for (const std::string& text : {document.GetPageText(3), texts.at(2)}) {
        EXPECT_THAT(text, AllOf(HasSubstr("40"), HasSubstr("41"), HasSubstr("goal of B"),
                                Not(HasSubstr("goal of A"))));
        EXPECT_EQ(text.find("noteB") != text.npos, !shows_own);
      }
      EXPECT_THAT(texts.at(0), AllOf(HasSubstr("20"), HasSubstr("21"), HasSubstr("goal of A")));
      EXPECT_EQ(texts.at(0).find("noteA") != texts.at(0).npos, shows_own);
    }
    // Both documents have a "goal". The one that came later is called "goal1" now, and its link
    // has to follow, or it would lead to the page of the first report.
    EXPECT_EQ(FindText(document.GetPage(3), "link").Attribute("HyperLink").Value(), "#goal1");
  }
}

TEST(Joining, FieldsOfAnAppendedFormCallItsScriptsAtOnceAndInTheFile) {
  // Object 4 is the field "a" and object 5 the field "b", which /CO lists for calculation. Its
  // script calls a function that stands in the catalog, outside the field, so an append that took
  // just the pages would leave the call without its function. The parentheses of the scripts are
  // escaped because they stand in a PDF string.
  const std::string form = MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/CO[5 0 R]/DA(/Helv 9 Tf)>>"
       "/Names<</JavaScript<</Names[(lib)<</S/JavaScript"
       "/JS(function twice\\(name\\) { return 2 * this.getField\\(name\\).value; })>>]>>>>>>",
       "<</Type/Pages/Count 1/MediaBox[0 0 200 100]/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/Resources<<>>/Annots[4 0 R 5 0 R]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[10 10 50 20]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(b)/Rect[10 30 50 40]/AA<</C<</S/JavaScript"
       "/JS(event.value = twice\\(\"a\"\\);)>>>>>>"});
  IqvDocument document = MakePages(1);
  ASSERT_TRUE(document.Append(OpenBytes(form)));
  ASSERT_TRUE(document.ObjectByName("a").Attribute("Value").SetValue("21"));
  EXPECT_EQ(document.ObjectByName("b").Attribute("Value").Value(), "42");
  IqvDocument reopened;
  // The check is repeated on the saved file with another number, 4 instead of 21, so a stored
  // result can't pass for a calculated one.
  ASSERT_TRUE(reopened.Open(SavedFile(document).Path()));
  ASSERT_TRUE(reopened.ObjectByName("a").Attribute("Value").SetValue("4"));
  EXPECT_EQ(reopened.ObjectByName("b").Attribute("Value").Value(), "8");
}

// A field "b" that is a product of "a".
std::string MakeFormWithScript(const std::string& factor) {
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/CO[5 0 R]/DA(/Helv 9 Tf)>>"
       "/Names<</JavaScript<</Names[(lib)<</S/JavaScript/JS(function product\\(x\\) { return " +
           factor + " * x; })>>]>>>>>>",
       "<</Type/Pages/Count 1/MediaBox[0 0 200 100]/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/Resources<<>>/Annots[4 0 R 5 0 R]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[10 10 50 20]>>",
       "<</Type/Annot/Subtype/Widget/FT/Tx/T(b)/Rect[10 30 50 40]/AA<</C<</S/JavaScript"
       "/JS(event.value = product\\(this.getField\\(\"a\"\\).value\\);)>>>>>>"});
}

TEST(Joining, FunctionsOfOneNameServeTheirOwnFields) {
  IqvDocument document = OpenBytes(MakeFormWithScript("2"));
  ASSERT_TRUE(document.Append(OpenBytes(MakeFormWithScript("3"))));
  // The second function got a new name, which the log reports. The scripts of its own fields have
  // to call it by that name from then on.
  EXPECT_THAT(document.Attribute("Log").Value().ToString(), HasSubstr("\"product1\" now"));
  // The fields come as a, b, a, b, the first document's before those of the appended one. Both "a"
  // are set to 10 before anything is read: factor 2 gives 20 and factor 3 gives 30, while one
  // function for both would give the same number twice.
  const auto check = [](IqvDocument& joined) {
    const auto fields = joined.Attribute("FormFields").Value().ToObjects();
    ASSERT_EQ(fields.size(), 4u);
    fields[0].Attribute("Value").SetValue("10");
    fields[2].Attribute("Value").SetValue("10");
    EXPECT_EQ(fields[1].Attribute("Value").Value(), "20");
    EXPECT_EQ(fields[3].Attribute("Value").Value(), "30");
  };
  check(document);
  IqvDocument reopened;
  ASSERT_TRUE(reopened.Open(SavedFile(document).Path()));
  check(reopened);
}

// Some writers leave out on which page an element's content is when there is only one.
TEST(Joining, TagsWithoutAPageStayOnTheirs) {
  // The element names its content by the number 0 and has no /Pg entry. Both documents use the
  // same number and the same key in the parent tree, so after the append it is the page alone that
  // tells them apart.
  const auto make = [](const std::string& word) {
    return SamplePage{
        .content = "/P <</MCID 0>> BDC " + SampleText(10, 50, "(" + word + ") Tj EMC"),
        .page_keys = "/StructParents 0",
        .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
        .objects = {"<</Type/StructTreeRoot/K 11 0 R/ParentTree<</Nums[0[11 0 R]]>>>>",
                    "<</S/P/P 10 0 R/K 0>>"}}
        .Open();
  };
  IqvDocument document = make("one");
  ASSERT_TRUE(document.Append(make("two")));
  // If the second element were looked up on the first page, "one" would be printed twice.
  EXPECT_EQ(SavedFile(document).Ask("pdfinfo -struct-text {} | grep -o '\".*\"'"),
            "\"one\"\n\"two\"\n");
}

TEST(Copies, ReadTheirOwnCellsAndLieOnTheirLayer) {
  IqvDocument document = MakeReport("A", "10", false);
  ASSERT_TRUE(document.DuplicatePage(1));
  const auto result = [&](const std::string& table, const std::string& cell) {
    return document.ObjectByName(table + ".Cells[" + cell + "]")
        .Attribute("Result")
        .Value()
        .ToString();
  };
  // The cell "2,1" adds 1 to a cell it calls by the name of its table. In the duplicate it has to
  // read "sums1", which gives 1001, while the original stays at 21.
  document.ObjectByName("sums1.Cells[1,1]").Attribute("Value").SetValue("=1000");
  EXPECT_EQ(result("sums1", "2,1"), "1001");
  EXPECT_EQ(result("sums", "2,1"), "21");
  document.CreateObjectCopy(document.ObjectByName("sums1"), "again", 2);
  EXPECT_EQ(result("again", "2,1"), "1001");
  // The copy of the copy reads its own cell in turn: 5 + 1 is 6, and no longer the 1001 that came
  // along with it.
  document.ObjectByName("again.Cells[1,1]").Attribute("Value").SetValue("=5");
  EXPECT_EQ(result("again", "2,1"), "6");

  IqvDocument other = MakePages(1);
  ASSERT_TRUE(other.CreateObjectCopy(document.ObjectByName("again"), "", 1));
  // The note is on a hidden layer. Without that layer in the other document its words would appear
  // there, both in the text of the page and in the saved file.
  ASSERT_TRUE(other.CreateObjectCopy(FindText(document.GetPage(1), "noteA"), "", 1));
  EXPECT_THAT(other.GetPageText(1), AllOf(HasSubstr("6"), Not(HasSubstr("noteA"))));
  EXPECT_THAT(SavedFile(other).Texts().at(0), Not(HasSubstr("noteA")));
  const auto layers = other.Attribute("Layers").Value().ToObjects();
  ASSERT_EQ(layers.size(), 1u);
  EXPECT_EQ(layers[0].Attribute("DisplayName").Value(), "Layer of A");
}

TEST(Renaming, AFieldTakesScriptsAndFormulasAlong) {
  IqvDocument document = OpenExample("form");
  ASSERT_TRUE(document.ObjectByName("pieces").SetName("qty"));
  ASSERT_TRUE(document.ObjectByName("qty").Attribute("Value").SetValue("5"));
  EXPECT_THAT(document.ObjectByName("total").Attribute("Value").Value().ToString(),
              HasSubstr("99.95"));
  IqvDocument report = MakeReport("A", "10", true);
  // The new name has a dot in it, which is also what parts a name from its property in a formula.
  // The cells still have to find the field's value: 10 * 2 + 1 is 21.
  ASSERT_TRUE(report.ObjectByName("amount").SetName("sum.first"));
  EXPECT_THAT(report.GetPageText(1), HasSubstr("21"));
  // The undo has to give the formulas the old name back as well, or they would look for a field
  // that is no longer there.
  ASSERT_TRUE(report.Undo());
  EXPECT_THAT(report.GetPageText(1), HasSubstr("21"));
}

TEST(Joining, AMergedDocumentIsShownAsItWas) {
  const std::pair<const char*, IqvValue> view[] = {{"PageMode", 2},
                                                   {"PageLayout", 1},
                                                   {"DocumentLanguage", "en-GB"},
                                                   {"ViewerPreferences", "/HideMenubar true"}};
  IqvDocument document = MakePages(1);
  // The merged document brings a language of its own, "de", which must not replace the "en-GB" set
  // below.
  IqvDocument paper = SamplePage{.catalog_keys = "/Lang(de)"}.Open();
  for (const auto& [name, value] : view)
    ASSERT_TRUE(document.Attribute(name).SetValue(value)) << name;
  std::vector<std::string> before, after;
  // What the document reports is kept, not what was set, so the comparison doesn't depend on how a
  // value is written as a string.
  for (const auto& [name, value] : view)
    before.push_back(document.Attribute(name).Value().ToString());
  ASSERT_TRUE(document.Merge(paper));
  for (const auto& [name, value] : view)
    after.push_back(document.Attribute(name).Value().ToString());
  EXPECT_EQ(after, before);
}

TEST(FormData, AreForAFormAndNoDocument) {
  // The data has a field's name and its value but no page, so the merge can only fill in the form
  // of the same field name.
  IqvDocument data = OpenBytes(
      "%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(pieces)/V(5)>>]>>>>endobj trailer<</Root 1 0 R>>");
  IqvDocument form = OpenExample("form");
  EXPECT_TRUE(data.HasOnlyFormData());
  EXPECT_FALSE(form.HasOnlyFormData());
  EXPECT_TRUE(form.Merge(data));
  EXPECT_EQ(form.ObjectByName("pieces").Attribute("Value").Value(), "5");
}

}  // namespace
