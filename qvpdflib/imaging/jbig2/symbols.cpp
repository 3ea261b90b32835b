/*
 * Decodes a symbol dictionary: the symbols that came in are followed by the new ones in a single
 * list, and the coded runs at the end pick which of them are exported. New symbols come in classes
 * of equal height, and each can be built from any symbol before it in the list. Depending on the
 * coding, a symbol is a plain bitmap, a refinement of one symbol, several symbols set like text,
 * or a slice of a bitmap shared by its class. Each step charges the work budget, so that short
 * data can't ask for endless memory or time.
 */
#include "imaging/jbig2/symbols.h"

#include "imaging/jbig2/mmr.h"

namespace {

// What a symbol takes besides its pixels.
constexpr std::uint64_t kSymbolSize = sizeof(vgl_bitmap) + 64;
// Coded numbers may come without end, so they are paid for like pixels.
constexpr std::uint64_t kPixelsPerNumber = 64;

class SymbolDecoder {
 public:
  // The members are initialised in the order of their declaration, and each relies on those
  // before: the incoming symbols are moved out of parameters_, then counted, and the total gives
  // the length of the ids.
  SymbolDecoder(Jbig2Reader& reader, Jbig2SymbolParameters&& parameters, Jbig2Work& work)
      : reader_(reader),
        parameters_(std::move(parameters)),
        work_(work),
        symbols_(std::move(parameters_.SDINSYMS)),
        first_new_(symbols_.size()),
        all_(std::uint64_t{first_new_} + parameters_.SDNUMNEWSYMS),
        code_length_(jb2_symcode_length(all_, reader.huffman)) {}

  img_status Decode(std::vector<Jbig2Symbol>& exported) {
    if (code_length_ > kLongestCode) return IMG_OUT_OF_MEMORY;
    if (parameters_.SDREFAGG && !reader_.huffman) {
      // There is one context for each possible id: 5 symbols that came in and 4 new ones make 9,
      // so ids have 4 bits and 16 contexts.
      if (!work_.Take(std::uint64_t{1} << code_length_)) return IMG_OUT_OF_MEMORY;
      // The id contexts start afresh here, while those for bitmaps go on from what the caller put
      // in.
      reader_.contexts->IAID.assign(std::size_t{1} << code_length_, 0);
    }
    std::int64_t HCHEIGHT = 0;
    while (symbols_.size() < all_) {
      // Heights are coded as differences, so this sum runs over all classes.
      HCHEIGHT += reader_.ReadPlain(Jbig2Kind::IADH, parameters_.SDHUFFDH);
      if (reader_.Failed()) return IMG_END_OF_STREAM;
      // A class may hold no symbols at all, and then the loop gets no further; this charge is what
      // ends a long row of them.
      if (!work_.Spend(kPixelsPerNumber)) return IMG_OUT_OF_MEMORY;
      // Checked after each addition, which keeps the sum small enough for the next one.
      if (HCHEIGHT < 0 || HCHEIGHT > kHighest) return IMG_CODING_FAILED;
      const img_status status = DecodeHeightClass(static_cast<std::uint64_t>(HCHEIGHT));
      if (status != IMG_OK) return status;
    }
    return Export(exported);
  }

 private:
  static constexpr int kLongestCode = 30;  // no memory holds more symbols
  static constexpr std::int64_t kHighest = std::numeric_limits<int>::max();

  // Symbols of one height, each wider or narrower than the last by a coded number.
  img_status DecodeHeightClass(std::uint64_t height) {
    // Here the pixels come only after all widths of the class, in one bitmap. In the other cases
    // each symbol's pixels follow its width directly.
    const bool together = reader_.huffman && !parameters_.SDREFAGG;
    std::vector<std::uint64_t> widths;
    std::int64_t SYMWIDTH = 0;
    while (true) {
      const Jbig2Number DW = reader_.Read(Jbig2Kind::IADW, parameters_.SDHUFFDW);
      if (reader_.Failed()) return IMG_END_OF_STREAM;
      // Out of band ends the class. Failure is tested first, so that data running out isn't taken
      // for a proper end.
      if (!DW) break;
      SYMWIDTH += *DW;
      if (SYMWIDTH < 0 || SYMWIDTH > kHighest) return IMG_CODING_FAILED;
      // Widths that still wait for their bitmap count too. Without this the list could outgrow the
      // number of symbols that the id length was worked out for.
      if (symbols_.size() + widths.size() == all_) return IMG_CODING_FAILED;
      // Paid even for symbols without pixels, whose bitmaps would cost next to nothing.
      if (!work_.Take(kSymbolSize)) return IMG_OUT_OF_MEMORY;
      const auto width = static_cast<std::uint64_t>(SYMWIDTH);
      if (together) {
        widths.push_back(width);
        continue;
      }
      vgl_bitmap symbol;
      if (!work_.Allocate(symbol, width, height)) return IMG_OUT_OF_MEMORY;
      const img_status status = DecodeSymbol(symbol);
      if (status != IMG_OK) return status;
      // Added at once, so that the next symbol of the same class can already refer to this one.
      symbols_.push_back(std::make_shared<vgl_bitmap>(std::move(symbol)));
    }
    return together ? DecodeCollective(widths, height) : IMG_OK;
  }

