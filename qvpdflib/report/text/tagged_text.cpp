#include "report/text/tagged_text.h"

namespace {

// Between the tags of rich text, these characters have the codes from 2 on.
constexpr std::u16string_view escaped = u"<>\\";
constexpr char16_t first_code = 2;

}  // namespace

FString qvParseTaggedText(std::u16string_view tagged) {
  std::u16string coded = u"u:";
  for (std::size_t i = 0; i < tagged.size(); ++i) {
    const bool may_escape = tagged[i] == u'\\' && i + 1 < tagged.size();
    const std::size_t which = may_escape ? escaped.find(tagged[i + 1]) : escaped.npos;
    coded += which == escaped.npos ? tagged[i] : static_cast<char16_t>(first_code + which);
    if (which != escaped.npos) ++i;
  }
  FString text;
  text.ParseFormattedText(qvString::FromWide(coded));
  return text;
}

qvString qvBuildTaggedText(const FString& text) {
  if (text.IsEmpty()) return qvString();
  const std::u16string coded = text.BuildFormattedText().ToWide();
  std::u16string tagged;
  // What stands up to the colon tells the width of the characters.
  for (const char16_t character : std::u16string_view(coded).substr(coded.find(u':') + 1)) {
    const bool is_code = character >= first_code && character < first_code + escaped.size();
    if (is_code) tagged += u'\\';
    tagged += is_code ? escaped[character - first_code] : character;
  }
  return qvString::FromWide(tagged);
}
