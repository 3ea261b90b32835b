// Generic regions (ITU-T T.88 6.2): a bitmap pixel by pixel, each coded under a context of the
// pixels above and to the left of it. Both directions run through one walk over the pixels, so
// they can't disagree about a context.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/coding/mq.h"
#include "imaging/jbig2/work.h"

// An adaptive template pixel, relative to the one that is coded.
struct Jbig2Offset {
  std::int8_t x = 0;
  std::int8_t y = 0;
  friend bool operator==(Jbig2Offset, Jbig2Offset) = default;
};

struct Jbig2GenericParameters {
  int GBTEMPLATE = 0;
  bool TPGDON = false;  // a row that equals the one above costs a single decision
  std::array<Jbig2Offset, 4> GBAT{};
  const vgl_bitmap* SKIP = nullptr;  // pixels that are black here are not coded and stay white
};

// How many adaptive pixels a template has, and where they usually are.
int jb2_generic_at_count(int GBTEMPLATE);
std::array<Jbig2Offset, 4> jb2_generic_nominal_at(int GBTEMPLATE);

std::vector<vgl_mq_context> jb2_generic_contexts(int GBTEMPLATE);

// Into a white bitmap of the region's size. When the data ends early, the rows before that are
// there and IMG_END_OF_STREAM is the answer.
img_status jb2_generic_decode(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                              const Jbig2GenericParameters& parameters, Jbig2Work& work,
                              vgl_bitmap& region);

// False when an adaptive pixel lies where the decoder could not know it yet.
bool jb2_generic_encode(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts,
                        const Jbig2GenericParameters& parameters, const vgl_bitmap& region);
