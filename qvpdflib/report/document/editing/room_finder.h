// Where things go when something on a page needs more room and what stands below it gives way: down
// to a gap across the column that takes the growth up. On a full page all gaps shrink, and what
// belongs to the foot of the page, or to the paper, stays.
#pragma once

#include <array>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "report/document/editing/row_of_line.h"

// Twips that nobody sees.
inline constexpr float qvUnseenShift = 20;

class qvFormatText;
// Without the room that drafts have between their lines.
float qvGetHeightOfLine(const qvFormatText& text);

// What is to move, or to get longer.
struct qvShift {
  qvPDFObject* object;
  qvPointF by;
  // Its upper left corner moves by that, and the other one as above.
  std::optional<qvPointF> of_corner = {};
  // Of the borders of a table that are one polygon: what of it goes down alone, and how far.
  struct Part {
    float top, bottom;
    float by;
  };
  std::vector<Part> parts = {};

  void Apply() const;
};
// Recorded for undo as a level of its own.
void qvApplyShifts(std::span<const qvShift> shifts, qvReportDoc& document);

class qvRoomFinder {
 public:
  // For a paragraph or a table that gets so much higher.
  qvRoomFinder(const qvRectF& paragraph, float line, float by, const qvRectF& paper);
  // All else on the page, in its order.
  void Add(qvPDFObject& object) { objects_.emplace_back(&object); }
  // One that has changed, where it was before.
  void Add(qvPDFObject& object, const qvRectF& former) {
    changed_ = {&object, former};
    Add(object);
  }
  // Null where there is no room.
  std::optional<std::vector<qvShift>> Find();

 private:
  struct Thing {
    const qvPageFigure* figure;
    qvRectF rect;
    bool is_edge = false;   // the lower one of what stands around or beside the paragraph
    bool is_part = false;   // of the borders of a table that are one polygon
    bool is_blank = false;  // as empty paragraphs are: what stands above may cover it
  };
  // In which of many stripes of the paper something stands so far.
  class Reach;

  qvRectF GetPlaceOnLine(const qvPageFigure& figure) const;
  void CollectWordsInForms();
  bool LiesOnWords(const qvRectF& rect) const;
  void Place(const qvPageFigure& figure);
  void PlaceBorders(const qvPageFigure& figure, std::span<const qvRectF> borders);
  bool IsMarkOfPaper(const qvPageFigure& figure) const;
  bool IsHolder(const qvRectF& rect) const;
  bool LiesBehindWords(const qvPageFigure& figure);
  void LeaveRulesOfRow();
  void FindRestOfRow();
  bool GoesOnInRow(const Thing& thing) const;
  std::optional<std::vector<qvShift>> FindInRowOrColumn();
  std::vector<const Thing*> FindLabels(const Thing& value, int& looks) const;
  bool TearsRow(std::span<const qvShift> shifts) const;
  std::optional<std::vector<qvShift>> FindShifts(const qvRectF& column);
  template <class GetDistance>
  std::vector<qvShift> MakeShifts(std::size_t count, GetDistance get_distance) const;
  void CollectBelow(const qvRectF& column);
  bool IsAtFoot(const Thing& thing);
  void LeaveRuleAtFoot();
  std::vector<const Thing*> FindBelow(const Reach& reach, std::size_t first, std::size_t end) const;

  qvRectF paragraph_;
  float line_;
  float by_;
  qvRectF paper_;
  qvRowOfLine row_;
  float end_of_paper_;  // where it can be printed
  float end_ = 0;       // of the room
  // Of the picture around the paragraph, which things leave only where they have no room in it.
  float holder_end_ = std::numeric_limits<float>::infinity();
  int looks_ = 0;  // at what may belong to the foot
  static constexpr int most_looks_behind = 200'000;
  int looks_behind_ = 0;
  std::vector<qvRef<qvPDFObject>> objects_;
  std::pair<const qvPDFObject*, qvRectF> changed_ = {};
  std::vector<qvPageFigure> figures_;
  std::vector<qvPageFigure> words_in_forms_;  // that stay
  std::vector<const qvPageFigure*> texts_;
  std::vector<Thing> things_;
  std::vector<const Thing*> below_;
  std::vector<const Thing*> rest_of_row_;  // beside the room below the paragraph, and staying there
  float least_above_border_ = 0;           // as near as those come to that of their cells
};
