// How many lines a paragraph is going to have: its runs in the widths of the reader's faces, scaled
// to those that were drawn.
#include <cmath>
#include <limits>
#include <utility>

#include "export/docx/package/docx_package.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/paragraph_setting.h"
#include "platform/text.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace {

// An alef that is one sign with the lam before it.
constexpr char16_t kTakenIn = 0xFFFF;

// From the left, like the run's own. Arabic letters join their neighbours, which changes their
// widths.
std::u16string GetShownCharacters(const zwDocxTextWriter& run) {
  if (std::ranges::none_of(run.text, zwDocxIsArabic)) return run.text;
  std::u16string shown(run.text.rbegin(), run.text.rend());
  shown = qvJoinArabic(shown, kTakenIn);
  std::ranges::reverse(shown);
  return shown;
}

// Chinese, Japanese and Korean signs, which fill their em in nearly all faces.
bool FillsItsEm(char16_t character) {
  return character >= 0x2E80 && character < 0xD800;
}

// Readers leave a little room between such a sign and a letter or digit beside it.
float RoomBetween(char16_t before, char16_t character, const zwDocxTextWriter& run) {
  constexpr float part_of_em = 0.22f;
  const auto is_letter = [](char16_t any) { return qvIsAsciiLetter(any) || qvIsAsciiDigit(any); };
  const bool has_room =
      (FillsItsEm(before) && is_letter(character)) || (is_letter(before) && FillsItsEm(character));
  return has_room ? run.fontSize * 20 * part_of_em : 0;
}

// In the reader's face, before scale and spacing.
float ShownGlyphWidth(const zwDocxTextWriter& run, char16_t character, int drawn) {
  if (character == kTakenIn) return 0;
  constexpr float script_size = 0.6f;
  const std::optional<float> ems =
      run.fontWriter->ShownAdvance(character, run.runStyle->Format().face_name);
  if (!ems || (*ems == 0 && zwDocxIsArabic(character))) return static_cast<float>(drawn);
  const float em = std::round(run.fontSize * 2) * 10 * (run.script != 0 ? script_size : 1);
  if (*ems > 0 || drawn == 0) return *ems * em;
  // Some other face will have it, and those that have nearly all signs are wide.
  const float width = qvIsRightToLeft(character) ? 0 : FillsItsEm(character) ? 1 : 0.85f;
  return std::max(static_cast<float>(drawn), width * em);
}

float ScaledWidth(const zwDocxTextWriter& run, float glyph_width) {
  return glyph_width * static_cast<float>(run.scale) / 100 +
         static_cast<float>(run.characterSpacing);
}

float ShownWidth(const zwDocxTextWriter& run, char16_t character, int drawn) {
  return ScaledWidth(run, ShownGlyphWidth(run, character, drawn));
}

// Counts lines as a reader fills them, word by word.
class LineFiller {
 public:
  // So many lines begin at the start, the others at the left. Blanks may lose a part of their width
  // for one more word.
  LineFiller(int start, int start_lines, int left, int right, float narrowing)
      : start_lines_(start_lines),
        narrowing_(narrowing),
        left_(static_cast<float>(left)),
        right_(static_cast<float>(right)),
        line_start_(static_cast<float>(start)),
        x_(line_start_) {}

  int GetLineCount() const { return static_cast<int>(line_starts_.size()); }
  // Counted in characters that were added.
  std::span<const int> GetLineStarts() const { return line_starts_; }
  int GetCharacterCount() const { return characters_; }
  bool HasMissedStop() const { return has_missed_stop_; }
  void BreakLine() {
    EndWord();
    CarryWord();
  }
  void MoveTo(int stop) {
    EndCell();
    // Text that has passed its stop goes on to some later one, and seldom fits its line then.
    if (x_ >= static_cast<float>(stop)) has_missed_stop_ = true;
    x_ = std::max(x_, static_cast<float>(stop));
    EndWord();
  }
  // The text up to the next tab is going to end at this stop, if there is room for it.
  void BeginBefore(int stop) {
    EndCell();
    cell_end_ = static_cast<float>(stop);
    EndWord();
  }
  void EndCell() {
    if (cell_end_ > 0 && x_ > cell_end_) has_missed_stop_ = true;
    x_ = std::max(x_, std::exchange(cell_end_, 0.0f));
  }
  void Add(char16_t character, float width) {
    const bool is_ideograph = qvIsIdeograph(character);
    if (is_ideograph) EndWord();
    if (character != u' ' && x_ + width > right_ + gain_ && x_ > line_start_) {
      if (x_ - word_ <= line_start_ + 1) EndWord();
      CarryWord();
    }
    x_ += width;
    word_ += width;
    ++word_characters_;
    ++characters_;
    if (character == u' ') gain_ += narrowing_ * width;
    if (character == u' ' || character == u'-' || character == u'\u2013' ||
        character == u'\u2014' || is_ideograph)
      EndWord();
  }

