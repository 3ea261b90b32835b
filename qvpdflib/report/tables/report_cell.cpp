/*
 * Keeps a table cell's text where a page had it, lets it grow when it is edited, and draws it. The
 * text, style and font have to be set before KeepOnPage, which measures with them and stores the
 * place in shift_ and in the sides and line measures of rare_. GetTextLayout turns these back into
 * a box through KeepPlace, and measuring, editing and drawing all start from that layout. New text
 * enters through TakeText, and GrowWithText then breaks lines, raises the row or shrinks the
 * letters. In a merged area the owner holds the selection and does the drawing, and the covered
 * cells show nothing.
 */
#include "report/tables/report_cell.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearance_fonts.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"
#include "report/text/layout/box_text.h"
#include "report/text/layout/page_font.h"
#include "report/text/layout/visual_order.h"
#include "report/text/object/editable_text.h"
#include "report/text/object/text.h"

namespace {

// Twips: nobody sees it, and 0 says that the cell's own edge counts.
constexpr float almost_none = 0.1f;

// True if a line begins in the middle of a word, that is, if the characters before and at its
// start both belong to one. "report" broken after "rep" has a line starting at 3, with "p" before
// it and "o" at it. Spaces, control characters, hyphens and ideographs are places where a break
// does no harm.
bool CutsWord(const qvFormatText& laid_out, std::u16string_view text) {
  const auto is_in_word = [&](std::size_t at) {
    return text[at] > u' ' && text[at] != u'-' && !qvIsIdeograph(text[at]);
  };
  const auto& lines = laid_out.GetLines();
  return std::ranges::any_of(lines, [&](const qvFormatText::Line& line) {
    return line.start > 0 && is_in_word(line.start - 1) && is_in_word(line.start);
  });
}

}  // namespace

qvReportCell::qvReportCell(qvReportRow& row)
    : qvPDFObject(qvObjectTypeCell, row.GetDocument()), row_(&row) {}

qvReportCell::~qvReportCell() = default;

// ---- Its place ----

qvReportRow* qvReportCell::GetRow() const {
  return row_.get();
}

qvTableGrid* qvReportCell::GetGrid() const {
  return row_ ? row_->GetGrid() : nullptr;
}

// A cell without a merge option, or without a grid, is its own owner, which spares the search in
// the grid for ordinary cells.
qvReportCell* qvReportCell::GetOwner() const {
  auto* const self = const_cast<qvReportCell*>(this);
  const qvTableGrid* const grid = merge_.option != 0 ? GetGrid() : nullptr;
  return grid ? grid->GetMergedCellOwner(*self) : self;
}

// Having a row is not enough: a removed cell that undo keeps alive may still know its row, so the
// grid has to find it too.
bool qvReportCell::IsInDocument() const {
  const qvTableGrid* const grid = GetGrid();
  return grid && grid->IsInDocument() && grid->GetCellPosition(*this);
}

// The exact width starts again from the limited whole number, so that the two agree after each
// call.
void qvReportCell::SetWidth(std::int32_t width) {
  width_ = qvTableGrid::PossibleSize(width);
  exact_width_ = static_cast<float>(width_);
}

// Takes over the size of the rectangle and not its place. The rectangle is first turned back into
// the table's own directions, and the difference to the whole merged area goes to this cell's
// column and row. A cell of 100 in an area of 250 that becomes 300 wide gets 100 + 300 - 250 =
// 150. The step makes one level of undo of both changes.
void qvReportCell::Move(const qvRectF& rect) {
  qvTableGrid* const grid = GetGrid();
  const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt;
  if (!position) return;
  const qvRectF size = grid->GetMatrix().Inverse().value_or(qvMatrix()).BoundsOf(rect.Normalized());
  const qvRect own = grid->GetCellRangeRect(grid->GetMergedRange(*position));
  const qvTableGrid::Step step(*grid);
  grid->SetColumnWidth(position->column, width_ + qvRounded(size.Width()) - own.Width());
  grid->SetRowHeight(position->row, row_->GetHeight() + qvRounded(size.Height()) - own.Height());
}

qvPDFDocument* qvReportCell::GetPdfDocument() const {
  return GetDocument() ? GetDocument()->topDocument().GetPdfDocument() : nullptr;
}

int qvReportCell::GetPageHeight() const {
  return GetDocument() ? GetDocument()->topDocument().GetPageHeight() : 0;
}

// ---- State ----

bool qvReportCell::GetSelected() const {
  // Calls the base class on the owner by name, since the cell's own method would look for the
  // owner again.
  return GetOwner()->qvPDFObject::GetSelected();
}

void qvReportCell::SetSelected(bool selected) {
  GetOwner()->qvPDFObject::SetSelected(selected);
}

// A cell without a document counts as running.
bool qvReportCell::IsRunning() const {
  return !GetDocument() || GetDocument()->topDocument().GetReportState() ==
                               qvReportDoc::ReportState::qvReportStateRun;
}

