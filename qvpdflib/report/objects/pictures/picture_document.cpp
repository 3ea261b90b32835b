/*
 * Makes one page for each picture that can be read from a picture file. The loop in
 * OpenImageFileAsDocument reads frame after frame from one copy in memory, AddPage grows the
 * document by a page, and Lay sets that page's format and answers where the picture goes. Pages
 * are added in the order of the frames, so frame number and page index are the same.
 */
#include "report/objects/pictures/picture_document.h"

#include <algorithm>

#include "pdf/document/saving/copy_bytes.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/pictures/picture_files.h"
#include "report/pages/report_page.h"

namespace {

// Each picture is looked for from the first one on.
constexpr int most_frames = 10000;

// The page gets the picture's size; without a resolution, the picture is fitted to the page.
qvRectF Lay(const qvPictureFromFile& file, qvPageFormat& format) {
  if (file.x_density > 0 && file.y_density > 0) {
    // 300 pixels at 150 dots per inch are 300 * 1440 / 150 = 2880 twips, two inches. A size that
    // no page can have falls through to the fitting below, with the format untouched.
    const std::int32_t width = MulDiv(file.width, 1440, file.x_density);
    const std::int32_t length = MulDiv(file.height, 1440, file.y_density);
    if (qvReportPage::IsPossibleSize(width, length)) {
      format = qvPageFormat();
      format.SetMediaBox(0, 0, width / qvTwipsPerPoint, length / qvTwipsPerPoint);
      return {0, 0, static_cast<float>(width), static_cast<float>(length)};
    }
  }
  const double scale = std::min(double{1} * format.GetDisplayedWidth() / file.width,
                                double{1} * format.GetDisplayedLength() / file.height);
  return {0, 0, static_cast<float>(file.width * scale), static_cast<float>(file.height * scale)};
}

void AddPage(qvReportDoc& document, std::size_t index, const qvPictureFromFile& file) {
  // The page must exist before GetPagePtr can hand out its format, which Lay changes in place.
  document.Pdf().SetPageCount(index + 1);
  auto picture = qvMakeRef<qvPicture>(&document);
  picture->TakeFile(file);
  picture->SetBoundRect(Lay(file, document.Pdf().GetPagePtr(index)->GetPageFormat()));
  document.AddObject(std::move(picture), index);
}

}  // namespace

bool qvIsPictureFile(qvIOBasic& stream) {
  qvBasicStream head;
  return qvCopyBytes(stream, 0, 10, head) && img_is_picture(head.Data());
}

qvImportResult OpenImageFileAsDocument(qvReportDoc& document, qvIOBasic& stream) {
  const Limits& limits = document.Pdf().GetLimits();
  document.Pdf().SetPageCount(1);
  qvBasicStream file;
  if (!qvCopyIntoMemory(stream, limits, file)) return {PDFOpenResult::CannotRead};

  std::uint64_t held = 0;
  for (int frame = 0;; ++frame) {
    // Checked before reading, so the last picture may still pass the limit. Running out of room
    // counts as a failed read: the pages so far stay, and the document gets an error.
    const bool has_room = frame < most_frames && held < limits.Get().memory;
    const auto read = has_room ? qvReadPictureFile(file.Data(), frame, limits) : std::nullopt;
    if (!read && frame == 0)
      return {PDFOpenResult::Damaged, "not even its first picture can be read"};
    if (!read) {
      document.AddError(0, qvString::FromWide(u"Document"), qvString::FromWide(u"Pages"), E_FAIL,
                        qvString::FromWide(u"A picture of the file can't be read"), 0);
      return {PDFOpenResult::Opened};
    }
    AddPage(document, static_cast<std::size_t>(frame), *read);
    if (!read->more_frames) return {PDFOpenResult::Opened};
    held += read->size;
  }
}
