// The attributes of qvReportCell, what follows from their changes, and its copies.
#include "report/document/report_doc.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/tables/table.h"
#include "report/text/layout/text_parts.h"
#include "report/text/object/text_rows.h"
#include "report/text/tagged_text.h"

struct qvReportCell::Rows : qvPDFObjectRows, qvTextRows {
  static constexpr std::uint16_t width = 111, data_type = 39, first_of_merge = 100,
                                 last_of_merge = 104;

  template <class Value>
  static Value Converted(const AttributeValue& value) {
    if constexpr (std::is_same_v<Value, qvString>) {
      return value.ToString();
    } else {
      return static_cast<Value>(value.ToInteger());
    }
  }
  // A member of one of the cell's records.
  template <auto Record, auto Member>
  static constexpr AttributeAccess In() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return AttributeValue(cell.*Record.*Member); },
        [](qvReportCell& cell, AttributeValue&& value) {
          auto& member = cell.*Record.*Member;
          member = Converted<std::remove_reference_t<decltype(member)>>(value);
        });
  }
  template <auto Member>
  static constexpr AttributeAccess InRare() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return AttributeValue(*cell.rare_.*Member); },
        [](qvReportCell& cell, AttributeValue&& value) {
          cell.rare_.Set(Member, Converted<std::remove_cvref_t<decltype(Rare().*Member)>>(value));
        });
  }
  template <auto Member>
  static constexpr AttributeAccess InMerge() {
    return In<&qvReportCell::merge_, Member>();
  }
  template <auto Member>
  static constexpr AttributeAccess InBorders() {
    return In<&qvReportCell::borders_, Member>();
  }

  static constexpr AttributeAccess X() {
    return qvAccess<qvReportCell>([](const qvReportCell& cell) { return cell.x_; });
  }
  static constexpr AttributeAccess Width() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return cell.width_; },
        [](qvReportCell& cell, AttributeValue&& value) { cell.SetWidth(value.ToInteger()); });
  }
  static constexpr AttributeAccess Background() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return cell.GetFill().color; },
        [](qvReportCell& cell, AttributeValue&& value) {
          const auto color = static_cast<COLORREF>(value.ToInteger());
          cell.SetFill(color == qvNoColor ? qvFill::None() : qvFill::Solid(color));
        });
  }
  static constexpr AttributeAccess PlainValue() {
    AttributeAccess access =
        qvAccess<qvReportCell>([](const qvReportCell& cell) { return cell.value_.GetPlainText(); },
                               [](qvReportCell& cell, AttributeValue&& value) {
                                 cell.value_ = cell.InDesignedFormat(value.ToString());
                               });
    access.text = [](qvObject& cell) { return &static_cast<qvReportCell&>(cell).value_; };
    return access;
  }
  static constexpr AttributeAccess TaggedValue() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return qvBuildTaggedText(cell.value_); },
        [](qvReportCell& cell, AttributeValue&& value) {
          cell.value_ = qvParseTaggedText(value.ToString().ToWide());
        });
  }

  static bool IsOfMerge(const Attribute& row) {
    return row.Id >= first_of_merge && row.Id <= last_of_merge;
  }
};

