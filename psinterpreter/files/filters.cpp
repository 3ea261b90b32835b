#include "psinterpreter/files/filters.h"

#include <algorithm>

#include "core/filters/ascii_hex.h"
#include "core/filters/flate.h"
#include "core/filters/run_length.h"
#include "imaging/fax/fax.h"
#include "imaging/jpeg/jpeg.h"
#include "platform/text.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/decoders.h"
#include "psinterpreter/files/sources.h"

namespace {

class Filter : public psBufferedFile {
 public:
  Filter(psInterpreter& ps, psFile& source)
      : psBufferedFile(ps), source_(source), depth_(source.Depth() + 1) {
    constexpr int max_depth = 100;
    if (depth_ > max_depth) psThrow(psErrorCode::LimitCheck);
  }
  void Trace(psTracer& tracer) const override { tracer.Mark(&source_); }
  int Depth() const override { return depth_; }
  void Settle() override {
    // What is left of damaged data isn't the job's next words.
    if (damage_ && source_.Depth() > 0) source_.SkipToEnd();
    source_.Settle();
  }

 protected:
  bool Extend(std::size_t wanted) override {
    if (psBufferedFile::Extend(wanted)) return true;
    if (damage_ && !IsClosed() && Window().empty()) psThrow(psErrorCode::IOError, damage_);
    source_.Settle();
    return false;
  }

  psFile& source_;
  const char* damage_ = nullptr;  // why the data ended before its end

 private:
  int depth_;
};

// Data that marks its own end can be decoded ahead of the reader. Other data may be followed by
// anything, so no more of it is taken than the reader asks for.
enum class Pace { Ahead, OnDemand };

template <class Coder>
class DecodingFilter : public Filter {
 public:
  template <class... Arguments>
  DecodingFilter(psInterpreter& ps, psFile& source, Pace pace, const Arguments&... arguments)
      : Filter(ps, source), pace_(pace), decoder_(arguments...) {}

  // Looks only at what the sources have at hand: a procedure isn't called for data that nobody
  // wants. A few bytes may be left over before the mark, as padding of the data inside.
  void Settle() override {
    constexpr std::size_t padding = 16;
    for (;;) {
      Filter::Settle();
      if (pace_ == Pace::OnDemand || HasEnded() || IsBusy()) return;
      if (Window().size() >= padding || source_.Window().empty()) return;
      Step(padding);
    }
  }

 protected:
  static constexpr std::size_t piece = 8192;

  // What the decoder gets to see of the bytes at hand.
  virtual ByteView NextPiece(ByteView data, std::size_t /*wanted*/) {
    return data.first(std::min(data.size(), piece));
  }

  Pace pace_;

 private:
  bool Produce(Bytes& buffer, std::size_t wanted) override {
    const std::size_t room = pace_ == Pace::Ahead ? plenty : wanted;
    const ByteView data = source_.Available(room);
    if (data.empty()) {
      decoder_.Finish(buffer);
      return false;
    }
    // Some decoders reserve exactly what they need, which would copy the buffer at every step.
    if (pace_ == Pace::Ahead && buffer.capacity() - buffer.size() < piece) {
      buffer.reserve(2 * buffer.size() + piece);
    }
    source_.Consume(decoder_.Decode(NextPiece(data, wanted), buffer, room));
    if constexpr (requires { decoder_.Complete(); }) {
      if (decoder_.Ended() && !decoder_.Complete()) damage_ = "The encoded data is damaged.";
    }
    return !decoder_.Ended();
  }

  Coder decoder_;
};

// Jobs leave out the end mark of hexadecimal data, and the next word may begin with a digit.
class HexFilter final : public DecodingFilter<ASCIIHexDecoder> {
 public:
  HexFilter(psInterpreter& ps, psFile& source) : DecodingFilter(ps, source, Pace::Ahead) {}

 private:
  ByteView NextPiece(ByteView data, std::size_t wanted) override {
    if (pace_ == Pace::Ahead && EndsWithoutMark(data)) pace_ = Pace::OnDemand;
    // One digit may be waiting for its partner.
    if (pace_ == Pace::OnDemand) data = data.first(std::min(data.size(), 2 * wanted - 1));
    return DecodingFilter::NextPiece(data, wanted);
  }

