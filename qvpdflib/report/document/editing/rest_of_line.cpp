/*
 * Finds what has to move on a line when one of its texts gets wider, narrower or wrapped. It moves
 * nothing itself, but answers objects with distances. RestOfLine gathers what stands behind the
 * text, sorted into things that flow with the words and things that only limit them, and looks
 * left by mirroring the coordinates. Push, GoOnBehind or FindExcess then walk along the texts from
 * the former end of the line. Push and GoOnBehind hand over the collected lists, so the functions
 * at the end build a new RestOfLine for each question.
 */
#include "report/document/editing/rest_of_line.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/text/font_names.h"
#include "core/text/item_label.h"
#include "fonts/glyph_gaps.h"
#include "platform/units.h"
#include "report/document/editing/page_figures.h"
#include "report/document/editing/surroundings.h"
#include "report/document/report_doc.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/text_parts.h"
#include "report/text/layout/visual_order.h"

namespace {

// One point. Smaller differences count as none, both for edges that should meet and for changes of
// width.
constexpr float unseen = 20;        // twips
constexpr float unprintable = 240;  // at the edge of the paper

// The rectangle is in the coordinates of the search: mirrored when it looks to the left, without
// outer blanks for many texts, and that of a single border where an object has several.
struct Neighbour {
  qvPDFObject* object;
  qvRectF rect;
  std::size_t place = 0;      // in the order of the page
  bool is_part = false;       // of an object that has more
  // Set at the right one of a pair: it belongs to the thing before it, and Find keeps their
  // distance.
  bool is_of_former = false;  // as a check box and its text belong to each other
};

// The key has the size in ten-thousandths of a point: 120000 is 12 points, or 240 twips. Answers 0
// for a key that can't be parsed, which callers have to expect.
float GetEm(const qvText& text) {
  const qvTextFont font = text.GetTextFont();
  const auto record = qvParseFontKey(font.GetKey().ToWide());
  const float apparent = font.own ? font.own->GetApparentEm() : 1;
  return record ? apparent * qvPointsToTwips(static_cast<float>(record->size) / 10'000) : 0;
}

// Many fonts have boxes that reach far into the lines around theirs. An index stands less than half
// a letter higher or lower.
class Baseline {
 public:
  explicit Baseline(const qvText& text) : y_(text.MeasureTextHeight().y), em_(GetEm(text)) {}

  bool Has(const qvText& other) const {
    // A text that can't be measured counts as on the line.
    if (!other.HasValidText()) return true;
    const int distance = std::abs(other.MeasureTextHeight().y - y_);
    // The larger of both letters decides, so that a small index passes beside a large word. With
    // 240 twips the heights may differ by 120.
    return static_cast<float>(distance) <= std::max(em_, GetEm(other)) / 2;
  }

 private:
  int y_;
  float em_;
};

// What goes on at the left is seen in a mirror.
qvRectF Mirrored(const qvRectF& rect) {
  // Left and right change places as well as signs, so the width stays positive: 100 to 300 becomes
  // -300 to -100. Done twice, it gives the first rectangle back.
  return {-rect.right, rect.top, -rect.left, rect.bottom};
}

// No line begins with the blank that parts its words from those before.
float GetWidthOfFirstBlank(const qvPDFObject& object) {
  const auto* const text = dynamic_cast<const qvText*>(&object);
  const std::u16string words = text ? text->GetText()->ToWide() : std::u16string();
  // Exactly one blank with something behind it: " word" has one, but neither a text of a single
  // blank nor one that starts with two, as that is an indent.
  const bool has_one = words.size() > 1 && words[0] == u' ' && words[1] != u' ';
  return has_one ? text->FormatText().GetCharWidth(0) : 0;
}

// Also one that is drawn.
bool IsCheckBox(const qvPDFObject& object, const qvRectF& rect, float line) {
  // A form field must be a check box by type. Anything else only has to be a shape that can be
  // stretched, so the size below decides.
  const bool is_box =
      object.IsAnnotation() ? object.GetType() == qvObjectTypeCheckBox : qvCanStretch(object);
  // On a line of 200 twips the longer side may have 100 to 400, and the shorter at least 70
  // percent of it.
  const float side = std::max(rect.Width(), rect.Height());
  return is_box && side >= line / 2 && side <= 2 * line &&
         std::min(rect.Width(), rect.Height()) >= 0.7f * side;
}

// The middles of those on a line.
std::vector<float> FindCheckBoxes(const qvRectF& line, const qvSurroundings& around) {
  std::vector<float> middles;
  for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
    const qvRectF rect = object->GetBoundRect().Normalized();
    const float y = (rect.top + rect.bottom) / 2;
    if (y > line.top && y < line.bottom && IsCheckBox(*object, rect, line.Height()))
      middles.push_back((rect.left + rect.right) / 2);
  }
  return middles;
}

class RestOfLine {
 public:
  // For the left side the caller has mirrored former already, while the surroundings come in page
  // coordinates and are mirrored here. Things that begin at end or behind it are not gathered as
  // neighbours.
  RestOfLine(const qvText& text, const qvRectF& former, const qvSurroundings& around, bool to_left,
             float end = std::numeric_limits<float>::infinity())
      : text_(text), former_(former), line_(former.Height()), to_left_(to_left) {
    // A box may be much higher than its letters. All tolerances depend on line_, so it is held to
    // one and a half letters: 480 twips with letters of 240 become 360.
    if (const float em = GetEm(text); em > 0) line_ = std::min(line_, 1.5f * em);
    const auto seen = [&](const qvRectF& rect) { return to_left ? Mirrored(rect) : rect; };
    // Mirrored, the left edge of the paper is at the right, so the same expression serves both
    // directions.
    limit_ = std::min(seen(around.GetPaper()).right - unprintable, end);
    const Baseline baseline(text);
    std::size_t place = 0;
    const auto add = [&](const qvRef<qvPDFObject>& object, const qvRectF& on_page, bool is_part) {
      const qvRectF rect = seen(on_page);
      const bool is_line_in_form = qvIsLineInForm(*object, line_);
      const float own_middle = (former.top + former.bottom) / 2;
      const bool is_beside_form =
          is_line_in_form && rect.top < own_middle && rect.bottom > own_middle;
      // The middle of a form may lie off the line though the form reaches across it. Such a form
      // takes the middle of the line, and so passes the test of height below.
      const float middle = is_beside_form ? own_middle : (rect.top + rect.bottom) / 2;
      if (IsHigher(*object, rect)) {
        // A box that begins no further right than the text is the cell around it, and ends the
        // cell with its right side. One that begins later does so with its left. The nearest
        // border behind the text wins.
        const float border = rect.left <= former.left + unseen ? rect.right : rect.left;
        if (border >= former.right - unseen) end_of_cell_ = std::min(end_of_cell_, border);
      }
      // Kerning may draw a small letter well into the one before it.
      const bool begins_behind = rect.left >= former.right - line_ / 2 &&
                                 (rect.left + rect.right) / 2 >= former.right - line_ / 6;
      // The underline of the line above lies higher than any letter.
      const bool is_text = object->GetType() == qvObjectTypeText;
      const float top = former.top + (is_text ? 0 : former.Height() / 5);
      // With a line of 240 twips, things may begin 60 before the former end, and texts or others
      // even 120 if their middle is at most 40 before it.
      const bool is_behind = middle > top && middle < former.bottom + line_ / 4 &&
                             (begins_behind || rect.left >= former.right - line_ / 4);
      // The text itself is among the surroundings and must not push itself.
      if (object.get() == &text || !is_behind || rect.left >= end) return;
      const auto* const other = dynamic_cast<const qvText*>(object.get());
      // The order of these cases matters: lines in forms and check boxes flow like words although
      // they are no texts, and have to be picked out before the rest goes to others_. A text on
      // another baseline is in neither list.
      if (is_line_in_form) {
        texts_.push_back({object.get(), rect, place});
      } else if (!is_part && IsCheckBox(*object, rect, line_)) {
        texts_.push_back({object.get(), rect, place});
      } else if (!other) {
        others_.push_back({object.get(), rect, place, is_part});
      } else if (baseline.Has(*other)) {
        // Blanks at the ends would hide the real gaps. A text of blanks alone has no width left
        // and keeps its box.
        const qvRectF words = seen(qvGetBoxOfWords(*other));
        texts_.push_back({object.get(), words.Width() > 0 ? words : rect, place});
      }
    };
    for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
      // Each border of a polygon is entered by itself. Several of them are marked as parts: they
      // can limit a line, but Add doesn't push them, as the whole polygon would go along.
      const std::vector<qvRectF> borders = qvGetBorders(*object);
      for (const qvRectF& border : borders)
        add(object, border, borders.size() > 1);
      if (borders.empty()) add(object, object->GetBoundRect().Normalized(), false);
      // Counts objects, not borders, as Hides compares the order in which they are drawn.
      ++place;
    }
    // FindTextsOfBoxes and all walks along the line rely on this order.
    std::ranges::sort(texts_, {}, [](const Neighbour& next) { return next.rect.left; });
    FindTextsOfBoxes();
  }

