/*
 * Takes one page from the runs and shapes drawn on it to its written body. Text and shapes are
 * admitted first, then AnalyzePage() turns them into paragraphs, groups and tables,
 * PlaceElements() lets them flow or fixes them at their places, and WritePage() settles the
 * margins and writes. The steps depend on this order, since each reads the lists and flags left by
 * the one before, above all all_absolute, sections and page_section.contentBox. Pages are tied
 * together by the package, whose open_sheet tells whether the next page can go on with the same
 * sheet.
 */
#include "export/docx/layout/page_layout.h"

#include "export/docx/groups/dense_drawings.h"
#include "export/docx/groups/ruled_table.h"
#include "export/docx/layout/page_output.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/links.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/text_reader.h"
#include "platform/page_work.h"

namespace {

// HasTimeFor() and LeaveOutWhatIsLate() must share this number: a list cut to it can still be gone
// through to its end after the time is over.
constexpr std::size_t kAlwaysDone = 2000;

}  // namespace

zwDocxPageLayout::zwDocxPageLayout(DocxPackage& package, int page_index, int width, int height,
                                   bool landscape)
    : package(package),
      options(package.Options()),
      page_index(page_index),
      page_section(*this),
      text_reader_(std::make_unique<zwDocxTextReader>(*this)) {
  // The size comes first, as the default box, the footer and the lists below are set from it.
  page_section.SetPageSize(width, height, landscape);
  page_section.contentBox = GetDefaultBodyBox();
  // The extent of the footer is measured from the top of the page, so the full height means that
  // nothing is kept free at the foot.
  footer.extent = PageHeight();
  runs.SetPageSize(PageWidth(), PageHeight());
  shapes.SetPageSize(PageWidth(), PageHeight());
  paragraphs.SetPageSize(PageWidth(), PageHeight());
  groups.SetPageSize(PageWidth(), PageHeight());
  elements.SetPageSize(PageWidth(), PageHeight());
}

// Destroying text_reader_ needs the complete zwDocxTextReader, which is known here.
zwDocxPageLayout::~zwDocxPageLayout() = default;

qvRectF zwDocxPageLayout::GetDrawnArea() const {
  return {0, 0, static_cast<float>(PageWidth() / unit), static_cast<float>(PageHeight() / unit)};
}

DocxBox zwDocxPageLayout::GetDefaultBodyBox() const {
  // Margins take at most a quarter on each side, so that even on tiny pages half of the width and
  // height is left.
  const int across = std::min(default_margin, PageWidth() / 4);
  const int down = std::min(default_margin, PageHeight() / 4);
  return {across, down, PageWidth() - across, PageHeight() - down};
}

// ---- What is on it ---------------------------------------------------------------------

bool zwDocxPageLayout::Admit(zwDocxElementWriter& element) {
  element.layout = this;
  // Rejected elements use up a number, too. The order has gaps then but still rises as things are
  // drawn.
  element.drawOrder = ++draw_count_;
  return element.bounds.Meets({0, 0, PageWidth(), PageHeight()});
}

zwDocxShapeWriter* zwDocxPageLayout::AddShape(std::unique_ptr<zwDocxShapeWriter> shape) {
  // Admit() must run first because it sets the layout and the draw order. The larger side decides
  // about the size, so a rule of 5000 by 5 is kept. A shape that is turned down is destroyed on
  // return, and the caller gets null.
  if (!Admit(*shape) || std::max(shape->Width(), shape->Height()) < 10 ||
      text_reader_->TakeUnderscore(*shape))
    return nullptr;
  shapes.Add(&Keep(std::move(shape)));
  return shapes.back();
}

// Office programs set a line with gaps, and then what its font lacks into them.
void zwDocxPageLayout::MakeRoomFor(const zwDocxTextWriter& sign) {
  if (sign.rotation != 0) return;
  const auto has_blank_there = [&](const zwDocxTextWriter& run) {
    return run.rotation == 0 && !run.detached && run.IsSameBaseline(sign) &&
           run.FindBlankAround(sign.bounds) != 0;
  };
  // The split leaves a run on either side of the sign instead of one that runs through beneath it.
  if (zwDocxTextWriter* const line = runs.FindFirst(sign.bounds, has_blank_there))
    SplitRun(*line, line->FindBlankAround(sign.bounds));
}

zwDocxTextWriter* zwDocxPageLayout::AddRun(std::unique_ptr<zwDocxTextWriter> run) {
  if (!Admit(*run)) return nullptr;
  // The new run isn't in the list yet, so the search can't find it as its own line.
  MakeRoomFor(*run);
  package.has_words = true;
  runs.Add(&Keep(std::move(run)));
  return runs.back();
}

