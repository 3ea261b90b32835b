// Fonts and text as jobs see them, and the glyphs that reach a client.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "platform/fonts/installed_fonts.h"
#include "psinterpreter/execution/instance.h"
#include "psinterpreter/fonts/font_program.h"
#include "psinterpreter/output/records.h"
#include "tests/support/files.h"

namespace {

// `/Key boxes` defines a font whose A is a box of 300 units and 500 wide, B the same and 600 wide.
constexpr std::string_view small_fonts = R"(
/box <8BF8880D EF16 F7C006 F7C007 FBC006 090E> def
/wide <8BF8EC0D EF16 F7C006 F7C007 FBC006 090E> def
/boxes {<< /FontType 1 /FontName /Boxes /FontMatrix [.001 0 0 .001 0 0] /FontBBox [0 0 600 300]
  /Encoding StandardEncoding /PaintType 0 /Private << /lenIV -1 /BlueValues [] >>
  /CharStrings << /.notdef <8B8B0D0E> /A box /B wide >> >> definefont} def
/variant {findfont dup length dict begin {1 index /FID ne {def} {pop pop} ifelse} forall
  {def} forall currentdict end /Variant exch definefont 10 scalefont setfont} def
/procedures {/build exch def << /FontType 3 /FontMatrix [.125 0 0 .125 0 0] /FontBBox [0 0 0 0]
  /Encoding StandardEncoding /BuildChar /build load >> /Drawn exch definefont 2 scalefont setfont} def
/cids {/CIDInit /ProcSet findresource begin 20 dict begin
  /CIDFontName /Numbered def /CIDFontType 0 def /FontBBox [0 0 600 300] def /CIDCount 3 def
  /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> def
  /CIDMapOffset 0 def /FDBytes 0 def /GDBytes 1 def
  /FDArray [<< /FontType 1 /FontMatrix [.001 0 0 .001 0 0] /Private << /lenIV -1 >> >>] def
  (Hex) 42 StartData} def
/at {currentpoint exch = =} def /width {stringwidth exch = =} def
/Boxes boxes 10 scalefont setfont 0 0 moveto
)";
// StartData is told to expect 42 bytes, counted after the hexadecimal digits are decoded. With
// CIDCount 3, FDBytes 0 and GDBytes 1, they start with four one-byte offsets, one for each glyph
// and one for the end. Whoever changes the length of a glyph has to adjust the offsets behind it
// and the 42 in the definition of cids.
constexpr std::string_view cid_data =
    " cids 040819 2A 8B8B0D0E 8BF8880D EF16 F7C006 F7C007 FBC006 090E "
    "8BF8EC0D EF16 F7C006 F7C007 FBC006 090E> ";

// Runs a whole job in its constructor and keeps what came out. The interpreter reports back
// through the private base class, so the three public members are complete once the object exists.
// Text printed, fonts replaced and the name of a final error share one string, which lets a table
// row expect them in order.
class FontJob : private psClient {
 public:
  explicit FontJob(const std::string& text, bool use_system_fonts = false) {
    psInstance instance;
    // Client and settings are in place before psiCreate, so nothing the interpreter reports or
    // reads from then on can miss them.
    instance.client = this;
    instance.settings.use_system_fonts = use_system_fonts;
    const std::string job = std::string(small_fonts) + text;
    EXPECT_EQ(psiCreate(instance), 0);
    psiAddInput(instance, {reinterpret_cast<const std::uint8_t*>(job.data()), job.size()});
    // An error doesn't fail the test by itself; its name is added behind whatever the job printed
    // before it.
    if (psiRun(instance) != 0) output += instance.failure->name + " ";
    psiDestroy(instance);
    // The = operator ends its output with a newline, which becomes the blank between two results.
    // The blank after the last one is cut off, so a job whose output ends in neither newline nor
    // blank would lose a real character.
    std::ranges::replace(output, '\n', ' ');
    if (!output.empty()) output.pop_back();
  }

  std::string output;
  // Glyph records and the other records are kept apart, each in the order of arrival; how the two
  // kinds alternated is not recorded.
  std::vector<psGlyphRecord> runs;
  std::vector<psOutputRecord> drawings;

