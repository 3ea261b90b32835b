// The numbers of symbol dictionaries and text regions, coded arithmetically (ITU-T T.88 Annex A)
// or with Huffman tables, and the contexts that a segment's arithmetic coding learns.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "imaging/coding/mq.h"
#include "imaging/jbig2/huffman.h"

// Each kind of number learns by itself.
enum class Jbig2Kind {
  IAAI,   // symbols that make up a new one
  IADH,   // height over the last class of heights
  IADS,   // distance from the last symbol in a strip
  IADT,   // distance between strips
  IADW,   // width over the last symbol's
  IAEX,   // run of symbols that are exported, or are not
  IAFS,   // distance between the first symbols of strips
  IAIT,   // place across the strip
  IARDH,  // what a refined symbol has over the old one: height, width, and its place
  IARDW,
  IARDX,
  IARDY,
  IARI,  // is this symbol refined?
  kCount
};

using Jbig2NumberContexts = std::array<vgl_mq_context, 512>;

struct Jbig2Contexts {
  std::array<Jbig2NumberContexts, static_cast<std::size_t>(Jbig2Kind::kCount)> numbers{};
  std::vector<vgl_mq_context> IAID;  // 2 ^ SBSYMCODELEN
  std::vector<vgl_mq_context> generic;
  std::vector<vgl_mq_context> refinement;

  std::uint64_t HeldBytes() const { return sizeof(*this) + generic.size() + refinement.size(); }
  Jbig2NumberContexts& operator[](Jbig2Kind kind) {
    return numbers[static_cast<std::size_t>(kind)];
  }
};

Jbig2Number jb2_decode_int(vgl_mq_decoder& mq, Jbig2NumberContexts& contexts);
void jb2_encode_int(vgl_mq_encoder& mq, Jbig2NumberContexts& contexts, Jbig2Number number);

std::uint32_t jb2_decode_iaid(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                              int SBSYMCODELEN);
void jb2_encode_iaid(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts, int SBSYMCODELEN,
                     std::uint32_t id);

// Bits that tell so many symbols apart.
int jb2_symcode_length(std::uint64_t symbols, bool huffman);

// Where a segment's numbers come from. With Huffman codes, refined bitmaps are still coded
// arithmetically, each in a stretch of bytes of its own.
struct Jbig2Reader {
  bool huffman = false;
  Jbig2Bits bits;
  vgl_mq_decoder mq;
  Jbig2Contexts* contexts = nullptr;

  Jbig2Number Read(Jbig2Kind kind, const vgl_huff_table* table) {
    return huffman ? table->img_huff_decode(bits) : jb2_decode_int(mq, (*contexts)[kind]);
  }
  // For the kinds that are never out of band.
  std::int64_t ReadPlain(Jbig2Kind kind, const vgl_huff_table* table) {
    const Jbig2Number number = Read(kind, table);
    if (!number) bits.Fail();
    return number.value_or(0);
  }
  void BeginRefinement(const vgl_huff_table* sizes) {
    if (!huffman) return;
    const std::int64_t size = sizes->img_huff_decode(bits).value_or(0);
    bits.SkipToByte();
    mq = vgl_mq_decoder(bits.Take(static_cast<std::size_t>(std::max<std::int64_t>(size, 0))));
  }
  bool Failed() const { return bits.Failed() || (!huffman && mq.Exhausted()); }
};