  static bool EndsWithoutMark(ByteView data) {
    constexpr std::size_t beyond_piece = 256;
    data = data.first(std::min(data.size(), piece + beyond_piece));
    const auto other = std::ranges::find_if(
        data, [](std::uint8_t byte) { return HexDigitValue(byte) < 0 && !qvIsBlank(byte); });
    return other != data.end() && *other != '>';
  }
};

// Finds the end-of-line codes in a row with which fax data ends, without decoding it.
class FaxEndFinder {
 public:
  explicit FaxEndFinder(const FaxParameters& parameters)
      : has_tags_(parameters.K > 0), codes_at_end_(parameters.K < 0 ? 2 : 6) {}

  // Each call gives the bytes of the one before, and more.
  bool IsIn(ByteView data) {
    constexpr int zeros_of_code = 11;
    for (; bits_seen_ < 8 * data.size(); ++bits_seen_) {
      if (std::exchange(tag_follows_, false)) {
        if (codes_ == codes_at_end_) return true;
      } else if (!(data[bits_seen_ / 8] << bits_seen_ % 8 & 0x80)) {
        zeros_ = std::min(zeros_ + 1, zeros_of_code);
      } else {
        codes_ = std::exchange(zeros_, 0) == zeros_of_code ? codes_ + 1 : 0;
        tag_follows_ = has_tags_ && codes_ > 0;
        if (codes_ == codes_at_end_ && !tag_follows_) return true;
      }
    }
    return false;
  }

 private:
  bool has_tags_;
  int codes_at_end_;
  std::size_t bits_seen_ = 0;
  int zeros_ = 0;
  int codes_ = 0;
  bool tag_follows_ = false;
};

class FaxFilter final : public Filter {
 public:
  FaxFilter(psInterpreter& ps, psFile& source, const FaxParameters& parameters)
      : Filter(ps, source), parameters_(parameters) {}

 private:
  // Only decoding tells where the data ends: it is tried on more until it stops before the end.
  bool Produce(Bytes& buffer, std::size_t) override {
    constexpr std::size_t longest_code = 4;
    FaxEndFinder end(parameters_);
    for (std::size_t wanted = 1;;) {
      // Piece by piece, so that a procedure isn't asked for what follows the data.
      ByteView data = source_.Available(1);
      bool is_all = false;
      while (data.size() < wanted && !is_all) {
        const std::size_t before = data.size();
        if (!end.IsIn(data)) data = source_.Gather(before + 1);
        is_all = data.size() == before;
      }
      if (data.empty()) return false;
      std::optional<FaxRows> rows = qvCCITTFaxDecode(data, parameters_, Memory().GetLimits());
      if (!rows) psThrow(psErrorCode::VMError);
      if (is_all || rows->used + longest_code < data.size()) {
        source_.Consume(rows->used);
        if (rows->rows < std::max(parameters_.Rows, 1)) {
          damage_ = "The fax data is damaged.";
          const auto row_bytes = (static_cast<std::size_t>(parameters_.Columns) + 7) / 8;
          rows->bits.resize(row_bytes * static_cast<std::size_t>(rows->rows));
        }
        buffer = std::move(rows->bits);
        return false;
      }
      wanted = data.size() + data.size() / 2 + 1;
      ps_.CheckTime();
    }
  }

  FaxParameters parameters_;
};

class JpegFilter final : public Filter {
 public:
  JpegFilter(psInterpreter& ps, psFile& source, int color_transform)
      : Filter(ps, source), color_transform_(color_transform) {}

  ByteView JpegOf(int width, int height, int components) const override {
    const bool is_it =
        image_.width == width && image_.height == height && image_.components == components;
    // A file of its own couldn't say what the parameter says.
    return is_it && color_transform_ < 0 && !image_.is_arithmetic ? encoded_ : ByteView();
  }

 private:
  static constexpr std::uint8_t marker = 0xFF, end_of_picture = 0xD9;

  // Of a damaged picture the rows that can be decoded are kept, as everywhere else.
  bool Produce(Bytes& buffer, std::size_t) override {
    const std::optional<std::size_t> length = FindEnd();
    const ByteView data = source_.Window().first(length.value_or(source_.Window().size()));
    Memory().Grow(*this, data.size());
    encoded_.assign(data.begin(), data.end());
    if (!length) encoded_.insert(encoded_.end(), {marker, end_of_picture});
    const img_status status =
        img_jpeg_decode(encoded_, image_, Memory().GetLimits(), color_transform_);
    if (status == IMG_OUT_OF_MEMORY) psThrow(psErrorCode::VMError);
    if (status != IMG_OK) {
      image_ = {};
      damage_ = "JPEG Compressed stream error";
      return false;
    }
    source_.Consume(data.size());
    if (!image_.complete) encoded_.clear();
    buffer = std::move(image_.samples);
    return false;
  }