 private:
  void OnOutputRecord(const psOutputRecord& record) override {
    const auto* const run = std::get_if<psGlyphRecord>(&record);
    run ? runs.push_back(*run) : drawings.push_back(record);
  }
  void OnStandardOutput(std::string_view text) override { output += text; }
  // A job that names a font nobody has still succeeds. The notice makes the substitution visible,
  // and its absence in other rows proves that their own font was used.
  void OnFontReplaced(std::string_view name, std::string_view) override {
    output += "replaced:" + std::string(name) + " ";
  }
};

TEST(Fonts, MoveAndMeasureAsTheLanguageSays) {
  // The CID rows put these definitions in front. CIDs 1 and 2 are the boxes 500 and 600 wide, so
  // at size 10 they advance by 5 and 6, and <00010002> measures 11. Written vertically, a glyph
  // without metrics of its own moves down by one em, which is the -10 expected.
  const std::string cids(cid_data);
  // Of two fonts, the second of them twice as large.
  const auto mapped = [](const std::string& type) {
    // The argument is pasted into the dictionary behind /FMapType, so it can bring further entries
    // along, as the row with /SubsVector does. An A of the first font is 5 wide and one of the
    // second 10. With mapping 3, the escape byte FF and a font number switch fonts:
    // <41FF0141FF0041> gives 5 + 10 + 5 = 20.
    return "/Mapped << /FontType 0 /FontMatrix [1 0 0 1 0 0] /Encoding [0 1] /FDepVector "
           "[currentfont dup 2 scalefont] /FMapType " +
           type + " >> definefont setfont ";
  };
  // At size 10 an A advances by 5 and a B by 6. In the third row, ashow adds 1,2 per glyph and
  // reaches 13,4; widthshow adds 5 to the two B's, 5 + 6 + 6 + 10 = 27, and reaches 40; awidthshow
  // adds 1 to both and raises the A by 1, which ends at 53,5. In the fourth, the third letter has
  // no entry in [1 2] and falls back on its own width: 1 + 2 + 5 = 8. Drawn fonts scale by 0.125 *
  // 2, so a width of 20 becomes 5.
  const std::pair<std::string, std::string> cases[] = {
      {"(AB) width (AB) show at", "11.0 0.0 11.0 0.0"},
      {"currentfont [0 2 -2 0 0 0] makefont setfont 3 3 scale (A) width (A) show at",
       "0.0 10.0 0.0 10.0"},
      {"1 2 (AB) ashow at 5 0 66 (ABB) widthshow at 0 1 65 1 0 (AB) awidthshow at",
       "13.0 4.0 40.0 4.0 53.0 5.0"},
      {"(ABA) [1 2] xshow at (AB) [1 2] yshow at (AB) [1 2 3 4] xyshow at",
       "8.0 0.0 8.0 3.0 12.0 9.0"},
      {"/B glyphshow at {3 array astore ==} (AB) cshow", "6.0 0.0 [65 5.0 0.0] [66 6.0 0.0]"},
      {"(AB) true charpath at pathbbox 4 array astore 1 3 getinterval 2 get =", "11.0 0.0 3.0"},
      {"newpath (A) show", "nocurrentpoint"},
      {"{= = 1 0 rmoveto} (ABA) kshow at", "66 65 65 66 18.0 0.0"},
      // Copies, and fonts that take the place of others
      {"<< /Metrics << /A 100 /B [0 0 200 300] >> >> /Boxes variant (AB) width", "3.0 3.0"},
      {"<< /WMode 1 /Metrics2 << /A [0 -900 0 0] >> >> /Boxes variant (A) width", "0.0 -9.0"},
      {"<< /CDevProc {pop 10 -1 roll 2 mul 10 1 roll} >> /Boxes variant (A) width", "10.0 0.0"},
      {"<< /Encoding [/B] >> /Boxes variant <00> width << /Encoding [/A] >> /Boxes variant "
       "/Variant 10 selectfont <00> width",
       "6.0 0.0 5.0 0.0"},
      {"<< /CharStrings << /A <8BFF> >> >> /Boxes variant (A) show", "invalidfont"},
      // A glyph that asks the font for its width
      {"<< /CharStrings << /A <8BF75CF7C08D8F0C100C110D0E> >> /Private << /lenIV -1 /OtherSubrs "
       "[{} {} {} {} {currentpoint pop pop sub FontMatrix length add 394 add}] >> >> /Boxes "
       "variant "
       "(A) width countdictstack = count =",
       "5.0 0.0 3 0"},
      // One that asks it where to begin
      {"<< /CharStrings << /A <8BF8880D8B8F0C100C110C110C21EF06EF07090E> >> /Private << /lenIV -1 "
       "/OtherSubrs [{} {} {} {} {100 200}] >> >> /Boxes variant newpath 0 0 moveto "
       "(A) false charpath pathbbox 4 array astore ==",
       "[2.0 1.0 3.0 2.0]"},
      {"<< /CharStrings << /A <8B8B8F0C100C110D0E> >> /Private << /lenIV -1 /OtherSubrs "
       "[{} {} {} {} {begin}] >> >> /Boxes variant {(A) show} stopped = countdictstack =",
       "true 3"},
      {"save /Inner boxes pop restore FontDirectory /Inner known = "
       "/Boxes undefinefont /Boxes /Font resourcestatus =",
       "false false"},
      // Installed fonts
      {"/Times-Roman 10 selectfont (Hi) width currentfont /FontName get ==",
       "10.0 0.0 /Times-Roman"},
      {"<< /Encoding ISOLatin1Encoding >> /Helvetica variant <E9> width", "5.56 0.0"},
      {"/Symbol 10 selectfont (a) width /ZapfDingbats 10 selectfont (a) width",
       "6.31 0.0 7.89 0.0"},
      {"/Arial 10 selectfont /fi glyphshow /uni0041 glyphshow currentpoint pop round =", "12.0"},
      {"/Helvetica-Narrow-Bold 10 selectfont (a) width", "4.56 0.0"},
      {"/Unused findfont pop /Unheard 10 selectfont (a) show (a) show", "replaced:Unheard"},
      {"/Courier /Font resourcestatus = clear /Unheard /Font findresource",
       "true undefinedresource"},
      {"<< /FontName /Courier /CharStrings 1 dict /Implementation 0 >> /Boxes variant (A) width "
       "currentfont /CharStrings get /A box put (A) width",
       "6.0 0.0 5.0 0.0"},
      {"<< /CharStrings 1 dict >> /Boxes variant (A) show (B) show", "replaced:Boxes"},
      // Procedures
      {"<< /FontType 3 /FontMatrix [1 0 0 1 0 0] /BuildGlyph {} /BuildChar {0 setcharwidth} >> "
       "setfont (A) width",
       "65.0 0.0"},
      {"/Bits << /CIDFontType 4 /FontMatrix [1 0 0 1 0 0] >> definefont dup 2 scalefont setfont "
       "/BitmapFontInit /ProcSet findresource begin [9 0 1 0 9 2] <FF81> 65 3 index addglyph end "
       "/T4Procs get 66 {pop pop 4 0 setcharwidth} put (AB) width",
       "26.0 0.0"},
      {"{pop pop (run) = 20 0 0 0 9 9 setcachedevice} procedures (AA) width 1 0 (AA) ashow at",
       "run 10.0 0.0 12.0 0.0"},
      {"{exch pop 65 eq {20 4 setcharwidth} if} procedures (AB) show at /A glyphshow at",
       "5.0 1.0 10.0 2.0"},
      {"{pop pop 0 0 moveto (A) show} procedures (A) show", "execstackoverflow"},
      // Composite fonts
      {"/Two << /FontType 0 /FMapType 2 /FontMatrix [2 0 0 2 0 0] /Encoding [1 0] "
       "/FDepVector [currentfont /Boxes findfont] >> definefont setfont <01410042> width <01> show",
       "11.2 0.0 rangecheck"},
      {mapped("3") + "<41FF0141FF0041> width", "20.0 0.0"},
      {mapped("7") + "<41FF0141FFFF0041> width", "rangecheck"},
      {mapped("8") + "<410E41410F410E> width", "30.0 0.0"},
      {mapped("6 /SubsVector <00424201>") + "<4183> width", "15.0 0.0"},
      {mapped("10") + "(A) show", "invalidfont"},
      {cids + "/H /Identity-H [/Numbered] composefont 10 scalefont setfont <00010002> width "
              "{pop pop ( ) dup 0 4 -1 roll put show} <0002> cshow at "
              "/V /Identity-V [/Numbered] composefont 10 scalefont setfont <0001> width",
       "11.0 0.0 6.0 0.0 0.0 -10.0"},
      {cids + R"(/CIDInit /ProcSet findresource begin 9 dict begin begincmap
         2 begincodespacerange <00> <7F> <8000> <FFFF> endcodespacerange
         1 begincidrange <41> <42> 1 endcidrange 1 begincidchar <8001> 2 endcidchar endcmap
         /Base currentdict /CMap defineresource pop end
         9 dict begin begincmap /Base usecmap 1 begincidchar <42> 1 endcidchar
         1 usefont 1 beginbfchar <43> /B endbfchar endcmap /More currentdict /CMap defineresource pop end end
         /Base /Base [/Numbered] composefont 10 scalefont setfont <41428001> width
         /More /More [/Numbered /Boxes] composefont 10 scalefont setfont <42800143> width)",
       "17.0 0.0 17.0 0.0"},
      {cids + "/H /Identity-H [/Numbered] composefont begin FontBBox length = PaintType = "
              "FontInfo /ItalicAngle get = EscChar =",
       "4 0 0 0"},
      // Its pieces come one by one; one that has another glyph in a place is another font.
      {"/piece {/all exch def /P << /CIDFontName /P /CIDFontType 0 /CIDCount 9 /FontBBox [0 0 9 9] "
       "/CIDSystemInfo << >> /FDBytes 0 /GlyphDirectory all /FDArray [<< /FontType 1 /FontMatrix "
       "[.001 0 0 .001 0 0] /Private << /lenIV -1 >> >>] >> /CIDFont defineresource pop /F "
       "/Identity-H [/P] composefont 10 scalefont setfont} def << 0 <8B8B0D0E> 1 box >> piece "
       "currentfont << 0 box 2 wide >> piece <00010002> width setfont <0002> width << 1 wide >> "
       "piece <0001> width",
       "11.0 0.0 6.0 0.0 6.0 0.0"},
      // So is one with other codes, whatever they are called.
      {cids + "/mapped {/cid exch def /CIDInit /ProcSet findresource begin 9 dict begin begincmap "
              "/CMapName /My def "
              "1 begincodespacerange <00> <FF> endcodespacerange 1 begincidchar <41> cid "
              "endcidchar endcmap /My currentdict /CMap defineresource pop end end "
              "/F /My [/Numbered] composefont 10 scalefont setfont <41> width} def "
              "1 mapped 2 mapped",
       "5.0 0.0 6.0 0.0"},
      {cids + "/J /90ms-RKSJ-H [/Numbered] composefont setfont {pop pop =} <4182A0> cshow", "8 75"},
  };
  // Each row gets an interpreter of its own, so fonts it defines or changes can't reach the next
  // row. This also makes counts exact: the row that prints "run" draws the A four times yet
  // expects the word once, because the glyph is taken from the cache afterwards.
  for (const auto& [job, expected] : cases)
    EXPECT_EQ(FontJob(job).output, expected) << job;
}

