// Draws what a content stream shows onto a device, element by element, and runs the glyphs of
// Type 3 fonts that the device meets.
#pragma once

#include "dc/drawing_owner.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/content_target.h"

#include <array>

// For the two below, clip and transparency are set already. The matrix leads from the picture's
// unit square, y upwards, to the page; false when its data can't be decoded to its end. Who draws
// it again and again gives a place in which its rows stay open.
bool qvDrawImage(qvDC& dc, const qvPDFImage& image, const qvResourceMap& resources,
                 const qvMatrix& to_page, qvDrawnImage* kept = nullptr);
void qvDrawText(qvDC& dc, const qvContentText& text, TextRenderMode mode, const qvFill& fill,
                const qvPen& pen);
// Runs the glyph of a Type 3 font with the device's brush.
bool qvDrawGlyphContent(const qvContentContextRef& context, qvDC& dc, qvPDFCoreObject& stream,
                        qvPDFCoreObject* resources, const qvMatrix& matrix);

// Asked of the colour space of a group, which may be null. Those with more components show like the
// screen's own.
inline bool qvIsGray(const qvPDFColorSpace* space) {
  return space && space->GetNumComponents() == 1;
}

class qvContentDrawing : public IqvContentTarget, public IqvDrawingOwner {
 public:
  // The device is for this drawing until that ends.
  qvContentDrawing(qvDC& dc, qvContentContextRef context);
  ~qvContentDrawing();
  qvContentDrawing(const qvContentDrawing&) = delete;
  qvContentDrawing& operator=(const qvContentDrawing&) = delete;

  void DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule, bool fills,
                bool strokes) override;
  void DrawText(const qvContentState& state, const qvContentText& text) override;
  void DrawImage(const qvContentState& state, qvPDFImage& image,
                 const qvResourceMap& resources) override;
  void BeginGroup(const qvContentState& state, const qvDC::Group& group) override;
  void EndGroup() override;
  void BeginActualText(std::u16string_view text) override { dc_.BeginActualText(text); }
  void EndActualText() override { dc_.EndActualText(); }

  qvPDFDocument* GetPdfDocument() const override { return context_->GetDocument(); }
  int GetPageHeight() const override;
  bool InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                        const qvMatrix& matrix) override;

 private:
  struct RecentImage {
    qvRef<qvPDFImage> image;
    const qvResourceMap* resources = nullptr;
    qvDrawnImage drawn;
  };

  void Prepare(const qvContentState& state);
  qvDrawnImage* KeepOpen(qvPDFImage& image, const qvResourceMap& resources);

  qvDC& dc_;
  qvContentContextRef context_;
  IqvDrawingOwner* former_owner_;
  std::array<RecentImage, 4> recent_images_;
  std::size_t next_recent_ = 0;
};
