/*
 * Sorts the objects of a page into sections, or appends elements in the order they are given. In
 * the analysis, single-line texts wait in line groups while everything else goes to a section at
 * once. Processing then places the groups, merges neighbouring sections and finishes them, in that
 * order. The other way fills the last section and column directly, and creates them when they are
 * missing.
 */
#include "export/flow/layout/layout_manager.h"

#include <algorithm>

#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

void qvLayoutManager::AddElement(const qvRef<qvPDFObject>& object) {
  const ObjectTypeConstants type = object->GetType();
  if (type == qvObjectTypeLine || type == qvObjectTypeFrame || type == qvObjectTypePolygon) return;
  const auto* const text = dynamic_cast<const qvText*>(object.get());
  if (!text || !text->GetTextLayout().single_line) {
    FindSection(qvGetLayoutRect(*object)).AddElement(qvLayoutElement(object));
  } else {
    AddLine(object, text->MeasureTextHeight().y);
  }
}

void qvLayoutManager::AddLine(const qvRef<qvPDFObject>& text, std::int32_t baseline) {
  // A text that its group refuses isn't lost: it floats in the section at its height.
  if (!AddToLineGroup(text, std::clamp(baseline, -10'000'000, 10'000'000)))
    FindSection(qvGetLayoutRect(*text)).AddFloatingElement(qvLayoutElement(text));
}

// All groups are first asked for a line that the text can join, and only then whether one may grow
// by a new line. Otherwise a newer group could start a line for a text that belongs to an existing
// line of an older group. The latest group is asked first. A refusal ends the search, while
// Elsewhere passes the text on.
bool qvLayoutManager::AddToLineGroup(const qvRef<qvPDFObject>& object, std::int32_t baseline) {
  using enum LineLayoutGroup::Answer;
  using enum LineLayoutGroup::Growth;
  const qvRect rect = qvGetLayoutRect(*object);
  for (const LineLayoutGroup::Growth growth : {JoinOnly, NewLines}) {
    for (auto group = line_groups_.rbegin(); group != line_groups_.rend(); ++group) {
      const LineLayoutGroup::Answer answer = (*group)->AddObject(object, rect, baseline, growth);
      if (answer != Elsewhere) return answer == Added;
    }
  }
  line_groups_.push_back(std::make_unique<LineLayoutGroup>(overlap_));
  return line_groups_.back()->AddObject(object, rect, baseline, NewLines) == Added;
}

// The first section that accepts the rectangle wins. Otherwise a new one goes before the first
// section that starts lower, which keeps them sorted by top. The reference holds only until
// sections_ changes again.
SectionLayout& qvLayoutManager::FindSection(const qvRect& rect) {
  const auto found = std::ranges::find_if(
      sections_, [&rect](const SectionLayout& section) { return section.AcceptsRect(rect); });
  if (found != sections_.end()) return *found;
  const auto place = std::ranges::find_if(sections_, [&rect](const SectionLayout& section) {
    return section.GetRect().top > rect.top;
  });
  return *sections_.emplace(
      place, qvRect{margins_.left, rect.top, page_.right - margins_.right, rect.bottom});
}

void qvLayoutManager::Process() {
  PlaceLineGroups();
  MergeSections();
  for (SectionLayout& section : sections_)
    section.Finish();
}

// A page without sections gets one column between the margins, so that a page of nothing but
// single-line texts still flows.
void qvLayoutManager::PlaceLineGroups() {
  if (sections_.empty()) {
    const qvRect area{page_.left + margins_.left, page_.top + margins_.top,
                      page_.right - margins_.right, page_.bottom - margins_.bottom};
    sections_.emplace_back(area).AddColumn(area.left, area.right);
  }
  for (std::unique_ptr<LineLayoutGroup>& group : std::exchange(line_groups_, {})) {
    SectionLayout& section = FindSection(group->GetRect());
    section.AddElement(qvLayoutElement(std::move(group)));
  }
}

void qvLayoutManager::MergeSections() {
  for (SectionLayout& section : std::exchange(sections_, {})) {
    // Each section is offered to the last one kept. If A takes B, then C is offered to A as well.
    if (sections_.empty() || !sections_.back().Merge(section))
      sections_.push_back(std::move(section));
  }
}

// ---- In reading order ----

void qvLayoutManager::StartFlowColumn(std::int32_t left, std::int32_t right) {
  // The whole page serves as the section when none was started.
  if (sections_.empty()) StartFlowSection(page_);
  sections_.back().AddColumn(left, right);
}

void qvLayoutManager::AppendFlowElement(qvLayoutElement element) {
  if (sections_.empty() || sections_.back().GetColumns().empty())
    StartFlowColumn(page_.left, page_.right);
  sections_.back().AppendElement(std::move(element));
}

void qvLayoutManager::AddFloatingElement(qvLayoutElement element) {
  if (sections_.empty()) StartFlowSection(page_);
  sections_.front().AddFloatingElement(std::move(element));
}

void qvLayoutManager::Offset(std::int32_t dx, std::int32_t dy) {
  // The margins stay, being distances from the edges.
  page_ = page_.Offset(dx, dy);
  for (SectionLayout& section : sections_)
    section.Offset(dx, dy);
}