 private:
  void EndWord() {
    word_ = 0;
    word_characters_ = 0;
  }
  // To the next line, with what there is of it.
  void CarryWord() {
    EndCell();
    line_starts_.push_back(characters_ - word_characters_);
    if (GetLineCount() > start_lines_) line_start_ = left_;
    x_ = line_start_ + word_;
    gain_ = 0;
  }

  int start_lines_;
  float narrowing_, left_, right_, line_start_, x_;
  float gain_ = 0;  // by the narrowed blanks of the line
  float word_ = 0;  // the width of what would go to the next line
  int word_characters_ = 0;
  int characters_ = 0;
  float cell_end_ = 0;
  std::vector<int> line_starts_ = {0};
  bool has_missed_stop_ = false;
};

// How many characters leave the others of their line on the page. Lines are given by their starts.
int CountMoved(std::span<const int> drawn, std::span<const int> shown, int characters) {
  const auto end_of = [&](std::span<const int> starts, std::size_t line) {
    return line + 1 < starts.size() ? starts[line + 1] : characters;
  };
  int moved = characters;
  std::size_t line = 0;
  for (std::size_t i = 0; i < drawn.size(); ++i) {
    const int end = end_of(drawn, i);
    int together = 0;
    for (; line < shown.size(); ++line) {
      const int shown_end = end_of(shown, line);
      together = std::max(together, std::min(end, shown_end) - std::max(drawn[i], shown[line]));
      if (shown_end > end) break;
    }
    moved -= together;
  }
  return moved;
}

}  // namespace

// ---- Widths ----------------------------------------------------------------------------

// One scale for all runs of a style, so that the paragraph stays easy to edit.
void zwDocxParagraphSetting::MatchDrawnWidths() {
  struct Widths {
    float drawn = 0, shown = 0;
  };
  std::unordered_map<const zwDocxStylesWriter*, Widths> styles;
  const int widest_blank = paragraph.alignment == DocxAlignment::Justified ? 1 : 2;
  for (const zwDocxTextWriter* run : paragraph.runs) {
    if (run->IsLeader()) continue;
    Widths& widths = styles[run->runStyle];
    const std::u16string shown = GetShownCharacters(*run);
    for (std::size_t i = 0; i < run->text.size(); ++i) {
      const int natural = run->naturalAdvances[i];
      const int drawn = run->text[i] == u' ' ? std::min(run->advances[i], widest_blank * natural)
                                             : run->advances[i];
      widths.drawn += static_cast<float>(drawn - run->characterSpacing);
      widths.shown += ShownGlyphWidth(*run, shown[i], natural);
      if (i > 0) widths.shown += RoomBetween(run->text[i - 1], run->text[i], *run);
    }
  }
  for (zwDocxTextWriter* run : paragraph.runs) {
    const Widths& widths = styles[run->runStyle];
    if (!(widths.shown > 0 && widths.drawn > 0)) continue;
    const float percent = std::clamp(100 * widths.drawn / widths.shown, 40.0f,
                                     std::max(125.0f, static_cast<float>(run->scale)));
    run->scale = std::fabs(percent - 100) < 2 ? 100 : static_cast<int>(percent);
  }
}

std::vector<int> zwDocxParagraphSetting::GetScales() const {
  std::vector<int> scales;
  for (const zwDocxTextWriter* const run : paragraph.runs)
    scales.push_back(run->scale);
  return scales;
}