  img_status DecodeSymbol(vgl_bitmap& symbol) {
    // Always arithmetic coding at this point: Huffman coding without refinement takes the way
    // through DecodeCollective.
    if (!parameters_.SDREFAGG) {
      Jbig2GenericParameters generic;
      generic.GBTEMPLATE = parameters_.SDTEMPLATE;
      generic.GBAT = parameters_.SDAT;
      return jb2_generic_decode(reader_.mq, reader_.contexts->generic, generic, work_, symbol);
    }
    const std::int64_t REFAGGNINST = reader_.ReadPlain(Jbig2Kind::IAAI, parameters_.SDHUFFAGGINST);
    if (reader_.Failed()) return IMG_END_OF_STREAM;
    // A single instance has a short form of just an id and two offsets, without the placing that a
    // text region needs.
    return REFAGGNINST > 1 ? SetSymbol(symbol, REFAGGNINST) : RefineSymbol(symbol);
  }

  // One symbol refined.
  img_status RefineSymbol(vgl_bitmap& symbol) {
    const std::uint32_t id =
        reader_.huffman ? reader_.bits.Read(code_length_)
                        : jb2_decode_iaid(reader_.mq, reader_.contexts->IAID, code_length_);
    // The tables matter only with Huffman coding; otherwise the reader uses the contexts of the
    // given kind.
    const vgl_huff_table& offsets = img_huff_standard(15);
    Jbig2RefineParameters refine;
    refine.GRREFERENCEDX = reader_.ReadPlain(Jbig2Kind::IARDX, &offsets);
    refine.GRREFERENCEDY = reader_.ReadPlain(Jbig2Kind::IARDY, &offsets);
    // Has to stand between the offsets and the pixels: with Huffman coding it reads the size of
    // the refinement data, skips to a whole byte and starts a new arithmetic decoder on them.
    reader_.BeginRefinement(&img_huff_standard(1));
    if (reader_.Failed()) return IMG_END_OF_STREAM;
    // Ids are long enough for the whole dictionary, so one may name a symbol that isn't decoded
    // yet.
    if (id >= symbols_.size()) return IMG_CODING_FAILED;
    refine.GRTEMPLATE = parameters_.SDRTEMPLATE;
    refine.GRAT = parameters_.SDRAT;
    refine.GRREFERENCE = symbols_[id].get();
    return jb2_refine_decode(reader_.mq, reader_.contexts->refinement, refine, work_, symbol);
  }

  // Several symbols set together, like a text region.
  img_status SetSymbol(vgl_bitmap& symbol, std::int64_t instances) {
    // Tested before the cast below, which would cut off the upper bits of a larger count.
    if (instances > std::numeric_limits<std::uint32_t>::max()) return IMG_CODING_FAILED;
    const vgl_huff_table* const offsets = &img_huff_standard(15);
    Jbig2TextParameters text;
    text.SBREFINE = true;
    text.SBNUMINSTANCES = static_cast<std::uint32_t>(instances);
    // Just the symbols decoded so far, though the ids keep the length that fits the complete
    // dictionary.
    text.SBSYMS = symbols_;
    text.SBSYMCODELEN = code_length_;
    text.SBRTEMPLATE = parameters_.SDRTEMPLATE;
    text.SBRAT = parameters_.SDRAT;
    text.tables = {&img_huff_standard(6),
                   &img_huff_standard(8),
                   &img_huff_standard(11),
                   offsets,
                   offsets,
                   offsets,
                   offsets,
                   &img_huff_standard(1)};
    return jb2_text_decode(reader_, text, work_, symbol);
  }

