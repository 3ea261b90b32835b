// The segments that JBIG2 data are made of (ITU-T T.88 7.2): what stands in front of each one's
// data, reading and writing.
#pragma once

#include <optional>

#include "imaging/bitmap.h"
#include "imaging/jbig2/bits.h"

enum class Jbig2SegmentType : std::uint8_t {
  SymbolDictionary = 0,
  IntermediateTextRegion = 4,
  ImmediateTextRegion = 6,
  ImmediateLosslessTextRegion = 7,
  PatternDictionary = 16,
  IntermediateHalftoneRegion = 20,
  ImmediateHalftoneRegion = 22,
  ImmediateLosslessHalftoneRegion = 23,
  IntermediateGenericRegion = 36,
  ImmediateGenericRegion = 38,
  ImmediateLosslessGenericRegion = 39,
  IntermediateRefinementRegion = 40,
  ImmediateRefinementRegion = 42,
  ImmediateLosslessRefinementRegion = 43,
  PageInformation = 48,
  EndOfPage = 49,
  EndOfStripe = 50,
  EndOfFile = 51,
  Tables = 53,
};

struct vgl_jbig2_segment {
  static constexpr std::uint32_t kUnknownLength = 0xFFFFFFFF;
  // The shortest header: fewer bytes than these can only be padding.
  static constexpr std::size_t kShortest = 11;

  std::uint32_t number = 0;
  Jbig2SegmentType type{};
  std::vector<std::uint32_t> refs{};  // the segments that this one builds on
  std::uint32_t page = 0;             // 0 = for all pages
  std::uint32_t data_length = 0;
};

std::optional<vgl_jbig2_segment> img_jbig2_read_segment_header(Jbig2Bits& bits);

// A whole segment: its header with the data's length, then the data.
void img_jbig2_write_segment(const vgl_jbig2_segment& segment, std::span<const std::uint8_t> data,
                             std::vector<std::uint8_t>& output);

// Where a region lies on its page and how it is combined with what is there.
struct Jbig2RegionInformation {
  static constexpr std::size_t kSize = 17;

  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::uint32_t x = 0;
  std::uint32_t y = 0;
  img_operator combine = img_operator::OR;
};

Jbig2RegionInformation img_jbig2_read_region_information(Jbig2Bits& bits);
void img_jbig2_write_region_information(const Jbig2RegionInformation& information, BitWriter& bits);
