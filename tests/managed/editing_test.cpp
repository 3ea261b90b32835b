// Documents made and changed through the API, as other programs see them afterwards.
#include <sstream>
#include <thread>

#include "tests/managed/host.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/make_pdf.h"

namespace {

constexpr int red = IqvColor(255, 0, 0);
constexpr int white = IqvColor(255, 255, 255);

// The slack of 80 twips is 4 points, room for a glyph or its smoothed edge to reach beyond the
// object's rectangle. The width must be positive because a difference without extent means that
// the change did not show at all, which has to fail as well.
MATCHER_P(LiesAround, place, "") {
  constexpr int slack = 80;
  return arg.Width() > 0 && arg.left >= place.left - slack && arg.top >= place.top - slack &&
         arg.right <= place.right + slack && arg.bottom <= place.bottom + slack;
}

TEST(Editing, IsUnmodifiedWhereItWasSaved) {
  IqvDocument document;
  document.InitBlank();
  AddText(document.GetPage(1), "one", {400, 400, 6000, 1000});
  // Saving marks the current undo position as the unmodified one. The expectations below walk
  // across that mark: undoing the change of the text comes back to it, one more undo goes behind
  // it and counts as modified, and a redo reaches it again.
  const SavedFile file(document);
  const IqvObject text = document.GetPage(1).Objects().at(0);
  text.Attribute("Text").SetValue("two");
  EXPECT_TRUE(document.Modified() && document.Undo());
  EXPECT_FALSE(document.Modified());
  EXPECT_TRUE(document.Undo() && document.Modified());
  EXPECT_TRUE(document.Redo() && !document.Modified());
  document.Attribute("Title").SetValue("Title");
  // Undo returns to the saved position and redo leaves it again, so a document can be modified by
  // a redo alone. The && chain also keeps the steps in this order.
  EXPECT_TRUE(document.Undo() && document.Redo() && document.Modified());
}

TEST(Editing, BuildsADocumentFromNothing) {
  IqvDocument document;
  EXPECT_EQ(document.PageCount(), 0);
  document.InitBlank();
  EXPECT_FALSE(document.Modified());
  // At 20 twips to a point, 8000 by 6000 twips are the 400 x 300 points that pdfinfo has to report
  // below.
  ASSERT_TRUE(document.SetPageWidth(8000) && document.SetPageLength(6000));
  document.Attribute("Title").SetValue("Grüße");
  const IqvPage page = document.GetPage(1);
  AddText(page, "Hello, мир", {400, 400, 6000, 1000});
  // The box spans 1000 to 3000 across and 2000 to 4000 down. So the spot 2000, 3000 is in its
  // middle, while 3200, 3000 lies 200 twips to the right of its edge and has to stay white.
  const IqvObject box = AddBox(page, {1000, 2000, 3000, 4000}, red);
  box.SetName("box");
  EXPECT_TRUE(document.Modified());
  EXPECT_EQ(document.ObjectByName("box"), box);
  EXPECT_EQ(page.ObjectByXY(2000, 3000), box);
  EXPECT_EQ(document.GetPageText(1), "Hello, мир\n");

  const SavedFile file(document);
  EXPECT_FALSE(document.Modified());
  EXPECT_THAT(file.Texts(), ElementsAre("Hello, мир"));
  EXPECT_THAT(file.Ask("pdfinfo {}"), AllOf(HasSubstr("Grüße"), HasSubstr("400 x 300 pts")));
  for (const Reader reader : all_readers) {
    const Picture picture = file.Show(reader);
    EXPECT_EQ(picture.ColorAt(2000, 3000), red);
    EXPECT_EQ(picture.ColorAt(3200, 3000), white);
  }
}

TEST(Editing, LookingAtObjectsRewritesNothing) {
  for (const std::string name : {"letter", "form", "drawing"}) {
    IqvDocument document = OpenExample(name);
    // The values are read and thrown away. Reading may make the library parse or build things on
    // demand, and none of that may mark the document as modified or get into the saved file, which
    // is compared with the example it came from.
    for (const IqvObject& object : document.GetPage(1).Objects()) {
      for (int i = 0; i < object.AttributeCount(); ++i)
        object.AttributeByIndex(i).Value();
    }
    EXPECT_FALSE(document.Modified()) << name;
    const SavedFile file(document);
    EXPECT_THAT(ComparePDF({TestFile("examples/" + name + ".pdf")}, {file.Path()}),
                testing::IsEmpty())
        << name;
  }
}

TEST(Editing, OneChangeShowsAsThatAndNothingElse) {
  const std::pair<const char*, IqvValue> changes[] = {
      {"TextColor", red}, {"Text", "Dear you,"}, {"Hidden", true}};
  // The reference is a saved copy of the untouched example rather than the example file, so both
  // sides of the later comparisons went through the same writer.
  IqvDocument untouched = OpenExample("letter");
  const SavedFile before(untouched);
  for (const auto& [attribute, value] : changes) {
    SCOPED_TRACE(attribute);
    // A fresh document for each change keeps the changes from adding up, so a difference belongs
    // to the attribute named in the trace.
    IqvDocument document = OpenExample("letter");
    const IqvObject text = FindText(document.GetPage(1), "Dear reader");
    // Taken before the change, because another text may give the object another extent, and the
    // difference has to lie around the place where the old text stood.
    const IqvRectangle place = text.Coordinates();
    ASSERT_TRUE(text.Attribute(attribute).SetValue(value));
    const SavedFile after(document);
    for (const Reader reader : all_readers)
      EXPECT_THAT(after.Show(reader).Difference(before.Show(reader)), LiesAround(place));

    // After the undo the saved file must compare equal to the untouched one, so undo has to
    // restore what is written and not just what is drawn.
    ASSERT_TRUE(document.Undo());
    EXPECT_THAT(ComparePDF({before.Path()}, {SavedFile(document).Path()}), testing::IsEmpty());
  }
}

// Its subset lacks letters of the next text each time.
TEST(Editing, AChangedTextStaysOnePieceInOneFont) {
  IqvDocument document = MakePages(1);
  for (const std::string text : {"Jumped over", "the lazy dogs", "in 42 big waltzes"}) {
    document.GetPage(1).Objects().at(0).Attribute("Text").SetValue(text);
    const SavedFile file(document);
    // Opening the file just saved replaces the document, so the next round starts from a font that
    // was embedded for this round's text and has to cope with the letters missing there.
    ASSERT_TRUE(document.Open(file.Path()));
    ASSERT_EQ(document.GetPage(1).Objects().size(), 1u);
    EXPECT_EQ(document.GetPage(1).Objects()[0].Attribute("Text").Value().ToString(), text);
    // grep -c counts lines, not matches. A font with yes in several columns still counts once, so
    // the answer 1 means that one font has such an entry and no second one was added for the new
    // letters.
    EXPECT_EQ(file.Ask("pdffonts {} | grep -c yes"), "1\n");
  }
}

TEST(Editing, WordsOfAnotherFontStayTogether) {
  const auto file = CorpusFile("013-reportlab-overlay/reportlab-overlay.pdf");
  // An empty path means that the corpus is not installed. The test is then skipped instead of
  // failing.
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));  // its subset has a blank, but none of these words
  FindText(document.GetPage(1), "Foo").Attribute("Text").SetValue("Łódź Ωmega Žižek");
  const SavedFile saved(document);
  ASSERT_TRUE(document.Open(saved.Path()));
  EXPECT_TRUE(FindText(document.GetPage(1), "Łódź Ωmega Žižek"));
}

