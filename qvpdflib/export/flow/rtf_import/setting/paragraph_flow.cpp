// A paragraph, line by line: each line finds its room beside what floats, and its height.
#include <algorithm>
#include <cmath>

#include "export/flow/rtf_import/setting/flow.h"
#include "export/flow/rtf_import/setting/line_objects.h"
#include "export/flow/rtf_import/setting/shape_objects.h"
#include "platform/rounding.h"

namespace rtf_import {

namespace {

constexpr std::int32_t kNarrowestRoom = 720;

// Keeps its place in next_ between calls, so each call to Pour goes on with the first character
// not yet set. Lines are broken one at a time for the room found at their height, and a line that
// doesn't fit is dropped and broken anew in the next area, whose width may differ.
class ParagraphFlow final : public Flow {
 public:
  ParagraphFlow(Setting& setting, const Paragraph& paragraph)
      : setting_(setting), paragraph_(paragraph), format_(paragraph.format) {}

  Poured Pour(Area& area) override {
    const bool is_on_page = area.obstacles != nullptr;
    // Asked for at the first offer only, and not where the area is still empty. Areas without
    // obstacles, such as those of cells and boxes, ignore it.
    if (!std::exchange(was_offered_, true) && format_.starts_page && is_on_page && !area.takes_any)
      return Poured::PageBreak;
    // Such a paragraph only carries its shapes and takes no height.
    if (format_.frame.is_placed && paragraph_.runs.empty() && !paragraph_.shapes.empty())
      return PlaceShapes(area), Poured::All;
    // Measured once, for the room in the first area; later areas use the same widths.
    if (!text_) text_.emplace(setting_, paragraph_, GetRoom(area).right - GetRoom(area).left);
    return IsBlank(paragraph_) ? PourBlank(area) : PourLines(area);
  }

 private:
  // It is only space, so it begins no page unless something hangs on it.
  Poured PourBlank(Area& area) {
    const std::int32_t top = area.y + format_.space_before;
    const std::int32_t bottom = top + GetFirstHeight();
    const auto follows = [](const auto& shape) {
      return shape->frame.down.from == Anchor::From::Paragraph;
    };
    // A shape placed from the paragraph downwards has to move to the next area with it. Without
    // one the blank is used up here, even below the bottom.
    if (bottom > area.bottom && !area.takes_any && std::ranges::any_of(paragraph_.shapes, follows))
      return Poured::AreaIsFull;
    PlaceShapes(area);
    const LineRoom room = GetRoom(area);
    if (bottom <= area.bottom) {
      AppendDecoration(setting_, area, format_.background, format_.borders,
                       {room.left, top, room.right, bottom});
    }
    area.AdvanceTo(bottom + format_.space_after);
    return Poured::All;
  }

  Poured PourLines(Area& area) {
    std::int32_t y = area.y + (next_ == 0 ? format_.space_before : 0);
    if (next_ == 0 && y + GetFirstHeight() > area.bottom) {
      if (!area.takes_any) return Poured::AreaIsFull;
      // Where the first line has to be taken although it is too high, the space before it is given
      // up.
      y = area.y;
    }
    // Before the first line is broken, so that the paragraph's own lines avoid these shapes too.
    PlaceShapes(area);
    std::vector<TextLine> lines;
    // The index equal to the size is that of the paragraph's mark and still has to be set; only
    // one beyond it ends the paragraph.
    while (next_ <= text_->GetText().size()) {
      TextLine line = SetLine(area, y);
      const bool was_pushed_down = line.top > y;
      // A line that obstacles pushed down waits for the next area even where anything is taken,
      // since it may fit there without them.
      if (line.top + line.height > area.bottom && (!area.takes_any || was_pushed_down)) break;
      if (area.takes_any) KeepOnPaper(line);
      setting_.allowance.Take(sizeof(TextLine));
      y = line.top + line.height;
      next_ = line.next;
      area.AdvanceTo(y);
      area.right_reached = std::max(area.right_reached, qvRounded(line.edges.back()));
      lines.push_back(std::move(line));
    }
    if (!lines.empty()) AppendLines(setting_, area, format_, *text_, lines);
    if (next_ <= text_->GetText().size()) return Poured::AreaIsFull;
    area.AdvanceTo(y + format_.space_after);
    return Poured::All;
  }

  void PlaceShapes(Area& area) {
    // A paragraph that goes on in another area must not place its shapes again.
    if (std::exchange(has_placed_shapes_, true)) return;
    for (const std::shared_ptr<Shape>& shape : paragraph_.shapes)
      PlaceShape(setting_, area, *shape);
  }

  // ---- One line ----

