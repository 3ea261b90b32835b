// A font of a document: which glyph, which width and which character stand behind a code. Type 1,
// TrueType and Type 3 fonts have codes of one byte; a Type 0 font has longer ones, and a
// descendant font that knows the glyphs.
//
// What a font is made of is read when it is first drawn or measured. Who changes its dictionary
// calls UpdateEncoding afterwards.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "fonts/codes/font_codes.h"
#include "fonts/codes/font_encoding.h"
#include "fonts/font_descriptor.h"
#include "fonts/line_font.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/made_once.h"

// The numbers are seen by hosts.
enum class FontKind : std::int32_t {
  Type1 = 0,
  TrueType = 1,
  Type3 = 2,
  Type0 = 3,
  CIDFontType0 = 4,  // glyphs from a CFF program
  CIDFontType2 = 5,  // from a TrueType program
};
std::string_view qvPDFFontSubtypeName(FontKind kind);
// A width given in em as dictionaries have it: in thousandths.
qvVariant qvPDFWidth(double em);

enum class FontEmbedding { None, Subset, Whole };

class qvPDFFont : public qvPDFResource, public IqvLineFont {
 public:
  qvPDFFont();
  ~qvPDFFont() override;
  std::span<const DictionaryEntries> GetKeyTable() const override;
  ResourceType GetResourceType() const override { return ResourceType::Font; }
  void Clear() override;

  // ---- Keys of the dictionary ----
  qvName Name;
  qvName BaseFont;
  std::int32_t FirstChar = 0;
  std::int32_t LastChar = 0;
  CVariantArray Widths;  // from FirstChar on
  qvPDFLink<qvPDFFontDescriptor> FontDescriptor;
  qvPDFLink<qvPDFFontEncoding> Encoding;
  qvPDFLink<qvPDFFontEncoding> ToUnicode;
  qvPDFObjArray<qvPDFFont> DescendantFonts;
  qvPDFLink<CIDSystemInfo> SystemInfo;
  double DW = 1000;
  CVariantArray W;
  CVariantArray DW2;
  CVariantArray W2;
  qvVariant CIDToGIDMap;
  qvArray<double> FontMatrix;  // of Type 3 fonts
  qvArray<double> FontBBox;
  qvPDFLink<qvPDFCoreObject> CharProcs;

  FontKind GetKind() const;
  // What kind the font itself or its descendant is.
  bool IsFontKind4() const { return GetDescendant().GetKind() == FontKind::CIDFontType0; }
  bool IsFontKind5() const { return GetDescendant().GetKind() == FontKind::CIDFontType2; }
  // The descendant of a Type 0 font; other fonts themselves.
  qvPDFFont& GetDescendant();
  const qvPDFFont& GetDescendant() const { return const_cast<qvPDFFont*>(this)->GetDescendant(); }
  // The name of the base font, with the tag of a subset.
  std::string GetBaseName() const;

  // ---- Size ----
  // The same font at another size. All sizes share what stands behind the codes.
  qvRef<qvPDFFont> AtSize(float points);
  void SetSize(float points) { size_ = points; }
  // How an appearance wants its lines.
  void SetLines(bool underlined, bool struck_out) {
    is_underlined_ = underlined;
    is_struck_out_ = struck_out;
  }
  // The font of the document that this one is a size of; itself when it is none.
  qvPDFFont& GetRoot() { return parent_ ? parent_->GetRoot() : *this; }
  const qvPDFFont& GetRoot() const { return parent_ ? parent_->GetRoot() : *this; }

  // ---- Codes and text ----
  // Are the codes characters? Else they mean something in this font only, and DecodeStringW tells
  // what.
  bool TakesText() const { return GetCodes().TakesText(); }
  // Wide strings hold one code in each unit.
  std::vector<Code> ReadCodes(const qvString& codes) const override;
  // Codes of a string in a page's content. Appends to a list that the caller keeps for many runs.
  void ReadCodes(std::string_view bytes, std::vector<Code>& codes) const;
  // How many bytes the first code of such a string takes.
  std::size_t GetCodeLength(std::string_view bytes) const;
  // True for the first codes of this font among which one has a glyph in no face, so that whoever
  // draws them says so once.
  bool FirstMissesGlyph(std::span<const Code> codes) const;
  void AppendText(std::uint32_t code, std::u16string& text) const;
  // True where nobody knows what the codes say, because this machine has no poppler-data.
  bool LacksMap() const { return GetCodes().LacksMap(); }
  std::u16string DecodeStringW(const qvString& codes) const;
  // The code that stands for a character; false when the font has none.
  bool LookupCharCode(char32_t character, std::uint32_t& code) const;
  // A character's code, but only where the font really shows it: subsets have codes without glyphs.
  // For strings of codes, so none beyond 16 bits. The hyphen may be known as a soft one only.
  std::optional<char16_t> FindShownCode(char32_t character) const;
  // Many files name an Arabic letter alike in all its forms. Which form a glyph is, only the text
  // of the document tells; FindShownCode then knows it.
  void LearnLetterForm(char16_t form, std::uint32_t code) const;
  // The bytes that show a text. Characters that the font doesn't have are left out and make the
  // answer false.
  bool EncodeText(std::u16string_view text, std::string& bytes) const;
  // The bytes by which page contents show the codes. A font that is written with the glyphs in use
  // only learns here which these are.
  std::string GetBytes(std::span<const Code> codes) const;
  // The width of one code, in em along the line.
  float GetAdvance(std::uint32_t code) const { return GetCodes().GetGlyph(code).advance; }
  // The code's glyph in the face that draws the font; 0 when there is none.
  std::uint32_t GetGlyphIndex(std::uint32_t code) const;

