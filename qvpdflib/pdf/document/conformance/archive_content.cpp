/*
 * Scans the operators of a content for device colours and for pictures that stand within it, and
 * rewrites those pictures that archives don't allow. A cheap search of the text comes first, and
 * only where it finds something does the lexer go through the tokens. Each picture is then judged
 * by itself, and the parts between changed ones are copied byte by byte. Colours are only ever
 * added to what the caller knows, so one set of flags can serve many contents.
 */
#include "pdf/document/conformance/archive_content.h"

#include <algorithm>

#include "colorspace/images/image.h"
#include "core/filters/filters.h"
#include "pdf/syntax/reading/inline_picture.h"
#include "pdf/syntax/stream_wrapper.h"

void qvDeviceColors::NoteSpace(std::string_view name) {
  rgb |= name == "DeviceRGB" || name == "RGB";
  cmyk |= name == "DeviceCMYK" || name == "CMYK";
}

namespace {

bool NamesLZW(const qvVariant& filters) {
  const auto is_lzw = [](const qvVariant& filter) {
    return filter.IsName() && qvFilterIdFromName(filter.Bytes()) == int(FilterId::LZW);
  };
  const CVariantArray* const list = filters.GetArray();
  return list ? std::ranges::any_of(*list, is_lzw) : is_lzw(filters);
}

// All from "BI" up to "EI", written anew; nothing when the picture may stay.
std::optional<Bytes> CleanPicture(qvDictionary keys, ByteView data) {
  bool is_clean = true;
  for (const char* const name : {"I", "Interpolate"})
    if (keys.Take(name).ToBoolean()) is_clean = false;

  std::optional<Bytes> samples;
  // Both the short and the long spelling of the key count. Only such pictures are unpacked here;
  // others keep their data as they are.
  if (NamesLZW(keys["F"]) || NamesLZW(keys["Filter"])) {
    const auto picture = qvPDFImage::MakeInline(keys, Bytes(data.begin(), data.end()), nullptr);
    samples = picture->FindBody()->GetData();
  }
  if (is_clean && !samples) return {};

  StreamWrapper text;
  text.WriteString("BI\n");
  if (samples) {
    // The samples are unpacked by now, so the old filters and their parameters would no longer
    // fit, whichever spelling they have.
    for (const char* const name : {"F", "Filter", "DP", "DecodeParms"})
      keys.Remove(name);
    // Packed data may hold the letters that end a picture.
    keys.Set("F", qvVariant::Array({qvVariant::Name("AHx"), qvVariant::Name("Fl")}));
  }
  text.WriteKeys(keys);
  text.WriteString("ID ");
  if (samples) {
    text.WriteHex(qvFlateEncodeBuffer(*samples));
    text.WriteString(">\n");
  } else {
    text.GetStream().Write(data.data(), data.size());
  }
  const ByteView written = static_cast<qvBasicStream&>(text.GetStream()).Data();
  return Bytes(written.begin(), written.end());
}

// Perhaps within a text or another word: that is soon known, and reading takes its time.
bool MayHold(std::string_view content, std::string_view word) {
  return content.find(word) != content.npos;
}

bool MayHoldOperator(std::string_view content, char name) {
  constexpr std::string_view signs = "/[]()<>{}%";
  const auto is_gap = [&](std::size_t at) {
    return at >= content.size() || static_cast<unsigned char>(content[at]) <= ' ' ||
           signs.find(content[at]) != signs.npos;
  };
  // At 0, the position before wraps round to the largest number, which is_gap takes for one beyond
  // the end. In "0 0 0 1 k" the letter is at 8 and the content ends at 9, so both sides are gaps.
  for (std::size_t at = content.find(name); at != content.npos; at = content.find(name, at + 1)) {
    if (is_gap(at - 1) && is_gap(at + 1)) return true;
  }
  return false;
}

// Colours that are known already aren't searched for again. "RG" also finds names such as
// "DeviceRGB". A false hit costs only time, since the lexer decides.
bool MayMatter(std::string_view content, const qvDeviceColors& known) {
  return MayHold(content, "BI") ||
         (!known.rgb && (MayHold(content, "rg") || MayHold(content, "RG"))) ||
         (!known.cmyk && (MayHold(content, "CMYK") || MayHoldOperator(content, 'k') ||
                          MayHoldOperator(content, 'K')));
}

}  // namespace

std::optional<Bytes> qvCleanPictures(ByteView content, qvDeviceColors& colors) {
  if (!MayMatter({reinterpret_cast<const char*>(content.data()), content.size()}, colors))
    return {};
  constexpr std::size_t length_of_word = 2;
  Bytes cleaned;
  std::size_t copied = 0;
  qvPDFLexer lexer(content);
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    const std::string_view text = lexer.GetText();
    if (token == PDFToken::Name) colors.NoteSpace(text);
    if (token != PDFToken::Keyword) continue;
    colors.cmyk |= text == "k" || text == "K";
    colors.rgb |= text == "rg" || text == "RG";
    if (text != "BI") continue;

    const auto start = static_cast<std::size_t>(lexer.GetTokenPos());
    qvDictionary keys = qvReadPictureKeys(lexer);
    if (lexer.GetToken() != PDFToken::ImageData) continue;
    const auto data = static_cast<std::size_t>(lexer.GetPos());
    // Without its end the picture can't be measured, so the search stops. What was cleaned before
    // it is kept, and the rest is copied as it is.
    if (lexer.NextToken() != PDFToken::EndOfImage) break;
    // The lexer stands behind "EI", so two bytes less is where the data end. The word itself isn't
    // part of the picture and comes along with the next copied stretch.
    const std::size_t end =
        std::max(static_cast<std::size_t>(lexer.GetPos()) - length_of_word, data);
    for (const char* const name : {"CS", "ColorSpace"}) {
      const CVariantArray* const parts = keys[name].GetArray();
      for (const qvVariant& part : parts ? *parts : CVariantArray{keys[name]})
        colors.NoteSpace(part.Bytes());
    }
    const auto picture = CleanPicture(std::move(keys), content.subspan(data, end - data));
    if (!picture) continue;
    cleaned.insert(cleaned.end(), content.begin() + static_cast<std::ptrdiff_t>(copied),
                   content.begin() + static_cast<std::ptrdiff_t>(start));
    cleaned.insert(cleaned.end(), picture->begin(), picture->end());
    copied = end;
  }
  // A changed picture ends behind its "BI", thus never at 0, so 0 means that none was changed.
  if (copied == 0) return {};
  cleaned.insert(cleaned.end(), content.begin() + static_cast<std::ptrdiff_t>(copied),
                 content.end());
  return cleaned;
}