const AttributeTable& qvReportCell::GetAttributeTable() const {
  using enum AttributeType;
  constexpr std::uint32_t hidden = AttributeIsHidden;
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::WithOptions(Rows::Name, AttributeIsReadOnly),
      {110, 'E', u"xPos", Int32, 0, AttributeIsReadOnly, u"Horizontal position", {}, Rows::X()},
      {Rows::width, 'E', u"Width", Int32, 0, 0, u"Cell (column) width", {}, Rows::Width()},
      Rows::WithId(Rows::Text, 8),
      {12, 'E', u"Font", Font, {}, 0, u"Cell font, as in Arial,12,700", {}, Rows::TextFont.Access},
      Rows::TextColor,
      Rows::WithDefault(Rows::HorzAlign, 1),
      Rows::WithDefault(Rows::VertAlign, 3),
      {4, 'E', u"TextGap", Int16, 1, 0, u"Gap between text and borders", {}, Rows::TextGap.Access},
      {9, 'E', u"Format", Format, {}, 0, u"How the result of a formula is shown when \"DataType\" is set: #,##0.00", {}, Rows::InRare<&Rare::format>()},
      {5, 'A', u"ForeColor", Color, 0, hidden, u"Foreground color", {}, Rows::InRare<&Rare::foreground>()},
      {6, 'A', u"BackColor", Color, -1, 0, u"Fill (background) color", {}, Rows::Background()},
      {13, 'A', u"BackBmp", String, {}, hidden, u"Background bitmap", {}, Rows::InRare<&Rare::background_picture>()},
      {17, 'A', u"HatchStyle", Int16, 0, hidden, u"Hatch style", u"/0None/1Horizontal/2Vertical/3Left-Right/4Right-Left/5Squares/6Diagonal", Rows::InRare<&Rare::hatch>()},
      {20, 'A', u"Vertical", Boolean, 0, hidden, u"Vertical text", {}, Rows::InRare<&Rare::vertical>()},
      Rows::Locked,
      Rows::Editable(false, Rows::InRare<&Rare::editable>()),
      {120, 0, u"ReadOnly", Boolean, 0, hidden, u"Read only in all modes", {}, Rows::InRare<&Rare::read_only>()},
      Rows::WithId(Rows::CharSpacing, 21),
      Rows::WithId(Rows::WordSpacing, 22),
      {100, 0, u"xMain", Int32, 0, hidden, u"Main cell for merged cells", {}, Rows::InMerge<&qvCellMerge::main_column>()},
      {101, 0, u"yMain", Int32, 0, hidden, u"Main cell for merged cells", {}, Rows::InMerge<&qvCellMerge::main_row>()},
      {102, 0, u"xSpan", Int32, 1, hidden, u"Cells merged X direction", {}, Rows::InMerge<&qvCellMerge::columns>()},
      {103, 0, u"ySpan", Int32, 1, hidden, u"Cells merged Y direction", {}, Rows::InMerge<&qvCellMerge::rows>()},
      {104, 0, u"MergeOption", Int32, 0, hidden, u"Merge option (none, left, top, right , bottom)", {}, Rows::InMerge<&qvCellMerge::option>()},
      {105, 'T', u"TitleColor", Color, 0, 0, u"Title text color", {}, Rows::InRare<&Rare::title_color>()},
      {106, 'T', u"TitleText", String, {}, 0, u"Title text", {}, Rows::InRare<&Rare::title>()},
      {107, 'T', u"TitleFont", Font, {}, 0, u"Title font", {}, Rows::InRare<&Rare::title_font>()},
      {108, 'T', u"TitlePosition", Enum, 1, 0, u"Title position", u"/1Top-Left/2Top-Center/3Top-Right/4Bottom-Left/5Bottom-Center/6Bottom-Right", Rows::InRare<&Rare::title_position>()},
      {109, 'T', u"TitleVertical", Boolean, 0, 0, u"Title vertical", {}, Rows::InRare<&Rare::title_vertical>()},
      {25, 0, u"_Value", AttributeType::FString, {}, hidden, u"Cell value", {}, Rows::PlainValue()},
      {11, 0, u"Result", QVString, {}, hidden, u"What the formula in \"Value\" gives", {}, Rows::InRare<&Rare::result>()},
      {35, 'B', u"HorzBorders", Enum, 0, 0, u"Horizontal borders", u"/0None/1Top/2Bottom/3Both", Rows::InBorders<&Borders::horizontal>()},
      {36, 'B', u"VertBorders", Enum, 0, 0, u"Vertical borders", u"/0None/1Left/2Right/3Both", Rows::InBorders<&Borders::vertical>()},
      Rows::WithAccess(Rows::BorderColor, Rows::InBorders<&Borders::color>()),
      Rows::WithAccess(Rows::BorderWidth, Rows::InBorders<&Borders::width>()),
      Rows::HyperLink,
      {Rows::data_type, 'E', u"DataType", Enum, 0, 0, u"Cell data type", u"/0None/1Text/2Numerical/3Date", Rows::InRare<&Rare::data_type>()},
      {40, 'E', u"FormattedText", TaggedFString, {}, hidden, u"Cell text content", {}, Rows::FormattedText.Access},
      Rows::ObjectTypeOf(qvObjectTypeCell),
      Rows::Hidden,
      {26, 0, u"Value", TaggedFString, {}, hidden, u"What is shown in place of \"Text\": the result of a formula that begins with \"=\", or what was typed into an editable cell", {}, Rows::TaggedValue()},
      Rows::WithId(Rows::CanActivate, 121),
      {30, 'E', u"Single line", Boolean, 0, 0, u"Text is limited to a single line", {}, qvAccessMember<&qvReportCell::single_line_>()},
      Rows::TextFontId};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

