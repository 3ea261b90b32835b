// Rich text: a plain text, and the format of each of its characters. It is the value of every
// object that shows text. A text with one format costs little more than its characters; copies and
// parts share what they can, so pass and keep it by value.
//
// Every character has exactly one format. Searching is a matter of GetPlainText().
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/text/font_names.h"
#include "core/text/string.h"

class qvIOBasic;
class qvPDFFont;
class qvStoredTextNames;

// The numbers stand in files, and hosts use them.
enum class TextAttribute : std::int32_t {
  Bold = 0,
  Underline = 1,
  Italic = 2,
  Colour = 3,  // 0x00BBGGRR
  Size = 4,    // points x 10000
  Name = 5,    // the number of a text (rich_text_names.h): the target of a link
  StrikeOut = 6,
  Highlight = 7,  // a colour; -1 = none
};
inline constexpr int kTextAttributes = 8;

// The format of a run of characters, as it is stored: which attributes are set, and their values.
struct TextFormat {
  std::uint32_t set = 1u << static_cast<int>(TextAttribute::Colour);
  std::array<std::int32_t, kTextAttributes> values{0, 0, 0, 0, 120000, -1, 0, -1};

  bool Has(TextAttribute attribute) const { return set >> static_cast<int>(attribute) & 1; }
  std::int32_t Get(TextAttribute attribute) const {
    return values[static_cast<std::size_t>(attribute)];
  }
  // Switched off, an attribute with a value stays set to its default.
  void Set(TextAttribute attribute, std::int32_t value, bool on = true);
  // Size, weight, slant and lines; the record has no name.
  qvFontRecord GetFont() const;
  // The number of a font that the text has beside its usual one; 0 = whichever has that style. It
  // stands above the attributes, and markup doesn't tell it.
  std::size_t GetFace() const { return set >> 8 & most_faces; }
  void SetFace(std::size_t face) {
    set = (set & ~(most_faces << 8)) | (static_cast<std::uint32_t>(face) & most_faces) << 8;
  }
  static constexpr std::uint32_t most_faces = 0xFF;
  // How far it stands above the line, in em of its own size; below 0 for what is lowered. Markup
  // doesn't tell that either.
  float GetRise() const { return static_cast<float>(GetStoredRise()) / rises_in_em; }
  void SetRise(float em);                                 // most_rise at most
  bool IsRaised() const { return GetStoredRise() != 0; }  // or lowered
  static constexpr float most_rise = 3;

  friend bool operator==(const TextFormat&, const TextFormat&) = default;

 private:
  static constexpr float rises_in_em = 10'000;
  std::int16_t GetStoredRise() const { return static_cast<std::int16_t>(set >> 16); }
};

// A run as it is stored, 44 bytes.
struct FormatInfo {
  std::int32_t first = 0;
  std::int32_t last = -1;  // inclusive
  TextFormat format;
};
static_assert(sizeof(FormatInfo) == 44);

// Where an attribute begins or ends, for those who write markup.
struct FormatTag {
  TextAttribute attribute;
  std::int32_t value;
  bool opens;
  std::int32_t first;  // the first character of the run that begins here; -1 for an end
  std::int32_t last;   // the last character of the run

  friend bool operator==(const FormatTag&, const FormatTag&) = default;
};

class FString {
 public:
  FString() = default;
  explicit FString(qvString text, const TextFormat& format = {}) {
    SetTextWithRuns(std::move(text), format);
  }
  void SetPlainText(qvString text) { SetTextWithRuns(std::move(text), {}); }
  // Sets the text, all of it in one format.
  void SetTextWithRuns(qvString text, const TextFormat& format);
  void Clear() { *this = FString(); }

