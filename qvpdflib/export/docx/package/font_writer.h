// What the export knows of a font: the name by which runs ask for it, the measures that the layout
// goes by, and its program when that is embedded. The table of all of them becomes a part.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "fonts/font_export.h"

class DocxPartStore;
class zwDocxWriter;
struct zwDocxOptions;

enum class DocxFontKind : std::uint8_t { Unknown, Type1, Type2, Type3, TrueType };

// Twips; none is 0.
struct DocxReferenceWidths {
  int blank = 1;
  int narrow = 1;  // of the full stop
  int wide = 1;    // of "M"
  int mean = 1;
};

class zwDocxFontWriter {
 public:
  zwDocxFontWriter(const qvPDFFont& font, bool may_embed);

  // What a run with this text names: the font itself when it is embedded, else its substitute.
  const std::string& FaceName(std::u16string_view text) const;
  DocxFontKind Kind() const { return kind_; }
  // The face of this text has only signs, whatever their codes say.
  bool ShowsSigns(std::u16string_view text) const;
  // Its signs are bullets, though readers would see the letters that stand for them.
  bool IsEmbedded() const { return !program_.empty(); }
  bool HasBullets() const;
  bool IsBold() const { return substitution_.bold; }
  bool IsItalic() const { return substitution_.italic; }

  // ---- Measures, for letters that look so many points large ----
  DocxReferenceWidths ReferenceWidths(float size) const;
  // In parts of the size, both positive, and such that lines of the font don't overlap.
  float Ascent() const { return ascent_; }
  float Descent() const { return descent_; }
  // In parts of the size: how wide a character is in the face of this name, which a run has from
  // here. 0 when that doesn't have it, nothing when this machine doesn't have the face. Joined
  // Arabic letters are measured in the face that readers take for them.
  std::optional<float> ShownAdvance(char32_t character, const std::string& face_name) const;
  // Twips that bring a substitute nearer to the font.
  int SpacingAdjust() const { return spacing_adjust_; }
  int PositionAdjust() const { return position_adjust_; }

  // Only fonts that a run was built with are listed.
  void MarkUsed() { is_used_ = true; }

 private:
  friend class zwDocxFontTable;
  enum class NotEmbedded : std::uint8_t { Disabled, NoProgram, NotAllowed };

  void MeasureFace(const qvPDFFont& font);
  void MeasureWidths(const qvPDFFont& font);
  void MeasureHeights(const qvPDFFont& font);
  void PrepareProgram(const qvPDFFont& font, bool may_embed);
  void ResolveNames(const qvPDFFont& font);
  // Readers without the two fonts show their texts alike.
  bool IsEquivalentSubstitution(const zwDocxFontWriter& other) const;
  bool IsSameFont(const zwDocxFontWriter& other) const;
  void WriteDescription(zwDocxWriter& out, const std::string& face_name) const;

  std::string name_;
  std::string alt_name_;
  DocxFontKind kind_;
  zwFontSubstitutionData substitution_;
  Bytes program_;
  NotEmbedded reason_ = NotEmbedded::Disabled;
  bool is_used_ = false;

  // In parts of the size.
  float blank_ = 0, narrow_ = 0, wide_ = 0, mean_ = 0;
  float ascent_ = 0, descent_ = 0;
  int spacing_adjust_ = 0;
  int position_adjust_ = 0;
  struct ShownFace {
    std::shared_ptr<const qvFontFace> face;  // null when it isn't installed
    std::unordered_map<char32_t, float> advances = {};
  };
  std::shared_ptr<const qvFontFace> own_face_;                      // of an embedded font
  mutable std::unordered_map<std::string, ShownFace> shown_faces_;  // found on first use
};

class zwDocxFontTable {
 public:
  explicit zwDocxFontTable(const zwDocxOptions& options) : options_(options) {}

  // Fonts that can't be told apart share a writer. It lives as long as the table.
  zwDocxFontWriter& FindOrCreateFontWriter(const qvPDFFont& font);
  bool IsEmpty() const { return writers_.empty(); }
  // The whole part, for the faces that styles name; the programs become parts of their own.
  void WriteFontTable(zwDocxWriter& out, DocxPartStore& parts,
                      const std::set<std::string>& face_names) const;

 private:
  zwDocxFontWriter* MakeUniqueName(zwDocxFontWriter& writer);

  const zwDocxOptions& options_;
  std::deque<zwDocxFontWriter> writers_;
  std::unordered_map<std::string, zwDocxFontWriter*> by_name_;
  std::unordered_map<const qvPDFFont*, std::pair<qvRef<qvPDFFont>, zwDocxFontWriter*>> by_font_;
};
