// Rows of the classes that bear text. Their ids are those of the frame; the texts are what
// GetFormattedText gives, and the class calls OnTextAttributeChanged after a change.
#pragma once

#include "report/objects/pdf_object_rows.h"

// Builds the access functions that the rows below share. Nothing is captured at run time: the
// member is a template argument, so each row can be a compile-time constant.
struct qvTextRowMakers {
  // For the row by which records hold the text with its formats.
  static constexpr AttributeAccess WithRichText(AttributeAccess access) {
    // Replaces just the function for formatted text; reading and setting stay as the given access
    // has them. The cast isn't checked, so such a row belongs to classes derived from qvPDFObject.
    access.text = [](qvObject& object) {
      return static_cast<qvPDFObject&>(object).GetFormattedText();
    };
    return access;
  }
  template <auto Member>
  static constexpr AttributeAccess TextStyle() {
    // Ties a row to one member of the text style. Reading wraps that member as a value; setting
    // goes through SetTextStyle, so the object hears of the change.
    return qvAccess<qvPDFObject>(
        [](const qvPDFObject& object) { return AttributeValue(object.GetTextStyle().*Member); },
        [](qvPDFObject& object, AttributeValue&& value) {
          // The whole style is copied and handed back with one member changed, which leaves the
          // others as they were.
          qvTextStyle style = object.GetTextStyle();
          using Value = std::remove_reference_t<decltype(style.*Member)>;
          // Decided when compiled: a string member takes the value as text, any other as an
          // integer cast to its own type, which serves enumerations as well as numbers. Gap 2 thus
          // arrives as the enumerator with the value 2.
          if constexpr (std::is_same_v<Value, qvString>) {
            style.*Member = value.ToString();
          } else {
            style.*Member = static_cast<Value>(value.ToInteger());
          }
          object.SetTextStyle(style);
        });
  }
};

// TextFont, TextColor and HyperLink stand in qvPDFObjectRows.
struct qvTextRows : qvTextRowMakers {
  // Reading gives the plain characters, while records get the formatted text through WithRichText.
  // Setting hands a plain string to the object, which makes rich text of it.
  static constexpr Attribute Text{.Id = 14,
                                  .Category = 'E',
                                  .Name = u"Text",
                                  .Type = AttributeType::FString,
                                  .HelpString = u"Text",
                                  .Access = WithRichText(qvAccess<qvPDFObject>(
                                      [](const qvPDFObject& object) { return *object.GetText(); },
                                      [](qvPDFObject& object, AttributeValue&& value) {
                                        object.SetRichTextFromText(value.ToString());
                                      }))};
  // Another view of the text that Text holds, with its formats written as tags. It isn't saved, as
  // Text already carries the formats into records. Sizes count 10000 to the point, so 120000 is 12
  // points; colours have blue first and red last, so 0000ff is red.
  static constexpr Attribute FormattedText{
      .Id = 34,
      .Category = 'E',
      .Name = u"FormattedText",
      .Type = AttributeType::TaggedFString,
      .Options = AttributeIsHidden | AttributeHasNoDefault | AttributeIsNotSaved,
      .HelpString =
          u"Text with tags: <b>, <i>, <u>, <s>, <fs:120000> for 12 points, <fc:0000ff> for "
          u"red; \\< stands for <",
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.GetTaggedText(); },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  object.SetTaggedText(value.ToString());
                                })};
  // The one row here whose style member is a string, so it takes that branch of TextStyle. It is
  // hidden, but has no option that keeps it from being saved.
  static constexpr Attribute TextFontId{.Id = 65520,
                                        .Name = u"TextFontId",
                                        .Type = AttributeType::String,
                                        .Options = AttributeIsHidden,
                                        .Access = TextStyle<&qvTextStyle::font_name>()};
  // The digit before each name in Values is the number that the style holds, so the default of 2
  // means Center.
  static constexpr Attribute HorzAlign{.Id = 18,
                                       .Category = 'E',
                                       .Name = u"HorzAlign",
                                       .Type = AttributeType::Enum,
                                       .Default = 2,
                                       .HelpString = u"Horizontal text alignment",
                                       .Values = u"/1Left/2Center/3Right/4Justify",
                                       .Access = TextStyle<&qvTextStyle::horizontal_alignment>()};
  // Counted from 1 like the horizontal one, but with three choices: 3 is Bottom here and Right
  // there.
  static constexpr Attribute VertAlign{.Id = 19,
                                       .Category = 'E',
                                       .Name = u"VertAlign",
                                       .Type = AttributeType::Enum,
                                       .Default = 2,
                                       .HelpString = u"Vertical text alignment",
                                       .Values = u"/1Top/2Center/3Bottom",
                                       .Access = TextStyle<&qvTextStyle::vertical_alignment>()};
  // Counted from 0, unlike the alignments, so 0 is a choice of its own: no gap.
  static constexpr Attribute TextGap{.Id = 21,
                                     .Category = 'E',
                                     .Name = u"TextGap",
                                     .Type = AttributeType::Enum,
                                     .HelpString = u"Gap between text and borders",
                                     .Values = u"/0None/1Thin/2Medium/3Thick",
                                     .Access = TextStyle<&qvTextStyle::gap>()};
  // Tenths of a twip: 20 stands for 2 twips, a tenth of a point. A line set by
  // qvText::SetStyledLine has 0 here, as its places hold the spacing.
  static constexpr Attribute CharSpacing{.Id = 23,
                                         .Category = 'E',
                                         .Name = u"CharSpacing",
                                         .HelpString = u"Character spacing in twips/10",
                                         .Access = TextStyle<&qvTextStyle::character_spacing>()};
  // In the same unit as CharSpacing, but a member of its own, so setting one leaves the other
  // alone.
  static constexpr Attribute WordSpacing{.Id = 24,
                                         .Category = 'E',
                                         .Name = u"WordSpacing",
                                         .HelpString = u"Word spacing in twips/10",
                                         .Access = TextStyle<&qvTextStyle::word_spacing>()};
  // A quarter turn is 900. The number goes into the style as given, without being brought into the
  // range of one full turn here.
  static constexpr Attribute TextAngle{
      .Id = 27,
      .Category = 'E',
      .Name = u"TextAngle",
      .HelpString = u"Text angle in tenths of a degree, about the start of the text",
      .Access = TextStyle<&qvTextStyle::angle>()};
};
