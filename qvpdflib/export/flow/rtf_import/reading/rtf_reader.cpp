// The groups of an RTF file, and where their words and their text go.
#include <deque>
#include <unordered_set>

#include "export/flow/rtf_import/reading/field_code.h"
#include "export/flow/rtf_import/reading/font_table.h"
#include "export/flow/rtf_import/reading/page_headers.h"
#include "export/flow/rtf_import/reading/picture_reader.h"
#include "export/flow/rtf_import/reading/readers.h"
#include "export/flow/rtf_import/reading/shape_reader.h"
#include "export/flow/rtf_import/reading/story_builder.h"
#include "platform/text.h"

namespace rtf_import {

namespace {

// Stories and shapes inside of each other; deeper ones are passed over.
constexpr std::size_t kDeepestStory = 3;
// The two limits are tested differently. The body is itself an entry of stories_, so BeginStory
// lets three more open above it, while shapes_ starts empty and BeginShape refuses the
// seventeenth.
constexpr std::size_t kDeepestShape = 16;

// Destinations that aren't shown, and that writers don't always mark with "\*".
bool IsSkipped(std::string_view word) {
  // Take looks here before TakeWord is asked, so a word in this list never reaches the tables
  // below. An entry has to go before a handler for its word can work.
  static const std::unordered_set<std::string_view> words{
      "aftncn",     "aftnsep",   "aftnsepc",
      "annotation", "atnauthor", "atnid",
      "bkmkend",    "bkmkstart", "colorschememapping",
      "datastore",  "falt",      "filetbl",
      "fname",      "fontemb",   "fontfile",
      "footer",     "footerf",   "footerl",
      "footerr",    "ftncn",     "ftnsep",
      "ftnsepc",    "generator", "listoverridetable",
      "listtable",  "mmathPict", "nonesttables",
      "nonshppict", "object",    "panose",
      "pn",         "pnseclvl",  "private",
      "revtbl",     "shprslt",   "stylesheet",
      "tc",         "template",  "themedata",
      "userprops",  "xe"};
  return words.contains(word);
}

// 0 for a word that is no character.
char16_t CharacterOf(std::string_view word) {
  static const std::unordered_map<std::string_view, char16_t> characters{
      {"tab", u'\t'},    {"line", u'\n'},     {"~", 0xA0},         {"_", u'-'},
      {"bullet", u'•'},  {"endash", u'–'},    {"emdash", u'—'},    {"lquote", u'‘'},
      {"rquote", u'’'},  {"ldblquote", u'“'}, {"rdblquote", u'”'}, {"enspace", u' '},
      {"emspace", u' '}, {"qmspace", u' '}};
  // Nul can stand for "not found" because no entry maps to it.
  const auto found = characters.find(word);
  return found != characters.end() ? found->second : u'\0';
}

// Read pulls tokens and Take sends each to a group, a word or the waiting bytes. A new group
// starts as a copy of the one around it, so what a word changes ends at the closing brace. The
// field "begun" tells CloseGroup what to finish there. The stacks stories_, shapes_ and fields_
// grow only when Begin has marked a group, and shrink when that group closes, which keeps them in
// step with the braces.
class RtfReader {
 public:
  RtfReader(std::string_view file, Allowance& allowance) : scanner_(file), allowance_(allowance) {}

  // The first token must be an opening brace, which is what IsRtf tests for: Now() needs a group
  // to stand on. Reading stops when the outermost group closes, so whatever follows it in the file
  // is ignored.
  Content Read() {
    do {
      const RtfToken token = scanner_.Next();
      if (token.kind == RtfToken::Kind::End) break;
      Take(token);
    } while (!groups_.empty());
    // In a file that is cut short, bytes may still wait here. They belong to the innermost group
    // and have to be decoded before it is closed.
    DecodeBytes();
    while (!groups_.empty())
      CloseGroup();
    // Closing the document group has added the last section, and the notes are appended to that
    // one.
    AppendNotes();
    return std::move(content_);
  }

