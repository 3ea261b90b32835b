// What the exporters to other formats ask of fonts: names, the disguise of embedded programs, and
// what helps a reader that doesn't have the font.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "core/values/map.h"
#include "fonts/font.h"
#include "pdf/syntax/objects/external_resource.h"

// The name of the installed font that stands for a name in a document.
std::u16string qvResolveInstalledFontName(std::u16string_view face_name);
// The same for an export that gives some fonts other names, by their PostScript names.
std::u16string qvResolveExportFontName(std::u16string_view face_name,
                                       const qvStringMap<qvString>& substitutions);
// Turns the codes of a font into their text; false, and nothing changes, when they are text.
bool qvDecodeFontText(qvString& text, const qvPDFFont* font);

// The font of signs that the engine draws with, to be embedded; null when the machine has none.
qvFontFace::Data qvLoadSymbolFontProgram();

// Disguises the first 32 bytes of a program with the digits of its name, a GUID, or undoes it.
// False, and nothing changes, when the name isn't of that form.
bool qvObfuscateFont(std::span<std::uint8_t> program, std::string_view guid_name);

struct zwFontSubstitutionData {
  explicit zwFontSubstitutionData(const qvPDFFont& font);

  std::string family;  // "swiss", "roman": the writer decides
  std::string character_set = "iso-8859-1";
  std::string panose;  // 20 hexadecimal digits, or empty
  bool fixed_pitch = false;
  bool may_be_installed = false;  // the program's licence lets others keep it,
  bool may_be_edited = false;     // or use it in documents that they change
  bool sans_serif = false;
  bool serif = false;
  bool symbol = false;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strike = false;
};

// A font that an export puts into its package as a file of its own.
class zwExternalFontResource : public zwExternalResource {
 public:
  zwExternalFontResource(std::u16string_view name, qvRef<qvPDFFont> font);

  qvPDFFont& GetFont() const { return *font_; }
  const qvFontFace::Data& GetProgram() const { return program_; }
  // The same font, and names that don't differ.
  bool IsSameName(const zwExternalResource& other) const override;

 private:
  qvRef<qvPDFFont> font_;
  qvFontFace::Data program_;
};
