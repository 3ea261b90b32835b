/*
 * Keeps the body of a stream in one of two states, told apart by the number in place_: still in
 * the source file, or held in data_. Reading goes through Measure for the length, ReadFile for
 * decrypted pieces and Decode for the filters; Write uses the first two to bring the bytes into a
 * new file. Some const methods change mutable members: Measure keeps the length that it found, and
 * Compress replaces data_ and filter_ together, so the two have to be read after it.
 * SetEncodedData is the way from the file into memory.
 */
#include "pdf/syntax/streams/stream_body.h"

#include <algorithm>

#include "core/filters/filters.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/stream_wrapper.h"
#include "pdf/syntax/streams/decode_params.h"
#include "pdf/syntax/streams/encoded_bytes.h"
#include "pdf/syntax/writing/duplicates.h"
#include "pdf/syntax/writing/target.h"
#include "platform/lasting_work.h"

namespace {

bool MakesPictures(int filter) {
  return filter == int(FilterId::DCT) || filter == int(FilterId::JPX) ||
         filter == int(FilterId::JBIG2) || filter == int(FilterId::CCITT);
}

// An entry that is one value or an array of them, references followed.
CVariantArray AsList(qvPDFSource* source, const qvVariant& value) {
  // An empty value gives an empty list, so that without DecodeParms each index in Decode lies past
  // the end and the filter gets its defaults.
  CVariantArray list;
  qvVariant resolved = source ? source->Resolve(value) : value;
  if (const CVariantArray* array = resolved.GetArray()) {
    for (const qvVariant& item : *array)
      list.Add(source ? source->Resolve(item) : item);
  } else if (!resolved.IsEmpty()) {
    list.Add(std::move(resolved));
  }
  return list;
}

// Takes the first filter, or its parameters, out of an entry.
void DropFirst(qvVariant& entry) {
  // [/Crypt /FlateDecode] becomes [/FlateDecode], but a single value or an array of one becomes
  // empty, and no empty array is left behind.
  CVariantArray* array = entry.GetArray();
  if (array && array->GetCount() > 1)
    array->RemoveAt(0);
  else
    entry = {};
}

}  // namespace

qvPDFStreamBody::qvPDFStreamBody(qvPDFSource& source, Place place, qvDictionary& dictionary)
    : filter_(dictionary.Take("Filter")),
      parameters_(dictionary.Take("DecodeParms")),
      source_(&source),
      place_(std::move(place)) {
  // Like Filter and DecodeParms it is taken out, because Write adds these three keys after the
  // rest of the dictionary and they would stand there twice. Type stays in and is only noted for
  // the cipher.
  place_.length = dictionary.Take("Length");
  if (dictionary["Type"].IsName()) type_ = dictionary["Type"].Bytes();
}

bool qvPDFStreamBody::IsEmpty() const {
  if (!IsInFile()) return data_.empty();
  // A length that is still a reference is not followed: the answer is then no, without reading
  // anything.
  return place_.length.IsNumber() && place_.length.ToInteger64() == 0;
}

// ---- Changing ----------------------------------------------------------------------

void qvPDFStreamBody::SetEncodedData(Bytes data, qvVariant filter, qvVariant parameters) {
  data_ = std::move(data);
  filter_ = std::move(filter);
  parameters_ = std::move(parameters);
  to_compress_ = false;
  // From here on nothing leads back to the file: the empty place has the number 0, which is what
  // IsInFile looks at.
  source_.reset();
  place_ = {};
}

void qvPDFStreamBody::SetData(Bytes data, bool compress) {
  SetEncodedData(std::move(data), {});
  // Set after SetEncodedData, which clears it.
  to_compress_ = compress;
}

