/*
 * Compares a text after a change with a snapshot taken before it and moves its neighbours to suit.
 * The constructor has to run before the change and Make or MakeUnrecorded after it; both end in
 * MakeNow. Words in a single line push what follows them sideways, with their underlines and
 * leaders, and larger letters then part the lines. A joined paragraph last of all moves what
 * stands below it, by shifts that qvRoomFinder works out and qvApplyShifts carries out. The marks
 * on its words follow the text itself and are kept out of those shifts.
 */
#include "report/document/editing/room_below.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "report/document/editing/larger_letters.h"
#include "report/document/editing/long_line.h"
#include "report/document/editing/rest_of_line.h"
#include "report/document/editing/room_finder.h"
#include "report/document/editing/surroundings.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/editing/words_in_sight.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/kept_places.h"

namespace {

// The line is as high as those of the text were before it changed: by that, others are told from
// the foot of the page.
std::optional<std::vector<qvShift>> FindShifts(const qvText& text, const qvRectF& former,
                                               float line, float by, const qvMarksOnWords& marks,
                                               const qvSurroundings& around) {
  qvRoomFinder finder(former, line, by, around.GetPaper());
  for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
    // The text is what makes the room, and annotations that mark its words are moved by
    // marks_.Follow. As things to move, they would go down a second time.
    if (object.get() != &text && !(object->IsAnnotation() && marks.Has(*object)))
      finder.Add(*object);
  }
  // Nothing at all means that there is no room; an empty list means that nothing has to move.
  return finder.Find();
}

void Apply(std::span<const qvLeaderChange> leaders, qvReportDoc& document) {
  if (leaders.empty()) return;
  qvUndoManager::Objects changed;
  for (const qvLeaderChange& change : leaders)
    changed.push_back(change.leader.get());
  // The leaders have to be recorded while they are still as they were, before qvChangeLeader
  // touches them.
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordChange(changed);
  std::ranges::for_each(leaders, qvChangeLeader);
}

// A top that has gone up doesn't count; only the sides and the foot do, beyond what nobody would
// see.
bool HasGrown(const qvText& text, const qvRectF& former) {
  const qvRectF now = text.GetBoundRect().Normalized();
  return now.left < former.left - qvUnseenShift || now.right > former.right + qvUnseenShift ||
         now.bottom > former.bottom + qvUnseenShift;
}

}  // namespace

// Tries it out with the present box as the former one and throws the shifts away, so nothing on
// the page moves. Unknown surroundings count as room.
bool qvHasRoomBelow(const qvText& text, float growth) {
  const qvSurroundings around(text);
  if (around.AreUnknown()) return true;
  const qvRectF box = text.GetBoundRect().Normalized();
  const float line = std::min(qvGetHeightOfLine(text.FormatText()), box.Height());
  return FindShifts(text, box, line, growth, qvMarksOnWords(text), around).has_value();
}

// For anything but an unturned text in a document, paragraph_ stays null. MakeNow then ends at
// once and answers true, so callers needn't sort out other objects.
qvRoomBelow::qvRoomBelow(qvPDFObject& object) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->IsInDocument() || !text->GetTurn().IsIdentity()) return;
  // A line may become a paragraph, or go elsewhere.
  paragraph_ = qvRef<qvText>(text);
  former_ = text->GetBoundRect().Normalized();
  former_clip_ = text->GetClip();
  former_text_ = *text->GetFormattedText();
  font_ = text->GetTextFont();
  layout_ = text->GetTextLayout();
  qvReportPage* const page =
      text->GetDocument()->PeekPage(static_cast<std::size_t>(text->GetPage()));
  // A single line on a page without annotations is spared the search; marks_ is then left as it is
  // by default.
  const bool may_be_marked = page && page->Pdf() && page->Pdf()->GetAnnotCount() > 0;
  if (text->IsJoinedParagraph() || may_be_marked) marks_ = qvMarksOnWords(*text);
}

// It only ever widens the former box: with 1000 to 4000, a side of 5000 gives 1000 to 5000, while
// one of 2000 changes nothing. Whatever Make compares afterwards starts from this box.
void qvRoomBelow::EndLineAt(float side) {
  former_.left = std::min(former_.left, side);
  former_.right = std::max(former_.right, side);
}

