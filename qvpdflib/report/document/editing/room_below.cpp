#include "report/document/editing/room_below.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>

#include "core/text/text_scan.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/document/editing/larger_letters.h"
#include "report/document/editing/rest_of_line.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/comment.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/kept_places.h"

namespace {

constexpr float unseen = 20;  // twips

// In which of many stripes of the paper something stands so far.
class Reach {
 public:
  explicit Reach(const qvRectF& paper)
      : left_(paper.left), width_(std::max(paper.Width(), 1.0f) / is_taken_.size()) {}

  void Add(const qvRectF& rect) {
    const auto [first, last] = FindStripes(rect);
    std::fill(is_taken_.begin() + first, is_taken_.begin() + last + 1, true);
  }
  bool IsAbove(const qvRectF& rect) const {
    const auto [first, last] = FindStripes(rect);
    return std::find(is_taken_.begin() + first, is_taken_.begin() + last + 1, true) !=
           is_taken_.begin() + last + 1;
  }

 private:
  std::pair<std::size_t, std::size_t> FindStripes(const qvRectF& rect) const {
    const auto stripe = [&](float x) {
      const float last = static_cast<float>(is_taken_.size() - 1);
      return static_cast<std::size_t>(std::clamp((x - left_) / width_, 0.0f, last));
    };
    // Columns may stand closer to each other than stripes are wide.
    const float inside = std::min(width_, rect.Width() / 2);
    const std::size_t first = stripe(rect.left + inside);
    return {first, std::max(first, stripe(rect.right - inside))};
  }

  std::array<bool, 256> is_taken_ = {};
  float left_;
  float width_;
};

bool IsText(const qvPDFObject& object) {
  return object.GetType() == qvObjectTypeText;
}

// The frames, rules and tinted boxes of a page.
bool CanStretch(const qvPDFObject& object) {
  const ObjectTypeConstants type = object.GetType();
  return (type == qvObjectTypeFrame || type == qvObjectTypeLine || type == qvObjectTypePolygon) &&
         !object.IsAnnotation() && !object.IsLocked() && object.GetTurn().IsIdentity();
}

// The window of a comment lies over all columns as it likes.
qvRectF GetRectOnPaper(const qvPDFObject& object) {
  const auto* const comment = dynamic_cast<const qvComment*>(&object);
  if (!comment) return object.GetCoveredRect();
  const qvRect mark = comment->GetMarkRect().Normalized();
  return {static_cast<float>(mark.left), static_cast<float>(mark.top),
          static_cast<float>(mark.right), static_cast<float>(mark.bottom)};
}

// What is to move, or to get longer.
struct Shift {
  qvPDFObject* object;
  qvPointF by;
  // Its upper left corner moves by that, and the other one as above.
  std::optional<qvPointF> of_corner = {};

  void Apply() const {
    if (!of_corner) return object->Move(by.x, by.y);
    qvRectF rect = object->GetBoundRect();
    const bool is_mirrored = rect.right < rect.left, is_upside_down = rect.bottom < rect.top;
    rect.left += is_mirrored ? by.x : of_corner->x;
    rect.right += is_mirrored ? of_corner->x : by.x;
    rect.top += is_upside_down ? by.y : of_corner->y;
    rect.bottom += is_upside_down ? of_corner->y : by.y;
    object->Move(rect);
  }
};

// ---- The foot of a page ----

bool IsOnPage(const qvPDFObject& text, const qvReportPage* page) {
  return page && std::ranges::any_of(page->PeekObjects(), [&](const qvRef<qvPDFObject>& other) {
           return IsText(*other) &&
                  other->GetCoveredRect().DistanceOfEdges(text.GetCoveredRect()) < unseen &&
                  other->GetText()->IsEqual(*text.GetText());
         });
}

// Small print, a page number, or what other pages have there, too.
bool IsFooter(const qvPDFObject& object, float line) {
  const auto* const text = dynamic_cast<const qvText*>(&object);
  if (!text) return false;
  const float height = text->IsJoinedParagraph() ? text->FormatText().GetLineHeight()
                                                 : object.GetCoveredRect().Height();
  if (height < 0.9f * line) return true;
  constexpr int most_words = 4;
  const std::u16string words = text->GetText()->ToWide();
  if (qvCountWords(*text->GetText(), false) <= most_words &&
      std::ranges::any_of(words, qvIsAsciiDigit))
    return true;
  const auto index = static_cast<std::size_t>(object.GetPage());
  qvReportDoc& document = *object.GetDocument();
  return IsOnPage(object, document.PeekPage(index + 1)) ||
         (index > 0 && IsOnPage(object, document.PeekPage(index - 1)));
}

// Above that, nothing belongs to the foot of a page.
float GetHighestFoot(const qvRectF& paper) {
  return paper.bottom - 0.12f * paper.Height();
}

// ---- What makes room ----

class RoomFinder {
 public:
  RoomFinder(const qvRectF& paragraph, float line, float by, const qvRectF& paper)
      : paragraph_(paragraph), line_(line), by_(by), paper_(paper), column_(paper) {
    column_.top = paragraph.top;
    column_.bottom = paragraph.bottom;
    row_ = column_;
    constexpr float margin = 360;  // that printers can't reach
    end_of_paper_ = paper.bottom - margin;
  }

