/*
 * Opens the samples of an image stream as a source of rows. qvOpenSamples finds the last filter,
 * holds the sizes against the limits and then goes one of two ways: data packed by Flate alone is
 * decoded while FlateSamples is read, and all else is decoded at once and kept in HeldSamples. DCT
 * and JPX pictures overwrite the size, components and bits from the dictionary with those of the
 * data. If something fails, the samples come back without a source, which is what callers have to
 * test.
 */
#include "colorspace/images/sample_source.h"

#include <algorithm>

#include "colorspace/images/image.h"
#include "core/filters/flate.h"
#include "imaging/fax/fax.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jpeg/jpeg.h"
#include "imaging/jpeg2000/jpeg2000.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/streams/decode_params.h"
#include "pdf/syntax/streams/encoded_bytes.h"

namespace {

// All of the data, with rows of `stride` bytes.
class HeldSamples : public qvSampleSource {
 public:
  HeldSamples(Bytes data, std::size_t stride) : data_(std::move(data)), stride_(stride) {}
  void Rewind() override { next_ = 0; }
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (next_ >= data_.size()) return false;
    // The caller's row may be longer than a stored one, and the data may end within a row. With a
    // stride of 10, 25 bytes and rows of 8, the third row gets 5 bytes and 3 zeros, and the fourth
    // call returns false.
    const std::size_t count = std::min({row.size(), stride_, data_.size() - next_});
    std::copy_n(data_.begin() + static_cast<std::ptrdiff_t>(next_), count, row.begin());
    std::ranges::fill(row.subspan(count), 0);
    // Moves by the stored row, not by what was copied, so rows stay in line when the picture is
    // narrower than its data. This may pass the end, which the test at the top allows for.
    next_ += stride_;
    return true;
  }

 private:
  Bytes data_;
  std::size_t stride_;
  std::size_t next_ = 0;
};

class FlateSamples : public qvSampleSource {
 public:
  FlateSamples(qvEncodedBytes data, const FilterParameters& parameters)
      : data_(std::move(data)),
        parameters_(parameters),
        predicted_row_(PredictedRow(parameters)),
        above_(IsPng(parameters) ? predicted_row_ : 0) {
    decoder_.IgnoreChecksum();
  }

  // Bytes of a row of the predictor, which needn't be one of the picture; 0 = none is at work.
  static std::uint64_t PredictedRow(const FilterParameters& parameters) {
    if (parameters.Predictor != 2 && !IsPng(parameters)) return 0;
    // Rounds the bits up to whole bytes: 5 columns of 3 colours at 4 bits are 60 bits, so 8 bytes.
    // The masks hold the product below 2^53, so 64 bits can't overflow.
    return (std::uint64_t{static_cast<std::uint32_t>(parameters.Columns)} *
                (static_cast<std::uint64_t>(parameters.Colors & 0xFFFF) *
                 static_cast<std::uint64_t>(parameters.BitsPerComponent & 0x1F)) +
            7) /
           8;
  }

  void Rewind() override {
    // All state goes back together: the decoder, the place in the data, both buffers, and the row
    // above, which is all zeros for the first row of a picture.
    decoder_.Restart();
    used_ = next_ = 0;
    decoded_.clear();
    ready_.clear();
    std::ranges::fill(above_, 0);
  }

  bool ReadRow(std::span<std::uint8_t> row) override {
    // One call may bring no complete row yet, so this goes on until a row is ready or the data is
    // over.
    while (ready_.size() - next_ < row.size() && Decode(row.size())) {
    }
    const std::size_t count = std::min(ready_.size() - next_, row.size());
    std::copy_n(ready_.begin() + static_cast<std::ptrdiff_t>(next_), count, row.begin());
    std::ranges::fill(row.subspan(count), 0);
    next_ += count;
    // A last row that is cut short still counts, with zeros at its end; false comes when nothing
    // at all was left.
    return count > 0;
  }

 private:
  static constexpr std::size_t step = 1 << 16;