  // Tries the full distance first. If 300 twips are asked for and 100 have no room, the texts
  // either wrap or are pushed by 200 in a second run.
  qvRestOfLine Push(float by, qvMayWrap may_wrap) {
    const float excess = Find(by);
    // An eighth of a line too much is tolerated.
    const bool has_room = pushed_.empty() || excess <= line_ / 8;
    if (!has_room && may_wrap == qvMayWrap::Yes && by > 0) {
      // Works with what the Find above has collected. When it can't wrap, it returns before it
      // takes these lists, so the code below can go on.
      if (const qvRestOfLine wrapped = Wrap(); wrapped.new_line > 0) return wrapped;
    }
    // Where the line has less room, it is used up.
    if (excess > 0) Find(std::max(by - excess, 0.0f));
    qvRestOfLine rest;
    rest.pushed = std::move(pushed_);
    rest.leaders = std::move(leaders_);
    rest.has_room = has_room;
    return rest;
  }

  // For a text that now has several lines: what followed its only line goes behind its last word,
  // as one group with the same distance for all.
  qvRestOfLine GoOnBehind(const qvRectF& first_line, const qvRectF& last_word, float side) {
    float end = former_.right;
    for (const Neighbour& next : texts_) {
      // The first wide gap, leader, check box, turned or locked thing ends the group, and what
      // lies beyond it stays.
      const bool goes_on = !qvIsWideGap(next.rect.left - end, line_, line_ / 4) &&
                           !qvFindLeaderChange(*next.object, 0) && !IsBox(next) &&
                           next.object->GetTurn().IsIdentity() && !next.object->IsLocked();
      if (!goes_on) break;
      end = std::max(end, next.rect.right);
      Add(next, 0);
    }
    qvRestOfLine rest;
    if (pushed_.empty()) return rest;
    rest.pushed = std::move(pushed_);
    rest.down = last_word.top - first_line.top;
    const bool ends_blank = text_.GetText()->ToWide().ends_with(u' ');
    // The last word is measured without its blank, so a quarter of a line is added for that. With
    // the former end at 3000, the word ending at 1000 and a line of 240, this is 1000 + 60 - 3000
    // = -1940.
    float to_right = last_word.right + (ends_blank ? line_ / 4 : 0) - former_.right;
    if (end + to_right > side + line_ / 4) {
      // They don't fit beside the last word, so the first of them starts a new line under the
      // start of the text, one line further down.
      to_right = first_line.left - texts_.front().rect.left;
      rest.new_line = last_word.Height();
      rest.down += rest.new_line;
    }
    for (qvPushed& pushed : rest.pushed)
      pushed.by = to_right;
    return rest;
  }