TEST(Editing, AFilledFormShowsItsValues) {
  IqvDocument document = OpenExample("form");
  // Saved before the fields change, as the pictures are compared with it at the end.
  const SavedFile before(document);
  const IqvAttribute name = document.ObjectByName("name").Attribute("Value");
  EXPECT_EQ(name.Value(), "Ada Example");
  EXPECT_TRUE(name.SetValue("Zoë Müller"));
  EXPECT_TRUE(document.ObjectByName("total").Attribute("Value").SetValue("59.97"));
  EXPECT_TRUE(document.ObjectByName("express").Attribute("Value").SetValue("Off"));
  // The object found through the page and the one that the attribute belongs to must compare
  // equal, whichever way they were looked up.
  EXPECT_EQ(document.GetPage(1).ObjectByName("name"), name.GetObject());

  const SavedFile after(document);
  // Old values have to be gone from the visible text and not just be covered by new ones. The
  // check mark vanishes because "express" was set to "Off".
  EXPECT_THAT(after.Texts()[0], AllOf(HasSubstr("Zoë Müller"), HasSubstr("59.97"),
                                      Not(HasSubstr("Ada")), Not(HasSubstr("✔"))));
  EXPECT_THAT(after.Ask("qpdf --json --json-key=acroform {}"), HasSubstr("u:Zoë Müller"));
  // A positive width in each reader shows that the drawn appearance of the fields followed their
  // values, not just the entries in the form.
  for (const Reader reader : all_readers)
    EXPECT_GT(after.Show(reader).Difference(before.Show(reader)).Width(), 0);
  IqvDocument reopened;
  ASSERT_TRUE(reopened.Open(after.Path()));
  EXPECT_EQ(reopened.ObjectByName("total").Attribute("Value").Value().ToDouble(), 59.97);
}

