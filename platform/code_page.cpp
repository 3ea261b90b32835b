/*
 * Decodes 8-bit text in two steps, from the code page to UTF-8 through iconv and from there to
 * UTF-16. The constructor opens the converter once and each call of ToWide reuses it; without one,
 * text is read as Windows-1252.
 */
#include "platform/code_page.h"

#include <iconv.h>

#include <cerrno>
#include <cstdint>

#include "platform/text.h"

namespace {

// Those that aren't called "CP" with their number.
constexpr std::pair<int, const char*> code_page_names[] = {
    {708, "ISO-8859-6"},   {10000, "MACINTOSH"},         {10001, "CP932"},      {10002, "CP950"},
    {10003, "CP949"},      {10007, "MAC-CYRILLIC"},      {10008, "CP936"},      {20866, "KOI8-R"},
    {28591, "ISO-8859-1"}, {10029, "MAC-CENTRALEUROPE"}, {28592, "ISO-8859-2"}, {54936, "GB18030"},
    {65001, "UTF-8"}};

std::string NameOfCodePage(int number) {
  for (const auto& [known, name] : code_page_names) {
    if (known == number) return name;
  }
  return "CP" + std::to_string(number);
}

}  // namespace

qvCodePage::qvCodePage(int number) {
  if (number == 1252) return;
  const iconv_t converter = iconv_open("UTF-8", NameOfCodePage(number).c_str());
  // iconv_open reports failure as -1, not as null, so the handle has to pass this test before it
  // is kept.
  if (reinterpret_cast<std::intptr_t>(converter) != -1) converter_.reset(converter, iconv_close);
}

std::u16string qvCodePage::ToWide(std::string_view bytes) const {
  if (!converter_) return Windows1252ToWide(bytes);
  std::string text;
  const auto convert = [&](char** from, std::size_t* left) {
    char buffer[1024];
    char* to = buffer;
    std::size_t room = sizeof buffer;
    // A full buffer (E2BIG) is no error: from and left have moved on, and the loop converts the
    // rest.
    const bool is_sound =
        iconv(converter_.get(), from, left, &to, &room) != SIZE_MAX || errno == E2BIG;
    text.append(buffer, to);
    return is_sound;
  };
  char* from = const_cast<char*>(bytes.data());
  for (std::size_t left = bytes.size(); left > 0;) {
    if (convert(&from, &left) || left == 0) continue;
    // The byte at from is invalid or starts a character that the end cuts off; skipping just this
    // one lets decoding resume at the next.
    AppendUTF8(text, 0xFFFD);
    ++from;
    --left;
  }
  // Some hold the last letter back, in case an accent follows.
  convert(nullptr, nullptr);
  return UTF8ToWide(text);
}
