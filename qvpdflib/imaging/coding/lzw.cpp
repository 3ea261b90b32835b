#include "imaging/coding/lzw.h"

#include <array>
#include <cstring>

#include "imaging/coding/bits.h"

namespace {

constexpr int widest_code = 12;
constexpr std::uint32_t table_size = 1 << widest_code;

// Strings are copied in steps of this size and may write that much too far.
constexpr std::size_t step = 16;
inline void CopyStep(std::uint8_t* to, const std::uint8_t* from) {
  std::array<std::uint8_t, step> bytes;  // the two may overlap behind the string's end
  std::memcpy(bytes.data(), from, step);
  std::memcpy(to, bytes.data(), step);
}

// A string of the table is where it was written first: the string before it and one byte more
// stand there in a row. Counted from the last clearing of the table, positions stay small.
struct LzwString {
  std::uint32_t begin;
  std::uint32_t length;
};
using LzwStrings = std::array<LzwString, table_size>;

// What the codes between two clear codes stand for.
class CodeTable {
 public:
  CodeTable(int code_size, std::uint32_t early, LzwStrings& strings)
      : strings_(&strings),
        clear_(1u << code_size),
        early_(early),
        width_(code_size + 1),
        next_(clear_ + 1) {}

  int Width() const { return width_; }
  bool IsFull() const { return next_ == table_size; }

  // Writes the code's string behind the `size` bytes that came since the clearing, and answers its
  // length; 0 for a code that stands for nothing.
  template <bool writing>
  [[gnu::always_inline]] std::uint32_t Expand(std::uint32_t code, std::uint8_t* base,
                                              std::uint64_t size) {
    LzwStrings& strings = *strings_;
    LzwString string = {static_cast<std::uint32_t>(size), 1};
    if (code < clear_) {
      if constexpr (writing) base[size] = static_cast<std::uint8_t>(code);
    } else if (code < next_) {
      string.length = strings[code].length;
      if constexpr (writing) {
        const std::uint8_t* from = base + strings[code].begin;
        for (std::uint32_t i = 0; i < string.length; i += step)
          CopyStep(base + size + i, from + i);
      }
    } else if (code == next_ && last_.length != 0) {
      // The entry that this very code completes: the last string and its first byte once more.
      string.length = last_.length + 1;
      if constexpr (writing) {
        std::memcpy(base + size, base + last_.begin, last_.length);
        base[size + last_.length] = base[size];
      }
    } else {
      return 0;
    }

    if (next_ < table_size) {
      strings[next_] = {last_.begin, last_.length + 1};
      ++next_;
      if (next_ + early_ >= 1u << width_ && width_ < widest_code) ++width_;
    }
    last_ = string;
    return string.length;
  }

 private:
  LzwStrings* strings_;
  std::uint32_t clear_;
  std::uint32_t early_;
  int width_;
  std::uint32_t next_;       // the entry that the coming code completes
  LzwString last_ = {0, 0};  // what the last code stood for
};

// Goes through the codes twice: the first time it only counts the bytes, which is quick, and
// memory is taken once, in the right size.
template <BitOrder order>
class Decoder {
 public:
  Decoder(std::span<const std::uint8_t> data, const LzwParameters& parameters)
      : data_(data),
        bits_(data),
        code_size_(parameters.code_size),
        clear_(1u << parameters.code_size),
        early_(parameters.EarlyChange != 0 ? 1 : 0),
        begins_clear_(parameters.begins_clear),
        enough_(parameters.enough) {}

  std::optional<std::vector<std::uint8_t>> Decode(const Limits& limits) {
    const std::uint64_t allowed = limits.Get().single;
    if (!Run<false>(nullptr, allowed) || !limits.Allows(size_ + step)) return std::nullopt;
    std::vector<std::uint8_t> bytes(size_ + step);
    Run<true>(bytes.data(), allowed);
    bytes.resize(size_);
    return bytes;
  }

 private:
  std::uint32_t Read(int width) {
    bits_.Fill();
    const std::uint32_t code = bits_.Peek(width);
    bits_.Skip(width);
    return code;
  }
  // False when the data doesn't begin as it must, or gives more than is allowed.
  template <bool writing>
  bool Run(std::uint8_t* out, std::uint64_t allowed) {
    bits_ = BasicBitReader<order>(data_);
    size_ = 0;
    if (begins_clear_ && Read(code_size_ + 1) != clear_) return false;
    while (RunUntilClear<writing>(out)) {
      if (size_ > allowed) return false;
    }
    return size_ <= allowed;
  }
  template <bool writing>
  bool RunUntilClear(std::uint8_t* out);

  std::span<const std::uint8_t> data_;
  BasicBitReader<order> bits_;
  int code_size_;
  std::uint32_t clear_;
  std::uint32_t early_;
  bool begins_clear_;
  std::uint64_t enough_;
  std::uint64_t size_ = 0;  // bytes so far
  LzwStrings strings_;
};

// True when a clear code ended it and more follows.
template <BitOrder order>
template <bool writing>
bool Decoder<order>::RunUntilClear(std::uint8_t* out) {
  std::uint8_t* const base = writing ? out + size_ : nullptr;
  std::uint64_t size = 0;
  const std::uint64_t enough = enough_ - size_;
  CodeTable table(code_size_, early_, strings_);
  bool more = false;
  while (size < enough) {
    const std::uint32_t code = Read(table.Width());
    if (bits_.IsPastEnd() || code == clear_ + 1) break;
    if (code == clear_) {
      more = true;
      break;
    }
    const std::uint32_t length = table.Expand<writing>(code, base, size);
    if (length == 0) break;  // damaged
    size += length;
  }
  size_ += size;
  return more && size_ < enough_;
}

template <BitOrder order>
class Encoder {
 public:
  explicit Encoder(const LzwParameters& parameters)
      : code_size_(parameters.code_size),
        clear_(1u << parameters.code_size),
        late_(parameters.EarlyChange != 0 ? 0 : 1) {}

