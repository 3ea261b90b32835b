// Symbol dictionaries (ITU-T T.88 6.5): the shapes that text regions set.
#pragma once

#include "imaging/jbig2/text.h"

struct Jbig2SymbolParameters {
  bool SDREFAGG = false;  // symbols are made from others
  std::vector<Jbig2Symbol> SDINSYMS;
  std::uint32_t SDNUMNEWSYMS = 0;
  int SDTEMPLATE = 0;
  std::array<Jbig2Offset, 4> SDAT{};
  int SDRTEMPLATE = 0;
  std::array<Jbig2Offset, 2> SDRAT{{{-1, -1}, {-1, -1}}};
  // For Huffman coding.
  const vgl_huff_table* SDHUFFDH = nullptr;
  const vgl_huff_table* SDHUFFDW = nullptr;
  const vgl_huff_table* SDHUFFBMSIZE = nullptr;
  const vgl_huff_table* SDHUFFAGGINST = nullptr;
};

// The symbols that the dictionary exports. The contexts for bitmaps may come from another
// dictionary and are good for the next one afterwards.
img_status jb2_symdict_decode(Jbig2Reader& reader, Jbig2SymbolParameters parameters,
                              Jbig2Work& work, std::vector<Jbig2Symbol>& exported);

// A symbol to be coded; where the dictionary builds on another one, by its difference from the
// symbol of the same size there that has this number.
struct Jbig2NewSymbol {
  Jbig2Symbol bitmap;
  std::uint32_t reference = 0;
};

// The data of a symbol dictionary segment that exports these symbols, sorted by height.
// SDINSYMS are those of the dictionary that the segment refers to, if any; not with Huffman
// codes, whose refined symbols few programs read.
std::vector<std::uint8_t> jb2_symdict_encode(std::span<const Jbig2NewSymbol> SDINSYMS,
                                             std::span<const Jbig2NewSymbol> symbols, bool huffman);
