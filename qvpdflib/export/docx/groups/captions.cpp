/*
 * Finds the lines of words right below a picture that has prose on exactly one side, and takes
 * them out of the runs of the page. For each picture that qualifies, a CaptionSearch gathers lines
 * downwards until one doesn't fit, then checks that the prose goes on beside the first line and
 * spreads under the picture after the last. The runs of an accepted caption are marked as detached
 * and removed before the next picture is searched, so no run ends up in two captions. A search by
 * itself changes nothing on the page.
 */
#include "export/docx/groups/captions.h"

#include <algorithm>
#include <map>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/characters.h"

namespace {

constexpr int kTolerance = 60;  // of the edges of words and pictures

using Line = std::vector<zwDocxTextWriter*>;

DocxBox BoxOf(const Line& line) {
  DocxBox box;
  for (const zwDocxTextWriter* const run : line)
    box = box.United(run->bounds);
  return box;
}

// With all that follows on its line like a word, from the left.
Line CollectLine(zwDocxTextWriter& run) {
  Line line{&run};
  // The list grows while it is walked, so this goes by index and reads the size anew each time.
  // Each word found looks for its own neighbours, within two blanks: with a blank of 50, up to 100
  // from its box. Baselines are compared with the first run, so the line can't drift up or down
  // step by step.
  for (std::size_t i = 0; i < line.size(); ++i) {
    const auto is_next = [&](const zwDocxTextWriter& other) {
      return other.IsSameBaseline(run) && std::ranges::find(line, &other) == line.end();
    };
    const auto next =
        run.layout->runs.Collect(line[i]->bounds.Inflated(2 * run.metrics.blank), is_next);
    line.insert(line.end(), next.begin(), next.end());
  }
  // Words come in the order in which they were reached, so they are sorted at the end.
  std::ranges::sort(line, {}, [](const auto* part) { return part->bounds.left; });
  return line;
}

// The words below a picture, and whether text goes around both.
class CaptionSearch {
 public:
  explicit CaptionSearch(const zwDocxShapeWriter& picture)
      : page_(*picture.layout), picture_(picture.bounds) {}

  std::vector<Line> Find() {
    const bool has_left = HasProseBeside(0, picture_.left);
    // Prose on both sides or on neither gives no caption. Neither do words that lie on the picture
    // itself; its box is made smaller by the tolerance, so words that just touch its edge don't
    // count.
    if (has_left == HasProseBeside(picture_.right, page_.PageWidth()) ||
        page_.runs.Any(picture_.Inflated(-kTolerance)))
      return {};
    // HasTextBeside and IsTextWideBelow read this, so it must be set before they are called below.
    is_text_at_left_ = has_left;
    std::vector<Line> lines;
    int bottom = picture_.bottom;
    while (zwDocxTextWriter* const next = FindNext(bottom)) {
      Line line = CollectLine(*next);
      const DocxBox box = BoxOf(line);
      if (!IsPartOfCaption(*next, box, lines)) break;
      // The place moves below the baseline just used, so FindNext can't answer the same run again
      // and the loop comes to an end.
      bottom = std::max(next->baseline, bottom) + 1;
      lines.push_back(std::move(line));
    }
    return lines.empty() || !HasTextBeside(BoxOf(lines.front())) || !IsTextWideBelow(bottom)
               ? std::vector<Line>()
               : lines;
  }

 private:
  // Not the words of another figure, or of cells.
  bool HasProseBeside(int left, int right) const {
    // Two lines of 16 characters make prose. Runs with the same baseline are added up: 10 and 8
    // characters on one baseline give 18, which is enough, while a column of short labels never
    // is.
    constexpr std::size_t least_characters = 16;
    std::map<int, std::size_t> lines;  // the characters of each
    for (const zwDocxTextWriter* const run :
         page_.runs.Collect({left, picture_.top, right, picture_.bottom}))
      lines[run->baseline] += run->text.size();
    return std::ranges::count_if(
               lines, [](const auto& line) { return line.second >= least_characters; }) >= 2;
  }

  // The highest below this place, and below the picture.
  zwDocxTextWriter* FindNext(int top) const {
    const std::vector<zwDocxTextWriter*> below =
        page_.runs.Collect({picture_.left, top, picture_.right, page_.PageHeight()},
                           [&](const auto& run) { return run.baseline > top; });
    const auto next = std::ranges::min_element(below, {}, &zwDocxTextWriter::baseline);
    return next == below.end() ? nullptr : *next;
  }

  bool IsPartOfCaption(const zwDocxTextWriter& run, const DocxBox& box,
                       const std::vector<Line>& above) const {
    // The distance is measured from the bottom of the picture for the first line, and from the
    // baseline of the line above for the others. With a text height of 200, a step of 350 still
    // belongs to the caption and one of 400 doesn't.
    const int place = above.empty() ? picture_.bottom : above.back().front()->baseline;
    return run.rotation == 0 && !run.HasMarker() && !qvIsNumberInTable(run.text) &&
           run.baseline - place < 2 * run.textHeight && box.left >= picture_.left - kTolerance &&
           box.right <= picture_.right + kTolerance;
  }

  // Looks at the height of the first caption line, on the side where the prose was found. Without
  // text there, the prose has ended with the picture, and the words below are not in its way.
  bool HasTextBeside(const DocxBox& caption) const {
    return is_text_at_left_
               ? page_.runs.Any({0, caption.top, picture_.left - kTolerance, caption.bottom})
               : page_.runs.Any(
                     {picture_.right + kTolerance, caption.top, page_.PageWidth(), caption.bottom});
  }

  // Columns and cells go on as narrow as they were.
  bool IsTextWideBelow(int bottom) const {
    // Looks at up to three lines below the caption for one that reaches under the picture from the
    // side of the prose, by more than a quarter of its width: beside a picture 2000 wide, more
    // than 500 past its edge. Where nothing follows at all, the caption is accepted; where narrow
    // lines run out, it isn't.
    constexpr int most_lines = 3;
    for (int i = 0; i < most_lines; ++i) {
      zwDocxTextWriter* const next = FindNext(bottom);
      if (!next) return i == 0;
      const DocxBox line = BoxOf(CollectLine(*next));
      const int reach = is_text_at_left_ ? picture_.left - line.left : line.right - picture_.right;
      if (reach > picture_.Width() / 4) return true;
      bottom = next->baseline + 1;
    }
    return false;
  }

  const zwDocxPageLayout& page_;
  const DocxBox picture_;
  bool is_text_at_left_ = false;
};

}  // namespace

std::vector<DocxCaption> zwDocxTakeCaptions(zwDocxPageLayout& page) {
  constexpr int least_side = 600;
  std::vector<DocxCaption> captions;
  if (page.HasColumns() || page.all_absolute) return captions;
  for (zwDocxShapeWriter* const shape : page.shapes) {
    if (!shape->IsPicture() || shape->IsFullWidth() || shape->IsFullHeight() ||
        std::min(shape->Width(), shape->Height()) < least_side ||
        zwDocxIsNearMargin(*shape, DocxZone::Header) ||
        zwDocxIsNearMargin(*shape, DocxZone::Footer))
      continue;
    std::vector<Line> lines = CaptionSearch(*shape).Find();
    if (lines.empty()) continue;
    for (const Line& line : lines) {
      for (zwDocxTextWriter* const run : line)
        run->detached = true;
    }
    // This has to happen inside the loop: the search for the next picture must no longer find
    // these words.
    page.runs.RemoveDetached();
    captions.push_back({shape, std::move(lines)});
  }
  return captions;
}
