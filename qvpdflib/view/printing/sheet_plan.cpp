/*
 * Lays pages into the cells of sheets and then groups the sheets into jobs. AddPage fills cell
 * after cell and begins a sheet when next_cell_ is 0; blank sheets and new copies set it back to
 * 0, so that the next page can't join a sheet already begun. ScaleFor is asked for drawing,
 * tiling, placing and the check for cut pages alike, which keeps these in agreement. ListJobs
 * comes last, as its spans point into sheets_ and adding a sheet may invalidate them.
 */
#include "view/printing/sheet_plan.h"

#include <algorithm>
#include <cmath>

#include "core/settings/paper_number.h"

namespace {

// Of sheets, and of pages on them. Files say how often and how large, so this is bounded.
constexpr std::size_t most_places = 1'000'000;

// Takes a double, so that large products can't overflow before they are compared. The negated
// comparison also refuses a value that is not a number.
void NeedRoomFor(double places) {
  if (!(places <= most_places)) throw qvPrintError("the job has too many sheets");
}

}  // namespace

qvRectF qvSheet::GetPrintableArea() const {
  qvPrinterPaper::Margins m = options.paper.margins;
  // The margins are those of the upright paper, so they go round with it when it is turned.
  if (landscape) m = {m.bottom, m.left, m.top, m.right};
  const qvRectF area{float(m.left), float(m.top), float(Width() - m.right),
                     float(Length() - m.bottom)};
  // Margins that leave nothing would make scales and tile steps useless, so then the whole sheet
  // counts as printable.
  return area.IsEmpty() ? qvRectF{0, 0, float(Width()), float(Length())} : area;
}

qvSheetPlan::qvSheetPlan(const qvPrinter& printer, const qvJobSetup& job)
    : printer_(printer.GetCapabilities()), layout_(job.layout), options_(printer, job) {}

// ---- Pages ----

void qvSheetPlan::AddPage(const qvPageToPrint& page,
                          const std::function<std::size_t(double)>& draw) {
  // On a sheet that others have begun, the page's own wishes come too late.
  const qvSheetSetup own = options_.ForPage(page);
  // Stands in for the sheet that the loop will add, so that tiles and scale are known before
  // anything is added.
  const qvSheet fresh{own};
  const qvSheet& sheet = next_cell_ ? sheets_.back() : fresh;
  const std::vector<qvPointF> tiles = ListTiles(page, sheet);
  const int repeats = options_.CountRepeats(page);
  // The check and the drawing come before the first change to sheets_, so a page that fails leaves
  // no half-filled sheet. The page is drawn once: 6 tiles with 2 repeats take 12 places that share
  // one drawing.
  NeedRoomFor(static_cast<double>(places_) + static_cast<double>(tiles.size()) * repeats);
  const std::size_t drawing = draw(ScaleFor(page, sheet));
  for (int repeat = 0; repeat < repeats; ++repeat) {
    for (const qvPointF& tile : tiles) {
      if (next_cell_ == 0) sheets_.push_back({own});
      Place(page, drawing, tile);
    }
  }
}

double qvSheetPlan::ScaleFor(const qvPageToPrint& page, const qvSheet& sheet) const {
  const qvRectF area = sheet.GetPrintableArea();
  const double across = area.Width() / page.width;
  const double down = area.Height() / page.length;
  // The larger count decides, so that a page keeps its shape: 2 columns and 1 row give half size.
  const double share = 1.0 / std::max(layout_.columns, layout_.rows);
  const auto wanted = [&] {
    switch (layout_.fit) {
      case qvPrintLayout::Fit::Width:
        return across * share;
      case qvPrintLayout::Fit::Length:
        return down * share;
      case qvPrintLayout::Fit::Both:
        return std::min(across / layout_.columns, down / layout_.rows);
      default:
        return share;
    }
  }();
  // A single cell isn't limited, so a page without fit keeps scale 1 and may be larger than its
  // paper, which CutsOff reports.
  if (layout_.tiles || layout_.columns * layout_.rows == 1) return wanted;
  // Several pages share the paper of the first, and none of them loses what is larger than its
  // cell.
  const bool is_whole = layout_.PaperIsPage();
  // With 2 columns and 1 row, a page as wide as the sheet gets 0.5, but one twice as wide gets
  // 0.25.
  const double widest = is_whole ? sheet.Width() / page.width : across;
  const double longest = is_whole ? sheet.Length() / page.length : down;
  return std::min({wanted, widest / layout_.columns, longest / layout_.rows});
}

bool qvSheetPlan::CutsOff(const qvPageToPrint& page) const {
  // Such a page goes on over further tiles, so nothing of it is lost.
  if (layout_.tiles && layout_.fit == qvPrintLayout::Fit::None) return false;
  const qvSheet sheet{options_.ForPage(page)};
  const double scale = ScaleFor(page, sheet);
  // Measured against the paper, not its printable area: a page of just the paper's size doesn't
  // count as cut.
  return page.width * scale > sheet.Width() / layout_.columns + qvPaperTolerance ||
         page.length * scale > sheet.Length() / layout_.rows + qvPaperTolerance;
}

