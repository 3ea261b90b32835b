// Texts on pages: those that hosts make, and those that are read from content and changed.
#include "report/text/object/text.h"

#include <gmock/gmock.h>

#include "dc/text/text_line.h"
#include "report/document/report_font.h"
#include "report/model/records/record.h"
#include "report/objects/shapes/frame.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/text_stream.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/document/editing.h"
#include "tests/report/pages/test_page.h"
#include "tests/report/test_document.h"
#include "tests/report/text/readers.h"
#include "tests/support/files.h"

namespace {

using testing::HasSubstr;
using Values = std::vector<std::pair<const char16_t*, AttributeValue>>;

// The values are set in the order of the list, which matters where one attribute changes what
// another does. A refused value ends this helper but not the test that called it.
void Set(qvObject& object, const Values& values) {
  for (const auto& [name, value] : values)
    ASSERT_EQ(object.SetAttribute(name, value), S_OK) << qvString::FromWide(name).ToUTF8();
}

// The local reference ends with the function, so the result is good for as long as the document
// holds the object. The values are set after the object has joined the page.
qvText& AddText(qvReportDoc& document, const qvRect& box, const Values& values) {
  const auto text = qvMakeRef<qvText>(&document);
  text->SetBoundRect(box);
  document.AddObject(text, 0);
  Set(*text, values);
  return *text;
}

// Looks at the first page and keeps the order of its objects, on which the tests rely when they
// pick a text by index. The pointers do not keep the texts alive.
std::vector<qvText*> TextsOf(qvReportDoc& document) {
  std::vector<qvText*> texts;
  for (const auto& object : document.GetPage(0)->GetObjects()) {
    if (auto* const text = dynamic_cast<qvText*>(object.get())) texts.push_back(text);
  }
  return texts;
}

// A failure to open is noted but does not end the test, because ASSERT cannot be used in a
// function that returns a value.
qvRef<qvReportDoc> Open(const std::filesystem::path& file) {
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  EXPECT_EQ(document->OpenFile(file), PDFOpenResult::Opened);
  return document;
}

// Each glyph that an object draws.
struct Glyph {
  // Serves to compare faces by identity and does not keep the face alive.
  const qvFontFace* face;
  std::uint32_t number;
  qvPointF place;
  // Maps the em square of the glyph to the page, so it holds size, slant, turn and mirroring,
  // while the position is in place.
  qvMatrix em;
  COLORREF color;
};
// Draws the object on a device that paints nothing. DrawText lays out the run as a line, the line
// calls DrawGlyphs on the same device, and that notes what it is given, so the tests see the final
// glyphs and not the attributes they came from.
std::vector<Glyph> GlyphsOf(qvPDFObject& object) {
  struct : qvDC {
    float DrawText(const qvTextRun& run) override {
      qvTextLine(*State().font, run, reverse_text).Draw(*this);
      return run.x;
    }
    void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em,
                    std::span<const qvPlacedGlyph> glyphs) override {
      for (const qvPlacedGlyph& glyph : glyphs) {
        // Blanks have no outline and are left out, so an index here is not one into the text: in
        // "Water mill" the m is character 6 but glyph 5.
        if (face->Outline(glyph.glyph)->IsEmpty()) continue;
        drawn.push_back({face.get(), glyph.glyph, {glyph.x, glyph.y}, em, State().text_color});
      }
    }
    std::vector<Glyph> drawn;
  } dc;
  object.Draw(dc);
  return dc.drawn;
}

// Expects the glyphs of before, once moved by the matrix, to be those of now, in the same order
// and from the same faces. The tolerance is in page units; 0 asks for an exact match.
void ExpectSameGlyphs(const std::vector<Glyph>& now, const std::vector<Glyph>& before,
                      const qvMatrix& move = {}, float tolerance = 0.01f) {
  // Has to end the helper on a mismatch, as the loop uses one index for both lists.
  ASSERT_EQ(now.size(), before.size());
  for (std::size_t i = 0; i < now.size(); ++i) {
    const qvPointF place = move.Apply(before[i].place);
    // One vector stands for the whole em matrix: a change of size, a turn or a mirroring moves its
    // end. With a quarter turn (1, 1) becomes (-1, 1), for example. As a vector it ignores
    // translation, which the place has already covered.
    const qvPointF corner = move.ApplyVector(before[i].em.ApplyVector({1, 1}));
    EXPECT_TRUE(now[i].face == before[i].face && now[i].number == before[i].number) << i;
    EXPECT_NEAR(now[i].place.x, place.x, tolerance) << i;
    EXPECT_NEAR(now[i].place.y, place.y, tolerance) << i;
    EXPECT_NEAR(now[i].em.ApplyVector({1, 1}).x, corner.x, tolerance) << i;
    EXPECT_NEAR(now[i].em.ApplyVector({1, 1}).y, corner.y, tolerance) << i;
  }
}

