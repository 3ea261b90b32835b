/*
 * Reads glyphs and actual texts as characters with a place and a style, and gathers them in a line
 * builder until a glyph doesn't fit or the device flushes; WriteLine then gets the line. Take sets
 * the style, clip and matrix that the callbacks use while TakeText runs. Glyphs under an actual
 * text wait in stood_for_ until that text arrives in Add. A sign named by blanks waits in name_
 * until what follows shows whether it is drawn as well.
 */
#include "export/flow/drawn_text/drawn_text_dc.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "export/flow/drawn_text/line_builder.h"
#include "platform/units.h"
#include "report/content/targets/actual_words.h"
#include "report/content/targets/text_target.h"
#include "report/text/layout/visual_order.h"

namespace {

bool IsBlank(char16_t unit) {
  return unit <= u' ' || unit == u'\u00A0';
}

// Signs are known by a private character, dingbats also by their bare code. Empty for other text.
std::u16string SpellSign(std::u16string_view glyph, qvSigns signs) {
  if (glyph.size() != 1) return {};
  if (signs == qvSigns::None) signs = qvSignsOfBullet(glyph[0]);
  if (signs == qvSigns::None) return {};
  // Only the low byte is looked up, so the private U+F0B7 is sign 0xB7. With Symbol, a bare code
  // below 0x100 stays plain text.
  const bool is_code = qvIsPrivateSign(glyph[0]) || (signs != qvSigns::Symbol && glyph[0] < 0x100);
  return is_code ? qvTextOfSign(signs, static_cast<unsigned char>(glyph[0])) : std::u16string();
}

}  // namespace

class qvDrawnTextDC::Reader : public qvTextTarget {
 public:
  explicit Reader(qvDrawnTextDC& dc) : dc_(dc) {}

  // Tells the device whether the glyphs were understood. Blanks and glyphs off the paper count as
  // well, so the result can be true though nothing reaches the line.
  bool Take(const qvContentText& text) {
    TakeStyle(text);
    to_paper_ = dc_.GetMatrixToPaper();
    has_characters_ = false;
    TakeText(text);
    return has_characters_;
  }

  void Flush() {
    PutName();
    if (!line_.IsEmpty()) dc_.WriteLine(line_.Finish(std::exchange(typed_line_, {})));
  }

  void FlushIn(const qvRectF& area) {
    if (!line_.IsEmpty() && area.Contains(line_.GetOrigin().x, line_.GetOrigin().y)) Flush();
  }

 private:
  struct KnownFont {
    // Keeps the font from being freed: its address is the key in fonts_, and another font could
    // get the same one.
    qvRef<qvPDFFont> alive;
    std::shared_ptr<const qvDrawnFont> font;
  };

