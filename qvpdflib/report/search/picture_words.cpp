/*
 * Looks for a wanted text in the notes of a picture file, whose encoding isn't known. The bytes
 * are read as UTF-8, as Windows-1252 and as UTF-16, and each reading goes through the same search
 * until one gives a quote. What can't be text becomes a gap, so that a quote doesn't run across
 * foreign bytes.
 */
#include "report/search/picture_words.h"

#include <algorithm>
#include <string>

#include "core/filters/filters.h"
#include "pdf/syntax/streams/stream_body.h"
#include "platform/text.h"
#include "report/search/plain_text.h"

namespace {

constexpr char16_t gap = u'\uFFFF';  // stands for all that is no text

// As numbers, most of which make no character of the scripts that the text is written in.
std::u16string ReadUTF16(ByteView bytes, bool has_high_byte_first, const std::u16string& wanted) {
  // This sets only the first entry, so the high byte 0 of Latin letters is expected from the
  // start; the wanted text adds those of its own scripts.
  bool is_expected[256] = {true};
  for (const char16_t unit : wanted)
    is_expected[unit >> 8] = true;
  std::u16string text;
  for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
    const std::uint8_t high = bytes[has_high_byte_first ? i : i + 1];
    const std::uint8_t low = bytes[has_high_byte_first ? i + 1 : i];
    // With Latin letters wanted, the bytes 41 00 read high byte first give 0x4100, which is
    // dropped. A run of such units leaves one gap, and none at the beginning.
    if (is_expected[high])
      text += static_cast<char16_t>(high << 8 | low);
    else if (!text.empty() && text.back() != gap)
      text += gap;
  }
  return text;
}

std::optional<qvQuote> FindIn(std::u16string text, const qvWantedText& wanted) {
  std::ranges::replace_if(
      text, [](char16_t unit) { return (unit < u' ' && !IsSpace(unit)) || unit == u'\uFFFD'; },
      gap);
  if (text.find(u"xmlns") != text.npos)  // the names of its marks say nothing
    text = UTF8ToWide(qvPlainTextOf(WideToUTF8(text)));
  // A cheap way out before the text is searched piece by piece.
  if (!wanted.FindIn(text)) return std::nullopt;
  // Only what stands together is worth a quote.
  const std::u16string_view all = text;
  // The last piece has end at npos, which substr cuts to the rest and which then ends the loop.
  for (std::size_t start = 0, end = 0; end != all.npos; start = end + 1) {
    end = all.find(gap, start);
    if (auto quote = wanted.FindIn(all.substr(start, end - start))) return quote;
  }
  return std::nullopt;
}

}  // namespace

std::optional<Bytes> qvReadPictureFile(const qvPDFStreamBody& body) {
  int filter = 0;
  std::optional<Bytes> data = body.GetData(&filter);
  const bool is_file = filter == int(FilterId::DCT) || filter == int(FilterId::JPX);
  return is_file ? std::move(data) : std::nullopt;
}

std::optional<qvQuote> qvFindInNote(const PictureNote& note, const qvWantedText& wanted) {
  constexpr std::size_t shortest_in_pixels = 4;
  // Among pixel bytes so few characters may turn up by chance.
  if (note.is_mixed && wanted.Get().size() < shortest_in_pixels) return std::nullopt;
  const Bytes content = note.GetContent();
  const ByteView bytes(content);
  const std::string_view text(reinterpret_cast<const char*>(content.data()), content.size());
  if (auto quote = FindIn(UTF8ToWide(text), wanted)) return quote;
  if (auto quote = FindIn(Windows1252ToWide(text), wanted)) return quote;
  // The text may begin at an odd byte, so both offsets are tried with both byte orders.
  for (const std::size_t start : {0, 1}) {
    for (const bool has_high_byte_first : {true, false}) {
      // Only an empty note gets here, with start 1, which subspan doesn't allow.
      if (start > bytes.size()) continue;
      if (auto quote =
              FindIn(ReadUTF16(bytes.subspan(start), has_high_byte_first, wanted.Get()), wanted))
        return quote;
    }
  }
  return std::nullopt;
}
