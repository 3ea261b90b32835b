// Print drivers shade an area by painting one small mask in two nested `for` loops. By default such
// a grid becomes one mask of the same look (output/mask_grid.h). A user may have something simpler.
#include <algorithm>
#include <bit>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/graphics/images.h"

namespace {

// Judges operators only. An executable name counts as what it stands for now, so a redefined
// `scale` isn't taken for the operator; numbers, strings and names without a value pass.
bool OnlyPlacesAMask(psInterpreter& ps, const psObject& body) {
  constexpr std::string_view allowed[] = {"gsave", "grestore",  "translate", "scale", "true",
                                          "index", "imagemask", "[",         "]"};
  return std::ranges::all_of(body.AsArray(), [&](const psObject& element) {
    const bool is_call = element.Is(psType::Name) && element.IsExecutable();
    const psObject* value = is_call ? ps.Lookup(element.AsName()) : &element;
    return !value || !value->Is(psType::Operator) ||
           std::ranges::count(allowed, value->AsOperator().name) > 0;
  });
}

// A `for` from 0 by 2 to 5 has trunc(5 / 2) + 1 = 3 rounds. A step that truncates to 0 gives no
// rounds, and the caller then leaves the grid alone.
double RoundsOf(const psFrame& loop) {
  const double step = std::trunc(loop.increment);
  return step == 0 ? 0 : std::trunc((loop.limit - loop.initial) / step) + 1;
}

// Rows of about the share of zero bits that the tile has.
void FillWithCoverage(ByteView tile, bool paints_ones, std::size_t row_bytes,
                      std::span<std::uint8_t> mask) {
  constexpr std::uint8_t patterns[] = {0xFF, 0xFE, 0xEE, 0xDD, 0xAD, 0xAA,
                                       0xAA, 0x52, 0x22, 0x11, 0x01, 0x00};
  // After so many rows the rotation starts again from the unturned pattern.
  constexpr std::size_t periods[] = {1, 8, 4, 4, 8, 2, 2, 8, 4, 4, 8, 1};
  std::size_t zeros = 0;
  for (const std::uint8_t byte : tile)
    zeros += static_cast<std::size_t>(8 - std::popcount(byte));
  // The caller has made sure that the tile isn't empty. Bits that pad its rows count too: 16 zeros
  // in 8 bytes are 25 percent, which gives index 3, and 100 percent gives 11, the last entry.
  const std::size_t percent = 100 * zeros / (8 * tile.size());
  const std::size_t index = percent == 0 ? 0 : percent / 10 + 1;
  const auto pattern = static_cast<std::uint8_t>(paints_ones ? patterns[index] : ~patterns[index]);
  for (std::size_t row = 0; row * row_bytes < mask.size(); ++row) {
    std::ranges::fill(mask.subspan(row * row_bytes, row_bytes),
                      std::rotr(pattern, static_cast<int>(row % periods[index])));
  }
}

}  // namespace

bool psReplaceMaskTiles(psInterpreter& ps, psImageRequest& request) {
  constexpr double largest_mask = 10'000'000;
  const psMaskReplacement mode = ps.Settings().mask_replacement;
  if (mode == psMaskReplacement::Keep) return true;

  std::vector<psFrame*> loops;
  for (psFrame& frame : ps.Frames()) {
    if (frame.kind && frame.kind->role == psFrameKind::Role::Loop) loops.push_back(&frame);
  }
  const auto is_for = [](const psFrame* loop) { return loop->kind->name == "for"; };
  // Here the request is only marked, and further loops may surround the two innermost ones; the
  // other modes need exactly two.
  if (mode == psMaskReplacement::Replicate) {
    request.is_tile = loops.size() >= 2 && std::all_of(loops.end() - 2, loops.end(), is_for);
    return true;
  }
  if (loops.size() != 2 || !std::ranges::all_of(loops, is_for) ||
      !OnlyPlacesAMask(ps, loops[1]->body))
    return true;

  const psObject tile = request.sources[0];
  // The inner loop runs along a row and the outer one from row to row: a tile 8 samples wide in 10
  // rounds makes 80, or 10 bytes. Doubles hold products that an int could not, until the size is
  // checked.
  const double width = request.width * RoundsOf(*loops[1]),
               height = request.height * RoundsOf(*loops[0]);
  const double row_bytes = std::ceil(width / 8);
  if (!tile.Is(psType::String) || request.width < 1 || request.height < 1 || width < 1 ||
      height < 1 || tile.Length() != std::ceil(request.width / 8.0) * request.height ||
      row_bytes * height >= largest_mask) {
    return true;
  }
  // With the limit a step behind the control value, no further round begins. This has to follow
  // RoundsOf, which reads the old limit, and precede the return for Empty, which must end the
  // loops as well.
  for (psFrame* loop : loops)
    loop->limit = loop->control - loop->increment;
  if (mode == psMaskReplacement::Empty) return false;

  const bool paints_ones = request.decode[0] != 0;
  const psObject mask = ps.Memory().NewString(static_cast<std::int64_t>(row_bytes * height));
  if (mode == psMaskReplacement::Solid) {
    std::ranges::fill(mask.AsBytes(), paints_ones ? 0xFF : 0);
  } else {
    FillWithCoverage(tile.AsBytes(), paints_ones, static_cast<std::size_t>(row_bytes),
                     mask.AsBytes());
  }
  request.sources = {mask};
  request.width = static_cast<int>(width);
  request.height = static_cast<int>(height);
  // The grid goes up from its first cell, however the rows of that one lie.
  if (request.matrix.d < 0) {
    // With d = -8 and f = 8, the heights 0 to 1 fall on rows 8 to 0; with d = 8 and f = 0, they
    // fall on rows 0 to 8.
    request.matrix.f += request.matrix.d;
    request.matrix.d = -request.matrix.d;
  }
  return true;
}