  // One description for each root font also keeps runs together, as styles compare their fonts by
  // pointer.
  const std::shared_ptr<const qvDrawnFont>& Describe(const qvPDFFont& font) {
    KnownFont& known = fonts_[&font.GetRoot()];
    if (!known.font) {
      known = {qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&font.GetRoot())),
               std::make_shared<qvDrawnFont>(font)};
    }
    return known.font;
  }

  void TakeStyle(const qvContentText& text) {
    const GraphicsState& state = dc_.State();
    const auto mode = qvWithoutClipping(state.text_render_mode);
    const bool is_stroked = mode == TextRenderMode::Stroke;
    const COLORREF color = is_stroked ? state.pen.GetColor() : state.text_color;
    const qvMatrix& em = text.em_to_page;
    const double along = std::hypot(em.a, em.b), across = std::hypot(em.c, em.d);
    // The axes of an upright em are at right angles, so their product is 0. With a = d = 1, b = 0
    // and c = 0.2 it is 0.2 against a limit of about 0.102. A lean to the other side is negative
    // and doesn't count.
    const bool is_slanted = em.a * em.c + em.b * em.d > 0.1 * along * across;
    // Width over the height at right angles to the line, so a slant doesn't change it: a = 12 and
    // d = 10 give 144 / 120 = 1.2. A flat matrix fails the range test below and keeps stretch 1.
    const double stretch = along * along / std::fabs(em.a * em.d - em.b * em.c);
    const bool is_stretched = !text.font.IsUpright() && stretch > 0.1 && stretch < 6;
    const std::shared_ptr<const qvDrawnFont>& font = Describe(text.font);
    // The size is left to Add, which sets it for each glyph.
    style_ = {
        .font = font,
        .stretch = is_stretched ? static_cast<float>(std::round(stretch * 100) / 100) : 1,
        .color = color == qvNoColor ? 0 : color & 0xFFFFFF,
        .opacity = is_stroked ? state.transparency.stroke_alpha : state.transparency.fill_alpha,
        .mode = mode,
        .bold = font->bold || mode == TextRenderMode::FillAndStroke,
        .italic = font->italic || is_slanted,
        .underline = text.font.IsUnderlined(),
        .strike_out = text.font.IsStruckOut(),
        .link = dc_.link_};
    clip_ = state.clip;
  }

  void OnTypedLine(std::u16string_view text) override {
    Flush();
    typed_line_ = text;
  }

  void OnStoodFor(const Place& place, const qvPDFFont& font, std::uint32_t code) override {
    has_characters_ = true;
    stood_for_.emplace_back(place, font, code);
  }

  // Some programs name a bullet by a blank before they draw it.
  struct Name {
    std::u16string text;
    Place place;
    qvDrawnStyle style;
    qvClipRef clip;

    // A sign that begins where the blank ends is another one, such as the next dot of a row.
    bool IsOf(std::u16string_view sign, const Place& drawn) const {
      const auto distance = [&](const auto& from) {
        return std::hypot(drawn.start.x - from.x, drawn.start.y - from.y);
      };
      const float off = distance(place.start);
      // A blank from 0 to 100 at size 200 names a bullet drawn at 30, which is 30 from its start
      // and 70 from its end. One drawn at 100 is a sign of its own.
      return text == sign && off < place.size && off <= distance(place.end);
    }
  };

  void PutName() {
    // name_ is emptied before Put, as Put may call Flush, which comes back here.
    if (const auto name = std::exchange(name_, std::nullopt))
      Put(name->text, name->place, name->style, name->clip);
  }

  void Put(std::u16string_view text, const Place& place, const qvDrawnStyle& style,
           const qvClipRef& clip) {
    if (line_.Add(text, place, style, clip)) return;
    Flush();
    line_.Add(text, place, style, clip);
  }

  // False when the actual text belongs to one place.
  bool AddWords(std::u16string_view text, std::vector<qvStoodFor> glyphs) {
    const std::vector<qvActualWord> words = qvWordsOfActualText(text, std::move(glyphs));
    for (const qvActualWord& word : words) {
      if (word.follows_blank) line_.NoteBlank();
      Add(word.text, word.place);
    }
    return !words.empty();
  }

  void Add(std::u16string_view text, const Place& drawn) override {
    if (qvNamesUnseenHyphen(text, stood_for_)) return stood_for_.clear();
    // Has to be decided before the next statement moves stood_for_ out. AddWords then calls Add
    // again for each word, with nothing left in stood_for_.
    const bool is_name = text.size() == 1 && !IsBlank(text[0]) && !stood_for_.empty() &&
                         std::ranges::all_of(stood_for_, &qvStoodFor::is_blank);
    if (!stood_for_.empty() && AddWords(text, std::exchange(stood_for_, {}))) return;
    if (text.empty()) return;
    has_characters_ = true;
    const std::u16string sign = SpellSign(text, style_.font->signs);
    if (!sign.empty()) text = sign;
    std::u16string letters;
    if (std::ranges::any_of(text, qvIsRightToLeft)) text = letters = qvSpellArabic(text);
    if (std::ranges::all_of(text, IsBlank)) {
      PutName();
      return line_.NoteBlank();
    }
    const Place place = OnPaper(drawn);
    if (!IsShown(place)) return;
    style_.size = std::clamp(std::round(place.size), 1.0f, largest_size);
    // The drawn sign takes the place of the name that announced it. Before another glyph the name
    // goes out first, which keeps the order.
    if (name_ && name_->IsOf(text, place)) name_.reset();
    PutName();
    if (is_name) {
      name_ = {std::u16string(text), place, style_, clip_};
    } else {
      Put(text, place, style_, clip_);
    }
  }

  bool IsShown(const Place& place) const {
    // One infinite or undefined part spoils the sum, so a single test covers all five.
    if (!std::isfinite(place.size + place.start.x + place.start.y + place.end.x + place.end.y))
      return false;
    return dc_.paper.IsEmpty() || !place.GetBox().Inflated(1, 1).Intersected(dc_.paper).IsEmpty();
  }

  // The matrix only moves and scales, so lengths need just the factor, and the direction stays as
  // it is.
  Place OnPaper(Place place) const {
    const auto unit = static_cast<float>(dc_.page_unit);
    place.start = to_paper_.Apply(place.start);
    place.end = to_paper_.Apply(place.end);
    place.size *= unit;
    place.em *= unit;
    return place;
  }

  static constexpr float largest_size = qvPointsToTwips(1638);  // that readers take

  qvDrawnTextDC& dc_;
  std::map<const qvPDFFont*, KnownFont> fonts_;
  qvDrawnLineBuilder line_;
  std::u16string typed_line_;  // what it says of itself, if anything
  qvDrawnStyle style_;
  qvClipRef clip_;
  qvMatrix to_paper_;
  bool has_characters_ = false;
  std::optional<Name> name_;
  std::vector<qvStoodFor> stood_for_;  // by an actual text that hasn't ended
};

qvDrawnTextDC::qvDrawnTextDC() : reader_(std::make_unique<Reader>(*this)) {}

// Nothing is flushed here, as the derived device with its WriteLine is already gone; a line that
// still waits is lost.
qvDrawnTextDC::~qvDrawnTextDC() = default;

bool qvDrawnTextDC::TakeText(const qvContentText& text) {
  return reader_->Take(text);
}

void qvDrawnTextDC::BeginActualText(std::u16string_view text) {
  reader_->BeginActualText(text);
}

void qvDrawnTextDC::EndActualText() {
  reader_->EndActualText();
}

void qvDrawnTextDC::FlushText() {
  reader_->Flush();
}

void qvDrawnTextDC::FlushTextIn(const qvRectF& area) {
  reader_->FlushIn(area);
}

qvMatrix qvDrawnTextDC::GetMatrixToPaper() const {
  // Moves first, in drawn units: with origin (10, 20) and a unit of 20, the point (15, 20) becomes
  // (100, 0).
  return qvMatrix::Translation(-origin_.x, -origin_.y).Then(qvMatrix::Scale(page_unit, page_unit));
}
