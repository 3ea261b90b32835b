// Finds short texts that stand side by side, like the clauses of a contract in two languages or the
// end of an article. Such columns are too short to leave an empty strip on the whole page, but
// their lines show them: they are prose, which breaks only where the next word didn't fit.
#include <functional>
#include <limits>
#include <map>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "platform/units.h"

namespace {

using Lines = std::vector<const zwDocxProseLine*>;

int GetBlank(const zwDocxProseLine& line) {
  return static_cast<int>(qvPointsToTwips(line.font_size) / 4);
}

// The lines of one column, from the top.
struct ColumnSide {
  Lines lines;
  DocxBox box;
  int wrapped = 0;   // line ends where the next word didn't fit
  int ended = 0;     // and those with room for it
  int going_on = 0;  // of the wrapped ones, those within a sentence
  int items = 0;     // of a list
  int worded = 0;    // lines with letters

  void Add(const zwDocxProseLine& line) {
    lines.push_back(&line);
    box = box.United(line.box);
    items += line.starts_item;
    worded += line.has_letters;
  }
  bool IsFull(std::size_t index) const { return IsFullBefore(*lines[index], *lines[index + 1]); }
  bool IsFullBefore(const zwDocxProseLine& line, const zwDocxProseLine& next) const {
    const int edge = line.way.is_from_right ? -box.left : box.right;
    return line.way.End(line.box) + GetBlank(line) + next.first_word > edge;
  }
  bool IsNextLine(std::size_t index) const {
    const zwDocxProseLine &line = *lines[index], &next = *lines[index + 1];
    return static_cast<float>(next.baseline - line.baseline) <
               qvPointsToTwips(1.7f) * line.font_size &&
           std::abs(next.font_size - line.font_size) < 0.5f;
  }
  void CountLineEnds() {
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
      if (!IsNextLine(i)) continue;
      ++(IsFull(i) ? wrapped : ended);
      going_on += IsFull(i) && !lines[i + 1]->starts_sentence;
    }
  }
  // Cells of a table are seldom so long.
  bool IsProse(int least_lines) const { return going_on >= least_lines && wrapped >= 3 * ended; }
  int CountNextLines() const { return wrapped + ended; }
  bool IsList() const { return items >= 3; }
  bool HasWords() const { return 4 * worded >= 3 * std::ssize(lines); }
  bool IsWideEnough() const {
    constexpr float least_width = 12;  // in ems
    return static_cast<float>(box.Width()) >= qvPointsToTwips(least_width) * lines[0]->font_size;
  }
};

// What stands side by side, with nothing across and no wide space.
struct ColumnPair {
  ColumnSide left, right;

  bool IsProse(int least_lines) const {
    return left.IsProse(least_lines) && right.IsProse(least_lines);
  }
  // Neither is a cell or a label of the other.
  bool AreApart() const {
    return left.HasWords() && right.HasWords() && (HasLists() || AreOutOfStep());
  }
  // The rows of a table stand on common lines, like the side of a CV only by chance.
  bool AreOutOfStep() const {
    constexpr std::size_t least_lines = 5, most_lines = 200;
    constexpr int same_line = 20;
    if (left.lines.size() < least_lines || right.lines.size() < least_lines ||
        left.lines.size() + right.lines.size() > most_lines || left.CountNextLines() < 2 ||
        right.CountNextLines() < 2 || left.going_on + right.going_on < 2)
      return false;
    const auto is_level = [&](const zwDocxProseLine* line) {
      return std::ranges::any_of(right.lines, [&](const zwDocxProseLine* other) {
        return zwDocxIsNear(other->baseline, line->baseline, same_line);
      });
    };
    return 4 * std::ranges::count_if(left.lines, is_level) <= std::ssize(left.lines);
  }
  // Like the ingredients of a dish and what is done with them.
  bool HasLists() const {
    return (left.IsList() || right.IsList()) && (left.IsList() || left.IsProse(3)) &&
           (right.IsList() || right.IsProse(3));
  }
  bool IsComplete() const { return !left.lines.empty() && !right.lines.empty(); }
  DocxBox Around() const { return left.box.United(right.box); }

  // A sentence that the left column has no more room for ends in the right one.
  bool GoesOnAtTheRight() const {
    const zwDocxProseLine &last = *left.lines.back(), &next = *right.lines.front();
    return !next.starts_sentence && left.IsFullBefore(last, next);
  }

