// The MQ coder: the adaptive binary arithmetic coder of ITU-T T.88 Annex E, both ways. A
// decision is coded under a context that the caller picks by what surrounds it; the context
// learns which symbol is the more probable one (MPS) there, and that one then costs next to
// nothing. Everything per decision stands in this header, because callers run it once a pixel.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <vector>

// The learnt state (0 to 46) times two, plus the more probable symbol. Contexts start at 0.
using vgl_mq_context = std::uint8_t;

namespace mq {

struct Step {
  std::uint16_t Qe;          // share of the interval that the less probable symbol (LPS) gets
  vgl_mq_context after_mps;  // the context after an MPS that renormalises, and after an LPS
  vgl_mq_context after_lps;
};
extern const std::array<Step, 94> kSteps;

}  // namespace mq

// The code and the interval are kept as 64-bit numbers whose highest 16 bits are the registers
// of the standard, so that data is taken in several bytes at a time. The code is held inverted:
// the MPS then needs one comparison and no subtraction.
class vgl_mq_decoder {
 public:
  vgl_mq_decoder() = default;
  explicit vgl_mq_decoder(std::span<const std::uint8_t> data)
      : next_(data.data()), end_(data.data() + data.size()) {
    Refill();
  }

  int img_mq_decode(vgl_mq_context& context) {
    const mq::Step& step = mq::kSteps[context];
    const std::uint64_t qe = std::uint64_t{step.Qe} << 48;
    int bit = context & 1;
    interval_ -= qe;
    if (code_ < interval_) {
      if (interval_ >> 63) return bit;
      if (interval_ < qe) {  // the less probable symbol holds the larger part
        bit ^= 1;
        context = step.after_lps;
      } else {
        context = step.after_mps;
      }
    } else {
      code_ -= interval_;
      if (interval_ < qe) {
        context = step.after_mps;
      } else {
        bit ^= 1;
        context = step.after_lps;
      }
      interval_ = qe;
    }
    const int shift = std::countl_zero(interval_);
    interval_ <<= shift;
    code_ <<= shift;
    lowest_ += shift;
    if (lowest_ > 48) Refill();
    return bit;
  }

  // Decodes up to `groups` times `size` decisions at once, as long as each is sure to be the
  // context's MPS and to leave its state alone. Gives the number of groups done.
  std::uint32_t TakeRun(vgl_mq_context context, std::uint32_t groups, std::uint32_t size) {
    const std::uint64_t floor = std::max(code_ + 1, std::uint64_t{1} << 63);
    if (interval_ < floor) return 0;
    const std::uint32_t cost = mq::kSteps[context].Qe * size;
    const auto room = static_cast<std::uint32_t>((interval_ - floor) >> 48);
    if (room < cost) return 0;
    const std::uint32_t count = std::min(groups, room / cost);
    interval_ -= std::uint64_t{count * cost} << 48;
    return count;
  }

  // True when the data broke off and decoding has run on well behind that. Data that end with a
  // marker are complete, however much is still decoded: coders may drop what reads as ones.
  bool Exhausted() const { return missing_ > 16; }

 private:
  // Takes in as many bytes as have room. A byte after 0xFF has one bit less, because its
  // highest one holds a carry; above 0x8F it is a marker, which ends the data. From there on
  // everything reads as ones, which are zeros here.
  void Refill() {
    while (lowest_ >= 8) {
      if (marker_) {
        lowest_ -= 8;
      } else if (next_ == end_) {
        lowest_ -= 8;
        ++missing_;
      } else if (!after_ff_) {
        lowest_ -= 8;
        code_ += std::uint64_t{0xFFu - *next_} << lowest_;
        after_ff_ = *next_++ == 0xFF;
      } else if (*next_ > 0x8F) {
        marker_ = true;
      } else {
        lowest_ -= 7;
        code_ += (std::uint64_t{0x7F} - *next_++) << lowest_;
        after_ff_ = false;
      }
    }
  }

  std::uint64_t code_ = 0;
  std::uint64_t interval_ = std::uint64_t{1} << 63;
  int lowest_ = 63;  // the lowest bit of code_ that came from the data
  bool after_ff_ = false;
  bool marker_ = false;
  std::uint32_t missing_ = 0;
  const std::uint8_t* next_ = nullptr;
  const std::uint8_t* end_ = nullptr;
};

// Appends to a vector that outlives it.
class vgl_mq_encoder {
 public:
  explicit vgl_mq_encoder(std::vector<std::uint8_t>& output) : output_(&output) {}

  void img_mq_encode(vgl_mq_context& context, int bit) {
    const mq::Step& step = mq::kSteps[context];
    interval_ -= step.Qe;
    if (bit == (context & 1)) {
      if (interval_ & 0x8000) {
        code_ += step.Qe;
        return;
      }
      if (interval_ < step.Qe) {
        interval_ = step.Qe;
      } else {
        code_ += step.Qe;
      }
      context = step.after_mps;
    } else {
      if (interval_ < step.Qe) {
        code_ += step.Qe;
      } else {
        interval_ = step.Qe;
      }
      context = step.after_lps;
    }
    Renormalize();
  }

  // The same as that many times the context's more probable symbol.
  void EncodeRun(vgl_mq_context& context, std::uint32_t count);

  // Ends the code with the marker 0xFF 0xAC. The encoder is done then.
  void img_mq_flush();

 private:
  void Renormalize() {
    do {
      interval_ <<= 1;
      code_ <<= 1;
      if (--free_ == 0) ByteOut();
    } while (!(interval_ & 0x8000));
  }
  void ByteOut();
  void Emit();

  std::uint32_t code_ = 0;
  std::uint32_t interval_ = 0x8000;
  int free_ = 12;     // shifts until the next byte is complete
  int last_ = kNone;  // held back, because a carry may still reach it
  static constexpr int kNone = -1;
  std::vector<std::uint8_t>* output_;
};
