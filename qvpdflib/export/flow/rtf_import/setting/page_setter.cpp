/*
 * Turns the sections of the content into pages. For each section it works out paper, body and
 * columns, sets the header across the whole body, then pours the story column by column and starts
 * a new page when the columns are used up or a page break comes. The current page is the last of
 * pages_, and filling_ carries how far it is used from one story to the next, so a section has to
 * be started before anything is set in it. Boxes whose text found no room are gathered in the
 * shared setting and set as plain stories after the section's own.
 */
#include "export/flow/rtf_import/setting/page_setter.h"

#include <algorithm>

#include "export/flow/rtf_import/setting/flow.h"

namespace rtf_import {

namespace {

constexpr std::int32_t kLetterWidth = 12240, kLetterHeight = 15840, kSmallestPaper = 60;
constexpr std::int32_t kNarrowestColumn = 360;

qvRect GetPaper(const SectionFormat& format) {
  const auto side = [](std::optional<std::int32_t> given, std::int32_t usual) {
    // An absent side compares as less than 0, so it takes the usual length just as zero or a
    // negative one does.
    return given > 0 ? std::max(*given, kSmallestPaper) : usual;
  };
  return {0, 0, side(format.width, format.landscape ? kLetterHeight : kLetterWidth),
          side(format.height, format.landscape ? kLetterWidth : kLetterHeight)};
}

// Margins that leave hardly any room count as narrow ones.
qvRect GetBody(const qvRect& paper, qvRect margins) {
  // On paper 12240 wide the limit is 11016: margins of 6000 and 6000 exceed it, and each becomes
  // 612.
  if (margins.left + margins.right > paper.right * 9 / 10)
    margins.left = margins.right = paper.right / 20;
  if (margins.top + margins.bottom > paper.bottom * 9 / 10)
    margins.top = margins.bottom = paper.bottom / 20;
  return {margins.left, margins.top, paper.right - margins.right, paper.bottom - margins.bottom};
}

struct ColumnEdges {
  std::int32_t left = 0;
  std::int32_t right = 0;
};

std::vector<ColumnEdges> GetColumns(const SectionFormat& format, const qvRect& paper,
                                    const qvRect& body) {
  std::vector<ColumnEdges> columns;
  std::int32_t left = body.left;
  for (const SectionFormat::Column& column : format.columns) {
    if (column.width <= 0 || left >= paper.right - kNarrowestColumn) break;
    columns.push_back(
        {left, std::min(left + std::max(column.width, kNarrowestColumn), paper.right)});
    left += column.width + column.gap;
  }
  // When the loop stopped early, at a column without width or too near the paper's edge, the
  // listed ones are dropped and equal columns are made instead.
  if (std::ssize(columns) == format.column_count) return columns;

  columns.clear();
  // A body 9360 wide with 3 columns and a gap of 720 gives a step of 3360 and columns of 2640, the
  // last ending exactly at the body's edge. The clamp needs a column_count of at least 1.
  const std::int32_t count =
      std::clamp(body.Width() / (2 * kNarrowestColumn), 1, format.column_count);
  const std::int32_t gap = std::min(format.column_gap, body.Width() / count / 2);
  const std::int32_t step = (body.Width() + gap) / count;
  for (std::int32_t index = 0; index < count; ++index)
    columns.push_back({body.left + index * step, body.left + (index + 1) * step - gap});
  return columns;
}

class PageSetter {
 public:
  explicit PageSetter(Setting setting) : setting_(std::move(setting)) {}

  std::vector<std::unique_ptr<qvLayoutManager>> SetAll() {
    const std::vector<Section>& sections = setting_.content.sections;
    for (auto section = sections.begin(); section != sections.end(); ++section) {
      StartSection(section->format);
      SetHeader(section->header, section->format.header_top);
      const bool is_followed = section + 1 != sections.end() && !section[1].format.starts_page;
      SetStory(section->story, is_followed && columns_.size() > 1);
      // The list may grow meanwhile.
      for (std::size_t box = 0; box < setting_.overfull_boxes.size(); ++box)
        SetStory(setting_.overfull_boxes[box]->story, false);
      // Kept whole until here, because PlaceShape looks a box up in this list so as not to enter
      // it twice.
      setting_.overfull_boxes.clear();
    }
    return std::move(pages_);
  }

