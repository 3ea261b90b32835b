// What the tests of the host API share: small documents, and other programs' eyes on saved files.
#pragma once

#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <vector>

#include "managed/folvane.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

using namespace Varkel::Folvane;
using enum IqvObjectType;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// One of those in examples/: "letter", "form", "drawing".
IqvDocument OpenExample(const std::string& name);
// A file's bytes.
IqvDocument OpenBytes(const std::string& bytes);
// Each page says "Page" and its number.
IqvDocument MakePages(int count);
IqvObject AddText(const IqvPage& page, const std::string& text, const IqvRectangle& place,
                  const std::string& font = "Helvetica,12,400,0,0,0,0");
IqvObject AddBox(const IqvPage& page, const IqvRectangle& place, int color);
// The first one of the page whose text has these words.
IqvObject FindText(const IqvPage& page, const std::string& words);

// A page as the document draws it, to be compared with another one.
std::string PngOf(IqvDocument& document, int page = 1);

// Runs the host program.
CommandResult Folvane(const std::string& words);

// Matches a function that throws E with that message.
template <class E>
auto Throws(const std::string& message) {
  return testing::ThrowsMessage<E>(testing::StrEq(message));
}

// A page as another program shows it, with 72 pixels to the inch.
struct Picture : PagePicture {
  // Both in twips. The rectangle is empty when the pictures are the same.
  int ColorAt(int x, int y) const;
  IqvRectangle Difference(const Picture& other) const;
};

// A document saved into a folder of its own, and found sound by an independent reader.
class SavedFile {
 public:
  explicit SavedFile(IqvDocument& document);
  explicit SavedFile(const IqvMemoryStream& stream);

  const std::filesystem::path& Path() const { return path_; }
  // What the command prints, with the file in the place of "{}".
  std::string Ask(std::string command) const;
  // Of each page, with a blank between words.
  std::vector<std::string> Texts() const { return ReadPageTexts(path_); }
  Picture Show(Reader reader, int page = 1) const;

 private:
  TemporaryFolder folder_;
  std::filesystem::path path_ = folder_ / "saved.pdf";
};
