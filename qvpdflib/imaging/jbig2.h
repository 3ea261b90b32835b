// JBIG2 (ITU-T T.88) in the embedded organisation: a row of segments without a file header,
// as PDF streams hold it, shared segments in a block of their own.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "imaging/image.h"

class vgl_jbig2_decoder {
 public:
  explicit vgl_jbig2_decoder(const Limits& limits = Limits());
  ~vgl_jbig2_decoder();

  // Reads segments; the shared ones first, then the page's. False when a segment could not be
  // read; what came before it can still be asked for.
  bool img_jbig2_dec_feed(std::span<const std::uint8_t> data);
  int img_jbig2_dec_page_count() const;
  // The page with this number, 1 = black, rows top-down; empty when there is none.
  vgl_bitmap img_jbig2_dec_get_page(int number);
  img_status Status() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

enum class Jbig2Coding { Arithmetic, MMR };

// One page as page information, a generic region and an end of page, without loss.
std::vector<std::uint8_t> img_jbig2_encode(const vgl_bitmap& page, Jbig2Coding coding);
