// How much of each pixel a shape covers, exactly: the area of the shape within the pixel.
//
// The shape comes as lines, in any order. Every line leaves in each row what it adds to the
// pixels right of it; the sum along the row is the coverage. So nothing is sorted, and only
// pixels that an edge crosses cost anything.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/canvas/curve.h"
#include "platform/geometry.h"

class qvCoverageSink {
 public:
  // Pixels from x on that are covered in part; 255 = all of it.
  virtual void Partly(int y, int x, std::span<const std::uint8_t> coverage) = 0;
  virtual void Wholly(int y, int x, int count) = 0;

 protected:
  ~qvCoverageSink() = default;
};

class qvCoverage {
 public:
  // Begins a shape. Only whole pixels in the box are worked out.
  void Begin(const qvRect& box);
  void AddLine(double x0, double y0, double x1, double y1);
  // Each figure is closed. Points without a place (infinite ones) are left out.
  void AddPath(const qvPath& path, const qvMatrix& matrix);

  // What the lines so far cost, Finish included, in the unit of qvCanvas::Spend; beyond all limits
  // once the shape is given up.
  std::int64_t GetWork() const;
  // What it costs to find the lines.
  void Spend(std::int64_t work) { work_ += work; }
  // A shape that takes more memory or time than there is isn't painted at all. Whoever adds what a
  // file can repeat asks now and then whether that has come.
  void GiveUp() { is_given_up_ = true; }
  bool IsGivenUp();

  // Hands out the rows from the top, and forgets the shape. Not smooth: pixels that are covered
  // to a half count as whole, others not at all.
  void Finish(FillRule rule, bool smooth, qvCoverageSink& sink);

 private:
  struct Edge {  // downwards, within the box
    float x0, y0, x1, y1;
    float direction;
  };
  void AddCurve(qvPlace p0, qvPlace p1, qvPlace p2, qvPlace p3);
  void AddClipped(double x0, double y0, double x1, double y1, float direction);
  void Keep(double x0, double y0, double x1, double y1, float direction);
  bool AddBand(int band, int band_end, std::size_t& next);
  void AddEdge(const Edge& edge, int band, int band_end);
  void Forget();
  void AddToRow(int row, float x0, float x1, float height);
  void FinishRow(int row, int y, FillRule rule, bool smooth, qvCoverageSink& sink);
  void Mark(int row, int first, int last);

  qvRect box_;
  int width_ = 0;
  int height_ = 0;
  float top_ = 0;  // of the edges
  float bottom_ = 0;
  std::int64_t work_ = 0;
  std::int64_t next_look_ = 0;  // at the clock: when so much is spent
  bool is_given_up_ = false;
  std::vector<Edge> edges_;
  std::vector<std::uint32_t> reaching_;  // edges that go on below a band

  // A band of rows; all zero between shapes.
  int stride_ = 0;
  std::vector<float> steps_;          // what each pixel adds to the sum of its row
  std::vector<std::uint64_t> marks_;  // which of them are not zero
  std::vector<std::uint8_t> coverage_;
};