 private:
  // Groups inside inherit the destination until a word in them names another.
  enum class Destination {
    Text,
    Nowhere,  // until a word names one
    Fonts,
    Colors,
    Title,
    Author,
    Picture,
    Shape,
    PropertyName,
    PropertyValue,
    FieldCode,
    FieldItem,
  };
  // What has begun in a group, and ends with it.
  enum class Begun { Nothing, Document, Picture, Shape, Property, BoxText, Note, Header, Field };

  struct Group {
    Destination destination = Destination::Text;
    Destination of_unicode_twin = Destination::Nowhere;
    Begun begun = Begun::Nothing;
    CharacterFormat character;
    std::optional<std::int32_t> font;  // none: the default one
    ParagraphState paragraph;
    std::int32_t fallback_length = 1;  // of what stands behind a Unicode character
    bool defines_nested_row = false;
  };

  // The code is collected first, and shown by EndField only if no visible result came.
  struct Field {
    FieldCode code;
    bool has_result = false;
  };

  // ---- Tokens and groups ----

  void Take(const RtfToken& token) {
    using enum RtfToken::Kind;
    // Both flags are exchanged for every token, text included, so each holds for just the next
    // one. In "{\*\foo" the brace makes "*" the first token, and the star makes "foo" optional.
    const bool is_first = std::exchange(follows_brace_, token.kind == Open);
    const bool is_optional =
        std::exchange(follows_star_, is_first && token.kind == Word && token.text == "*");
    if (token.kind == Text) return TakeBytes(token.text);
    // The waiting bytes were written under the font and destination that hold now, and this token
    // may change either.
    DecodeBytes();
    // A brace or a word ends the fallback early. This must come before the word is applied, since
    // "u" sets the count anew.
    fallback_left_ = 0;
    if (token.kind == Open) OpenGroup();
    if (token.kind == Close) CloseGroup();
    if (token.kind == Binary && picture_) picture_->TakeBytes(token.text);
    if (token.kind != Word) return;
    // A skipped word in the outermost group is passed over alone, because leaving that group would
    // end the document. A word that is unknown and not optional has no effect, and the text behind
    // it is still read.
    if (IsSkipped(token.text) ? groups_.size() > 1 : !TakeWord(token) && is_optional) SkipGroup();
  }

  // The reference is good only until a group is opened or closed, as the vector may move its
  // elements.
  Group& Now() { return groups_.back(); }

  // Beyond the limit, groups are only counted and share the state of the last one.
  void OpenGroup() {
    if (groups_.empty()) return void(groups_.emplace_back().begun = Begun::Document);
    if (std::ssize(groups_) > allowance_.GetLimits().Get().nesting) return void(++groups_beyond_);
    groups_.push_back(Now());
    // Without this the copy would inherit the mark, and the inner brace would finish what the
    // outer group began.
    Now().begun = Begun::Nothing;
  }

  void CloseGroup() {
    // Groups beyond the limit have no entry of their own, so closing one must not end anything.
    if (groups_beyond_ > 0) return void(--groups_beyond_);
    // Kept in a copy, because the group is gone by the time the last two cases are tested.
    const Begun begun = Now().begun;
    if (begun == Begun::Document) EndSection();
    if (begun == Begun::BoxText || begun == Begun::Note || begun == Begun::Header) EndStory(begun);
    if (begun == Begun::Field) EndField();
    if (begun == Begun::Property) shapes_.back().SetProperty(property_name_, property_value_);
    // Stories and fields end before this, as they need the formats of their own group. Pictures
    // and shapes end after it, because they are placed by the destination and the format of the
    // group around them.
    groups_.pop_back();
    if (begun == Begun::Picture) EndPicture();
    if (begun == Begun::Shape) EndShape();
  }

