// For tests of joining: words on a sample page, the texts that they are, and how a save looks.
#pragma once

#include "tests/managed/sample_page.h"

inline std::string At(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj ");
}

// Its font /E says of some codes that they are these characters: "1 beginbfchar <20> <00A0>".
inline IqvDocument OpenWithNamedCodes(const std::string& content, const std::string& names) {
  const std::string to_unicode =
      MakeStream("begincmap 1 begincodespacerange <00> <ff> endcodespacerange " + names +
                 " endbfchar endcmap");
  return SamplePage{
      .content = content,
      .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>", to_unicode},
      .fonts = "/E 10 0 R"}
      .Open();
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
