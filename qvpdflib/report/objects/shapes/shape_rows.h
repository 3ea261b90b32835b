// Rows that the tables of lines, frames and polygons have in common. Where their ids differ, those
// here are the frame's.
#pragma once

#include "report/objects/brushes/brush.h"
#include "report/objects/pdf_object_rows.h"
#include "report/objects/shapes/line.h"
#include "report/objects/shapes/shape.h"
#include "report/text/object/text_rows.h"

// A constexpr function can't be called in the initialisers of static members of its own class,
// since its body counts only once that class is complete. So Fill stands in a base of qvShapeRows,
// whose rows call it.
struct qvShapeRowMakers {
  // Get and Set are passed for their types alone: the arguments have no names, and the lambdas
  // below make fresh ones with Get{} and Set{}. They must therefore be lambdas without captures,
  // or other types that can be made from nothing.
  template <class Get, class Set>
  static constexpr AttributeAccess Fill(Get, Set) {
    return qvAccess<qvPDFObject>(
        [](const qvPDFObject& object) { return AttributeValue(Get{}(object.GetFill())); },
        [](qvPDFObject& object, AttributeValue&& value) {
          // GetFill's result is changed as a copy and put back whole, so that a row for one member
          // leaves the colour, style, hatch and brush of the others as they were.
          qvFill fill = object.GetFill();
          Set{}(fill, value.ToInteger());
          object.SetFill(fill);
        });
  }
};

