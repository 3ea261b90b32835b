/*
 * Draws one page or all pages of a document into picture files. DrawPages lets the target's name
 * decide how many, and DrawPage makes each picture in memory before it opens the target, so a page
 * that can't be drawn leaves that file alone. Warnings and a loss in reading are told after the
 * pictures are written.
 */
#include <algorithm>
#include <cerrno>
#include <optional>
#include <sstream>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "platform/system/files.h"

using namespace Varkel::Folvane;

namespace {

// The name with the page's number in place of its %d or %03d; nothing when it has neither.
std::optional<std::string> NumberedName(std::string name, int page) {
  // Takes the first "%" that has at most two digits and a "d" behind it; others are passed over.
  // For page 7, "p%03d.png" has the width 3 and becomes "p007.png", and "p%d.png" becomes
  // "p7.png".
  for (auto sign = name.find('%'); sign != name.npos; sign = name.find('%', sign + 1)) {
    const std::size_t end = name.find_first_not_of("0123456789", sign + 1);
    if (end == name.npos || name[end] != 'd' || end - sign > 3) continue;
    const std::size_t width = end > sign + 1 ? std::stoul(name.substr(sign + 1)) : 0;
    std::string number = std::to_string(page);
    if (number.size() < width) number.insert(0, width - number.size(), '0');
    return name.replace(sign, end - sign + 1, number);
  }
  return std::nullopt;
}

void DrawPage(IqvDocument& document, int page, int dots_per_inch, const std::string& target) {
  std::ostringstream picture;
  if (!document.DrawPage(page, picture, dots_per_inch)) {
    const std::string loss = document.ReadErrorText();
    throw Failure(target, loss.empty() ? "the picture would be too large" : loss);
  }
  const std::string_view bytes = picture.view();
  qvReplaceFile file(target);
  // An error skips the steps after it, so a picture that wasn't appended whole is never committed.
  int error = file.Error();
  if (!error && !file.File().Append(bytes.data(), bytes.size())) error = qvFileError(errno);
  if (!error) error = file.Commit();
  if (error) throw Failure(target, qvDescribeWriteError(error));
}

}  // namespace

int DrawPages(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  const int first = arguments.Number("--page", 1);
  const int dots_per_inch = arguments.Number("--dpi", 72);
  IqvDocument document = OpenDocument(arguments);
  if (first > document.PageCount()) throw Failure(file, "has no such page");
  // Only asks whether the name has room for a number. With --page 4, "out%d.png" still becomes
  // "out4.png", but no other page is drawn.
  const bool draws_all = NumberedName(target, first) && !arguments.Has("--page");
  for (int page = first; page <= (draws_all ? document.PageCount() : first); ++page)
    DrawPage(document, page, dots_per_inch, NumberedName(target, page).value_or(target));
  TellErrors(document, file);
  FinishOutput(document, file);
  return 0;
}
