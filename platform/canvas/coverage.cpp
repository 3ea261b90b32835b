/*
 * Turns lines, curves and paths into per-pixel coverage and hands it to a sink row by row. Lines
 * are shifted to the box, pointed downwards, clipped and kept as edges. Finish then goes through
 * bands of rows, where edges leave differences in steps_ and bits in marks_, and FinishRow sums
 * these into runs of equal value. A shape takes Begin, then its additions, then Finish. Between
 * shapes steps_ and marks_ must be all zero, because the next one reuses them uncleared, perhaps
 * with another stride.
 */
#include "platform/canvas/coverage.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "platform/page_work.h"

namespace {

// Cells of a band: they fit into the second-level cache.
constexpr int band_cells = 1 << 16;

constexpr std::int64_t work_of_a_line = 128;
constexpr std::int64_t work_of_an_edge = 512;
constexpr float work_of_a_crossed_row = 64;
constexpr float work_of_a_crossed_column = 16;
// What one curve or join may still add doesn't make the list twice as large.
constexpr std::size_t most_edges = (1 << 23) - (1 << 13);
constexpr std::int64_t work_between_looks = 1 << 24;

}  // namespace

// top_ and bottom_ start at the opposite ends of the box, so that the first edge kept sets both.
void qvCoverage::Begin(const qvRect& box) {
  box_ = box;
  width_ = std::max(box.Width(), 0);
  height_ = std::max(box.Height(), 0);
  top_ = static_cast<float>(height_);
  bottom_ = 0;
  work_ = 0;
  next_look_ = work_between_looks;
  is_given_up_ = false;
  edges_.clear();
}

std::int64_t qvCoverage::GetWork() const {
  const bool is_too_much = is_given_up_ || edges_.size() > most_edges;
  return is_too_much ? std::numeric_limits<std::int64_t>::max() : work_;
}

// Giving up sticks until the next Begin. Time is looked at once the work reaches next_look_, the
// number of edges on every call.
bool qvCoverage::IsGivenUp() {
  if (work_ >= next_look_) {
    next_look_ = work_ + work_between_looks;
    is_given_up_ = is_given_up_ || qvPageWork::IsOver();
  }
  return is_given_up_ = is_given_up_ || edges_.size() > most_edges;
}

// ---- Lines ---------------------------------------------------------------------

void qvCoverage::AddLine(double x0, double y0, double x1, double y1) {
  work_ += work_of_a_line;
  if (y0 < y1) {
    AddClipped(x0 - box_.left, y0 - box_.top, x1 - box_.left, y1 - box_.top, 1);
  } else if (y1 < y0) {
    AddClipped(x1 - box_.left, y1 - box_.top, x0 - box_.left, y0 - box_.top, -1);
  }
}

// What lies left of the box still counts for the pixels in it, as if it stood at its edge; what
// lies right of it doesn't.
void qvCoverage::AddClipped(double x0, double y0, double x1, double y1, float direction) {
  const double height = height_;
  const double width = width_;
  if (y1 <= 0 || y0 >= height || (x0 >= width && x1 >= width)) return;
  if (y0 >= 0 && y1 <= height && x0 >= 0 && x1 >= 0 && x0 <= width && x1 <= width) {
    return Keep(x0, y0, x1, y1, direction);
  }
  // In a box of 10 by 10, a line from (-5, 0) to (15, 10) has slope 2 and crosses the left edge at
  // 2.5 and the right one at 7.5. Of its three pieces the first is kept upright at x = 0, the
  // second runs from 0 to 10, and the third is dropped.
  const double slope = (x1 - x0) / (y1 - y0);
  const auto x_at = [=](double y) { return x0 + (y - y0) * slope; };
  const double from = std::max(y0, 0.0);
  const double to = std::min(y1, height);
  // The heights at which the line crosses the left and the right edge, in order.
  double cuts[4] = {from, to, to, to};
  if (slope != 0) {
    const double left = std::clamp(y0 - x0 / slope, from, to);
    const double right = std::clamp(y0 + (width - x0) / slope, from, to);
    cuts[1] = std::min(left, right);
    cuts[2] = std::max(left, right);
  }
  for (int i = 0; i < 3; ++i) {
    if (!(cuts[i] < cuts[i + 1])) continue;
    // No piece crosses a side edge, so its middle tells on which side it lies. Its ends may be off
    // by rounding, hence the clamps below.
    const double middle = x_at((cuts[i] + cuts[i + 1]) / 2);
    if (middle >= width) continue;
    const double begin = middle <= 0 ? 0 : std::clamp(x_at(cuts[i]), 0.0, width);
    const double end = middle <= 0 ? 0 : std::clamp(x_at(cuts[i + 1]), 0.0, width);
    Keep(begin, cuts[i], end, cuts[i + 1], direction);
  }
}