  void Add(qvPDFObject& object) { Add(object, GetRectOnPaper(object)); }
  void Add(qvPDFObject& object, const qvRectF& rect) {
    // Letters reach a little into the line above.
    if (rect.top + std::min(rect.Height(), line_) / 2 >= paragraph_.bottom) {
      things_.push_back({&object, rect});
    } else if (rect.bottom > paragraph_.bottom + unseen && rect.bottom < end_of_paper_ &&
               !IsText(object)) {
      if (CanStretch(object) && rect.bottom < GetHighestFoot(paper_))
        things_.push_back({&object, {rect.left, rect.bottom, rect.right, rect.bottom}, true});
      else if (rect.left <= paragraph_.left + unseen && rect.right >= paragraph_.right - unseen)
        holder_end_ = std::min(holder_end_, rect.bottom);
    }
    const bool is_beside =
        rect.top < paragraph_.bottom - unseen && rect.bottom > paragraph_.top + unseen;
    // The bullet or number of the paragraph is no column of its own.
    if (!is_beside || (rect.Width() < 3 * line_ && rect.Height() < 2 * line_)) return;
    for (qvRectF* const room : {&column_, &row_}) {
      if (room == &row_ && IsOfRow(object, rect)) continue;
      if (rect.left >= paragraph_.right - unseen)
        room->right = std::min(room->right, rect.left - unseen);
      if (rect.right <= paragraph_.left + unseen)
        room->left = std::max(room->left, rect.right + unseen);
    }
  }

  // Null where there is no room.
  std::optional<std::vector<Shift>> Find() {
    std::ranges::stable_sort(
        things_, {}, [](const Thing& thing) { return std::pair(thing.rect.top, thing.rect.left); });
    // The rows of a table stay whole where there is room for that.
    std::optional<std::vector<Shift>> shifts = FindShifts(row_);
    return shifts || row_ == column_ ? shifts : FindShifts(column_);
  }

 private:
  struct Thing {
    qvPDFObject* object;
    qvRectF rect;
    bool is_edge = false;  // the lower one of what stands around or beside the paragraph
  };

  // A few words on the first line of the paragraph, or the rule before them.
  bool IsOfRow(const qvPDFObject& object, const qvRectF& rect) const {
    if (!IsText(object)) return rect.Width() < line_ / 2;
    constexpr int most_words = 4;
    return std::fabs(rect.top - paragraph_.top) <= unseen && rect.Height() < 2 * line_ &&
           qvCountWords(*object.GetText(), false) <= most_words;
  }

  std::optional<std::vector<Shift>> FindShifts(const qvRectF& column) {
    CollectBelow(column);
    std::vector<float> gaps;  // across the column, above each of them
    float bottom = paragraph_.bottom;
    for (const Thing* const thing : below_) {
      gaps.push_back(std::max(thing->rect.top - bottom, 0.0f));
      bottom = std::max(bottom, thing->rect.bottom);
    }
    // Letters of the last line may reach a little into the foot of the page.
    const float left_over = end_ - bottom;
    gaps.push_back(left_over > -line_ / 4 ? std::max(left_over, 0.0f) : left_over);
    for (const float least : {line_ / 2, 0.0f}) {
      const auto takes_it = [&](float gap) { return gap - by_ >= std::min(gap, least); };
      const auto found = std::ranges::find_if(gaps, takes_it);
      if (found != gaps.end())
        return MakeShifts(static_cast<std::size_t>(found - gaps.begin()),
                          [&](auto) { return by_; });
    }
    // On a full page, all gaps get smaller by the same part.
    const float room = std::accumulate(gaps.begin(), gaps.end(), 0.0f);
    if (room < by_ || gaps.back() < 0) return {};
    float above = 0;
    return MakeShifts(below_.size(), [&](std::size_t index) {
      above += gaps[index];
      return std::floor(by_ * (1 - above / room));
    });
  }

