// Symbol dictionaries (ITU-T T.88 6.5): the shapes that text regions set.
#pragma once

#include "imaging/jbig2_text.h"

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