TEST(Editing, PageOperationsAndTheirUndo) {
  IqvDocument document = MakePages(3);
  // This handle stands for the page itself and not for its position. After the operations below it
  // reports page 1, and once they are undone page 2 again.
  const IqvPage second = document.GetPage(2);
  const SavedFile before(document);
  ASSERT_TRUE(document.DuplicatePage(1));    // 1 1 2 3
  // Two pages starting at the third go in front of page 1, which turns 1 1 2 3 into 2 3 1 1.
  ASSERT_TRUE(document.MovePages(3, 2, 1));  // 2 3 1 1
  ASSERT_TRUE(document.DeletePage(2));       // 2 1 1
  ASSERT_TRUE(document.AddPage(1));          // 2 - 1 1
  ASSERT_TRUE(second.Rotate(IqvRotatePageOption::qvRotatePageRight));
  EXPECT_EQ(second.PageNumber(), 1);
  EXPECT_TRUE(second.GetPageFormat().Landscape());
  const SavedFile changed(document);
  EXPECT_THAT(changed.Texts(), ElementsAre("Page 2", "", "Page 1", "Page 1"));
  EXPECT_THAT(changed.Ask("pdfinfo {}"), testing::ContainsRegex("Page rot: +90"));

  // Duplicating, moving, deleting, adding and rotating make one undo step each, which gives five.
  EXPECT_EQ(document.UndoLevels(), 5);
  // Undo returns false once nothing is left to take back, and that ends the loop. The redo loop
  // below ends the same way.
  while (document.Undo()) {
  }
  EXPECT_EQ(second.PageNumber(), 2);
  const SavedFile undone(document);
  EXPECT_EQ(undone.Texts(), before.Texts());
  EXPECT_EQ(undone.Show(Reader::Mu, 2).Difference(before.Show(Reader::Mu, 2)), IqvRectangle());
  while (document.Redo()) {
  }
  EXPECT_EQ(SavedFile(document).Texts(), changed.Texts());
}

