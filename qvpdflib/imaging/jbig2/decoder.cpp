/*
 * Decodes JBIG2 segments into page bitmaps. Feed splits the data into headers and contents and
 * hands each segment to Dispatch, whose readers parse the fields and leave the decoding proper to
 * the jb2 functions. Dictionaries, tables and intermediate regions are kept by segment number for
 * segments that refer to them, so they must come first; immediate regions are drawn on a page,
 * which its page information must have created. One work budget is passed through the decoding.
 * The first error is remembered while reading goes on, and TakePage hands a page out and forgets
 * it.
 */
#include <algorithm>
#include <map>
#include <utility>

#include "imaging/jbig2/halftone.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jbig2/mmr.h"
#include "imaging/jbig2/page.h"
#include "imaging/jbig2/symbols.h"

namespace {

// What later segments may build on.
struct Results {
  // Page 0 marks segments shared by all pages; DropResults leaves them alone.
  std::uint32_t page = 0;
  std::vector<Jbig2Symbol> symbols;
  std::vector<Jbig2Symbol> patterns;
  Jbig2Symbol region;
  std::unique_ptr<vgl_huff_table> table;
  std::unique_ptr<Jbig2Contexts> contexts;  // that a symbol dictionary keeps for the next one

  bool IsEmpty() const {
    return symbols.empty() && patterns.empty() && !region && !table && !contexts;
  }
  // Taken once when the results are stored and again when they go, so stored results must not
  // change in between, or the running total drifts. A bitmap that stands in two lists counts
  // twice.
  std::uint64_t HeldBytes() const {
    std::uint64_t bytes = region ? region->bits.size() : 0;
    if (table) bytes += table->HeldBytes();
    if (contexts) bytes += contexts->HeldBytes();
    for (const auto* list : {&symbols, &patterns}) {
      for (const Jbig2Symbol& bitmap : *list)
        bytes += sizeof(vgl_bitmap) + bitmap->bits.size();
    }
    return bytes;
  }
};

// Entries beyond the template's count stay (0, 0). The caller asks the reader for failure after
// the whole header.
std::array<Jbig2Offset, 4> ReadAdaptivePixels(Jbig2Bits& bits, int GBTEMPLATE) {
  std::array<Jbig2Offset, 4> pixels{};
  for (int i = 0; i < jb2_generic_at_count(GBTEMPLATE); ++i) {
    pixels[i].x = bits.ReadSignedByte();
    pixels[i].y = bits.ReadSignedByte();
  }
  return pixels;
}

std::array<Jbig2Offset, 2> ReadRefinementPixels(Jbig2Bits& bits, int GRTEMPLATE) {
  std::array<Jbig2Offset, 2> pixels{{{-1, -1}, {-1, -1}}};
  // Only template 0 has these bytes in the data; reading them for template 1 would shift all that
  // follows.
  if (GRTEMPLATE != 0) return pixels;
  for (Jbig2Offset& pixel : pixels) {
    pixel.x = bits.ReadSignedByte();
    pixel.y = bits.ReadSignedByte();
  }
  return pixels;
}

// Huffman tables as a segment's flags select them: a standard one, or the next of those in the
// segments that it refers to.
class TableChoice {
 public:
  explicit TableChoice(std::vector<const vgl_huff_table*> custom) : custom_(std::move(custom)) {}

  // The value `custom` stands for a table of the data's own, smaller ones for the standard ones.
  const vgl_huff_table* Choose(int value, int custom, std::initializer_list<int> standard) {
    // Own tables are handed out in the order of the references, so callers must choose in the
    // order of the segment's fields: if the first two fields both say 3, they get the first and
    // the second table. A value that is neither, such as 2 with two standard tables, fails, and so
    // does a missing table.
    if (value == custom && used_ < custom_.size()) return custom_[used_++];
    if (static_cast<std::size_t>(value) < standard.size()) {
      return &img_huff_standard(standard.begin()[value]);
    }
    failed_ = true;
    return nullptr;
  }
  bool Failed() const { return failed_; }

