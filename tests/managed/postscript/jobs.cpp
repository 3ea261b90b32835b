#include "tests/managed/postscript/jobs.h"

#include <sstream>

IqvDocument OpenJob(const std::string& job) {
  std::istringstream stream(job);
  IqvDocument document;
  document.Open(stream);
  return document;
}

// Is there no pixel of about that colour at that place or beside it?
static bool LacksNear(const Picture& picture, int x, int y, const char* color) {
  for (int row = std::max(y - 1, 0); row <= std::min(y + 1, picture.height - 1); ++row) {
    for (int column = std::max(x - 1, 0); column <= std::min(x + 1, picture.width - 1); ++column) {
      const char* const other =
          &picture.pixels[3 * static_cast<std::size_t>(row * picture.width + column)];
      const auto is_near = [](unsigned char a, unsigned char b) { return std::abs(a - b) < 64; };
      if (std::equal(color, color + 3, other, is_near)) return false;
    }
  }
  return true;
}

void ExpectSameLook(const SavedFile& ours, const SavedFile& theirs, int pages) {
  EXPECT_EQ(std::ssize(ours.Texts()), pages);
  for (int page = 1; page <= pages; ++page) {
    const Picture a = ours.Show(Reader::Poppler, page);
    const Picture b = theirs.Show(Reader::Poppler, page);
    ASSERT_EQ(std::pair(a.width, a.height), std::pair(b.width, b.height));
    int ink = 0;
    int different = 0;
    for (int pixel = 0; pixel < a.width * a.height; ++pixel) {
      const char* const own = &a.pixels[3 * static_cast<std::size_t>(pixel)];
      const char* const other = &b.pixels[3 * static_cast<std::size_t>(pixel)];
      ink += std::string_view(other, 3) != "\xFF\xFF\xFF";
      if (std::equal(own, own + 3, other)) continue;
      different += LacksNear(b, pixel % a.width, pixel / a.width, own) ||
                   LacksNear(a, pixel % a.width, pixel / a.width, other);
    }
    EXPECT_GT(ink, 0);
    EXPECT_LE(different, ink / 100) << "page " << page;
  }
}

void ExpectLikeOtherConverter(const std::string& job, const SavedFile& ours) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "job.ps", job);
  const CommandResult converted =
      RunCommand("ps2pdf -sPAPERSIZE=letter -dEPSCrop -dAutoRotatePages=/None " +
                 ShellQuote(folder / "job.ps") + " " + ShellQuote(folder / "job.pdf"));
  ASSERT_EQ(converted.status, 0) << converted.output;
  const SavedFile theirs{IqvMemoryStream(ReadFileBytes(folder / "job.pdf"))};
  SCOPED_TRACE(job.substr(0, 400));
  ExpectSameLook(ours, theirs, 1);
}
