/*
 * Cuts the program out of the file's bytes and finds out what kind of job it is, all in the
 * constructor. Printer commands before the program are skipped so that its first characters can be
 * tested. The other methods search the remaining text, and the later ones look from its end for
 * comments that a picture gives late.
 */
#include "import/postscript/job_input.h"

#include <algorithm>
#include <string_view>

#include "platform/text.h"
#include "psinterpreter/execution/comments.h"
#include "psinterpreter/execution/instance.h"

namespace {

std::string_view TextOfJob(ByteView bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Blanks, control-D, and the lines of a printer's job language.
std::size_t LengthOfPreamble(std::string_view text) {
  // With this sequence of 9 bytes, then "@PJL" and a line break of 2, the program starts at 15.
  // The loop is needed because these pieces may come in any order and number.
  constexpr std::string_view leave_language = "\x1B%-12345X";
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  std::size_t at = text.starts_with(byte_order_mark) ? byte_order_mark.size() : 0;
  while (at < text.size()) {
    if (text.substr(at).starts_with(leave_language)) {
      at += leave_language.size();
    } else if (text.substr(at).starts_with("@PJL")) {
      // Stops at the line break, which the next round skips as a blank; a last line without one
      // ends the text.
      at = std::min(text.find_first_of("\r\n", at), text.size());
    } else if (text[at] == '\x04' || qvIsBlank(static_cast<std::uint8_t>(text[at]))) {
      ++at;
    } else {
      break;
    }
  }
  return at;
}

// What stands behind the last comment of that name.
std::string_view FindLastComment(std::string_view text, std::string_view comment) {
  // The result runs on to the end of the text, not of the line, so callers read only its
  // beginning. It is empty if the comment is missing.
  const std::size_t at = text.rfind(comment);
  if (at == text.npos) return {};
  text.remove_prefix(at + comment.size());
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  return text;
}

}  // namespace

qvPSJobInput::qvPSJobInput(ByteView file) : program(psProgramSection(file)) {
  // Has to be determined before the preamble is taken off, which shortens the program as well.
  const bool has_binary_header = program.size() != file.size();
  is_cut = psIsProgramCut(file);
  program = program.subspan(LengthOfPreamble(TextOfJob(program)));
  says_so = has_binary_header || TextOfJob(program).starts_with("%!");
  is_eps = has_binary_header || (says_so && psIsEncapsulated(program));
}

bool qvPSJobInput::IsPostScript() const {
  constexpr std::string_view words[] = {"newpath",  "moveto", "lineto",   "fill",  "stroke",
                                        "roll",     "exch",   "] de",     "image", "ostscript",
                                        "PS-Adobe", "%!PS",   "Adobe_AGM"};
  if (says_so) return true;
  for (std::string_view rest = TextOfJob(program); !rest.empty(); rest.remove_prefix(1)) {
    const auto stands_here = [&](std::string_view word) {
      // Words count inside longer ones too: "fulfill" matches by its "fill".
      return word[0] == rest[0] && rest.starts_with(word);
    };
    if (std::ranges::any_of(words, stands_here)) return true;
  }
  return false;
}

std::optional<qvRectF> qvPSJobInput::FindLastBox() const {
  std::string_view text = FindLastComment(TextOfJob(program), "%%BoundingBox:");
  qvRectF box;
  for (float* edge : {&box.left, &box.top, &box.right, &box.bottom}) {
    std::size_t used = 0;
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    *edge = static_cast<float>(ReadNumber(text, &used));
    // A missing comment, or one with a word such as (atend) in place of a number, ends here
    // without a box.
    if (used == 0) return std::nullopt;
    text.remove_prefix(used);
  }
  // Puts corners given in the wrong order right: 100 200 0 0 becomes 0 0 100 200.
  return box.Normalized();
}

bool qvPSJobInput::IsLandscapeAtEnd() const {
  return FindLastComment(TextOfJob(program), "%%Orientation:").starts_with("Landscape");
}
