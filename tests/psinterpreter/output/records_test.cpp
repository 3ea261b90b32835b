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
  ASSERT_EQ(job.records.size(), 4);
  const auto& stroke = job.At<psPaintRecord>(0);
  EXPECT_TRUE(stroke.is_stroke);
  EXPECT_EQ(stroke.path->Bounds(), (qvRectF{10, 20, 20, 25}));
  EXPECT_EQ(stroke.ctm, (qvMatrix{2, 0, 0, 1, 10, 20}));
  EXPECT_EQ(stroke.pen.width, 3);
  EXPECT_EQ(stroke.pen.dash->lengths, (Values{1, 2, 3}));
  EXPECT_EQ(stroke.color->values, (Values{1, 0, 0}));
  EXPECT_TRUE(job.At<psPaintRecord>(1).is_stroke);
  EXPECT_EQ(job.At<psPaintRecord>(2).path->AsRectangle(), (qvRectF{4, 21, 8, 23}));
  EXPECT_EQ(job.At<psPaintRecord>(3).rule, FillRule::EvenOdd);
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
  const psClipRef clip = job.At<psPaintRecord>(0).clip;
  EXPECT_EQ(clip->rule, FillRule::EvenOdd);
  EXPECT_EQ(clip->outer->path->AsRectangle(), (qvRectF{10, 10, 50, 50}));
  EXPECT_FALSE(job.At<psPaintRecord>(1).clip);
  const psClipRef pen = job.At<psPaintRecord>(2).clip;
  EXPECT_TRUE(pen->path->Contains({50, 4}, pen->rule));
  EXPECT_FALSE(pen->path->Contains({30, 4}, pen->rule));
  EXPECT_FALSE(pen->path->Contains({50, 6}, pen->rule));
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
  EXPECT_EQ(std::string(ink.space->tint->data.begin(), ink.space->tint->data.end()),
            "{dup 0.5 gt {0.00000999999975 mul } if }");
  EXPECT_EQ(ink.values, Values{0.25});
  const psColor& gray = *job.At<psPaintRecord>(1).color;
  EXPECT_EQ(gray.space->family, psColorFamily::DeviceGray);
  EXPECT_EQ(gray.values, Values{0.25});
  EXPECT_EQ(job.At<psImageRecord>(2).space->tint->data.at(255), 128);
  const psColor& indexed = *job.At<psPaintRecord>(3).color;
  EXPECT_EQ(indexed.space->lookup, (Bytes{0, 128, 255}));
  EXPECT_EQ(indexed.values, Values{2});
}

TEST(Records, CarryTheSamplesOfImages) {
  struct Case {
    std::string_view program;
    Bytes samples;
    Numbers decode;
  };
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
    const Job job(std::string(test.program) + " (next) =");
    ASSERT_EQ(job.Outcome(), "next") << test.program;
    EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, test.samples) << test.program;
    EXPECT_EQ(job.At<psImageRecord>(0).Decode, test.decode) << test.program;
  }
  EXPECT_EQ(
      Job("5 6 translate 8 4 scale 2 2 8 [2 0 0 -2 0 2] (a) image").At<psImageRecord>(0).matrix,
      (qvMatrix{8, 0, 0, 4, 5, 6}));
  EXPECT_EQ(Job("<< /ImageType 3 >> image").failure.message, "This operator is not implemented.");
}

TEST(Records, OfTiledMasksAreReplacedOnlyOnRequest) {
  constexpr std::string_view grid =
      "0 1 2 {0 1 1 {1 index gsave translate 8 1 true [1 0 0 1 0 0] <0f> imagemask grestore} for "
      "pop} for";
  EXPECT_EQ(Job(grid).records.size(), 6);
  psSettings settings;
  settings.mask_replacement = psMaskReplacement::Coverage;
  const Job job(grid, settings);
  ASSERT_EQ(job.records.size(), 1);
  EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, (Bytes{0xAA, 0xAA, 0x55, 0x55, 0xAA, 0xAA}));
  EXPECT_EQ(job.At<psImageRecord>(0).matrix, (qvMatrix{16, 0, 0, -3, 0, 3}));
}

TEST(Records, CarryPatternsWithTheirCells) {
  const Job job(
      "/cell {<< /PatternType 1 /PaintType 5 -1 roll /BBox [0 0 4 4] /XStep 5 /YStep 5 "
      "/PaintProc {pop 0 1 0 setrgbcolor 1 1 2 2 rectfill} >> [1 0 0 -1 0 0] makepattern} def "
      "2 2 scale 1 cell 2 cell initmatrix /DeviceRGB setcolorspace 1 0 0 4 -1 roll setpattern "
      "0 0 9 9 rectfill setpattern 0 0 9 9 rectfill /Pattern setcolorspace 0 0 9 9 rectfill");
  ASSERT_EQ(job.records.size(), 2) << job.Outcome();
  const psColor& uncolored = *job.At<psPaintRecord>(0).color;
  EXPECT_FALSE(uncolored.pattern->is_colored);
  EXPECT_EQ(uncolored.values, (Values{1, 0, 0}));
  const psPattern& colored = *job.At<psPaintRecord>(1).color->pattern;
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
  EXPECT_EQ(axial.Function.at(2)->data, (Bytes{'a', 'b'}));
  const psShading& mesh = *job.At<psShadingRecord>(1).shading;
  EXPECT_EQ(mesh.Decode, (Numbers{-100, 100, 5, 10, 0, 1}));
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
  ASSERT_EQ(job.pages.size(), 4);  // two of them for the device
  EXPECT_EQ(job.pages[1].width, 612);
  EXPECT_EQ(job.pages[3].number, 2);
  EXPECT_EQ(job.pages[3].width, 200.5);
  EXPECT_FALSE(job.pages[3].rotation);  // its text tells
  EXPECT_EQ(job.info.title, "Report");
  EXPECT_EQ(job.info.bounding_box, (qvRectF{1, 2, 3, 4}));
  EXPECT_TRUE(job.info.is_eps);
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
    const Job job(std::string(program.begin(), program.end()));
    EXPECT_EQ(job.failure.name, "") << name << ": " << job.failure.Describe();
    EXPECT_FALSE(job.records.empty()) << name;
  }
}

}  // namespace