  // ---- Reading ----
  const qvString& GetPlainText() const { return text_; }
  int GetLength() const { return text_.GetLength(); }
  bool IsEmpty() const { return text_.IsEmpty(); }
  bool IsUnicode() const { return text_.IsUnicode(); }
  char16_t GetAt(int index) const { return text_.GetAt(index); }
  // The part of the text that lies inside, with its formats.
  FString Mid(int start, int count) const;
  // From start up to the next delimiter.
  FString GetWordAt(int start, std::u16string_view delimiters) const;

  // ---- Runs ----
  // A text that was read without formats has no runs.
  int GetRunCount() const { return static_cast<int>(runs_.View().size()); }
  // An index that doesn't exist throws qvResultException.
  FormatInfo GetRun(int index) const;
  // The run of a character; -1 outside the text and without runs.
  int FindRun(int position) const;
  // The default format outside the text and without runs.
  const TextFormat& GetFormatAt(int position) const;
  // What text looks like that takes the place of so many characters, or is put in between others:
  // as the first of these, or the character before it. It is raised only in place of raised ones
  // or among them: what is typed behind the number of a footnote goes on as before it.
  const TextFormat& GetFormatForNew(int first, int replaced = 0) const;
  // 0 outside the text and without runs.
  std::int32_t GetAttributeValueAt(TextAttribute attribute, int position) const;
  // Has every run of the range the attribute?
  bool HasAttributeInRange(TextAttribute attribute, int first, int last) const;
  // ... and with the same value?
  bool IsAttributeUniform(TextAttribute attribute, int first, int last) const;
  // Does any run have it, and with a value other than -1?
  bool UsesAttribute(TextAttribute attribute) const;
  // The first run with the attribute, from that of the position on; -1 when there is none.
  int FindRunWithAttribute(int position, TextAttribute attribute) const;

  // 0, or -1 when the range (last is inclusive) isn't inside the text.
  int SetAttribute(int first, int last, TextAttribute attribute, std::int32_t value,
                   bool on = true);
  // Size, style and colour over the whole text; the name of the font is not a matter of formats.
  void ApplyFont(const qvFontRecord& font, std::int32_t colour);
  // Of the whole text, in which raised signs stay as much smaller than the others as they were.
  void SetSize(std::int32_t size);
  // Each run with the number n (TextFormat::GetFace) gets the n-th of these, or 0.
  void RenumberFaces(std::span<const std::size_t> faces);
  // Joins neighbours with the same format.
  void CompactRuns();

  // ---- Editing ----
  // Text without formats gets that of GetFormatForNew.
  // Answers the new length.
  int Insert(int position, const FString& text);
  int InsertText(int position, const qvString& text);
  int AppendText(const FString& text) { return Insert(GetLength(), text); }
  int AppendPlain(const qvString& text) { return InsertText(GetLength(), text); }
  void DeleteRange(int first, int count);
  void SetCharAt(int index, char16_t character);
  // Replaces the first one at or after start and answers its place, or -1.
  int Replace(int start, const qvString& old_text, const qvString& new_text,
              bool case_sensitive = true);
  // Every one; answers their number.
  int ReplaceChar(char16_t old_character, char16_t new_character);
  // Answer how many blanks went.
  int TrimLeadingBlanks();
  int TrimTrailingBlanks();
  // Turns the codes of a font into characters. False when they are characters already.
  bool DecodeWithFont(const qvPDFFont& font);

  // ---- Advances ----
  // What is added to the advance of each character, in em; empty when nothing is.
  std::span<const float> GetAdvances() const { return advances_.View(); }
  void CopyFloatArrayFrom(std::span<const float> advances);

  // ---- Codes ----
  // For each character the codes by which a page shows it, where its font would answer others;
  // empty ones where it answers the same, and none at all where that holds for all of them. Editing
  // a character of a ligature dissolves that.
  std::span<const std::u16string> GetCodes() const { return codes_.View(); }
  void SetCodes(std::vector<std::u16string> codes);
  // Of the further characters of a ligature.
  static bool IsShownByFormer(std::u16string_view codes) { return codes == kShownByFormer; }
  static constexpr std::u16string_view kShownByFormer = u"\uFFFF";