 private:
  std::vector<const vgl_huff_table*> custom_;
  std::size_t used_ = 0;
  bool failed_ = false;
};

constexpr std::size_t kRowCountSize = 4;
constexpr std::uint64_t kPixelsPerResult = 4;  // that is looked at

// Where the data of a generic region ends that doesn't say so: at the first end marker. The
// number of rows follows in four bytes.
std::size_t FindRegionEnd(std::span<const std::uint8_t> data) {
  constexpr std::size_t kFlags = Jbig2RegionInformation::kSize;
  if (data.size() <= kFlags + 1) return data.size();
  const bool MMR = data[kFlags] & 1;
  const std::uint8_t marker[2] = {std::uint8_t(MMR ? 0x00 : 0xFF), std::uint8_t(MMR ? 0x00 : 0xAC)};
  // Adaptive pixels are no code yet.
  const int GBTEMPLATE = data[kFlags] >> 1 & 3;
  // An adaptive pixel at (-1, -84) is stored as FF AC and would pass for the marker, so the search
  // begins behind them.
  const std::size_t header = kFlags + 1 + (MMR ? 0 : 2 * jb2_generic_at_count(GBTEMPLATE));
  const auto begin = data.begin() + std::ptrdiff_t(std::min(header, data.size()));
  const auto end = std::search(begin, data.end(), std::begin(marker), std::end(marker));
  // A marker at offset 100 gives 106 bytes, marker and row count included. Without a marker the
  // sum goes past the end and is cut to all the data.
  return std::min<std::size_t>(std::size_t(end - data.begin()) + 2 + kRowCountSize, data.size());
}

constexpr std::uint8_t kFileId[8] = {0x97, 'J', 'B', '2', 0x0D, 0x0A, 0x1A, 0x0A};

}  // namespace

// Lives as long as the decoder, so segments of an earlier Feed can be referred to by a later one.
// Whoever changes results_ or pages_ must keep the held totals in step.
class vgl_jbig2_decoder::State {
 public:
  explicit State(const Limits& limits) : work_(limits) {}

  bool Feed(std::span<const std::uint8_t> data);
  vgl_bitmap TakePage(std::uint32_t number);
  int PageCount() const { return page_count_; }
  img_status Status() const { return status_; }

 private:
  std::span<const std::uint8_t> TakeData(vgl_jbig2_segment& segment, Jbig2Bits& bits);
  void FeedSegment(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data);
  img_status Dispatch(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data,
                      Results& results);

  img_status ReadPageInformation(const vgl_jbig2_segment& segment,
                                 std::span<const std::uint8_t> data);
  img_status ReadEndOfStripe(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data);
  img_status ReadTable(std::span<const std::uint8_t> data, Results& results);
  img_status ReadSymbolDictionary(const vgl_jbig2_segment& segment,
                                  std::span<const std::uint8_t> data, Results& results);
  img_status ReadPatternDictionary(std::span<const std::uint8_t> data, Results& results);

  // The region decoders fill `region`, which has its size already.
  img_status ReadRegion(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data,
                        bool immediate, Results& results);
  img_status ReadTextRegion(const vgl_jbig2_segment& segment, Jbig2Bits& bits, vgl_bitmap& region);
  img_status ReadHalftoneRegion(const vgl_jbig2_segment& segment, Jbig2Bits& bits,
                                vgl_bitmap& region);
  img_status ReadGenericRegion(Jbig2Bits& bits, vgl_bitmap& region);
  img_status ReadRefinementRegion(const vgl_jbig2_segment& segment,
                                  const Jbig2RegionInformation& information, Jbig2Bits& bits,
                                  vgl_bitmap& region);

  void DropResults(std::uint32_t page);
  // Null for a page that had no page information or was taken already.
  Jbig2Page* FindPage(std::uint32_t number) {
    const auto found = pages_.find(number);
    return found == pages_.end() ? nullptr : &found->second;
  }
  // Zero for an unknown page lets FeedSegment subtract before and add after, even if the segment
  // creates the page.
  std::uint64_t HeldByPage(std::uint32_t number) {
    const Jbig2Page* const page = FindPage(number);
    return page ? page->HeldBytes() : 0;
  }
  // Calls `use` for each segment that this one refers to and that is still there.
  template <class Use>
  void ForEachReferred(const vgl_jbig2_segment& segment, Use use) const {
    // The order of the references is kept, since symbol numbers and table choices depend on it.
    // Missing segments are passed over without an error.
    for (const std::uint32_t ref : segment.refs) {
      const auto found = results_.find(ref);
      if (found != results_.end()) use(found->second);
    }
  }
  // The symbols or patterns of all those segments in a row; false beyond the limits.
  bool Gather(const vgl_jbig2_segment& segment, std::vector<Jbig2Symbol> Results::*list,
              std::vector<Jbig2Symbol>& bitmaps) {
    // Only the pointers are copied, so only they are charged; the bitmaps stay shared with the
    // dictionaries. After a refusal nothing more is added, but the list may be filled in part.
    bool good = true;
    ForEachReferred(segment, [&](const Results& results) {
      const std::vector<Jbig2Symbol>& more = results.*list;
      good = good && work_.Take(more.size() * sizeof(Jbig2Symbol));
      if (good) bitmaps.insert(bitmaps.end(), more.begin(), more.end());
    });
    return good;
  }
  TableChoice ReferredTables(const vgl_jbig2_segment& segment) const {
    std::vector<const vgl_huff_table*> tables;
    ForEachReferred(segment, [&](const Results& results) {
      if (results.table) tables.push_back(results.table.get());
    });
    return TableChoice(std::move(tables));
  }