  // Titles above the columns, and what follows below them, look like a part of the left one.
  void TrimLeft() {
    const Lines& lines = left.lines;
    const auto goes_on = [&](std::size_t index) {
      return left.IsNextLine(index) && left.IsFull(index);
    };
    std::size_t first = 0;
    while (first < lines.size() &&
           lines[first]->box.bottom <= right.box.top + lines[first]->box.Height() / 3)
      ++first;
    std::size_t end = first;
    while (end < lines.size() &&
           (lines[end]->box.top < right.box.bottom || (end > first && goes_on(end - 1))))
      ++end;
    if (first == end) return void(left = {});
    // A sentence that began higher up belongs to them.
    while (first > 0 && !lines[first]->starts_sentence && goes_on(first - 1))
      --first;
    ColumnSide trimmed;
    for (std::size_t i = first; i < end; ++i)
      trimmed.Add(*lines[i]);
    left = std::move(trimmed);
  }
};

// Looks for columns of which the right one begins at a given place.
class ShortColumnSearch {
 public:
  ShortColumnSearch(const zwDocxPageLayout& page, const Lines& lines, int start)
      : page_(page), start_(start) {
    Classify(lines);
    ColumnPair pair;
    const zwDocxProseLine* last = nullptr;
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const zwDocxProseLine& line = *lines[i];
      if (places_[i] == Place::Outside) {
        notes_.push_back(line.box);
        continue;
      }
      constexpr float widest_space = 4.5f;
      const bool is_apart = last && static_cast<float>(line.baseline - last->baseline) >
                                        qvPointsToTwips(widest_space) * last->font_size;
      const bool is_apart_by_rule = last && HasRuleBetween(*last, line);
      last = &line;
      if (is_apart || is_apart_by_rule || places_[i] == Place::Across)
        Close(std::exchange(pair, {}));
      if (places_[i] != Place::Across)
        (places_[i] == Place::Left ? pair.left : pair.right).Add(line);
    }
    Close(std::move(pair));
  }

  int CountWrapped() const { return std::min(left_wrapped_, right_wrapped_); }
  // The cells of a table may happen to look like two lines of prose, but hardly like sentences.
  bool HasFound() const {
    return std::ranges::any_of(pairs_, [&](const ColumnPair& pair) { return IsSure(pair); }) &&
           (are_apart_ || (has_sentences_ && (CountWrapped() >= 2 || goes_on_)));
  }

  std::vector<zwDocxPageLayout::ColumnBand> GetBands() const {
    std::vector<zwDocxPageLayout::ColumnBand> bands;
    for (const ColumnPair& pair : pairs_) {
      if (!IsSure(pair)) continue;
      const DocxBox all = pair.Around();
      const int end = pair.left.box.right, room = pair.right.box.left - end;
      const int gutter = end + std::min(room / 2, 4 * GetBlank(*pair.left.lines[0]));
      std::vector<int> gutters{gutter};
      const auto is_beside = [&](const DocxBox& note) { return note.MeetsVertically(all); };
      if (std::ranges::any_of(notes_, is_beside)) gutters.insert(gutters.begin(), all.left - 20);
      bands.push_back({all.top, all.bottom, std::move(gutters)});
    }
    return bands;
  }

 private:
  enum class Place { Left, Right, Across, Outside };
  enum class Others { None, Ruled, Plain };

  // Where anything else stands side by side, so may these, unless they are long.
  bool IsSure(const ColumnPair& pair) const {
    return others_ == Others::None || pair.AreApart() ||
           pair.IsProse(others_ == Others::Ruled ? 2 : 4);
  }

  // Notes in the margin stand beside the columns, too.
  int FindLeftStart(const Lines& lines) const {
    std::map<int, int> counts;
    for (const zwDocxProseLine* line : lines) {
      if (line->box.right < start_) ++counts[qvTwipsToPoints(line->box.left)];
    }
    const auto most =
        std::ranges::max_element(counts, {}, [](auto& start) { return start.second; });
    return most == counts.end() ? 0 : 20 * most->first;
  }

  // The cells of a row are several on one side.
  void Classify(const Lines& lines) {
    const int left_start = FindLeftStart(lines);
    std::size_t last[] = {lines.size(), lines.size()};
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const zwDocxProseLine& line = *lines[i];
      const Place place = line.box.right < left_start                     ? Place::Outside
                          : line.box.left >= start_ - 20                  ? Place::Right
                          : line.box.right <= start_ - 2 * GetBlank(line) ? Place::Left
                                                                          : Place::Across;
      places_.push_back(place);
      if (place == Place::Across || place == Place::Outside) continue;
      const std::size_t before = std::exchange(last[place == Place::Right], i);
      if (before == lines.size()) continue;
      if (lines[before]->box.VerticalOverlap(line.box) > line.box.Height() / 2)
        places_[before] = places_[i] = Place::Across;
    }
  }

  void Close(ColumnPair pair) {
    if (!pair.IsComplete()) return;
    pair.TrimLeft();
    if (!pair.IsComplete()) return;
    const bool is_ruled = HasShapes(pair.Around());
    if (is_ruled || !AddColumns(std::move(pair)))
      others_ = std::max(others_, is_ruled ? Others::Ruled : Others::Plain);
  }

  // False if they are something else, like the rows of a table or the fields of a form.
  bool AddColumns(ColumnPair pair) {
    pair.left.CountLineEnds();
    pair.right.CountLineEnds();
    if (pair.AreApart()) {
      are_apart_ = true;
      left_wrapped_ += static_cast<int>(pair.left.lines.size());
      right_wrapped_ += static_cast<int>(pair.right.lines.size());
      pairs_.push_back(std::move(pair));
      return true;
    }
    if (!pair.left.IsWideEnough() || !pair.right.IsWideEnough()) return false;
    for (const ColumnSide* side : {&pair.left, &pair.right}) {
      if (side->wrapped == 0 || side->wrapped < 2 * side->ended) return false;
    }
    left_wrapped_ += pair.left.wrapped;
    right_wrapped_ += pair.right.wrapped;
    if (pair.left.going_on > 0 && pair.right.going_on > 0) {
      has_sentences_ = true;
      goes_on_ = goes_on_ || pair.GoesOnAtTheRight();
    }
    pairs_.push_back(std::move(pair));
    return true;
  }

  // Tables and forms have rules. What is no larger than a letter is a sign among the words.
  bool HasShapes(const DocxBox& all) const {
    constexpr int letter = 200;
    const DocxBox inner = all.Inflated(-40);
    return page_.shapes.Any(inner, [&](const zwDocxShapeWriter& shape) {
      return shape.bounds.Meets(inner) && !shape.bounds.Contains(inner) &&
             std::max(shape.Width(), shape.Height()) > letter;
    });
  }
  // Like the one below a running head.
  bool HasRuleBetween(const zwDocxProseLine& above, const zwDocxProseLine& line) const {
    const DocxBox gutter{start_ - 2 * GetBlank(line), above.baseline, start_, line.box.top};
    return gutter.top < gutter.bottom &&
           page_.shapes.Any(gutter, [&](const zwDocxShapeWriter& shape) {
             return shape.IsHorizontalRule(gutter.Width()) && shape.bounds.left < gutter.left &&
                    shape.bounds.right > gutter.right;
           });
  }

  const zwDocxPageLayout& page_;
  const int start_;
  std::vector<Place> places_;
  std::vector<DocxBox> notes_;  // in the margin
  std::vector<ColumnPair> pairs_;
  int left_wrapped_ = 0;
  int right_wrapped_ = 0;
  Others others_ = Others::None;  // texts side by side that are no columns
  bool are_apart_ = false;
  bool has_sentences_ = false;  // that go on from line to line
  bool goes_on_ = false;        // from the left column to the right one
};

