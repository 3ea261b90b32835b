// What contents look like and say.
#include "report/content/reading/page_content.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <ctime>

#include "dc/screen/windows_dc.h"
#include "pdf/document/layers/optional_content.h"
#include "platform/page_work.h"
#include "platform/system/settings.h"
#include "report/content/reading/content_interpreter.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"

namespace {

// Colours are 0xRRGGBB without the alpha that the pixels of a canvas carry above them.
constexpr std::uint32_t white = 0xFFFFFF, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF,
                        black = 0;

struct Spot {
  int x, y;  // from the lower left corner
  std::uint32_t color;
};

// A page of 100 by 100 units with this content is drawn on as many pixels, so a spot names a unit
// and a pixel alike.
struct Drawing {
  const char* name;
  std::string content;
  std::vector<Spot> spots;
};

// Spots sit close to both sides of an edge. In the first case a square of 10, doubled and moved by
// 10, covers 10 to 30: 28 is green and 32 white. The squeezed pen is 20 wide but 2 high, so the
// edge at x 20 covers 10 to 30 and the one at y 20 just 19 to 21. Colours of a shading are taken
// at the middle of a pixel: 1.5 of 100 leaves 251 of 255, 0xFB. Inline pictures without a filter
// end by their computed length, as their samples may spell EI themselves.
const Drawing drawings[] = {
    {"state and matrix",
     "q 0 1 0 rg 2 0 0 2 10 10 cm 0 0 10 10 re f Q 50 50 10 10 re f",
     {{12, 12, green}, {28, 28, green}, {32, 32, white}, {55, 55, black}}},
    {"annotations lie on top", "0 0 100 20 re f", {{95, 3, red}, {92, 3, black}}},
    {"a path counts where it is painted",
     "0 0 10 10 re 1 0 0 1 50 0 cm f",
     {{5, 5, white}, {55, 5, black}}},
    {"clips begin behind the path that makes them",
     "1 0 0 rg 20 20 20 20 re W f 0 1 0 rg 30 0 70 100 re f",
     {{25, 25, red}, {35, 35, green}, {45, 35, white}}},
    {"text clips from its end on",
     "BT /Text 100 Tf 7 Tr 10 10 Td (I) Tj ET 1 0 0 rg 0 0 100 100 re f",
     {{24, 40, red}, {60, 40, white}}},
    {"form", "1 0 0 1 10 0 cm /Red Do", {{17, 7, red}, {13, 7, white}, {27, 7, white}}},
    {"a form that calls itself", "/Loop Do 60 60 9 9 re f", {{10, 10, green}, {65, 65, black}}},
    {"a group is one picture",
     "/Half gs /Group Do",
     {{20, 20, 0xFF8080}, {50, 50, 0x8080FF}, {80, 80, 0x8080FF}}},
    {"soft mask", "/Masked gs 0 0 100 100 re f", {{25, 50, black}, {75, 50, white}}},
    {"a picture's own mask takes its place",
     "/Masked gs 100 0 0 100 0 0 cm /Veiled Do",
     {{75, 75, black}, {25, 25, white}}},
    {"a picture that is placed again and again",
     "6 0 0 6 0 0 cm /Veiled Do 1 0 0 1 2 0 cm /Veiled Do 1 0 0 1 2 0 cm /Veiled Do 1 0 0 2 2 0 cm "
     "/Veiled Do",
     {{27, 4, black}, {27, 1, white}, {39, 10, black}, {39, 4, white}}},
    {"a form whose box is a point", "/Flat Do", {{50, 50, white}}},
    {"pattern",
     "/Pattern cs /Stripes scn 0 0 100 100 re f",
     {{2, 50, green}, {7, 50, white}, {92, 50, green}}},
    {"pattern without colours",
     "/Inked cs 0 0 1 /Ink scn 0 0 100 100 re f",
     {{2, 50, blue}, {7, 50, white}}},
    {"lines take patterns too",
     "/Pattern CS /Stripes SCN 20 w 0 50 m 100 50 l S",
     {{2, 50, green}, {7, 50, white}, {2, 80, white}}},
    {"shading fills the clip",
     "0 0 100 50 re W n /Across sh",
     {{1, 25, 0xFB0004}, {98, 25, 0x0400FB}, {50, 75, white}}},
    {"glyphs that are contents take the text's colour",
     "0 0 1 rg BT /Box 20 Tf 10 10 Td (AA) Tj ET",
     {{12, 12, blue}, {48, 28, blue}, {52, 20, white}}},
    {"and its pattern",
     "/Pattern cs /Stripes scn BT /Box 20 Tf 10 10 Td (AA) Tj ET",
     {{12, 12, green}, {17, 12, white}, {42, 28, green}, {52, 20, white}}},
    {"outlines of text take patterns",
     "/Pattern CS /Stripes SCN 1 0 0 rg 8 w BT /Text 400 Tf 2 Tr 0 10 Td (I) Tj ET",
     {{52, 10, green}, {57, 8, white}, {57, 12, red}, {52, 50, red}}},
    {"a picture ends where its data does",
     "1 0 0 rg 0 0 100 100 re f 100 0 0 100 0 0 cm BI /CS /G /BPC 8 /F /AHx /W 1 /H 2 ID 00> EI",
     {{50, 52, black}, {50, 48, red}}},
    {"transfer functions hold for what is opaque",
     "/Negative gs 1 0 1 rg 0 0 20 20 re f q 20 0 0 20 20 0 cm BI /CS /RGB /BPC 8 /F /AHx /W 1 "
     "/H 1 ID 00FFFF> EI Q q 0 20 100 20 re W n /Across sh Q /Half gs 0 g 0 40 20 20 re f",
     {{10, 10, green}, {30, 10, red}, {1, 30, 0x04FFFB}, {10, 50, 0x808080}}},
    {"a gray group", "/Gray Do 1 0 0 rg 50 0 9 9 re f", {{10, 10, 0x4D4D4D}, {55, 5, red}}},
    {"picture in the content",
     "q 100 0 0 100 0 0 cm BI /CS /RGB /BPC 8 /F /AHx /W 2 /H 1 ID FF000000FF00> EI Q",
     {{25, 50, red}, {75, 50, green}}},
    {"samples that spell the end of their picture",
     "q 100 0 0 100 0 0 cm BI /CS /G /BPC 8 /W 5 /H 1 ID  EI Q EI Q 1 0 0 rg 0 0 9 9 re f",
     {{10, 50, 0x202020}, {90, 50, 0x515151}, {5, 5, red}}},
    {"or that of a gray one",
     "q 100 0 0 100 0 0 cm BI /CS /RGB /BPC 8 /W 2 /H 1 ID !! EI  EI Q 1 0 0 rg 0 0 9 9 re f",
     {{25, 50, 0x212120}, {75, 50, 0x454920}, {5, 5, red}}},
    {"a squeezed pen",
     "10 0 0 1 0 0 cm 2 w 2 20 6 60 re S",
     {{12, 50, black}, {32, 50, white}, {50, 20, black}, {50, 23, white}}},
    {"thin lines are pale, but for rules",
     "0.25 w 10 50 m 90 50 l S 10 20.5 m 60 20.5 l 90 40 l S",
     {{50, 49, black}, {30, 20, 0xBFBFBF}}},
    {"no pattern was chosen", "/Pattern cs 0 0 50 50 re f", {{25, 25, white}}},
    {"hidden layers",
     "/OC /Off BDC /Span BMC 0 0 50 50 re f EMC EMC 50 50 50 50 re f",
     {{25, 25, white}, {75, 75, black}}},
    {"words and odd numbers end nothing",
     "foo bar baz qux 1 0 0 rg 0 0 5.0E1 50 re f 0,9 0,9 1 rg 50 50 50 50re f",
     {{25, 25, red}, {75, 75, 0x0000FF}}},
    {"noise covers nothing",
     "1 0 0 rg 0 0 50 50 re f 9x 9y 0 0 20 20 re f 9x 9y 9z 0 1 0 rg 0 0 100 100 re f",
     {{25, 25, red}, {75, 75, white}}},
    {"what can be drawn is drawn",
     "Q Q /None gs /None Do 1 0 0 rg ) > ] what 3 re f EMC << /A 0 0 50 50 re f q q q (",
     {{25, 25, red}}},
};

TEST(PageContent, Draws) {
  for (const Drawing& drawing : drawings) {
    SCOPED_TRACE(drawing.name);
    TestPage document(drawing.content);
    // The content is drawn twice, once straight from its operators and once by way of the page's
    // objects. Both ways have to agree in each pixel, so a change to one of them needs the same
    // change in the other.
    qvCanvas canvas(100, 100, 0xFFFFFFFF);
    DrawOnto(canvas, document.Page());
    qvCanvas by_objects(100, 100, 0xFFFFFFFF);
    DrawObjectsOnto(by_objects, *document.document);
    for (int y = 0; y < 100; ++y)
      ASSERT_TRUE(std::ranges::equal(canvas.Row(y), by_objects.Row(y))) << "row " << y;
    for (const Spot& spot : drawing.spots) {
      // Rows of a canvas count from the top and spots from the bottom, so y 0 is row 99.
      const std::uint32_t pixel = canvas.Row(99 - spot.y)[static_cast<std::size_t>(spot.x)];
      // The three channels are compared one by one, leaving alpha out. A difference of up to 4
      // allows for rounding in blending and shading.
      for (int shift = 0; shift < 24; shift += 8) {
        EXPECT_NEAR(int(pixel >> shift & 255), int(spot.color >> shift & 255), 4)
            << "at " << spot.x << ", " << spot.y << " in " << std::hex << pixel;
      }
    }
  }
}

TEST(PageContent, BecomesObjectsInTheirOrder) {
  TestPage document("0 0 10 10 re f /Half gs /Group Do BT /Text 10 Tf 20 30 Td (Word) Tj ET");
  qvReportPage& page = *document.document->GetPage(0);
  const auto& objects = page.GetObjects();
  ASSERT_EQ(objects.size(), 4u);  // the last one is the stamp
  // Objects are measured in twentieths of a unit from the top of the page. A square 10 high at the
  // bottom of 100 lies between 90*20 and 100*20, 1800 and 2000.
  EXPECT_EQ(objects[0]->GetBoundRect(), (qvRectF{0, 1800, 200, 2000}));
  EXPECT_EQ(objects[1]->GetType(), qvObjectTypeFormXObject);
  EXPECT_EQ(objects[1]->GetTransparency()->fill_alpha, 0.5f);
  ASSERT_TRUE(objects[2]->GetText());
  EXPECT_EQ(objects[2]->GetText()->ToUTF8(), "Word");
  // The text starts at 20 30, which is 400 across and 1400 down. The point tested lies a little to
  // the right of that and above it, inside the first letter.
  EXPECT_TRUE(objects[2]->GetBoundRect().Contains(410, 1390));

  // An object may outlive its page.
  const qvRef<qvPDFObject> text = page.RemoveObject(*objects[2]);
  document.document = nullptr;
  qvCanvas canvas(100, 100);
  qvGdiplusDC dc(canvas);
  text->Draw(dc);
}

// What an export does with a large picture takes as long as a thousand small operators.
TEST(PageContent, FewOperatorsThatTakeLongEndWithTheTimeOfThePage) {
  // Spends a quarter of a second on each path, so 40 paths would need about 10 seconds against a
  // limit of one. Few operators are run, so a clock that is looked at once in many operators would
  // notice too late.
  class SlowTarget : public IqvContentTarget {
   public:
    void DrawPath(const qvContentState&, const qvPathRef&, FillRule, bool, bool) override {
      ++paths;
      for (const std::clock_t start = std::clock(); std::clock() - start < CLOCKS_PER_SEC / 4;) {
      }
    }
    int paths = 0;
  } target;
  TestPage page("");
  std::string content;
  for (int i = 0; i < 40; ++i)
    content += "0 0 9 9 re f ";
  // The limit is set before the page work begins, and the block ends that work before the setting
  // is cleared.
  qvOverrideSetting("Limits", "TimeLimit", "1");
  {
    const qvPageWork work;
    const auto context = std::make_shared<qvContentContext>(page.Page());
    qvContentInterpreter interpreter(context, target, context->GetResources(), {});
    interpreter.Run({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()});
    // EXPECT goes on after a failure, unlike ASSERT, so the setting is cleared for the tests that
    // follow in any case.
    EXPECT_FALSE(interpreter.IsComplete());
  }
  qvOverrideSetting("Limits", "TimeLimit", "");
  // About four paths fit into the second; the bound of 10 leaves room for a slow machine.
  EXPECT_LT(target.paths, 10);
}

// Each of a million lines would have a copy of them.
TEST(PageContent, ALineHasNoMoreDashesThanAnybodyDraws) {
  // Notes the number of dashes that reach the target with a path, which is after the interpreter
  // has applied its limit.
  class DashTarget : public IqvContentTarget {
   public:
    void DrawPath(const qvContentState& state, const qvPathRef&, FillRule, bool, bool) override {
      dashes = state.dashes->size();
    }
    std::size_t dashes = 0;
  } target;
  std::string content = "[";
  for (int i = 0; i < 5'000; ++i)
    content += "1 ";
  content += "] 0 d 0 0 m 9 9 l S";
  // The page is empty and serves to make a context; the content under test goes to Run directly.
  TestPage page("");
  const auto context = std::make_shared<qvContentContext>(page.Page());
  qvContentInterpreter(context, target, context->GetResources(), {})
      .Run({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()});
  // Of the 5000 lengths 256 remain, and the line is still drawn.
  EXPECT_EQ(target.dashes, 256u);
}

TEST(PageContent, SaysWhatItShows) {
  // Spaces and line ends follow from where glyphs lie. At size 10 the -600 in TJ opens a gap of 6
  // units, which reads as a space, while 20 closes up by 0.2 and does not. A letter drawn again
  // 0.2 further on is a bold one and is said once. Text 200 units to the right is off the page and
  // left out. Lines read from the right are put into reading order, so of two Hebrew letters the
  // one drawn last comes first, between the marks U+202B and U+202C.
  const std::pair<const char*, const char*> cases[] = {
      {"(One) Tj 0 -12 Td (two) Tj", "One\ntwo\n"},
      {"[(Wo) 20 (rd) -600 (gap)] TJ", "Word gap\n"},
      {"(a) Tj 20 0 Td (b) Tj", "a b\n"},
      {"/Text 40 Tf -8 Tc (We all) Tj", "We all\n"},
      {"(m) Tj 4 0 Td (w) Tj 4 0 Td ( ) Tj 2 0 Td (m) Tj", "mw m\n"},
      {"(back) Tj (\040) Tj -5 0 Td (again) Tj", "back\nagain\n"},
      {"(b) Tj 0.2 0 Td (b) Tj 5.4 0 Td (e) Tj 0.2 0 Td (e) Tj", "be\n"},
      {"[(a) 0.0 Tc -250 (b)] TJ", "a b\n"},
      {"12 TL (a) Tj (b) ' 1 2 (c) \"", "a\nb\nc\n"},
      {"(a) Tj 0 -12 TD (b) Tj T* (c) Tj", "a\nb\nc\n"},
      {"(\\344\\200) Tj", "ä€\n"},
      {"3 Tr (unseen) Tj", "unseen\n"},
      {"/None 9 Tf (found) Tj", "found\n"},
      {"(x) Tj 3 Ts /Text 7 Tf (2) Tj", "x2\n"},
      {"(x) Tj 4 Ts /Text 7 Tf (2) Tj 0 Ts /Text 12 Tf ( y) Tj", "x2 y\n"},
      {"[(f) (\\250) 440 (ur)] TJ", "fu\u0308r\n"},
      {"(in) Tj 200 0 Td (out) Tj", "in\n"},
      {"/Span << /Own true /ActualText (said) >> BDC (shown) Tj EMC ( too) Tj", "said too\n"},
      {"/Span << /ActualText (both) >> BDC (a) Tj (b) Tj EMC", "both\n"},
      {"[(\\()] TJ /Span << /ActualText <FEFFFEB3FEFC> >> BDC (x) Tj EMC [(\\))] TJ",
       "\u202B(\u0633\u0644\u0627)\u202C\n"},
      {"(of ) Tj /Span <</ActualText <FEFF05D2>>> BDC (x) Tj EMC ( ) Tj "
       "/Span <</ActualText <FEFF05D0>>> BDC (x) Tj EMC ( here) Tj",
       "of \u202B\u05D0 \u05D2\u202C here\n"},
      // A line that is read from the right, and was drawn so.
      {"40 0 Td /Span <</ActualText <FEFF05D005D1>>> BDC (xx) Tj EMC -17 0 Td (-47) Tj "
       "-12.5 0 Td /Span <</ActualText <FEFF05D205D3>>> BDC (xx) Tj EMC",
       "\u202B\u05D0\u05D1 \u200E-47 \u05D2\u05D3\u202C\n"},
  };
  for (const auto& [content, text] : cases) {
    TestPage document("BT /Text 10 Tf 10 80 Td " + std::string(content) + " ET");
    EXPECT_EQ(document.document->GetPageText(0), text) << content;
    // Building the objects changes where the text is taken from: the second call reads them
    // instead of the content, and has to say the same.
    document.document->GetPage(0)->GetObjects();
    EXPECT_EQ(document.document->GetPageText(0), text) << "by objects: " << content;
  }
}

TEST(PageContent, SaysItsGlyphsOnceAFewBytesHaveSaidMoreThanABook) {
  std::string content = "BT /Text 1 Tf 10 80 Td ";
  // A hundred uses of 100,000 letters would make 10 million from a few bytes of content.
  for (int i = 0; i < 100; ++i)
    content += "/Span /Long BDC (x) Tj EMC ";
  TestPage document(content + "(end) Tj ET");
  const auto properties = qvMakeRef<qvPDFProperties>();
  properties->ReadText("<< /ActualText (" + std::string(100'000, 'a') + ") >>");
  // The content names /Long, so the entry has to be in the resources before the text is first
  // asked for.
  document.Page().GetResourceMap().SetAt("Long", properties);
  for (const bool by_objects : {false, true}) {
    // The first round reads the content, the second the objects made from it, and the limit has to
    // hold in both.
    if (by_objects) document.document->GetPage(0)->GetObjects();
    const std::string text = document.document->GetPageText(0);
    EXPECT_LT(text.size(), 3'000'000) << by_objects;
    // Once the limit is reached, a span says its own glyph x instead of its ActualText, so the end
    // of the page is not lost.
    EXPECT_TRUE(text.ends_with("xxxend\n")) << by_objects;
    EXPECT_FALSE(document.document->GetErrors().empty());
  }
}

TEST(PageContent, SaysItsGlyphsWhenPartOfAnActualTextIsGone) {
  TestPage document(
      "BT /Text 10 Tf 10 80 Td /Span <</ActualText (both)>> BDC (a) Tj (b) Tj EMC ET");
  qvReportPage& page = *document.document->GetPage(0);
  // ActualText speaks for its whole span. With the a removed, "both" would claim more than is
  // shown, so the glyph that is left speaks for itself.
  page.RemoveObject(*page.GetObjects()[0]);
  EXPECT_EQ(document.document->GetPageText(0), "b\n");
}

TEST(PageContent, SaysNothingForGlyphsThatTheirFontGivesNoText) {
  const auto file = CorpusFile("015-arabic/habibi.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  const auto document = qvMakeRef<qvReportDoc>(PageClasses());
  ASSERT_EQ(document->OpenFile(file), PDFOpenResult::Opened);
  const std::string word = "\u062D\u064E\u0628\u064A\u0628\u064A";
  // The Arabic word is expected in reading order within the marks for right to left, and the
  // glyphs without text must leave no sign in it.
  EXPECT_EQ(document->GetPageText(0), "\u202B" + word + " habibi " + word + "\u202C \n");
}

}  // namespace
