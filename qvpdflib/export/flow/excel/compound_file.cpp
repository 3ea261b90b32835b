#include "export/flow/excel/compound_file.h"

#include <algorithm>

#include "imaging/coding/little_endian.h"

namespace {

constexpr std::size_t sector_size = 512;
constexpr std::size_t small_sector_size = 64;
constexpr std::size_t least_large_stream = 4096;
constexpr std::size_t links_in_sector = sector_size / 4;
constexpr std::size_t table_sectors_in_header = 109;

enum Link : std::uint32_t {
  ListOfTableSectors = 0xFFFFFFFC,
  TableSector = 0xFFFFFFFD,
  EndOfChain = 0xFFFFFFFE,
  Nothing = 0xFFFFFFFF,
};

std::size_t CountUnits(std::size_t size, std::size_t unit) {
  return (size + unit - 1) / unit;
}

// Says for each sector which one comes next.
class SectorTable {
 public:
  // Answers the first of so many sectors in a row.
  std::uint32_t AddChain(std::size_t count) {
    if (count == 0) return EndOfChain;
    const std::uint32_t first = Count();
    while (--count > 0)
      links_.Long(Count() + 1);
    links_.Long(EndOfChain);
    return first;
  }
  void Mark(std::size_t count, Link link) {
    for (; count > 0; --count)
      links_.Long(link);
  }
  std::uint32_t Count() const { return static_cast<std::uint32_t>(links_.bytes.size() / 4); }
  std::string_view Finish() {
    Mark(CountUnits(Count(), links_in_sector) * links_in_sector - Count(), Nothing);
    return links_.bytes;
  }

 private:
  qvLittleEndian links_;
};

class CompoundWriter {
 public:
  explicit CompoundWriter(std::vector<qvCompoundEntry> entries) : entries_(std::move(entries)) {
    std::ranges::sort(entries_, StandsBefore);
    PlaceStreams();
    MakeDirectory();
    PlaceTable();
  }

  bool Write(const std::function<bool(std::string_view)>& write) {
    const auto write_sectors = [&](std::string_view bytes) {
      return write(bytes) && write(std::string(-bytes.size() % sector_size, '\0'));
    };
    return write(MakeHeader()) && std::ranges::all_of(chains_, write_sectors) &&
           write(table_.Finish()) && write(MakeListOfTableSectors());
  }

 private:
  // Readers search the directory as a tree in this order.
  static bool StandsBefore(const qvCompoundEntry& a, const qvCompoundEntry& b) {
    if (a.name.size() != b.name.size()) return a.name.size() < b.name.size();
    const auto capital = [](char16_t c) { return c >= u'a' && c <= u'z' ? c - 32 : c; };
    return std::ranges::lexicographical_compare(a.name, b.name, {}, capital, capital);
  }

  std::uint32_t AddChain(std::string_view bytes) {
    chains_.push_back(bytes);
    return table_.AddChain(CountUnits(bytes.size(), sector_size));
  }

  void PlaceStreams() {
    for (const auto& [name, kind, data] : entries_) {
      if (kind == qvCompoundEntry::Kind::Storage) {
        starts_.push_back(0);
      } else if (data.size() >= least_large_stream) {
        starts_.push_back(AddChain(data));
      } else {
        starts_.push_back(small_table_.AddChain(CountUnits(data.size(), small_sector_size)));
        small_streams_.append(data).append(-data.size() % small_sector_size, '\0');
      }
    }
    small_streams_start_ = AddChain(small_streams_);
    small_table_start_ = AddChain(small_table_.Finish());
  }

  // ---- The directory: the root is entry 0, the others follow ----

  static constexpr int root = 5;

  static std::uint32_t MiddleOf(std::size_t first, std::size_t end) {
    return first == end ? Nothing : static_cast<std::uint32_t>((first + end) / 2 + 1);
  }

  void AddEntry(std::u16string_view name, int kind, const std::uint32_t (&links)[3],
                std::uint32_t start, std::size_t size) {
    constexpr std::size_t room_for_name = 64, flags_and_times = 20;
    constexpr int black = 1;
    // {BCC2E75E-F70E-4385-9992-056F2031DC81}, that of a workbook
    constexpr std::string_view class_of_root =
        "\x5E\xE7\xC2\xBC\x0E\xF7\x85\x43\x99\x92\x05\x6F\x20\x31\xDC\x81";
    directory_.Characters(name, true).Zeros(room_for_name - 2 * name.size());
    directory_.Word(name.empty() ? 0 : 2 * name.size() + 2).Byte(kind).Byte(kind ? black : 0);
    directory_.Long(links[0]).Long(links[1]).Long(links[2]);
    if (kind == root)
      directory_.bytes += class_of_root;
    else
      directory_.Zeros(class_of_root.size());
    directory_.Zeros(flags_and_times);
    directory_.Long(start).Long(size).Long(0);
  }