// Kerned and spaced; turned and narrowed; slanted; mirrored.
constexpr const char* runs =
    "BT /Text 10 Tf 0.5 Tc 10 80 Td [(Wa) 80 (ter) -400 (mill)] TJ 0 Tc "
    "80 Tz 0 1 -1 0 20 10 Tm (up we go) Tj 100 Tz 1 0 0.3 1 40 50 Tm (slant) Tj "
    "1 0 0 -1 40 30 Tm (mirror) Tj ET";

// ---- Read from content ----

TEST(ReadText, SaysWhatTheContentShows) {
  TestPage page(runs);
  const auto texts = TextsOf(*page.document);
  // Each of the four show operators makes a text of its own. The -400 within the first array is
  // wide enough to be read as the blank in "Water mill".
  ASSERT_EQ(texts.size(), 4u);
  for (const auto& [index, name, value] : {std::tuple{0, u"Text", "Water mill"},
                                           {0, u"TextFont", "Helvetica,10.0000,400,0,0,0,0"},
                                           {0, u"TextFontId", "Text"},
                                           {0, u"CharSpacing", "100"},
                                           {0, u"Single line", "1"},
                                           {0, u"Left", "200"},
                                           {1, u"TextAngle", "900"},
                                           {1, u"Horizontal Scale", "80"},
                                           {1, u"CharSpacing", "0"}}) {
    EXPECT_EQ(AttributeText(*texts[index], name), value);
  }
  // The page is 100 points high and has 20 units to a point, counted from the top. The start at
  // 10, 80 is therefore 10 * 20 = 200 across and (100 - 80) * 20 = 400 down.
  EXPECT_EQ(texts[0]->MeasureTextHeight(), (qvPoint{200, 400}));
  EXPECT_FALSE(texts[0]->IsModified());

  // Its geometry is that of the glyphs, wherever they are turned.
  const qvRectF mill = texts[0]->FormatText().GetTextRangeRects({6, 9}).at(0);
  // The range 6 to 9 includes both ends and covers "mill". Its m is glyph 5, since the blank
  // before it is not among the drawn glyphs.
  EXPECT_NEAR(mill.left, GlyphsOf(*texts[0])[5].place.x, 0.1);
  EXPECT_EQ(texts[0]->GetObjectDelimitedText(mill).ToUTF8(), "mill");
  // This run starts 10 points above the lower edge, at 1800 units, and climbs, so the lowest strip
  // of the page holds its first word.
  EXPECT_EQ(texts[1]->GetObjectDelimitedText({0, 1600, 2000, 2000}).ToUTF8(), "up");
  // Its baseline is the vertical x = 400 and its letters rise to the left of it, so 350 lies
  // within them and 800 is far to the right.
  EXPECT_EQ(texts[1]->HitTestHandle({350, 1400}), qvPDFObject::Inside);
  EXPECT_EQ(texts[1]->HitTestHandle({800, 1750}), qvPDFObject::Nowhere);
}

TEST(ReadText, KeepsItsGlyphsWhenItGetsAnotherColourOrPlace) {
  TestPage page(runs);
  for (qvText* const text : TextsOf(*page.document)) {
    const auto before = GlyphsOf(*text);
    // Setting the text to what it already is must not cause a new layout, which would lose the
    // kerning of the content.
    Set(*text, {{u"TextColor", 0xFF}, {u"Text", *text->GetText()}, {u"BorderWidth", 1}});
    text->Move(33, -7);
    EXPECT_TRUE(text->IsModified());
    ExpectSameGlyphs(GlyphsOf(*text), before, qvMatrix::Translation(33, -7));
    // A COLORREF has red in its lowest byte, so 0xFF is red.
    EXPECT_EQ(GlyphsOf(*text)[0].color, 0xFFu);
  }
}

