// What a document says about a font beside its widths: names, style, heights, and the font program
// when it is embedded.
#pragma once

#include "core/values/array.h"
#include "pdf/syntax/objects/core_object.h"
#include "platform/fonts/font_face.h"

// By which key, and which Subtype, a program stands in a file.
enum class FontFileKind { Type1, TrueType, CFF, CIDKeyedCFF, OpenType };
// What the bytes are.
FontFileKind qvDetectFontFile(ByteView program);

class qvPDFFontDescriptor : public qvPDFCoreObject {
 public:
  enum Flag : std::int32_t {
    FixedPitch = 1 << 0,
    Serif = 1 << 1,
    Symbolic = 1 << 2,
    Script = 1 << 3,
    Nonsymbolic = 1 << 5,
    Italic = 1 << 6,
    AllCap = 1 << 16,
    SmallCap = 1 << 17,
    ForceBold = 1 << 18,
  };

  qvPDFFontDescriptor() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  bool Has(Flag flag) const { return Flags & flag; }

  // Takes names, measures and style from a face.
  void SetFace(const qvFontFace& face);
  // Embeds a program in place of the one before.
  void SetProgram(Bytes program, FontFileKind kind);
  void RemoveProgram();

  // The embedded program, read once; null when there is none.
  qvFontFace::Data GetProgram();
  // The program as a face; null when it is missing or damaged.
  std::shared_ptr<const qvFontFace> GetFace();

  qvName FontName;
  qvString FontFamily;
  qvName FontStretch;
  double FontWeight = 0;
  std::int32_t Flags = 0;
  qvArray<double> FontBBox;  // in thousandths of an em, as all that follows
  double ItalicAngle = 0;    // degrees, negative when the font leans to the right
  double Ascent = 0;
  double Descent = 0;  // negative
  double Leading = 0;
  double CapHeight = 0;
  double XHeight = 0;
  double StemV = 0;
  double StemH = 0;
  double AvgWidth = 0;
  double MaxWidth = 0;
  double MissingWidth = 0;
  qvPDFLink<qvPDFCoreObject> FontFile;   // Type 1
  qvPDFLink<qvPDFCoreObject> FontFile2;  // TrueType
  qvPDFLink<qvPDFCoreObject> FontFile3;  // CFF or OpenType, by its Subtype

 private:
  void ForgetProgram();

  bool is_read_ = false;
  qvFontFace::Data program_;
  bool is_opened_ = false;
  std::shared_ptr<const qvFontFace> face_;
};
