/*
 * Supplies the table that both directions of the coder step through, and the parts of the encoder
 * that don't run at every decision. The table has two entries a state, so that a context indexes
 * it directly. The encoder gathers the low end of its interval in code_; ByteOut moves each
 * finished byte into last_ and writes the one held there before, and img_mq_flush empties both.
 */
#include "imaging/coding/mq.h"

namespace mq {
namespace {

struct State {
  std::uint16_t Qe;
  std::uint8_t NMPS;
  std::uint8_t NLPS;
  bool SWITCH;
};

constexpr State kStates[47] = {
    {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},
    {0x0AC1, 4, 12, false},  {0x0521, 5, 29, false},  {0x0221, 38, 33, false},
    {0x5601, 7, 6, true},    {0x5401, 8, 14, false},  {0x4801, 9, 14, false},
    {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
    {0x1C01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},
    {0x5401, 16, 14, false}, {0x5101, 17, 15, false}, {0x4801, 18, 16, false},
    {0x3801, 19, 17, false}, {0x3401, 20, 18, false}, {0x3001, 21, 19, false},
    {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
    {0x1C01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false},
    {0x1401, 28, 25, false}, {0x1201, 29, 26, false}, {0x1101, 30, 27, false},
    {0x0AC1, 31, 28, false}, {0x09C1, 32, 29, false}, {0x08A1, 33, 30, false},
    {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02A1, 36, 33, false},
    {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false},
    {0x0085, 40, 37, false}, {0x0049, 41, 38, false}, {0x0025, 42, 39, false},
    {0x0015, 43, 40, false}, {0x0009, 44, 41, false}, {0x0005, 45, 42, false},
    {0x0001, 45, 43, false}, {0x5601, 46, 46, false},
};

// Context 0 is state 0 with MPS 0: an MPS leads to 1 * 2 + 0 = 2, an LPS to 1 * 2 + 1 = 3, because
// SWITCH turns the symbol over.
constexpr std::array<Step, 94> MakeSteps() {
  std::array<Step, 94> steps{};
  for (int context = 0; context < 94; ++context) {
    const State& state = kStates[context / 2];
    const int mps = context & 1;
    steps[context] = {state.Qe, static_cast<vgl_mq_context>(state.NMPS * 2 + mps),
                      static_cast<vgl_mq_context>(state.NLPS * 2 + (state.SWITCH ? 1 - mps : mps))};
  }
  return steps;
}

}  // namespace

constexpr std::array<Step, 94> kSteps = MakeSteps();

}  // namespace mq

void vgl_mq_encoder::EncodeRun(vgl_mq_context& context, std::uint32_t count) {
  while (count > 0) {
    const std::uint32_t Qe = mq::kSteps[context].Qe;
    // So many symbols keep the interval at 0x8000 or more: from 0xF000 with a Qe of 0x1801 it is
    // 0x7000 / 0x1801 = 4. The one after them renormalises and changes the context, hence a fresh
    // Qe each round.
    const std::uint32_t quiet = std::min(count, (interval_ - 0x8000) / Qe);
    interval_ -= quiet * Qe;
    code_ += quiet * Qe;
    count -= quiet;
    if (count == 0) return;
    img_mq_encode(context, context & 1);
    --count;
  }
}

void vgl_mq_encoder::Emit() {
  if (last_ != kNone) output_->push_back(static_cast<std::uint8_t>(last_));
}

void vgl_mq_encoder::ByteOut() {
  constexpr std::uint32_t kCarry = 0x8000000;
  // 0xFF can't take a carry; it then stays in code_ and becomes the top bit of the next byte.
  if (last_ != 0xFF && code_ >= kCarry) {
    ++last_;
    code_ &= kCarry - 1;
  }
  Emit();
  if (last_ == 0xFF) {  // the next byte has room for a carry
    last_ = static_cast<int>(code_ >> 20);
    code_ &= 0xFFFFF;
    free_ = 7;
  } else {
    last_ = static_cast<int>(code_ >> 19);
    code_ &= 0x7FFFF;
    free_ = 8;
  }
}

void vgl_mq_encoder::img_mq_flush() {
  // Of all numbers in the interval, the one with the most ones at its end.
  const std::uint32_t limit = code_ + interval_;
  // The interval is at least 0x8000, so one step back is enough: code 0x12000 with interval 0x9000
  // gives 0x1FFFF, not below 0x1B000, then 0x17FFF.
  code_ |= 0xFFFF;
  if (code_ >= limit) code_ -= 0x8000;
  for (int i = 0; i < 2; ++i) {
    code_ <<= free_;
    ByteOut();
  }
  // A held 0xFF serves as the first byte of the marker and isn't written twice.
  if (last_ != 0xFF) {
    Emit();
    last_ = 0xFF;
  }
  Emit();
  output_->push_back(0xAC);
}
