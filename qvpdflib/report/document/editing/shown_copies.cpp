/*
 * Keeps texts that show the same words over one another alike when one of them is edited. The
 * constructor has to run before the edit: it keeps the former words and looks on the page for
 * lines whose letters lie on those of the edited one, noting where each begins in it and how far
 * off it stands. Follow comes after the edit. It compares former and present words, carries the
 * change over to each copy, and then moves the copy back to its letters or deletes it if none is
 * left.
 */
#include "report/document/editing/shown_copies.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/editable_text.h"
#include "report/text/object/text.h"

namespace {

constexpr std::size_t most_letters = 1000;  // of a line

bool IsLine(const qvText& text) {
  return text.IsInDocument() && text.HasValidText() && !text.IsAnnotation() &&
         text.GetTurn().IsIdentity() && !text.IsJoinedParagraph() &&
         static_cast<std::size_t>(text.GetText()->GetLength()) <= most_letters;
}

// Where a letter begins on its baseline.
std::optional<qvPointF> GetPlaceOf(const qvText& text, const qvFormatText& laid_out, int at) {
  const auto index = static_cast<std::size_t>(at);
  const std::vector<qvRectF> rects = laid_out.GetTextRangeRects({index, index});
  if (rects.empty()) return {};
  // Only x belongs to the letter; y is the same for the whole text.
  return qvPointF{rects.front().left, static_cast<float>(text.MeasureTextHeight().y)};
}

int FindLetter(const std::u16string& words, int from) {
  const std::size_t at = words.find_first_not_of(u' ', static_cast<std::size_t>(from));
  return at == words.npos ? -1 : static_cast<int>(at);
}

// Wherever both have a letter. The other one begins there in the first.
bool AreAlike(const std::u16string& words, const std::u16string& other, int begins_at) {
  // `begins_at` is negative where the other one begins further left. For "Total 12" and "12" it is
  // 6, and the letters 6 and 7 are compared. Sharing nothing but spaces isn't enough.
  bool has_letter = false;
  const int first = std::max(begins_at, 0);
  const int end =
      std::min(static_cast<int>(words.size()), begins_at + static_cast<int>(other.size()));
  for (int at = first; at < end; ++at) {
    const char16_t letter = words[static_cast<std::size_t>(at)];
    if (letter != other[static_cast<std::size_t>(at - begins_at)]) return false;
    has_letter |= letter != u' ';
  }
  return has_letter;
}

}  // namespace

qvShownCopies::qvShownCopies(qvPDFObject& edited) {
  auto* const text = dynamic_cast<qvText*>(&edited);
  if (!text || !IsLine(*text)) return;
  const qvReportPage* const page =
      text->GetDocument()->PeekPage(static_cast<std::size_t>(text->GetPage()));
  if (!page) return;
  text_ = qvRef<qvText>(text);
  former_ = text->GetText()->ToWide();
  const qvRectF box = text->GetBoundRect().Normalized();
  // A fifth of the height is the tolerance for edges and letters: 48 twips for a box of 240.
  const float near = box.Height() / 5;
  std::vector<std::optional<qvPointF>> places;
  for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
    auto* const other = dynamic_cast<qvText*>(object.get());
    if (!other || other == text || other->IsLocked()) continue;
    const qvRectF rect = other->GetBoundRect().Normalized();
    if (std::fabs(rect.top - box.top) > near || std::fabs(rect.bottom - box.bottom) > near ||
        rect.left > box.right - near || rect.right < box.left + near || !IsLine(*other))
      continue;
    // Every letter is measured, so this waits until a first neighbour needs it.
    if (places.empty()) {
      const qvFormatText laid_out = text->FormatText();
      for (int at = 0; at < static_cast<int>(former_.size()); ++at)
        places.push_back(GetPlaceOf(*text, laid_out, at));
    }
    const std::u16string words = other->GetText()->ToWide();
    const qvFormatText laid_out = other->FormatText();
    // The first letter that both may have.
    const auto find = [&]() -> std::optional<Copy> {
      // Takes the first letter of the copy that doesn't lie left of the edited text, and tries the
      // own letters at that place. If none of them fits, the copy is given up rather than tried
      // further on.
      for (int at = FindLetter(words, 0); at >= 0; at = FindLetter(words, at + 1)) {
        const auto place = GetPlaceOf(*other, laid_out, at);
        if (!place || place->x < box.left - near) continue;
        for (int own = 0; own < static_cast<int>(places.size()); ++own) {
          const auto& there = places[static_cast<std::size_t>(own)];
          if (!there || std::fabs(there->x - place->x) > near) continue;
          if (AreAlike(former_, words, own - at))
            return Copy{object, own - at, {place->x - there->x, place->y - there->y}};
        }
        return {};
      }
      return {};
    };
    if (const auto copy = find()) copies_.push_back(*copy);
  }
}