  // ---- Drawing ----
  void LayoutGlyphRun(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                      std::span<const Code> codes, std::span<const qvPointF> places) const override;
  float GetSize() const override { return size_; }
  float GetAscent() const override;
  float GetDescent() const override;
  bool IsUpright() const override { return GetCodes().IsVertical(); }
  bool IsBold() const override;
  bool IsItalic() const;
  // How large its letters look, in em: 1, but for Type 3 fonts, whose makers choose any unit.
  float GetApparentEm() const;
  bool IsUnderlined() const override { return is_underlined_; }
  bool IsStruckOut() const override { return is_struck_out_; }

  // The face that draws the font; null for Type 3 fonts, and when the machine has no fonts.
  const std::shared_ptr<const qvFontFace>& GetFace() const { return GetCodes().GetProgram().face; }

  // ---- Font programs (font_program.cpp) ----
  // The embedded program; null when there is none.
  qvFontFace::Data GetFontProgramData() const;
  // Embeds a program, in the descendant of a composite font.
  void SetInnermostProgram(Bytes program);
  // Adds widths and the way back to text where the dictionary has none: from the program, and from
  // the names of the encoding.
  void BuildGlyphInfo();
  // The program as other applications take it: the stored bytes (`whole`), or a complete OpenType
  // font written anew, whose glyphs have the numbers that GetGlyphIndex answers. Empty when there
  // is none.
  Bytes WriteFontProgram(bool whole) const;
  // May the glyphs be named by their numbers in such a program, or must they be drawn as paths?
  bool CanWriteAsGlyphs() const;

  // ---- What goes into saved files (font_embedding.cpp) ----
  // Widths and codes always stay. Of a composite font, the codes that the document shows are
  // needed.
  using ShownCodes = std::set<std::uint32_t>;
  // Fonts whose glyphs are drawn by the document itself count as embedded.
  virtual bool IsEmbedded() const;
  // Embeds the face that draws the font when there is no program yet, as archives ask for. False
  // when that can't be done.
  virtual bool EmbedSubstitute(const ShownCodes& shown = {});
  // False, and nothing changes, when the text would not stay what it is.
  virtual bool SetEmbedding(FontEmbedding embedding, const ShownCodes& shown);
  // Do exports take the whole program, too? Only where that was asked for.
  bool IsWhole() const { return GetRoot().is_whole_; }
  void SetWhole(bool whole) { is_whole_ = whole; }

  // Is the other object the same font? Names of resources and subset tags don't count.
  bool IsSameResource(const qvPDFResource& other) const override;
  // Does the font, or its descendant, have the name, with or without the tag of a subset?
  bool MatchesName(std::string_view name) const;

  // Forgets what was read of the dictionary.
  void UpdateEncoding() { codes_.reset(); }

  // ---- For the code tables ----
  qvVariant Resolve(const qvVariant& value) const;
  qvCMap::Ref GetToUnicode();
  float GetWidthScale() const;  // from the glyph space of a Type 3 font to em
  Bytes ReadGlyphNumbers();     // the stream CIDToGIDMap; empty when the numbers are the same

 protected:
  const qvFontCodes& GetCodes() const;
  virtual std::shared_ptr<const qvFontCodes> MakeCodes() { return qvFontCodes::Make(*this); }
  // The way from codes of so many bytes to their texts, for readers.
  void SetToUnicode(const std::map<std::uint32_t, std::u16string>& texts, int code_length);
  // Puts a tag like "ABCDEF+" before its names, in place of the one that they have.
  void SetSubsetTag(std::string_view tag);

 private:
  std::optional<char16_t> LookForShownCode(char32_t character) const;
  bool HasSubsetTag() const;
  bool EmbedByNames(bool whole);
  bool EmbedByCIDs(const ShownCodes& shown, bool whole);
  bool EmbedInstalledByCIDs(const ShownCodes& shown);
  bool RemoveProgram();
  bool NameAllCodes();
  qvPDFFontDescriptor& NeedDescriptor();
  qvMatrix GetFontMatrix() const;
  float GetBoxEdge(std::size_t edge) const;
  void SetSimpleWidths();
  void SetCompositeWidths();
  void DrawProcedures(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                      std::span<const Code> codes, std::span<const qvPointF> places) const;

  float size_ = 12;
  bool is_underlined_ = false;
  bool is_struck_out_ = false;
  bool is_whole_ = false;
  mutable bool has_missed_glyph_ = false;
  qvRef<qvPDFFont> parent_;
  mutable std::shared_ptr<const qvFontCodes> codes_;
  mutable qvMadeOnce has_codes_;
};
