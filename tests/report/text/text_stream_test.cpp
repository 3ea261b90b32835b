/*
 * Checks that a text stream refuses to move past either end without losing its place, and that a
 * file with style tags is read into formatted text.
 */
#include "report/text/text_stream.h"

#include <gmock/gmock.h>

#include "tests/support/files.h"

namespace {

TEST(TextStream, StaysInsideOfItsText) {
  qvTextStream stream{FString(qvString::FromUTF8("abcdef"))};
  FString text;
  EXPECT_EQ(stream.Skip(6, true), -1);
  EXPECT_EQ(stream.Seek(6), -1);
  EXPECT_EQ(stream.Skip(2, true), 2);
  EXPECT_EQ(stream.Skip(3, false), -1);
  // The refused moves left the position at 2, so four characters come although 50 are asked for.
  EXPECT_EQ(stream.Read(50, text), 4);
  EXPECT_EQ(text.GetPlainText().ToUTF8(), "cdef");
  EXPECT_EQ(stream.Read(50, text), 0);
  stream.Rewind();
  EXPECT_EQ(stream.Read(2, text), 2);
}

TEST(TextStream, ReadsTaggedLinesOfAnyLength) {
  const TemporaryFolder folder;
  const std::string filler(998, '.');
  // The tag after the filler takes bytes 998 to 1000 of its line, and the last line is not valid
  // UTF-8.
  WriteFileBytes(folder / "text", "\\<b\\> \\\\<i>it</i>\r\n" + filler + "<b>Łódź</b>\ncaf\xE9\n");
  FString text;
  qvTextStream(folder / "text").Read(9999, text);
  EXPECT_EQ(text.GetPlainText().ToUTF8(), "<b> \\it\r" + filler + "Łódź\rcafé\r");
  EXPECT_FALSE(text.GetFormatAt(1).Has(TextAttribute::Bold));
  EXPECT_TRUE(text.GetFormatAt(5).Has(TextAttribute::Italic));
  // The first line yields 8 characters with its \r, so the bold word starts at 8 + 998.
  EXPECT_TRUE(text.GetFormatAt(8 + 998).Has(TextAttribute::Bold));
  EXPECT_TRUE(qvTextStream(folder / "missing").IsAtEnd());
}

}  // namespace
