// The text of a web page while it is put together, and the ways in which numbers, colours and the
// words of a document go into it. Whatever comes from a document passes through one of the
// functions below, so that it can't become markup, a style rule or a script.
#pragma once

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "dc/drawing/pen.h"
#include "platform/geometry.h"

class qvIOBasic;

namespace html {

// UTF-8. Numbers have six digits at most.
class Markup {
 public:
  Markup& operator<<(std::string_view text) {
    text_ += text;
    return *this;
  }
  Markup& operator<<(std::integral auto number) { return *this << std::to_string(number); }
  Markup& operator<<(double number);
  Markup& operator<<(const Markup& other) { return *this << other.text_; }

  const std::string& Text() const { return text_; }
  std::string Take() { return std::exchange(text_, {}); }
  // Goes to the stream and begins anew. Throws qvExportError.
  void MoveTo(qvIOBasic& stream, bool as_utf8);

 private:
  std::string text_;
};

// Becomes the two bytes by which UTF-16 is known.
inline constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";

// ---- Numbers and colours ----

// To a thousandth.
double ToPoints(double twips);
std::string WithDecimals(double number, int decimals);
// "rrggbb", without the opacity.
std::string ColorToHex(COLORREF color);
// The style that cuts an element to a box, in twips from its corner.
std::string ClipStyle(const qvRectF& box);
// The style that turns, mirrors or stretches an element about its top left corner.
std::string TransformStyle(const qvMatrix& matrix);

// A picture as an upright box with such a style; the style is empty when the box says all.
struct PicturePlace {
  // The matrix leads from the picture's unit square to twips, and doesn't flatten it.
  explicit PicturePlace(const qvMatrix& placement);
  qvRectF box;
  std::string transform;
};

// ---- What a document says ----

// For the text of an element, and for an attribute in double quotes.
std::string EscapeText(std::string_view text);
std::string EscapeText(std::u16string_view text);
// As a string of a style rule within such an attribute, with its single quotes.
std::string QuoteForStyle(std::string_view text);
// The name of a file, or a path below the page's folder, as an address.
std::string PathToAddress(std::string_view path);

std::string BytesToHex(std::span<const std::uint8_t> bytes);
// Without the signs that fill up the last group.
std::string EncodeImageBase64(std::span<const std::uint8_t> bytes);

}  // namespace html