  template <class GetDistance>
  std::vector<Shift> MakeShifts(std::size_t count, GetDistance get_distance) const {
    std::vector<Shift> shifts;
    for (std::size_t index = 0; index < count; ++index) {
      shifts.push_back({below_[index]->object, {0, get_distance(index)}});
      if (below_[index]->is_edge) shifts.back().of_corner = qvPointF();
    }
    return shifts;
  }

  // What stands in the column, or below something there, down to what can't move.
  void CollectBelow(const qvRectF& column) {
    Reach reach(paper_);
    reach.Add(column);
    below_.clear();
    end_ = end_of_paper_;
    for (std::size_t first = 0, end = 0; first < things_.size(); first = end) {
      while (end < things_.size() && things_[end].rect.top <= things_[first].rect.top + line_ / 6)
        ++end;
      for (const Thing* const thing : FindBelow(reach, first, end)) {
        if (thing->object->IsLocked() || IsAtFoot(*thing)) end_ = std::min(end_, thing->rect.top);
        if (thing->rect.bottom <= holder_end_ + unseen) end_ = std::min(end_, holder_end_);
        if (thing->rect.top >= end_) return LeaveRuleAtFoot();
        below_.push_back(thing);
        reach.Add(thing->rect);
      }
    }
  }

  // As a page number is.
  bool IsAtFoot(const Thing& thing) {
    constexpr int most_looks = 200;
    return !thing.is_edge && thing.rect.top >= GetHighestFoot(paper_) && looks_ < most_looks &&
           ++looks_ && IsFooter(*thing.object, line_);
  }

  void LeaveRuleAtFoot() {
    while (!below_.empty() && !IsText(*below_.back()->object) &&
           below_.back()->rect.top > std::max(GetHighestFoot(paper_), end_ - line_)) {
      end_ = std::min(end_, below_.back()->rect.top);
      below_.pop_back();
    }
  }

  // Of those that begin side by side. The rules of cells that touch are one, and so are the texts
  // of a line.
  std::vector<const Thing*> FindBelow(const Reach& reach, std::size_t first,
                                      std::size_t end) const {
    std::vector<const Thing*> side_by_side;
    for (std::size_t i = first; i < end; ++i)
      side_by_side.push_back(&things_[i]);
    std::ranges::stable_sort(side_by_side, {}, [](const Thing* thing) { return thing->rect.left; });
    std::vector<const Thing*> below;
    for (std::size_t i = 0, next = 0; i < side_by_side.size(); i = next) {
      bool is_below = false;
      float right = side_by_side[i]->rect.right;
      const auto goes_on = [&](const Thing& thing) {
        const bool are_words = IsText(*thing.object) && IsText(*side_by_side[next - 1]->object);
        return thing.rect.left < right + (are_words ? line_ / 2 : unseen);
      };
      for (; next < side_by_side.size() && (next == i || goes_on(*side_by_side[next])); ++next) {
        right = std::max(right, side_by_side[next]->rect.right);
        is_below |= reach.IsAbove(side_by_side[next]->rect);
      }
      if (is_below) std::copy_n(side_by_side.data() + i, next - i, std::back_inserter(below));
    }
    std::ranges::sort(below);  // as they lie in the list
    return below;
  }

  qvRectF paragraph_;
  float line_;
  float by_;
  qvRectF paper_;
  qvRectF column_;      // up to what stands beside the paragraph
  qvRectF row_;         // the same, with the other cells of its row
  float end_of_paper_;  // where it can be printed
  float end_ = 0;       // of the room
  // Of the picture around the paragraph, which things must not leave.
  float holder_end_ = std::numeric_limits<float>::infinity();
  int looks_ = 0;  // at what may belong to the foot
  std::vector<Thing> things_;
  std::vector<const Thing*> below_;
};

// The line is as high as those of the text were before it changed: by that, others are told from
// the foot of the page.
std::optional<std::vector<Shift>> FindShifts(const qvText& text, const qvRectF& former, float line,
                                             float by, const qvMarksOnWords& marks,
                                             qvReportPage& page) {
  RoomFinder finder(former, line, by, qvShownAreaOf(*page.Pdf()));
  for (const qvRef<qvPDFObject>& object : page.GetObjects()) {
    if (object.get() != &text && !(object->IsAnnotation() && marks.Has(*object)))
      finder.Add(*object);
  }
  return finder.Find();
}

// Recorded for undo as a level of its own.
void Apply(std::span<const Shift> shifts, qvReportDoc& document) {
  if (shifts.empty()) return;
  qvReportPage::Objects moved;
  for (const Shift& shift : shifts)
    moved.emplace_back(shift.object);
  qvUndoManager::Objects recorded;
  for (const qvRef<qvPDFObject>& object : moved)
    recorded.push_back(object.get());
  // As whole objects, so that an undo leaves them as their file has them.
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordChange(recorded);
  qvSettleLinks(moved);
  for (const Shift& shift : shifts)
    shift.Apply();
}

void Apply(std::span<const qvLeaderChange> leaders, qvReportDoc& document) {
  if (leaders.empty()) return;
  qvUndoManager::Objects changed;
  for (const qvLeaderChange& change : leaders)
    changed.push_back(change.leader.get());
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordChange(changed);
  std::ranges::for_each(leaders, qvChangeLeader);
}

}  // namespace