void zwDocxParagraphSetting::SetScales(std::span<const int> scales) {
  for (std::size_t i = 0; i < scales.size(); ++i)
    paragraph.runs[i]->scale = scales[i];
}

void zwDocxParagraphSetting::MeasureItems() {
  for (const Item& item : items) {
    const zwDocxTextWriter& run = *item.run;
    ItemWidths& widths = widths_.emplace_back();
    if (item.has_blank) widths.blank = ShownGlyphWidth(*item.spacer, u' ', run.metrics.blank);
    const std::u16string shown = GetShownCharacters(run);
    for (std::size_t i = 0; i < shown.size(); ++i)
      widths.glyphs.push_back(ShownGlyphWidth(run, shown[i], run.naturalAdvances[i]));
  }
}

// Some readers narrow the blanks of a justified line where one more word fits then, others don't.
// The scale changes a little where that keeps more words on their lines, judged as both would fill
// them. Returns by how many percent the runs became narrower.
int zwDocxParagraphSetting::KeepLines() {
  constexpr int most_change = 6;  // percent
  constexpr float narrowing = 0.25f;
  const bool is_justified = paragraph.alignment == DocxAlignment::Justified;
  // Ragged lines at their place are often rows of a form, which fit as they are.
  const bool is_placed_prose = is_justified && !paragraph.IsFlowTag();
  if (!(FillsLines() || is_placed_prose) || paragraph.GetWrapType() == DocxWrapType::Square)
    return 0;
  const std::vector<int> drawn = GetScales();
  const auto narrow_by = [&](int percent) {
    for (std::size_t i = 0; i < drawn.size(); ++i)
      paragraph.runs[i]->scale = drawn[i] - percent;
  };
  int best = 0;
  int least_moved = std::numeric_limits<int>::max();
  // 0, 1, -1, 2, -2, ...
  for (int step = 0; step <= 2 * most_change && least_moved > 0; ++step) {
    const int percent = step % 2 == 0 ? -step / 2 : (step + 1) / 2;
    narrow_by(percent);
    FillLines();
    int moved = moved_characters_;
    if (is_justified) {
      FillLines(narrowing);
      moved += moved_characters_;
    }
    if (moved >= least_moved) continue;
    least_moved = moved;
    best = percent;
  }
  narrow_by(best);
  return best;
}

// One line more can cost a page; a few percent of width are hardly seen.
void zwDocxParagraphSetting::FitLines() {
  MeasureItems();
  const int widest = std::ranges::max(paragraph.runs, {}, &zwDocxTextWriter::scale)->scale;
  const int most_steps = 15 + std::max(widest - 100, 0);
  const std::vector<int> drawn = GetScales();
  const int narrowed_by = KeepLines();
  bool has_all_lines = FillLines();
  for (int step = narrowed_by; !has_all_lines && step < most_steps; ++step) {
    for (zwDocxTextWriter* run : paragraph.runs)
      run->scale -= step < 15 || run->scale > 85 ? 1 : 0;
    has_all_lines = FillLines();
  }
  if (line_count < paragraph.GetLineCount()) CountSavedLines();
  if (has_all_lines || line_count <= paragraph.GetLineCount()) return;
  const int lines_of_one_scale = line_count;
  const std::vector<int> narrowed = GetScales();
  SetScales(drawn);
  FitLongLines();
  FillLines();
  if (line_count < lines_of_one_scale) return;
  SetScales(narrowed);
  FillLines();
}

// What follows moves down by the lines that are no longer needed. If a reader needs them after all,
// it ends on the next page, so they count only where there is room to spare.
void zwDocxParagraphSetting::CountSavedLines() {
  constexpr int spare = 10;
  const int fewest = line_count;
  right -= spare;
  FillLines();
  right += spare;
  line_count = std::clamp(line_count, fewest, paragraph.GetLineCount());
}

