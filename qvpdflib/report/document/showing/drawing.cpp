// How a document draws its pages: onto any device, into pictures, and as text.
#include <algorithm>
#include <cmath>
#include <optional>

#include "dc/pdf/pdf_dc.h"
#include "dc/screen/windows_dc.h"
#include "platform/page_work.h"
#include "platform/units.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/text_target.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/layers/document_layers.h"
#include "report/objects/annotations/comment.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/objects/page_numbers.h"
#include "report/pages/report_page.h"
#include "report/search/text_search.h"
#include "report/text/object/text.h"

namespace {

// ---- What is shown ----

Mixing MixingOf(qvReportDoc& document) {
  if (document.GetSetting(u"IgnoreTransparencies").ToInteger()) return Mixing::None;
  // The last level, "All pages", asks for nothing that the one before it doesn't give.
  constexpr Mixing levels[] = {Mixing::Opacity, Mixing::BlendModes, Mixing::Groups,
                               Mixing::SoftMasks};
  return levels[std::clamp(document.GetSetting(u"PageBackDropLevel").ToInteger(), 0, 3)];
}

// The attribute has a bit for each state.
bool HidesAnnotations(qvReportDoc& document) {
  const int state = static_cast<int>(document.topDocument().GetReportState());
  return document.GetSetting(u"HideAnnotations").ToInteger() >> state & 1;
}

// Each document says for itself: the cell of a pattern has no edges.
bool ClipsToPages(qvReportDoc& document) {
  AttributeValue clips;
  document.GetAttribute(qvSettingKey(u"ClipToBoundaries"), clips);
  return clips.ToInteger() != 0;
}

// Only for the kinds of which pages hold many, and whose reach beyond their rectangle is known.
bool LiesOutside(const qvPDFObject& object, const qvRectF& area) {
  if (area.IsEmpty() || object.IsAnnotation()) return false;
  const qvRectF box = object.GetCoveredRect();
  constexpr float rounding = 200;  // a pixel of a thumbnail
  float reach = rounding + object.GetPen().GetReach();
  switch (object.GetType()) {
    case qvObjectTypePolygon:
      if (!object.GetPath()) return false;  // its points may be turned or dragged anywhere
      break;
    case qvObjectTypePicture:
    case qvObjectTypeLine:
      break;
    case qvObjectTypeFrame:  // its words may go on below it
      if (object.HasValidText()) return false;
      break;
    case qvObjectTypeText:  // glyphs stand out, and lines go on below the box
      if (static_cast<const qvText&>(object).MayOverflow()) return false;
      reach += std::max(box.Width(), box.Height());
      break;
    default:
      return false;
  }
  return box.Inflated(reach, reach).Intersected(area).IsEmpty();
}

bool BlendsWithPaper(const qvPDFObject& object) {
  const auto& transparency = object.GetTransparency();
  if (transparency && qvBlendsWithPaper(transparency->blend_mode)) return true;
  if (object.GetType() == qvObjectTypeFormXObject)
    return static_cast<const qvFormXObject&>(object).BlendsWithPaper();
  return object.GetType() == qvObjectTypeGroup &&
         std::ranges::any_of(
             static_cast<const qvGroup&>(object).GetMembers(),
             [](const qvRef<qvPDFObject>& member) { return BlendsWithPaper(*member); });
}

// Tells a device what the objects that come next stand for.
class ActualTexts {
 public:
  ActualTexts(qvDC& dc, qvActualTexts texts) : dc_(dc), texts_(std::move(texts)) {}
  ~ActualTexts() { Open(nullptr); }
  ActualTexts(const ActualTexts&) = delete;
  ActualTexts& operator=(const ActualTexts&) = delete;

  void GoTo(const qvPDFObject& object) {
    const auto found = texts_.find(&object);
    Open(found == texts_.end() ? nullptr : found->second.get());
  }

 private:
  void Open(const std::u16string* text) {
    if (text == open_) return;
    if (open_) dc_.EndActualText();
    if (text) dc_.BeginActualText(*text);
    open_ = text;
  }

