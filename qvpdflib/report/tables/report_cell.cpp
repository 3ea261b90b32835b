#include "report/tables/report_cell.h"

#include "fonts/appearance_fonts.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"
#include "report/text/layout/box_text.h"
#include "report/text/object/editable_text.h"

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

qvReportCell* qvReportCell::GetOwner() const {
  auto* const self = const_cast<qvReportCell*>(this);
  const qvTableGrid* const grid = merge_.option != 0 ? GetGrid() : nullptr;
  return grid ? grid->GetMergedCellOwner(*self) : self;
}

bool qvReportCell::IsInDocument() const {
  const qvTableGrid* const grid = GetGrid();
  return grid && grid->IsInDocument() && grid->GetCellPosition(*this);
}

void qvReportCell::SetWidth(std::int32_t width) {
  width_ = qvTableGrid::PossibleSize(width);
  exact_width_ = static_cast<float>(width_);
}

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
  return GetOwner()->qvPDFObject::GetSelected();
}

void qvReportCell::SetSelected(bool selected) {
  GetOwner()->qvPDFObject::SetSelected(selected);
}

bool qvReportCell::IsRunning() const {
  return !GetDocument() || GetDocument()->topDocument().GetReportState() ==
                               qvReportDoc::ReportState::qvReportStateRun;
}

HRESULT qvReportCell::Activate(bool activate) {
  if (activate == IsActive()) return S_FALSE;
  if (!activate) {
    SetActive(false);
    return S_OK;
  }
  if (rare_->read_only || !GetView()) return S_FALSE;
  const qvRef<qvReportCell> alive(this);
  SetSelected(false);
  return qvPDFObject::Activate(true);
}

// ---- Its text ----

void qvReportCell::SetContent(const FString& text, const qvTextStyle& style,
                              qvRef<qvPDFFont> font) {
  text_ = text;
  // What a page says is no formula of the host's.
  value_ = text.GetAt(0) == u'=' ? FString() : text;
  SetTextStyle(style);
  own_font_ = std::move(font);
}

const qvTextStyle& qvReportCell::GetTextStyle() const {
  static const qvTextStyle usual{
      .font = {}, .font_name = {}, .horizontal_alignment = 1, .vertical_alignment = 3, .gap = 1};
  const qvTextStyle& own = qvPDFObject::GetTextStyle();
  return own.horizontal_alignment == 0 && own.vertical_alignment == 0 ? usual : own;
}

qvTextFont qvReportCell::GetTextFont() const {
  qvTextFont font = qvPDFObject::GetTextFont();
  const qvString& name = GetTextStyle().font_name;
  if (!own_font_ && !name.IsEmpty() && IsInDocument()) {
    qvReportDoc& around = *GetDocument()->GetParentDocument();
    if (const qvReportPage* const page = around.GetPage(static_cast<std::size_t>(GetPage()))) {
      own_font_ = qvRef<qvPDFFont>(dynamic_cast<qvPDFFont*>(
          page->Pdf()->GetResourceMap().Lookup(name.ToUTF8(), ResourceType::Font)));
    }
  }
  // Glyphs that are procedures need the content that they came from.
  if (own_font_ && own_font_->GetFace() && qvDescribesFont(font.key.ToWide(), *own_font_))
    font.own = own_font_;
  return font;
}

qvTextLayout qvReportCell::GetTextLayout() const {
  qvTextLayout layout = qvPDFObject::GetTextLayout();
  const qvTableGrid* const grid = GetGrid();
  layout.single_line = single_line_;
  qvReadAsTyped(layout, text_.GetPlainText());
  layout.quarter_turns = (grid ? grid->GetQuarterTurns() : 0) + (rare_->vertical ? 1 : 0);
  if (grid && shift_ != qvPointF()) {
    const qvPointF shift = grid->GetMatrix().ApplyVector(shift_);
    const qvRectF cell = std::exchange(layout.box, layout.box.Offset(shift.x, shift.y));
    // Lines that break stay inside.
    const bool is_inside = grid->GetQuarterTurns() == 0 && 2 * std::fabs(shift.x) < cell.Width();
    if (is_inside && layout.horizontal == qvTextLayout::Across::Left)
      layout.box.right = std::min(layout.box.right, cell.right);
    if (is_inside && layout.horizontal == qvTextLayout::Across::Right)
      layout.box.left = std::max(layout.box.left, cell.left);
  }
  return layout;
}