// Some lines have far more letters than others that are wide in the reader's face. Each then gets a
// scale of its own.
void zwDocxParagraphSetting::FitLongLines() {
  constexpr int narrowest = 40;  // percent
  std::unordered_map<const zwDocxTextWriter*, float> blanks;
  for (const Item& item : items) {
    if (item.has_blank) blanks[item.run] = ShownWidth(*item.spacer, u' ', item.run->metrics.blank);
  }
  for (const zwDocxTextLine& line : paragraph.lines) {
    if (line.HasTabs() || line.runs.front()->tabBefore) continue;
    float shown = 0;
    for (const zwDocxTextWriter* const run : line.runs) {
      const std::u16string characters = GetShownCharacters(*run);
      if (run != line.runs.front() && blanks.contains(run)) shown += blanks[run];
      for (std::size_t i = 0; i < run->text.size(); ++i)
        shown += ShownWidth(*run, characters[i], run->naturalAdvances[i]);
    }
    const int indent = &line == &paragraph.lines.front() ? first_line_indent : 0;
    const auto room = static_cast<float>(right - left - indent - 10);
    if (shown <= room || room <= 0) continue;
    for (zwDocxTextWriter* const run : line.runs)
      run->scale = std::max(static_cast<int>(static_cast<float>(run->scale) * room / shown),
                            std::min(run->scale, narrowest));
  }
}

// The first ones, which begin behind a picture or a large capital.
int zwDocxParagraphSetting::CountShortLines() const {
  if (paragraph.IsDropCapBody()) return paragraph.dropCapLines;
  if (paragraph.GetWrapType() != DocxWrapType::Square || is_from_right) return 0;
  const auto below = std::ranges::find_if(paragraph.lines, [&](const zwDocxTextLine& line) {
    return line.bounds.left < left + 2 * paragraph.averageSpaceWidth;
  });
  return below == paragraph.lines.end() ? 0 : static_cast<int>(below - paragraph.lines.begin());
}

// Sets the count of lines, and how many characters leave theirs. False when they are more than were
// drawn, or a tab goes astray.
bool zwDocxParagraphSetting::FillLines(float narrowing) {
  const zwDocxTextWriter& first = paragraph.FirstRun();
  const int short_lines = CountShortLines();
  const bool starts_at_text = paragraph.IsMarkerEnabled() || short_lines > 0;
  const int text_start = is_from_right ? left : first.bounds.left;
  LineFiller filler(starts_at_text ? text_start : left + first_line_indent,
                    std::max(short_lines, 1), left, right - 5, narrowing);
  std::vector<int> drawn_starts;
  char16_t before = u' ';
  for (std::size_t index = 0; index < items.size(); ++index) {
    const Item& item = items[index];
    const ItemWidths& widths = widths_[index];
    const zwDocxTextWriter& run = *item.run;
    if (item.breaks_line) filler.BreakLine();
    if (item.breaks_line || item.tabs > 0 || item.has_blank) before = u' ';
    const auto cell = cells_.find(&run);
    if (item.tabs > 0 && cell != cells_.end() && cell->second.is_end)
      filler.BeginBefore(cell->second.place);
    else if (item.tabs > 0 ||
             (paragraph.tocEntry && run.tocPart == DocxTocPart::Title && &run != &first))
      filler.MoveTo(is_from_right ? left + right - run.bounds.right : run.bounds.left);
    else if (item.has_blank)
      filler.Add(u' ', ScaledWidth(*item.spacer, widths.blank));
    if (item.begins_line) drawn_starts.push_back(filler.GetCharacterCount());
    const std::size_t length = run.text.size() - (run.removedHyphenWidth != 0 ? 1 : 0);
    for (std::size_t i = 0; i < length; ++i) {
      filler.Add(run.text[i],
                 ScaledWidth(run, widths.glyphs[i]) + RoomBetween(before, run.text[i], run));
      before = run.text[i];
    }
  }
  filler.EndCell();
  line_count = filler.GetLineCount();
  moved_characters_ = CountMoved(drawn_starts, filler.GetLineStarts(), filler.GetCharacterCount());
  // The lines beside a picture are shorter than the others.
  if (paragraph.GetWrapType() == DocxWrapType::Square)
    line_count = std::max(line_count, paragraph.GetLineCount());
  return line_count <= paragraph.GetLineCount() && !filler.HasMissedStop();
}
