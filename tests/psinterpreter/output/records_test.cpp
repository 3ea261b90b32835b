/*
 * Runs short PostScript programs through Job and compares what they paint and report with values
 * worked out by hand. A Job takes its program, and at times settings or a mode, and then holds the
 * records, pages, comments and failure that came of it. Records of all kinds lie in one list in
 * the order of painting, so an index counts paths, images and shadings together. Outcome gives
 * what was printed, or an exclamation mark and the name of an error.
 */
#include <gtest/gtest.h>

#include "tests/psinterpreter/job.h"
#include "tests/support/files.h"

namespace {

using Numbers = std::vector<double>;
using Values = std::vector<float>;

TEST(Records, CarryPathPenAndMatrix) {
  const Job job(
      "10 20 translate 2 1 scale 3 setlinewidth [1 2 3] 4 setdash 1 0 0 setrgbcolor "
      "0 0 moveto 5 5 lineto gsave stroke grestore [] 0 setdash strokepath fill "
      "90 rotate 0 0 moveto 1 1 2 2 rectfill 1 0 lineto 0 1 lineto 7 7 moveto eofill "
      "gsave nulldevice 0 0 1 1 rectfill grestore fill");
  // Two of the six painting operators leave no record: the rectfill after nulldevice, and the last
  // fill, whose path eofill has already used up.
  ASSERT_EQ(job.records.size(), 4);
  // Paths are recorded in device space: 5 5 becomes 2*5+10 and 5+20, the corner 20 25. Width and
  // dashes stay in user units, so the record needs the ctm for its pen.
  const auto& stroke = job.At<psPaintRecord>(0);
  EXPECT_TRUE(stroke.is_stroke);
  EXPECT_EQ(stroke.path->Bounds(), (qvRectF{10, 20, 20, 25}));
  EXPECT_EQ(stroke.ctm, (qvMatrix{2, 0, 0, 1, 10, 20}));
  EXPECT_EQ(stroke.pen.width, 3);
  EXPECT_EQ(stroke.pen.dash->lengths, (Values{1, 2, 3}));
  EXPECT_EQ(stroke.color->values, (Values{1, 0, 0}));
  EXPECT_TRUE(job.At<psPaintRecord>(1).is_stroke);
  // After 90 rotate a point x y lands on 10-2y, 20+x. The square from 1 1 to 3 3 therefore covers
  // 4 to 8 across and 21 to 23 upwards.
  EXPECT_EQ(job.At<psPaintRecord>(2).path->AsRectangle(), (qvRectF{4, 21, 8, 23}));
  EXPECT_EQ(job.At<psPaintRecord>(3).rule, FillRule::EvenOdd);
  // rectfill leaves the current path alone, so the lines go on from the moveto before it. The
  // moveto to 7 7 has no line after it and adds no point.
  EXPECT_EQ(job.At<psPaintRecord>(3).path->Points().size(), 3);
}

TEST(Records, CarryEveryClipWithItsRule) {
  const Job job(
      "/paint {0 0 1 1 rectfill} def 0 0 50 50 rectclip <95200004000a000a00640064> rectclip "
      "0 0 moveto 9 0 lineto 0 9 lineto eoclip paint initclip paint "
      "newpath 0 0 moveto 100 0 lineto 10 setlinewidth [20] 0 setdash strokepath eoclip paint "
      "initclip /form << /Matrix [2 0 0 2 0 0] /BBox [0 0 3 4] /PaintProc {pop paint gsave} >> def "
      "form execform form execform paint");
  ASSERT_EQ(job.records.size(), 6);
  // A clip leads to the one it was set within through outer. The two rectclips have become one
  // rectangle there, and the triangle of eoclip lies on top with its own rule.
  const psClipRef clip = job.At<psPaintRecord>(0).clip;
  EXPECT_EQ(clip->rule, FillRule::EvenOdd);
  EXPECT_EQ(clip->outer->path->AsRectangle(), (qvRectF{10, 10, 50, 50}));
  EXPECT_FALSE(job.At<psPaintRecord>(1).clip);
  const psClipRef pen = job.At<psPaintRecord>(2).clip;
  // A pen 10 wide along y 0 reaches up to 5, so 4 is inside and 6 is not. Dashes and gaps are 20
  // long: 50 lies in the dash from 40 to 60, and 30 in the gap before it.
  EXPECT_TRUE(pen->path->Contains({50, 4}, pen->rule));
  EXPECT_FALSE(pen->path->Contains({30, 4}, pen->rule));
  EXPECT_FALSE(pen->path->Contains({50, 6}, pen->rule));
  // The BBox of 3 by 4, doubled by the Matrix, becomes the clip. PaintProc leaves a gsave open,
  // yet execform has to bring back the state from before, or the second form and the last paint
  // would inherit a clip.
  EXPECT_EQ(job.At<psPaintRecord>(4).clip->path->AsRectangle(), (qvRectF{0, 0, 6, 8}));
  EXPECT_FALSE(job.At<psPaintRecord>(5).clip);
}

TEST(Records, CarryColourSpaces) {
  const Job job(
      "/paint {setcolor 0 0 1 1 rectfill} def /half {2 div} def "
      "[/Separation /Ink /DeviceGray {dup 0.5 gt {0.00001 mul} if}] setcolorspace 0.25 paint "
      "[/Separation /Ink /DeviceGray {half}] setcolorspace 0.5 paint "
      "<< /ImageType 1 /Width 1 /Height 1 /BitsPerComponent 8 /ImageMatrix matrix /DataSource (a) "
      ">> image "
      "[/Indexed /DeviceGray 2 {2 div}] setcolorspace 7 paint");
  const psColor& ink = *job.At<psPaintRecord>(0).color;
  // The procedure is kept as text. Its small number is written without an exponent, with the
  // digits of the nearest float.
  EXPECT_EQ(std::string(ink.space->tint->data.begin(), ink.space->tint->data.end()),
            "{dup 0.5 gt {0.00000999999975 mul } if }");
  EXPECT_EQ(ink.values, Values{0.25});
  const psColor& gray = *job.At<psPaintRecord>(1).color;
  // A procedure that calls a name of the program is not kept. The colour is worked out in the
  // alternative space instead: 0.5 becomes 0.25.
  EXPECT_EQ(gray.space->family, psColorFamily::DeviceGray);
  EXPECT_EQ(gray.values, Values{0.25});
  // An image has no single colour to work out, so the same procedure becomes a table. Its entry
  // for full ink is half of 255, 127.5, rounded to 128.
  EXPECT_EQ(job.At<psImageRecord>(2).space->tint->data.at(255), 128);
  const psColor& indexed = *job.At<psPaintRecord>(3).color;
  // The palette procedure gives 0, 0.5 and 1 for the indexes 0 to 2. Index 7 lies beyond the last
  // one and is brought back to 2.
  EXPECT_EQ(indexed.space->lookup, (Bytes{0, 128, 255}));
  EXPECT_EQ(indexed.values, Values{2});
}

TEST(Records, CarryTheSamplesOfImages) {
  struct Case {
    std::string_view program;
    Bytes samples;
    Numbers decode;
  };
  // Sources that run out differ: a string starts again, so two bytes give 1 2 1, while a filter is
  // filled up with 255 for an image and with 0 for a mask. Three sources of 4 bits are woven
  // together row by row: 1, 2, 3 and a padding of 0 give 0x12 0x30. A transfer function changes
  // samples of 8 bits, 0x10 becoming 255-16 or 0xEF, but for single bits it goes into Decode.
  const Case cases[] = {
      {"/s 1 string def 2 2 8 matrix {currentfile s readhexstring pop} image 01020304",
       {1, 2, 3, 4},
       {0, 1}},
      {"3 1 8 matrix <0102> image", {1, 2, 1}, {0, 1}},
      {"3 1 8 matrix <01> 0 () /SubFileDecode filter image", {1, 255, 255}, {0, 1}},
      {"8 2 true matrix (0f>) /ASCIIHexDecode filter imagemask", {15, 0}, {1, 0}},
      {"1 2 4 matrix {currentfile 1 string readhexstring pop} dup dup true 3 colorimage 102030 "
       "405060",
       {0x12, 0x30, 0x45, 0x60},
       {0, 1, 0, 1, 0, 1}},
      {"{1 exch sub} {} {2 div} {pop 0} setcolortransfer 1 1 8 matrix <102030> false 3 colorimage",
       {0xEF, 0x20, 0x18},
       {0, 1, 0, 1, 0, 1}},
      {"{2 div} settransfer 8 1 1 matrix <0f> image", {15}, {0, 0.5}},
      {"<< /ImageType 1 /Width 1 /Height 1 /BitsPerComponent 12 /Decode [1 0] /ImageMatrix matrix "
       "/DataSource <abc0> >> image",
       {0xAB, 0xC0},
       {1, 0}},
  };
  for (const Case& test : cases) {
    // The word printed afterwards shows that the image took just its own data from the program and
    // that execution went on right behind it.
    const Job job(std::string(test.program) + " (next) =");
    ASSERT_EQ(job.Outcome(), "next") << test.program;
    EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, test.samples) << test.program;
    EXPECT_EQ(job.At<psImageRecord>(0).Decode, test.decode) << test.program;
  }
  // The matrix of the record places a unit square with the first row on top. This ImageMatrix says
  // the same for 2 by 2 samples, so what remains is the matrix of the graphics state.
  EXPECT_EQ(
      Job("5 6 translate 8 4 scale 2 2 8 [2 0 0 -2 0 2] (a) image").At<psImageRecord>(0).matrix,
      (qvMatrix{8, 0, 0, 4, 5, 6}));
  EXPECT_EQ(Job("<< /ImageType 2 >> image").failure.message, "This operator is not implemented.");
}

