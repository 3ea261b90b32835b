// What is in force while a device draws or a content stream is read: pen, fill, colours, text,
// transparency, matrices and clip. Copies share what is long, so that saving a state costs a few
// hundred bytes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "colorspace/spaces/color_space.h"
#include "core/text/string.h"
#include "dc/drawing/clip.h"
#include "dc/drawing/fill.h"
#include "dc/drawing/pen.h"
#include "dc/drawing/soft_mask.h"
#include "fonts/font.h"
#include "platform/canvas/blend.h"
#include "platform/geometry.h"

// How drawing meets what is there already.
struct qvTransparency {
  float stroke_alpha = 1;
  float fill_alpha = 1;  // of pictures and groups too
  BlendMode blend_mode = BlendMode::Normal;
  qvRef<IqvSoftMask> soft_mask;  // null = none
  bool alpha_is_shape = false;   // matters in knockout groups
  // The transfer functions; they hold for what is opaque. Null = none.
  std::shared_ptr<const qvColorCurves> transfer = nullptr;

  bool IsOpaque() const;  // at four decimals, and without mask or blending
  bool IsPlain() const { return IsOpaque() && !transfer; }
  // Opacities at four decimals.
  friend bool operator==(const qvTransparency& a, const qvTransparency& b);
};

// A colour as the document gives it, for devices that write documents: components in a space of
// its own. The plain colours of pen and fill say what it looks like.
struct qvDocumentColor {
  qvRef<qvPDFColorSpace> space;
  std::vector<float> components;

  friend bool operator==(const qvDocumentColor&, const qvDocumentColor&) = default;
};
using qvDocumentColorRef = std::shared_ptr<const qvDocumentColor>;  // null = the plain colour

enum class ContentMode : std::uint16_t { None, Text, Path, InlineImage };

// How glyphs are painted. Numbers as content streams know them.
enum class TextRenderMode : std::int32_t {
  Fill = 0,
  Stroke = 1,
  FillAndStroke = 2,
  Invisible = 3,
  FillAndClip = 4,
  StrokeAndClip = 5,
  FillStrokeAndClip = 6,
  Clip = 7,
};
constexpr bool qvFillsText(TextRenderMode mode) {
  return (static_cast<int>(mode) & 3) == 0 || (static_cast<int>(mode) & 3) == 2;
}
constexpr bool qvStrokesText(TextRenderMode mode) {
  return (static_cast<int>(mode) & 3) == 1 || (static_cast<int>(mode) & 3) == 2;
}
constexpr bool qvPaintsText(TextRenderMode mode) {
  return qvFillsText(mode) || qvStrokesText(mode);
}
constexpr TextRenderMode qvWithoutClipping(TextRenderMode mode) {
  return static_cast<TextRenderMode>(static_cast<int>(mode) & 3);
}
constexpr bool qvClipsToText(TextRenderMode mode) {
  return static_cast<int>(mode) >= 4;
}

struct GraphicsState {
  qvClipRef clip;
  qvString tag;

  qvPen pen;
  qvFill fill;
  qvDocumentColorRef fill_color;
  qvDocumentColorRef stroke_color;

  qvRef<qvPDFFont> font;
  COLORREF text_color = 0;
  TextRenderMode text_render_mode = TextRenderMode::Fill;
  float character_spacing = 0;  // twips * 10
  float word_spacing = 0;       // twips * 10

  qvTransparency transparency;

  // For content streams and what is made of them; devices draw twips as they come.
  qvMatrix ctm;          // from user space to points below the page's top left corner
  qvMatrix base_matrix;  // the CTM at the page's start
  qvRect page;           // twips
  float default_width = 0;

  // The state at a page's beginning.
  static GraphicsState ForPage(const qvRect& page_rectangle, float pen_width);
  // First the new matrix, then what was there.
  void ConcatMatrix(const qvMatrix& matrix) { ctm = matrix.Then(ctm); }
};

// The current state with those saved before it.
class GraphicsStates {
 public:
  GraphicsState& Now() { return now_; }
  const GraphicsState& Now() const { return now_; }
  void Save() { saved_.push_back(now_); }
  // False when nothing was saved.
  bool Restore();
  // Forgets what was saved.
  void Reset(GraphicsState state = {});
  std::size_t Depth() const { return saved_.size(); }

 private:
  GraphicsState now_;
  std::vector<GraphicsState> saved_;
};