  void SkipGroup() {
    using enum RtfToken::Kind;
    // The depth starts at 1 for the group that is already open. The scanner takes binary data as
    // one token, so braces within it aren't counted.
    for (std::size_t depth = 1; depth > 0;) {
      const RtfToken::Kind kind = scanner_.Next().kind;
      if (kind == End) break;
      if (kind == Open) ++depth;
      if (kind == Close) --depth;
    }
    // The loop has used up the closing brace, so the group is closed here, along with anything it
    // had begun.
    CloseGroup();
  }

  // False when the group has its own end to attend to, or isn't one of its own.
  bool Begin(Begun begun, Destination destination) {
    if (Now().begun != Begun::Nothing || groups_beyond_ > 0) return false;
    // The same charge for whatever begins, made before it is built, so that groups without text
    // also use up the allowance.
    allowance_.Take(sizeof(Shape) + sizeof(Block));
    Now().begun = begun;
    Now().destination = destination;
    return true;
  }

  // ---- Text ----

  // They wait for each other, since two of them may be one character.
  void TakeBytes(std::string_view bytes) {
    const std::size_t fallback = std::min(fallback_left_, bytes.size());
    fallback_left_ -= fallback;
    bytes.remove_prefix(fallback);
    if (Now().destination == Destination::Picture) return picture_->TakeDigits(bytes);
    // Copied, since the text of an escaped byte is lost with the scanner's next call.
    bytes_ += bytes;
  }

  void DecodeBytes() {
    if (bytes_.empty()) return;
    // Emptied first, so that the same bytes can't be decoded twice.
    const std::string bytes = std::exchange(bytes_, {});
    switch (Now().destination) {
      case Destination::Text:
        return TakeText(fonts_.Decode(GetFont(), bytes));
      case Destination::Colors:
        return EndColors(bytes);
      case Destination::PropertyName:
        // A blank in the name would keep it from being equal to "fillBlip" in EndPicture.
        std::ranges::remove_copy(bytes, std::back_inserter(property_name_), ' ');
        return;
      case Destination::PropertyValue:
        property_value_ += bytes;
        return;
      case Destination::Fonts:
        return TakeText(fonts_.DecodeName(bytes));
      default:
        return TakeText(fonts_.Decode(-1, bytes));
    }
  }

  void TakeText(std::u16string_view text) {
    // Charged even when the text is dropped below.
    allowance_.Take(sizeof(Run) + 2 * text.size());
    const Destination destination = Now().destination;
    if (destination == Destination::Fonts) fonts_.TakeName(text);
    if (destination == Destination::Title) content_.title += text;
    if (destination == Destination::Author) content_.author += text;
    if (destination == Destination::FieldCode) fields_.back().code.TakeText(text);
    if (destination == Destination::FieldItem) fields_.back().code.TakeItemText(text);
    // Every destination but Text ends here, so text that goes nowhere is dropped without a case of
    // its own.
    if (destination != Destination::Text || Now().character.hidden) return;
    const bool is_blank = text.find_first_not_of(u" \t") == text.npos;
    // Writers put blanks between the groups that stand before all text.
    if (IsInBody() && !has_text_ && is_blank) return;
    // Once set it stays set, and from then on blanks are text. "pard" and the end of a paragraph
    // in the body set it as well.
    has_text_ |= IsInBody();
    // Only the innermost field is marked; EndField passes the mark outwards. Blanks alone don't
    // count as a result.
    if (!fields_.empty()) fields_.back().has_result |= !is_blank;
    stories_.back().AddText(text, GetFormat());
  }

  std::int32_t GetFont() { return Now().font.value_or(default_font_); }

  CharacterFormat GetFormat() {
    // A group keeps only the number of its font. The face is filled in here, so a format that is
    // handed to a story has to come from this method.
    Now().character.face = fonts_.GetFace(GetFont());
    return Now().character;
  }

