/*
 * Runs small PostScript jobs that read, write and decode files, and compares what they print or
 * draw. The filter tests encode sample data, put it into the job's own text behind the code that
 * decodes it, and let more program text follow. That text runs properly if the filter took its
 * encoded data and nothing beyond it, so a test covers both the decoded bytes and the position
 * left behind. The last tests check which files of the system a job may touch.
 */
#include <gtest/gtest.h>

#include <random>

#include "core/filters/ascii85.h"
#include "core/filters/ascii_hex.h"
#include "core/filters/filters.h"
#include "core/filters/run_length.h"
#include "imaging/coding/lzw.h"
#include "imaging/fax/fax.h"
#include "imaging/jpeg/jpeg.h"
#include "platform/system/settings.h"
#include "tests/psinterpreter/job.h"
#include "tests/support/files.h"

namespace {

std::string TextOf(ByteView bytes) {
  return {bytes.begin(), bytes.end()};
}

Bytes BytesOf(std::string_view text) {
  return {text.begin(), text.end()};
}

// Collects a coder's whole output. Finish has to follow Encode, because a coder may hold back an
// incomplete group or an end mark until then.
template <class Coder>
Bytes Encoded(ByteView data) {
  struct Sink : ByteSink {
    bool Write(ByteView part) override {
      bytes.insert(bytes.end(), part.begin(), part.end());
      return true;
    }
    Bytes bytes;
  } sink;
  Coder coder;
  coder.Encode(data, sink);
  coder.Finish(sink);
  return sink.bytes;
}

// Long enough for several buffers and a full LZW table.
Bytes SampleData(std::size_t size) {
  // The fixed seed repeats the same data in every run of the tests. Runs of one to four equal
  // bytes give the compressing coders something to shorten; the last run may overshoot, so the
  // result is cut to size.
  std::minstd_rand random(1);
  Bytes data;
  while (data.size() < size)
    data.insert(data.end(), random() % 4 + 1, static_cast<std::uint8_t>(random()));
  data.resize(size);
  return data;
}

// Reads exactly the data's size through the filters; the job must go on behind the encoded bytes.
void ExpectDecodes(const std::string& filters, ByteView encoded, ByteView data) {
  // The braces make the scanner read the whole procedure before it runs. When exec starts it,
  // currentfile therefore stands right at the encoded bytes. The string is filled exactly, so the
  // filter must still take the end mark behind the last data byte, or the scanner would meet it as
  // program text.
  const Job job("{" + filters + " " + std::to_string(data.size()) +
                " string readstring pop print} exec\n" + TextOf(encoded) + "(next) print");
  EXPECT_EQ(job.failure.name, "") << filters;
  // A plain truth check keeps a failure from printing tens of thousands of binary bytes.
  EXPECT_TRUE(job.printed == TextOf(data) + "next") << filters;
}

TEST(Filters, ReadExactlyToTheEndOfTheirData) {
  for (const std::size_t size : {1, 6552, 65536, 70001}) {
    SCOPED_TRACE(size);
    const Bytes data = SampleData(size);
    const Bytes flate = qvFlateEncodeBuffer(data), lzw = qvLZWEncode(data);
    ExpectDecodes("currentfile /ASCII85Decode filter", Encoded<ASCII85Encoder>(data), data);
    // The encoder writes no end mark of its own, so it is added here, behind a line break that the
    // filter must skip.
    ExpectDecodes("currentfile /ASCIIHexDecode filter",
                  BytesOf(TextOf(Encoded<ASCIIHexEncoder>(data)) + "\n>"), data);
    // Here the end mark is absent. The c of count is a hexadecimal digit, yet it has to be left to
    // the job, or the operator would lose its first letter.
    ExpectDecodes("currentfile /ASCIIHexDecode filter",
                  BytesOf(TextOf(Encoded<ASCIIHexEncoder>(data)) + " count pop "), data);
    ExpectDecodes("currentfile /RunLengthDecode filter", Encoded<RunLengthEncoder>(data), data);
    ExpectDecodes("currentfile /FlateDecode filter", flate, data);
    ExpectDecodes("currentfile /LZWDecode filter", lzw, data);
    ExpectDecodes("currentfile << /EarlyChange 0 >> /LZWDecode filter",
                  qvLZWEncode(data, {.EarlyChange = 0}), data);
    // The inner data ends before the outer does: once Flate is finished, the ~> of the base-85
    // layer must still be taken from the job.
    ExpectDecodes("currentfile /ASCII85Decode filter /FlateDecode filter",
                  Encoded<ASCII85Encoder>(flate), data);
    // A procedure that hands over one byte per call shows whether the decoder asks for more than
    // it needs, since such a byte would be missing from the job.
    ExpectDecodes("{currentfile 1 string readstring pop} /LZWDecode filter", lzw, data);
    // With a count of 0 the end string is consumed but not passed on as data.
    ExpectDecodes("currentfile 0 (%%End) /SubFileDecode filter", BytesOf(TextOf(data) + "%%End"),
                  data);
    ExpectDecodes("currentfile 0 () /SubFileDecode filter", data, data);
    ExpectDecodes("currentfile << /Filter /FlateDecode >> /ReusableStreamDecode filter", flate,
                  data);
  }
}

// A y stands for a whole group of four spaces, so it may occur between groups but not inside one;
// the last case puts it after two digits and fails.
TEST(Filters, TakeYForFourSpacesInBase85) {
  const Bytes encoded = BytesOf("yFCfN8\nyy87cURDZ~>"), data = BytesOf("    test        Hello");
  ExpectDecodes("currentfile /ASCII85Decode filter", encoded, data);
  ExpectDecodes("{currentfile 1 string readstring pop} /ASCII85Decode filter", encoded, data);
  EXPECT_EQ(Job("<~yFCfN8~> ==").Outcome(), "(    test)");
  EXPECT_EQ(Job("<~FCyfN8~>").Outcome(), "!syntaxerror");
}

TEST(Filters, UndoPredictorsAcrossBuffers) {
  // 333 pixels of three one-byte colours make 999 bytes a row. PNG's Up filter, tag 2 ahead of
  // each row, stores the difference to the byte above.
  constexpr std::size_t width = 999, up = 2;
  const Bytes data = SampleData(100 * width);
  Bytes predicted;
  for (std::size_t i = 0; i < data.size(); ++i) {
    if (i % width == 0) predicted.push_back(up);
    // The first row has nothing above it and counts it as zero. The cast wraps modulo 256: 5 below
    // 250 is stored as 11, and 11 + 250 gives 5 again.
    predicted.push_back(static_cast<std::uint8_t>(data[i] - (i < width ? 0 : data[i - width])));
  }
  ExpectDecodes("currentfile << /Predictor 15 /Columns 333 /Colors 3 >> /FlateDecode filter",
                qvFlateEncodeBuffer(predicted), data);
}

TEST(Filters, DecodeFaxAndJpeg) {
  Bytes encoded;
  const auto collect = [&](ByteView part) {
    encoded.insert(encoded.end(), part.begin(), part.end());
    return true;
  };
  const Bytes data = SampleData(216 * 64);
  // A row of 1728 one-bit pixels takes 216 bytes. The JPEG part uses the same rows as 72 pixels of
  // three bytes.
  FaxEncoder fax(1728, collect);
  for (std::size_t row = 0; row < 64; ++row)
    fax.AddRow(ByteView(data).subspan(216 * row, 216));
  fax.Finish();
  ExpectDecodes("currentfile << /K -1 >> /CCITTFaxDecode filter", encoded, data);
  ExpectDecodes("{currentfile 1 string readstring pop} << /K -1 >> /CCITTFaxDecode filter", encoded,
                data);
  ExpectDecodes("currentfile /ASCII85Decode filter << /K -1 >> /CCITTFaxDecode filter",
                Encoded<ASCII85Encoder>(encoded), data);

  encoded.clear();
  JpegEncoder jpeg({.width = 72, .height = 64}, collect);
  for (std::size_t row = 0; row < 64; ++row)
    jpeg.AddRow(ByteView(data).subspan(216 * row, 216));
  jpeg.Finish();
  JpegImage image;
  // JPEG loses detail, so the filters are compared with what the image decoder makes of the same
  // bytes and not with the data that went in.
  ASSERT_EQ(img_jpeg_decode(encoded, image, Limits()), IMG_OK);
  ExpectDecodes("currentfile /DCTDecode filter", encoded, image.samples);
  ExpectDecodes("{currentfile 1 string readstring pop} /DCTDecode filter", encoded, image.samples);
  const Job job("72 64 8 matrix currentfile /DCTDecode filter false 3 colorimage " +
                TextOf(encoded));
  // The image record keeps the encoded picture as it came, which saves coding it again.
  EXPECT_EQ(job.At<psImageRecord>(0).samples->jpeg, encoded);

  // Damaged ones lose what can't be decoded, and no more.
  const auto show = [](const Bytes& picture) {
    return Job(
        "72 64 8 matrix currentfile /ASCIIHexDecode filter /DCTDecode filter false 3 "
        "colorimage " +
        TextOf(Encoded<ASCIIHexEncoder>(picture)) + "> (next) =");
  };
  // The last two bytes are the end marker. The record is expected to hold the complete picture all
  // the same, so the marker is put back.
  const Job without_end = show({encoded.begin(), encoded.end() - 2});
  EXPECT_EQ(without_end.At<psImageRecord>(0).samples->jpeg, encoded);
  // A marker in the middle of the coded samples stops the decoder there.
  encoded[encoded.size() * 3 / 4] = 0xFF;
  encoded[encoded.size() * 3 / 4 + 1] = 0xEE;
  const Job damaged = show(encoded);
  ASSERT_EQ(damaged.Outcome(), "next");
  const psSamples& kept = *damaged.At<psImageRecord>(0).samples;
  EXPECT_TRUE(kept.jpeg.empty());
  // The damaged picture is no longer passed on as JPEG but as samples, and the first 24 of its 64
  // rows must equal the undamaged ones.
  EXPECT_TRUE(std::equal(kept.bytes.begin(), kept.bytes.begin() + 216 * 24, image.samples.begin()));
}

TEST(Files, KeepWhatADamagedPictureHasBeforeItsDamage) {
  // A stored byte, a block of no kind, and what would be words of the job.
  const Job job(
      "2 1 8 matrix currentfile /ASCIIHexDecode filter /FlateDecode filter image\n"
      "7801000100feff4007 111111111111111111111111111111111111111111> (next) =");
  ASSERT_EQ(job.Outcome(), "next");
  // The one byte that could be decoded stays, and the second of the two samples is filled with
  // 0xFF. The source is still read up to its > sign, so that the ones don't run as a number.
  EXPECT_EQ(job.At<psImageRecord>(0).samples->bytes, (Bytes{0x40, 0xFF}));
}

TEST(Files, ShareTheirPositionWithTheScanner) {
  // Scanner and operators share one position. The scanner takes one line end behind a token, CR LF
  // counting as one, so the first line read is "one". In (aaabaab) the mark (aab) starts at the
  // second letter, which a search that drops its partial match at the third a would miss. With a
  // count of 2, end strings are passed on, hence "a.b.". A procedure ends its data with an empty
  // string: n is 1, 2 and 3 for the three A's, and readstring reports false because nine were
  // wanted.
  constexpr ProgramCase cases[] = {
      {"/line {currentfile 9 string readline pop ==} def line\r\none\r\nline two\rline\n\n1 =",
       "(one) (two) () 1"},
      {"{2 {currentfile 2 string readhexstring pop =} repeat} exec 41 4\n2x4344(e) =", "AB CD e"},
      {"{currentfile read pop = currentfile token pop ==} exec A/b 1 =", "65 /b 1"},
      {"currentfile /ASCIIHexDecode filter cvx exec 2861293d2063757272656e7466696c65207265616420 "
       "5a 706f7020 3d> (b) =",
       "a 90 b"},
      {"(aaabaab) 0 (aab) /SubFileDecode filter 9 string readstring pop = (a.b.c.) 2 (.) "
       "/SubFileDecode filter 9 string readstring pop =",
       "a a.b."},
      {"{currentfile 3 () /SubFileDecode filter flushfile} exec xyz(a) =", "a"},
      {"/r (414243>) /ASCIIHexDecode filter /ReusableStreamDecode filter def r read pop = r "
       "fileposition = r bytesavailable = r flushfile r resetfile r read pop = r 2 setfileposition "
       "r read pop =",
       "65 1 2 65 67"},
      {"/n 0 def {/n n 1 add def n 4 lt {(41)} {()} ifelse} /ASCIIHexDecode filter 9 string "
       "readstring = =",
       "false AAA"},
      {"(41x) /ASCIIHexDecode filter dup read pop = read", "65 !ioerror"},
      {"(nonsense) /FlateDecode filter read", "!ioerror"},
      {"(nonsense) /DCTDecode filter read", "!ioerror"},
      {"(%stdin) (r) file 3 string readstring abc pop =", "abc"},
      {"(%stdout) (w) file dup (a) writestring dup 98 write (\\253) writehexstring", "abab"},
  };
  for (const auto& [program, outcome] : cases)
    EXPECT_EQ(Job(program).Outcome(), outcome) << program;
}

TEST(Files, EexecRunsUntilItsFileIsClosed) {
  // The first four bytes, "salt", are thrown away by eexec. The rest reports that systemdict is on
  // top of the dictionary stack, reads two characters through currentfile and closes the file.
  Bytes cipher = BytesOf(
      "salt currentdict systemdict eq = {currentfile 2 string readstring pop =} exec ab "
      "currentfile closefile\n");
  std::uint16_t key = 55665;
  for (std::uint8_t& byte : cipher) {
    byte = static_cast<std::uint8_t>(byte ^ key >> 8);
    // The key goes on from the encrypted byte, which the line above has just stored. The unsigned
    // factor matters: (255 + 65535) * 52845 is about 3.5 billion, too much for a signed 32-bit
    // int.
    key = static_cast<std::uint16_t>((byte + key) * 52845u + 22719);
  }
  // eexec must recognise both the binary and the hexadecimal form. The plain text follows without
  // a separator, and its count of 3 shows that systemdict was taken off again.
  for (const Bytes& text : {cipher, Encoded<ASCIIHexEncoder>(cipher)})
    EXPECT_EQ(Job("currentfile eexec\r\n" + TextOf(text) + "countdictstack =").Outcome(),
              "true ab 3");
}

TEST(Files, AreOutOfReach) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "secret", "(read) =");
  const std::string name = "(" + (folder / "secret").string() + ") ";
  for (const std::string& use :
       {name + "(r) file", name + "(w) file", name + "run", name + "deletefile",
        name + "(b) renamefile", std::string("(*) {} 99 string filenameforall"),
        std::string("(%lineedit) (r) file"), std::string("(README.md) run")}) {
    EXPECT_EQ(Job(use).Outcome(), "!invalidfileaccess") << use;
  }
  EXPECT_EQ(Job(name + "status =").Outcome(), "false");
  // The refused write, deletion and renaming must not have changed the file either.
  EXPECT_EQ(TextOf(ReadFileBytes(folder / "secret")), "(read) =");
}