// Rows for the fill, the text and the hosts' permissions, added to those of the bases. A row that
// is declared here under the name of a base's row hides it, so a table that takes its rows from
// this struct gets the one with the id given here.
struct qvShapeRows : qvPDFObjectRows, qvTextRows, qvShapeRowMakers {
  // ---- Fill ----
  static constexpr Attribute BackColor{
      .Id = 6,
      .Category = '*',
      .Name = u"BackColor",
      .Type = AttributeType::Color,
      .Default = 0xFFFFFF,
      .HelpString = u"Fill (background) color",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) {
            // The number is signed while a COLORREF isn't, so a colour with its top bit set reads
            // as negative: 0xFF0000FF gives -16776961. The setter casts it back to the same bits.
            return static_cast<std::int32_t>(object.GetFill().color);
          },
          [](qvPDFObject& object, AttributeValue&& value) {
            qvFill fill = object.GetFill();
            // The new value replaces all of the colour, along with any opacity that the old one
            // carries. That opacity goes to the object's alpha first; done after the next line, it
            // would be taken from the new colour.
            if (HasOpacity(fill.color)) object.SetAlpha(AlphaOf(fill.color));  // stays
            fill.color = static_cast<COLORREF>(value.ToInteger());
            object.SetFill(fill);
          })};
  static constexpr Attribute FillStyle{
      .Id = 7,
      .Category = '*',
      .Name = u"FillStyle",
      .Type = AttributeType::Enum,
      .HelpString = u"Fill style",
      .Values = u"/0None/1Solid fill/2Hatched/3Custom",
      .Access = Fill([](const qvFill& fill) { return fill.style; },
                     [](qvFill& fill, int style) {
                       // A number outside 0 to 8 becomes None instead of the nearest style, so
                       // both -1 and 9 give None. Those from 4 to 8 are kept although Values lists
                       // names for 0 to 3 only. The leading colons are needed because FillStyle
                       // alone means the row in this class.
                       fill.style = style < 0 || style > 8 ? ::FillStyle::None : ::FillStyle{style};
                     })};
  // The range stands twice, in Check and in the setter. The setter clamps by itself, so whoever
  // gets to it without the check stores 6 for 9 and 0 for -1. FillStyle differs here and falls
  // back to None.
  static constexpr Attribute HatchStyle{
      .Id = 9,
      .Category = '*',
      .Name = u"HatchStyle",
      .Type = AttributeType::Enum,
      .HelpString = u"Hatch style",
      .Values = u"/0None/1Horizontal/2Vertical/3Left-Right/4Right-Left/5Squares/6Diagonal",
      .Access =
          Fill([](const qvFill& fill) { return fill.hatch; },
               [](qvFill& fill, int hatch) { fill.hatch = ::HatchStyle{std::clamp(hatch, 0, 6)}; }),
      .Check = qvIsWithin<0, 6>};
  // The name under which the registry knows the brush. One from a page's content joins it when its
  // name is first asked for.
  static constexpr Attribute FillBrushRefID{
      .Id = AttributeId::FillBrushRefID,
      .Name = u"FillBrushRefID",
      .Type = AttributeType::String,
      .Options = AttributeIsHidden | AttributeIsReadOnly,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) {
            // A fill may have no brush, or an IqvFill of another kind. The cast gives null for
            // both, and the name is then empty.
            auto* const brush = dynamic_cast<qvBrush*>(object.GetFill().brush.get());
            if (!brush) return qvString();
            // Reading the row can thus change the brush, though the object is const. An object
            // without a document has no registry to offer, and its brush is asked for the name as
            // it stands.
            if (!brush->isShared() && object.GetDocument()) {
              brush->SetSharedObjects(&object.GetDocument()->GetSharedObjects());
            }
            return qvString::FromBytes(brush->GetSharedName());
          },
          [](qvPDFObject& object, AttributeValue&& value) {
            const std::string name = value.ToString().ToUTF8();
            // Names mean something only within the registry of a document, so without one the fill
            // stays as it is.
            if (!object.GetDocument()) return;
            qvFill fill = object.GetFill();
            // When the name leads to no shared object, or to one that isn't a brush, the cast
            // gives null and the fill loses the brush it had. Its colour, style and hatch are
            // kept.
            fill.brush = qvRef<IqvFill>(dynamic_cast<qvBrush*>(
                object.GetDocument()->GetSharedObjects().FindSharedObject(name)));
            object.SetFill(fill);
          })};
  static constexpr Attribute FillPattern{
      .Id = 43,
      .Name = u"FillPattern",
      .Type = AttributeType::Array,
      .Options = AttributeIsHidden | AttributeIsNotSaved,
      .HelpString = u"Pattern fills",
      .Access = qvAccess<qvShape>([](const qvShape& shape) { return shape.rare_->fill_pattern; },
                                  [](qvShape& shape, AttributeValue&& value) {
                                    // What lies in rare_ is read through the arrow but written
                                    // through Set, with a pointer to the member. A new row for
                                    // such a member has to do the same.
                                    shape.rare_.Set(&qvShape::Rare::fill_pattern,
                                                    value.Take<AttributeValue::Integers>());
                                  })};

  // ---- Text ----
  static constexpr Attribute Vertical{
      .Id = 20,
      .Category = 'E',
      .Name = u"Vertical",
      .Type = AttributeType::Boolean,
      .Options = AttributeIsHidden,
      .HelpString = u"Vertical text",
      .Access = qvAccess<qvShape>([](const qvShape& shape) { return shape.rare_->vertical; },
                                  [](qvShape& shape, AttributeValue&& value) {
                                    // Any number but 0 counts as true, so 1 and -1 mean the same.
                                    shape.rare_.Set(&qvShape::Rare::vertical,
                                                    value.ToInteger() != 0);
                                  })};

  // ---- What hosts allow ----
  static constexpr Attribute CanHaveText{
      .Id = 33,
      .Name = u"CanHaveText",
      .Type = AttributeType::Boolean,
      .Default = 1,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvShape>([](const qvShape& shape) { return shape.CanHaveText(); },
                                  [](qvShape& shape, AttributeValue&& value) {
                                    shape.SetCanHaveText(value.ToInteger() != 0);
                                  })};
  // From here on CanActivate means this copy with the id 44. The base's row, with its own id, has
  // to be named with its class.
  static constexpr Attribute CanActivate = WithId(qvPDFObjectRows::CanActivate, 44);
  // A function instead of a row, since the id differs between tables and the getter and setter
  // belong to the class given. That class needs GetPrintWhen and SetPrintWhen.
  template <class Class>
  static constexpr Attribute PrintWhen(std::uint16_t id) {
    return {.Id = id,
            .Name = u"PrintWhen",
            .Type = AttributeType::Enum,
            .Options = AttributeIsHidden,
            .HelpString = u"Printing option when in a section",
            .Values = u"/0Always/1Start of page/2End of page",
            .Access = qvAccess<Class>([](const Class& object) { return object.GetPrintWhen(); },
                                      [](Class& object, AttributeValue&& value) {
                                        // Clamped before the cast, so that the enumeration gets
                                        // nothing but the three values listed: 5 is stored as 2,
                                        // and -1 as 0.
                                        object.SetPrintWhen(
                                            qvPrintWhen(std::clamp(value.ToInteger(), 0, 2)));
                                      }),
            .Check = qvIsWithin<0, 2>};
  }

  // ---- Runs of rows ----
  static constexpr Attribute Look[] = {WithId(StrokeColor, 3),
                                       WithId(StrokeWidth, 4),
                                       WithId(StrokeStyle, 5),
                                       BackColor,
                                       FillStyle,
                                       HatchStyle,
                                       Text,
                                       TextColor,
                                       TextFont,
                                       HorzAlign,
                                       VertAlign};
  // What ties a shape to the content that it was read from, and its markup.
  static constexpr auto Source = qvJoinRows(XAML, Offsets, ColorArrays, FillBrushRefID);
};
