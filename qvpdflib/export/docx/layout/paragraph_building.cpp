// Gathers the runs of a page into paragraphs, line by line from the top.
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"

namespace {

using enum DocxContinuation::Answer;

class ParagraphBuilder {
 public:
  explicit ParagraphBuilder(zwDocxPageLayout& page) : page_(page) {}

  void AttachRunToParagraph(zwDocxTextWriter& run) {
    MarkShapeUnder(run);
    zwDocxParagraph* const found = FindParagraph(run);
    zwDocxParagraph& paragraph = found ? *found : StartParagraph(run);
    paragraph.AddRun(run);
    page_.package.Lists().ConfirmParagraphLabel(paragraph);
    page_.paragraphs.Refresh(paragraph.indexInPage);
    std::erase(open_, &paragraph);
    if (open_.size() == most_open) open_.erase(open_.begin());
    open_.push_back(&paragraph);
  }

 private:
  // No page has more paragraphs side by side; on a map the search must end somewhere.
  static constexpr std::size_t most_open = 24;

  void MarkShapeUnder(zwDocxTextWriter& run) const {
    zwDocxShapeWriter* const under = page_.shapes.FindFirst(run.bounds, [&](const auto& shape) {
      return shape.bounds.Overlaps(run.bounds) && !shape.IsFullPage();
    });
    if (!under) return;
    under->SetWrapType(DocxWrapType::UnderText);
    run.SetWrapType(DocxWrapType::UnderText);
  }

  zwDocxParagraph* FindParagraph(zwDocxTextWriter& run) const {
    for (auto candidate = open_.rbegin(); candidate != open_.rend(); ++candidate) {
      zwDocxParagraph& paragraph = **candidate;
      paragraph.Measure();
      if (paragraph.TryAttachRun(run)) return &paragraph;
      const DocxContinuation continuation = run.ContinuesParagraph(paragraph);
      continuation.Apply(run, paragraph);
      if (continuation.answer == Joins) return &paragraph;
      if (continuation.answer == StartsParagraph) break;
      if (candidate != open_.rbegin() && paragraph.IsInLineWith(run)) break;
    }
    return nullptr;
  }

  zwDocxParagraph& StartParagraph(const zwDocxTextWriter& run) {
    zwDocxParagraph& paragraph = page_.Make<zwDocxParagraph>();
    paragraph.drawOrder = run.drawOrder;
    paragraph.indexInPage = page_.paragraphs.size();
    if (!page_.paragraphs.empty() && !run.IsInColumns())
      paragraph.baseline_distance = run.baseline - page_.paragraphs.back()->LastRun().baseline;
    page_.paragraphs.Add(&paragraph);
    return paragraph;
  }