// A client can reuse what it made from a program as long as the pointer stays the same. Another
// name, another encoding, an equal font defined anew after save and an additional glyph all leave
// it alone. A different glyph under a name already in use needs another program.
TEST(Fonts, ShareAProgramAsLongAsTheyAreTheSame) {
  const FontJob job(R"(
    (A) show << /FontName /Other /Encoding [/B] >> /Boxes variant <00> show
    save /Boxes boxes setfont (B) show restore
    /Boxes findfont dup setfont /CharStrings get dup /C box put (C) show /A wide put (A) show
    /box /wide load def /Boxes boxes setfont (A) show)");
  ASSERT_EQ(job.runs.size(), 6u) << job.output;
  for (const int same : {1, 2, 3})
    EXPECT_EQ(job.runs[same].program, job.runs[0].program) << same;
  // Run 4 follows a change of A within the same font, run 5 a new definition of boxes whose A is
  // the wide one. Both must show the new width of 600.
  for (const int other : {4, 5}) {
    EXPECT_NE(job.runs[other].program, job.runs[0].program);
    EXPECT_EQ(job.runs[other].glyphs[0].glyph->width.x, 600);
  }
  // The record of the first run still has the old glyph, although the job replaced A in that very
  // font later.
  EXPECT_EQ(job.runs[0].glyphs[0].glyph->width.x, 500);
}

