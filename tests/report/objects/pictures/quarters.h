// Pictures of four quarters in four colours, and what those look like to us and to other readers.
#pragma once

#include <gmock/gmock.h>

#include <array>

#include "report/objects/pictures/picture.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"

// 0xRRGGBB: top left, top right, bottom left, bottom right.
using Quarters = std::array<std::uint32_t, 4>;
constexpr std::uint32_t red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, white = 0xFFFFFF,
                        ground = 0x808080;
constexpr Quarters colored = {red, green, blue, white};
constexpr Quarters inks = {0xED1C24, 0x00A651, 0x2E3192, white};  // the same, printed

// Of tests/imaging/data.
Bytes PictureFileOf(std::string_view name);

// A gray page of 100 x 100 points, with a picture all over it.
struct PicturePage : TestPage {
  explicit PicturePage(std::string_view file_name);
  qvRef<qvPicture> picture;
};

Quarters Shown(qvReportDoc& document, std::size_t page = 0);
testing::Matcher<Quarters> LooksLike(const Quarters& wanted, int tolerance = 2);
// On our own bitmap, and saved: to us, to pdftoppm and to mutool. Answers what pdfimages lists.
std::string ExpectEverywhere(qvReportDoc& document, const Quarters& wanted, int tolerance = 2);

AttributeValue ValueOf(qvObject& object, const char16_t* name);
