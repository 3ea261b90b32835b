/*
 * Gathers what a content stream says beside its shown text: comments, the operands of marks, and
 * JPEG data within inline images. Both walks cut their results out of the content by the positions
 * that a lexer reports after each token. The two helpers at the end work on a name or a script
 * alone and tell apart what programs write by themselves. Nothing is kept between calls.
 */
#include "report/search/content_notes.h"

#include <algorithm>

#include "pdf/syntax/reading/content_lexer.h"
#include "platform/text.h"

std::vector<std::string> qvNotesInContent(std::string_view content) {
  std::vector<std::string> notes;
  std::vector<std::string> of_mark;
  bool is_tag = false;  // its name is a type of the structure then
  int depth = 0;
  std::size_t end = 0;
  qvContentLexer lexer(content);
  PDFToken last = PDFToken::End;
  for (PDFToken token = PDFToken::Name; token != PDFToken::End;) {
    token = lexer.NextToken();
    const auto start =
        token == PDFToken::End ? content.size() : static_cast<std::size_t>(lexer.GetTokenPos());
    // The gap between two tokens holds blanks and comments. Comments with no token between them
    // become one note, from the first percent sign to the end of the gap.
    const std::string_view between = content.substr(end, start - end);
    const std::size_t comment = between.find('%');
    // Behind an ImageData token come the bytes of the picture, where a percent sign is mere data.
    if (last != PDFToken::ImageData && comment != between.npos)
      notes.emplace_back(between.substr(comment + 1));
    end = static_cast<std::size_t>(lexer.GetPos());
    last = token;

    if (token == PDFToken::DictionaryStart) ++depth;
    if (token == PDFToken::DictionaryEnd) --depth;
    is_tag |= token == PDFToken::Name && lexer.GetText() == "MCID";
    // A string outside a dictionary is an operand that text operators show. Inside one it is a
    // property: /Span <</ActualText (Ada)>> BDC yields Span, ActualText and Ada.
    const bool is_shown = token == PDFToken::String && depth == 0;
    if ((token == PDFToken::Name || token == PDFToken::String) && !is_shown)
      of_mark.emplace_back(lexer.GetText());
    if (token != PDFToken::Keyword) continue;
    constexpr std::string_view marks[] = {"BMC", "BDC", "MP", "DP"};
    const std::string_view name = content.substr(start, end - start);
    if (std::ranges::count(marks, name) != 0) {
      // With /P <</MCID 0>> BDC, of_mark holds P and MCID, and P is left out.
      const std::size_t first = is_tag && !of_mark.empty() ? 1 : 0;
      notes.insert(notes.end(), of_mark.begin() + static_cast<std::ptrdiff_t>(first),
                   of_mark.end());
    }
    // Operands belong to one operator, so each keyword starts afresh, even after a dictionary that
    // was not closed.
    of_mark.clear();
    is_tag = false;
    depth = 0;
  }
  return notes;
}

// The results are views into the content, which must outlive them.
std::vector<ByteView> qvPhotosInContent(ByteView content) {
  constexpr std::uint8_t beginning[] = {0xFF, 0xD8, 0xFF};
  std::vector<ByteView> photos;
  if (std::ranges::search(content, beginning).empty()) return photos;
  qvPDFLexer lexer(content);
  for (PDFToken token = lexer.NextToken(); token != PDFToken::End; token = lexer.NextToken()) {
    if (token != PDFToken::ImageData) continue;
    const auto start = static_cast<std::size_t>(lexer.GetPos());
    // The data has no token of its own: it is what the lexer passes on the way to the end of the
    // next token, so a view may end with that token's bytes.
    lexer.NextToken();
    const ByteView data = content.first(static_cast<std::size_t>(lexer.GetPos())).subspan(start);
    const auto photo = std::ranges::search(data, beginning);
    if (!photo.empty()) photos.emplace_back(photo.begin(), data.end());
  }
  return photos;
}

bool qvIsUsualName(std::string_view name) {
  constexpr std::string_view usual[] = {
      "All",  "Artifact", "Black",   "Cyan",    "Font",  "Form",       "Image", "Layer",
      "Link", "Magenta",  "None",    "Pattern", "Shade", "Shading",    "Span",  "XObject",
      "OC",   "Yellow",   "Default", "Clip",    "Tx",    "ColorSpace", "MCID",  "ActualText"};
  // For a name of digits only, npos + 1 wraps to 0 and the letters are empty.
  const std::size_t last_letter = name.find_last_not_of("0123456789_");
  const std::string_view letters = name.substr(0, last_letter + 1);
  constexpr std::size_t longest_short_form = 2;  // F1, GS0, Im12
  // Im12 leaves Im, which is short and had digits, so it is usual; Ab had none and is not. Image12
  // leaves Image, which the list has.
  return (letters.size() <= longest_short_form && letters.size() < name.size()) ||
         std::ranges::count(usual, letters) != 0;
}

std::u16string qvWithoutFormFunctions(std::u16string_view script) {
  constexpr std::u16string_view beginnings[] = {
      u"AFDate_",    u"AFExtract", u"AFMake",   u"AFMerge",    u"AFNumber_", u"AFParse",
      u"AFPercent_", u"AFRange_",  u"AFSimple", u"AFSpecial_", u"AFTime_"};
  const auto is_in_name = [](char16_t c) {
    return c == u'_' || qvIsAsciiLetter(c) || qvIsAsciiDigit(c);
  };
  std::u16string rest;
  for (auto at = script.begin(); at != script.end();) {
    const auto end = std::find_if_not(at, script.end(), is_in_name);
    const std::u16string_view name(at, end);
    const bool is_function = std::ranges::any_of(
        beginnings, [&](std::u16string_view beginning) { return name.starts_with(beginning); });
    // Only the name goes, its arguments stay: AFNumber_Format(2) becomes (2). The whole run of
    // name characters is compared from its start, so myAFDate_ is kept.
    if (!is_function) rest += name;
    at = end;
    if (at != script.end()) rest += *at++;
  }
  return rest;
}