  Jbig2Work work_;
  std::map<std::uint32_t, Results> results_;  // by segment number
  std::uint64_t held_by_results_ = 0;
  std::map<std::uint32_t, Jbig2Page> pages_;
  std::uint64_t held_by_pages_ = 0;
  // Grows with each new page number and does not shrink when a page is taken.
  int page_count_ = 0;
  img_status status_ = IMG_OK;
  bool end_of_file_ = false;
};

// ---- Segments ------------------------------------------------------------------

bool vgl_jbig2_decoder::State::Feed(std::span<const std::uint8_t> data) {
  work_.AddInput(data.size());
  end_of_file_ = false;
  // Cleared so that the return value speaks of this call alone; an older error is put back at the
  // end.
  const img_status status_before = std::exchange(status_, IMG_OK);

  Jbig2Bits bits(data);
  bool headers_first = false;
  if (data.size() > std::size(kFileId) &&
      std::equal(std::begin(kFileId), std::end(kFileId), data.begin())) {
    bits.Take(std::size(kFileId));
    const int flags = bits.ReadByte();
    // Bit 0 clear means that all headers come first and the data of the segments follow in the
    // same order.
    headers_first = !(flags & 1);
    // Bit 1 clear means that a page count of four bytes follows. It is skipped, as pages are
    // counted when they appear.
    if (!(flags & 2)) bits.Read(32);  // number of pages
  }
  std::vector<vgl_jbig2_segment> waiting;
  while (!end_of_file_ && !work_.IsOver() && bits.Rest().size() >= vgl_jbig2_segment::kShortest) {
    std::optional<vgl_jbig2_segment> segment = img_jbig2_read_segment_header(bits);
    if (!segment) {
      // Without a header the start of the next segment is unknown, so reading cannot go on.
      status_ = IMG_END_OF_STREAM;
      break;
    }
    if (headers_first) {
      // Ends the list of headers here; the loop over the waiting ones doesn't ask for it, or no
      // data would be read.
      end_of_file_ = segment->type == Jbig2SegmentType::EndOfFile;
      waiting.push_back(std::move(*segment));
    } else {
      const std::span<const std::uint8_t> segment_data = TakeData(*segment, bits);
      FeedSegment(*segment, segment_data);
    }
  }
  for (vgl_jbig2_segment& segment : waiting) {
    if (work_.IsOver()) break;
    const std::span<const std::uint8_t> segment_data = TakeData(segment, bits);
    FeedSegment(segment, segment_data);
  }
  const bool good = status_ == IMG_OK;
  if (status_before != IMG_OK) status_ = status_before;
  return good;
}

// Whatever a segment's decoder makes of its data, the next segment begins behind them.
std::span<const std::uint8_t> vgl_jbig2_decoder::State::TakeData(vgl_jbig2_segment& segment,
                                                                 Jbig2Bits& bits) {
  // Only the data can tell the length; the row count behind the marker is taken along for
  // ReadRegion.
  if (segment.data_length == vgl_jbig2_segment::kUnknownLength) {
    return bits.Take(FindRegionEnd(bits.Rest()));
  }
  const std::span<const std::uint8_t> data = bits.Take(segment.data_length);
  if (data.size() < segment.data_length && status_ == IMG_OK) status_ = IMG_END_OF_STREAM;
  return data;
}

