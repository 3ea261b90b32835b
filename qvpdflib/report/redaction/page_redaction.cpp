// The steps of a redaction in their order (README.md).
#include "dc/pdf/content.h"
#include "pdf/document/catalog.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/document/structure/structure.h"
#include "platform/page_work.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/editable_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/hand_over.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/redaction/annotation_redaction.h"
#include "report/redaction/content_redactor.h"
#include "report/redaction/damaged_redaction.h"
#include "report/redaction/hidden_redaction.h"
#include "report/redaction/structure_redaction.h"

namespace {

// Decides whether unreadable content stops the redaction or is dropped from the page.
enum class Unread { MakesItFail, IsLeftOut };

// Redacts one page in two steps. Prepare works out the new content, resources and losses and keeps
// them in members; Finish puts them in place. Finish may only follow a Prepare that answered true,
// and only once, because it moves the members away. The area is held by reference and must outlive
// the object.
class qvPageRedaction {
 public:
  qvPageRedaction(qvReportPage& page, const qvRedactionArea& area, Unread unread)
      : page_(page),
        pdf_(page.Pdf()),
        document_(*page.GetDocument()),
        area_(area),
        leaves_out_unread_(unread == Unread::IsLeftOut) {}

  // Makes the new content from a copy of the page as a save would write it. False when something
  // there can't be read.
  bool Prepare() {
    if (!leaves_out_unread_ && !pdf_->IsContentReadable()) return false;
    // Pending edits have to be in the page's content before it is copied, or the redactor would
    // work on an older state.
    if (!page_.WriteContent()) return false;
    const auto copy = qvMakeRef<qvPDFPage>(document_.Pdf());
    copy->CopyFrom(*pdf_);
    const Bytes content = copy->GetContent();

    qvContentRedactor::Job job{area_, std::make_shared<qvContentContext>(*copy)};
    job.leaves_out_unread = leaves_out_unread_;
    qvContentState start;
    // The areas are in twips, so the interpreter starts with the matrix that leads there from the
    // page's user space.
    start.ctm = qvPageToTwips(*pdf_);
    qvContentRedactor redactor(job, copy->GetResourceMap(), start, nullptr);
    const qvContentContext::Running running(*job.context, content.size());
    redactor.Run(content);
    // Checked before anything is taken over, so a failed run leaves no half-made result in the
    // members.
    if (job.has_failed) return false;
    has_removed_ = redactor.HasRemoved();
    content_ = redactor.TakeContent();
    resources_ = redactor.TakeResources();
    losses_ = std::move(job.losses);
    // What was changed or deleted before may be listed elsewhere, too.
    const auto lost = pdf_->GetLostResources();
    losses_.resources.insert(losses_.resources.end(), lost.begin(), lost.end());
    // Comes after TakeContent, since only the new content tells which resources are still called.
    qvRemoveUnusedResources(qvJoinCallers(*pdf_, content_), resources_);
    return true;
  }

  bool HasRemoved() const { return has_removed_; }

  // The order matters: Paint appends to content_, which TakeContent then moves into the page. The
  // losses are used up last, after the annotations have been handled with them.
  void Finish(COLORREF color) {
    Paint(color);
    TakeContent();
    qvRedactAnnotations(page_, area_, losses_);
    if (leaves_out_unread_) CleanAppearances();
    ForgetLosses();
  }

