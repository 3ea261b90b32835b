/*
 * Takes the texts out of a page's list of objects, makes lines and paragraphs of them and puts
 * them back where nobody sees that they moved. A piece carries its place, an index into that list,
 * from TakeTexts to the end of Optimize, so an object that is taken out leaves a null and the list
 * keeps its length. Painting rooms are found before anything is joined, and reading order only
 * after it; qvFindGaps brings the two together. The result is a rewrite that the caller may
 * replay. OptimizeCopies goes through the same taking and joining with copies, without a page,
 * marks or paragraphs.
 */
#include "report/optimizer/optimized_doc.h"

#include <algorithm>
#include <ranges>
#include <span>

#include "core/text/text_scan.h"
#include "report/optimizer/actual_words.h"
#include "report/optimizer/cell_borders.h"
#include "report/optimizer/close_columns.h"
#include "report/optimizer/covered_texts.h"
#include "report/optimizer/decorations.h"
#include "report/optimizer/document_words.h"
#include "report/optimizer/duplicates.h"
#include "report/optimizer/loose_lines.h"
#include "report/optimizer/paragraph_building.h"

namespace {

// Glyphs that clip what follows them have to stay before it.
bool IsMovableText(const qvPDFObject& object) {
  return object.GetType() == qvObjectTypeText && !object.IsAnnotation() &&
         !qvClipsToText(static_cast<const qvText&>(object).GetRenderingMode());
}

// The spacing behind a single character is no part of its box.
void TakeSpacingOut(qvTextPiece& piece) {
  if (piece.kind != qvTextPiece::Kind::Line || piece.text->GetText()->GetLength() != 1) return;
  qvTextStyle style = piece.text->GetTextStyle();
  if (style.character_spacing == 0) return;
  // Spacing counts in tenths of the box's unit and the division drops the rest: 25 takes 2 off the
  // right edge, and -25 adds 2. The right edge never gets left of the left one.
  const std::int32_t spacing = std::exchange(style.character_spacing, 0) / 10;
  qvText& text = piece.Edit();
  qvRectF rect = text.GetBoundRect().Normalized();
  rect.right = std::max(rect.right - static_cast<float>(spacing), rect.left);
  text.SetBoundRect(rect);
  text.SetTextStyle(style);
  piece.box.right = text.GetIntegerRect().right;
}

std::u16string GetWords(const qvTextPieces& lines) {
  std::u16string text;
  // The break behind each line keeps its last word apart from the first one of the next.
  for (const qvTextPiece& line : lines)
    text += line.text->GetText()->ToWide() + u'\n';
  return text;
}

// Most makers paint texts as they are read, one column after the other. Some paint the lines of a
// column in another order, like those in bold letters first: then it is that of the rows, in which
// they are given.
std::vector<const qvTextPiece*> OrderAsRead(const qvTextPieces& pieces) {
  constexpr std::size_t most_looks = 20;
  std::vector<const qvTextPiece*> order;
  std::size_t lines = 0, early = 0;
  for (const qvTextPiece& piece : pieces) {
    const auto is_above = [&](const qvTextPiece* other) {
      // Above means that the other one ends no lower than the middle of this piece and shares some
      // width with it. For a piece with its top at 100 and a height of 20, that is a bottom of up
      // to 110.
      return other->box.bottom <= piece.box.top + piece.box.Height() / 2 &&
             other->box.left < piece.box.right && piece.box.left < other->box.right;
    };
    // The nearest come first, so the one that is found is the last line given above this one, and
    // long pages don't cost a look at every pair.
    const auto near = order | std::views::reverse | std::views::take(most_looks);
    const auto above = std::ranges::find_if(near, is_above);
    lines += above != near.end();
    // A line is early if the one above it is painted after it.
    early += above != near.end() && (*above)->place > piece.place;
    order.push_back(&piece);
  }
  constexpr std::size_t usual_lines = 10;  // for one that is painted early
  // Of 100 lines with another above, 10 early ones still leave the order of painting; with 11 the
  // order of the rows stays.
  if (early * usual_lines <= lines) std::ranges::stable_sort(order, {}, &qvTextPiece::place);
  return order;
}

// Forms hold words, too. These pieces without a text say where they are read.
qvTextPieces FindForms(const qvMembers& objects) {
  qvTextPieces forms;
  for (std::size_t place = 0; place < objects.size(); ++place) {
    const qvPDFObject* const object = objects[place].get();
    if (!object || object->GetType() != qvObjectTypeFormXObject || object->IsAnnotation()) continue;
    qvTextPiece& form = forms.emplace_back();
    form.place = place;
    form.room = {place, place};
  }
  return forms;
}

std::vector<const qvTextPiece*> ReadWithForms(std::span<const qvTextPiece* const> texts,
                                              const qvTextPieces& forms) {
  std::vector<const qvTextPiece*> order;
  auto form = forms.begin();
  // A form comes before the first text whose place lies behind its own. Texts at 5, 2 and 9 with
  // forms at 3 and 7 give 3, 5, 2, 7, 9. The pointers lead into both lists, which have to outlive
  // the result.
  for (const qvTextPiece* const text : texts) {
    for (; form != forms.end() && form->place < text->place; ++form)
      order.push_back(&*form);
    order.push_back(text);
  }
  for (; form != forms.end(); ++form)
    order.push_back(&*form);
  return order;
}

// Watermarks and stamps are no part of what is read around them. Their own words may be joined.
qvTextPieces TakeMarksAcross(qvTextPieces& pieces, const qvPaintingOrder& painted) {
  std::vector<bool> is_mark;
  for (qvTextPiece& piece : pieces) {
    const qvPaintingOrder::Surroundings around = painted.Look(*piece.text, piece.place);
    // Every piece gets its room here, not just the marks. Optimize relies on that when it looks
    // for gaps.
    piece.room = around.room;
    is_mark.push_back(around.lies_across_smaller_words);
  }
  qvTextPieces marks;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (is_mark[i]) marks.push_back(std::move(pieces[i]));
  }
  std::size_t index = 0;
  // The marks have been moved from already, so the flags tell which to erase, not the pieces
  // themselves.
  std::erase_if(pieces, [&](const qvTextPiece&) { return is_mark[index++]; });
  return marks;
}

}  // namespace

