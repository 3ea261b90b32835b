#include "report/document/editing/long_line.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

#include "core/text/text_scan.h"
#include "core/text/written_number.h"
#include "fonts/glyph_gaps.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/document/editing/cells_of_row.h"
#include "report/document/editing/page_figures.h"
#include "report/document/editing/rest_of_line.h"
#include "report/document/editing/surroundings.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/text/object/text.h"

namespace {

using Across = qvTextLayout::Across;

constexpr float infinite = std::numeric_limits<float>::infinity();
constexpr float alike = 20;  // twips

bool IsAlike(float a, float b) {
  return std::fabs(a - b) <= alike;
}

// Neither a date nor a plain number, of which many columns end alike.
bool IsAmount(const std::u16string& words) {
  const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(words);
  return number && (number->HasCents() || number->kind == qvWrittenNumber::Kind::Amount ||
                    number->kind == qvWrittenNumber::Kind::Percentage);
}

class LongLine {
 public:
  LongLine(const qvText& line, qvWholeLine whole, const qvRectF& paper)
      : line_(line),
        own_(line.GetBoundRect().Normalized()),
        whole_(std::move(whole)),
        paper_(paper) {
    const std::size_t end = whole_.words.find_last_not_of(u' ') + 1;
    blanks_behind_ = static_cast<float>(whole_.words.size() - end) * own_.Height() / 4;
    whole_.words.resize(end);
  }

  void Add(const qvPDFObject& object) {
    const qvRectF box = object.GetBoundRect().Normalized();
    const float near = 3 * own_.Height();
    AddFar(object);
    if (&object == &line_ || box.top > own_.bottom + near || box.bottom < own_.top - near) return;
    if (const auto* const text = dynamic_cast<const qvText*>(&object))
      AddText(*text);
    else if (MayStandInTheWay(object) || IsFormBeside(object, box))
      AddFigure(object.GetCoveredRect());
    else if (IsSeen(object))
      std::ranges::for_each(qvGetBorders(object), std::bind_front(&LongLine::AddFigure, this));
  }

  // What only shows the width of the page and its columns.
  void AddFar(const qvPDFObject& object) {
    if (&object == &line_) return;
    const qvRectF rect = object.GetBoundRect().Normalized();
    if (object.GetType() != qvObjectTypeText) {
      if (rect.Height() <= own_.Height() / 2) return;
      std::vector<qvRectF> figures = qvGetBorders(object);
      if (figures.empty()) figures = {rect};
      const auto is_high = [&](const qvRectF& one) { return one.Height() > own_.Height() / 2; };
      std::ranges::copy_if(figures, std::back_inserter(high_figures_), is_high);
      return;
    }
    words_.left = std::min(words_.left, rect.left);
    words_.right = std::max(words_.right, rect.right);
    const auto& text = static_cast<const qvText&>(object);
    is_in_sum_ |= IsAlike(rect.right, whole_.box.right) && !IsBeside(rect) &&
                  IsAmount(text.GetText()->ToWide());
    if (text.IsJoinedParagraph()) paragraphs_.push_back(&text);
  }

  // Of the prose to which the line belongs, where two pairs of lines have it.
  float FindLineDistance() {
    if (!IsProse(qvString::FromWide(whole_.words), whole_.box)) return 0;
    std::vector<float> distances;
    prose_ends_.push_back(own_.bottom);
    std::ranges::sort(prose_ends_);
    for (std::size_t i = 1; i < prose_ends_.size(); ++i)
      distances.push_back(prose_ends_[i] - prose_ends_[i - 1]);
    const auto own = std::ranges::lower_bound(prose_ends_, own_.bottom) - prose_ends_.begin();
    for (const std::ptrdiff_t near : {own, own - 1}) {
      if (near < 0 || near >= std::ssize(distances)) continue;
      const float distance = distances[static_cast<std::size_t>(near)];
      const auto is_same = [&](float other) { return IsAlike(other, distance); };
      if (distance > own_.Height() / 2 && distance <= nearest_line_ + alike &&
          std::ranges::count_if(distances, is_same) > 1)
        return distance;
    }
    return 0;
  }

