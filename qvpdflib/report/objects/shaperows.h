// Rows that the tables of frames and polygons have in common. Where their ids differ, those here
// are the frame's.
#pragma once

#include "report/objects/brush.h"
#include "report/objects/pdfobjectrows.h"
#include "report/objects/shape.h"

// Builds the Access of a row from a pair of small lambdas. Fill and text style are values that the
// object hands out and takes back whole, so a setter made here reads the current one, changes a
// single member and passes it back through the object's setter. The other members keep what they
// had, and the object gets to know of the change.
struct qvShapeRowMakers {
  // For the row by which records hold the text with its formats.
  static constexpr AttributeAccess WithRichText(AttributeAccess access) {
    // Adds to the access it is given and returns the copy, leaving its getter and setter as they
    // were. The cast is unchecked, so this is only for rows of a qvShape.
    access.text = [](qvObject& object) { return static_cast<qvShape&>(object).GetFormattedText(); };
    return access;
  }

  // The lambdas count only by their type: Get{} and Set{} make new ones inside the accessors. They
  // must therefore capture nothing, and in return the accessors capture nothing either. The setter
  // is handed the value as an integer, which suits colours and enums.
  template <class Get, class Set>
  static constexpr AttributeAccess Fill(Get, Set) {
    return qvAccess<qvPDFObject>(
        [](const qvPDFObject& object) { return AttributeValue(Get{}(object.GetFill())); },
        [](qvPDFObject& object, AttributeValue&& value) {
          qvFill fill = object.GetFill();
          Set{}(fill, value.ToInteger());
          object.SetFill(fill);
        });
  }

  // Like Fill, but the setter gets the AttributeValue itself rather than an integer, because a
  // style also holds a string, the font.
  template <class Get, class Set>
  static constexpr AttributeAccess TextStyle(Get, Set) {
    return qvAccess<qvPDFObject>(
        [](const qvPDFObject& object) { return AttributeValue(Get{}(object.GetTextStyle())); },
        [](qvPDFObject& object, AttributeValue&& value) {
          qvTextStyle style = object.GetTextStyle();
          Set{}(style, std::move(value));
          object.SetTextStyle(style);
        });
  }
  template <auto Member>
  static constexpr AttributeAccess TextNumber() {
    // Reads through the braces of std::int32_t, which refuse to compile for a member that might
    // not fit. Writing casts the integer back to the member's own type, so one maker serves
    // members of different widths.
    return TextStyle(
        [](const qvTextStyle& style) { return std::int32_t{style.*Member}; },
        [](qvTextStyle& style, AttributeValue&& value) {
          style.*Member =
              static_cast<std::remove_reference_t<decltype(style.*Member)>>(value.ToInteger());
        });
  }
};

