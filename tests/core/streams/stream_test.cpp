/*
 * Runs one sequence of moves, reads and writes over memory, a file and a host stream, so that a
 * difference between the media shows up as a failure. Further tests cover what is special to one
 * kind: errors that surface late, blocks that grow, streams that only count. The rest reads bits,
 * escaped strings, hex digits and counted texts, and wraps print streams as ordinary ones. The
 * shared sequence ends with three bytes left in the stream, and the checks after it rely on that.
 */
#include "core/streams/stream.h"

#include <gtest/gtest.h>

#include "core/streams/print_stream.h"
#include "platform/com.h"
#include "platform/system/files.h"
#include "tests/core/test_data.h"
#include "tests/support/files.h"

using namespace std::string_view_literals;

namespace {
// More than any buffer, and every place is recognised.
std::string Numbers() {
  std::string text;
  for (int i = 0; text.size() < 300000; ++i)
    text += std::to_string(i) + ' ';
  return text;
}

// The same moves, reads and writes must hold on every medium.
void Exercise(qvIOBasic& stream) {
  const std::string text = Numbers();
  // 777 is odd, so the pieces do not line up with blocks whose size is a power of two. The last
  // piece is shorter, as substr stops at the end.
  for (std::size_t at = 0; at < text.size(); at += 777) {
    stream.Write(std::string_view(text).substr(at, 777));
  }
  EXPECT_EQ(stream.GetPos(), static_cast<std::int64_t>(text.size()));
  EXPECT_EQ(stream.GetLength(), stream.GetPos());

  ASSERT_TRUE(stream.SetPos(0));
  // Compared inside EXPECT_TRUE, a mismatch does not print 300000 characters.
  EXPECT_TRUE(Rest(stream) == text);
  EXPECT_TRUE(stream.Window().empty());

  std::string part(100, ' ');
  // 100 bytes are asked for with 50 left. A short read still succeeds and LastCount tells how much
  // came; the read after it gets nothing and fails.
  ASSERT_TRUE(stream.Move(-50, StreamOrigin::End));
  EXPECT_TRUE(stream.Read(part.data(), part.size()));
  EXPECT_EQ(stream.LastCount(), 50u);
  EXPECT_EQ(part.substr(0, 50), text.substr(text.size() - 50));
  EXPECT_FALSE(stream.Read(part.data(), part.size()));

  // A refused move must leave the position alone. The largest 64-bit number is among the cases
  // because adding it to the current position would overflow.
  const std::int64_t before = stream.GetPos();
  EXPECT_FALSE(stream.SetPos(stream.GetSize() + 1));
  EXPECT_FALSE(stream.Move(1, StreamOrigin::End));
  EXPECT_FALSE(stream.SetPos(-1));
  EXPECT_FALSE(stream.Move(std::numeric_limits<std::int64_t>::max()));
  EXPECT_EQ(stream.GetPos(), before);

  // A write between reads is seen by the next read, also where the buffer held old bytes.
  ASSERT_TRUE(stream.SetPos(1000));
  EXPECT_TRUE(stream.Read(part.data(), 10));
  ASSERT_TRUE(stream.SetPos(1005));
  stream.Write("patched"sv);
  // The patch covers 1005 to 1011, so the window must now begin with the byte at 1012. Going back
  // 12 from there leads to 1000.
  EXPECT_EQ(Text(stream.Window().first(5)), text.substr(1012, 5));
  ASSERT_TRUE(stream.Move(-12));
  EXPECT_TRUE(stream.Read(part.data(), 20));
  EXPECT_EQ(part.substr(0, 20), text.substr(1000, 5) + "patched" + text.substr(1012, 8));

  // What is larger than the buffers takes another road.
  std::string large(200000, ' ');
  ASSERT_TRUE(stream.SetPos(5));
  EXPECT_TRUE(stream.Read(large.data(), large.size()));
  EXPECT_EQ(stream.LastCount(), large.size());
  // The same bytes go back to where they came from, so the content stays as it was and the check
  // is on the position afterwards, 5 + 200000.
  ASSERT_TRUE(stream.SetPos(5));
  stream.Write(large);
  EXPECT_TRUE(Rest(stream) == text.substr(200005));

  // What remains is "0 1". The file test expects a size of 3 from this, and the host test expects
  // these characters behind its own text.
  stream.SetLength(3);
  ASSERT_TRUE(stream.SetPos(0));
  EXPECT_EQ(Rest(stream), text.substr(0, 3));
  EXPECT_FALSE(stream.Failed());
}
}  // namespace

