// PostScript jobs as documents.
#include <sstream>

#include "tests/managed/postscript/jobs.h"
#include "tests/support/matches.h"

namespace {

// The box is 230 - 30 = 200 wide and 150 - 50 = 100 high. The translation moves the origin to its
// lower left corner, so whatever is appended draws within 0 to 200 and 0 to 100.
const std::string small_eps =
    "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 30 50 230 150\n%%EndComments\n30 50 translate\n";
const std::string a_box = " 10 10 20 20 rectfill ";

// "612x792/0": the size and rotation of each page.
std::vector<std::string> SizesOf(IqvDocument& document) {
  std::vector<std::string> sizes;
  // Without a last page pdfinfo describes the first page only. The pattern wants the rotation on
  // the line right after the size, which ties the two values to the same page.
  for (const auto& page : FindMatches(SavedFile(document).Ask("pdfinfo -l 99 {}"),
                                      "size: +([0-9.]+) x ([0-9.]+)[^\n]*\n[^\n]*rot: +([0-9]+)"))
    sizes.push_back(page[0] + "x" + page[1] + "/" + page[2]);
  return sizes;
}

// Builds the binary wrapper that EPS files with a preview carry. The job starts at offset 0x24 =
// 36: 8 bytes of mark and offset, 4 of length with the lowest byte first, zeros up to 30, then the
// 6 of "(view}". The length is the caller's, so that it can disagree with the job. The texts on
// both sides would upset an interpreter that read them.
std::string WithBinaryHeader(const std::string& job, std::uint32_t length) {
  std::string file("\xC5\xD0\xD3\xC6\x24\0\0\0", 8);
  for (int shift = 0; shift < 32; shift += 8)
    file += static_cast<char>(length >> shift);
  file.resize(30);
  return file + "(view}" + job + "}preview";
}

TEST(PostScriptPages, HaveTheSizesThatTheJobSays) {
  const std::string eps = "%!PS-Adobe-3.0 EPSF-3.0\n";
  const std::string whole = small_eps + a_box;
  // Marks left after the last showpage still make a page, but an empty rest doesn't, not even when
  // BeginPage has painted on it, and setpagedevice drops what wasn't shown. A box of 20 20 595 842
  // gives 612x842: the width stays at the default 612 because 595 is less, and the height grows to
  // 842. An EPS file has one page of exactly its box, however often it says showpage, and a box
  // named after the header doesn't count. The second wrapped job claims 3 bytes more than the file
  // has and still opens without an error.
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"%!\n", {"612x792/0"}},
      {"%!\n" + a_box + "showpage showpage" + a_box, {"612x792/0", "612x792/0", "612x792/0"}},
      {"%!\n" + a_box + "showpage << /PageSize [100.25 50.5] >> setpagedevice" + a_box + "showpage",
       {"612x792/0", "100.25x50.5/0"}},
      {"%!PS-Adobe-3.0\n%%BoundingBox: (atend)\n%%Orientation: Landscape\n" + a_box +
           "showpage\n%%Trailer\n%%BoundingBox: 20 20 595 842\n",
       {"612x842/90"}},
      {"%!PS-Adobe-3.0\n%%BoundingBox: 0 0 792 792\nsave << /PageSize [792 612] >> setpagedevice" +
           a_box + "showpage restore" + a_box + "showpage",
       {"792x612/0", "612x792/0"}},
      {"%!PS-Adobe-3.0\n%%BoundingBox: 24 24 571 818\n%%DocumentMedia: A4 595 842 0 () ()\n" +
           a_box + "showpage << /PageSize [100 50] >> setpagedevice" + a_box + "showpage",
       {"595x842/0", "100x50/0"}},
      {"%!\n" + a_box + "showpage" + a_box + "<< >> setpagedevice", {"612x792/0"}},
      {"%!\n<< /BeginPage {pop" + a_box + "} >> setpagedevice showpage", {"612x792/0"}},
      {whole + "3 {showpage" + a_box + "} repeat", {"200x100/0"}},
      {eps + "%%BoundingBox: 0 0 12 15\n%%HiResBoundingBox: 0 0 11.12 14.1\n", {"11.12x14.1/0"}},
      {whole + "\n%%BoundingBox: 0 0 595 842\n%%HiResBoundingBox: 0 0 595.3 841.9\n",
       {"200x100/0"}},
      {eps + "%%BoundingBox: (atend)\n" + a_box + "showpage\n%%Trailer\n%%BoundingBox: 5 5 45 35\n",
       {"40x30/0"}},
      {WithBinaryHeader(whole, static_cast<std::uint32_t>(whole.size())), {"200x100/0"}},
      {WithBinaryHeader(whole + "showpage ", static_cast<std::uint32_t>(whole.size() + 20)),
       {"200x100/0"}},
      {"\x1B%-12345X@PJL JOB\r\n@PJL ENTER LANGUAGE=POSTSCRIPT\r\n\x04%!PS\n" + a_box +
           "showpage\n\x04\x1B%-12345X@PJL EOJ\r\n\x1B%-12345X",
       {"612x792/0"}},
      {std::string(20'000, ' ') + a_box, {"612x792/0"}},
  };
  for (const auto& [job, sizes] : cases) {
    IqvDocument document = OpenJob(job);
    // Asked first, because a job that stops early may still have pages whose sizes look right.
    ASSERT_EQ(document.OpenErrorText(), "") << job;
    EXPECT_EQ(SizesOf(document), sizes) << job;
  }
}

// The comment doesn't say which way the lines run.
TEST(PostScriptPages, StandUprightWhenTheJobIsLandscape) {
  const std::string show = "/Times-Roman 9 selectfont 0 0 moveto (Lines) show showpage ";
  // The same word in a font whose letters are bitmaps, since the direction has to be found for
  // such text too.
  const std::string bitmaps =
      "<< /FontType 3 /FontMatrix [1 0 0 1 0 0] /Encoding StandardEncoding /BuildChar "
      "{pop pop 9 0 0 0 8 1 setcachedevice 8 1 true [1 0 0 1 0 0] <FF> imagemask} >> "
      "/Bits exch definefont setfont 0 0 moveto (Lines) show showpage ";
  // All these jobs say Landscape, and the text decides how the page is turned: lines that run up
  // give 90, lines that run down give 270. A page without text follows the one before it, as in
  // the second job, and gets 90 if there is none. A page that is already wider than high isn't
  // turned.
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"300 300 translate 90 rotate " + show, {"612x792/90"}},
      {"300 300 translate -90 rotate " + show + a_box + "showpage", {"612x792/270", "612x792/270"}},
      {"300 300 translate -90 rotate " + bitmaps, {"612x792/270"}},
      {"<< /PageSize [792 612] >> setpagedevice " + show, {"792x612/0"}},
      {a_box, {"612x792/90"}},
  };
  for (const auto& [job, sizes] : cases) {
    IqvDocument document = OpenJob("%!PS-Adobe-3.0\n%%Orientation: Landscape\n" + job);
    ASSERT_EQ(document.OpenErrorText(), "") << job;
    EXPECT_EQ(SizesOf(document), sizes) << job;
  }

  // The lines run up the page in each use, so different results for it come from the comments
  // around it.
  const std::string up = "\n300 300 translate 90 rotate " + show;
  // A comment within a page counts for that page and goes before the one for the document, while a
  // PageOrientation ahead of the first page holds for all of them. (atend) sends the reader to the
  // trailer. ViewingOrientation outweighs the page's own comment in the last job. Without a usable
  // comment the text is weighed: the short upright label can't outdo the turned line, but a page
  // of upright words stays at 0.
  const std::pair<std::string, std::vector<std::string>> comments[] = {
      {"%%Orientation: Portrait\n%%Page: 1 1\n%%PageOrientation: Landscape" + up + "\n%%Page: 2 2" +
           up,
       {"612x792/90", "612x792/0"}},
      {"%%PageOrientation: Landscape\n%%Page: 1 1" + up + "\n%%Page: 2 2" + up,
       {"612x792/90", "612x792/90"}},
      {"%%Orientation: (atend)\n%%Page: 1 1" + up + "\n%%Page: 2 2\n%%PageOrientation: Portrait" +
           up + "\n%%Trailer\n%%Orientation: Landscape\n",
       {"612x792/90", "612x792/0"}},
      // Labels may stand upright, and jobs without a comment have only their text
      {"%%Page: 1 1\n%%PageOrientation: landscape\n9 9 moveto /Times-Roman 4 selectfont "
       "(\\(0,0\\)) show" +
           up,
       {"612x792/90"}},
      {up + up + a_box + "showpage", {"612x792/90", "612x792/90", "612x792/90"}},
      {up + "9 9 moveto /Times-Roman 4 selectfont (Many upright words) show showpage",
       {"612x792/90", "612x792/0"}},
      {"%%Orientation: Seascape\n%%Page: 1 1" + up, {"612x792/90"}},
      {"%%ViewingOrientation: 1 0 0 1\n%%Page: 1 1\n%%PageOrientation: Landscape" + up,
       {"612x792/0"}},
  };
  for (const auto& [job, sizes] : comments) {
    IqvDocument document = OpenJob("%!PS-Adobe-3.0\n" + job);
    EXPECT_EQ(SizesOf(document), sizes) << job;
  }
}

