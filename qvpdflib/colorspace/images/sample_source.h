// The samples of a picture as its stream holds them, row by row. Flate data is decoded while the
// rows are read; fax and JBIG2 pages stay one bit a pixel.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "core/filters/coder.h"
#include "imaging/jpeg2000/jpeg2000.h"

class qvPDFImage;

class qvSampleSource {
 public:
  virtual ~qvSampleSource() = default;
  virtual void Rewind() = 0;
  // The next row; what the data lacks of it is 0. False when there is no more data.
  virtual bool ReadRow(std::span<std::uint8_t> row) = 0;
};

struct qvSamples {
  int width = 0;
  int height = 0;
  int bits = 8;        // of a component
  int components = 0;  // 0: as many as the colour space has
  std::unique_ptr<qvSampleSource> source;
  bool is_damaged = false;  // the decoder made up what the data lacks

  std::size_t RowBytes() const {
    return (static_cast<std::size_t>(width) * static_cast<std::size_t>(components) *
                static_cast<std::size_t>(bits) +
            7) /
           8;
  }
};

// The filter that made what all others of a stream packed (core/filters/filters.h); 0 without any.
int qvLastFilterId(const qvPDFImage& image);

// Without a source when the picture can't be decoded. The components of a picture whose data
// doesn't tell them are those given. Only JPEG 2000 data has more than one part, and only JPEG data
// is reduced.
qvSamples qvOpenSamples(const qvPDFImage& image, int components, Jp2Part part = Jp2Part::Colours,
                        int reduction = 1);