// S_FALSE says that nothing was done: the state was already so, or the cell is read-only or has no
// view.
HRESULT qvReportCell::Activate(bool activate) {
  if (activate == IsActive()) return S_FALSE;
  if (!activate) {
    SetActive(false);
    return S_OK;
  }
  if (rare_->read_only || !GetView()) return S_FALSE;
  // Deselecting may reach a host that drops the cell before it is activated.
  const qvRef<qvReportCell> alive(this);
  SetSelected(false);
  return qvPDFObject::Activate(true);
}

// ---- Its text ----

void qvReportCell::SetContent(const FString& text, const qvTextStyle& style, qvRef<qvPDFFont> font,
                              qvTextFaces faces) {
  text_ = text;
  // What a page says is no formula of the host's.
  value_ = text.GetAt(0) == u'=' ? FString() : text;
  SetTextStyle(style);
  own_font_ = std::move(font);
  rare_.Set(&Rare::faces, std::move(faces));
}

void qvReportCell::SetInk(qvTextColors colors, float outline) {
  rare_.Set(&Rare::colors, std::move(colors));
  rare_.Set(&Rare::outline, outline);
}

// Two alignments of 0 mean that no style was set. The usual one then replaces it as a whole, font
// included, so a style that is to count needs at least one alignment.
const qvTextStyle& qvReportCell::GetTextStyle() const {
  static const qvTextStyle usual{
      .font = {}, .font_name = {}, .horizontal_alignment = 1, .vertical_alignment = 3, .gap = 1};
  const qvTextStyle& own = qvPDFObject::GetTextStyle();
  return own.horizontal_alignment == 0 && own.vertical_alignment == 0 ? usual : own;
}

// Looks the name up among the resources of the page, in the parent document, on which this cell
// stands. The result is null without such a page, or if the name leads to something other than a
// font.
qvRef<qvPDFFont> qvReportCell::FindPageFont(const qvString& id) const {
  qvReportDoc& around = *GetDocument()->GetParentDocument();
  const qvReportPage* const page = around.GetPage(static_cast<std::size_t>(GetPage()));
  return page ? qvRef<qvPDFFont>(dynamic_cast<qvPDFFont*>(
                    page->Pdf()->GetResourceMap().Lookup(id.ToUTF8(), ResourceType::Font)))
              : nullptr;
}

// Fonts known by name are looked up at the first use, since that needs a page and thus a cell in a
// document. A name that isn't found is tried again at the next call.
qvTextFont qvReportCell::GetTextFont() const {
  qvTextFont font = qvPDFObject::GetTextFont();
  const qvString& name = GetTextStyle().font_name;
  if (!own_font_ && !name.IsEmpty() && IsInDocument()) own_font_ = FindPageFont(name);
  if (!rare_->face_ids.empty() && IsInDocument()) {
    std::vector<qvTextFace> faces;
    // The exchange empties the list, so the faces are looked up once.
    for (const qvString& id : std::exchange(rare_.Edit().face_ids, {}))
      faces.push_back({FindPageFont(id)});
    const std::vector<float> stretches = std::exchange(rare_.Edit().face_stretches, {});
    // There may be fewer stretches than faces; the faces left over keep their default. A stretch
    // of 0 or less counts as 1.
    for (std::size_t i = 0; i < std::min(faces.size(), stretches.size()); ++i)
      faces[i].stretch = stretches[i] > 0 ? stretches[i] : 1;
    rare_.Edit().faces = qvMakeTextFaces(std::move(faces));
  }
  font.colors = rare_->colors;
  qvTakePageFont(own_font_, rare_->faces, font);
  return font;
}

qvTextLayout qvReportCell::GetTextLayout() const {
  qvTextLayout layout = qvPDFObject::GetTextLayout();
  const qvTableGrid* const grid = GetGrid();
  layout.single_line = single_line_;
  qvReadAsTyped(layout, text_.GetPlainText());
  layout.quarter_turns = (grid ? grid->GetQuarterTurns() : 0) + (rare_->vertical ? 1 : 0);
  // A shift of exactly zero in both directions means that no page has set the place, and the
  // layout of the base class stands.
  if (!grid || shift_ == qvPointF()) return layout;
  KeepPlace(layout, *grid);
  return layout;
}