// Paused means that undo is there and enabled but not recording at the moment. Without an undo
// manager, or with one that is disabled, Make does its work.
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
  // Both texts have equally many runs by now, so one index serves for both. A run that begins
  // elsewhere is another look even when its font is the same.
  for (int i = 0; i < text.GetRunCount(); ++i) {
    const FormatInfo now = text.GetRun(i), then = former_text_.GetRun(i);
    if (now.first != then.first || now.format.GetFont() != then.format.GetFont()) return true;
  }
  return false;
}

// Not because somebody has drawn its box wider. Blanks cover nothing.
bool qvRoomBelow::HasOtherWidth() const {
  const qvString& words = *paragraph_->GetText();
  // New words always count, even when none are left. Another look counts only where there is
  // something besides blanks to show it.
  return !words.IsEqual(former_text_.GetPlainText()) ||
         (HasOtherLook() && words.ToWide().find_first_not_of(u' ') != std::u16string::npos);
}

void qvRoomBelow::PushInGaps(const qvSurroundings& around, std::vector<qvPushed>& pushed) const {
  // The places then and now are compared index by index, which works only while both have the same
  // words.
  if (!paragraph_->GetText()->IsEqual(former_text_.GetPlainText())) return;
  const qvLineColumns before = qvFindColumns(former_text_, font_, layout_);
  if (!before.HasAny()) return;
  const qvLineColumns now = qvFindColumns(*paragraph_->GetFormattedText(),
                                          paragraph_->GetTextFont(), paragraph_->GetTextLayout());
  const float left = paragraph_->GetBoundRect().Normalized().left;
  // Finds each stretch of wide places from first up to end. With is_wide as 0 0 1 1 0, the first
  // two rounds find none, and the third gives first = 2 and end = 4. A stretch that reaches the
  // end of the text has no words behind it and is no gap.
  for (std::size_t first = 0, end = 0; first < before.is_wide.size(); first = end + 1) {
    for (end = first; end < before.is_wide.size() && before.is_wide[end];)
      ++end;
    if (end == first || end == before.is_wide.size()) continue;
    qvRectF words = former_;
    words.right = former_.left + before.places[first];
    // How much further right the words before the gap end now. With the left side at 1000 both
    // times, and a place that went from 800 to 950, they ended at 1800 and end at 1950, which
    // pushes by 150.
    const float by = left + now.places[first] - words.right;
    for (const qvPushed& text :
         qvFindPushedInGap(*paragraph_, words, by, left + now.places[end], around))
      pushed.push_back(text);
  }
}

// A line below the words, as long as these or as their whole line, stays that long.
std::vector<qvShift> qvRoomBelow::FindUnderlines(const qvSurroundings& around) const {
  const float former_em = qvGetLargestEm(former_text_, font_);
  const qvRectF now = paragraph_->GetBoundRect().Normalized();
  // The size of the former letters is the measure for all that follows and a divisor too, so it
  // must not be zero.
  if (former_em <= 0 || former_.Width() <= 0 || !qvMayHaveLines(around)) return {};
  const qvRectF whole =
      qvFindWholeLine(*paragraph_, former_text_.GetPlainText(), former_, around).box;
  const auto baseline = static_cast<float>(paragraph_->MeasureTextHeight().y);
  const float larger =
      qvGetLargestEm(*paragraph_->GetFormattedText(), paragraph_->GetTextFont()) / former_em;
  const float blank = former_em / 4;
  // A side may end with the text or with its whole line, give or take a quarter of an em: 60 with
  // letters of 240.
  const auto ends_at = [&](float side, float own, float of_whole) {
    return std::min(std::fabs(side - own), std::fabs(side - of_whole)) <= blank;
  };
  std::vector<qvShift> lines;
  for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
    const auto type = object->GetType();
    if (type != qvObjectTypeLine && type != qvObjectTypeFrame) continue;
    const qvRectF rect = object->GetBoundRect().Normalized();
    const float below = (rect.top + rect.bottom) / 2 - baseline;
    // With letters of 240, a line is at most 30 high and its middle less than 84 below the
    // baseline. Thicker or lower ones are taken for borders or other drawings.
    const bool is_underline = rect.Height() <= former_em / 8 && below > 0 &&
                              below < 0.35f * former_em &&
                              ends_at(rect.left, former_.left, whole.left) &&
                              ends_at(rect.right, former_.right, whole.right);
    if (!is_underline || object->IsLocked()) continue;
    // The distance to the baseline grows with the letters: 40 below it and letters 1.5 times as
    // large give 20 more.
    const float down = below * (larger - 1);
    // The two corners get shifts of their own, so the line is stretched to the new ends of the
    // text rather than moved.
    lines.push_back(
        {object.get(), {now.right - former_.right, down}, qvPointF{now.left - former_.left, down}});
  }
  return lines;
}