  void EndColors(std::string_view bytes) {
    // Each semicolon ends one entry. In "{\colortbl;\red255\green0\blue0;}" the first stores
    // qvNoColor as number 0, the second stores 255 as number 1.
    for (auto count = std::ranges::count(bytes, ';'); count > 0; --count)
      colors_.push_back(std::exchange(next_color_, qvNoColor));
  }

  // ---- Words ----

  // False for one that means nothing here.
  bool TakeWord(const RtfToken& token) {
    const std::string_view word = token.text;
    // A negative number becomes a huge index and fails the test below, which leaves the word
    // without a colour.
    const auto index = static_cast<std::size_t>(token.value.value_or(0));
    const Number number{token.value, index < colors_.size() ? colors_[index] : qvNoColor};
    // The general words come first and so work under every destination, then the characters, then
    // what the destination itself understands.
    if (Apply(GetGeneralWords(), word, *this, number)) return true;
    if (const char16_t character = CharacterOf(word)) return TakeText({&character, 1}), true;
    switch (Now().destination) {
      case Destination::Text:
        return TakeTextWord(word, number);
      case Destination::Shape:
        return Apply(GetShapeWords(), word, *this, number) || shapes_.back().TakeWord(word, number);
      case Destination::PropertyValue:
        return word == "pict" && BeginPicture();
      case Destination::Fonts:
        // Still false, as in the case of pictures, so that an optional group is skipped after its
        // word was offered.
        return fonts_.TakeWord(word, number), false;
      case Destination::Picture:
        // False even for a word that was understood. That matters only behind "\*": a group such
        // as "{\*\blipuid ...}" is skipped, and its digits stay out of the picture's data.
        return picture_->TakeWord(word, number), false;
      case Destination::Colors:
        return TakeColorWord(word, number);
      case Destination::FieldCode:
        if (word == "ffl") Now().destination = Destination::FieldItem;
        return fields_.back().code.TakeWord(word, number);
      default:
        return false;
    }
  }

  bool TakeColorWord(std::string_view word, Number number) {
    const int shift = word == "red" ? 0 : word == "green" ? 8 : word == "blue" ? 16 : -1;
    if (shift < 0) return false;
    // The parts are joined with "or", so the mark for "no colour" has to give way to 0 first. Red
    // 16, green 32 and blue 48 make 0x302010.
    if (next_color_ == qvNoColor) next_color_ = 0;
    next_color_ |= static_cast<COLORREF>(number.Within(0, 255)) << shift;
    return true;
  }

  bool TakeTextWord(std::string_view word, Number number) {
    Group& group = Now();
    RowDefinition& row = GetRowDefinition();
    // The first table that knows the word ends the search. Handlers among the text words may open
    // or close stories, so "row" is used behind them only when none has run. Section words count
    // in the body alone; a header or a note can't change the page.
    return ApplyCharacterWord(word, number, group.character) ||
           ApplyParagraphWord(word, number, group.paragraph) ||
           Apply(GetTextWords(), word, *this, number) || ApplyRowWord(word, number, row) ||
           ApplyBorderWord(word, number, border_, group.paragraph.format.borders,
                           row.next.borders) ||
           (IsInBody() && ApplySectionWord(word, number, section_));
  }

