// What is in force while a device draws: pen, fill, colours, text and transparency, matrices
// and clip. Save and Restore keep a stack of copies, whose paths, dashes and names are shared.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "colorspace/colorspace.h"
#include "core/string.h"
#include "dc/fill.h"
#include "dc/pen.h"
#include "fonts/font.h"
#include "platform/geometry.h"

class qvPDFCoreObject;

// By the numbers that objects and the interpreter share.
enum class BlendMode : std::int32_t {
  Normal,
  Multiply,
  Screen,
  Overlay,
  Darken,
  Lighten,
  ColorDodge,
  ColorBurn,
  HardLight,
  SoftLight,
  Difference,
  Exclusion
};

// How drawing meets what is there already.
struct qvTransparency {
  float stroke_alpha = 1;
  float fill_alpha = 1;
  BlendMode blend_mode = BlendMode::Normal;
  qvRef<qvPDFCoreObject> soft_mask;  // a SMask dictionary; null = none
  qvMatrix soft_mask_matrix;         // in force when the mask was set
  bool alpha_is_shape = false;

  bool IsOpaque() const;  // at four decimals, and without mask or blending
  friend bool operator==(const qvTransparency& a, const qvTransparency& b);
};

// A clip: paths that are intersected one after the other, and rectangles taken out.
struct qvClip {
  struct Part {
    qvPathRef path;
    FillRule rule = FillRule::Winding;
    bool exclude = false;
  };
  std::vector<Part> parts;
};
using qvClipRef = std::shared_ptr<const qvClip>;  // null = no clip

enum class ContentMode : std::uint16_t { None, Text, Path, InlineImage };

struct GraphicsState {
  qvClipRef clip;
  qvString tag;

  qvPen pen;
  FillStyle fill_style = FillStyle::Solid;
  COLORREF fill_color = 0;
  const IqvFill* brush = nullptr;  // of the last SelectBrush; null for a plain colour
  qvRef<qvPDFColorSpace> fill_space;
  qvRef<qvPDFColorSpace> stroke_space;
  std::vector<float> fill_components;
  std::vector<float> stroke_components;

  qvRef<qvPDFFont> font;
  COLORREF text_color = 0;
  int text_render_mode = 0;  // 0 to 7 as PDF has them
  int background_mode = 2;   // 1 transparent, 2 opaque
  bool vertical_mirror = false;
  bool horizontal_mirror = false;

  qvTransparency transparency;
  qvMatrix text_matrix;

  qvMatrix ctm;
  qvMatrix base_matrix;    // the CTM of the page's start
  qvMatrix object_matrix;  // set by frames and polygons for what they draw
  qvRect page;             // twips
  float default_width = 0;

  // The state of a page's beginning.
  void InitDefaults(const qvRect& page_rectangle, float pen_width);
  // First the new matrix, then what was there.
  void ConcatMatrix(const qvMatrix& matrix) { ctm = matrix.Then(ctm); }
  bool HasTransparency() const { return !transparency.IsOpaque(); }
};

// The current state with those saved before it.
class GraphicsStates {
 public:
  GraphicsState& Now() { return now_; }
  const GraphicsState& Now() const { return now_; }
  void Save() { saved_.push_back(now_); }
  // False when nothing was saved.
  bool Restore();
  void Reset();
  std::size_t Depth() const { return saved_.size(); }

 private:
  GraphicsState now_;
  std::vector<GraphicsState> saved_;
};
