#include "report/text/tagged_text.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/text.h"

namespace {

// Between the tags of rich text, these characters have the codes from 2 on.
constexpr std::u16string_view escaped = u"<>\\";
constexpr char16_t first_code = 2;

struct Tags {
  std::u16string open;
  std::u16string close;
};

Tags TagsOf(TextAttribute attribute, std::int32_t value) {
  if (attribute == TextAttribute::Size)
    return {UTF8ToWide("<fs:" + std::to_string(value) + '>'), u"</fs>"};
  std::u16string color = u"<fc:";
  AppendHex(color, static_cast<std::uint32_t>(value), 6, HexCase::Lower);
  return {color + u'>', u"</fc>"};
}

// Those that go without saying in rich text itself, but not beside this format.
std::vector<TextAttribute> FindUnusual(const TextFormat& usual) {
  std::vector<TextAttribute> found;
  for (const TextAttribute attribute : {TextAttribute::Colour, TextAttribute::Size}) {
    if (usual.Get(attribute) != TextFormat().Get(attribute)) found.push_back(attribute);
  }
  return found;
}

void AppendTagged(std::u16string& tagged, const FString& text) {
  const std::u16string coded = text.BuildFormattedText().ToWide();
  // What stands up to the colon tells the width of the characters.
  for (const char16_t character : std::u16string_view(coded).substr(coded.find(u':') + 1)) {
    const bool is_code = character >= first_code && character < first_code + escaped.size();
    if (is_code) tagged += u'\\';
    tagged += is_code ? escaped[character - first_code] : character;
  }
}

}  // namespace

FString qvParseTaggedText(std::u16string_view tagged, const TextFormat& usual) {
  std::u16string coded = u"u:";
  std::vector<Tags> tags;
  for (const TextAttribute attribute : FindUnusual(usual))
    coded += tags.emplace_back(TagsOf(attribute, usual.Get(attribute))).open;
  for (std::size_t i = 0; i < tagged.size(); ++i) {
    // Behind the end of a tag, the usual format is back.
    const auto ended = std::ranges::find_if(
        tags, [&](const Tags& one) { return tagged.substr(i).starts_with(one.close); });
    if (ended != tags.end()) {
      coded += ended->open;
      i += ended->close.size() - 1;
      continue;
    }
    const bool may_escape = tagged[i] == u'\\' && i + 1 < tagged.size();
    const std::size_t which = may_escape ? escaped.find(tagged[i + 1]) : escaped.npos;
    coded += which == escaped.npos ? tagged[i] : static_cast<char16_t>(first_code + which);
    if (which != escaped.npos) ++i;
  }
  FString text;
  text.ParseFormattedText(qvString::FromWide(coded));
  return text;
}

qvString qvBuildTaggedText(const FString& text, const TextFormat& usual) {
  std::u16string tagged;
  const std::vector<TextAttribute> unusual = FindUnusual(usual);
  if (text.IsEmpty()) return qvString();
  if (unusual.empty()) AppendTagged(tagged, text);
  for (int i = 0; !unusual.empty() && i < text.GetRunCount(); ++i) {
    const FormatInfo run = text.GetRun(i);
    std::u16string close;
    for (const TextAttribute attribute : unusual) {
      const std::int32_t value = run.format.Get(attribute);
      if (value != TextFormat().Get(attribute)) continue;  // has its tags
      const Tags tags = TagsOf(attribute, value);
      tagged += tags.open;
      close = tags.close + close;
    }
    AppendTagged(tagged, text.Mid(run.first, run.last - run.first + 1));
    tagged += close;
  }
  return qvString::FromWide(tagged);
}
