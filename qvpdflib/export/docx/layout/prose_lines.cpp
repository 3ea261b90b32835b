// Finds the lines of a page and the edges that they keep to.
#include <cmath>

#include "export/docx/layout/page_layout.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/text/layout/visual_order.h"

namespace {

using Runs = std::vector<zwDocxTextWriter*>;

bool HasLetters(const Runs& runs) {
  return std::ranges::any_of(runs, [](const zwDocxTextWriter* run) {
    return std::ranges::any_of(run->text, [](char16_t c) {
      return ToUpper(c) != ToLower(c) || qvIsRightToLeft(c) || c >= 0x2E80;
    });
  });
}

bool IsReadFromRight(const Runs& runs) {
  std::u16string text;
  for (const zwDocxTextWriter* run : runs)
    text += run->text;
  return qvIsReadFromRight(text);
}

// Hebrew and Arabic have no small letters; what begins with one of theirs may go on with a
// sentence.
bool StartsSentence(const Runs& runs, zwDocxReadingWay way) {
  const zwDocxTextWriter& first = way.is_from_right ? *runs.back() : *runs.front();
  return first.StartsSentence() &&
         (first.HasMarker() || !way.is_from_right || !qvIsRightToLeft(first.text.back()));
}

// The label of an item stands before the lines of its text.
DocxBox GetTextBehindLabel(const Runs& runs, zwDocxReadingWay way) {
  const std::size_t first = way.is_from_right ? runs.size() - 1 : 0;
  const bool has_label = runs.size() > 1 && runs[first]->HasMarker();
  return runs[!has_label ? first : way.is_from_right ? first - 1 : 1]->bounds;
}

// From line to line, as a multiple of the font size.
class PitchCount {
 public:
  void Add(float pitch) { ++counts_[static_cast<int>(pitch * 100) / 5 * 5]; }
  // Paragraphs of a line or two come at wider distances, which may be as many.
  float GetUsual() const {
    int most = 0;
    for (const auto& [pitch, count] : counts_)
      most = std::max(most, count);
    const auto usual =
        std::ranges::find_if(counts_, [&](const auto& pitch) { return 3 * pitch.second >= most; });
    return most < 3 ? 0 : static_cast<float>(usual->first + 2) / 100;
  }

 private:
  std::map<int, int> counts_;  // in percent
};

// As a multiple of the font size.
float GetPitch(const zwDocxProseLine& line, const zwDocxProseLine& next) {
  const float size = std::max(next.font_size, line.font_size);
  return qvTwipsToPoints(static_cast<float>(next.baseline - line.baseline) / size);
}

// Lines that are read from the right, but begin anywhere and end below each other.
bool KeepToTheLeft(const std::deque<zwDocxProseLine>& lines) {
  constexpr int least_lines = 4;
  std::map<int, int> lefts, rights;
  int most_left = 0, most_right = 0;
  for (const zwDocxProseLine& line : lines) {
    if (!line.is_read_from_right || line.font_size <= 0) continue;
    most_left = std::max(most_left, ++lefts[qvTwipsToPoints(line.box.left)]);
    most_right = std::max(most_right, ++rights[qvTwipsToPoints(line.box.right)]);
  }
  return most_left >= least_lines && most_left > 2 * most_right;
}

// Both begin at the same place, and the upper line had no room for the next word.
bool MarkIfWrapped(zwDocxProseLine& line, zwDocxProseLine& next) {
  const bool goes_on = !next.starts_sentence || next.is_wrapped;
  if (!goes_on || line.way.End(line.box) + next.first_word <= line.edge) return false;
  line.is_wrapped = next.is_wrapped = true;
  return true;
}

// Compares each line that goes on with the one before it that does. Two of ragged text end at the
// same place by chance only.
class LineEndCount {
 public:
  void Add(const zwDocxProseLine& line) {
    const int end = line.way.End(line.box);
    const auto [last, is_first] =
        last_ends_.try_emplace({line.way.is_from_right, qvTwipsToPoints(line.text_start)}, end);
    if (is_first) return;
    // Hyphens may reach into the margin a little.
    constexpr int hanging = 60;
    const int difference = std::abs(std::exchange(last->second, end) - end);
    even_ += difference <= zwDocxProseLine::same_end;
    ragged_ += difference > hanging;
  }
  DocxLineEnds Get() const {
    if (even_ > 1 && even_ >= ragged_) return DocxLineEnds::Even;
    return ragged_ > 1 && ragged_ > 2 * even_ ? DocxLineEnds::Ragged : DocxLineEnds::Unknown;
  }

