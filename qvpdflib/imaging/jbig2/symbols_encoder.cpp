/*
 * Writes the data of a JBIG2 symbol dictionary: flags and counts, then the new symbols in classes
 * of equal height, then which symbols are exported. The header and everything in Huffman mode go
 * straight into bits_, while arithmetic codes gather in code_ and are appended once the coder has
 * been flushed. The contexts adapt from symbol to symbol, so the order of the calls is part of the
 * format. Encode moves the result out of the object, which therefore serves for one dictionary.
 */
#include "imaging/jbig2/mmr.h"
#include "imaging/jbig2/symbols.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr int kTemplate = 2;  // symbols are too small to teach the larger ones much
constexpr int kRefinementTemplate = 0;

// The standard tables that are used for Huffman coding, and how the segment's flags name them.
constexpr int kHeights = 5;
constexpr int kWidths = 3;
constexpr int kCounts = 1;
// Must agree with the tables above: bit 2 selects table 5 for heights and bit 4 table 3 for
// widths, while table 1 for the counts is what zero bits mean. With the Huffman bit the flags come
// to 1 + 4 + 16 = 21.
constexpr int kTableFlags = 1 << 2 | 1 << 4;

class SymbolEncoder {
 public:
  SymbolEncoder(std::span<const Jbig2NewSymbol> SDINSYMS, std::span<const Jbig2NewSymbol> symbols,
                bool huffman)
      : SDINSYMS_(SDINSYMS),
        symbols_(symbols),
        huffman_(huffman),
        SDREFAGG_(!SDINSYMS.empty()),
        code_length_(jb2_symcode_length(SDINSYMS.size() + symbols.size(), false)),
        mq_(code_) {
    // Symbol numbers are coded bit by bit with a context for each prefix, so a code length of 5
    // needs 32 entries.
    contexts_.IAID.resize(std::size_t{1} << code_length_);
    contexts_.generic = jb2_generic_contexts(kTemplate);
    contexts_.refinement = jb2_refine_contexts(kRefinementTemplate);
  }

  Bytes Encode() {
    PutHeader();
    int HCHEIGHT = 0;
    // Only neighbours share a class, so the caller's order decides how many there are. Heights 10,
    // 10, 12 make two classes, coded as the differences 10 and 2.
    for (std::size_t i = 0; i < symbols_.size();) {
      const int height = symbols_[i].bitmap->height;
      std::size_t end = i;
      while (end < symbols_.size() && symbols_[end].bitmap->height == height)
        ++end;
      Put(Jbig2Kind::IADH, kHeights, height - HCHEIGHT);
      HCHEIGHT = height;
      PutHeightClass(symbols_.subspan(i, end - i));
      i = end;
    }
    // None of the symbols that came in go out again, all new ones do.
    Put(Jbig2Kind::IAEX, kCounts, static_cast<std::int64_t>(SDINSYMS_.size()));
    Put(Jbig2Kind::IAEX, kCounts, static_cast<std::int64_t>(symbols_.size()));
    // Completes the last Huffman code. In arithmetic mode bits_ holds only the header's whole
    // bytes so far, and nothing is added.
    bits_.PadToByte();
    if (!huffman_) {
      // The last codes reach code_ only with the flush, so it has to come before the copy.
      mq_.img_mq_flush();
      Append(code_);
    }
    return std::move(bits_.Bytes());
  }

 private:
  void PutHeader() {
    bits_.Put(static_cast<std::uint32_t>((huffman_ ? 1 | kTableFlags : kTemplate << 10) |
                                         (SDREFAGG_ ? 1 << 1 : 0) | kRefinementTemplate << 12),
              16);
    if (!huffman_) PutPixel(jb2_generic_nominal_at(kTemplate)[0]);
    if (SDREFAGG_) {
      for (const Jbig2Offset at : Jbig2RefineParameters().GRAT)
        PutPixel(at);
    }
    bits_.Put(static_cast<std::uint32_t>(symbols_.size()), 32);  // exported
    bits_.Put(static_cast<std::uint32_t>(symbols_.size()), 32);  // new
  }
  void PutPixel(Jbig2Offset at) {
    // Offsets are stored as signed bytes in two's complement: -1 becomes 255.
    bits_.Put(static_cast<std::uint8_t>(at.x), 8);
    bits_.Put(static_cast<std::uint8_t>(at.y), 8);
  }
  // The table matters only for Huffman coding and the kind only for arithmetic coding.
  // std::nullopt stands for the out-of-band value.
  void Put(Jbig2Kind kind, int table, Jbig2Number number) {
    if (huffman_) {
      img_huff_standard(table).img_huff_encode(bits_, number);
    } else {
      jb2_encode_int(mq_, contexts_[kind], number);
    }
  }
  void Append(const Bytes& data) {
    bits_.Bytes().insert(bits_.Bytes().end(), data.begin(), data.end());
  }

