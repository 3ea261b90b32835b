// Single shapes as RTF writes them. Paths, pens and boxes are those on paper.
#pragma once

#include <span>
#include <string>

#include "dc/drawing/pen.h"

class qvIOBasic;

class qvRtfShapes {
 public:
  struct Paint {
    qvPen pen;
    COLORREF fill = qvNoColor;
  };
  enum class PictureFormat { Png, Jpeg, Metafile };

  explicit qvRtfShapes(qvIOBasic& output) : output_(output) {}

  void WriteLine(qvPointF from, qvPointF to, const qvPen& pen);
  void WriteRectangle(const qvRectF& box, const Paint& paint);
  void WriteFreeform(const qvPath::Polygon& figure, const qvRectF& box, const Paint& paint);
  // The size counts pixels; of a metafile, hundredths of a millimetre.
  void WritePicture(const qvRect& box, PictureFormat format, qvPoint size,
                    std::span<const std::uint8_t> file);
  // Each shape lies over those before it.
  std::int64_t TakeOrder() { return order_++; }

 private:
  enum class Type { Freeform = 0, Rectangle = 1, Line = 20, Picture = 75 };

  std::string Open(Type type, const qvRect& box);
  void Close(const std::string& shape, const Paint& paint);

  qvIOBasic& output_;
  std::int64_t order_ = 0;
};