  // Brings all up to the end marker into the source's window, and asks for no byte behind it.
  // Answers how many bytes that are; nothing when the source ends before.
  std::optional<std::size_t> FindEnd() {
    // Among coded samples, others are damage, and have no length.
    constexpr std::uint8_t start_of_scan = 0xDA,
                           between_scans[] = {0xC4, start_of_scan, 0xDB, 0xDC, 0xDD, 0xFE};
    constexpr int first_restart = 0xD0, start = 0xD8;
    bool is_in_scan = false;
    const auto byte_at = [&](std::size_t at) {
      const ByteView data =
          at < source_.Window().size() ? source_.Window() : source_.Gather(at + 1);
      return at < data.size() ? data[at] : end_of_file;
    };
    for (std::size_t at = 0;;) {
      const int byte = byte_at(at++);
      if (byte == end_of_file) return std::nullopt;
      if (byte != marker) continue;
      const int kind = byte_at(at);
      if (kind == end_of_picture) return at + 1;
      const bool has_length =
          is_in_scan ? std::ranges::count(between_scans, kind) != 0
                     : kind > 1 && kind != marker && (kind < first_restart || kind > start);
      if (!has_length) continue;
      const int high = byte_at(at + 1), low = byte_at(at + 2);
      if (low == end_of_file) return std::nullopt;
      is_in_scan |= kind == start_of_scan;
      at += 1 + static_cast<std::size_t>(high * 256 + low);
    }
  }