  std::optional<qvLongLine> Find(float width, float word) {
    CompareWithNearLines();
    for (const qvRectF& cell : qvFindCellsOfTwoLines(half_beside_, own_))
      AddBeside(cell);
    BoundByTexts();
    BoundByFigures();
    const Sides column = FindColumn();
    const Across alignment = FindAlignment(column);
    LeaveOutLeaders();
    // A full cell still takes a letter more. What goes on with the text stands nearer to its
    // border.
    const float line = own_.Height();
    const qvRectF& whole = whole_.box;
    const auto keep_off = [&](float side, float own) {
      return std::min(std::fabs(own - side) / 2, line / 3);
    };
    const float from_left = std::min(
        whole.left, std::max({column.left, figures_.left + keep_off(figures_.left, whole.left),
                              texts_.left + keep_off(texts_.left, whole.left)}));
    const float until_others = std::min(figures_.right - keep_off(figures_.right, whole.right),
                                        texts_.right - keep_off(texts_.right, whole.right));
    const float from_right = std::max(whole.right, std::min(column.right, until_others));
    if (whole_.has_more_texts) {
      const auto place = FindInLine(width, alignment, from_left, from_right);
      // Before others, a text wraps only where it is too long for the paper itself.
      const bool is_last = whole_.box.right <= own_.right + alike;
      const bool fits = !is_last && own_.left + width <= paper_.right - unprintable;
      if (place || fits || whole_.is_from_right) return place;
    } else if (alignment == Across::Right) {
      const float left = std::max(std::min(from_left, own_.right - word), paper_.left);
      return qvLongLine{left, own_.right, alignment, own_.right - width >= paper_.left, left};
    } else if (alignment == Across::Center) {
      const float middle = (own_.left + own_.right) / 2;
      const float most = std::min(middle - paper_.left, paper_.right - middle);
      const float half =
          std::min(std::max(std::min(middle - from_left, from_right - middle), word / 2), most);
      return qvLongLine{middle - half, middle + half, alignment, width / 2 <= most, middle - half};
    }
    const bool ends_at_paper = !is_in_paragraphs_ && from_right == column.right;
    // A letter or two in the margin do less harm than a word on a line of its own.
    const float end =
        ends_at_paper ? paper_.right - unprintable
                      : std::min({column.right + line, until_others, paper_.right - unprintable});
    const float farthest = std::max(from_right, end) + alike;
    if (own_.left + width <= farthest || own_.right > paper_.right) return {};
    // The texts before it need their room.
    const float before = own_.left - whole_.box.left;
    const float begin =
        begins_alike_ ? own_.left : std::min(std::max(from_left, paper_.left) + before, own_.left);
    if (is_late_ && own_.right - width >= begin)
      return qvLongLine{begin, own_.right, Across::Right, true, begin};
    const float widest = std::min(own_.left + word, std::max(paper_.right, from_right));
    return qvLongLine{own_.left, std::max(from_right, widest), Across::Left,
                      own_.left + width <= paper_.right, begin};
  }

 private:
  // The other texts give way (rest_of_line.h).
  std::optional<qvLongLine> FindInLine(float width, Across alignment, float from_left,
                                       float from_right) const {
    const float before = own_.left - whole_.box.left, behind = whole_.box.right - own_.right;
    const float growth = width - own_.Width();
    const float to_left = alignment == Across::Right    ? growth
                          : alignment == Across::Center ? growth / 2
                                                        : 0;
    float left = own_.left - to_left;
    const bool has_room = left - before >= from_left && left + width + behind <= from_right;
    if (to_left == 0) return {};
    if (!has_room && growth > 0 && !whole_.is_from_right) {
      // Before the mark of a note, a number takes what there is.
      left = std::max(left, from_left + before);
      if (behind <= alike || left > own_.left - alike || !qvIsNumberInTable(whole_.words))
        return {};
    }
    return qvLongLine{left, left + width, alignment, true, left};
  }