float qvRoomBelow::GetFormerLine() const {
  // The lower of both heights, so that letters which have grown don't raise the measure by which
  // gaps and small print are judged.
  const float line = qvGetHeightOfLine({former_text_, font_, layout_});
  return std::min(line, qvGetHeightOfLine(paragraph_->FormatText()));
}

// Larger letters need room above them, too: the line goes down with all that stands beside and
// below it. Answers how far.
float qvRoomBelow::PartLines(const qvSurroundings& around) const {
  const float former_em = qvGetLargestEm(former_text_, font_);
  const float em = qvGetLargestEm(*paragraph_->GetFormattedText(), paragraph_->GetTextFont());
  // Letters that are less than one unit larger part nothing.
  if (em < former_em + 1) return 0;
  const auto [above, below, rule] = qvFindCovered(*paragraph_, former_em, around);
  // What goes on with it has moved along.
  qvRectF on_line = former_;
  on_line.right = std::max(former_.right, paragraph_->GetBoundRect().Normalized().right);
  const auto move = [&](float from, float by) {
    // A box without height at the given level stands for the paragraph, so that the finder looks
    // for what lies below that level.
    qvRectF edge = former_;
    edge.top = edge.bottom = from;
    qvRoomFinder finder(edge, GetFormerLine(), std::ceil(by), around.GetPaper());
    for (const qvRef<qvPDFObject>& object : around.GetObjects()) {
      const bool goes_along = object->IsAnnotation() && marks_.Has(*object);
      if (object != paragraph_ && !goes_along)
        finder.Add(*object);
      else if (object == paragraph_ && from < former_.bottom)
        finder.Add(*object, on_line);
    }
    const auto shifts = finder.Find();
    if (shifts) qvApplyShifts(*shifts, *paragraph_->GetDocument());
    return shifts.has_value();
  };
  // Room below comes first, as former_.bottom is where the text ended before it went down itself.
  // The room above then takes the text and what is below it down together.
  if (below > 0) move(former_.bottom, below);
  // Begins just under a rule above the words, so that the rule stays. Only this move takes the
  // text itself down, so only this one counts for the answer.
  return above > 0 && move(std::max(former_.top, rule + 1), above) ? std::ceil(above) : 0;
}

bool qvRoomBelow::Make() const {
  return IsPaused() || MakeNow();
}

// Make and this one test IsPaused the opposite way, so in any one state just one of them can act.
void qvRoomBelow::MakeUnrecorded() const {
  if (IsPaused()) MakeNow();
}

// On a full page, words in another look stand closer together rather than on others.
void qvRoomBelow::MakeBelow(const qvRectF& former, const qvSurroundings& around,
                            qvWordsInSight& words) const {
  // Filled anew by each try of find_shifts, and read below as the last one left it.
  qvRestOfLine rest;
  const auto find_shifts = [&]() -> std::optional<std::vector<qvShift>> {
    qvRectF line = former;
    if (layout_.single_line) {
      rest = qvFindRestOfWrapped(*paragraph_, former, around);
      line = qvFindWholeLine(*paragraph_, former_text_.GetPlainText(), former, around).box;
    }
    const qvRectF now = paragraph_->GetBoundRect().Normalized();
    // The smaller of both, so that a paragraph which has only gone down pushes nothing: a foot 240
    // lower with the same height gives 0.
    const float growth = std::min(now.bottom - former.bottom, now.Height() - former.Height());
    const float by = std::ceil(growth + rest.new_line);
    if (by <= qvUnseenShift) return std::vector<qvShift>();
    return FindShifts(*paragraph_, line, GetFormerLine(), by, marks_, around);
  };
  qvReportDoc& document = *paragraph_->GetDocument();
  auto shifts = find_shifts();
  qvPointF way;  // onto the paper
  // Only another look is squeezed. Paragraphs with other words alone stay as they are even where
  // no room was found.
  if (!shifts && HasOtherLook()) {
    if (qvUndoManager* const undo = document.GetUndoManager())
      undo->RecordChange({paragraph_.get()});
    // Each round sets the text closer and looks for room again, until there is some or Squeeze can
    // do no more. Only then is the text itself moved onto the paper.
    while (!shifts && paragraph_->Squeeze())
      shifts = find_shifts();
    if (!shifts) {
      way = qvFindWayOntoPaper(*paragraph_, former);
      paragraph_->Move(way.x, way.y);
    }
    // MakeNow let the marks follow before the text was squeezed or moved, so they have to do it
    // again.
    marks_.Follow(*paragraph_);
  }
  if (!shifts) shifts.emplace();
  // What goes on behind the last line takes the same way as the paragraph, even if nothing below
  // could move.
  for (const qvPushed& pushed : rest.pushed) {
    words.Add(*pushed.object);
    shifts->push_back({pushed.object, {pushed.by + way.x, rest.down + way.y}});
  }
  qvApplyShifts(*shifts, document);
}

