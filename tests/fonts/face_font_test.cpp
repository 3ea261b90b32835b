// Fonts that the program makes: what other programs read of them.
#include "fonts/face_font.h"

#include <gmock/gmock.h>

#include "core/text/unique_names.h"
#include "fonts/appearance_fonts.h"
#include "fonts/font_export.h"
#include "fonts/writers/font_writer.h"
#include "pdf/syntax/writing/target.h"
#include "tests/support/files.h"

namespace {

struct Face {
  const char* file;
  // Used twice: Open makes the face bolder, and the font or writer is told that this was done.
  bool thickened = false;
  // Goes to the font's options alone; the opened face stays upright.
  bool slant = false;

  // The files must be installed, since the face is used without a check.
  std::shared_ptr<const qvFontFace> Open() const {
    const auto face = qvFontFace::FromFile(std::filesystem::path("/usr/share/fonts") / file);
    return thickened ? face->Emboldened() : face;
  }
};

// TrueType, OpenType and Type 1 programs, and one face that is both thickened and slanted.
constexpr Face faces[] = {{"truetype/liberation/LiberationSans-Regular.ttf"},
                          {"opentype/urw-base35/NimbusRoman-Regular.otf"},
                          {"type1/urw-base35/C059-Roman.t1"},
                          {"truetype/liberation/LiberationSerif-Regular.ttf", true, true}};

}  // namespace