  struct Sides {
    float left = -infinite;
    float right = infinite;
  };
  static constexpr float unprintable = 360;  // at the edges of the paper

  static bool IsSeen(const qvPDFObject& object) {
    constexpr COLORREF white = 0xFFFFFF;
    const qvFill& fill = object.GetFill();
    return object.GetPen().IsVisible() || (fill.IsVisible() && fill.color != white);
  }

  // What follows without a gap goes on with the line.
  bool IsFormBeside(const qvPDFObject& object, const qvRectF& box) const {
    const float gap = std::max(box.left - own_.right, own_.left - box.right);
    return qvIsLineInForm(object, own_.Height()) &&
           qvIsWideGap(gap, own_.Height(), own_.Height() / 4);
  }

  // Links and marks lie on words, and what isn't straight belongs to a drawing.
  static bool MayStandInTheWay(const qvPDFObject& object) {
    switch (object.GetType()) {
      case qvObjectTypeLine:
        return IsSeen(object) && std::min(std::fabs(object.GetBoundRect().Width()),
                                          std::fabs(object.GetBoundRect().Height())) <= alike;
      case qvObjectTypeFrame:
        return IsSeen(object);
      case qvObjectTypePicture:
      case qvObjectTypeTable:
        return true;
      default:
        return dynamic_cast<const qvFieldWidget*>(&object) != nullptr;
    }
  }

  bool IsBeside(const qvRectF& rect) const {
    const float middle = (rect.top + rect.bottom) / 2;
    const float shared = std::min(rect.bottom, own_.bottom) - std::max(rect.top, own_.top);
    return shared > own_.Height() / 5 ||
           (middle > own_.top + own_.Height() / 4 && middle < own_.bottom);
  }

  // Some languages have few blanks.
  bool IsProse(const qvString& text, const qvRectF& rect) const {
    constexpr int most_words = 4, widest = 12;  // lines
    return qvCountWords(text, false) > most_words || rect.Width() > widest * own_.Height();
  }

  // In a table they stand on one line; other columns have whole lines of words. The cross of a form
  // stands across the line's middle, however large it is.
  bool IsOtherColumn(const qvText& text, const qvRectF& rect) const {
    const float middle = (own_.top + own_.bottom) / 2;
    return (rect.top < middle && rect.bottom > middle) || IsAlike(rect.top, own_.top) ||
           IsAlike(rect.bottom, own_.bottom) || text.IsJoinedParagraph() ||
           IsProse(*text.GetText(), rect);
  }

  void AddBeside(const qvRectF& rect) {
    if (rect.left >= own_.right - alike)
      next_texts_.push_back(rect);
    else if (rect.right <= own_.left + alike)
      former_texts_.push_back(rect);
  }

  void AddText(const qvText& text) {
    if (!text.GetTurn().IsIdentity() || !text.HasValidText()) return;
    const qvRectF rect = qvGetBoxOfWords(text);
    if (rect.Width() == 0) return;
    if (IsBeside(rect)) {
      if (IsOtherColumn(text, rect))
        AddBeside(rect);
      else
        half_beside_.push_back(rect);
      return;
    }
    const float lines_between =
        std::fabs(rect.top + rect.bottom - own_.top - own_.bottom) / 2 / own_.Height();
    if (lines_between <= 2.5f) near_texts_.push_back(rect);
    if (rect.left >= own_.right || rect.right <= own_.left) return;
    nearest_line_ = std::min(nearest_line_, std::fabs(rect.bottom - own_.bottom));
    if (IsProse(*text.GetText(), rect) && IsAlike(rect.Height(), own_.Height()))
      prose_ends_.push_back(rect.bottom);
  }

