// The attributes of qvReportCell, what follows from their changes, and its copies.
#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/tables/table.h"
#include "report/text/layout/text_parts.h"
#include "report/text/object/text_rows.h"
#include "report/text/tagged_text.h"

// Helpers for the attribute table below: they make the pairs of getter and setter through which an
// attribute reaches its place in the cell. A setter stores the value; what must follow from it,
// such as a new width for the whole column, is left to OnAttributeChanged, which recognises rows
// by the ids named here. These therefore have to agree with the table, and 100 to 104 have to stay
// the ids of the merge and nothing else.
struct qvReportCell::Rows : qvPDFObjectRows, qvTextRows {
  static constexpr std::uint16_t width = 111, data_type = 39, formatted_text = 40,
                                 first_of_merge = 100, last_of_merge = 104;

  // Picks the conversion by the type of the member that is written. Whatever is neither a string
  // nor a float goes through an integer: a bool becomes true for 2 as for 1, and a narrower
  // integer keeps only the low bits.
  template <class Value>
  static Value Converted(const AttributeValue& value) {
    if constexpr (std::is_same_v<Value, qvString>) {
      return value.ToString();
    } else if constexpr (std::is_same_v<Value, float>) {
      return value.ToFloat();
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
          // The member itself gives the type to convert to, so a row needs no change when that
          // type changes.
          auto& member = cell.*Record.*Member;
          member = Converted<std::remove_reference_t<decltype(member)>>(value);
        });
  }
  template <auto Member>
  static constexpr AttributeAccess InRare() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return AttributeValue(*cell.rare_.*Member); },
        [](qvReportCell& cell, AttributeValue&& value) {
          // Reading just follows the pointer, but writing goes through Set, with the member as its
          // key. Rare() is a temporary, so decltype of its member is a reference type, which has
          // to be stripped before it names the type to convert to.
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
  // Gives the width to this cell; OnAttributeChanged then hands it to the column.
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
          // qvNoColor becomes no fill at all instead of a solid one in that colour. SetColors
          // follows with nulls, so that the fill alone decides.
          cell.SetFill(color == qvNoColor ? qvFill::None() : qvFill::Solid(color));
          cell.SetColors(nullptr, nullptr);
        });
  }
  // Reads the value without its format. Writing goes through InDesignedFormat, since a plain text
  // brings no format of its own; TaggedValue is the way to set both.
  static constexpr AttributeAccess PlainValue() {
    AttributeAccess access =
        qvAccess<qvReportCell>([](const qvReportCell& cell) { return cell.value_.GetPlainText(); },
                               [](qvReportCell& cell, AttributeValue&& value) {
                                 cell.value_ = cell.InDesignedFormat(value.ToString());
                               });
    // Hands out the formatted string itself, not a copy, so it may be used only while the cell
    // lives, and changes made through it bypass the setter above.
    access.text = [](qvObject& cell) { return &static_cast<qvReportCell&>(cell).value_; };
    return access;
  }
  // In a formula, "<" begins no tag.
  static std::u16string KeepComparisons(std::u16string text) {
    // Puts a backslash before each "<" of a formula. "=A<B" has one at 2: the backslash goes in
    // there, the second test sees it and steps to 3, and the loop goes on at 4, behind the "<",
    // which is thus not met again. A "<" that is escaped already is passed over by the same step,
    // so its backslash isn't doubled. Text without a leading "=" comes back as it was.
    for (std::size_t i = 0; text.starts_with(u'=') && i < text.size(); ++i) {
      if (text[i] == u'<') text.insert(i, 1, u'\\');
      if (text[i] == u'\\') ++i;
    }
    return text;
  }
  static constexpr AttributeAccess TaggedValue() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) { return qvBuildTaggedText(cell.value_); },
        [](qvReportCell& cell, AttributeValue&& value) {
          cell.value_ = qvParseTaggedText(KeepComparisons(value.ToString().ToWide()));
        });
  }

  // Ids come from two places: face_ids holds those that were set, faces the fonts themselves. The
  // getter lists the first and then the second, so the setter clears the faces; left in place,
  // they would be listed again behind the new ids.
  static constexpr AttributeAccess FaceIds() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) {
          AttributeValue::Strings ids = cell.rare_->face_ids;
          for (std::size_t i = 0; cell.rare_->faces && i < cell.rare_->faces->size(); ++i) {
            const qvRef<qvPDFFont>& font = (*cell.rare_->faces)[i].font;
            // An empty entry for a face without a font keeps the ids in step with FaceStretches,
            // which goes through the same faces.
            ids.push_back(font ? qvString::FromBytes(font->GetId()) : qvString());
          }
          return ids;
        },
        [](qvReportCell& cell, AttributeValue&& value) {
          cell.rare_.Set(&Rare::face_ids, value.Take<AttributeValue::Strings>());
          cell.rare_.Set(&Rare::faces, qvTextFaces());
        });
  }
  static constexpr AttributeAccess FaceStretches() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) {
          AttributeValue::Floats stretches = cell.rare_->face_stretches;
          for (std::size_t i = 0; cell.rare_->faces && i < cell.rare_->faces->size(); ++i)
            stretches.push_back((*cell.rare_->faces)[i].stretch);
          return stretches;
        },
        [](qvReportCell& cell, AttributeValue&& value) {
          cell.rare_.Set(&Rare::face_stretches, value.Take<AttributeValue::Floats>());
        });
  }

  static constexpr AttributeAccess ShownPart() {
    return qvAccess<qvReportCell>(
        [](const qvReportCell& cell) {
          // An empty list tells that nothing is cut off. The sides are rounded, so fractions of a
          // twip are lost on the way out.
          const auto& [left, top, right, bottom] = cell.rare_->shown_part;
          return cell.IsCutOff() ? AttributeValue::Points{{qvRounded(left), qvRounded(top)},
                                                          {qvRounded(right), qvRounded(bottom)}}
                                 : AttributeValue::Points();
        },
        [](qvReportCell& cell, AttributeValue&& value) {
          const auto corners = value.Take<AttributeValue::Points>();
          Sides sides;
          // Corners (100, 50) and (900, 300) become left 100, top 50, right 900 and bottom 300.
          // With any other number of corners, an empty list included, the sides go back to their
          // initial values.
          if (corners.size() == 2) {
            sides = {static_cast<float>(corners[0].x), static_cast<float>(corners[0].y),
                     static_cast<float>(corners[1].x), static_cast<float>(corners[1].y)};
          }
          cell.rare_.Set(&Rare::shown_part, sides);
        });
  }

  // Both ends belong to it: 100 for xMain up to 104 for MergeOption.
  static bool IsOfMerge(const Attribute& row) {
    return row.Id >= first_of_merge && row.Id <= last_of_merge;
  }
};