  // clang-format off
  static const WordTable<RtfReader>& GetGeneralWords() {
    using enum Destination;
    // "info" sends its text nowhere, while "title" and "author" in the groups inside name a
    // destination of their own. Everything else in "info" is thus left out.
    static const WordTable<RtfReader> words{
        {"ansicpg", [](auto& r, Number n) { r.fonts_.SetCodePage(n.Length()); }},
        {"mac", [](auto& r, Number) { r.fonts_.SetCodePage(10000); }},
        {"pc", [](auto& r, Number) { r.fonts_.SetCodePage(437); }},
        {"pca", [](auto& r, Number) { r.fonts_.SetCodePage(850); }},
        {"deff", [](auto& r, Number n) { r.default_font_ = n.given.value_or(0); }},
        {"deftab", [](auto& r, Number n) { if (n.Length() > 0) r.content_.tab_distance = n.Length(); }},
        {"fonttbl", [](auto& r, Number) { r.Now().destination = Fonts; }},
        {"colortbl", [](auto& r, Number) { r.Now().destination = Colors; r.colors_.clear(); }},
        {"info", [](auto& r, Number) { r.Now().destination = Nowhere; }},
        {"title", [](auto& r, Number) { r.TakeInfo(Title, r.content_.title); }},
        {"author", [](auto& r, Number) { r.TakeInfo(Author, r.content_.author); }},
        // The same twice, for old readers and in Unicode.
        {"upr", [](auto& r, Number) { r.Now().of_unicode_twin = std::exchange(r.Now().destination, Nowhere); }},
        {"ud", [](auto& r, Number) { if (r.Now().destination == Nowhere) r.Now().destination = r.Now().of_unicode_twin; }},
        {"uc", [](auto& r, Number n) { r.Now().fallback_length = n.Length(); }},
        {"u", [](auto& r, Number n) { r.TakeUnicode(static_cast<char16_t>(n.given.value_or(0))); }},
    };
    return words;
  }

  static const WordTable<RtfReader>& GetTextWords() {
    constexpr auto shape = [](RtfReader& r, Number) { r.BeginShape(); };
    // Does nothing, but makes the word a known one. Otherwise Take would skip "{\*\shppict" with
    // the picture in it, or "{\*\cs" with its text.
    constexpr auto known = [](RtfReader&, Number) {};
    static const WordTable<RtfReader> words{
        {"f", [](auto& r, Number n) { if (n.given && r.fonts_.Has(*n.given)) r.Now().font = n.given; }},
        {"plain", [](auto& r, Number) { r.Now().character = {}; r.Now().font.reset(); }},
        {"pard", [](auto& r, Number) { r.Now().paragraph = {}; r.row_is_open_ = false; r.has_text_ |= r.IsInBody(); }},
        {"par", [](auto& r, Number) { r.EndParagraph(r.GetTableLevel()); }},
        {"page", [](auto& r, Number) { r.AddBreak(Break::Page); }},
        {"column", [](auto& r, Number) { r.AddBreak(Break::Column); }},
        {"sect", [](auto& r, Number) { if (r.IsInBody()) r.EndSection(); }},
        {"sectd", [](auto& r, Number) { if (r.IsInBody()) r.section_.format = r.section_.of_document; }},
        {"trowd", [](auto& r, Number) { r.GetRowDefinition() = {}; r.row_is_open_ = true; }},
        {"cell", [](auto& r, Number) { r.EndCell(1); }},
        {"row", [](auto& r, Number) { r.EndRow(1); }},
        {"nestcell", [](auto& r, Number) { r.EndCell(r.GetNestedLevel()); }},
        {"nestrow", [](auto& r, Number) { r.EndRow(r.GetNestedLevel()); }},
        {"nesttableprops", [](auto& r, Number) { r.Now().defines_nested_row = true; }},
        {"footnote", [](auto& r, Number) { r.BeginStory(Begun::Note); }},
        {"header", [](auto& r, Number) { r.BeginHeader(PageHeaders::Kind::All); }},
        {"headerf", [](auto& r, Number) { r.BeginHeader(PageHeaders::Kind::First); }},
        {"headerl", [](auto& r, Number) { r.BeginHeader(PageHeaders::Kind::Left); }},
        {"headerr", [](auto& r, Number) { r.BeginHeader(PageHeaders::Kind::Right); }},
        {"field", [](auto& r, Number) { r.BeginField(); }},
        {"fldinst", [](auto& r, Number) { r.Now().destination = r.fields_.empty() ? Destination::Nowhere : Destination::FieldCode; }},
        {"chftn", [](auto& r, Number) { r.TakeText(UTF8ToWide(std::to_string(r.note_count_ + 1))); }},
        {"fldrslt", [](auto& r, Number) { r.BeginFieldResult(); }},
        {"chpgn", [](auto& r, Number) { if (r.IsInFirstHeader()) r.TakeText(u"1"); }},
        {"pict", [](auto& r, Number) { r.BeginPicture(); }},
        {"shp", shape}, {"shpgrp", shape}, {"shpinst", shape}, {"do", shape},
        {"shppict", known}, {"cs", known}, {"listtext", known},
    };
    return words;
  }