void vgl_jbig2_decoder::State::FeedSegment(const vgl_jbig2_segment& segment,
                                           std::span<const std::uint8_t> data) {
  Results results;
  results.page = segment.page;
  // The segment may create, replace or enlarge its page, so the page's old share is taken out
  // first and its new one added afterwards.
  held_by_pages_ -= HeldByPage(segment.page);
  const img_status status = Dispatch(segment, data, results);
  held_by_pages_ += HeldByPage(segment.page);
  if (status != IMG_OK && status_ == IMG_OK) status_ = status;
  // Partial results of a failed segment are kept too, for later segments to use.
  if (!results.IsEmpty()) {
    held_by_results_ += results.HeldBytes();
    // A number used again replaces the older results: with 1000 bytes before and 600 now, the
    // total drops by 400. A new number starts from an empty entry, which counts 0.
    Results& place = results_[segment.number];
    held_by_results_ -= place.HeldBytes();
    place = std::move(results);
  }
  // What decoding needed for itself is over; results and pages are what goes on being held.
  work_.KeepOnly(held_by_results_ + held_by_pages_);
}

img_status vgl_jbig2_decoder::State::Dispatch(const vgl_jbig2_segment& segment,
                                              std::span<const std::uint8_t> data,
                                              Results& results) {
  using Type = Jbig2SegmentType;
  switch (segment.type) {
    case Type::SymbolDictionary:
      return ReadSymbolDictionary(segment, data, results);
    case Type::PatternDictionary:
      return ReadPatternDictionary(data, results);
    case Type::Tables:
      return ReadTable(data, results);
    case Type::IntermediateTextRegion:
    case Type::IntermediateHalftoneRegion:
    case Type::IntermediateGenericRegion:
    case Type::IntermediateRefinementRegion:
      return ReadRegion(segment, data, false, results);
    case Type::ImmediateTextRegion:
    case Type::ImmediateLosslessTextRegion:
    case Type::ImmediateHalftoneRegion:
    case Type::ImmediateLosslessHalftoneRegion:
    case Type::ImmediateGenericRegion:
    case Type::ImmediateLosslessGenericRegion:
    case Type::ImmediateRefinementRegion:
    case Type::ImmediateLosslessRefinementRegion:
      return ReadRegion(segment, data, true, results);
    case Type::PageInformation:
      return ReadPageInformation(segment, data);
    case Type::EndOfPage:
      // Dropping looks at all results, so many of these segments over a long list would cost much;
      // the work is paid for before it is done.
      if (!work_.Spend(results_.size() * kPixelsPerResult)) return IMG_OUT_OF_MEMORY;
      DropResults(segment.page);
      return IMG_OK;
    case Type::EndOfStripe:
      return ReadEndOfStripe(segment, data);
    case Type::EndOfFile:
      end_of_file_ = true;
      return IMG_OK;
  }
  return IMG_OK;  // profiles, comments, and what others may add
}

// Only segments of the same page may refer to a page's segments.
void vgl_jbig2_decoder::State::DropResults(std::uint32_t page) {
  if (page == 0) return;
  std::erase_if(results_, [&](const auto& entry) {
    if (entry.second.page != page) return false;
    held_by_results_ -= entry.second.HeldBytes();
    return true;
  });
}

img_status vgl_jbig2_decoder::State::ReadPageInformation(const vgl_jbig2_segment& segment,
                                                         std::span<const std::uint8_t> data) {
  Jbig2Bits bits(data);
  Jbig2Page page(bits);
  if (bits.Failed()) return IMG_END_OF_STREAM;
  // A second information for a page replaces it with all that was drawn; only a new number counts.
  if (pages_.insert_or_assign(segment.page, std::move(page)).second) ++page_count_;
  return IMG_OK;
}

img_status vgl_jbig2_decoder::State::ReadEndOfStripe(const vgl_jbig2_segment& segment,
                                                     std::span<const std::uint8_t> data) {
  Jbig2Bits bits(data);
  const std::uint32_t last_row = bits.Read(32);
  if (bits.Failed()) return IMG_END_OF_STREAM;
  Jbig2Page* page = FindPage(segment.page);
  return page ? page->EndStripe(last_row, work_) : IMG_OK;
}

img_status vgl_jbig2_decoder::State::ReadTable(std::span<const std::uint8_t> data,
                                               Results& results) {
  if (!work_.Take(data.size() * vgl_huff_table::kBytesPerByte)) return IMG_OUT_OF_MEMORY;
  std::optional<vgl_huff_table> table = img_huff_read_table(data);
  if (!table) return IMG_CODING_FAILED;
  results.table = std::make_unique<vgl_huff_table>(std::move(*table));
  return IMG_OK;
}

