/*
 * Turns the glyphs of a page into text runs and hands them to the line assembly. Take notes the
 * look of a string, and its glyphs then arrive in Add, which levels them, pairs accents with
 * letters and appends them to string_. That string stays open after Take returns; CompleteString
 * makes runs of it when another begins, when a glyph steps back or leaves the baseline, or when
 * the page ends. Glyphs under an actual text wait in stood_for_ until its words arrive. Finish has
 * to come last, or the final string never reaches the lines.
 */
#include "export/docx/text/text_reader.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/drawn_string.h"
#include "export/docx/text/line_assembly.h"
#include "fonts/glyph_text.h"
#include "platform/units.h"
#include "report/content/targets/actual_words.h"
#include "report/content/targets/text_target.h"

namespace {

constexpr float least_text_height = 31;    // in the document, however small its paper becomes
constexpr float largest_font_size = 1638;  // that readers take

// Counter-clockwise, in whole degrees; what is less than one off a quarter turn is that turn.
int RotationOf(qvPointF direction) {
  const double degrees = std::atan2(-direction.y, direction.x) * 180 / std::numbers::pi;
  const double quarter = std::round(degrees / 90) * 90;
  // A direction of 89.6 degrees becomes 90, while 45.7 becomes 45, as the cast cuts off the
  // fraction.
  return static_cast<int>(std::fabs(degrees - quarter) < 1 ? quarter : degrees);
}

// Text in word processors is opaque.
COLORREF OnPaper(COLORREF color, float opacity) {
  if (color == qvNoColor) return 0;
  const auto seen = [&](int shift) {
    const int part = static_cast<int>(color >> shift & 255);
    // Blends the part with white paper: black at an opacity of one half gives 255 - 127.5, which
    // rounds to 128.
    return static_cast<int>(std::lround(255 - (255 - part) * qvOpacity(color) * opacity));
  };
  return qvRGB(seen(0), seen(8), seen(16));
}

}  // namespace

// A string waits until the next one begins, which may bring the letter for its last accent.
class zwDocxTextReader::Glyphs : public qvTextTarget {
 public:
  explicit Glyphs(zwDocxPageLayout& layout) : layout_(layout), lines_(layout) {}

  void Take(const qvContentText& text, const GraphicsState& state,
            const zwDocxHyperlinkWriter* hyperlink, qvPoint origin, float opacity) {
    const TextRenderMode mode = state.text_render_mode;
    if (!qvPaintsText(mode)) {
      layout_.has_invisible_text = true;
      if (!layout_.options.KeepsInvisibleText()) {
        layout_.package.has_lost_hidden_words = true;
        return;
      }
    }
    const qvMatrix& em = text.em_to_page;
    // The em along the line over the em across it. If the latter is 0, the quotient is infinite or
    // not a number, fails the range test below, and 1 is used.
    const double stretch = std::hypot(em.a, em.b) / std::hypot(em.c, em.d);
    const bool is_level = !text.font.IsUpright();
    look_ = {.font = &layout_.package.Fonts().FindOrCreateFontWriter(text.font),
             .hyperlink = hyperlink,
             .origin = origin,
             .color = OnPaper(
                 mode == TextRenderMode::Stroke ? state.pen.GetColor() : state.text_color, opacity),
             .stretch = is_level && stretch > 0.1 && stretch < 6 ? static_cast<float>(stretch) : 1,
             .mode = mode,
             .is_upright = !is_level,
             .is_underlined = text.font.IsUnderlined(),
             .is_struck_out = text.font.IsStruckOut()};
    // Makes Add work out the rotation anew and begin another string, even if this text goes on
    // where the last one ended.
    starts_string_ = true;
    TakeText(text);
  }

  bool TakeUnderscore(const zwDocxShapeWriter& rule) {
    if (!string_ || !rule.IsHorizontalRule(10)) return false;
    const zwDocxTextWriter& text = string_->Model();
    // An underline lies lower, and the bar of a fraction higher.
    const float rise =
        static_cast<float>(text.baseline - rule.bounds.CenterY()) / qvPointsToTwips(text.fontSize);
    // In 10 point text the middle of the rule must lie less than 6 twips below the baseline or
    // less than 14 above it, and the rule must be thinner than 20.
    return text.rotation == 0 && rise > -0.03f && rise < 0.07f &&
           static_cast<float>(rule.Height()) < 2 * text.fontSize &&
           zwDocxIsNearColor(rule.PaintColor(), text.textColor) &&
           string_->PutUnderscore(static_cast<float>(rule.bounds.left),
                                  static_cast<float>(rule.Width()));
  }