  // Of its cell, or of the line up to the next column. 0 where nothing goes on with the text there.
  float FindExcess(float growth) const {
    const float blank = line_ / 4;
    float end = former_.right, limit = std::min(limit_, end_of_cell_);
    // Walks over the texts that go on without a wide gap, and stops at the border of the cell.
    for (std::size_t at = 0; at < texts_.size() && texts_[at].rect.left < end_of_cell_; ++at) {
      const qvRectF& rect = texts_[at].rect;
      // Leaders can give way, so this line is not treated as too long.
      if (FindLeaderChange(at, growth)) return 0;
      if (qvIsWideGap(rect.left - end, line_, blank)) {
        // The next column limits the line, less a blank that has to stay between them.
        limit = std::min(limit, rect.left - blank);
        break;
      }
      end = std::max(end, rect.right);
    }
    // With no text behind it and no cell that ends the line, nothing is in the way that this
    // method answers for.
    if (end == former_.right && limit != end_of_cell_) return 0;
    // If the line ends at 5000, grows by 300 and the border is at 5100, 200 are too much. The
    // clamp needs a growth that isn't negative, which qvFindExcessOfLine sees to.
    return std::clamp(end + growth - FindBorder(end, limit), 0.0f, growth);
  }

 private:
  struct OnLine {
    // Add may enter underlines and bars after a text, so places in on_line_ and pushed_ differ.
    std::size_t index;  // of the first of its things that are pushed
    float left, right;
    float push;
    bool is_of_former;
  };

