// The attributes of qvText, what follows from their changes, and its records.
#include <algorithm>
#include <cmath>

#include "core/text/text_scan.h"
#include "fonts/appearance_fonts.h"
#include "report/document/editing/room_below.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/outline_change.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/text_parts.h"
#include "report/text/layout/text_reach.h"
#include "report/text/object/kept_formats.h"
#include "report/text/object/kept_lines.h"
#include "report/text/object/kept_places.h"
#include "report/text/object/text_glyphs.h"
#include "report/text/object/text_rows.h"
#include "report/text/object/text_settings.h"

// Each attribute is a constant row with an id, a type and a getter and setter, and
// GetAttributeTable joins these rows with those of the base classes. The setters here store a
// value and leave its consequences to qvText: OnBeforeSetAttribute notes what the change would
// destroy, and OnAttributeChanged uses these notes to stretch the glyphs or lay the text out
// again. The predicates at the end sort rows by id for these two and for Load, so a new row must
// be checked against them.
struct qvText::Rows : qvPDFObjectRows, qvTextRows {
  // The member is a template argument, so the two lambdas capture nothing and the row can be a
  // compile-time constant.
  template <auto Member>
  static constexpr Attribute Setting(std::uint16_t id, std::u16string_view name, AttributeType type,
                                     std::int32_t usual, std::u16string_view help) {
    return {
        .Id = id,
        .Category = 'E',
        .Name = name,
        .Type = type,
        .Default = usual,
        .HelpString = help,
        .Access = qvAccess<qvText>([](const qvText& text) { return text.NeedSettings().*Member; },
                                   [](qvText& text, AttributeValue&& value) {
                                     auto& member = text.NeedSettings().*Member;
                                     using Value = std::remove_reference_t<decltype(member)>;
                                     // The type of the member, not that of the row, picks the
                                     // conversion. For a bool, any number but 0 becomes true.
                                     if constexpr (std::is_floating_point_v<Value>) {
                                       member = value.ToFloat();
                                     } else {
                                       member = static_cast<Value>(value.ToInteger());
                                     }
                                   })};
  }
  template <auto Member>
  static constexpr Attribute Switch(std::uint16_t id, std::u16string_view name,
                                    std::u16string_view help) {
    return Setting<Member>(id, name, AttributeType::Boolean, 0, help);
  }

