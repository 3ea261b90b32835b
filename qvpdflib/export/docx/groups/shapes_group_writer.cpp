/*
 * Gathers the shapes of a page into groups, joins broken rules into whole ones, and finds the
 * shapes that stand near a run of text. GroupShapes hands the shapes one by one, from the top, to
 * ShapeGrouping, which picks a group by its place in the page's list or makes a new one. Each
 * shape widens its group, so the result depends on the order. A second pass then settles wrapping,
 * drawing order, seams and picture bullets.
 */
#include "export/docx/groups/shapes_group_writer.h"

#include <ranges>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"

namespace {

// Shapes come from the top, so the groups that one may join without touching are the newest.
constexpr std::size_t groups_in_reach = 32;

DocxBox Transposed(const DocxBox& box) {
  return {box.top, box.left, box.bottom, box.right};
}

// For horizontal rules: one directly below the other, or one after the other.
bool ContinuesRule(const DocxBox& rule, const DocxBox& next) {
  const auto meet = [](int a, int b) { return zwDocxIsNear(a, b, 40); };
  // Two short pieces stay apart even when they meet: widths of 150 and 150 don't join, but 150 and
  // 200 may.
  if (rule.Width() <= 160 && next.Width() <= 160) return false;
  const bool is_stacked =
      meet(rule.left, next.left) && meet(rule.right, next.right) && meet(rule.bottom, next.top);
  // Looks only to the right, so the shapes have to be sorted first. A rule that ends at 1000 goes
  // on in one that begins at 1030, but not at 1050.
  const bool goes_on =
      (meet(rule.top, next.top) || meet(rule.bottom, next.bottom)) && meet(rule.right, next.left);
  return is_stacked || goes_on;
}

class ShapeGrouping {
 public:
  explicit ShapeGrouping(zwDocxPageLayout& page) : page_(page) {
    wrapped_runs_.SetPageSize(page.PageWidth(), page.PageHeight());
    for (zwDocxTextWriter* run : page.runs) {
      if (run->GetWrapType() != DocxWrapType::None) wrapped_runs_.Add(run);
    }
  }

  void Add(zwDocxShapeWriter& shape) {
    std::size_t index = FindGroup(shape);
    if (index == page_.groups.size()) {
      zwDocxShapesGroupWriter& group = page_.Make<zwDocxShapesGroupWriter>();
      group.indexInPage = index;
      page_.groups.Add(&group);
    }
    page_.groups[index]->AddShape(shape);
    // The shape may have widened the group, and FindGroup searches this list by bounds, so it is
    // refreshed before the next shape.
    page_.groups.Refresh(index);
  }

 private:
  // The count of the groups when it needs a new one.
  std::size_t FindGroup(const zwDocxShapeWriter& shape) const {
    const std::size_t count = page_.groups.size();
    // On a page without runs, all shapes share group 0. With no group yet, 0 is also the count,
    // which makes Add create the first.
    if (count == 0 || page_.runs.empty()) return 0;
    if (shape.GetWrapType() == DocxWrapType::BetweenRunsAndLines) return count;
    // A long rule that meets no other shape stays alone. The page's list holds the shape too, so
    // the test leaves it out.
    if (shape.IsHorizontalRule(page_.PageWidth() / 2) &&
        !page_.shapes.Any(shape.bounds, [&](const auto& other) { return &other != &shape; }))
      return count;
    // Goes back from the newest group: with 40 groups, it tries 39 down to 8.
    for (std::size_t i = count; i-- > 0 && count - i <= groups_in_reach;) {
      if (CanJoinGroup(*page_.groups[i], shape)) return i;
    }
    // Older groups are out of reach of the looser tests, but a shape that touches one can still
    // join it.
    const auto touched = page_.groups.Collect(shape.bounds);
    return touched.empty() ? count : touched.back()->indexInPage;
  }

