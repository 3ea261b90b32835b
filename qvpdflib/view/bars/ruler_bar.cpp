#include "view/bars/ruler_bar.h"

#include "platform/rounding.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "view/painting/label.h"
#include "view/window/report_view_wnd.h"

namespace {

constexpr int mark_strip = 5;  // pixels along both edges that the scale leaves free

}  // namespace

qvRulerBar::qvRulerBar(qvReportViewWnd& view, Position position)
    : view_(&view), position_(position) {}

void qvRulerBar::SetBackColor(std::uint32_t color) {
  back_color_ = color | qvSystemColor::Black;
  Invalidate();
}

int qvRulerBar::GetDepth() const {
  return IsVertical() ? GetRect().Width() : GetRect().Height();
}

qvRulerBar::Stretch qvRulerBar::Along(std::size_t page, const qvRect& rect) const {
  const qvPoint view_corner = view_->ToTop({}), corner = ToTop({});
  const qvRect place =
      view_->PageToWindow(page, rect).Offset(view_corner.x - corner.x, view_corner.y - corner.y);
  return IsVertical() ? Stretch{place.top, place.bottom} : Stretch{place.left, place.right};
}

void qvRulerBar::Fill(const qvPainting& painting, Stretch along, Stretch across,
                      std::uint32_t color) const {
  painting.Fill(IsVertical() ? qvRect{across.from, along.from, across.to, along.to}
                             : qvRect{along.from, across.from, along.to, across.to},
                color);
}

void qvRulerBar::OnPaint(const qvPainting& painting) {
  painting.Fill(painting.area, back_color_);
  if (position_ == Position::POS_CORNER) return DrawCorner(painting);
  if (!view_ || !view_->IsWindow()) return;
  const std::size_t page = view_->GetDocument().GetCurrentPageIndex();
  if (!view_->GetLayout().Shows(page)) return;
  DrawScale(painting, page);
  DrawSelectionMarks(painting, page);
}

void qvRulerBar::DrawCorner(const qvPainting& painting) const {
  const qvRect all = GetClientRect();
  for (const auto& [inset, color] :
       {std::pair{2, qvSystemColor::White}, std::pair{1, qvSystemColor::ButtonShadow}}) {
    painting.Fill({all.right - inset, 0, all.right - inset + 1, all.bottom}, color);
    painting.Fill({0, all.bottom - inset, all.right, all.bottom - inset + 1}, color);
  }
}

void qvRulerBar::DrawScale(const qvPainting& painting, std::size_t page) const {
  qvReportDoc& document = view_->GetDocument();
  const qvPDFPage* const pdf = document.Pdf().GetPagePtr(page);
  if (!pdf) return;
  const Stretch paper = Along(page, qvRounded(qvPaperAreaOf(*pdf)));
  const Stretch shown = Along(page, qvRounded(qvShownAreaOf(*pdf)));
  const Stretch band{mark_strip, GetDepth() - mark_strip};
  Fill(painting, paper, band, qvSystemColor::ButtonShadow);
  Fill(painting, shown, band, qvSystemColor::White);

  using Unit = Varkel::Folvane::IqvMeasurementUnit;
  const bool is_inches = Unit(document.GetSetting(u"MeasurementUnit").ToInteger()) == Unit::Inches;
  const int unit = is_inches ? 1440 : 567;
  const double quarter = unit * view_->GetZoomFactor() / 2000.0 / 4;
  // At a small zoom only every few units have room for a number.
  constexpr int label_room = 18;
  const int per_label = 4 * static_cast<int>(std::ceil(label_room / (4 * quarter)));
  const int per_tick = per_label / (per_label * quarter < 2 * label_room ? 2 : 4);
  const int length = IsVertical() ? GetRect().Height() : GetRect().Width();
  const auto quarter_at = [&](int pixel) {
    return static_cast<int>((pixel - shown.from) / quarter);
  };
  const int last = quarter_at(std::min(paper.to, length + label_room));
  for (int i = quarter_at(std::max(paper.from, -label_room)); i <= last; ++i) {
    const int at = shown.from + static_cast<int>(std::lround(i * quarter));
    if (i % per_label == 0) {
      const qvPoint place =
          IsVertical() ? qvPoint{GetDepth() / 2, at} : qvPoint{at, GetDepth() / 2};
      qvDrawLabel(painting, {.text = UTF8ToWide(std::to_string(std::abs(i) / 4)),
                             .place = place,
                             .runs_upwards = IsVertical()});
    } else if (i % per_tick == 0) {
      const int inset = i % (per_label / 2) == 0 ? 2 : 4;
      Fill(painting, {at, at + 1}, {band.from + inset, band.to - inset}, qvSystemColor::Black);
    }
  }
}

void qvRulerBar::DrawSelectionMarks(const qvPainting& painting, std::size_t page) const {
  const std::optional<qvRect> tracked = view_->GetMouse().GetTrackedRect();
  if (!tracked) return;
  const Stretch place = Along(page, *tracked);
  for (const int at : {place.from, place.to})
    Fill(painting, {at, at + 1}, {GetDepth() - mark_strip, GetDepth()}, qvSystemColor::Black);
}