  // The mode lives in the object itself and not in Settings, so CopyFrom has to copy it
  // separately.
  static constexpr Attribute TextRenderingMode{
      .Id = 36,
      .Category = 'E',
      .Name = u"TextRenderingMode",
      .Type = AttributeType::Enum,
      .HelpString = u"How the characters are painted",
      .Values =
          u"/0Fill/1Stroke/2Fill and stroke/3Invisible/4Fill and clip/5Stroke and clip"
          u"/6Fill, stroke and clip/7Clip",
      .Access = qvAccess<qvText>([](const qvText& text) { return text.mode_; },
                                 [](qvText& text, AttributeValue&& value) {
                                   // The clamp keeps the enum within its eight values whatever
                                   // arrives here: 9 becomes 7 and -1 becomes 0.
                                   text.mode_ = TextRenderMode{std::clamp(value.ToInteger(), 0, 7)};
                                 }),
      .Check = qvIsWithin<0, 7>};
  // The four numbers of a matrix that slants or mirrors the text; none when it does neither.
  static constexpr Attribute XForm{
      .Id = 65510,
      .Name = u"XForm",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            const qvMatrix& m = text.NeedSettings().shape;
            if (m.IsIdentity()) return AttributeValue::Floats();
            const double numbers[] = {m.a, m.b, m.c, m.d};
            return AttributeValue::Floats(std::begin(numbers), std::end(numbers));
          },
          [](qvText& text, AttributeValue&& value) {
            const auto n = value.Take<AttributeValue::Floats>();
            // Fewer than four numbers mean no shape, so the empty array that the getter gives for
            // an identity reads back as one. The matrix has no shift, as its last two numbers stay
            // 0.
            text.NeedSettings().shape =
                n.size() < 4 ? qvMatrix() : qvMatrix{n[0], n[1], n[2], n[3], 0, 0};
          })};

  static constexpr Attribute TurnsAboutText{
      .Id = 44,
      .Name = u"TurnsAboutText",
      .Type = AttributeType::Boolean,
      .Options = AttributeIsHidden | AttributeHasNoDefault,
      .Access =
          qvAccess<qvText>([](const qvText& text) { return text.NeedSettings().turns_about_text; },
                           [](qvText& text, AttributeValue&& value) {
                             text.NeedSettings().turns_about_text = value.ToInteger() != 0;
                           })};

  // As TextFontId, for words in other faces.
  static constexpr Attribute FaceIds{
      .Id = 45,
      .Name = u"FaceIds",
      .Type = AttributeType::StringArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            AttributeValue::Strings names;
            // A face without a font still adds an empty name, because FaceStretches finds its
            // faces by their index in this list.
            for (const qvTextFace& face : text.GetFaces())
              names.push_back(face.font ? qvString::FromBytes(face.font->GetId()) : qvString());
            return names;
          },
          [](qvText& text, AttributeValue&& value) {
            std::vector<qvTextFace> faces;
            // A name that the page doesn't know gives a face with a null font instead of being
            // skipped, so the faces behind it keep their index.
            for (const qvString& name : value.Take<AttributeValue::Strings>())
              faces.push_back({text.FindPageFont(name)});
            text.NeedSettings().faces = qvMakeTextFaces(std::move(faces));
          })};
  // Behind their ids in records.
  static constexpr Attribute FaceStretches{
      .Id = 47,
      .Name = u"FaceStretches",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            AttributeValue::Floats stretches;
            for (const qvTextFace& face : text.GetFaces())
              stretches.push_back(face.stretch);
            // Nothing is listed when each stretch is 1, which also holds for a text without faces.
            const bool is_usual =
                std::ranges::all_of(stretches, [](double stretch) { return stretch == 1; });
            return is_usual ? AttributeValue::Floats() : stretches;
          },
          [](qvText& text, AttributeValue&& value) {
            std::vector<qvTextFace> faces = text.GetFaces();
            const auto stretches = value.Take<AttributeValue::Floats>();
            // The stretches go to the faces that FaceIds has already stored. Surplus numbers are
            // ignored, faces without a number stay as they are, and a stretch of 0 or less becomes
            // 1.
            for (std::size_t i = 0; i < std::min(faces.size(), stretches.size()); ++i)
              faces[i].stretch = stretches[i] > 0 ? static_cast<float>(stretches[i]) : 1;
            text.NeedSettings().faces = qvMakeTextFaces(std::move(faces));
          })};

  // Two numbers for each line: its first character, and how far it is out of step.
  static constexpr Attribute LinePlaces{
      .Id = 48,
      .Name = u"LinePlaces",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            AttributeValue::Floats numbers;
            if (const qvLinePlaces& places = text.NeedSettings().line_places) {
              for (const qvLinePlace& place : *places)
                numbers.insert(numbers.end(), {static_cast<float>(place.start), place.down});
            }
            return numbers;
          },
          [](qvText& text, AttributeValue&& value) {
            std::vector<qvLinePlace> places;
            const auto numbers = value.Take<AttributeValue::Floats>();
            // The numbers are read in pairs, and an odd one at the end is dropped: 0, 0.1, 42,
            // -0.2 make two lines that begin at the characters 0 and 42.
            for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
              const double start = numbers[i], down = numbers[i + 1];
              // The range is checked before the cast, since converting a negative or huge number
              // to an index is undefined. NaN fails both comparisons and becomes 0 as well.
              places.push_back({start >= 0 && start < 1e9 ? static_cast<std::size_t>(start) : 0,
                                std::fabs(down) < 1 ? static_cast<float>(down) : 0});
            }
            // No lines are stored as null and not as an empty list, as the getters ask for null.
            text.NeedSettings().line_places =
                places.empty()
                    ? nullptr
                    : std::make_shared<const std::vector<qvLinePlace>>(std::move(places));
          })};

  // For each of these lines how far it is out of step with the left edge.
  static constexpr Attribute LineStarts{
      .Id = 50,
      .Name = u"LineStarts",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            const qvLinePlaces& places = text.NeedSettings().line_places;
            const auto is_flush = [](const qvLinePlace& place) { return place.along == 0; };
            AttributeValue::Floats numbers;
            // When no line is out of step, the list is empty, and the setter then leaves the
            // places as LinePlaces has made them.
            if (!places || std::ranges::all_of(*places, is_flush)) return numbers;
            for (const qvLinePlace& place : *places)
              numbers.push_back(place.along);
            return numbers;
          },
          [](qvText& text, AttributeValue&& value) {
            qvLinePlaces& places = text.NeedSettings().line_places;
            const auto numbers = value.Take<AttributeValue::Floats>();
            // LinePlaces has to be set first. A list of another length can't be matched to the
            // lines, so it changes nothing.
            if (!places || numbers.size() != places->size()) return;
            // The list is shared and constant, so the change is made in a copy that then takes its
            // place. Others that hold the former list don't notice.
            std::vector<qvLinePlace> changed = *places;
            for (std::size_t i = 0; i < changed.size(); ++i)
              changed[i].along = std::fabs(numbers[i]) < 1 ? static_cast<float>(numbers[i]) : 0;
            places = std::make_shared<const std::vector<qvLinePlace>>(std::move(changed));
          })};

  // For each character how many codes it has (FString::GetCodes), and these.
  static constexpr Attribute Codes{
      .Id = 49,
      .Name = u"Codes",
      .Type = AttributeType::FloatArray,
      .Options = AttributeIsHidden,
      .Access = qvAccess<qvText>(
          [](const qvText& text) {
            AttributeValue::Floats numbers;
            for (const std::u16string& codes : text.NeedSettings().text.GetCodes()) {
              // Characters with the codes 65, none, and 1 and 2 are written as 1, 65, 0, 2, 1, 2.
              numbers.push_back(static_cast<float>(codes.size()));
              numbers.insert(numbers.end(), codes.begin(), codes.end());
            }
            return numbers;
          },
          [](qvText& text, AttributeValue&& value) {
            std::vector<std::u16string> codes;
            const auto numbers = value.Take<AttributeValue::Floats>();
            // A single number outside of 16 bits discards the whole array and leaves the codes as
            // they were. Past this check the casts below lose no more than a fraction.
            const auto is_code = [](double number) { return number >= 0 && number <= 0xFFFF; };
            if (!std::ranges::all_of(numbers, is_code)) return;
            for (std::size_t at = 0; at < numbers.size();) {
              const auto count = static_cast<std::size_t>(numbers[at++]);
              std::u16string& own = codes.emplace_back();
              // A count may promise more codes than follow, so the end is limited to that of the
              // array.
              for (std::size_t end = std::min(at + count, numbers.size()); at < end; ++at)
                own += static_cast<char16_t>(numbers[at]);
            }
            text.NeedSettings().text.SetCodes(std::move(codes));
          })};

  // These ids are used both by the rows of the table and by the predicates below, so they have one
  // name for both.
  static constexpr std::uint16_t back_color = 6, horizontal_scale = 28, auto_resize = 33;

  static bool IsText(const Attribute& row) {
    return row.Id == Text.Id || row.Id == FormattedText.Id;
  }
  static bool IsSide(const Attribute& row) {
    return row.Id == Left.Id || row.Id == Right.Id || row.Id == LeftF.Id || row.Id == RightF.Id;
  }
  // Those that make the same words wider or narrower.
  static bool IsLook(const Attribute& row) {
    return row.Id == TextFont.Id || row.Id == TextFontId.Id || row.Id == CharSpacing.Id ||
           row.Id == WordSpacing.Id || row.Id == horizontal_scale;
  }
  // Those whose change leaves no glyph where it was.
  static bool LaysOut(const Attribute& row) {
    // The list names the exceptions: a new row of category 'E' counts as one that lays the text
    // out unless its id is added here. XForm has no category and is therefore named by its id
    // below, while FaceIds, LinePlaces and the other hidden rows don't count.
    constexpr std::uint16_t others[] = {back_color, auto_resize, TextColor.Id, TextAngle.Id,
                                        TextRenderingMode.Id};
    return row.Id == TextFontId.Id || row.Id == XForm.Id ||
           (row.Category == 'E' && std::ranges::find(others, row.Id) == std::end(others));
  }
};

