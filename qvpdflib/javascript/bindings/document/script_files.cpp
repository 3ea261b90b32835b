/*
 * Decides where a script may write a file. JSAgreeOnFile resolves the script's path against the
 * document's folder and puts it to the host, and falls back on IsHarmlessFile when nobody answers.
 */
#include "javascript/bindings/document/script_files.h"

#include <limits>

#include "javascript/bindings/script_context.h"
#include "report/document/report_doc.h"

namespace fs = std::filesystem;

namespace {

// The test looks at a link itself and doesn't follow it, so a link to a missing file counts as
// existing and is refused. Any error other than "not found" refuses too.
bool IsHarmlessFile(const fs::path& file, const fs::path& folder) {
  std::error_code ignored;
  const fs::path extension = file.extension();
  return !folder.empty() && file.parent_path() == folder &&
         (extension == ".fdf" || extension == ".txt" || extension == ".pdf") &&
         fs::symlink_status(file, ignored).type() == fs::file_type::not_found;
}

}  // namespace

fs::path JSDocumentPath(const qvReportDoc& document) {
  std::error_code ignored;
  const fs::path path = fs::absolute(document.GetFilePath(), ignored);
  if (path.empty()) return path;
  // The folder as the system finds it: ".." behind a link doesn't lead back.
  return fs::weakly_canonical(path.parent_path(), ignored) / path.filename();
}

// The result is normalized: "../x.txt" in /home/a becomes /home/x.txt, whose parent no longer
// equals the document's folder.
fs::path JSResolveFilePath(std::string_view path, const fs::path& base) {
  const bool has_drive = path.size() >= 3 && path[0] == '/' && path[2] == '/';
  return path.empty() || has_drive ? fs::path() : (base / path).lexically_normal();
}

std::optional<fs::path> JSAgreeOnFile(std::string_view script_path, JSLocalRoots& roots) {
  // Serves as the answer when no handler gives one; it can't be confused with a refusal, which is
  // below 1.
  constexpr int unanswered = std::numeric_limits<int>::max();
  const qvRef<qvReportDoc> document = JSNeedDocumentToAsk(roots);
  const fs::path folder = JSDocumentPath(*document).parent_path();
  const fs::path file = JSResolveFilePath(script_path, folder);
  if (!file.empty()) {
    std::string chosen;
    const int answer = document->GetContainer()->Fire_ChooseFileDialog(
        {file.parent_path(), file.filename(), {}, false}, chosen, unanswered);
    if (answer < 1) return std::nullopt;
    // A path chosen by the host is taken as it is, without the test of folder and extension.
    if (!chosen.empty()) return chosen;
    if (answer != unanswered || IsHarmlessFile(file, folder)) return file;
  }
  JSScriptContext::Of(roots).PrintLine("A script may not write " + std::string(script_path));
  return std::nullopt;
}