TEST(Editing, PagesThatAreNotThereChangeNothing) {
  IqvDocument document = MakePages(2);
  // With two pages the valid numbers are 1 and 2, so these are a negative number, the one just
  // below the range and the one just above it.
  for (const int number : {-1, 0, 3}) {
    EXPECT_FALSE(document.GetPage(number));
    // Each call has to return false for the next one to run, so the chain tries them all and fails
    // as soon as one reports success.
    EXPECT_FALSE(document.DeletePage(number) || document.DuplicatePage(number) ||
                 document.MovePages(number, 1, 1) ||
                 document.RotatePage(number, IqvRotatePageOption::qvRotatePageLeft));
    // This call reports nothing. That it was ignored shows after the loop, where page 1 is still
    // the current one.
    document.SetCurrentPageNumber(number);
    EXPECT_THAT([&] { document.GetPageSize(number); }, Throws<IqvException>("Value out of range"));
  }
  EXPECT_FALSE(document.CreateObjectEx(qvObjectTypeLine, "", 0, 3));
  EXPECT_FALSE(document.CreateObjectEx(qvObjectTypeLine, "", 0, -3));
  EXPECT_EQ(document.CurrentPage(), document.GetPage(1));
  EXPECT_FALSE(document.Modified());
}

TEST(Editing, RasterizedPagesLookTheSameAndSayNothing) {
  IqvDocument document = MakePages(3);
  const auto rasterize = [&](int first, int last) {
    return document.RasterizePageRange(first, last, 72, IqvRasterizeColorOption::qvColorOptionRGB,
                                       IqvImageCompressionConstants::qvCompressionPNG);
  };
  // Drawn before the page is turned into a picture, so that there is something whose colour can be
  // found again in that picture.
  AddBox(document.GetPage(2), {1000, 3000, 3000, 4000}, red);
  // The document has three pages, so a range up to 4 throws. The reversed range 3 to 2 after it is
  // accepted and returns true.
  EXPECT_THAT([&] { rasterize(1, 4); },
              Throws<ArgumentException>("Invalid argument(s) for page range"));
  EXPECT_TRUE(rasterize(3, 2));
  EXPECT_TRUE(rasterize(2, 3));
  EXPECT_TRUE(document.AutoRefresh());
  EXPECT_EQ(document.CurrentPageNumber(), 1);
  const SavedFile file(document);
  EXPECT_THAT(file.Texts(), ElementsAre("Page 1", "", ""));
  EXPECT_EQ(file.Show(Reader::Poppler, 2).ColorAt(2000, 3500), red);
}

TEST(Editing, ScaledNumberedAndClearedPages) {
  IqvDocument document = MakePages(2);
  // The box reaches from 4000 to 6000 both ways. At 50 percent it has to reach from 2000 to 3000,
  // so its middle moves from 5000 to 2500, a spot that was outside the box before.
  AddBox(document.GetPage(1), {4000, 4000, 6000, 6000}, red);
  ASSERT_TRUE(document.GetPage(1).ScaleContents(50, IqvScalePageOption::qvScalePageNone));
  document.GetPage(2).Clear();
  // Numbering comes last. Page 2 is cleared before it, so its number is the one text left there,
  // and the number on page 1 is not scaled with the contents.
  ASSERT_TRUE(document.SetPageNumbering(IqvPageNumbersPosition::qvPageNumbersPositionBottomCenter,
                                        "Helvetica,10", 0, 200, 0, 1, "No. #page"));
  const SavedFile file(document);
  EXPECT_THAT(file.Texts(), ElementsAre("Page 1 No. 1", "No. 2"));
  EXPECT_EQ(file.Show(Reader::Mu).ColorAt(2500, 2500), red);
}

TEST(Editing, NumbersAndFramesAreReadAsTheyWereTyped) {
  IqvDocument document = MakePages(1);
  const IqvObject frame = document.GetPage(1).CreateObject(qvObjectTypeFrame);
  frame.SetCoordinates({1000, 3000, 5000, 4000});
  ASSERT_TRUE(frame.Attribute("Text").SetValue("שלום"));
  ASSERT_TRUE(document.SetPageNumbering(IqvPageNumbersPosition::qvPageNumbersPositionBottomCenter,
                                        "Arial,10", 0, 200, 0, 1, "עמוד #page"));
  EXPECT_THAT(SavedFile(document).Texts().at(0), AllOf(HasSubstr("שלום"), HasSubstr("עמוד")));
}