TEST(PostScriptPages, LookAsAnotherConverterMakesThem) {
  // Takes a paint procedure from the stack and leaves a pattern. The name kind is looked up when
  // tile runs, so "/kind 2 def" in a drawing turns the tiles after it into uncoloured ones. Steps
  // of 24 around a box of 20 leave gaps of 4, and the matrix flips the cell and shifts it by 3, so
  // a lost matrix or step shows.
  const std::string tile =
      "/tile {<< exch /PaintProc exch /PatternType 1 /PaintType kind /TilingType 1 "
      "/BBox [0 0 20 20] /XStep 24 /YStep 24 >> [1 0 0 -1 3 0] makepattern} def /kind 1 def ";
  // Runs from red at x = 0 to blue at x = 200, the full width of the page. One drawing uses it
  // twice, once painted directly and once as a pattern behind a mask.
  const std::string shading =
      "<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 200 0] /Function "
      "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 1] >> >> ";
  // Every drawing stays within 200 x 100, since both sides are cropped to that box. The table of
  // 301 colours goes beyond the 256 that a PDF table can hold. Its picture has samples of 12 bits,
  // so <00012C> is 0 and 300, and {300 div 0 1} makes them blue and magenta. In the picture with 3
  // samples to a row, the 36 bits are filled up to 5 bytes. In the Lab drawing, g joins a cube and
  // a line at 6/29, where both give about 0.00886.
  const std::string drawings[] = {
      // Pens in their own space, and clips that narrow each other
      "gsave 4 1 scale 4 setlinewidth [3 6 9] 1 setdash 25 50 18 0 360 arc stroke grestore "
      "gsave 0 0 90 99 rectclip gsave 90 50 30 0 360 arc clip 1 0 0 setrgbcolor clippath fill "
      "grestore "
      "0 1 0 0 setcmykcolor 70 0 99 15 rectfill grestore 150 10 20 20 rectstroke",
      // Lines that a driver rounds to the dots of the device
      "20 20 scale 0.2 setlinewidth 1 1 8 {.32 add 1 transform round exch round exch itransform "
      "moveto 0 3 rlineto stroke} for",
      // Cells with colours, pens and text, uncoloured ones, and one inside another
      tile +
          "{pop 1 0 0 setrgbcolor 0 0 9 9 rectfill 0 0 1 setrgbcolor 3 setlinewidth 12 2 moveto 18 "
          "18 lineto stroke "
          "/Times-Bold 12 selectfont 0 11 moveto (A) show} tile setpattern 0 0 100 100 rectfill "
          "/kind 2 def [/Pattern /DeviceRGB] setcolorspace 0 .6 0 {pop 0 0 15 9 rectfill} tile "
          "setcolor 100 0 100 100 rectfill",
      tile +
          "3 3 scale {pop .25 .25 scale {pop 0 0 1 setrgbcolor 0 0 12 20 rectfill} tile setpattern "
          "4 4 scale 0 0 20 20 rectfill} tile setpattern 0 0 60 30 rectfill",
      "gsave 0 0 200 40 rectclip " + shading + "shfill grestore << /PatternType 2 /Shading " +
          shading +
          ">> matrix makepattern setpattern 0 50 translate 200 50 scale 8 1 true [8 0 0 1 0 0] "
          "<B5> imagemask",
      "[/Separation /Gold /DeviceRGB {dup .5 mul 0}] setcolorspace .9 setcolor 0 0 50 50 rectfill "
      "[/Indexed /DeviceRGB 300 {300 div 0 1}] setcolorspace 290 setcolor 50 0 50 50 rectfill "
      "gsave 100 0 translate 100 50 scale << /ImageType 1 /Width 2 /Height 1 /BitsPerComponent 12 "
      "/Decode [0 4095] "
      "/ImageMatrix [2 0 0 1 0 0] /DataSource <00012C> >> image grestore "
      "0 50 translate 200 50 scale 3 2 12 [3 0 0 2 0 0] <000800C000 C000004000> image",
      // Pictures with parts that aren't painted
      "0 1 0 setrgbcolor 0 0 200 100 rectfill 100 100 scale << /ImageType 4 /Width 2 /Height 2 "
      "/BitsPerComponent 8 /Decode [0 1] /MaskColor [128] /ImageMatrix [2 0 0 2 0 0] /DataSource "
      "<0080C0FF> >> /DeviceGray setcolorspace image 1 0 translate << /ImageType 3 /InterleaveType "
      "3 "
      "/DataDict << /ImageType 1 /Width 1 /Height 1 /BitsPerComponent 8 /Decode [0 1] /ImageMatrix "
      "[1 0 0 1 0 0] /DataSource <40> >> /MaskDict << /ImageType 1 /Width 4 /Height 2 "
      "/BitsPerComponent 1 /Decode [1 0] /ImageMatrix [4 0 0 2 0 0] /DataSource <5020> >> >> image",
      // Lab: by itself, below an ink, in a table, and in a picture
      "/g {dup 6 29 div ge {dup dup mul mul} {4 29 div sub 108 841 div mul} ifelse} def "
      "/lab [/CIEBasedABC << /RangeABC [0 100 -128 127 -128 127] /WhitePoint [.9505 1 1.089] "
      "/DecodeABC [{16 add 116 div} {500 div} {200 div}] /MatrixABC [1 1 1 1 0 0 0 0 -1] "
      "/DecodeLMN [{g .9505 mul} {g} {g 1.089 mul}] >>] def "
      "/paint {setcolor 0 0 40 99 rectfill 40 0 translate} def lab setcolorspace 50 60 40 paint "
      "[/Separation /Leaf lab {70 mul -50 40}] setcolorspace 1 paint "
      "[/Indexed lab 1 {40 mul 20 -50}] setcolorspace 1 paint lab setcolorspace 80 99 scale "
      "<< /ImageType 1 /Width 2 /Height 1 /BitsPerComponent 8 /Decode [0 100 -128 127 -128 127] "
      "/ImageMatrix [2 0 0 1 0 0] /DataSource <80C0A0 C05080> >> image",
      // Text that is turned, slanted, spaced, centred, outlined and used as a clip
      "/Times-Roman 18 selectfont 100 (Centred) stringwidth pop 2 div sub 80 moveto (Centred) show "
      "gsave 10 10 moveto 30 rotate 1.5 1 scale (Turned) show grestore "
      "/AvantGarde-Book [14 0 5 14 0 0] selectfont 70 55 moveto 9 0 32 1 .5 (a b c d) awidthshow "
      "/Helvetica-Bold findfont dup length dict copy dup /PaintType 2 put dup /StrokeWidth 40 put "
      "/Outline exch definefont 30 scalefont setfont 90 10 moveto (Pen) show "
      "/Helvetica-Bold 40 selectfont 160 10 moveto (C) false charpath clip 0 0 200 28 rectfill",
      // Letters that are bitmaps, with the first row on top and below, and turned
      "/Bits << /FontType 3 /FontMatrix [1 0 0 1 0 0] /FontBBox [0 0 9 9] /Encoding "
      "StandardEncoding /BuildChar {exch pop 9 0 1 1 9 9 setcachedevice 8 8 true 4 -1 roll 65 eq "
      "{[1 0 0 -1 -1 9]} {[1 0 0 1 -1 -1]} ifelse <80C0E0F0F8FCFEFF> imagemask} >> definefont "
      "4 scalefont setfont 10 10 moveto (AB) show 150 10 moveto 90 rotate .5 setgray (AB) show",
  };
  for (const std::string& drawing : drawings) {
    IqvDocument document = OpenJob(small_eps + drawing);
    ASSERT_EQ(document.OpenErrorText(), "") << drawing;
    // Both converters must get the very same text, header included, or the boxes wouldn't agree.
    ExpectLikeOtherConverter(small_eps + drawing, SavedFile(document));
  }
}