  int color_transform_;
  JpegImage image_;  // without its samples
  Bytes encoded_;
};

// `state` is about what the decoder holds besides itself.
template <class Coder, class... Arguments>
psFile& NewFilter(psInterpreter& ps, psFile& source, Pace pace, std::size_t state,
                  const Arguments&... arguments) {
  auto& filter = ps.Memory().New<DecodingFilter<Coder>>(ps, source, pace, arguments...);
  ps.Memory().Grow(filter, state);
  return filter;
}

template <class Coder>
psFile& OpenPlain(psInterpreter& ps, psFile& source, const psDict&) {
  return NewFilter<Coder>(ps, source, Pace::Ahead, 0);
}

psFile& OpenHex(psInterpreter& ps, psFile& source, const psDict&) {
  return ps.Memory().New<HexFilter>(ps, source);
}

psFile& WithPredictor(psInterpreter& ps, psFile& source, const psDict& keys) {
  const FilterParameters parameters = {.Predictor = keys.GetInteger("Predictor", 1),
                                       .Colors = keys.GetInteger("Colors", 1),
                                       .BitsPerComponent = keys.GetInteger("BitsPerComponent", 8),
                                       .Columns = keys.GetInteger("Columns", 1)};
  if (parameters.Predictor <= 1) return source;
  const bool is_known =
      parameters.Predictor == 2 || (parameters.Predictor >= 10 && parameters.Predictor <= 15);
  if (Bytes none; !is_known || !qvFilterUndoPredictor(none, parameters))
    psThrow(psErrorCode::RangeCheck);
  const auto row_bytes = static_cast<std::size_t>(
      (std::int64_t{parameters.Columns} * parameters.Colors * parameters.BitsPerComponent + 7) / 8);
  return NewFilter<psPredictorDecoder>(ps, source, Pace::Ahead, 4 * row_bytes, parameters,
                                       row_bytes);
}

psFile& OpenLzw(psInterpreter& ps, psFile& source, const psDict& keys) {
  constexpr std::size_t tables = 256 << 10;
  const bool early_change = keys.GetInteger("EarlyChange", 1) != 0;
  return WithPredictor(ps, NewFilter<psLzwDecoder>(ps, source, Pace::Ahead, tables, early_change),
                       keys);
}

psFile& OpenFlate(psInterpreter& ps, psFile& source, const psDict& keys) {
  constexpr std::size_t window = 48 << 10;
  return WithPredictor(ps, NewFilter<FlateDecoder>(ps, source, Pace::Ahead, window), keys);
}

psFile& OpenFax(psInterpreter& ps, psFile& source, const psDict& keys) {
  constexpr std::int32_t usual_damage = 100;  // also where a job wants none: the rest is worth it
  const FaxParameters parameters = {.K = keys.GetInteger("K", 0),
                                    .EndOfLine = keys.GetBoolean("EndOfLine", false),
                                    .EncodedByteAlign = keys.GetBoolean("EncodedByteAlign", false),
                                    .Columns = keys.GetInteger("Columns", 1728),
                                    .Rows = keys.GetInteger("Rows", 0),
                                    .EndOfBlock = keys.GetBoolean("EndOfBlock", true),
                                    .BlackIs1 = keys.GetBoolean("BlackIs1", false),
                                    .DamagedRowsBeforeError = std::max(
                                        keys.GetInteger("DamagedRowsBeforeError", 0), usual_damage),
                                    .read_beyond_rows = true};
  if (parameters.Columns < 1 || parameters.Rows < 0) psThrow(psErrorCode::RangeCheck);
  return ps.Memory().New<FaxFilter>(ps, source, parameters);
}

psFile& OpenJpeg(psInterpreter& ps, psFile& source, const psDict& keys) {
  return ps.Memory().New<JpegFilter>(ps, source, keys.GetInteger("ColorTransform", -1));
}

psFile& OpenSubFile(psInterpreter& ps, psFile& source, const psDict& keys) {
  const std::int64_t count = keys.GetInteger("EODCount", 0);
  if (count < 0) psThrow(psErrorCode::RangeCheck);
  const psObject* string = keys.Find("EODString");
  const std::string_view mark = string ? string->AsText() : std::string_view();
  const Pace pace = mark.empty() && count == 0 ? Pace::OnDemand : Pace::Ahead;
  return NewFilter<psSubFileDecoder>(ps, source, pace, 5 * mark.size(), count, mark);
}

// One object, or an array of them.
std::span<const psObject> OneOrMany(const psObject* value) {
  if (!value) return {};
  return value->Is(psType::Array) ? value->AsArray() : std::span(value, 1);
}

psFile& OpenReusable(psInterpreter& ps, psFile& source, const psDict& keys) {
  psFile* decoded = &source;
  const std::span<const psObject> names = OneOrMany(keys.Find("Filter"));
  const std::span<const psObject> parameters = OneOrMany(keys.Find("DecodeParms"));
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (names[i].Spells("ReusableStreamDecode")) psThrow(psErrorCode::RangeCheck);
    const bool has_own = i < parameters.size() && !parameters[i].IsNull();
    decoded =
        &psOpenFilter(ps, names[i].AsText(), *decoded, has_own ? &parameters[i].AsDict() : nullptr);
  }
  psCharge charge(ps.Memory());
  Bytes bytes = decoded->ReadAll(charge);
  charge.Set(0);
  return ps.Memory().New<psReusableFile>(ps.Memory(), std::move(bytes));
}

struct FilterKind {
  std::string_view name;
  psFile& (*open)(psInterpreter&, psFile&, const psDict&);
};
constexpr FilterKind filter_kinds[] = {
    {"ASCIIHexDecode", OpenHex},
    {"ASCII85Decode", OpenPlain<psASCII85Decoder>},
    {"RunLengthDecode", OpenPlain<RunLengthDecoder>},
    {"LZWDecode", OpenLzw},
    {"FlateDecode", OpenFlate},
    {"CCITTFaxDecode", OpenFax},
    {"DCTDecode", OpenJpeg},
    {"ReusableStreamDecode", OpenReusable},
    {"SubFileDecode", OpenSubFile},
};

}  // namespace

std::span<const std::string_view> psFilterNames() {
  static constexpr auto names = [] {
    std::array<std::string_view, std::size(filter_kinds)> all;
    std::ranges::transform(filter_kinds, all.begin(), &FilterKind::name);
    return all;
  }();
  return names;
}

psFile& psOpenFilter(psInterpreter& ps, std::string_view name, psFile& source,
                     const psDict* parameters) {
  if (name == "NoDecode") return source;
  if (name.ends_with("Encode")) psThrowNotImplemented();
  const auto kind = std::ranges::find(filter_kinds, name, &FilterKind::name);
  if (kind == std::end(filter_kinds)) psThrow(psErrorCode::Undefined);
  return kind->open(ps, source, parameters ? *parameters : ps.Memory().NewDict());
}

psFile& psOpenEexec(psInterpreter& ps, psFile& source) {
  return NewFilter<psEexecDecoder>(ps, source, Pace::OnDemand, 0);
}
