#include "export/docx/device/invisible_content_filter.h"

#include <algorithm>

namespace {

constexpr int kFilterDensity = 220;
constexpr int kLargestJudgedSide = 20000;
constexpr std::uint32_t kPaperColor = 0xFFFFFFFF;
// Pages that cover themselves more often than this aren't looked at any further.
constexpr int kMostJudgedSurfaces = 24;

std::span<std::uint32_t> RowWithin(qvCanvas& canvas, const qvRect& box, int y) {
  return canvas.Row(y).subspan(static_cast<std::size_t>(box.left),
                               static_cast<std::size_t>(box.Width()));
}

}  // namespace

void zwInvisibleContentFilter::SetPageSize(int width, int height) {
  dc_.reset();
  if (std::max(width, height) > kLargestJudgedSide) return;
  const int columns = std::max(MulDiv(width, kFilterDensity, 1440), 1);
  const int rows = std::max(MulDiv(height, kFilterDensity, 1440), 1);
  if (canvas_ && canvas_->Width() == columns && canvas_->Height() == rows) {
    for (int y = painted_.top; y < painted_.bottom; ++y)
      std::ranges::fill(RowWithin(*canvas_, painted_, y), kPaperColor);
  } else {
    canvas_.reset();
    try {
      canvas_ = std::make_unique<qvCanvas>(columns, rows, kPaperColor);
    } catch (const qvResultException&) {  // no memory for it
      return;
    }
    canvas_->SetMatrix(qvMatrix::Scale(kFilterDensity / 1440.0, kFilterDensity / 1440.0));
  }
  painted_ = {};
  pixels_left_ = std::int64_t{columns} * rows * kMostJudgedSurfaces;
  dc_.emplace(*canvas_);
  dc_->SetSmoothingMode(0);
  dc_->LimitWork();
}

void zwInvisibleContentFilter::EndPage() {
  dc_.reset();
  postponed_.clear();
  postponed_box_ = {};
}

void zwInvisibleContentFilter::Postpone(const qvKeptDrawing& drawing) {
  if (!dc_) return;
  postponed_.push_back(drawing);
  postponed_box_ = postponed_box_.United(PixelsOf(drawing.Reach()));
}

qvRect zwInvisibleContentFilter::PixelsOf(const qvRectF& area) const {
  const qvRect twips = zwDocxToTwips(area);
  const auto pixel = [](int place) { return MulDiv(place, kFilterDensity, 1440); };
  return qvRect{pixel(twips.left), pixel(twips.top), pixel(twips.right), pixel(twips.bottom)}
      .Inflated(2, 2)
      .Intersected({0, 0, canvas_->Width(), canvas_->Height()});
}

bool zwInvisibleContentFilter::IsInvisible(const qvRectF& area, const qvDC& source,
                                           const std::function<void(qvDC&)>& draw) {
  if (!dc_ || pixels_left_ < 0) return false;
  const qvRect box = PixelsOf(area);
  if (box.IsEmpty()) return true;
  pixels_left_ -= std::int64_t{box.Width()} * box.Height();
  painted_ = painted_.United(box);

  dc_->mixing = source.mixing;
  dc_->output = source.output;
  dc_->exporting = source.exporting;
  dc_->SetOwner(source.GetOwner());
  if (!box.Intersected(postponed_box_).IsEmpty()) {
    painted_ = painted_.United(std::exchange(postponed_box_, {}));
    for (const qvKeptDrawing& drawing : std::exchange(postponed_, {}))
      drawing.Replay(*dc_);
  }
  before_.clear();
  for (int y = box.top; y < box.bottom; ++y) {
    const auto row = RowWithin(*canvas_, box, y);
    before_.insert(before_.end(), row.begin(), row.end());
  }
  draw(*dc_);
  dc_->SetOwner(nullptr);
  if (dc_->IsExhausted()) return false;

  const std::uint32_t* old_row = before_.data();
  for (int y = box.top; y < box.bottom; ++y, old_row += box.Width()) {
    const auto row = RowWithin(*canvas_, box, y);
    if (!std::equal(row.begin(), row.end(), old_row)) return false;
  }
  return true;
}