  static bool IsPng(const FilterParameters& parameters) {
    return parameters.Predictor >= 10 && parameters.Predictor <= 15;
  }

  // Makes some more rows ready; false when the data is at its end.
  bool Decode(std::size_t wanted) {
    // Nothing more is read once the deflate stream has ended, even if bytes follow it.
    const ByteView encoded = decoder_.Ended() ? ByteView() : data_.From(used_);
    if (encoded.empty()) return false;
    // Drops what was handed out, so that ready_ doesn't grow to the size of the whole picture.
    ready_.erase(ready_.begin(), ready_.begin() + static_cast<std::ptrdiff_t>(next_));
    next_ = 0;
    // Without a predictor the decoder writes straight to the ready bytes; otherwise its output
    // waits in decoded_ for Unpredict.
    Bytes& out = predicted_row_ ? decoded_ : ready_;
    used_ += decoder_.Decode(encoded, out, std::max(wanted, step));
    const bool ended = used_ == data_.GetSize() || decoder_.Ended();
    // The data ran out before the deflate stream ended. Finish has to come before Unpredict, which
    // now takes even an incomplete row.
    if (ended && !decoder_.Ended()) decoder_.Finish(out);
    if (predicted_row_) Unpredict(ended);
    return true;
  }

  // Undoes the predictor of all rows that are complete; PNG's needs the row above them, which
  // goes first as one that was not predicted.
  void Unpredict(bool ended) {
    const bool is_png = !above_.empty();
    // PNG puts a byte with the filter type before each row.
    const std::size_t stored_row = predicted_row_ + (is_png ? 1 : 0);
    // Incomplete rows wait for the next call, except at the end. With PNG rows of 100 bytes, 101
    // are stored; of 1000 decoded bytes 909 are taken and 91 stay.
    const std::size_t count = ended ? decoded_.size() : decoded_.size() / stored_row * stored_row;
    if (count == 0) return;
    Bytes rows;
    rows.reserve(stored_row + count);
    if (is_png) {
      // Type 0 means no filter, so the row above passes through unchanged while the next row can
      // refer to it.
      rows.push_back(0);
      rows.insert(rows.end(), above_.begin(), above_.end());
    }
    const auto end = decoded_.begin() + static_cast<std::ptrdiff_t>(count);
    rows.insert(rows.end(), decoded_.begin(), end);
    decoded_.erase(decoded_.begin(), end);
    // On failure these rows are lost, as they have left decoded_ already; above_ stays as it was.
    if (!qvFilterUndoPredictor(rows, parameters_)) return;
    // Keeps the last row for the next call. The size must cover the row put in front and at least
    // one more; the filter bytes are gone by now.
    if (is_png && rows.size() >= 2 * predicted_row_)
      std::copy_n(rows.end() - static_cast<std::ptrdiff_t>(predicted_row_), predicted_row_,
                  above_.begin());
    // The row put in front was handed out earlier, so it is skipped.
    const auto first = static_cast<std::ptrdiff_t>(is_png ? above_.size() : 0);
    ready_.insert(ready_.end(), rows.begin() + first, rows.end());
  }

  qvEncodedBytes data_;
  FilterParameters parameters_;
  // Has to stay before above_, which the constructor sizes with it.
  std::size_t predicted_row_;
  Bytes above_;  // the last row that is ready
  FlateDecoder decoder_;
  std::uint64_t used_ = 0;  // of the data
  Bytes decoded_;           // still predicted
  Bytes ready_;
  std::size_t next_ = 0;  // in what is ready
};

// ---- Filters -----------------------------------------------------------------------

struct Filter {
  int id = 0;  // 0: there is none
  qvRef<qvPDFDecodeParams> parameters = qvMakeRef<qvPDFDecodeParams>();
  bool is_only = false;

  FilterParameters Values() const { return parameters->GetParameters(static_cast<FilterId>(id)); }
};