bool qvOptimizedDoc::IsInArea(const qvPDFObject& object) const {
  return !options_.area || object.IntersectsRect(*options_.area);
}

// Null takes their places among the objects.
qvTextPieces qvOptimizedDoc::TakeTexts(qvMembers& objects, Blanks blanks,
                                       const qvActualTexts& actual_texts,
                                       const qvCellBorders& borders) const {
  qvTextPieces pieces;
  // The texts since the last one that stand for some words together.
  std::vector<qvMarkedText> marked;
  std::shared_ptr<const std::u16string> words;
  // Has to run before `words` changes, since the texts gathered so far belong to the former words,
  // and once more behind the loop for the last group. Unmarked texts in between don't end a group.
  const auto cut_marked = [&] {
    if (!marked.empty()) qvCutMarkedTexts(marked, *words, pieces);
    marked.clear();
  };
  // The last text that gave no piece. It is gone from the list of objects and lives on only as
  // `blank_before` of the next piece that is cut.
  qvRef<qvText> blank;
  const qvCovers covers(objects);
  for (std::size_t place = 0; place < objects.size(); ++place) {
    if (!IsMovableText(*objects[place])) continue;
    const qvRef<qvText> text(static_cast<qvText*>(objects[place].get()));
    // A covered text stays in the list as an object, so it keeps its place and is never joined.
    if (covers.Hide(*text, place)) continue;
    const auto stands_for = actual_texts.find(objects[place].get());
    objects[place] = nullptr;
    // A text that isn't to be joined still becomes a piece, but whole and uncut.
    if (!options_.joins_lines || !IsInArea(*text)) {
      pieces.push_back(qvMeasureText(text, place));
    } else if (stands_for != actual_texts.end()) {
      if (words != stands_for->second) cut_marked();
      words = stands_for->second;
      marked.push_back({text, place});
    } else if (text->HasGlyphs()) {
      const std::size_t first = pieces.size();
      qvCutText(text, place, pieces, borders.FindAcross(*text->GetGlyphs()));
      if (first < pieces.size()) pieces[first].blank_before = std::exchange(blank, nullptr);
      if (first == pieces.size()) blank = text;
    } else if (text->HasBox() ||
               (blanks == Blanks::Go ? !qvIsAllBlanks(*text->GetText()) : text->HasValidText())) {
      TakeSpacingOut(pieces.emplace_back(qvMeasureText(text, place)));
    }
  }
  cut_marked();
  return pieces;
}

