/*
 * Replaces matches of a search in the text objects of a document. Locate turns a match into
 * pieces, one for each run of its letters in one object, and Add collects them by object while
 * refusing overlaps. Apply then changes the objects from the last to the first, so that the first
 * piece of a match takes the new words and the others only lose theirs. JoinFullLines comes after
 * Apply and treats the pages where no room could be made. The places kept at the end let a later
 * search recognize what was already handled.
 */
#include "report/search/replacement.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

#include "report/document/editing/room_below.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/search/search_text.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/editable_text.h"
#include "report/text/object/text.h"

namespace {

// Forms draw straight from their content, so their texts are found by place. Null without any.
qvPDFObject* FindTextShowing(qvPDFObject* object, const qvTextMatch::Character& character) {
  auto* const form = dynamic_cast<qvFormXObject*>(object);
  auto* const group = dynamic_cast<qvGroup*>(object);
  if (!form && !group) return object;
  for (const qvRef<qvPDFObject>& member : form ? form->GetObjects() : group->GetMembers()) {
    const qvRectF rect = member->GetCoveredRect();
    const bool is_text = member->GetType() == qvObjectTypeText;
    // Only texts are ruled out by their place; inner forms and groups are always searched.
    if (is_text && !rect.Contains(character.middle.x, character.middle.y)) continue;
    qvPDFObject* const inner = FindTextShowing(member.get(), character);
    if (inner && inner->GetType() == qvObjectTypeText) return inner;
  }
  return nullptr;
}

// Where the letters end that the text has from that place on; 0 when it has others. A soft hyphen
// is one of the letters only where a line ends in it.
std::size_t FindEndOfLetters(std::u16string_view text, std::size_t at,
                             std::u16string_view letters) {
  constexpr char16_t soft_hyphen = 0xAD;
  for (const char16_t letter : letters) {
    const bool is_hyphen = letter == u'-' || letter == soft_hyphen;
    // For the letters "coop" a soft hyphen after "co" is passed over. When the letter itself is a
    // hyphen it is not, and the next check takes it as that letter.
    while (at < text.size() && text[at] == soft_hyphen && !is_hyphen)
      ++at;
    if (at == text.size() || (text[at] != letter && text[at] != soft_hyphen)) return 0;
    ++at;
  }
  // At least 1 after a match, as there is at least one letter, so 0 is free to mean failure.
  return at;
}

// The letters of a text as its lines show them from the left, as pages are searched.
struct ShownLetters {
  struct Source {
    int first;  // characters of the text
    int end;
    std::size_t shown_at;  // the character that its layout has at this place
  };
  std::u16string all;
  std::vector<Source> sources;  // of each unit of that

