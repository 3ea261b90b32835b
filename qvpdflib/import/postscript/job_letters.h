// The letters of a job's bitmap fonts. Each mask becomes a glyph of a Type 3 font, so that a page
// of them is text, in lines, and not thousands of images. The em of these fonts has a hundred
// samples.
#pragma once

#include "import/postscript/job_fonts.h"
#include "psinterpreter/output/records.h"

class qvPSJobLetters {
 public:
  explicit qvPSJobLetters(psMemory& memory) : charge_(memory) {}

  struct Letter {
    const qvPSJobFonts::Code* code;
    qvMatrix em_to_page;  // without a translation
  };
  // Empty for a mask that is no letter, or is too large for one.
  std::optional<Letter> Use(const psImageRecord& record);
  // Writes the fonts.
  void Finish();

 private:
  struct Glyph {
    int width = 0;  // samples, like the two below
    int height = 0;
    double left = 0;
    double bottom = 0;
    bool is_flipped = false;  // its first row is the lowest
    bool paints_ones = false;
    double advance = 0;  // em
    std::u16string text = {};
    Bytes samples = {};
  };
  struct Font {
    qvRef<qvPDFFont> font;
    std::map<std::uint32_t, Glyph> glyphs;
  };

  qvPSJobFonts::Code Add(Glyph glyph, std::uint32_t code_in_job);
  static void SetTexts(qvPDFFont& font, const std::map<std::uint32_t, Glyph>& glyphs);
  static Bytes WriteProcedure(const Glyph& glyph);

  psCharge charge_;
  std::vector<Font> fonts_;
  std::size_t last_ = 0;
  std::unordered_map<std::string, qvPSJobFonts::Code> codes_;  // by all that makes the glyph
};
