// Decides what becomes of each path and picture of a page. Lines, rectangles and upright pictures
// are shapes of their own. What needs a clip, curves or holes goes into a metafile together with
// its neighbours; where a metafile can't show one of them (gradients, patterns, transparency,
// dashes, turned pictures), they all become pixels.
#pragma once

#include <memory>
#include <vector>

#include "export/flow/rtf_export/graphics/rtf_shapes.h"
#include "report/export/kept_drawing.h"
#include "report/export/picture_files.h"

class qvEmfWriter;

class qvRtfGraphics {
 public:
  // The device is the one that the drawings come through.
  qvRtfGraphics(qvIOBasic& output, const qvDC& device, COLORREF page_color)
      : shapes_(output), device_(device), page_color_(page_color) {}

  // In the twips of its objects, of which one is so many on paper.
  void StartPage(const qvRectF& area, double unit);
  void Add(qvKeptDrawing drawing);
  // Writes the page's drawings. Text is going to lie over them in these boxes on paper.
  void EndPage(std::span<const qvRect> texts);
  std::int64_t TakeOrder() { return shapes_.TakeOrder(); }

 private:
  struct Drawing {
    std::shared_ptr<const qvKeptDrawing> kept;
    qvRectF reach;  // on the page
  };

  qvMatrix ToPaper(const qvKeptDrawing& drawing) const;
  qvRect ToPaper(const qvRectF& box) const;
  void Write(std::size_t index, std::span<const qvRect> texts);
  bool MayHideSomething(std::size_t index, std::span<const qvRect> texts);
  bool WriteShape(const qvKeptDrawing& drawing);
  bool WritePathShape(const qvKeptDrawing& drawing);
  bool WritePictureShape(const qvKeptDrawing& drawing);
  void AddToGroup(const Drawing& drawing);
  void Flush();
  bool FitsMetafile(const qvKeptDrawing& drawing) const;
  void WriteMetafile();
  void AddToMetafile(qvEmfWriter& metafile, const qvKeptDrawing& drawing) const;
  bool WritePixels();

  qvRtfShapes shapes_;
  qvRecentImageFiles files_;
  const qvDC& device_;
  COLORREF page_color_;
  qvRectF page_;
  double unit_ = 1;
  std::vector<Drawing> drawings_;
  // On this page.
  int shape_count_ = 0;
  int examined_areas_ = 0;

  std::vector<std::shared_ptr<const qvKeptDrawing>> group_;
  qvRectF group_box_;
  std::int64_t group_pixels_ = 0;  // of its pictures
  bool group_needs_pixels_ = false;
};
