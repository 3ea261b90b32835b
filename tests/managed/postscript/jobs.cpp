/*
 * Opens PostScript text as a document and checks that pages look as another program draws them.
 * ExpectLikeOtherConverter runs the same job through ps2pdf and hands both files to
 * ExpectSameLook, which draws every page with Poppler and compares them pixel by pixel. Different
 * sizes end the comparison before a pixel is read.
 */
#include "tests/managed/postscript/jobs.h"

#include <sstream>

IqvDocument OpenJob(const std::string& job) {
  std::istringstream stream(job);
  IqvDocument document;
  document.Open(stream);
  return document;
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
      const int x = pixel % a.width, y = pixel / a.width;
      // Ink is counted in the other file alone, and a blank page there fails. With 5000 pixels of
      // ink, 50 may differ; below 100 pixels, none may.
      ink += b.At(x, y) != 0xFFFFFF;
      different += DistanceToNearest(a, b, x, y) >= 64;
    }
    EXPECT_GT(ink, 0);
    EXPECT_LE(different, ink / 100) << "page " << page;
  }
}

void ExpectLikeOtherConverter(const std::string& job, const SavedFile& ours) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "job.ps", job);
  // Cropping to the bounding box and leaving pages unturned keeps the sizes comparable.
  const CommandResult converted =
      RunCommand("ps2pdf -sPAPERSIZE=letter -dEPSCrop -dAutoRotatePages=/None " +
                 ShellQuote(folder / "job.ps") + " " + ShellQuote(folder / "job.pdf"));
  ASSERT_EQ(converted.status, 0) << converted.output;
  const SavedFile theirs{IqvMemoryStream(ReadFileBytes(folder / "job.pdf"))};
  SCOPED_TRACE(job.substr(0, 400));
  ExpectSameLook(ours, theirs, 1);
}