void qvReportCell::KeepOnPage(qvPointF start_of_baseline, float right,
                              std::span<const float> places) {
  grows_ = true;
  const auto length = static_cast<std::size_t>(text_.GetLength());
  const bool knows_places = places.size() == length + 1;
  if (knows_places || (single_line_ && length > 0)) {
    const qvTextFont font = GetTextFont();
    const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
    text_.CopyFloatArrayFrom({});
    const qvFormatText laid_out = FormatText();
    // Another face, as joined letters get it, takes the same room.
    const float missing = (right - start_of_baseline.x - laid_out.GetTextWidth()) /
                          static_cast<float>(std::max<std::size_t>(length, 1));
    std::vector<float> advances;
    for (std::size_t at = 0; at < length; ++at) {
      const float gap =
          knows_places ? places[at + 1] - places[at] - laid_out.GetCharWidth(at) : missing;
      advances.push_back(gap / std::max(qvGetEmAlong(text_, at, size, font), 1.0f));
    }
    text_.CopyFloatArrayFrom(advances);
    if (!HasFormula() && !value_.IsEmpty()) value_ = text_;
  }
  const qvFormatText laid_out = FormatText();
  if (laid_out.GetLines().empty()) return;
  const qvPointF origin = laid_out.GetLines().front().origin;
  shift_ = {start_of_baseline.x - origin.x, start_of_baseline.y - origin.y - laid_out.GetAscent()};
}

void qvReportCell::TakeLook(const qvReportCell& other) {
  SetTextStyle(other.GetTextStyle());
  SetFill(other.GetFill());
  own_font_ = other.own_font_;
  borders_ = other.borders_;
  shift_ = other.shift_;
  grows_ = other.grows_;
  text_ = FString(qvString(), other.text_.GetFormatAt(0));
}

void qvReportCell::TakeText(const FString& text) {
  const bool had_text_as_value =
      grows_ && !HasFormula() && value_.GetPlainText().IsEqual(text_.GetPlainText());
  text_ = text;
  if (had_text_as_value) value_ = text;
  GrowWithText();
  OnTextEdited();
}

bool qvReportCell::HasRoomInLine() const {
  const qvTextLayout layout = GetTextLayout();
  const bool is_on_side = layout.quarter_turns % 2 != 0;
  const float room = is_on_side ? layout.box.Height() : layout.box.Width();
  return FormatText().GetTextWidth() <= room - 2 * layout.gap;
}

void qvReportCell::GrowWithText() {
  qvTableGrid* const grid = grows_ ? GetGrid() : nullptr;
  const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt;
  if (!position || GetOwner() != this || text_.IsEmpty() || (single_line_ && HasRoomInLine()))
    return;
  qvTextLayout layout = GetTextLayout();
  layout.single_line = layout.limited_to_box = false;
  const qvFormatText laid_out(text_, GetTextFont(), layout);
  const bool is_on_side = layout.quarter_turns % 2 != 0;
  const float room = is_on_side ? layout.box.Width() : layout.box.Height();
  const float missing = laid_out.GetTextHeight() + 2 * layout.gap - room;
  if (laid_out.GetLines().size() < 2) return;
  if (single_line_ || shift_.y != 0) grid->RecordChange(*this);
  single_line_ = false;
  shift_.y = 0;  // or lines would leave the cell
  if (missing > 0)
    grid->GrowRow(grid->GetMergedRange(*position).last.row, qvRounded(std::ceil(missing)));
}

void qvReportCell::ScaleText(double scale) {
  if (text_.IsEmpty()) return;
  qvTextStyle style = GetTextStyle();
  style.font = GetTextFont().GetKey();
  SetTextStyle(style);
  TransformText(qvMatrix::Scale(scale, scale));
  shift_ = qvMatrix::Scale(scale, scale).Apply(shift_);
}

FString qvReportCell::InDesignedFormat(const qvString& plain) const {
  if (plain.IsEqual(text_.GetPlainText())) return text_;
  TextFormat format = text_.GetFormatAt(0);
  if (text_.IsEmpty())
    format.Set(TextAttribute::Colour, static_cast<std::int32_t>(GetTextStyle().color));
  return FString(plain, format);
}