  bool CanJoinGroup(const zwDocxShapesGroupWriter& group, const zwDocxShapeWriter& shape) const {
    const DocxBox &box = shape.bounds, &others = group.bounds;
    if (box.Meets(others)) return true;
    // Drawings that stand side by side in two columns are two.
    const int lane = shape.GetLane(), other_lane = group.GetLane();
    if (lane != other_lane && lane != -1 && other_lane != -1) return false;
    if (shape.is_bullet || group.shapes[0]->is_bullet) return false;
    // A decoration that comes again far away stays by itself.
    const auto repeats = [&](const zwDocxShapeWriter* member) {
      return member->IsSameGeometry(shape, 15);
    };
    if (!zwDocxIsNear(box.top, others.top, 200) &&
        std::ranges::any_of(group.shapes | std::views::take(groups_in_reach), repeats))
      return false;
    const auto has_same_sides = [&](int tolerance) {
      return zwDocxIsNear(box.left, others.left, tolerance) &&
             zwDocxIsNear(box.right, others.right, tolerance);
    };
    if (shape.IsPicture() && group.shapes[0]->IsPicture() && has_same_sides(5) &&
        zwDocxIsNear(box.top, others.bottom, 40))
      return true;
    if (zwDocxIsNear(box.top, others.top, 5) && zwDocxIsNear(box.bottom, others.bottom, 5))
      return true;

    const DocxBox both = box.United(others), &content = page_.page_section.bounds;
    const bool spans_page =
        zwDocxIsNear(box.left, content.left, 1440) && zwDocxIsNear(box.right, content.right, 1440);
    const bool is_small =
        both.Height() < page_.PageHeight() / 5 && both.Width() < page_.PageWidth() / 5;
    // On a page of 12000 by 15000, a union less than 2400 wide and 3000 high fits at once.
    // Otherwise a shape about as wide as the content needs the group's sides, and others must
    // overlap it in height and come near it sideways.
    const bool fits = is_small || (spans_page ? has_same_sides(10)
                                              : others.OverlapsVerticallyBy(box, 100) &&
                                                    others.MeetsHorizontally(box.Inflated(100)));
    // The union may not reach another group or a wrapped run, which would then lie within the
    // bounds of this one.
    return fits && !page_.groups.Any(both, [&](const auto& other) { return &other != &group; }) &&
           !wrapped_runs_.Any(both);
  }

  zwDocxPageLayout& page_;
  zwDocxElementList<zwDocxTextWriter> wrapped_runs_;
};

void ShareWrapWriter(zwDocxShapesGroupWriter& group) {
  // Runs before the shapes are sorted for drawing, so the first marked one in page order gives its
  // writer to all. Without one, all are cleared.
  const auto marked = std::ranges::find_if(
      group.shapes, [](auto* shape) { return shape->GetWrapType() != DocxWrapType::None; });
  group.SetWrapWriterAll(marked == group.shapes.end() ? nullptr : (*marked)->wrap);
}

// Readers leave a hairline between the strips of a picture unless they overlap.
void CloseSeams(const zwDocxShapesGroupWriter& group) {
  for (std::size_t i = 1; i < group.shapes.size(); ++i) {
    zwDocxShapeWriter &upper = *group.shapes[i - 1], &lower = *group.shapes[i];
    // Only neighbours in the list are compared, so the drawing order is set before. Of three
    // matching strips, the first two grow by one and the last stays.
    if (upper.IsPicture() && lower.IsPicture() &&
        zwDocxIsNear(upper.bounds.left, lower.bounds.left, 20) &&
        zwDocxIsNear(upper.bounds.right, lower.bounds.right, 20) &&
        zwDocxIsNear(upper.bounds.bottom, lower.bounds.top, 20))
      ++upper.image_height;
  }
}

std::vector<zwDocxShapeWriter*> FindShapesAcross(const zwDocxElementWriter& run,
                                                 const zwDocxElementWriter& paragraph, int top) {
  // Where there are more, it is a drawing, and the first of them say enough.
  constexpr std::size_t most = 64;
  const DocxBox both = run.bounds.United(paragraph.bounds);
  return run.layout->shapes.Collect(
      {both.left, top, both.right, run.bounds.bottom},
      [](const zwDocxShapeWriter& shape) {
        return shape.groupTag != DocxGroupTag::Absolute && !shape.IsPlainBox() &&
               !shape.IsFullPage();
      },
      most);
}

}  // namespace