// The rows for fill, text and permissions, added to those of every PDF object. Rows whose value
// lives in the base are accessed through qvPDFObject, those whose value lives in the shape through
// qvShape. BackColor stores its number unchanged, so a top byte set by a host stays in the colour,
// and GetDrawnFill takes it as the alpha.
struct qvShapeRows : qvPDFObjectRows, qvShapeRowMakers {
  // ---- Fill ----
  static constexpr Attribute BackColor{
      .Id = 6,
      .Category = '*',
      .Name = u"BackColor",
      .Type = AttributeType::Color,
      .Default = 0xFFFFFF,
      .HelpString = u"Fill (background) color",
      .Access = Fill([](const qvFill& fill) { return fill.color; },
                     [](qvFill& fill, int color) { fill.color = static_cast<COLORREF>(color); })};
  // The row's name hides the enum of the same name inside this struct, hence the :: in the setter.
  static constexpr Attribute FillStyle{
      .Id = 7,
      .Category = '*',
      .Name = u"FillStyle",
      .Type = AttributeType::Enum,
      .HelpString = u"Fill style",
      .Values = u"/0None/1Solid fill/2Hatched/3Custom",
      .Access = Fill([](const qvFill& fill) { return fill.style; },
                     [](qvFill& fill, int style) {
                       // Numbers from 0 to 8 are taken, more than Values offers; -1 or 9 becomes
                       // None.
                       fill.style = style < 0 || style > 8 ? ::FillStyle::None : ::FillStyle{style};
                     })};
  // Out of range numbers go to the nearest end instead of to None as with FillStyle: 9 becomes 6
  // and -2 becomes 0.
  static constexpr Attribute HatchStyle{
      .Id = 9,
      .Category = '*',
      .Name = u"HatchStyle",
      .Type = AttributeType::Enum,
      .HelpString = u"Hatch style",
      .Values = u"/0None/1Horizontal/2Vertical/3Left-Right/4Right-Left/5Squares/6Diagonal",
      .Access = Fill(
          [](const qvFill& fill) { return fill.hatch; },
          [](qvFill& fill, int hatch) { fill.hatch = ::HatchStyle{std::clamp(hatch, 0, 6)}; })};
  // The name under which the registry knows the brush. One from a page's content joins it when its
  // name is first asked for.
  static constexpr Attribute FillBrushRefID{
      .Id = AttributeId::FillBrushRefID,
      .Name = u"FillBrushRefID",
      .Type = AttributeType::String,
      .Options = AttributeIsHidden | AttributeIsReadOnly,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) {
            // A fill without a brush, or with one of another class, has the empty name.
            auto* const brush = dynamic_cast<qvBrush*>(object.GetFill().brush.get());
            if (!brush) return qvString();
            // Reading has a side effect here: a brush not yet shared joins the document's shared
            // objects before its name is read. Without a document it isn't registered, and the
            // name is returned as it stands.
            if (!brush->isShared() && object.GetDocument()) {
              brush->SetSharedObjects(&object.GetDocument()->GetSharedObjects());
            }
            return qvString::FromBytes(brush->GetSharedName());
          },
          [](qvPDFObject& object, AttributeValue&& value) {
            const std::string name = value.ToString().ToUTF8();
            if (!object.GetDocument()) return;
            // Only the brush is replaced. The style has its own row, and GetDrawnFill paints with
            // the brush only if that style is Pattern or above. A shared object that isn't a
            // qvBrush fails the cast and leaves the fill with no brush.
            qvFill fill = object.GetFill();
            fill.brush = qvRef<IqvFill>(dynamic_cast<qvBrush*>(
                object.GetDocument()->GetSharedObjects().FindSharedObject(name)));
            object.SetFill(fill);
          })};
  // In percent, and 150 is stored as 100. GetDrawnFill turns it into an alpha only for a fill
  // colour that has none of its own, so it has no effect on a colour with its top byte set.
  static constexpr Attribute Opacity{
      .Id = AttributeId::Opacity,
      .Category = 'A',
      .Name = u"Opacity",
      .Type = AttributeType::Int32,
      .Default = 100,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetOpacity(); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        object.SetOpacity(std::clamp(value.ToInteger(), 0, 100));
                                      })};
  // Kept in the shape, apart from its qvFill, so setting it changes neither the style nor the
  // brush. The setter takes the integers out of the value it was given.
  static constexpr Attribute FillPattern{
      .Id = 43,
      .Name = u"FillPattern",
      .Type = AttributeType::Array,
      .Options = AttributeIsHidden | AttributeIsNotSaved,
      .HelpString = u"Pattern fills",
      .Access = qvAccess<qvShape>([](const qvShape& shape) { return shape.fill_pattern_; },
                                  [](qvShape& shape, AttributeValue&& value) {
                                    shape.fill_pattern_ = value.Take<AttributeValue::Integers>();
                                  })};

  // ---- Text ----
  static constexpr Attribute Text{
      .Id = 14,
      .Category = 'E',
      .Name = u"Text",
      .Type = AttributeType::FString,
      .HelpString = u"Text",
      .Access = WithRichText(qvAccess<qvShape>(
          [](const qvShape& shape) { return shape.text_.GetPlainText(); },
          [](qvShape& shape, AttributeValue&& value) { shape.SetPlainText(value.ToString()); }))};
  // The same text as in the Text row, but with its formats as tags. It isn't saved, since the Text
  // row already gives records the formats through WithRichText.
  static constexpr Attribute FormattedText{
      .Id = 34,
      .Category = 'E',
      .Name = u"FormattedText",
      .Type = AttributeType::TaggedFString,
      .Options = AttributeIsHidden | AttributeHasNoDefault | AttributeIsNotSaved,
      .HelpString = u"Text",
      .Access = qvAccess<qvShape>(
          [](const qvShape& shape) { return shape.GetTaggedText(); },
          [](qvShape& shape, AttributeValue&& value) { shape.SetTaggedText(value.ToString()); })};
  // Shares one qvTextStyle with the font, alignment, gap and spacing rows; each of their setters
  // changes its own member only.
  static constexpr Attribute TextColor{
      .Id = 15,
      .Category = 'E',
      .Name = u"TextColor",
      .Type = AttributeType::Color,
      .HelpString = u"Text color",
      .Access = TextStyle([](const qvTextStyle& style) { return style.color; },
                          [](qvTextStyle& style, AttributeValue&& value) {
                            style.color = static_cast<COLORREF>(value.ToInteger());
                          })};
  static constexpr Attribute TextFont{
      .Id = 16,
      .Category = 'E',
      .Name = u"TextFont",
      .Type = AttributeType::Font,
      .HelpString = u"Text font",
      .Access = TextStyle(
          [](const qvTextStyle& style) { return style.font; },
          [](qvTextStyle& style, AttributeValue&& value) { style.font = value.ToString(); })};
  // The style holds the very number listed in Values, with no mapping between them, so 2 is
  // centred here and in the constructor of qvShape.
  static constexpr Attribute HorzAlign{.Id = 18,
                                       .Category = 'E',
                                       .Name = u"HorzAlign",
                                       .Type = AttributeType::Enum,
                                       .Default = 2,
                                       .HelpString = u"Horizontal text alignment",
                                       .Values = u"/1Left/2Center/3Right/4Justify",
                                       .Access = TextNumber<&qvTextStyle::horizontal_alignment>()};
  static constexpr Attribute VertAlign{.Id = 19,
                                       .Category = 'E',
                                       .Name = u"VertAlign",
                                       .Type = AttributeType::Enum,
                                       .Default = 2,
                                       .HelpString = u"Vertical text alignment",
                                       .Values = u"/1Top/2Center/3Bottom",
                                       .Access = TextNumber<&qvTextStyle::vertical_alignment>()};
  // No Default is given, unlike for the alignments, whose numbers start at 1; here 0 is a choice
  // of its own.
  static constexpr Attribute TextGap{.Id = 21,
                                     .Category = 'E',
                                     .Name = u"TextGap",
                                     .Type = AttributeType::Enum,
                                     .HelpString = u"Gap between text and borders",
                                     .Values = u"/0None/1Thin/2Medium/3Thick",
                                     .Access = TextNumber<&qvTextStyle::gap>()};
  // The unit is a tenth of a twip, so 200 stands for 20 twips, or one point. WordSpacing counts
  // the same way, while pen widths are in whole twips.
  static constexpr Attribute CharSpacing{.Id = 23,
                                         .Category = 'E',
                                         .Name = u"CharSpacing",
                                         .HelpString = u"Character spacing in twips/10",
                                         .Access = TextNumber<&qvTextStyle::character_spacing>()};
  static constexpr Attribute WordSpacing{.Id = 24,
                                         .Category = 'E',
                                         .Name = u"WordSpacing",
                                         .HelpString = u"Word spacing in twips/10",
                                         .Access = TextNumber<&qvTextStyle::word_spacing>()};
  // A member of the shape and not of its text style, so it goes through qvShape and a call of
  // SetTextStyle leaves it alone. Any number but 0 turns it on.
  static constexpr Attribute Vertical{
      .Id = 20,
      .Category = 'E',
      .Name = u"Vertical",
      .Type = AttributeType::Boolean,
      .Options = AttributeIsHidden,
      .HelpString = u"Vertical text",
      .Access = qvAccess<qvShape>([](const qvShape& shape) { return shape.vertical_; },
                                  [](qvShape& shape, AttributeValue&& value) {
                                    shape.vertical_ = value.ToInteger() != 0;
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
                                    // Goes through the setter rather than to a member, so the
                                    // shape can respond to the change.
                                    shape.SetCanHaveText(value.ToInteger() != 0);
                                  })};
  // Kept by the base object, so the accessors need no qvShape. As with CanHaveText, hosts may pass
  // any number, and only 0 forbids it.
  static constexpr Attribute CanActivate{
      .Id = 44,
      .Category = 'A',
      .Name = u"CanActivate",
      .Type = AttributeType::Boolean,
      .Default = 1,
      .HelpString = u"Indicates if this object can be activated or not",
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.CanActivate(); },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  object.SetCanActivate(value.ToInteger() != 0);
                                })};
};