  // Keeps one source for each unit of all, whatever the unit turns into. A blank leaves no letter.
  // If a unit becomes several, they share its source.
  void Add(char16_t unit, const Source& source) {
    const std::size_t had = all.size();
    qvAppendSearchText(all, {&unit, 1});
    if (all.ends_with(u' ')) {
      all.pop_back();
    } else if (all.size() == had && had > 0) {
      // The unit added no letter of its own, so the letter before it now covers its character too,
      // and both are replaced together.
      sources.back().end = std::max(sources.back().end, source.end);
    }
    sources.resize(all.size(), source);
  }
};

ShownLetters ReadLetters(const qvEditableText& editable, const qvFormatText& laid_out) {
  const std::u16string text = editable.text.GetPlainText().ToWide();
  ShownLetters letters;
  const auto add = [&](char16_t unit, std::size_t at, std::size_t shown_at) {
    const int first = static_cast<int>(at);
    letters.Add(unit, {first, first + 1, shown_at});
  };
  // Here the order of the characters is also the order in which they are shown.
  if (editable.IsAsSeen() || std::ranges::none_of(text, qvIsRightToLeft)) {
    for (std::size_t at = 0; at < text.size(); ++at)
      add(text[at], at, at);
    return letters;
  }
  const bool is_from_right = editable.layout.right_to_left;
  for (const qvFormatText::Line& line : laid_out.GetLines()) {
    // As a layout does it: what isn't read from the right goes by a Latin letter before it.
    const std::u16string words =
        (is_from_right ? u"" : u"A") + text.substr(line.start, line.end - line.start);
    const std::u16string seen = qvInVisualOrder(words, is_from_right);
    const std::vector<std::size_t> order = qvFindVisualOrder(words, is_from_right);
    // The lent letter is skipped in what is seen and taken off each index.
    for (std::size_t i = is_from_right ? 0 : 1, lent = i; i < seen.size(); ++i) {
      // A layout that runs from the right has its last character leftmost: in a line from 10 to
      // 15, place 0 is character 14 and place 4 is character 10. From the left, i = 1 is character
      // 10.
      const std::size_t shown_at = is_from_right ? line.end - 1 - i : line.start + i - lent;
      add(seen[i], line.start + order[i] - lent, shown_at);
    }
  }
  return letters;
}

// Of the places where the text has these letters, blanks aside, the one nearest to the point.
std::optional<std::pair<int, int>> FindLettersNear(const qvEditableText& editable,
                                                   std::u16string_view letters, qvPointF point) {
  const qvFormatText laid_out(editable.text, editable.font, editable.layout);
  const auto [all, sources] = ReadLetters(editable, laid_out);
  std::optional<std::pair<int, int>> nearest;
  float least = 0;
  // Goes on one unit after each hit, so places that overlap are tried as well. The letters must
  // not be empty.
  for (std::size_t at = all.find(letters[0]); at != all.npos; at = all.find(letters[0], at + 1)) {
    const std::size_t end = FindEndOfLetters(all, at, letters);
    if (end == 0) continue;
    const std::size_t first = sources[at].shown_at;
    const std::vector<qvRectF> rects = laid_out.GetTextRangeRects({first, first});
    const qvRectF rect = rects.empty() ? qvRectF() : rects.front();
    const float distance =
        std::hypot((rect.left + rect.right) / 2 - point.x, (rect.top + rect.bottom) / 2 - point.y);
    // Of two places equally near, the earlier one is kept.
    if (nearest && distance >= least) continue;
    const auto found = std::span(sources).subspan(at, end - at);
    // Letters seen in the order 7, 6, 5 belong to the range from 5 to 8, hence the least first and
    // the greatest end. Blanks between the letters fall within the range.
    nearest = {std::ranges::min(found, {}, &ShownLetters::Source::first).first,
               std::ranges::max(found, {}, &ShownLetters::Source::end).end};
    least = distance;
  }
  return nearest;
}

// Not symmetric: the second object must be set in a single line, the first need not be. Turned
// texts never count, and the heights must be exactly equal.
bool AreOnOneLine(const qvPDFObject& one, const qvPDFObject& other) {
  const auto* const text = dynamic_cast<const qvText*>(&one);
  const auto* const first = dynamic_cast<const qvText*>(&other);
  return text && first && text->HasValidText() && first->HasValidText() &&
         text->GetTurn().IsIdentity() && first->GetTurn().IsIdentity() &&
         text->MeasureTextHeight().y == first->MeasureTextHeight().y &&
         first->GetTextLayout().single_line;
}

// The width of the characters from first up to, but without, end; 0 for an object without editable
// text.
float MeasureWidth(qvPDFObject& object, int first, int end) {
  qvEditableText editable;
  if (!object.GetEditableText(editable)) return 0;
  const qvFormatText laid_out(editable.text, editable.font, editable.layout);
  float width = 0;
  for (int at = first; at < end; ++at)
    width += laid_out.GetCharWidth(static_cast<std::size_t>(at));
  return width;
}

// How far the upper left corner of the object lies from that of the other.
qvPointF OffsetOf(const qvPDFObject& object, const qvPDFObject& other) {
  const qvRectF rect = object.GetBoundRect().Normalized(), from = other.GetBoundRect().Normalized();
  return {rect.left - from.left, rect.top - from.top};
}

}  // namespace