// Computes in the unturned directions of the table, where shift_ and the sides are measured, and
// turns the finished box back to the page. Four cases follow: a stored right side wins; otherwise
// the box is trimmed at the edge it was pushed over, according to the alignment.
void qvReportCell::KeepPlace(qvTextLayout& layout, const qvTableGrid& grid) const {
  const qvMatrix& to_page = grid.GetMatrix();
  const qvRectF cell = to_page.Inverse().value_or(qvMatrix()).BoundsOf(layout.box);
  qvRectF box = cell.Offset(shift_.x, shift_.y);
  // Lines that break stay inside.
  const bool is_inside = 2 * std::fabs(shift_.x) < cell.Width();
  // In a cell from 0 to 1000 with a shift of 100, text on the left gets 100 to 1000. Centered text
  // gets 200 to 1000, whose middle, 600, is the old middle moved by 100.
  if (rare_->right_side != 0)
    box.right = cell.right + rare_->right_side;
  else if (is_inside && layout.horizontal == qvTextLayout::Across::Left)
    box.right = std::min(box.right, cell.right);
  else if (is_inside && layout.horizontal == qvTextLayout::Across::Right)
    box.left = std::max(box.left, cell.left);
  else if (is_inside)
    box = cell.Inflated(-std::fabs(shift_.x), 0).Offset(shift_.x, shift_.y);
  layout.box = to_page.BoundsOf(box);
  // The vertical shift counts from the top, so the style's own vertical alignment must not move
  // the text again.
  if (shift_.y != 0) layout.vertical = qvTextLayout::Down::Top;
  layout.line_height = rare_->line_height;
  layout.breaks_at_hyphens = rare_->line_height > 0;
  layout.indentation = rare_->indentation;
  layout.hanging = rare_->hanging;
  layout.line_places = rare_->line_places;
}

// From those of the cell.
void qvReportCell::SetSides(float left, float right) {
  shift_.x = left;
  rare_.Set(&Rare::right_side, right != 0 ? right : almost_none);
}

// Fits one text to the place it had on a page: first its width, then its baseline, then its sides
// if the cell is too narrow. The places are the starts of the letters and the end of the last one,
// so they count if there is one more than there are letters.
void qvReportCell::KeepOnPage(qvPointF start_of_baseline, float right,
                              std::span<const float> places) {
  grows_ = true;
  const auto length = static_cast<std::size_t>(text_.GetLength());
  const bool knows_places = places.size() == length + 1;
  const bool is_from_right = std::ranges::any_of(text_.GetPlainText().ToWide(), qvIsRightToLeft);
  // Letters from right to left are measured by their right end, and the start follows from the
  // width they have after fitting.
  if (is_from_right && single_line_ && !knows_places) {
    FitJoinedLetters(right - start_of_baseline.x);
    start_of_baseline.x = right - FormatText().GetTextWidth();
  } else if (knows_places || (single_line_ && length > 0)) {
    const qvTextFont font = GetTextFont();
    const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
    // Old advances have to go before measuring, or they would be counted in the widths that the
    // new ones are derived from.
    text_.CopyFloatArrayFrom({});
    const qvFormatText laid_out = FormatText();
    // Another face, as joined letters get it, takes the same room.
    const float missing = (right - start_of_baseline.x - laid_out.GetTextWidth()) /
                          static_cast<float>(std::max<std::size_t>(length, 1));
    std::vector<float> advances;
    for (std::size_t at = 0; at < length; ++at) {
      const float gap =
          knows_places ? places[at + 1] - places[at] - laid_out.GetCharWidth(at) : missing;
      // Advances are parts of an em. Letters starting at 100 and 160 with a width of 50 leave a
      // gap of 10, which at an em of 200 is 0.05. The lower limit of 1 keeps a size of 0 from
      // dividing.
      advances.push_back(gap / std::max(qvGetEmAlong(text_, at, size, font), 1.0f));
    }
    text_.CopyFloatArrayFrom(advances);
    if (!HasFormula() && !value_.IsEmpty()) value_ = text_;
  }
  // The tiny vertical shift makes KeepPlace take part and align to the top before StandAt measures
  // how far the first line is off.
  shift_ = {0, almost_none};  // from the top
  StandAt(start_of_baseline);
  const qvTextLayout layout = GetTextLayout();
  const bool has_room =
      single_line_ ? HasRoomInLine(FormatText()) : right <= layout.box.right - layout.gap;
  if (!has_room) {
    // What is its cell now is narrower than it was on the page.
    const qvRectF& cell = GetBoundRect();
    // The new box includes the gap on both sides and 1 more, so that the line fits by
    // HasRoomInLine. Another box moves the first line, hence StandAt again.
    SetSides(start_of_baseline.x - layout.gap - 1 - cell.left, right + layout.gap + 1 - cell.right);
    StandAt(start_of_baseline);
  }
  // Comes last, because it measures the text at its final place.
  KeepOverhang();
}

// Those of another face may need more room, and can't be moved apart or together.
void qvReportCell::FitJoinedLetters(float width) {
  text_.CopyFloatArrayFrom({});
  const float own = FormatText().GetTextWidth();
  // Letters are made smaller and not larger: 500 wide where 400 are to be had means a scale of
  // 0.8, while a narrower text stays as it is.
  if (own > width && width > 0) ScaleLetters(width / own);
  if (!HasFormula() && !value_.IsEmpty()) value_ = text_;
}