// The table is made at the first call and shared by all cells. Ids, names and categories are more
// than labels: OnGetAttribute and OnAttributeChanged compare them, and a change in any row of
// category 'E' makes the cell grow with its text. Whoever renames "Font", "Text" or "Result", or
// moves a row into or out of 'E', changes what happens when it is read or set.
const AttributeTable& qvReportCell::GetAttributeTable() const {
  using enum AttributeType;
  constexpr std::uint32_t hidden = AttributeIsHidden;
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::WithOptions(Rows::Name, AttributeIsReadOnly),
      {.Id = 110, .Category = 'E', .Name = u"xPos", .Type = Int32, .Options = AttributeIsReadOnly, .HelpString = u"Horizontal position", .Access = Rows::X()},
      {.Id = Rows::width, .Category = 'E', .Name = u"Width", .Type = Int32, .HelpString = u"Cell (column) width", .Access = Rows::Width(), .Check = qvIsNoLess<0>},
      Rows::WithId(Rows::Text, 8),
      {.Id = 12, .Category = 'E', .Name = u"Font", .Type = Font, .HelpString = u"Cell font, as in Arial,12,700", .Access = Rows::TextFont.Access},
      Rows::TextColor,
      Rows::WithDefault(Rows::HorzAlign, 1),
      Rows::WithDefault(Rows::VertAlign, 3),
      {.Id = 4, .Category = 'E', .Name = u"TextGap", .Type = Int16, .Default = 1, .HelpString = u"Gap between text and borders", .Access = Rows::TextGap.Access},
      {.Id = 9, .Category = 'E', .Name = u"Format", .Type = Format, .HelpString = u"How the result of a formula is shown when \"DataType\" is set: #,##0.00", .Access = Rows::InRare<&Rare::format>()},
      {.Id = 5, .Category = 'A', .Name = u"ForeColor", .Type = Color, .Options = hidden, .HelpString = u"Foreground color", .Access = Rows::InRare<&Rare::foreground>()},
      {.Id = 6, .Category = 'A', .Name = u"BackColor", .Type = Color, .Default = -1, .HelpString = u"Fill (background) color", .Access = Rows::Background()},
      {.Id = 13, .Category = 'A', .Name = u"BackBmp", .Type = String, .Options = hidden, .HelpString = u"Background bitmap", .Access = Rows::InRare<&Rare::background_picture>()},
      {.Id = 17, .Category = 'A', .Name = u"HatchStyle", .Type = Int16, .Options = hidden, .HelpString = u"Hatch style", .Values = u"/0None/1Horizontal/2Vertical/3Left-Right/4Right-Left/5Squares/6Diagonal", .Access = Rows::InRare<&Rare::hatch>()},
      {.Id = 20, .Category = 'A', .Name = u"Vertical", .Type = Boolean, .Options = hidden, .HelpString = u"Vertical text", .Access = Rows::InRare<&Rare::vertical>()},
      Rows::Locked,
      Rows::Editable(false, Rows::InRare<&Rare::editable>()),
      {.Id = 120, .Name = u"ReadOnly", .Type = Boolean, .Options = hidden, .HelpString = u"Read only in all modes", .Access = Rows::InRare<&Rare::read_only>()},
      Rows::WithId(Rows::CharSpacing, 21),
      Rows::WithId(Rows::WordSpacing, 22),
      {.Id = 100, .Name = u"xMain", .Type = Int32, .Options = hidden, .HelpString = u"Main cell for merged cells", .Access = Rows::InMerge<&qvCellMerge::main_column>()},
      {.Id = 101, .Name = u"yMain", .Type = Int32, .Options = hidden, .HelpString = u"Main cell for merged cells", .Access = Rows::InMerge<&qvCellMerge::main_row>()},
      {.Id = 102, .Name = u"xSpan", .Type = Int32, .Default = 1, .Options = hidden, .HelpString = u"Cells merged X direction", .Access = Rows::InMerge<&qvCellMerge::columns>()},
      {.Id = 103, .Name = u"ySpan", .Type = Int32, .Default = 1, .Options = hidden, .HelpString = u"Cells merged Y direction", .Access = Rows::InMerge<&qvCellMerge::rows>()},
      {.Id = 104, .Name = u"MergeOption", .Type = Int32, .Options = hidden, .HelpString = u"Merge option (none, left, top, right , bottom)", .Access = Rows::InMerge<&qvCellMerge::option>()},
      {.Id = 105, .Category = 'T', .Name = u"TitleColor", .Type = Color, .HelpString = u"Title text color", .Access = Rows::InRare<&Rare::title_color>()},
      {.Id = 106, .Category = 'T', .Name = u"TitleText", .Type = String, .HelpString = u"Title text", .Access = Rows::InRare<&Rare::title>()},
      {.Id = 107, .Category = 'T', .Name = u"TitleFont", .Type = Font, .HelpString = u"Title font", .Access = Rows::InRare<&Rare::title_font>()},
      {.Id = 108, .Category = 'T', .Name = u"TitlePosition", .Type = Enum, .Default = 1, .HelpString = u"Title position", .Values = u"/1Top-Left/2Top-Center/3Top-Right/4Bottom-Left/5Bottom-Center/6Bottom-Right", .Access = Rows::InRare<&Rare::title_position>()},
      {.Id = 109, .Category = 'T', .Name = u"TitleVertical", .Type = Boolean, .HelpString = u"Title vertical", .Access = Rows::InRare<&Rare::title_vertical>()},
      {.Id = 25, .Name = u"_Value", .Type = AttributeType::FString, .Options = hidden, .HelpString = u"Cell value", .Access = Rows::PlainValue()},
      {.Id = 11, .Name = u"Result", .Type = QVString, .Options = hidden, .HelpString = u"What the formula in \"Value\" gives", .Access = Rows::InRare<&Rare::result>()},
      {.Id = 35, .Category = 'B', .Name = u"HorzBorders", .Type = Enum, .HelpString = u"Horizontal borders", .Values = u"/0None/1Top/2Bottom/3Both", .Access = Rows::InBorders<&Borders::horizontal>()},
      {.Id = 36, .Category = 'B', .Name = u"VertBorders", .Type = Enum, .HelpString = u"Vertical borders", .Values = u"/0None/1Left/2Right/3Both", .Access = Rows::InBorders<&Borders::vertical>()},
      Rows::WithAccess(Rows::BorderColor, Rows::InBorders<&Borders::color>()),
      Rows::WithAccess(Rows::BorderWidth, Rows::InBorders<&Borders::width>()),
      Rows::HyperLink,
      {.Id = Rows::data_type, .Category = 'E', .Name = u"DataType", .Type = Enum, .HelpString = u"Cell data type", .Values = u"/0None/1Text/2Numerical/3Date", .Access = Rows::InRare<&Rare::data_type>()},
      {.Id = Rows::formatted_text, .Category = 'E', .Name = u"FormattedText", .Type = TaggedFString, .Options = hidden, .HelpString = u"Cell text content", .Access = Rows::FormattedText.Access},
      Rows::ObjectTypeOf(qvObjectTypeCell),
      Rows::Hidden,
      {.Id = 26, .Name = u"Value", .Type = TaggedFString, .Options = hidden, .HelpString = u"What is shown in place of \"Text\": the result of a formula that begins with \"=\", or what was typed into an editable cell", .Access = Rows::TaggedValue()},
      Rows::WithId(Rows::CanActivate, 121),
      {.Id = 30, .Category = 'E', .Name = u"Single line", .Type = Boolean, .HelpString = u"Text is limited to a single line", .Access = qvAccessMember<&qvReportCell::single_line_>()},
      {.Id = 41, .Name = u"xShift", .Type = Single, .Options = hidden, .HelpString = u"How far right the text stands from where it would, in twips", .Access = Rows::In<&qvReportCell::shift_, &qvPointF::x>()},
      {.Id = 42, .Name = u"yShift", .Type = Single, .Options = hidden, .HelpString = u"How far below the top of the cell the text stands, in twips; 0 = as it is aligned", .Access = Rows::In<&qvReportCell::shift_, &qvPointF::y>()},
      {.Id = 43, .Name = u"AutoHeight", .Type = Boolean, .Options = hidden, .HelpString = u"The row grows with the text", .Access = qvAccessMember<&qvReportCell::grows_>()},
      {.Id = 44, .Name = u"RightSide", .Type = Single, .Options = hidden, .HelpString = u"Where lines end, in twips from the right side of the cell; 0 = there", .Access = Rows::InRare<&Rare::right_side>()},
      {.Id = 45, .Name = u"LineHeight", .Type = Single, .Options = hidden, .HelpString = u"Distance of lines in twips; 0 = what the font needs", .Access = Rows::InRare<&Rare::line_height>()},
      {.Id = 46, .Name = u"Indentation", .Type = Single, .Options = hidden, .HelpString = u"Indentation of the first line in twips", .Access = Rows::InRare<&Rare::indentation>()},
      {.Id = 47, .Name = u"Hanging", .Type = Single, .Options = hidden, .HelpString = u"Indentation of all other lines in twips", .Access = Rows::InRare<&Rare::hanging>()},
      {.Id = 48, .Name = u"ShownPart", .Type = Points, .Options = hidden, .HelpString = u"Of a text that is cut off: the corners of what is shown, in twips from those of the cell", .Access = Rows::ShownPart()},
      {.Id = 49, .Name = u"Overhang", .Type = Single, .Options = hidden, .HelpString = u"How far the text stands below the cell, in twips", .Access = Rows::InRare<&Rare::overhang>()},
      {.Id = 50, .Name = u"TextOutline", .Type = Single, .Options = hidden, .HelpString = u"Width of the lines around the letters, in twips", .Access = Rows::InRare<&Rare::outline>()},
      {.Id = 51, .Name = u"FaceIds", .Type = StringArray, .Options = hidden, .HelpString = u"As TextFontId, for words in other faces", .Access = Rows::FaceIds()},
      {.Id = 52, .Name = u"FaceStretches", .Type = FloatArray, .Options = hidden, .HelpString = u"How much wider than usual each of them is set", .Access = Rows::FaceStretches()},
      Rows::TextFontId};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// The name follows from the place in the grid and is worked out anew at each call, since that
