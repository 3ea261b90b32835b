// What stands behind the codes of a font: glyphs, widths and text. It is made once, when a font is
// first drawn or measured, and looks each code up when that is first met. Simple fonts have codes
// of one byte and go by names of glyphs, composite ones go by a character map, and fonts that the
// program makes itself have characters as their codes (face_font.cpp).
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "fonts/codes/cmap.h"
#include "platform/fonts/font_face.h"
#include "platform/fonts/installed_fonts.h"

class qvPDFFont;

// The face that draws a font: its own program, or what the machine has in its place.
struct qvFontProgram {
  std::shared_ptr<const qvFontFace> face;
  bool embedded = false;
  bool same_widths = true;  // a substitute made to the same measures
  bool slant = false;       // the style has to be imitated
  // The one that the face stands in for, where it has other measures.
  std::optional<qvStandardFont> standard = {};
};

class qvFontCodes {
 public:
  struct Glyph {
    std::uint32_t glyph = 0;  // number in the face; the code itself in a Type 3 font
    float advance = 0;        // em, along the line
    float narrowing = 1;      // a substitute's glyph that is wider than the document says
    float origin_x = 0;       // em, from the level to the upright origin
    float origin_y = 0;
    bool is_turned = false;   // clockwise by a right angle, as brackets are in columns
    bool is_empty = false;    // a blank that its font has no glyph for: nothing is drawn
    bool is_missing = false;  // no face has the character: a box is drawn
    // Where the glyph is from when the font's own face doesn't have it; else null.
    std::shared_ptr<const qvFontFace> other_face = {};
  };

  explicit qvFontCodes(qvFontProgram program) : program_(std::move(program)) {}
  virtual ~qvFontCodes() = default;

  static std::shared_ptr<const qvFontCodes> Make(qvPDFFont& font);

  const qvFontProgram& GetProgram() const { return program_; }
  virtual qvCMap::Code Next(std::string_view bytes) const = 0;
  // The same of bytes in a page's content: the way back from AppendBytes.
  virtual qvCMap::Code NextInContent(std::string_view bytes) const { return Next(bytes); }
  // Valid as long as the font: glyphs are kept.
  virtual const Glyph& GetGlyph(std::uint32_t code) const = 0;
  // Nothing is appended for a code without a text.
  virtual void AppendText(std::uint32_t code, std::u16string& text) const = 0;
  // Of the glyph, where the font goes by names.
  virtual std::string_view GetName(std::uint32_t /*code*/) const { return {}; }
  virtual std::uint32_t GetCID(std::uint32_t code) const { return code; }
  virtual bool IsVertical() const { return false; }
  // Is a character map that the document only names missing on this machine, so that nobody knows
  // what the codes say?
  virtual bool LacksMap() const { return false; }
  // Are the codes characters, so that any text is its own string of codes?
  virtual bool TakesText() const { return false; }
  // The bytes by which page contents show the code.
  virtual void AppendBytes(std::uint32_t code, std::string& bytes) const {
    bytes += static_cast<char>(code);
  }
  // The code that stands for a character; false when the font has none.
  virtual bool FindCode(char32_t character, std::uint32_t& code) const;
  // Whether new text may be shown with it. Where the document lists no width for a code, readers
  // take a common one, which has to be that of its glyph.
  bool HasUsableWidth(std::uint32_t code) const;
  // All codes that may mean something.
  virtual std::vector<std::uint32_t> ListCodes() const = 0;
  // Remembers for each character what qvPDFFont::FindShownCode finds.
  template <class Find>
  std::optional<char16_t> RememberShownCode(char32_t character, Find find) const {
    const auto known = shown_codes_.find(character);
    return known != shown_codes_.end() ? known->second
                                       : shown_codes_.emplace(character, find()).first->second;
  }

 protected:
  // Is the code among those whose widths the document lists?
  virtual bool HasListedWidth(std::uint32_t /*code*/) const { return true; }
  // Blanks and control characters.
  static constexpr bool HasNoInk(char32_t character) {
    return character <= ' ' || (character >= 0x7F && character <= 0xA0);
  }
  // In em; 0 without a face.
  float AdvanceOf(const Glyph& glyph) const;
  float NarrowingOf(const Glyph& glyph) const;
  // Looks for a character that the face doesn't have in the machine's other ones.
  void FindElsewhere(char32_t character, Glyph& glyph) const;
  // What the font's own face says of one of its glyphs.
  void AppendCharacterOf(std::uint32_t glyph, std::u16string& text) const;

 private:
  // In a sorted list, which takes a fraction of a map's memory: some documents have thousands of
  // fonts.
  struct CodeOfCharacter {
    char32_t character;
    std::uint32_t code;
  };
  std::vector<CodeOfCharacter> ListCodesOfCharacters() const;

  qvFontProgram program_;
  mutable std::optional<std::unordered_map<std::uint32_t, char32_t>> characters_;  // by glyph
  mutable std::vector<std::shared_ptr<const qvFontFace>> other_faces_;
  mutable std::optional<std::vector<CodeOfCharacter>> codes_;  // sorted
  mutable std::unordered_map<char32_t, std::optional<char16_t>> shown_codes_;
};

// "ja", "zh-cn" for a character collection such as "Japan1"; empty for one of no language.
std::string_view qvLanguageOfCollection(std::string_view ordering);
// What the machine has for a simple or a descendant font, whether that has a program or not.
qvFontProgram qvFindSubstitute(const qvPDFFont& font);

std::shared_ptr<const qvFontCodes> qvMakeSimpleCodes(qvPDFFont& font, qvFontProgram program);
std::shared_ptr<const qvFontCodes> qvMakeCompositeCodes(qvPDFFont& font, qvFontProgram program);
