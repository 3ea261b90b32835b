// What stands beside the pixels, and how it leaves the file.
#include "imaging/notes/picture_notes.h"

#include <gmock/gmock.h>

#include <string>

namespace {

using namespace std::string_literals;
using Bytes = std::vector<std::uint8_t>;

// The highest byte comes first: Big(258, 2) gives the bytes 1 and 2.
std::string Big(std::size_t number, int size) {
  std::string bytes;
  while (size-- > 0)
    bytes += static_cast<char>(number >> 8 * size & 255);
  return bytes;
}

// The length counts its own two bytes but not the marker: three bytes of content give 5.
std::string Segment(char marker, const std::string& content) {
  return "\xFF"s + marker + Big(content.size() + 2, 2) + content;
}
// Here the length counts all of the box, its own four bytes and the type included: "Exif" gives
// 12.
std::string Box(const std::string& type, const std::string& content) {
  return Big(content.size() + 8, 4) + type + content;
}

// What its notes say, and what is left of it without them.
std::pair<std::vector<std::string>, std::string> Read(const std::string& text) {
  const Bytes file(text.begin(), text.end());
  const std::vector<PictureNote> notes = img_picture_notes(file);
  std::vector<std::string> words;
  for (const PictureNote& note : notes) {
    const Bytes content = note.GetContent();
    words.emplace_back(content.begin(), content.end());
  }
  const Bytes rest = img_without_notes(file, notes);
  return {words, {rest.begin(), rest.end()}};
}

TEST(PictureNotes, LeaveAJpegFileAndNotItsPixels) {
  // Two parts repeat this head, which must be dropped when they are joined to one note.
  const std::string extension = "http://ns.adobe.com/xmp/extension/\0"s + std::string(40, 'g');
  const std::string jfif = Segment('\xE0', "JFIF\0\1\2\0\0\1\0\1\0\0"s);
  const std::string adobe = Segment('\xEE', "Adobe\0d\0\0\0\0\1"s);
  // 0xFF 0x00 and 0xFF 0xD0 are part of the scan, so a search for the next segment must not stop
  // at them.
  const std::string pixels = Segment('\xDA', "scan") + "a\xFF\0b\xFF\xD0"s + "c";
  const auto [words, rest] =
      Read("\xFF\xD8" + jfif + Segment('\xE1', extension + "Ada L") + "\xFF" +
           Segment('\xFE', "comment") + Segment('\xE1', extension + "ane") + adobe + pixels +
           Segment('\xFE', "late") + pixels + "\xFF\xD9" + "film");
  EXPECT_THAT(words, testing::ElementsAre("Ada Lane", "comment", "late", "film"));
  // The JFIF and Adobe segments stay, as does the lone 0xFF that stood before the comment.
  EXPECT_EQ(rest, "\xFF\xD8" + jfif + "\xFF" + adobe + pixels + pixels + "\xFF\xD9");
}

TEST(PictureNotes, LeaveAJpeg2000File) {
  const auto codestream = [](const std::string& comment) {
    const std::string note = "\xFF\x64" + Big(comment.size() + 4, 2) + "\0\1"s + comment;
    const std::string data = "\xFF\x93pixels";
    // The tile part states its own length: 12 bytes of header, then the comment and the data.
    // Cutting the comment out would make it wrong.
    const std::string tile =
        "\xFF\x90\0\x0A\0\0"s + Big(12 + note.size() + data.size(), 4) + "\0\1"s;
    return "\xFF\x4F\xFF\x51\0\4si"s + note + tile + note + data + "\xFF\xD9";
  };
  const std::string start = Box("jP  ", "\r\n\x87\n") + Box("ftyp", "jp2 ");
  const std::string header = Box("jp2h", "colours");
  const auto [words, rest] = Read(start + Box("uuid", "Exif") + header +
                                  Box("jp2c", codestream("Ada")) + Box("xml ", "<x/>"));
  EXPECT_THAT(words, testing::ElementsAre("Exif", "colours", "Ada", "Ada", "<x/>"));
  // Boxes with notes are cut out, but comments in the codestream are overwritten with spaces, so
  // the lengths in it still hold.
  EXPECT_EQ(rest, start + header + Box("jp2c", codestream("   ")));
}

TEST(PictureNotes, AreAllThatIsDamaged) {
  // The segment claims 65,535 bytes and the box 256, more than there are; the third is no picture
  // at all.
  for (const std::string& file : {"\xFF\xD8\xFF\xE1\xFF\xFF"
                                  "Ada"s,
                                  Box("jP  ", "\r\n\x87\n") + "\0\0\1\0uuidAda"s, "Ada"s}) {
    const auto [words, rest] = Read(file);
    ASSERT_EQ(words.size(), 1u);
    EXPECT_THAT(words[0], testing::EndsWith("Ada"));
    EXPECT_EQ(rest, file);
  }
}

}  // namespace