TEST(Records, CarryWhichPartsOfAPictureAreNotPainted) {
  const std::string head = "/size << /Width 2 /Height 2 /ImageMatrix matrix /Decode [0 1] >> def ";
  // Both dictionaries start as copies of size, so an entry such as Height can be changed for the
  // mask without touching the picture.
  const auto masked = [&](std::string_view place, std::string_view mask, std::string_view data) {
    return head + "<< /ImageType 3 /InterleaveType " + std::string(place) +
           " /DataDict size dup length 9 add dict copy dup begin /BitsPerComponent 8 def " +
           std::string(data) + " end /MaskDict size 9 dict copy dup begin " + std::string(mask) +
           " end >> image";
  };
  const auto keyed = [&](std::string_view colors) {
    return head +
           "size 9 dict copy begin /ImageType 4 def /BitsPerComponent 8 def /DataSource "
           "<01020304> def /MaskColor " +
           std::string(colors) + " def currentdict end image";
  };
  // A set bit means a sample that is not painted, highest bit first, with each row in a byte of
  // its own. The key 3 hits the first sample of the second row: 0x00, 0x80. Interleaved data has
  // the mask value before each sample for type 1, and the mask row before the image row for type
  // 2. With Height 4 two mask rows belong to each image row, and Decode [1 0] inverts whole bytes,
  // padding included: 0x80 becomes 0x7F.
  const std::pair<std::string, Bytes> cases[] = {
      {keyed("[3]"), {0x00, 0x80}},
      {keyed("[2 3]"), {0x40, 0x80}},
      {masked("1", "", "/DataSource <000100020003FF04> def"), {0x00, 0x40}},
      {masked("2", "", "/DataSource <800102400304> def"), {0x80, 0x40}},
      {masked("2", "/Height 4 def /Decode [1 0] def", "/DataSource <80400102C0000304> def"),
       {0x7F, 0xBF, 0x3F, 0xFF}},
      {masked("3", "/DataSource {currentfile 1 string readstring pop} def",
              "/DataSource {currentfile 2 string readstring pop} def") +
           " \x80\x01\x02\x40\x03\x04",
       {0x80, 0x40}},
  };
  for (const auto& [program, mask] : cases) {
    const Job job(program);
    ASSERT_EQ(job.Outcome(), "") << program;
    const auto& picture = job.At<psImageRecord>(0);
    EXPECT_EQ(picture.samples->bytes, (Bytes{1, 2, 3, 4})) << program;
    EXPECT_EQ(picture.mask->bytes, mask) << program;
  }
  // Three mask rows cannot be shared out evenly between two image rows.
  EXPECT_EQ(Job(masked("2", "/Height 3 def", "/DataSource <00> def")).Outcome(), "!rangecheck");
}