 private:
  void Paint(COLORREF color) {
    if (color == qvNoColor) return;
    // A COLORREF keeps red in its lowest byte: for 0x000000FF the parts at 0, 8 and 16 are 1, 0
    // and 0.
    const auto part = [=](int shift) { return (color >> shift & 255) / 255.0; };
    // Rectangles are in twips but operators are read in user space, so they go back through the
    // inverse. A matrix without one counts as the identity.
    const qvMatrix to_user = qvPageToTwips(*pdf_).Inverse().value_or(qvMatrix());
    // Every archive has gray, whatever its colours are made for.
    const bool is_gray = part(0) == part(8) && part(8) == part(16);
    // The q and Q around the rectangles keep the fill colour from reaching what is appended later.
    // Equal parts give one gray operand: 0x00808080 becomes 128/255 with "g".
    std::string paint = "q\n" + (is_gray ? qvExactOperator({part(0)}, "g")
                                         : qvExactOperator({part(0), part(8), part(16)}, "rg"));
    for (const qvRectF& rect : area_.GetRects()) {
      const qvRectF box = to_user.BoundsOf(rect);
      paint += qvExactOperator({box.left, box.top, box.Width(), box.Height()}, "re f");
    }
    paint += "Q\n";
    // Added at the end, so that it covers what remains. The redacted content closes all that it
    // opens, which is why the page's first matrix applies here again.
    content_.insert(content_.end(), paint.begin(), paint.end());
  }

  void TakeContent() {
    page_.ReplaceContent(std::move(content_), std::move(resources_));
    // A small picture of the page, and the page once more as its maker's program keeps it.
    pdf_->Remove("Thumb");
    pdf_->Remove("PieceInfo");
  }

  // Of the annotations that stay.
  void CleanAppearances() {
    using enum PDFAppearance;
    // An area without rectangles: nothing lies under it, so these runs drop only what can't be
    // read.
    const qvRedactionArea nowhere({}, {});
    qvContentRedactor::Job job{nowhere, std::make_shared<qvContentContext>(*pdf_)};
    job.leaves_out_unread = true;
    qvContentRedactor redactor(job, pdf_->GetResourceMap(), {}, nullptr);
    for (std::size_t i = 0; i < pdf_->GetAnnotCount(); ++i) {
      const qvPDFAnnot* const annotation = pdf_->GetAnnot(i);
      if (!annotation) continue;
      for (const PDFAppearance kind : {Normal, Rollover, Down}) {
        for (const qvPDFAnnot::Appearance& appearance : annotation->GetAppearances(kind)) {
          auto* const form = dynamic_cast<qvPDFImage*>(appearance.form.get());
          // An appearance that isn't a form is passed over, and so is one of which nothing would
          // remain.
          const auto clean = form ? redactor.RedactForm(*form, {}) : nullptr;
          // Copied into the existing form, so that the annotation's reference to it stays as it
          // is.
          if (clean) form->CopyFrom(*clean);
        }
      }
    }
  }

  // Clears the other places that may still hold what the page has lost: the structure tree, the
  // resources, forms that are no longer shown, and the undo steps, which could otherwise bring it
  // back.
  void ForgetLosses() {
    qvPDFDocument& file = document_.Pdf();
    if (qvPDFStructTreeRoot* const structure = file.GetCatalog().StructTreeRoot.Get())
      qvRedactStructure(*structure, *pdf_, losses_);
    qvForgetResources(file, losses_.resources);
    qvEmptyUnshownForms(file, losses_.appearances);
    if (qvUndoManager* const undo = document_.GetContainer()->GetUndoManager()) undo->Clear();
  }

