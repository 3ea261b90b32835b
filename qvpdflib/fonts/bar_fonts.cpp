#include "fonts/bar_fonts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "fonts/font.h"

namespace {

constexpr std::size_t kLeastOfCode = 3;  // no letter has so many bars

// The upright bars of a glyph, whatever stands below them, like digits.
struct Bars {
  std::vector<qvRectF> all;
  bool has_others = false;

  explicit Bars(const qvPath& figure) {
    if (figure.IsEmpty()) return;
    const float height = figure.Bounds().Height();
    for (const qvPath::Polygon& part : figure.Flattened(height / 100)) {
      const std::optional<qvRectF> bar = ReadBar(part);
      if (bar)
        all.push_back(*bar);
      else
        has_others = true;
    }
    // Strokes of Chinese signs are as straight, but don't begin or end at one height.
    if (!all.empty() && !AreLevel(&qvRectF::top, height) && !AreLevel(&qvRectF::bottom, height)) {
      all.clear();
      has_others = true;
    }
  }

 private:
  bool AreLevel(float qvRectF::*edge, float height) const {
    const auto [least, most] = std::ranges::minmax(all, {}, edge);
    return most.*edge - least.*edge < height / 50;
  }

  static std::optional<qvRectF> ReadBar(const qvPath::Polygon& part) {
    if (part.points.size() < 4 || part.points.size() > 5) return {};  // the first one again
    const auto [left, right] = std::ranges::minmax(part.points, {}, &qvPointF::x);
    const auto [top, bottom] = std::ranges::minmax(part.points, {}, &qvPointF::y);
    const qvRectF box{left.x, top.y, right.x, bottom.y};
    const float tolerance = box.Height() / 50;
    const auto is_corner = [&](qvPointF point) {
      return std::min(point.x - box.left, box.right - point.x) <= tolerance &&
             std::min(point.y - box.top, box.bottom - point.y) <= tolerance;
    };
    const bool is_bar =
        box.Height() > 2 * box.Width() && std::ranges::all_of(part.points, is_corner);
    return is_bar ? std::optional(box) : std::nullopt;
  }
};

// What the glyphs of a font have in common. One or two bars may be a letter, like an I; but no font
// of letters has hardly any others, and in several widths or heights.
class FontOfBars {
 public:
  explicit FontOfBars(float em) : step_(em / 10) {}

  // False when enough are known.
  bool Add(const qvPath& figure) {
    if (figure.IsEmpty()) return true;
    const Bars bars(figure);
    ++(bars.all.empty() ? without_bars_ : with_bars_);
    codes_ += bars.all.size() >= kLeastOfCode;
    for (const qvRectF& bar : bars.all) {
      thinnest_ = std::min(thinnest_, bar.Width());
      widest_ = std::max(widest_, bar.Width());
    }
    if (bars.all.size() == 1 && !bars.has_others) AddSingle(bars.all.front());
    constexpr int enough = 8;  // to know a font of letters
    return without_bars_ <= with_bars_ + enough;
  }

  bool IsOne() const {
    if (with_bars_ <= 2 * without_bars_) return false;
    return codes_ > without_bars_ || widest_ >= 2 * thinnest_ || heights_.size() >= kLeastOfCode;
  }

 private:
  // Those of the post differ by their heights only.
  void AddSingle(const qvRectF& bar) {
    const auto is_like = [&](const qvRectF& other) {
      return std::fabs(other.top - bar.top) < step_ && std::fabs(other.bottom - bar.bottom) < step_;
    };
    if (std::ranges::none_of(heights_, is_like)) heights_.push_back(bar);
  }

  const float step_;
  int with_bars_ = 0, without_bars_ = 0, codes_ = 0;
  float thinnest_ = std::numeric_limits<float>::max(), widest_ = 0;
  std::vector<qvRectF> heights_;
};

}  // namespace

bool qvIsFontOfBars(int glyph_count, float em, const std::function<qvPathRef(int)>& get_outline) {
  constexpr int most_asked = 1024;
  FontOfBars font(em);
  for (int glyph = 0; glyph < std::min(glyph_count, most_asked); ++glyph) {
    if (!font.Add(*get_outline(glyph))) break;
  }
  return font.IsOne();
}

static bool IsFontOfBars(const qvFontFace& face) {
  return qvIsFontOfBars(
      face.GlyphCount() - 1, static_cast<float>(face.UnitsPerEm()), [&](int glyph) {
        return face.Outline(static_cast<std::uint32_t>(glyph + 1));  // the first is the missing one
      });
}

bool qvBarFonts::Show(const qvPDFFont& font, std::span<const IqvLineFont::Code> text) {
  constexpr int most_asked = 3;  // a code may begin with a digit beside its bars
  const auto face = font.GetFace();
  if (!face || font.TakesText()) return false;
  const auto [known, is_new] = faces_.try_emplace(face);
  if (is_new) known->second = IsFontOfBars(*face);
  if (!known->second) return false;
  int asked = 0;
  for (const IqvLineFont::Code& letter : text) {
    if (letter.blank) continue;
    if (!Bars(*face->Outline(font.GetGlyphIndex(letter.code))).all.empty()) return true;
    if (++asked == most_asked) break;
  }
  return false;
}
