// A font of a page as a reader has to name it who doesn't get its program: by a face that other
// machines have too, with the widths of that face, so that text can be fitted to its true length.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "fonts/font.h"
#include "fonts/sign_fonts.h"

// As RTF and workbooks number them.
enum class qvFontFamily : std::uint8_t { Unknown, Roman, Swiss, Modern, Script };
qvFontFamily qvFamilyOfFont(const qvPDFFont* font);
// A face that only stands in here for one that is common elsewhere gives way to that one's name.
std::u16string qvCommonFaceName(std::u16string_view name, const qvPDFFont* font);

class qvDrawnFont {
 public:
  explicit qvDrawnFont(const qvPDFFont& font);

  // In em, in the named face; 0 for a character that it lacks.
  float GetAdvance(char32_t character) const;

  std::u16string name;  // comes from a document: whoever writes it escapes it
  qvFontFamily family = qvFontFamily::Unknown;
  qvSigns signs = qvSigns::None;  // of the document's font
  bool bold = false;
  bool italic = false;
  // In em. The heights are those of the named face, the blank is that of the document's font.
  float ascent = 0.9f;
  float descent = 0.22f;
  float blank_width = 0.25f;

 private:
  std::shared_ptr<const qvFontFace> face_;
};
