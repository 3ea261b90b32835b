// Takes out of the page what runs up or down its margin, like the stamp of an archive or
// "Downloaded from ...". It is level with half of the text, which would seem to stand beside it.
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"

namespace {

// Neither the text of the page nor a drawing reaches as far out, or close to it.
class MarginLabel {
 public:
  explicit MarginLabel(const zwDocxTextWriter& label)
      : page_(*label.layout),
        box_(label.bounds),
        is_at_left_(box_.CenterX() < page_.PageWidth() / 2),
        distance_(label.textHeight / 3) {}

  bool IsAlone() const {
    constexpr std::size_t most_percent = 2;  // the foot of a page may be wider than its text
    std::size_t all = 0, beyond = 0;
    for (const zwDocxTextWriter* const run : page_.runs) {
      if (run->rotation != 0) continue;
      all += run->text.size();
      if (!ReachesOut(run->bounds)) continue;
      if (run->bounds.MeetsVertically(box_)) return false;
      beyond += run->text.size();
    }
    return all > 0 && 100 * beyond <= most_percent * all && !HasDrawingBeside();
  }

 private:
  bool ReachesOut(const DocxBox& other) const {
    return is_at_left_ ? other.left < box_.right + distance_ : other.right > box_.left - distance_;
  }

  // What has its place in the margin, too, says nothing.
  bool HasDrawingBeside() const {
    return page_.shapes.Any(box_.Inflated(distance_), [&](const zwDocxShapeWriter& shape) {
      const bool is_inside =
          is_at_left_ ? shape.bounds.right > box_.right : shape.bounds.left < box_.left;
      return is_inside && !shape.IsFullHeight() && !shape.IsVerticalRule(0);
    });
  }

  const zwDocxPageLayout& page_;
  const DocxBox& box_;
  const bool is_at_left_;
  const int distance_;
};

}  // namespace

void zwDocxPageLayout::TakeMarginLabels() {
  constexpr std::size_t most_labels = 16;  // a drawing has more
  std::vector<const zwDocxTextWriter*> upright;
  std::ranges::copy_if(runs, std::back_inserter(upright),
                       [](const auto* run) { return run->IsQuarterTurn(); });
  if (upright.size() > most_labels) return;
  DocxBox at_left, at_right;
  for (const zwDocxTextWriter* const label : upright) {
    if (!MarginLabel(*label).IsAlone()) continue;
    DocxBox& side = label->bounds.CenterX() < PageWidth() / 2 ? at_left : at_right;
    side = side.United(label->bounds);
  }
  for (const DocxBox& side : {at_left, at_right}) {
    if (side.IsEmpty()) continue;
    runs.Sort(zwDocxLineOrder());
    for (zwDocxTextWriter* const run : runs.Collect(side))
      MeasureLine({run});
    BuildAside(side);
  }
}
