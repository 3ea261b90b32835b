/*
 * Runs a PostScript job in the interpreter, gathers what it draws as page contents, and then makes
 * PDF pages or one form of them. The interpreter calls back during Run: records go to a content
 * writer that lives as long as the page is open, and the end of a page moves its content into
 * pages_. Size and rotation are settled only after the run, since late comments and the text of
 * other pages have a say. An error fills failure_, and the two entry points decide from that and
 * from pages_ what to hand out.
 */
#include "import/postscript/converter.h"

#include <algorithm>
#include <cmath>

#include "psinterpreter/execution/interpreter.h"
#include "report/document/engine_state.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// In the document's list of errors.
enum JobProblem : std::int32_t { FontReplaced = 30, JobFailed = -30, PictureDamaged = -31 };

// With a width and height of at least 0.1, the four terms bound every edge. A box that runs from
// 2000000 to 2000100 passes the term for its left edge but fails by its right one.
bool CanBePage(const std::optional<qvRectF>& box) {
  constexpr float largest = 1e6;
  return box && box->Width() >= 0.1f && box->Height() >= 0.1f &&
         std::max({-box->left, -box->top, box->right, box->bottom}) < largest;
}

// Pages count from zero here: pages_.size() stands for the page still being drawn, and Convert
// takes one off the interpreter's number.
void ReportJobProblem(qvReportDoc& document, std::size_t page, std::string_view subject,
                      JobProblem code, std::string_view text) {
  const qvReportDoc::PageReading reading(document.topDocument(), static_cast<std::int32_t>(page));
  document.AddError(0, qvString::FromWide(u"PostScript"), qvString::FromBytes(subject), code,
                    qvString::FromBytes(text), 0);
}

}  // namespace

qvPSToFolvane::qvPSToFolvane(qvReportDoc& document, ByteView file)
    : document_(document), input_(file) {
  instance_.client = this;
  instance_.settings.dots_per_point = 10;
  instance_.settings.use_system_fonts = qvEngineState().use_system_fonts;
}

qvPSToFolvane::~qvPSToFolvane() {
  psiDestroy(instance_);
}

// ---- While the job runs ----

void qvPSToFolvane::Run(psMode mode) {
  instance_.mode = mode;
  if (psiCreate(instance_) != 0) {
    failure_ = "the PostScript interpreter can't be started within its limits";
    return;
  }
  // The resources draw on the interpreter's memory, so they can't be made before psiCreate has
  // succeeded. When it fails, resources_ stays empty.
  resources_.emplace(instance_.interpreter->Memory());
  if (psiAddInput(instance_, input_.program) != 0 || psiRun(instance_) != 0) {
    const psFailure failure = instance_.failure.value_or(psFailure{"VMerror", "the job", ""});
    failure_ =
        "PostScript error on page " + std::to_string(failure.page) + ": " + failure.Describe();
  }
  // An error of the program itself goes before the missing end of the file.
  if (failure_.empty() && input_.is_cut)
    failure_ = "the file ends before the program that the header of the EPS names";
  // The run may have met further comments since the last page ended. Orientation and text go into
  // device_ for a last page that was drawn on but never ended; EndPage picks them up there.
  comments_ = instance_.interpreter->document_info;
  device_.orientation = comments_.Orientation();
  device_.text = instance_.interpreter->Output().Text();
  if (writer_ && instance_.interpreter->Output().is_drawn_on) EndPage();
  // Comes after the last EndPage, so that no content can still ask for a code. Only the first
  // unreadable font gets into failure_.
  for (const std::string& font : resources_->fonts.Finish()) {
    if (failure_.empty()) failure_ = "PostScript error: invalidfont: " + font + " can't be read.";
  }
  resources_->letters.Finish();
  // Versions compare as strings, which works for this form: "1.4" is raised to "1.5", while "1.7"
  // stays.
  if (resources_->HasDeepImages())
    document_.topDocument().Pdf().SetVersion(
        std::max<std::string>(document_.topDocument().Pdf().GetVersion(), "1.5"));
}

void qvPSToFolvane::OnOutputRecord(const psOutputRecord& record) {
  StartPage();
  writer_->Write(record);
}

void qvPSToFolvane::StartPage() {
  constexpr std::uint64_t bytes_of_a_page = 4096;
  if (writer_) return;
  // AddWhatStays will copy the last content into this page, so the copy is charged too: with 10000
  // bytes there, the page costs 14096. The flag implies that pages_ has an element, as OnPage sets
  // it after EndPage.
  resources_->charge.Add(bytes_of_a_page + (has_earlier_marks_ ? pages_.back().content.size() : 0));
  writer_.emplace(*resources_);
}

