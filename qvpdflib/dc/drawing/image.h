// Pictures on their way to a device. A picture is read row by row from the top, so that a scan
// of a hundred megapixels is never held as 32-bit pixels; devices that store encoded data take
// that as it is.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "dc/drawing/pen.h"
#include "pdf/syntax/objects/core_object.h"
#include "platform/canvas/canvas.h"
#include "platform/geometry.h"

class qvPdfContent;
class qvPDFResource;
class qvPDFSource;

// Encoded data beside the pixels, with the filters that undo it.
struct qvEncodedPicture {
  // Codes by which pictures, exporters and hosts name them.
  enum class Code : std::int32_t {
    Raw = 0,
    JpegLow = 2,
    JpegMedium = 7,
    JpegHigh = 9,
    Fax = 10,
    Flate = 11,
    Jpeg2000 = 12,
    Jbig2 = 13,
    Jbig2Huffman = 14,
  };
  Code code = Code::Raw;
  std::shared_ptr<const std::vector<std::uint8_t>> data;
  std::uint32_t filter_set = 0;
  int predictor = 0;  // of PNG-predicted Flate data
};

constexpr bool qvIsJpeg(qvEncodedPicture::Code code) {
  using enum qvEncodedPicture::Code;
  return code == JpegLow || code == JpegMedium || code == JpegHigh;
}

// The object of a file that a picture was read from. Pictures of one origin look the same, so
// that exporters know them again without reading them.
struct qvPictureOrigin {
  qvWeak<qvPDFSource> file;
  std::uint32_t number = 0;  // 0 = unknown
};

struct qvDrawnImage {
  // Where the picture's unit square lies, in twips: its top left corner is (0, 0).
  qvMatrix placement;
  std::shared_ptr<qvPictureRows> rows;  // colours as the screen shows them
  std::shared_ptr<qvPictureRows> mask;  // opacity, of any size; null = opaque
  int reduction = 1;                    // with which the rows were opened
  qvPictureOrigin origin = {};          // unknown when the rows were changed since
  qvEncodedPicture encoded;             // nothing in it for raw pictures
  bool stencil = false;                 // black is painted with the fill, white not at all
  // The colour into which the picture's own were mixed where the mask is not opaque.
  std::optional<COLORREF> matte;
  bool interpolate = false;
  // Compression wanted for devices that store it: the numbers of qvEncodedPicture, or a JPEG
  // quality.
  int compression = 0;
};

struct qvXObjectPlacement {
  qvPDFResource* object = nullptr;  // an image or a form
  qvMatrix placement;               // from the object's space to twips
  // Of a form that takes over the state around it: writes what pen and brush don't say.
  std::function<void(qvPdfContent&)> inherit = {};
};
