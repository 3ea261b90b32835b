/*
 * Draws what a page has onto a white canvas of its own and compares the pixels before and after to
 * tell whether a drawing changed something. A page starts with SetPageSize, then its drawings come
 * to IsInvisible or Postpone in the order of the page, and EndPage closes it. A coarse grid of
 * cells notes where something was painted, which answers IsBare and HasBarePart without pixels.
 * The canvas isn't made until IsInvisible needs it, and is used again for the next page of the
 * same size. A size of 0 turns the judging off.
 */
#include "export/docx/device/invisible_content_filter.h"

#include <algorithm>

namespace {

constexpr int kFilterDensity = 220;
constexpr int kCellSide = 40;  // twips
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
  EndPage();
  if (std::max(width, height) > kLargestJudgedSide) return;
  size_ = {width, height};
  // One cell more than the division gives, since the far edge needs a cell too: a width of 12240
  // twips makes 307 cells, and place 12240 falls into cell 306, the last one.
  cells_ = {width / kCellSide + 1, height / kCellSide + 1};
  is_painted_.assign(static_cast<std::size_t>(cells_.x) * static_cast<std::size_t>(cells_.y),
                     false);
  // The work allowed for a page, in pixels. A page of 12240 by 15840 twips is 1870 by 2420 pixels,
  // so 24 times 4525400 may be compared.
  pixels_left_ = std::int64_t{MulDiv(width, kFilterDensity, 1440)} *
                 MulDiv(height, kFilterDensity, 1440) * kMostJudgedSurfaces;
}

void zwInvisibleContentFilter::EndPage() {
  // The canvas and painted_ stay as they are, since PreparePixels has to know which part of the
  // old page to wipe.
  size_ = {};
  dc_.reset();
  postponed_.clear();
  postponed_box_ = {};
}

// ---- What is bare ----

qvRect zwInvisibleContentFilter::CellsOf(const qvRectF& area) const {
  const qvRect twips = zwDocxToTwips(area);
  // The cell that holds the right or lower edge counts, so an area from 80 to 120 twips takes
  // cells 2 and 3, and a line without width still takes one.
  return qvRect{twips.left / kCellSide, twips.top / kCellSide, twips.right / kCellSide + 1,
                twips.bottom / kCellSide + 1}
      .Intersected({0, 0, cells_.x, cells_.y});
}

void zwInvisibleContentFilter::MarkPainted(const qvRectF& area) {
  const qvRect cells = CellsOf(area);
  for (int y = cells.top; y < cells.bottom; ++y)
    std::fill_n(is_painted_.begin() + std::ptrdiff_t{y} * cells_.x + cells.left, cells.Width(),
                true);
}

bool zwInvisibleContentFilter::IsBare(const qvRectF& area) const {
  const qvRect cells = CellsOf(area);
  for (int y = cells.top; y < cells.bottom; ++y) {
    const auto row = is_painted_.begin() + std::ptrdiff_t{y} * cells_.x;
    if (std::find(row + cells.left, row + cells.right, true) != row + cells.right) return false;
  }
  // An area wholly off the page has no cells and isn't called bare.
  return !cells.IsEmpty();
}

bool zwInvisibleContentFilter::HasBarePart(const qvRectF& area) const {
  const qvRect cells = CellsOf(area);
  for (int y = cells.top; y < cells.bottom; ++y) {
    const auto row = is_painted_.begin() + std::ptrdiff_t{y} * cells_.x;
    if (std::find(row + cells.left, row + cells.right, false) != row + cells.right) return true;
  }
  return false;
}

// ---- Pixels ----

bool zwInvisibleContentFilter::PreparePixels() {
  if (dc_) return true;
  const int columns = std::max(MulDiv(size_.x, kFilterDensity, 1440), 1);
  const int rows = std::max(MulDiv(size_.y, kFilterDensity, 1440), 1);
  if (canvas_ && canvas_->Width() == columns && canvas_->Height() == rows) {
    // Only what the page before has touched is made white again. This relies on drawings staying
    // within the area they were announced with.
    for (int y = painted_.top; y < painted_.bottom; ++y)
      std::ranges::fill(RowWithin(*canvas_, painted_, y), kPaperColor);
  } else {
    canvas_.reset();
    try {
      canvas_ = std::make_unique<qvCanvas>(columns, rows, kPaperColor);
    } catch (const qvResultException&) {  // no memory for it
      // Without a canvas the rest of the page isn't judged, and all of it counts as visible.
      size_ = {};
      return false;
    }
    canvas_->SetMatrix(qvMatrix::Scale(kFilterDensity / 1440.0, kFilterDensity / 1440.0));
  }
  painted_ = {};
  dc_.emplace(*canvas_);
  dc_->SetSmoothingMode(0);
  dc_->LimitWork();
  return true;
}

void zwInvisibleContentFilter::Postpone(const qvRectF& area, std::function<void(qvDC&)> draw) {
  if (size_.x == 0) return;
  MarkPainted(area);
  // It may run much later or not at all, so whatever it refers to must last until EndPage.
  postponed_.push_back(std::move(draw));
  postponed_box_ = postponed_box_.United(area);
}

qvRect zwInvisibleContentFilter::PixelsOf(const qvRectF& area) const {
  const qvRect twips = zwDocxToTwips(area);
  const auto pixel = [](int place) { return MulDiv(place, kFilterDensity, 1440); };
  // Two pixels more on each side make up for rounding. The canvas must exist by now, so
  // PreparePixels comes first.
  return qvRect{pixel(twips.left), pixel(twips.top), pixel(twips.right), pixel(twips.bottom)}
      .Inflated(2, 2)
      .Intersected({0, 0, canvas_->Width(), canvas_->Height()});
}

bool zwInvisibleContentFilter::IsInvisible(const qvRectF& area, const qvDC& source,
                                           const std::function<void(qvDC&)>& draw) {
  if (size_.x == 0 || pixels_left_ < 0 || !PreparePixels()) return false;
  const qvRect box = PixelsOf(area);
  // Nothing of it lies on the page.
  if (box.IsEmpty()) return true;
  pixels_left_ -= std::int64_t{box.Width()} * box.Height();
  painted_ = painted_.United(box);

  dc_->mixing = source.mixing;
  dc_->purpose = source.purpose;
  dc_->SetOwner(source.GetOwner());
  // Marked whatever the comparison will say, so a cell can count as painted though it still looks
  // white.
  MarkPainted(area);
  const qvRect postponed = PixelsOf(postponed_box_);
  // What was put off belongs beneath this drawing, so it has to be on the canvas before the pixels
  // are saved; otherwise its changes would be taken for those of this drawing. As long as the
  // areas don't meet, the order makes no difference and the work is spared.
  if (!postponed_.empty() && !box.Intersected(postponed).IsEmpty()) {
    painted_ = painted_.United(postponed);
    postponed_box_ = {};
    for (const auto& draw_earlier : std::exchange(postponed_, {}))
      draw_earlier(*dc_);
  }
  before_.clear();
  for (int y = box.top; y < box.bottom; ++y) {
    const auto row = RowWithin(*canvas_, box, y);
    before_.insert(before_.end(), row.begin(), row.end());
  }
  draw(*dc_);
  dc_->SetOwner(nullptr);
  // A drawing that was given up halfway proves nothing by leaving the pixels alone.
  if (dc_->IsExhausted()) return false;

  const std::uint32_t* old_row = before_.data();
  for (int y = box.top; y < box.bottom; ++y, old_row += box.Width()) {
    const auto row = RowWithin(*canvas_, box, y);
    if (!std::equal(row.begin(), row.end(), old_row)) return false;
  }
  return true;
}