// The last filter that a stream names, which made what the others packed.
Filter LastFilter(const qvPDFStreamBody& body, qvPDFSource* source) {
  const auto resolve = [&](const qvVariant& value) {
    return source ? source->Resolve(value) : value;
  };
  qvVariant name = resolve(body.GetFilter());
  qvVariant parameters = resolve(body.GetDecodeParms());
  Filter filter;
  // Holds for no filter and for a single name; an array of several takes it back below.
  filter.is_only = true;
  if (const CVariantArray* names = name.GetArray()) {
    if (names->IsEmpty()) return filter;
    const std::size_t last = names->GetCount() - 1;
    filter.is_only = last == 0;
    const CVariantArray* all = parameters.GetArray();
    // In an array, the parameters stand at the same place as their filter. An array that is too
    // short gives none, and a lone dictionary counts just when there is one filter.
    qvVariant own = all && last < all->GetCount() ? resolve((*all)[last])
                    : all || last > 0             ? qvVariant()
                                                  : parameters;
    // names points into name and all into parameters. The entries are therefore copied out before
    // either variable is replaced.
    name = resolve(qvVariant((*names)[last]));
    parameters = std::move(own);
  } else if (const CVariantArray* all = parameters.GetArray()) {
    parameters = all->IsEmpty() ? qvVariant() : resolve(qvVariant((*all)[0]));
  }
  filter.id = name.IsName() ? qvFilterIdFromName(name.Bytes()) : 0;
  if (parameters.GetDictionary()) filter.parameters->ReadValue(std::move(parameters), source);
  return filter;
}

void DecodeFax(const Bytes& data, const Filter& filter, const Limits& limits, qvSamples& samples) {
  const FaxParameters fax = qvGetFaxParameters(filter.Values(), samples.height);
  if (std::optional<FaxRows> rows = qvCCITTFaxDecode(data, fax, limits)) {
    // Fewer rows than the picture has mean that the data broke off. The stride comes from the
    // fax's own columns, which needn't match the picture's width: 1728 columns make 216 bytes.
    samples.is_damaged = rows->rows < samples.height;
    samples.source = std::make_unique<HeldSamples>(std::move(rows->bits),
                                                   (static_cast<std::size_t>(fax.Columns) + 7) / 8);
  }
}

void DecodeJbig2(const Bytes& data, const Filter& filter, const Limits& limits,
                 qvSamples& samples) {
  vgl_jbig2_decoder decoder(limits);
  // The shared segments have to be fed first, because those of the page refer to them.
  if (const qvPDFCoreObject* globals = filter.parameters->JBIG2Globals.Get();
      globals && globals->FindBody()) {
    if (const std::optional<Bytes> shared = globals->FindBody()->GetData())
      decoder.img_jbig2_dec_feed(*shared);
  }
  decoder.img_jbig2_dec_feed(data);
  vgl_bitmap page = decoder.img_jbig2_dec_get_page(0);
  if (page.bits.empty()) return;
  for (std::uint8_t& byte : page.bits)  // there, black is 1
    byte = static_cast<std::uint8_t>(~byte);
  // Taken before the bits are moved out of the page.
  const std::size_t stride = page.Stride();
  samples.source = std::make_unique<HeldSamples>(std::move(page.bits), stride);
}

template <class Picture>
void TakePicture(Picture& picture, int components, qvSamples& samples) {
  // The fields have to be set before the source is made: RowBytes then gives the row of the
  // decoded picture, not the one the dictionary promised.
  samples.width = picture.width;
  samples.height = picture.height;
  samples.components = components;
  samples.bits = 8;
  samples.source = std::make_unique<HeldSamples>(std::move(picture.samples), samples.RowBytes());
}

// One picture may have as much memory as the document, which doesn't count it.
Limits LimitsOfPicture(qvPDFSource* source) {
  // Both minimums can just lower the defaults. If the document may use 100 MB, a single piece gets
  // at most 100 and the whole picture at most 200.
  Limits::Settings settings;
  if (source)
    settings.single = std::min(settings.single, source->GetOwner().GetLimits().Get().memory);
  settings.memory = std::min(settings.memory, 2 * settings.single);
  return Limits(settings);
}

}  // namespace

