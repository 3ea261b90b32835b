#include "tests/report/text/readers.h"

#include <cmath>
#include <sstream>

#include "imaging/files/png.h"
#include "report/document/showing/rendering.h"
#include "tests/support/files.h"

namespace {

constexpr int square = 6;  // pixels at 144 dots an inch

template <class Sample>
Ink Collect(int width, int height, Sample sample) {
  // Readers round the size of a page in their own ways.
  constexpr std::size_t across = 400;
  Ink ink{std::vector<double>(across * across * 3)};
  for (int y = 0; y < std::min<int>(height, across * square); ++y) {
    for (int x = 0; x < std::min<int>(width, across * square); ++x) {
      for (int color = 0; color < 3; ++color)
        ink.squares[(y / square * across + x / square) * 3 + color] += 255 - sample(x, y, color);
    }
  }
  return ink;
}

Ink ReadPicture(const std::filesystem::path& file) {
  PngImage image;
  if (img_png_decode(ReadFileBytes(file), image, Limits()) != IMG_OK) return {};
  return Collect(image.width, image.height, [&](std::size_t x, std::size_t y, int color) {
    return image.samples[(y * image.width + x) * 3 + color];
  });
}

}  // namespace

Ink Ink::Of(qvReportDoc& document) {
  const auto canvas = document.RenderPageToImage(0, {.dots_per_inch = 144});
  return Collect(canvas->Width(), canvas->Height(), [&](int x, int y, int color) {
    return canvas->Row(y)[x] >> (16 - 8 * color) & 255;
  });
}

Ink Ink::ByMutool(const std::filesystem::path& file) {
  const TemporaryFolder folder;
  RunCommand("mutool draw -q -r 144 -c rgb -o " + ShellQuote(folder / "page.png") + " " +
             ShellQuote(file) + " 1");
  return ReadPicture(folder / "page.png");
}

Ink Ink::ByPdftoppm(const std::filesystem::path& file) {
  const TemporaryFolder folder;
  RunCommand("pdftoppm -r 144 -cropbox -png -singlefile " + ShellQuote(file) + " " +
             ShellQuote(folder / "page"));
  return ReadPicture(folder / "page.png");
}

double Ink::DifferenceFrom(const Ink& other) const {
  if (squares.size() != other.squares.size()) return 1;
  double apart = 0;
  double together = 0;
  for (std::size_t i = 0; i < squares.size(); ++i) {
    apart += std::fabs(squares[i] - other.squares[i]);
    together += squares[i] + other.squares[i];
  }
  return together > 0 ? apart / together : 1;
}

std::string ReadWords(const std::filesystem::path& file, int page) {
  const std::string number = std::to_string(page);
  std::istringstream text(
      RunCommand("pdftotext -q -raw -f " + number + " -l " + number + " " + ShellQuote(file) + " -")
          .output);
  std::string words;
  for (std::string word; text >> word;)
    words += (words.empty() ? "" : " ") + word;
  return words;
}