// Each level writes its fonts in another way.
TEST(PostScriptPages, KeepTheirTextAndEmbedEachFontOnce) {
  IqvDocument source;
  for (const int page : {1, 2}) {
    // Both pages use both fonts. That makes four uses of two fonts, so a converter that embeds
    // them for each page would be found out by the counts below.
    source.AddPage(page);
    AddText(source.GetPage(page), "Outlines " + std::to_string(page), {900, 900, 9000, 1900},
            "P052,30,400,0,0,0,0");
    AddText(source.GetPage(page), "Größe", {900, 2900, 9000, 3900}, "DejaVu Sans,30,400,0,0,0,0");
  }
  const SavedFile original(source);
  for (const std::string command :
       {"pdftops -level2 {} -", "pdftops -level3 {} -", "pdftocairo -ps {} -"}) {
    const std::string job = original.Ask(command);
    IqvDocument document = OpenJob(job);
    ASSERT_EQ(document.OpenErrorText(), "") << command;
    const SavedFile saved(document);
    // The source itself is the measure here, as it is what the job was printed from.
    ExpectSameLook(saved, original, 2);
    EXPECT_EQ(FindMatches(saved.Ask("pdffonts {}"), "yes yes").size(), 2u) << command;
    // One set of glyphs is expected in each font's descriptor, whichever of the two kinds the font
    // has become.
    EXPECT_EQ(FindMatches(saved.Ask("qpdf --qdf {} -"), "/(CharSet|CIDSet) ").size(), 2u)
        << command;
    // The other program leaves no names to its glyphs.
    if (!command.starts_with("pdftocairo")) continue;
    EXPECT_EQ(saved.Texts(), original.Texts());
  }
}