void qvPSToFolvane::OnPage(const psPageRecord& page, const psDSCInfo& comments) {
  device_ = page;
  if (!page.is_end) return;
  comments_ = comments;
  // Blank ones count too: a booklet has them where a leaf needs another side.
  StartPage();
  EndPage();
  // Set last, because EndPage still needs the old value for the page that it closes.
  has_earlier_marks_ = page.stays;
}

void qvPSToFolvane::OnErasePage() {
  writer_.reset();
  has_earlier_marks_ = false;
}

// Needs an open writer_, which is why OnPage calls StartPage first even for a blank page.
void qvPSToFolvane::EndPage() {
  Page page;
  page.device = device_;
  page.box = comments_.bounding_box;
  page.content = writer_->Finish(page.names);
  writer_.reset();
  // Has to precede the push_back below: until then the last element is the previous page.
  if (has_earlier_marks_) AddWhatStays(page);
  text_.Add(device_.text);
  if (device_.size_was_set) {
    chosen_sizes_.right = std::max<float>(chosen_sizes_.right, std::ceil(device_.width));
    chosen_sizes_.bottom = std::max<float>(chosen_sizes_.bottom, std::ceil(device_.height));
  }
  pages_.push_back(std::move(page));
}

// The last content already holds what it took over itself, so one step back is enough. A third
// page reads q, q, first, Q, second, Q, third; the brackets keep the graphics state of older marks
// from reaching newer ones. Old content names its resources, so their entries come along.
void qvPSToFolvane::AddWhatStays(Page& page) const {
  const Page& last = pages_.back();
  Bytes content = {'q', '\n'};
  content.insert(content.end(), last.content.begin(), last.content.end());
  content.insert(content.end(), {'Q', '\n'});
  content.insert(content.end(), page.content.begin(), page.content.end());
  page.content = std::move(content);
  for (const auto& [key, link] : last.names.GetLinks())
    page.names.SetAt(key.name, qvRef<qvPDFResource>(link.Get()));
}

void qvPSToFolvane::OnFontReplaced(std::string_view name, std::string_view replacement) {
  ReportJobProblem(document_, pages_.size(), name, FontReplaced,
                   "The font " + std::string(name) + " is not installed; " +
                       std::string(replacement) + " takes its place");
}

void qvPSToFolvane::OnPictureDamaged() {
  ReportJobProblem(document_, pages_.size(), {}, PictureDamaged,
                   "The picture is damaged; some of it is missing");
}

// ---- Afterwards, since a job may tell its size at its end ----

std::optional<qvRectF> qvPSToFolvane::FindBoundingBox() const {
  const bool was_cut_short = instance_.mode == psMode::Picture && comments_.has_box_at_end;
  const std::optional<qvRectF> box = was_cut_short ? input_.FindLastBox() : comments_.document_box;
  const std::optional<qvRectF>& exact = comments_.high_resolution_box;
  // Whatever is returned has passed CanBePage, so callers need only ask whether there is a box.
  if (!CanBePage(exact)) return CanBePage(box) ? box : std::nullopt;
  // One that is far from the other belongs to an embedded file.
  const bool agrees =
      !CanBePage(box) ||
      std::max({std::fabs(exact->left - box->left), std::fabs(exact->top - box->top),
                std::fabs(exact->right - box->right), std::fabs(exact->bottom - box->bottom)}) <= 2;
  // With a box of 0 0 100 200, an exact one of 0.3 0.2 99.6 199.7 is within 2 at each edge and
  // wins. One of 0 0 50 50 is off by 150, and the plain box stays.
  return agrees ? exact : box;
}

// Only the box of a picture can put the origin elsewhere than at 0, 0. In the other cases the area
// starts there and can merely grow to the right and upwards.
qvRectF qvPSToFolvane::AreaOf(const Page& page) const {
  const std::optional<qvRectF> box = FindBoundingBox();
  if (box && instance_.mode == psMode::Picture) return *box;
  qvRectF area{0, 0, static_cast<float>(page.device.width), static_cast<float>(page.device.height)};
  if (!CanBePage(area)) area = {0, 0, 612, 792};
  if (page.device.size_was_set) return area;
  // A job whose pages differ has a box that holds them all: it says nothing about a single one.
  const qvRectF all = area.United(chosen_sizes_);
  for (const auto& held : {box, page.box}) {
    // Skips the document's box if it lies within the sizes already known. With a page of 595 by
    // 842 and a chosen size of 842 by 1191, a box of 0 0 842 1191 leaves the page alone, but one
    // of 0 0 900 1300 enlarges it.
    if (!CanBePage(held) || (held == box && held->United(all) == all)) continue;
    area.right = std::max(area.right, held->right);
    area.bottom = std::max(area.bottom, held->bottom);
  }
  return area;
}