// The rows are joined at compile time, and the table is built from them on the first call.
// FaceStretches, LineStarts and Codes stand behind FaceIds, LinePlaces and the text, because their
// setters change what those have stored.
const AttributeTable& qvText::GetAttributeTable() const {
  using enum AttributeType;
  // clang-format off
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace,
      Rows::Border,
      Rows::Setting<&Settings::background>(Rows::back_color, u"BackColor", Color, -1, u"Fill (background) color"),
      Rows::Text,
      Rows::FormattedText,
      Rows::TextColor,
      Rows::TextFont,
      Rows::TextFontId,
      Rows::WithDefault(Rows::HorzAlign, 1),
      Rows::WithDefault(Rows::VertAlign, 1),
      Rows::TextGap,
      Rows::CharSpacing,
      Rows::WordSpacing,
      Rows::TextAngle,
      Rows::Setting<&Settings::horizontal_scale>(Rows::horizontal_scale, u"Horizontal Scale", Single, 100, u"Width of the characters in percent"),
      Rows::Setting<&Settings::indentation>(29, u"Indentation", Int32, 0, u"Indentation of the first line in twips"),
      Rows::Setting<&Settings::hanging>(46, u"HangingIndentation", Int32, 0, u"Indentation of all lines but the first in twips"),
      Rows::Setting<&Settings::leading>(39, u"Leading", Single, 0, u"Distance of the lines in em, or 0 for that of the font; with it, soft hyphens are seen only at line ends"),
      Rows::Switch<&Settings::single_line>(30, u"Single line", u"Text is limited to a single line"),
      Rows::Switch<&Settings::breaks_words>(31, u"Allow Word Breaks", u"Lines may end after signs inside of words"),
      Rows::Switch<&Settings::right_to_left>(32, u"RightToLeft", u"Characters run from right to left; HorzAlign says at which side lines stand"),
      Rows::Switch<&Settings::auto_resize>(Rows::auto_resize, u"AutoResize", u"The rectangle follows the text"),
      Rows::Switch<&Settings::vertical>(20, u"Vertical", u"Vertical text"),
      Rows::Switch<&Settings::flip_horizontal>(37, u"FlipHorizontal", u"Mirrored from left to right"),
      Rows::Switch<&Settings::flip_vertical>(38, u"FlipVertical", u"Mirrored from top to bottom"),
      Rows::TextRenderingMode,
      Rows::WithId(Rows::StrokeColor, 3),
      Rows::WithId(Rows::StrokeWidth, 4),
      Rows::XForm,
      Rows::TurnsAboutText,
      Rows::FaceIds,
      Rows::FaceStretches,
      Rows::LinePlaces,
      Rows::LineStarts,
      Rows::Codes,
      Rows::HyperLink,
      Rows::Locked,
      Rows::Hidden,
      Rows::Visible,
      Rows::Annotation,
      Rows::CanActivate,
      Rows::Opacity,
      Rows::LayerID,
      Rows::Clip,
      Rows::Offsets,
      Rows::ColorArrays,
      Rows::ObjectTypeOf(qvObjectTypeText));
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// ---- Changes ----