void qvCoverage::Keep(double x0, double y0, double x1, double y1, float direction) {
  const Edge edge{static_cast<float>(x0), static_cast<float>(y0), static_cast<float>(x1),
                  static_cast<float>(y1), direction};
  // Two heights that differ as double can be equal as float. Such an edge covers nothing and would
  // make AddEdge divide by zero.
  if (!(edge.y0 < edge.y1)) return;
  top_ = std::min(top_, edge.y0);
  bottom_ = std::max(bottom_, edge.y1);
  work_ += work_of_an_edge +
           static_cast<std::int64_t>((edge.y1 - edge.y0) * work_of_a_crossed_row +
                                     std::fabs(edge.x1 - edge.x0) * work_of_a_crossed_column);
  edges_.push_back(edge);
}

void qvCoverage::AddCurve(qvPlace p0, qvPlace p1, qvPlace p2, qvPlace p3) {
  // One that misses the box only counts by where it begins and ends.
  const auto [left, right] = std::minmax({p0.x, p1.x, p2.x, p3.x});
  const auto [top, bottom] = std::minmax({p0.y, p1.y, p2.y, p3.y});
  if (bottom <= box_.top || top >= box_.bottom || right <= box_.left || left >= box_.right) {
    // The curve stays within the hull of its four points. Left of the box its ups and downs cancel
    // out except for the height between its ends, which the straight line has as well; on the
    // other sides neither adds anything.
    return AddLine(p0.x, p0.y, p3.x, p3.y);
  }
  const qvFlatCurve curve(p0, p1, p2, p3, qvFlatness);
  qvPlace last = p0;
  for (int i = 1; i <= curve.Steps(); ++i) {
    const qvPlace next = i == curve.Steps() ? p3 : curve.At(i);
    AddLine(last.x, last.y, next.x, next.y);
    last = next;
  }
}

void qvCoverage::AddPath(const qvPath& path, const qvMatrix& matrix) {
  // Moves in step with the verbs: one point for MoveTo and LineTo, three for CurveTo, none for
  // Close. Points without a place are passed over too, or later verbs would read the wrong ones.
  const qvPointF* next = path.Points().data();
  qvPlace first, last;
  const auto line_to = [&](qvPlace p) {
    if (!p.IsFinite()) return;
    AddLine(last.x, last.y, p.x, p.y);
    last = p;
  };
  for (const qvPath::Verb verb : path.Verbs()) {
    if (IsGivenUp()) return;
    switch (verb) {
      case qvPath::Verb::MoveTo: {
        line_to(first);
        const qvPlace p = qvPlace::Of(matrix, *next++);
        if (p.IsFinite()) first = last = p;
        break;
      }
      case qvPath::Verb::LineTo:
        line_to(qvPlace::Of(matrix, *next++));
        break;
      case qvPath::Verb::CurveTo: {
        const qvPlace p1 = qvPlace::Of(matrix, next[0]);
        const qvPlace p2 = qvPlace::Of(matrix, next[1]);
        const qvPlace p3 = qvPlace::Of(matrix, next[2]);
        next += 3;
        if (!p1.IsFinite() || !p2.IsFinite() || !p3.IsFinite()) break;
        AddCurve(last, p1, p2, p3);
        last = p3;
        break;
      }
      case qvPath::Verb::Close:
        line_to(first);
        break;
    }
  }
  line_to(first);
}

// ---- Rows ----------------------------------------------------------------------

inline void qvCoverage::Mark(int row, int first, int last) {
  std::uint64_t* marks = &marks_[static_cast<std::size_t>(row) * (stride_ / 64)];
  for (int x = first; x <= last; ++x) {
    marks[x >> 6] |= std::uint64_t{1} << (x & 63);
  }
}