void qvShownCopies::Follow() const {
  // Without copies the text may be null, so that is asked first.
  if (copies_.empty() || !text_->IsInDocument() || text_->GetText()->ToWide() == former_) return;
  for (const Copy& copy : copies_) {
    if (copy.object->IsInDocument()) FollowOne(copy);
  }
}

void qvShownCopies::FollowOne(const Copy& copy) const {
  qvReportDoc& document = *text_->GetDocument();
  const std::u16string now = text_->GetText()->ToWide();
  const auto [was_at, is_at] = std::ranges::mismatch(former_, now);
  const auto first = static_cast<int>(was_at - former_.begin());
  // Keeps the same end from overlapping the same beginning. From "aa" to "aaa" the beginning takes
  // both letters, so none is left for the end and one letter is new at 2.
  const auto most = static_cast<int>(std::min(former_.size(), now.size())) - first;
  int same_end = 0;
  while (same_end < most && former_[former_.size() - 1 - static_cast<std::size_t>(same_end)] ==
                                now[now.size() - 1 - static_cast<std::size_t>(same_end)])
    ++same_end;
  const int former_end = static_cast<int>(former_.size()) - same_end;
  const int now_end = static_cast<int>(now.size()) - same_end;

  qvEditableText editable;
  if (!copy.object->GetEditableText(editable)) return;
  FString text = editable.text;
  const int length = text.GetLength();
  // The changed range as the copy counts it. If "Total 12" becomes "Total 345", the range is 6 to
  // 8, and in a copy "12" that begins at 6 it is 0 to 2.
  const int begin = first - copy.begins_at, end = former_end - copy.begins_at;
  if (begin > length) return;  // it ends before what has changed
  // What a paragraph has in other places now can't be laid over it.
  const bool wraps = text_->IsJoinedParagraph();
  // A copy that begins after the start of the change can only lose letters; the new ones aren't
  // written into it.
  const bool has_begin = begin >= 0 && !wraps;
  const int from = wraps ? std::clamp(-copy.begins_at, 0, length) : std::clamp(begin, 0, length);
  const int until = wraps ? std::clamp(static_cast<int>(former_.size()) - copy.begins_at, 0, length)
                          : std::clamp(end, 0, length);
  if (until > from || has_begin) {
    const TextFormat format = text.GetFormatForNew(from, until - from);
    if (has_begin) {
      const auto written =
          now.substr(static_cast<std::size_t>(first), static_cast<std::size_t>(now_end - first));
      // Inserted behind what goes, so that the range to delete still holds.
      text.Insert(until, FString(qvString::FromWide(written), format));
    }
    text.DeleteRange(from, until - from);
  }
  const int letter = FindLetter(text.GetPlainText().ToWide(), 0);
  if (letter < 0) {
    document.DeleteObject(*copy.object, qvReportDoc::Undoable::Yes);
    return;
  }
  qvUndoManager* const undo = document.GetUndoManager();
  // Has to come before the words or the place of the copy change.
  if (undo) undo->RecordChange({copy.object.get()});
  const qvUndoManager::Pause nothing_gives_way(undo);
  if (text.GetPlainText().ToWide() != editable.text.GetPlainText().ToWide()) {
    editable.KeepPlaces(text);
    copy.object->SetEditableText(text);
  }
  if (wraps) return;
  // Below the letters that both have.
  const auto& other = static_cast<const qvText&>(*copy.object);
  // Added to a place in the copy, this gives the place in the present words. If "Total 12" becomes
  // "Sum 12", the change ends at 3 and the copy "12" begins one letter later, at 4.
  const int in_text = has_begin ? copy.begins_at : now_end - std::min(end, 0);
  for (int at = std::max(letter, -in_text); at < text.GetLength(); ++at) {
    if (at + in_text >= static_cast<int>(now.size())) return;
    const auto place = GetPlaceOf(other, other.FormatText(), at);
    const auto there = GetPlaceOf(*text_, text_->FormatText(), at + in_text);
    if (!place || !there) continue;
    // Restores the distance that both had before the edit. One letter is enough for that, so the
    // loop ends here.
    copy.object->Move(there->x + copy.beside.x - place->x, there->y + copy.beside.y - place->y);
    return;
  }
}
