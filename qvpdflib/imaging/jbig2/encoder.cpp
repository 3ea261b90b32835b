/*
 * Codes a bitmap as the JBIG2 segments of a single page. PageWriter appends segments to one byte
 * vector, page information first, and hands out the numbers by which later segments refer to
 * earlier ones. A page goes out either as one generic region, or as text followed by what the text
 * left over; the lossy way also builds a second stream with a halftone and keeps the shorter.
 * vgl_jbig2_writer gathers rows into a bitmap and takes the generic way.
 */
#include <algorithm>
#include <numeric>

#include "imaging/jbig2/analysis.h"
#include "imaging/jbig2/halftone.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jbig2/mmr.h"
#include "imaging/jbig2/segment.h"

namespace {

using Bytes = std::vector<std::uint8_t>;
using Refs = std::vector<std::uint32_t>;

bool IsWhite(const vgl_bitmap& bitmap) {
  return std::all_of(bitmap.bits.begin(), bitmap.bits.end(), [](int byte) { return byte == 0; });
}

void Erase(vgl_bitmap& page, const img_box& box) {
  img_compose(page, bmp_alloc(box.Width(), box.Height()), box.x0, box.y0, img_operator::REPLACE);
}

void EraseSpecks(vgl_bitmap& page) {
  for (const img_box& box : img_find_components(page)) {
    if (img_jbig2_is_speck(box)) Erase(page, box);
  }
}

// Small pictures have too little to teach the largest template.
int ChooseTemplate(const vgl_bitmap& region) {
  constexpr int kSmall = 500;
  // One short side is enough: 500 by 3000 gets template 1 with 8192 contexts, 501 by 501 gets
  // template 0 with 65536.
  return region.width <= kSmall || region.height <= kSmall ? 1 : 0;
}

// The segments of one page.
class PageWriter {
 public:
  PageWriter(const vgl_bitmap& page, Jbig2Coding coding) : MMR_(coding == Jbig2Coding::MMR) {
    constexpr std::uint32_t kPixelsPerMetre = 10'000;
    BitWriter bits;
    bits.Put(static_cast<std::uint32_t>(page.width), 32);
    bits.Put(static_cast<std::uint32_t>(page.height), 32);
    bits.Put(kPixelsPerMetre, 32);
    bits.Put(kPixelsPerMetre, 32);
    bits.Put(0, 8);   // white, regions are combined with OR
    bits.Put(0, 16);  // no stripes
    AddSegment(Jbig2SegmentType::PageInformation, {}, bits.Bytes());
  }

  void AddGenericRegion(const vgl_bitmap& region);
  void AddText(const vgl_jbig2_analysis& analysis, const Jbig2Classes& classes,
               const vgl_bitmap& page);
  void AddHalftone(vgl_bitmap& page, std::span<const img_box> areas) {
    const std::uint32_t patterns =
        AddSegment(Jbig2SegmentType::PatternDictionary, {}, img_jbig2_write_pattern_dict(MMR_));
    AddSegment(Jbig2SegmentType::ImmediateLosslessHalftoneRegion, {patterns},
               img_jbig2_write_halftone_region(page, areas, MMR_));
  }
  Bytes Take() { return std::move(output_); }

 private:
  // Gives back the number of the segment just written. Segments may only refer to lower numbers,
  // so what they refer to is added first.
  std::uint32_t AddSegment(Jbig2SegmentType type, Refs refs, const Bytes& data) {
    img_jbig2_write_segment(
        {.number = next_number_, .type = type, .refs = std::move(refs), .page = 1}, data, output_);
    return next_number_++;
  }

