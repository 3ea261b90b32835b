// The fonts that a document's own texts use, by their font keys (core/text/font_names.h). Whoever
// asks with the same key gets the same object, so its size can be changed for all; all keys that
// lead to one face share one font in the file.
//
// A document owns one of these, and so does who measures text without a document.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "core/text/font_names.h"
#include "fonts/face_font.h"

class qvAppearanceFonts {
 public:
  // Angle in tenths of a degree, horizontal scale in percent: texts that differ in them have fonts
  // of their own. Null for a key that can't be read, and on a machine without fonts.
  qvRef<qvPDFFont> Get(std::u16string_view key, int angle = 0, int horizontal_scale = 100);
  // One for each face that was asked for.
  std::vector<qvRef<qvPDFFont>> GetFontsInUse() const;
  // By the name of the face that was asked for, or of the one that the machine has for it.
  std::vector<qvRef<qvPDFFont>> FindAskedFor(std::u16string_view face_name) const;

 private:
  using Style = std::tuple<std::string, int, bool, bool>;  // file, face, thickened, slanted

  qvRef<qvFaceFont> GetFace(const qvFontRecord& record);

  std::map<std::tuple<std::u16string, int, int>, qvRef<qvPDFFont>> fonts_;
  std::map<Style, qvRef<qvFaceFont>> faces_;
};

// What a text object can ask for to get a font like this one, and the key for that.
qvFontRecord qvDescribeFont(const qvPDFFont& font);
std::u16string qvMakeFontKey(const qvPDFFont& font);
// 0 for a regular face, 1 for a bold one, 2 for italics, 3 for both.
std::size_t qvStyleOf(const qvFontRecord& font);
// Whether the key names the face and the style of the font, at whatever size.
bool qvDescribesFont(std::u16string_view key, const qvPDFFont& font);
