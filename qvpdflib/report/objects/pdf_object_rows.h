// Rows that the tables of several drawable classes have in common.
#pragma once

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/units.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/model/object_rows.h"
#include "report/objects/clip_codes.h"
#include "report/objects/pdf_object.h"

// Functions that make rows, or parts of them.
struct qvPDFObjectRowMakers {
  // Makes a row for one edge in whole twips. The edge is a template argument, so the functions
  // inside capture nothing and the row can be made at compile time. Both this row and that of
  // FloatEdge work on the same rectangle: a change through one is seen through the other.
  template <auto Edge>
  static constexpr Attribute IntegerEdge(std::uint16_t id, std::u16string_view name,
                                         std::u16string_view help) {
    return {.Id = id,
            .Name = name,
            .Type = AttributeType::Int32,
            .Options = AttributeIsHidden | AttributeIsNotSaved,
            .HelpString = help,
            .Access = qvAccess<qvPDFObject>(
                [](const qvPDFObject& object) {
                  // Halves go away from zero: 10.5 answers 11 and -10.5 answers -11. Only the
                  // answer is rounded, the object keeps its fraction. Whoever reads 100.4 as 100
                  // and writes that back does lose it.
                  return static_cast<std::int32_t>(std::lround(object.GetBoundRect().*Edge));
                },
                [](qvPDFObject& object, AttributeValue&& value) {
                  // A float holds whole numbers exactly up to 16,777,216 only; larger ones may be
                  // rounded here.
                  SetEdge<Edge>(object, static_cast<float>(value.ToInteger()));
                })};
  }
  // The exact counterpart of IntegerEdge: nothing is rounded on the way in or out, and the row
  // lacks AttributeIsNotSaved, so the fractions of a twip aren't lost with the rounded rows.
  template <auto Edge>
  static constexpr Attribute FloatEdge(std::uint16_t id, std::u16string_view name,
                                       std::u16string_view help) {
    return {.Id = id,
            .Name = name,
            .Type = AttributeType::Single,
            .Options = AttributeIsHidden,
            .HelpString = help,
            .Access = qvAccess<qvPDFObject>(
                [](const qvPDFObject& object) { return object.GetBoundRect().*Edge; },
                [](qvPDFObject& object, AttributeValue&& value) {
                  SetEdge<Edge>(object, value.ToFloat());
                })};
  }
  // Moves one edge and leaves the other three, so the size changes and not just the place: with
  // edges at 100 and 300, a left of 150 makes the width 150 instead of 200. Nothing is put in
  // order here; a left of 400 lies beyond the right edge until the rectangle is normalized or its
  // right edge follows.
  template <auto Edge>
  static void SetEdge(qvPDFObject& object, float value) {
    qvRectF rect = object.GetBoundRect();
    rect.*Edge = value;
    // SetEdges and not SetBoundRect, which would change the rectangle alone: clip, brush and mask
    // have to follow when the top left corner moves. A new right or bottom edge leaves that corner
    // where it was.
    object.SetEdges(rect);
  }

  // Reads and changes the object's pen.
  template <class Get, class Set>
  static constexpr AttributeAccess Pen(Get, Set) {
    // The two functions come in as types only and are made again by Get{} and Set{} at each call.
    // That works for lambdas without captures; one that captures something doesn't compile here.
    return qvAccess<qvPDFObject>(
        [](const qvPDFObject& object) { return AttributeValue(Get{}(object.GetPen())); },
        [](qvPDFObject& object, AttributeValue&& value) {
          // The pen is copied, changed and put back whole, so a Set that touches one property
          // keeps all others, and the object gets the result through its own setter.
          qvPen pen = object.GetPen();
          Set{}(pen, std::move(value));
          object.SetPen(pen);
        });
  }