// place may have changed. Positions count from 0 and names from 1: row 0, column 2 gives
// "Cells[1,3]". A cell without a place in a grid gets an empty name, whatever it was called
// before.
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
  // What is stored may be out of date or not there yet, so the name is made before anything reads
  // it.
  if (attribute.Id == AttributeId::Name) NeedName();
  if (attribute.Name == u"Result" && HasFormula() && GetDocument()) {
    // Should the evaluation release this cell, the reference keeps it alive until the result is
    // stored.
    const qvRef<qvReportCell> alive(this);
    // Worked out at each reading and stored where the table's getter picks it up. Without a
    // formula, the result stored last stays.
    rare_.Set(&Rare::result, GetDocument()->EvaluateExpression(*this, value_.GetPlainText()));
  }
  return qvPDFObject::OnGetAttribute(attribute);
}

// Records for undo while the old value is still there. Width and merge concern more than this
// cell, so the whole layout is recorded for them; for any other attribute the cell is enough. It
// never refuses a change, and a cell without a grid records nothing.
HRESULT qvReportCell::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  if (qvTableGrid* const grid = GetGrid()) {
    const bool is_of_grid = attribute.Id == Rows::width || Rows::IsOfMerge(attribute);
    is_of_grid ? grid->RecordLayout() : grid->RecordChange(*this);
  }
  return S_OK;
}