 private:
  // How far a page is filled.
  struct Filling {
    std::int32_t y = 0;
    bool is_empty = true;
    std::vector<qvRect> obstacles = {};
  };

  void StartSection(const SectionFormat& format) {
    const qvRect former_paper = std::exchange(setting_.paper, GetPaper(format));
    setting_.body = GetBody(setting_.paper, format.margins);
    columns_ = GetColumns(format, setting_.paper, setting_.body);
    if (format.starts_page || setting_.paper != former_paper) StartPage();
    // The new body may end higher than the page is already filled.
    filling_.y = std::min(filling_.y, setting_.body.bottom);
  }

  void StartPage() {
    page_work_.emplace();
    setting_.allowance.Take(16 << 10);
    pages_.push_back(std::make_unique<qvLayoutManager>(setting_.paper));
    filling_ = {.y = setting_.body.top};
  }

  // Across all columns, and the body below it.
  void SetHeader(const Story& header, std::int32_t top) {
    if (header.empty()) return;
    const qvRect& body = setting_.body;
    const std::vector<ColumnEdges> columns = std::exchange(columns_, {{body.left, body.right}});
    filling_.y = std::min(top, body.top);
    SetStory(header, false);
    columns_ = columns;
    filling_.y = std::max(filling_.y, body.top);
    // The header doesn't count as content, so the story may still put something too high for any
    // page on this one.
    filling_.is_empty = true;
  }

  void SetStory(const Story& story, bool balances) {
    StoryFlow flow(setting_, story);
    std::int32_t bottom = balances ? FindEvenBottom(story) : setting_.body.bottom;
    while (FillColumns(flow, *pages_.back(), filling_, bottom) != Poured::All) {
      StartPage();
      // Even columns are wanted only where the story began; what runs over gets the full height.
      bottom = setting_.body.bottom;
    }
  }

  // Answers why the last one has ended.
  Poured FillColumns(StoryFlow& flow, qvLayoutManager& page, Filling& filling,
                     std::int32_t bottom) {
    const std::int32_t top = filling.y;
    // A trial with a higher bottom must not take what doesn't fit, or FindEvenBottom would see
    // every height as enough.
    const bool takes_any = filling.is_empty && bottom == setting_.body.bottom;
    page.StartFlowSection({setting_.body.left, top, setting_.body.right, top});
    Poured poured = Poured::All;
    for (const ColumnEdges& column : columns_) {
      page.StartFlowColumn(column.left, column.right);
      Area area{page, column.left, column.right, top, bottom, takes_any, &filling.obstacles};
      poured = flow.Pour(area);
      filling.y = std::max(filling.y, area.y);
      filling.is_empty &= area.y == top;
      // A full area or a column break goes on in the next column.
      if (poured == Poured::All || poured == Poured::PageBreak) break;
    }
    return poured;
  }

  // The highest at which the story still fits into the columns of this page, found by trying.
  std::int32_t FindEvenBottom(const Story& story) {
    constexpr std::int32_t near_enough = 120;
    // Halves the distance between a bottom that is too high and one taken to fit: from 1440 and
    // 14400 it needs 7 trials.
    std::int32_t too_high = filling_.y, fits = setting_.body.bottom;
    const auto is_break = [](const Block& block) { return std::holds_alternative<Break>(block); };
    // A page break would make each trial fail, and a column break already says where a column
    // ends.
    if (std::ranges::any_of(story, is_break)) return fits;
    while (fits - too_high > near_enough) {
      const std::int32_t middle = (too_high + fits) / 2;
      StoryFlow flow(setting_, story);
      qvLayoutManager page(setting_.paper);
      // A copy, like the page made for the trial, so the real page stays as it is.
      Filling filling = filling_;
      (FillColumns(flow, page, filling, middle) == Poured::All ? fits : too_high) = middle;
    }
    return fits;
  }

  Setting setting_;
  std::vector<std::unique_ptr<qvLayoutManager>> pages_;
  std::optional<qvPageWork> page_work_;  // on the last of them
  std::vector<ColumnEdges> columns_;
  Filling filling_;
};

}  // namespace

std::vector<std::unique_ptr<qvLayoutManager>> SetPages(qvReportDoc& document,
                                                       const Content& content,
                                                       Allowance& allowance) {
  return PageSetter({document, content, allowance}).SetAll();
}

}  // namespace rtf_import
