#include "pdf/document/metadata/private_data.h"

#include "core/filters/filters.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"

// The bytes as they stand in the file. The cipher must not see the version, so they are read
// through a source without one.
static std::optional<Bytes> ReadRaw(qvPDFSource& source, std::uint32_t number) {
  const XREF_ELEMENT place = source.GetXref().Get(number);
  if (place.type != XrefManager::Type::InFile) return {};
  qvPDFSource plain(source.GetMainStream().ShareStream(), source.GetOwner());
  plain.GetXref().SetXRef(number, place.offset);
  qvPDFContent content;
  if (!plain.ReadContent(number, content) || !content.body) return {};
  return content.body->GetEncodedData();
}

std::optional<qvPDFPrivateData> qvReadPrivateData(qvPDFSource& source, std::uint32_t number) {
  constexpr std::size_t version_length = 2;
  std::optional<Bytes> raw = ReadRaw(source, number);
  if (!raw || raw->size() < version_length) return {};
  qvPDFPrivateData result;
  result.version = (*raw)[0] | (*raw)[1] << 8;
  // The first version of the data had no number in front; what looks like one belongs to it.
  if (result.version != 1) raw->erase(raw->begin(), raw->begin() + version_length);

  const Limits& limits = source.GetOwner().GetLimits();
  if (IqvPDFCipher* cipher = source.GetCipherOf(number)) {
    const auto generation = static_cast<std::uint16_t>(source.GetXref().Get(number).index);
    const auto decoder = cipher->MakeDecoder({.number = number, .generation = generation});
    if (decoder) raw = qvDecodeAll(*decoder, *raw, limits);
    if (!raw) return {};
  }
  std::optional<Bytes> data = qvFlateDecodeBuffer(*raw, limits);
  if (!data) return {};
  result.data = std::move(*data);
  return result;
}

bool qvWritePrivateData(const qvPDFPrivateData& data, qvPDFTarget& target, std::uint32_t number) {
  struct Sink final : ByteSink {
    bool Write(ByteView part) override {
      bytes.insert(bytes.end(), part.begin(), part.end());
      return true;
    }
    Bytes bytes;
  } sink;
  sink.bytes = {static_cast<std::uint8_t>(data.version),
                static_cast<std::uint8_t>(data.version >> 8)};
  const Bytes deflated = qvFlateEncodeBuffer(data.data);
  std::unique_ptr<Encoder> encoder;
  if (IqvPDFCipher* const cipher = target.GetCipher())
    encoder = cipher->MakeEncoder({.number = number});
  if (!encoder)
    sink.Write(deflated);
  else if (!encoder->Encode(deflated, sink) || !encoder->Finish(sink))
    return false;

  // For other readers, the version makes these bytes nothing that could be decrypted or inflated.
  StreamWrapper& stream = target.BeginObject(number);
  stream.WriteString("<<\n");
  if (encoder) stream.WriteString("/Filter /Crypt\n/DecodeParms <</Name /Identity>>\n");
  stream.WriteString("/Length " + std::to_string(sink.bytes.size()) + "\n>>\nstream\n");
  stream.GetStream().Write(sink.bytes.data(), sink.bytes.size());
  stream.WriteString("\nendstream");
  target.EndObject();
  return !target.Failed();
}
