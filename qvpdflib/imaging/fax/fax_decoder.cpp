#include <array>
#include <cstring>

#include "imaging/fax/fax.h"
#include "imaging/fax/fax_codes.h"
#include "imaging/fax/fax_row.h"
#include "platform/page_work.h"

namespace {

// ---- Look-up tables --------------------------------------------------------------

constexpr int run_bits = 13;  // the longest code of a run
constexpr int mode_bits = 7;  // and of a mode

struct RunEntry {
  std::uint16_t run = 0;
  std::uint8_t length = 0;  // bits of the code; 0 = there is none
  bool make_up = false;     // more codes of this run follow
};
using RunTable = std::array<RunEntry, 1 << run_bits>;

enum class Mode : std::uint8_t { None, Pass, Horizontal, Vertical };
struct ModeEntry {
  Mode mode = Mode::None;
  std::uint8_t length = 0;
  std::int8_t offset = 0;  // of a1 from b1
};
using ModeTable = std::array<ModeEntry, 1 << mode_bits>;

// Everything that begins with the code leads to the entry.
template <class Table, class Entry>
constexpr void Enter(Table& table, int table_bits, fax::Code code, Entry entry) {
  entry.length = code.length;
  const int free_bits = table_bits - code.length;
  for (int rest = 0; rest < 1 << free_bits; ++rest)
    table[code.bits << free_bits | rest] = entry;
}

constexpr RunTable MakeRunTable(const fax::TerminatingCodes& terminating,
                                const fax::MakeUpCodes& make_up) {
  RunTable table;
  std::uint16_t run = 0;
  for (const fax::Code code : terminating)
    Enter(table, run_bits, code, RunEntry{run++, 0, false});
  for (const fax::Code code : make_up) {
    Enter(table, run_bits, code, RunEntry{run, 0, true});
    run += 64;
  }
  for (const fax::Code code : fax::long_make_up) {
    Enter(table, run_bits, code, RunEntry{run, 0, true});
    run += 64;
  }
  return table;
}

constexpr ModeTable MakeModeTable() {
  ModeTable table;
  Enter(table, mode_bits, fax::pass_code, ModeEntry{Mode::Pass});
  Enter(table, mode_bits, fax::horizontal_code, ModeEntry{Mode::Horizontal});
  std::int8_t offset = -3;
  for (const fax::Code code : fax::vertical_codes) {
    Enter(table, mode_bits, code, ModeEntry{Mode::Vertical, 0, offset++});
  }
  return table;
}

constexpr RunTable white_runs = MakeRunTable(fax::white_terminating, fax::white_make_up);
constexpr RunTable black_runs = MakeRunTable(fax::black_terminating, fax::black_make_up);
constexpr ModeTable modes = MakeModeTable();

// ---- One row ---------------------------------------------------------------------

// -1 for a code that doesn't exist and for runs beyond the room that is left. One Fill before
// two runs is enough: a long run calls for more by itself.
inline int ReadRun(BitReader& bits, bool black, int room) {
  const RunTable& table = black ? black_runs : white_runs;
  int run = 0;
  for (;;) {
    const RunEntry entry = table[bits.Peek(run_bits)];
    if (entry.length == 0) return -1;
    bits.Skip(entry.length);
    run += entry.run;
    if (run > room) return -1;
    if (!entry.make_up) return run;
    bits.Fill();
  }
}

// Writes the changes of a row behind the mark before its first one. A run of no pixels takes
// back the change before it.
class RowChanges {
 public:
  explicit RowChanges(std::vector<int>& row) : first_(fax::FirstChange(row)), next_(first_) {}
  void Add(int position) {
    if (next_[-1] == position) {
      --next_;
    } else {
      *next_++ = position;
    }
  }
  // For positions that are known to lie behind the last one.
  void AddBehind(int position) { *next_++ = position; }
  bool IsBlack() const { return (next_ - first_) & 1; }
  void End(int columns) {
    for (int i = 0; i < fax::end_marks; ++i)
      next_[i] = columns;
  }
  // Of a damaged row: a black run that has no end goes.
  void EndDamaged(int columns) {
    if (IsBlack()) --next_;
    End(columns);
  }

