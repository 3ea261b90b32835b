// Finds the gutters of a page, and puts what flows into columns and those into sections.
#include <array>
#include <limits>

#include "export/docx/groups/ruled_table.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/layout/table_lines.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/structure/page_numbers.h"
#include "export/docx/text/paragraph_setting.h"

namespace {

// No page has more columns next to each other; on a map the search must end somewhere.
constexpr std::size_t columns_in_reach = 64;

// The positions that divide an area into equal columns, with the number of runs and shapes that
// touch them. An element that crosses three gutters counts three times.
struct GutterCandidate {
  std::vector<int> gutters;
  int text_hits = 0;
  int shape_hits = 0;
  int Hits() const { return text_hits + shape_hits; }
};

GutterCandidate CountHits(const zwDocxPageLayout& page, int left, int right, int column_count) {
  GutterCandidate candidate;
  for (int i = 1; i < column_count; ++i) {
    // Dividing comes first and drops the remainder: a width of 10000 in three columns gives
    // gutters at left + 3333 and left + 6666.
    const int x = left + i * ((right - left) / column_count);
    // An element counts as soon as it touches the strip from x - 30 to x + 30, edges included, so
    // a free gutter is wider than 60.
    const auto hits = [x](const zwDocxElementWriter* element) {
      return element->bounds.left <= x + 30 && element->bounds.right >= x - 30;
    };
    candidate.gutters.push_back(x);
    candidate.text_hits += static_cast<int>(std::ranges::count_if(page.runs, hits));
    candidate.shape_hits += static_cast<int>(std::ranges::count_if(page.shapes, hits));
  }
  return candidate;
}

// Of two to five equal columns between the edges, those whose gutters are clearly the emptiest.
std::vector<int> FindGutters(const zwDocxPageLayout& page, int left, int right) {
  if (right <= left) return {};
  std::array<GutterCandidate, 4> candidates;
  for (int i = 0; i < 4; ++i)
    candidates[i] = CountHits(page, left, right, i + 2);
  // The candidates stand in the order of two to five columns, and a stable sort keeps that order
  // among equals. If two and four columns both have no hits, two columns win.
  std::ranges::stable_sort(candidates, {}, &GutterCandidate::Hits);
  const GutterCandidate& best = candidates[0];
  if (best.Hits() == 0) return best.gutters;
  // The sort went by text and shapes together, so the text hits alone need not rise from one
  // candidate to the next. That is why the tolerance is taken from the larger neighbour. Three
  // similar pairs mean that no division differs from the others.
  int similar = 0, sum = best.text_hits;
  for (std::size_t i = 1; i < candidates.size(); ++i) {
    const int before = candidates[i - 1].text_hits, hits = candidates[i].text_hits;
    similar += zwDocxIsNear(before, hits, zwDocxPercentOf(std::max(before, hits), 50));
    sum += hits;
  }
  // Text hits of 4, 30, 40 and 50 give an average of 31. The best has 4 * 100 / 31 = 12 percent of
  // it, which passes, and 3 shape hits would be 9 percent, while 4 would be 12 and too many. The
  // test for 20 stands before the divisions and so keeps the average from being zero there.
  const int average = sum / 4;
  const bool stands_out = similar != 3 && average >= 20 && best.text_hits * 100 / average < 21 &&
                          best.shape_hits * 100 / average < 11;
  return stands_out ? best.gutters : std::vector<int>();
}

// The columns of a table leave strips empty, too. Those of prose have lines at the right alone, or
// few numbers in what goes across.
bool IsTableAcross(const zwDocxPageLayout& page, std::span<const int> gutters) {
  std::vector<zwDocxTableLine> lines = zwDocxCollectLines({page.runs.begin(), page.runs.end()});
  // A line whose last run begins before the first gutter stays within the first column and can't
  // tell a table from prose.
  std::erase_if(lines, [&](const zwDocxTableLine& line) {
    return line.back()->bounds.left < gutters.front();
  });
  // More than half of the lines must have values: 6 of 10 make a table, 5 don't. Without any line
  // left the answer is no.
  return 2 * zwDocxCountRows(lines).with_values > lines.size();
}

// Elements must be added in row order, since a new one is compared with the latest columns first.
// What finds no column and can't open one waits in pending_ until a later paragraph or Finish()
// takes it.
class ColumnBuilder {
 public:
  explicit ColumnBuilder(zwDocxPageLayout& page) : page_(page) {}