  qvReportPage& page_;
  qvRef<qvPDFPage> pdf_;
  qvReportDoc& document_;
  const qvRedactionArea& area_;
  bool leaves_out_unread_;
  Bytes content_;
  qvResourceMap resources_;
  qvRedactionLosses losses_;
  bool has_removed_ = false;
};

// Sides given in the wrong order are swapped: left 300 and right 100 become 100 and 300. Empty
// rectangles are kept, so that the callers can refuse them.
std::vector<qvRectF> AreasOf(std::span<const qvRect> rects) {
  std::vector<qvRectF> areas;
  for (const qvRect& rect : rects) {
    const qvRectF area{static_cast<float>(rect.left), static_cast<float>(rect.top),
                       static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
    areas.push_back(area.Normalized());
  }
  return areas;
}

// Redacts the current page and the template page under it. The area may be a temporary of the
// caller, as it lives until this call returns.
HRESULT RedactCurrentPage(qvReportDoc& document, const qvRedactionArea& area, Unread unread,
                          COLORREF color) {
  // Hosts and scripts hear of these, so they come before anything is half done.
  const qvRef<qvReportDoc> alive(&document);
  // Both references are taken before the events below, whose handlers might let go of the document
  // or the page. The page is checked only afterwards, for the same reason.
  const qvRef<qvReportPage> page(document.GetCurrentPage());
  document.DisactivateAllObjects();
  document.SelectAllObjects(false);
  if (!page || !page->Pdf() || page->GetPage() == qvPDFObject::no_page) return E_FAIL;

  const qvPageWork work(static_cast<std::size_t>(page->GetPage()));
  const qvReportDoc::PageReading reading(document, page->GetPage());
  // The template's words are shown, printed and exported with the page.
  const qvRef<qvReportPage> below(
      document.GetTemplatePage(static_cast<std::size_t>(page->GetPage())));
  // Made before both Prepare calls and asked after them. What it reports decides the answer ahead
  // of the plain E_FAIL.
  const qvUnreadParts unread_parts(document);
  std::optional<qvPageRedaction> in_template;
  if (below) in_template.emplace(*below, area, unread);
  qvPageRedaction redaction(*page, area, unread);
  // Both pages are prepared before either is finished, so that a template that fails doesn't leave
  // the page redacted alone.
  const bool is_ready = redaction.Prepare() && (!in_template || in_template->Prepare());
  if (unread_parts) return unread_parts.Refuse();
  if (!is_ready) return E_FAIL;
  // Content that is only long isn't damaged, and nearly all of it would be left out.
  if (qvPageWork::IsOver()) return E_FAIL;
  redaction.Finish(color);
  // The page is painted even if nothing lay there, the template only if it lost something. Its
  // other steps run in both cases, as its annotations may be concerned too.
  if (in_template) in_template->Finish(in_template->HasRemoved() ? color : qvNoColor);
  document.ObjectChanged(*page);
  document.InvalidateArea(qvPaperAreaOf(*page->Pdf()), page->GetPage());
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshSelectedObjectsDeleted);
  return S_OK;
}

}  // namespace

HRESULT qvReportDoc::RedactObjectsInRect(std::span<const qvRect> rects,
                                         Varkel::Folvane::IqvRedactOptions options,
                                         COLORREF color) {
  if (!qvMayModify(*this)) return E_ACCESSDENIED;
  std::vector<qvRectF> areas = AreasOf(rects);
  // One empty rectangle refuses the whole call: of three with one of no width, none is redacted.
  if (areas.empty() || std::ranges::any_of(areas, &qvRectF::IsEmpty)) return E_INVALIDARG;
  return RedactCurrentPage(*this, {std::move(areas), options}, Unread::MakesItFail, color);
}

HRESULT qvRedactHiddenText(qvReportDoc& document, std::span<const qvRect> rects) {
  if (!qvMayModify(document)) return E_ACCESSDENIED;
  std::vector<qvRectF> areas = AreasOf(rects);
  if (areas.empty() || std::ranges::any_of(areas, &qvRectF::IsEmpty)) return E_INVALIDARG;
  // With qvNoColor the paint step returns at once, and the content gets no rectangles.
  return RedactCurrentPage(document, qvRedactionArea::OfHiddenText(std::move(areas)),
                           Unread::MakesItFail, qvNoColor);
}

HRESULT qvRedactDamagedPage(qvReportDoc& document, std::span<const qvRect> rects,
                            Varkel::Folvane::IqvRedactOptions options, COLORREF color) {
  if (!qvMayModify(document)) return E_ACCESSDENIED;
  std::vector<qvRectF> areas = AreasOf(rects);
  // An empty list isn't refused here, unlike above: any_of finds nothing in it, and the page is
  // only rid of what can't be read.
  if (std::ranges::any_of(areas, &qvRectF::IsEmpty)) return E_INVALIDARG;
  return RedactCurrentPage(document, {std::move(areas), options}, Unread::IsLeftOut, color);
}