  // The texts above and below as lines. Many files have a text for each word, or each letter.
  std::vector<qvRectF> JoinNearLines() {
    std::ranges::sort(near_texts_, {}, &qvRectF::left);
    std::vector<qvRectF> lines;
    for (const qvRectF& text : near_texts_) {
      const auto goes_on = [&](const qvRectF& line) {
        return std::fabs(text.bottom - line.bottom) <= own_.Height() / 4 &&
               !qvIsWideGap(text.left - line.right, own_.Height(), own_.Height() / 4);
      };
      const auto line = std::ranges::find_if(lines, goes_on);
      if (line == lines.end())
        lines.push_back(text);
      else
        *line = line->United(text);
    }
    return lines;
  }

  void CompareWithNearLines() {
    // The lines of a justified paragraph do both, and so do equal numbers below each other.
    const qvRectF& own = whole_.box;
    const bool is_prose = IsProse(qvString::FromWide(whole_.words), own);
    for (const qvRectF& line : JoinNearLines()) {
      if (line.right < own.left || line.left > own.right) continue;
      const bool begins_alike = IsAlike(line.left, own.left),
                 ends_alike = IsAlike(line.right, own.right);
      begins_alike_ |= begins_alike && (!ends_alike || is_prose);
      ends_alike_ |= ends_alike && !begins_alike;
      const float before = line.left - own.left, behind = own.right - line.right;
      has_same_middle_ |=
          std::fabs(before) > own.Height() / 2 && std::fabs(before - behind) <= own.Height() / 4;
    }
  }

  void AddFigure(const qvRectF& rect) {
    if (IsBeside(rect) && !IsOfItsWords(rect)) figures_beside_.push_back(rect);
  }

  // A line may go on in several texts, up to another column.
  void BoundByTexts() {
    std::ranges::sort(next_texts_, {}, &qvRectF::left);
    float end = own_.right;
    const auto other = std::ranges::find_if(next_texts_, [&](const qvRectF& next) {
      const float gap = next.left - std::exchange(end, std::max(end, next.right));
      return qvIsWideGap(gap, own_.Height(), own_.Height() / 4);
    });
    if (other != next_texts_.end()) texts_.right = other->left;
    next_texts_.erase(other, next_texts_.end());
    std::ranges::sort(former_texts_, std::greater(), &qvRectF::right);
    float begin = own_.left;
    const auto former = std::ranges::find_if(former_texts_, [&](const qvRectF& next) {
      const float gap = std::exchange(begin, std::min(begin, next.left)) - next.right;
      return qvIsWideGap(gap, own_.Height(), own_.Height() / 4);
    });
    if (former != former_texts_.end()) texts_.left = former->right;
  }

  void BoundByFigures() {
    const auto underlines = [](const qvRectF& figure, const qvRectF& text) {
      return figure.Height() <= alike && figure.left >= text.left - alike &&
             figure.right <= text.right + alike;
    };
    for (const qvRectF& figure : figures_beside_) {
      if (std::ranges::none_of(next_texts_, std::bind_front(underlines, figure))) BoundBy(figure);
    }
  }

  // Words may run onto the line that leads to a page number, or on which somebody is to write.
  void LeaveOutLeaders() {
    const float foot = own_.top + 0.6f * own_.Height();
    const auto leads = [&](const qvRectF& figure) {
      return figure.Height() <= alike && figure.top > foot;
    };
    if (std::erase_if(figures_beside_, leads) == 0) return;
    figures_ = {};
    BoundByFigures();
  }

  void BoundBy(const qvRectF& rect) {
    const auto bound = [&](float& side, float where, qvRectF& figure) {
      side = where;
      figure = rect;
    };
    const bool is_around =
        rect.left <= own_.left + alike && rect.right >= own_.right - blanks_behind_ - alike;
    const float left = is_around ? rect.left : rect.right;
    const float right = is_around ? rect.right : rect.left;
    if (left <= own_.left + alike && left > figures_.left) bound(figures_.left, left, at_left_);
    if (right >= own_.right - blanks_behind_ - alike && right < figures_.right)
      bound(figures_.right, right, at_right_);
  }

