/*
 * Turns rows of pixels into Group 4 codes and hands the bytes to a sink as they pile up. AddRow
 * lists where a row changes colour, codes that list against the one of the row before, then swaps
 * the two so that this row becomes the next reference. Rows must therefore come from the top down,
 * and Finish last, since it pads the final byte. Once the sink has refused a piece, it isn't
 * called again.
 */
#include <bit>
#include <cstring>
#include <utility>

#include "imaging/fax/fax.h"
#include "imaging/fax/fax_codes.h"
#include "imaging/fax/fax_row.h"

namespace {

// Codes are handed on in pieces of about this size.
constexpr std::size_t piece = 4096;

void Put(BitWriter& bits, fax::Code code) {
  bits.Put(code.bits, code.length);
}

// The changes of a row of pixels, 64 at a time.
void FindChanges(std::span<const std::uint8_t> row, std::uint64_t white, int columns,
                 std::vector<int>& changes) {
  changes.assign(1, -1);
  std::uint64_t before = 0;  // the last pixel of the word before
  for (int position = 0; position < columns; position += 64) {
    std::uint64_t word = 0;
    const std::size_t byte = static_cast<std::size_t>(position) / 8;
    std::memcpy(&word, row.data() + byte, std::min<std::size_t>(8, row.size() - byte));
    if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
    const std::uint64_t black = word ^ white;
    // A bit is set where a pixel differs from the one to its left; `before` is that neighbour for
    // the first pixel of a word. Black pixels 0 to 2 with white behind them give edges at 0 and 3,
    // as a row starts out white.
    std::uint64_t edges = black ^ (black >> 1 | before << 63);
    before = black & 1;
    while (edges != 0) {
      const int edge = std::countl_zero(edges);
      edges ^= std::uint64_t{1} << 63 >> edge;
      changes.push_back(position + edge);
    }
  }
  // With 10 columns, changes from 10 on come from padding bits or from the zeros that fill up the
  // word.
  while (!changes.empty() && changes.back() >= columns)
    changes.pop_back();
  changes.insert(changes.end(), fax::end_marks, columns);
}

}  // namespace

FaxEncoder::FaxEncoder(int columns, Sink sink, bool black_is_1)
    : columns_(columns),
      sink_(std::move(sink)),
      white_(black_is_1 ? 0 : ~std::uint64_t{0}),
      reference_(1 + fax::end_marks, columns) {
  reference_[0] = -1;
}

bool FaxEncoder::AddRow(std::span<const std::uint8_t> row) {
  const std::size_t stride = (static_cast<std::size_t>(columns_) + 7) / 8;
  if (columns_ <= 0 || row.size() < stride) return false;
  FindChanges(row.first(stride), white_, columns_, row_);
  CodeRow();
  std::swap(row_, reference_);
  return Deliver(piece);
}

void FaxEncoder::CodeRow() {
  const int* a1 = fax::FirstChange(row_);
  const int* b1 = fax::FirstChange(reference_);
  int a0 = -1;
  bool black = false;
  while (a0 < columns_) {
    // A run of the reference ends before this one does: the pass code steps over it, and the
    // colour stays the same.
    const int b2 = b1[1];
    if (b2 < *a1) {
      Put(bits_, fax::pass_code);
      a0 = b2;
    } else if (const int offset = *a1 - *b1; offset >= -3 && offset <= 3) {
      Put(bits_, fax::vertical_codes[static_cast<std::size_t>(offset + 3)]);
      a0 = *a1++;
      black = !black;
      b1 += offset < 0 ? -1 : 1;
    } else {
      Put(bits_, fax::horizontal_code);
      PutRun(a1[0] - std::max(a0, 0), black);
      PutRun(a1[1] - a1[0], !black);
      a0 = a1[1];
      a1 += 2;
    }
    b1 = fax::FindB1(b1, a0, columns_);
  }
}

void FaxEncoder::PutRun(int length, bool black) {
  // A run of 200 becomes the make-up code for 3 * 64 and the terminating code for 8. The latter is
  // written even for 0, because it ends the run.
  for (; length > fax::longest_make_up; length -= fax::longest_make_up) {
    Put(bits_, fax::long_make_up.back());
  }
  if (const std::size_t units = static_cast<std::size_t>(length) / 64; units > 0) {
    const fax::MakeUpCodes& make_up = black ? fax::black_make_up : fax::white_make_up;
    Put(bits_, units <= make_up.size() ? make_up[units - 1]
                                       : fax::long_make_up[units - 1 - make_up.size()]);
  }
  const fax::TerminatingCodes& terminating =
      black ? fax::black_terminating : fax::white_terminating;
  Put(bits_, terminating[static_cast<std::size_t>(length) % 64]);
}

bool FaxEncoder::Finish(bool end_of_block) {
  if (end_of_block) {
    Put(bits_, fax::end_of_line);
    Put(bits_, fax::end_of_line);
  }
  bits_.PadToByte();
  return Deliver(1);
}

bool FaxEncoder::Deliver(std::size_t at_least) {
  std::vector<std::uint8_t>& bytes = bits_.Bytes();
  if (good_ && bytes.size() >= at_least) {
    // The buffer is cleared right after, so the sink has to use or copy the bytes before it
    // returns.
    good_ = sink_(bytes);
    bytes.clear();
  }
  return good_;
}
