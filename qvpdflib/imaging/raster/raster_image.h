// A whole picture of pixels 0x00RRGGBB with all that can be done to one: files, sizes, palettes,
// the search for marks. Only tests use it, with what it is made of in this folder. Rows count from
// the BOTTOM, but those of boxes from the top. What fails throws CVImageException, unless it
// answers a status.
#pragma once

#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <vector>

#include "imaging/raster/regions.h"
#include "platform/geometry.h"

class qvCanvas;

class CVImageException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
  HRESULT Result() const { return E_FAIL; }
};

struct CRasterByteBuffer {
  std::vector<std::uint8_t> bytes;
  int width = 0;
  int height = 0;
};

class CRasterImage;
using CRasterImageArray = std::vector<CRasterImage>;

class CRasterImage {
 public:
  using Path = std::filesystem::path;

  CRasterImage() = default;
  CRasterImage(int width, int height);  // black
  explicit CRasterImage(vgl_image image) : image_(std::move(image)) {}
  static void CheckStatus(img_status status);

  void Attach(vgl_image image) { image_ = std::move(image); }
  vgl_image Detach() { return std::exchange(image_, {}); }
  void Copy(const CRasterImage& other) { image_ = other.image_; }
  const vgl_image& GetImage() const { return image_; }

  // ---- Pixels: outside of the picture they read as 0 and can't be set ----
  int GetWidth() const { return image_.width; }
  int GetHeight() const { return image_.height; }
  bool IsLoaded() const { return image_.HasPixels(); }
  std::uint32_t GetPixel(int x, int y) const;
  void SetPixel(int x, int y, std::uint32_t pixel);
  // In each channel, both ends included.
  bool InColorRange(int x, int y, std::uint32_t low, std::uint32_t high) const;
  // Covers the pixels that are NOT in the range.
  std::vector<qvRect> RegionFromColorRange(std::uint32_t low, std::uint32_t high,
                                           bool top_down) const;

  // ---- Surfaces ----
  std::unique_ptr<qvCanvas> CreateDibSection() const;
  void LoadBitmap(const qvCanvas& canvas);

  // ---- Reading ----
  // By the extension; of several pages the first. IMG_UNSUPPORTED for other names.
  img_status Load(const Path& file);
  void LoadBmp(const Path& file);
  void LoadJpeg(const Path& file);
  void LoadPng(const Path& file);
  void LoadJpeg2000(const Path& file);
  void LoadDib(std::span<const std::uint8_t> header, std::span<const std::uint8_t> rows,
               std::span<const std::uint32_t> palette);
  static CRasterImageArray LoadJbig2Pages(const Path& file);

  // ---- Writing; the two switches are those of imaging/color/palette.h ----
  void SaveBmp1(const Path& file, bool coarse, bool keep_colors) const;
  void SaveBmp4(const Path& file, bool coarse, bool keep_colors) const;
  void SaveBmp8(const Path& file, bool coarse, bool keep_colors) const;
  void SaveBmp24(const Path& file) const;
  void SaveJpeg(const Path& file) const;
  void SaveJpegGray(const Path& file) const;
  void SaveJpeg2000(const Path& file, int rate_level, bool gray) const;
  // A BMP file in memory.
  CRasterByteBuffer ExportBmp1() const;
  // Bare rows of blue, green and red.
  CRasterByteBuffer ExportBits24(bool top_down, bool padded) const;
  CRasterByteBuffer ExportBits32(bool top_down) const;

  // ---- Cutting and joining ----
  img_status AppendBelow(const CRasterImage& other);
  img_status AppendRight(const CRasterImage& other);
  CRasterImage Crop(const img_box& box) const;
  void Paste(const CRasterImage& other, const img_box& box);

  // ---- Changes: see resample.h, pixel_operations.h, palette.h, ink_image.h, image_filter.h ----
  void ResampleBicubic(int height, int width, bool keep_aspect);
  void ResampleBilinear(int height, int width, bool keep_aspect, bool pad);
  void ToGray();
  void Laplacian();
  int CountColors(int limit = -1) const;
  void ReduceTo2(bool coarse, bool keep_colors);
  void ReduceTo16(bool coarse, bool keep_colors);
  void ReduceTo256(bool coarse, bool keep_colors);
  void CmykRoundTrip(float black_limit);
  void RemoveBackground();
  void LevelBackground();
  void Invert();
  void KeepRed();
  // Only says whether there is a picture.
  void ColorDifference() const;

  // ---- Marks: see regions.h ----
  img_regions FindRegions(const img_recognizer& is_mark);
  void PaintRegions(const img_recognizer& is_mark);
  CRasterImageArray ExtractRegions(bool paint, const img_recognizer& is_mark);

 private:
  bool Has(int x, int y) const { return x >= 0 && x < image_.width && y >= 0 && y < image_.height; }

  vgl_image image_;
};