psOrientation qvPSToFolvane::OrientationOf(const Page& page) const {
  using enum psOrientation;
  // By now the whole job has run, so comments_ has the late answer for a document; for a picture
  // it is looked up in the file's text.
  if (page.device.orientation != SaidAtEnd) return page.device.orientation;
  if (instance_.mode == psMode::Document) return comments_.orientation;
  return input_.IsLandscapeAtEnd() ? Landscape : Upright;
}

// Some drivers let the lines of a landscape page run up the sheet, others down, and the comment
// doesn't tell. A page without text stands as the others do, unless it is wide already. Without a
// comment the lines alone decide: a wide table may be the only page that lies on its side.
int qvPSToFolvane::RotationOf(const Page& page) const {
  using enum psOrientation;
  const psOrientation said = OrientationOf(page);
  const bool is_landscape =
      said == Landscape || (said != Upright && instance_.mode == psMode::Document &&
                            (text_.RunSideways() || page.device.text.RunSideways()));
  if (said == Turned) return 90;
  if (!is_landscape) return 0;
  const bool is_tall = page.device.height > page.device.width;
  // The page's own text decides first, then that of all pages, and 90 if neither tells. A wide
  // page without an answer of its own stays as it is.
  if (const auto by_text = page.device.text.Rotation(is_tall)) return *by_text;
  return is_tall ? text_.Rotation(is_tall).value_or(90) : 0;
}

void qvPSToFolvane::AddPage(Page& made) {
  const qvRectF area = AreaOf(made);
  const qvMatrix to_origin = qvMatrix::Translation(-area.left, -area.top);
  // A blank page made after a failed start comes here without resources_; the test for content
  // keeps them from being used then.
  if (!to_origin.IsIdentity() && !made.content.empty()) {
    const std::string before = "q " + qvExactConcatenation(to_origin);
    made.content.insert(made.content.begin(), before.begin(), before.end());
    made.content.insert(made.content.end(), {'Q', '\n'});
    // The matrix of a pattern refers to the page's initial space, not to the one in force when it
    // is used, so the translation above doesn't reach patterns.
    resources_->MovePatternsOfPages(to_origin);
  }
  qvPDFDocument& pdf = document_.Pdf();
  const qvRef<qvPDFPage> page = pdf.CreatePage();
  qvPageFormat& format = page->GetPageFormat() = qvPageFormat();
  format.SetMediaBox(0, 0, area.Width(), area.Height());
  format.Rotation = RotationOf(made);
  // The format counts in twips.
  const qvVariant zero = qvVariant::Integer(0);
  // A twip is a twentieth of a point, so the format can't hold a width such as 100.33. The entry
  // set here keeps it.
  page->Set("MediaBox", qvVariant::Array({zero, zero, qvVariant::Real(area.Width()),
                                          qvVariant::Real(area.Height())}));
  page->GetResourceMap() = std::move(made.names);
  page->SetContent(std::move(made.content));
  pdf.InsertPage(pdf.GetPageCount(), page);
}

qvImportResult qvPSToFolvane::Convert() {
  Run(input_.is_eps ? psMode::Picture : psMode::Document);
  if (!failure_.empty() && pages_.empty() && !input_.says_so) return {};
  if (!failure_.empty())
    ReportJobProblem(document_,
                     instance_.failure ? static_cast<std::size_t>(instance_.failure->page - 1) : 0,
                     {}, JobFailed, failure_);
  // Noted before the blank page is added, since the result below depends on whether the job itself
  // made a page.
  const bool has_pages = !pages_.empty();
  if (!has_pages) pages_.emplace_back().device = device_;
  document_.Pdf().SetPageCount(0);
  for (Page& page : pages_)
    AddPage(page);
  if (!metadata_.empty())
    document_.SetAttribute(qvSettingKey(u"MetadataStream"), qvString::FromUTF8(metadata_));
  if (failure_.empty()) return {PDFOpenResult::Opened};
  return {has_pages ? PDFOpenResult::Incomplete : PDFOpenResult::Damaged, failure_};
}

qvRef<qvPDFImage> qvPSToFolvane::ConvertToForm() {
  Run(psMode::Picture);
  if (!failure_.empty()) {
    if (input_.says_so)
      ReportJobProblem(document_, document_.topDocument().Pdf().GetCurrentPageIndex(), {},
                       JobFailed, failure_);
    // Pages finished before the error are dropped here, whereas Convert keeps them.
    return nullptr;
  }
  if (pages_.empty()) pages_.emplace_back().device = device_;
  Page& page = pages_.front();
  const qvRectF area = AreaOf(page);
  auto form = qvMakeRef<qvPDFImage>();
  form->Subtype = "Form";
  // Unlike AddPage, this leaves the content where it is and lets the box start at the area's own
  // corner.
  form->BBox = {area.left, area.top, area.right, area.bottom};
  form->GetResources() = std::move(page.names);
  form->GetBody().SetData(std::move(page.content));
  return form;
}