// All or nothing: if one part can't be edited or found, the result is empty. The pieces come in
// reading order, with ranges that leave out their end.
std::vector<qvReplacement::Piece> qvReplacement::Locate(const qvTextMatch& match) {
  struct Letters {
    qvPDFObject* object;
    qvPointF begin_at;
    std::u16string text = {};
  };
  std::vector<Letters> parts;
  std::u16string all;
  for (const qvTextMatch::Character& character : match.characters) {
    all += character.unit;
    if (character.unit == u' ') continue;
    qvPDFObject* const object = FindTextShowing(character.object.get(), character);
    // A new part begins with each change of object, and the middle of its first letter later tells
    // equal words in that object apart.
    if (parts.empty() || parts.back().object != object) parts.push_back({object, character.middle});
    parts.back().text += character.unit;
  }
  // Such a word begins in the last of its objects.
  const bool is_from_right = parts.size() > 1 && match.rects.size() == 1 && qvIsReadFromRight(all);
  if (is_from_right) std::ranges::reverse(parts);

  std::vector<Piece> pieces;
  for (const auto& [object, begin_at, text] : parts) {
    qvEditableText editable;
    if (!object || !qvMayEditText(*object) || !object->GetEditableText(editable) ||
        editable.layout.masked) {
      return {};
    }
    const auto range = FindLettersNear(editable, text, begin_at);
    if (!range) return {};
    // The first piece has no begun_in, which marks it as the one that takes the new words; the
    // later ones point to its object.
    pieces.push_back({qvRef<qvPDFObject>(object), range->first, range->second,
                      pieces.empty() ? nullptr : pieces.front().object});
    // The blanks between the objects are part of the match.
    if (pieces.size() == 1 || is_from_right) continue;
    // With "Ada " and "Lane" in two objects, the end of the first piece moves from 3 to 4, so no
    // blank is left behind the new words.
    Piece& piece = pieces.back();
    while (piece.first > 0 && editable.text.GetAt(piece.first - 1) == u' ')
      --piece.first;
    Piece& former = pieces[pieces.size() - 2];
    const qvString* const former_text = former.object->GetText();
    while (former_text && former_text->GetAt(former.end) == u' ')
      ++former.end;
  }
  // Tells ChangeInPlace how far the match reached on the page beyond its first object.
  if (pieces.size() > 1 && AreOnOneLine(*pieces.front().object, *pieces.back().object))
    pieces.front().match_end = is_from_right ? match.rects.front().left : match.rects.front().right;
  return pieces;
}

void qvReplacement::Add(const qvTextMatch& match) {
  const std::vector<Piece> original = Locate(match);
  // The pieces are passed by value, so the objects in original can still be used for the copies
  // below.
  if (!Add(original)) return;
  ++count_;
  for (const qvTextMatch& copy : match.copies) {
    std::vector<Piece> pieces = Locate(copy);
    for (Piece& piece : pieces)
      piece.is_copy = true;
    // A copy that can't be replaced is left out, while the match itself remains.
    if (!Add(pieces)) continue;
    const qvRef<qvPDFObject>& first = original.front().object;
    const qvRef<qvPDFObject>& object = pieces.front().object;
    copies_.push_back({object, first, OffsetOf(*object, *first)});
  }
}

// False where they can't be replaced.
bool qvReplacement::Add(std::vector<Piece> pieces) {
  // Ranges that only touch don't overlap: 2 to 5 and 5 to 8 may both be replaced. All pieces are
  // checked before one is stored, so a refused match leaves nothing behind.
  const bool overlaps = std::ranges::any_of(pieces, [&](const Piece& piece) {
    const auto known = pieces_.find(piece.object.get());
    return known != pieces_.end() && std::ranges::any_of(known->second, [&](const Piece& other) {
             return other.first < piece.end && piece.first < other.end;
           });
  });
  if (pieces.empty() || overlaps) return false;
  for (Piece& piece : pieces) {
    std::vector<Piece>& own = pieces_[piece.object.get()];
    // Each object stands once in objects_, in the order of its first match, which Apply relies on
    // when it goes backwards.
    if (own.empty()) objects_.push_back(piece.object.get());
    own.push_back(std::move(piece));
  }
  return true;
}

