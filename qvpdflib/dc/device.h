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

#include "core/text/string.h"
#include "dc/drawing/clip.h"
#include "dc/drawing/fill.h"
#include "dc/drawing/graphics_state.h"
#include "dc/drawing/image.h"
#include "dc/drawing/purpose.h"
#include "dc/text/text_run.h"
#include "fonts/glyph_target.h"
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

// How much of transparency a device that makes pixels shows. Each step includes those before it.
enum class Mixing : std::uint8_t { None, Opacity, BlendModes, Groups, SoftMasks };

class qvDC : public IqvGlyphTarget {
 public:
  qvDC() = default;
  virtual ~qvDC() = default;
  qvDC(const qvDC&) = delete;
  qvDC& operator=(const qvDC&) = delete;

  virtual DCKind GetKind() const { return DCKind::Export; }
  bool HasPixels() const { return GetKind() == DCKind::Screen || GetKind() == DCKind::Direct; }

  // ---- For whom it draws ----
  // The object that is being drawn; it knows the document. Answers the former one: who sets an
  // owner puts that back when done.
  IqvDrawingOwner* SetOwner(IqvDrawingOwner* owner) { return std::exchange(owner_, owner); }
  IqvDrawingOwner* GetOwner() const { return owner_; }
  // The link that leads from what is drawn next.
  virtual void SetCurrentObject(std::string_view /*link*/) {}

  // ---- Quality ----
  // Of edges. -1 and 1: smooth; 0: as pixels have them.
  virtual int GetSmoothingMode() const { return 0; }
  virtual void SetSmoothingMode(int /*mode*/) {}
  // How pictures are enlarged. 0: as the picture asks; 1: never smooth; others: always smooth.
  virtual int GetInterpolationMode() const { return 0; }
  virtual void SetInterpolationMode(int /*mode*/) {}

  // ---- Lines and areas: the brush fills, then the pen draws the outline ----
  // A device needs only DrawPath; the others end there.
  virtual void DrawPath(const qvPathRef& /*path*/, FillRule /*rule*/) {}
  virtual void DrawLine(float x1, float y1, float x2, float y2);  // never filled
  virtual void DrawRectangle(const qvRectF& rect);
  // Counter-clockwise on the ellipse in the box, between the directions of two points; filled,
  // it is closed by the chord.
  virtual void DrawArc(const qvRectF& box, qvPointF start, qvPointF end);
  virtual void DrawEllipse(const qvRectF& box);
  // Corners take 1/divisor of width and height.
  virtual void DrawRoundRect(const qvRectF& rect, int corner_divisor);

  // ---- Pictures ----
  // Would it use the pixels of a picture at that place? Who asks first saves the decoding.
  virtual bool NeedsImage(const qvRectF& /*box*/) { return true; }
  virtual void DrawImage(const qvDrawnImage& /*image*/) {}
  // Does the device take a picture of this code as it is?
  virtual bool CanPassThroughImage(qvEncodedPicture::Code /*code*/) const { return false; }
  // A PDF image or form as it is, where the device can take it.
  virtual bool SupportsXObjects() const { return false; }
  virtual bool DrawXObject(const qvXObjectPlacement& /*placement*/) { return false; }

  // ---- Text ----
  // In the text colour, as the text rendering mode says. Answers the x where the line ends.
  virtual float DrawText(const qvTextRun& run) { return run.x; }
  // True when the device took the characters; otherwise their glyphs follow.
  virtual bool TakeText(const qvContentText& /*text*/) { return false; }
  // Codes of a font at their places, painted in the same way. Their glyphs, unless the device can
  // keep font and codes.
  virtual void DrawCodes(const qvContentText& text);
  // What was drawn in clipping text modes since the last call becomes one clip.
  virtual void ApplyTextClip() {}

