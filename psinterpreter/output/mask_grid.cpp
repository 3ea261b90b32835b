/*
 * Gathers masks that differ only in their place on the page and joins them into one larger mask.
 * Add keeps the first tile whole and of the others just the place; when it refuses one, the caller
 * has to call Finish before that tile can begin a new grid. Finish measures the places in samples
 * of the first tile, paints all tiles into one bitmap and stretches the first tile's matrix over
 * it. Where the places don't fall on whole samples, or the bitmap would be too large or too
 * sparse, the tiles are emitted one by one in their order.
 */
#include "psinterpreter/output/mask_grid.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "psinterpreter/objects/memory.h"

namespace {

// The bytes are compared last, and not at all when both records share their samples.
bool HasSamePicture(const psImageRecord& one, const psImageRecord& other) {
  const psSamples &a = *one.samples, &b = *other.samples;
  return a.width == b.width && a.height == b.height && one.Decode == other.Decode &&
         one.clip == other.clip && one.color == other.color && (&a == &b || a.bytes == b.bytes);
}

// In samples of the first tile, from its upper left one.
struct Cell {
  int column;
  int row;
};

// Nothing when a tile doesn't lie on the samples of the others.
std::optional<Cell> FindCell(const psSamples& tile, const qvMatrix& to_tile, double dx, double dy) {
  // The bound keeps the rounded values well within an int; the tolerance is a hundredth of a
  // sample.
  constexpr double tolerance = 0.01, furthest = 1e6;
  // The inverse matrix turns a distance on the page into parts of the unit square that a tile
  // fills. For a tile 4 units and 8 samples wide, 6 units are 1.5 tiles or 12 columns; 6.1 units
  // give 12.2 and are refused. Rows count downwards while the square's y runs up, hence the minus.
  const double column = (to_tile.a * dx + to_tile.c * dy) * tile.width;
  const double row = -(to_tile.b * dx + to_tile.d * dy) * tile.height;
  const auto is_whole = [](double value) {
    return std::fabs(value) < furthest && std::fabs(value - std::round(value)) < tolerance;
  };
  if (!is_whole(column) || !is_whole(row)) return std::nullopt;
  return Cell{static_cast<int>(std::lround(column)), static_cast<int>(std::lround(row))};
}

// The samples that it paints are ones.
Bytes PaintedSamples(const psImageRecord& mask) {
  const psSamples& samples = *mask.samples;
  Bytes painted = samples.bytes;
  if (mask.Decode[0] == 0) std::ranges::transform(painted, painted.begin(), std::bit_not());
  const std::size_t row = samples.RowBytes();
  // The bits behind the last sample of a row are cleared, or the flip above would make them paint
  // into the neighbouring tile. A row of 12 samples has 2 bytes and 4 spare bits, so its last byte
  // is masked with 0xF0.
  const int spare = static_cast<int>(8 * row) - samples.width;
  for (std::size_t end = row; end <= painted.size(); end += row)
    painted[end - 1] &= static_cast<std::uint8_t>(0xFF << spare);
  return painted;
}

void PaintTile(const Bytes& tile, std::size_t tile_row, Cell at, psSamples& grid) {
  const auto grid_row = static_cast<std::size_t>(grid.RowBytes());
  const int shift = at.column % 8;
  std::size_t to =
      static_cast<std::size_t>(at.row) * grid_row + static_cast<std::size_t>(at.column) / 8;
  for (std::size_t from = 0; from < tile.size(); from += tile_row, to += grid_row) {
    for (std::size_t i = 0; i < tile_row; ++i) {
      // At column 11 a tile begins in byte 1, shifted by 3. 0xFF becomes 0x1FE0: 0x1F goes into
      // this byte and 0xE0 into the next. Or-ing keeps what overlapping tiles have painted.
      const int bits = tile[from + i] << 8 >> shift;
      grid.bytes[to + i] |= static_cast<std::uint8_t>(bits >> 8);
      // At the end of the last row there may be no next byte. Nothing spills there, as
      // PaintedSamples has cleared the spare bits.
      if (bits & 0xFF) grid.bytes[to + i + 1] |= static_cast<std::uint8_t>(bits);
    }
  }
}

}  // namespace

