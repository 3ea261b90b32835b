/*
 * Reads and writes the headers in front of segment data, and the fields that open a region's data.
 * The width of some fields depends on others read before: the segment's own number sets the size
 * of its references, and a flag sets that of the page number. Fields must therefore be handled
 * strictly in order. Reader and writer share the constants and RefBits, so a change to one side
 * has to be matched on the other.
 */
#include "imaging/jbig2/segment.h"

namespace {

constexpr int kLongCount = 7;  // in the short count's place: a longer one follows
constexpr int kMostShortRefs = 4;
constexpr int kWidePage = 0x40;  // the page number has four bytes

// Segments refer to earlier ones, so their own number says how wide those numbers may be.
int RefBits(std::uint32_t number) {
  // Segment 256 can refer to 255 at most, which still fits a byte; segment 257 may need two.
  return number <= 256 ? 8 : number <= 65536 ? 16 : 32;
}

}  // namespace

std::optional<vgl_jbig2_segment> img_jbig2_read_segment_header(Jbig2Bits& bits) {
  vgl_jbig2_segment segment;
  segment.number = bits.Read(32);
  const int flags = bits.ReadByte();
  segment.type = static_cast<Jbig2SegmentType>(flags & 0x3F);
  std::uint32_t ref_count = bits.Read(3);
  if (ref_count == kLongCount) {
    // The three bits just read and these 29 make up four bytes.
    ref_count = bits.Read(29);
    // One bit for each reference and one for the segment itself, rounded up to bytes: 7 references
    // take 1 byte, 8 take 2. They are stepped over, not kept.
    bits.Take((std::size_t{ref_count} + 8) / 8);  // which of them are still needed later
  } else {
    // Counts of 5 and 6 have no meaning in the short form.
    if (ref_count > kMostShortRefs) return std::nullopt;
    bits.Read(5);
  }
  // The count may claim hundreds of millions of references, so the loop also ends when the data
  // do.
  while (segment.refs.size() < ref_count && !bits.Failed()) {
    segment.refs.push_back(bits.Read(RefBits(segment.number)));
  }
  segment.page = bits.Read(flags & kWidePage ? 32 : 8);
  segment.data_length = bits.Read(32);
  if (bits.Failed()) return std::nullopt;
  return segment;
}

void img_jbig2_write_segment(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data,
                             std::vector<std::uint8_t>& output) {
  // The length written is that of `data`; the segment's own data_length is not looked at.
  BitWriter bits;
  const auto ref_count = static_cast<std::uint32_t>(segment.refs.size());
  const bool wide_page = segment.page > 255;
  bits.Put(segment.number, 32);
  bits.Put(static_cast<std::uint32_t>(segment.type) | (wide_page ? kWidePage : 0), 8);
  if (ref_count <= kMostShortRefs) {
    // The count sits in the top three bits, so 3 references give 0x60. The five bits below, left
    // zero, are the flags that the reader skips.
    bits.Put(ref_count << 5, 8);
  } else {
    bits.Put(kLongCount, 3);
    bits.Put(ref_count, 29);
    for (std::uint32_t i = 0; i < (ref_count + 8) / 8; ++i)
      bits.Put(0, 8);
  }
  for (const std::uint32_t ref : segment.refs)
    bits.Put(ref, RefBits(segment.number));
  bits.Put(segment.page, wide_page ? 32 : 8);
  bits.Put(static_cast<std::uint32_t>(data.size()), 32);
  output.insert(output.end(), bits.Bytes().begin(), bits.Bytes().end());
  output.insert(output.end(), data.begin(), data.end());
}

Jbig2RegionInformation img_jbig2_read_region_information(Jbig2Bits& bits) {
  Jbig2RegionInformation information;
  information.width = bits.Read(32);
  information.height = bits.Read(32);
  information.x = bits.Read(32);
  information.y = bits.Read(32);
  const int combine = bits.ReadByte() & 7;
  // An unknown operator marks the reader as failed but still returns a value, so the caller has to
  // check the bits before using the region.
  if (combine > static_cast<int>(img_operator::REPLACE)) bits.Fail();
  information.combine = static_cast<img_operator>(combine);
  return information;
}

void img_jbig2_write_region_information(const Jbig2RegionInformation& information,
                                        BitWriter& bits) {
  bits.Put(information.width, 32);
  bits.Put(information.height, 32);
  bits.Put(information.x, 32);
  bits.Put(information.y, 32);
  bits.Put(static_cast<std::uint32_t>(information.combine), 8);
}