// The job defines its own font under the name of an installed one. Where the setting allows it,
// the installed face supplies the glyphs, but the advance stays the job's 5.0, so the layout of
// the page doesn't shift.
TEST(Fonts, GiveWayToInstalledOnesWhenTheUserWantsThat) {
  const std::string job =
      "/Boxes findfont dup length dict copy dup /Implementation undef dup /FontName /Helvetica put "
      "/Helvetica exch definefont 10 scalefont setfont (A) show at";
  for (const bool wanted : {false, true}) {
    const FontJob run(job, wanted);
    EXPECT_EQ(run.output, "5.0 0.0");
    EXPECT_EQ(run.runs.at(0).program->Describe().face != nullptr, wanted);
  }
}

// Driver fonts have made-up names for themselves and their glyphs. The original name and style
// lead to the installed bold face, and GlyphNames2Unicode tells which character g7 is.
TEST(Fonts, OfADriverFindTheInstalledOneThatTheyWereMadeOf) {
  const FontJob job(R"(
    << /FontName /TTE1t00 /Implementation 0 /Encoding [/g7 /g8] /CharStrings << /g7 box /g8 box >>
       /FontInfo << /OrigFontName (Times New Roman) /OrigFontStyle (Bold)
                    /GlyphNames2Unicode << /g7 <00E9> >> >> >> /Boxes variant <0001> show)",
                    true);
  // One string gives two runs: g8 has no character assigned, so it can't be looked up in the
  // installed face and is drawn from the job's own outline.
  ASSERT_EQ(job.runs.size(), 2u) << job.output;
  const auto face = job.runs[0].program->Describe().face;
  ASSERT_TRUE(face);
  EXPECT_TRUE(face->IsBold());
  EXPECT_EQ(job.runs[0].glyphs[0].glyph->number, face->GlyphOfCharacter(U'é'));
  EXPECT_FALSE(job.runs[1].program->Describe().face);
}