  bool IsBox(const Neighbour& one) const { return IsCheckBox(*one.object, one.rect, line_); }

  // The nearer ones, before or behind them. A box may be drawn as well as a field.
  void FindTextsOfBoxes() {
    float end = former_.right;
    for (auto box = texts_.begin(); box != texts_.end();) {
      const float left = box->rect.left;
      float right = box->rect.right;
      auto next = std::next(box);
      if (IsBox(*box)) {
        // A drawn frame and the field over it overlap, and count as one box.
        for (; next != texts_.end() && IsBox(*next) && next->rect.left < right; ++next) {
          next->is_of_former = true;
          right = std::max(right, next->rect.right);
        }
        // The nearer side wins. If the text before ends at 700, the box goes from 1000 to 1200 and
        // the next text begins at 1260, the gaps are 300 and 60, so the next belongs to the box.
        // With equal gaps the box belongs to what is before it.
        const bool is_of_next = next != texts_.end() && next->rect.left - right < left - end;
        (is_of_next ? next : box)->is_of_former = true;
      }
      end = std::max(end, right);
      box = next;
    }
  }

  // The last texts go to the start of the text that has pushed them, as few as it takes for the
  // others to end where the line did.
  qvRestOfLine Wrap() {
    // The line may fill its old width again, even if it ended before the margin.
    const float end = std::max(line_end_, former_.right);
    const auto beyond = std::ranges::find_if(
        on_line_, [&](const OnLine& one) { return one.right + one.push > end + line_ / 4; });
    if (beyond == on_line_.end()) return {};
    auto first = beyond;
    // Goes back to the start of a word, as a word may be spread over several texts and must not be
    // torn.
    while (first != on_line_.begin() && !BeginsWord(first))
      --first;
    // No word begins anywhere before, so the first text that is too far right has to go by itself.
    if (!BeginsWord(first)) first = beyond;
    // A check box and its text are not parted. The caller then falls back to pushing as far as
    // there is room.
    if (first->is_of_former) return {};
    qvRestOfLine rest;
    rest.pushed = std::move(pushed_);
    // Add enters a text before the things that go with it, so this index is the text itself. Its
    // leading blank hangs out at the left, and its first letter starts the line.
    const float left = first->left + GetWidthOfFirstBlank(*rest.pushed[first->index].object);
    // Those from here on get a new distance to the start of the text. The ones before keep the
    // push that Find gave them.
    for (std::size_t i = first->index; i < rest.pushed.size(); ++i)
      rest.pushed[i] = {rest.pushed[i].object, former_.left - left, true};
    rest.line = former_;
    rest.line.right = end;
    rest.new_line = 1.05f * line_;
    return rest;
  }