TEST(PostScriptPages, KeepTheTextOfFontsThatAreOnlyNamed) {
  // These jobs bring no font programs, so the text has to come from the encodings. The bytes 93fa
  // 967b 8cea are Shift-JIS for the three characters expected. The last job builds a font from two
  // others: codes 61 to 7a come from Times-Bold, the capital and the blank from Helvetica, and the
  // words must still come out as one line.
  const std::pair<std::string, std::string> cases[] = {
      {"/J /90ms-RKSJ-H [/HeiseiMin-W3] composefont 20 scalefont setfont 9 9 moveto "
       "<93fa967b8cea> show (ABC abc) show",
       "日本語ABC abc"},
      {"/Ryumin-Light-RKSJ-H 20 selectfont 9 9 moveto <93fa967b8cea> show", "日本語"},
      {"/CIDInit /ProcSet findresource begin 20 dict begin /Mine [/Helvetica /Times-Bold] "
       "beginrearrangedfont 1 usefont 1 beginbfrange <61> <7a> <61> endbfrange endrearrangedfont "
       "end end /Mine 20 selectfont 9 9 moveto (Latin words) show",
       "Latin words"},
  };
  for (const auto& [job, text] : cases) {
    IqvDocument document = OpenJob("%!\n" + job);
    ASSERT_EQ(document.OpenErrorText(), "") << job;
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre(text)) << job;
  }
}