void qvPDFStreamBody::Compress() const {
  if (!to_compress_) return;
  // Cleared before the attempt, so there is only one. Data that would not get smaller, say 10
  // bytes that become 18, stays plain and without a filter.
  to_compress_ = false;
  Bytes compressed = qvFlateEncodeBuffer(data_);
  if (compressed.size() >= data_.size()) return;
  data_ = std::move(compressed);
  filter_ = qvVariant::Name("FlateDecode");
}

// ---- Reading -----------------------------------------------------------------------

std::int64_t qvPDFStreamBody::Measure() const {
  qvPDFSource* const source = source_.get();
  if (!source) return -1;
  if (!is_measured_) {
    // When reads were lost on the way, the length found may be wrong. It is not kept then, and the
    // next call measures again.
    const qvLostReads lost(*source);
    const std::int64_t said = source->Resolve(place_.length).ToInteger64(-1);
    const std::int64_t length = source->MeasureStream(place_.number, place_.position, said);
    if (lost) return -1;
    place_.length = qvVariant::Integer(length);
    is_measured_ = true;
  }
  return place_.length.ToInteger64();
}

std::string_view qvPDFStreamBody::GetCryptFilter() const {
  // Only the first filter counts. [/Crypt /FlateDecode] with [<</Name /Own>> null] gives Own,
  // Crypt without a Name gives Identity, and any other first filter gives an empty name.
  const CVariantArray* filters = filter_.GetArray();
  const qvVariant& first = filters && !filters->IsEmpty() ? (*filters)[0] : filter_;
  if (!first.IsName("Crypt")) return {};
  const CVariantArray* all = parameters_.GetArray();
  const qvVariant& parameters = all && !all->IsEmpty() ? (*all)[0] : parameters_;
  const qvDictionary* dictionary = parameters.GetDictionary();
  const qvVariant* name = dictionary ? dictionary->Find("Name") : nullptr;
  return name && name->IsName() ? name->Bytes() : "Identity";
}

// Hands the bytes over piece by piece, decrypted.
template <class Take>
bool qvPDFStreamBody::ReadFile(const Take& take) const {
  // When this returns false, some pieces may have been handed over already, so a caller has to
  // give up what it made of them.
  std::int64_t left = Measure();
  if (left < 0) return false;
  std::unique_ptr<Decoder> decoder;
  if (IqvPDFCipher* cipher = source_->GetCipherOf(place_.number)) {
    decoder = cipher->MakeDecoder({.number = place_.number,
                                   .generation = place_.generation,
                                   .type = type_,
                                   .crypt_filter = GetCryptFilter()});
  }
  qvIOBasic& stream = source_->GetMainStream().GetStream();
  if (!stream.SetPos(place_.position)) return false;
  Bytes decrypted;
  while (left > 0) {
    ByteView window = stream.Window();
    if (window.empty()) return false;
    // The window knows nothing of the stream's end: with 100 bytes left and 4096 in the window,
    // only 100 are taken.
    if (static_cast<std::int64_t>(window.size()) > left)
      window = window.first(static_cast<std::size_t>(left));
    if (decoder) {
      decoder->Decode(window, decrypted, 2 * window.size());
      take(decrypted);
      decrypted.clear();
    } else {
      take(window);
    }
    stream.Advance(window.size());
    left -= static_cast<std::int64_t>(window.size());
  }
  // A decoder may hold bytes back until it knows that the end has come, such as a padded last
  // block. Without this call they would be missing.
  if (decoder) {
    decoder->Finish(decrypted);
    take(decrypted);
  }
  return true;
}

std::optional<Bytes> qvPDFStreamBody::GetEncodedData() const {
  if (!IsInFile()) {
    // Data set from the program is compressed even for a caller who only reads, so that the bytes
    // agree with what GetFilter says afterwards.
    Compress();
    return data_;
  }
  // The limits are asked before memory is reserved, as the length depends on what the file holds.
  const std::int64_t length = Measure();
  if (length < 0 || !source_->GetOwner().GetLimits().Allows(static_cast<std::uint64_t>(length)))
    return {};
  Bytes bytes;
  bytes.reserve(static_cast<std::size_t>(length));
  if (!ReadFile([&](ByteView part) { bytes.insert(bytes.end(), part.begin(), part.end()); }))
    return {};
  return bytes;
}

