// Pictures from files and from hosts: their attributes, conversions, compressions and records.
#include <numbers>

#include "platform/system/settings.h"
#include "report/document/engine_state.h"
#include "report/model/records/record.h"
#include "report/pages/report_page.h"
#include "tests/report/objects/pictures/quarters.h"
#include "tests/report/test_document.h"

namespace {

using testing::ContainsRegex;
using testing::ElementsAre;

constexpr Quarters chess = {white, 0, 0, white};
// The last quarter is transparent and lets the page's ground through.
constexpr Quarters see_through = {red, green, blue, ground};

// The picture's place is taken by one that its record has made.
void ReplaceByRecord(PicturePage& page) {
  qvRecordWriter writer;
  page.picture->Save(writer);
  page.document->DeleteObject(*page.picture);
  const auto read = qvRecordReader(writer.Bytes(), page.document.get()).ReadObject();
  page.picture = qvRef<qvPicture>(dynamic_cast<qvPicture*>(read.get()));
  ASSERT_TRUE(page.picture);
  page.document->AddObject(page.picture, 0);
}

// Each file is shown, saved and listed, then replaced by its own record and shown again. The
// listing names colour space, components, bits and encoding, which tells whether the data went
// into the PDF in its own form or was converted. Lossy files get a wider tolerance, and inks the
// widest.
TEST(Picture, FilesKeepTheirColorsAndOpacity) {
  const struct {
    const char* file;
    Quarters quarters;
    const char* listed;
    int tolerance = 2;
  } cases[] = {
      {"quad24.bmp", colored, "rgb +3 +8 +image"},
      {"quad4.bmp", colored, "index +1 +4 +image"},
      {"quad1.bmp", chess, " 1 +1 +image"},
      {"quad.png", colored, "rgb +3 +8 +image"},
      {"gray2.png", {0, 0x555555, 0xAAAAAA, white}, "index"},
      {"quad_alpha.png", see_through, "smask"},
      {"quad_key.png", see_through, "smask"},
      {"quad_palette.png", see_through, "index"},
      {"interlaced.gif", {red, ground, blue, white}, "index"},
      {"quad_alpha.tif", see_through, "smask"},
      {"fax_pages.tif", chess, "ccitt"},
      {"quad.jpg", colored, "rgb +3 +8 +jpeg", 8},
      {"quad_cmyk.jpg", inks, "cmyk +4 +8 +jpeg", 24},
      {"quad_planes.tif", colored, "rgb +3 +8 +image"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    PicturePage page(c.file);
    EXPECT_THAT(ExpectEverywhere(*page.document, c.quarters, c.tolerance), ContainsRegex(c.listed));
    ReplaceByRecord(page);
    EXPECT_THAT(Shown(*page.document), LooksLike(c.quarters, c.tolerance)) << "by its record";
  }
}

TEST(Picture, EncodedDataStaysAsItIs) {
  PicturePage page("quad.jpg");
  const Bytes file = PictureFileOf("quad.jpg");
  EXPECT_EQ(ValueOf(*page.picture, u"Compression").ToInteger(), 7);
  // Asking for the decoded pixels, 40 by 24 with three bytes each, must not cost the picture its
  // encoded data, which is compared after the record below.
  EXPECT_EQ(ValueOf(*page.picture, u"BitmapData").Take<Bytes>().size(), 40 * 24 * 3u);
  ReplaceByRecord(page);
  EXPECT_EQ(ValueOf(*page.picture, u"EncodedData").Take<Bytes>(), file);
  const auto saved_has_file = [&] {
    const TemporaryFolder folder;
    EXPECT_TRUE(page.document->SaveFile(folder / "a.pdf"));
    // The cast makes the temporary an lvalue for the search. With an rvalue the algorithm would
    // return std::ranges::dangling, which has no empty(). The bytes live until the end of the
    // statement, long enough for the test.
    return !std::ranges::search(static_cast<const Bytes&>(ReadFileBytes(folder / "a.pdf")), file)
                .empty();
  };
  EXPECT_TRUE(saved_has_file());
  // Now the pixels are encoded again, so the bytes of the original file can't be found any more.
  page.document->SetAttribute(u"ForceImageReencoding", true);
  EXPECT_FALSE(saved_has_file());
  // The setting lives in the engine's state and not just in this document, so it is reset before
  // it can reach other tests.
  qvEngineState() = {};

  // What the former file was says nothing about the next.
  ASSERT_EQ(page.picture->SetAttribute(u"ImageFileData", PictureFileOf("quad.png")), S_OK);
  EXPECT_EQ(ValueOf(*page.picture, u"Compression").ToInteger(), 11);
  EXPECT_EQ(ValueOf(*page.picture, u"Encoded").ToInteger(), 1);
  EXPECT_EQ(ValueOf(*page.picture, u"Predictor").ToInteger(), 15);
}

// The picture is accepted under both attributes and shows its colours, but the saved file must not
// contain its arithmetic-coded bytes: they have to be encoded in another way.
TEST(Picture, ArithmeticCodingNeverReachesAFile) {
  PicturePage page("quad.jpg");
  const Bytes file = PictureFileOf("quad_arithmetic.jpg");
  for (const char16_t* const attribute : {u"EncodedData", u"ImageFileData"}) {
    ASSERT_EQ(page.picture->SetAttribute(attribute, file), S_OK);
    // Stretches the picture over the whole page again, since loading a file may change its
    // proportions.
    page.picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
    const TemporaryFolder folder;
    ASSERT_TRUE(page.document->SaveFile(folder / "a.pdf"));
    const Bytes saved = ReadFileBytes(folder / "a.pdf");
    EXPECT_TRUE(std::ranges::search(saved, file).empty());
    ExpectEverywhere(*page.document, colored, 12);
  }
}

// A wish that doesn't suit the picture isn't an error. Compression 10 gives a fax for one bit per
// pixel but plain image data for the colours of a JPEG, and 7 leaves a picture of 16 colours with
// its palette. A number that isn't a compression at all, such as 4, is refused.
TEST(Picture, CompressionSaysHowItIsWritten) {
  const struct {
    const char* file;
    int compression;
    Quarters quarters;
    const char* listed;
  } cases[] = {
      {"quad.jpg", 2, colored, "rgb +3 +8 +jpeg"},
      {"quad.jpg", 11, colored, "rgb +3 +8 +image"},
      {"quad.jpg", 12, colored, "jpx"},
      {"quad.jpg", 10, colored, "rgb +3 +8 +image"},
      {"quad.png", 1, colored, "index +1 +8"},
      {"quad4.bmp", 7, colored, "index +1 +4 +image"},
      {"quad1.bmp", 10, chess, "ccitt"},
      {"quad1.bmp", 13, chess, "jbig2"},
      {"quad1.bmp", 14, chess, "jbig2"},
      {"quad_alpha.png", 1, see_through, "index(.|\n)*smask"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.file << " " << c.compression);
    PicturePage page(c.file);
    ASSERT_EQ(page.picture->SetAttribute(u"Compression", c.compression), S_OK);
    EXPECT_THAT(ExpectEverywhere(*page.document, c.quarters, 40), ContainsRegex(c.listed));
  }
  PicturePage page("quad1.bmp");
  EXPECT_EQ(page.picture->SetAttribute(u"Compression", 4), E_INVALIDARG);
  // The document's default counts for a picture that has no compression set itself. Like the other
  // engine settings it has to be reset afterwards.
  page.document->SetAttribute(u"DefaultImageCompression", 13);
  EXPECT_THAT(ExpectEverywhere(*page.document, chess), ContainsRegex("jbig2"));
  qvEngineState() = {};
}

TEST(Picture, AutomaticCompressionTakesTheSmaller) {
  // Rows of 64 * 3 = 192 bytes need no padding, so the size is exactly that of the bitmap.
  Bytes noise(64 * 64 * 3);
  std::ranges::generate(noise,
                        [seed = 1u]() mutable { return (seed = seed * 1103515245 + 12345) >> 24; });
  for (const bool is_noisy : {false, true}) {
    const auto picture = qvMakeRef<qvPicture>();
    picture->SetAttribute(u"BitmapData", is_noisy ? noise : Bytes(noise.size()));
    picture->SetAttribute(u"BitmapWidth", 64);
    picture->SetAttribute(u"BitmapHeight", 64);
    picture->SetAttribute(u"AutomaticCompressionLevel", 2);
    EXPECT_EQ(picture->SetAttribute(u"Compression", 254), S_OK);
    // Noise hardly shrinks without loss, so JPEG (2) wins there; the all-zero picture is smaller
    // with 11.
    EXPECT_EQ(ValueOf(*picture, u"Compression").ToInteger(), is_noisy ? 2 : 11);
    EXPECT_EQ(picture->SetAttribute(u"Compression", 1), S_OK);
    // Noise fills the whole palette, while a single colour needs one entry.
    EXPECT_EQ(picture->GetBitmap().palette.size(), is_noisy ? 256u : 1u);
  }
}

// Each attribute is set on a picture whose copy shares its image, then undone by copying back.
// With an opacity of 50, red over the gray 80 becomes (FF + 80) / 2 = BF and its other channels
// 40. The mask colour for quad4.bmp isn't its exact blue, yet blue is the quarter that vanishes.
TEST(Picture, AttributesChangeWhatIsShown) {
  constexpr Quarters grays = {0x494949, 0x9A9A9A, 0x1A1A1A, white};
  const struct {
    const char* file;
    const char16_t* attribute;
    AttributeValue value;
    Quarters quarters;
  } cases[] = {
      {"quad.png", u"GrayScale", true, grays},
      {"quad_palette.png", u"GrayScale", true, {grays[0], grays[1], grays[2], ground}},
      {"quad.png", u"RGBMask", qvRGB(255, 0, 0), {ground, green, blue, white}},
      {"quad4.bmp", u"RGBMask", qvRGB(0, 10, 200), {red, green, ground, white}},
      {"quad.png", u"Opacity", 50, {0xBF4040, 0x40BF40, 0x4040BF, 0xBFBFBF}},
      {"quad_alpha.png", u"Annotation", true, see_through},
      {"quad.png", u"Opacity", 0, {ground, ground, ground, ground}},
      {"quad.png", u"Rotation", std::numbers::pi / 2, {green, white, red, blue}},
      {"quad.png", u"XForm", AttributeValue::Floats{-1, 0, 0, 1}, {green, red, white, blue}},
      {"quad1.bmp", u"Palette", AttributeValue::Integers{int(red), int(red)}, {red, red, red, red}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.file << " " << qvString::FromWide(c.attribute).ToUTF8());
    PicturePage page(c.file);
    const auto before = qvMakeRef<qvPicture>(page.document.get());
    ASSERT_TRUE(before->CopyFrom(*page.picture));
    // Both share one image until one of them changes. The last comparison below fails if a change
    // to the picture reaches the copy.
    EXPECT_EQ(before->GetImage(), page.picture->GetImage());
    const Quarters former = Shown(*page.document);

    ASSERT_EQ(page.picture->SetAttribute(c.attribute, c.value), S_OK);
    ExpectEverywhere(*page.document, c.quarters);
    ReplaceByRecord(page);
    EXPECT_THAT(Shown(*page.document), LooksLike(c.quarters)) << "by its record";
    page.picture->CopyFrom(*before);
    // Exact equality, without a tolerance: nothing was converted on the way back.
    EXPECT_EQ(Shown(*page.document), former);
  }
}

// Each pixel becomes a cell of 2 by 2 dots, so 10 by 6 pixels give 20 by 12. In the top rows red
// is 01 over 10 and green 10 over 01; in the last row blue is 00 and white 11. Twenty dots take
// three bytes, and the fourth pads the row to four.
TEST(Picture, BlackAndWhiteMakesCellsOfColors) {
  PicturePage page("quad24.bmp");
  ASSERT_EQ(page.picture->SetAttribute(u"BlackAndWhite", true), S_OK);
  const qvPictureBitmap& bitmap = page.picture->GetBitmap();
  ASSERT_TRUE(bitmap.width == 20 && bitmap.height == 12 && bitmap.color_depth == 1);
  EXPECT_THAT(bitmap.GetRow(0), ElementsAre(0x55, 0x6A, 0xA0, 0));
  EXPECT_THAT(bitmap.GetRow(1), ElementsAre(0xAA, 0x95, 0x50, 0));
  EXPECT_THAT(bitmap.GetRow(11), ElementsAre(0x00, 0x3F, 0xF0, 0));
  // A picture with a palette is refused.
  EXPECT_EQ(PicturePage("quad4.bmp").picture->SetAttribute(u"BlackAndWhite", true), E_FAIL);
}

// As a soft mask, the white quarters of the chessboard show the picture and the black ones hide
// it. The picture itself stays a JPEG.
TEST(Picture, OtherPicturesMaskIt) {
  PicturePage page("quad.jpg");
  const auto mask = qvMakeRef<qvPicture>();
  mask->LoadFromStream(PictureFileOf("quad1.bmp"));
  page.picture->SetAttribute(u"SoftMask", qvRef<qvObject>(mask));
  EXPECT_THAT(ExpectEverywhere(*page.document, {red, ground, ground, white}, 8),
              ContainsRegex("jpeg"));

  // The value is the mask in use, not a snapshot: blackening its palette hides the whole picture
  // without setting the attribute again.
  const auto held = ValueOf(*page.picture, u"SoftMask").Take<qvRef<qvObject>>();
  held->SetAttribute(u"Palette", AttributeValue::Integers{0, 0});
  EXPECT_THAT(Shown(*page.document), testing::Each(ground));

  // As an image mask it works the other way round: the quarters that the soft mask had shown, red
  // and white, are now the ones that vanish.
  page.picture->SetAttribute(u"ImageMask", qvRef<qvObject>(mask));
  ReplaceByRecord(page);
  ExpectEverywhere(*page.document, {ground, green, blue, ground}, 8);
}

TEST(Picture, RowsOfHostsRunUpwardsWithBlueFirst) {
  PicturePage page("quad.jpg");
  // The lower row comes first: blue, white and two bytes of padding, since 2 * 3 = 6 is rounded up
  // to 8. Then follows the upper row with red and green.
  const Bytes rows = {255, 0, 0, 255, 255, 255, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0};
  page.picture->SetAttribute(u"BitmapData", rows);
  page.picture->SetAttribute(u"BitmapWidth", 2);
  page.picture->SetAttribute(u"BitmapHeight", 2);
  EXPECT_THAT(Shown(*page.document), LooksLike(colored));
  // Red and blue change places, while green and white look the same either way.
  page.picture->SetAttribute(u"NeedToInvertRandB", true);
  page.picture->SetAttribute(u"Compression", 11);
  EXPECT_THAT(Shown(*page.document), LooksLike({blue, green, red, white}));

  // What doesn't fit together shows nothing, from a record as little as from the host.
  const std::pair<const char16_t*, int> lies[] = {
      {u"BitmapHeight", 3}, {u"BitmapHeight", -2}, {u"BitmapWidth", INT32_MAX}, {u"ColorDepth", 7}};
  for (const auto& [name, value] : lies) {
    // Remembered and put back at the end of the round, so each lie is tried on a picture that is
    // otherwise whole.
    const AttributeValue truth = ValueOf(*page.picture, name);
    page.picture->SetAttribute(name, value);
    EXPECT_EQ(page.picture->SetAttribute(u"GrayScale", true), E_FAIL);
    ReplaceByRecord(page);
    EXPECT_THAT(Shown(*page.document), testing::Each(ground));
    page.picture->SetAttribute(name, truth);
  }
}

// A cut PNG and a missing file both fail and leave one error each in the document's list. The
// picture, its empty file name and its transparency stay as they were.
TEST(Picture, AFileThatFailsChangesNothing) {
  PicturePage page("quad_alpha.png");
  Bytes cut = PictureFileOf("quad.png");
  cut.resize(cut.size() - 20);
  EXPECT_EQ(page.picture->SetAttribute(u"ImageFileData", cut), E_FAIL);
  EXPECT_EQ(page.document->GetErrors().size(), 1u);
  EXPECT_EQ(page.picture->SetAttribute(u"FileName", u"/no/such/file.png"), E_FAIL);
  EXPECT_EQ(page.document->GetErrors().size(), 2u);
  EXPECT_EQ(page.picture->SetAttribute(u"BitsPerComponent", 3), E_INVALIDARG);
  AttributeValue kept;
  EXPECT_EQ(page.picture->GetAttribute(u"FileName", kept), S_OK);
  EXPECT_TRUE(kept.ToString().IsEmpty());
  EXPECT_THAT(Shown(*page.document), LooksLike(see_through));

  const qvString name = qvString::FromUTF8(TestFile("tests/imaging/data/quad4.bmp").string());
  EXPECT_EQ(page.picture->SetAttribute(u"FileName", name), S_OK);
  // A successful load keeps the width and adapts the height to the proportions: 2000 * 6 / 10 =
  // 1200.
  EXPECT_EQ(page.picture->GetIntegerRect(), (qvRect{0, 0, 2000, 1200}));
}

// The picture of 40 x 24 pixels, with a note of how the camera was held.
Bytes PhotoHeld(std::uint8_t orientation) {
  Bytes file = PictureFileOf("quad.jpg");
  const Bytes note{0xFF, 0xE1, 0, 34, 'E', 'x',         'i', 'f', 0, 0,  'M', 'M',
                   0,    42,   0, 0,  0,   8,           0,   1,   1, 18, 0,   3,
                   0,    0,    0, 1,  0,   orientation, 0,   0,   0, 0,  0,   0};
  // The note goes directly behind the two bytes of the start marker, ahead of all other segments.
  file.insert(file.begin() + 2, note.begin(), note.end());
  return file;
}

TEST(Picture, OfAPhotoThatWasCutOffShowsWhatIsThere) {
  const Bytes whole = PictureFileOf("quad.jpg");
  const auto scan = std::ranges::search(whole, std::to_array<std::uint8_t>({0xFF, 0xDA})).begin();
  // The header of a scan with three components takes 14 bytes with its marker, so this is where
  // the coded pixels begin.
  const std::ptrdiff_t header = scan - whole.begin() + 14;
  PicturePage page("quad4.bmp");
  const auto take = [&](std::ptrdiff_t size) {
    // Empties the error list, so the counts below belong to this attempt alone.
    page.document->GetErrorList().Exchange({});
    return page.picture->SetAttribute(u"ImageFileData", Bytes(whole.begin(), whole.begin() + size));
  };
  // One byte of pixel data isn't enough for a picture. When just the last 20 bytes are missing,
  // loading succeeds but still reports an error, and the whole file reports none.
  EXPECT_EQ(take(header + 1), E_FAIL);
  EXPECT_EQ(page.document->GetErrors().size(), 1u);
  EXPECT_EQ(take(std::ssize(whole) - 20), S_OK);
  EXPECT_EQ(page.document->GetErrors().size(), 1u);
  EXPECT_EQ(take(std::ssize(whole)), S_OK);
  EXPECT_EQ(page.document->GetErrors().size(), 0u);
}

// The table lists the quarters for orientations 1 to 8. From 5 on the sides are swapped, so a
// width of 2000 gives a height of 2000 * 40 / 24 = 3333 instead of 1200. The same is asked of a
// JPEG with a note and of a TIFF with the tag 274.
TEST(Picture, IsUprightHoweverTheCameraWasHeld) {
  const Quarters seen[] = {colored,
                           {green, red, white, blue},
                           {white, blue, green, red},
                           {blue, white, red, green},
                           {red, blue, green, white},
                           {blue, red, white, green},
                           {white, green, blue, red},
                           {green, white, red, blue}};
  const TemporaryFolder folder;
  const std::string tiff = (folder / "a.tif").string();
  // tiffset changes a file in place, so it gets a copy.
  std::filesystem::copy_file(TestFile("tests/imaging/data/quad_lzw.tif"), tiff);
  for (std::uint8_t orientation = 1; orientation <= 8; ++orientation) {
    SCOPED_TRACE(int{orientation});
    const Quarters& wanted = seen[orientation - 1];
    const Bytes photo = PhotoHeld(orientation);
    const int height = orientation > 4 ? 2000 * 40 / 24 : 2000 * 24 / 40;
    PicturePage page("quad4.bmp");
    ASSERT_EQ(page.picture->SetAttribute(u"ImageFileData", photo), S_OK);
    EXPECT_NEAR(page.picture->GetIntegerRect().bottom, height, 1);
    // The photo's bytes, note included, are handed back unchanged, and the turn doesn't show up as
    // a rotation of the object either.
    EXPECT_EQ(ValueOf(*page.picture, u"EncodedData").Take<Bytes>(), photo);
    EXPECT_NEAR(ValueOf(*page.picture, u"Rotation").ToFloat(), 0, 1e-6);
    // A square rectangle fills the page whichever way the sides lie, so the quarters can be
    // compared.
    page.picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
    ExpectEverywhere(*page.document, wanted, 12);
    ASSERT_TRUE(page.document->SaveFile(folder / "a.pdf"));
    // A reader of the saved file mustn't find a rotation either. The numbers have gone through the
    // PDF's text, hence the wider tolerance.
    const auto reopened = MakeTestDocument();
    ASSERT_EQ(reopened->OpenFile(folder / "a.pdf"), PDFOpenResult::Opened);
    const auto objects = reopened->GetPage(0)->GetObjects();
    const auto same = std::ranges::find(objects, qvObjectTypePicture, &qvPDFObject::GetType);
    ASSERT_NE(same, objects.end());
    EXPECT_NEAR(ValueOf(**same, u"Rotation").ToFloat(), 0, 1e-3);
    ReplaceByRecord(page);
    EXPECT_THAT(Shown(*page.document), LooksLike(wanted, 12)) << "by its record";
    // What a file without such a note shows has nothing to do with the former one.
    ASSERT_EQ(page.picture->SetAttribute(u"ImageFileData", PictureFileOf("quad.png")), S_OK);
    page.picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
    EXPECT_THAT(Shown(*page.document), LooksLike(colored));

    ASSERT_EQ(
        RunCommand("tiffset -s 274 " + std::to_string(orientation) + " " + ShellQuote(tiff)).status,
        0);
    ASSERT_EQ(page.picture->SetAttribute(u"ImageFileData", ReadFileBytes(tiff)), S_OK);
    page.picture->SetBoundRect(qvRect{0, 0, 2000, 2000});
    EXPECT_THAT(Shown(*page.document), LooksLike(wanted));
  }
}

TEST(Picture, AFaxIsAsTallAsItsDensitiesSay) {
  const TemporaryFolder folder;
  const std::string fax = (folder / "a.tif").string();
  std::filesystem::copy_file(TestFile("tests/imaging/data/quad_lzw.tif"), fax);  // 10 x 6
  ASSERT_EQ(RunCommand("tiffset -s 296 2 " + fax + " && tiffset -s 282 200 " + fax +
                       " && tiffset -s 283 100 " + fax)
                .status,
            0);
  PicturePage page("quad4.bmp");
  ASSERT_EQ(page.picture->SetAttribute(u"FileName", qvString::FromUTF8(fax)), S_OK);
  // At 200 by 100 dots per inch, 10 by 6 pixels measure 0.05 by 0.06 inches, so a width of 2000
  // calls for 2000 * 6 / 5 = 2400. Square pixels would give 1200.
  EXPECT_EQ(page.picture->GetIntegerRect(), (qvRect{0, 0, 2000, 2400}));
}

TEST(Picture, StripsJoinInTheirOrder) {
  const auto strip = [](int top, std::uint8_t gray) {
    auto picture = qvMakeRef<qvPicture>();
    picture->SetBoundRect(qvRect{0, top, 100, top + 50});
    // One gray pixel and three bytes that pad the row to four.
    picture->SetAttribute(u"BitmapData", Bytes{gray, 0, 0, 0});
    picture->SetAttribute(u"BitsPerComponent", 8);
    picture->SetAttribute(u"BitmapWidth", 1);
    picture->SetAttribute(u"BitmapHeight", 1);
    return picture;
  };
  const auto middle = strip(50, 2);
  // The strip has to touch: this one begins at 101, one twip below the middle's edge at 100.
  EXPECT_FALSE(middle->MergeStrip(*strip(101, 9)));
  // One strip joins below and one above, and the rows end up sorted from top to bottom whatever
  // the order of joining. The merged data has no padding left.
  ASSERT_TRUE(middle->MergeStrip(*strip(100, 3)) && middle->MergeStrip(*strip(0, 1)));
  EXPECT_EQ(middle->GetIntegerRect(), (qvRect{0, 0, 100, 150}));
  EXPECT_EQ(middle->GetImage()->GetBody().GetData(), (Bytes{1, 2, 3}));
}

TEST(Picture, GoesToTheEditorAndComesBack) {
  const TemporaryFolder folder;
  // Uses a settings file of its own, so the editor commands below don't end up in the user's
  // settings. The last line switches back while the folder still exists.
  qvUseSettingsFile(folder / "settings");
  PicturePage page("quad_alpha.png");
  EXPECT_FALSE(page.picture->CanActivate());
  // The path of the picture's file is appended to the command as its last argument, which is how
  // truncate and cp below get at it. Clearing the modified flag first lets the checks see what the
  // activation did.
  const auto edit_with = [&](const std::string& command) {
    qvSetSetting("Pictures", "Editor", command);
    page.picture->SetModified(false);
    return page.picture->Activate(true);
  };
  EXPECT_EQ(edit_with("/no/such/editor"), E_FAIL);
  // The command itself succeeds but leaves 30 bytes that aren't a picture; that counts as a
  // failure and the picture isn't marked as modified.
  EXPECT_EQ(edit_with("truncate -s 30"), E_FAIL);
  EXPECT_FALSE(page.picture->IsModified());
  // What the editor gets shows the same.
  const std::string seen = (folder / "seen; it.png").string();
  // Here $0 is the name given and $1 the appended path, so the shell copies the editor's file out.
  // The space and the semicolon in the name check that quotes in the command are respected.
  EXPECT_EQ(edit_with("sh -c 'cp \"$1\" \"$0\"' '" + seen + "'"), S_OK);
  EXPECT_EQ(edit_with("cp '" + TestFile("tests/imaging/data/quad1.bmp").string() + "'"), S_OK);
  EXPECT_THAT(Shown(*page.document), LooksLike(chess));
  // Puts the file kept above back in; the transparent quarter proves that the editor had received
  // the opacity too.
  EXPECT_EQ(edit_with("cp '" + seen + "'"), S_OK);
  EXPECT_THAT(Shown(*page.document), LooksLike(see_through));
  EXPECT_TRUE(page.picture->IsModified() && page.picture->CanActivate() &&
              !page.picture->IsActive());
  qvUseSettingsFile({});
}

}  // namespace
