/*
 * Converts device-independent pictures between indexed, grey, true-colour and black-and-white
 * forms, captures them from a canvas and keeps track of the one colour that isn't drawn. Rows are
 * stored bottom row first, padded to four bytes, in a shared constant buffer: copies of a bitmap
 * share it, and a change of pixels builds a new buffer and then swaps it in. The conversions begin
 * with a check of the rows, because stride and offsets are computed from width, height and depth
 * without further tests. Palette entries and pixels hold blue in the low byte, while a COLORREF
 * holds red there, so mask colours are swapped on their way between the two.
 */
#include "report/objects/pictures/picture_bitmap.h"

#include <algorithm>
#include <array>
#include <unordered_map>
#include <utility>

#include "imaging/files/picture_file.h"
#include "platform/canvas/canvas.h"

namespace {

// The first byte is the lowest, so bytes 10 20 30 (hex) give 0x302010, the same order as a palette
// entry. A fourth byte in 32-bit pixels is ignored.
std::int32_t ColorAt(const std::uint8_t* pixel) {
  return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
}

// Makes a byte of each pixel; nothing changes when `convert` answers a negative number for one.
template <class Convert>
bool ConvertToBytes(qvPictureBitmap& bitmap, const Convert& convert) {
  // The copy carries size, mask and palette along and shares the old rows, which stay readable
  // through `bitmap` during the loop. The source needs 24 or 32 bits, since a smaller depth would
  // make `step` zero or treat indices as colours.
  qvPictureBitmap bytes = bitmap;
  bytes.SetPixelFormat(8);
  const std::size_t step = static_cast<std::size_t>(bitmap.color_depth) / 8;
  Bytes rows(bytes.Stride() * static_cast<std::size_t>(bitmap.height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(bitmap.height); ++y) {
    const std::uint8_t* const from = bitmap.rows->data() + y * bitmap.Stride();
    std::uint8_t* const to = rows.data() + y * bytes.Stride();
    for (std::size_t x = 0; x < static_cast<std::size_t>(bitmap.width); ++x) {
      const int value = convert(from + x * step);
      if (value < 0) return false;
      to[x] = static_cast<std::uint8_t>(value);
    }
  }
  bytes.rows = std::make_shared<const Bytes>(std::move(rows));
  // This replaces the whole bitmap, so callers set a new palette, model or mask only after the
  // conversion.
  bitmap = std::move(bytes);
  return true;
}

}  // namespace

std::vector<std::int32_t> qvGrayRamp(int bits) {
  std::vector<std::int32_t> ramp;
  for (const std::uint32_t color : img_gray_palette(bits))
    ramp.push_back(static_cast<std::int32_t>(color & 0xFFFFFF));
  return ramp;
}

// Rounds the bits of a row up to whole 32-bit words: 3 pixels of 24 bits are 72 bits, (72 + 31) /
// 32 = 3 words, 12 bytes.
std::size_t qvPictureBitmap::Stride() const {
  return (static_cast<std::size_t>(width) * static_cast<std::size_t>(color_depth) + 31) / 32 * 4;
}

bool qvPictureBitmap::HasSoundFormat() const {
  constexpr std::array depths{1, 2, 4, 8, 24, 32};
  return width > 0 && height > 0 && std::ranges::count(depths, color_depth) != 0;
}

// The format is tested before the division, as a zero width would give a zero stride. Dividing the
// size rather than multiplying stride by height also avoids an overflow. Surplus bytes after the
// last row are accepted.
bool qvPictureBitmap::HasRows() const {
  return rows && HasSoundFormat() && rows->size() / Stride() >= static_cast<std::size_t>(height);
}

// An empty palette counts as a ramp too, because GetColors() then supplies one.
bool qvPictureBitmap::HasGrayRamp() const {
  return HasIndices() && color_depth > 0 && GetColors() == qvGrayRamp(color_depth);
}

// No Flate data begins like that.
bool qvPictureBitmap::HasJpeg() const {
  return encoded && !encoded->empty() && encoded->front() == 0xFF;
}

// With a height of 3, row 0 from the top lies at offset 2 * Stride(). Nothing is checked here: the
// caller needs HasRows() and an index from 0 to height - 1.
ByteView qvPictureBitmap::GetRow(int from_top) const {
  return ByteView(*rows).subspan(static_cast<std::size_t>(height - 1 - from_top) * Stride(),
                                 Stride());
}

// Changes only the description of the pixels; the caller must supply matching rows, palette and
// mask. An unsupported depth leaves the fields untouched.
bool qvPictureBitmap::SetPixelFormat(int bits) {
  const bool is_index = bits == 1 || bits == 2 || bits == 4 || bits == 8;
  if (!is_index && bits != 24 && bits != 32) return false;
  model = is_index ? Model::Indexed : bits == 24 ? Model::RGB : Model::Pixels32;
  bits_per_component = std::min(bits, 8);
  bits_per_color = color_depth = bits;
  return true;
}

void qvPictureBitmap::DeriveDepths() {
  if (model == Model::None && !palette.empty()) model = Model::Indexed;
  if (bits_per_component == 0) bits_per_component = color_depth;
  if (model == Model::Indexed || model == Model::Gray || model == Model::CalGray) {
    bits_per_color = color_depth = bits_per_component;
    return;
  }
  // Here the two depths may differ: CMYK with 8-bit components has 32 bits per colour but a
  // color_depth of 24.
  bits_per_color = bits_per_component * (model == Model::CMYK || model == Model::Pixels32 ? 4 : 3);
  color_depth = model == Model::Pixels32 ? 32 : 24;
}

std::vector<std::int32_t> qvPictureBitmap::GetColors() const {
  if (!HasIndices() || color_depth <= 0) return {};
  if (palette.empty()) return qvGrayRamp(color_depth);
  std::vector<std::int32_t> colors = palette;
  // Drops entries that no index of this depth can reach, but doesn't fill up a short palette.
  // Callers must therefore compare an index with the size.
  colors.resize(std::min(colors.size(), std::size_t{1} << color_depth));
  for (std::int32_t& color : colors)
    color &= 0xFFFFFF;
  return colors;
}

// ---- Conversions ----

bool qvPictureBitmap::ConvertToGrayScale() {
  if (!HasRows()) return false;
  if (HasIndices()) {
    // Indexed pixels keep their indices and only the palette turns grey. An empty palette needs no
    // work, since it already stands for the grey ramp.
    for (std::int32_t& color : palette)
      color = qvGrayOf(color) * 0x010101;
  } else {
    ConvertToBytes(*this, [](const std::uint8_t* pixel) { return qvGrayOf(ColorAt(pixel)); });
    palette = qvGrayRamp(8);
  }
  // Set last, because SetPixelFormat() inside the byte conversion chooses the indexed model.
  model = Model::Gray;
  return true;
}

bool qvPictureBitmap::ConvertToShades() {
  // Without indices the pixels already hold their shades, so the answer is true if there are rows
  // at all.
  if (!HasRows() || !HasIndices()) return HasRows();
  // Keeps the old depth, stride and rows for reading, as SetPixelFormat() changes what Stride()
  // returns for this bitmap.
  const qvPictureBitmap indices = *this;
  std::vector<std::int32_t> colors = GetColors();
  const bool is_gray = std::ranges::all_of(
      colors, [](std::int32_t color) { return color == (color & 255) * 0x010101; });
  // The added entries are zero, hence black. This comes after the grey test and before the change
  // of depth, which the size depends on.
  colors.resize(std::size_t{1} << color_depth);  // pixels may have indices beyond the palette
  const int samples = is_gray ? 1 : 3;
  SetPixelFormat(8 * samples);
  palette = is_gray ? qvGrayRamp(8) : std::vector<std::int32_t>();
  const std::size_t depth = static_cast<std::size_t>(indices.color_depth);
  Bytes shades(Stride() * static_cast<std::size_t>(height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y) {
    const std::uint8_t* const from = indices.rows->data() + y * indices.Stride();
    std::uint8_t* to = shades.data() + y * Stride();
    for (std::size_t x = 0; x < static_cast<std::size_t>(width); ++x) {
      const std::size_t bit = x * depth;
      // The shift left, cut to a byte, drops the pixels before this one, and the shift right drops
      // those after it. At depth 2, pixel 2 of 0b00011011 gives 0b10110000 and then 0b10.
      const auto index = static_cast<std::uint8_t>(from[bit / 8] << bit % 8) >> (8 - depth);
      for (int sample = 0; sample < samples; ++sample)
        *to++ = static_cast<std::uint8_t>(colors[static_cast<std::size_t>(index)] >> 8 * sample);
    }
  }
  rows = std::make_shared<const Bytes>(std::move(shades));
  return true;
}

bool qvPictureBitmap::ConvertToBlackAndWhite() {
  // Keeps the doubled width and height within a 32-bit integer.
  constexpr std::int32_t most = 1 << 29;
  if (!HasRows() || color_depth != 24 || width > most || height > most) return false;
  // By quarters of the brightness: the two pixels of the lower and of the upper row.
  constexpr int cells[4][2] = {{0b00, 0b00}, {0b10, 0b01}, {0b01, 0b10}, {0b11, 0b11}};
  const qvPictureBitmap colors = *this;
  width *= 2;
  height *= 2;
  SetPixelFormat(1);
  palette = qvGrayRamp(1);
  Bytes bits(Stride() * static_cast<std::size_t>(height));
  // Each source row is read twice. As rows run from the bottom, an even y is the lower half of the
  // doubled pixel. A grey of 100 falls in quarter 1 and sets the left pixel below and the right
  // one above. Four source pixels share a byte, so source pixel 5 goes to byte 1, shifted by 4.
  for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y) {
    const std::uint8_t* const from = colors.rows->data() + y / 2 * colors.Stride();
    std::uint8_t* const to = bits.data() + y * Stride();
    for (std::size_t x = 0; x < static_cast<std::size_t>(colors.width); ++x)
      to[x / 4] |= static_cast<std::uint8_t>(cells[qvGrayOf(ColorAt(from + 3 * x)) / 64][y % 2]
                                             << (6 - x % 4 * 2));
  }
  rows = std::make_shared<const Bytes>(std::move(bits));
  return true;
}

bool qvPictureBitmap::ConvertToPalette() {
  if (!HasColorRows()) return false;
  // Must be read before the conversion, while the mask is still a colour and not an index.
  const COLORREF hidden = GetMaskColor();
  std::vector<std::int32_t> colors;
  std::unordered_map<std::int32_t, int> indices;
  const bool fits = ConvertToBytes(*this, [&](const std::uint8_t* pixel) {
    const std::int32_t color = ColorAt(pixel);
    // A new colour gets the next free index, in order of first appearance from the bottom row. The
    // 257th colour gets 256, which ends the conversion with the bitmap unchanged.
    const auto [entry, is_new] = indices.try_emplace(color, static_cast<int>(colors.size()));
    if (is_new) colors.push_back(color);
    return entry->second < 256 ? entry->second : -1;
  });
  if (!fits) return false;
  palette = std::move(colors);
  if (hidden != qvNoColor) {
    // The mask becomes the index of the hidden colour; if no pixel has that colour, nothing is
    // left to hide.
    const auto found = indices.find(static_cast<std::int32_t>(qvSwapRedAndBlue(hidden)));
    mask = found != indices.end() ? found->second : no_mask;
  }
  return true;
}

bool qvPictureBitmap::SwapRedAndBlue() {
  if (!HasRows()) return false;
  // Indexed pixels hold no colour bytes to exchange.
  if (HasIndices()) return true;
  Bytes swapped = *rows;
  const std::size_t step = static_cast<std::size_t>(color_depth) / 8;
  for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y) {
    std::uint8_t* const row = swapped.data() + y * Stride();
    for (std::size_t x = 0; x < static_cast<std::size_t>(width); ++x)
      std::swap(row[x * step], row[x * step + 2]);
  }
  rows = std::make_shared<const Bytes>(std::move(swapped));
  return true;
}

