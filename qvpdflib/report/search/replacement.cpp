#include "report/search/replacement.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "report/document/editing/room_below.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/search/search_text.h"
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
    while (at < text.size() && text[at] == soft_hyphen && !is_hyphen)
      ++at;
    if (at == text.size() || (text[at] != letter && text[at] != soft_hyphen)) return 0;
    ++at;
  }
  return at;
}

// Of the places where the text has these letters, blanks aside, the one nearest to the point.
std::optional<std::pair<int, int>> FindLettersNear(const qvEditableText& editable,
                                                   std::u16string_view letters, qvPointF point) {
  const std::u16string text = editable.text.GetPlainText().ToWide();
  std::u16string all;
  std::vector<std::pair<int, int>> sources;  // of each unit of that: where it begins and ends
  for (int i = 0; i < std::ssize(text); ++i) {
    const std::size_t had = all.size();
    qvAppendSearchText(all, {&text[static_cast<std::size_t>(i)], 1});
    if (all.ends_with(u' ')) {
      all.pop_back();
    } else if (all.size() == had) {
      sources.back().second = i + 1;
    }
    sources.resize(all.size(), {i, i + 1});
  }

  const qvFormatText laid_out(editable.text, editable.font, editable.layout);
  std::optional<std::pair<int, int>> nearest;
  float least = 0;
  for (std::size_t at = all.find(letters[0]); at != all.npos; at = all.find(letters[0], at + 1)) {
    const std::size_t end = FindEndOfLetters(all, at, letters);
    if (end == 0) continue;
    const auto first = static_cast<std::size_t>(sources[at].first);
    const std::vector<qvRectF> rects = laid_out.GetTextRangeRects({first, first});
    const qvRectF rect = rects.empty() ? qvRectF() : rects.front();
    const float distance =
        std::hypot((rect.left + rect.right) / 2 - point.x, (rect.top + rect.bottom) / 2 - point.y);
    if (nearest && distance >= least) continue;
    nearest = {sources[at].first, sources[end - 1].second};
    least = distance;
  }
  return nearest;
}

// The rest of a line whose first word went into the text before it.
void CloseUp(qvPDFObject& rest, const qvPDFObject& before) {
  const auto* const text = dynamic_cast<const qvText*>(&rest);
  const auto* const first = dynamic_cast<const qvText*>(&before);
  if (!text || !first || !text->HasValidText() || !first->HasValidText() ||
      !text->GetTurn().IsIdentity() || !first->GetTurn().IsIdentity() ||
      text->MeasureTextHeight().y != first->MeasureTextHeight().y ||
      !first->GetTextLayout().single_line) {
    return;
  }
  rest.Move(before.GetBoundRect().right - rest.GetBoundRect().left, 0);
}

}  // namespace

std::vector<qvReplacement::Piece> qvReplacement::Locate(const qvTextMatch& match) {
  struct Letters {
    qvPDFObject* object;
    qvPointF begin_at;
    std::u16string text = {};
  };
  std::vector<Letters> parts;
  for (const qvTextMatch::Character& character : match.characters) {
    if (character.unit == u' ') continue;
    qvPDFObject* const object = FindTextShowing(character.object.get(), character);
    if (parts.empty() || parts.back().object != object) parts.push_back({object, character.middle});
    parts.back().text += character.unit;
  }

  std::vector<Piece> pieces;
  for (const auto& [object, begin_at, text] : parts) {
    qvEditableText editable;
    if (!object || !qvMayEditText(*object) || !object->GetEditableText(editable) ||
        editable.layout.masked) {
      return {};
    }
    const auto range = FindLettersNear(editable, text, begin_at);
    if (!range) return {};
    pieces.push_back({qvRef<qvPDFObject>(object), range->first, range->second,
                      pieces.empty() ? nullptr : pieces.front().object});
    // The blanks between the objects are part of the match.
    if (pieces.size() == 1) continue;
    Piece& piece = pieces.back();
    while (piece.first > 0 && editable.text.GetAt(piece.first - 1) == u' ')
      --piece.first;
    Piece& former = pieces[pieces.size() - 2];
    const qvString* const former_text = former.object->GetText();
    while (former_text && former_text->GetAt(former.end) == u' ')
      ++former.end;
  }
  return pieces;
}

void qvReplacement::Add(const qvTextMatch& match) {
  const std::vector<Piece> pieces = Locate(match);
  const bool overlaps = std::ranges::any_of(pieces, [&](const Piece& piece) {
    const auto known = pieces_.find(piece.object.get());
    return known != pieces_.end() && known->second.back().end > piece.first;
  });
  if (pieces.empty() || overlaps) return;
  for (const Piece& piece : pieces) {
    std::vector<Piece>& own = pieces_[piece.object.get()];
    if (own.empty()) objects_.push_back(piece.object.get());
    own.push_back(piece);
  }
  ++count_;
}

void qvReplacement::Apply() {
  qvUndoManager* const undo = document_.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_what_gives_way(undo);
  if (undo) undo->RecordChange(objects_);
  for (qvPDFObject* const object : objects_) {
    const qvRoomBelow room(*object);
    {
      const qvUndoManager::Pause one_level(undo);
      Change(*object, pieces_[object]);
    }
    room.Make();
  }
}

void qvReplacement::Change(qvPDFObject& object, const std::vector<Piece>& pieces) {
  // A handler that heard of another object may have deleted this one.
  qvEditableText editable;
  bool is_taken = object.IsInDocument() && object.GetEditableText(editable);
  FString text = editable.text;
  for (const Piece& piece : pieces | std::views::reverse) {
    if (!piece.begun_in) {
      const TextFormat format = text.GetFormatForNew(piece.first, piece.end - piece.first);
      text.Insert(piece.end, FString(text_, format));
    }
    text.DeleteRange(piece.first, piece.end - piece.first);
  }
  editable.KeepPlaces(text);
  is_taken = is_taken && (editable.max_length == 0 || text.GetLength() <= editable.max_length) &&
             object.SetEditableText(text);
  if (!is_taken) {
    count_ -= static_cast<std::size_t>(
        std::ranges::count_if(pieces, [](const Piece& piece) { return !piece.begun_in; }));
  } else if (pieces.front().begun_in) {
    CloseUp(object, *pieces.front().begun_in);
  }
}

bool qvReplacement::HasPutIn(const qvTextMatch& match) const {
  const std::vector<Piece> pieces = Locate(match);
  if (pieces.empty() || objects_.empty() || pieces.front().object != objects_.front()) return false;
  const int replaced = pieces_.at(objects_.front()).front().first;
  return pieces.front().first < replaced + (count_ > 0 ? text_.GetLength() : 1);
}