 private:
  int* first_;
  int* next_;
};

inline bool AddRun(BitReader& bits, RowChanges& row, bool black, int& position, int columns) {
  const int run = ReadRun(bits, black, columns - position);
  if (run < 0) return false;
  position += run;
  row.Add(position);
  return true;
}

bool DecodeRuns(BitReader& bits, RowChanges& row, int columns) {
  for (int position = 0; position < columns;) {
    bits.Fill();
    if (!AddRun(bits, row, false, position, columns)) return false;
    if (position < columns && !AddRun(bits, row, true, position, columns)) return false;
  }
  return true;
}

// The names a0, a1, b1, b2 are those of the standard. b1 always points at a change to the
// colour that the current run does not have.
bool DecodeAgainst(const int* b1, BitReader& bits, RowChanges& row, int columns) {
  int a0 = -1;
  while (a0 < columns) {
    bits.Fill();
    // "As above" is one bit, and the most frequent code: copy as many changes as there are ones.
    if (const int same = bits.CountOnes(); same > 0) {
      int copied = 0;
      do {
        a0 = *b1++;
        row.AddBehind(a0);
        ++copied;
      } while (copied < same && a0 < columns);
      bits.Skip(copied);
      continue;
    }
    const ModeEntry entry = modes[bits.Peek(mode_bits)];
    bits.Skip(entry.length);
    if (entry.mode == Mode::Vertical) {
      const int a1 = *b1 + entry.offset;
      if (a1 < a0 || a1 < 0 || a1 > columns) return false;
      row.Add(a1);
      a0 = a1;
      // The next change of the other colour may stand left of b1 when a1 does.
      b1 += entry.offset < 0 ? -1 : 1;
    } else if (entry.mode == Mode::Horizontal) {
      if (a0 < 0) a0 = 0;
      const bool black = row.IsBlack();
      if (!AddRun(bits, row, black, a0, columns) || !AddRun(bits, row, !black, a0, columns)) {
        return false;
      }
    } else if (entry.mode == Mode::Pass) {
      a0 = b1[1];
    } else {
      return false;
    }
    b1 = fax::FindB1(b1, a0, columns);
  }
  return true;
}

// Draws the row 64 pixels at a time: a pixel is black when the number of changes up to it is odd.
void Draw(const int* change, int columns, std::uint64_t white, std::span<std::uint8_t> row) {
  std::uint64_t colour = white;  // what the last pixel was, 64 times
  std::size_t byte = 0;
  while (byte < row.size()) {
    const std::size_t plain =
        *change < columns ? static_cast<std::size_t>(*change) / 64 * 8 : row.size();
    if (plain > byte) {
      std::memset(row.data() + byte, static_cast<int>(colour & 0xFF), plain - byte);
      byte = plain;
      continue;
    }
    const std::int64_t end =
        std::min<std::int64_t>(columns, static_cast<std::int64_t>(byte + 8) * 8);
    std::uint64_t pixels = 0;
    while (*change < end)
      pixels ^= std::uint64_t{1} << 63 >> (*change++ & 63);
    for (int distance = 1; distance < 64; distance *= 2)
      pixels ^= pixels >> distance;
    pixels ^= colour;
    colour = -(pixels & 1);
    if constexpr (std::endian::native == std::endian::little) pixels = __builtin_bswap64(pixels);
    std::memcpy(row.data() + byte, &pixels, std::min<std::size_t>(8, row.size() - byte));
    byte += 8;
  }
  if (const int used = columns & 7; used != 0) {
    const int behind = 0xFF >> used;
    row.back() = static_cast<std::uint8_t>((row.back() & ~behind) | (white & behind));
  }
}

// ---- The rows of a picture -------------------------------------------------------

class FaxDecoder {
 public:
  FaxDecoder(std::span<const std::uint8_t> data, const FaxParameters& parameters,
             const Limits& limits)
      : parameters_(parameters),
        limits_(limits),
        reversed_(parameters.lsb_first ? ReverseBits(data) : std::vector<std::uint8_t>()),
        bits_(parameters.lsb_first ? reversed_ : data),
        stride_((static_cast<std::size_t>(parameters.Columns) + 7) / 8),
        white_(parameters.BlackIs1 ? 0x00 : 0xFF) {}

  std::optional<FaxRows> Decode();

 private:
  bool Prepare();
  bool DecodeRows();
  bool IsComplete() const {
    return parameters_.Rows > 0 && result_.rows == parameters_.Rows &&
           !(parameters_.read_beyond_rows && parameters_.EndOfBlock);
  }
  bool DecodeRow();
  bool AddRow();
  bool FindEndOfLine();
  bool ReadEndOfLine();
  void ReadTag();
  void SkipEndOfBlock();