  TextLine SetLine(const Area& area, std::int32_t top) const {
    LineRoom room = GetRoom(area);
    if (area.obstacles) AvoidObstacles(*area.obstacles, room, top);
    TextLine line = BreakLine(setting_, format_, *text_, next_, room);
    // An area that shrinks is as wide as the paper at first, so aligning to its right edge would
    // spoil the width measured from the lines.
    if (!area.shrinks) AlignLine(line, *text_, format_.alignment);
    const Heights heights = text_->GetHeights(line.range);
    const float natural = heights.above + heights.below;
    line.top = top;
    line.height = GetLineHeight(line.range);
    // What a multiple adds lies below the line, all other room above it.
    const auto height = static_cast<float>(line.height);
    // With 240 above and 80 below the baseline, an exact height of 200 puts the baseline at 150. A
    // height of 400 puts it at 320, or at 240 when it comes from a multiple.
    line.ascent = height < natural              ? heights.above * height / natural
                  : format_.spacing_is_multiple ? heights.above
                                                : heights.above + std::floor(height - natural);
    return line;
  }

  void KeepOnPaper(TextLine& line) const {
    line.top = std::min(line.top, setting_.paper.bottom - line.height);
  }

  LineRoom GetRoom(const Area& area) const {
    const std::int32_t least = std::min(kNarrowestRoom / 3, area.right - area.left);
    const std::int32_t indent = format_.left_indent + (next_ == 0 ? format_.first_indent : 0);
    // An indent can't use up the room: in an area from 0 to 1000, an indent of 900 is cut to 760,
    // which leaves 240.
    const std::int32_t left = std::max(std::min(area.left + indent, area.right - least), 0);
    const std::int32_t right = std::min(area.right - format_.right_indent, setting_.paper.right);
    return {left, std::max(right, left + std::max(least, 1)), area.left};
  }

  // To the wider side of each, or else below it.
  void AvoidObstacles(const std::vector<qvRect>& obstacles, LineRoom& room,
                      std::int32_t& top) const {
    const LineRoom whole = room;
    // The line isn't broken yet, so the height at its first character stands for all of it.
    const std::int32_t height = GetLineHeight({next_, next_});
    const auto is_in_the_way = [&](const qvRect& obstacle) {
      return !obstacle.Intersected({room.left, top, room.right, top + height}).IsEmpty();
    };
    // The search begins anew after each change, as a line moved down may meet other obstacles. In
    // a room from 0 to 9000 an obstacle from 3000 to 5000 leaves 3000 and 4000, so the line starts
    // at 5000. With less than 720 on both sides it goes below, with its whole room back.
    for (auto found = obstacles.begin();
         (found = std::ranges::find_if(obstacles, is_in_the_way)) != obstacles.end();) {
      const std::int32_t at_left = found->left - room.left, at_right = room.right - found->right;
      if (std::max(at_left, at_right) < kNarrowestRoom) {
        top = found->bottom;
        room = whole;
      } else if (at_left >= at_right) {
        room.right = found->left;
      } else {
        room.left = found->right;
      }
    }
  }

  std::int32_t GetFirstHeight() const { return GetLineHeight({0, 0}); }

  // An exact distance gives way to pictures.
  std::int32_t GetLineHeight(Range range) const {
    const Heights heights = text_->GetHeights(range);
    const auto has_picture = [](const MeasuredText::Span& span) { return span.picture != nullptr; };
    const auto natural = static_cast<std::int32_t>(std::ceil(heights.above + heights.below));
    const std::int32_t spacing = format_.line_spacing;
    // Holds for a positive spacing that is no multiple, which is a least height, and for zero,
    // which leaves the natural one.
    std::int32_t height = std::max(natural, std::abs(spacing));
    if (std::ranges::any_of(text_->GetSpans(range), has_picture)) {
      height = natural;
    } else if (spacing < 0) {
      height = -spacing;
    } else if (spacing > 0 && format_.spacing_is_multiple) {
      // 240 stands for a single line: a natural height of 280 with a spacing of 360 gives 420. Ten
      // lines are the most.
      height = MulDiv(natural, std::min(spacing, 2400), 240);
    }
    // Spacing alone can't make a line higher than the body; only its own content can.
    return std::clamp(std::max(height, format_.least_line_height), 1,
                      std::max(natural, setting_.body.Height()));
  }

  Setting& setting_;
  const Paragraph& paragraph_;
  const ParagraphFormat& format_;
  std::optional<MeasuredText> text_;
  std::size_t next_ = 0;  // beyond the text when all is set
  bool was_offered_ = false;
  bool has_placed_shapes_ = false;
};

}  // namespace

std::unique_ptr<Flow> MakeParagraphFlow(Setting& setting, const Paragraph& paragraph) {
  return std::make_unique<ParagraphFlow>(setting, paragraph);
}

}  // namespace rtf_import
