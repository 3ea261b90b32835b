// Pictures on their way to the surface. What is larger than its place is averaged down while its
// rows are read, so only about as many pixels are held as will be seen; then each pixel of the
// surface looks up its colour.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/canvas/canvas.h"

class qvPictureSource : public qvPixelSource {
 public:
  // The matrix leads from the unit square to the surface. Only what shows in the box is read.
  // False when there is nothing to show.
  bool Read(const qvCanvas::Picture& picture, const qvMatrix& to_surface, const qvRect& seen);
  // Stencils take their colours from the ink.
  void SetInk(std::uint32_t premultiplied, qvPixelSource* source) {
    ink_color_ = premultiplied;
    ink_source_ = source;
  }
  void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) override;

  // The matrix of a picture with upright sides, grown so that it fills the pixels that it touches:
  // pieces of a cut picture then meet without a seam.
  static qvMatrix Snapped(const qvMatrix& to_surface);

 private:
  friend struct qvReducedPlanes;
  // The part of a picture that is seen, at its reduced size.
  struct Plane {
    int full_width = 0;  // of the whole picture at this size
    int full_height = 0;
    qvRect part;
    bool gray = false;
    bool smooth = false;
    bool breaks_off = false;            // at the end of the part
    std::vector<std::uint8_t> bytes;    // of gray ones
    std::vector<std::uint32_t> pixels;  // of the others, multiplied by their opacity
  };
  // Runs along a row of the surface, in pixels of a plane.
  struct Steps {
    double x, y;
    double dx, dy;
  };
  class Reducer;

  bool ReadPlane(qvPictureRows& rows, const qvRect& seen, qvCanvas::Picture::Enlarge enlarge,
                 Plane& plane) const;
  Steps StepsFor(const Plane& plane, int x, int y) const;
  void ApplyMask(int x, int y, std::span<std::uint32_t> pixels);
  void ClearMissing(const Plane& plane, int x, int y, std::span<std::uint32_t> pixels) const;
  void ReadColors(const Plane& plane, int x, int y, std::span<std::uint32_t> pixels) const;
  void ReadValues(const Plane& plane, int x, int y, std::span<std::uint8_t> values) const;

  qvMatrix to_surface_;
  qvMatrix to_picture_;  // from the surface to the unit square
  Plane colors_;
  Plane mask_;
  bool has_mask_ = false;
  bool stencil_ = false;
  std::optional<std::uint32_t> matte_;
  std::uint32_t ink_color_ = 0;
  qvPixelSource* ink_source_ = nullptr;
  std::vector<std::uint8_t> values_;
};