  // Many files cut their texts anywhere, and show some of them twice.
  bool BeginsWord(std::vector<OnLine>::const_iterator text) const {
    if (text->is_of_former) return false;
    const bool is_first = text == on_line_.begin();
    const qvPDFObject* const former =
        is_first ? static_cast<const qvPDFObject*>(&text_) : pushed_[std::prev(text)->index].object;
    const auto words_of = [](const qvPDFObject& object) {
      return object.GetText() ? object.GetText()->ToWide() : std::u16string();
    };
    const std::u16string before = words_of(*former), words = words_of(*pushed_[text->index].object);
    const float end = is_first ? former_.right : std::prev(text)->right;
    // A gap of more than an eighth of a line parts words even where no text has a blank.
    return before.ends_with(u' ') || words.starts_with(u' ') || text->left - end > line_ / 8;
  }

  // Answers how much of it has no room.
  float Find(float push) {
    // Push may call this twice, so nothing may be left from the first run.
    pushed_.clear();
    leaders_.clear();
    on_line_.clear();
    const float blank = line_ / 4;
    float end = former_.right;
    for (std::size_t at = 0; at < texts_.size(); ++at) {
      qvPDFObject* const object = texts_[at].object;
      const qvRectF& rect = texts_[at].rect;
      const float gap = rect.left - end;
      const bool keeps_distance = at > 0 && texts_[at].is_of_former;
      // What a gap has beyond one blank. A thing that belongs to the one before it gets none, so
      // that the whole push reaches it and their distance stays.
      const float spare = keeps_distance ? 0 : std::max(gap - blank, 0.0f);
      // With a push of 300, a gap of 200 and a blank of 60, the gap takes up 140 and 160 go on. A
      // line that gets shorter passes its negative push on unchanged.
      const float growth = push > 0 ? std::max(push - spare, 0.0f) : push;
      if (const auto change = FindLeaderChange(at, growth)) {
        leaders_.push_back(*change);
        // A single leader, or the last of several, ends the search. One that is followed by
        // another gives at most its own width, and the next has to take the rest.
        const bool has_room = growth <= rect.Width() || !IsLeader(at + 1);
        if (has_room) return 0;
        push = growth - rect.Width();
        end = rect.right;
        continue;
      }
      // Gaps that are wider than a blank take up what they can.
      if (push > 0) push = growth;
      // Either the gaps have taken up everything, or the line gets shorter and a wider gap shows
      // that what follows doesn't hang on these words.
      if (push == 0 || (push < 0 && gap > 1.5f * blank)) return 0;
      const bool is_other_column = qvIsWideGap(gap, line_, blank);
      // A growing line may push into the next column, but a shrinking one doesn't pull that column
      // along.
      const bool goes_on =
          (!is_other_column || push > 0) && object->GetTurn().IsIdentity() && !object->IsLocked();
      // Turned and locked things stay, so all of the push that is left has no room. Those
      // collected before remain in the list.
      if (!goes_on) return push;
      end = std::max(end, rect.right);
      line_end_ = end;
      on_line_.push_back({pushed_.size(), rect.left, rect.right, push, texts_[at].is_of_former});
      Add(texts_[at], push);
    }
    // A line that was beyond the limit before is not blamed for that: the limit is at least its
    // end, so the excess is no more than the push.
    return end + push - FindBorder(end, std::max(limit_, end));
  }

  // As rules and cells of tables are, and panels around some text.
  bool IsHigher(const qvPDFObject& object, const qvRectF& rect) const {
    // Higher than one and a half lines, and reaching at least half a line into this one from above
    // and from below. Rules under or over the words fail this, and don't end a cell.
    return object.GetType() != qvObjectTypeText && !object.IsAnnotation() &&
           (object.GetPen().IsVisible() || object.GetFill().IsVisible() ||
            object.GetType() == qvObjectTypePicture) &&
           rect.Height() > 1.5f * line_ && rect.top < former_.bottom - line_ / 2 &&
           rect.bottom > former_.top + line_ / 2;
  }