// They go where a layout would put them.
TEST(ReadText, KeepsItsGlyphsAtAnotherSizeAndSpacing) {
  TestPage page(runs);
  for (qvText* const text : TextsOf(*page.document)) {
    const Glyph first = GlyphsOf(*text)[0];
    Set(*text, {{u"TextFont", u"Helvetica,15"}, {u"WordSpacing", 700}, {u"Horizontal Scale", 120}});
    // Goes far out and back again: the result may depend on the last spacing alone, not on the way
    // there.
    for (const int spacing : {2000, 50})
      Set(*text, {{u"CharSpacing", spacing}});
    const auto stretched = GlyphsOf(*text);
    EXPECT_NEAR(stretched[0].place.y, first.place.y, 0.01);
    EXPECT_NEAR(text->GetBoundRect().Height(), text->FormatText().GetTallestHeight(), 0.01);
    // Setting its own formatted text makes the object lay itself out afresh. The glyphs that were
    // merely stretched have to be where this layout puts them, within a tenth of a unit.
    text->SetRichText(FString(*text->GetFormattedText()));
    ExpectSameGlyphs(GlyphsOf(*text), stretched, {}, 0.1f);
  }
}

TEST(ReadText, IsBoldWhenOnlyItsFontProgramSaysSo) {
  const auto file = CorpusFile("003-pdflatex-image/pdflatex-image.pdf");
  // Without the sample files the test counts as skipped, not as passed.
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  const auto document = Open(file);
  const auto texts = TextsOf(*document);
  EXPECT_EQ(qvParseFontKey(texts.front()->GetTextStyle().font.ToWide())->weight, 700);
  EXPECT_EQ(qvParseFontKey(texts.back()->GetTextStyle().font.ToWide())->weight, 400);
}