TEST(Files, OfTheChosenFolderAreAllowedByPlainNames) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "secret", "(read) =");
  std::filesystem::create_directory(folder / "open");
  // The link has a plain name inside the permitted folder but leads out of it, so checking the
  // name alone would not be enough.
  std::filesystem::create_symlink(folder / "secret", folder / "open/link");
  qvOverrideSetting("PSInterpreter", "PostScriptPath", (folder / "open").string());
  const psSettings settings = psReadInterpreterSettings();
  // The override reaches beyond this test, so it is taken back as soon as the settings have been
  // read.
  qvOverrideSetting("PSInterpreter", "PostScriptPath", "");

  // Writing "1 " and appending "=" makes a program of three bytes. Running it prints 1; status
  // then gives its size below three other results, which are popped.
  EXPECT_EQ(Job("(a) (w) file dup (1 ) writestring closefile (a) (a) file dup (=) writestring "
                "closefile (a) run (a) status pop pop pop =",
                settings)
                .Outcome(),
            "1 3");
  EXPECT_TRUE(TextOf(ReadFileBytes(folder / "open/ps_stdout.txt")).ends_with("\n\n1\n3\n"));
  EXPECT_EQ(Job("(b) run", settings).Outcome(), "!undefinedfilename");
  EXPECT_EQ(Job("(link) status =", settings).Outcome(), "false");
  for (const char* use : {"(link) run", "(link) (w) file", "(../secret) run", "(..) (r) file"})
    EXPECT_EQ(Job(use, settings).Outcome(), "!invalidfileaccess") << use;
}

}  // namespace