void zwDocxPageLayout::CoverText(const DocxBox& box) {
  // The reader has to finish before runs is searched for what the box covers.
  text_reader_->Finish();
  const auto is_covered = [&](const zwDocxTextWriter& run) {
    const DocxBox& own = run.bounds;
    // Only the middle line of the run counts, less 20 at each end. A run from 1000 to 3000 is
    // covered if the box holds 1020 to 2980 at half its height, even where the letters stick out
    // above.
    return !run.detached &&
           box.Contains({own.left + 20, own.CenterY(), own.right - 20, own.CenterY()});
  };
  for (zwDocxTextWriter* run : runs.Collect(box, is_covered)) {
    // The run is marked in either case, but it is detached, and later removed by AnalyzePage(),
    // only if the options don't keep such text.
    has_invisible_text = run->is_unseen = true;
    run->detached = !options.KeepsInvisibleText();
  }
}

bool zwDocxPageLayout::HasPictureWord(const DocxBox& box) const {
  return std::ranges::any_of(picture_words,
                             [&](const DocxBox& word) { return word.Overlaps(box); });
}

zwDocxTextWrapWriter& zwDocxPageLayout::MakeWrapWriter(DocxWrapType type) {
  wrap_writers_.emplace_back().type = type;
  return wrap_writers_.back();
}

// In the run's paragraph it stands directly before (0) or after (1) the run.
zwDocxTextWriter* zwDocxPageLayout::AddPiece(std::unique_ptr<zwDocxTextWriter> piece,
                                             const zwDocxTextWriter& run, int side) {
  zwDocxTextWriter* const added = &Keep(std::move(piece));
  runs.Add(added);
  if (!run.paragraph) return added;
  const auto insert_into = [&](std::vector<zwDocxTextWriter*>& list) {
    const auto place = std::ranges::find(list, &run);
    // A list without the run stays as it is. So all lines can be tried, and only one that holds
    // the run gets the piece.
    if (place != list.end()) list.insert(place + side, added);
  };
  insert_into(run.paragraph->runs);
  for (zwDocxTextLine& line : run.paragraph->lines)
    insert_into(line.runs);
  return added;
}

// The given run keeps the text from index on, and the part before it becomes a new run. Null means
// that nothing was split off.
zwDocxTextWriter* zwDocxPageLayout::SplitRun(zwDocxTextWriter& run, std::size_t index) {
  std::unique_ptr<zwDocxTextWriter> front = run.SplitOffFront(index);
  return front ? AddPiece(std::move(front), run, 0) : nullptr;
}

bool zwDocxPageLayout::CutRun(zwDocxTextWriter& run, int left, int right) {
  // Turned text isn't cut: it belongs to the range as a whole if its centre does.
  if (run.rotation != 0) return left <= run.bounds.CenterX() && right >= run.bounds.CenterX();
  // Leading blanks are left outside. If nothing but blanks follows, the search gives npos, which
  // is beyond any end, and the answer is no.
  const std::size_t first = run.text.find_first_not_of(u' ', run.CountCharactersBefore(left));
  const std::size_t end = run.CountCharactersBefore(right);
  if (first >= end) return false;
  // The end is cut off first, because cutting the front would shift its index. In "one two three"
  // with first 4 and end 7, the piece gets "one two" and the run " three"; after the swap the run
  // has "one two", and the last split leaves it "two".
  if (std::unique_ptr<zwDocxTextWriter> piece = run.SplitOffFront(end)) {
    // The caller's run is to stay the middle part.
    std::swap(*piece, run);
    // The swap moves the contents but not the addresses, so the partner has to be told where its
    // counterpart is now.
    if (run.dropCapPartner) run.dropCapPartner->dropCapPartner = &run;
    AddPiece(std::move(piece), run, 1);
  }
  SplitRun(run, first);
  return true;
}

std::span<const int> zwDocxPageLayout::SeparatorsAt(int y) const {
  // The first band that holds y counts, with both its ends. The span points into that band and is
  // valid only as long as column_bands stays unchanged.
  const auto band = std::ranges::find_if(
      column_bands, [&](const ColumnBand& any) { return any.top <= y && y <= any.bottom; });
  return band == column_bands.end() ? std::span<const int>() : band->separators;
}

bool zwDocxPageLayout::CrossesSeparatorRange(int left, int right, int y) const {
  // Touching isn't crossing: a range from 1000 to 5000 doesn't cross a gutter at 5000.
  return std::ranges::any_of(SeparatorsAt(y), [&](int x) { return left < x && x < right; });
}

bool zwDocxPageLayout::HasTextOrShapeOverlapping(const DocxBox& box) const {
  const auto overlaps = [&](const zwDocxElementWriter& element) {
    return element.bounds.Overlaps(box) && !element.IsFullPage();
  };
  return runs.Any(box, overlaps) || shapes.Any(box, overlaps);
}