// The points of the page that come into the corners of cells.
std::vector<qvPointF> qvSheetPlan::ListTiles(const qvPageToPrint& page,
                                             const qvSheet& sheet) const {
  if (!layout_.tiles || layout_.fit != qvPrintLayout::Fit::None) return {{0, 0}};
  const qvRectF area = sheet.GetPrintableArea();
  const double scale = ScaleFor(page, sheet);
  // Steps are in twips of the page, hence the division by the scale. With a printable width of
  // 10000, one column and scale 1, a page 25000 wide gets 3 tiles, at 0, 10000 and 20000.
  const double step_across = area.Width() / (layout_.columns * scale);
  const double step_down = area.Height() / (layout_.rows * scale);
  constexpr double rounding = 10;  // by which a page may be larger than the paper that it means
  // A page 10008 wide on steps of 10000 thus stays on one tile instead of spilling 8 twips onto a
  // second.
  const double across = std::max(std::ceil((page.width - rounding) / step_across), 1.0);
  const double down = std::max(std::ceil((page.length - rounding) / step_down), 1.0);
  NeedRoomFor(across * down);
  std::vector<qvPointF> tiles;
  for (int y = 0; y < down; ++y) {
    for (int x = 0; x < across; ++x)
      tiles.push_back({float(x * step_across), float(y * step_down)});
  }
  return tiles;
}

void qvSheetPlan::Place(const qvPageToPrint& page, std::size_t drawing, qvPointF tile) {
  qvSheet& sheet = sheets_.back();
  const qvRectF area = sheet.GetPrintableArea();
  const float width = area.Width() / float(layout_.columns);
  const float height = area.Height() / float(layout_.rows);
  // Cells are filled row by row: with 2 columns, cell 3 is the second one of the second row.
  const float left = area.left + width * float(next_cell_ % layout_.columns);
  const float top = area.top + height * float(next_cell_ / layout_.columns);
  qvRectF clip{left, top, left + width, top + height};
  const int cells = layout_.columns * layout_.rows;
  if (layout_.PaperIsPage()) {  // its edges are the paper's, whatever the printer can reach
    // The printable corner of the page goes to the corner of the cell. With one cell the scale is
    // 1, so this cancels the margin and the page begins at the paper's edge.
    tile = {area.left, area.top};
    if (cells == 1) clip = {0, 0, float(sheet.Width()), float(sheet.Length())};
  }
  const double scale = ScaleFor(page, sheet);
  // Moves the tile's point of the page, once scaled, onto the corner of the cell.
  const qvMatrix to_sheet{scale, 0, 0, scale, left - tile.x * scale, top - tile.y * scale};
  sheet.placements.push_back({drawing, to_sheet, clip});
  next_cell_ = (next_cell_ + 1) % cells;
  ++places_;
}

// ---- Sheets without pages ----

void qvSheetPlan::AddSheet(const qvSheetSetup& setup) {
  // Blank sheets count towards the limit as well.
  NeedRoomFor(static_cast<double>(++places_));
  sheets_.push_back({setup});
  next_cell_ = 0;
}

void qvSheetPlan::AddBlankSheet() {
  AddSheet(options_.ForBlankSheet(sheets_.empty() ? nullptr : &sheets_.back()));
}

void qvSheetPlan::BeginCopy() {
  next_cell_ = 0;
  if (sheets_.empty()) return;
  const qvSheet& last = sheets_.back();
  const qvPrintSides sides = last.options.sides;
  // Relies on the order of the values: those after One print on both sides.
  if ((sides == qvPrintSides::AsPrinterLikes ? printer_.default_sides : sides) <= qvPrintSides::One)
    return;
  // Only the last run of equal options counts, since each job begins on a new paper. If that run
  // has 3 sheets, the third is a front, and a blank back is added with the same options, so that
  // it stays in the job.
  const auto other = std::find_if_not(sheets_.rbegin(), sheets_.rend(),
                                      [&](const qvSheet& sheet) { return IsSameJob(sheet, last); });
  if ((other - sheets_.rbegin()) % 2 != 0) AddSheet(qvSheetSetup(last));
}

// ---- Jobs ----

bool qvSheetPlan::IsSameJob(const qvSheet& a, const qvSheet& b) const {
  // A file can't be split, so its sheets stay together whatever their options.
  return printer_.is_file || a.options == b.options;
}

std::vector<qvSheetPlan::Job> qvSheetPlan::ListJobs() const {
  std::vector<Job> jobs;
  for (auto first = sheets_.begin(); first != sheets_.end();) {
    const auto end = std::find_if_not(
        first, sheets_.end(), [&](const qvSheet& sheet) { return IsSameJob(sheet, *first); });
    jobs.push_back({first->options, {first, end}});
    first = end;
  }
  // A single job is left to the printer to collate.
  if (jobs.size() < 2 || !jobs.front().options.collate) return jobs;

  // A printer collates within a job only, so all of them are sent once for each copy.
  std::vector<Job> copies;
  const int most =
      std::ranges::max(jobs, {}, [](const Job& job) { return job.options.copies; }).options.copies;
  NeedRoomFor(static_cast<double>(jobs.size()) * most);
  for (int copy = 0; copy < most; ++copy) {
    for (const Job& job : jobs) {
      // Jobs with 3 and 1 copies are sent as first, second, first, first, each asking for one
      // copy.
      if (copy < job.options.copies) copies.emplace_back(job).options.copies = 1;
    }
  }
  return copies;
}