  // With Huffman coding, the symbols of a height class stand side by side in one bitmap.
  img_status DecodeCollective(const std::vector<std::uint64_t>& widths, std::uint64_t height) {
    // Can't overflow: there are at most 2 ^ 30 symbols, each narrower than 2 ^ 31.
    std::uint64_t TOTWIDTH = 0;
    for (const std::uint64_t width : widths)
      TOTWIDTH += width;
    // A size of 0 means that the rows follow uncompressed, and their length is then that of the
    // bitmap itself.
    const std::int64_t BMSIZE = parameters_.SDHUFFBMSIZE->img_huff_decode(reader_.bits).value_or(0);
    reader_.bits.SkipToByte();
    vgl_bitmap collective;
    if (BMSIZE < 0) return IMG_CODING_FAILED;
    if (!work_.Allocate(collective, TOTWIDTH, height)) return IMG_OUT_OF_MEMORY;
    const bool packed = BMSIZE > 0;
    const std::span<const std::uint8_t> data =
        reader_.bits.Take(packed ? static_cast<std::size_t>(BMSIZE) : collective.bits.size());
    // Must come before the data are used: the copy below counts on having as many bytes as the
    // bitmap.
    if (reader_.Failed()) return IMG_END_OF_STREAM;
    if (packed) {
      std::size_t used = 0;
      const img_status status = jb2_mmr_decode(data, work_, collective, used);
      if (status != IMG_OK) return status;
    } else {
      std::copy(data.begin(), data.end(), collective.bits.begin());
    }
    std::int64_t x = 0;
    for (const std::uint64_t width : widths) {
      vgl_bitmap symbol;
      if (!work_.Allocate(symbol, width, height)) return IMG_OUT_OF_MEMORY;
      // Moves the bitmap left until this symbol's first column is at 0; what sticks out is cut
      // off. Widths of 5, 7 and 4 are taken at offsets 0, -5 and -12.
      img_compose(symbol, collective, -x, 0, img_operator::REPLACE);
      symbols_.push_back(std::make_shared<vgl_bitmap>(std::move(symbol)));
      x += static_cast<std::int64_t>(width);
    }
    // The shared bitmap was only needed for cutting, so its share of the budget is free again for
    // later classes.
    work_.GiveBack(collective);
    return IMG_OK;
  }

  // Runs of symbols that stay inside alternate with runs that are exported.
  img_status Export(std::vector<Jbig2Symbol>& exported) {
    std::size_t i = 0;
    // The first run is of symbols that stay inside. With 3 old and 2 new symbols, runs of 3 and 2
    // export just the new ones, and runs of 0 and 5 export all.
    for (bool EXFLAG = false; i < symbols_.size(); EXFLAG = !EXFLAG) {
      const std::int64_t run = reader_.ReadPlain(Jbig2Kind::IAEX, &img_huff_standard(1));
      if (reader_.Failed()) return IMG_END_OF_STREAM;
      // A run of 0 is allowed and doesn't move on, so runs are paid for to bring an endless row of
      // zeros to a stop.
      if (!work_.Spend(kPixelsPerNumber)) return IMG_OUT_OF_MEMORY;
      if (run < 0 || run > static_cast<std::int64_t>(symbols_.size() - i)) {
        return IMG_CODING_FAILED;
      }
      const auto begin = symbols_.begin() + static_cast<std::ptrdiff_t>(i);
      // Copies the pointers, not the pixels: the exported symbols share their bitmaps with the
      // list.
      if (EXFLAG) exported.insert(exported.end(), begin, begin + run);
      i += static_cast<std::size_t>(run);
    }
    return IMG_OK;
  }

  Jbig2Reader& reader_;
  Jbig2SymbolParameters parameters_;
  Jbig2Work& work_;
  std::vector<Jbig2Symbol> symbols_;  // those that came in, then the new ones
  std::size_t first_new_;
  std::uint64_t all_;
  int code_length_;
};

}  // namespace

// Symbols are appended to `exported`. When a later run is bad, those of earlier runs are already
// in it, so the caller should use it only after IMG_OK.
img_status jb2_symdict_decode(Jbig2Reader& reader, Jbig2SymbolParameters parameters,
                              Jbig2Work& work, std::vector<Jbig2Symbol>& exported) {
  return SymbolDecoder(reader, std::move(parameters), work).Decode(exported);
}