  void PutHeightClass(std::span<const Jbig2NewSymbol> symbols) {
    // Starts anew in each class: widths 7, 9, 8 are coded as 7, 2, -1.
    int SYMWIDTH = 0;
    for (const Jbig2NewSymbol& symbol : symbols) {
      Put(Jbig2Kind::IADW, kWidths, symbol.bitmap->width - SYMWIDTH);
      SYMWIDTH = symbol.bitmap->width;
      // In Huffman mode the class lists just its widths here; the pixels follow together behind
      // its end.
      if (huffman_) continue;
      if (SDREFAGG_) {
        PutRefined(symbol);
      } else {
        Jbig2GenericParameters generic;
        generic.GBTEMPLATE = kTemplate;
        generic.GBAT = jb2_generic_nominal_at(kTemplate);
        jb2_generic_encode(mq_, contexts_.generic, generic, *symbol.bitmap);
      }
    }
    // The number of symbols in a class is stored nowhere, so this value is what ends it.
    Put(Jbig2Kind::IADW, kWidths, std::nullopt);
    if (huffman_) PutCollective(symbols);
  }

  // Codes one instance of an incoming symbol, without an offset, and then the pixels with that
  // symbol as their reference. symbol.reference must be an index into SDINSYMS_; new symbols can't
  // be referred to.
  void PutRefined(const Jbig2NewSymbol& symbol) {
    Jbig2RefineParameters refine;
    refine.GRTEMPLATE = kRefinementTemplate;
    refine.GRREFERENCE = SDINSYMS_[symbol.reference].bitmap.get();
    jb2_encode_int(mq_, contexts_[Jbig2Kind::IAAI], 1);
    jb2_encode_iaid(mq_, contexts_.IAID, code_length_, symbol.reference);
    jb2_encode_int(mq_, contexts_[Jbig2Kind::IARDX], 0);
    jb2_encode_int(mq_, contexts_[Jbig2Kind::IARDY], 0);
    jb2_refine_encode(mq_, contexts_.refinement, refine, *symbol.bitmap);
  }

  // The symbols side by side, packed if that makes them smaller.
  void PutCollective(std::span<const Jbig2NewSymbol> symbols) {
    int TOTWIDTH = 0;
    for (const Jbig2NewSymbol& symbol : symbols)
      TOTWIDTH += symbol.bitmap->width;
    // The first height fits all, since Encode groups by height. Widths 5, 7, 6 give 18 columns,
    // with the symbols at 0, 5 and 12.
    vgl_bitmap collective = bmp_alloc(TOTWIDTH, symbols[0].bitmap->height);
    int x = 0;
    for (const Jbig2NewSymbol& symbol : symbols) {
      img_compose(collective, *symbol.bitmap, x, 0, img_operator::REPLACE);
      x += symbol.bitmap->width;
    }
    Bytes packed;
    jb2_mmr_encode(collective, packed);
    const bool smaller = packed.size() < collective.bits.size();
    // A size of 0 announces unpacked rows, which are also taken when both forms are equally long.
    img_huff_standard(kCounts).img_huff_encode(
        bits_, smaller ? static_cast<std::int64_t>(packed.size()) : 0);
    // Append adds whole bytes at the end, so the size's code must be filled up first.
    bits_.PadToByte();
    Append(smaller ? packed : collective.bits);
  }

  std::span<const Jbig2NewSymbol> SDINSYMS_;
  std::span<const Jbig2NewSymbol> symbols_;
  bool huffman_;
  bool SDREFAGG_;
  int code_length_;
  BitWriter bits_;
  Bytes code_;
  // Writes into code_, which has to be declared earlier so that it exists when the coder is built.
  vgl_mq_encoder mq_;
  Jbig2Contexts contexts_;
};

}  // namespace

std::vector<std::uint8_t> jb2_symdict_encode(std::span<const Jbig2NewSymbol> SDINSYMS,
                                             std::span<const Jbig2NewSymbol> symbols,
                                             bool huffman) {
  return SymbolEncoder(SDINSYMS, symbols, huffman).Encode();
}
