// Text regions (ITU-T T.88 6.4): symbols of dictionaries set in strips, like type. Symbol
// dictionaries use the same procedure to make up symbols from others.
#pragma once

#include <memory>
#include <span>

#include "imaging/jbig2/numbers.h"
#include "imaging/jbig2/refine.h"

// Dictionaries hand on the symbols of others, so they share them.
using Jbig2Symbol = std::shared_ptr<const vgl_bitmap>;

enum class Jbig2Corner : std::uint8_t { BOTTOMLEFT, TOPLEFT, BOTTOMRIGHT, TOPRIGHT };

struct Jbig2TextTables {
  const vgl_huff_table* FS = nullptr;
  const vgl_huff_table* DS = nullptr;
  const vgl_huff_table* DT = nullptr;
  const vgl_huff_table* RDW = nullptr;
  const vgl_huff_table* RDH = nullptr;
  const vgl_huff_table* RDX = nullptr;
  const vgl_huff_table* RDY = nullptr;
  const vgl_huff_table* RSIZE = nullptr;
};

struct Jbig2TextParameters {
  bool SBREFINE = false;
  int LOGSBSTRIPS = 0;  // strips are 2 to the power of this high
  std::uint32_t SBNUMINSTANCES = 0;
  std::span<const Jbig2Symbol> SBSYMS;
  const Jbig2PrefixCodes* SBSYMCODES = nullptr;  // Huffman codes of the symbols, or
  int SBSYMCODELEN = 0;                          // the length of their numbers
  img_operator SBCOMBOP = img_operator::OR;
  bool TRANSPOSED = false;
  Jbig2Corner REFCORNER = Jbig2Corner::TOPLEFT;
  int SBDSOFFSET = 0;
  int SBRTEMPLATE = 0;
  std::array<Jbig2Offset, 2> SBRAT{{{-1, -1}, {-1, -1}}};
  Jbig2TextTables tables;  // for Huffman coding
};

// Draws into a bitmap of the region's size that holds its default pixels. When something can't
// be read, the symbols before it are there.
img_status jb2_text_decode(Jbig2Reader& reader, const Jbig2TextParameters& parameters,
                           Jbig2Work& work, vgl_bitmap& region);

struct Jbig2Instance {
  int x = 0;  // of the left top corner
  int y = 0;
  std::uint32_t id = 0;
};

// Codes the instances arithmetically, set by their top left corners and without refinement.
// They must be in the order of strips, and from left to right within each.
void jb2_text_encode(vgl_mq_encoder& mq, Jbig2Contexts& contexts, int LOGSBSTRIPS, int SBSYMCODELEN,
                     std::span<const Jbig2Symbol> symbols,
                     std::span<const Jbig2Instance> instances);
