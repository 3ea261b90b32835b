// Plain text as the same content that is read from RTF.
#include "export/flow/rtf_import/reading/readers.h"
#include "export/flow/rtf_import/reading/story_builder.h"
#include "platform/text.h"

namespace rtf_import {

namespace {

std::u16string DecodePlainText(std::string_view file) {
  if (file.starts_with("\xFF\xFE"))
    return DecodeText(file.substr(2), TextEncoding::UTF16LittleEndian);
  if (file.starts_with("\xFE\xFF")) return DecodeText(file.substr(2), TextEncoding::UTF16BigEndian);
  if (file.starts_with("\xEF\xBB\xBF")) return UTF8ToWide(file.substr(3));
  const std::u16string text = UTF8ToWide(file);
  return WideToUTF8(text) == file ? text : Windows1252ToWide(file);
}

}  // namespace

Content ReadPlainText(std::string_view file, Allowance& allowance) {
  allowance.Take(file.size() * 4);
  const std::u16string text = DecodePlainText(file);
  const CharacterFormat format{.size = 20};
  StoryBuilder story;
  for (std::u16string_view rest = text; !rest.empty();) {
    allowance.Take(sizeof(Block) + sizeof(Run));
    const std::u16string_view line = rest.substr(0, rest.find_first_of(u"\r\n\f"));
    rest.remove_prefix(line.size());
    const bool ends_page = rest.starts_with(u'\f');
    rest.remove_prefix(rest.starts_with(u"\r\n") ? 2 : rest.empty() ? 0 : 1);
    story.AddText(line, format);
    if (!ends_page || !line.empty()) story.EndParagraph({}, format, 0);
    if (ends_page && !rest.empty()) story.AddBreak(Break::Page);
  }

  Content content;
  content.faces = {u"Courier New"};
  // Behind each eighth character, where those who typed columns saw them stand in line.
  content.tab_distance = 8 * 120;
  Section& section = content.sections.emplace_back();
  // Lines are broken only where the paper ends, behind 84 characters.
  section.format.margins.right = 340;
  section.story = story.Take();
  return content;
}

}  // namespace rtf_import