int qvLastFilterId(const qvPDFImage& image) {
  return image.FindBody() ? LastFilter(*image.FindBody(), image.GetSource()).id : 0;
}

qvSamples qvOpenSamples(const qvPDFImage& image, int components, Jp2Part part, int reduction) {
  qvPDFSource* const source = image.GetSource();
  const Limits limits = LimitsOfPicture(source);
  const qvPDFStreamBody* const body = image.FindBody();
  qvSamples samples{image.Width, image.Height, image.GetBits(), components, nullptr};
  if (!body) return samples;
  const Filter filter = LastFilter(*body, source);
  // Such data tells its own size, so the dictionary's isn't tested; the decoders get the limits
  // instead.
  const bool has_own_size = filter.id == int(FilterId::DCT) || filter.id == int(FilterId::JPX);
  if (!has_own_size) {
    // Has to come before RowBytes, which casts to unsigned: a negative width would turn into a
    // huge one.
    if (samples.width <= 0 || samples.height <= 0 || components <= 0) return samples;
    // Whoever reads the rows holds a few of them as pixels, and goes through all.
    constexpr std::uint64_t few_pixels = 3 * sizeof(std::uint32_t);
    const std::uint64_t row_bytes = samples.RowBytes();
    if (!limits.Allows(row_bytes * static_cast<std::uint64_t>(samples.height)) ||
        !limits.Allows(few_pixels * static_cast<std::uint64_t>(samples.width)))
      return samples;
  }
  // Only a lone Flate filter can be read piece by piece here; a chain of filters goes through
  // GetData as a whole.
  if (filter.id == int(FilterId::Flate) && filter.is_only) {
    const FilterParameters values = filter.Values();
    // The predictor's row comes from the filter's parameters and may be far longer than the
    // picture's, so it is tested before FlateSamples allocates one.
    if (!limits.Allows(FlateSamples::PredictedRow(values))) return samples;
    if (std::optional<qvEncodedBytes> data = body->OpenEncodedData())
      samples.source = std::make_unique<FlateSamples>(std::move(*data), values);
    return samples;
  }

  int picture_filter = 0;
  // picture_filter tells which picture format is still to be decoded here. With none of those
  // below, the bytes are taken as plain rows.
  std::optional<Bytes> data = body->GetData(&picture_filter);
  if (!data) return samples;
  switch (static_cast<FilterId>(picture_filter)) {
    case FilterId::CCITT:
      DecodeFax(*data, filter, limits, samples);
      break;
    case FilterId::JBIG2:
      DecodeJbig2(*data, filter, limits, samples);
      break;
    case FilterId::DCT: {
      JpegImage picture;
      if (img_jpeg_decode(*data, picture, limits, filter.Values().ColorTransform, reduction) ==
          IMG_OK)
        TakePicture(picture, picture.components, samples);
      samples.is_damaged = !picture.complete;
      break;
    }
    case FilterId::JPX: {
      const qvRef<qvPDFColorSpace> space = image.GetColorSpace();
      const bool is_indexed = space && space->GetFamily() == qvPDFColorSpace::Family::Indexed;
      // The palette of the dictionary counts, not one that the data has besides.
      if (part == Jp2Part::Colours && is_indexed) part = Jp2Part::Indices;
      // 0 goes to the decoder when the dictionary has no colour space to count by, or an Indexed
      // one.
      const int channels = space && !is_indexed ? space->GetNumComponents() : 0;
      Jp2Image picture;
      if (img_jp2_decode(*data, picture, limits, part, channels) == IMG_OK)
        TakePicture(picture, picture.channels, samples);
      break;
    }
    default:
      samples.source = std::make_unique<HeldSamples>(std::move(*data), samples.RowBytes());
      break;
  }
  return samples;
}