// Brings the rest of the cell and its grid in line with a value that is stored already. First,
// what the old value had left behind is cleared, then the cell grows with its text, and last its
// area is drawn anew.
HRESULT qvReportCell::OnAttributeChanged(const Attribute& attribute) {
  qvTableGrid* const grid = GetGrid();
  if (attribute.Id == Rows::width) {
    const auto position = grid ? grid->GetCellPosition(*this) : std::nullopt;
    // A width is that of a column, so a cell without a place in a grid reports failure, and
    // nothing further is done.
    if (!position) return E_FAIL;
    // OnBeforeSetAttribute has recorded the layout already, and that one record covers the column
    // as well.
    const qvUndoManager::Pause recorded(grid->GetUndoManager());
    grid->SetColumnWidth(position->column, width_);
  }
  if (Rows::IsOfMerge(attribute) && grid) grid->Changed();
  if (attribute.Id == Rows::data_type) {
    const qvUndoManager::Pause recorded(grid ? grid->GetUndoManager() : nullptr);
    // A format made for one type says little to another. It also follows that "DataType" must be
    // set before "Format", or the format is lost. The cell was recorded with its old format
    // before, so undo brings that back.
    SetAttribute(u"Format", qvString());
  }
  if (attribute.Id == Rows::TextFontId.Id) own_font_ = nullptr;
  // The kerning of one face is nonsense in another.
  if (attribute.Name == u"Font" && !GetTextFont().own) text_.CopyFloatArrayFrom({});
  OnTextAttributeChanged(attribute);
  // Who aligns a text doesn't want it where it was on the page.
  if (attribute.Id == Rows::HorzAlign.Id) {
    shift_.x = 0;
    rare_.Set(&Rare::right_side, 0.0f);
  }
  if (attribute.Id == Rows::VertAlign.Id) shift_.y = 0;
  if (attribute.Name == u"Font") rare_.Set(&Rare::shrunk, 1.0f);
  // The part that was shown was one of the old text; the initial sides are also what an empty
  // "ShownPart" sets.
  if (attribute.Name == u"Text" || attribute.Id == Rows::formatted_text)
    rare_.Set(&Rare::shown_part, Sides());
  // Stands behind the resets above, so that the text is measured as it will be shown. Category 'E'
  // takes in the font, the gap and the format beside the text itself.
  if (attribute.Category == 'E') GrowWithText();
  // The bounds are asked for only now, when the cell may have grown.
  if (GetDocument()) GetDocument()->InvalidateArea(GetBoundRect(), GetPage());
  return qvPDFObject::OnAttributeChanged(attribute);
}

