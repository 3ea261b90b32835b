#include <bit>
#include <numeric>

#include "imaging/bitmap.h"

namespace {

// A stretch of black pixels in one row, and the area that it belongs to so far.
struct Run {
  int begin;
  int end;  // one behind the last pixel
  int area;
};

void FindRuns(const std::uint8_t* row, int width, std::vector<Run>& runs) {
  runs.clear();
  int begin = -1;
  for (int x = 0; x < width; x += 8) {
    const std::uint8_t byte = row[x >> 3];
    if (byte == (begin < 0 ? 0x00 : 0xFF)) continue;
    for (int i = 0; i < 8; ++i) {
      const bool black = byte >> (7 - i) & 1;
      if (black == (begin >= 0)) continue;
      if (black) {
        begin = x + i;
      } else {
        runs.push_back({begin, x + i, -1});
        begin = -1;
      }
    }
  }
  if (begin >= 0) runs.push_back({begin, width, -1});
}

// Areas that turn out to be one point to the one that was met first.
class Areas {
 public:
  int New(const img_box& box) {
    first_.push_back(static_cast<int>(first_.size()));
    boxes_.push_back(box);
    return first_.back();
  }
  int Find(int area) {
    while (first_[area] != area)
      area = first_[area] = first_[first_[area]];
    return area;
  }
  int Join(int a, int b) {
    a = Find(a);
    b = Find(b);
    if (b < a) std::swap(a, b);
    if (a != b) {
      first_[b] = a;
      Extend(a, boxes_[b]);
    }
    return a;
  }
  void Extend(int area, const img_box& box) {
    img_box& all = boxes_[area];
    all = {std::min(all.x0, box.x0), std::min(all.y0, box.y0), std::max(all.x1, box.x1),
           std::max(all.y1, box.y1)};
  }
  std::vector<img_box> Boxes() const {
    std::vector<img_box> boxes;
    for (std::size_t i = 0; i < first_.size(); ++i) {
      if (first_[i] == static_cast<int>(i)) boxes.push_back(boxes_[i]);
    }
    return boxes;
  }

 private:
  std::vector<int> first_;
  std::vector<img_box> boxes_;
};

}  // namespace

std::vector<img_box> img_find_components(const vgl_bitmap& bitmap) {
  Areas areas;
  std::vector<Run> above;
  std::vector<Run> runs;
  for (int y = 0; y < bitmap.height; ++y) {
    std::swap(above, runs);
    FindRuns(bitmap.Row(y), bitmap.width, runs);
    std::size_t i = 0;
    for (Run& run : runs) {
      const img_box box{run.begin, y, run.end - 1, y};
      while (i < above.size() && above[i].end < run.begin)
        ++i;
      // The last one that touches this run may touch the next run too, so i stays there.
      for (std::size_t j = i; j < above.size() && above[j].begin <= run.end; ++j) {
        run.area = run.area < 0 ? areas.Find(above[j].area) : areas.Join(run.area, above[j].area);
      }
      if (run.area < 0) {
        run.area = areas.New(box);
      } else {
        areas.Extend(run.area, box);
      }
    }
  }
  return areas.Boxes();
}