bool qvPictureBitmap::AppendBelow(const qvPictureBitmap& lower) {
  if (!HasRows() || !lower.HasRows() || width != lower.width || color_depth != lower.color_depth ||
      mask != lower.mask || soft_mask || lower.soft_mask || image_mask || lower.image_mask ||
      palette != lower.palette || height > INT32_MAX - lower.height) {
    return false;
  }
  Bytes joined;
  // The lower picture comes first, since the bottom row leads the buffer. Copying exactly height
  // rows leaves out surplus bytes, which would otherwise shift the upper picture.
  for (const qvPictureBitmap* const part : {&lower, &std::as_const(*this)}) {
    const std::uint8_t* const first = part->rows->data();
    joined.insert(joined.end(), first, first + Stride() * static_cast<std::size_t>(part->height));
  }
  rows = std::make_shared<const Bytes>(std::move(joined));
  height += lower.height;
  return true;
}

// ---- From a canvas ----

static void PackCanvasRow(std::span<const std::uint32_t> pixels, int depth, std::uint8_t* row) {
  // Bits are only ever set with OR at depth 1, so the row has to arrive zeroed. The leftmost pixel
  // takes the highest bit, and greys from 128 up become 1.
  for (std::size_t x = 0; x < pixels.size(); ++x) {
    const auto color = static_cast<std::int32_t>(pixels[x]);
    if (depth == 1) {
      row[x / 8] |= static_cast<std::uint8_t>(qvGrayOf(color) / 128 << (7 - x % 8));
    } else if (depth == 8) {
      row[x] = static_cast<std::uint8_t>(qvGrayOf(color));
    } else {
      for (std::size_t i = 0; i < 3; ++i)
        row[3 * x + i] = static_cast<std::uint8_t>(color >> 8 * i);
    }
  }
}

