// One text in place of the lines of a paragraph. Lines from a content keep the places of their
// characters, their breaks and their distance, so the page looks as it did until somebody edits it.
#include <algorithm>
#include <ranges>

#include "core/values/layout_math.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/optimizer/document_words.h"
#include "report/optimizer/face_list.h"
#include "report/optimizer/paragraph_building.h"
#include "report/optimizer/word_colors.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/ideographs.h"

namespace {

constexpr char16_t soft_hyphen = 0xAD;
// In em, of the lines of a justified paragraph: words in several faces don't fill them exactly.
constexpr float most_short_of_edge = 0.2f;

// More exact than that of the piece: devices draw a line on the nearest row of pixels.
float GetBaseline(const qvTextPiece& line) {
  return line.glyphs ? line.GetLetters().places[0].y : static_cast<float>(line.baseline);
}

float GetStart(const qvTextPiece& line) {
  return line.glyphs ? line.GetLetters().places[0].x : static_cast<float>(line.box.left);
}

std::size_t FindBreakBetweenIdeographs(std::u16string_view word) {
  std::size_t end = 1;
  while (end < word.size() && !qvMayBreakBetweenIdeographs(word[end - 1], word[end]))
    ++end;
  return end;
}

class ParagraphMaker {
 public:
  ParagraphMaker(std::span<const qvTextPiece* const> lines, qvDocumentWords& words)
      : lines_(lines),
        words_(words),
        head_(*lines.front()),
        font_(head_.text->GetTextFont()),
        layout_(head_.text->GetTextLayout()),
        style_(head_.text->GetTextStyle()),
        em_(qvPointsToTwips(head_.text->GetFont()->GetSize())) {}

  qvRef<qvText> Make() {
    if (!FindFont()) return nullptr;
    FindIndent();
    FindAlignment();
    AverageSpacing();
    for (std::size_t index = 0; IsFromContent() && index < lines_.size(); ++index)
      KeepSpacing(*lines_[index], texts_[index]);
    FindBox();

    const qvRef<qvText> text = head_.text->MakeCopy();
    const auto count = static_cast<float>(lines_.size());
    const float distance = (GetBaseline(*lines_.back()) - GetBaseline(head_)) / (count - 1);
    const qvText::LineLayout line_layout{.indentation = indent_,
                                         .hanging = hanging_,
                                         .leading = IsFromContent() ? distance / em_ : 0};
    text->SetLineLayout(line_layout);
    text->SetTextStyle(style_);
    if (font_.own) text->SetOwnFonts(font_);
    text->SetRichText(JoinTexts());
    const float top = text->GetBoundRect().Normalized().top;
    const qvFormatText laid_out = text->FormatText();
    const float height = (count - 1) * laid_out.GetLineHeight() + laid_out.GetTallestHeight();
    text->SetBoundRect(qvRectF{left_, top, left_ + width_, top + std::ceil(height)});
    if (IsFromContent()) {
      KeepLinePlaces(*text, line_layout, distance);
      if (!KeepsPlaces(text->FormatText())) return nullptr;
    }
    if (std::ranges::all_of(lines_, [](const qvTextPiece* line) { return qvIsUnclipped(*line); }))
      text->SetClip(nullptr);
    qvKeepColors(*text, lines_);
    text->SetOptimized(qvText::Optimized::Final);
    return text;
  }

 private:
  enum Alignment : std::int16_t { Left = 1, Center = 2, Right = 3, Justify = 4 };

  float GetStretch(const qvTextPiece& line) const {
    return line.text->GetTextLayout().horizontal_scale / layout_.horizontal_scale;
  }