  zwDocxPageLayout& page_;
  std::vector<zwDocxParagraph*> open_;  // the one that grew last is the last
};

// The line of a paragraph that has a gap where the sign stands; null without one.
const zwDocxTextLine* FindLineAround(const zwDocxParagraph& paragraph,
                                     const zwDocxTextWriter& sign) {
  const DocxBox& box = sign.bounds;
  const auto is_around = [&](const zwDocxTextLine& line) {
    return line.bounds.left < box.left && line.bounds.right > box.right &&
           line.bounds.VerticalOverlap(box) > std::min(line.Height(), box.Height()) / 3 &&
           std::ranges::none_of(
               line.runs, [&](const auto* run) { return run->bounds.HorizontalOverlap(box) > 20; });
  };
  const zwDocxTextLine* nearest = nullptr;
  for (const zwDocxTextLine& line : paragraph.lines) {
    if (is_around(line) &&
        (!nearest || line.bounds.VerticalOverlap(box) > nearest->bounds.VerticalOverlap(box)))
      nearest = &line;
  }
  return nearest;
}

// A sign that belongs into a line would keep its whole paragraph from flowing.
void JoinStraySigns(zwDocxPageLayout& page) {
  for (zwDocxParagraph* stray : page.paragraphs) {
    if (!stray->IsStraySign()) continue;
    zwDocxTextWriter& sign = stray->FirstRun();
    // One above the other they are a fraction.
    const auto is_stacked = [&](const zwDocxParagraph& other) {
      return &other != stray && !other.detached && other.IsStraySign() &&
             other.bounds.HorizontalOverlap(sign.bounds) > 20;
    };
    if (page.paragraphs.Any(sign.bounds.Inflated(sign.textHeight), is_stacked)) continue;
    zwDocxParagraph* const host =
        page.paragraphs.FindFirst(sign.bounds, [&](const zwDocxParagraph& other) {
          return &other != stray && !other.detached && other.rotation == 0 &&
                 other.characterCount > 8 && FindLineAround(other, sign);
        });
    if (!host) continue;
    sign.baseline = FindLineAround(*host, sign)->baseline;
    host->runs.push_back(&sign);
    host->RebuildLayout();
    stray->detached = true;
  }
  page.paragraphs.RemoveDetached();
}

// The cells of a row, from the left, which stand on one line with nothing else at its height.
// Empty when it is no such row.
std::vector<zwDocxParagraph*> CollectRow(const zwDocxParagraph& cell) {
  const zwDocxPageLayout& page = *cell.layout;
  const DocxBox& box = cell.bounds;
  const auto is_level = [&](const zwDocxParagraph& other) {
    return !other.IsFullHeight() && !other.detached && box.OverlapsVerticallyBy(other.bounds, 60);
  };
  std::vector<zwDocxParagraph*> row =
      page.paragraphs.Collect(DocxBox::Band(box.top, box.bottom), is_level);
  std::ranges::sort(row, {}, [](const auto* other) { return other->bounds.left; });
  DocxBox all;
  for (const zwDocxParagraph* other : row) {
    const bool is_cell = other->GetLineCount() == 1 && other->rotation == 0 &&
                         !other->HasMarker() && !other->tocEntry &&
                         !other->FirstRun().dropCapPartner &&
                         other->FirstRun().IsSameBaseline(cell.FirstRun());
    const bool has_room =
        all.IsEmpty() || other->bounds.left - all.right > 3 * other->averageSpaceWidth;
    if (!is_cell || !has_room) return {};
    all = all.United(other->bounds);
  }
  const auto is_in_the_way = [&](const zwDocxShapeWriter& shape) {
    return shape.bounds.Overlaps(all.Inflated(-20)) && !shape.IsFullPage() && !shape.IsRule() &&
           !shape.IsSmallRectangle(0, 0);
  };
  return page.shapes.Any(all, is_in_the_way) ? std::vector<zwDocxParagraph*>() : row;
}

// A row is easier to go on with as a line with tab stops than as a frame for each cell.
void JoinRows(zwDocxPageLayout& page) {
  for (zwDocxParagraph* paragraph : page.paragraphs) {
    if (paragraph->detached || paragraph->GetLineCount() != 1 || paragraph->IsInColumns()) continue;
    const std::vector<zwDocxParagraph*> row = CollectRow(*paragraph);
    if (row.size() < 2) continue;
    zwDocxParagraph& line = *row.front();
    for (std::size_t i = 1; i < row.size(); ++i) {
      row[i]->FirstRun().tabStopX = row[i]->bounds.left;
      line.runs.insert(line.runs.end(), row[i]->runs.begin(), row[i]->runs.end());
      row[i]->detached = true;
    }
    line.RebuildLayout();
  }
  page.paragraphs.RemoveDetached();
}

}  // namespace

void zwDocxPageLayout::BuildParagraphs() {
  runs.Sort(zwDocxLineOrder());
  const zwDocxLists::Labels labels = zwDocxLists::TakeLabelsAtTheRight(*this);
  MeasureProse();
  FindShortColumns();
  ParagraphBuilder builder(*this);
  for (zwDocxTextWriter* run : runs)
    builder.AttachRunToParagraph(*run);
  package.Lists().GiveToParagraphs(labels);
  for (zwDocxParagraph* paragraph : paragraphs)
    paragraph->Measure();
  JoinStraySigns(*this);
  paragraphs.Sort(zwDocxRowOrder());
  ClassifyParagraphMargins();

  const std::size_t count = paragraphs.size();
  for (std::size_t i = 0; i < count; ++i)
    paragraphs[i]->Analyze(true, i + 1 < count ? paragraphs[i + 1] : nullptr);
  JoinRows(*this);
  paragraphs.Sort(zwDocxRowOrder());
  package.Contents().FinishPage(*this);
}

void zwDocxPageLayout::ClassifyParagraphMargins() {
  for (zwDocxParagraph* paragraph : paragraphs) {
    paragraph->Measure();
    page_section.ExtendBounds(*paragraph, zwDocxElementWriter::Extend::WithinPage);
    if (paragraph->GetLineCount() > 2 && !FindMarginClass(paragraph->bounds))
      margin_classes_.push_back(
          {paragraph->bounds.left, paragraph->bounds.right, paragraph->alignment});
  }
}

const zwDocxPageLayout::MarginClass* zwDocxPageLayout::FindMarginClass(const DocxBox& box) const {
  const auto found = std::ranges::find_if(margin_classes_, [&](const MarginClass& margins) {
    return zwDocxIsNear(margins.left, box.left, 10) && zwDocxIsNear(margins.right, box.right, 10);
  });
  return found == margin_classes_.end() ? nullptr : &*found;
}