qvPictureBitmap qvPictureBitmap::FromCanvas(const qvCanvas& canvas, int depth) {
  qvPictureBitmap bitmap;
  bitmap.width = canvas.Width();
  bitmap.height = canvas.Height();
  // The palette stays empty, so for depths 1 and 8 GetColors() reads the stored values as steps of
  // the grey ramp.
  bitmap.SetPixelFormat(depth);
  Bytes rows(bitmap.Stride() * static_cast<std::size_t>(bitmap.height));
  std::uint8_t* row = rows.data();
  // Walks the canvas from its last row to its first to produce the bottom-up order.
  for (int y = bitmap.height - 1; y >= 0; --y, row += bitmap.Stride())
    PackCanvasRow(canvas.Row(y), depth, row);
  bitmap.rows = std::make_shared<const Bytes>(std::move(rows));
  return bitmap;
}

// ---- The colour that isn't drawn ----

COLORREF qvPictureBitmap::GetMaskColor() const {
  if (mask < 0) return qvNoColor;
  // Without indices the mask is itself a COLORREF and needs no swap.
  if (!HasIndices()) return static_cast<COLORREF>(mask) & 0xFFFFFF;
  const std::vector<std::int32_t> colors = GetColors();
  const auto index = static_cast<std::size_t>(mask);
  return index < colors.size() ? qvSwapRedAndBlue(static_cast<std::uint32_t>(colors[index]))
                               : qvNoColor;
}