// ---- Dictionaries --------------------------------------------------------------

img_status vgl_jbig2_decoder::State::ReadSymbolDictionary(const vgl_jbig2_segment& segment,
                                                          std::span<const std::uint8_t> data,
                                                          Results& results) {
  Jbig2Reader reader;
  reader.bits = Jbig2Bits(data);
  // A reference, not a copy: Huffman decoding goes on from the very position where the header
  // ends.
  Jbig2Bits& bits = reader.bits;
  const int flags = static_cast<int>(bits.Read(16));
  const bool uses_contexts = flags >> 8 & 1;
  const bool keeps_contexts = flags >> 9 & 1;
  reader.huffman = flags & 1;

  Jbig2SymbolParameters parameters;
  parameters.SDREFAGG = flags >> 1 & 1;
  parameters.SDTEMPLATE = flags >> 10 & 3;
  parameters.SDRTEMPLATE = flags >> 12 & 1;
  // The fields must be read in this order, as each one's presence shifts the next. Huffman coded
  // dictionaries have no generic adaptive pixels.
  if (!reader.huffman) parameters.SDAT = ReadAdaptivePixels(bits, parameters.SDTEMPLATE);
  if (parameters.SDREFAGG) parameters.SDRAT = ReadRefinementPixels(bits, parameters.SDRTEMPLATE);
  bits.Read(32);  // number of exported symbols: the export flags say it again
  parameters.SDNUMNEWSYMS = bits.Read(32);
  if (bits.Failed()) return IMG_END_OF_STREAM;

  if (reader.huffman) {
    TableChoice tables = ReferredTables(segment);
    // Height, width, size and instance tables, in the order in which own tables are handed out. In
    // a two-bit field the value 2 is unassigned and fails.
    parameters.SDHUFFDH = tables.Choose(flags >> 2 & 3, 3, {4, 5});
    parameters.SDHUFFDW = tables.Choose(flags >> 4 & 3, 3, {2, 3});
    parameters.SDHUFFBMSIZE = tables.Choose(flags >> 6 & 1, 1, {1});
    parameters.SDHUFFAGGINST = tables.Choose(flags >> 7 & 1, 1, {1});
    if (tables.Failed()) return IMG_CODING_FAILED;
  } else {
    reader.mq = vgl_mq_decoder(bits.Rest());
  }
  if (!Gather(segment, &Results::symbols, parameters.SDINSYMS)) return IMG_OUT_OF_MEMORY;

  auto contexts = std::make_unique<Jbig2Contexts>();
  contexts->generic = jb2_generic_contexts(parameters.SDTEMPLATE);
  contexts->refinement = jb2_refine_contexts(parameters.SDRTEMPLATE);
  if (!work_.Take(contexts->HeldBytes())) return IMG_OUT_OF_MEMORY;
  if (uses_contexts) {
    const Jbig2Contexts* kept = nullptr;
    // The last referred dictionary that kept contexts wins.
    ForEachReferred(segment, [&](const Results& referred) {
      if (referred.contexts) kept = referred.contexts.get();
    });
    // The number of contexts depends on the template, so a different size means another template,
    // and the kept state would not fit.
    if (!kept || kept->generic.size() != contexts->generic.size() ||
        kept->refinement.size() != contexts->refinement.size()) {
      return IMG_CODING_FAILED;
    }
    // Copied, since other dictionaries may start from the same kept state.
    contexts->generic = kept->generic;
    contexts->refinement = kept->refinement;
  }
  reader.contexts = contexts.get();
  const img_status status =
      jb2_symdict_decode(reader, std::move(parameters), work_, results.symbols);
  // Only the generic and refinement contexts are taken over later, so IAID is freed before the
  // rest is stored. By now the contexts hold the state that decoding left them in.
  if (keeps_contexts) {
    contexts->IAID = {};
    results.contexts = std::move(contexts);
  }
  return status;
}

