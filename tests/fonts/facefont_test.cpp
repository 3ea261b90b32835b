// Fonts that the program makes: what other programs read of them.
#include "fonts/facefont.h"

#include <gtest/gtest.h>

#include "fonts/fontwriter.h"
#include "pdf/syntax/target.h"
#include "tests/support/files.h"

namespace {

struct Face {
  const char* file;
  // The face is made bolder on opening, and the font or writer must also be told.
  bool thickened = false;
  // Reaches the font as an option and leaves the face as it is.
  bool slant = false;

  // Needs the file to be installed: the face is used without a check.
  std::shared_ptr<const qvFontFace> Open() const {
    const auto face = qvFontFace::FromFile(std::filesystem::path("/usr/share/fonts") / file);
    return thickened ? face->Emboldened() : face;
  }
};

// One face of each program format, then a TrueType face with both changes at once.
constexpr Face faces[] = {{"truetype/liberation/LiberationSans-Regular.ttf"},
                          {"opentype/urw-base35/NimbusRoman-Regular.otf"},
                          {"type1/urw-base35/C059-Roman.t1"},
                          {"truetype/liberation/LiberationSerif-Regular.ttf", true, true}};

}  // namespace

TEST(FaceFont, CanBeReadInDocuments) {
  StreamWrapper stream;
  qvPDFTarget target(stream, XrefMode::Stream);
  // The header has to lead the file, before the first object.
  stream.WriteString("%PDF-1.7\n");

  const auto page = qvMakeRef<qvPDFCoreObject>();
  qvDictionary fonts;
  std::string content;
  for (const Face& face : faces) {
    const auto font = qvMakeRef<qvFaceFont>(
        face.Open(), qvFaceFont::Options{.slant = face.slant, .thickened = face.thickened});
    // The count of fonts before this one makes the name here and the height below, so F0 stands at
    // 200 and F3 at 80. Adding the font earlier would shift both.
    const std::string name = "F" + std::to_string(fonts.GetCount());
    // The text goes through codes to the bytes that a content stream holds.
    const std::string shown = font->GetBytes(font->ReadCodes(qvString::FromUTF8("Äffin 5 ½")));
    StreamWrapper line;
    // Written as hex because the bytes may include brackets or backslashes, which would end or
    // change a plain string.
    line.WriteHex({reinterpret_cast<const std::uint8_t*>(shown.data()), shown.size()});
    const auto hex = static_cast<qvBasicStream&>(line.GetStream()).Data();
    content += "BT /" + name + " 20 Tf 9 " + std::to_string(200 - 40 * fonts.GetCount()) + " Td <" +
               std::string(hex.begin(), hex.end()) + "> Tj ET\n";
    fonts.Set(name, qvVariant::Object(font));
  }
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
  // Writing starts at the catalog, and WritePending adds what it refers to. After that the places
  // of all objects are known, as the cross-reference stream requires.
  ASSERT_TRUE(target.WriteObject(*root));
  ASSERT_TRUE(target.WritePending());
  qvPDFXrefSection section;
  section.root = target.GetNumber(*root);
  ASSERT_TRUE(target.saveXRefStream(section));
  // Page and tree count references to each other and would never be freed. The link must last
  // until the file is written.
  page->Remove("Parent");  // they hold each other

  const TemporaryFolder folder;
  const auto file = folder.Path() / "fonts.pdf";
  const auto data = static_cast<qvBasicStream&>(stream.GetStream()).Data();
  WriteFileBytes(file, {reinterpret_cast<const char*>(data.data()), data.size()});
  // Four faces give four equal lines, whatever the format of their programs; the form feed ends
  // the page.
  EXPECT_EQ(RunCommand("pdftotext -raw " + ShellQuote(file) + " -").output,
            "Äffin 5 ½\nÄffin 5 ½\nÄffin 5 ½\nÄffin 5 ½\n\f");
  // Both tools complain about programs that they can't read.
  EXPECT_EQ(
      RunCommand("pdftoppm " + ShellQuote(file) + " " + ShellQuote(folder.Path() / "a")).output,
      "");
  // A trace is never silent, so this looks for the word and not for empty output.
  EXPECT_EQ(RunCommand("mutool draw -q -F trace " + ShellQuote(file)).output.find("error"),
            std::string::npos);
}

TEST(FaceFont, GivesOtherProgramsTheSameGlyphs) {
  for (const Face& one : faces) {
    const auto face = one.Open();
    // The face comes already thickened from Open, so the flag describes it to the writer.
    qvFontWriter writer(face, one.thickened);
    for (const char32_t character : {U'Ä', U'g'}) {
      writer.AddCharacter(character, face->GlyphOfCharacter(character));
    }
    const auto written = qvFontFace::FromMemory(
        std::make_shared<const std::vector<std::uint8_t>>(writer.WriteOpenType("Some", "Bold")));
    ASSERT_TRUE(written) << one.file;
    EXPECT_EQ(written->FamilyName(), "Some");
    // The subset has no glyph for letters that were not added.
    EXPECT_EQ(written->GlyphOfCharacter('x'), 0u);
    for (const char32_t character : {U'Ä', U'g'}) {
      const std::uint32_t glyph = written->GlyphOfCharacter(character);
      // Glyph numbers must survive the writing, because codes may be built on them.
      EXPECT_EQ(glyph, face->GlyphOfCharacter(character)) << one.file;
      EXPECT_EQ(written->Advance(glyph), face->Advance(glyph)) << one.file;
      EXPECT_EQ(written->Outline(glyph)->Bounds(), face->Outline(glyph)->Bounds()) << one.file;
    }
  }
}
