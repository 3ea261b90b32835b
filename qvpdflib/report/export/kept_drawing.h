// One call that drew a path or a picture, kept with the state that it was drawn in, so that it can
// be drawn again: to see whether it shows, or into a picture. All that is long is shared.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "dc/device.h"

// What holds for anything that is drawn, with the groups around it worked in.
struct qvDrawingSurroundings {
  qvClipRef clip;
  qvTransparency transparency;
  qvPoint origin;  // of the viewport

  void ApplyTo(qvDC& dc) const;
  // Something of a box on the page may be taken away by the clip.
  bool Clips(const qvRectF& box) const;
  qvRectF ToPage(const qvRectF& box) const {
    return box.Offset(static_cast<float>(-origin.x), static_cast<float>(-origin.y));
  }
};

struct qvKeptDrawing : qvDrawingSurroundings {
  qvPen pen = qvPen::None();
  qvFill fill = qvFill::None();
  qvPathRef path;  // null for a picture
  FillRule rule = FillRule::Winding;
  std::shared_ptr<const qvDrawnImage> image;

  // On the page, without the pen and the clip.
  qvRectF Box() const;
  // All that it can paint there.
  qvRectF Reach() const;
  // A picture of so many pixels that it is read as seldom as can be.
  bool IsLargePicture() const;
  // Filled with a shading or a pattern of a PDF.
  bool IsPatterned() const { return path && fill.brush && !fill.brush->GetGradient(); }
  // Of a picture: neither turned nor mirrored.
  bool IsUprightPicture() const;
  // One that lets nothing through, as far as it isn't clipped.
  bool IsOpaquePicture() const;
  // Its clip may take something from it. What lies beside the page is cut anyway.
  bool IsClipped(const qvRectF& page) const;
  // A plain rectangle under rectangles becomes a smaller one. False when nothing is left of it.
  bool CutRectangle(const qvRectF& page);
  // Shapes that know only the even-odd rule would leave that out.
  bool FillsWhatItWindsTwice() const;
  void Replay(qvDC& dc) const;
};

// For a device whose medium has no groups: what they say is handed down to their members.
class qvOpenGroups {
 public:
  explicit qvOpenGroups(qvDC& dc) : dc_(dc) {}

  void Begin(const qvDC::Group& group);
  void End();
  void Clear() { groups_.clear(); }
  // Of what the device draws now.
  qvDrawingSurroundings GetSurroundings();

 private:
  struct OpenGroup {
    qvDrawingSurroundings outside;
    // The last clip within it, and that together with the one outside.
    std::optional<qvClipRef> inner_clip = {};
    qvClipRef joined_clip = {};
  };

  qvDC& dc_;
  std::vector<OpenGroup> groups_;
};

struct qvRenderedDrawings {
  std::vector<std::uint8_t> png;
  qvPoint size;  // pixels
};
// The area of the page with only these drawings on it; nothing when that can't be rendered. The
// device is the one that they came through.
std::optional<qvRenderedDrawings> qvRenderDrawings(
    std::span<const std::shared_ptr<const qvKeptDrawing>> drawings, const qvRectF& area,
    double dots_per_inch, const qvDC& source);