TEST(FaceFont, CanBeReadInDocuments) {
  StreamWrapper stream;
  qvPDFTarget target(stream, XrefMode::Stream);
  stream.WriteString("%PDF-1.7\n");

  const auto page = qvMakeRef<qvPDFCoreObject>();
  qvDictionary fonts;
  std::string content;
  // Adds a font to the page with one line of text. The number of fonts so far gives both the name
  // and the height, from F0 at 290 down to F5 at 90, so the font may join the dictionary only at
  // the end.
  const auto show = [&](const qvRef<qvPDFFont>& font, std::u16string_view text) {
    const std::string name = "F" + std::to_string(fonts.GetCount());
    std::string shown;
    EXPECT_TRUE(font->EncodeText(text, shown)) << name;
    StreamWrapper line;
    // Codes can be any bytes, even brackets and backslashes, which hex strings hold without
    // escapes.
    line.WriteHex({reinterpret_cast<const std::uint8_t*>(shown.data()), shown.size()});
    const auto hex = static_cast<qvBasicStream&>(line.GetStream()).Data();
    content += "BT /" + name + " 20 Tf 9 " + std::to_string(290 - 40 * fonts.GetCount()) + " Td <" +
               std::string(hex.begin(), hex.end()) + "> Tj ET\n";
    fonts.Set(name, qvVariant::Object(font));
  };
  for (const Face& face : faces) {
    const qvFaceFont::Options options{.slant = face.slant, .thickened = face.thickened};
    show(qvMakeRef<qvFaceFont>(face.Open(), options),
         u"Äffin 5 ✈");  // a sign of another face
  }
  // A font of a document that had no program until now.
  const auto standard = qvMakeRef<qvPDFFont>();
  standard->ReadText("<</Subtype/TrueType/BaseFont/Verdana/Encoding/WinAnsiEncoding>>");
  // The substitute's program has to be in place before BuildGlyphInfo, and both come before the
  // text is encoded.
  EXPECT_TRUE(standard->EmbedSubstitute());
  standard->BuildGlyphInfo();
  show(standard, u"Äffin 5 ½");
  // A whole program, whose glyphs are called by their numbers.
  const auto whole = qvMakeRef<qvPDFFont>();
  // With Identity-H and an identity map each two-byte code is a glyph number. Neither dictionary
  // says what text the glyphs stand for, yet pdftotext must find it below.
  whole->ReadText("<</Subtype/Type0/BaseFont/Whole/Encoding/Identity-H>>");
  const auto descendant = qvMakeRef<qvPDFFont>();
  descendant->ReadText("<</Subtype/CIDFontType2/BaseFont/Whole/CIDToGIDMap/Identity>>");
  // Joined before the program is set, because the program of a composite font belongs to its
  // descendant.
  whole->DescendantFonts.Add(descendant);
  whole->SetInnermostProgram(*faces[0].Open()->GetProgram());
  whole->BuildGlyphInfo();
  show(whole, u"Äffin 5 ½");
  const auto body = qvMakeRef<qvPDFCoreObject>();
  body->GetBody().SetData({content.begin(), content.end()});
  page->ReadText("<</Type/Page/MediaBox[0 0 300 300]>>");
  page->Set("Resources", qvVariant::Dictionary({{"Font", qvVariant::Dictionary(fonts)}}));
  page->Set("Contents", qvVariant::Object(body));
  const auto pages = qvMakeRef<qvPDFCoreObject>();
  pages->ReadText("<</Type/Pages/Count 1>>");
  pages->Set("Kids", qvVariant::Array({qvVariant::Object(page)}));
  page->Set("Parent", qvVariant::Object(pages));
  const auto root = qvMakeRef<qvPDFCoreObject>();
  root->Set("Type", qvVariant::Name("Catalog"));
  root->Set("Pages", qvVariant::Object(pages));
  // The catalog goes first and the objects it leads to follow as pending ones. The cross-reference
  // stream must come last, since it lists where they all lie.
  ASSERT_TRUE(target.WriteObject(*root));
  ASSERT_TRUE(target.WritePending());
  qvPDFXrefSection section;
  section.root = target.GetNumber(*root);
  ASSERT_TRUE(target.saveXRefStream(section));
  // Without this the reference counts of page and tree would never reach zero. It has to wait
  // until the file is written, as a page needs its parent there.
  page->Remove("Parent");  // they hold each other

  const TemporaryFolder folder;
  const auto file = folder.Path() / "fonts.pdf";
  const auto data = static_cast<qvBasicStream&>(stream.GetStream()).Data();
  WriteFileBytes(file, {reinterpret_cast<const char*>(data.data()), data.size()});
  // One line for each call of show, in the order of the content, then the form feed that ends a
  // page. Ligatures must come back as single letters.
  EXPECT_EQ(RunCommand("pdftotext -raw " + ShellQuote(file) + " -").output,
            "Äffin 5 ✈\nÄffin 5 ✈\nÄffin 5 ✈\nÄffin 5 ✈\nÄffin 5 ½\nÄffin 5 ½\n\f");
  // Archives want a list of the glyphs of each subset.
  EXPECT_EQ(RunCommand("qpdf --qdf " + ShellQuote(file) + " - | grep -ac /CIDSet").output, "4\n");
  // Embedded, whole, with its text.
  EXPECT_THAT(RunCommand("pdffonts " + ShellQuote(file)).output,
              testing::ContainsRegex("Verdana .* yes no  yes"));
  // Both tools complain about programs that they can't read.
  EXPECT_EQ(
      RunCommand("pdftoppm " + ShellQuote(file) + " " + ShellQuote(folder.Path() / "a")).output,
      "");
  // The trace itself fills the output, so the word is searched for instead of expecting silence.
  EXPECT_EQ(RunCommand("mutool draw -q -F trace " + ShellQuote(file)).output.find("error"),
            std::string::npos);
}

TEST(FaceFont, GivesOtherProgramsTheSameGlyphs) {
  for (const Face& one : faces) {
    const auto face = one.Open();
    qvFontWriter writer(face, one.thickened);
    for (const char32_t character : {U'Ä', U'g'}) {
      writer.AddCharacter(character, face->GlyphOfCharacter(character));
    }
    const auto written = qvFontFace::FromMemory(
        std::make_shared<const std::vector<std::uint8_t>>(writer.WriteOpenType("Some", "Bold")));
    ASSERT_TRUE(written) << one.file;
    EXPECT_EQ(written->FamilyName(), "Some");
    // A character that was not added has no glyph, though the source face may have one.
    EXPECT_EQ(written->GlyphOfCharacter('x'), 0u);
    for (const char32_t character : {U'Ä', U'g'}) {
      const std::uint32_t glyph = written->GlyphOfCharacter(character);
      // Glyphs keep their numbers in the subset, so codes made from the source face stay valid.
      EXPECT_EQ(glyph, face->GlyphOfCharacter(character)) << one.file;
      EXPECT_EQ(written->Advance(glyph), face->Advance(glyph)) << one.file;
      EXPECT_EQ(written->Outline(glyph)->Bounds(), face->Outline(glyph)->Bounds()) << one.file;
    }
  }
}

