/*
 * Saves a copy of a document, if wanted in another form or with new passwords and rights. SaveCopy
 * reads and checks all its options through the three Read functions before it opens the file, so a
 * wrong option is told first. A missing form and a key length of 0 both mean that nothing was
 * asked for.
 */
#include <algorithm>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"

using namespace Varkel::Folvane;

namespace {

// Without one a signed document stays as it is, and all others are compressed.
std::optional<IqvSaveForm> ReadForm(const Arguments& arguments) {
  if (!arguments.Has("--form")) return std::nullopt;
  const std::string form = arguments.Option("--form");
  if (form == "classic") return IqvSaveForm::Classic;
  if (form == "compressed") return IqvSaveForm::Compressed;
  if (form == "linearized") return IqvSaveForm::Linearized;
  throw UsageError("--form", "is classic, compressed or linearized");
}

// 0 = as the document was.
int ReadKeyLength(const Arguments& arguments) {
  // "--encrypt 0" is the same as no --encrypt here.
  const int length = arguments.Number("--encrypt", 0);
  if (length != 0 && length != 40 && length != 128 && length != 256)
    throw UsageError("--encrypt", "is 40, 128 or 256");
  const bool has_user = !arguments.Option("--user").empty();
  // One password is enough, and the other may stay empty. Passwords without --encrypt are refused,
  // because SaveCopy would pass over them silently; the message names --user first when both are
  // there.
  const bool has_password = has_user || !arguments.Option("--owner").empty();
  if (length && !has_password) throw UsageError("--encrypt", "needs --user or --owner");
  if (!length && has_password) throw UsageError(has_user ? "--user" : "--owner", "needs --encrypt");
  return length;
}

// What who has only the user's password may do; everything when nothing is said.
IqvPermissions ReadPermissions(const Arguments& arguments) {
  if (!arguments.Has("--allow")) return qvAllowEverything;
  if (!arguments.Has("--encrypt")) throw UsageError("--allow", "needs --encrypt");
  // Rights mean something only when the two passwords differ in what they open, so --user alone
  // won't do.
  if (arguments.Option("--owner").empty())
    throw UsageError("--allow", "needs --owner, whose password allows the rest");
  constexpr std::pair<std::string_view, int> rights[] = {
      {"print", 4 | 2048},  // also in the best quality
      {"change", 8 | 1024}, {"copy", 16}, {"comment", 32}, {"fill", 256}, {"nothing", 0}};
  // Each word adds its bits: "print,copy" gives 512 + 4 + 2048 + 16 = 2580. "nothing" adds none
  // and takes none away, so "nothing,print" is the same as "print".
  int permissions = 512;  // reading aloud is never forbidden
  for (const std::string& word : SplitAtCommas(arguments.Option("--allow"))) {
    const auto* const right =
        std::ranges::find(rights, word, &std::pair<std::string_view, int>::first);
    if (right == std::end(rights))
      throw UsageError("--allow", "takes print, copy, change, comment, fill or nothing");
    permissions |= right->second;
  }
  return static_cast<IqvPermissions>(permissions);
}

}  // namespace

int SaveCopy(const Arguments& arguments) {
  const std::string& target = arguments.Files()[1];
  const std::optional<IqvSaveForm> form = ReadForm(arguments);
  const int key_length = ReadKeyLength(arguments);
  const IqvPermissions permissions = ReadPermissions(arguments);
  // The document is made empty and opened afterwards, so that TellConsole comes before OpenInto.
  IqvDocument document;
  TellConsole(document, arguments.Files()[0]);
  OpenInto(document, arguments);
  // The owner's password goes first and the user's second; both are strings, so no compiler would
  // notice an exchange.
  if (key_length != 0 && !document.Encrypt(arguments.Option("--owner"), arguments.Option("--user"),
                                           permissions, key_length)) {
    throw Failure(arguments.Files()[0], "only its owner's password allows new passwords");
  }
  SaveDocument(document, target, form);
  return 0;
}