// A glyph that begins with setcachedevice takes the colour in force where it is shown, and its own
// setgray has no effect. One that begins with setcharwidth brings its own colour. What is replayed
// for a later place must therefore take colour, clip and position from there.
TEST(Fonts, ReplayProceduresWithTheColourAndClipOfEachPlace) {
  const FontJob job(R"(
    {exch pop 65 eq {20 0 0 0 9 9 setcachedevice} {20 0 setcharwidth} ifelse
     .5 setgray 0 0 4 4 rectfill} procedures
    .25 setgray (A) show 0 0 99 99 rectclip 0 20 moveto 2 2 scale .75 setgray (AB) show
    /Bits << /CIDFontType 4 /FontMatrix [1 0 0 1 0 0] >> definefont dup setfont
    /BitmapFontInit /ProcSet findresource begin [9 0 1 0 9 2] <FF81> 65 3 index addglyph
    (A) show removeall end (A) show at)");
  // The clip and scale come before the second line of text, so the point is 10,10 in doubled
  // units; the bitmap glyph adds 9. After removeall the same code neither draws nor moves, which
  // is also why there are four drawings and not five.
  EXPECT_EQ(job.output, "19.0 10.0");
  ASSERT_EQ(job.drawings.size(), 4u);
  // The square of 4 units shrinks by 0.25 to 1, and the later scale doubles it to 2. The A
  // advances by 20 * 0.25 * 2 = 10, where the B begins. The first A was shown before the clip was
  // set.
  const std::tuple<qvRectF, float, bool> expected[] = {
      {{0, 0, 1, 1}, 0.25f, false}, {{0, 20, 2, 22}, 0.75f, true}, {{10, 20, 12, 22}, 0.5f, true}};
  for (std::size_t i = 0; i < 3; ++i) {
    const auto& paint = std::get<psPaintRecord>(job.drawings[i]);
    EXPECT_EQ(std::tuple(paint.path->Bounds(), paint.color->values[0], paint.clip != nullptr),
              expected[i]);
  }
  // The bitmap's box runs from 1,0 to 9,2 and is doubled: 8 * 2 = 16 wide and 2 * 2 = 4 high,
  // starting one unit, or 2, to the right of 20,20.
  EXPECT_EQ(std::get<psImageRecord>(job.drawings[3]).matrix, (qvMatrix{16, 0, 0, 4, 22, 20}));
}