bool zwDocxPageLayout::HasBandForItself(const zwDocxShapesGroupWriter& group) const {
  constexpr int least_height = 600, tolerance = 41;
  if (!group.IsFlowTag() || group.table || group.Height() < least_height ||
      (group.wrap && group.wrap->type != DocxWrapType::Behind))
    return false;
  return !elements.Any(DocxBox::Band(group.bounds.top, group.bounds.bottom),
                       [&](const auto& other) {
                         return &other != &group && !IsSetAside(other) &&
                                group.bounds.OverlapsVerticallyBy(other.bounds, tolerance);
                       });
}

int zwDocxPageLayout::GetMeanLinePitch() const {
  return line_pitch_count_ > 0 ? static_cast<int>(line_pitch_sum_ / line_pitch_count_) : 240;
}

bool zwDocxPageLayout::HasLinePitchNear(int pitch) const {
  // The first pitch from the lower end on is enough to look at, since the map is sorted. For 240
  // it must lie between 220 and 260.
  const auto near = line_pitches_.lower_bound(pitch - 20);
  return near != line_pitches_.end() && near->first <= pitch + 20;
}

void zwDocxPageLayout::CountLinePitch(int pitch, int change) {
  // A negative change takes back what was counted. Pitches with a count of zero must go, as
  // HasLinePitchNear() looks only at whether an entry exists.
  if ((line_pitches_[pitch] += change) == 0) line_pitches_.erase(pitch);
  line_pitch_sum_ += std::int64_t{pitch} * change;
  line_pitch_count_ += change;
}

bool zwDocxPageLayout::HasTimeFor(std::size_t index) {
  constexpr std::size_t between_looks = 64;
  // From 2000 on, the clock is asked only at multiples of 64, first at 2048. Callers have to stop
  // at the first no, because the next index gets a yes again.
  return index < kAlwaysDone || index % between_looks != 0 || !qvPageWork::IsOver();
}

// Between two passes.
void zwDocxPageLayout::LeaveOutWhatIsLate() {
  if (!qvPageWork::IsOver()) return;
  runs.KeepFirst(kAlwaysDone);
  shapes.KeepFirst(kAlwaysDone);
  paragraphs.KeepFirst(kAlwaysDone);
  groups.KeepFirst(kAlwaysDone);
  // The list points to paragraphs and groups, so it is built anew from what is left of them
  // instead of being cut itself.
  if (elements.size() > kAlwaysDone) BuildElementList();
}

// ---- The analysis ----------------------------------------------------------------------

void zwDocxPageLayout::AnalyzePage() {
  text_reader_->Finish();
  runs.RemoveDetached();
  LeaveOutWhatIsLate();
  CleanUpRunsAndShapes();
  TakeGrounds();
  TakeMarginLabels();
  // Grounds and margin labels must be gone by now, or they would widen the bounds from which the
  // gutters are derived.
  ComputeContentBounds();
  DetectGutters();
  DetectRuling();
  all_absolute = !options.UseOnlyRelativePositioning &&
                 (options.UseOnlyAbsolutePositioning || DoShapesDominate());
  zwDocxLists::MarkItemsWithPictures(*this);
  BuildParagraphs();
  if (paragraphs.empty()) all_absolute = true;
  zwDocxShapesGroupWriter::GroupShapes(*this);
  if (options.GenerateHyperlinks) package.Links().DetectWebAddressRuns(*this);
  if (zwDocxFindTables(*this) && !options.UseOnlyRelativePositioning)
    all_absolute = DoShapesDominate();
  BuildElementList();
  package.Zones().DetectZones(*this);
  const bool is_told_absolute =
      options.UseOnlyAbsolutePositioning && !options.UseOnlyRelativePositioning;
  // If both options are set, relative positioning wins. Paragraphs that can be promoted make the
  // page flow even if its shapes dominate.
  if (!is_told_absolute && PromoteParagraphsToFlow()) all_absolute = false;
}

void zwDocxPageLayout::ComputeContentBounds() {
  const auto take = [&](const zwDocxElementWriter* element) {
    // What reaches into the outer margins, such as a running head, doesn't count for the bounds.
    if (element->bounds.top >= default_margin &&
        element->bounds.bottom <= PageHeight() - default_margin)
      page_section.ExtendBounds(*element, zwDocxElementWriter::Extend::WithinPage);
  };
  std::ranges::for_each(runs, take);
  std::ranges::for_each(shapes, take);
  page_section.contentBox = page_section.bounds;
}

void zwDocxPageLayout::BuildElementList() {
  paragraphs.Refresh();
  std::vector<zwDocxElementWriter*>& all = elements.Edit();
  all.assign(paragraphs.begin(), paragraphs.end());
  all.insert(all.end(), groups.begin(), groups.end());
  elements.Sort(zwDocxRowOrder());
}

