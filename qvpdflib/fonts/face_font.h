// A font that the program makes, from a face of the machine or from a font program that another
// format brought along. Text is written with it as it is; the document gets the glyphs that were
// used, as a font of its own.
#pragma once

#include "fonts/font.h"

class qvFaceFont : public qvPDFFont {
 public:
  enum class Codes {
    Characters,
    Glyphs,  // numbers of glyphs, as XPS pages have them
  };
  struct Options {
    Codes codes = Codes::Characters;
    bool slant = false;                  // the face has no italic style
    bool thickened = false;              // it is a qvFontFace::Emboldened
    std::string subset_tag = "AAAAAA+";  // goes before the name in the file
  };

  qvFaceFont(std::shared_ptr<const qvFontFace> face, Options options);

  // What a glyph says, where the font doesn't know it itself: ligatures, say.
  void SetGlyphText(std::uint32_t glyph, std::u16string_view text);

  // Writes the glyphs that GetBytes was asked for until now.
  bool WriteContent(StreamWrapper& stream) override;
  bool IsSameResource(const qvPDFResource& other) const override { return this == &other; }

  bool IsEmbedded() const override { return embedding_ != FontEmbedding::None; }
  bool EmbedSubstitute(const ShownCodes& shown = {}) override;
  // Only a face that readers can have installed as it is can be left out. Should a text need a
  // glyph of another face later, the font is embedded after all.
  bool SetEmbedding(FontEmbedding embedding, const ShownCodes& shown) override;

 protected:
  std::shared_ptr<const qvFontCodes> MakeCodes() override;

 private:
  class FaceCodes;

  bool CanBeLeftOut() const;
  bool BuildProgram();

  Options options_;
  std::shared_ptr<const FaceCodes> face_codes_;
  FontEmbedding embedding_ = FontEmbedding::Subset;
  std::size_t written_glyphs_ = 0;
};