// Writes the bytes as a PostScript hexadecimal string. The callers that compare digits have to
// step over the opening bracket.
std::string InHexadecimal(ByteView bytes) {
  std::string text = "<";
  for (const std::uint8_t byte : bytes)
    text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
  return text + ">";
}

TEST(Fonts, TellWhatTheirJobSaysOfALine) {
  const auto file = qvFindFont({.family = "Liberation Serif"}).Face()->GetProgram();
  psSfnts program;
  program.Append(*file);
  ASSERT_TRUE(program.ReadDirectory());
  qvFontTables tables;
  // The post table is left out on purpose, so that the line and slant values can only come from
  // the job's dictionary.
  for (const char* tag : {"head", "hhea", "maxp", "hmtx"})
    tables[tag] = program.ReadTable(tag);
  const Bytes without_post = qvWriteFontFile(tables, true);
  psSfnts bare;
  bare.Append(without_post);
  ASSERT_TRUE(bare.ReadDirectory());
  const auto post_of = [](const psSfnts& source) {
    const auto face = qvFontFace::FromMemory(std::make_shared<const Bytes>(
        psTrueTypeBuilder(source).Write({"T", "Italic"}, {},
                                        {.numbers = {{"ItalicAngle", {-12.5}},
                                                     {"UnderlinePosition", {-0.125}},
                                                     {"UnderlineThickness", {100}},
                                                     {"isFixedPitch", {1}}}})));
    return face ? InHexadecimal(qvReadFontTable(*face, "post")).substr(1, 32) : "";
  };
  // Behind the version, -12.5 is written as a 16.16 fixed-point number, FFF38000. The position
  // -0.125 is a fraction of the em: times 2048 it is -256, or FF00. The thickness of 100 is taken
  // as font units already, 0064. The last four bytes hold isFixedPitch.
  EXPECT_EQ(post_of(bare), "00030000FFF38000FF00006400000001");
  // A table that the font brings along wins over the dictionary. The version is left out of the
  // comparison, so eight digits are skipped on one side and, with the bracket, nine on the other.
  EXPECT_EQ(post_of(program).substr(8), InHexadecimal(program.ReadTable("post")).substr(9, 24));
}

