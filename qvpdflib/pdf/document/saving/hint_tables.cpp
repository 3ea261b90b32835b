/*
 * Packs the page, shared object and outline tables of a linearized file into one string of bits.
 * It first finds the least value and the bit width of a column, writes them into a header, and
 * then writes the columns one after the other. The writer appends straight to the bytes that are
 * returned, so after a flush their size tells where the next table begins.
 */
#include "pdf/document/saving/hint_tables.h"

#include <algorithm>
#include <bit>

namespace {

class BitWriter {
 public:
  explicit BitWriter(Bytes& bytes) : bytes_(bytes) {}

  // The lowest bits of the value, the highest of them first.
  void Write(int width, std::uint32_t value) {
    // Width 3 and value 5 (binary 101) give 0xA0 in a new byte. Width 0 writes nothing.
    while (width-- > 0) {
      if (free_ == 0) {
        bytes_.push_back(0);
        free_ = 8;
      }
      --free_;
      bytes_.back() |= static_cast<std::uint8_t>((value >> width & 1) << free_);
    }
  }
  // Every list begins with a new byte.
  void Flush() { free_ = 0; }

 private:
  Bytes& bytes_;
  int free_ = 0;  // bits of the last byte
};

// A list whose entries are written as what they exceed the least one by.
struct Differences {
  std::uint32_t least = 0;
  int width = 0;

  template <class List, class Get>
  Differences(const List& list, const Get& get) {
    // With an empty list there is no least element to read, so both fields stay 0.
    if (list.empty()) return;
    const auto [low, high] = std::minmax_element(
        list.begin(), list.end(), [&](const auto& a, const auto& b) { return get(a) < get(b); });
    least = get(*low);
    // For 5, 9 and 6 the least is 5 and the width is that of 4, thus 3 bits; the entries become 0,
    // 4 and 1. If all are equal, the width is 0 and the column takes no room.
    width = std::bit_width(get(*high) - least);
  }
};

}  // namespace

qvPDFHintTables::Packed qvPDFHintTables::Pack() const {
  const auto objects_of = [](const Page& page) { return page.objects; };
  const auto length_of = [](const Page& page) { return page.length; };
  const Differences objects(pages, objects_of);
  const Differences lengths(pages, length_of);
  std::size_t most_references = 0;
  std::uint32_t highest_reference = 0;
  for (const Page& page : pages) {
    most_references = std::max(most_references, page.shared.size());
    for (const std::uint32_t reference : page.shared)
      highest_reference = std::max(highest_reference, reference);
  }
  // These are written as they are, without a least value. At most 4 references need 3 bits; if no
  // page shares anything, 1 bit remains.
  const int count_width = std::max(1, static_cast<int>(std::bit_width(most_references)));
  const int reference_width = std::max(1, static_cast<int>(std::bit_width(highest_reference)));

  Packed packed;
  BitWriter out(packed.bytes);
  out.Write(32, objects.least);
  out.Write(32, first_page_position);
  out.Write(16, static_cast<std::uint32_t>(objects.width));
  out.Write(32, lengths.least);
  out.Write(16, static_cast<std::uint32_t>(lengths.width));
  // A page's contents count as long as the page, and begin where it begins.
  out.Write(32, 0);
  out.Write(16, 0);
  out.Write(32, lengths.least);
  out.Write(16, static_cast<std::uint32_t>(lengths.width));
  out.Write(16, static_cast<std::uint32_t>(count_width));
  out.Write(16, static_cast<std::uint32_t>(reference_width));
  // Where in the page a shared object is needed first: the fraction 0/1.
  out.Write(16, 1);
  out.Write(16, 1);

  const auto write_list = [&](int width, const auto& get) {
    for (const Page& page : pages)
      out.Write(width, get(page));
    out.Flush();
  };
  // There is no padding between the pages, so a reader needs the counts written before to tell
  // whose reference is whose.
  const auto write_references = [&](int width, const auto& get) {
    for (const Page& page : pages) {
      for (const std::uint32_t reference : page.shared)
        out.Write(width, get(reference));
    }
    out.Flush();
  };
  const auto length_difference = [&](const Page& page) { return page.length - lengths.least; };
  write_list(objects.width, [&](const Page& page) { return page.objects - objects.least; });
  write_list(lengths.width, length_difference);
  write_list(count_width,
             [](const Page& page) { return static_cast<std::uint32_t>(page.shared.size()); });
  write_references(reference_width, [](std::uint32_t reference) { return reference; });
  // The numerators of the fraction in the header, one zero bit for each reference.
  write_references(1, [](std::uint32_t) { return 0; });
  write_list(lengths.width, length_difference);

  packed.shared = static_cast<std::uint32_t>(packed.bytes.size());
  const Differences groups(shared, [](std::uint32_t length) { return length; });
  out.Write(32, first_shared_number);
  out.Write(32, first_shared_position);
  out.Write(32, shared_on_first_page);
  out.Write(32, static_cast<std::uint32_t>(shared.size()));
  out.Write(16, 0);  // each group is one object
  out.Write(32, groups.least);
  out.Write(16, static_cast<std::uint32_t>(groups.width));
  for (const std::uint32_t length : shared)
    out.Write(groups.width, length - groups.least);
  out.Flush();
  for (std::size_t i = 0; i < shared.size(); ++i)
    out.Write(1, 0);  // without a signature
  if (outlines.objects == 0) return packed;
  // The bits above may end in the middle of a byte, and the offset must name a whole one.
  out.Flush();
  packed.outlines = static_cast<std::uint32_t>(packed.bytes.size());
  for (const std::uint32_t value :
       {outlines.first_number, outlines.position, outlines.objects, outlines.length})
    out.Write(32, value);
  return packed;
}