  // Something that stands behind the line.
  float FindBorder(float end, float limit) const {
    for (const Neighbour& other : others_) {
      // Form fields don't limit a line. Parts of a polygon do, although they are not pushed.
      if (!other.object->IsAnnotation() && other.rect.left >= end - unseen)
        limit = std::min(limit, other.rect.left);
    }
    return limit;
  }

  bool IsLeader(std::size_t at) const {
    // Checks the range itself, so that callers may ask for at + 1 behind the last text.
    return at < texts_.size() && qvFindLeaderChange(*texts_[at].object, 0).has_value();
  }

  std::optional<qvLeaderChange> FindLeaderChange(std::size_t at, float growth) const {
    // Leaders only give way when the text grows to the right.
    if (to_left_) return {};
    const qvLeaderPart part = IsLeader(at + 1) ? qvLeaderPart::Former : qvLeaderPart::Last;
    return qvFindLeaderChange(*texts_[at].object, growth, part);
  }

  // Takes along what lies within the width of the text, such as its underline. Things that reach
  // further stay, unless they hide just this text.
  void Add(const Neighbour& text, float push) {
    pushed_.push_back({text.object, push});
    for (const Neighbour& other : others_) {
      const bool is_of_text = other.rect.left >= text.rect.left - unseen &&
                              other.rect.right <= text.rect.right + unseen;
      if ((is_of_text || Hides(other, text)) && !other.is_part && !other.object->IsLocked())
        pushed_.push_back({other.object, push});
    }
  }

  // A bar over these words alone.
  bool Hides(const Neighbour& other, const Neighbour& text) const {
    // Only something that is drawn later can cover the words. It may be up to two lines wider than
    // they are, but a wider one is taken for a background of more than these words.
    return other.place > text.place && other.object->GetFill().IsVisible() &&
           other.rect.left <= text.rect.left + unseen &&
           other.rect.right >= text.rect.right - unseen &&
           other.rect.Width() <= text.rect.Width() + 2 * line_;
  }

  const qvText& text_;
  qvRectF former_;
  float line_;
  bool to_left_;
  float limit_;
  // Infinite as long as no border of a cell has been found, so that minimums work without a
  // special case.
  float end_of_cell_ = std::numeric_limits<float>::infinity();
  std::vector<Neighbour> texts_, others_;
  std::vector<qvPushed> pushed_;
  std::vector<qvLeaderChange> leaders_;
  std::vector<OnLine> on_line_;
  // Written by Find and read by Wrap: the right end of the line before anything was pushed.
  float line_end_ = 0;
};

// From the left.
std::vector<Neighbour> FindOthersOnLine(const qvText& text, const qvRectF& former,
                                        const qvSurroundings& around) {
  // Looks at both sides of the text in page coordinates, without a mirror. Texts of blanks alone
  // are left out.
  std::vector<Neighbour> texts;
  if (!qvMayHaveLines(around)) return texts;
  const Baseline baseline(text);
  for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
    const auto* const other = dynamic_cast<const qvText*>(object.get());
    if (!other || other == &text) continue;
    const qvRectF box = other->GetBoundRect().Normalized();
    const float middle = (box.top + box.bottom) / 2;
    if (middle <= former.top || middle >= former.bottom || !baseline.Has(*other)) continue;
    if (const qvRectF words = qvGetBoxOfWords(*other); words.Width() > 0)
      texts.push_back({object.get(), words});
  }
  std::ranges::sort(texts, {}, [](const Neighbour& one) { return one.rect.left; });
  return texts;
}

