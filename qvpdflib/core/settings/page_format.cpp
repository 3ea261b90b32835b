/*
 * Computes the size, the position and the visible part of a page in twips. Boxes arrive in points,
 * are put in order and rounded, and the media box is compared with a table of papers to find its
 * number and whether it lies on its side. Sizes and boxes are kept as they are before the
 * rotation; the methods for what is seen apply Rotation and the crop box when asked. Resizing
 * works on these unrotated boxes too, and goes back through SetMediaBox so that the paper number
 * follows.
 */
#include "core/settings/page_format.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/settings/paper_number.h"
#include "platform/base.h"
#include "platform/system/settings.h"
#include "platform/units.h"

namespace {

struct Paper {
  // The place in the table is the paper number less one, so a row can't be moved or removed
  // without changing the numbers behind it.
  std::int32_t width;  // tenths of a millimetre
  std::int32_t length;
};

// In the order by which printers number them, from 1 on.
constexpr Paper kPapers[] = {
    {2159, 2794},  {2159, 2794},  {2794, 4318}, {4318, 2794}, {2159, 3556}, {1397, 2159},
    {1905, 2667},  {2970, 4200},  {2100, 2970}, {2100, 2970}, {1480, 2100}, {2500, 3540},
    {1820, 2570},  {2159, 3302},  {2150, 2750}, {2540, 3556}, {2794, 4318}, {2159, 2794},
    {984, 2254},   {1047, 2413},  {1143, 2635}, {1206, 2794}, {1270, 2921}, {4318, 5588},
    {5588, 8636},  {8636, 11176}, {1100, 2200}, {1620, 2290}, {3240, 4580}, {2290, 3240},
    {1140, 1620},  {1140, 2290},  {2500, 2530}, {1760, 2500}, {1760, 1250}, {1100, 2300},
    {984, 1905},   {920, 1651},   {3778, 2794}, {2159, 3048}, {2159, 3302}, {2500, 3530},
    {1000, 1480},  {2286, 2794},  {2540, 2794}, {3810, 2794}, {2200, 2200}, {8410, 5940},
    {11890, 8410}, {2286, 3048},  {2286, 3810}, {2969, 4572}, {2355, 3223}, {2032, 2794},
    {2286, 3048},  {2270, 3560},  {3050, 4870}, {2159, 3223}, {2100, 3300}, {1480, 2100},
    {1820, 2570},  {3220, 4450},  {1740, 2350}, {2010, 2760}, {4200, 5940}, {2970, 4200},
    {3220, 4450}};

constexpr std::int32_t ToTwips(std::int32_t tenths_of_millimetres) {
  // An inch has 1440 twips and 254 tenths of a millimetre: 2159 becomes 12240, which is 8.5
  // inches.
  return MulDiv(tenths_of_millimetres, 1440, 254);
}

std::int32_t PointsToTwips(double points) {
  // At 2^27 even fifteen such values add up within 32 bits. NaN is sorted out separately below,
  // because clamp would let it through.
  constexpr double kMost = 1 << 27;  // files hold any number; sums of a few must fit
  return std::isnan(points) ? 0
                            : static_cast<std::int32_t>(
                                  std::lround(std::clamp(qvPointsToTwips(points), -kMost, kMost)));
}

}  // namespace

int qvFindPaperNumber(double width, double length) {
  const auto is_near = [](std::int32_t side, double twips) {
    return std::fabs(ToTwips(side) - twips) <= qvPaperTolerance;
  };
  // Takes the first match in either position, so of papers with the same size the lowest number
  // wins: 12240 by 15840 gives 1, never 2 or 18.
  const auto* const found = std::ranges::find_if(kPapers, [&](const Paper& paper) {
    return (is_near(paper.width, width) && is_near(paper.length, length)) ||
           (is_near(paper.width, length) && is_near(paper.length, width));
  });
  return found == std::end(kPapers) ? 0 : static_cast<int>(found - kPapers) + 1;
}