  bool MMR_;
  std::uint32_t next_number_ = 0;
  Bytes output_;
};

void PageWriter::AddGenericRegion(const vgl_bitmap& region) {
  // The page starts out white, so a blank one ends up as page information alone.
  if (IsWhite(region)) return;
  // Whole bytes are coded; the page clips the white columns that this adds.
  vgl_bitmap whole = region;
  // A width of 13 has a stride of 2 and is coded as 16, so the padding bits count as pixels and
  // must be 0. With no partial last byte, CodeRow can take a blank row to its end in one run.
  whole.width = static_cast<int>(region.Stride() * 8);

  BitWriter header;
  img_jbig2_write_region_information({.width = static_cast<std::uint32_t>(whole.width),
                                      .height = static_cast<std::uint32_t>(whole.height)},
                                     header);
  Jbig2GenericParameters parameters;
  parameters.GBTEMPLATE = MMR_ ? 0 : ChooseTemplate(region);
  // Nominal places keep CodeRegion on its fast row coder, and jb2_generic_encode does not refuse
  // them, so its result is not checked below.
  parameters.GBAT = jb2_generic_nominal_at(parameters.GBTEMPLATE);
  // Template 1 gives 2, MMR gives 1. The bit for typical prediction stays 0, in step with TPGDON.
  header.Put(static_cast<std::uint32_t>(parameters.GBTEMPLATE << 1 | (MMR_ ? 1 : 0)), 8);
  for (int i = 0; !MMR_ && i < jb2_generic_at_count(parameters.GBTEMPLATE); ++i) {
    header.Put(static_cast<std::uint8_t>(parameters.GBAT[i].x), 8);
    header.Put(static_cast<std::uint8_t>(parameters.GBAT[i].y), 8);
  }

  Bytes data = std::move(header.Bytes());
  if (MMR_) {
    jb2_mmr_encode(whole, data);
  } else {
    vgl_mq_encoder mq(data);
    std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.GBTEMPLATE);
    jb2_generic_encode(mq, contexts, parameters, whole);
    // The last code bytes reach `data` only here, so this comes before AddSegment.
    mq.img_mq_flush();
  }
  AddSegment(Jbig2SegmentType::ImmediateLosslessGenericRegion, {}, data);
}

// The dictionaries of the symbols, then a text region of the page's size that sets them.
void PageWriter::AddText(const vgl_jbig2_analysis& analysis, const Jbig2Classes& classes,
                         const vgl_bitmap& page) {
  constexpr int kLogStrips = 2;
  // The strip size is stored as its logarithm, 2 for 4 rows. Bits 0 and 1 stay 0: the text is
  // coded arithmetically and without refinement, even when MMR_ is set.
  constexpr std::uint32_t kFlags =
      kLogStrips << 2 | static_cast<std::uint32_t>(Jbig2Corner::TOPLEFT) << 4;

  Refs refs = {AddSegment(Jbig2SegmentType::SymbolDictionary, {},
                          jb2_symdict_encode({}, classes.symbols, MMR_))};
  if (!classes.refined.empty()) {
    // AddSegment gets its own copy of `refs`, so this dictionary refers to just the first one,
    // while the text region refers to both.
    refs.push_back(AddSegment(Jbig2SegmentType::SymbolDictionary, refs,
                              jb2_symdict_encode(classes.symbols, classes.refined, MMR_)));
  }
  std::vector<Jbig2Symbol> symbols;
  // Ids count through the dictionaries in the order of `refs`: after 40 plain symbols the first
  // refined one has id 40. Swapping the lists would set the wrong shapes.
  for (const auto* list : {&classes.symbols, &classes.refined}) {
    for (const Jbig2NewSymbol& symbol : *list)
      symbols.push_back(symbol.bitmap);
  }
  std::vector<Jbig2Instance> instances;
  for (std::size_t i = 0; i < analysis.symbols.size(); ++i) {
    instances.push_back({analysis.symbols[i].x0, analysis.symbols[i].y0, classes.ids[i]});
  }
  std::sort(instances.begin(), instances.end(), [](const auto& a, const auto& b) {
    // Strips are coded from the top down. Rows 5 and 7 both fall in strip 1, so x decides between
    // them; row 8 is in strip 2 and comes later.
    return std::pair(a.y >> kLogStrips, a.x) < std::pair(b.y >> kLogStrips, b.x);
  });

  BitWriter header;
  img_jbig2_write_region_information({.width = static_cast<std::uint32_t>(page.width),
                                      .height = static_cast<std::uint32_t>(page.height)},
                                     header);
  header.Put(kFlags, 16);
  header.Put(static_cast<std::uint32_t>(instances.size()), 32);
  Bytes data = std::move(header.Bytes());
  const int SBSYMCODELEN = jb2_symcode_length(symbols.size(), false);
  Jbig2Contexts contexts;
  contexts.IAID.resize(std::size_t{1} << SBSYMCODELEN);
  vgl_mq_encoder mq(data);
  jb2_text_encode(mq, contexts, kLogStrips, SBSYMCODELEN, symbols, instances);
  mq.img_mq_flush();
  AddSegment(Jbig2SegmentType::ImmediateLosslessTextRegion, std::move(refs), data);
}