// Readers know exactly the standard names, and go by the flags for all others.
TEST(PostScriptPages, NameTheirFontsAsOtherReadersKnowThem) {
  // Each font shows a plain letter and one by its glyph name, which forces an encoding of its own.
  // "Times" is close to a standard name but isn't one, so it is the one font that must be
  // embedded.
  IqvDocument document = OpenJob(
      "%!\n[/Times /Times-Roman /Helvetica /Unheard-Roman] {20 selectfont 9 9 moveto (H) show "
      "/uni0416 glyphshow} forall");
  const SavedFile saved(document);
  // The name is taken after a line break or after the plus sign of a subset prefix. The second
  // group is the column that tells whether the font is embedded.
  const auto fonts = FindMatches(saved.Ask("pdffonts {}"),
                                 R"((?:\n|\+)([A-Z][A-Za-z-]+) +Type 1C? +Custom +(yes|no))");
  EXPECT_THAT(fonts, testing::UnorderedElementsAre(
                         ElementsAre("Times", "yes"), ElementsAre("Times-Roman", "no"),
                         ElementsAre("Helvetica", "no"), ElementsAre("Unheard-Roman", "no")));
  const std::string plain = saved.Ask("qpdf --qdf {} -");
  // Both values contain the flag for serifs, 2: 34 is 32 + 2 and 6 is 4 + 2.
  EXPECT_EQ(FindMatches(plain, "/Flags (34|6)\n").size(), 2u);
  // The glyph was asked for as uni0416, and afii10024 is its name in the Adobe Glyph List. Three
  // places are expected, as many as there are fonts that aren't embedded.
  EXPECT_EQ(FindMatches(plain, "/afii10024").size(), 3u);
}

