// One face of a font program, opened once and shared: outlines, widths, names and characters of
// its glyphs. Several threads may use the same face.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/geometry.h"

struct FT_FaceRec_;

// A glyph and where its origin stands on the page, in twips.
struct qvPlacedGlyph {
  std::uint32_t glyph = 0;
  float x = 0;
  float y = 0;
};

class qvFontFace {
 public:
  using Data = std::shared_ptr<const std::vector<std::uint8_t>>;

  // Null when the bytes hold no such face.
  static std::shared_ptr<const qvFontFace> FromMemory(Data program, int index = 0);
  // Files are opened once for the whole process.
  static std::shared_ptr<const qvFontFace> FromFile(const std::filesystem::path& file,
                                                    int index = 0);
  ~qvFontFace();

  // The same face with thicker strokes, for families that have no bold style: by the em, divided
  // by this number. Widths stay.
  std::shared_ptr<const qvFontFace> Emboldened(int part_of_em = 24) const;
  bool IsEmboldened() const;

  enum class Format { TrueType, CFF, Type1, Other };
  Format GetFormat() const;
  int GlyphCount() const;
  int UnitsPerEm() const;  // never 0
  // In units of the em, y upwards.
  int Ascent() const;
  int Descent() const;  // below the baseline: negative
  // Upwards too: the top edge is the smaller number.
  qvRect BoundingBox() const;
  std::string FamilyName() const;
  std::string StyleName() const;
  std::string PostScriptName() const;
  bool IsBold() const;
  bool IsItalic() const;
  bool IsFixedPitch() const;
  bool IsSymbolic() const;

  // Glyph numbers; 0 when there is none.
  std::uint32_t GlyphOfCharacter(char32_t character) const;
  std::uint32_t GlyphOfName(std::string_view name) const;
  // By the code in a certain character map of the program (3, 1 = Unicode; 3, 0 = symbol;
  // 1, 0 = the old 8-bit one).
  std::uint32_t GlyphOfCode(int platform, int encoding, std::uint32_t code) const;
  bool HasCharacterMap(int platform, int encoding) const;
  std::string GlyphName(std::uint32_t glyph) const;
  // The way back: the character of each glyph that has one, the first where there are several.
  std::unordered_map<std::uint32_t, char32_t> CharactersOfGlyphs() const;
  // The number by which this class knows a glyph, for each number in a character collection (CID);
  // empty for faces without such numbers. Bare CFF programs are asked by the CIDs themselves.
  std::unordered_map<std::uint32_t, std::uint32_t> GlyphsOfCIDs() const;

  // In units of the em, as designed (no hinting).
  double Advance(std::uint32_t glyph) const;
  // Shared and kept; an empty path for blanks and for glyphs that can't be read. In units of the
  // em, y upwards.
  qvPathRef Outline(std::uint32_t glyph) const;

  // The file's bytes, for embedding; null when they can't be read any more.
  Data GetProgram() const;
  // The engine's own handle, for the folders that read tables. Lock while using it.
  class Lock {
   public:
    explicit Lock(const qvFontFace& face);
    ~Lock();
    FT_FaceRec_* operator->() const;
    operator FT_FaceRec_*() const;

   private:
    const qvFontFace& face_;
  };

 private:
  struct State;
  explicit qvFontFace(std::unique_ptr<State> state);
  static std::shared_ptr<const qvFontFace> Make(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};