const qvString& qvReportCell::NeedName() {
  const qvTableGrid* const grid = GetGrid();
  qvString name;
  if (const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt) {
    name.Format("Cells[%d,%d]", static_cast<int>(position->row + 1),
                static_cast<int>(position->column + 1));
  }
  SetName(name);
  return GetName();
}

HRESULT qvReportCell::OnGetAttribute(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name) NeedName();
  if (attribute.Name == u"Result" && HasFormula() && GetDocument() && IsRunning()) {
    const qvRef<qvReportCell> alive(this);
    rare_.Set(&Rare::result, GetDocument()->EvaluateExpression(*this, value_.GetPlainText()));
  }
  return qvPDFObject::OnGetAttribute(attribute);
}

HRESULT qvReportCell::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  if (attribute.Id == Rows::width && value.ToInteger() < 0) return E_INVALIDARG;
  if (qvTableGrid* const grid = GetGrid()) {
    const bool is_of_grid = attribute.Id == Rows::width || Rows::IsOfMerge(attribute);
    is_of_grid ? grid->RecordLayout() : grid->RecordChange(*this);
  }
  return S_OK;
}

HRESULT qvReportCell::OnAttributeChanged(const Attribute& attribute) {
  qvTableGrid* const grid = GetGrid();
  if (attribute.Id == Rows::width) {
    const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt;
    if (!position) return E_FAIL;
    const qvUndoManager::Pause recorded(grid->GetUndoManager());
    grid->SetColumnWidth(position->column, width_);
  }
  if (Rows::IsOfMerge(attribute) && grid) grid->Changed();
  if (attribute.Id == Rows::data_type) {
    const qvUndoManager::Pause recorded(grid ? grid->GetUndoManager() : nullptr);
    SetAttribute(u"Format", qvString());
  }
  if (attribute.Id == Rows::TextFontId.Id) own_font_ = nullptr;
  // The kerning of one face is nonsense in another.
  if (attribute.Name == u"Font" && !GetTextFont().own) text_.CopyFloatArrayFrom({});
  OnTextAttributeChanged(attribute);
  if (GetDocument()) GetDocument()->InvalidateArea(GetBoundRect(), GetPage());
  return qvPDFObject::OnAttributeChanged(attribute);
}

// Member by member: an undo of a whole table makes thousands of these.
bool qvReportCell::CopyFrom(qvObject& source) {
  const auto* const other = dynamic_cast<const qvReportCell*>(&source);
  if (!other || other == this) return other != nullptr;
  text_ = other->text_;
  value_ = other->value_;
  own_font_ = other->own_font_;
  rare_ = other->rare_;
  borders_ = other->borders_;
  single_line_ = other->single_line_;
  // Two cells that both have the usual style share it.
  if (&GetTextStyle() != &other->GetTextStyle()) SetTextStyle(other->GetTextStyle());
  SetFill(other->GetFill());
  SetHyperLink(other->GetHyperLink());
  SetHidden(other->GetHidden());
  SetCanActivate(other->CanActivate());
  if (IsLocked() != other->IsLocked()) SetLocked(other->IsLocked());
  CopyAddedAttributes(*other);
  for (std::uint32_t index = CountKeys(); const Attribute* row = other->GetAttributePtr(index);
       ++index) {
    FindDynamicAttribute(row->Id)->value = other->FindDynamicAttribute(row->Id)->value;
  }
  return true;
}