TEST(Editing, ALayerThatIsOffHidesItsObjects) {
  IqvDocument document = MakePages(1);
  const IqvObject text = AddText(document.GetPage(1), "draft", {1000, 3000, 5000, 3400});
  const IqvAttribute own = text.Attribute("LayerID");
  ASSERT_TRUE(own.SetValue(document.AddLayer("Notes")));
  // Kept as it reads back. The misspelt layer name below must be refused without changing this
  // value and without adding an undo step.
  const IqvValue notes = own.Value();
  const int levels = document.UndoLevels();
  EXPECT_FALSE(own.SetValue("Nots"));
  EXPECT_EQ(own.Value(), notes);
  EXPECT_EQ(document.UndoLevels(), levels);
  const IqvObject layer = document.Attribute("Layers").Value().ToObjects().at(0);
  ASSERT_TRUE(layer.Attribute("ViewState").SetValue("OFF"));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1"));
  // Deleting the layers keeps the objects that were on them. The text comes back because no layer
  // hides it any longer.
  document.DeleteAllLayers();
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1 draft"));
}

TEST(Editing, TheTemplateLiesBeneathThePages) {
  IqvDocument document;
  // The mode has to be on while the file is opened, since that makes it the template. Switched off
  // again, page 1 means the page above the template, and hiding the template leaves that page's
  // own text.
  document.SetTemplateMode(true);
  ASSERT_TRUE(document.Open(TestFile("examples/letter.pdf")));
  document.SetTemplateMode(false);
  AddText(document.GetPage(1), "above", {1000, 500, 5000, 900});
  EXPECT_THAT(document.GetPageText(1), AllOf(HasSubstr("Dear reader"), HasSubstr("above")));
  document.SetTemplateVisible(false);
  EXPECT_EQ(document.GetPageText(1), "above\n");
}

TEST(Editing, FontsAreFoundMeasuredAndEmbedded) {
  IqvDocument document = OpenExample("letter");
  EXPECT_EQ(document.GetFontByName("Helvetica-Bold").Type(), qvObjectTypeFont);
  EXPECT_FALSE(document.GetFontByName("Gill") || document.EmbedFont("Gill"));
  // The machine has another face in its place.
  AddText(document.GetPage(1), "above", {1000, 500, 5000, 900}, "Arial,12");
  EXPECT_TRUE(document.GetFontByName("Arial"));
  const auto [descent, ascent] = document.GetFontAttributes("Arial,10");
  // At 10 points the em is 200 twips, so a descent of 42 is 0.21 of an em and an ascent of 189
  // about 0.95.
  EXPECT_NEAR(descent, 42, 3);
  EXPECT_NEAR(ascent, 189, 10);  // by its box, which grew with its second version
  ASSERT_TRUE(document.EmbedFont("Helvetica-Bold"));
  EXPECT_THAT(SavedFile(document).Ask("pdffonts {} | grep Bold"), HasSubstr("yes"));
}

TEST(Editing, DrawsIntoTheHostsPixels) {
  IqvDocument document;
  std::vector<std::uint32_t> pixels(100 * 50, 0xFFFFFFFF);
  // The document has no page yet, so there is nothing to draw and the call has to throw instead of
  // leaving the pixels as they are.
  EXPECT_THAT(
      [&] {
        document.DrawCurrentPage({pixels, 100});
      },
      Throws<IqvException>("Failed to draw the current page"));
  document.InitBlank();
  AddBox(document.CurrentPage(), {2000, 2000, 2400, 2400}, red);
  document.SetZoomFactor(100);
  // At this zoom 20 twips make a pixel, so the box lies at 100 to 120 pixels both ways. The
  // offsets 50 and 100 move it to columns 50 to 70 and rows 0 to 20. In row 10, column 60 is
  // therefore red and column 40 white.
  document.DrawCurrentPageRT({pixels, 100}, 50, 100);
  EXPECT_EQ(pixels[10 * 100 + 60], 0xFFFF0000);
  EXPECT_EQ(pixels[10 * 100 + 40], 0xFFFFFFFF);
  // The red of the last drawing has to go first, or the count below would find it.
  std::ranges::fill(pixels, 0xFFFFFFFF);
  // The smallest int has no positive counterpart in int, so an offset that is negated or
  // subtracted in int would overflow. The box must end up outside the pixels.
  document.DrawCurrentPageRT({pixels, 100}, std::numeric_limits<int>::min(), 100);
  EXPECT_EQ(std::ranges::count(pixels, 0xFFFF0000), 0);
  // 5000 pixels do not divide into whole rows of 101, and the call rejects such a buffer.
  EXPECT_THROW(document.DrawCurrentPage({pixels, 101}), ArgumentException);
}