Bytes EncodeWithSymbols(const vgl_bitmap& page, Jbig2Coding coding, int threshold, bool lossy) {
  PageWriter writer(page, coding);
  const vgl_jbig2_analysis analysis = img_jbig2_find_symbols(page);
  vgl_bitmap rest = page;
  if (!analysis.symbols.empty()) {
    const Jbig2Classes classes = jb2_symbol_classify(page, analysis.symbols, threshold, lossy);
    writer.AddText(analysis, classes, page);
    for (const img_box& box : analysis.symbols)
      Erase(rest, box);
  }
  if (!lossy) {
    writer.AddGenericRegion(rest);
    return writer.Take();
  }

  // Both versions go on from the same text segments and the same next number.
  PageWriter with_halftone = writer;
  // Copied before EraseSpecks, so the halftone is made from a page that still has its specks.
  vgl_bitmap light_parts = rest;
  if (!analysis.areas.empty()) with_halftone.AddHalftone(light_parts, analysis.areas);
  EraseSpecks(rest);
  EraseSpecks(light_parts);
  writer.AddGenericRegion(rest);
  with_halftone.AddGenericRegion(light_parts);
  Bytes plain = writer.Take();
  Bytes halftone = with_halftone.Take();
  // On a tie the plain version wins, as when there are no areas.
  return halftone.size() < plain.size() ? halftone : plain;
}

}  // namespace

std::vector<std::uint8_t> img_jbig2_encode(const vgl_bitmap& page, Jbig2Coding coding) {
  PageWriter writer(page, coding);
  writer.AddGenericRegion(page);
  return writer.Take();
}

std::vector<std::uint8_t> img_jbig2_encode_symbols(const vgl_bitmap& page, Jbig2Coding coding) {
  const int worth_refining = coding == Jbig2Coding::Arithmetic ? 15 : 0;
  return EncodeWithSymbols(page, coding, worth_refining, false);
}

std::vector<std::uint8_t> img_jbig2_encode_lossy(const vgl_bitmap& page, Jbig2Coding coding,
                                                 int match_threshold) {
  return EncodeWithSymbols(page, coding, match_threshold, true);
}

// ---- Row by row ----------------------------------------------------------------

vgl_jbig2_writer::vgl_jbig2_writer(const Options& options)
    : options_(options),
      page_(bmp_alloc(std::max(options.width, 0), std::max(options.height, 0))) {}

void vgl_jbig2_writer::img_jbig2_enc_add_row(std::span<const std::uint8_t> row) {
  if (next_row_ >= page_.height) return;
  // Bottom-up input with a height of 100 puts the first row in row 99.
  std::uint8_t* const target =
      page_.Row(options_.top_down ? next_row_ : page_.height - 1 - next_row_);
  ++next_row_;
  const std::uint8_t flip = options_.black_is_1 ? 0x00 : 0xFF;
  if (options_.bits_per_pixel == 1) {
    const std::size_t count = std::min(row.size(), page_.Stride());
    for (std::size_t i = 0; i < count; ++i)
      target[i] = row[i] ^ flip;
    // Flipping turns zero padding into ones, which would be coded as black beyond the edge. A
    // width of 13 uses 5 bits of the last byte, and 0xFF00 >> 5 leaves the mask 0xF8.
    if (const int used = page_.width % 8; used != 0) {
      target[page_.Stride() - 1] &= static_cast<std::uint8_t>(0xFF00 >> used);
    }
    return;
  }
  const std::size_t step = static_cast<std::size_t>(options_.bits_per_pixel) / 8;
  // 2 or 4 bits per pixel give a step of 0, which can't be a divisor; the row stays white but
  // still counts.
  if (step == 0) return;
  const std::size_t count = std::min(static_cast<std::size_t>(page_.width), row.size() / step);
  for (std::size_t x = 0; x < count; ++x) {
    // Just the first byte of a pixel decides. With black_is_1 false, 0 is black and 1 to 255 are
    // white.
    const bool black = (row[x * step] != 0) == options_.black_is_1;
    if (black) target[x >> 3] |= static_cast<std::uint8_t>(0x80 >> (x & 7));
  }
}

std::vector<std::uint8_t> vgl_jbig2_writer::img_jbig2_enc_encode() const {
  return img_jbig2_encode(page_, options_.coding);
}
