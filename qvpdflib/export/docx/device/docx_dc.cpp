#include "export/docx/device/docx_dc.h"

#include <algorithm>
#include <cmath>

#include "export/docx/device/graphics.h"
#include "export/docx/device/invisible_content_filter.h"
#include "export/docx/device/page_links.h"
#include "export/docx/device/recognition.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/package/part_store.h"
#include "export/docx/structure/links.h"
#include "export/docx/text/text_reader.h"
#include "pdf/document/pages/page.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"

namespace {

// All that the glyphs of ordinary fonts can paint.
qvRectF ReachOfText(const qvContentText& text) {
  const float em = text.font.GetApparentEm();
  const qvRectF glyph =
      text.em_to_page.BoundsOf({-0.3f * em, -0.5f * em, 1.3f * em, 1.2f * em})
          .Offset(static_cast<float>(-text.em_to_page.e), static_cast<float>(-text.em_to_page.f));
  qvRectF reach;
  for (const qvPointF& place : text.places)
    reach = reach.United(glyph.Offset(place.x, place.y));
  return reach;
}

// Blanks paint nothing, and neither do glyphs that the machine lacks; that says nothing of the
// text.
bool HasGlyphsToJudge(const qvContentText& text) {
  const auto& face = text.font.GetFace();
  if (!face) return text.font.GetKind() == FontKind::Type3;
  return std::ranges::any_of(text.codes, [&](const IqvLineFont::Code& code) {
    const std::uint32_t glyph = text.font.GetGlyphIndex(code.code);
    return glyph != 0 && !face->Outline(glyph)->IsEmpty();
  });
}

// A page grows by its unit only as far as there is paper: what lay beyond that would be lost.
double ChooseUnit(const qvExportPage& page) {
  const double room = zwDocxSectionWriter::longest_side /
                      std::max<double>({page.area.Width(), page.area.Height(), 1});
  return std::min(page.unit, std::max(room, 1.0));
}

}  // namespace

zwDocxDC::zwDocxDC(qvReportDoc& document, const zwDocxSettings& settings,
                   std::vector<std::size_t> pages, std::unique_ptr<DocxPartStore> parts)
    : document_(document),
      pages_(std::move(pages)),
      package_(std::make_unique<DocxPackage>(*this, document, settings, std::move(parts))),
      graphics_(std::make_unique<zwDocxGraphics>(*package_, *this)),
      recognition_(zwDocxRecognition::Create(document, *package_)) {
  output = exporting = true;
  package_->Links().SetExportedPages(pages_);
  if (settings.Options().RemoveInvisibleObjects)
    filter_ = std::make_unique<zwInvisibleContentFilter>();
}

zwDocxDC::~zwDocxDC() = default;

// ---- Pages ----

void zwDocxDC::StartPage(int, int) {
  const std::size_t index = pages_.at(static_cast<std::size_t>(package_->GetPageCount()));
  const qvExportPage shown = qvDescribeExportPage(document_, index);
  const double unit = ChooseUnit(shown);
  const qvRect area = zwDocxToTwips(qvMatrix::Scale(unit, unit).BoundsOf(shown.area));
  const bool is_turned = document_.Pdf().GetPagePtr(index)->GetPageFormat().IsQuarterTurn();
  package_->BeginPage(area.Width(), area.Height(), area.Height() < area.Width() || is_turned);
  package_->Layout().unit = unit;
  page_box_ = package_->Layout().GetDrawnArea();
  link_ = nullptr;
  groups_.Clear();
  if (filter_)
    filter_->SetPageSize(zwDocxToTwips(page_box_.right), zwDocxToTwips(page_box_.bottom));
  if (recognition_) recognition_->BeginPage(index, page_box_);
  if (!package_->Options().GenerateHyperlinks) return;
  for (const DocxLinkArea& link : zwDocxReadPageLinks(document_, index))
    AddLinkArea(package_->Links().AddHyperlink(link.target), link.area);
}

void zwDocxDC::AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRectF& area) {
  package_->Links().AddLinkArea(link, zwDocxToTwips(package_->Layout().ToPaper().BoundsOf(area)));
}

void zwDocxDC::EndPage() {
  graphics_->FlushGroup();
  if (recognition_) recognition_->EndPage();
  if (filter_) filter_->EndPage();
  package_->EndPage();
  qvDC::EndPage();
}

bool zwDocxDC::EndDocument() {
  return package_->EndDocument();
}

// ---- What holds for all that is drawn ----

void zwDocxDC::SetCurrentObject(std::string_view link) {
  link_ = link.empty() ? nullptr
                       : package_->Links().AddHyperlink(zwDocxResolveObjectLink(document_, link));
}

bool zwDocxDC::BeginGroup(const Group& group) {
  groups_.Begin(group);
  return true;
}

// ---- Paths and pictures ----

void zwDocxDC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (!path || path->IsEmpty() || !(State().pen.IsVisible() || State().fill.IsVisible())) return;
  Add({groups_.GetSurroundings(), State().pen, State().fill, path, rule, nullptr});
}

bool zwDocxDC::NeedsImage(const qvRectF& box) {
  return !qvDrawingSurroundings{nullptr, {}, origin_}.ToPage(box).Intersected(page_box_).IsEmpty();
}

void zwDocxDC::DrawImage(const qvDrawnImage& image) {
  if (!image.rows) return;
  Add({groups_.GetSurroundings(), qvPen::None(), State().fill, nullptr, FillRule::Winding,
       std::make_shared<const qvDrawnImage>(image)});
}

void zwDocxDC::Add(qvKeptDrawing drawing) {
  const auto draw = [&](qvDC& dc) { drawing.Replay(dc); };
  if (filter_ && (drawing.IsLargePicture() || drawing.IsPatterned())) {
    filter_->Postpone(drawing);
  } else if (filter_ && filter_->IsInvisible(drawing.Reach(), *this, draw)) {
    AddLinkArea(link_, drawing.Box());
    return;
  }
  if (recognition_ && recognition_->ReplacesOutline(drawing)) return;
  graphics_->Add(std::move(drawing), link_);
}

// ---- Text ----

bool zwDocxDC::IsInvisibleText(const qvContentText& text, const qvRectF& reach) {
  const auto mode = qvWithoutClipping(State().text_render_mode);
  // Text that is meant to be invisible is there to be read all the same; a setting decides on it.
  if (!filter_ || mode == TextRenderMode::Invisible || State().text_color == qvNoColor ||
      !HasGlyphsToJudge(text))
    return false;
  return filter_->IsInvisible(reach, *this, [&](qvDC& dc) {
    groups_.GetSurroundings().ApplyTo(dc);
    dc.SetTextRenderMode(mode);
    dc.SetTextColor(State().text_color);
    dc.SelectPen(State().pen);
    dc.DrawCodes(text);
  });
}

bool zwDocxDC::TakeText(const qvContentText& text) {
  if (text.codes.empty()) return true;
  const qvRectF reach = qvDrawingSurroundings{nullptr, {}, origin_}.ToPage(ReachOfText(text));
  if (IsInvisibleText(text, reach)) {
    AddLinkArea(link_, reach);
    return true;
  }
  graphics_->FlushGroup();
  if (recognition_ && recognition_->ReplacesText(text, State(), origin_, link_)) return true;
  package_->Layout().Text().Take(text, State(), link_, origin_);
  return true;
}

void zwDocxDC::BeginActualText(std::u16string_view text) {
  // What is recognised is what the glyphs show.
  if (!recognition_) package_->Layout().Text().BeginActualText(text);
}

void zwDocxDC::EndActualText() {
  package_->Layout().Text().EndActualText();
}
