// For tests of joining: words on a sample page, the texts that they are, and how a save looks.
#pragma once

#include "tests/managed/sample_page.h"

inline std::string At(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj ");
}

// From the lowest one on.
inline std::vector<std::string> PageTextsOf(const IqvPage& page) {
  std::vector<std::string> texts;
  for (const IqvObject& object : page.Objects()) {
    if (object.Type() == qvObjectTypeText)
      texts.push_back(object.Attribute("Text").Value().ToString());
  }
  return texts;
}

inline Picture PictureOf(IqvDocument& document) {
  return SavedFile(document).Show(Reader::Poppler);
}