// Gives the one visible colour of a two-colour picture whose other colour is hidden: with mask 0
// that is entry 1, with mask 1 entry 0.
COLORREF qvPictureBitmap::GetInk() const {
  if (color_depth != 1 || (mask != 0 && mask != 1) || soft_mask || image_mask || HasJpeg())
    return qvNoColor;
  const std::vector<std::int32_t> colors = GetColors();
  return colors.size() == 2 ? qvSwapRedAndBlue(static_cast<std::uint32_t>(colors[mask == 0]))
                            : qvNoColor;
}

void qvPictureBitmap::SetMaskColor(COLORREF color) {
  const std::vector<std::int32_t> colors = GetColors();
  // GetColors() is empty for pixels without indices, where the colour itself is stored.
  if (color == qvNoColor || colors.empty()) {
    mask = color == qvNoColor ? no_mask : static_cast<std::int32_t>(color & 0xFFFFFF);
    return;
  }
  const auto wanted = static_cast<std::int32_t>(qvSwapRedAndBlue(color));
  const auto distance = [&](std::int32_t entry) {
    int sum = 0;
    for (int shift = 0; shift < 24; shift += 8) {
      const int difference = (entry >> shift & 255) - (wanted >> shift & 255);
      sum += difference * difference;
    }
    return sum;
  };
  // Takes the entry with the smallest sum of squared differences, the first one on a tie, so a
  // colour missing from the palette still hides its nearest neighbour.
  mask = static_cast<std::int32_t>(std::ranges::min_element(colors, {}, distance) - colors.begin());
}

// Gives pixels whose index has the same colour as the masked entry the masked index itself, so
// that a comparison by index hides them as well.
void qvPictureBitmap::MergeTransparentIndices() {
  const std::vector<std::int32_t> colors = GetColors();
  if (!HasRows() || color_depth < 4 || mask < 0 || mask >= std::ssize(colors)) return;
  const auto merged_index = [&](std::size_t index) {
    const auto hidden = static_cast<std::size_t>(mask);
    return index < colors.size() && colors[index] == colors[hidden] ? hidden : index;
  };
  // Translates whole bytes by lookup. At depth 4 a byte holds two indices: with mask 2 and entry 5
  // of the same colour, 0x53 becomes 0x23.
  std::array<std::uint8_t, 256> table;
  for (std::size_t byte = 0; byte < table.size(); ++byte) {
    table[byte] = static_cast<std::uint8_t>(color_depth == 8 ? merged_index(byte)
                                                             : merged_index(byte / 16) * 16 +
                                                                   merged_index(byte % 16));
  }
  Bytes merged = *rows;
  for (std::uint8_t& byte : merged)
    byte = table[byte];
  rows = std::make_shared<const Bytes>(std::move(merged));
}