// Member by member: an undo of a whole table makes thousands of these.
bool qvReportCell::CopyFrom(qvObject& source) {
  const auto* const other = dynamic_cast<const qvReportCell*>(&source);
  // Another kind of object is refused with false; copying a cell onto itself succeeds without any
  // work.
  if (!other || other == this) return other != nullptr;
  // width_, x_ and merge_ are left out of what follows: they belong to the place in the grid,
  // which this cell keeps.
  text_ = other->text_;
  value_ = other->value_;
  own_font_ = other->own_font_;
  rare_ = other->rare_;
  borders_ = other->borders_;
  single_line_ = other->single_line_;
  shift_ = other->shift_;
  grows_ = other->grows_;
  // Two cells that both have the usual style share it.
  if (&GetTextStyle() != &other->GetTextStyle()) SetTextStyle(other->GetTextStyle());
  SetFill(other->GetFill());
  SetColors(other->GetFillColor(), nullptr);
  SetHyperLink(other->GetHyperLink());
  SetHidden(other->GetHidden());
  SetCanActivate(other->CanActivate());
  if (IsLocked() != other->IsLocked()) SetLocked(other->IsLocked());
  CopyAddedAttributes(*other);
  // Starts behind the fixed rows, at the attributes that were added to the other cell. The result
  // of FindDynamicAttribute is used without a test for null, so each of them must exist here, too;
  // that is why CopyAddedAttributes has to come before this loop.
  for (std::uint32_t index = CountKeys(); const Attribute* row = other->GetAttributePtr(index);
       ++index) {
    FindDynamicAttribute(row->Id)->value = other->FindDynamicAttribute(row->Id)->value;
  }
  return true;
}