  void Add(zwDocxElementWriter& element) {
    // Text across the gutters ends the columns above it, and they end such text.
    const bool spans = element.SpansColumns();
    // Only a paragraph reaches the exchange, so shapes between two paragraphs don't alter the
    // state. On a change all columns so far are closed, and FindColumn() no longer looks at them.
    if (element.AsParagraph() && spans != std::exchange(is_spanning_, spans))
      first_open_ = page_.columns.size();
    if (zwDocxSectionColumn* const column = FindColumn(element)) return column->AddElement(element);
    if (!element.AsParagraph()) return pending_.push_back(&element);
    zwDocxSectionColumn& column = page_.Make<zwDocxSectionColumn>();
    column.drawOrder = element.drawOrder;
    page_.columns.push_back(&column);
    column.AddElement(element);
    // With more than 64 waiting, they are left to Finish(). Otherwise each new column would go
    // through a long list again.
    if (pending_.size() > columns_in_reach) return;
    // The test also moves: a shape goes into the column and leaves the list in one step, so it
    // can't be added twice. Only left and right are compared, not the height.
    std::erase_if(pending_, [&](zwDocxElementWriter* shapes) {
      const bool lies_within = shapes->bounds.left >= element.bounds.left &&
                               shapes->bounds.right <= element.bounds.right && !page_.HasColumns();
      if (lies_within) column.AddElement(*shapes);
      return lies_within;
    });
  }

  // Between gutters, shapes that fit no column stay where they are.
  void Finish() {
    if (page_.HasColumns()) return;
    const auto is_table = [](const auto* element) { return zwDocxIsRuledTable(*element); };
    // A page with tables but without a column gets an empty one, so that the tables can flow.
    // Without such a table the shapes stay outside of any column.
    if (page_.columns.empty() && std::ranges::any_of(pending_, is_table))
      page_.columns.push_back(&page_.Make<zwDocxSectionColumn>());
    if (page_.columns.empty()) return;
    for (zwDocxElementWriter* shapes : pending_)
      page_.columns.back()->AddElement(*shapes);
  }

 private:
  zwDocxSectionColumn* FindColumn(const zwDocxElementWriter& element) const {
    const std::vector<zwDocxSectionColumn*>& columns = page_.columns;
    // Of 100 columns the search covers those from 36 on, of 10 all that are open. The inner
    // minimum keeps the unsigned difference from wrapping.
    const std::size_t first =
        std::max(first_open_, columns.size() - std::min(columns.size(), columns_in_reach));
    for (std::size_t i = columns.size(); i-- > first;) {
      zwDocxSectionColumn* const column = columns[i];
      if (column->GetLane() != element.GetLane()) continue;
      // TryEarlier is the one answer that lets the search go on. After any other, the column
      // either takes the element or the result is null, even if an earlier column would fit.
      const auto answer = column->AcceptsElement(element, i > 0 ? columns[i - 1] : nullptr);
      if (answer == zwDocxSectionColumn::Answer::TryEarlier) continue;
      // A column that shares its width with the element and its height with the candidate would be
      // overlapped if the candidate grew to take the element.
      const auto is_in_the_way = [&](const zwDocxSectionColumn* other) {
        return other != column && other->bounds.MeetsHorizontally(element.bounds) &&
               other->bounds.MeetsVertically(column->bounds);
      };
      const bool joins = answer == zwDocxSectionColumn::Answer::Joins &&
                         std::none_of(columns.begin() + static_cast<std::ptrdiff_t>(first),
                                      columns.end(), is_in_the_way);
      return joins ? column : nullptr;
    }
    return nullptr;
  }

  zwDocxPageLayout& page_;
  std::vector<zwDocxElementWriter*> pending_;
  // Index of the first column that may still take something; those before it are closed.
  std::size_t first_open_ = 0;
  bool is_spanning_ = false;
};

// Two tall, narrow columns beside each other for more than four lines.
bool DetectSideBySideColumns(const zwDocxPageLayout& page) {
  std::vector<const zwDocxSectionColumn*> tall;
  for (const zwDocxSectionColumn* column : page.columns) {
    // The list ends at 256 columns because the loops below compare each with each.
    if (column->Width() <= page.PageWidth() / 2 && column->Height() >= 500) tall.push_back(column);
    if (tall.size() == 4 * columns_in_reach) break;
  }
  for (const zwDocxSectionColumn* column : tall) {
    for (const zwDocxSectionColumn* other : tall) {
      if (column->GetLane() == other->GetLane() || column->bounds.MeetsHorizontally(other->bounds))
        continue;
      // The first element has to be a paragraph. Add() opens columns with one, and the column that
      // Finish() makes for tables exists only where HasColumns() is false, when this function
      // isn't called. At a pitch of 240 the overlap must exceed 960.
      const int pitch = other->elements[0]->AsParagraph()->linePitch;
      if (column->bounds.VerticalOverlap(other->bounds) > 4 * pitch) return true;
    }
  }
  return false;
}

}  // namespace

void zwDocxPageLayout::DetectGutters() {
  const DocxBox& content = page_section.bounds;
  if (runs.size() + shapes.size() < 20 || content.IsEmpty()) return;
  // The first try mirrors the left margin: on a page 12000 wide with text from 1400 on, the right
  // edge is taken as 10600, wherever the text really ends.
  std::vector<int> separators = FindGutters(*this, content.left, PageWidth() - content.left);
  // Books have a wider margin on one side.
  if (separators.empty()) separators = FindGutters(*this, content.left, content.right);
  // The page numbers of a table of contents are no column.
  const auto is_more_than_a_number = [&](const zwDocxTextWriter* run) {
    return run->bounds.left > separators.back() && !zwDocxIsPageNumberToken(run->text);
  };
  // The test for empty must stay first, as the other two read the first or last gutter.
  if (separators.empty() || std::ranges::none_of(runs, is_more_than_a_number) ||
      IsTableAcross(*this, separators))
    return;
  // The band has no end above or below, so SeparatorsAt() gives these gutters for every height.
  column_bands.push_back(
      {std::numeric_limits<int>::min(), std::numeric_limits<int>::max(), std::move(separators)});
}

