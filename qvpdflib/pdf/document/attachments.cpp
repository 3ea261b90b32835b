/*
 * Adds, finds, removes and saves the files embedded in a document, which hang in the EmbeddedFiles
 * tree of the catalog's Names. Each way in turns the caller's name into the tree's own key with
 * FindKey first, since the tree is asked by bytes.
 */
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/filespecification.h"
#include "pdf/document/tree.h"

namespace {

// The tree's key for a name. Files write the same text in several ways.
std::optional<std::string> FindKey(qvPDFTree& files, const qvString& name) {
  // The exact bytes are tried first; only when they fail is key after key converted to UTF-8 and
  // compared as text.
  const std::string bytes = name.GetBytes();
  if (files.GetEntries().contains(std::string_view(bytes))) return bytes;
  const std::string text = name.ToUTF8();
  for (const auto& [key, value] : files.GetEntries()) {
    if (qvVariant::ByteString(key.name).PDFText().ToUTF8() == text) return key.name;
  }
  return {};
}

// A name out of a document must not lead anywhere else.
std::string MakeFileName(const qvString& name) {
  std::string text = name.ToUTF8();
  // "a/b\c.txt" becomes "c.txt". Without a separator npos + 1 wraps to 0 and nothing is cut. Zero
  // bytes go before the comparison below, or a ".." with one inside would pass it.
  text.erase(0, text.find_last_of("/\\") + 1);
  std::erase(text, '\0');
  return text == "." || text == ".." ? std::string() : text;
}

}  // namespace

qvRef<qvPDFFileSpecification> qvPDFDocument::AddEmbeddedFile(const qvString& name,
                                                             const std::filesystem::path& path,
                                                             const qvString& description,
                                                             const qvString& file_name,
                                                             std::string_view mime_type) {
  qvRef<qvPDFFileSpecification> file =
      AreAttachmentsLocked() ? nullptr : qvEmbedFile(path, description, file_name, mime_type);
  if (!file) return {};
  qvPDFCatalog& catalog = GetCatalog();
  // Reached only once the file is embedded, so a failure adds no Names to the catalog.
  if (!catalog.Names.Get()) catalog.Names.Set(qvMakeRef<qvPDFNamesDict>());
  qvPDFTree& files = catalog.Names->GetEmbeddedFiles();
  // A key that spells the same text otherwise is used again, or the tree would hold two entries
  // for one name.
  const std::string key = FindKey(files, name).value_or(name.GetBytes());
  files.Set(std::string_view(key), qvVariant::Object(file));
  return file;
}

qvRef<qvPDFFileSpecification> qvPDFDocument::FindEmbeddedFile(const qvString& name) {
  qvPDFNamesDict* const names = GetCatalog().Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return {};
  qvPDFTree& files = names->GetEmbeddedFiles();
  const std::optional<std::string> key = FindKey(files, name);
  if (!key) return {};
  return qvRef<qvPDFFileSpecification>(
      dynamic_cast<qvPDFFileSpecification*>(files.Load(std::string_view(*key)).get()));
}

bool qvPDFDocument::RemoveNamedObject(const qvString& name) {
  qvPDFNamesDict* const names = GetCatalog().Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return false;
  const std::optional<std::string> key = FindKey(names->GetEmbeddedFiles(), name);
  return key && names->GetEmbeddedFiles().Remove(std::string_view(*key));
}

bool qvPDFDocument::ExtractAttachment(const qvString& name, const std::filesystem::path& folder) {
  if (AreAttachmentsLocked()) return false;
  const qvRef<qvPDFFileSpecification> file = FindEmbeddedFile(name);
  const std::string file_name = MakeFileName(name);
  // The file is named after the name asked for, not after what its specification says; a name of
  // which nothing is left fails.
  return file && !file_name.empty() && file->SaveEmbeddedFile(folder / file_name);
}