// As a converter of PDF files writes them.
TEST(Records, TakeThePaletteOfALabPictureThroughItsProcedures) {
  const Job job(
      R"(/cube {dup 6 29 div ge {dup dup mul mul} {4 29 div sub 108 841 div mul} ifelse} def
    [/Indexed [/CIEBasedABC << /RangeABC [0 1 0 1 0 1] /MatrixABC [1 1 1 1 0 0 0 0 -1]
    /DecodeABC [{100 mul 16 add 116 div} {0.51 mul -0.256 add} {1.275 mul -0.64 add}]
    /DecodeLMN [{cube 0.9642 mul} {cube} {cube 0.8249 mul}] /WhitePoint [0.9642 1 0.8249] >>]
    3 <ff8080 80c8c8 8050a0 008080>] setcolorspace 0 setcolor 0 0 9 9 rectfill)");
  ASSERT_EQ(job.Outcome(), "");
  const psColorSpace& space = *job.At<psPaintRecord>(0).color->space;
  // The procedures spell out the formulas of L*a*b*. As a* has a factor of 500, 0.51 and 0.256
  // become 255 and 128, so a byte v means v-128; for b* the factor 200 gives the same. The palette
  // can thus keep its bytes unchanged.
  EXPECT_TRUE(space.base->lab_range);
  EXPECT_EQ(space.lookup, (Bytes{0xFF, 128, 128, 128, 0xC8, 0xC8, 128, 0x50, 0xA0, 0, 128, 128}));
}