  // An underline, or a tint as wide as the words. But light ones can't be read beside theirs.
  bool IsOfItsWords(const qvRectF& rect) const {
    const bool is_across = rect.left < own_.right - alike && rect.right > own_.left + alike;
    const float high = own_.Height() / 4;
    return is_across && (rect.top > own_.top + high || rect.bottom < own_.bottom - high ||
                         (rect.Width() < own_.Width() + own_.Height() && !IsLight()));
  }

  bool IsLight() const {
    const COLORREF color = line_.GetTextStyle().color;
    constexpr std::uint32_t light = 200;
    return (color & 255) > light && (color >> 8 & 255) > light && (color >> 16 & 255) > light;
  }

  // A page may have a rule at its side, or a frame around all.
  bool IsInSameCell(const qvRectF& paragraph) const {
    const auto is_in = [&](float side, const qvRectF& figure) {
      return std::isinf(side) ||
             (paragraph.top >= figure.top - alike && paragraph.bottom <= figure.bottom + alike);
    };
    return is_in(figures_.left, at_left_) && is_in(figures_.right, at_right_);
  }

  // In a cell of its own, or beside a picture, a paragraph has another width than its column.
  bool IsConfined(const qvRectF& paragraph) const {
    return std::ranges::any_of(high_figures_, [&](const qvRectF& figure) {
      const bool reaches_line = figure.top < own_.bottom && figure.bottom > own_.top;
      return !reaches_line && figure.top < paragraph.bottom - alike &&
             figure.bottom > paragraph.top + alike;
    });
  }

  // Lines begin or end where those of their column do, or stand in its middle.
  bool StandsIn(const qvRectF& column) const {
    const float before = whole_.box.left - column.left, behind = column.right - whole_.box.right;
    return before >= -own_.Height() && behind >= -alike &&
           (before < column.Width() / 4 || behind <= alike ||
            std::fabs(before - behind) <= 3 * alike);
  }

  // That of the nearest paragraph that has lines enough to tell.
  Sides FindColumn() {
    const auto distance = [&](const qvText* text) {
      const qvRectF rect = text->GetBoundRect().Normalized();
      return std::max(rect.top - own_.bottom, own_.top - rect.bottom);
    };
    std::ranges::sort(paragraphs_, {}, distance);
    int looks = 50;
    for (const qvText* const text : paragraphs_) {
      const qvRectF rect = text->GetBoundRect().Normalized();
      if (!StandsIn(rect) || !IsInSameCell(rect) || IsConfined(rect)) continue;
      if (--looks < 0) break;
      const bool tells = text->GetTextLayout().horizontal == Across::Justify ||
                         text->FormatText().GetLines().size() > 2;
      if (!tells) continue;
      is_in_paragraphs_ = true;
      return {rect.left, rect.right};
    }
    // The margins of a page may show at one side only.
    constexpr auto widest_margin = static_cast<float>(qvTwipsPerInch);
    const float first = std::min(words_.left, own_.left), last = std::max(words_.right, own_.right);
    const float at_left = std::clamp(first - paper_.left, 0.0f, widest_margin);
    const float at_right = std::clamp(paper_.right - last, 0.0f, widest_margin);
    return {std::max(std::min(first, paper_.left + at_right), paper_.left),
            std::min(std::max(last, paper_.right - at_left), paper_.right)};
  }

  bool IsBehindCheckBox() const {
    const float line = own_.Height();
    return own_.left - figures_.left <= line && at_left_.right <= own_.left + alike &&
           at_left_.Width() >= line / 2 && at_left_.Width() <= 2 * line &&
           at_left_.Height() <= 2 * line;
  }

  bool IsInMiddleOf(float left, float right) const {
    const float before = whole_.box.left - left, behind = right - whole_.box.right;
    return before > 1.5f * own_.Height() && std::fabs(before - behind) <= 3 * alike;
  }