HRESULT qvText::OnGetAttribute(const Attribute& attribute) {
  // The base class reads the border colour, so the settings are worked out before it does. Rows
  // that are kept in Settings see to that in their own getters.
  if (attribute.Id == Rows::BorderColor.Id) NeedSettings();
  return qvPDFObject::OnGetAttribute(attribute);
}

// Runs while the old value still holds and notes what can't be found out afterwards: the former
// text, the origin, the style, the scale, the columns and the room below. OnAttributeChanged uses
// these notes up.
HRESULT qvText::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  Settings& settings = NeedSettings();
  // A change that was refused after its notes were taken leaves them behind, and they must not be
  // applied to this one.
  settings.before.reset();
  settings.room.reset();
  if (Rows::IsText(attribute)) settings.former_text = settings.text;
  // A value that doesn't fit the type gets no snapshot, and the base class decides what becomes of
  // it.
  if (Rows::LaysOut(attribute) && value.FitTo(attribute.Type)) {
    const bool keeps_glyphs = KeepsGlyphs(attribute, value);
    // Glyphs that say nothing can be replaced, but not laid out.
    if (glyphs_ && !keeps_glyphs && !HasValidText() && !Rows::IsText(attribute)) return E_FAIL;
    // The style and scale are copied, as the setter is about to overwrite them. The columns are
    // added below where the change makes the same words wider or narrower, and they have to be
    // measured with the old font and spacing.
    settings.before = Before{GetOrigin(), GetTextStyle(), settings.horizontal_scale, keeps_glyphs};
    if (Rows::IsLook(attribute) && KeepsPlaces())
      settings.before->columns = qvFindColumns(settings.text, GetTextFont(), GetTextLayout());
  }
  const HRESULT result = qvPDFObject::OnBeforeSetAttribute(attribute, value);
  // The room is noted only when the change goes ahead, and before the box can change its size.
  // OnAttributeChanged calls Make on it when the new box is known.
  if (result == S_OK) settings.room = std::make_shared<const qvRoomBelow>(*this);
  return result;
}