TEST(Streams, ReadWriteAndMoveAlikeOnEveryMedium) {
  {
    SCOPED_TRACE("memory");
    qvBasicStream memory;
    Exercise(memory);
  }
  // Declared outside the block, as the name is needed once the stream is gone to see that the
  // temporary file went with it.
  std::filesystem::path name;
  {
    SCOPED_TRACE("file");
    qvFileStream file;
    ASSERT_EQ(file.OpenTemporary(), 0);
    name = file.getFileName();
    EXPECT_TRUE(std::filesystem::exists(name));
    Exercise(file);
    // Measured while the stream is still open, so the shortening must have reached the file by
    // now.
    EXPECT_EQ(std::filesystem::file_size(name), 3u);
  }
  EXPECT_FALSE(std::filesystem::exists(name));
  {
    SCOPED_TRACE("host stream");
    const auto host = qvRef<IStream>::Adopt(qvCreateMemoryStream(View("before")));
    std::uint64_t position = 0;
    // The host stands behind "before" when it is wrapped. That place becomes position 0 of the
    // wrapper, and the six bytes ahead of it must stay untouched.
    host->Seek(6, STREAM_SEEK_SET, nullptr);
    {
      qvIStreamEx stream(host.get());
      Exercise(stream);
      // On its end the wrapper leaves the host at the matching place: 6 + 2 = 8. The inner block
      // is there to end it before the host is asked.
      stream.SetPos(2);
    }
    host->Seek(0, STREAM_SEEK_CUR, &position);
    EXPECT_EQ(position, 8u);
    char text[20] = {};
    host->Seek(0, STREAM_SEEK_SET, nullptr);
    host->Read(text, sizeof text, nullptr);
    EXPECT_STREQ(text, "before0 1");
  }
}

TEST(Streams, KeepWriteErrors) {
  qvFileStream full;
  // On Linux this device opens normally and refuses the data with a full disk. Write still reports
  // 4, and the error comes out at Close, so the result of Close has to be looked at.
  ASSERT_EQ(full.OpenFile("/dev/full", StreamAccess::Write), 0);
  EXPECT_EQ(full.Write("lost"sv), 4u);
  EXPECT_FALSE(full.Close());

  qvBasicStream fixed(10, false);
  EXPECT_EQ(fixed.Write("12345678"sv), 8u);
  EXPECT_FALSE(fixed.Failed());
  // 8 + 3 is more than the 10 bytes of a block that may not grow. The whole piece is dropped, not
  // just its last byte, and the count returned is still 3: Failed tells the truth here, not the
  // count.
  EXPECT_EQ(fixed.Write("90a"sv), 3u);
  EXPECT_TRUE(fixed.Failed());
  EXPECT_EQ(Text(fixed.Data()), "12345678");

  const auto reader = qvBasicStream::Over(View("text"));
  reader->Write("x"sv);
  EXPECT_TRUE(reader->Failed());

  qvFileStream none;
  // 2 is ENOENT, the system's number for a file or folder that does not exist.
  EXPECT_EQ(none.OpenFile("/nowhere/file", StreamAccess::Read), 2);
  none.Write("x"sv);
  EXPECT_FALSE(none.Close());
}

