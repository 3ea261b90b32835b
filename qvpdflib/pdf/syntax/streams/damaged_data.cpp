/*
 * Decodes Flate data step by step and drops the output, because only the decoder's final state
 * counts.
 */
#include "pdf/syntax/streams/damaged_data.h"

#include "core/filters/filters.h"
#include "core/filters/flate.h"
#include "pdf/syntax/streams/stream_body.h"

bool qvHoldsWrongBytes(const qvPDFStreamBody& body) {
  const CVariantArray* const filters = body.GetFilter().GetArray();
  const qvVariant& first = filters && !filters->IsEmpty() ? (*filters)[0] : body.GetFilter();
  if (!first.IsName() || qvFilterIdFromName(first.Bytes()) != int(FilterId::Flate)) return false;
  const std::optional<Bytes> data = body.GetEncodedData();
  if (!data) return false;
  FlateDecoder decoder;
  Bytes decoded;
  constexpr std::size_t step = 1 << 18;
  for (ByteView left = *data; !left.empty() && !decoder.Ended();) {
    decoded.clear();
    left = left.subspan(decoder.Decode(left, decoded, step));
  }
  // A decoder that ran out of input hasn't ended, so data that is cut short gives false; ended but
  // not complete means wrong bytes.
  return decoder.Ended() && !decoder.Complete();
}