  void AddEntries(std::size_t first, std::size_t end) {
    if (first == end) return;
    const std::size_t middle = (first + end) / 2;
    const auto& [name, kind, data] = entries_[middle];
    AddEntries(first, middle);
    AddEntry(name, static_cast<int>(kind),
             {MiddleOf(first, middle), MiddleOf(middle + 1, end), Nothing}, starts_[middle],
             data.size());
    AddEntries(middle + 1, end);
  }

  void MakeDirectory() {
    AddEntry(u"Root Entry", root, {Nothing, Nothing, MiddleOf(0, entries_.size())},
             small_streams_start_, small_streams_.size());
    AddEntries(0, entries_.size());
    while (directory_.bytes.size() % sector_size != 0)
      AddEntry({}, 0, {Nothing, Nothing, Nothing}, 0, 0);
    directory_start_ = AddChain(directory_.bytes);
  }

  // ---- The table of sectors, which has to cover its own sectors too ----

  void PlaceTable() {
    table_start_ = table_.Count();
    while (table_count_ * links_in_sector < table_start_ + table_count_ + list_count_) {
      ++table_count_;
      list_count_ = CountUnits(table_count_ - std::min(table_count_, table_sectors_in_header),
                               links_in_sector - 1);
    }
    table_.Mark(table_count_, TableSector);
    table_.Mark(list_count_, ListOfTableSectors);
  }

  void ListTableSectors(qvLittleEndian& out, std::size_t first, std::size_t count) const {
    for (std::size_t index = first; index < first + count; ++index)
      out.Long(index < table_count_ ? table_start_ + index : std::size_t{Nothing});
  }

  std::size_t ListSector(std::size_t index) const {
    return index < list_count_ ? table_start_ + table_count_ + index : std::size_t{EndOfChain};
  }

  std::string MakeListOfTableSectors() const {
    qvLittleEndian out;
    for (std::size_t index = 0; index < list_count_; ++index) {
      ListTableSectors(out, table_sectors_in_header + index * (links_in_sector - 1),
                       links_in_sector - 1);
      out.Long(ListSector(index + 1));
    }
    return std::move(out.bytes);
  }

  std::string MakeHeader() const {
    qvLittleEndian out{"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"};
    constexpr int minor_version = 0x3E, major_version = 3, byte_order = 0xFFFE;
    out.Zeros(16).Word(minor_version).Word(major_version).Word(byte_order);
    out.Word(std::countr_zero(sector_size)).Word(std::countr_zero(small_sector_size)).Zeros(10);
    out.Long(table_count_).Long(directory_start_).Long(0).Long(least_large_stream);
    out.Long(small_table_start_).Long(small_table_.Count() / links_in_sector);
    out.Long(ListSector(0)).Long(list_count_);
    ListTableSectors(out, 0, table_sectors_in_header);
    return std::move(out.bytes);
  }

  std::vector<qvCompoundEntry> entries_;
  std::vector<std::uint32_t> starts_;     // of each entry
  std::vector<std::string_view> chains_;  // in the order of their sectors
  SectorTable table_;
  SectorTable small_table_;
  std::string small_streams_;
  qvLittleEndian directory_;
  std::uint32_t small_streams_start_ = 0;
  std::uint32_t small_table_start_ = 0;
  std::uint32_t directory_start_ = 0;
  std::size_t table_start_ = 0;
  std::size_t table_count_ = 0;
  std::size_t list_count_ = 0;  // sectors that name the table's, beyond those in the header
};

}  // namespace

bool qvWriteCompoundFile(std::vector<qvCompoundEntry> entries,
                         const std::function<bool(std::string_view)>& write) {
  constexpr std::size_t largest = 0x7F000000;
  std::size_t size = 0;
  for (const qvCompoundEntry& entry : entries)
    size += entry.data.size();
  return size <= largest && CompoundWriter(std::move(entries)).Write(write);
}