  // ---- State ----
  virtual void SelectPen(const qvPen& pen) { State().pen = pen; }
  virtual void SelectBrush(const qvFill& fill) { State().fill = fill; }
  virtual void SelectFont(qvPDFFont* font) { State().font = qvRef<qvPDFFont>(font); }
  virtual void SetTextColor(COLORREF color) { State().text_color = color; }
  virtual void SetTextRenderMode(TextRenderMode mode) { State().text_render_mode = mode; }
  virtual void SetStateTag(const qvString& tag) { State().tag = tag; }
  virtual void SetContentMode(ContentMode mode) { content_mode_ = mode; }
  // For devices that write documents: what pen and brush stand for there. Null: their plain
  // colours.
  virtual void SetColors(const qvDocumentColorRef& fill, const qvDocumentColorRef& stroke);
  // Colours are noted but not written, text becomes outlines.
  virtual void SuspendColorOutput(bool suspend) { color_suspended_ = suspend; }
  bool IsColorOutputSuspended() const { return color_suspended_; }
  // True when anything changed.
  virtual bool SetTransparency(const qvTransparency& transparency);
  // The point of the drawing that lies at the medium's corner. Answers the old one.
  virtual qvPoint SetViewportOrigin(qvPoint origin) { return std::exchange(origin_, origin); }
  qvPoint GetViewportOrigin() const { return origin_; }
  // Replaces the clip; null takes it away.
  virtual void SetClipPath(const qvClipRef& clip) { State().clip = clip; }
  void ResetClip() { SetClipPath(nullptr); }
  // The state of a page's beginning; saved ones are forgotten.
  virtual void ResetState(const qvRect& page, float pen_width);
  virtual void SaveState() { states_.Save(); }
  virtual bool RestoreState() { return states_.Restore(); }
  GraphicsState& State() { return states_.Now(); }
  const GraphicsState& State() const { return states_.Now(); }

  // ---- Groups ----
  // What is drawn until the end becomes one picture, which is then laid over the page with the
  // transparency given here. False: the device can't, everything is drawn as it comes; the end
  // is called all the same.
  struct Group {
    qvRectF box = {};  // all that it can touch
    qvTransparency transparency = {};
    bool isolated = false;
    bool knockout = false;
    bool gray = false;  // it knows no other colours
  };
  virtual bool BeginGroup(const Group& /*group*/) { return false; }
  virtual void EndGroup() {}

  // ---- Work ----
  // From here on the device does no more than the heaviest real pages ask for; then it is
  // exhausted and draws nothing, until this is called again.
  virtual void LimitWork() {}
  virtual bool IsExhausted() const { return false; }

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
  // Around the drawing of a widget, on devices that make controls of them.
  struct FormField {
    std::int32_t type = 0;     // of the widget, as an object
    std::int32_t subtype = 0;  // the kind of a button; 1 combo box, 2 list box
    qvRect rect;
    // 1 for a password, for a button that is on, and for a list of which several items can be
    // selected.
    std::int32_t value = 0;
    std::vector<int> selected;  // items of a choice, in rising order
    std::u16string text;        // of a choice its items, each in a line
    std::string name;           // UTF-8
  };
  virtual void BeginFormField(const FormField& /*field*/) {}
  virtual void EndFormField() {}
  void ClearParagraphSuppression() { paragraph_suppression_ = 0; }

  // ---- Marked content ----
  virtual void BeginOptionalContent(const qvString& /*layer*/) {}
  virtual void BeginMarkedContent(std::string_view /*tag*/, std::string_view /*properties*/) {}
  virtual void EndMarkedContent() {}
  // What the glyphs until the end stand for, whatever their codes say.
  virtual void BeginActualText(std::u16string_view /*text*/) {}
  virtual void EndActualText() {}
  // True when the device took the whole object, which then doesn't draw itself.
  virtual bool ExportObject(IqvDrawingOwner& /*object*/) { return false; }

  // ---- What callers want of a device ----
  DrawingPurpose purpose = DrawingPurpose::View;
  bool ShowsPaper() const {
    return purpose == DrawingPurpose::Print || purpose == DrawingPurpose::Export;
  }
  bool IsForFile() const {
    return purpose == DrawingPurpose::Export || purpose == DrawingPurpose::ViewExport;
  }
  bool makes_controls = false;  // of form fields
  bool reverse_text = false;    // characters are laid out from the last to the first
  int zoom = 100;               // percent
  Mixing mixing = Mixing::SoftMasks;
  qvRectF visible;  // what has to be drawn; empty = all

 protected:
  // The DrawText of a device that wants characters: the run goes to TakeText.
  float TakeRun(const qvTextRun& run);
  // Fills and strokes the outlines of glyphs as the text rendering mode says.
  void DrawOutlinesOfText(const qvPathRef& outlines);
  // The owner, which there must be, draws a glyph of a Type 3 font on this device. Callers limit
  // how deep such glyphs nest.
  void RunGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                         const qvMatrix& glyph_to_page);

  GraphicsStates states_;
  ContentMode content_mode_ = ContentMode::None;
  qvPoint origin_;
  bool color_suspended_ = false;
  int paragraph_suppression_ = 0;

 private:
  IqvDrawingOwner* owner_ = nullptr;
};