img_status vgl_jbig2_decoder::State::ReadPatternDictionary(std::span<const std::uint8_t> data,
                                                           Results& results) {
  Jbig2Bits bits(data);
  Jbig2PatternParameters parameters;
  const int flags = bits.ReadByte();
  parameters.HDMMR = flags & 1;
  parameters.HDTEMPLATE = flags >> 1 & 3;
  parameters.HDPW = bits.ReadByte();
  parameters.HDPH = bits.ReadByte();
  // The highest gray value, not a count: 15 stands for 16 patterns.
  parameters.GRAYMAX = bits.Read(32);
  if (bits.Failed()) return IMG_END_OF_STREAM;
  return jb2_pattern_decode(bits.Rest(), parameters, work_, results.patterns);
}

// ---- Regions -------------------------------------------------------------------

img_status vgl_jbig2_decoder::State::ReadRegion(const vgl_jbig2_segment& segment,
                                                std::span<const std::uint8_t> data, bool immediate,
                                                Results& results) {
  Jbig2Bits bits(data);
  Jbig2RegionInformation information = img_jbig2_read_region_information(bits);
  if (bits.Failed()) return IMG_END_OF_STREAM;
  // The row count at the end may say that fewer rows came than the header announced: 1000
  // announced and 640 counted give 640. It can't enlarge the region, and it must be known before
  // the bitmap is allocated.
  if (segment.data_length == vgl_jbig2_segment::kUnknownLength && data.size() > kRowCountSize) {
    Jbig2Bits row_count(data.last(kRowCountSize));
    information.height = std::min(information.height, row_count.Read(32));
  }

  vgl_bitmap region;
  if (!work_.Allocate(region, information.width, information.height)) return IMG_OUT_OF_MEMORY;
  img_status status = IMG_OK;
  switch (segment.type) {
    case Jbig2SegmentType::IntermediateTextRegion:
    case Jbig2SegmentType::ImmediateTextRegion:
    case Jbig2SegmentType::ImmediateLosslessTextRegion:
      status = ReadTextRegion(segment, bits, region);
      break;
    case Jbig2SegmentType::IntermediateHalftoneRegion:
    case Jbig2SegmentType::ImmediateHalftoneRegion:
    case Jbig2SegmentType::ImmediateLosslessHalftoneRegion:
      status = ReadHalftoneRegion(segment, bits, region);
      break;
    case Jbig2SegmentType::IntermediateRefinementRegion:
    case Jbig2SegmentType::ImmediateRefinementRegion:
    case Jbig2SegmentType::ImmediateLosslessRefinementRegion:
      status = ReadRefinementRegion(segment, information, bits, region);
      break;
    default:
      status = ReadGenericRegion(bits, region);
      break;
  }
  // Of a damaged region, the part before the damage is still worth showing.
  if (!immediate) {
    // Kept for a later refinement, even when damaged; the caller stores it.
    results.region = std::make_shared<vgl_bitmap>(std::move(region));
    return status;
  }
  Jbig2Page* page = FindPage(segment.page);
  if (!page) return status;
  const img_status drawn = page->Draw(information, std::move(region), work_);
  return status != IMG_OK ? status : drawn;
}

img_status vgl_jbig2_decoder::State::ReadGenericRegion(Jbig2Bits& bits, vgl_bitmap& region) {
  const int flags = bits.ReadByte();
  if (flags & 1) {
    std::size_t used = 0;
    return jb2_mmr_decode(bits.Rest(), work_, region, used);
  }
  Jbig2GenericParameters parameters;
  parameters.GBTEMPLATE = flags >> 1 & 3;
  parameters.TPGDON = flags >> 3 & 1;
  parameters.GBAT = ReadAdaptivePixels(bits, parameters.GBTEMPLATE);
  if (bits.Failed()) return IMG_END_OF_STREAM;
  vgl_mq_decoder mq(bits.Rest());
  std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.GBTEMPLATE);
  return jb2_generic_decode(mq, contexts, parameters, work_, region);
}