  void FinishPage() {
    // The order matters: the end of an actual text may still add words to the string, and the
    // string must be handed over before the lines are finished.
    EndActualText();
    CompleteString();
    lines_.Finish();
  }

 private:
  struct Look {
    zwDocxFontWriter* font = nullptr;
    const zwDocxHyperlinkWriter* hyperlink = nullptr;
    qvPoint origin;
    COLORREF color = 0;
    float stretch = 1;
    TextRenderMode mode = TextRenderMode::Fill;
    bool is_upright = false;
    bool is_underlined = false;
    bool is_struck_out = false;
  };

  void OnTypedLine(std::u16string_view text) override {
    starts_string_ = true;
    typed_line_ = std::make_shared<const std::u16string>(text);
  }

  void OnStoodFor(const Place& place, const qvPDFFont& font, std::uint32_t code) override {
    stood_for_.emplace_back(place, font, code);
  }

  // False when the actual text belongs to one place.
  bool AddWords(std::u16string_view text, std::vector<qvStoodFor> glyphs) {
    const std::vector<qvActualWord> words = qvWordsOfActualText(text, std::move(glyphs));
    for (const qvActualWord& word : words) {
      if (word.follows_blank && string_) string_->AddBlank();
      Add(word.text, word.place);
    }
    return !words.empty();
  }

  void Add(std::u16string_view text, const Place& place) override {
    // The places go with the hyphen, or they would be taken for those of the next text.
    if (qvNamesUnseenHyphen(text, stood_for_)) return stood_for_.clear();
    names_sign_ = text.size() == 1 && text[0] > u' ' && !stood_for_.empty() &&
                  std::ranges::all_of(stood_for_, &qvStoodFor::is_blank);
    // The exchange empties stood_for_ before AddWords calls Add for each word, so those calls
    // don't share out words again but place them.
    if (!stood_for_.empty() && AddWords(text, std::exchange(stood_for_, {}))) return;
    const float height = place.size * (look_.font->Ascent() + look_.font->Descent());
    // Written as a negation so that a height that is not a number is turned away too.
    if (text.empty() || !(height * static_cast<float>(layout_.document_unit) >= least_text_height))
      return;
    const float size =
        std::min(place.size * static_cast<float>(layout_.unit), qvPointsToTwips(largest_font_size));
    if (starts_string_) {
      rotation_ = RotationOf(place.direction);
      // All glyphs of a string share this matrix, which turns their line level: after it, x runs
      // along the line and y across it.
      to_level_ = qvMatrix::Translation(-look_.origin.x, -look_.origin.y)
                      .Then(layout_.ToPaper())
                      .Then(qvMatrix::Rotation(rotation_));
    }
    const qvPointF start = to_level_.Apply(place.start);
    if (!std::isfinite(start.x + start.y)) return;
    const float width = MeasureGlyph(text, start, to_level_.Apply(place.end), size);
    // Glyphs of a column hang on its line by their middle.
    const int baseline = zwDocxRoundToTwips(start.y + (look_.is_upright ? 0.3f * size : 0));

    char16_t mark = 0;
    if (string_ && string_->Model().rotation == rotation_ &&
        zwDocxIsNear(string_->Model().baseline, baseline, static_cast<int>(0.4f * size))) {
      // An accent may be drawn after its letter or before it. The first kind is put onto a letter
      // already in the string; the second is taken out of the string again and joins the letter
      // that comes now.
      const char16_t own_mark = qvMarkOfAccent(text);
      if (own_mark != 0 && string_->PutAccent(own_mark, start.x + width / 2)) return;
      if (own_mark == 0 && text[0] > u' ') mark = string_->TakeAccentOver(start.x, width);
    }
    // While starts_string_ is set there may be no string yet, so it has to be asked first; once it
    // is cleared, string_ holds one.
    if (std::exchange(starts_string_, false) || string_->StepsBack(start.x) ||
        !zwDocxIsNear(string_->Model().baseline, baseline, static_cast<int>(size / 2))) {
      // Replacing the string without this would lose its runs.
      CompleteString();
      string_.emplace(MakeModel(size, baseline), size * look_.stretch);
    }
    // In Unicode a combining mark follows its letter, so it is added second, and with no width of
    // its own.
    string_->AddGlyph(mark != 0 ? qvLetterBeneathAccent(text) : text, start.x, width);
    if (mark != 0) string_->AddGlyph({&mark, 1}, start.x, 0);
  }