  Across FindAlignment(const Sides& column) {
    const Across given = line_.GetTextLayout().horizontal;
    if (given == Across::Right || given == Across::Center) return given;
    if (IsBehindCheckBox()) return Across::Left;
    if (whole_.has_more_texts && whole_.is_from_right) return Across::Right;
    if (begins_alike_) return Across::Left;
    if (has_same_middle_ && !ends_alike_) return Across::Center;
    const qvRectF& own = whole_.box;
    const float left = std::max(column.left, figures_.left);
    const float right = std::min(column.right, figures_.right);
    const bool is_free = left == column.left && right == column.right;
    const bool is_on_paper = !is_in_paragraphs_ && is_free;
    const bool is_in_column =
        is_on_paper ? IsInMiddleOf(words_.left, words_.right) : IsInMiddleOf(left, right);
    if (is_in_column ||
        (is_free && !IsAlike(own.left, words_.left) && IsInMiddleOf(paper_.left, paper_.right)))
      return Across::Center;
    if (whole_.is_from_right) return Across::Right;
    // Beyond the middle of its own room, or one number of many below each other.
    const float begin = std::max(left, texts_.left);
    is_late_ = own.left > (begin + right) / 2;
    const bool is_amount = IsAmount(whole_.words);
    const bool is_word = is_amount || whole_.words.find(u' ') == std::u16string::npos;
    if ((ends_alike_ && (is_late_ || is_word)) || (is_in_sum_ && is_amount)) return Across::Right;
    // The only number of its column.
    const bool leans_right = figures_.right - own.right < own.left - figures_.left;
    if (leans_right && !std::isinf(figures_.left) && qvIsNumberInTable(whole_.words))
      return Across::Right;
    const float near = std::isinf(figures_.right) ? alike : own.Height();
    // Another line may run into the margin.
    const bool has_same_margins =
        is_on_paper && IsAlike(paper_.right - own.right, words_.left - paper_.left);
    return is_late_ && (right - own.right <= near || has_same_margins) ? Across::Right
                                                                       : Across::Left;
  }

  const qvText& line_;
  qvRectF own_;
  qvWholeLine whole_;        // as it was, without the blanks behind its words
  float blanks_behind_ = 0;  // which may lie on the border of a cell
  qvRectF paper_;
  Sides words_{infinite, -infinite};  // of all others on the page
  Sides texts_;                       // beside the line, and not going on with it
  Sides figures_;                     // the same, or around it
  qvRectF at_left_, at_right_;        // these figures
  bool begins_alike_ = false;         // as a line above or below
  bool ends_alike_ = false;
  bool has_same_middle_ = false;  // and another width
  bool is_in_sum_ = false;        // ends as an amount, wherever that stands
  bool is_late_ = false;          // begins beyond the middle of its room, and as no line near it
  bool is_in_paragraphs_ = false;
  std::vector<const qvText*> paragraphs_;
  std::vector<qvRectF> high_figures_;
  std::vector<qvRectF> figures_beside_;
  std::vector<qvRectF> near_texts_;    // above and below
  float nearest_line_ = infinite;      // how far the ends of two lines are from each other
  std::vector<float> prose_ends_;      // of whole lines of words there
  std::vector<qvRectF> half_beside_;   // a little higher or lower than the line
  std::vector<qvRectF> next_texts_;    // to the right, and then those with which the line goes on
  std::vector<qvRectF> former_texts_;  // to the left
};

}  // namespace

