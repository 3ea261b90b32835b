#include "view/commands/copied_text.h"

#include <algorithm>

#include "platform/text.h"
#include "report/content/targets/text_target.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/text.h"

namespace {

struct Piece {
  qvPDFObject* object;
  qvRectF rect;
  bool is_level;
};

float MiddleOf(const qvRectF& rect) {
  return (rect.top + rect.bottom) / 2;
}

// Texts that were drawn one after the other, and stand side by side.
struct Line {
  std::vector<Piece> pieces;
  qvRectF rect;

  bool Takes(const Piece& next) const {
    const Piece& first = pieces.front();
    const auto has_middle_of = [](const qvRectF& one, const qvRectF& other) {
      return MiddleOf(other) > one.top && MiddleOf(other) < one.bottom;
    };
    return first.is_level && next.is_level && first.object->GetPage() == next.object->GetPage() &&
           has_middle_of(first.rect, next.rect) && has_middle_of(next.rect, first.rect);
  }
  bool IsAbove(const Line& other) const {
    const float height = std::min(rect.Height(), other.rect.Height());
    return pieces.front().is_level && other.pieces.front().is_level &&
           pieces.front().object->GetPage() == other.pieces.front().object->GetPage() &&
           MiddleOf(rect) < MiddleOf(other.rect) - height / 2 && rect.left < other.rect.right &&
           other.rect.left < rect.right;
  }
};

std::vector<Line> FindLines(const std::vector<qvPDFObject*>& objects) {
  std::vector<Line> lines;
  for (qvPDFObject* const object : objects) {
    const Piece piece{object, object->GetCoveredRect().Normalized(),
                      object->GetTurn().IsIdentity()};
    if (lines.empty() || !lines.back().Takes(piece)) lines.push_back({{}, piece.rect});
    lines.back().pieces.push_back(piece);
    lines.back().rect = lines.back().rect.United(piece.rect);
  }
  return lines;
}

// Columns stay as they were drawn, but a line that was drawn late goes before those below it.
std::vector<qvPDFObject*> InReadingOrder(const std::vector<qvPDFObject*>& objects) {
  constexpr std::size_t most = 4'000;  // a map has no lines
  std::vector<Line> lines = FindLines(objects);
  if (lines.size() > most) return objects;
  std::vector<Line> sorted;
  for (Line& line : lines) {
    std::ranges::stable_sort(line.pieces, {}, [](const Piece& piece) { return piece.rect.left; });
    const auto below =
        std::ranges::find_if(sorted, [&](const Line& other) { return line.IsAbove(other); });
    sorted.insert(below, std::move(line));
  }
  std::vector<qvPDFObject*> ordered;
  for (const Line& line : sorted) {
    for (const Piece& piece : line.pieces)
      ordered.push_back(piece.object);
  }
  return ordered;
}

// Lines of a paragraph end anywhere, and what belongs to a form has no place among other words.
bool HasOwnText(const qvPDFObject& object) {
  if (!object.HasValidText()) return false;
  const auto* const text = dynamic_cast<const qvText*>(&object);
  if (!text) return true;
  const qvTextLayout layout = text->GetTextLayout();
  return !layout.single_line &&
         (layout.right_to_left || std::ranges::none_of(text->GetText()->ToWide(), qvIsRightToLeft));
}

// Whoever pastes the text has its own rules for that.
void RemoveDirections(std::u16string& text) {
  std::erase_if(
      text, [](char16_t c) { return c == 0x200E || c == 0x200F || (c >= 0x202A && c <= 0x202E); });
}

}  // namespace

std::string qvTextOfObjects(const std::vector<qvPDFObject*>& objects) {
  std::u16string text;
  const auto add = [&](std::u16string words) {
    while (words.ends_with(u'\n'))
      words.pop_back();
    if (!text.empty() && !words.empty()) text += u'\n';
    text += words;
  };
  qvTextTarget drawn;
  const auto finish = [&] {
    std::u16string words = UTF8ToWide(drawn.Finish());
    RemoveDirections(words);
    add(std::move(words));
  };
  for (qvPDFObject* const object : InReadingOrder(objects)) {
    if (object->HasValidText() && object->GetTextLayout().masked) continue;
    if (!HasOwnText(*object)) {
      object->Draw(drawn);
      continue;
    }
    finish();
    std::u16string words = object->GetText()->ToWide();
    std::ranges::replace(words, u'\r', u'\n');
    add(std::move(words));
  }
  finish();
  return WideToUTF8(text);
}
