// The small things that all RTF is made of.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class qvIOBasic;

// "\name12". What follows must be another control word, a brace or a blank.
std::string qvRtfWord(std::string_view name, std::int64_t number);
// A property of a shape.
std::string qvRtfProperty(std::string_view name, std::string_view value);
std::string qvRtfProperty(std::string_view name, std::int64_t value);
// The beginning of a shape that lies on the page behind its text; the higher its order, the nearer
// to the reader. Two braces stay open.
struct qvRtfShapeBox {
  std::int32_t left, top, right, bottom;
};
std::string qvRtfShapeOpening(const qvRtfShapeBox& box, std::int64_t order);
// Plain ASCII in which nothing has a meaning.
std::string qvEscapeRtf(std::u16string_view text);
void qvWriteRtfHexadecimal(qvIOBasic& output, std::span<const std::uint8_t> bytes);

// Begins a paragraph that takes next to no room: it holds shapes or breaks, or ends a frame. Of its
// two blanks the second is text: readers may pass over a paragraph without any, and then its shapes
// lie on the page before.
inline constexpr std::string_view qvRtfThinParagraph = "\\pard\\plain\\sl-20\\fs2  ";
inline constexpr std::int32_t qvRtfThinParagraphHeight = 20;
// A whole paragraph of that height, and no lower than a thin one.
std::string qvFormatRtfSpacer(std::int32_t height);