// A piece of an edge within one row.
inline void qvCoverage::AddToRow(int row, float x0, float x1, float height) {
  float* steps = &steps_[static_cast<std::size_t>(row) * stride_];
  const float left = std::min(x0, x1);
  const float right = std::max(x0, x1);
  const int first = static_cast<int>(left);
  const int last = static_cast<int>(right);
  if (first == last) {
    // A piece from 2.25 to 2.75 with height 1 lies at 2.5 on average: pixels 2 and 3 get 0.5 each,
    // so the sum is 0.5 at pixel 2 and 1 from pixel 3 on.
    const float part = height * ((left + right) / 2 - static_cast<float>(first));
    steps[first] += height - part;
    steps[first + 1] += part;
    return Mark(row, first, first + 1);
  }
  // Across several pixels: the covered part of each grows with the square at both ends and
  // evenly between them.
  const float per_pixel = height / (right - left);
  // From 0.5 to 2.5 with height 1, the pixels are covered by 0.0625, 0.5 and 0.9375. Stored are
  // the differences 0.0625, 0.4375 and 0.4375, and one pixel further the remaining 0.0625.
  const float in_first = static_cast<float>(first + 1) - left;
  const float in_last = right - static_cast<float>(last);
  float before = per_pixel * in_first * in_first / 2;
  steps[first] += before;
  float sum = before;
  for (int x = first + 1; x < last; ++x) {
    const float covered = per_pixel * (in_first + static_cast<float>(x - first) - 0.5f);
    steps[x] += covered - before;
    sum += covered - before;
    before = covered;
  }
  const float covered = height - per_pixel * in_last * in_last / 2;
  steps[last] += covered - before;
  sum += covered - before;
  steps[last + 1] += height - sum;
  Mark(row, first, last + 1);
}

// The part of an edge that lies between two rows; the first one is that of the band.
void qvCoverage::AddEdge(const Edge& edge, int band, int band_end) {
  const float from = std::max(edge.y0, static_cast<float>(band));
  const float to = std::min(edge.y1, static_cast<float>(band_end));
  const float slope = (edge.x1 - edge.x0) / (edge.y1 - edge.y0);
  const float low = std::min(edge.x0, edge.x1);
  const float high = std::max(edge.x0, edge.x1);
  float y = from;
  // x is worked out from the start of the edge for each row, so errors don't add up, and clamped,
  // because rounding could otherwise carry it out of the box.
  float x = std::clamp(edge.x0 + (from - edge.y0) * slope, low, high);
  for (int row = static_cast<int>(from); y < to; ++row) {
    const float next_y = std::min(static_cast<float>(row + 1), to);
    const float next_x = std::clamp(edge.x0 + (next_y - edge.y0) * slope, low, high);
    AddToRow(row - band, x, next_x, (next_y - y) * edge.direction);
    x = next_x;
    y = next_y;
  }
}

// The edges from `next` on have reached no band before. False when time is over.
bool qvCoverage::AddBand(int band, int band_end, std::size_t& next) {
  constexpr std::size_t edges_between_looks = 1 << 12;
  std::size_t added = 0;
  const auto add = [&](const Edge& edge) {
    if (++added % edges_between_looks == 0 && qvPageWork::IsOver()) is_given_up_ = true;
    if (!is_given_up_) AddEdge(edge, band, band_end);
  };
  // Order matters: edges from earlier bands are added, and the finished ones dropped, before new
  // ones join the list, or those would be added twice.
  for (const std::uint32_t i : reaching_) {
    add(edges_[i]);
  }
  std::erase_if(reaching_,
                [&](std::uint32_t i) { return edges_[i].y1 <= static_cast<float>(band_end); });
  // Stopping at the first edge below the band relies on the sorting in Finish. With a single band
  // no edge starts below it, so any order will do.
  for (; next < edges_.size() && edges_[next].y0 < static_cast<float>(band_end); ++next) {
    add(edges_[next]);
    if (edges_[next].y1 > static_cast<float>(band_end)) {
      reaching_.push_back(static_cast<std::uint32_t>(next));
    }
  }
  return !is_given_up_;
}

// For a band broken off midway, whose rows still hold steps and marks that FinishRow hasn't
// cleared.
void qvCoverage::Forget() {
  std::ranges::fill(steps_, 0.0f);
  std::ranges::fill(marks_, 0);
  reaching_.clear();
  edges_.clear();
}

