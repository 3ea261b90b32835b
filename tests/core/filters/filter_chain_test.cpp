/*
 * Tests the filters and the encryption that a stream applies on the way in and undoes on the way
 * out. Text is written through a chain and then checked by the buffer decoders, by qpdf or by
 * reading the same stream again. A set packs two filter ids into one number, the lower 16 bits
 * holding the one to decode first. Filters hold data back until they are switched off, so the
 * tests do that before they look at the stored bytes.
 */
#include "core/filters/filter_chain.h"

#include <gtest/gtest.h>

#include "core/ciphers/cipher.h"
#include "core/streams/stream.h"
#include "tests/core/test_data.h"
#include "tests/support/files.h"

using namespace std::string_literals;
using namespace std::string_view_literals;

namespace {

std::string Words(std::size_t size) {
  std::string text;
  // i * i has to fit an int, which it does up to i = 46340. 300000 characters need about 38000
  // words, so much longer texts call for another formula.
  for (int i = 0; text.size() < size; ++i)
    text += "word " + std::to_string(i * i % 977);
  text.resize(size);
  return text;
}

// base85 | flate << 16 means that a reader undoes base85 first and Flate second; the writer
// applied them the other way round.
constexpr std::uint32_t run_length = 1, base85 = 2, hex = 4, flate = 16;

void WriteInPieces(qvIOBasic& stream, std::string_view text) {
  // substr stops at the end of the text by itself, remove_prefix doesn't, hence the minimum.
  for (; !text.empty(); text.remove_prefix(std::min<std::size_t>(text.size(), 4000))) {
    stream.Write(text.substr(0, 4000));
  }
}

}  // namespace

TEST(FilterChain, ReadsWhatItWroteAndNamesItRight) {
  const std::string text = Words(300000);
  // The chains get pointers to these ciphers, so both must outlive the streams below.
  const auto aes = qvCipherContext::AES(Bytes(16, 7));
  const auto rc4 = qvCipherContext::RC4(Bytes(5, 7));
  for (const std::uint32_t set :
       {std::uint32_t{0}, flate, base85, run_length, hex, base85 | flate << 16,
        flate | base85 << 16, run_length | flate << 16, hex | flate << 16}) {
    for (const qvCipherContext* key : {static_cast<const qvCipherContext*>(nullptr), &aes, &rc4}) {
      SCOPED_TRACE(set);
      qvBasicStream stream;
      stream.Filters().SetEncryptionKey(key);
      stream.Filters().SetFilters(set);
      EXPECT_EQ(stream.Filters().GetFilters(), set);
      WriteInPieces(stream, text);
      stream.Filters().SetFilters(set);  // the same again changes nothing
      // Filters go before the key, because their last bytes still have to pass through the cipher.
      stream.Filters().SetFilters(0);
      stream.Filters().SetEncryptionKey(nullptr);
      ASSERT_FALSE(stream.Failed());

      Bytes plain(stream.Data().begin(), stream.Data().end());
      // Encryption is the outermost layer, so it is undone before the filters.
      EXPECT_TRUE(!key || qvCipherContext(*key).Decrypt(plain));
      // EXPECT_TRUE around a comparison keeps 300000 characters out of a failure message.
      EXPECT_TRUE(Text(qvFilterDecodeChain(plain, set, {}, Limits()).value()) == text);

      stream.SetAccesRights(StreamAccess::Read);
      stream.SetPos(0);
      stream.Filters().SetEncryptionKey(key);
      stream.Filters().SetFilters(set);
      EXPECT_TRUE(Rest(stream) == text);
      // Going back to the start has to restart the filters and the cipher too, not just move the
      // position.
      stream.SetPos(0);  // and once more from the start
      EXPECT_TRUE(Rest(stream) == text);
    }
  }
}

