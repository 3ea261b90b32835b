#include "export/flow/rtf_export/markup/rtf_resources.h"

#include <algorithm>
#include <cmath>

#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/rounding.h"

namespace {

// Text has no opacity here: it gets the colour that it has on white paper.
COLORREF ColorOnWhite(const qvDrawnStyle& style) {
  const auto mixed = [&](int shift) {
    const auto own = static_cast<float>(style.color >> shift & 255);
    return qvRounded(std::lerp(255.0f, own, std::clamp(style.opacity, 0.0f, 1.0f)));
  };
  return qvRGB(mixed(0), mixed(8), mixed(16));
}

}  // namespace

qvRtfResources::qvRtfResources(std::u16string_view default_face) {
  AddFace(std::u16string(default_face), qvFontFamily::Unknown);
  AddColor(0);
}

void qvRtfResources::Add(const qvPageText& text) {
  for (const qvTextBlock& block : text.blocks)
    Add(block);
  for (const qvDrawnTable& table : text.tables) {
    for (const qvDrawnTable::Row& row : table.rows) {
      for (const qvDrawnTable::Cell& cell : row.cells) {
        Add(cell.text);
        AddColor(cell.look.border_color);
        AddColor(cell.look.background);
      }
    }
  }
}

void qvRtfResources::Add(const qvTextBlock& block) {
  std::u16string text;
  for (const qvTextBlock::Row& row : block.rows) {
    for (const qvDrawnLine& piece : row.pieces) {
      text += (&piece == row.pieces.data() ? u'\n' : u' ') + piece.GetText();
      for (const qvDrawnRun& run : piece.runs) {
        AddFace(run.style.font->name, run.style.font->family);
        AddColor(ColorOnWhite(run.style));
      }
    }
  }
  words_.Read(text);
}

void qvRtfResources::AddFace(const std::u16string& name, qvFontFamily family) {
  constexpr std::string_view families[] = {"\\fnil", "\\froman", "\\fswiss", "\\fmodern",
                                           "\\fscript"};
  const auto [font, is_new] = fonts_.try_emplace(name, fonts_.size());
  if (!is_new) return;
  // A semicolon ends the name, however it is written.
  std::u16string plain = name;
  std::ranges::replace(plain, u';', u' ');
  font_entries_ += '{' + qvRtfWord("f", font->second) +
                   std::string(families[static_cast<std::size_t>(family)]) + ' ' +
                   qvEscapeRtf(plain) + ";}";
}

void qvRtfResources::AddColor(COLORREF color) {
  if (color == qvNoColor || !colors_.try_emplace(color & 0xFFFFFF, colors_.size() + 1).second)
    return;
  color_entries_ += qvRtfWord("red", color & 255) + qvRtfWord("green", color >> 8 & 255) +
                    qvRtfWord("blue", color >> 16 & 255) + ';';
}

std::size_t qvRtfResources::GetFontIndex(const qvDrawnFont& font) const {
  const auto found = fonts_.find(font.name);
  return found == fonts_.end() ? 0 : found->second;
}

std::size_t qvRtfResources::GetColorIndex(COLORREF color) const {
  const auto found = colors_.find(color & 0xFFFFFF);
  return found == colors_.end() ? 0 : found->second;
}

std::size_t qvRtfResources::GetColorIndex(const qvDrawnStyle& style) const {
  return GetColorIndex(ColorOnWhite(style));
}

std::string qvRtfResources::Format() const {
  return "{\\fonttbl" + font_entries_ + "}\r\n{\\colortbl;" + color_entries_ + "}\r\n";
}