void qvCoverage::Finish(FillRule rule, bool smooth, qvCoverageSink& sink) {
  if (edges_.empty() || IsGivenUp()) return;
  // Two cells more than pixels, since an edge at the right side of the box writes to width_ and
  // width_ + 1. Rounded up so that each row begins at a whole word of marks_: a width of 100 gives
  // 128.
  stride_ = (width_ + 2 + 63) / 64 * 64;
  const int first = static_cast<int>(top_);
  const int end = std::min(static_cast<int>(std::ceil(bottom_)), height_);
  const int band_rows = std::clamp(band_cells / stride_, 1, end - first);
  const std::size_t cells = static_cast<std::size_t>(band_rows) * stride_;
  if (steps_.size() < cells) {
    steps_.resize(cells);
    marks_.resize(cells / 64);
  }
  if (coverage_.size() < static_cast<std::size_t>(width_)) coverage_.resize(width_);

  // Most shapes fit into one band. For the others each band only looks at edges that reach it.
  if (band_rows < end - first) std::ranges::sort(edges_, {}, &Edge::y0);
  std::size_t next = 0;
  for (int band = first; band < end; band += band_rows) {
    const int band_end = std::min(band + band_rows, end);
    if (!AddBand(band, band_end, next)) return Forget();
    for (int row = band; row < band_end; ++row) {
      FinishRow(row - band, row + box_.top, rule, smooth, sink);
    }
  }
  edges_.clear();
}

void qvCoverage::FinishRow(int row, int y, FillRule rule, bool smooth, qvCoverageSink& sink) {
  float* steps = &steps_[static_cast<std::size_t>(row) * stride_];
  std::uint64_t* marks = &marks_[static_cast<std::size_t>(row) * (stride_ / 64)];
  const int words = stride_ / 64;
  int word = 0;
  std::uint64_t bits = marks[0];
  marks[0] = 0;
  // The next pixel where the sum changes, or the end of the row.
  const auto next_mark = [&] {
    while (bits == 0) {
      if (++word == words) return width_;
      bits = std::exchange(marks[word], 0);
    }
    const int x = word * 64 + std::countr_zero(bits);
    bits &= bits - 1;
    return x;
  };
  const auto value_of = [&](float sum) {
    // The sign only tells the direction, so it goes. Under EvenOdd the part folds back after 1:
    // 1.5 becomes 0.5, which gives 128 when smooth, and 2 becomes 0.
    float part = std::fabs(sum);
    if (rule == FillRule::EvenOdd) {
      part -= 2 * std::floor(part / 2);
      if (part > 1) part = 2 - part;
    }
    if (!smooth) return part >= 0.5f ? 255 : 0;
    return static_cast<int>(std::min(part, 1.0f) * 255 + 0.5f);
  };

  // Long runs go out as they are, the rest is gathered.
  constexpr int long_run = 8;
  int gathered = 0;  // pixels in coverage_, up to x
  float sum = 0;
  int x = next_mark();
  const auto flush = [&] {
    if (gathered == 0) return;
    sink.Partly(y, box_.left + x - gathered,
                {coverage_.data(), static_cast<std::size_t>(gathered)});
    gathered = 0;
  };
  while (x < width_) {
    sum += steps[x];
    steps[x] = 0;
    const int next = std::min(next_mark(), width_);
    const int value = value_of(sum);
    const int count = next - x;
    // Gathered pixels must adjoin, so a gap or a long full run sends them out first, while x is
    // still the end of what was gathered. A full run of 7 or fewer is gathered with the rest.
    if (value == 0 || (value == 255 && count >= long_run)) {
      flush();
      if (value == 255) sink.Wholly(y, box_.left + x, count);
    } else {
      std::fill_n(coverage_.begin() + gathered, count, static_cast<std::uint8_t>(value));
      gathered += count;
    }
    x = next;
  }
  flush();
  // What stands right of the box.
  steps[width_] = 0;
  steps[width_ + 1] = 0;
  // The loop above may end at a mark beyond the last pixel while a later word still holds one:
  // with a width of 63, cells 63 and 64 lie in different words.
  while (++word < words) {
    marks[word] = 0;
  }
}
