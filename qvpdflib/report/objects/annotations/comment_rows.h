// Rows that the tables of all comments have in common, but for numbers and defaults.
#pragma once

#include <algorithm>

#include "report/objects/annotations/comment.h"
#include "report/objects/pdf_object_rows.h"

// Builds the rows with which the classes of comments make their attribute tables. Being nested in
// qvComment, its accessors reach the protected fields. Ids are parameters where they differ from
// class to class.
struct qvComment::Rows : qvPDFObjectRows {
  static constexpr std::int32_t farthest = 1 << 28;  // mark and note are moved by each other

  template <auto Rect, auto Edge>
  static constexpr Attribute EdgeOf(std::uint16_t id, std::u16string_view name,
                                    std::u16string_view help, std::int32_t value = 0) {
    // Rectangle and edge are template arguments, so the accessors need no captures and the row can
    // be a constant.
    return {.Id = id,
            .Name = name,
            .Type = AttributeType::Int32,
            .Default = value,
            .Options = AttributeIsHidden,
            .HelpString = help,
            .Access = qvAccess<qvComment>(
                [](const qvComment& comment) { return comment.*Rect.*Edge; },
                [](qvComment& comment, AttributeValue&& value) {
                  // Two edges within this range differ by 1 << 29 at most, and adding such a shift
                  // to a third edge still fits into 32 bits.
                  comment.*Rect.*Edge = std::clamp(value.ToInteger(), -farthest, farthest);
                  // A note that is given a place has a window of its own, so opening it must not
                  // replace its size by the usual one.
                  if (Rect == &qvComment::note_) comment.lacks_window_ = false;
                  // Edges arrive one at a time. As long as the rectangle has no extent, ApplyRect
                  // leaves the object's own alone.
                  comment.ApplyRect();
                })};
  }
  // Left, top, right and bottom, with ids that follow each other.
  template <auto Rect>
  static constexpr std::array<Attribute, 4> EdgesOf(std::uint16_t id,
                                                    const std::array<std::u16string_view, 4>& names,
                                                    qvPoint size) {
    // Left and top default to 0, so the size doubles as the defaults of right and bottom: a size
    // of 3000 by 2000 from id 100 gives 3000 to id 102 and 2000 to id 103.
    return {EdgeOf<Rect, &qvRect::left>(id, names[0], Left.HelpString),
            EdgeOf<Rect, &qvRect::top>(id + 1, names[1], Top.HelpString),
            EdgeOf<Rect, &qvRect::right>(id + 2, names[2], Right.HelpString, size.x),
            EdgeOf<Rect, &qvRect::bottom>(id + 3, names[3], Bottom.HelpString, size.y)};
  }
  static constexpr auto NoteEdges(qvPoint size) {
    return EdgesOf<&qvComment::note_>(
        100, {u"Note Left", u"Note Top", u"Note Right", u"Note Bottom"}, size);
  }
  static constexpr auto MarkEdges(const std::array<std::u16string_view, 4>& names, qvPoint size) {
    // The ids 104 to 107 come right after the four of the note; other rows of the same table have
    // to stay clear of 100 to 107.
    return EdgesOf<&qvComment::mark_>(104, names, size);
  }

  static constexpr Attribute Author(std::uint16_t id) {
    return {.Id = id,
            .Category = '*',
            .Name = u"Author",
            .Type = AttributeType::QVString,
            .HelpString = u"Author",
            .Access = qvAccessMember<&qvComment::author_>()};
  }
  static constexpr Attribute Open(std::uint16_t id, bool value) {
    return {.Id = id,
            .Category = '*',
            .Name = u"Open",
            .Type = AttributeType::Boolean,
            .Default = value,
            .HelpString = u"Opened",
            .Access = qvAccess<qvComment>([](const qvComment& comment) { return comment.IsOpen(); },
                                          [](qvComment& comment, AttributeValue&& value) {
                                            // Goes through SetOpen rather than to the field,
                                            // because the object's rectangle has to change over to
                                            // the other part.
                                            comment.SetOpen(value.ToInteger() != 0);
                                          })};
  }
  static constexpr Attribute Color(std::uint16_t id, std::u16string_view name, COLORREF value,
                                   AttributeAccess access) {
    // The accessor is passed in, so that the row can serve whichever colour a class wants to show
    // under that name.
    return {.Id = id,
            .Category = '*',
            .Name = name,
            .Type = AttributeType::Color,
            .Default = static_cast<std::int32_t>(value),
            .HelpString = u"Fill (background) color",
            .Access = access};
  }
  static constexpr Attribute BackColor(COLORREF value) {
    return Color(
        6, u"BackColor", value,
        qvAccess<qvComment>(
            [](const qvComment& comment) { return static_cast<std::int32_t>(comment.back_color_); },
            [](qvComment& comment, AttributeValue&& value) {
              const auto color = static_cast<COLORREF>(value.ToInteger());
              // A colour that carries an opacity is split: the opacity goes to the object as a
              // whole and 24 bits of colour remain. Another value is stored as it comes, so
              // whoever draws with it masks the upper byte.
              if (HasOpacity(color)) comment.SetAlpha(AlphaOf(color));
              comment.back_color_ = HasOpacity(color) ? color & 0xFFFFFF : color;
            }));
  }
  static constexpr Attribute TitleFont(std::uint16_t id) {
    return {.Id = id,
            .Category = 'E',
            .Name = u"TitleFont",
            .Type = AttributeType::Font,
            .HelpString = u"Text font",
            .Access = qvAccessMember<&qvComment::title_font_>()};
  }
  static constexpr Attribute TitleHeight(std::uint16_t id, std::uint32_t options) {
    return {.Id = id,
            .Category = '*',
            .Name = u"TitleHeight",
            .Type = AttributeType::Int32,
            .Default = 300,
            .Options = options,
            .HelpString = u"Title height",
            .Access = qvAccessMember<&qvComment::title_height_>()};
  }
  static constexpr Attribute Text{.Id = 14,
                                  .Category = 'E',
                                  .Name = u"Text",
                                  .Type = AttributeType::QVString,
                                  .HelpString = u"Text",
                                  .Access = qvAccessMember<&qvComment::text_>()};
  static constexpr Attribute Editable =
      qvPDFObjectRows::Editable(true, qvAccessMember<&qvComment::editable_>());
  // Kept together because the colour and font of these rows are those in which the note shows its
  // text.
  static constexpr Attribute TextAndItsLook[] = {Text, TextFont, TextColor};
};
