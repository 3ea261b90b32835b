#include "tests/report/pages/test_page.h"

#include "core/streams/stream.h"
#include "dc/screen/windows_dc.h"
#include "report/pages/report_page.h"
#include "tests/support/make_pdf.h"

// Forms: Red, a square of 10 points; Loop, which calls itself; Group, two squares over each other;
// Gray, a red square in a gray group. States: Negative turns colours round, Half is half
// transparent, Masked shows the left half of the page. Patterns: Stripes stand upright and are 5
// points wide, Ink is the same without colours, Fade goes from red to blue across the page. Font
// Box draws every A as a square of an em. The form Red also stamps the lower right corner. Flat is
// a form whose box is a point, Veiled a black picture whose upper half shows. Faint is a form that
// ends half transparent, Unseen one in a layer that is off. Font Down writes downwards, and Flat is
// the same as Text, but says that its letters have no height.
static std::string MakeDocument(std::string_view content) {
  constexpr std::string_view form = "/Type /XObject /Subtype /Form ";
  const auto with = [&](std::string_view keys) { return std::string(form) + std::string(keys); };
  const std::string picture =
      "/Subtype /Image /Width 64 /Height 64 /ColorSpace /DeviceGray /BitsPerComponent 8 ";
  const std::string_view stripes =
      "/Type /Pattern /PatternType 1 /TilingType 1 /BBox [0 0 10 10] "
      "/XStep 10 /YStep 10 /Resources << >> /PaintType ";
  return MakePDF(
      {"<< /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [9 0 R] "
       "/D << /OFF [9 0 R] >> >> >>",
       "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R "
       "/Annots [<< /Type /Annot /Subtype /Stamp /Rect [94 2 98 6] /AP << /N 5 0 R >> >>] "
       "/Resources << /XObject << /Red 5 0 R /Loop 6 0 R /Group 7 0 R /Gray 15 0 R "
       "/Flat 16 0 R /Veiled 17 0 R /Faint 19 0 R /Unseen 20 0 R >> "
       "/ExtGState << /Negative << /TR << /FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1 >> "
       ">> "
       "/Half << /ca 0.5 >> /Masked << /SMask << /S /Luminosity /G 8 0 R >> >> >> "
       "/Pattern << /Stripes 10 0 R /Ink 11 0 R /Fade << /PatternType 2 /Shading 12 0 R >> >> "
       "/Shading << /Across 12 0 R >> /ColorSpace << /Inked [/Pattern /DeviceRGB] >> "
       "/Properties << /Off 9 0 R >> /Font << /Box 13 0 R /Text << /Type /Font /Subtype /Type1 "
       "/BaseFont /Helvetica /Encoding /WinAnsiEncoding >> "
       "/Down << /Type /Font /Subtype /Type0 /BaseFont /Song /Encoding /Identity-V "
       "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /Song "
       "/CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 1 >> >>] >> "
       "/Flat << /Type /Font /Subtype /Type1 /BaseFont /Arial /Encoding /WinAnsiEncoding "
       "/FontDescriptor << /Type /FontDescriptor /FontName /Arial /Flags 32 /Ascent 100 "
       "/Descent 0 /CapHeight 100 /ItalicAngle 0 /StemV 80 /FontBBox [0 0 1000 100] >> >> "
       ">> >> >>",
       MakeStream(content),
       MakeStream("1 0 0 rg 0 0 99 99 re f", with("/BBox [0 0 10 10] /Matrix [1 0 0 1 5 5]")),
       MakeStream("0 1 0 rg 0 0 50 50 re f /Loop Do", with("/BBox [0 0 100 100]")),
       MakeStream("1 0 0 rg 0 0 60 60 re f 0 0 1 rg 40 40 60 60 re f",
                  with("/BBox [0 0 100 100] /Group << /S /Transparency >>")),
       MakeStream("1 g 0 0 50 100 re f",
                  with("/BBox [0 0 100 100] /Group << /S /Transparency /CS /DeviceGray >>")),
       "<< /Type /OCG /Name (Off) >>",
       MakeStream("0 1 0 rg 0 0 5 10 re f", std::string(stripes) + "1"),
       MakeStream("0 1 0 rg 0 0 5 10 re f", std::string(stripes) + "2"),
       "<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 100 0] /Function "
       "<< /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0 1] /N 1 >> >>",
       "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] "
       "/FirstChar 65 /LastChar 65 /Widths [1] /Encoding << /Differences [65 /box] >> "
       "/CharProcs << /box 14 0 R >> >>",
       MakeStream("1 0 0 0 1 1 d1 0 1 0 rg 0 0 1 1 re f"),
       MakeStream("1 0 0 rg 0 0 20 20 re f",
                  with("/BBox [0 0 20 20] /Group << /S /Transparency /I true /CS /DeviceGray >>")),
       MakeStream("0 0 99 99 re f", with("/BBox [0 0 0 0]")),
       MakeStream(std::string(64 * 64, '\0'), picture + "/SMask 18 0 R"),
       MakeStream(std::string(64 * 32, '\xFF') + std::string(64 * 32, '\0'), picture),
       MakeStream("/Half gs 0 0 1 rg 0 0 20 20 re f", with("/BBox [0 0 20 20]")),
       MakeStream("0 0 1 rg 0 0 20 20 re f", with("/BBox [0 0 20 20] /OC 9 0 R"))});
}

TestPage::TestPage(std::string_view content) : document(qvMakeRef<qvReportDoc>(PageClasses())) {
  const std::string text = MakeDocument(content);
  document->Pdf().Open(qvBasicStream::Owning({text.begin(), text.end()}));
}

constexpr double pixels_per_twip = 0.05;

void DrawOnto(qvCanvas& canvas, qvPDFPage& page) {
  canvas.SetMatrix(qvMatrix::Scale(pixels_per_twip, pixels_per_twip));
  qvGdiplusDC dc(canvas);
  dynamic_cast<qvReportPdfPage&>(page).Report().Draw(dc);
}

void DrawObjectsOnto(qvCanvas& canvas, qvReportDoc& document) {
  canvas.SetMatrix(qvMatrix::Scale(pixels_per_twip, pixels_per_twip));
  qvGdiplusDC dc(canvas);
  document.GetPage(0)->GetObjects();
  document.DrawPageObjects(dc, 0);
}