void qvOptimizedDoc::JoinLines(qvTextPieces& pieces, qvMembers& others) const {
  // Duplicates go first, so that no text is joined with its own double.
  qvRemoveDuplicates(pieces, &others);
  qvRemoveDuplicateFigures(others);
  qvMarkFractions(pieces, others);
  for (qvTextPiece& piece : pieces) {
    if (IsInArea(*piece.text)) qvTakeDecoration(piece, others);
  }
  // This call and qvMarkLooseLines aren't told of the area and could change texts outside of it,
  // so they are left out when there is one.
  if (!options_.area) qvTakeSharedDecorations(pieces, others);
  qvSortPieces(pieces);
  if (!options_.area) qvMarkLooseLines(pieces);
  qvJoinLines(pieces, GetJoinOptions());
}

// The area is a pointer into `options_`, so the result must not outlive this object.
qvJoinOptions qvOptimizedDoc::GetJoinOptions() const {
  return {.apart_when_overlapping = (options_.flags & ApartWhenOverlapping) != 0,
          .apart_beyond_a_blank = (options_.flags & ApartBeyondABlank) != 0,
          .area = options_.area ? &*options_.area : nullptr,
          .ligatures = options_.builds_paragraphs ? qvLigatures::MayDissolve : qvLigatures::Count};
}

qvPageRewrite qvOptimizedDoc::Optimize(qvReportPage& page) const {
  qvMembers others = page.GetObjects();
  const qvCellBorders borders(others);
  // Has to be made before TakeTexts, because it reads through every pointer in the list and
  // TakeTexts leaves nulls there.
  const qvPaintingOrder painted(others);
  qvTextPieces pieces = TakeTexts(others, Blanks::Go, page.FindActualTexts(), borders);
  qvTextPieces marks = TakeMarksAcross(pieces, painted);
  qvTaggedCells cells(page);
  for (qvTextPiece& piece : pieces) {
    borders.MarkLeftOf(piece);
    // Asks the page's own list, which still has the text at that place; in `others` there is null.
    piece.cell = cells.Find(*page.GetObjects()[piece.place]);
  }
  if (options_.joins_lines) {
    qvCutCloseColumns(pieces);
    JoinLines(pieces, others);
    // Marks are joined among themselves, so that a stamp of several pieces becomes a line without
    // taking in words beneath it.
    qvSortPieces(marks);
    qvJoinLines(marks, GetJoinOptions());
  }
  if (options_.builds_paragraphs) {
    options_.words->BeginPage(static_cast<std::size_t>(page.GetPage()), GetWords(pieces));
    // Some of the rules have become underlines.
    qvBuildParagraphs(pieces, options_.area ? &*options_.area : nullptr, qvCellBorders(others),
                      *options_.words);
  }

  const qvTextPieces forms = FindForms(others);
  const std::vector<const qvTextPiece*> texts = ReadWithForms(OrderAsRead(pieces), forms);
  std::vector<qvPaintingRoom> rooms;
  for (const qvTextPiece* const text : texts)
    rooms.push_back(text->room);
  // Gap n lies before object n, and the one more lies behind the last object.
  std::vector<std::vector<const qvTextPiece*>> gaps(others.size() + 1);
  for (const qvTextPiece& mark : marks)
    gaps[std::clamp(mark.place, mark.room.first, mark.room.last)].push_back(&mark);
  const std::vector<std::size_t> places = qvFindGaps(rooms, others.size());
  for (std::size_t i = 0; i < texts.size(); ++i) {
    // Forms have no text here. They took part in the search so that the texts keep to the right
    // side of them, and are added below from `others`.
    if (texts[i]->text) gaps[places[i]].push_back(texts[i]);
  }

  qvPageRewrite rewrite(page);
  // Runs one past the last object for the sake of the last gap. Nulls are the places of texts that
  // were taken out.
  for (std::size_t place = 0; place <= others.size(); ++place) {
    for (const qvTextPiece* const text : gaps[place])
      rewrite.Add(*text);
    if (place < others.size() && others[place]) rewrite.Add(std::move(others[place]));
  }
  return rewrite;
}

qvTextPieces qvOptimizedDoc::OptimizeCopies(std::span<qvPDFObject* const> objects) const {
  // The pieces are made from copies, so joining them leaves the given objects as they are. Objects
  // other than texts are passed over.
  qvMembers copies;
  for (const qvPDFObject* const object : objects) {
    if (object->GetType() == qvObjectTypeText)
      copies.emplace_back(static_cast<const qvText*>(object)->MakeCopy());
  }
  qvTextPieces pieces = TakeTexts(copies, Blanks::Stay, {}, qvCellBorders(qvMembers()));
  JoinLines(pieces, copies);
  return pieces;
}