// Takes the lines of a paragraph as they are. Its measures and both sides come first, because
// StandAt lays the cell's own text out with them and then corrects what is left between the two
// first baselines.
void qvReportCell::KeepOnPage(const qvText& paragraph) {
  grows_ = true;
  const qvTextLayout layout = paragraph.GetTextLayout();
  const qvRectF& cell = GetBoundRect();
  rare_.Set(&Rare::line_height, layout.line_height);
  rare_.Set(&Rare::indentation, layout.indentation);
  rare_.Set(&Rare::hanging, layout.hanging);
  rare_.Set(&Rare::line_places, layout.line_places);
  SetSides(layout.box.left - cell.left, layout.box.right - cell.right);
  shift_.y = layout.box.top - cell.top;
  const qvFormatText laid_out = paragraph.FormatText();
  if (laid_out.GetLines().empty()) return;
  const qvPointF origin = laid_out.GetLines().front().origin;
  // The origin of a line is at its top, so the ascent is added to get the baseline that StandAt
  // expects.
  StandAt({origin.x, origin.y + laid_out.GetAscent()});
  KeepOverhang();
}

// Lines that reach into the next row take nothing from it.
void qvReportCell::KeepOverhang() {
  const float overhang = GetTextArea().bottom - GetBoundRect().bottom;
  rare_.Set(&Rare::overhang, std::max(overhang, 0.0f));
}

// Kept as distances from the four edges of the cell, so that the visible part follows when the
// cell moves or changes its size.
void qvReportCell::CutOff(const qvRectF& shown) {
  const qvRectF& cell = GetBoundRect();
  rare_.Set(&Rare::shown_part, Sides{shown.left - cell.left, shown.top - cell.top,
                                     shown.right - cell.right, shown.bottom - cell.bottom});
}

qvRectF qvReportCell::GetShownPart() const {
  const qvTableGrid* const grid = GetGrid();
  const qvMatrix to_page = grid ? grid->GetMatrix() : qvMatrix();
  const qvRectF cell = to_page.Inverse().value_or(qvMatrix()).BoundsOf(GetBoundRect());
  const auto& [left, top, right, bottom] = rare_->shown_part;
  return to_page.BoundsOf(
      {cell.left + left, cell.top + top, cell.right + right, cell.bottom + bottom});
}

qvRectF qvReportCell::GetSeenWords() const {
  return IsCutOff() ? GetTextArea().Intersected(GetShownPart()) : GetTextArea();
}

// Moves the text so that its first baseline begins at the point, by adding the difference to where
// it is now. With the line's top at 300 and an ascent of 150, a wanted baseline of 500 moves it
// down by 50. Without lines nothing changes.
void qvReportCell::StandAt(qvPointF start_of_baseline) {
  const qvFormatText laid_out = FormatText();
  if (laid_out.GetLines().empty()) return;
  const qvPointF origin = laid_out.GetLines().front().origin;
  const float to_right = start_of_baseline.x - origin.x;
  shift_.x += to_right;
  // The right side goes along, so that the box keeps its width; 0 stays, as it means that no side
  // is set.
  if (rare_->right_side != 0) rare_.Edit().right_side += to_right;
  shift_.y += start_of_baseline.y - origin.y - laid_out.GetAscent();
}

void qvReportCell::TakeLook(const qvReportCell& other) {
  SetFill(other.GetFill());
  borders_ = other.borders_;
  TakeWriting(other);
}

void qvReportCell::TakeWriting(const qvReportCell& other) {
  SetTextStyle(other.GetTextStyle());
  own_font_ = other.own_font_;
  shift_ = other.shift_;
  // Other words are as wide as the cell again, but begin or end where those do.
  if (const float right = other.rare_->right_side; right != 0) {
    const auto horizontal = other.GetTextLayout().horizontal;
    // The right side itself is not taken over; the shift stands in for it. For centered text with
    // sides of 100 and -300 it becomes -100, which is how far the middle of that box was off.
    if (horizontal == qvTextLayout::Across::Right) shift_.x = right;
    if (horizontal == qvTextLayout::Across::Center) shift_.x = (shift_.x + right) / 2;
  }
  grows_ = other.grows_;
  // The words are dropped but the format of the first letter stays, and InDesignedFormat gives it
  // to what comes next.
  text_ = FString(qvString(), other.text_.GetFormatAt(0));
}

// The distance from the top of the cell to the first baseline. It exists for text placed by a
// shift from the top, since elsewhere the vertical alignment decides.
std::optional<float> qvReportCell::GetBaseline() const {
  if (text_.IsEmpty() || shift_.y == 0) return std::nullopt;
  return shift_.y + GetTextLayout().gap + FormatText().GetAscent();
}