TEST(Records, StayOnTheNextPageAfterACopyOfOldJobs) {
  psSettings settings;
  // From level 3 on copypage starts an empty page, so stays needs the older level.
  settings.language_level = 2;
  const Job job("copypage showpage", settings);
  ASSERT_EQ(job.pages.size(), 3);
  EXPECT_TRUE(job.pages[1].stays);
  EXPECT_FALSE(job.pages[2].stays);
}

TEST(Records, ComeFromUserPaths) {
  // The three notations draw one triangle. The larger box of setbbox must not become the bounds.
  const qvRectF box = {1, 2, 4, 6};
  for (const char* program : {"{0 0 9 9 setbbox 1 2 moveto 4 2 lineto 4 6 lineto closepath} ufill",
                              "[[0 0 9 9 1 2 4 2 4 6] <000122030A>] ueofill",
                              "1 2 moveto {4 2 lineto 4 6 lineto} uappend fill"}) {
    const Job job(program);
    ASSERT_EQ(job.Outcome(), "") << program;
    EXPECT_EQ(job.At<psPaintRecord>(0).path->Bounds(), box) << program;
  }
  // The matrix of ustroke shapes the pen and not the path: the bounds stay as drawn while ctm.a is
  // 3. The second call shows that the matrix may be left out.
  const Job stroke("{1 2 moveto 4 6 lineto} [3 0 0 3 0 0] ustroke (left) = {1 2 moveto} ustroke");
  EXPECT_EQ(stroke.Outcome(), "left");
  EXPECT_EQ(stroke.At<psPaintRecord>(0).path->Bounds(), box);
  EXPECT_EQ(stroke.At<psPaintRecord>(0).ctm.a, 3);
}

// Three rows of two tiles of 4 by 2 samples. Their rows lie in a distance of so many samples.
std::string GridOfMasks(std::string_view distance, std::string_view polarity = "true") {
  // The row number stays on the stack for 1 index until pop. The scale stands outside gsave, so a
  // second grid in the same program is doubled again.
  return "2 2 scale 0 1 2 {0 4 4 {gsave 1 index " + std::string(distance) + " mul translate 4 2 " +
         std::string(polarity) + " [1 0 0 -1 0 2] <a040> imagemask grestore} for pop} for ";
}

TEST(Records, OfTiledMasksBecomeOne) {
  // A tile is 8 by 4 on the page. Side by side, the rows 1010 and 0100 give 0xAA and 0x44. At
  // distance 3 an empty row lies between the tiles, and at distance 1 they overlap by a row, where
  // the bits are joined: 0x44 | 0xAA is 0xEE. At 2.5 the tiles miss each other's sample grid and
  // remain six records. A rectfill in between also ends the joining, hence 3.
  const struct {
    std::string program;
    std::size_t records;
    qvMatrix matrix;
    Bytes samples;
  } cases[] = {
      {GridOfMasks("2"), 1, {16, 0, 0, 12, 0, 0}, {0xAA, 0x44, 0xAA, 0x44, 0xAA, 0x44}},
      {GridOfMasks("3") + "showpage",
       1,
       {16, 0, 0, 16, 0, 0},
       {0xAA, 0x44, 0, 0xAA, 0x44, 0, 0xAA, 0x44}},
      {GridOfMasks("1"), 1, {16, 0, 0, 8, 0, 0}, {0xAA, 0xEE, 0xEE, 0x44}},
      {GridOfMasks("2", "false"), 1, {16, 0, 0, 12, 0, 0}, {0xAA, 0x44, 0xAA, 0x44, 0xAA, 0x44}},
      {GridOfMasks("2.5"), 6, {8, 0, 0, 4, 0, 0}, {0xA0, 0x40}},
      {"1 0 0 setrgbcolor " + GridOfMasks("2") + "0 0 1 1 rectfill " + GridOfMasks("2"),
       3,
       {16, 0, 0, 12, 0, 0},
       {0xAA, 0x44, 0xAA, 0x44, 0xAA, 0x44}},
  };
  for (const auto& one : cases) {
    const Job job(one.program);
    ASSERT_EQ(job.records.size(), one.records) << one.program << job.Outcome();
    EXPECT_EQ(job.At<psImageRecord>(0).matrix, one.matrix) << one.program;
    EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, one.samples) << one.program;
  }
}

