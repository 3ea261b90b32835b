/*
 * Makes, opens, saves and draws small documents for the tests. A test opens bytes or an example,
 * or makes pages and puts objects on them. SavedFile then writes the document to a temporary path,
 * which it hands to outside readers. What they draw comes back as a Picture, whose pixels are
 * addressed in twips. Failures are reported through EXPECT, so a helper still returns its object
 * and the test runs on.
 */
#include "tests/managed/host.h"

#include <algorithm>
#include <sstream>

// An inch has 1440 twips and a Picture 72 pixels to the inch: 1440 / 72 = 20.
constexpr int twips_per_pixel = 20;

IqvDocument OpenExample(const std::string& name) {
  IqvDocument document;
  EXPECT_TRUE(document.Open(TestFile("examples/" + name + ".pdf"))) << document.OpenErrorText();
  return document;
}

IqvDocument OpenBytes(const std::string& bytes) {
  std::istringstream file(bytes);
  IqvDocument document;
  EXPECT_TRUE(document.Open(file)) << document.OpenErrorText();
  return document;
}

IqvDocument MakePages(int count) {
  IqvDocument blank;
  for (int number = 1; number <= count; ++number) {
    blank.AddPage(number);
    AddText(blank.GetPage(number), "Page " + std::to_string(number), {1440, 1440, 5000, 2000});
  }
  IqvMemoryStream file;
  EXPECT_TRUE(blank.Save(file));
  // The same stream is read back, so reading has to begin where the saved file begins.
  file.SetPosition(0);
  IqvDocument document;
  EXPECT_TRUE(document.Open(file));
  return document;
}

IqvObject AddText(const IqvPage& page, const std::string& text, const IqvRectangle& place,
                  const std::string& font) {
  const IqvObject object = page.CreateObject(qvObjectTypeText);
  EXPECT_TRUE(object.SetCoordinates(place));
  EXPECT_TRUE(object.Attribute("TextFont").SetValue(font));
  EXPECT_TRUE(object.Attribute("Text").SetValue(text));
  return object;
}

IqvObject AddBox(const IqvPage& page, const IqvRectangle& place, int color) {
  const IqvObject box = page.CreateObject(qvObjectTypeFrame);
  EXPECT_TRUE(box.SetCoordinates(place));
  EXPECT_TRUE(box.Attribute("FillStyle").SetValue(IqvFillStyle::qvFillStyleSolidFill));
  EXPECT_TRUE(box.Attribute("BackColor").SetValue(color));
  return box;
}

IqvObject FindText(const IqvPage& page, const std::string& words) {
  for (const IqvObject& object : page.Objects()) {
    const IqvAttribute text = object.Attribute("Text");
    // An object without this attribute is passed over before its value is asked for.
    if (text && text.Value().ToString().find(words) != std::string::npos) return object;
  }
  return {};
}

// ---- Pictures ----

int Picture::ColorAt(int x, int y) const {
  // Dividing first lands on a whole pixel: x 500, y 1500 and width 201 give (75 * 201 + 25) * 3 =
  // 45300, its red byte.
  const std::size_t at = (y / twips_per_pixel * width + x / twips_per_pixel) * 3;
  return IqvColor(pixels.at(at), pixels.at(at + 1), pixels.at(at + 2));
}

IqvRectangle Picture::Difference(const Picture& other) const {
  // Not the empty rectangle, so pictures of unequal size don't pass for the same.
  if (width != other.width || height != other.height) return {-1, -1, -1, -1};
  IqvRectangle box;
  for (std::size_t at = 0; at < pixels.size(); ++at) {
    if (pixels[at] == other.pixels[at]) continue;
    const int x = static_cast<int>(at / 3) % width * twips_per_pixel;
    const int y = static_cast<int>(at / 3) / width * twips_per_pixel;
    if (box == IqvRectangle()) box = {x, y, x, y};
    // Rows come from the top down, so the top stays and the bottom follows. Pixels (3, 2) and (5,
    // 4) give {60, 40, 120, 100}.
    box = {std::min(box.left, x), box.top, std::max(box.right, x + twips_per_pixel),
           y + twips_per_pixel};
  }
  return box;
}

// ---- Saved files ----

SavedFile::SavedFile(IqvDocument& document) {
  EXPECT_TRUE(document.Save(path_)) << document.SaveErrorText();
  ExpectSoundPDF(path_);
}

SavedFile::SavedFile(const IqvMemoryStream& stream) {
  WriteFileBytes(path_, std::string(stream.Bytes().begin(), stream.Bytes().end()));
  ExpectSoundPDF(path_);
}

std::string SavedFile::Ask(std::string command) const {
  // Fills in the first "{}"; a command without one makes replace() throw out_of_range.
  return RunCommand(command.replace(command.find("{}"), 2, ShellQuote(path_))).output;
}

Picture SavedFile::Show(Reader reader, int page) const {
  return {DrawWith(reader, path_, {.page = page, .is_cropped = false})};
}

std::string PngOf(IqvDocument& document, int page) {
  std::ostringstream png;
  EXPECT_TRUE(document.DrawPage(page, png));
  return png.str();
}

CommandResult Folvane(const std::string& words) {
  // The library that finds fonts keeps its tables to the end.
  return RunCommand(ShellQuote(FOLVANE_PROGRAM) + " " + words);
}