void qvText::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  description.keys.SetText("Contents", *GetText());
}

// Text may run out of its box, and glyphs stand out of their line.
qvRectF qvText::GetTextReach() const {
  qvRectF area;
  if (glyphs_) {
    const qvRectF box = GetBoundRect().Normalized();
    // The box of the glyphs is shifted so that its corner meets that of the rectangle before it is
    // turned: a run at 100 in a rectangle at 130 moves by 30.
    const qvRectF run = glyphs_->GetBox();
    area = GetTurn().BoundsOf(run.Offset(box.left - run.left, box.top - run.top));
  } else {
    area = GetTextArea();
  }
  // The text is drawn once more onto a device that only notes how far the drawing reaches, which
  // finds what stands out of the box.
  qvTextReach drawn(const_cast<qvText*>(this));
  DrawCharacters(drawn);
  return area.United(drawn.GetArea());
}

qvRectF qvText::GetShownRect() const {
  // A border or background is seen as a whole, so the covered rectangle counts then, as it does
  // for a text that can't overflow and has room in its clip. For others only the letters count.
  if (HasBox() || (!MayOverflow() && qvOutlineChange::HasRoomInClip(*this)))
    return GetCoveredRect();
  const std::u16string text = GetText()->ToWide();
  const auto first = std::ranges::find_if_not(text, qvIsBlankChar);
  const auto end = std::find_if_not(text.rbegin(), text.rend(), qvIsBlankChar).base();
  // This has to come before the range is made: with nothing but blanks, end is the beginning of
  // the text, and the -1 below would wrap around.
  if (first == text.end()) return {};
  const qvFormatText laid_out = FormatText();
  // The range names its first and last character, hence the -1. For two blanks, "ab" and another
  // blank, first is at 2 and end at 4, which gives 2 to 3.
  const std::vector<qvRectF> lines =
      laid_out.GetTextRangeRects({static_cast<std::size_t>(first - text.begin()),
                                  static_cast<std::size_t>(end - text.begin()) - 1});
  qvRectF letters;
  for (const qvRectF& line : lines)
    letters = letters.United(line);
  // The trimming below takes lines to run level from left to right with their ascent at the top.
  // Turned text keeps the full rectangles of its lines.
  if (lines.empty() || !GetTurn().IsIdentity() || GetTextLayout().quarter_turns != 0)
    return letters;
  // Narrow text loses at most a quarter of its width at each side: letters 200 wide lose 10 on
  // either side, letters 24 wide lose 6.
  const float inset = std::min(10.0f, letters.Width() / 4);
  return {letters.left + inset, letters.top + 0.3f * laid_out.GetAscent(), letters.right - inset,
          lines.back().top + laid_out.GetAscent()};
}

// The border lies half outside.
qvRectF qvText::GetAppearanceRect() const {
  // Ten for each unit of the width make half the border, and 20 more are a margin. A border of
  // width 2 widens the area by 40 at each side.
  const float reach = static_cast<float>(GetBorder().width) * 10 + 20;
  return GetCoveredRect().United(GetTextReach()).Inflated(reach, reach);
}

// Spacing and scale only move or stretch the glyphs that were read. A new font key keeps them if
// it names the text's own font without a line under or through the letters. Any other change of
// the layout gives them up.
bool qvText::KeepsGlyphs(const Attribute& attribute, const AttributeValue& value) const {
  if (!glyphs_) return false;
  if (attribute.Id != Rows::TextFont.Id) {
    return attribute.Id == Rows::CharSpacing.Id || attribute.Id == Rows::WordSpacing.Id ||
           attribute.Id == Rows::horizontal_scale;
  }
  const auto font = qvParseFontKey(value.ToString().ToWide());
  return IsOwnFont(value.ToString()) && !font->underline && !font->strike_out;
}