void zwDocxShapesGroupWriter::AddShape(zwDocxShapeWriter& shape) {
  // Keeps the lowest order among the shapes; the first one replaces whatever value was there.
  if (shapes.empty() || shape.drawOrder < drawOrder) drawOrder = shape.drawOrder;
  shapes.push_back(&shape);
  shape.group = this;
  behind_text = behind_text || shape.behind_text;
  if (!hyperlink) hyperlink = shape.hyperlink;
  ExtendBounds(shape);
  if (shape.caption) ExtendBounds(*shape.caption);
}

void zwDocxShapesGroupWriter::SetWrapWriterAll(zwDocxTextWrapWriter* writer) {
  wrap = writer;
  for (zwDocxShapeWriter* shape : shapes)
    shape->wrap = writer;
}

void zwDocxShapesGroupWriter::MergeRules(zwDocxPageLayout& layout, bool vertical) {
  if (vertical) {
    layout.shapes.Sort(zwDocxColumnOrder{40});
  } else {
    layout.shapes.Sort(zwDocxRowOrder{40});
  }
  const auto is_rule = [&](const zwDocxShapeWriter& shape) {
    return vertical ? shape.IsVerticalRule(5) : shape.IsHorizontalRule(5);
  };
  const auto level = [&](const DocxBox& box) { return vertical ? Transposed(box) : box; };
  zwDocxShapeWriter* rule = nullptr;
  for (zwDocxShapeWriter* shape : layout.shapes) {
    if (!is_rule(*shape)) continue;
    // The rule grows as pieces join it: 0 to 1000, 1020 to 2000 and 2010 to 3000 at one height and
    // in one colour become 0 to 3000. Other shapes in between don't break it off.
    if (!rule || rule->PaintColor() != shape->PaintColor() ||
        !ContinuesRule(level(rule->bounds), level(shape->bounds))) {
      rule = shape;
      continue;
    }
    rule->ExtendBounds(*shape);
    rule->is_merged = true;
    rule->ConvertRuleToLine();
    // Only marked here, as removal would change the list that the loop goes through.
    shape->detached = true;
  }
  layout.shapes.RemoveDetached();
}

void zwDocxShapesGroupWriter::GroupShapes(zwDocxPageLayout& layout) {
  layout.shapes.Sort(zwDocxRowOrder());
  ShapeGrouping grouping(layout);
  std::size_t grouped = 0;
  while (grouped < layout.shapes.size() && layout.HasTimeFor(grouped))
    grouping.Add(*layout.shapes[grouped++]);
  // When time runs out, the shapes not yet grouped are dropped, so that none stays on the page
  // without a group.
  layout.shapes.KeepFirst(grouped);
  zwDocxSectionWriter& section = layout.page_section;
  for (zwDocxShapesGroupWriter* group : layout.groups) {
    ShareWrapWriter(*group);
    std::ranges::stable_sort(group->shapes, zwDocxDrawOrder());
    CloseSeams(*group);
    if (section.IsLevelWithContent(group->bounds))
      section.rightmostShapes = std::max(section.rightmostShapes, group->bounds.right);
    group->detached =
        layout.options.EnablePictureBullets && layout.package.Lists().DetectPictureBullet(*group);
  }
  layout.groups.RemoveDetached();
  // From here on, indexInPage no longer tells a group's place in the list.
  layout.groups.Sort(zwDocxRowOrder());
}

std::vector<zwDocxShapeWriter*> zwDocxShapesGroupWriter::FindShapesBetween(
    const zwDocxElementWriter& run, const zwDocxElementWriter& paragraph) {
  if (run.IsInColumns()) return {};
  std::vector<zwDocxShapeWriter*> found = FindShapesAcross(run, paragraph, run.bounds.top);
  if (zwDocxAreAllHorizontalRules(found)) found.clear();
  return found;
}

std::vector<zwDocxShapeWriter*> zwDocxShapesGroupWriter::FindShapesBelow(
    const zwDocxElementWriter& run, const zwDocxElementWriter& paragraph) {
  // Starts one below the paragraph, so that what ends at its bottom isn't found. Unlike
  // FindShapesBetween, this keeps horizontal rules and also answers for runs in columns.
  return FindShapesAcross(run, paragraph, paragraph.bounds.bottom + 1);
}
