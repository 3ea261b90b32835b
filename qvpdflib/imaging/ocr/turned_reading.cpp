#include "imaging/ocr/turned_reading.h"

#include <algorithm>

#include "platform/canvas/canvas.h"

namespace {

// Percent. Lines that are read the wrong way up reach some 40, those of a poor scan 70.
constexpr float least_confidence = 60;

// Clockwise.
std::shared_ptr<const qvCanvas> TurnPicture(const qvCanvas& picture, int quarters) {
  const int width = picture.Width(), height = picture.Height();
  const bool is_sideways = quarters % 2 != 0;
  const auto turned =
      std::make_shared<qvCanvas>(is_sideways ? height : width, is_sideways ? width : height);
  for (int y = 0; y < turned->Height(); ++y) {
    const std::span<std::uint32_t> row = turned->Row(y);
    for (int x = 0; x < turned->Width(); ++x) {
      row[std::size_t(x)] = quarters == 1 ? picture.Row(height - 1 - x)[std::size_t(y)]
                            : quarters == 2
                                ? picture.Row(height - 1 - y)[std::size_t(width - 1 - x)]
                                : picture.Row(x)[std::size_t(width - 1 - y)];
    }
  }
  return turned;
}

// From a picture that was turned to one of that size.
void TurnBack(OCRElement& word, int quarters, int width, int height) {
  const auto back = [&](qvPoint p) {
    return quarters == 1   ? qvPoint{p.y, height - p.x}
           : quarters == 2 ? qvPoint{width - p.x, height - p.y}
                           : qvPoint{width - p.y, p.x};
  };
  for (qvRect* const box : {&word.box, &word.enclosing_box}) {
    const qvPoint a = back({box->left, box->top}), b = back({box->right, box->bottom});
    *box = qvRect{a.x, a.y, b.x, b.y}.Normalized();
  }
  word.baseline_start = back(word.baseline_start);
  word.baseline_end = back(word.baseline_end);
}

struct Line {
  std::vector<OCRElement> words;
  qvRect box;
  double letters = 0;
  float confidence = 0;  // of a letter

  bool MakesSense() const { return confidence >= least_confidence; }
};

std::vector<Line> JoinLines(std::vector<OCRElement> words) {
  std::vector<Line> lines;
  for (OCRElement& word : words) {
    if (lines.empty() || lines.back().words.back().enclosing_box != word.enclosing_box)
      lines.push_back({.box = word.enclosing_box});
    Line& line = lines.back();
    const auto letters = static_cast<double>(word.text.size());
    line.letters += letters;
    line.confidence += static_cast<float>((word.confidence - line.confidence) * letters /
                                          std::max(line.letters, 1.0));
    line.words.push_back(std::move(word));
  }
  return lines;
}

double ShareOfDoubtful(const std::vector<Line>& lines) {
  double letters = 0, doubtful = 0;
  for (const Line& line : lines) {
    letters += line.letters;
    doubtful += line.MakesSense() ? 0 : line.letters;
  }
  return doubtful / std::max(letters, 1.0);
}

bool ShareArea(const qvRect& a, const qvRect& b) {
  const qvRect both = a.Intersected(b);
  const auto area = [](const qvRect& box) { return double(box.Width()) * box.Height(); };
  return !both.IsEmpty() && area(both) > 0.2 * std::min(area(a), area(b));
}

// A line that was read better takes the place of those that lie there.
void TakeBetter(std::vector<Line>& lines, std::vector<Line> others) {
  for (Line& other : others) {
    const auto is_there = [&](const Line& line) { return ShareArea(line.box, other.box); };
    const bool is_best =
        other.MakesSense() && std::ranges::none_of(lines, [&](const Line& line) {
          return is_there(line) && line.MakesSense() && line.confidence >= other.confidence;
        });
    if (!is_best) continue;
    std::erase_if(lines, is_there);
    lines.push_back(std::move(other));
  }
}

}  // namespace

bool qvReadAnyWayUp(const std::shared_ptr<const qvCanvas>& picture, const qvPictureReading& read,
                    qvSidewaysLines sideways, std::vector<OCRElement>& words) {
  if (!read(picture, words)) return false;
  std::vector<Line> lines = JoinLines(std::exchange(words, {}));
  // Signatures, logos and dust look like a few letters on any page.
  constexpr double usual_share = 0.1, too_large_share = 0.5;
  constexpr int turns[] = {2, 1, 3};
  for (const int quarters : std::span(turns, sideways == qvSidewaysLines::Found ? 1 : 3)) {
    if (ShareOfDoubtful(lines) <= usual_share) break;
    std::vector<OCRElement> turned;
    if (!read(TurnPicture(*picture, quarters), turned)) break;
    for (OCRElement& word : turned)
      TurnBack(word, quarters, picture->Width(), picture->Height());
    TakeBetter(lines, JoinLines(std::move(turned)));
  }
  if (ShareOfDoubtful(lines) > too_large_share) return true;
  for (Line& line : lines)
    std::ranges::move(line.words, std::back_inserter(words));
  return true;
}
