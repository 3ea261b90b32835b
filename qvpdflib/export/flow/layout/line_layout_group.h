// Lines that follow each other closely. The analysis collects the single-line texts of a page in
// such groups, and puts each group into a column as one element.
#pragma once

#include <map>

#include "export/flow/layout/line_layout.h"

// Whether a text may join a line although it reaches into the line above.
enum class qvLineOverlap { Refused, Allowed };

class LineLayoutGroup : public AdvElement {
 public:
  enum class Answer { Added, Elsewhere, Refused };
  enum class Growth { JoinOnly, NewLines };

  explicit LineLayoutGroup(qvLineOverlap overlap) : overlap_(overlap) {}

  Answer AddObject(const qvRef<qvPDFObject>& text, const qvRect& rect, std::int32_t baseline,
                   Growth growth);

  void Render(qvLayoutRenderer& renderer) const override;
  qvRect GetRect() const override { return bounds_; }
  void Move(std::int32_t dx, std::int32_t dy) override;
  void SetOrigin(std::int32_t x) override;
  // Its lines, each whole: what stands on one baseline belongs together.
  std::vector<std::unique_ptr<AdvElement>> TakeParts() override;

 private:
  using Lines = std::map<std::int32_t, LineLayout>;  // by the baseline of their first text

  Lines::iterator FindLine(std::int32_t baseline);
  bool ReachesIntoLineAbove(Lines::const_iterator line, const qvRect& rect) const;
  bool GrowByLine(const qvRect& rect);

  qvLineOverlap overlap_;
  qvRect bounds_;
  std::int32_t tallest_ = 0;
  Lines lines_;
};