// ---- The writing pass ------------------------------------------------------------------

void zwDocxPageLayout::PlaceElements() {
  LeaveOutWhatIsLate();
  DetectFooterBand();
  DecideAbsoluteParagraphs();
  if (!all_absolute) figures_ = zwDocxTakeFigures(*this);
  if (!options.UseOnlyRelativePositioning && MakeAllElementsAbsoluteIfNecessary())
    all_absolute = true;
  // An absolute page gets no sections here. Later steps take an empty list as a sign that nothing
  // flows: ComputeBodyBox() keeps the default margins and ChooseSheet() starts a new sheet.
  if (all_absolute) {
    MakeElementsAbsolute("all of the page stays at its place");
  } else {
    BuildColumnsAndSections();
  }
  ResolveOverlaps();
  FinalizePlacements();
  zwDocxRenderDenseDrawings(*this);
}

void zwDocxPageLayout::WritePage(zwDocxWriter& out, const zwDocxPageLayout* before) {
  package.Contents().PlaceField(*this, before != nullptr);
  if (options.GenerateHyperlinks) package.Links().ResolveTargetsOnPage(*this);

  // The next three steps all work on contentBox: it is measured, fitted to the open sheet and then
  // joined with that of the page before. The output comes after them because it needs the final
  // margins.
  ComputeBodyBox();
  ChooseSheet();
  if (before) JoinSectionOf(*before);
  zwDocxPageOutput output(*this, out);
  if (before) output.BreakPage();
  starts_sheet_ = output.WriteBody(starts_sheet_);
}

// What stands at a place would lie over the text of a page that goes on above it, and so would a
// running head that has stayed in the body.
bool zwDocxPageLayout::HasPlaceOfItsOwn() const {
  return sections.empty() || std::ranges::any_of(elements, [](const zwDocxElementWriter* element) {
           const zwDocxParagraph* const paragraph = element->AsParagraph();
           return element->IsPlaced() || (paragraph && paragraph->GetLineCount() == 1 &&
                                          paragraph->bounds.bottom < default_margin / 2);
         });
}

// Whether the text of the next page would run into something below that of this one.
bool zwDocxPageLayout::EndsSheet() const {
  int end_of_text = 0;
  for (const zwDocxElementWriter* const element : elements) {
    if (element->IsFlowTag()) end_of_text = std::max(end_of_text, element->bounds.bottom);
  }
  return sections.empty() || std::ranges::any_of(elements, [&](const zwDocxElementWriter* element) {
           return element->IsPlaced() && element->bounds.bottom > end_of_text;
         });
}

void zwDocxPageLayout::ChooseSheet() {
  constexpr int tolerance = 100;
  std::optional<DocxSheet>& sheet = package.open_sheet;
  DocxBox& box = page_section.contentBox;
  // Words beside their column would be hidden.
  const auto has_room = [&] {
    return !is_multi_column ||
           (box.left >= sheet->text.left - tolerance && box.right <= sheet->text.right + tolerance);
  };
  // The test for a missing sheet must precede those that read it, has_room() included.
  starts_sheet_ = options.UsePageBreaks || !sheet || sheet->width != PageWidth() ||
                  sheet->height != PageHeight() || HasPlaceOfItsOwn() || !has_room();
  if (starts_sheet_) {
    sheet = {PageWidth(), PageHeight(), box};
  } else {
    // Some readers know only the margins with which a sheet begins.
    box.left = sheet->text.left;
    // Top and bottom remain those of this page.
    box.right = sheet->text.right;
  }
  // This comes last, as the page itself may still stand on the open sheet. Only the next one has
  // to begin another.
  if (EndsSheet()) sheet.reset();
}

// Its text was written between the margins of that page.
void zwDocxPageLayout::JoinSectionOf(const zwDocxPageLayout& before) {
  const DocxBox& box = before.page_section.contentBox;
  DocxBox& own = page_section.contentBox;
  // The sides are taken over, and the height covers both pages: 1400 to 14000 and 1200 to 13500
  // give 1200 to 14000.
  own = {box.left, std::min(box.top, own.top), box.right, std::max(box.bottom, own.bottom)};
  starts_sheet_ = before.starts_sheet_;
  count.start = before.count.start;
}

void zwDocxPageLayout::WriteAbsoluteElements(zwDocxWriter& out, DocxGroupTag tag) {
  zwDocxPageOutput(*this, out).WriteAbsoluteElements(tag);
}

void zwDocxPageLayout::WriteSectionBreak(zwDocxWriter& out, bool is_last) {
  // It relies on starts_sheet_ as WritePage() left it, so the page must have been written before.
  zwDocxPageOutput(*this, out).WriteLastSection(starts_sheet_, is_last);
}