TEST(PostScriptPages, ShowMoreGlyphsOfAFontThanItHasCodes) {
  // Shows each glyph of the font once, 40 to a row and 14 points apart. Glyph 85 stands at x = 5 *
  // 14 = 70 and y = 700 - 2 * 14 = 672. A simple font has just 256 codes, so the glyphs have to be
  // spread over several. The three shown last have been used before and must still give their
  // text, with the ligature read as two letters.
  IqvDocument document = OpenJob(
      "%!\n/Times-Roman 8 selectfont /n 0 def currentfont /CharStrings get "
      "{pop n 40 mod 14 mul 700 n 40 idiv 14 mul sub moveto glyphshow /n n 1 add def} forall "
      "20 20 moveto [/afii10017 /fi /Euro] {glyphshow} forall");
  const SavedFile saved(document);
  EXPECT_THAT(saved.Texts()[0], testing::EndsWith("fi€"));
  EXPECT_THAT(saved.Ask("pdffonts {}"), HasSubstr("Times-Roman "));
}

TEST(PostScriptPages, HaveTheLettersOfABitmapFontAsText) {
  // Each letter paints its own code as eight dots: A is 41, B is 42. The procedure writes the code
  // into the same one-byte string each time, so the bits have to be taken when they are painted.
  // Keeping the string itself would give both letters the later pattern.
  IqvDocument document = OpenJob(
      "%!\n/Bits << /FontType 3 /FontMatrix [1 0 0 1 0 0] /Encoding StandardEncoding /BuildChar "
      "{9 0 0 0 8 1 setcachedevice exch pop ( ) dup 0 4 -1 roll put 8 1 true [1 0 0 1 0 0] 5 -1 "
      "roll imagemask} >> definefont setfont 2 {9 9 moveto (ABABAB) show showpage} repeat");
  // The procedures are in no file yet.
  std::ostringstream made, read;
  ASSERT_TRUE(document.DrawPage(1, made));
  const SavedFile saved(document);
  IqvDocument reopened;
  ASSERT_TRUE(reopened.Open(saved.Path()) && reopened.DrawPage(1, read));
  // Compared for truth alone, so that a failure doesn't print two pictures as text.
  EXPECT_TRUE(made.str() == read.str());
  EXPECT_THAT(saved.Texts(), ElementsAre("ABABAB", "ABABAB"));
  EXPECT_EQ(FindMatches(saved.Ask("pdffonts {}"), "Type 3").size(), 1u);
  // One picture for A and one for B, although the letters are shown six times in all on both
  // pages.
  EXPECT_EQ(FindMatches(saved.Ask("qpdf --qdf {} -"), "BI /W 8 /H 1 ").size(), 2u);
}

TEST(PostScriptPages, HaveTheTextThatTheNamesOfBitmapLettersTell) {
  // The encoding has three entries, not 256, and the codes 01 02 01 pick the second, the third and
  // the second again. The shapes say nothing of the characters, so the text can come only from the
  // names: uni53D1 and uni5C55 are the code points of the two expected.
  IqvDocument document = OpenJob(
      "%!\n/Bits << /FontType 3 /FontMatrix [1 0 0 1 0 0] /Encoding [/.notdef /uni53D1 /uni5C55] "
      "/BuildGlyph {exch pop 9 0 0 0 8 1 setcachedevice /uni53D1 eq {<3C>} {<18>} ifelse 8 1 true "
      "[1 0 0 1 0 0] 5 -1 roll imagemask} >> definefont setfont 9 9 moveto <010201> show");
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("发展发"));
}

// Some readers set all letters on each other where they have to guess the first code.
TEST(PostScriptPages, SayWhichCodesTheWidthsOfABitmapFontAreFor) {
  // The only code in use is 0, the value most easily left out as if it were missing. Both ends of
  // the range have to be written all the same. The line break in the patterns keeps 0 from
  // matching the start of a longer number.
  IqvDocument document = OpenJob(
      "%!\n/Bits << /FontType 3 /FontMatrix [1 0 0 1 0 0] /Encoding [/a] /BuildGlyph {pop pop 9 0 "
      "0 "
      "0 8 1 setcachedevice 8 1 true [1 0 0 1 0 0] {<18>} imagemask} >> definefont setfont 9 9 "
      "moveto <0000> show");
  EXPECT_THAT(SavedFile(document).Ask("qpdf --qdf --object-streams=disable {} -"),
              testing::AllOf(HasSubstr("/FirstChar 0\n"), HasSubstr("/LastChar 0\n")));
}

TEST(PostScriptPages, HoldEachInkOnce) {
  // The procedure ink wraps a name and a tint function into a Separation space. Its 27 calls use
  // three pairs: Gold with 2 div, Gold with 3 div and Teal with 3 div. So three spaces remain, as
  // one name may have two tints, and two functions, as Gold and Teal share the second.
  IqvDocument document =
      OpenJob("%!\n/ink {[/Separation 4 2 roll /DeviceGray exch] setcolorspace" + a_box +
              "} def "
              "9 {/Gold {2 div} ink /Gold {3 div} ink /Teal {3 div} ink} repeat");
  const std::string plain = SavedFile(document).Ask("qpdf --qdf {} -");
  EXPECT_EQ(FindMatches(plain, "/Separation").size(), 3u);
  EXPECT_EQ(FindMatches(plain, "/FunctionType").size(), 2u);
}