  static const WordTable<RtfReader>& GetShapeWords() {
    constexpr auto member = [](RtfReader& r, Number) { r.BeginShape(); };
    constexpr auto text = [](RtfReader& r, Number) { r.BeginStory(Begun::BoxText); };
    // "shpinst" has no effect here because the "shp" around it has begun the shape already. In
    // running text, without that, it begins one itself.
    static const WordTable<RtfReader> words{
        {"shpinst", [](auto&, Number) {}},
        {"shp", member}, {"shpgrp", member}, {"shptxt", text}, {"dptxbxtext", text},
        {"sp", [](auto& r, Number) { r.BeginProperty(); }},
        {"sn", [](auto& r, Number) { r.Now().destination = Destination::PropertyName; }},
        {"sv", [](auto& r, Number) { r.Now().destination = Destination::PropertyValue; }},
        {"pict", [](auto& r, Number) { r.BeginPicture(); }},
    };
    return words;
  }
  // clang-format on

  void TakeInfo(Destination destination, std::u16string& text) {
    Now().destination = destination;
    // "upr" gives the title twice, and clearing lets the second version replace the first instead
    // of being added to it.
    text.clear();
  }

  void TakeUnicode(char16_t character) {
    // Characters above 32767 are usually written as negative numbers; the cast in the table turns
    // -4064 into 61472.
    TakeText(fonts_.Decode(GetFont(), character));
    fallback_left_ = static_cast<std::size_t>(Now().fallback_length);
  }

  // ---- Paragraphs, tables and sections ----

  bool IsInBody() const { return stories_.size() == 1; }
  RowDefinition& GetRowDefinition() {
    return stories_.back().GetDefinition(Now().defines_nested_row);
  }

  // Not every writer says of the paragraphs in a row that they are.
  std::size_t GetTableLevel() {
    const bool is_in_row = row_is_open_ || stories_.back().IsInsideOfRow();
    // The truth value counts as level 1. A paragraph that names no level but stands behind "trowd"
    // gets 1, and one that names level 2 keeps it.
    return std::max<std::size_t>(Now().paragraph.table_level, is_in_row);
  }
  // A nested cell lies at level 2 or deeper, even if its paragraph doesn't say so.
  std::size_t GetNestedLevel() { return std::max<std::size_t>(Now().paragraph.table_level, 2); }

  void EndParagraph(std::size_t level) {
    // The tab stops go along with every paragraph, so many short paragraphs under a long list of
    // them have to cost more.
    allowance_.Take(sizeof(Block) + Now().paragraph.format.tabs.size() * sizeof(TabStop));
    has_text_ |= IsInBody();
    stories_.back().EndParagraph(Now().paragraph.format, GetFormat(), level);
  }

  void EndOpenParagraph() {
    // Text without a closing "par" becomes a paragraph all the same, but no empty one is added
    // when nothing is open.
    if (stories_.back().HasOpenParagraph()) EndParagraph(GetTableLevel());
  }

  void EndCell(std::size_t level) {
    allowance_.Take(sizeof(Cell));
    // Called even when no paragraph is open, so that an empty cell has one too.
    EndParagraph(level);
    stories_.back().EndCell(level);
  }

  void EndRow(std::size_t level) {
    stories_.back().EndRow(level);
    row_is_open_ = false;
  }

