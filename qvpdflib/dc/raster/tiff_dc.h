// All pages become one TIFF file. qvTiffDC writes their colours as they are; the devices below it
// write black and white for fax machines, 256 colours, or JPEG data.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "dc/export/export_file.h"
#include "dc/raster/raster_dc.h"
#include "dc/raster/tiff_writer.h"
#include "imaging/color/popular_colors.h"
#include "imaging/fax/fax.h"

class qvTiffDC : public qvRasterDC {
 public:
  // By the numbers of hosts: 1 and 257 a palette, 2 to 9 JPEG of that level, 10 fax, else RGB.
  static std::unique_ptr<qvTiffDC> Create(const std::filesystem::path& file,
                                          std::uint32_t resolution, std::uint32_t format);
  qvTiffDC(const std::filesystem::path& file, std::uint32_t resolution);

  void EndPage() override;
  bool EndDocument() override;

 protected:
  void StartPicture() override;
  void WriteRow(Pixels row) override;
  // In one strip.
  qvTiffWriter::Picture Describe(qvTiffWriter::Coding coding) const;
  void EndCodedPage(bool is_coded);

  qvExportFile file_;
  qvTiffWriter writer_;

 private:
  static constexpr std::uint32_t strip_rows = 300;
  std::uint32_t rows_done_ = 0;
};

// Draws at half the resolution, and makes two by two dots of each pixel.
class qvTiffCCITTDC final : public qvTiffDC {
 public:
  qvTiffCCITTDC(const std::filesystem::path& file, std::uint32_t resolution);
  void EndPage() override { EndCodedPage(encoder_->Finish()); }

 private:
  void StartPicture() override;
  void WriteRow(Pixels row) override;

  std::optional<FaxEncoder> encoder_;
};

// Holds the whole page, to choose its palette.
class qvTiffIndexedDC final : public qvTiffDC {
 public:
  qvTiffIndexedDC(const std::filesystem::path& file, std::uint32_t resolution, bool predictor)
      : qvTiffDC(file, resolution), predictor_(predictor) {}
  void EndPage() override;

 private:
  void StartPicture() override;
  void WriteRow(Pixels row) override { colors_->Add(row); }
  void WriteColorMap(std::vector<std::uint32_t> palette);

  bool predictor_;
  std::optional<qvPopularColors> colors_;
};

class qvTiffJPegDC final : public qvTiffDC {
 public:
  qvTiffJPegDC(const std::filesystem::path& file, std::uint32_t resolution, std::uint32_t level)
      : qvTiffDC(file, resolution), level_(level) {}
  void EndPage() override { EndCodedPage(encoder_->Finish()); }

 private:
  void StartPicture() override;
  void WriteRow(Pixels row) override { encoder_->AddRow(ToRGB(row)); }

  std::uint32_t level_;
  std::unique_ptr<JpegEncoder> encoder_;
};
