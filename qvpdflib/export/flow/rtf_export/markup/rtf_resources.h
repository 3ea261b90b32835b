// What the pages of an RTF file share. Its fonts and colours stand at its beginning and are named
// by their numbers, which they get with the first page that needs them.
#pragma once

#include <map>
#include <string>

#include "core/text/known_words.h"
#include "export/flow/rtf_export/text/page_text_dc.h"

class qvRtfResources {
 public:
  explicit qvRtfResources(std::u16string_view default_face);

  void Add(const qvPageText& text);
  // 0, the default, for what was never added.
  std::size_t GetFontIndex(const qvDrawnFont& font) const;
  std::size_t GetColorIndex(COLORREF color) const;
  std::size_t GetColorIndex(const qvDrawnStyle& style) const;
  const qvKnownWords& GetKnownWords() const { return words_; }
  // The tables of fonts and colours.
  std::string Format() const;

 private:
  void Add(const qvTextBlock& block);
  void AddFace(const std::u16string& name, qvFontFamily family);
  void AddColor(COLORREF color);

  std::map<std::u16string, std::size_t> fonts_;
  std::map<COLORREF, std::size_t> colors_;
  std::string font_entries_;
  std::string color_entries_;
  qvKnownWords words_;
};
