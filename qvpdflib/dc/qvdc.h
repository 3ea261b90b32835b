// The one drawing contract. Whatever paints a window or a bitmap, writes PDF content or turns
// pages into another format is a qvDC, and everything that can be seen draws itself through
// these calls. A device overrides what its medium supports; the rest does nothing.
//
// Coordinates are twips with the origin at the page's top left corner and y downwards. Colours
// are COLORREFs. An object selects pen, brush, font and colours before it draws.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "core/string.h"
#include "dc/fill.h"
#include "dc/graphicsstate.h"
#include "dc/image.h"
#include "dc/textrun.h"
#include "fonts/glyphtarget.h"
#include "platform/geometry.h"

class IqvDrawingOwner;
class qvPDFFont;

// Codes by which callers choose their way.
enum class DCKind : std::int32_t {
  Export = 0,  // devices of the exporters
  Screen = 1,  // windows, bitmaps, printing as image
  Pdf = 2,
  Direct = 4,  // a second family of screen devices
};

class qvDC : public IqvGlyphTarget {
 public:
  qvDC() = default;
  virtual ~qvDC() = default;
  qvDC(const qvDC&) = delete;
  qvDC& operator=(const qvDC&) = delete;

  virtual DCKind GetKind() const { return DCKind::Export; }

  // ---- For whom it draws ----
  // The object that is being drawn; it knows the document.
  virtual void SetOwner(IqvDrawingOwner* owner) { owner_ = owner; }
  IqvDrawingOwner* GetOwner() const { return owner_; }
  // The link that leads from what is drawn next.
  virtual void SetCurrentObject(std::string_view /*link*/) {}

  // ---- Quality ----
  virtual int GetSmoothingMode() const { return 0; }
  virtual void SetSmoothingMode(int) {}
  virtual int GetInterpolationMode() const { return 0; }
  virtual void SetInterpolationMode(int) {}
  virtual int GetTextQuality() const { return 0; }
  virtual void SetTextQuality(int) {}
  void ApplyDefaultQuality(int level);

  // ---- Lines and areas, with the selected pen and brush ----
  virtual void DrawLine(float /*x1*/, float /*y1*/, float /*x2*/, float /*y2*/) {}
  virtual void DrawRectangle(const qvRectF& /*rect*/) {}
  // From the angle of the start point to that of the end point, counter-clockwise.
  virtual void DrawArc(const qvRectF& /*box*/, qvPointF /*start*/, qvPointF /*end*/) {}
  virtual void DrawPath(const qvPathRef& /*path*/, FillRule /*rule*/) {}
  virtual void DrawEllipse(const qvRectF& box);
  // Corners take 1/divisor of width and height.
  virtual void DrawRoundRect(const qvRectF& rect, int corner_divisor);

  // ---- Pictures ----
  virtual void DrawImage(const qvDrawnImage& /*image*/) {}
  // A PDF image or form as it is, where the device can take it.
  virtual bool SupportsXObjects() const { return false; }
  virtual bool DrawXObject(const qvXObjectPlacement& /*placement*/) { return false; }
  // May this picture be handed over in its encoded form?
  virtual bool CanPassThroughImage(const qvDrawnImage& /*image*/) const { return false; }

  // ---- Text ----
  // Answers the x where the line ends.
  virtual float DrawText(const qvTextRun& run);
  // Turns the outlines collected in clipping text modes into a clip.
  virtual void ApplyTextClip() {}

