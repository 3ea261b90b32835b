#include "pdf/document/conformance/archive_fonts.h"

#include <algorithm>

#include "fonts/codes/map_files.h"
#include "platform/text.h"

// ---- Character maps ----------------------------------------------------------------------

static std::string_view Between(std::string_view text, std::string_view start, char end) {
  const std::size_t place = text.find(start);
  if (place == text.npos) return {};
  text.remove_prefix(place + start.size());
  return text.substr(0, text.find(end));
}

std::optional<qvEmbeddedMap> qvEmbedMap(std::string_view name) {
  const std::string text = qvReadMapFile(name);
  if (text.empty()) return std::nullopt;
  qvEmbeddedMap map;
  map.text = Bytes(text.begin(), text.end());
  const auto text_of = [&](std::string_view key) {
    return qvVariant::ByteString(Between(text, "/" + std::string(key) + " (", ')'));
  };
  const auto number_of = [&](std::string_view key) {
    return qvVariant::Integer(ReadInteger(Between(text, "/" + std::string(key) + " ", ' ')));
  };
  map.keys = {{"Type", qvVariant::Name("CMap")},
              {"CMapName", qvVariant::Name(name)},
              {"WMode", number_of("WMode")},
              {"CIDSystemInfo", qvVariant::Dictionary({{"Registry", text_of("Registry")},
                                                       {"Ordering", text_of("Ordering")},
                                                       {"Supplement", number_of("Supplement")}})}};
  if (const std::size_t end = text.find(" usecmap"); end != text.npos) {
    const std::size_t start = text.rfind('/', end);
    if (start != text.npos) map.base = text.substr(start + 1, end - start - 1);
  }
  return map;
}

// ---- Tables of codes ---------------------------------------------------------------------

namespace {

// Numbers of a font file, the highest byte first. What lies outside is 0.
class FontFile {
 public:
  explicit FontFile(Bytes& bytes) : bytes_(bytes) {}

  std::uint32_t Get(std::size_t at, int size) const {
    std::uint32_t number = 0;
    for (int i = 0; i < size; ++i)
      number = number << 8 | (at + i < bytes_.size() ? bytes_[at + i] : 0);
    return number;
  }
  void Set(std::size_t at, int size, std::uint32_t number) {
    for (int i = size; i-- > 0; number >>= 8) {
      if (at + i < bytes_.size()) bytes_[at + i] = static_cast<std::uint8_t>(number);
    }
  }
  // The place of its record in the list of tables; 0 without one.
  std::size_t FindTable(std::string_view tag) const {
    constexpr std::size_t head = 12, record = 16;
    for (std::size_t i = 0, count = Get(4, 2); i < count; ++i) {
      const std::size_t at = head + i * record;
      if (at + record <= bytes_.size() && std::equal(tag.begin(), tag.end(), &bytes_[at]))
        return at;
    }
    return 0;
  }
  std::uint32_t Sum(std::size_t start, std::size_t length) const {
    std::uint32_t sum = 0;
    for (std::size_t at = start; at < std::min(start + length, bytes_.size()); at += 4)
      sum += Get(at, 4);
    return sum;
  }

 private:
  Bytes& bytes_;
};

}  // namespace

bool qvKeepOneCodeTable(Bytes& program) {
  constexpr std::size_t head = 4, record = 8;
  constexpr std::uint32_t symbols = 3 << 16, roman = 1 << 16;  // platform and encoding
  FontFile file(program);
  const std::size_t place = file.FindTable("cmap");
  const std::size_t table = file.Get(place + 8, 4);
  const std::uint32_t count = place ? file.Get(table + 2, 2) : 0;
  if (count < 2 || table + head + count * record > program.size()) return false;
  for (const std::uint32_t wanted : {symbols, roman}) {
    for (std::size_t i = 0; i < count; ++i) {
      const std::size_t at = table + head + i * record;
      if (file.Get(at, 4) != wanted) continue;
      file.Set(table + head + 4, 4, file.Get(at + 4, 4));
      file.Set(table + head, 4, wanted);
      file.Set(table + 2, 2, 1);
      file.Set(place + 4, 4, file.Sum(table, file.Get(place + 12, 4)));
      if (const std::size_t header = file.FindTable("head")) {
        constexpr std::uint32_t sum_of_file = 0xB1B0AFBA;
        const std::size_t adjustment = file.Get(header + 8, 4) + 8;
        file.Set(adjustment, 4, 0);
        file.Set(adjustment, 4, sum_of_file - file.Sum(0, program.size()));
      }
      return true;
    }
  }
  return false;
}