// The steps depend on their order. The font is settled first, then formats, places and spacing are
// carried over from the former text, and then the text is stretched or laid out with them. Room is
// made below when the box has its new size, and the base class hears of the change after that.
HRESULT qvText::OnAttributeChanged(const Attribute& attribute) {
  NeedSettings().changes_font = attribute.Id == Rows::TextFont.Id && settings_->before;
  if (settings_->changes_font) OnFontChanged();
  // OnFontChanged still needs these notes in the settings, so they are taken out after it. They
  // are emptied at once, so nothing that follows can apply them again.
  const std::optional<Before> before = std::exchange(NeedSettings().before, std::nullopt);
  const std::shared_ptr<const qvRoomBelow> room = std::move(settings_->room);
  const bool is_text = Rows::IsText(attribute);
  if (attribute.Id == Rows::TextColor.Id) OnColorChanged();
  // Somebody has chosen a scale, so the one that was put aside with the own font must not come
  // back with that font.
  if (attribute.Id == Rows::horizontal_scale) settings_->own_spacing.reset();
  if (attribute.Id == Rows::TextFontId.Id && before) OnFontIdChanged();
  OnTextAttributeChanged(attribute);
  const FString& former_text = settings_->former_text;
  // Words in other faces keep them when the text is replaced. Formatted text brings tags of its
  // own, so the helper is told which kind it gets.
  if (is_text && settings_->faces) {
    const bool has_tags = attribute.Id == Rows::FormattedText.Id;
    qvKeepFormats(former_text, settings_->text,
                  has_tags ? qvGivenFormats::Tags : qvGivenFormats::None);
  }
  if (is_text && KeepsPlaces())
    qvKeepPlaces(former_text, settings_->text, GetTextFont(), GetTextLayout());
  if (is_text && IsJoinedParagraph()) {
    qvKeepSpacing(former_text, settings_->text);
    qvKeepLines(former_text, settings_->text, GetTextFont(), GetTextLayout());
  }

  if (before) {
    // The columns are put back into the advances before the text is laid out or stretched, so that
    // the new layout already has them.
    qvKeepColumns(before->columns, settings_->text, GetTextFont(), GetTextLayout());
    // With a snapshot, the glyphs are either stretched or given up for a layout at the former
    // origin. Without one, new text beside glyphs just takes their positions again, and a change
    // of the border's width, of AutoResize or of a joined paragraph's sides fits the box.
    before->keeps_glyphs ? StretchGlyphs(*before) : LayOutAnew(before->origin);
  } else if (glyphs_ && is_text) {
    TakeGlyphPositions(false);
  } else if (attribute.Id == Rows::auto_resize || attribute.Id == Rows::BorderWidth.Id ||
             (IsJoinedParagraph() && Rows::IsSide(attribute))) {
    FitTo(FormatText());
  }
  settings_->former_text = {};
  settings_->changes_font = false;
  if (room) room->Make();
  const HRESULT result = qvPDFObject::OnAttributeChanged(attribute);
  SetModified(true);
  if (is_text) NotifyView();
  return result;
}

void qvText::OnColorChanged() {
  const COLORREF color = GetTextStyle().color;
  // An outline in the colour of the letters only makes them bold.
  const bool is_bold = qvStrokesText(mode_) && GetPen().GetColor() == GetFill().color;
  // The fill must still have its old colour when this is asked, so the comparison with the pen
  // comes before SetFill. When the letters are only stroked, the pen is what gives them their
  // colour.
  if (mode_ == TextRenderMode::Stroke || is_bold) {
    qvPen pen = GetPen();
    pen.SetColor(color);
    SetPen(pen);
    // The side whose colour has changed gets a null in place of its colour array, and the other
    // side keeps its own. The second call below does the same for the fill.
    SetColors(GetFillColor(), nullptr);
  }
  if (color == GetFill().color) return;
  SetFill(qvFill::Solid(color));
  SetColors(nullptr, GetStrokeColor());
}

// The spacing is put aside when the text first leaves its own font. Changing from one replacement
// to the next finds it there and returns, so what is kept stays that of the own font.
void qvText::Settings::KeepOwnSpacing(const qvString& font_key) {
  if (own_spacing) return;
  const std::span<const float> advances = text.GetAdvances();
  own_spacing = {
      font_key, text.GetPlainText(), {advances.begin(), advances.end()}, horizontal_scale, leading};
}