qvPageFormat::qvPageFormat() {
  // A4 is number 9 and so stands at index 8; the other default is number 1.
  PaperSize = qvGetDefaultPaper() == qvPaper::A4 ? 9 : 1;
  const Paper& paper = kPapers[PaperSize - 1];
  Width = ToTwips(paper.width);
  Length = ToTwips(paper.length);
}

void qvPageFormat::SetMediaBox(double x1, double y1, double x2, double y2) {
  Width = PointsToTwips(std::fabs(x2 - x1));
  Length = PointsToTwips(std::fabs(y2 - y1));
  Origin = {PointsToTwips(std::min(x1, x2)), PointsToTwips(std::min(y1, y2))};
  // Cleared first because FindPaperSize touches the flag only when it finds a paper.
  landscape_ = false;
  FindPaperSize();
}

void qvPageFormat::SetCropBox(double x1, double y1, double x2, double y2) {
  CropBox = {PointsToTwips(std::min(x1, x2)), PointsToTwips(std::min(y1, y2)),
             PointsToTwips(std::max(x1, x2)), PointsToTwips(std::max(y1, y2))};
}

// Wants equal twips, without the tolerance of qvFindPaperNumber: 612 by 792 points match paper 1,
// but 595 points are 11900 twips and miss the width of A4. When nothing matches, PaperSize keeps
// its value.
void qvPageFormat::FindPaperSize() {
  std::int32_t number = 0;
  for (const Paper& paper : kPapers) {
    ++number;
    const std::int32_t width = ToTwips(paper.width);
    const std::int32_t length = ToTwips(paper.length);
    const bool upright = width == Width && length == Length;
    // Number 3 has the sides of number 4 exchanged and comes first, so a page of 4318 by 2794
    // tenths is found as 3 in landscape.
    if (upright || (width == Length && length == Width)) {
      PaperSize = number;
      landscape_ = !upright;
      return;
    }
  }
}

void qvPageFormat::SetLandscape(bool landscape) {
  // Without this, setting the same value twice would turn the page back.
  if (landscape == landscape_) return;
  landscape_ = landscape;
  std::swap(Width, Length);
  std::swap(Origin.x, Origin.y);
  if (CropBox) {
    // Left goes with bottom and right with top, so the lower edges stay the lower ones and the box
    // remains in order.
    std::swap(CropBox->left, CropBox->bottom);
    std::swap(CropBox->right, CropBox->top);
  }
}

// ---- What is seen ----

qvPoint qvPageFormat::GetShownSize() const {
  const Box shown = GetShownBox();
  const qvPoint size{shown.right - shown.left, shown.top - shown.bottom};
  return IsQuarterTurn() ? qvPoint{size.y, size.x} : size;
}

qvMatrix qvPageFormat::GetMatrixToShown() const {
  const auto [left, bottom, right, top] = GetShownBox();
  // The offsets bring the corner that is seen at the upper left to 0, 0. At 90 degrees that is the
  // lower left one: x becomes y - bottom, and y becomes x - left.
  switch (NormalizeRotation(Rotation)) {
    case 90:
      return {0, 1, 1, 0, -double(bottom), -double(left)};
    case 180:
      return {-1, 0, 0, 1, double(right), -double(bottom)};
    case 270:
      return {0, -1, -1, 0, double(top), double(right)};
    default:
      return {1, 0, 0, -1, -double(left), double(top)};
  }
}

// The corner that is seen at the upper left stays.
qvPageFormat::Box qvPageFormat::Resized(Box box, std::int32_t width, std::int32_t length) const {
  // The fixed corner is the upper left at 0 degrees, the lower left at 90, the lower right at 180
  // and the upper right at 270. GetMatrixToShown starts from the same corners; the two must agree.
  const int turn = NormalizeRotation(Rotation);
  if (turn == 0 || turn == 90) {
    box.right = box.left + width;
  } else {
    box.left = box.right - width;
  }
  if (turn == 0 || turn == 270) {
    box.bottom = box.top - length;
  } else {
    box.top = box.bottom + length;
  }
  return box;
}