TEST(PostScriptPages, KeepTheBlackPointOfACalibratedSpace) {
  // The roll fetches the black point that forall has left below the unfinished array and
  // dictionary. The two spaces differ in nothing else, so merging them by their white point would
  // lose one. The pattern allows the number with or without its leading zero.
  IqvDocument document = OpenJob(
      "%!\n[[0 0 0] [.25 .25 .25]] {[/CIEBasedA << /WhitePoint [1 1 1] /BlackPoint 7 -1 roll >>] "
      "setcolorspace" +
      a_box + "} forall");
  const std::string plain = SavedFile(document).Ask("qpdf --qdf {} -");
  EXPECT_EQ(FindMatches(plain, "/CalGray").size(), 2u);
  EXPECT_EQ(FindMatches(plain, R"(/BlackPoint \[\s+0?\.25)").size(), 1u);
}

TEST(PostScriptPages, AreEditedLikeAnyOther) {
  IqvDocument document = OpenJob(
      small_eps + a_box +
      "/Helvetica 12 selectfont 50 50 moveto (Old) show ( words) show "
      "[/_objdef {m} /type /stream /OBJ pdfmark [{m} (<x:xmpmeta>Mine</x:xmpmeta>) /PUT pdfmark "
      "[{Catalog} {m} /Metadata pdfmark");
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  // The box and one text. The two show operators continue the same line, so they have to arrive as
  // a single object that can be edited as a whole.
  ASSERT_EQ(document.GetPage(1).ObjectCount(), 2);
  ASSERT_TRUE(FindText(document.GetPage(1), "Old words").Attribute("Text").SetValue("New text"));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("New text"));
  ASSERT_TRUE(document.Undo());
  const SavedFile saved(document);
  // An empty rectangle means that no pixel differs. The metadata, which the job sets through
  // pdfmark, is asked of the same file, so it has to outlive both the edit and the undo.
  EXPECT_EQ(saved.Show(Reader::Poppler).Difference(before), IqvRectangle());
  EXPECT_THAT(saved.Ask("pdfinfo -meta {}"), HasSubstr("Mine"));
}

TEST(PostScriptPages, StayWhenALaterOneFails) {
  // The third page stops at an addition of a number and a string, after two pages are complete.
  const std::string job = "%!\n" + a_box + "showpage" + a_box + "showpage 1 (a) add";
  IqvDocument document = OpenJob(job);
  EXPECT_EQ(document.OpenError(), IqvOpenError::Incomplete);
  EXPECT_THAT(document.OpenErrorText(), HasSubstr("page 3: typecheck in add"));
  EXPECT_EQ(document.PageCount(), 2);

  const TemporaryFolder folder;
  WriteFileBytes(folder / "in.ps", job);
  const std::string in = ShellQuote(folder / "in.ps");
  // Each command has to report the error once and end with 1, even though saving, exporting and
  // printing still write the pages there are.
  for (const auto& [command, status] : {std::pair("save " + in + " ", 1),
                                        {"export " + in + " --as docx ", 1},
                                        {"print " + in + " --to ", 1},
                                        {"redact " + in + " ", 1}}) {
    const bool redacts = command.starts_with("redact");
    const CommandResult result =
        Folvane(command + ShellQuote(folder / "out.pdf") + (redacts ? " x" : ""));
    EXPECT_EQ(result.status, status) << command;
    EXPECT_EQ(FindMatches(result.output, "typecheck").size(), 1u) << result.output;
    // Removing succeeds only if the file was there, so this checks that it was written and also
    // clears the way for the next command. For redact nothing is asked about the file.
    EXPECT_TRUE(redacts || std::filesystem::remove(folder / "out.pdf")) << command;
  }
}