  // ---- Forms (rich_text_forms.cpp) ----
  // "ans:<b>8-bit text</b>" or u"u:<b>wide text</b>". The text's own "<", ">" and "\" are the
  // control characters 2, 3 and 4 there. Without tags, the prefix and the plain text.
  qvString BuildFormattedText(bool with_tags = true) const;
  // An 8-bit string may also hold the bytes of a wide form, or begin with "a:" as in documents.
  // Sizes of old documents are smaller by a factor of 100.
  void ParseFormattedText(const qvString& tagged, bool has_tags = true, bool old_sizes = false);

  // The records of documents; answers the bytes written.
  std::size_t Save(qvIOBasic& stream, qvStoredTextNames& names) const;
  // False when the data is damaged; the text is then what could be read.
  bool Load(qvIOBasic& stream, int version, const qvStoredTextNames& names);

  // Begin and end of each attribute, well nested. Defaults are left out unless asked for. Joined,
  // an attribute goes on from one run to the next where it can.
  std::vector<FormatTag> CollectRunSegments(bool include_defaults, bool join) const;

  // The value that a text stands for in tags; -1 for attributes without a value.
  static std::int32_t EncodeAttributeValue(TextAttribute attribute, const qvString& value);

 private:
  // Where a run begins. It ends before the next one or with the text, so texts of any length share
  // the run of their format, and typing doesn't touch it.
  struct Run {
    std::int32_t first = 0;
    TextFormat format;
  };

  // A list shared by copies until one of them changes it.
  template <class T>
  class SharedList {
   public:
    std::span<const T> View() const {
      return items_ ? std::span<const T>(*items_) : std::span<const T>();
    }
    bool IsEmpty() const { return !items_; }
    std::vector<T>& Edit() {
      if (!items_) {
        items_ = std::make_shared<std::vector<T>>();
      } else if (items_.use_count() > 1) {
        items_ = std::make_shared<std::vector<T>>(*items_);
      }
      return *items_;
    }
    void Set(std::vector<T> items) {
      items_ = items.empty() ? nullptr : std::make_shared<std::vector<T>>(std::move(items));
    }
    void SetPart(const SharedList& all, int start, int count) {
      if (all.IsEmpty()) return;
      const auto inside =
          all.View().subspan(static_cast<std::size_t>(start), static_cast<std::size_t>(count));
      Set({inside.begin(), inside.end()});
    }
    // Into a list of so many items, or none, so many others, or none.
    void Insert(int position, int length, const SharedList& others, int count) {
      if (IsEmpty() && others.IsEmpty()) return;
      std::vector<T>& items = Edit();
      items.resize(static_cast<std::size_t>(length));
      std::vector<T> added(others.View().begin(), others.View().end());
      added.resize(static_cast<std::size_t>(count));
      items.insert(items.begin() + position, added.begin(), added.end());
    }
    void Erase(int first, int count) {
      if (IsEmpty()) return;
      std::vector<T>& items = Edit();
      items.erase(items.begin() + first, items.begin() + first + count);
    }

   private:
    std::shared_ptr<std::vector<T>> items_;
  };
  using Runs = SharedList<Run>;

  static const Runs& DefaultRuns();
  std::vector<Run>& EditRuns();
  std::size_t SplitRun(std::vector<Run>& runs, int position) const;
  static void JoinRuns(std::vector<Run>& runs, std::size_t first, std::size_t last);
  void InsertRuns(int position, std::span<const Run> inserted, int count);
  void SetRuns(std::span<const FormatInfo> stored);
  template <class Question>
  bool AllRuns(int first, int last, Question question) const;
  void DissolveLigatureAt(int position);
  // For a character that another one takes the place of.
  void DropCodeAt(int index);

  qvString text_;
  Runs runs_;                   // the first one begins at 0; none in an empty text
  SharedList<float> advances_;  // none, or one for each character
  SharedList<std::u16string> codes_;
};
