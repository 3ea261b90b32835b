/*
 * Reads and writes text regions, where symbols are placed along strips by coded differences. The
 * decoder goes strip by strip: for each instance it reads the row within the strip and the
 * symbol's number, refines the symbol if asked to, and draws it, which also moves the position
 * along. The numbers come from the one reader in a fixed order, so no read can be moved or left
 * out. The encoder writes the plainest form of the same sequence, and its steps mirror those of
 * Decode.
 */
#include "imaging/jbig2/text.h"

namespace {

// Far outside of every bitmap, and still safe to add to.
constexpr std::int64_t kFar = std::int64_t{1} << 40;

bool IsRight(Jbig2Corner corner) {
  return corner == Jbig2Corner::TOPRIGHT || corner == Jbig2Corner::BOTTOMRIGHT;
}
bool IsBottom(Jbig2Corner corner) {
  return corner == Jbig2Corner::BOTTOMLEFT || corner == Jbig2Corner::BOTTOMRIGHT;
}

class TextDecoder {
 public:
  TextDecoder(Jbig2Reader& reader, const Jbig2TextParameters& parameters, Jbig2Work& work,
              vgl_bitmap& region)
      : reader_(reader), parameters_(parameters), work_(work), region_(region) {}

  // Each round of the inner loop either returns or counts an instance, so the count bounds the
  // work even when the data ends strips early or moves backwards.
  img_status Decode() {
    const Jbig2TextTables& tables = parameters_.tables;
    // The first number is negated and only sets the origin; each strip then adds its own. With
    // LOGSBSTRIPS 3, a coded 2 moves down by 16 rows.
    std::int64_t STRIPT = -ReadStrips();
    std::int64_t FIRSTS = 0;
    std::uint32_t NINSTANCES = 0;
    while (NINSTANCES < parameters_.SBNUMINSTANCES) {
      STRIPT += ReadStrips();
      // Relative to where the previous strip started, not to where it ended.
      FIRSTS += reader_.ReadPlain(Jbig2Kind::IAFS, tables.FS);
      std::int64_t CURS = FIRSTS;
      while (true) {
        // Checked before each instance, so that the sums never grow until they overflow.
        if (std::abs(STRIPT) > kFar || std::abs(FIRSTS) > kFar || std::abs(CURS) > kFar) {
          return IMG_CODING_FAILED;
        }
        const img_status status = PlaceInstance(STRIPT, CURS);
        if (status != IMG_OK) return status;
        ++NINSTANCES;
        // The strip's end is coded behind its last symbol, also when no other follows.
        const Jbig2Number IDS = reader_.Read(Jbig2Kind::IADS, tables.DS);
        if (!IDS || NINSTANCES == parameters_.SBNUMINSTANCES) break;
        // CURS already stands on the symbol's last column, moved there by Draw. After a symbol 10
        // wide at 20 it is 29, and a distance of 3 puts the next one at 32.
        CURS += *IDS + parameters_.SBDSOFFSET;
      }
    }
    return IMG_OK;
  }

 private:
  std::int64_t ReadStrips() {
    return reader_.ReadPlain(Jbig2Kind::IADT, parameters_.tables.DT) *
           (1 << parameters_.LOGSBSTRIPS);
  }

  // An out-of-band value counts as 0 here.
  std::int64_t ReadArithmetic(Jbig2Kind kind) {
    return jb2_decode_int(reader_.mq, (*reader_.contexts)[kind]).value_or(0);
  }

  img_status PlaceInstance(std::int64_t STRIPT, std::int64_t& CURS) {
    std::int64_t CURT = 0;
    // Strips one row high have no row to choose, so nothing is coded for them.
    if (parameters_.LOGSBSTRIPS > 0) {
      CURT = reader_.huffman ? reader_.bits.Read(parameters_.LOGSBSTRIPS)
                             : ReadArithmetic(Jbig2Kind::IAIT);
    }
    const std::int64_t T = STRIPT + CURT;
    const std::size_t id = ReadSymbol();
    // Asked first, so that data that ends early isn't reported as a bad symbol number.
    if (reader_.Failed()) return IMG_END_OF_STREAM;
    if (id >= parameters_.SBSYMS.size()) return IMG_CODING_FAILED;

    const vgl_bitmap* symbol = parameters_.SBSYMS[id].get();
    // Lives until the end of the method because symbol may point to it while it is drawn.
    vgl_bitmap refined;
    if (ReadRefinementFlag()) {
      const img_status status = Refine(*symbol, refined);
      if (status != IMG_OK) return status;
      symbol = &refined;
    }
    // The fixed part makes even empty symbols cost something, so a huge count of them runs out of
    // work too. A symbol of 400 bytes costs 164.
    if (!work_.Spend(64 + symbol->bits.size() / 4)) return IMG_OUT_OF_MEMORY;
    Draw(*symbol, CURS, T);
    // The refined copy is needed for this one instance only; its memory is free for the next.
    work_.GiveBack(refined);
    return IMG_OK;
  }

  // Uses the prefix codes if there are any, otherwise numbers of fixed length, plain or
  // arithmetic. The result may lie beyond the symbols; PlaceInstance checks it.
  std::size_t ReadSymbol() {
    if (parameters_.SBSYMCODES) {
      return static_cast<std::size_t>(parameters_.SBSYMCODES->Read(reader_.bits));
    }
    if (reader_.huffman) return reader_.bits.Read(parameters_.SBSYMCODELEN);
    return jb2_decode_iaid(reader_.mq, reader_.contexts->IAID, parameters_.SBSYMCODELEN);
  }

  bool ReadRefinementFlag() {
    if (!parameters_.SBREFINE) return false;
    if (reader_.huffman) return reader_.bits.Read(1) != 0;
    return ReadArithmetic(Jbig2Kind::IARI) != 0;
  }