// As printer drivers do it: a program without glyphs, which follow when they are needed.
TEST(Fonts, BuildATrueTypeProgramOfGlyphsThatComeOneByOne) {
  const auto face = qvFindFont({.family = "Liberation Serif"}).Face();
  psSfnts whole;
  const auto file = face->GetProgram();
  whole.Append(*file);
  ASSERT_TRUE(whole.ReadDirectory());
  qvFontTables tables;
  for (const char* tag : {"head", "hhea", "maxp", "hmtx", "post"})
    tables[tag] = whole.ReadTable(tag);
  Bytes bare = qvWriteFontFile(tables, true);
  // A string in sfnts that has an odd length ends with a byte of padding. The file is split after
  // 100 real bytes, and this zero makes the first string 101 long; a reader that kept it would
  // shift everything behind it.
  bare.insert(bare.begin() + 100, 0);
  const std::uint32_t number = face->GlyphOfCharacter(U'é');
  // The accented letter is composed of two other glyphs. Their data has to be sent as well, or the
  // outline would lack its parts.
  std::vector<std::uint32_t> needed = qvPartsOfGlyph(whole.ReadGlyph(number).data);
  ASSERT_EQ(needed.size(), 2u);
  needed.push_back(number);
  std::string job =
      "/T << /FontType 42 /FontMatrix [1 0 0 1 0 0] /Encoding [/eacute] /CharStrings << /.notdef 0 "
      ">> "
      "/GlyphDirectory 1 dict /sfnts [" +
      InHexadecimal(ByteView(bare).first(101)) + InHexadecimal(ByteView(bare).subspan(101)) +
      "] >> definefont dup setfont begin <00> show "
      "CharStrings /eacute " +
      std::to_string(number) + " put ";
  for (const std::uint32_t one : needed)
    job += "GlyphDirectory " + std::to_string(one) + InHexadecimal(whole.ReadGlyph(one).data) +
           " put ";
  // The first show comes before any glyph data, the second after it, and the last names a glyph
  // number that doesn't exist. The sole output, invalidfont, thus belongs to the third.
  const FontJob run(job + "<00> show CharStrings /eacute 65535 put <00> show");
  EXPECT_EQ(run.output, "invalidfont");
  const psGlyphRecord& shown = run.runs.at(1);
  // Glyphs that arrive later extend the program and don't replace it, so a client sees one font
  // throughout.
  EXPECT_EQ(shown.program, run.runs[0].program);
  EXPECT_EQ(shown.glyphs[0].glyph->text, u"é");

  const auto built = qvFontFace::FromMemory(std::make_shared<const Bytes>(
      shown.program->true_type->Write({"T", "Regular"}, {{U'é', number}})));
  ASSERT_TRUE(built);
  // Glyph numbers are kept when the font is written out again, since composite glyphs refer to
  // their parts by number.
  EXPECT_EQ(built->GlyphOfCharacter(U'é'), number);
  EXPECT_EQ(built->GlyphOfName("eacute"), number);
  EXPECT_EQ(built->Advance(number), face->Advance(number));
  EXPECT_TRUE(
      std::ranges::equal(built->Outline(number)->Points(), face->Outline(number)->Points()));
}

// The other reader leaves out a last line that only closes a figure, and has whole units.
bool LiesOn(const qvPath& some, const qvPath& all) {
  // Compares points by place, whatever their order, with a tolerance of one unit per axis. It
  // tells only that the first path has no point foreign to the second, so the caller asks in both
  // directions. An empty first path passes.
  return std::ranges::all_of(some.Points(), [&](qvPointF a) {
    return std::ranges::any_of(all.Points(), [&](qvPointF b) {
      return std::fabs(a.x - b.x) <= 1 && std::fabs(a.y - b.y) <= 1;
    });
  });
}

TEST(Fonts, DrawEveryGlyphOfRealType1FilesAsAnotherReaderDoes) {
  const std::filesystem::path folder = "/usr/share/fonts/type1/urw-base35";
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no such fonts here";
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".t1") continue;
    const auto face = qvFontFace::FromFile(entry.path());
    const std::vector<std::uint8_t> file = ReadFileBytes(entry.path());
    // The font file itself is the start of the job, and its definefont makes the font available
    // under its PostScript name. The loop then shows each entry of CharStrings by name, dropping
    // the program that forall pushes with it.
    const FontJob job(std::string(file.begin(), file.end()) + "\n/" + face->PostScriptName() +
                      " 1 selectfont currentfont /CharStrings get {pop glyphshow} forall");
    // Each glyph must arrive as a run of its own, or the pairing below would miss some.
    ASSERT_EQ(std::ssize(job.runs), face->GlyphCount()) << entry.path() << job.output;
    for (const psGlyphRecord& run : job.runs) {
      const psGlyph& glyph = *run.glyphs[0].glyph;
      // The dictionary yields glyphs in its own order, so the counterpart is found by name and not
      // by position.
      const std::uint32_t number = face->GlyphOfName(glyph.name);
      ASSERT_TRUE(glyph.outline && LiesOn(*glyph.outline, *face->Outline(number)) &&
                  LiesOn(*face->Outline(number), *glyph.outline) &&
                  std::fabs(glyph.width.x - face->Advance(number)) < 1)
          << entry.path() << " " << glyph.name;
    }
  }
}

}  // namespace