FString qvReportCell::GetShownText() {
  if (GetOwner() != this) return {};
  if (value_.IsEmpty() || !GetDocument() || !IsRunning()) return text_;
  // What a user types into a running document has to be seen.
  if (!HasFormula()) return rare_->editable ? InDesignedFormat(value_.GetPlainText()) : text_;

  const qvRef<qvReportCell> alive(this);
  qvReportDoc& document = *GetDocument();
  const bool has_format = rare_->data_type != 0 && !rare_->format.IsEqualA("-1");
  const qvString format =
      has_format ? rare_->format : document.GetSetting(u"DefaultFormat").ToString();
  const qvString result =
      document.EvaluateExpressionText(*this, value_.GetPlainText(), format, rare_->data_type);
  return result.IsEmpty() ? text_ : InDesignedFormat(result);
}

std::u16string_view qvReportCell::GetEditAttribute() const {
  return IsRunning() ? u"Value" : u"FormattedText";
}

bool qvReportCell::GetEditableText(qvEditableText& text) {
  if (rare_->read_only || GetOwner() != this) return false;
  const float border = qvPointsToTwips(static_cast<float>(borders_.width));
  text = DescribeRichText();
  if (IsRunning()) text.text = InDesignedFormat(value_.GetPlainText());
  text.layout.box = text.layout.box.Inflated(-border, -border);
  text.background = GetFill().color;
  text.fits_font = false;
  text.keeps_places = grows_ && single_line_;
  if (grows_) text.layout.single_line = single_line_ && !HasRoomInLine();
  return true;
}

bool qvReportCell::SetEditableText(const FString& text) {
  qvTableGrid* const grid = GetGrid();
  const qvUndoManager::Step with_its_row(grid ? grid->GetUndoManager() : nullptr);
  if (grid) grid->RecordChange(*this);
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
  const qvTableGrid* const grid = merge_.option & qvCellMerge::Main ? GetGrid() : nullptr;
  if (const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt) {
    const qvCellRange range = grid->GetMergedRange(*position);
    cell.column_span = static_cast<std::int32_t>(range.last.column - position->column + 1);
    cell.row_span = static_cast<std::int32_t>(range.last.row - position->row + 1);
  }
  return cell;
}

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
  const bool overflows =
      dc.GetKind() != DCKind::Export && text.GetLines().size() > text.GetMaxLines();
  if (!overflows) return text.Draw(dc);
  const qvClipRef clip = dc.State().clip;
  dc.SetClipPath(qvClip::Rectangle(clip, GetBoundRect()));
  text.Draw(dc);
  dc.SetClipPath(clip);
}

void qvReportCell::DrawBackground(qvDC& dc) const {
  COLORREF color = GetFill().color;
  const bool invites = rare_->editable && GetDocument() && IsRunning();
  if (invites) {
    const auto of_edits =
        static_cast<COLORREF>(GetDocument()->GetSetting(u"EditBackColor").ToInteger());
    if (of_edits != qvNoColor) color = of_edits;
  }
  if (color == qvNoColor) return;
  const qvTransparency usual = dc.State().transparency;
  // On screens, what lies below shows through.
  if (invites && dc.HasPixels())
    dc.SetTransparency({.blend_mode = BlendMode::Multiply, .soft_mask = {}});
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(color));
  dc.DrawRectangle(GetBoundRect());
  dc.SetTransparency(usual);
}

void qvReportCell::DrawTitle(qvDC& dc) const {
  if (rare_->title.IsEmpty() || !GetGrid()) return;
  const bool is_known = rare_->title_position >= 1 && rare_->title_position <= 6;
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
  const int sides[] = {borders_.horizontal & qvDC::Cell::Top, borders_.vertical & qvDC::Cell::Right,
                       borders_.horizontal & qvDC::Cell::Bottom,
                       borders_.vertical & qvDC::Cell::Left};
  dc.SelectBrush(qvFill::None());
  dc.SelectPen(
      qvPen(qvPointsToTwips(static_cast<float>(std::max(borders_.width, 0))), borders_.color));
  for (int side = 0; side < 4; ++side) {
    const int first = side + 4 - grid->GetQuarterTurns();
    const qvPointF a = corners[first % 4], b = corners[(first + 1) % 4];
    // As makers of pages draw them: readers round the ends by the direction.
    if (sides[side])
      dc.DrawLine(std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y));
  }
}