  qvDC& dc_;
  qvActualTexts texts_;
  const std::u16string* open_ = nullptr;
};

// ---- One page ----

// The hints 1 and 2 ask for one bit a pixel.
bool SmoothsText(qvReportDoc& document) {
  const auto hint = document.GetSetting(u"TextAntiAliasing").ToInteger();
  return hint != 1 && hint != 2;
}

// The device is as it was when the drawing ends.
class PageDrawing {
 public:
  PageDrawing(qvReportDoc& document, qvDC& dc, qvPageParts parts)
      : dc_(dc),
        parts_(parts),
        hides_annotations_(HidesAnnotations(document)),
        former_mixing_(std::exchange(dc.mixing, std::min(dc.mixing, MixingOf(document)))) {}
  ~PageDrawing() {
    dc_.mixing = former_mixing_;
    dc_.ResetClip();
    dc_.SetTransparency({});
  }
  PageDrawing(const PageDrawing&) = delete;
  PageDrawing& operator=(const PageDrawing&) = delete;

  void Draw(qvReportDoc& document, std::size_t index) {
    const qvReportDoc::PageReading reading(document, static_cast<std::int32_t>(index));
    DrawSheet(document, index);
    if (ShowsMarks() && dc_.HasPixels() && document.GetParentDocument() == nullptr)
      document.GetSearch().DrawMark(dc_, index);
    if (document.GetSetting(u"DrawObjectSizingGrips").ToInteger()) DrawMarks();
  }

 private:
  void DrawSheet(qvReportDoc& document, std::size_t index) {
    std::optional<qvWindowsDC::Confinement> on_paper;
    auto* const screen = dynamic_cast<qvWindowsDC*>(&dc_);
    const qvPDFPage* const page = document.Pdf().GetPagePtr(index);
    if (screen) screen->SetSmoothText(SmoothsText(document));
    if (screen && page && ClipsToPages(document)) on_paper.emplace(*screen, qvShownAreaOf(*page));

    const qvReportDoc::Template& below = document.GetTemplate();
    if (dc_.ShowsPaper() ? below.prints : below.visible)
      DrawPage(qvRef<qvReportPage>(document.GetTemplatePage(index)));
    const bool has_number = parts_.page_number && document.HasPageNumbers();
    DrawPage(qvRef<qvReportPage>(document.GetPage(index)),
             has_number ? std::optional(index) : std::nullopt);
  }

  // Its number comes last of its content, and below its annotations, as in the file.
  void DrawPage(const qvRef<qvReportPage>& page, std::optional<std::size_t> numbered = {}) {
    if (!page || !page->Pdf() || !page->GetDocument()) return;
    qvReportDoc& document = *page->GetDocument();
    const bool needs_group = dc_.HasPixels() || dc_.purpose == DrawingPurpose::Print;
    const auto blends = [](const qvRef<qvPDFObject>& object) {
      return !object->IsAnnotation() && BlendsWithPaper(*object);
    };
    std::optional<qvDC::Group> group;
    if (needs_group && parts_.content)
      group = qvFindPageGroup(*page->Pdf(), std::ranges::any_of(page->PeekObjects(), blends));
    dc_.ResetClip();
    if (!document.GetParentDocument()) dc_.LimitWork();
    if (group) dc_.BeginGroup(*group);
    if (parts_.content) DrawContent(document, *page);
    RenewWork(*page);
    if (numbered) document.GetPageNumbers().DrawForPage(dc_, *numbered);
    if (group) dc_.EndGroup();
    if (parts_.annotations) DrawObjects(document, *page, true);
    RenewWork(*page);
  }

  // A screen shows a page again and again; others need the objects of a package only once.
  void DrawContent(qvReportDoc& document, qvReportPage& page) {
    if (dc_.HasPixels() && dc_.purpose == DrawingPurpose::View) page.ConvertExternalSource();
    if (page.WaitsForConversion()) {
      for (const qvRef<qvPDFObject>& object : qvEditSteps(document).ConvertOnce(page))
        document.DrawObject(dc_, *object);
    } else if (!page.IsInterpreted()) {
      qvDrawContent(*page.Pdf(), dc_);
    }
    DrawObjects(document, page, false);
  }