  img_status Refine(const vgl_bitmap& symbol, vgl_bitmap& refined) {
    const Jbig2TextTables& tables = parameters_.tables;
    const std::int64_t RDW = reader_.ReadPlain(Jbig2Kind::IARDW, tables.RDW);
    const std::int64_t RDH = reader_.ReadPlain(Jbig2Kind::IARDH, tables.RDH);
    const std::int64_t RDX = reader_.ReadPlain(Jbig2Kind::IARDX, tables.RDX);
    const std::int64_t RDY = reader_.ReadPlain(Jbig2Kind::IARDY, tables.RDY);
    reader_.BeginRefinement(tables.RSIZE);
    if (reader_.Failed()) return IMG_END_OF_STREAM;
    // Must come before the casts below, which would turn a negative size into a huge one.
    if (symbol.width + RDW < 0 || symbol.height + RDH < 0) return IMG_CODING_FAILED;
    if (!work_.Allocate(refined, static_cast<std::uint64_t>(symbol.width + RDW),
                        static_cast<std::uint64_t>(symbol.height + RDH))) {
      return IMG_OUT_OF_MEMORY;
    }
    Jbig2RefineParameters refine;
    refine.GRTEMPLATE = parameters_.SBRTEMPLATE;
    refine.GRAT = parameters_.SBRAT;
    refine.GRREFERENCE = &symbol;
    // The shift rounds down, also below zero: an RDW of -3 gives -2, where a division would give
    // -1.
    refine.GRREFERENCEDX = (RDW >> 1) + RDX;
    refine.GRREFERENCEDY = (RDH >> 1) + RDY;
    return jb2_refine_decode(reader_.mq, reader_.contexts->refinement, refine, work_, refined);
  }

  // The symbol's reference corner comes to lie on (S, T), or on (T, S) when transposed; S then
  // moves along by the symbol's size.
  void Draw(const vgl_bitmap& symbol, std::int64_t& CURS, std::int64_t T) {
    const bool right = IsRight(parameters_.REFCORNER);
    const bool bottom = IsBottom(parameters_.REFCORNER);
    const std::int64_t advance = (parameters_.TRANSPOSED ? symbol.height : symbol.width) - 1;
    const bool advance_first = parameters_.TRANSPOSED ? bottom : right;
    // Corners on the far side are reached by moving first. For TOPRIGHT, a width of 10 and CURS
    // 20, CURS becomes 29 and x goes back to 20; TOPLEFT draws at 20 and moves to 29 afterwards.
    // Both cover the same columns.
    if (advance_first) CURS += advance;
    std::int64_t x = parameters_.TRANSPOSED ? T : CURS;
    std::int64_t y = parameters_.TRANSPOSED ? CURS : T;
    if (right) x -= symbol.width - 1;
    if (bottom) y -= symbol.height - 1;
    img_compose(region_, symbol, x, y, parameters_.SBCOMBOP);
    if (!advance_first) CURS += advance;
  }

  Jbig2Reader& reader_;
  const Jbig2TextParameters& parameters_;
  Jbig2Work& work_;
  vgl_bitmap& region_;
};

}  // namespace

img_status jb2_text_decode(Jbig2Reader& reader, const Jbig2TextParameters& parameters,
                           Jbig2Work& work, vgl_bitmap& region) {
  return TextDecoder(reader, parameters, work, region).Decode();
}

// Writes neither the number of instances nor the end of the arithmetic data; the caller has to
// store the one and flush mq for the other. Decoding needs an SBDSOFFSET of 0, as the distances
// are written without any.
void jb2_text_encode(vgl_mq_encoder& mq, Jbig2Contexts& contexts, int LOGSBSTRIPS, int SBSYMCODELEN,
                     std::span<const Jbig2Symbol> symbols,
                     std::span<const Jbig2Instance> instances) {
  // With LOGSBSTRIPS 3, y = 21 lies in strip 2 at row 5. The shift rounds down, so y = -1 is row 7
  // of strip -1.
  const auto strip = [&](const Jbig2Instance& instance) { return instance.y >> LOGSBSTRIPS; };
  // The origin that Decode reads before the first strip.
  jb2_encode_int(mq, contexts[Jbig2Kind::IADT], 0);
  int last_strip = 0;
  int FIRSTS = 0;
  for (std::size_t i = 0; i < instances.size();) {
    const int this_strip = strip(instances[i]);
    jb2_encode_int(mq, contexts[Jbig2Kind::IADT], this_strip - last_strip);
    last_strip = this_strip;
    jb2_encode_int(mq, contexts[Jbig2Kind::IAFS], instances[i].x - FIRSTS);
    FIRSTS = instances[i].x;
    int CURS = FIRSTS;
    // Moves the outer loop's index on. The first instance belongs to its own strip, so each strip
    // takes at least one and the outer loop ends.
    for (bool first = true; i < instances.size() && strip(instances[i]) == this_strip; ++i) {
      const Jbig2Instance& instance = instances[i];
      if (!first) jb2_encode_int(mq, contexts[Jbig2Kind::IADS], instance.x - CURS);
      first = false;
      if (LOGSBSTRIPS > 0) {
        jb2_encode_int(mq, contexts[Jbig2Kind::IAIT], instance.y - (this_strip << LOGSBSTRIPS));
      }
      jb2_encode_iaid(mq, contexts.IAID, SBSYMCODELEN, instance.id);
      // The last column of the symbol, where Draw leaves CURS as well.
      CURS = instance.x + symbols[instance.id]->width - 1;
    }
    // Needed behind the last strip too, since Decode reads a distance before it looks at the
    // count.
    jb2_encode_int(mq, contexts[Jbig2Kind::IADS], std::nullopt);
  }
}