TEST(AppearanceFonts, ShareOneFontForEachKeyAndFace) {
  qvAppearanceFonts fonts;
  const auto plain = fonts.Get(u"Arial,12.0000,400,0,0,0,0");
  // Size 20 and a 1 in the fifth field, which stands for the underline. The third field is the
  // weight.
  const auto large = fonts.Get(u"Arial,20.0000,400,0,1,0,0");
  const auto bold = fonts.Get(u"Arial,12.0000,700,0,0,0,0");
  ASSERT_TRUE(plain && large && bold);
  EXPECT_EQ(fonts.Get(u"Arial,12.0000,400,0,0,0,0"), plain);
  // The second argument counts too: the same key with 900 gives another font.
  EXPECT_NE(fonts.Get(u"Arial,12.0000,400,0,0,0,0", 900), plain);
  // Size and underline belong to the single font, so both share one root; another weight needs
  // another one.
  EXPECT_EQ(&plain->GetRoot(), &large->GetRoot());
  EXPECT_NE(&plain->GetRoot(), &bold->GetRoot());
  EXPECT_EQ(large->GetSize(), 20);
  EXPECT_TRUE(large->IsUnderlined());
  EXPECT_TRUE(bold->IsBold());
  // A key made from a font leads back to the same face.
  EXPECT_EQ(fonts.Get(qvMakeFontKey(*bold))->GetFace(), bold->GetFace());
  // Ten fields are more than a key has.
  EXPECT_FALSE(fonts.Get(u"a,b,c,d,e,f,g,h,i,j"));
}

TEST(FontExport, DisguisesProgramsAndBack) {
  // Zeros show the key itself after the exclusive or. The 40 bytes reach past the 32 that are
  // changed.
  std::vector<std::uint8_t> program(40);
  EXPECT_TRUE(qvObfuscateFont(program, "00112233-4455-6677-8899-AABBCCDDEEFF"));
  // The key runs backwards: its last byte, FF, comes first and its first, 00, lands at 15. It
  // repeats from 16 on, and byte 32 is left alone.
  EXPECT_EQ(program[0], 0xFF);
  EXPECT_EQ(program[15], 0x00);
  EXPECT_EQ(program[31], 0x00);
  EXPECT_EQ(program[16], 0xFF);
  EXPECT_EQ(program[32], 0x00);
  const std::string name = qvNewGuidString();
  const auto before = program;
  EXPECT_TRUE(qvObfuscateFont(program, name));
  EXPECT_NE(program, before);
  // The same key a second time undoes the first.
  EXPECT_TRUE(qvObfuscateFont(program, name));
  EXPECT_EQ(program, before);
  // A name that is no GUID gives no key.
  EXPECT_FALSE(qvObfuscateFont(program, "Arial"));
}

TEST(FontExport, ResolvesNames) {
  qvStringMap<qvString> substitutions;
  substitutions.SetAt(qvString::FromWide(u"Arial"), qvString::FromWide(u"My Sans"));
  // The subset tag and the name of the encoding are cut off before the table is asked, so "Arial"
  // is found.
  EXPECT_EQ(qvResolveExportFontName(u"ABCDEF+Arial-Identity-H", substitutions), u"My Sans");
  // Not in the table, so the family that takes its place on this machine is named.
  EXPECT_EQ(qvResolveExportFontName(u"ABCDEF+CourierNew", substitutions), u"Liberation Mono");
  EXPECT_EQ(qvResolveExportFontName(u"", substitutions), u"");
}