TEST(Records, OfTiledMasksLookOtherwiseOnRequest) {
  constexpr std::string_view grid =
      "0 1 2 {0 1 1 {1 index gsave translate 8 1 true [1 0 0 1 0 0] <0f> imagemask grestore} for "
      "pop} for";
  psSettings settings;
  settings.mask_replacement = psMaskReplacement::Keep;
  EXPECT_EQ(Job(grid, settings).records.size(), 6);
  settings.mask_replacement = psMaskReplacement::Coverage;
  const Job job(grid, settings);
  ASSERT_EQ(job.records.size(), 1);
  // Half of the bits in a tile are set, and so are half of them here, but spread evenly and
  // shifted by one from row to row.
  EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, (Bytes{0xAA, 0xAA, 0x55, 0x55, 0xAA, 0xAA}));
  // The height is negative because this ImageMatrix does not flip, which puts the first row at the
  // bottom.
  EXPECT_EQ(job.At<psImageRecord>(0).matrix, (qvMatrix{16, 0, 0, -3, 0, 3}));
}

TEST(Records, CarryPatternsWithTheirCells) {
  const Job job(
      "/cell {<< /PatternType 1 /PaintType 5 -1 roll /BBox [0 0 4 4] /XStep 5 /YStep 5 "
      "/PaintProc {pop 0 1 0 setrgbcolor 1 1 2 2 rectfill} >> [1 0 0 -1 0 0] makepattern} def "
      "2 2 scale 1 cell 2 cell initmatrix /DeviceRGB setcolorspace 1 0 0 4 -1 roll setpattern "
      "0 0 9 9 rectfill setpattern 0 0 9 9 rectfill /Pattern setcolorspace 0 0 9 9 rectfill");
  // The third rectfill paints nothing, as setting the space Pattern anew leaves no pattern chosen.
  ASSERT_EQ(job.records.size(), 2) << job.Outcome();
  const psColor& uncolored = *job.At<psPaintRecord>(0).color;
  EXPECT_FALSE(uncolored.pattern->is_colored);
  // An uncoloured pattern takes the colour given to setpattern, and the setrgbcolor inside its
  // cell has no say.
  EXPECT_EQ(uncolored.values, (Values{1, 0, 0}));
  const psPattern& colored = *job.At<psPaintRecord>(1).color->pattern;
  // makepattern fixes the matrix, so the later initmatrix does not undo the scale. The cell itself
  // stays in pattern space.
  EXPECT_EQ(colored.matrix, qvMatrix::Scale(2, -2));
  const auto& square = std::get<psPaintRecord>(colored.cell.at(0));
  EXPECT_EQ(square.path->AsRectangle(), (qvRectF{1, 1, 3, 3}));
  EXPECT_EQ(square.color->values, (Values{0, 1, 0}));
}

