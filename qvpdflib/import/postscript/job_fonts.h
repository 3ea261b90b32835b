// The PDF fonts of one job. Contents get a font and a code for each glyph as it comes; encodings,
// widths and programs are written once, when all glyphs are known.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "fonts/font.h"
#include "psinterpreter/fonts/font_program.h"

class qvPSJobFont : public qvPDFFont {
 public:
  using qvPDFFont::SetToUnicode;
};

class qvPSJobFonts {
 public:
  struct Code {
    qvRef<qvPDFFont> font;
    std::uint32_t value = 0;
    int length = 1;    // bytes
    double width = 0;  // in em, as the font says it
  };
  // Glyphs keep the code that the job has for them where that is free.
  const Code& Use(const std::shared_ptr<const psFontProgram>& program, const psGlyph& glyph,
                  std::uint32_t code_in_job);

  // Answers the names of the fonts whose programs turned out unreadable.
  std::vector<std::string> Finish();

 private:
  // Simple fonts have 256 codes, so a program may need more than one.
  struct Font {
    qvRef<qvPDFFont> font;
    std::map<std::uint32_t, const psGlyph*> glyphs;
    std::uint32_t first_free = 1;
  };
  struct Program {
    std::shared_ptr<const psFontProgram> source;
    std::vector<Font> fonts;
  };

  std::vector<Program> programs_;
  std::unordered_map<const psFontProgram*, std::size_t> places_;
  std::unordered_map<const psGlyph*, Code> codes_;
};
