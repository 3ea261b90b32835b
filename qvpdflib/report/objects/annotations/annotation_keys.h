// The dictionary of an annotation as plain values, whichever class holds it in the file. Objects
// say in such keys what they are; two of those descriptions show what was changed, and only that
// goes into the annotation. Places are points of the page's user space.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "core/values/variant.h"
#include "dc/drawing/pen.h"
#include "platform/geometry.h"

class qvPDFAnnot;
class qvPDFSource;

// The bits of the key F.
namespace AnnotationFlag {
constexpr std::int32_t Hidden = 2, Printed = 4, NoZoom = 8, NoRotate = 16, NoView = 32,
                       ReadOnly = 64;
}

// An entry of our own, for what the format has no keys.
constexpr std::string_view own_look_key = "FolvaneLook";

class qvAnnotationKeys {
 public:
  qvAnnotationKeys() = default;
  explicit qvAnnotationKeys(qvPDFAnnot& annotation);
  // They take the place of all that the annotation has.
  void PutInto(qvPDFAnnot& annotation) const;

  // ---- Reading: references are followed, what is missing is empty ----
  const qvDictionary& GetAll() const { return keys_; }
  qvVariant Get(std::string_view key) const { return Resolve(keys_[key]); }
  qvAnnotationKeys GetPart(std::string_view key) const;  // of a dictionary inside
  std::vector<float> GetNumbers(std::string_view key) const { return ToNumbers(keys_[key]); }
  std::vector<qvPointF> GetPoints(std::string_view key) const { return ToPoints(keys_[key]); }
  std::vector<std::vector<qvPointF>> GetStrokes() const;  // of ink
  COLORREF GetColor(std::string_view key) const;
  qvRectF GetRect() const;
  // The rectangle less what RD leaves free around the figure.
  qvRectF GetInnerRect() const;
  // Of a frame or ellipse, whose line and clouds lie inside of the annotation.
  qvRectF GetFigureRect() const;
  // Of the bumps around a frame, ellipse or polygon, in points; 0 when its line is plain.
  float GetCloudRadius() const;
  // Width, dashes and colour of the line, by BS or the older Border.
  qvPen GetPen() const;
  // Whether it stays upright on a page that is turned.
  bool IsUpright() const;

  // ---- Writing: an empty value takes the key away ----
  void Set(std::string_view key, qvVariant value);
  void SetNumbers(std::string_view key, std::span<const float> numbers);
  void SetPoints(std::string_view key, std::span<const qvPointF> points, const qvMatrix& by = {});
  void SetText(std::string_view key, const qvString& text);
  void SetColor(std::string_view key, COLORREF color);
  void SetRect(const qvRectF& rect);
  void SetPen(const qvPen& pen);

  // ---- Changes ----
  // The keys that stand in only one of both, or whose values differ by more than rounding.
  std::vector<std::string_view> Differences(const qvAnnotationKeys& other) const;
  // Does to these keys what makes the one description the other.
  void Follow(const qvAnnotationKeys& before, const qvAnnotationKeys& now);
  // Moves the rectangle and all points.
  void Transform(const qvMatrix& matrix);
  static bool HoldsPoints(std::string_view key);

 private:
  qvVariant Resolve(const qvVariant& value) const;
  std::vector<float> ToNumbers(const qvVariant& value) const;
  std::vector<qvPointF> ToPoints(const qvVariant& value) const;

  qvDictionary keys_;
  qvPDFSource* source_ = nullptr;  // only of keys that were read, which don't outlive a call
};

// What an object is as an annotation.
struct qvAnnotationDescription {
  qvAnnotationKeys keys;
  qvAnnotationKeys popup;  // of the window in which its text opens
  qvRectF place;           // of the figure itself
};