// ---- Tables ----

namespace {

constexpr float line_of_table = 240;

// Something that is no part of it. The sides of a box around it may stand a little beside it.
bool LiesInTable(const qvPDFObject& object, const qvRectF& table) {
  const qvRectF rect = object.GetCoveredRect();
  const bool is_side = rect.Width() < 3 * unseen && CanStretch(object);
  const float reach = is_side ? line_of_table / 2 : -unseen;
  return object.GetType() != qvObjectTypeTable && !object.IsLocked() &&
         rect.left < table.right + reach && rect.right > table.left - reach &&
         rect.top < table.bottom - unseen && rect.bottom > table.top + unseen &&
         rect.bottom < table.bottom + line_of_table;
}

// Of both corners; of what can't stretch only the first one counts.
void AddShift(qvPDFObject& object, qvPointF of_corner, qvPointF of_other,
              std::vector<Shift>& shifts) {
  if (CanStretch(object) && of_corner != of_other)
    shifts.push_back({&object, of_other, of_corner});
  else if (of_corner != qvPointF())
    shifts.push_back({&object, of_corner});
}

}  // namespace

float qvShiftOfRows::At(float y) const {
  const auto next = std::ranges::upper_bound(steps, y, {}, &Step::from);
  return next == steps.begin() ? 0 : std::prev(next)->by;
}

float qvShiftOfRows::OfEdge(float y) const {
  return y < edges_from ? 0 : At(std::max(y, steps.front().from));
}

std::vector<qvLooseThing> qvFindLooseThings(const qvTable& table) {
  std::vector<qvLooseThing> things;
  const qvRectF area = table.GetBoundRect().Normalized();
  qvReportPage& page = *table.GetDocument()->GetPage(static_cast<std::size_t>(table.GetPage()));
  for (const qvRef<qvPDFObject>& object : page.GetObjects()) {
    if (LiesInTable(*object, area))
      things.push_back({object->GetCoveredRect(), CanStretch(*object)});
  }
  return things;
}

bool qvMakeRoomForRows(qvTable& table, const qvShiftOfRows& shift) {
  qvReportDoc& document = *table.GetDocument();
  qvReportPage* const page = document.GetPage(static_cast<std::size_t>(table.GetPage()));
  if (!page || !page->Pdf()) return true;
  const qvRectF area = table.GetBoundRect().Normalized();
  const float below = shift.At(area.bottom);
  RoomFinder finder(area, line_of_table, below, qvShownAreaOf(*page->Pdf()));
  std::vector<Shift> shifts;
  for (const qvRef<qvPDFObject>& object : page->GetObjects()) {
    if (object.get() == &table) continue;
    if (!LiesInTable(*object, area)) {
      finder.Add(*object);
      continue;
    }
    const auto [left, top, right, bottom] = object->GetCoveredRect();
    if (CanStretch(*object))
      AddShift(*object, {0, shift.OfEdge(top)}, {0, shift.OfEdge(bottom)}, shifts);
    else
      AddShift(*object, {0, shift.At((top + bottom) / 2)}, {}, shifts);
  }
  if (below > 0) {
    const auto further_down = finder.Find();
    if (!further_down) return false;
    std::ranges::copy(*further_down, std::back_inserter(shifts));
  }
  Apply(shifts, document);
  return true;
}

float qvShiftOfColumns::At(float x) const {
  const float moved = x <= from + unseen ? std::min(x, from + by) : x + by;
  return left + (moved - left) * scale - x;
}