  // ---- State ----
  virtual void SelectPen(const qvPen& pen) { State().pen = pen; }
  virtual void SelectBrush(FillStyle style, COLORREF color, const IqvFill* brush = nullptr);
  // 1 for all fills but a colour with an opacity of its own.
  float GetFillOpacity() const;
  virtual void SelectFont(qvPDFFont* font);
  virtual void SetTextColor(COLORREF color) { State().text_color = color; }
  COLORREF GetTextColor() const { return State().text_color; }
  virtual void SetBkMode(int mode) { State().background_mode = mode; }
  virtual void SetTextRenderMode(int mode) { State().text_render_mode = mode; }
  virtual void SetStateTag(const qvString& tag) { State().tag = tag; }
  virtual void SetContentMode(ContentMode mode) { content_mode_ = mode; }
  // Null spaces: the plain colours of pen and brush hold.
  virtual void SetColors(qvPDFColorSpace* fill, qvPDFColorSpace* stroke,
                         std::span<const float> fill_components,
                         std::span<const float> stroke_components);
  virtual void SuspendColorOutput(bool suspend) { color_suspended_ = suspend; }
  bool IsColorOutputSuspended() const { return color_suspended_; }
  void SetMirror(bool vertical, bool horizontal) {
    State().vertical_mirror = vertical;
    State().horizontal_mirror = horizontal;
  }
  // True when anything changed.
  virtual bool SetTransparency(const qvTransparency& transparency);
  // Added to all coordinates; answers the old one.
  virtual qvPoint SetViewportOrigin(qvPoint origin);
  qvPoint GetViewportOrigin() const { return origin_; }
  // Replaces the clip, or narrows it; null takes it away.
  virtual void SetClipPath(const qvClipRef& /*clip*/, bool /*intersect*/ = false) {}
  void ResetClip() { SetClipPath(nullptr); }
  virtual void ResetState(const qvRect& page, float pen_width);
  virtual void ClearState() { states_.Reset(); }
  virtual void SaveState() { states_.Save(); }
  virtual bool RestoreState() { return states_.Restore(); }
  GraphicsState& State() { return states_.Now(); }
  const GraphicsState& State() const { return states_.Now(); }

  // ---- Groups ----
  // What is drawn until the end becomes one picture that is then laid over the page with the
  // transparency given here. The box is all that it can touch. False: drawn as it comes.
  struct Group {
    qvRectF box;
    qvTransparency transparency;
    bool isolated = false;
    bool knockout = false;
  };
  virtual bool BeginGroup(const Group& /*group*/) { return false; }
  virtual void EndGroup() {}

  // ---- Documents, for the devices of exporters ----
  virtual bool StartDocument() { return true; }
  // False when the export as a whole failed.
  virtual bool EndDocument() { return true; }
  virtual void StartPage(int /*width*/, int /*height*/) {}
  virtual void EndPage() { ResetClip(); }

  virtual void StartTable(int /*border_width*/, int /*x*/, int /*y*/) {}
  virtual void EndTable() {}
  virtual void StartRow(int /*height*/) {}
  virtual void EndRow() {}
  struct Cell;
  virtual void StartCell(const Cell& /*cell*/) {}
  virtual void EndCell() {}
  struct Paragraph;
  virtual void StartParagraph(const Paragraph& /*paragraph*/) {}
  virtual void EndParagraph() {}
  struct Line;
  virtual void StartLine(const Line& /*line*/) {}
  virtual void EndLine(bool /*line_break*/) {}
  // True when the device made a control of it.
  virtual bool DrawFormField(IqvDrawingOwner& /*field*/) { return false; }
  void ClearParagraphSuppression() { paragraph_suppression_ = 0; }

  // ---- Marked content ----
  virtual void BeginOptionalContent(const qvString& /*layer*/) {}
  virtual void BeginMarkedContent(std::string_view /*tag*/, std::string_view /*properties*/) {}
  virtual void EndMarkedContent() {}
  // True when the device took the whole object, which then doesn't draw itself.
  virtual bool ExportObject(IqvDrawingOwner& /*object*/) { return false; }

  // ---- Collecting instead of drawing ----
  // While it collects, all paths go into one and nothing is drawn.
  bool IsCollectingPoints() const { return collecting_ != nullptr; }
  void BeginPointCollection() { collecting_ = std::make_unique<qvPathBuilder>(); }
  qvPathRef EndPointCollection();

  // ---- What callers want of a device ----
  bool output = false;        // only what prints is drawn, and no marks of the editor
  bool exporting = false;     // objects that are kept out of exports are passed over
  bool reverse_text = false;  // characters are laid out from the last to the first
  double drawing_unit = 20;   // logical units a point
  int zoom = 100;             // percent
  qvRectF visible;            // what has to be drawn; empty = all

 protected:
  GraphicsStates states_;
  ContentMode content_mode_ = ContentMode::None;
  qvPoint origin_;
  bool color_suspended_ = false;
  int paragraph_suppression_ = 0;
  std::unique_ptr<qvPathBuilder> collecting_;

 private:
  IqvDrawingOwner* owner_ = nullptr;
};
