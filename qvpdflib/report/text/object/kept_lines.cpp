#include "report/text/object/kept_lines.h"

#include <algorithm>
#include <cmath>

#include "report/text/layout/ideographs.h"

namespace {

// What most of those characters have beyond the widths of the font.
float GetUsualAdvance(std::span<const float> advances, std::span<const std::size_t> characters) {
  std::vector<float> values;
  for (const std::size_t at : characters)
    values.push_back(advances[at]);
  const auto middle = values.begin() + std::ssize(values) / 2;
  std::ranges::nth_element(values, middle);
  return values.empty() ? 0 : *middle;
}

class LineKeeper {
 public:
  LineKeeper(const FString& former, FString& changed, const qvTextFont& font,
             const qvTextLayout& layout)
      : former_(former),
        changed_(changed),
        font_(font),
        layout_(layout),
        before_(former.GetPlainText().ToWide()),
        words_(changed.GetPlainText().ToWide()),
        lines_(qvFormatText(former, font, layout).GetLines()),
        same_(
            static_cast<std::size_t>(std::ranges::mismatch(words_, before_).in1 - words_.begin())) {
    const auto next = std::ranges::upper_bound(lines_, same_, {}, &qvFormatText::Line::start);
    line_ = next == lines_.begin() ? 0 : static_cast<std::size_t>(next - lines_.begin()) - 1;
  }

  void Run() {
    if (lines_.empty() || words_.empty() || KeepsWords() || TightenLine()) return;
    LoosenBlanks();
  }

 private:
  // Where a line of the former text begins in the changed one.
  std::size_t GetStart(std::size_t line) const {
    const std::size_t start = lines_[line].start;
    return line <= line_ ? start : start + words_.size() - before_.size();
  }

  bool KeepsWords() const {
    const qvFormatText laid_out(changed_, font_, layout_);
    const auto& lines = laid_out.GetLines();
    if (lines.size() != lines_.size()) return false;
    for (std::size_t i = 0; i < lines.size(); ++i)
      if (lines[i].start != GetStart(i)) return false;
    return true;
  }

  bool TightenLine() {
    const std::size_t start = lines_[line_].start;
    std::size_t end = line_ + 1 < lines_.size() ? GetStart(line_ + 1) : words_.size();
    if (end <= start || end > words_.size()) return false;
    while (end > start && words_[end - 1] == u' ')
      --end;
    const qvFormatText laid_out(changed_, font_, layout_);
    float width = line_ == 0 ? layout_.indentation : layout_.hanging;
    for (std::size_t at = start; at < end; ++at)
      width += laid_out.GetCharWidth(at);
    constexpr float rounding = 2;  // twips
    const float excess = width - layout_.box.Width() + rounding;
    const std::vector<float> had(changed_.GetAdvances().begin(), changed_.GetAdvances().end());
    if (!qvTightenLine(changed_, start, end, excess, font_, layout_)) return false;
    if (KeepsWords()) return true;
    changed_.CopyFloatArrayFrom(had);
    return false;
  }

  // In a justified paragraph that was read, each line has blanks as wide as it needed them, and
  // often the letters before them are stretched, too. From the line on in which the text has
  // changed, words go to other lines, and get gaps like those of the last one.
  // Where not all of its lines were stretched, only the widest ones tell, but for the one behind a
  // number.
  void LoosenBlanks() {
    constexpr float widest = 0.4f;  // em more than the font has
    const bool is_justified = layout_.horizontal == qvTextLayout::Across::Justify;
    const std::size_t first_blank = words_.find(u' ');
    const std::span<const float> had = former_.GetAdvances();
    std::vector<float> advances(changed_.GetAdvances().begin(), changed_.GetAdvances().end());
    if (had.empty() || advances.empty()) return;
    std::vector<std::size_t> letters, blanks;
    for (std::size_t at = lines_.back().start + 1; at < std::min(before_.size(), had.size());
         ++at) {
      if (before_[at] != u' ') continue;
      letters.push_back(at - 1);
      blanks.push_back(at);
    }
    const float letter = GetUsualAdvance(had, letters), blank = GetUsualAdvance(had, blanks);
    for (std::size_t at = lines_[line_].start + 1; at < std::min(advances.size(), words_.size());
         ++at) {
      if (words_[at] != u' ') continue;
      const bool is_stretched = advances[at - 1] + advances[at] > widest && at != first_blank;
      if (!is_justified && !is_stretched) continue;
      advances[at - 1] = letter;
      advances[at] = blank;
    }
    // Of lines that end without a blank, the last sign reached to the edge.
    for (std::size_t line = line_ + 1; line < lines_.size(); ++line) {
      const std::size_t next = GetStart(line);
      if (next > same_ && next < std::min(advances.size(), words_.size()) &&
          qvMayBreakBetweenIdeographs(words_[next - 1], words_[next]))
        advances[next - 1] = 0;
    }
    changed_.CopyFloatArrayFrom(advances);
  }

  const FString& former_;
  FString& changed_;
  const qvTextFont& font_;
  const qvTextLayout& layout_;
  std::u16string before_;
  std::u16string words_;
  std::vector<qvFormatText::Line> lines_;  // of the former text
  std::size_t same_;                       // characters at the beginning
  std::size_t line_ = 0;                   // in which the change begins
};

}  // namespace

void qvKeepLines(const FString& former, FString& changed, const qvTextFont& font,
                 const qvTextLayout& layout) {
  LineKeeper(former, changed, font, layout).Run();
}

bool qvTightenLine(FString& text, std::size_t start, std::size_t end, float excess,
                   const qvTextFont& font, const qvTextLayout& layout, float off_letters) {
  constexpr float least = 0.7f;  // of a blank; nobody sees that
  const std::u16string words = text.GetPlainText().ToWide();
  const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
  const qvFormatText laid_out(text, font, layout);
  std::vector<float> advances(text.GetAdvances().begin(), text.GetAdvances().end());
  advances.resize(words.size());
  struct Gap {
    std::size_t at;
    float em;
    float room;
  };
  std::vector<Gap> gaps;
  float room = 0;
  for (std::size_t at = start; at < end; ++at) {
    const float em = qvGetEmAlong(text, at, size, font) * layout.horizontal_scale / 100;
    if (!(em > 0)) continue;
    const float added = advances[at] * em;
    const float usual = laid_out.GetCharWidth(at) - added;
    const float own = words[at] == u' ' ? added + (1 - least) * usual : off_letters * em;
    gaps.push_back({at, em, std::max(own, 0.0f)});
    room += gaps.back().room;
  }
  if (excess <= 0 || excess > room) return false;
  for (const Gap& gap : gaps)
    advances[gap.at] -= excess * gap.room / room / gap.em;
  text.CopyFloatArrayFrom(advances);
  return true;
}