// From the last one to the first: what follows a text on its line moves with all that is new in it.
void qvReplacement::Apply() {
  qvUndoManager* const undo = document_.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_what_gives_way(undo);
  // Recorded before the first change, while the objects still have their old texts.
  if (undo) undo->RecordChange(objects_);
  for (qvPDFObject* const object : objects_ | std::views::reverse)
    ChangeInPlace(*object, pieces_[object]);
  const qvUndoManager::Pause one_level(undo);
  for (const auto& [object, original, from_original] : copies_) {
    // Either one may have left the document during the changes above.
    if (!object->IsInDocument() || !original->IsInDocument()) continue;
    const qvPointF now = OffsetOf(*object, *original);
    // Done after all changes, since they move and resize boxes. If a copy was 2 to the right of
    // its original and is now 5, it moves by -3.
    object->Move(from_original.x - now.x, from_original.y - now.y);
  }
}

void qvReplacement::ChangeInPlace(qvPDFObject& object, std::vector<Piece> pieces) {
  qvUndoManager* const undo = document_.GetUndoManager();
  // The shift of positions below and the walk from behind in Change both need this order.
  std::ranges::sort(pieces, {}, &Piece::first);
  // What is left of a text whose first words belong to the one before it stays where it is, and
  // then follows that one.
  const auto rest = std::ranges::find_if(pieces, [&](const Piece& piece) {
    return piece.begun_in && AreOnOneLine(object, *piece.begun_in);
  });
  if (rest != pieces.end()) {
    const qvUndoManager::Pause one_level(undo);
    const Piece taken = *rest;
    pieces.erase(rest);
    const qvRectF former = object.GetBoundRect().Normalized();
    qvRectF rest_of_box = former;
    // Measured while the words are still there. A box from 100 to 200 whose taken words are 40
    // wide now ends at 160.
    rest_of_box.right -= MeasureWidth(object, taken.first, taken.end);
    object.SetBoundRect(rest_of_box);
    if (!Change(object, {taken})) return object.SetBoundRect(former);
    // Nothing is left to move or change once the object is gone.
    if (!object.IsInDocument()) return;
    const qvRectF left_over = object.GetBoundRect().Normalized();
    // If the first words went, the rest keeps its right edge: a box from 100 to 160 moves by 40,
    // back to 200. Otherwise it keeps its left edge.
    object.Move(taken.first == 0 ? former.right - left_over.right : former.left - left_over.left,
                0);
    for (Piece& piece : pieces) {
      if (piece.first < taken.first) continue;
      // Later pieces move up by what was taken: after the loss of 0 to 4, a piece from 9 to 12 is
      // at 5 to 8.
      piece.first -= taken.end - taken.first;
      piece.end -= taken.end - taken.first;
    }
  }
  if (pieces.empty()) return;
  // Made before the box is widened and the new words go in, so that it knows the object as it was.
  qvRoomBelow room(object);
  const auto last =
      std::ranges::find_if(pieces, [](const Piece& piece) { return piece.match_end.has_value(); });
  const qvRectF own = object.GetBoundRect();
  if (last != pieces.end()) {
    // What the other texts lose is room for the new words, and no gap before the next column.
    room.EndLineAt(*last->match_end);
    // The box is widened only as far as the match reached; own is kept to restore it if the change
    // fails.
    qvRectF line = own.Normalized();
    line.left = std::min(line.left, *last->match_end);
    line.right = std::max(line.right, *last->match_end);
    object.SetBoundRect(line);
  }
  {
    const qvUndoManager::Pause one_level(undo);
    if (!Change(object, pieces)) return object.SetBoundRect(own);
  }
  // Copies don't push other objects away, and their pages are not noted as full.
  if (!pieces.front().is_copy && !room.Make()) full_pages_.insert(object.GetPage());
}

// Has pages to work on only after Apply, which notes those where the room was not enough.
void qvReplacement::JoinFullLines() const {
  for (const std::int32_t page : full_pages_)
    document_.OptimizeDocument(1, page);
}

