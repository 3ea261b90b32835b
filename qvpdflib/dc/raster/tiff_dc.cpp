/*
 * Collects all pages in one TIFF file, with a directory for each page. Create picks the coding by
 * number; the base device writes plain RGB in strips, while the derived ones put a whole page into
 * a single strip. Each page writes its directory first, then opens a strip, fills it and closes it
 * in EndPage. The file is committed once, at the end of the document.
 */
#include "dc/raster/tiff_dc.h"

#include <algorithm>
#include <numeric>

#include "imaging/coding/lzw.h"
#include "platform/system/settings.h"

std::unique_ptr<qvTiffDC> qvTiffDC::Create(const std::filesystem::path& file,
                                           std::uint32_t resolution, std::uint32_t format) {
  constexpr std::uint32_t palette = 1, palette_with_predictor = 257, fax = 10;
  if (resolution == 0) resolution = usual_resolution;
  if (format == palette || format == palette_with_predictor)
    return std::make_unique<qvTiffIndexedDC>(file, resolution, format == palette_with_predictor);
  if (format == fax) return std::make_unique<qvTiffCCITTDC>(file, resolution);
  // Formats 2 to 9 mean JPEG; 0 and numbers above 10, except 257, fall through to plain RGB.
  if (format > palette && format < fax)
    return std::make_unique<qvTiffJPegDC>(file, resolution, format);
  return std::make_unique<qvTiffDC>(file, resolution);
}

qvTiffDC::qvTiffDC(const std::filesystem::path& file, std::uint32_t resolution)
    : qvRasterDC(resolution),
      file_(file, qvExportFile::Order::Any),
      writer_(file_.Stream(), qvGetSetting("TIFF", "Software").value_or("")) {}

qvTiffWriter::Picture qvTiffDC::Describe(qvTiffWriter::Coding coding) const {
  return {coding, std::uint32_t(width_), std::uint32_t(height_), std::uint32_t(height_),
          resolution_};
}

void qvTiffDC::StartPicture() {
  qvTiffWriter::Picture picture = Describe(qvTiffWriter::Coding::RGB);
  picture.rows_per_strip = std::min(strip_rows, picture.height);
  writer_.WriteDirectory(picture);
  writer_.BeginStrip();
  rows_done_ = 0;
}

void qvTiffDC::WriteRow(Pixels row) {
  // A full strip is closed only when another row arrives, so a height that is an exact multiple of
  // strip_rows leaves no empty strip behind. EndPage closes the last one.
  if (rows_done_ > 0 && rows_done_ % strip_rows == 0) {
    writer_.EndStrip();
    file_.Check();
    writer_.BeginStrip();
  }
  const auto bytes = ToRGB(row);
  file_.Stream().Write(bytes.data(), bytes.size());
  ++rows_done_;
}

void qvTiffDC::EndPage() {
  writer_.EndStrip();
  file_.Check();
}

void qvTiffDC::EndCodedPage(bool is_coded) {
  // The qualified name avoids the virtual call: an overriding EndPage that ends here would
  // otherwise call itself without end.
  qvTiffDC::EndPage();
  if (!is_coded) throw qvExportError("the picture cannot be coded");
}

bool qvTiffDC::EndDocument() {
  file_.Commit();
  return true;
}

// ---- Black and white ----

qvTiffCCITTDC::qvTiffCCITTDC(const std::filesystem::path& file, std::uint32_t resolution)
    : qvTiffDC(file, std::max(resolution / 2, 1u)) {}

void qvTiffCCITTDC::StartPicture() {
  // The page is drawn at half the resolution and every pixel becomes two by two dots. Asked for
  // 200, it draws at 100 and writes 200.
  const std::uint32_t height = 2 * std::uint32_t(height_);
  writer_.WriteDirectory(
      {qvTiffWriter::Coding::Fax, 2 * std::uint32_t(width_), height, height, 2 * resolution_});
  writer_.BeginStrip();
  encoder_.emplace(2 * width_, SinkInto(file_.Stream()));
}

void qvTiffCCITTDC::WriteRow(Pixels row) {
  // For each quarter of the grays, from black to white; a set bit is white.
  constexpr std::uint8_t upper_dots[] = {0b00, 0b10, 0b01, 0b11};
  // A gray of 100 falls in quarter 1: upper dots 10, lower dots 01, so two of the four are white.
  // Quarter 2 has as many, on the other diagonal.
  constexpr std::uint8_t lower_dots[] = {0b00, 0b01, 0b10, 0b11};
  std::vector<std::uint8_t> upper((row.size() + 3) / 4), lower(upper.size());
  for (std::size_t x = 0; x < row.size(); ++x) {
    const int quarter = qvGrayOf(static_cast<std::int32_t>(row[x])) / 64;
    // Four pixels share a byte, the leftmost in the highest bits: pixel 5 goes into byte 1,
    // shifted by 4.
    const std::size_t shift = 6 - x % 4 * 2;
    upper[x / 4] |= static_cast<std::uint8_t>(upper_dots[quarter] << shift);
    lower[x / 4] |= static_cast<std::uint8_t>(lower_dots[quarter] << shift);
  }
  encoder_->AddRow(upper);
  encoder_->AddRow(lower);
}

// ---- 256 colours ----

void qvTiffIndexedDC::StartPicture() {
  const std::size_t pixels = std::size_t(width_) * std::size_t(height_);
  // The palette depends on all colours of the page, so its pixels are held in memory until
  // EndPage; the limit is tested before anything is written or reserved.
  if (!Limits().Allows(pixels * 3)) throw qvExportError("the picture would be too large");
  writer_.WriteDirectory(Describe(predictor_ ? qvTiffWriter::Coding::PaletteWithDifferences
                                             : qvTiffWriter::Coding::Palette));
  colors_.emplace(pixels);
}

void qvTiffIndexedDC::WriteColorMap(std::vector<std::uint32_t> palette) {
  // Unused entries become white, as the map always has its full size.
  palette.resize(qvTiffWriter::palette_size, 0xFFFFFF);
  std::string map;
  // All reds come first, then greens, then blues. Entries have 16 bits, so each byte is doubled:
  // 0x80 becomes 0x8080, and byte order makes no difference.
  for (const int shift : {16, 8, 0}) {
    for (const std::uint32_t color : palette)
      map.append(2, static_cast<char>(color >> shift));
  }
  file_.Stream().Write(map);
}

void qvTiffIndexedDC::EndPage() {
  auto [palette, indices] = colors_->Reduce();
  colors_.reset();
  WriteColorMap(std::move(palette));
  // Each index but the first of its row is replaced by its difference from the left neighbour: 10,
  // 12, 15 become 10, 2, 3. Starting anew at each row keeps rows independent.
  for (auto row = indices.begin(); predictor_ && row != indices.end(); row += width_)
    std::adjacent_difference(row, row + width_, row);
  // The strip opens after the colour map, which must not count as picture data.
  writer_.BeginStrip();
  EndCodedPage(SinkInto(file_.Stream())(qvLZWEncode(indices)));
}

// ---- JPEG ----

void qvTiffJPegDC::StartPicture() {
  writer_.WriteDirectory(Describe(qvTiffWriter::Coding::Jpeg));
  // Opened before the encoder exists, so that all of its output falls inside the strip.
  writer_.BeginStrip();
  encoder_ = StartJpeg(file_.Stream(), level_);
}