  const FaxParameters& parameters_;
  const Limits& limits_;
  std::vector<std::uint8_t> reversed_;
  BitReader bits_;
  std::size_t stride_;
  std::uint8_t white_;
  std::vector<int> row_, reference_;
  int rows_against_reference_ = 0;  // before the next one-dimensional row, when K > 0
  FaxRows result_;
};

bool FaxDecoder::Prepare() {
  if (parameters_.Columns <= 0 || parameters_.Rows < 0) return false;
  const std::uint64_t size = std::uint64_t{stride_} * static_cast<std::uint64_t>(parameters_.Rows);
  // Each change costs a bit at least, so short data never needs room for a wide row.
  const std::uint64_t changes =
      std::min<std::uint64_t>(static_cast<std::uint64_t>(parameters_.Columns), bits_.Size()) + 64 +
      1 + fax::end_marks;
  if (!limits_.Allows(size + stride_) || !limits_.Allows(changes * 2 * sizeof(int))) return false;
  result_.bits.reserve(size);
  row_.resize(changes, -1);
  reference_.resize(changes, -1);
  RowChanges(reference_).End(parameters_.Columns);
  return true;
}

std::optional<FaxRows> FaxDecoder::Decode() {
  if (!Prepare() || !DecodeRows()) return std::nullopt;
  result_.used = bits_.UsedBytes();
  if (result_.rows < parameters_.Rows) {
    result_.bits.resize(stride_ * static_cast<std::size_t>(parameters_.Rows), white_);
  }
  return std::move(result_);
}

// False only when a limit is met.
bool FaxDecoder::DecodeRows() {
  const int block_end = parameters_.K < 0 ? 2 : 6;  // so many end-of-line codes in a row
  const bool needs_end_of_line = parameters_.EndOfLine && parameters_.K >= 0;
  bool has_ends_of_lines = needs_end_of_line;  // many have them without a word about it
  int damaged = 0;
  bool searched = false;  // and found the end-of-line code in front of this row
  while (!IsComplete()) {
    int ends = searched ? 1 : 0;
    while (ends < block_end && ReadEndOfLine())
      ++ends;
    if (ends == block_end) return true;

    has_ends_of_lines |= ends == 1 && parameters_.K >= 0;
    const bool expected = ends == 1 || (ends == 0 && !needs_end_of_line);
    if (!expected) RowChanges(row_).End(parameters_.Columns);
    searched = !(expected && DecodeRow());
    if (searched) {
      const bool tolerated = has_ends_of_lines && damaged++ < parameters_.DamagedRowsBeforeError;
      if (!tolerated || !FindEndOfLine()) return true;
    }
    if (!AddRow()) return false;
    if (!searched && parameters_.EncodedByteAlign && !needs_end_of_line) {
      // An end-of-block code needs no alignment, and no row looks like one.
      bits_.Fill();
      if (bits_.Peek(24) != 0x001001) bits_.SkipToByte();
    }
  }
  SkipEndOfBlock();
  return true;
}

bool FaxDecoder::DecodeRow() {
  const int columns = parameters_.Columns;
  const bool against_reference = parameters_.K < 0 || rows_against_reference_ > 0;
  if (parameters_.K > 0) {
    rows_against_reference_ = against_reference ? rows_against_reference_ - 1 : parameters_.K - 1;
  }
  RowChanges row(row_);
  BitReader bits = bits_;  // a copy of its own stays in registers
  const bool good = against_reference
                        ? DecodeAgainst(fax::FirstChange(reference_), bits, row, columns)
                        : DecodeRuns(bits, row, columns);
  bits_ = bits;
  if (!good || bits_.IsPastEnd()) {
    row.EndDamaged(columns);
    return false;
  }
  row.End(columns);
  return true;
}

bool FaxDecoder::AddRow() {
  const std::size_t begin = result_.bits.size();
  if (!limits_.Allows(begin + stride_)) return false;
  if (result_.rows % 1024 == 0 && (limits_.TimeIsOver() || qvPageWork::IsOver())) return false;
  result_.bits.resize(begin + stride_, white_);
  Draw(fax::FirstChange(row_), parameters_.Columns, white_ ? ~std::uint64_t{0} : 0,
       std::span(result_.bits).subspan(begin));
  ++result_.rows;
  std::swap(row_, reference_);
  return true;
}

// False when there is nothing else up to the end.
bool SkipZeros(BitReader& bits) {
  bits.Fill();
  while (bits.Peek(1) == 0) {
    bits.Skip(bits.CountZeros());
    if (bits.IsAtEnd()) return false;
    bits.Fill();
  }
  return true;
}

// Eleven zeros, any number of further ones, and a one; with K > 0 a bit that says how the next
// row is coded.
bool FaxDecoder::ReadEndOfLine() {
  BitReader ahead = bits_;
  ahead.Fill();
  if (ahead.CountZeros() < 11 || !SkipZeros(ahead)) return false;
  ahead.Skip(1);
  bits_ = ahead;
  ReadTag();
  return true;
}

void FaxDecoder::ReadTag() {
  if (parameters_.K <= 0) return;
  const bool one_dimensional = bits_.Read(1) == 1;
  rows_against_reference_ = one_dimensional ? 0 : std::max(rows_against_reference_, 1);
}

bool FaxDecoder::FindEndOfLine() {
  while (!ReadEndOfLine()) {
    if (!SkipZeros(bits_)) return false;
    bits_.Skip(1);
  }
  return true;
}

// What follows the last row may be another reader's data: take only what is surely ours.
void FaxDecoder::SkipEndOfBlock() {
  if (parameters_.K >= 0) {
    while (ReadEndOfLine())
      continue;
    return;
  }
  bits_.Fill();
  if (bits_.Peek(24) == 0x001001) bits_.Skip(24);
}

}  // namespace

std::optional<FaxRows> qvCCITTFaxDecode(std::span<const std::uint8_t> data,
                                        const FaxParameters& parameters, const Limits& limits) {
  return FaxDecoder(data, parameters, limits).Decode();
}