TEST(Records, CarryShadings) {
  const Job job(
      "/f << /FunctionType 2 /Domain [0 1] /N 2 >> def "
      "<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 1 1] /Extend [false true] /Function "
      "[f f "
      "<< /FunctionType 0 /Domain [0 1] /Range [0 1] /Size [2] /BitsPerSample 8 /DataSource "
      "currentfile >>] >> shfill ab"
      "<< /ShadingType 4 /ColorSpace /DeviceGray /DataSource [0 -100 5 0  1 100 5 1] >> shfill");
  const psShading& axial = *job.At<psShadingRecord>(0).shading;
  EXPECT_TRUE(axial.extends_end);
  EXPECT_EQ(axial.Function.at(0)->N, 2);
  // The function takes its two bytes from the program, right behind shfill, and the next
  // dictionary follows without a gap.
  EXPECT_EQ(axial.Function.at(2)->data, (Bytes{'a', 'b'}));
  const psShading& mesh = *job.At<psShadingRecord>(1).shading;
  // Limits are taken from the vertices. Both have y 5, and a range without extent could not be
  // divided by, so its upper end is moved to 10.
  EXPECT_EQ(mesh.Decode, (Numbers{-100, 100, 5, 10, 0, 1}));
  // A vertex takes 9 bytes: one for the flag, three for each coordinate and two for the gray.
  EXPECT_EQ(mesh.data, (Bytes{0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 255, 255, 255, 0, 0, 0, 255, 255}));
  EXPECT_EQ(
      Job("<< /ShadingType 4 /ColorSpace /DeviceGray /BitsPerCoordinate 8 /BitsPerComponent 0 "
          "/BitsPerFlag 8 /Decode [0 1 0 1 0 1] /DataSource (abcd) >> shfill")
          .Outcome(),
      "!rangecheck");
}

TEST(Records, TellOfPagesAndOfTheComments) {
  constexpr std::string_view program =
      "%!PS-Adobe-3.0 EPSF-3.0\n%%Title: (Report)\n%%BoundingBox: (atend)\n%%BoundingBox: 1 2 3 4\n"
      "%%Orientation: Landscape\n%%BeginDocument: inner\n%%BoundingBox: 0 0 9 9\n%%EndDocument\n"
      "showpage (on) = << /PageSize [200.5 300] /EndPage {pop 1 eq} >> setpagedevice showpage "
      "showpage";
  const Job job(program);
  // EndPage compares the count of earlier showpages with 1, so the first showpage on the new
  // device gives no page and the second does.
  ASSERT_EQ(job.pages.size(), 4);  // two of them for the device
  EXPECT_EQ(job.pages[1].width, 612);
  EXPECT_EQ(job.pages[3].number, 2);
  EXPECT_EQ(job.pages[3].width, 200.5);
  EXPECT_EQ(job.pages[3].orientation, psOrientation::Landscape);
  EXPECT_EQ(job.info.title, "Report");
  // The value (atend) is passed over, and so is the box of the embedded document.
  EXPECT_EQ(job.info.bounding_box, (qvRectF{1, 2, 3, 4}));
  EXPECT_TRUE(job.info.is_eps);
  // A picture ends at its first showpage: (on) is not printed, and even stopped does not catch the
  // end.
  EXPECT_EQ(Job(program, {}, psMode::Picture).Outcome(), "");
  EXPECT_EQ(Job("{{showpage} loop} stopped (on) =", {}, psMode::Picture).Outcome(), "");
}

TEST(Records, BringTheMetadataOfPdfmark) {
  const Job job(
      "[/Title (x) /DOCINFO pdfmark [/_objdef {m} /type /stream /OBJ pdfmark [{m} ( abc) /PUT "
      "pdfmark "
      "[{m} currentfile 0 (%end) /SubFileDecode filter /PUT pdfmark def\n%end "
      "[{Catalog} {m} /Metadata pdfmark [{Catalog} {m} /Metadata pdfmark [1 /Unknown pdfmark count "
      "=");
  // The two PUTs are joined in order, with the white space around the whole removed. Naming the
  // same stream twice gives one text.
  EXPECT_EQ(job.catalog_texts, std::vector<std::string>{"abcdef"});
  EXPECT_EQ(job.Outcome(), "0");
}

TEST(Records, ComeFromTheJobsOfOtherPrograms) {
  for (const char* name :
       {"cairo3-mesh.ps", "gimp.eps", "illustrator-3.eps", "illustrator-8.eps", "inkscape.eps",
        "libreoffice.eps", "libtiff.eps", "netpbm.eps", "pdftops2-paths.ps", "photoshop.eps"}) {
    const auto file = CorpusFile(std::string("postscript/") + name);
    if (file.empty()) GTEST_SKIP() << "no corpus here";
    const Bytes bytes = ReadFileBytes(file);
    const ByteView program = psProgramSection(bytes);
    // The string is built from a range, so zero bytes in a file do not cut it short.
    const Job job(std::string(program.begin(), program.end()));
    EXPECT_EQ(job.failure.name, "") << name << ": " << job.failure.Describe();
    EXPECT_FALSE(job.records.empty()) << name;
  }
}

}  // namespace