bool psMaskGrid::Add(const psImageRecord& tile) {
  constexpr std::size_t most_tiles = 1 << 20;
  const auto has_same_shape = [](const qvMatrix& a, const qvMatrix& b) {
    return a.a == b.a && a.b == b.b && a.c == b.c && a.d == b.d;
  };
  // An empty grid takes any tile, which then sets the shape and picture for the rest. A refusal
  // leaves the grid as it was.
  if (places_.empty()) {
    first_ = tile;
  } else if (places_.size() == most_tiles || !has_same_shape(first_.matrix, tile.matrix) ||
             !HasSamePicture(first_, tile)) {
    return false;
  }
  places_.push_back({tile.matrix.e, tile.matrix.f});
  return true;
}

void psMaskGrid::Clear() {
  places_.clear();
  first_ = {};
}

void psMaskGrid::Finish(psMemory& memory, const std::function<void(psImageRecord)>& emit) {
  constexpr double largest_mask = 8 * 10'000'000, most_work = 1e8;  // samples, bytes
  constexpr double most_room = 16;                                  // for each painted sample
  // Emptied before anything can throw; the local copies serve from here on.
  const std::vector<Place> places = std::exchange(places_, {});
  if (places.empty()) return;
  psImageRecord tile = std::move(first_);
  const psSamples& samples = *tile.samples;
  const auto emit_each = [&] {
    for (const Place& place : places) {
      tile.matrix.e = place.x;
      tile.matrix.f = place.y;
      emit(tile);
    }
  };
  const std::optional<qvMatrix> to_tile = tile.matrix.Inverse();
  const auto count = static_cast<double>(places.size());
  // A single tile gains nothing, a flat matrix can't be inverted, and interpolation would blend
  // samples across the borders of tiles.
  if (places.size() == 1 || !to_tile || tile.Interpolate ||
      count * static_cast<double>(samples.bytes.size()) > most_work)
    return emit_each();

  std::vector<Cell> cells;
  for (const Place& place : places) {
    const auto cell = FindCell(samples, *to_tile, place.x - tile.matrix.e, place.y - tile.matrix.f);
    if (!cell) return emit_each();
    cells.push_back(*cell);
  }
  // The first tile needn't be the upper left one, so `left` and `top` may be negative.
  const auto [left, right] = std::ranges::minmax(cells, {}, &Cell::column);
  const auto [top, bottom] = std::ranges::minmax(cells, {}, &Cell::row);
  // For tiles 8 samples wide at columns 0, 10 and 20 this is 20 - 0 + 8 = 28. As doubles, the
  // product below can't overflow.
  const double columns = right.column - left.column + samples.width;
  const double rows = bottom.row - top.row + samples.height;
  // Two tiles of 8 by 8 allow 16 * 2 * 64 = 2048 samples. Side by side 100 columns apart they need
  // 108 * 8 = 864 and are joined; at 300 columns it is 2464, and they go singly.
  if (columns * rows > std::min(largest_mask, most_room * count * samples.width * samples.height))
    return emit_each();

  auto grid = std::make_shared<psSamples>();
  grid->width = static_cast<int>(columns);
  grid->height = static_cast<int>(rows);
  grid->bits = 1;
  const std::size_t size = grid->RowBytes() * static_cast<std::size_t>(grid->height);
  grid->charge = psCharge(memory, sizeof(psSamples) + size);
  grid->bytes.resize(size);
  const Bytes painted = PaintedSamples(tile);
  for (const Cell& cell : cells)
    PaintTile(painted, samples.RowBytes(), {cell.column - left.column, cell.row - top.row}, *grid);
  // Back to the tile's own meaning of zero and one. The gaps, zero until now, become ones, which
  // this Decode doesn't paint.
  if (tile.Decode[0] == 0) std::ranges::transform(grid->bytes, grid->bytes.begin(), std::bit_not());

  // The first row lies at the top of the unit square.
  const double width = samples.width, height = samples.height;
  // Maps the unit square of the grid into that of the first tile, then onto the page. With 8 rows
  // in a tile, 18 in the grid and `top` 0, the height is 2.25 and the lower edge 1 - 18 / 8 =
  // -1.25, so the upper edge stays at 1.
  tile.matrix =
      qvMatrix{
          columns / width, 0, 0, rows / height, left.column / width, 1 - (top.row + rows) / height}
          .Then(tile.matrix);
  // `samples` refers to what is replaced here and mustn't be used after this.
  tile.samples = std::move(grid);
  emit(std::move(tile));
}