// Where lines begin, the most frequent first.
std::vector<int> CollectStarts(const Lines& lines, int least) {
  constexpr std::size_t most_tried = 8;
  struct Start {
    int count = 0;
    int left = std::numeric_limits<int>::max();
  };
  std::map<std::pair<bool, int>, Start> found;
  for (const zwDocxProseLine* line : lines) {
    if (line->box.left < least) continue;
    Start& start = found[{line->way.is_from_right, qvTwipsToPoints(line->way.Start(line->box))}];
    ++start.count;
    start.left = std::min(start.left, line->box.left);
  }
  std::vector<Start> ordered;
  for (const auto& [place, start] : found) {
    if (start.count > 1) ordered.push_back(start);
  }
  std::ranges::stable_sort(ordered, std::greater(), &Start::count);
  ordered.resize(std::min(ordered.size(), most_tried));
  std::vector<int> starts;
  for (const Start& start : ordered)
    starts.push_back(start.left);
  return starts;
}

}  // namespace

void zwDocxPageLayout::FindShortColumns() {
  if (HasColumns()) return;
  Lines lines;
  for (const zwDocxProseLine& line : prose_lines_) {
    if (line.font_size > 0) lines.push_back(&line);
  }
  int most_wrapped = 0;
  for (const int start : CollectStarts(lines, text_area.left + text_area.Width() / 4)) {
    const ShortColumnSearch search(*this, lines, start);
    if (!search.HasFound() || search.CountWrapped() <= most_wrapped) continue;
    most_wrapped = search.CountWrapped();
    column_bands = search.GetBands();
  }
  has_short_columns = HasColumns();
}