  void AddBreak(Break kind) {
    if (!IsInBody()) return;
    allowance_.Take(sizeof(Block));
    EndOpenParagraph();
    stories_.back().AddBreak(kind);
  }

  void EndSection() {
    allowance_.Take(sizeof(Section));
    // The last paragraph must be in the story before the story is taken below.
    EndOpenParagraph();
    const SectionFormat& format = section_.format;
    const bool starts_page = format.starts_page || content_.sections.empty();
    // The format is copied and not reset. A section that doesn't begin with "sectd" goes on with
    // that of the one before.
    content_.sections.push_back(
        {format, headers_.TakeShown(format, starts_page), stories_.back().Take()});
    content_.has_other_headers |= headers_.HaveOthers();
  }

  // ---- What stands beside the text ----

  void BeginStory(Begun begun) {
    // The depth is tested first, so that a story that is too deep leaves its group unmarked and
    // EndStory isn't called for it.
    if (stories_.size() > kDeepestStory || !Begin(begun, Destination::Text)) {
      Now().destination = Destination::Nowhere;
      return;
    }
    stories_.emplace_back();
    Now().paragraph = {};
    // A note may open inside a raised group and would otherwise be raised as a whole.
    Now().character.shift = CharacterFormat::Shift::None;
    // The flag belongs to the reader and not to a story. Left set, it would put the paragraphs of
    // a box into a table.
    row_is_open_ = false;
  }

  void EndStory(Begun begun) {
    // Has to come while the story is still the last one and its group still open, because it uses
    // the formats of both.
    EndOpenParagraph();
    Story story = stories_.back().Take();
    stories_.pop_back();
    // Shapes inside the box have ended with their groups, so the last one open is the owner of the
    // box.
    if (begun == Begun::BoxText) return shapes_.back().SetStory(std::move(story));
    if (begun == Begun::Header) return headers_.Set(header_kind_, std::move(story));
    // Raised only when the note ends, so that "chftn" gives the same number in the text before the
    // note and within it: 1 in both places, then 2 for the next.
    ++note_count_;
    std::ranges::move(story, std::back_inserter(notes_));
  }

  void BeginHeader(PageHeaders::Kind kind) {
    if (!IsInBody()) return void(Now().destination = Destination::Nowhere);
    // One member is enough, since headers begin only in the body and so never inside each other.
    header_kind_ = kind;
    BeginStory(Begun::Header);
  }

  // Only there it is known which page shows a text.
  bool IsInFirstHeader() const {
    const auto is_header = [](const Group& group) { return group.begun == Begun::Header; };
    // All open groups are searched, so that a box within the header counts as well.
    return content_.sections.empty() && std::ranges::any_of(groups_, is_header);
  }

  // They stand behind all text.
  void AppendNotes() {
    if (notes_.empty()) return;
    Story& story = content_.sections.back().story;
    // An empty paragraph sets the notes apart from the text.
    story.emplace_back(Paragraph());
    std::ranges::move(notes_, std::back_inserter(story));
  }

  void BeginField() {
    if (Begin(Begun::Field, Destination::Text)) fields_.emplace_back();
  }

  // What the writer left is the number of another page.
  void BeginFieldResult() {
    // With its result dropped the field counts as having none, and EndField writes "1" in its
    // place.
    if (!fields_.empty() && IsOwnPageNumber(fields_.back()))
      Now().destination = Destination::Nowhere;
  }
  bool IsOwnPageNumber(const Field& field) const {
    return field.code.IsPageNumber() && IsInFirstHeader();
  }

  void EndField() {
    // Taken off the stack before any text is written, so that TakeText marks the field around this
    // one and not the one that ends.
    const Field field = std::move(fields_.back());
    fields_.pop_back();
    Now().destination = Destination::Text;  // its code may stand in no group of its own
    if (!field.has_result)
      return TakeText(IsOwnPageNumber(field) ? u"1" : field.code.GetShownText());
    if (!fields_.empty()) fields_.back().has_result = true;
  }