bool qvReplacement::Change(qvPDFObject& object, const std::vector<Piece>& pieces) {
  // A handler that heard of another object may have deleted this one.
  qvEditableText editable;
  // All edits are made on a copy of the text, and the object sees them only if every condition
  // holds.
  bool is_taken = object.IsInDocument() && object.GetEditableText(editable);
  FString text = editable.text;
  const qvString own_text = qvString::FromWide(editable.ToOwnOrder(text_.ToWide()));
  // From behind, so that the positions of the earlier pieces stay valid; the pieces must be
  // sorted.
  for (const Piece& piece : pieces | std::views::reverse) {
    if (!piece.begun_in) {
      // Read before the old words go, as the new ones take over their format. They are inserted
      // behind the old ones: with "Ada Lane", 4 to 8 and "Roe", the text is first "Ada LaneRoe"
      // and then "Ada Roe".
      const TextFormat format = text.GetFormatForNew(piece.first, piece.end - piece.first);
      text.Insert(piece.end, FString(own_text, format));
    }
    text.DeleteRange(piece.first, piece.end - piece.first);
  }
  // What only loses words is as wide as the others were, with gaps that don't take up the rest.
  if (!std::ranges::all_of(pieces, [](const Piece& piece) { return piece.begun_in != nullptr; }))
    editable.KeepPlaces(text);
  // A max_length of 0 means no limit. A text that would become too long is refused as a whole.
  is_taken = is_taken && (editable.max_length == 0 || text.GetLength() <= editable.max_length) &&
             object.SetEditableText(text);
  if (!is_taken) {
    // Takes back what Add counted, once for each match that begins here. Copies and later pieces
    // were never counted.
    count_ -= static_cast<std::size_t>(std::ranges::count_if(
        pieces, [](const Piece& piece) { return !piece.begun_in && !piece.is_copy; }));
  }
  return is_taken;
}

// ---- What was replaced ----

void qvReplacedPlaces::Add(const qvReplacement& change) {
  if (change.objects_.empty()) return;
  qvPDFObject* const object = change.objects_.front();
  const qvReplacement::Piece& piece = change.pieces_.at(object).front();
  const int had = piece.end - piece.first;
  // If nothing was replaced, the old words are still there and their length holds.
  const int length = change.count_ > 0 ? change.text_.GetLength() : had;
  for (Place& place : places_) {
    // Known places behind the change move along: if 4 characters became 3, a place at 10 is now at
    // 9.
    if (place.object == object && place.first >= piece.end) place.first += length - had;
  }
  if (const qvString* const text = object->GetText(); text && length > 0)
    places_.push_back({object, piece.first, text->Mid(piece.first, length).ToWide()});
}

// Remembers the words of a match as they stand, without a change. Of a match across several
// objects only the first piece is kept.
void qvReplacedPlaces::Add(const qvTextMatch& match) {
  const std::vector<qvReplacement::Piece> pieces = qvReplacement::Locate(match);
  if (pieces.empty()) return;
  const auto& [object, first, end, begun_in, match_end, is_copy] = pieces.front();
  if (const qvString* const text = object->GetText())
    places_.push_back({object.get(), first, text->Mid(first, end - first).ToWide()});
}

bool qvReplacedPlaces::Has(const qvTextMatch& match) const {
  if (places_.empty()) return false;
  const std::vector<qvReplacement::Piece> pieces = qvReplacement::Locate(match);
  // The match must begin within a known place: with "Ada Lane" remembered at 5, one at 9 counts
  // and one at 13 does not. The place must also still hold the same words, so it stops counting
  // once they are edited or undone.
  return !pieces.empty() && std::ranges::any_of(places_, [&](const Place& place) {
    const qvReplacement::Piece& begin = pieces.front();
    const int length = static_cast<int>(place.text.size());
    const qvString* const text = begin.object->GetText();
    return place.object == begin.object.get() && begin.first >= place.first &&
           begin.first < place.first + length && text &&
           text->Mid(place.first, length).ToWide() == place.text;
  });
}
