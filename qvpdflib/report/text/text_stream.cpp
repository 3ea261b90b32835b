#include "report/text/text_stream.h"

#include <algorithm>
#include <fstream>
#include <string>

#include "platform/text.h"
#include "report/text/tagged_text.h"

namespace {

std::u16string Decoded(std::string_view line) {
  constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";
  if (line.starts_with(utf8_mark)) line.remove_prefix(utf8_mark.size());
  const std::u16string text = UTF8ToWide(line);
  return text.find(u'\xFFFD') == text.npos ? text : Windows1252ToWide(line);
}

}  // namespace

qvTextStream::qvTextStream(const std::filesystem::path& file) {
  std::ifstream input(file, std::ios::binary);
  for (std::string line; std::getline(input, line);) {
    const bool is_ended = !input.eof();
    if (is_ended && !line.ends_with('\r')) line += '\r';
    text_.AppendText(qvParseTaggedText(Decoded(line)));
  }
}

int qvTextStream::Read(int count, FString& text) {
  text = text_.Mid(position_, count);
  position_ += text.GetLength();
  return text.GetLength();
}

int qvTextStream::Skip(int count, bool forward) {
  if (count < 0 || count > text_.GetLength()) return -1;
  if (forward) return Seek(position_ + count);
  return count > position_ ? -1 : position_ -= count;
}

int qvTextStream::Seek(int position) {
  if (position < 0 || position >= text_.GetLength()) return -1;
  return position_ = position;
}