// Under a black bar, whatever is written there now.
bool qvRoomBelow::StaysHidden(const qvSurroundings& around) const {
  const qvClipRef clip = qvWordsInSight::FindHidingClip(
      *paragraph_, qvWordsInSight::FindLetters(former_text_, font_, layout_), former_clip_, around);
  if (!clip) return false;
  // The clip is in place already, so there is nothing to record or to set.
  if (clip == paragraph_->GetClip()) return true;
  if (qvUndoManager* const undo = paragraph_->GetDocument()->GetUndoManager())
    undo->RecordChange({paragraph_.get()});
  paragraph_->SetClip(clip);
  return true;
}

// Order counts here: hidden words end it early, former letters are noted before anything moves,
// then come the shifts to the side, the parted lines and the room below. words.Keep comes last,
// when all stands in its final place.
bool qvRoomBelow::MakeNow() const {
  if (!paragraph_ || !paragraph_->IsInDocument()) return true;
  qvReportDoc& document = *paragraph_->GetDocument();
  const qvSurroundings around(*paragraph_);
  if (around.AreUnknown()) return true;
  const bool is_paragraph = paragraph_->IsJoinedParagraph();
  const bool has_other_width = HasOtherWidth(), pushes = !is_paragraph && has_other_width;
  qvWordsInSight words;
  const bool may_be_covered = has_other_width && qvMayHaveLines(around);
  if (may_be_covered && StaysHidden(around)) return true;
  if (may_be_covered && HasGrown(*paragraph_, former_))
    words.Add(*paragraph_, qvWordsInSight::FindLetters(former_text_, font_, layout_));
  marks_.Follow(*paragraph_);
  std::optional<std::vector<qvShift>> shifts;
  bool has_room = true;
  if (pushes) {
    // Underlines are recognised by the former box, so they are looked for before anything has
    // moved.
    const std::vector<qvShift> underlines = FindUnderlines(around);
    qvRestOfLine rest = qvFindRestOfLine(*paragraph_, former_, around, qvMayWrap::Yes);
    if (rest.new_line > 0) {
      shifts = FindShifts(*paragraph_, rest.line, GetFormerLine(), rest.new_line, marks_, around);
      // When what is below can't go down by another line, the rest is worked out again without
      // wrapping.
      if (!shifts) rest = qvFindRestOfLine(*paragraph_, former_, around, qvMayWrap::No);
    }
    if (!shifts) shifts.emplace();
    PushInGaps(around, rest.pushed);
    for (const auto& [object, to_right, wraps] : rest.pushed) {
      words.Add(*object);
      // An object may be pushed and also be among those that go down. Its older shift is dropped,
      // so that it moves only once.
      std::erase_if(*shifts, [&](const qvShift& shift) { return shift.object == object; });
      shifts->push_back({object, {to_right, wraps ? rest.new_line : 0}});
    }
    for (const qvShift& line : underlines) {
      const bool goes_along =
          std::ranges::find(*shifts, line.object, &qvShift::object) != shifts->end();
      // Behind a line that has wrapped, the ends of the text no longer tell where an underline
      // should end, so it isn't stretched.
      if (!goes_along && rest.new_line == 0) shifts->push_back(line);
    }
    has_room = rest.has_room;
    Apply(rest.leaders, document);
  }
  if (shifts) qvApplyShifts(*shifts, document);
  qvRectF former = former_;
  if (const float down = PartLines(around); down > 0) {
    // The former box goes down with the text. Otherwise MakeBelow would measure from a place that
    // the text has left, and could take the way down for growth.
    former = former.Offset(0, down);
    marks_.Follow(*paragraph_);
  }
  if (is_paragraph) MakeBelow(former, around, words);
  words.Keep();
  return has_room;
}