// The size in a font key is in ten-thousandths of a point: 120,000 is 12 points, or 240 twips. A
// key that can't be read gives 0.
float qvReportCell::GetEm() const {
  const auto font = qvParseFontKey(GetTextStyle().font.ToWide());
  return font ? qvPointsToTwips(static_cast<float>(font->size) / 10'000) : 0;
}

void qvReportCell::TakeText(const FString& text) {
  // Has to be found out before text_ is overwritten. A value that merely repeated the old text
  // follows the new one, while a formula or another value stays.
  const bool had_text_as_value =
      grows_ && !HasFormula() && value_.GetPlainText().IsEqual(text_.GetPlainText());
  text_ = text;
  if (had_text_as_value) value_ = text;
  // Both belonged to the former words. They are reset before GrowWithText, which leaves a cell
  // that is cut off as it is.
  rare_.Set(&Rare::shown_part, Sides());
  rare_.Set(&Rare::overhang, 0.0f);
  GrowWithText();
  OnTextEdited();
}

// ---- Texts that get longer ----

bool qvReportCell::HasRoomInLine(const qvFormatText& laid_out) const {
  const qvTextLayout layout = GetTextLayout();
  const bool is_on_side = layout.quarter_turns % 2 != 0;
  const float room = is_on_side ? layout.box.Height() : layout.box.Width();
  return laid_out.GetTextWidth() <= room - 2 * layout.gap;
}

// Ignores single_line_ and the limit of the box, to show what the text would need if it were
// allowed to break.
qvFormatText qvReportCell::LayOutInLines() const {
  qvTextLayout layout = GetTextLayout();
  layout.single_line = layout.limited_to_box = false;
  return {text_, GetTextFont(), layout};
}

// Its words break in lines, the row gets higher, and where a page has no room for that, the letters
// get smaller: nothing covers anything else.
void qvReportCell::GrowWithText() {
  qvTableGrid* const grid = grows_ ? GetGrid() : nullptr;
  // Covered cells, cells outside the grid, and cells whose text didn't come from a page are left
  // alone, as is an empty text.
  if (!grid || !grid->GetCellPosition(*this) || GetOwner() != this || text_.IsEmpty()) return;
  if (IsCutOff()) return;
  // What the cell, its row and its neighbours give way becomes one level of undo; the cell is
  // recorded before its first change.
  const qvUndoManager::Step with_what_gives_way(grid->GetUndoManager());
  grid->RecordChange(*this);
  // Back to full size before measuring, so that a shorter text gets its letters back.
  Unshrink();
  // A single line stays one as long as it has room and touches nothing beside it. Once broken, the
  // text stays in lines.
  if (!single_line_ || !HasRoomInLine(FormatText()) || CoversOthers()) {
    single_line_ = false;
    FindSides();
    FitIntoRow();
  }
  grid->KeepOthersApart(*this);
}

// Looks for free room around the middle of the visible words and sees whether they reach past it.
// Turned tables are not examined.
bool qvReportCell::CoversOthers() const {
  if (!GetGrid()->IsInDocument() || GetGrid()->GetQuarterTurns() != 0) return false;
  const qvRectF words = GetSeenWords();
  const auto [left, right] = GetGrid()->FindRoomAround(*this, (words.left + words.right) / 2);
  return words.left < left || words.right > right;
}

// Lines end before what else stands in the cell. But a word stays whole where nothing stands beside
// a narrow one.
void qvReportCell::FindSides() {
  using Across = qvTextLayout::Across;
  const qvTableGrid& grid = *GetGrid();
  if (grid.GetQuarterTurns() != 0 || !grid.IsInDocument()) return;
  const qvTextLayout layout = GetTextLayout();
  const qvRectF &box = layout.box, &cell = GetBoundRect();
  // The point where the text is anchored: its right end, its middle or its left end. The free room
  // is searched around it.
  const float x = layout.horizontal == Across::Right    ? box.right - layout.gap
                  : layout.horizontal == Across::Center ? (box.left + box.right) / 2
                                                        : box.left + layout.gap;
  const auto [left, right] = grid.FindRoomAround(*this, x);
  // The sides are narrowed only where a neighbour stands inside the box. The variable box keeps
  // the former edges, on which the steps below still rely.
  if (left > box.left + layout.gap || right < box.right - layout.gap)
    SetSides(std::max(left, box.left) - cell.left, std::min(right, box.right) - cell.right);
  const qvFormatText laid_out = LayOutInLines();
  const bool is_outside = box.right <= cell.left || box.left >= cell.right;
  // Done if no word is cut, unless the box lies wholly beside the cell and needs its sides set
  // anew.
  if (!is_outside && !CutsWord(laid_out, text_.GetPlainText().ToWide())) return;
  // Widens the box away from the anchored side, but no further than the neighbour: from 100 with a
  // width of 700 and a limit of 600, it ends at 600. Centered text is widened to the right, as
  // text on the left is.
  const float width = laid_out.GetTextWidth() + 2 * layout.gap + 2;
  const float end = layout.horizontal == Across::Right ? std::max(box.right - width, left)
                                                       : std::min(box.left + width, right);
  if (layout.horizontal == Across::Right)
    SetSides(std::min(end, box.left) - cell.left, box.right - cell.right);
  else
    SetSides(box.left - cell.left, std::max(end, box.right) - cell.right);
  constexpr float smallest = 0.5f;  // beyond that, cut words are read better
  // Six steps of 0.9 give about 0.53 and the seventh 0.48, so the loop ends after seven at the
  // latest. Below the limit the original size returns, cut words or not.
  while (CutsWord(LayOutInLines(), text_.GetPlainText().ToWide()) && rare_->shrunk > smallest)
    Shrink();
  if (rare_->shrunk <= smallest) Unshrink();
}

void qvReportCell::Shrink() {
  constexpr float step = 0.9f;
  ScaleLetters(step);
  // The product of the steps is kept, so that Unshrink can undo them together: after two it is
  // 0.81, and the letters are scaled by 1 / 0.81.
  rare_.Edit().shrunk *= step;
}

void qvReportCell::Unshrink() {
  if (rare_->shrunk != 1) ScaleLetters(1 / std::exchange(rare_.Edit().shrunk, 1.0f));
}

// The first line stays where it is if it can.
void qvReportCell::FitIntoRow() {
  qvTableGrid& grid = *GetGrid();
  const auto find_missing = [&] {
    const qvFormatText laid_out = LayOutInLines();
    const qvTextLayout layout = GetTextLayout();
    const bool is_on_side = layout.quarter_turns % 2 != 0;
    const float room = is_on_side ? GetBoundRect().Width() : GetBoundRect().Height();
    // Letters that a page has shown may hang over the edge.
    const float overhang = laid_out.GetLines().size() > 1 ? 0 : laid_out.GetTextHeight() / 2;
    return shift_.y + laid_out.GetTextHeight() + 2 * layout.gap - room - overhang;
  };
  // In a merged area the last row is the one that grows.
  const std::size_t row = grid.GetMergedRange(*grid.GetCellPosition(*this)).last.row;
  const float missing = find_missing();
  if (missing <= 0 || grid.GrowRow(row, qvRounded(std::ceil(missing)))) return;
  // The shift stays at 1 or more if it was, so that the text still counts as placed from the top.
  // With 30 missing and a shift of 21 it moves up by 20, and 10 are still missing.
  shift_.y -= std::min(missing, std::max(shift_.y - 1, 0.0f));
  constexpr std::int32_t least = 20;
  // Asks for the whole height and, if refused, for half: 100, 50, 25, then it stops, as 12 is
  // below the least. After a success the rest is asked for again.
  for (auto by = static_cast<std::int32_t>(find_missing()); by >= least;)
    by = grid.GrowRow(row, by) ? static_cast<std::int32_t>(find_missing()) : by / 2;
  constexpr float smallest = 0.2f;
  // Unlike in FindSides, the letters stay small when the limit is reached.
  while (find_missing() > 0 && rare_->shrunk > smallest)
    Shrink();
}

// The key of the font in effect is written into the style first, so that the cell has a font of
// its own to be scaled. The line measures taken from a page go along, or the lines would stand too
// far apart.
void qvReportCell::ScaleLetters(float scale) {
  qvTextStyle style = GetTextStyle();
  style.font = GetTextFont().GetKey();
  SetTextStyle(style);
  TransformText(qvMatrix::Scale(scale, scale));
  for (float Rare::*const length : {&Rare::line_height, &Rare::indentation, &Rare::hanging})
    rare_.Set(length, (*rare_).*length * scale);
}

void qvReportCell::ScaleSides(float scale) {
  for (float Rare::*const length : {&Rare::right_side, &Rare::overhang, &Rare::outline})
    rare_.Set(length, (*rare_).*length * scale);
  const auto& [left, top, right, bottom] = rare_->shown_part;
  rare_.Set(&Rare::shown_part, Sides{left * scale, top * scale, right * scale, bottom * scale});
}

// Scales letters, place and sides alike, vertically too, while Narrow keeps the baseline where it
// was.
void qvReportCell::ScaleText(float scale) {
  if (text_.IsEmpty()) return;
  ScaleLetters(scale);
  shift_ = qvMatrix::Scale(scale, scale).Apply(shift_);
  ScaleSides(scale);
}

void qvReportCell::Narrow(float scale) {
  if (!grows_ || text_.IsEmpty()) return;
  GetGrid()->RecordChange(*this);
  // Taken before the letters change, because a smaller ascent lifts the baseline. If it goes from
  // 200 to 160, the last line adds 40 to the shift. The second value exists whenever the first
  // does, since neither the text nor the vertical shift is emptied in between.
  const std::optional<float> baseline = GetBaseline();
  ScaleLetters(scale);
  shift_.x *= scale;
  ScaleSides(scale);
  if (baseline) shift_.y += *baseline - *GetBaseline();
}

// The same words keep the formats of all their letters, while others get that of the first letter
// throughout. Without any letter the color comes from the style.
FString qvReportCell::InDesignedFormat(const qvString& plain) const {
  if (plain.IsEqual(text_.GetPlainText())) return text_;
  TextFormat format = text_.GetFormatAt(0);
  if (text_.IsEmpty())
    format.Set(TextAttribute::Colour, static_cast<std::int32_t>(GetTextStyle().color));
  return FString(plain, format);
}

// What is drawn depends on the state: the designed text while the document isn't running,
// otherwise the value or the result of its formula. A covered cell shows nothing.
FString qvReportCell::GetShownText() {
  if (GetOwner() != this) return {};
  if (value_.IsEmpty() || !GetDocument() || !IsRunning()) return text_;
  // What a user types into a running document has to be seen.
  if (!HasFormula()) return rare_->editable ? InDesignedFormat(value_.GetPlainText()) : text_;

  // Keeps the cell for the time of the evaluation, after which text_ is read again.
  const qvRef<qvReportCell> alive(this);
  qvReportDoc& document = *GetDocument();
  // No data type, or a format of "-1", leaves the choice to the document's default format.
  const bool has_format = rare_->data_type != 0 && !rare_->format.IsEqualA("-1");
  const qvString format =
      has_format ? rare_->format : document.GetSetting(u"DefaultFormat").ToString();
  const qvString result =
      document.EvaluateExpressionText(*this, value_.GetPlainText(), format, rare_->data_type);
  // A formula without a result falls back to the designed text.
  return result.IsEmpty() ? text_ : InDesignedFormat(result);
}

std::u16string_view qvReportCell::GetEditAttribute() const {
  return IsRunning() ? u"Value" : u"FormattedText";
}

bool qvReportCell::GetEditableText(qvEditableText& text) {
  if (rare_->read_only || GetOwner() != this) return false;
  const float border = qvPointsToTwips(static_cast<float>(borders_.width));
  text = DescribeRichText();
  // In a running document the value is edited and not the designed text, which matches what
  // SetEditableText writes back.
  if (IsRunning()) text.text = InDesignedFormat(value_.GetPlainText());
  text.layout.box = text.layout.box.Inflated(-border, -border);
  text.background = GetFill().color;
  text.fits_font = false;
  text.keeps_places = grows_ && single_line_;
  // A line that has room may break once more is typed. One that is too wide already stays in one
  // line, so that opening the editor doesn't rearrange it.
  if (grows_) text.layout.single_line = single_line_ && !HasRoomInLine(FormatText());
  return true;
}

bool qvReportCell::SetEditableText(const FString& text) {
  qvTableGrid* const grid = GetGrid();
  // TakeText may raise the row and move neighbours, so one step holds it all together. Without a
  // grid nothing is recorded.
  const qvUndoManager::Step with_its_row(grid ? grid->GetUndoManager() : nullptr);
  if (grid) grid->RecordChange(*this);
  // Only new designed text goes through TakeText and makes the cell grow; a value entered while
  // running leaves the place and the row as they are.
  if (!IsRunning()) {
    TakeText(text);
    return true;
  }
  value_ = text;
  OnTextEdited();
  return true;
}

// ---- Drawing ----

qvDC::Cell qvReportCell::Describe() const {
  qvDC::Cell cell{.width = width_,
                  .height = row_ ? row_->GetHeight() : 0,
                  .horizontal_alignment = GetTextStyle().horizontal_alignment,
                  .vertical_alignment = GetTextStyle().vertical_alignment,
                  .horizontal_borders = borders_.horizontal,
                  .vertical_borders = borders_.vertical,
                  .background = GetFill().color,
                  .border_color = borders_.color,
                  .border_width = borders_.width};
  // Spans are given for the main cell of a merged area; columns 2 to 4 make a span of 4 - 2 + 1 =
  // 3. Other cells keep the defaults.
  const qvTableGrid* const grid = merge_.option & qvCellMerge::Main ? GetGrid() : nullptr;
  if (const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt) {
    const qvCellRange range = grid->GetMergedRange(*position);
    cell.column_span = static_cast<std::int32_t>(range.last.column - position->column + 1);
    cell.row_span = static_cast<std::int32_t>(range.last.row - position->row + 1);
  }
  return cell;
}

// The order matters: the background would cover the text, and the borders come last so that
// nothing lies over them.
void qvReportCell::DrawContent(qvDC& dc) {
  if (GetOwner() != this) return;
  DrawBackground(dc);
  // The editor of an active cell draws the text.
  const bool is_in_editor = IsActive() && dc.purpose == DrawingPurpose::View;
  if (const FString text = is_in_editor ? FString() : GetShownText(); !text.IsEmpty()) {
    qvTextLayout layout = GetTextLayout();
    // Who makes a flowing document of it wants the lines that have no room too.
    layout.limited_to_box = dc.GetKind() != DCKind::Export;
    DrawInCell(dc, qvFormatText(text, GetTextFont(), layout));
  }
  DrawTitle(dc);
  DrawBorders(dc);
}

// Lines for which there is no room would cover the next row. A file keeps their words.
void qvReportCell::DrawInCell(qvDC& dc, const qvFormatText& text) const {
  const float end = text.GetLines().empty() ? 0 : text.GetLines().back().origin.y;
  qvRectF room = GetBoundRect();
  room.bottom += rare_->overhang;
  // The origin is the top of the last line, so placed text may reach half a line past the edge.
  // With the edge at 1000 and lines of 240, a last line that begins at 900 is beyond 880 and gets
  // clipped.
  const bool leaves_cell = shift_.y != 0 ? end > room.bottom - text.GetLineHeight() / 2
                                         : text.GetLines().size() > text.GetMaxLines();
  const bool overflows = dc.GetKind() != DCKind::Export && (leaves_cell || IsCutOff());
  if (!overflows) return DrawText(dc, text);
  // The former clip is put back afterwards, as the title and the borders must not be cut.
  const qvClipRef clip = dc.State().clip;
  dc.SetClipPath(qvClip::Rectangle(clip, IsCutOff() ? GetShownPart() : room));
  DrawText(dc, text);
  dc.SetClipPath(clip);
}

void qvReportCell::DrawText(qvDC& dc, const qvFormatText& text) const {
  if (rare_->outline == 0) return text.Draw(dc);
  const COLORREF color = GetTextStyle().color;
  dc.SetTextRenderMode(TextRenderMode::FillAndStroke);
  dc.SelectPen(qvPen(rare_->outline, color));
  text.DrawInPresentMode(dc);
  // The render mode is set back, or texts drawn later would get an outline too.
  dc.SetTextRenderMode(TextRenderMode::Fill);
}

void qvReportCell::DrawBackground(qvDC& dc) const {
  COLORREF color = GetFill().color;
  // The color for editable cells replaces the cell's own while the document runs, unless the
  // setting is qvNoColor.
  const bool invites = rare_->editable && GetDocument() && IsRunning();
  if (invites) {
    const auto of_edits =
        static_cast<COLORREF>(GetDocument()->GetSetting(u"EditBackColor").ToInteger());
    if (of_edits != qvNoColor) color = of_edits;
  }
  if (color == qvNoColor) return;
  // Kept to be restored below, since the text that follows must not be multiplied with the ground.
  const qvTransparency usual = dc.State().transparency;
  // On screens, what lies below shows through.
  if (invites && dc.HasPixels())
    dc.SetTransparency({.blend_mode = BlendMode::Multiply, .soft_mask = {}});
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(color));
  dc.DrawRectangle(GetBoundRect());
  dc.SetTransparency(usual);
  dc.SetColors(nullptr, nullptr);  // those of the ground
}