  // A colour can say how opaque it is, by its highest byte. That holds until the opacity is set.
  static bool HasOpacity(COLORREF color) { return color >> 24 != 0 && color >> 24 != 255; }
  // Means something only where HasOpacity is true. A highest byte of 0 would give 0 here, though
  // such a colour says nothing about opacity and isn't transparent by it.
  static float AlphaOf(COLORREF color) { return static_cast<float>(color >> 24) / 255; }
  // The fill's colour goes before the object's own opacity. A highest byte of 0x80 is 128 / 255 =
  // 0.502 and answers 50; with 0 or 255 there the answer is GetOpacity(). The pen's colour isn't
  // asked.
  static int OpacityOf(const qvPDFObject& object) {
    const COLORREF color = object.GetFill().color;
    return HasOpacity(color) ? static_cast<int>(std::lround(AlphaOf(color) * 100))
                             : object.GetOpacity();
  }
  // The counterpart of OpacityOf, which looks at the fill first: if the byte stayed in the colour,
  // it would go on hiding the opacity that is set here. A fill at 0x80 that is set to 30 percent
  // loses its byte, and from then on the object's own 30 is read.
  static void SetOpacityOf(qvPDFObject& object, int percent) {
    if (qvFill fill = object.GetFill(); HasOpacity(fill.color)) {
      // Keeps the three colour bytes and sets the highest to 0, which HasOpacity takes for no
      // statement.
      fill.color &= 0xFFFFFF;
      object.SetFill(fill);
    }
    // Values beyond the range are drawn to its ends and not refused: 150 becomes 100, and -5
    // becomes 0.
    object.SetOpacity(std::clamp(percent, 0, 100));
  }

  // An object without a document colour answers an empty list, not an error.
  static AttributeValue::Floats Components(const qvDocumentColorRef& color) {
    return color ? color->components : AttributeValue::Floats();
  }
  // Components without a space mean nothing.
  static qvDocumentColorRef WithComponents(const qvDocumentColorRef& color,
                                           AttributeValue&& value) {
    // Without an old colour there is no space to take over, so the given numbers are dropped and
    // the answer stays null.
    if (!color) return nullptr;
    // Makes a new colour and leaves the old one alone, since other objects may share it. Only the
    // space is taken over from it.
    return std::make_shared<const qvDocumentColor>(
        qvDocumentColor{color->space, value.Take<AttributeValue::Floats>()});
  }

  // What a document colour looks like on the screen. The second argument is the answer when there
  // is no colour, when it has no space, or when the space answers qvNoColor, so callers pass the
  // colour that is there now and keep it in these cases.
  static COLORREF LookOf(const qvDocumentColorRef& color, COLORREF otherwise) {
    const COLORREF look =
        color && color->space ? color->space->ToColorRef(color->components) : qvNoColor;
    return look == qvNoColor ? otherwise : look;
  }

  // Makes a row for one of the three lists that together describe a clip. Value has to be the type
  // of the list that the member pointer names, because the setter moves the host's value straight
  // into it.
  template <auto List, class Value>
  static constexpr Attribute ClipList(std::uint16_t id, std::u16string_view name,
                                      AttributeType type) {
    return {.Id = id,
            .Name = name,
            .Type = type,
            .Options = AttributeIsHidden,
            .HelpString = name,
            .Access = qvAccess<qvPDFObject>(
                [](const qvPDFObject& object) { return object.GetClipCodes().*List; },
                [](qvPDFObject& object, AttributeValue&& value) {
                  // All three lists are fetched and set again with one of them replaced. A host
                  // that gives points, counts and operations one after the other therefore passes
                  // through states in which the lists don't fit each other yet; SetClipCodes is
                  // called in each of them.
                  qvClipCodes codes = object.GetClipCodes();
                  codes.*List = value.Take<Value>();
                  object.SetClipCodes(std::move(codes));
                })};
  }
};

// Refuses the id of a layer that the document doesn't have.
HRESULT qvCheckLayer(qvObject& object, AttributeValue& id);

// The rows themselves, for the tables of the classes to pick from. Their makers stand in a base of
// their own for a reason of the language: constexpr functions of a class can't be used to
// initialize its static members before that class is complete. A new maker that rows here call
// belongs in the base too. Rows keep no state; they read and change the object by its public
// methods.
struct qvPDFObjectRows : qvObjectRows, qvPDFObjectRowMakers {
  // ---- Place: records hold the exact edges ----
  static constexpr Attribute Left =
      IntegerEdge<&qvRectF::left>(AttributeId::Left, u"Left", u"Left position in twips");
  static constexpr Attribute Top =
      IntegerEdge<&qvRectF::top>(AttributeId::Top, u"Top", u"Top position in twips");
  static constexpr Attribute Right =
      IntegerEdge<&qvRectF::right>(AttributeId::Right, u"Right", u"Right position in twips");
  static constexpr Attribute Bottom =
      IntegerEdge<&qvRectF::bottom>(AttributeId::Bottom, u"Bottom", u"Bottom position in twips");
  static constexpr Attribute LeftF =
      FloatEdge<&qvRectF::left>(AttributeId::LeftF, u"LeftF", u"Left position in twips");
  static constexpr Attribute TopF =
      FloatEdge<&qvRectF::top>(AttributeId::TopF, u"TopF", u"Top position in twips");
  static constexpr Attribute RightF =
      FloatEdge<&qvRectF::right>(AttributeId::RightF, u"RightF", u"Right position in twips");
  static constexpr Attribute BottomF =
      FloatEdge<&qvRectF::bottom>(AttributeId::BottomF, u"BottomF", u"Bottom position in twips");

