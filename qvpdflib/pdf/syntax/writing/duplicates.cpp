/*
 * Looks an object up by its text first, and by the digest of its bytes only when streams share
 * that text. The first stream from a file just leaves its place; when a second comes, the number
 * of the first moves to by_bytes_, and both are told apart there.
 */
#include "pdf/syntax/writing/duplicates.h"

#include <algorithm>
#include <cstring>

#include "pdf/syntax/reading/source.h"

bool qvPDFDuplicates::CanServeMany(std::string_view type) {
  constexpr std::string_view types[] = {"",      "Font",    "FontDescriptor", "Encoding",
                                        "CMap",  "XObject", "Pattern",        "ExtGState",
                                        "Group", "Metadata"};
  return std::ranges::find(types, type) != std::end(types);
}

qvPDFDuplicates::Key qvPDFDuplicates::MakeKey(ByteView text, ByteView more) {
  qvSHA256Context context;
  context.Update(text);
  context.Update(more);
  Key key;
  // Half of the digest, 16 of 32 bytes, serves as the key.
  std::memcpy(key.data(), context.Final().data(), sizeof key);
  return key;
}

std::uint32_t& qvPDFDuplicates::NumberOf(ByteView text, const qvPDFStreamMark& stream) {
  const auto [place, is_new] = by_text_.try_emplace(MakeKey(text));
  First& first = place->second;
  if (!stream.digest && !stream.source) return first.number;
  if (is_new && !stream.digest) {
    first = {0, stream.number, stream.source};
    return first.number;
  }
  // The exchange clears the place, so the first stream is read for this just once.
  if (qvPDFSource* const source = std::exchange(first.unread_source, nullptr))
    NumberWithBytes(text, {{}, source, first.unread_number}) = first.number;
  return NumberWithBytes(text, stream);
}

std::uint32_t& qvPDFDuplicates::NumberWithBytes(ByteView text, const qvPDFStreamMark& stream) {
  std::optional<qvSHA256Context::Digest> digest = stream.digest;
  qvPDFContent content;
  if (!digest && stream.source->ReadContent(stream.number, content) && content.body)
    digest = content.body->MakeDigest();
  // Set back to 0 at each use, so that an unreadable stream never gets the number of another.
  return digest ? by_bytes_[MakeKey(text, *digest)] : unreadable_ = 0;
}