  // Lines in several fonts, or stretched in several ways, become a text that knows all of these.
  bool FindFont() {
    for (const qvTextPiece* const line : lines_) {
      // What a font calls soft is seen all the same.
      FString& text = texts_.emplace_back(qvGetTrimmedText(*line));
      for (const char16_t hyphen : {soft_hyphen, u'\u2010'})
        text.ReplaceChar(hyphen, u'-');
    }
    const auto has_font_of_head = [&](const qvTextPiece* line) {
      const qvTextFont font = line->text->GetTextFont();
      return !font.own || (!font.faces && &font.own->GetRoot() == &font_.own->GetRoot() &&
                           GetStretch(*line) == 1);
    };
    if (std::ranges::all_of(lines_, has_font_of_head)) return true;
    qvFaceList faces;
    FString all;
    for (std::size_t index = 0; index < lines_.size(); ++index) {
      const qvTextPiece& line = *lines_[index];
      if (!faces.Add(line.text->GetTextFont(), GetStretch(line), texts_[index])) return false;
      all.AppendText(texts_[index]);
    }
    font_ = faces.MakeFont(font_.document, all);
    const auto key = qvParseFontKey(font_.key.ToWide());
    em_ = key ? qvPointsToTwips(static_cast<float>(key->size) / 10'000) : 0;
    return em_ > 0;
  }

  bool IsFromContent() const { return font_.own.get() != nullptr && em_ > 0; }

  // Where the maker has rounded their distance, where raised signs have pushed some of them down,
  // or where some begin a little beside the others, or justified ones end a little early.
  void KeepLinePlaces(qvText& text, qvText::LineLayout layout, float distance) const {
    const qvFormatText laid_out = text.FormatText();
    if (laid_out.GetLines().size() != lines_.size()) return;
    std::vector<qvLinePlace> places;
    float most = 0;
    for (const qvFormatText::Line& line : laid_out.GetLines()) {
      const auto lines_above = static_cast<float>(places.size());
      const float below_head = GetBaseline(*lines_[places.size()]) - GetBaseline(head_);
      const float down = below_head - lines_above * distance;
      const float beside = GetStart(*lines_[places.size()]) - line.origin.x;
      const float along = std::fabs(beside) <= qvUnseenMoveAlong * head_.em + 1 ? beside : 0;
      most = std::max({most, std::fabs(down), std::fabs(along)});
      places.push_back({line.start, down / distance, along / distance});
    }
    constexpr float rounding = 0.1f;  // twips
    if (most <= rounding && !HasLinesToStretch()) return;
    layout.line_places = std::make_shared<const std::vector<qvLinePlace>>(std::move(places));
    text.SetLineLayout(layout);
  }

  // Rows of a table may look like a paragraph, and one margin for all would carry their numbers
  // into other columns.
  bool KeepsPlaces(const qvFormatText& laid_out) const {
    const auto is_near = [&](float place, std::int32_t before, float ems) {
      return std::fabs(place - static_cast<float>(before)) <= ems * head_.em + 1;
    };
    return std::ranges::equal(laid_out.GetLines(), lines_, [&](const auto& now, auto* before) {
      return is_near(now.origin.x, before->box.left, qvUnseenMoveAlong) &&
             is_near(now.origin.y + laid_out.GetAscent(), before->baseline, qvUnseenMoveDown);
    });
  }

  void FindIndent() {
    const qvRect &head = head_.box, &next = lines_[1]->box;
    const std::int32_t indent = head.left - next.left;
    // Lines that are centred, or end at one edge and begin anywhere, have none.
    if (lines_.size() > 2 && std::abs(lines_[2]->box.left - next.left) > 10) return;
    if (indent > 10)
      indent_ = layout_.indentation != 0 ? qvRounded(layout_.indentation) : indent + 1;
    const std::int32_t behind = head.right - next.right;
    const bool is_aligned =
        lines_.size() == 2 && (std::abs(behind) <= 10 || std::abs(indent + behind) <= 20);
    if (IsFromContent() && indent < -10 && !is_aligned) hanging_ = -indent;
  }

  void FindAlignment() {
    const auto agree = [](std::int32_t value, std::int32_t first) {
      return qvCompareWithTolerance(value, first, std::abs(first), 1) == 0;
    };
    const auto middle = [](const qvRect& box) { return (box.left + box.right) / 2; };
    const bool was_stretched = IsFromContent() && WasStretched();
    const float room = was_stretched ? most_short_of_edge * head_.em : 10;
    const auto ends_alike = [&](const qvTextPiece& line) {
      return !IsFromContent() ||
             static_cast<float>(std::abs(line.box.right - head_.box.right)) <= room;
    };
    bool left = true, right = true, center = true, is_flush = true;
    for (std::size_t index = 1; index < lines_.size(); ++index) {
      const qvTextPiece* const line = lines_[index];
      if (line == lines_.back())
        is_justified_ = left && right && is_flush &&
                        static_cast<float>(line->box.right - head_.box.right) <= room &&
                        (lines_.size() > 2 || !IsFromContent() || was_stretched);
      left &= agree(line->box.left, head_.box.left - indent_ + hanging_);
      center &= agree(middle(line->box), middle(head_.box));
      // A single long word can't be stretched.
      if (was_stretched && texts_[index].GetPlainText().FindCharW(u' ') < 0) continue;
      is_flush &= ends_alike(*line);
      right &= agree(line->box.right, head_.box.right);
    }
    const bool is_indented = indent_ != 0 || hanging_ != 0;
    style_.horizontal_alignment = left && is_justified_ && (IsFromContent() || !is_indented)
                                      ? Justify
                                  : is_indented || left ? Left
                                  : right               ? Right
                                  : center              ? Center
                                                        : Left;
  }

  // By how much its blanks are usually wider than those of the font, twips.
  float GetBlankSpacing(std::size_t index) const {
    const FString& text = texts_[index];
    const std::span<const float> advances = text.GetAdvances();
    std::vector<float> more;
    // Many programs stretch the letter before it, too.
    for (std::size_t at = 1; at < advances.size(); ++at) {
      if (text.GetAt(static_cast<int>(at)) == u' ') more.push_back(advances[at - 1] + advances[at]);
    }
    const auto middle = more.begin() + std::ssize(more) / 2;
    std::ranges::nth_element(more, middle);
    const qvTextLayout own = lines_[index]->text->GetTextLayout();
    return (more.empty() ? 0 : *middle * em_) + (own.character_spacing + own.word_spacing) / 10;
  }

  // Lines that were never justified have blanks of one width.
  bool WasStretched() const {
    float least = GetBlankSpacing(0), most = least;
    for (std::size_t index = 1; index < lines_.size(); ++index) {
      const float spacing = GetBlankSpacing(index);
      least = std::min(least, spacing);
      most = std::max(most, spacing);
    }
    return most - least > 0.02f * em_;
  }

  // The layout would set their ends to the edge, which they don't quite reach.
  bool HasLinesToStretch() const {
    const float widest = std::ranges::max(line_widths_);
    return is_justified_ && std::ranges::any_of(line_widths_.begin(), line_widths_.end() - 1,
                                                [&](float width) { return widest - width > 2; });
  }

  void AverageSpacing() {
    std::int64_t characters = 0, words = 0;
    for (const qvTextPiece* const line : lines_) {
      characters += line->text->GetTextStyle().character_spacing;
      words += line->text->GetTextStyle().word_spacing;
    }
    style_.character_spacing = static_cast<std::int32_t>(characters / std::ssize(lines_));
    style_.word_spacing = is_justified_ ? 0 : static_cast<std::int32_t>(words / std::ssize(lines_));
    layout_.character_spacing = static_cast<float>(style_.character_spacing);
    layout_.word_spacing = static_cast<float>(style_.word_spacing);
    layout_.single_line = true;
  }

  // Where its own spacing differs from the paragraph's, its advances make up for that.
  void KeepSpacing(const qvTextPiece& line, FString& text) const {
    const qvTextLayout own = line.text->GetTextLayout();
    std::vector<float> advances(text.GetAdvances().begin(), text.GetAdvances().end());
    advances.resize(static_cast<std::size_t>(text.GetLength()));
    for (std::size_t at = 0; at < advances.size(); ++at) {
      const bool is_blank = text.GetAt(static_cast<int>(at)) == u' ';
      const float more = own.character_spacing - layout_.character_spacing +
                         (is_blank ? own.word_spacing - layout_.word_spacing : 0);
      advances[at] += more / 10 / GetEmAt(text, at);
    }
    text.CopyFloatArrayFrom(advances);
  }

  float GetEmAt(const FString& text, std::size_t index) const {
    return qvGetEmAt(text, index,
                     static_cast<std::int32_t>(std::lround(qvTwipsToPoints(em_) * 10'000)));
  }

  std::int32_t GetIndent(std::size_t index) const { return index == 0 ? indent_ : hanging_; }

  float Measure(const FString& text) const {
    return qvFormatText(text, font_, layout_).GetTextWidth();
  }

  float MeasureLine(std::size_t index) const {
    const auto indent = static_cast<float>(GetIndent(index));
    if (is_justified_ && !IsFromContent())
      return indent + static_cast<float>(lines_[index]->box.Width() + 1);
    const float width = Measure(texts_[index]);
    return indent + (IsFromContent() ? width : std::round(width));
  }

  void FindBox() {
    for (std::size_t index = 0; index < lines_.size(); ++index) {
      float width = line_widths_.emplace_back(MeasureLine(index));
      // A layout counts whole twips, and a line of many parts lacks some of them.
      if (IsFromContent()) {
        const std::int32_t seen = lines_[index]->box.Width() + GetIndent(index);
        width = std::max(width, static_cast<float>(seen));
      }
      if (index > 0 && width <= width_) continue;
      width_ = width;
      left_ = static_cast<float>(lines_[index]->box.left - GetIndent(index));
    }
    // Room for what rounding adds. Lines whose characters keep their places need hardly any.
    width_ += IsFromContent() ? 0.1f : std::round(head_.blank_width);
  }

  // The rest of a word whose hyphen ends the line before. Not where that has room for it: only a
  // blank can be so wide that it stays on its own line.
  bool GoesOnBehindHyphen(std::size_t index) const {
    const FString& before = texts_[index - 1];
    const std::u16string words = before.GetPlainText().ToWide() + texts_[index].GetAt(0);
    if (!IsFromContent() || !qvIsBehindHyphen(words, words.size() - 1)) return false;
    const float without_hyphen =
        line_widths_[index - 1] - Measure(before.Mid(before.GetLength() - 1, 1));
    return without_hyphen + MeasureFirstPart(texts_[index]) > width_;
  }

  // Up to where a line could end.
  float MeasureFirstPart(const FString& line) const {
    const FString word = line.GetWordAt(0, u" \t");
    const std::u16string letters = word.GetPlainText().ToWide();
    std::size_t end = FindBreakBetweenIdeographs(letters);
    for (std::size_t at = 1; at < end; ++at) {
      if (qvIsBehindHyphen(letters, at)) end = at;
    }
    return Measure(word.Mid(0, static_cast<int>(end)));
  }

  // Beside a word of another language there may have been one.
  bool GoesOnWithoutBlank(std::size_t index) const {
    const FString& before = texts_[index - 1];
    const char16_t last = before.GetAt(before.GetLength() - 1), next = texts_[index].GetAt(0);
    if (!IsFromContent() || !qvMayBreakBetweenIdeographs(last, next)) return false;
    const qvTextPiece& line = *lines_[index - 1];
    return (qvIsIdeograph(last) && qvIsIdeograph(next)) || !line.glyphs || !line.HasBlankBehind();
  }

  // By so much, so that the next sign stays on its line.
  void WidenLastSign(FString& text, float room) const {
    std::vector<float> advances(text.GetAdvances().begin(), text.GetAdvances().end());
    advances.resize(static_cast<std::size_t>(text.GetLength()));
    const float em = GetEmAt(text, advances.size() - 1) *
                     font_.GetStretch(text.GetFormatAt(text.GetLength() - 1));
    advances.back() += std::max(room, 0.0f) / (em * layout_.horizontal_scale / 100);
    text.CopyFloatArrayFrom(advances);
  }

  bool EndsInSoftHyphen(std::size_t index) const {
    const std::u16string line = texts_[index].GetPlainText().ToWide();
    const std::u16string next = texts_[index + 1].GetPlainText().ToWide();
    return words_.IsSoftHyphen(line, next, IsRagged());
  }

  bool IsRagged() const {
    const auto right = [](const qvTextPiece* line) { return line->box.right; };
    const auto [least, most] =
        std::ranges::minmax(lines_.first(lines_.size() - 1) | std::views::transform(right));
    return static_cast<float>(most - least) > head_.em;
  }

  FString JoinTexts() const {
    FString all = texts_.front();
    for (std::size_t index = 1; index < texts_.size(); ++index) {
      if (GoesOnBehindHyphen(index)) {
        if (EndsInSoftHyphen(index - 1)) all.SetCharAt(all.GetLength() - 1, soft_hyphen);
        all.AppendText(texts_[index]);
        continue;
      }
      if (GoesOnWithoutBlank(index)) {
        WidenLastSign(all, width_ - line_widths_[index - 1]);
        all.AppendText(texts_[index]);
        continue;
      }
      FString blank(qvString::FromWide(u" "), all.GetFormatForNew(all.GetLength()));
      // Wide enough that the next word stays on its line.
      const float room = width_ - line_widths_[index - 1] - MeasureFirstPart(texts_[index]);
      const float em = GetEmAt(blank, 0) * font_.GetStretch(blank.GetFormatAt(0));
      if (const float more = room / (em * layout_.horizontal_scale / 100);
          IsFromContent() && more > 0)
        blank.CopyFloatArrayFrom({&more, 1});
      all.AppendText(blank);
      all.AppendText(texts_[index]);
    }
    return all;
  }

  std::span<const qvTextPiece* const> lines_;
  qvDocumentWords& words_;
  const qvTextPiece& head_;
  qvTextFont font_;
  qvTextLayout layout_;
  qvTextStyle style_;
  float em_;  // of the font, twips

  std::vector<FString> texts_;
  std::int32_t indent_ = 0;
  std::int32_t hanging_ = 0;
  bool is_justified_ = false;
  std::vector<float> line_widths_;
  float left_ = 0;
  float width_ = 0;
};

}  // namespace

qvRef<qvText> qvMakeParagraph(std::span<const qvTextPiece* const> lines, qvDocumentWords& words) {
  return ParagraphMaker(lines, words).Make();
}

float qvGetFirstWordWidth(const qvTextPiece& line) {
  const FString word = qvGetTrimmedText(line).GetWordAt(0, u" ");
  const FString part =
      word.Mid(0, static_cast<int>(FindBreakBetweenIdeographs(word.GetPlainText().ToWide())));
  return qvFormatText(part, line.text->GetTextFont(), line.text->GetTextLayout()).GetTextWidth();
}
