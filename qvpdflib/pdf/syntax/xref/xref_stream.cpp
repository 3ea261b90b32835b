/*
 * Turns cross-reference entries into rows of big-endian fields and back. Writing goes over the
 * rows twice, first to find the widths and then to pack them. Reading takes the object at the
 * source's position, makes its dictionary the trailer and walks the ranges of Index, while one
 * view of the data shrinks row by row. Entries go in through AddRead, so the newest section has to
 * be read first. A bad row ends the reading, but the entries before it stay in the table.
 */
#include "pdf/syntax/xref/xref_stream.h"

#include <bit>

#include "pdf/syntax/reading/source.h"

using Type = XREF_ELEMENT::Type;

// ---- Writing -----------------------------------------------------------------------

static void AppendBigEndian(Bytes& out, std::uint64_t value, int width) {
  // With width 2, 300 becomes the bytes 1 and 44; with width 0 nothing is written.
  for (int shift = 8 * (width - 1); shift >= 0; shift -= 8)
    out.push_back(static_cast<std::uint8_t>(value >> shift));
}

Bytes qvEncodeXrefRows(std::span<const XREF_ELEMENT> rows, CVariantArray& widths) {
  std::uint64_t offsets = 0;
  std::uint64_t indices = 0;
  for (const XREF_ELEMENT& row : rows) {
    // The values joined by OR have the same highest bit as the largest one, so one width fits all
    // rows. If that is 300, it takes 9 bits and (9 + 7) / 8 = 2 bytes.
    offsets |= static_cast<std::uint64_t>(row.offset);
    indices |= row.index;
  }
  const int offset_width = (std::bit_width(offsets) + 7) / 8;
  const int index_width = (std::bit_width(indices) + 7) / 8;
  widths.RemoveAll();
  for (const int width : {1, offset_width, index_width})
    widths.Add(qvVariant::Integer(width));

  Bytes data;
  data.reserve(rows.size() * static_cast<std::size_t>(1 + offset_width + index_width));
  for (const XREF_ELEMENT& row : rows) {
    data.push_back(static_cast<std::uint8_t>(row.type));
    AppendBigEndian(data, static_cast<std::uint64_t>(row.offset), offset_width);
    AppendBigEndian(data, row.index, index_width);
  }
  return data;
}

// ---- Reading -----------------------------------------------------------------------

namespace {

struct Widths {
  int fields[3];
  std::size_t Row() const {
    return static_cast<std::size_t>(fields[0]) + static_cast<std::size_t>(fields[1]) +
           static_cast<std::size_t>(fields[2]);
  }
};

bool ReadWidths(const qvVariant& value, Widths& widths) {
  const CVariantArray* array = value.GetArray();
  if (!array || array->GetCount() < 3) return false;
  for (std::size_t i = 0; i < 3; ++i) {
    widths.fields[i] = (*array)[i].ToInteger(-1);
    if (widths.fields[i] < 0 || widths.fields[i] > 8) return false;
  }
  // Rows of no bytes would never use up the data, and a huge count would then run on to the
  // highest number.
  return widths.Row() > 0;
}

// Also moves the view past the field. It doesn't check the length: the caller makes sure that a
// whole row is left.
std::uint64_t TakeBigEndian(ByteView& data, int width) {
  std::uint64_t value = 0;
  for (int i = 0; i < width; ++i)
    value = value << 8 | data[static_cast<std::size_t>(i)];
  data = data.subspan(static_cast<std::size_t>(width));
  return value;
}

// One row, or nothing when it can't be true.
std::optional<XREF_ELEMENT> TakeRow(ByteView& data, const Widths& widths,
                                    std::int64_t file_length) {
  // A type field of width 0 means that each row is of type 1, InFile.
  const std::uint64_t type = widths.fields[0] ? TakeBigEndian(data, widths.fields[0]) : 1;
  const std::uint64_t offset = TakeBigEndian(data, widths.fields[1]);
  const std::uint64_t index = TakeBigEndian(data, widths.fields[2]);
  if (type > 2) return {};
  if (type == 1 && offset > static_cast<std::uint64_t>(file_length)) return {};
  if (type == 2 && offset > XrefManager::highest_number) return {};
  return XREF_ELEMENT{static_cast<std::int64_t>(type == 0 ? 0 : offset),
                      static_cast<std::uint32_t>(index), static_cast<Type>(type)};
}

}  // namespace

bool qvLoadXrefStream(qvPDFSource& source, qvDictionary& trailer) {
  const std::int64_t file_length = source.GetMainStream().GetStream().GetLength();
  qvPDFContent content;
  if (source.ReadHere(content) == 0 || !content.body) return false;
  trailer = std::move(*content.value.GetDictionary());
  const std::optional<Bytes> data = content.body->GetObjectData();
  Widths widths{};
  if (!trailer["Type"].IsName("XRef") || !data || !ReadWidths(trailer["W"], widths)) return false;

  CVariantArray index;
  if (const CVariantArray* array = trailer["Index"].GetArray())
    index = *array;
  else
    index = {qvVariant::Integer(0), trailer["Size"]};
  // Index holds pairs of first number and count: 0 3 10 2 stands for the objects 0, 1, 2, 10 and
  // 11.
  if (index.GetCount() % 2 != 0) return false;

  ByteView rows(*data);
  for (std::size_t pair = 0; pair < index.GetCount(); pair += 2) {
    const std::int64_t first = index[pair].ToInteger64(-1);
    const std::int64_t count = index[pair + 1].ToInteger64(-1);
    // With neither negative, number - first can't overflow in the loop below, where first + count
    // could.
    if (first < 0 || count < 0) return false;
    // Numbers beyond the limit lead nowhere, rows beyond the data are not there.
    for (std::int64_t number = first; number - first < count; ++number) {
      if (rows.size() < widths.Row() || number > XrefManager::highest_number) break;
      const std::optional<XREF_ELEMENT> row = TakeRow(rows, widths, file_length);
      if (!row) return false;
      source.GetXref().AddRead(static_cast<std::uint32_t>(number), row->offset, row->type,
                               row->index);
    }
  }
  return true;
}