std::optional<qvLongLine> qvFindPlaceForLongLine(const qvText& line, const qvString& former_words,
                                                 float width, float word) {
  const qvRectF former = line.GetBoundRect().Normalized();
  if (std::fabs(width - former.Width()) <= 1 || !line.IsInDocument() ||
      !line.GetTurn().IsIdentity())
    return {};
  const qvSurroundings around(line);
  if (around.AreUnknown()) return {};
  LongLine place(line, qvFindWholeLine(line, former_words, former, around), around.GetPaper());
  const std::vector<qvRef<qvPDFObject>>& objects = around.GetObjects();
  // What stands beside a label of a map is no other column.
  if (qvMayHaveLines(around)) {
    for (const qvRef<qvPDFObject>& object : objects)
      place.Add(*object);
  } else {
    constexpr std::ptrdiff_t most_looks = 200;  // on either side in the list
    const auto own = std::ranges::find(objects, &line, &qvRef<qvPDFObject>::get);
    const auto first = own - std::min(own - objects.begin(), most_looks);
    const auto end = own + std::min(objects.end() - own, most_looks);
    for (const qvRef<qvPDFObject>& object : std::ranges::subrange(first, end))
      place.AddFar(*object);
  }
  auto found = place.Find(width, word);
  if (found) found->line_distance = place.FindLineDistance();
  return found;
}

float qvFindLineDistance(const qvText& line) {
  const qvReportPage* const page =
      line.IsInDocument() ? line.GetDocument()->PeekPage(static_cast<std::size_t>(line.GetPage()))
                          : nullptr;
  if (!page || !line.GetTurn().IsIdentity()) return 0;
  const qvRectF own = line.GetBoundRect().Normalized();
  const auto baseline = static_cast<float>(line.MeasureTextHeight().y);
  float nearest = 2 * own.Height();
  for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
    const auto* const other = dynamic_cast<const qvText*>(object.get());
    if (!other || other == &line || !other->GetTurn().IsIdentity()) continue;
    const qvRectF rect = other->GetBoundRect().Normalized();
    const bool is_near = rect.left < own.right && rect.right > own.left &&
                         rect.top < own.bottom + nearest && rect.bottom > own.top - nearest &&
                         IsAlike(rect.Height(), own.Height());
    if (!is_near || !other->HasValidText()) continue;
    const float distance = std::fabs(static_cast<float>(other->MeasureTextHeight().y) - baseline);
    if (distance > own.Height() / 2) nearest = std::min(nearest, distance);
  }
  return nearest < 2 * own.Height() ? nearest : 0;
}

qvPointF qvFindWayOntoPaper(const qvText& text, const qvRectF& former) {
  if (!text.IsInDocument() || !text.GetTurn().IsIdentity()) return {};
  const qvSurroundings around(text);
  if (around.AreUnknown()) return {};
  const qvRectF paper = around.GetPaper(), rect = text.GetBoundRect().Normalized();
  const auto back = [](float growth, float beyond, float room) {
    return std::min(-std::min({growth, beyond, room}), 0.0f);
  };
  if (text.GetTextLayout().single_line)
    return {back(rect.Width() - former.Width(), rect.right - paper.right, rect.left - paper.left),
            0};
  return {0,
          back(rect.Height() - former.Height(), rect.bottom - paper.bottom, rect.top - paper.top)};
}

float qvFindEndOfRow(const qvText& row, const qvRectF& former, float end) {
  if (!row.IsInDocument() || !row.GetTurn().IsIdentity()) return end;
  const qvSurroundings around(row);
  if (around.AreUnknown()) return end;
  const qvRectF paper = around.GetPaper();
  // The margins are as wide, or other lines end there, too.
  const bool has_margins =
      std::fabs(paper.right - former.right - (former.left - paper.left)) <= 2 * alike;
  const auto ends_there = [&](const qvRef<qvPDFObject>& object) {
    const qvRectF rect = object->GetBoundRect().Normalized();
    return object.get() != &row && object->GetType() == qvObjectTypeText &&
           IsAlike(rect.right, former.right) && !IsAlike(rect.left, former.left);
  };
  if (has_margins || std::ranges::any_of(around.GetObjects(), ends_there)) return former.right;
  constexpr float unprintable = 360;
  return std::min(end, std::max(paper.right - unprintable, former.right));
}