void qvMoveWithColumns(qvTable& table, const qvShiftOfColumns& shift) {
  qvReportDoc& document = *table.GetDocument();
  const qvRectF area = table.GetBoundRect().Normalized();
  std::vector<Shift> shifts;
  for (const qvRef<qvPDFObject>& object :
       document.GetPage(static_cast<std::size_t>(table.GetPage()))->GetObjects()) {
    if (!LiesInTable(*object, area)) continue;
    const auto [left, top, right, bottom] = object->GetCoveredRect();
    if (CanStretch(*object))
      AddShift(*object, {shift.At(left), 0}, {shift.At(right), 0}, shifts);
    else
      AddShift(*object, {shift.At((left + right) / 2), 0}, {}, shifts);
  }
  Apply(shifts, document);
}

float qvFindEndBeside(const qvTable& table) {
  const qvReportPage& page =
      *table.GetDocument()->GetPage(static_cast<std::size_t>(table.GetPage()));
  const qvRectF area = table.GetBoundRect().Normalized();
  float end = page.Pdf() ? qvShownAreaOf(*page.Pdf()).right : area.right;
  for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
    const qvRectF rect = object->GetCoveredRect();
    if (rect.left >= area.right - unseen && rect.top < area.bottom && rect.bottom > area.top &&
        !LiesInTable(*object, area))
      end = std::min(end, rect.left - unseen);
  }
  return end;
}

bool qvHasRoomBelow(const qvText& text, float growth) {
  qvReportPage* const page = text.GetDocument()->GetPage(static_cast<std::size_t>(text.GetPage()));
  if (!page || !page->Pdf()) return true;
  const qvRectF box = text.GetBoundRect().Normalized();
  const float line = std::min(text.FormatText().GetLineHeight(), box.Height());
  return FindShifts(text, box, line, growth, qvMarksOnWords(text), *page).has_value();
}

qvRoomBelow::qvRoomBelow(qvPDFObject& object) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->IsInDocument() || !text->GetTurn().IsIdentity()) return;
  // A line may become a paragraph, or go elsewhere.
  paragraph_ = qvRef<qvText>(text);
  former_ = text->GetBoundRect().Normalized();
  former_text_ = *text->GetFormattedText();
  font_ = text->GetTextFont();
  layout_ = text->GetTextLayout();
  qvReportPage* const page =
      text->GetDocument()->PeekPage(static_cast<std::size_t>(text->GetPage()));
  const bool may_be_marked = page && page->Pdf() && page->Pdf()->GetAnnotCount() > 0;
  if (text->IsJoinedParagraph() || may_be_marked) marks_ = qvMarksOnWords(*text);
}

void qvRoomBelow::EndLineAt(float side) {
  former_.left = std::min(former_.left, side);
  former_.right = std::max(former_.right, side);
}

bool qvRoomBelow::IsPaused() const {
  if (!paragraph_ || !paragraph_->IsInDocument()) return false;
  const qvUndoManager* const undo = paragraph_->GetDocument()->GetUndoManager();
  return undo && undo->IsEnabled() && !undo->IsRecording();
}

bool qvRoomBelow::HasOtherLook() const {
  const FString& text = *paragraph_->GetFormattedText();
  const qvTextLayout layout = paragraph_->GetTextLayout();
  if (!font_.GetKey().IsEqual(paragraph_->GetTextFont().GetKey()) ||
      layout.character_spacing != layout_.character_spacing ||
      layout.word_spacing != layout_.word_spacing ||
      layout.horizontal_scale != layout_.horizontal_scale ||
      text.GetRunCount() != former_text_.GetRunCount())
    return true;
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo now = text.GetRun(i), then = former_text_.GetRun(i);
    if (now.first != then.first || now.format.GetFont() != then.format.GetFont()) return true;
  }
  return false;
}

// Not because somebody has drawn its box wider. Blanks cover nothing.
bool qvRoomBelow::HasOtherWidth() const {
  const qvString& words = *paragraph_->GetText();
  return !words.IsEqual(former_text_.GetPlainText()) ||
         (HasOtherLook() && words.ToWide().find_first_not_of(u' ') != std::u16string::npos);
}