std::optional<qvEncodedBytes> qvPDFStreamBody::OpenEncodedData() const {
  constexpr std::int64_t worth_it = 1 << 20;
  // Only a plain stream of 1 MiB or more is left in the file. An encrypted one has to pass a
  // decoder, which windows of the file can't offer.
  if (IsInFile() && Measure() >= worth_it && !source_->GetCipherOf(place_.number)) {
    // Memory that somebody lent to the document may go with it.
    const std::shared_ptr<qvIOBasic>& stream = source_->GetMainStream().ShareStream();
    if (stream->Kind() == StreamKind::File)
      return qvEncodedBytes(stream, place_.position, static_cast<std::uint64_t>(Measure()));
  }
  std::optional<Bytes> held = GetEncodedData();
  return held ? std::optional<qvEncodedBytes>(std::move(*held)) : std::nullopt;
}

std::optional<qvSHA256Context::Digest> qvPDFStreamBody::MakeDigest() const {
  // Makes the digest one of the bytes that a save will write, not of the plain data before
  // compression.
  Compress();
  if (!IsInFile()) return qvSHA256(data_);
  qvSHA256Context context;
  if (!ReadFile([&](ByteView part) { context.Update(part); })) return {};
  return context.Final();
}

std::optional<Bytes> qvPDFStreamBody::GetData(int* picture_filter) const {
  if (picture_filter) *picture_filter = 0;
  // Data that still waits for compression is plain. Decode would compress it first, only to undo
  // that at once.
  if (to_compress_) return data_;
  return Decode(picture_filter, 256 << 20);  // a large white page may come from a few bytes
}

std::optional<Bytes> qvPDFStreamBody::GetObjectData() const {
  const qvLastingWork lasting;
  return Decode(nullptr, 64 << 20);
}

std::optional<Bytes> qvPDFStreamBody::Decode(int* picture_filter,
                                             std::uint64_t always_allowed) const {
  constexpr std::uint64_t highest_ratio = 64;
  std::optional<Bytes> data = GetEncodedData();
  if (!data || filter_.IsEmpty()) return data;
  qvPDFSource* const source = source_.get();
  Limits::Settings settings = source ? source->GetOwner().GetLimits().Get() : Limits::Settings();
  // The result may have a fixed size plus 64 times the encoded one, if the document's own limit is
  // not lower: 1 MiB of encoded data may grow to 256 + 64 = 320 MiB in GetData, and to 64 + 64 =
  // 128 MiB in GetObjectData.
  settings.single = std::min(settings.single, always_allowed + highest_ratio * data->size());
  const Limits limits(settings);
  const CVariantArray filters = AsList(source, filter_);
  const CVariantArray parameters = AsList(source, parameters_);
  for (std::size_t i = 0; i < filters.GetCount(); ++i) {
    // Decryption was done while reading. The filter is skipped but still counts in i, which keeps
    // the parameters of those behind it in step.
    if (filters[i].IsName("Crypt")) continue;
    const int filter = filters[i].IsName() ? qvFilterIdFromName(filters[i].Bytes()) : -1;
    if (filter < 0) {
      if (source) source->ReportError(place_.number, "", "", -4, "Error reading stream filters");
      return {};
    }
    if (MakesPictures(filter)) {
      // The filters in front have been undone by now: [/ASCII85Decode /DCTDecode] hands back the
      // bytes of the JPEG picture and names DCT.
      if (!picture_filter) return {};
      *picture_filter = filter;
      return data;
    }
    if (data->empty()) continue;  // some writers name a filter for nothing
    qvPDFDecodeParams detail;
    if (i < parameters.GetCount()) detail.ReadValue(parameters[i], source);
    const FilterParameters values = detail.GetParameters(static_cast<FilterId>(filter));
    data = qvFilterDecodeChain(*data, static_cast<std::uint32_t>(filter), {&values, 1}, limits);
    if (!data) return {};
  }
  return data;
}