  // The setter goes through SetPage, which does more than store a number: a step from -1 to a page
  // or back also switches the recording of undo, while one from page 2 to page 3 doesn't. The
  // default of -1 stands for an object on no page.
  static constexpr Attribute Page{
      .Id = AttributeId::Page,
      .Name = u"Page",
      .Type = AttributeType::Int32,
      .Default = qvPDFObject::no_page,
      .Options = AttributeIsHidden | AttributeIsReadOnly,
      .HelpString = u"Page number",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetPage(); },
          [](qvPDFObject& object, AttributeValue&& value) { object.SetPage(value.ToInteger()); })};

  // ---- State ----
  static constexpr Attribute Locked{
      .Id = AttributeId::Locked,
      .Category = 'A',
      .Name = u"Locked",
      .Type = AttributeType::Boolean,
      .HelpString = u"Object is locked",
      .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.IsLocked(); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        object.SetLocked(value.ToInteger() != 0);
                                      })};
  static constexpr Attribute Hidden{
      .Id = AttributeId::Hidden,
      .Name = u"Hidden",
      .Type = AttributeType::Int16,
      .Options = AttributeIsHidden,
      .HelpString = u"Hidden in some report states",
      .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetHidden(); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        // The object keeps the states in a signed byte, so what
                                        // comes back unchanged is -128 to 127. In -1 all bits are
                                        // set, which hides the object in every state.
                                        object.SetHidden(value.ToInteger());
                                      })};
  // Independent of Hidden: each has its own flag, and setting one leaves the other as it was.
  static constexpr Attribute Visible{
      .Id = 122,
      .Category = 'A',
      .Name = u"Visible",
      .Type = AttributeType::Boolean,
      .Default = 1,
      .HelpString = u"Visible when printing",
      .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.IsVisible(); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        object.SetVisible(value.ToInteger() != 0);
                                      })};
  // The getter is virtual and the setter isn't, so a class may answer something else than the flag
  // that was set here.
  static constexpr Attribute CanActivate{
      .Id = 108,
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
  // The value is each class's own.
  static constexpr Attribute Editable(bool usual, AttributeAccess access) {
    return {.Id = 23,
            .Category = 'A',
            .Name = u"Editable",
            .Type = AttributeType::Boolean,
            .Default = usual,
            .HelpString = u"Editable in Run mode",
            .Access = access};
  }
  static constexpr Attribute Annotation{
      .Id = AttributeId::Annotation,
      .Category = 'A',
      .Name = u"Annotation",
      .Type = AttributeType::Boolean,
      .Options = AttributeIsSharedByName,
      .HelpString = u"When possible, object is to be saved as an annotation",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.IsAnnotation(); },
          [](qvPDFObject& object, AttributeValue&& value) {
            // A class that can't be an annotation keeps false whatever is asked of it. Its flags
            // are 0 unless it overrides GetAnnotationFlags, so writing 1 there succeeds and reads
            // back as 0.
            object.SetAnnotation(value.ToInteger() != 0 && object.GetAnnotationFlags() != 0);
          })};
  // Reading and writing aren't mirror images. The value comes from qvFindHyperLink, but a new one
  // goes into the object's own link, which GetHyperLink answers.
  static constexpr Attribute HyperLink{
      .Id = AttributeId::HyperLink,
      .Category = 'A',
      .Name = u"HyperLink",
      .Type = AttributeType::QVString,
      .HelpString = u"An address, the title of a bookmark, or a page as in Pages[2]",
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return qvFindHyperLink(object); },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  object.SetHyperLink(value.ToString());
                                })};
  // SetLayer stores any string it gets. That an unknown id is refused rests on the Check of this
  // row alone, so code that calls the setter directly has to know that the layer exists.
  static constexpr Attribute LayerID{
      .Id = 113,
      .Name = u"LayerID",
      .Type = AttributeType::QVString,
      .HelpString = u"The layer this object is bind to",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetLayer(); },
          [](qvPDFObject& object, AttributeValue&& value) { object.SetLayer(value.ToString()); }),
      .Check = qvCheckLayer};
  // Of values that are worked out: a host would take them for set.
  static HRESULT CannotBeSet(qvObject&, AttributeValue&) { return E_ACCESSDENIED; }
  // Markup is an exporter's work: see qvPDFObject::OnGetAttribute.
  static constexpr Attribute XAML{.Id = AttributeId::XAML,
                                  .Category = 'A',
                                  .Name = u"XAML",
                                  .Type = AttributeType::QVString,
                                  .Options = AttributeIsHidden | AttributeIsNotSaved,
                                  .HelpString = u"XAML Representation",
                                  .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) {
                                    // Makes no markup, but answers what was kept from the last
                                    // time. There is no setter beside it, and the Check refuses
                                    // each value with E_ACCESSDENIED.
                                    return object.GetLastMarkup();
                                  }),
                                  .Check = CannotBeSet};
  static constexpr Attribute StartOffset{
      .Id = AttributeId::StartOffset,
      .Name = u"StartOffset",
      .Type = AttributeType::Int32,
      .Options = AttributeIsNotSaved,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetSourceRange().start; },
          [](qvPDFObject& object, AttributeValue&& value) {
            // Start and end are kept as one range, so the other half is read and put back. Between
            // the two calls the range may be odd: 120 to 180 with a new start of 500 is 500 to 180
            // until the end follows.
            object.SetSourceRange(
                {static_cast<std::uint32_t>(value.ToInteger()), object.GetSourceRange().end});
          })};
  static constexpr Attribute EndOffset{
      .Id = AttributeId::EndOffset,
      .Name = u"EndOffset",
      .Type = AttributeType::Int32,
      .Options = AttributeIsNotSaved,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetSourceRange().end; },
          [](qvPDFObject& object, AttributeValue&& value) {
            object.SetSourceRange(
                {object.GetSourceRange().start, static_cast<std::uint32_t>(value.ToInteger())});
          })};

  // ---- Pen: hosts give its width in points. The ids differ from class to class ----
  static constexpr Attribute StrokeColor{
      .Id = 2,
      .Category = '*',
      .Name = u"StrokeColor",
      .Type = AttributeType::Color,
      .HelpString = u"Stroke color",
      .Access = Pen([](const qvPen& pen) { return pen.GetColor(); },
                    [](qvPen& pen, AttributeValue&& value) {
                      pen.SetColor(static_cast<COLORREF>(value.ToInteger()));
                    })};
  // Hosts see points while the pen has twips, 20 to the point: a width of 1.5 is 30 twips in the
  // pen. The value is read as a float, so widths between the named ones are kept as well.
  static constexpr Attribute StrokeWidth{
      .Id = 3,
      .Category = '*',
      .Name = u"StrokeWidth",
      .Type = AttributeType::EnumSingle,
      .Default = 1,
      .Options = AttributeWasInteger,
      .HelpString = u"Stroke width in points",
      .Values = u"/0None/1Simple/2Double/3Triple/4Quadruple",
      .Access = Pen([](const qvPen& pen) { return qvTwipsToPoints(pen.GetWidth()); },
                    [](qvPen& pen, AttributeValue&& value) {
                      pen.SetWidth(qvPointsToTwips(value.ToFloat()));
                    })};
  static constexpr Attribute StrokeStyle{
      .Id = 4,
      .Category = '*',
      .Name = u"StrokeStyle",
      .Type = AttributeType::Enum,
      .HelpString = u"Stroke style",
      .Values = u"/0Continuous/1Dashed/2Dotted",
      .Access = Pen([](const qvPen& pen) { return pen.GetStyle(); },
                    [](qvPen& pen, AttributeValue&& value) { pen.SetStyle(value.ToInteger()); })};
  static constexpr Attribute Styles{
      .Id = 6,
      .Name = u"Styles",
      .Type = AttributeType::Array,
      .Options = AttributeIsHidden,
      .HelpString = u"Lengths of dashes and gaps in points",
      .Access = Pen(
          [](const qvPen& pen) {
            const auto dashes = pen.GetDashArray();
            // The fractions are cut off, not rounded: a dash of 2.7 points is read as 2. Writing
            // the list back through this row makes the loss lasting; StylesF gives the same dashes
            // with their fractions.
            return AttributeValue::Integers(dashes.begin(), dashes.end());
          },
          [](qvPen& pen, AttributeValue&& value) {
            const auto dashes = value.Take<AttributeValue::Integers>();
            pen.SetDashArray(AttributeValue::Floats(dashes.begin(), dashes.end()));
          })};
  static constexpr Attribute StylesF{.Id = 7,
                                     .Name = u"StylesF",
                                     .Type = AttributeType::FloatArray,
                                     .Options = AttributeIsHidden,
                                     .HelpString = u"Lengths of dashes and gaps in points",
                                     .Access = Pen(
                                         [](const qvPen& pen) {
                                           const auto dashes = pen.GetDashArray();
                                           return AttributeValue::Floats(dashes.begin(),
                                                                         dashes.end());
                                         },
                                         [](qvPen& pen, AttributeValue&& value) {
                                           pen.SetDashArray(value.Take<AttributeValue::Floats>());
                                         })};
  static constexpr Attribute LineCap{
      .Id = 40,
      .Name = u"LineCap",
      .Type = AttributeType::Int32,
      .Options = AttributeIsHidden,
      .Access = Pen([](const qvPen& pen) { return pen.GetLineCap(); },
                    [](qvPen& pen, AttributeValue&& value) {
                      // The colons are needed, as LineCap alone would name this row and not the
                      // enum. The clamp keeps the cast within 0 to 2 even for a value that came
                      // past the Check: 7 becomes 2.
                      pen.SetLineCap(::LineCap(std::clamp(value.ToInteger(), 0, 2)));
                    }),
      .Check = qvIsWithin<0, 2>};
  static constexpr Attribute LineJoin{
      .Id = 41,
      .Name = u"LineJoin",
      .Type = AttributeType::Int32,
      .Options = AttributeIsHidden,
      .Access = Pen([](const qvPen& pen) { return pen.GetLineJoin(); },
                    [](qvPen& pen, AttributeValue&& value) {
                      // As with the caps, the global name is meant, and the clamp holds the number
                      // within the range of the Check.
                      pen.SetLineJoin(::LineJoin(std::clamp(value.ToInteger(), 0, 2)));
                    }),
      .Check = qvIsWithin<0, 2>};
  static constexpr Attribute MiterLimit{
      .Id = 42,
      .Name = u"MiterLimit",
      .Type = AttributeType::Single,
      .Options = AttributeIsHidden,
      .Access =
          Pen([](const qvPen& pen) { return pen.GetMiterLimit(); },
              [](qvPen& pen, AttributeValue&& value) { pen.SetMiterLimit(value.ToFloat()); })};

  // ---- Border and text: the ids differ here as well ----
  static constexpr Attribute BorderColor{
      .Id = 1,
      .Category = 'B',
      .Name = u"BorderColor",
      .Type = AttributeType::Color,
      .HelpString = u"Border color",
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetBorder().color; },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  // A copy is changed and set as a whole, since GetBorder gives a
                                  // const reference. Width and style go back as they were.
                                  qvObjectBorder border = object.GetBorder();
                                  border.color = static_cast<COLORREF>(value.ToInteger());
                                  object.SetBorder(border);
                                })};
  static constexpr Attribute BorderWidth{
      .Id = 2,
      .Category = 'B',
      .Name = u"BorderWidth",
      .Type = AttributeType::Enum,
      .HelpString = u"Border width",
      .Values = u"/0None/1Simple/2Double/3Triple/4Quadruple",
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetBorder().width; },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  qvObjectBorder border = object.GetBorder();
                                  // Unlike the width of a pen, this one is stored in whole points,
                                  // so nothing is converted.
                                  border.width = value.ToInteger();
                                  object.SetBorder(border);
                                })};
  static constexpr Attribute TextFont{
      .Id = 16,
      .Category = 'E',
      .Name = u"TextFont",
      .Type = AttributeType::Font,
      .HelpString = u"Text font: its name, points, weight, italic, underline, as in Arial,12,700,1",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetTextStyle().font; },
          [](qvPDFObject& object, AttributeValue&& value) {
            // The whole style is copied, and GetTextStyle is virtual: where a class answers with a
            // style of its own, setting the font stores all the other values of that answer along
            // with it.
            qvTextStyle style = object.GetTextStyle();
            style.font = value.ToString();
            object.SetTextStyle(style);
          })};
  static constexpr Attribute TextColor{
      .Id = 15,
      .Category = 'E',
      .Name = u"TextColor",
      .Type = AttributeType::Color,
      .HelpString = u"Text color",
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return object.GetTextStyle().color; },
          [](qvPDFObject& object, AttributeValue&& value) {
            qvTextStyle style = object.GetTextStyle();
            style.color = static_cast<COLORREF>(value.ToInteger());
            object.SetTextStyle(style);
          })};

  // ---- Colours as the document gives them: components of a space that stays ----
  static constexpr Attribute StrokeColorArray{
      .Id = AttributeId::StrokeColorArray,
      .Name = u"StrokeColorArray",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return Components(object.GetStrokeColor()); },
          [](qvPDFObject& object, AttributeValue&& value) {
            // The new colour takes its space from the old one, so this has to come before
            // SetColors replaces that.
            const auto color = WithComponents(object.GetStrokeColor(), std::move(value));
            // SetColors takes both colours at once; the fill's is passed on unchanged.
            object.SetColors(object.GetFillColor(), color);
            qvPen pen = object.GetPen();
            // The pen has to follow, or the object would have new components and the old look.
            // Where the space yields no colour the pen keeps the one it has.
            pen.SetColor(LookOf(color, pen.GetColor()));
            object.SetPen(pen);
          })};
  static constexpr Attribute FillColorArray{
      .Id = AttributeId::FillColorArray,
      .Name = u"FillColorArray",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvPDFObject>(
          [](const qvPDFObject& object) { return Components(object.GetFillColor()); },
          [](qvPDFObject& object, AttributeValue&& value) {
            const auto color = WithComponents(object.GetFillColor(), std::move(value));
            object.SetColors(color, object.GetStrokeColor());
            qvFill fill = object.GetFill();
            // Replaces the colour with its highest byte, so an opacity that stood there goes too,
            // except when LookOf falls back to the old colour.
            fill.color = LookOf(color, fill.color);
            object.SetFill(fill);
          })};

  // Goes through OpacityOf and SetOpacityOf and not straight to the object, because the fill's
  // colour may hold an opacity that counts first.
  static constexpr Attribute Opacity{
      .Id = AttributeId::Opacity,
      .Category = 'A',
      .Name = u"Opacity",
      .Type = AttributeType::Int32,
      .Default = 100,
      .Options = AttributeIsHidden,
      .HelpString = u"Opacity in percent",
      .Access = qvAccess<qvPDFObject>([](const qvPDFObject& object) { return OpacityOf(object); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        SetOpacityOf(object, value.ToInteger());
                                      })};
  static constexpr Attribute QuadPoints{
      .Id = 206,
      .Name = u"QuadPoints",
      .Type = AttributeType::Points,
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetQuadPoints(); },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  // Takes the list out of the value instead of copying it. The
                                  // points are expected in fours, one group for each piece of the
                                  // area.
                                  object.SetQuadPoints(value.Take<AttributeValue::Points>());
                                })};

  // ---- Clip ----
  static constexpr Attribute ClipPoints = ClipList<&qvClipCodes::points, AttributeValue::Points>(
      100, u"ClipPoints", AttributeType::Points);
  static constexpr Attribute ClipVertices =
      ClipList<&qvClipCodes::counts, AttributeValue::Integers>(101, u"ClipVertices",
                                                               AttributeType::Array);
  static constexpr Attribute ClipOps = ClipList<&qvClipCodes::operations, AttributeValue::Integers>(
      102, u"ClipOps", AttributeType::Array);

  // ---- Runs of rows ----
  static constexpr Attribute Edges[] = {Left, Top, Right, Bottom, LeftF, TopF, RightF, BottomF};
  // Within Edges the whole numbers stand before the exact ones. When rows are applied in this
  // order the exact edge wins: Left 100 and then LeftF 100.4 leaves 100.4, while the other way
  // round the fraction would be gone.
  static constexpr auto NameAndPlace = qvJoinRows(Name, Edges, Page);
  // The numbers here are 1 and 2, and StrokeColor has 2 as well. A class with both a border and a
  // pen has to give one of them other ids in its table.
  static constexpr Attribute Border[] = {BorderColor, BorderWidth};
  static constexpr Attribute CapsAndJoins[] = {LineCap, LineJoin, MiterLimit};
  // The three lists of one clip; a table that has only some of them can't carry the whole clip.
  static constexpr Attribute Clip[] = {ClipPoints, ClipVertices, ClipOps};
  static constexpr Attribute Offsets[] = {StartOffset, EndOffset};
  static constexpr Attribute ColorArrays[] = {StrokeColorArray, FillColorArray};
};
