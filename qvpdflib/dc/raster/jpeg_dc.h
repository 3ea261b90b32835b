// Each page becomes a JPEG file, or a BMP file for level 0: out.jpg, out1.jpg, out2.jpg. They all
// take their names when the document ends.
#pragma once

#include <filesystem>

#include "dc/export/export_file.h"
#include "dc/raster/raster_dc.h"

class qvJPegDC final : public qvRasterDC {
 public:
  // The quality is ten times the level.
  qvJPegDC(std::filesystem::path file, std::uint32_t resolution, std::uint32_t level);

  void EndPage() override;
  bool EndDocument() override;

 private:
  void StartPicture() override;
  void WriteRow(Pixels row) override;
  std::filesystem::path NameOfPage() const;
  std::size_t BmpStride() const { return (std::size_t(width_) * 3 + 3) / 4 * 4; }
  void WriteBmpHeader();
  void WriteBmpRow(Pixels row);

  std::filesystem::path first_name_;
  std::uint32_t level_;
  std::size_t pages_done_ = 0;
  qvExportFiles files_;
  qvExportFile* file_ = nullptr;
  std::unique_ptr<JpegEncoder> encoder_;
};