TEST(FilterChain, WritesWhatOtherReadersDecode) {
  // The zeros at the end give the run-length filter long runs and base85 its short form for four
  // zeros.
  const std::string text = Words(20000) + std::string(1000, '\0');
  const std::uint32_t sets[] = {flate,
                                base85,
                                run_length,
                                hex,
                                base85 | flate << 16,
                                flate | base85 << 16,
                                hex | run_length << 16};
  std::string pdf =
      "%PDF-1.7\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
      "2 0 obj\n<</Type/Pages/Kids[3 0 R]/Count 1>>\nendobj\n"
      "3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>\nendobj\n";
  constexpr int first = 4;
  int number = first;
  for (const std::uint32_t set : sets) {
    qvBasicStream body;
    body.Filters().SetFilters(set);
    WriteInPieces(body, text);
    std::string names;
    // The names stand in the order of decoding, lower half first; an empty half has no name.
    for (const int filter : {set & 0xFFFF, set >> 16}) {
      if (filter) names += "/" + std::string(qvFilterNameFromId(filter));
    }
    // This must come before the length is taken, since the filters write their last bytes now.
    body.Filters().SetFilters(0);
    pdf += std::to_string(number++) + " 0 obj\n<</Filter[" + names + "]/Length " +
           std::to_string(body.GetLength()) + ">>\nstream\n" + Text(body.Data()) +
           "\nendstream\nendobj\n";
  }
  pdf += "trailer\n<</Root 1 0 R/Size 20>>\n%%EOF\n";
  TemporaryFolder folder;
  WriteFileBytes(folder / "file.pdf", pdf);
  for (number = first; number < first + static_cast<int>(std::size(sets)); ++number) {
    // The table of objects is missing, and qpdf says so on the other channel.
    RunCommand("(qpdf --show-object=" + std::to_string(number) + " --filtered-stream-data " +
               ShellQuote(folder / "file.pdf") + " 2>/dev/null >" + ShellQuote(folder / "out") +
               ")");
    EXPECT_TRUE(Text(ReadFileBytes(folder / "out")) == text) << number;
  }
}

TEST(FilterChain, KeepsItsOrderWhateverTheOrderOfTheSwitches) {
  qvBasicStream stream;
  FilterChain& filters = stream.Filters();
  // SetFlate returns the level that applied before: 0 now, 9 when it is switched off below.
  EXPECT_EQ(filters.SetFlate(9), 0);
  filters.SetASCII85(true);
  // Though Flate was switched on first, written data passes base85 first, and Flate wraps the
  // result.
  EXPECT_EQ(filters.GetFilters(), flate | base85 << 16);
  stream.Write("\0\0\0\0\1"sv);
  // Whichever goes first, each writes its end once.
  EXPECT_EQ(filters.SetFlate(0), 9);
  filters.SetASCII85(false);
  EXPECT_EQ(Text(*qvFlateDecodeBuffer(stream.Data(), Limits())), "z!<~>");
  stream.Write("plain"sv);
  EXPECT_TRUE(Text(stream.Data()).ends_with("plain"));

  // Read one by one they fit, too, and the stream goes on right behind the data.
  stream.SetAccesRights(StreamAccess::Read);
  stream.SetPos(0);
  filters.SetASCII85(true);
  filters.SetFlate(1);
  EXPECT_EQ(Rest(stream), "\0\0\0\0\1"sv);
  filters.SetFilters(0);
  EXPECT_EQ(Rest(stream), "plain");
}

TEST(FilterChain, EndsOnlyWhatIsSwitchedOff) {
  const auto key = qvCipherContext::AES(Bytes(32, 1));
  qvBasicStream stream;
  FilterChain& filters = stream.Filters();
  filters.SetEncryptionKey(&key);
  filters.SetFlate(6);
  stream.Write("text"sv);
  // Flate's last bytes go into the cipher, not to the stream. The four letters compress to less
  // than 16 bytes, so they wait there until the key is removed and padding fills the block: 16 +
  // 16 = 32.
  filters.SetFlate(0);
  EXPECT_EQ(stream.GetLength(), 16);  // the vector; the cipher waits for a whole block
  filters.SetEncryptionKey(nullptr);
  EXPECT_EQ(stream.GetLength(), 32);

  Bytes data(stream.Data().begin(), stream.Data().end());
  EXPECT_TRUE(qvCipherContext(key).Decrypt(data));
  EXPECT_EQ(Text(*qvFlateDecodeBuffer(data, Limits())), "text");
}

TEST(FilterChain, TellsFailuresOfTheMedium) {
  qvBasicStream small(10, false);
  small.Filters().SetFlate(6);
  small.Write(Words(1000));
  // A full medium shows only when data gets there, so Failed has to be asked after the filters are
  // off.
  EXPECT_FALSE(small.Failed());  // nothing has arrived yet
  small.Filters().SetFlate(0);
  EXPECT_TRUE(small.Failed());
}