  // Fonts without widths, and actual texts that go over several lines, don't say it.
  float MeasureGlyph(std::u16string_view text, qvPointF start, qvPointF end, float size) const {
    const float width = end.x - start.x;
    if (zwDocxIsMark(text[0]) && text.size() == 1) return 0;
    if (width > 0 && width < 1e6f && std::fabs(end.y - start.y) < size) return width;
    // Without a usable width, the advances of the font are added up, with half an em for a
    // character that has none: two such letters at 200 twips get 200 in all, before the stretch.
    float ems = 0;
    for (const char16_t character : text)
      ems += look_.font->ShownAdvance(character, look_.font->FaceName(text)).value_or(0.5f);
    return ems * size * look_.stretch;
  }

  zwDocxTextWriter MakeModel(float size, int baseline) {
    zwDocxFontWriter& font = *look_.font;
    const bool fills = qvFillsText(look_.mode), strokes = qvStrokesText(look_.mode);
    zwDocxTextWriter run(layout_);
    run.fontWriter = &font;
    run.hyperlink = look_.hyperlink;
    run.rotation = rotation_;
    // The size comes in twips, so this is a twentieth of it in points, rounded to hundredths: 211
    // becomes 10.55.
    run.fontSize = std::round(size * 5) / 100;
    run.textColor = run.underlineColor = look_.color;
    run.outline = strokes && !fills;
    run.is_drawn_bold = strokes && fills;
    run.bold = run.is_drawn_bold || font.IsBold();
    run.italic = font.IsItalic();
    run.strike = look_.is_struck_out;
    run.underline = look_.is_underlined ? 20 : 0;
    run.characterSpacing = font.SpacingAdjust();
    if (run.characterSpacing == 0 && font.Kind() == DocxFontKind::Type3) run.characterSpacing = -4;
    run.position = font.PositionAdjust();
    run.names_sign = names_sign_;
    run.is_unseen = !qvPaintsText(look_.mode);
    // Moved out, so that just one string gets the typed line.
    run.typed_line = std::exchange(typed_line_, nullptr);
    run.scale = static_cast<int>(std::lround(look_.stretch * 100));
    run.metrics = font.ReferenceWidths(run.fontSize * look_.stretch);
    run.baseline = baseline;
    run.ascent = zwDocxRoundToTwips(size * font.Ascent());
    run.descent = zwDocxRoundToTwips(size * font.Descent());
    run.textHeight = run.ascent + run.descent;
    run.bounds = {0, baseline - run.ascent, 0, baseline + run.descent};
    return run;
  }

  void CompleteString() {
    if (!string_) return;
    for (auto& run : string_->MakeRuns()) {
      run->fontWriter->MarkUsed();
      lines_.AttachToLine(std::move(run));
    }
    string_.reset();
  }

  zwDocxPageLayout& layout_;
  zwDocxLineAssembly lines_;
  Look look_;
  std::vector<qvStoodFor> stood_for_;  // by an actual text that hasn't ended
  bool names_sign_ = false;            // as some programs do before they draw a bullet
  std::shared_ptr<const std::u16string> typed_line_;  // of the next string
  bool starts_string_ = true;
  int rotation_ = 0;
  qvMatrix to_level_;
  std::optional<zwDocxDrawnString> string_;
};

zwDocxTextReader::zwDocxTextReader(zwDocxPageLayout& layout)
    : glyphs_(std::make_unique<Glyphs>(layout)) {}

// Has to be defined where Glyphs is complete, for the unique_ptr deletes it here.
zwDocxTextReader::~zwDocxTextReader() = default;

void zwDocxTextReader::Take(const qvContentText& text, const GraphicsState& state,
                            const zwDocxHyperlinkWriter* hyperlink, qvPoint origin, float opacity) {
  glyphs_->Take(text, state, hyperlink, origin, opacity);
}

void zwDocxTextReader::BeginActualText(std::u16string_view text) {
  glyphs_->BeginActualText(text);
}

void zwDocxTextReader::EndActualText() {
  glyphs_->EndActualText();
}

bool zwDocxTextReader::TakeUnderscore(const zwDocxShapeWriter& rule) {
  return glyphs_->TakeUnderscore(rule);
}

void zwDocxTextReader::Finish() {
  glyphs_->FinishPage();
}