 private:
  std::map<std::pair<bool, int>, int> last_ends_;  // by where the text begins
  int even_ = 0, ragged_ = 0;
};

}  // namespace

zwDocxProseLine& zwDocxPageLayout::MeasureLine(const Runs& line) {
  zwDocxProseLine& measured = prose_lines_.emplace_back();
  for (zwDocxTextWriter* run : line) {
    run->line = &measured;
    measured.box = measured.box.United(run->bounds);
  }
  measured.baseline = line[0]->baseline;
  measured.font_size = line[0]->rotation == 0 && !line[0]->dropCapital ? line[0]->fontSize : 0;
  measured.way.is_from_right = IsReadFromRight(line);
  measured.first_word = zwDocxMeasureFirstWord(line, measured.way);
  measured.starts_sentence = StartsSentence(line, measured.way);
  // A dash alone is an empty cell.
  measured.starts_item =
      (line.size() > 1 && line.front()->HasMarker()) || line.front()->follows_picture;
  measured.has_letters = HasLetters(line);
  measured.edge = measured.way.End(measured.box);
  measured.text_start = measured.way.Start(GetTextBehindLabel(line, measured.way));
  return measured;
}

void zwDocxPageLayout::MeasureProse() {
  int from_right = 0;
  std::vector<zwDocxProseLine*> without_letters;
  for (std::size_t i = 0; i < runs.size();) {
    Runs line{runs[i++]};
    const auto goes_on = [&](const zwDocxTextWriter& next) {
      const zwDocxTextWriter& last = *line.back();
      return last.rotation == 0 && next.rotation == 0 && next.IsSameBaseline(last) &&
             std::abs(next.bounds.left - last.bounds.right) < 4 * last.metrics.blank &&
             !CrossesSeparatorRange(last.bounds.right, next.bounds.left, next.baseline);
    };
    while (i < runs.size() && goes_on(*runs[i]))
      line.push_back(runs[i++]);
    zwDocxProseLine& measured = MeasureLine(line);
    if (measured.has_letters) {
      from_right += measured.way.is_from_right ? 1 : -1;
    } else {
      without_letters.push_back(&measured);
    }
  }
  for (zwDocxProseLine* line : without_letters)
    line->way.is_from_right = from_right > 0;
  for (zwDocxProseLine& line : prose_lines_)
    line.is_read_from_right = line.way.is_from_right;
  if (from_right > 0 && KeepToTheLeft(prose_lines_)) {
    for (zwDocxProseLine& line : prose_lines_)
      line.way = {};
  }
  FindProseEdges();
}

void zwDocxPageLayout::FindProseEdges() {
  constexpr float least_pitch = 0.9f, widest_pitch = 3, widest_in_paragraph = 1.8f;
  std::map<std::pair<bool, int>, zwDocxProseLine*> below;  // by where they begin
  PitchCount pitches;
  LineEndCount ends;
  for (auto line = prose_lines_.rbegin(); line != prose_lines_.rend(); ++line) {
    line->edge = line->way.End(line->box);
    if (line->font_size <= 0) continue;
    text_area = text_area.United(line->box);
    const int start = line->way.Start(line->box);
    zwDocxProseLine*& next = below[{line->way.is_from_right, qvTwipsToPoints(start)}];
    if (next) {
      const float pitch = GetPitch(*line, *next);
      if (pitch > least_pitch && pitch < widest_pitch &&
          std::fabs(next->font_size - line->font_size) < 0.5f)
        pitches.Add(pitch);
      if (pitch < widest_pitch) line->edge = std::max(line->edge, next->edge);
      if (pitch < widest_in_paragraph && MarkIfWrapped(*line, *next)) ends.Add(*line);
    }
    next = &*line;
    if (line->text_start == start) continue;
    const auto text = below.find({line->way.is_from_right, qvTwipsToPoints(line->text_start)});
    if (text != below.end() && !text->second->starts_sentence &&
        GetPitch(*line, *text->second) < widest_in_paragraph)
      ends.Add(*line);
  }
  usual_pitch = pitches.GetUsual();
  line_ends = ends.Get();
}
