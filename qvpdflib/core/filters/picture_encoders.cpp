/*
 * Gives several picture coders the one Encoder interface, so that callers feed rows in and take
 * coded bytes from a ByteSink. Coders with a sink of their own go through a template, which makes
 * the coder at the first call and passes its output on. The JBIG2 and JPEG 2000 writers hand
 * nothing on until Finish. The factories at the end work out how many bytes of a row count and
 * choose the wrapper.
 */
#include "core/filters/picture_encoders.h"

#include "imaging/fax/fax.h"
#include "imaging/jpeg2000/jpeg2000.h"

namespace {

// For coders that take rows and hand their output to a sink.
template <class Coder, class Make>
class RowEncoder : public Encoder {
 public:
  RowEncoder(std::size_t row_bytes, Make make) : row_bytes_(row_bytes), make_(std::move(make)) {}

  // A row that is too short fails before a coder is made; a longer one is cut to row_bytes_, which
  // drops the padding.
  bool Encode(ByteView row, ByteSink& next) override {
    return row.size() >= row_bytes_ && Begin(next).AddRow(row.first(row_bytes_));
  }
  // Without any row before it, this still makes a coder and finishes it. Dropping the coder
  // afterwards lets the next Encode begin a new picture.
  bool Finish(ByteSink& next) override {
    const bool good = Begin(next).Finish();
    coder_.reset();
    return good;
  }

 private:
  // The coder keeps its sink for life, but each call may bring another ByteSink, so the lambda
  // looks up next_ at every write. It holds this, so the object must stay at its address while a
  // coder exists.
  Coder& Begin(ByteSink& next) {
    next_ = &next;
    if (!coder_) coder_ = make_([this](ByteView data) { return next_->Write(data); });
    return *coder_;
  }

  std::size_t row_bytes_;
  Make make_;
  std::unique_ptr<Coder> coder_;
  ByteSink* next_ = nullptr;
};

template <class Coder, class Make>
std::unique_ptr<Encoder> MakeRowEncoder(std::size_t row_bytes, Make make) {
  return std::make_unique<RowEncoder<Coder, Make>>(row_bytes, std::move(make));
}

class JBIG2Encoder : public Encoder {
 public:
  explicit JBIG2Encoder(const vgl_jbig2_writer::Options& options) : writer_(options) {}
  bool Encode(ByteView row, ByteSink&) override {
    writer_.img_jbig2_enc_add_row(row);
    return true;
  }
  bool Finish(ByteSink& next) override { return next.Write(writer_.img_jbig2_enc_encode()); }

 private:
  vgl_jbig2_writer writer_;
};

class JPXEncoder : public Encoder {
 public:
  JPXEncoder(int quality, int width, int height, bool grey)
      : status_(writer_.img_jp2_enc_start(quality, width, height, grey)) {}
  // The first failure sticks: later rows are refused and Finish writes nothing.
  bool Encode(ByteView row, ByteSink&) override {
    if (status_ == IMG_OK) status_ = writer_.img_jp2_enc_add_row(row);
    return status_ == IMG_OK;
  }
  bool Finish(ByteSink& next) override {
    Bytes file;
    if (status_ == IMG_OK) status_ = writer_.img_jp2_enc_finish(file);
    return status_ == IMG_OK && next.Write(file);
  }

 private:
  vgl_jp2_writer writer_;
  img_status status_;
};

}  // namespace

std::unique_ptr<Encoder> qvDCTEncoder(const JpegEncoder::Options& options) {
  const auto row_bytes =
      static_cast<std::size_t>(options.width) * static_cast<std::size_t>(options.components);
  // The options are copied into the lambda, because it runs at the first row, after this function
  // has returned.
  return MakeRowEncoder<JpegEncoder>(row_bytes, [options](JpegEncoder::Sink sink) {
    return std::make_unique<JpegEncoder>(options, std::move(sink));
  });
}

std::unique_ptr<Encoder> qvPNGEncoder(const PngImage& header, int level) {
  return MakeRowEncoder<PngEncoder>(header.Stride(), [header, level](PngEncoder::Sink sink) {
    return std::make_unique<PngEncoder>(header, std::move(sink), level);
  });
}

std::unique_ptr<Encoder> qvCCITTFaxEncoder(int columns) {
  // One bit a pixel, rounded up to whole bytes: 1728 columns take 216 bytes, 1729 take 217.
  const std::size_t row_bytes = (static_cast<std::size_t>(columns) + 7) / 8;
  return MakeRowEncoder<FaxEncoder>(row_bytes, [columns](FaxEncoder::Sink sink) {
    return std::make_unique<FaxEncoder>(columns, std::move(sink));
  });
}

std::unique_ptr<Encoder> qvJBIG2Encoder(const vgl_jbig2_writer::Options& options) {
  return std::make_unique<JBIG2Encoder>(options);
}

std::unique_ptr<Encoder> qvJPXEncoder(int quality, int width, int height, bool grey) {
  return std::make_unique<JPXEncoder>(quality, width, height, grey);
}