// ---- Writing -----------------------------------------------------------------------

bool qvPDFStreamBody::Describe(StreamWrapper& stream) const {
  // For a text that is only compared, the keys are written but no bytes. Data in memory leaves its
  // digest in the mark; data in a file leaves its place, so that it need not be read yet.
  const std::int64_t length = IsInFile() ? Measure() : std::ssize(data_);
  if (length < 0) return false;
  stream.WriteKey("Filter", filter_, source_.get());
  stream.WriteKey("DecodeParms", parameters_, source_.get());
  stream.WriteKey("Length", qvVariant::Integer(length));
  *stream.GetStreamMark() = {IsInFile() ? std::nullopt : MakeDigest(), source_.get(),
                             place_.number};
  return true;
}

bool qvPDFStreamBody::Write(StreamWrapper& stream, std::string_view type) const {
  // Comes first, since it can change the filter, the length and the digest that everything below
  // relies on.
  Compress();
  if (stream.GetStreamMark()) return Describe(stream);
  // Bytes that were decrypted may have another length than they have in their file.
  std::optional<Bytes> decrypted;
  const bool is_decrypted = IsInFile() && source_ && source_->GetCipherOf(place_.number);
  if (is_decrypted && !(decrypted = GetEncodedData())) return false;
  // Three cases meet here: data in memory, data decrypted into memory, and plain data in the file,
  // which alone is copied piece by piece.
  const bool is_copied = IsInFile() && !is_decrypted;
  const Bytes& held = decrypted ? *decrypted : data_;
  const std::int64_t length = is_copied ? Measure() : static_cast<std::int64_t>(held.size());
  if (length < 0) return false;

  std::unique_ptr<Encoder> encoder;
  IqvPDFCipher* const cipher = stream.GetTarget() ? stream.GetTarget()->GetCipher() : nullptr;
  if (cipher) {
    encoder = cipher->MakeEncoder(
        {.number = stream.GetObjectNumber(), .type = type, .crypt_filter = GetCryptFilter()});
  }
  // Copies, because the body itself must keep its Crypt entry: GetCryptFilter needs it whenever
  // the source is read again.
  qvVariant filter = filter_;
  qvVariant parameters = parameters_;
  if (!cipher && !GetCryptFilter().empty()) {  // there is none in a plain file
    DropFirst(filter);
    DropFirst(parameters);
  }
  stream.WriteKey("Filter", filter, source_.get());
  stream.WriteKey("DecodeParms", parameters, source_.get());
  const auto written = static_cast<std::uint64_t>(length);
  // Length stands before the data, so the cipher has to tell in advance how many bytes it will
  // make of them.
  stream.WriteKey("Length", qvVariant::Integer(static_cast<std::int64_t>(
                                encoder ? cipher->EncryptedLength(written) : written)));
  stream.WriteString(">>\nstream\n");

  qvIOBasic& out = stream.GetStream();
  struct Sink final : ByteSink {
    explicit Sink(qvIOBasic& stream) : out(stream) {}
    bool Write(ByteView data) override {
      out.Write(data.data(), data.size());
      return !out.Failed();
    }
    qvIOBasic& out;
  } sink(out);
  // One way out for held bytes and for pieces from the file, encrypted or not.
  const auto write = [&](ByteView part) {
    if (encoder)
      encoder->Encode(part, sink);
    else
      sink.Write(part);
  };
  if (!is_copied)
    write(held);
  else if (!ReadFile(write))
    return false;
  // Only after the last piece, because the encoder may still have an unfinished block to write.
  if (encoder) encoder->Finish(sink);
  stream.WriteString("\nendstream");
  return !stream.Failed();
}