namespace {

// Few machines have the narrow faces of magazines. How narrow the one that takes the place of such
// a face has to be, unless somebody has chosen it.
float GetNarrowness(const qvText& text, const qvString& key_of_own_font) {
  qvTextFont font = text.GetTextFont();
  const auto now = qvParseFontKey(font.GetKey().ToWide()),
             before = qvParseFontKey(key_of_own_font.ToWide());
  // A narrower scale is worked out only while the face has the same name as that of the own font.
  // Somebody who picks another face gets it at its usual width.
  if (!font.former || !now || !before || now->face_name != before->face_name) return 1;
  const FString words(*text.GetText(), TextFormat());
  qvTextLayout layout = text.GetTextLayout();
  // Both widths are measured on a single line, as wrapping would make them depend on the box.
  layout.single_line = true;
  const float width = qvFormatText(words, font, layout).GetTextWidth();
  // The second measurement uses the former font at the current size, and without a key. Keys hold
  // the size in ten-thousandths, so 120000 means 12.
  font.own = std::exchange(font.former, nullptr)->AtSize(static_cast<float>(now->size) / 10'000);
  font.key = {};
  const float former = qvFormatText(words, font, layout).GetTextWidth();
  constexpr float usual_growth = 1.1f;  // of bold letters
  constexpr float clearly = 0.9f, least = 0.5f;
  // Widths of 800 before and 1000 now give 0.88, which is used. 900 gives 0.99, which isn't
  // clearly narrower, so the answer is 1. 400 gives 0.44, which is raised to 0.5. Two widths of 0
  // give NaN, which fails the comparison and also ends as 1.
  const float part = usual_growth * former / width;
  return part < clearly ? std::max(part, least) : 1;
}

}  // namespace

// The kerning of one face is nonsense in another, and comes back with its own.
void qvText::OnFontChanged() {
  const qvRef<qvPDFFont> own = GetTextFont().own;
  qvTextStyle style = GetTextStyle();
  auto& spacing = settings_->own_spacing;
  // The scale starts from the saved one each time, so that the narrowing of several replacements
  // doesn't add up: from 100, a second face at 0.85 gives 85, and not 85 percent of what the first
  // one had left.
  if (spacing) settings_->horizontal_scale = spacing->horizontal_scale;
  // A line that has wrapped since had none.
  if (spacing && spacing->leading > 0) settings_->leading = spacing->leading;
  // There is an advance for each character, so the saved ones fit only the same words. If the key
  // is the same too, so is the size, and the columns are right without being sought again.
  if (own && spacing && spacing->words.IsEqual(*GetText())) {
    settings_->text.CopyFloatArrayFrom(spacing->advances);
    if (spacing->font_key.IsEqual(style.font)) settings_->before->columns = {};
  }
  if (own) {
    spacing.reset();
  } else {
    const qvString& former_key = settings_->before->style.font;
    // The advances have to be put aside before the next line empties them.
    if (IsOwnFont(former_key)) settings_->KeepOwnSpacing(former_key);
    settings_->text.CopyFloatArrayFrom({});
    if (spacing) settings_->horizontal_scale *= GetNarrowness(*this, spacing->font_key);
    qvKeepStepsBack(settings_->before->columns.places, settings_->text, GetTextFont(),
                    GetTextLayout());
  }
  // The name refers to a font of the page. It is empty for a replacement, so FindOwnFont finds
  // none when such a text is loaded from a record.
  style.font_name = own ? qvString::FromBytes(own->GetId()) : qvString();
  SetTextStyle(style);
}

// The text takes that font of its page, at the size that it has.
void qvText::OnFontIdChanged() {
  const auto record = qvParseFontKey(GetTextFont().GetKey().ToWide());
  // Advances, codes and faces belong to the font that the text is leaving, so they go before the
  // new one is looked up.
  settings_->text.CopyFloatArrayFrom({});
  settings_->text.SetCodes({});
  settings_->faces = nullptr;
  FindOwnFont();
  // If the page has no such font, or the old key can't be read, the key stays as it was, and the
  // emptied advances don't come back.
  if (!settings_->own_font || !record) return;
  const auto font = settings_->own_font->AtSize(static_cast<float>(record->size) / 10'000);
  font->SetLines(record->underline, record->strike_out);
  qvTextStyle style = GetTextStyle();
  // The key is made from the font with its size and lines, so that the style describes the font
  // that is now used.
  style.font = qvString::FromWide(qvMakeFontKey(*font));
  SetTextStyle(style);
  RefreshBoundText();
}

std::vector<qvTextFace> qvText::GetFaces() const {
  const qvTextFaces& faces = NeedSettings().faces;
  return faces ? *faces : std::vector<qvTextFace>();
}

void qvText::SetOwnFonts(const qvTextFont& fonts, qvContentContextRef context) {
  Settings& settings = NeedSettings();
  settings.own_font = fonts.own;
  settings.key_of_own_font = settings.key_of_other_font = {};
  settings.faces = fonts.faces;
  settings.colors = fonts.colors;
  // A call without a context leaves the one that the text already has.
  if (context) context_ = std::move(context);
  if (fonts.key.IsEmpty()) return;
  qvTextStyle style = GetTextStyle();
  style.font = fonts.key;
  // A key has to come with an own font, as its id is read here without asking.
  style.font_name = qvString::FromBytes(fonts.own->GetId());
  SetTextStyle(style);
}

void qvText::FindOwnFont() {
  settings_->own_font = FindPageFont(GetTextStyle().font_name);
  // Both keys were found for the former font and say nothing about this one.
  settings_->key_of_own_font = settings_->key_of_other_font = {};
}

qvRef<qvPDFFont> qvText::FindPageFont(const qvString& name) {
  qvReportDoc* const document = GetDocument();
  // The page number is tested here because it is cast to an unsigned index below, where -1 would
  // become a huge one.
  if (name.IsEmpty() || !document || GetPage() < 0) return nullptr;
  const qvReportPage* const page = document->GetPage(static_cast<std::size_t>(GetPage()));
  if (!page || !page->Pdf()) return nullptr;
  // The context is made once and then kept, as glyphs that are procedures need one to run in, and
  // a text from a record has none.
  if (!context_) context_ = std::make_shared<qvContentContext>(*page->Pdf());
  // A resource of another kind gives null here, just like a missing name.
  return qvRef<qvPDFFont>(dynamic_cast<qvPDFFont*>(
      page->Pdf()->GetResourceMap().Lookup(name.ToUTF8(), ResourceType::Font)));
}

// ---- Records and copies ----

void qvText::Init() {
  glyphs_ = nullptr;
  context_ = nullptr;
  settings_ = nullptr;
  qvPDFObject::Init();
}

void qvText::Save(qvRecordWriter& writer) {
  // Nobody may have asked for the attributes yet, so they are worked out before the base class
  // writes them.
  NeedSettings();
  qvPDFObject::Save(writer);
}

// A record has no glyphs, but the advances of its text put each character where its glyph was. An
// object that has them keeps them, unless the record says something else of its characters.
bool qvText::Load(qvRecordReader& reader) {
  // Takes the values that decide where the glyphs stand, once before the record is read and once
  // after. Without glyphs there is nothing to compare, and both lists are empty.
  const auto read_layout = [this] {
    std::vector<AttributeValue> values;
    for (const Attribute& row : GetAttributeTable().Rows()) {
      // Formatted text is left out of the comparison. That the characters have a single format is
      // asked through the number of runs below.
      if (glyphs_ && Rows::LaysOut(row) && row.Id != Rows::FormattedText.Id)
        GetAttribute(row, values.emplace_back());
    }
    return values;
  };
  NeedSettings();
  const std::vector<AttributeValue> layout = read_layout();
  // The flag is cleared first, so it stays off when the record doesn't mention it. If loading
  // fails, the object gets its former value back.
  const bool turned_about_text = std::exchange(settings_->turns_about_text, false);
  if (!qvPDFObject::Load(reader)) {
    settings_->turns_about_text = turned_about_text;
    return false;
  }
  // The fill is replaced only when the colour differs, as it would otherwise lose what it holds
  // besides a plain colour.
  if (GetTextStyle().color != GetFill().color) SetFill(qvFill::Solid(GetTextStyle().color));
  if (glyphs_ && layout == read_layout() && settings_->text.GetRunCount() <= 1) return true;
  glyphs_ = nullptr;
  // From here on the text is laid out, and it looks for its font on the page by the name that the
  // record gave.
  FindOwnFont();
  return true;
}

bool qvText::CopyFrom(qvObject& source) {
  if (&source == this) return true;
  if (!qvPDFObject::CopyFrom(source)) return false;
  // The base class has accepted the source by now, and the cast relies on that source being a
  // qvText.
  const auto& other = static_cast<const qvText&>(source);
  // The glyphs and the context can be shared by both texts. The settings are copied, so that a
  // change of one text leaves the other alone, and asking for them works them out if nobody has
  // yet.
  glyphs_ = other.glyphs_;
  context_ = other.context_;
  settings_ = std::make_unique<Settings>(other.NeedSettings());
  mode_ = other.mode_;
  return true;
}