void qvPageFormat::SetPaper(const Box& paper) {
  // Has to come first: FindPaperSize would leave the old number standing for a size that is no
  // known paper.
  PaperSize = 0;
  SetMediaBox(qvTwipsToPoints(double(paper.left)), qvTwipsToPoints(double(paper.bottom)),
              qvTwipsToPoints(double(paper.right)), qvTwipsToPoints(double(paper.top)));
}

void qvPageFormat::SetShownSize(qvPoint size) {
  if (IsQuarterTurn()) std::swap(size.x, size.y);
  const Box old = GetShownBox(), paper = GetPaper();
  const Box shown = Resized(old, size.x, size.y);
  // Moves each paper edge as far as the shown edge beside it. If the shown right edge goes from
  // 11520 to 9720 on a paper that ends at 12240, the paper then ends at 10440 and the margin is
  // still 720.
  SetPaper({shown.left + paper.left - old.left, shown.bottom + paper.bottom - old.bottom,
            shown.right + paper.right - old.right, shown.top + paper.top - old.top});
  if (CropBox) CropBox = shown;
}

void qvPageFormat::SetMediaSize(std::int32_t width, std::int32_t length) {
  const Box old = GetPaper(), now = Resized(old, width, length);
  SetPaper(now);
  if (!CropBox) return;
  Box shown = *CropBox;
  // An edge on or beyond the old paper edge follows the paper; one further in stays, but is held
  // within the new paper. When the width shrinks from 12240 to 10000, a left edge at 720 remains
  // and a right edge at 12240 becomes 10000.
  shown.left = shown.left <= old.left ? now.left : std::max(shown.left, now.left);
  shown.bottom = shown.bottom <= old.bottom ? now.bottom : std::max(shown.bottom, now.bottom);
  shown.right = shown.right >= old.right ? now.right : std::min(shown.right, now.right);
  shown.top = shown.top >= old.top ? now.top : std::min(shown.top, now.top);
  CropBox.reset();
  // If nothing of the shown part is left on the new paper, there is no crop box any more and the
  // whole paper shows.
  if (shown.left < shown.right && shown.bottom < shown.top) CropBox = shown;
}

int qvPageFormat::NormalizeRotation(int angle) {
  // The remainder has the sign of the angle, hence the correction below: -90 becomes 270, 450
  // becomes 90 and 100 is cut to 90.
  const int quarters = angle % 360 / 90 * 90;
  return quarters < 0 ? quarters + 360 : quarters;
}

void qvPageFormat::ComputeFitScale(std::int32_t most_width, std::int32_t most_length) {
  const auto scale = [](std::int32_t most, std::int32_t shown) {
    // Never enlarges, and a shown length of 0 doesn't reach the division when the limit is not
    // negative.
    return most < shown ? static_cast<float>(most) / static_cast<float>(shown) : 1.0f;
  };
  FitScale =
      std::min(scale(most_width, GetDisplayedWidth()), scale(most_length, GetDisplayedLength()));
  if (FitScale == 1) return;
  Width = static_cast<std::int32_t>(static_cast<float>(Width) * FitScale);
  Length = static_cast<std::int32_t>(static_cast<float>(Length) * FitScale);
}

qvRect qvPageFormat::GetCropAdjustedRect() const {
  qvRect rect{Origin.x, Origin.y, Width, Length};
  if (CropBox) {
    const std::int32_t left = CropBox->left - Origin.x;
    // The distance from the right edge of the media box, Origin.x + Width, to that of the crop
    // box: 100 + 12240 - 12000 is 340. It is negative where the crop box reaches further out.
    const std::int32_t right = Width - CropBox->right + Origin.x;
    const std::int32_t bottom = CropBox->bottom - Origin.y;
    const std::int32_t top = Length - CropBox->top + Origin.y;
    rect.right += left - right;
    rect.bottom += bottom - top;
  }
  if (IsQuarterTurn()) std::swap(rect.right, rect.bottom);
  return rect;
}
