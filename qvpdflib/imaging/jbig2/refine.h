// Refinement regions (ITU-T T.88 6.3): a bitmap coded by its difference from one that is known
// already, the reference. As with generic regions, both directions share one walk.
#pragma once

#include "imaging/jbig2/generic.h"

struct Jbig2RefineParameters {
  int GRTEMPLATE = 0;
  bool TPGRON = false;  // where the reference is of one colour, pixels need not be coded
  std::array<Jbig2Offset, 2> GRAT{{{-1, -1}, {-1, -1}}};  // used by template 0
  const vgl_bitmap* GRREFERENCE = nullptr;
  std::int64_t GRREFERENCEDX = 0;  // where the reference lies in the region
  std::int64_t GRREFERENCEDY = 0;
};

std::vector<vgl_mq_context> jb2_refine_contexts(int GRTEMPLATE);

// Into a white bitmap of the region's size.
img_status jb2_refine_decode(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                             const Jbig2RefineParameters& parameters, Jbig2Work& work,
                             vgl_bitmap& region);

// With TPGRON, pixels that the reference predicts wrongly must not be lost: rows that hold one
// are coded in full.
void jb2_refine_encode(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts,
                       const Jbig2RefineParameters& parameters, const vgl_bitmap& region);
