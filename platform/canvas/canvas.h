// ONE drawing surface for everything that becomes pixels. It keeps a matrix and a clip; path,
// paint, opacity, blend mode and smoothing come with each call, and all other state belongs to
// the device that draws.
//
// Pixels are 0xAARRGGBB, colours multiplied by the opacity. Whatever is drawn ends as rows of
// coverage and colour, and one function lays those over the surface: so clips, masks, blend
// modes and groups hold for all of it in the same way.
#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/canvas/blend.h"
#include "platform/canvas/stroke.h"
#include "platform/fonts/font_face.h"
#include "platform/geometry.h"

struct qvReducedPlanes;

// A picture that is read row by row from its top.
class qvPictureRows {
 public:
  enum class Format : std::uint8_t {
    Bits,  // one bit a pixel, the first in the highest; 1 = white (or opaque)
    Gray,  // one byte; of masks: 255 = opaque
    BGRA,  // 32 bits: 0xAARRGGBB, colour not multiplied by the opacity
  };
  virtual ~qvPictureRows() = default;
  virtual int Width() const = 0;
  virtual int Height() const = 0;
  virtual Format GetFormat() const = 0;
  // To the first row again. False when the picture can't be read.
  virtual bool Rewind() = 0;
  // The next row, packed without gaps; false at the end and for damaged data.
  virtual bool ReadRow(std::span<std::uint8_t> row) = 0;
  // The picture's data is damaged, or broke off before a row that was asked for.
  virtual bool IsDamaged() const { return false; }

  std::size_t RowBytes() const {
    const std::size_t width = static_cast<std::size_t>(Width());
    return GetFormat() == Format::Bits   ? (width + 7) / 8
           : GetFormat() == Format::Gray ? width
                                         : width * 4;
  }

 private:
  friend class qvPictureSource;
  // What was made of it for much smaller places, for those who draw it there again.
  std::shared_ptr<qvReducedPlanes> reduced_;
};

// Colours that differ from pixel to pixel.
class qvPixelSource {
 public:
  // A piece of one row of the surface.
  virtual void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) = 0;

 protected:
  ~qvPixelSource() = default;
};

// How much of each pixel of the surface may be painted: a clip or a soft mask. Never changes
// once it is made.
struct qvMask {
  qvRect box;
  std::vector<std::uint8_t> values;  // rows of the box
  std::uint8_t outside = 0;

  const std::uint8_t* Row(int y) const {
    return values.data() + static_cast<std::size_t>(y - box.top) * box.Width();
  }
};
using qvMaskRef = std::shared_ptr<const qvMask>;

// Where may be painted at all. Copies share the mask.
struct qvCanvasClip {
  qvRect box;
  qvMaskRef mask;  // covers the box; null = all of it
};

// What is painted with, and how that meets what is there.
struct qvInk {
  std::uint32_t color = 0xFF000000;  // 0xAARRGGBB, not multiplied
  qvPixelSource* source = nullptr;   // instead of the colour
  float opacity = 1;
  BlendMode blend = BlendMode::Normal;
  qvMaskRef mask = nullptr;
  const qvColorCurves* curves = nullptr;  // for all colours, before they are laid down
  // Opacity and mask count as shape: a knockout group keeps what they hide.
  bool opacity_is_shape = false;
  bool smooth = true;  // edges
};

class qvCanvas {
 public:
  // Throws qvResultException when there is no memory for it.
  qvCanvas(int width, int height, std::uint32_t background = 0);
  ~qvCanvas();
  qvCanvas(const qvCanvas&) = delete;
  qvCanvas& operator=(const qvCanvas&) = delete;

  int Width() const;
  int Height() const;
  // Of the surface itself; groups that are still open don't show.
  std::span<std::uint32_t> Row(int y);
  std::span<const std::uint32_t> Row(int y) const;

  // ---- Matrix and clip ----
  // From the units of what is drawn to pixels.
  const qvMatrix& GetMatrix() const;
  void SetMatrix(const qvMatrix& matrix);
  const qvCanvasClip& GetClip() const;
  void SetClip(const qvCanvasClip& clip);
  // The clip becomes all of the surface, or of the open group.
  void ResetClip();
  // These narrow the clip. Upright rectangles take each pixel that they touch.
  void ClipToPath(const qvPath& path, FillRule rule);
  void ClipToRectangle(const qvRectF& rectangle);
  void ClipOutRectangle(const qvRectF& rectangle);
  // Where something that stays within the rectangle can show.
  qvRect PixelsOf(const qvRectF& rectangle) const;

  // ---- Drawing ----
  void FillPath(const qvPath& path, FillRule rule, const qvInk& ink);
  void StrokePath(const qvPath& path, const qvStroke& stroke, const qvInk& ink);
  // Whole pixels of the surface, whatever the matrix.
  void FillPixels(const qvRect& box, const qvInk& ink);
  // The matrix leads from the em square (an em is 1, y upwards) to the canvas's units; each
  // glyph's place is added.
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em,
                  std::span<const qvPlacedGlyph> glyphs, const qvInk& ink);

  // The placement leads from the unit square (the picture's top left corner is (0, 0)) to the
  // canvas's units.
  struct Picture {
    qvPictureRows* rows = nullptr;
    qvPictureRows* mask = nullptr;  // opacity, of any size
    qvMatrix placement = {};
    bool stencil = false;  // black is painted with the ink, white not at all
    // The colour (0xRRGGBB) into which the picture's own were mixed where the mask is not opaque.
    std::optional<std::uint32_t> matte = {};
    // Enlarged pictures: smooth, in squares, or as viewers do: squares from four times on.
    enum class Enlarge : std::uint8_t { AsUsual, Smooth, Squares } enlarge = Enlarge::AsUsual;
  };
  // False when the rows could not be read.
  bool DrawPicture(const Picture& picture, const qvInk& ink);

  // ---- Groups ----
  // What is drawn until the end of the group goes onto a layer of its own, which the end lays
  // over what was there as if it were one picture. The clip of the beginning holds for it, and
  // comes back with the matrix at the end. In a knockout group each element replaces those
  // before it; in one that is not isolated, colours blend with what lies below the group too.
  struct Group {
    qvRectF box = {};  // all that it may touch, in the canvas's units
    bool isolated = true;
    bool knockout = false;
    bool gray = false;  // its colours end as their luminosity
  };
  void BeginGroup(const Group& group);
  void EndGroup(const qvInk& ink);

  // The end of a group that becomes a soft mask instead: by the luminosity of its colours over
  // the backdrop, or by its opacity. The transfer table has 256 entries or none.
  struct MaskRule {
    bool luminosity = true;
    std::uint32_t backdrop = 0;  // 0xRRGGBB
    std::span<const std::uint8_t> transfer = {};
  };
  qvMaskRef EndMask(const MaskRule& rule);

  // ---- Work ----
  // Counted in pixels of a plain opaque fill; whatever is slower counts several times. When none
  // is left, nothing more is drawn.
  static constexpr std::int64_t endless_work = std::numeric_limits<std::int64_t>::max();
  std::int64_t GetWorkLeft() const;
  void SetWorkLeft(std::int64_t work);
  void Spend(std::int64_t work);

 private:
  struct Layer;
  struct State;
  std::unique_ptr<State> state_;
};