  // What comes next is drawn, however much was asked for before. Cells of patterns have no
  // allowance of their own.
  void RenewWork(qvReportPage& page) {
    if (page.GetDocument()->GetParentDocument()) return;
    if (dc_.IsExhausted()) qvPageWork::LeaveOut();
    if (page.Pdf() && qvPageWork::TakeLoss())
      qvContentContext(*page.Pdf()).Report(qvContentProblem::TooMuch, "Painting");
    qvPageWork::Extend();
    dc_.LimitWork();
  }

  void DrawObjects(qvReportDoc& document, qvReportPage& page, bool annotations) {
    page.GetKnownObjects();
    const bool is_printed_file = dc_.GetKind() == DCKind::Pdf && !dc_.IsForFile();
    const bool needs_words = !annotations && (dc_.GetKind() == DCKind::Export || is_printed_file);
    ActualTexts actual_texts(dc_, needs_words ? page.FindActualTexts() : qvActualTexts());
    // By number, because drawing may run what changes the list.
    for (std::size_t i = 0; i < page.PeekObjects().size() && !qvPageWork::IsOver(); ++i) {
      const qvRef<qvPDFObject> object = page.PeekObjects()[i];
      if (object->IsAnnotation() != annotations) continue;
      if (annotations && hides_annotations_) continue;
      actual_texts.GoTo(*object);
      const qvComment::DrawnClosed closed(
          annotations && !ShowsNotes() ? dynamic_cast<qvComment*>(object.get()) : nullptr);
      if (annotations)
        page.WhereShown(*object, [&] { document.DrawObject(dc_, *object); });
      else if (!LiesOutside(*object, dc_.visible))
        document.DrawObject(dc_, *object);
      if (object->GetSelected()) selected_.push_back(object);
    }
  }

  // Who reads the text of a page wants that of its open notes too. In an export they would hide
  // what lies beneath them, or come into the midst of its words.
  bool ShowsNotes() const {
    return parts_.notes || ShowsMarks() ||
           (!dc_.HasPixels() && dc_.purpose == DrawingPurpose::View);
  }
  bool ShowsMarks() const { return parts_.marks && dc_.purpose == DrawingPurpose::View; }

  // Last of all, so that nothing covers them.
  void DrawMarks() {
    if (!ShowsMarks() || selected_.empty()) return;
    dc_.ResetClip();
    dc_.SetTransparency({});
    for (const qvRef<qvPDFObject>& object : selected_)
      object->DrawHandles(dc_);
  }

  qvPageWork work_;
  qvDC& dc_;
  qvPageParts parts_;
  bool hides_annotations_;
  Mixing former_mixing_;
  qvReportPage::Objects selected_;
};

// ---- Pictures ----

template <class Drawing>
std::unique_ptr<qvCanvas> Render(const qvRectF& area, const qvRendering& rendering, Drawing draw) {
  const double scale = rendering.dots_per_inch / qvTwipsPerInch;
  const auto pixels = [=](double twips) {
    constexpr double rounding = 0.001;
    return std::max(std::ceil(twips * scale - rounding), 1.0);
  };
  const double width = pixels(area.Width());
  const double height = pixels(area.Height());
  constexpr double longest = 1 << 15;
  if (!(scale > 0 && width <= longest && height <= longest)) return nullptr;
  try {
    auto canvas = std::make_unique<qvCanvas>(static_cast<int>(width), static_cast<int>(height),
                                             qvToARGB(rendering.background));
    canvas->SetMatrix(
        qvMatrix::Translation(-area.left, -area.top).Then(qvMatrix::Scale(scale, scale)));
    qvGdiplusDC dc(*canvas);
    if (rendering.printed) dc.purpose = DrawingPurpose::Print;
    dc.visible = area;
    draw(dc);
    return canvas;
  } catch (const qvResultException&) {  // no memory for it
    return nullptr;
  }
}

}  // namespace

