// JBIG2 (ITU-T T.88): a row of segments without a file header, as PDF streams hold it with the
// shared segments in a block of their own, and whole files (.jb2).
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

  // Reads segments; the shared ones first, then the page's. False when some could not be read:
  // the pages then show what the others gave, and Status says what was wrong first.
  bool img_jbig2_dec_feed(std::span<const std::uint8_t> data);
  int img_jbig2_dec_page_count() const;
  // The page with this number, or the first one there is for 0. 1 = black, rows top-down. The
  // decoder hands it over, so the next call finds none; without such a page it is empty.
  vgl_bitmap img_jbig2_dec_get_page(int number);
  img_status Status() const;

 private:
  class State;
  std::unique_ptr<State> state_;
};

enum class Jbig2Coding { Arithmetic, MMR };

// One page, without loss: page information and a generic region, unless the page is white. There
// is no file header and no end of page, as PDF streams want it.
std::vector<std::uint8_t> img_jbig2_encode(const vgl_bitmap& page, Jbig2Coding coding);

// Also without loss, but shapes that come again are stored once: much smaller for print, at the
// price of a search for them.
std::vector<std::uint8_t> img_jbig2_encode_symbols(const vgl_bitmap& page, Jbig2Coding coding);

// Smaller still, with loss: specks vanish, and shapes of one size that differ in up to
// `match_threshold` percent of their pixels are shown as one. An 8 can become a 6 that way: only
// for those who ask for it.
std::vector<std::uint8_t> img_jbig2_encode_lossy(const vgl_bitmap& page, Jbig2Coding coding,
                                                 int match_threshold = 15);

// img_jbig2_encode for a picture that comes row by row, as writers of streams have it.
class vgl_jbig2_writer {
 public:
  struct Options {
    int width = 0;
    int height = 0;
    bool top_down = true;     // the first row is the top one
    int bits_per_pixel = 1;   // 1, 8, 24 or 32; of more than one bit, the first byte counts
    bool black_is_1 = false;  // or anything but 0, with more than one bit
    Jbig2Coding coding = Jbig2Coding::Arithmetic;
  };
  explicit vgl_jbig2_writer(const Options& options);
  // Rows beyond the height are ignored; missing ones, and missing pixels, are white.
  void img_jbig2_enc_add_row(std::span<const std::uint8_t> row);
  std::vector<std::uint8_t> img_jbig2_enc_encode() const;

 private:
  Options options_;
  vgl_bitmap page_;
  int next_row_ = 0;
};