void qvRoomBelow::PushInGaps(const qvReportPage& page, std::vector<qvPushed>& pushed) const {
  if (!paragraph_->GetText()->IsEqual(former_text_.GetPlainText())) return;
  const qvLineColumns before = qvFindColumns(former_text_, font_, layout_);
  if (!before.HasAny()) return;
  const qvLineColumns now = qvFindColumns(*paragraph_->GetFormattedText(),
                                          paragraph_->GetTextFont(), paragraph_->GetTextLayout());
  const float left = paragraph_->GetBoundRect().Normalized().left;
  for (std::size_t first = 0, end = 0; first < before.is_wide.size(); first = end + 1) {
    for (end = first; end < before.is_wide.size() && before.is_wide[end];)
      ++end;
    if (end == first || end == before.is_wide.size()) continue;
    qvRectF words = former_;
    words.right = former_.left + before.places[first];
    const float by = left + now.places[first] - words.right;
    for (const qvPushed& text :
         qvFindPushedInGap(*paragraph_, words, by, left + now.places[end], page))
      pushed.push_back(text);
  }
}

float qvRoomBelow::GetFormerLine() const {
  const float line = qvFormatText(former_text_, font_, layout_).GetLineHeight();
  return std::min(line, paragraph_->FormatText().GetLineHeight());
}

// Larger letters need room above them, too: the line goes down with all that stands beside and
// below it. Answers how far.
float qvRoomBelow::PartLines(qvReportPage& page) const {
  const float former_em = qvGetLargestEm(former_text_, font_);
  const float em = qvGetLargestEm(*paragraph_->GetFormattedText(), paragraph_->GetTextFont());
  if (em < former_em + 1) return 0;
  const auto [above, below] = qvFindCovered(*paragraph_, former_em, page);
  const auto move = [&](float from, float by) {
    qvRectF edge = former_;
    edge.top = edge.bottom = from;
    RoomFinder finder(edge, GetFormerLine(), std::ceil(by), qvShownAreaOf(*page.Pdf()));
    for (const qvRef<qvPDFObject>& object : page.GetObjects()) {
      const bool is_text = object == paragraph_;
      if (is_text || (object->IsAnnotation() && marks_.Has(*object)))
        is_text&& from < former_.bottom ? finder.Add(*object, former_) : void();
      else
        finder.Add(*object);
    }
    const auto shifts = finder.Find();
    if (shifts) Apply(*shifts, *paragraph_->GetDocument());
    return shifts.has_value();
  };
  if (below > 0) move(former_.bottom, below);
  return above > 0 && move(former_.top, above) ? std::ceil(above) : 0;
}

bool qvRoomBelow::Make() const {
  return IsPaused() || MakeNow();
}

void qvRoomBelow::MakeUnrecorded() const {
  if (IsPaused()) MakeNow();
}

bool qvRoomBelow::MakeNow() const {
  if (!paragraph_ || !paragraph_->IsInDocument()) return true;
  qvReportDoc& document = *paragraph_->GetDocument();
  qvReportPage* const page = document.GetPage(static_cast<std::size_t>(paragraph_->GetPage()));
  if (!page || !page->Pdf()) return true;
  const bool is_paragraph = paragraph_->IsJoinedParagraph();
  qvRectF now = paragraph_->GetBoundRect().Normalized();
  const bool pushes = !is_paragraph && HasOtherWidth();
  marks_.Follow(*paragraph_);
  std::optional<std::vector<Shift>> shifts;
  bool has_room = true;
  if (pushes) {
    qvRestOfLine rest = qvFindRestOfLine(*paragraph_, former_, *page, qvMayWrap::Yes);
    if (rest.new_line > 0) {
      shifts = FindShifts(*paragraph_, rest.line, GetFormerLine(), rest.new_line, marks_, *page);
      if (!shifts) rest = qvFindRestOfLine(*paragraph_, former_, *page, qvMayWrap::No);
    }
    if (!shifts) shifts.emplace();
    PushInGaps(*page, rest.pushed);
    for (const auto& [object, to_right, wraps] : rest.pushed) {
      std::erase_if(*shifts, [&](const Shift& shift) { return shift.object == object; });
      shifts->push_back({object, {to_right, wraps ? rest.new_line : 0}});
    }
    has_room = rest.has_room;
    Apply(rest.leaders, document);
  }
  if (shifts) Apply(*shifts, document);
  qvRectF former = former_;
  if (const float down = PartLines(*page); down > 0) {
    former = former.Offset(0, down);
    now = paragraph_->GetBoundRect().Normalized();
    marks_.Follow(*paragraph_);
  }
  const float by = std::ceil(std::min(now.bottom - former.bottom, now.Height() - former.Height()));
  if (by > unseen && is_paragraph) {
    shifts = FindShifts(*paragraph_, former, GetFormerLine(), by, marks_, *page);
    if (shifts) Apply(*shifts, document);
  }
  return has_room;
}