// ---- On devices ----

void qvReportDoc::DrawPageObjects(qvDC& dc, std::size_t page) {
  DrawPageObjects(dc, page, {});
}

void qvReportDoc::DrawPageObjects(qvDC& dc, std::size_t page, const qvPageParts& parts) {
  if (page < GetPageCount()) PageDrawing(*this, dc, parts).Draw(*this, page);
}

bool qvReportDoc::IsShown(const qvDC& dc, const qvPDFObject& object) {
  if (GetLayers().ShowsAll()) return true;
  qvVisibility visibility = qvVisibilityOf(object);
  if (!visibility.printed && object.IsAnnotation() && !object.IsHidden())
    visibility.printed = GetSetting(u"IgnoreAnnotationsPrintFlag").ToInteger() != 0;
  return qvIsShown(*this, visibility, dc.purpose) && IsLayerShown(object.GetLayer(), dc.purpose);
}

void qvReportDoc::DrawObject(qvDC& dc, qvPDFObject& object) {
  auto* const file = dc.IsForFile() ? dynamic_cast<qvPdfDC*>(&dc) : nullptr;
  if (file ? !IsLayerShown(object.GetLayer(), dc.purpose) : !IsShown(dc, object)) return;
  std::optional<qvVisibleScope> scope;
  if (file) scope.emplace(*file, object);
  object.Draw(dc);
  object.DrawBorder(dc);
}

std::string qvReportDoc::GetPageText(std::size_t page) {
  qvTextTarget text;
  const qvPDFPage* const pdf = page < GetPageCount() ? Pdf().GetPagePtr(page) : nullptr;
  if (!pdf) return {};
  text.visible = qvPaperAreaOf(*pdf);
  PageDrawing(*this, text, {.marks = false}).Draw(*this, page);
  text.DropRepeatedText();
  return text.Finish();
}

// ---- As pictures ----

// Whoever draws a page chooses the size of a point, but the file that of the page: with no more
// than one pixel for each point, it must fit into the memory that the document may have.
static bool IsTooLarge(const qvPDFPage& page, double dots_per_inch) {
  const qvPDFPage::Size size = page.GetShownSize();
  const double scale = page.GetUserUnit() * std::min(dots_per_inch / 72, 1.0);
  const double bytes = size.width * scale * size.height * scale * sizeof(std::uint32_t);
  const std::uint64_t allowed = page.GetDocument()->GetLimits().Get().memory;
  return bytes > static_cast<double>(allowed);
}

std::unique_ptr<qvCanvas> qvReportDoc::RenderPageToImage(std::size_t page,
                                                         const qvRendering& rendering) {
  const qvPDFPage* const pdf = page < GetPageCount() ? Pdf().GetPagePtr(page) : nullptr;
  if (!pdf) return nullptr;
  qvRendering scaled = rendering;
  if (rendering.area.IsEmpty()) {
    if (IsTooLarge(*pdf, rendering.dots_per_inch)) return nullptr;
    scaled.area = qvShownAreaOf(*pdf);
    scaled.dots_per_inch *= pdf->GetUserUnit();
  }
  return Render(scaled.area, scaled, [&](qvDC& dc) {
    PageDrawing(*this, dc,
                {.annotations = rendering.annotations,
                 .page_number = rendering.page_number,
                 .marks = false})
        .Draw(*this, page);
  });
}

std::unique_ptr<qvCanvas> qvRenderObjects(qvReportDoc& document,
                                          std::span<qvPDFObject* const> objects,
                                          const qvRendering& rendering) {
  qvRectF area = rendering.area;
  if (area.IsEmpty()) {
    for (const qvPDFObject* const object : objects) {
      const float half = object->GetPen().IsVisible() ? object->GetPen().GetWidth() / 2 : 0;
      area = area.United(object->GetBoundRect().Normalized().Inflated(half, half));
    }
  }
  return Render(area, rendering, [&](qvDC& dc) {
    dc.mixing = MixingOf(document);
    for (qvPDFObject* const object : objects)
      document.DrawObject(dc, *object);
  });
}