  std::vector<std::uint8_t> Encode(std::span<const std::uint8_t> data) {
    StartTable();
    if (!data.empty()) {
      std::uint32_t string = data[0];
      for (const std::uint8_t byte : data.subspan(1)) {
        std::uint32_t& slot = Find(string << 8 | byte);
        if (slot != empty) {
          string = slot & (table_size - 1);
          continue;
        }
        bits_.Put(string, width_);
        if (next_ < table_size) slot = (string << 8 | byte) << widest_code | next_;
        if (!CountEntry()) StartTable();
        string = byte;
      }
      bits_.Put(string, width_);
      CountEntry();  // the reader does
    }
    bits_.Put(clear_ + 1, width_);
    bits_.PadToByte();
    return std::move(bits_.Bytes());
  }

 private:
  static constexpr std::uint32_t empty = ~std::uint32_t{0};
  static constexpr std::uint32_t slot_count = 4 * table_size;

  void StartTable() {
    bits_.Put(clear_, width_ == 0 ? code_size_ + 1 : width_);
    slots_.fill(empty);
    width_ = code_size_ + 1;
    next_ = clear_ + 2;
  }
  // The slot of a string and its following byte, or the empty one where it belongs.
  std::uint32_t& Find(std::uint32_t key) {
    std::uint32_t at = key * 0x9E3779B1u >> 18;
    while (slots_[at] != empty && slots_[at] >> widest_code != key)
      at = (at + 1) % slot_count;
    return slots_[at];
  }
  // False when the table is full.
  bool CountEntry() {
    ++next_;
    if (next_ <= (1u << width_) - 1 + late_) return true;
    if (width_ == widest_code) return false;
    ++width_;
    return true;
  }

  BasicBitWriter<order> bits_;
  int code_size_;
  std::uint32_t clear_;
  std::uint32_t late_;
  int width_ = 0;
  std::uint32_t next_ = 0;
  std::array<std::uint32_t, slot_count> slots_;
};

}  // namespace

std::optional<std::vector<std::uint8_t>> qvLZWDecode(std::span<const std::uint8_t> data,
                                                     const LzwParameters& parameters,
                                                     const Limits& limits) {
  if (parameters.code_size < 1 || parameters.code_size > 8) return std::nullopt;
  if (parameters.lsb_first) {
    return Decoder<BitOrder::LeastSignificantFirst>(data, parameters).Decode(limits);
  }
  return Decoder<BitOrder::MostSignificantFirst>(data, parameters).Decode(limits);
}

std::vector<std::uint8_t> qvLZWEncode(std::span<const std::uint8_t> data,
                                      const LzwParameters& parameters) {
  if (parameters.lsb_first) {
    return Encoder<BitOrder::LeastSignificantFirst>(parameters).Encode(data);
  }
  return Encoder<BitOrder::MostSignificantFirst>(parameters).Encode(data);
}

// ---- Decoding in pieces --------------------------------------------------------

struct LzwPieceDecoder::State {
  static constexpr int code_size = 8;
  static constexpr std::uint32_t clear = 1 << code_size;

  explicit State(bool early_change) : early(early_change), table(code_size, early, strings) {}

  std::uint32_t early;
  LzwStrings strings;
  CodeTable table;
  std::vector<std::uint8_t> history;  // where the strings of the table stand
  std::size_t size = 0;
  std::uint32_t bits = 0;
  int bit_count = 0;
};

LzwPieceDecoder::LzwPieceDecoder(bool early_change)
    : state_(std::make_unique<State>(early_change)) {}

LzwPieceDecoder::~LzwPieceDecoder() = default;

std::size_t LzwPieceDecoder::Decode(std::span<const std::uint8_t> data,
                                    std::vector<std::uint8_t>& out, std::size_t room) {
  State& state = *state_;
  const std::size_t before = out.size();
  std::size_t used = 0;
  while (used < data.size() && !ended_ && out.size() - before < room) {
    state.bits = state.bits << 8 | data[used++];
    state.bit_count += 8;
    const int width = state.table.Width();
    if (state.bit_count < width) continue;
    state.bit_count -= width;
    const std::uint32_t code = state.bits >> state.bit_count & ((1u << width) - 1);
    if (code == State::clear) {
      state.table = CodeTable(State::code_size, state.early, state.strings);
      state.size = 0;
    } else if (code == State::clear + 1) {
      ended_ = complete_ = true;
    } else {
      const std::size_t needed = state.size + table_size + step;
      if (state.history.size() < needed) state.history.resize(2 * needed);
      const bool is_remembered = !state.table.IsFull();
      const std::uint8_t* string = state.history.data() + state.size;
      const std::uint32_t length = state.table.Expand<true>(code, state.history.data(), state.size);
      out.insert(out.end(), string, string + length);
      if (is_remembered) state.size += length;
      ended_ = length == 0;
    }
  }
  return used;
}