  bool BeginPicture() {
    // If either test fails the group stays unmarked, and EndPicture isn't called for it. The data
    // then goes nowhere.
    if (!picture_ && Begin(Begun::Picture, Destination::Picture)) {
      picture_.emplace();
    } else {
      Now().destination = Destination::Nowhere;
    }
    return true;
  }

  void EndPicture() {
    std::shared_ptr<const Picture> picture = picture_->Finish(allowance_);
    picture_.reset();
    if (!picture) return;
    // The picture's own group is closed by now, so this is the destination around it. In running
    // text the picture stands in the line; inside a shape it becomes the shape's picture, unless
    // it is only the filling.
    if (Now().destination == Destination::Text) {
      stories_.back().AddPicture(std::move(picture), GetFormat());
    } else if (!shapes_.empty() && property_name_ != "fillBlip") {
      shapes_.back().SetPicture(std::move(picture));
    }
  }

  void BeginProperty() {
    if (!Begin(Begun::Property, Destination::Shape)) return;
    // Names and values arrive in pieces that are appended, so both start empty. They are handed to
    // the shape when the group of "sp" closes, by which time both have been read.
    property_name_.clear();
    property_value_.clear();
  }

  void BeginShape() {
    // Asked before Begin, which sets this same destination for the new shape.
    const bool is_member = Now().destination == Destination::Shape;
    if (shapes_.size() >= kDeepestShape || !Begin(Begun::Shape, Destination::Shape)) {
      Now().destination = Destination::Nowhere;
      return;
    }
    // The shape keeps a pointer to its group. Adding at the end of a deque doesn't move the
    // elements that are there, so the pointer stays good.
    shapes_.emplace_back(is_member ? &shapes_.back() : nullptr);
  }

  void EndShape() {
    if (std::shared_ptr<const Picture> picture = shapes_.back().GetPictureInLine()) {
      stories_.back().AddPicture(std::move(picture), GetFormat());
    } else {
      // Members of a group are added to the story as well, each before the group itself, because
      // their braces close first.
      stories_.back().AddShape(shapes_.back().Finish());
    }
    shapes_.pop_back();
  }

  RtfScanner scanner_;
  Allowance& allowance_;
  Content content_;

  std::vector<Group> groups_;
  std::size_t groups_beyond_ = 0;
  bool follows_brace_ = false;
  bool follows_star_ = false;
  std::string bytes_;
  std::size_t fallback_left_ = 0;
  bool has_text_ = false;

  // Built from a part of content_, which therefore has to be declared above it.
  FontTable fonts_{content_.faces};
  std::int32_t default_font_ = 0;
  std::vector<COLORREF> colors_;
  COLORREF next_color_ = qvNoColor;

  std::deque<StoryBuilder> stories_{1};  // the body, and the boxes and notes that are open
  SectionState section_;
  BorderChoice border_;
  bool row_is_open_ = false;
  Story notes_;
  int note_count_ = 0;
  PageHeaders headers_;
  PageHeaders::Kind header_kind_ = PageHeaders::Kind::All;
  std::vector<Field> fields_;  // that are open, from the outermost

  std::optional<PictureReader> picture_;
  std::deque<ShapeReader> shapes_;
  std::string property_name_;
  std::string property_value_;
};

}  // namespace

bool IsRtf(std::string_view file) {
  if (!file.starts_with('{')) return false;
  // If nothing but blanks follows the brace, the search finds no position; the minimum turns that
  // into an empty rest, where substr would throw.
  return file.substr(std::min(file.find_first_not_of(' ', 1), file.size())).starts_with("\\rtf");
}

Content ReadRtf(std::string_view file, Allowance& allowance) {
  return RtfReader(file, allowance).Read();
}

}  // namespace rtf_import