img_status vgl_jbig2_decoder::State::ReadRefinementRegion(const vgl_jbig2_segment& segment,
                                                          const Jbig2RegionInformation& information,
                                                          Jbig2Bits& bits, vgl_bitmap& region) {
  const int flags = bits.ReadByte();
  Jbig2RefineParameters parameters;
  parameters.GRTEMPLATE = flags & 1;
  parameters.TPGRON = flags >> 1 & 1;
  parameters.GRAT = ReadRefinementPixels(bits, parameters.GRTEMPLATE);
  if (bits.Failed()) return IMG_END_OF_STREAM;

  // Without a region to refine, what the page shows there is refined.
  Jbig2Symbol referred;
  // The first referred region counts. Holding the pointer keeps it alive while it is read.
  ForEachReferred(segment, [&](const Results& results) {
    if (!referred) referred = results.region;
  });
  parameters.GRREFERENCE = referred.get();
  if (!referred) {
    Jbig2Page* page = FindPage(segment.page);
    // References that lead to no region are an error; the page steps in only when there are none.
    if (!page || !segment.refs.empty()) return IMG_CODING_FAILED;
    parameters.GRREFERENCE = page->Bitmap(work_);
    if (!parameters.GRREFERENCE) return IMG_OUT_OF_MEMORY;
    // The reference is the whole page while the region has its own origin: at x = 200, a shift of
    // -200 lays the region's column 0 on the page's column 200. Widening to 64 bits first keeps
    // the negation from wrapping.
    parameters.GRREFERENCEDX = -std::int64_t{information.x};
    parameters.GRREFERENCEDY = -std::int64_t{information.y};
  }
  vgl_mq_decoder mq(bits.Rest());
  std::vector<vgl_mq_context> contexts = jb2_refine_contexts(parameters.GRTEMPLATE);
  return jb2_refine_decode(mq, contexts, parameters, work_, region);
}

img_status vgl_jbig2_decoder::State::ReadTextRegion(const vgl_jbig2_segment& segment,
                                                    Jbig2Bits& bits, vgl_bitmap& region) {
  const int flags = static_cast<int>(bits.Read(16));
  Jbig2Reader reader;
  reader.huffman = flags & 1;
  Jbig2TextParameters parameters;
  parameters.SBREFINE = flags >> 1 & 1;
  parameters.LOGSBSTRIPS = flags >> 2 & 3;
  parameters.REFCORNER = static_cast<Jbig2Corner>(flags >> 4 & 3);
  parameters.TRANSPOSED = flags >> 6 & 1;
  parameters.SBCOMBOP = static_cast<img_operator>(flags >> 7 & 3);
  // The default pixel is black, so the ground is filled before any symbol is drawn.
  if (flags >> 9 & 1) bmp_fill(region, 0, true);
  const int SBDSOFFSET = flags >> 10 & 31;
  // Five bits with a sign: 15 stays 15, 16 becomes -16, 31 becomes -1.
  parameters.SBDSOFFSET = SBDSOFFSET < 16 ? SBDSOFFSET : SBDSOFFSET - 32;
  parameters.SBRTEMPLATE = flags >> 15 & 1;

  // Present with Huffman coding only; it stands before the adaptive pixels.
  const int huffman_flags = reader.huffman ? static_cast<int>(bits.Read(16)) : 0;
  if (parameters.SBREFINE) parameters.SBRAT = ReadRefinementPixels(bits, parameters.SBRTEMPLATE);
  parameters.SBNUMINSTANCES = bits.Read(32);
  if (bits.Failed()) return IMG_END_OF_STREAM;

  std::vector<Jbig2Symbol> symbols;
  if (!Gather(segment, &Results::symbols, symbols)) return IMG_OUT_OF_MEMORY;
  parameters.SBSYMS = symbols;
  Jbig2Contexts contexts;
  contexts.refinement = jb2_refine_contexts(parameters.SBRTEMPLATE);
  reader.contexts = &contexts;

  Jbig2PrefixCodes symbol_codes;
  if (reader.huffman) {
    TableChoice tables = ReferredTables(segment);
    // Two bits for each table, from the lowest up, where 3 asks for an own table. The calls below
    // must keep their order, as each may use up one.
    const auto choose = [&](int shift, std::initializer_list<int> standard) {
      return tables.Choose(huffman_flags >> shift & 3, 3, standard);
    };
    Jbig2TextTables& chosen = parameters.tables;
    chosen.FS = choose(0, {6, 7});
    chosen.DS = choose(2, {8, 9, 10});
    chosen.DT = choose(4, {11, 12, 13});
    chosen.RDW = choose(6, {14, 15});
    chosen.RDH = choose(8, {14, 15});
    chosen.RDX = choose(10, {14, 15});
    chosen.RDY = choose(12, {14, 15});
    chosen.RSIZE = tables.Choose(huffman_flags >> 14 & 1, 1, {1});
    if (tables.Failed()) return IMG_CODING_FAILED;
    // The symbol codes stand between the header and the instances, so they must be read before the
    // rest goes to the reader.
    symbol_codes = jb2_symcode_read_table(bits, symbols.size());
    if (bits.Failed()) return IMG_END_OF_STREAM;
    parameters.SBSYMCODES = &symbol_codes;
    reader.bits = Jbig2Bits(bits.Rest());
  } else {
    parameters.SBSYMCODELEN = jb2_symcode_length(symbols.size(), false);
    // A code of 3 bits gets 8 contexts; the size must fit the code length given to the text
    // decoder.
    contexts.IAID.resize(std::size_t{1} << parameters.SBSYMCODELEN);
    reader.mq = vgl_mq_decoder(bits.Rest());
  }
  return jb2_text_decode(reader, parameters, work_, region);
}