TEST(Streams, MemoryBlocksTellTheirSizeAndCountingOnesKeepNothing) {
  qvBasicStream block(100);
  block.Write(std::string(100, 'a'));
  EXPECT_EQ(block.GetSize(), 100);
  block.Write(std::string(10, 'b'));
  // GetSize tells the room and GetLength the content. The first 100 bytes fit exactly; ten more
  // add 256 bytes of room, 100 + 256 = 356.
  EXPECT_EQ(block.GetSize(), 356);
  EXPECT_EQ(block.GetLength(), 110);
  // Detach hands over the content without the spare room and leaves the stream empty.
  EXPECT_EQ(block.Detach().size(), 110u);
  EXPECT_EQ(block.GetLength(), 0);

  const auto counting = qvBasicStream::Counting();
  counting->Write(std::string(5000, 'a'));
  counting->SetPos(10);
  counting->Write("b"sv);
  // Writing one byte at 10 lies within the 5000 already counted, so the length is the furthest end
  // reached and not the sum of the writes.
  EXPECT_EQ(counting->GetLength(), 5000);
  EXPECT_TRUE(counting->Data().empty());
  EXPECT_FALSE(counting->Failed());
}

TEST(Streams, GiveBitsInBothOrders) {
  const auto bits = qvBasicStream::Over(View("\x80\x00\x00\x01\xA5\x5A"sv));
  EXPECT_EQ(bits->PeekBits(32), 0x80000001u);
  // Peeking has not moved the position, so this starts at the first bit again: a one and twelve
  // zeros.
  EXPECT_EQ(bits->PeekBits(13), 0x1000u);
  EXPECT_EQ(bits->GetNextBit(), 1);
  bits->SkipBits(29);
  EXPECT_EQ(bits->PeekBits(13), 0b01'1010'0101'010u);  // across a word of 32 bits
  // With the last argument false the 13 bits are also consumed. SkipBits(-13) takes that back, so
  // the next peek starts at bit 30 again, with 48 - 30 = 18 bits left.
  EXPECT_EQ(bits->PeekBits(13, false, false), 0b01'1010'0101'010u);
  bits->SkipBits(-13);
  EXPECT_EQ(bits->PeekBits(18), 0b01'1010'0101'0101'1010u);
  EXPECT_EQ(bits->PeekBits(20), 0b01'1010'0101'0101'1010'11u);  // the end gives ones
  bits->SkipBits(18);
  EXPECT_EQ(bits->GetNextBit(), -1);

  bits->SetPos(0);
  std::string order;
  // Now the lowest bit of a byte comes first, so 80 gives 00000001. A5 and 5A read the same in
  // both directions; the bytes 80 and 01 show the order.
  for (int bit = 0; (bit = bits->GetNextBit(true)) >= 0;)
    order += static_cast<char>('0' + bit);
  EXPECT_EQ(order, "000000010000000000000000100000001010010101011010");
}

TEST(Streams, UndoTheEscapesOfStrings) {
  // Escaped line ends vanish, with CR LF counting as one. Octal escapes take at most three digits:
  // \53 is a plus sign, while \0612 is the digit 1 followed by a plain 2. An unknown escape such
  // as \q keeps its backslash, and a lone backslash at the end gives nothing.
  const auto text = qvBasicStream::Over(View("a\\\r\nb\\\n\\\rc\\n\\53x\\0612\\q\\\\\\)(e)\\"sv));
  std::string characters;
  std::string kinds;
  std::uint8_t character = 0;
  for (;;) {
    const auto kind = text->ReadChar(character);
    if (kind == qvIOBasic::StringChar::End) break;
    characters += static_cast<char>(character);
    // Uses the kind as an index, so the order of the enumerators matters. An escaped bracket
    // counts as an ordinary character, which is why the dots run up to the bare opening one.
    kinds += "_.()"[static_cast<int>(kind)];
  }
  EXPECT_EQ(characters, "abc\n+x12\\q\\)(e)");
  EXPECT_EQ(kinds, "............(.)");

  // Escaped line ends in any number need no stack.
  std::string line_ends;
  for (int i = 0; i < 200000; ++i)
    line_ends += "\\\n";
  EXPECT_EQ(qvBasicStream::Over(View(line_ends))->ReadChar(character), qvIOBasic::StringChar::End);
}

TEST(Streams, ReadAndWriteHexAndCountedTexts) {
  const auto hex = qvBasicStream::Over(View("4 1\n6>rest"));
  std::vector<std::uint8_t> bytes;
  // White space between digits is skipped. The odd digit 6 is completed to 60, a backquote, and
  // reading stops in front of the sign that is no digit.
  EXPECT_EQ(hex->ReadHex(bytes), 2u);
  EXPECT_EQ(Text(bytes), "A`");
  EXPECT_EQ(Rest(*hex), ">rest");

  qvBasicStream record;
  EXPECT_EQ(record.WriteHex(View("\xAB\x01"sv)), 4u);
  EXPECT_EQ(record.WriteCountedStringA("text"), 8u);
  // The count in front is in characters, not bytes: 4 is stored, and 4 + 4 * 2 = 12 bytes are
  // written.
  EXPECT_EQ(record.WriteCountedStringW(u"wide"), 12u);
  EXPECT_EQ(record.WriteUInt32(0x01020304, true), 4u);
  EXPECT_EQ(Text(record.Data()), "AB01\4\0\0\0text\4\0\0\0w\0i\0d\0e\0\1\2\3\4"sv);

  // Skips the four hex digits at the start.
  record.SetPos(4);
  std::string narrow;
  std::u16string wide;
  EXPECT_TRUE(record.ReadCountedStringA(narrow));
  EXPECT_TRUE(record.ReadCountedStringW(wide));
  EXPECT_EQ(narrow, "text");
  EXPECT_EQ(wide, u"wide");
  // Counts that lie: one too large for the data, one negative.
  for (const auto count : {"\xFF\xFF\xFF\x7Fxx"sv, "\xFF\xFF\xFF\xFFxx"sv}) {
    // The first count is 0x7FFFFFFF. Doubled for wide characters it no longer fits a signed 32-bit
    // number, so it must be held against the remaining data without overflowing.
    EXPECT_FALSE(qvBasicStream::Over(View(count))->ReadCountedStringW(wide));
    EXPECT_FALSE(qvBasicStream::Over(View(count))->ReadCountedStringA(narrow));
  }
}

TEST(Streams, WriteThroughAnOpenFileThatStaysOpen) {
  TemporaryFolder folder;
  qvReplaceFile replace(folder / "file");
  {
    qvFileStream stream;
    ASSERT_EQ(stream.AttachFile(replace.File(), StreamAccess::Write), 0);
    stream.Write("content"sv);
    // Closing the stream must bring out its content but leave the file usable, since Commit still
    // works with it.
    EXPECT_TRUE(stream.Close());
  }
  EXPECT_EQ(replace.Commit(), 0);
  EXPECT_EQ(Text(ReadFileBytes(folder / "file")), "content");
}

TEST(Streams, WorkOnPrintStreams) {
  struct Reader : qvComObject<IPrintReadStream> {
    HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* to) override {
      return stream->Seek(move, origin, to);
    }
    HRESULT ReadBytes(void* buffer, std::uint32_t count, std::uint32_t* got,
                      std::int32_t*) override {
      return stream->Read(buffer, count, got);
    }
    qvRef<IStream> stream = qvRef<IStream>::Adopt(qvCreateMemoryStream(View("printed")));
  };
  struct Writer : qvComObject<IPrintWriteStream> {
    HRESULT WriteBytes(const void* data, std::uint32_t count, std::uint32_t* written) override {
      text.append(static_cast<const char*>(data), count);
      *written = count;
      return S_OK;
    }
    // The bar makes closing visible in the text, both how often it happens and that it comes after
    // the last write.
    void Close() override { text += "|"; }
    std::string text;
  };
  const auto reader = qvMakeRef<Reader>();
  const auto reading = qvStreamOfObject(reader.get());
  qvIStreamEx in(reading.get());
  EXPECT_EQ(in.GetLength(), 7);
  EXPECT_EQ(Rest(in), "printed");
  EXPECT_EQ(reading->Write("x", 1, nullptr), E_NOTIMPL);

  const auto writer = qvMakeRef<Writer>();
  {
    // The reference returned here is gone at the end of this statement, so the stream has to hold
    // one of its own. When the block ends the writer must be closed.
    qvIStreamEx out(qvStreamOfObject(writer.get()).get());
    out.Write("out"sv);
    out.Write("put"sv);
    EXPECT_FALSE(out.Failed());
  }
  EXPECT_EQ(writer->text, "output|");
  EXPECT_EQ(qvStreamOfObject(reading.get()), reading.get());  // an IStream stays itself
}
