// Appends XPS markup to a text. Attributes come in two spellings, with and without blanks around
// the "="; a name is given with the blank that goes before it.
#pragma once

#include <functional>
#include <string_view>
#include <utility>

#include "platform/page_work.h"
#include "xps/model/values.h"

namespace xps {

inline constexpr std::string_view kXpsNamespace = "http://schemas.microsoft.com/xps/2005/06";

// The number as it will be read back.
double AsWritten(double number);

class MarkupWriter {
 public:
  // Who takes the text gets it in pieces between elements: a page's can be very long.
  using Taker = std::function<void(const MetroString&)>;
  explicit MarkupWriter(MetroString& text, Taker take = {}) : text_(text), take_(std::move(take)) {}
  // False when the page's time is over, and nothing may follow but the ends of what is open.
  bool EndElement() {
    constexpr std::size_t piece = 64 * 1024;
    if (take_ && text_.size() >= piece) {
      take_(text_);
      text_.clear();
    }
    return !qvPageWork::IsOver();
  }

  MarkupWriter& Raw(std::string_view markup) {
    text_ += markup;
    return *this;
  }
  MarkupWriter& Line(std::string_view markup) { return Raw(markup).Raw("\r\n"); }

  // ---- Values ----
  MarkupWriter& Put(std::string_view text);  // escaped
  MarkupWriter& Put(std::int32_t number);
  MarkupWriter& Put(double number, int decimals = 2);
  MarkupWriter& Put(Point2D point) { return Put(point.x).Raw(",").Put(point.y); }
  MarkupWriter& Put(const Rect& rect, int decimals = 2);
  MarkupWriter& Put(const XpsMatrix& matrix);
  MarkupWriter& Put(ST_RscRefColor color);
  MarkupWriter& Put(Word auto word) { return Raw(WordsOf(word).NameOf(word)); }

  // ---- Attributes ----
  MarkupWriter& Value(std::string_view name, const auto& value) {
    return Raw(name).Raw("=\"").Put(value).Raw("\"");
  }
  MarkupWriter& Plain(std::string_view name, const auto& value) {
    return Raw(name).Raw(" = \"").Put(value).Raw("\"");
  }
  MarkupWriter& NonEmpty(std::string_view name, std::string_view text) {
    return text.empty() ? *this : Value(name, text);
  }
  MarkupWriter& Boolean(std::string_view name, bool value) {
    return Raw(name).Raw(value ? "=\" true \"" : "=\" false \"");
  }

  // A property element around the child; nothing when that is null.
  MarkupWriter& Property(std::string_view name, const auto& child) {
    if (!child) return *this;
    Raw("<").Raw(name).Line(">");
    child->XMLWrite(*this);
    return Raw("</").Raw(name).Line(">");
  }

 private:
  MetroString& text_;
  Taker take_;
};

}  // namespace xps