void qvReportCell::DrawTitle(qvDC& dc) const {
  if (rare_->title.IsEmpty() || !GetGrid()) return;
  const bool is_known = rare_->title_position >= 1 && rare_->title_position <= 6;
  // Positions 1 to 3 are at the top and 4 to 6 at the bottom; others count as 1. Position 5 gives
  // corner 4, thus the second value of Across, at the bottom.
  const int corner = is_known ? rare_->title_position - 1 : 0;
  qvDrawBoxText(dc, *GetDocument(),
                {rare_->title, rare_->title_font, u"DefaultTitleFont", rare_->title_color},
                {.box = GetBoundRect(),
                 .horizontal = static_cast<qvTextLayout::Across>(corner % 3 + 1),
                 .vertical = corner < 3 ? qvTextLayout::Down::Top : qvTextLayout::Down::Bottom,
                 .quarter_turns = GetGrid()->GetQuarterTurns() + (rare_->title_vertical ? 1 : 0)});
}

void qvReportCell::DrawBorders(qvDC& dc) const {
  const qvTableGrid* const grid = borders_.horizontal || borders_.vertical ? GetGrid() : nullptr;
  if (!grid) return;
  // Clockwise from the top left; a table that is turned counts from another corner.
  const qvRectF& rect = GetBoundRect();
  const qvPointF corners[] = {{rect.left, rect.top},
                              {rect.right, rect.top},
                              {rect.right, rect.bottom},
                              {rect.left, rect.bottom}};
  // In the same order as the corners: side n runs from corner n to the next one.
  const int sides[] = {borders_.horizontal & qvDC::Cell::Top, borders_.vertical & qvDC::Cell::Right,
                       borders_.horizontal & qvDC::Cell::Bottom,
                       borders_.vertical & qvDC::Cell::Left};
  dc.SelectBrush(qvFill::None());
  dc.SelectPen(
      qvPen(qvPointsToTwips(static_cast<float>(std::max(borders_.width, 0))), borders_.color));
  for (int side = 0; side < 4; ++side) {
    // The turns are taken off the side, and the 4 keeps the result from getting negative. With one
    // turn, the top border starts at corner 3 and ends at corner 0, which is the left edge on the
    // page.
    const int first = side + 4 - grid->GetQuarterTurns();
    const qvPointF a = corners[first % 4], b = corners[(first + 1) % 4];
    // As makers of pages draw them: readers round the ends by the direction.
    if (sides[side])
      dc.DrawLine(std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y));
  }
}