void zwDocxPageLayout::BuildColumnsAndSections() {
  elements.Sort(zwDocxRowOrder());
  ColumnBuilder builder(*this);
  for (zwDocxElementWriter* element : elements) {
    if (element->MayFlow()) builder.Add(*element);
  }
  builder.Finish();
  // This must be known before BuildSections(), which sorts columns into lanes only if it is set.
  is_multi_column = has_short_columns || (HasColumns() && DetectSideBySideColumns(*this));
  BuildSections();
}

// The columns are in the order of their tops.
void zwDocxPageLayout::BuildSections() {
  // Without is_multi_column one section takes all columns. Otherwise a column continues its lane
  // in the last section, opens a lane there if the section can adopt it, or begins a new section.
  for (zwDocxSectionColumn* column : columns) {
    zwDocxSectionWriter* section = sections.empty() ? nullptr : sections.back();
    zwDocxSectionColumn* above = section ? section->columns[0] : nullptr;
    if (section && is_multi_column) {
      const auto same_lane =
          std::ranges::find(section->columns, column->GetLane(), &zwDocxElementWriter::GetLane);
      above = same_lane == section->columns.end() ? nullptr : *same_lane;
      if (!above && !section->CanAdoptColumn(*column)) {
        // A section can't begin beside the one before it. With that one ending at 5000, a column
        // from 4900 on stays at its place, while one from 4970 on is within the tolerance of 40
        // and begins a section.
        if (column->bounds.top + 40 < section->bounds.bottom) {
          column->SetGroupTagAll(DocxGroupTag::Absolute, "its column fits into no section");
          continue;
        }
        section = nullptr;
      }
    }
    if (!section) section = sections.emplace_back(&Make<zwDocxSectionWriter>());
    section->AddColumn(*column, above);
  }
}

void zwDocxPageLayout::ComputeBodyBox() {
  DocxBox body = GetDefaultBodyBox();
  if (!sections.empty()) {
    DocxBox flow;
    for (const zwDocxElementWriter* element : elements) {
      if (!element->IsFlowTag()) continue;
      const zwDocxParagraph* const paragraph = element->AsParagraph();
      const zwDocxShapesGroupWriter* const group = element->AsGroup();
      if (group && group->table) flow = flow.United(group->table->GetTextArea());
      // Figures and such groups extend the flow only up and down. Their width must not move the
      // margins of the text.
      if (element->AsFigure() || (group && HasBandForItself(*group))) {
        flow.top = std::min(flow.top, element->bounds.top);
        flow.bottom = std::max(flow.bottom, element->bounds.bottom);
      }
      if (!paragraph) continue;
      flow = flow.United(paragraph->bounds);
      flow.top = std::min(flow.top, zwDocxParagraphSetting::GetTop(*paragraph));
      flow.bottom =
          std::max(flow.bottom, paragraph->lines.back().baseline + paragraph->linePitch / 5);
      // The marker of a list item may stand outside the paragraph's bounds, so its box is added
      // separately.
      if (paragraph->IsMarkerEnabled()) {
        flow.left = std::min(flow.left, paragraph->marker->box.left);
        flow.right = std::max(flow.right, paragraph->marker->box.right);
      }
    }
    body.left = std::clamp(flow.left, 0, PageWidth() / 2);
    body.right = std::max(flow.right, std::min(page_section.rightmostParagraph, PageWidth()));
    // The body is at least a quarter of the page wide. As its left edge lies in the left half,
    // that always fits on the paper.
    body.right = std::min(std::max(body.right, body.left + PageWidth() / 4), PageWidth());
    // What somebody adds goes to a new page before it reaches the foot or the paper's edge, and
    // begins there below the head.
    constexpr int distance = 200;
    const int start = header.IsGenerated() ? header.extent + distance : header.extent;
    body.top = std::max(std::min(start, flow.top), 0);
    // Columns that a reader fills a little more would begin another page.
    int end = footer.IsGenerated() ? footer.extent - distance
              : is_multi_column    ? PageHeight()
                                   : PageHeight() - std::min(body.top, default_margin);
    // A line more may rather touch a picture in the foot than begin another page.
    const int least = flow.bottom + GetMeanLinePitch();
    for (const zwDocxElementWriter* element : elements) {
      // The body ends 50 above such a band, but never before the last text and one line more. With
      // the band at 15000, text down to 14900 and a pitch of 240, the limit is 15140 and not
      // 14950.
      if (element->AsGroup() && element->groupTag == DocxGroupTag::FooterBand)
        end = std::min(end, std::max(element->bounds.top - distance / 4, least));
    }
    body.bottom = std::min(std::max(end, flow.bottom + room_at_end), PageHeight());
  }
  page_section.contentBox = body;
}