// Where the line begins, behind its bullet or number.
float FindStartOfWords(const qvText& text, const qvRectF& former, const qvSurroundings& around) {
  const float begin = qvFindWholeLine(text, *text.GetText(), former, around).box.left;
  const std::vector<Neighbour> others = FindOthersOnLine(text, former, around);
  // The text asked about isn't among the others. If it begins the line itself, none may be found
  // here, and the line's own start is the answer.
  const auto first = std::ranges::find_if(
      others, [&](const Neighbour& one) { return std::fabs(one.rect.left - begin) <= unseen; });
  if (first == others.end()) return begin;
  const std::u16string words = first->object->GetText()->ToWide();
  const auto label = qvReadItemLabel(words);
  // Only a label that stands alone, as "1. " may, is skipped. If words follow it in the same text,
  // their start isn't looked for.
  if (!label || words.find_first_not_of(u' ', label->GetLength()) != words.npos) return begin;
  const auto next = std::next(first);
  // The next of the others may lie behind the text itself, so the left one of both is where the
  // words start.
  return next == others.end() ? former.left : std::min(former.left, next->rect.left);
}

}  // namespace

// On a page with more objects no neighbours are looked for, and the functions below answer as if
// the text stood alone.
bool qvMayHaveLines(const qvSurroundings& around) {
  constexpr std::size_t most_objects = 12'000;
  return around.GetObjects().size() <= most_objects;
}

qvRectF qvGetBoxOfWords(const qvText& text) {
  const qvRectF box = text.GetBoundRect().Normalized();
  const std::u16string words = text.GetText()->ToWide();
  const std::size_t first = words.find_first_not_of(u' ');
  const std::size_t last = words.find_last_not_of(u' ');
  if (words.empty() || (first == 0 && last + 1 == words.size())) return box;
  // Blanks alone give a box without width, which callers test for.
  if (first == words.npos) return {box.left, box.top, box.left, box.bottom};
  const std::vector<qvRectF> rects = text.FormatText().GetTextRangeRects({first, last});
  // More than one rectangle, or none, means that the words don't have one simple stretch, so the
  // whole box has to do.
  if (rects.size() != 1) return box;
  const qvRectF seen{first == 0 ? box.left : rects[0].left, box.top,
                     last + 1 == words.size() ? box.right : rects[0].right, box.bottom};
  // One ordinary blank at either end stays in the box. If there are more, or a single one is as
  // wide as a gap between columns, the box shrinks to the words.
  const bool has_single_blanks = first <= 1 && last + 2 >= words.size();
  const float widest = std::max(seen.left - box.left, box.right - seen.right);
  return has_single_blanks && !qvIsWideGap(widest, box.Height(), box.Height() / 4) ? box : seen;
}

qvWholeLine qvFindWholeLine(const qvText& text, const qvString& words, const qvRectF& former,
                            const qvSurroundings& around) {
  const std::vector<Neighbour> texts = FindOthersOnLine(text, former, around);
  const float line = former.Height(), blank = line / 4;
  const auto next = std::ranges::find_if(
      texts, [&](const Neighbour& one) { return one.rect.left >= former.right - blank; });
  const std::vector<float> check_boxes = FindCheckBoxes(former, around);
  // A check box between two texts parts them, even if the gap is narrow.
  const auto goes_on = [&](float end, float next_begin) {
    return !qvIsWideGap(next_begin - end, line, blank) &&
           std::ranges::none_of(check_boxes,
                                [&](float middle) { return middle > end && middle < next_begin; });
  };
  qvWholeLine whole{former, words.ToWide()};
  for (auto one = next; one != texts.end(); ++one) {
    if (!goes_on(whole.box.right, one->rect.left)) break;
    whole.box.right = std::max(whole.box.right, one->rect.right);
    whole.words += one->object->GetText()->ToWide();
    whole.has_more_texts = true;
  }
  for (auto one = next; one != texts.begin();) {
    --one;
    // Passes over texts that overlap the former box instead of stopping there, as others further
    // left may still belong to the line.
    if (one->rect.right > former.left + blank) continue;
    if (!goes_on(one->rect.right, whole.box.left)) break;
    whole.box.left = std::min(whole.box.left, one->rect.left);
    // Put in front, since this walk goes from right to left.
    whole.words = one->object->GetText()->ToWide() + whole.words;
    whole.has_more_texts = true;
  }
  // Decided by the words of the whole line, as a single text may have nothing that shows a
  // direction.
  whole.is_from_right = qvIsShownFromRight(whole.words);
  return whole;
}