TEST(Editing, DashesCountInTheHostsUnits) {
  IqvDocument document;
  document.InitBlank();
  const IqvObject line = document.CurrentPage().CreateObject(qvObjectTypeLine);
  line.SetCoordinates({10, 10, 90, 10});
  line.Attribute("StrokeWidth").SetValue(0.2);
  // Dashes and gaps of 10 start with the line at column 10. With a unit of 1 the first dash covers
  // columns 10 to 20 and the gap 20 to 30, so column 15 is black and 25 white. With 20 the dash is
  // long enough to cover both.
  line.Attribute("Styles").SetValue(IqvValue::Integers{10, 10});
  for (const int unit : {1, 20}) {
    std::vector<std::uint32_t> pixels(100 * 20, 0xFFFFFFFF);
    document.DrawAllObjects({{pixels, 100}, unit, 100, 100});
    EXPECT_EQ(pixels[10 * 100 + 15], 0xFF000000);
    EXPECT_EQ(pixels[10 * 100 + 25], unit == 1 ? 0xFFFFFFFF : 0xFF000000);
  }
}

TEST(Editing, DocumentsWorkSideBySideOnThreads) {
  const auto work = [](int number) {
    IqvDocument document = OpenExample("form");
    document.Append(OpenExample("letter"));
    document.ObjectByName("name").Attribute("Value").SetValue("Worker " + std::to_string(number));
    AddText(document.GetPage(2), std::to_string(number), {400, 400, 3000, 1000});
    std::stringstream file;
    std::ostringstream png;
    EXPECT_TRUE(document.Save(file) && document.Open(file) && document.DrawPage(2, png, 36));
    return document.GetPageText(1) + png.str();
  };
  // Sized before the threads start, so each one writes to an element of its own and the vector
  // does not move meanwhile. The threads join at the end of the inner block, before the results
  // are read.
  std::vector<std::string> results(4);
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&, i] { results[i] = work(i); });
  }
  for (int i = 0; i < 4; ++i)
    EXPECT_TRUE(results[i] == work(i)) << i;
}

// Also one of two colours, which a picture of the host's own isn't.
TEST(Editing, AnEnlargedPictureLooksTheSameOnceItWasChanged) {
  for (const std::string keys : {"", "/I true"}) {
    // The picture has 8 by 2 pixels of one bit. AA and 55 are alternating bits, shifted by one
    // between the rows, which makes a chequered pattern. Enlarged to 90 points, any change in how
    // its pixels are smoothed is easy to see.
    IqvDocument document = OpenBytes(MakeEqualPages(
        "q 90 0 0 90 5 5 cm BI /W 8 /H 2 /BPC 1 /CS /G /F /AHx " + keys + " ID AA55> EI Q",
        "/MediaBox[0 0 100 100]/Resources<<>>"));
    const std::string before = PngOf(document);
    // The picture is grey already, so this changes the object and makes the library write it anew,
    // but must not change how it looks.
    ASSERT_TRUE(document.GetPage(1).Objects().at(0).Attribute("GrayScale").SetValue(1));
    EXPECT_EQ(PngOf(document), before) << keys;
    IqvMemoryStream stream;
    // The stream has to go back to its start, because Open reads from the position where saving
    // left it.
    ASSERT_TRUE(document.Save(stream) && stream.SetPosition(0) && document.Open(stream));
    EXPECT_EQ(PngOf(document), before) << keys;
  }
}

}  // namespace