TEST(PostScriptPages, CountAgainstTheMemoryOfTheirJob) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder / "folvane");
  // The program finds this through XDG_CONFIG_HOME, which is set for its run alone, so the user's
  // own settings play no part.
  WriteFileBytes(folder / "folvane/settings", "[PSInterpreter]\nMemoryLimit=4\n");
  const auto convert = [&](const std::string& job) {
    // Each job starts with a path of 999 lines, which makes every page or fill that keeps a copy
    // of it expensive.
    WriteFileBytes(folder / "in.ps", "%!\n0 0 moveto 1 1 999 {dup lineto} for " + job);
    return RunCommand("XDG_CONFIG_HOME=" + ShellQuote(folder.Path()) + " " +
                      ShellQuote(FOLVANE_PROGRAM) + " save " + ShellQuote(folder / "in.ps") + " " +
                      ShellQuote(folder / "out.pdf"));
  };
  // The loop has no end of its own. If finished pages weren't counted, the program would go on
  // taking memory.
  EXPECT_THAT(convert("{gsave fill grestore showpage 0 0 9 9 rectfill} loop").output,
              HasSubstr("VMerror"));
  // Here the job catches the error itself, so it runs to its end and the status is 0. Written out
  // in full, 900 fills of 999 lines are 899,100 lines, more than 4 MiB even at five bytes each.
  // The size checked below therefore shows that the later fills were refused.
  ASSERT_EQ(convert("900 {gsave {fill} stopped clear grestore} repeat").status, 0);
  const std::string plain =
      RunCommand("qpdf --qdf " + ShellQuote(folder / "out.pdf") + " -").output;
  EXPECT_LT(plain.size(), 4u << 20);
}

TEST(PostScriptPages, TellWhatTheyCannotHold) {
  // What decides between the last two errors is whether a page was finished. The wrapped job with
  // a length of 9999 is Damaged while it has shown nothing, and Incomplete once it has a showpage.
  const std::pair<std::string, IqvOpenError> cases[] = {
      {"Please fill in the form.", IqvOpenError::NotPDF},
      {WithBinaryHeader(small_eps, 9999), IqvOpenError::Damaged},
      {"%!\n1 (a) add", IqvOpenError::Damaged},
      {WithBinaryHeader(small_eps + a_box + "showpage ", 9999), IqvOpenError::Incomplete},
      {"%!\n/T << /FontType 42 /FontMatrix [1 0 0 1 0 0] /Encoding StandardEncoding /CharStrings "
       "<< /a 1 >> "
       "/sfnts [(no tables)] >> definefont setfont 0 0 moveto (a) show",
       IqvOpenError::Damaged},
  };
  for (const auto& [job, error] : cases)
    EXPECT_EQ(OpenJob(job).OpenError(), error) << job;

  const std::string text = " 9 selectfont 9 9 moveto (a) show";
  const auto count_errors = [](const IqvDocument& document) {
    return document.Attribute("Errors").Value().ToObjects().size();
  };
  const IqvDocument installed = OpenJob("%!\n/Courier" + text);
  EXPECT_EQ(installed.WarningLevel(), 0u);
  EXPECT_EQ(count_errors(installed), 0u);
  // A font that has to be replaced doesn't fail the job. It opens without an error, but raises the
  // warning level and leaves one entry in the list, while the installed font above leaves none.
  IqvDocument replaced = OpenJob("%!\n/Unheard" + text);
  EXPECT_EQ(replaced.OpenError(), IqvOpenError::None);
  EXPECT_NE(replaced.WarningLevel(), 0u);
  EXPECT_EQ(count_errors(replaced), 1u);
  // The picture asks for 20 rows and its data, which follow the operator in the job itself, are
  // broken. That too is noted once and doesn't keep the document from opening.
  const IqvDocument damaged = OpenJob(
      "%!\n9 9 scale 8 20 true [8 0 0 -20 0 20] currentfile /ASCIIHexDecode filter "
      "<< /K -1 /Columns 8 /Rows 20 >> /CCITTFaxDecode filter imagemask\nFF0000000000>");
  EXPECT_EQ(damaged.OpenError(), IqvOpenError::None);
  EXPECT_EQ(count_errors(damaged), 1u);
}

TEST(PostScriptPages, ComeFromOtherProducersAsFromAnotherConverter) {
  for (const std::string name :
       {"cairo3-pattern.ps", "pdftops1-type1.ps", "illustrator-10.eps", "photoshop.eps"}) {
    const auto file = CorpusFile("postscript/" + name);
    // A missing file ends the whole test as skipped, including the names that come after it.
    if (file.empty()) GTEST_SKIP() << "no corpus here";
    IqvDocument document;
    ASSERT_TRUE(document.Open(file)) << name << ": " << document.OpenErrorText();
    const std::vector<std::uint8_t> job = ReadFileBytes(file);
    ExpectLikeOtherConverter({job.begin(), job.end()}, SavedFile(document));
  }
}

}  // namespace