img_status vgl_jbig2_decoder::State::ReadHalftoneRegion(const vgl_jbig2_segment& segment,
                                                        Jbig2Bits& bits, vgl_bitmap& region) {
  Jbig2HalftoneParameters parameters;
  const int flags = bits.ReadByte();
  parameters.HMMR = flags & 1;
  parameters.HTEMPLATE = flags >> 1 & 3;
  parameters.HENABLESKIP = flags >> 3 & 1;
  const int HCOMBOP = flags >> 4 & 7;
  // Three bits can say up to 7, but the operators end at REPLACE, so larger values are refused
  // before the cast.
  if (HCOMBOP > static_cast<int>(img_operator::REPLACE)) return IMG_CODING_FAILED;
  parameters.HCOMBOP = static_cast<img_operator>(HCOMBOP);
  if (flags >> 7 & 1) bmp_fill(region, 0, true);
  parameters.grid.HGW = bits.Read(32);
  parameters.grid.HGH = bits.Read(32);
  // Signed, unlike the grid's size: the grid may begin left of or above the region.
  parameters.grid.HGX = static_cast<std::int32_t>(bits.Read(32));
  parameters.grid.HGY = static_cast<std::int32_t>(bits.Read(32));
  parameters.grid.HRX = static_cast<std::uint16_t>(bits.Read(16));
  parameters.grid.HRY = static_cast<std::uint16_t>(bits.Read(16));
  if (bits.Failed()) return IMG_END_OF_STREAM;

  std::vector<Jbig2Symbol> patterns;
  if (!Gather(segment, &Results::patterns, patterns)) return IMG_OUT_OF_MEMORY;
  // A gray value picks its pattern by the place in this list, so the order of the references
  // matters.
  parameters.HPATS = patterns;
  return jb2_halftone_decode(bits.Rest(), parameters, work_, region);
}

// ---- The decoder ---------------------------------------------------------------

vgl_bitmap vgl_jbig2_decoder::State::TakePage(std::uint32_t number) {
  // Number 0 takes the lowest page left: with pages 2 and 5, two such calls give 2 and then 5.
  const auto found = number == 0 ? pages_.begin() : pages_.find(number);
  if (found == pages_.end()) return {};
  // Subtracted before Take, while the page still counts what was added for it.
  held_by_pages_ -= found->second.HeldBytes();
  vgl_bitmap bitmap = found->second.Take(work_);
  // An empty bitmap from a page that exists is reported as lack of memory, unless an earlier error
  // stands.
  if (bitmap.bits.empty() && status_ == IMG_OK) status_ = IMG_OUT_OF_MEMORY;
  pages_.erase(found);
  return bitmap;
}

vgl_jbig2_decoder::vgl_jbig2_decoder(const Limits& limits)
    : state_(std::make_unique<State>(limits)) {}
// Defined here, where State is complete, as unique_ptr needs that to destroy it.
vgl_jbig2_decoder::~vgl_jbig2_decoder() = default;

// False concerns this data alone; Status tells the first error of all calls.
bool vgl_jbig2_decoder::img_jbig2_dec_feed(std::span<const std::uint8_t> data) {
  return state_->Feed(data);
}

int vgl_jbig2_decoder::img_jbig2_dec_page_count() const {
  return state_->PageCount();
}

// Moves the page out, so asking a second time gives an empty bitmap, while the page count stays.
vgl_bitmap vgl_jbig2_decoder::img_jbig2_dec_get_page(int number) {
  return state_->TakePage(static_cast<std::uint32_t>(number));
}

img_status vgl_jbig2_decoder::Status() const {
  return state_->Status();
}
