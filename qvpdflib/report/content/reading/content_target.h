// What a content stream shows, element by element, with the graphics state of each. The
// interpreter finds out what is to be seen and where; a target draws it, collects its text, or
// makes objects of it. All places are twips of the page, y downwards.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "colorspace/images/image.h"
#include "dc/device.h"
#include "dc/drawing/graphics_state.h"

// What is painted with: a plain colour, or a pattern as a brush.
struct qvContentPaint {
  qvFill fill = qvFill::Solid(0);
  qvRef<qvPDFColorSpace> space;  // null = DeviceGray
  qvDocumentColorRef color;      // as the document gives it; null = black, and for patterns
};

struct qvContentState {
  qvMatrix ctm;  // from user space to the page
  qvClipRef clip;
  std::uint32_t clip_parts = 0;
  qvTransparency transparency;

  qvContentPaint fill;
  qvContentPaint stroke;

  float line_width = 1;  // in user space, like the dashes
  LineCap line_cap = LineCap::Butt;
  LineJoin line_join = LineJoin::Miter;
  float miter_limit = 10;
  float dash_phase = 0;
  std::shared_ptr<const std::vector<float>> dashes;  // null = a solid line

  qvRef<qvPDFFont> font;
  double font_size = 0;
  double character_spacing = 0;
  double word_spacing = 0;
  double horizontal_scale = 1;
  double leading = 0;
  double rise = 0;
  TextRenderMode text_mode = TextRenderMode::Fill;

  // The line as it comes out on the page.
  qvPen GetPen() const;
};

class IqvContentTarget {
 public:
  virtual void DrawPath(const qvContentState& /*state*/, const qvPathRef& /*path*/,
                        FillRule /*rule*/, bool /*fills*/, bool /*strokes*/) {}
  virtual void DrawText(const qvContentState& /*state*/, const qvContentText& /*text*/) {}
  // The picture lies on the unit square of user space. The resources, which live as long as the
  // context, say what its colour spaces mean.
  virtual void DrawImage(const qvContentState& /*state*/, qvPDFImage& /*image*/,
                         const qvResourceMap& /*resources*/) {}
  // True when the target takes the form as a whole; otherwise its elements follow. The resources
  // are those around it.
  virtual bool PlaceForm(const qvContentState& /*state*/, qvPDFImage& /*form*/,
                         const qvResourceMap& /*resources*/) {
    return false;
  }
  // What comes until the end is one element. The group's transparency and clip are those of the
  // state; its elements begin without both.
  virtual void BeginGroup(const qvContentState& /*state*/, const qvDC::Group& /*group*/) {}
  virtual void EndGroup() {}
  // What the glyphs until the end stand for.
  virtual void BeginActualText(std::u16string_view /*text*/) {}
  virtual void EndActualText() {}

 protected:
  ~IqvContentTarget() = default;
};