qvRestOfLine qvFindRestOfLine(const qvText& text, const qvRectF& former,
                              const qvSurroundings& around, qvMayWrap may_wrap) {
  const qvRectF now = text.GetBoundRect().Normalized();
  // Letters of another font may make it a little higher.
  const bool is_line = (std::fabs(now.Height() - former.Height()) < former.Height() / 2 ||
                        text.GetTextLayout().single_line) &&
                       former.Width() > 0;
  // Only a single line can push others: the height must have changed by less than half, unless the
  // layout has just one line anyway.
  if (!is_line || !qvMayHaveLines(around)) return {};
  qvRestOfLine rest;
  const auto push = [&](float by, bool to_left) {
    if (std::fabs(by) < unseen) return;
    // If the text went from 1000-2000 to 900-2300, the right side is pushed by 300 and the left by
    // 100. The latter is found in the mirror, and gets its sign back when it is entered below.
    const qvRectF then = to_left ? Mirrored(former) : former;
    qvRestOfLine side =
        RestOfLine(text, then, around, to_left).Push(by, to_left ? qvMayWrap::No : may_wrap);
    for (const qvPushed& pushed : side.pushed)
      rest.pushed.push_back({pushed.object, to_left ? -pushed.by : pushed.by, pushed.wraps});
    rest.leaders.insert(rest.leaders.end(), side.leaders.begin(), side.leaders.end());
    rest.has_room &= side.has_room;
    if (side.new_line > 0) {
      rest.line = side.line;
      rest.new_line = side.new_line;
      // Wrap lines the texts up with the one that pushed them. They belong under the start of the
      // words of the whole line, so the difference is added.
      const float start = FindStartOfWords(text, former, around);
      for (qvPushed& pushed : rest.pushed)
        if (pushed.wraps) pushed.by += start - former.left;
    }
  };
  // The right side comes first. Only it may wrap, and at that moment the list has no entries from
  // the left that the correction could touch.
  push(now.right - former.right, false);
  push(former.left - now.left, true);
  return rest;
}

qvRestOfLine qvFindRestOfWrapped(const qvText& text, const qvRectF& former,
                                 const qvSurroundings& around) {
  const std::u16string words = text.GetText()->ToWide();
  const std::size_t last = words.find_last_not_of(u' ');
  if (last == words.npos || !qvMayHaveLines(around)) return {};
  const qvFormatText laid_out = text.FormatText();
  const std::vector<qvRectF> first_word = laid_out.GetTextRangeRects({0, 0});
  // The last letter that isn't a blank, as blanks at the end may have no place of their own in the
  // layout.
  const std::vector<qvRectF> last_word = laid_out.GetTextRangeRects({last, last});
  if (first_word.empty() || last_word.empty()) return {};
  return RestOfLine(text, former, around, false)
      .GoOnBehind(first_word.front(), last_word.back(), text.GetBoundRect().Normalized().right);
}

float qvFindExcessOfLine(const qvText& text, const qvRectF& former, float growth) {
  // Growth that can't be seen is no excess. This also keeps negative values away from FindExcess.
  if (!text.IsInDocument() || !text.GetTurn().IsIdentity() || growth < unseen) return 0;
  const qvSurroundings around(text);
  if (around.AreUnknown() || !qvMayHaveLines(around)) return 0;
  return RestOfLine(text, former, around, false).FindExcess(growth);
}

std::vector<qvPushed> qvFindPushedInGap(const qvText& text, const qvRectF& words_before, float by,
                                        float end_of_gap, const qvSurroundings& around) {
  if (by < unseen || !qvMayHaveLines(around)) return {};
  // The end of the gap is a limit like the edge of the paper, and things that begin there or later
  // aren't gathered. Without wrapping, what has no room is pushed less far.
  return RestOfLine(text, words_before, around, false, end_of_gap).Push(by, qvMayWrap::No).pushed;
}
