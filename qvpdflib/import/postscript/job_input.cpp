#include "import/postscript/job_input.h"

#include <algorithm>
#include <string_view>

#include "platform/text.h"

namespace {

std::string_view TextOfJob(ByteView bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::uint64_t ReadLowByteFirst(ByteView bytes) {
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | std::uint64_t{bytes[3]} << 24;
}

// Blanks, control-D, and the lines of a printer's job language.
std::size_t LengthOfPreamble(std::string_view text) {
  constexpr std::string_view leave_language = "\x1B%-12345X";
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  std::size_t at = text.starts_with(byte_order_mark) ? byte_order_mark.size() : 0;
  while (at < text.size()) {
    if (text.substr(at).starts_with(leave_language)) {
      at += leave_language.size();
    } else if (text.substr(at).starts_with("@PJL")) {
      at = std::min(text.find_first_of("\r\n", at), text.size());
    } else if (text[at] == '\x04' || qvIsBlank(static_cast<std::uint8_t>(text[at]))) {
      ++at;
    } else {
      break;
    }
  }
  return at;
}

}  // namespace

qvPSJobInput::qvPSJobInput(ByteView file) : program(file) {
  if (TextOfJob(file).starts_with("\xC5\xD0\xD3\xC6")) {
    constexpr std::size_t header = 30;
    const std::uint64_t start = file.size() < header ? 0 : ReadLowByteFirst(file.subspan(4));
    const std::uint64_t length = file.size() < header ? 0 : ReadLowByteFirst(file.subspan(8));
    says_so = is_eps = true;
    is_damaged = start < header - 2 || length == 0 || start + length > file.size();
    program = is_damaged ? ByteView() : file.subspan(start, length);
  }
  program = program.subspan(LengthOfPreamble(TextOfJob(program)));
  const std::string_view text = TextOfJob(program);
  if (!text.starts_with("%!")) return;
  says_so = true;
  is_eps |= text.substr(0, text.find_first_of("\r\n")).find("EPSF") != text.npos;
}

bool qvPSJobInput::IsPostScript() const {
  constexpr std::string_view words[] = {"newpath",  "moveto", "lineto",   "fill",  "stroke",
                                        "roll",     "exch",   "] de",     "image", "ostscript",
                                        "PS-Adobe", "%!PS",   "Adobe_AGM"};
  if (says_so) return true;
  for (std::string_view rest = TextOfJob(program); !rest.empty(); rest.remove_prefix(1)) {
    const auto stands_here = [&](std::string_view word) {
      return word[0] == rest[0] && rest.starts_with(word);
    };
    if (std::ranges::any_of(words, stands_here)) return true;
  }
  return false;
}

std::optional<qvRectF> qvPSJobInput::FindLastBox() const {
  constexpr std::string_view comment = "%%BoundingBox:";
  std::string_view text = TextOfJob(program);
  const std::size_t at = text.rfind(comment);
  if (at == text.npos) return std::nullopt;
  text.remove_prefix(at + comment.size());
  qvRectF box;
  for (float* edge : {&box.left, &box.top, &box.right, &box.bottom}) {
    std::size_t used = 0;
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    *edge = static_cast<float>(ReadNumber(text, &used));
    if (used == 0) return std::nullopt;
    text.remove_prefix(used);
  }
  return box.Normalized();
}