TEST(ReadText, WithoutCharactersIsNeverLost) {
  const auto file = CorpusFile("features/rotate-fonts.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  const auto document = Open(file);
  qvText& text = *TextsOf(*document).at(0);
  // The glyphs of this text have no known characters. Another font could not be given the right
  // glyphs, so that change is refused and the old glyphs stay, while spacing needs no characters
  // and works.
  ASSERT_FALSE(text.HasValidText());
  const std::size_t count = GlyphsOf(text).size();
  EXPECT_EQ(text.SetAttribute(u"TextFont", u"Courier New,9"), E_FAIL);
  EXPECT_EQ(text.SetAttribute(u"CharSpacing", 200), S_OK);
  // The record is loaded back into the same object, which must still have its glyphs although no
  // text could bring them back.
  qvRecordWriter writer;
  text.Save(writer);
  qvRecordReader reader(writer.Bytes(), document.get());
  ASSERT_TRUE(text.Load(reader));
  EXPECT_EQ(GlyphsOf(text).size(), count);
}

TEST(ReadText, ComesBackFromCopiesAndRecords) {
  TestPage page(runs);
  for (qvText* const text : TextsOf(*page.document)) {
    const auto before = GlyphsOf(*text);
    qvRecordWriter writer;
    text->Save(writer);
    // The cast relies on the record having been written by a text just above.
    const auto loaded = qvRecordReader(writer.Bytes(), page.document.get()).ReadObject();
    ExpectSameGlyphs(GlyphsOf(static_cast<qvText&>(*loaded)), before, {}, 0.1f);

    // The copy is taken before the changes and then copied back. Text, angle and font are all
    // changed in between, so whatever CopyFrom leaves out would show. Unlike the record, which may
    // differ by a tenth of a unit, a copy has to be exact.
    const auto copy = qvMakeRef<qvText>(page.document.get());
    ASSERT_TRUE(copy->CopyFrom(*text));
    Set(*text, {{u"Text", u"other"}, {u"TextAngle", 450}, {u"TextFont", u"Courier New,30"}});
    ASSERT_TRUE(text->CopyFrom(*copy));
    ExpectSameGlyphs(GlyphsOf(*text), before, {}, 0);
  }
}

TEST(ReadText, IsUntouchedAgainAfterUndo) {
  Editing editing(1);
  qvText& text = *TextsOf(*editing.document).at(0);
  const auto before = GlyphsOf(text);
  // Two attributes make two steps, which is why Undo is called twice below.
  Set(text, {{u"TextColor", 0xFF}, {u"Text", u"Seite \u0416"}});
  EXPECT_EQ(ReadWords(editing.Save()), "Seite Ж");
  ASSERT_TRUE(editing.undo.Undo() && editing.undo.Undo());
  ExpectSameGlyphs(GlyphsOf(text), before, {}, 0);
  EXPECT_EQ(GlyphsOf(text)[0].color, before[0].color);
  // The text must count as unmodified again and not just look the same, since that flag tells
  // whether it was changed from what the file holds.
  EXPECT_FALSE(text.IsModified());
  EXPECT_EQ(ReadWords(editing.Save()), "Page 1");
}

TEST(ReadText, KeepsBaselineSizeAndFontWithAnotherText) {
  TestPage page(runs);
  for (qvText* const text : TextsOf(*page.document)) {
    const Glyph first = GlyphsOf(*text)[0];
    const float width = text->GetBoundRect().Width();
    // Adds a blank and three visible letters. The Cyrillic one is thus third from the end, and the
    // k after it has to come from the old font again.
    Set(*text, {{u"Text", qvString::FromWide(text->GetText()->ToWide() + u" \u0416uk")}});
    const auto now = GlyphsOf(*text);
    ExpectSameGlyphs({now[0]}, {first});
    EXPECT_EQ(now.back().face, first.face);
    EXPECT_GT(text->GetBoundRect().Width(), width + 200);
    // The font has no code for this letter.
    const Glyph& other = now[now.size() - 3];
    EXPECT_EQ(other.number, other.face->GlyphOfCharacter(0x416));
    // Takes the distance on the page back into the em space of the first glyph. There the baseline
    // runs along x whether the run is turned, slanted or mirrored, so y has to be 0 for all four.
    const qvPointF from_first = first.em.Inverse()->ApplyVector(
        {other.place.x - first.place.x, other.place.y - first.place.y});
    EXPECT_NEAR(from_first.y, 0, 1e-3);

    // A font chosen by name replaces that of the page, so the id of the page's font becomes empty,
    // while the baseline stays where it was.
    Set(*text, {{u"TextFont", u"Courier New,25,700"}});
    EXPECT_NEAR(GlyphsOf(*text)[0].place.y, first.place.y, 0.01);
    EXPECT_TRUE(GlyphsOf(*text)[0].face->IsFixedPitch());
    EXPECT_EQ(AttributeText(*text, u"TextFontId"), "");
  }
}

TEST(ReadText, HasTheBlanksOfItsPage) {
  // The gaps lie on both sides of the limit for a blank: 160 thousandths of the font size separate
  // two words, but 140 are taken for spacing within "three". The page text and the text of the
  // object must agree on this.
  TestPage page("BT /Text 8 Tf 2 50 Td [(one)-190(two)-160(thr)-140(ee)-210(four)] TJ ET");
  EXPECT_EQ(page.document->GetPageText(0), "one two three four\n");
  EXPECT_EQ(AttributeText(*TextsOf(*page.document).at(0), u"Text"), "one two three four");
}

TEST(ReadText, KeepsSpacingAndColumnsWhenItsTextChanges) {
  struct Case {
    const char* shown;
    const char16_t* text;
    std::size_t same_before;  // glyphs at the beginning that stay where they are
    // Counted from the last glyph backwards. Blanks are not counted in either number.
    std::size_t same_behind;
  };
  // Three columns: at size 2 the gap of 9000 thousandths is 18 points wide and that of 12000 is
  // 24. The small numbers are kerning, which must not be taken for columns.
  const char* const row = "[(It)60(em)-9000(two words)-12000(1)40(2.50)]TJ";
  // In "Items two words 12.59" the 4 glyphs of "Item" stay, the s is new, and the 8 of "two words"
  // and 5 of the number keep their places behind it, 13 in all. In "Item 12.50" the middle column
  // is gone and the last one still does not move up.
  for (const Case& c : std::initializer_list<Case>{
           {row, u"Item two words 12.59", 17, 0},
           {row, u"Item two words 12.50 ", 17, 0},
           {row, u"Items two words 12.59", 4, 13},
           {row, u"Item two more words 12.50", 7, 5},
           {row, u"Item two words each 12.50", 12, 5},
           {row, u"Item two words each 12.59", 12, 5},
           {row, u"Item 12.50", 4, 5},
           {"[(1)-5000(2)-5000(3)-5000(4)]TJ", u"5 6 7 8", 0, 4},
           {"[(1)-5000(2)-5000(3)-5000(4)]TJ", u"1 2 x 3 4", 2, 2},
           {"(a      b) Tj", u"aw      b", 1, 1},
           {"[(one)-190(two)-190(three)-210(four)]TJ", u"one two three fours", 15, 0}}) {
    SCOPED_TRACE(qvString::FromWide(c.text).ToUTF8());
    TestPage page("BT /Text 2 Tf 5 50 Td " + std::string(c.shown) + " ET");
    qvText& text = *TextsOf(*page.document).at(0);
    const auto before = GlyphsOf(text);
    // Setting the same text a second time must not shift anything further.
    for (int again = 0; again < 2; ++again)
      Set(text, {{u"Text", c.text}});
    // Compares what a reader of the saved file gets. One text may come back as several, so the
    // glyphs of all parts are strung together in page order.
    const auto saved = SaveAndOpen(*page.document);
    std::vector<Glyph> now;
    for (qvText* const part : TextsOf(*saved))
      std::ranges::copy(GlyphsOf(*part), std::back_inserter(now));
    for (std::size_t i = 0; i < c.same_before; ++i)
      EXPECT_NEAR(now.at(i).place.x, before[i].place.x, 0.2) << i;
    // Starts at 1 because it counts from the end, where size() - 1 is the last glyph.
    for (std::size_t i = 1; i <= c.same_behind; ++i)
      EXPECT_NEAR(now.at(now.size() - i).place.x, before[before.size() - i].place.x, 0.2) << i;
  }
}

TEST(ReadText, PushesAColumnOnWhenThereIsNoRoom) {
  // The gap is 1000 thousandths at size 5, that is 5 points, far less than the new words need. The
  // b has to give way, with a blank still before it.
  TestPage page("BT /Text 5 Tf 5 50 Td [(a)-1000(b)]TJ ET");
  Set(*TextsOf(*page.document).at(0), {{u"Text", u"a much longer word b"}});
  EXPECT_EQ(SaveAndOpen(*page.document)->GetPageText(0), "a much longer word b\n");
}

TEST(ReadText, SaysOnceThatNoFaceHasAGlyph) {
  const auto document = MakeTestDocument();
  AddText(*document, {0, 0, 9000, 900}, {{u"Text", u"\u65E5\u672C \uD55C"}});
  // Called for its effect: the text has to be laid out before a missing glyph can be noticed.
  document->GetPageText(0);
  EXPECT_TRUE(document->GetErrors().empty());
  // Both code points are unassigned, so no face has them. Two missing glyphs, and the first text
  // being gone through again, must still give a single message.
  AddText(*document, {0, 0, 9000, 900}, {{u"Text", u"\u0378 \u0379"}});
  document->GetPageText(0);
  EXPECT_EQ(document->GetErrors().size(), 1u);
}

// The glyphs of this font are drawn by content procedures and have no outlines in a face, so the
// test looks at pixels and not at GlyphsOf.
TEST(ReadText, OfProceduresCanBeChangedToo) {
  TestPage page("BT /Box 10 Tf 10 50 Td (A) Tj ET");
  qvText& text = *TextsOf(*page.document).at(0);
  Set(text, {{u"Text", u"AAA"}, {u"TextColor", 0xFF}});
  qvCanvas canvas(100, 100, 0xFFFFFFFF);
  DrawObjectsOnto(canvas, *page.document);
  // The page has one pixel to a point. Three boxes of 10 points from x = 10 reach to 40, so 35 is
  // in the third and 45 is behind it. The canvas keeps red in the higher bytes, unlike the
  // COLORREF 0xFF set above.
  EXPECT_EQ(canvas.Row(45)[35], 0xFFFF0000);
  EXPECT_EQ(canvas.Row(45)[45], 0xFFFFFFFF);
}

// Each run is written anew, with the font that it had: simple, composite, of procedures.
TEST(ReadText, IsTheSameForOtherReadersWhenWrittenAgain) {
  const TemporaryFolder folder;
  for (const char* const name :
       {"004-pdflatex-4-pages/pdflatex-4-pages.pdf", "022-pdfkit/pdfkit.pdf",
        "015-arabic/habibi-rotated.pdf", "features/text.pdf", "features/rotate-fonts.pdf"}) {
    const auto file = CorpusFile(name);
    // Leaves the whole test, so the names after a missing file are not tried either.
    if (file.empty()) GTEST_SKIP() << "no corpus here";
    const auto document = Open(file);
    // Marks the texts as changed without changing them, so that writing them is put to the test
    // and any difference comes from the writer.
    for (qvText* const text : TextsOf(*document))
      text->SetModified(true);
    ASSERT_TRUE(document->SaveFile(folder / "again.pdf"));
    // The same reader draws both files, which allows a much narrower limit than a comparison
    // between two programs.
    EXPECT_LT(Ink::By(Reader::Mu, folder / "again.pdf").DifferenceFrom(Ink::By(Reader::Mu, file)),
              0.02)
        << name;
    EXPECT_EQ(ReadWords(folder / "again.pdf"), ReadWords(file)) << name;
    // The runs have to go on using the fonts that are there: a font added or dropped by the writer
    // would change the count.
    EXPECT_EQ(Open(folder / "again.pdf")->CollectFonts().size(), Open(file)->CollectFonts().size());
  }
}

TEST(ReadText, TakesWhatItsSubsetLacksFromAnInstalledFace) {
  const TemporaryFolder folder;
  for (const char* const name :
       {"001-trivial/minimal-document.pdf",
        "002-trivial-libre-office-writer/002-trivial-libre-office-writer.pdf"}) {
    const auto file = CorpusFile(name);
    if (file.empty()) GTEST_SKIP() << "no corpus here";
    // Some have the first one's face installed, so its font gets a name that nobody has.
    RunCommand("qpdf --qdf --object-streams=disable " + ShellQuote(file) +
               " - | sed s/CMR10/Own10/g >" + ShellQuote(folder / "own.pdf"));
    const auto document = Open(folder / "own.pdf");
    qvText& text = *TextsOf(*document).at(0);
    // Noted before the text changes, as the glyphs are later compared with this face by identity.
    const qvFontFace* const embedded = GlyphsOf(text)[0].face;
    Set(text, {{u"Text", u"Lorem XQ \u03A9\u043C\u0435\u0433\u0430 ipsum"}});
    const auto glyphs = GlyphsOf(text);
    // "Lorem", "XQ", the Greek and Cyrillic word and "ipsum" have 5 + 2 + 5 + 5 visible glyphs.
    ASSERT_EQ(glyphs.size(), 17u) << name;
    // The second subset is one of an installed face, which then serves for the whole line.
    const bool is_installed = name[2] == '2';
    // Glyphs 0 to 4 and 12 to 16 are those of "Lorem" and "ipsum", which the subset can show. In
    // the first file they keep the embedded face and 5 to 11 do not; in the second no glyph keeps
    // it.
    for (std::size_t i = 0; i < glyphs.size(); ++i)
      EXPECT_EQ(glyphs[i].face == embedded, !is_installed && (i < 5 || i >= 12)) << name << i;
    EXPECT_THAT(glyphs[5].face->FamilyName(), HasSubstr(name[2] == '1' ? "Serif" : "Sans"));

    ASSERT_TRUE(document->SaveFile(folder / "changed.pdf"));
    EXPECT_THAT(ReadWords(folder / "changed.pdf"), HasSubstr("Lorem XQ Ωмега ipsum"));
  }
}

TEST(ReadText, StaysFindableWhenInvisibleOrPatterned) {
  const TemporaryFolder folder;
  // One run is invisible, one is filled with a pattern, and one has a CMYK fill and a stroke
  // colour of its own. Their paint has to survive although a plain text colour cannot express it.
  TestPage page(
      "BT /Text 10 Tf 10 80 Td 3 Tr (scanned) Tj 0 Tr /Pattern cs /Fade scn "
      "0 -30 Td (faded) Tj 0 0 0 1 k 0 1 0 RG 0 -30 Td (ink) Tj ET");
  // Moving them makes them modified, so they are written anew.
  for (qvText* const text : TextsOf(*page.document))
    text->Move(100, 0);
  Set(*TextsOf(*page.document)[2], {{u"BorderWidth", 3}, {u"BorderColor", 0xFF}});
  ASSERT_TRUE(page.document->SaveFile(folder / "moved.pdf"));
  EXPECT_EQ(ReadWords(folder / "moved.pdf"), "scanned faded ink");
  // Here another program is compared with the drawing made by this one, so the limit is wider than
  // between two drawings of one reader.
  EXPECT_LT(Ink::By(Reader::Mu, folder / "moved.pdf").DifferenceFrom(Ink::Of(*page.document)), 0.1);
}

// ---- Made by hosts ----

TEST(NewText, IsShownAndFoundByOtherReaders) {
  struct Case {
    Values values;
    // A part of the text that other readers must find. It is not the whole, as a case may break
    // into several lines or hold several formats.
    const char* words;
  };
  const char16_t* const plain = u"Pack my box with five dozen jugs";
  const TemporaryFolder folder;
  for (const Case& c : std::initializer_list<Case>{
           {{{u"Text", plain}, {u"HorzAlign", 4}, {u"CharSpacing", 100}}, "box with five"},
           {{{u"Text", u"\u0141\u00F3d\u017A \u041C\u0438\u0440 \u03B1\u03B2 \u2603"}},
            "Łódź Мир αβ ☃"},
           {{{u"Text", u"In no font: \u0378\u0379"}}, "font: \u0378\u0379"},
           {{{u"Text", u"\u05E9\u05DC\u05D5\u05DD"}, {u"RightToLeft", true}, {u"HorzAlign", 3}},
            "שלום"},
           {{{u"FormattedText",
              u"a <b>bold</b> <fs:300000><u><fc:0000ff>big</fc></u></fs> "
              u"<hl:00ffff><i>\\<end\\></i></hl>"}},
            "<end>"},
           {{{u"Text", plain}, {u"TextAngle", -300}, {u"BackColor", 0xFFEEEE}, {u"BorderWidth", 2}},
            "Pack"},
           {{{u"Text", plain}, {u"Vertical", true}, {u"Horizontal Scale", 60}}, "five"},
           {{{u"Text", u"Outline"},
             {u"TextRenderingMode", 1},
             {u"TextColor", 0x8000},
             {u"Opacity", 60}},
            "Outline"},
       }) {
    const auto document = qvMakeRef<qvReportDoc>(PageClasses());
    document->InitBlank();
    // The values of the case come after the font, so they may override it or anything that
    // followed from it.
    Set(AddText(*document, {2000, 1000, 6000, 3400}, {{u"TextFont", u"Arial,20,400"}}), c.values);
    ASSERT_TRUE(document->SaveFile(folder / "text.pdf"));
    const Ink ours = Ink::Of(*document);
    // Each reader has its own limit, as their drawings differ from ours to different degrees.
    EXPECT_LT(Ink::By(Reader::Mu, folder / "text.pdf").DifferenceFrom(ours), 0.08) << c.words;
    EXPECT_LT(Ink::By(Reader::Poppler, folder / "text.pdf").DifferenceFrom(ours), 0.12) << c.words;
    EXPECT_THAT(ReadWords(folder / "text.pdf"), HasSubstr(c.words));
  }
}

TEST(NewText, OfAFrameTurnsWithItsPage) {
  const TemporaryFolder folder;
  TestPage page("");
  const auto frame = qvMakeRef<qvFrame>(page.document.get());
  frame->SetBoundRect(qvRect{100, 100, 1900, 1000});
  page.document->AddObject(frame, 0);
  Set(*frame,
      {{u"FormattedText", u"\u041C\u0438\u0440 of <b>words</b> in two lines"}, {u"TextGap", 3}});
  const auto before = GlyphsOf(*frame);
  ASSERT_EQ(page.document->RotatePage(0, 90), S_OK);
  // Turns the page by a quarter: x becomes 2000 - y and y becomes x, so the corner 100, 100 goes
  // to 1900, 100. The 2000 is the height of the page, which becomes its width.
  ExpectSameGlyphs(GlyphsOf(*frame), before, {0, 1, -1, 0, 2000, 0}, 0.1f);
  ASSERT_TRUE(page.document->SaveFile(folder / "frame.pdf"));
  EXPECT_LT(Ink::By(Reader::Mu, folder / "frame.pdf").DifferenceFrom(Ink::Of(*page.document)),
            0.08);
  EXPECT_EQ(ReadWords(folder / "frame.pdf"), "Мир of words in two lines");
}

TEST(NewText, StaysOnItsSpotOfThePaper) {
  TestPage page(runs);
  AddText(*page.document, {200, 200, 1200, 1200},
          {{u"FormattedText", u"two <fs:80000>small</fs> lines"},
           {u"TextAngle", 100},
           {u"HorzAlign", 2}});
  // The order counts: the turn shifts by the unscaled 2000, and the scaling then makes 3000 of it.
  // The other way round the texts would land 1000 units off.
  const qvMatrix matrix = qvMatrix{0, 1, -1, 0, 2000, 0}.Then(qvMatrix::Scale(1.5, 1.5));
  for (qvText* const text : TextsOf(*page.document)) {
    const auto before = GlyphsOf(*text);
    text->Transform(matrix);
    // The limit is one unit, a twentieth of a point.
    ExpectSameGlyphs(GlyphsOf(*text), before, matrix, 1);
  }
}

TEST(NewText, KeepsItsFormatsInStepWithItsAttributes) {
  const auto document = MakeTestDocument();
  qvText& text =
      AddText(*document, {0, 0, 9000, 900},
              {{u"TextFont", u"Courier New,10,700,0,1"}, {u"TextColor", 0xFF}, {u"Text", u"ab"}});
  // What the font and the colour say about the whole text appears as tags around it. The size is
  // in ten-thousandths of a point, so 10 points are 100000.
  EXPECT_EQ(AttributeText(text, u"FormattedText"),
            "<b><u><fc:0000ff><fs:100000>ab</fs></fc></u></b>");
  // Only what all characters had came from the font.
  Set(text, {{u"FormattedText", u"<b>a</b><b><i>b</i></b>"}, {u"TextFont", u"Courier New,12,699"}});
  // Both letters were bold, so that counts as the font's and goes with weight 699, just under
  // bold. The slant was on b alone and stays.
  EXPECT_EQ(AttributeText(text, u"FormattedText"), "<fc:0000ff>a</fc><i><fc:0000ff>b</fc></i>");
  text.SetAttributeText(u"FormattedText", u"u:<b>typed</b>");
  // The prefix before the colon is not part of the text.
  EXPECT_EQ(AttributeText(text, u"Text"), "typed");
  EXPECT_EQ(text.GetTextSegments().at(0).attribute, TextAttribute::Bold);

  Set(text, {{u"TextRenderingMode", 1}, {u"TextColor", 0xFF00}});
  // In outline mode the colour of the text is that of its stroke, so the mode is set first.
  EXPECT_EQ(AttributeText(text, u"StrokeColor"), std::to_string(0xFF00));

  Set(text, {{u"HyperLink", u"https://all.example"}});
  EXPECT_EQ(text.GetHyperLinkAt({200, 100}).ToUTF8(), "https://all.example");
  Set(text, {{u"FormattedText", u"a<h:https://b.example>b</h>"}});
  // A letter of Courier New at 12 points is 0.6 * 12 * 20 = 144 units wide. So 200 is within b and
  // 100 within a, which has lost the link that the whole text had before.
  EXPECT_EQ(text.GetHyperLinkAt({200, 100}).ToUTF8(), "https://b.example");
  EXPECT_EQ(text.GetHyperLinkAt({100, 100}).ToUTF8(), "");

  text.TakeHyperLinkAt({200, 100});
  // The link under the point becomes that of the attribute, which the formatted text alone had not
  // set.
  EXPECT_EQ(AttributeText(text, u"HyperLink"), "https://b.example");

  text.SetActive(true);
  // An active text draws nothing itself.
  EXPECT_TRUE(GlyphsOf(text).empty());
}

TEST(NewText, TakesAsMuchOfAStreamAsItHasRoomFor) {
  const auto document = MakeTestDocument();
  std::u16string all;
  // Items 49 and 99 end a paragraph, so the stream has a break in the middle of a box as well as
  // plain blanks.
  for (int i = 0; i < 120; ++i)
    all += i % 50 == 49 ? u"end\r" : u"word ";
  qvTextStream stream{FString(qvString::FromWide(all))};
  std::u16string poured;
  int boxes = 0;
  // The limit of 99 ends the loop if a box takes nothing, which would otherwise go on forever.
  for (; !stream.IsAtEnd() && boxes < 99; ++boxes) {
    // Ten words in a line, four lines.
    qvText& text = AddText(*document, {0, 0, 6010, 1100}, {{u"TextFont", u"Courier New,10"}});
    // A letter is 120 units wide, so ten words of five characters need 6000 of the 6010. Four such
    // lines take 40 words, and 120 words fill three boxes exactly.
    const int count = text.Pour(stream);
    EXPECT_EQ(count, text.GetText()->GetLength());
    EXPECT_EQ(text.FormatText().GetLines().size(), 4u);
    poured += text.GetText()->ToWide();
  }
  // Blanks and paragraph ends at the edge of a box must be neither lost nor doubled.
  EXPECT_EQ(poured, all);
  EXPECT_EQ(boxes, 3);
}

TEST(DocumentFonts, AreListedAndFoundByName) {
  TestPage page(runs);
  qvReportDoc& document = *page.document;
  AttributeValue fonts;
  document.GetAttribute(u"Fonts", fonts);
  std::vector<std::string> kinds;
  for (const auto& font : fonts.Take<AttributeValue::Objects>())
    kinds.push_back(AttributeText(*font, u"Subtype") + " " + AttributeText(*font, u"Embedded"));
  // The order in which a document lists its fonts is left open.
  EXPECT_THAT(kinds, testing::UnorderedElementsAre("Type0 0", "Type1 0", "Type1 0", "Type3 1"));

  const auto font = document.GetFontByName(qvString::FromUTF8("Helvetica"));
  ASSERT_TRUE(font);
  // A font of the document can be looked at by hosts but not renamed.
  EXPECT_EQ(font->SetAttribute(u"Name", u"Other"), E_ACCESSDENIED);
  EXPECT_FALSE(document.GetFontByName(qvString::FromUTF8("Garamond")));
  // The name within the page resources and the name of the font itself must lead to the same
  // object, not to an equal one.
  EXPECT_EQ(document.FindFont(qvString::FromUTF8("Text")).get(), &font->GetFont());
  // No font of the page has this name, so it is taken as a description of a face and size. The
  // descent of 60 units is 3 points, three tenths of the size.
  EXPECT_NEAR(qvLineDescent(*document.FindFont(qvString::FromUTF8("Courier New,10"))), 60, 2);
}

}  // namespace
