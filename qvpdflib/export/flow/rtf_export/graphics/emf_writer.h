// An enhanced metafile of paths and bitmaps. Its picture is exactly the area that it is made for;
// all places are twips, and one twip is one unit of the file.
#pragma once

#include <string>
#include <string_view>

#include "dc/drawing/clip.h"
#include "dc/drawing/pen.h"
#include "imaging/coding/little_endian.h"

class qvEmfWriter {
 public:
  explicit qvEmfWriter(const qvRect& area);

  // For what follows, in place of the last one; null = none. The matrix leads to the area's twips.
  void SetClip(const qvClipRef& clip, const qvMatrix& matrix);
  void FillPath(const qvPath& path, FillRule rule, COLORREF color);
  // Without dashes.
  void StrokePath(const qvPath& path, const qvPen& pen);
  // A bitmap as qvWriteBitmapInfo writes it.
  void DrawBitmap(const qvRectF& place, std::string_view bitmap);
  std::string Finish();

 private:
  enum class Record : std::uint32_t;

  void Add(Record record, const qvLittleEndian& arguments = {});
  void AddPath(const qvPath& path);
  void AddPoints(Record record, std::span<const qvPointF> points);
  void AddClipPart(const qvClip& part, const qvMatrix& matrix);
  void DrawWithObject(Record drawing, std::uint32_t stock_object);
  qvLittleEndian& Put(qvLittleEndian& bytes, qvPointF point) const;
  qvLittleEndian Bounds() const;

  qvRect area_;
  std::string records_;
  std::uint32_t count_ = 0;
  bool has_clip_ = false;
};
