// Where a document is saved to; qvPDFSaver writes it.
#include <algorithm>
#include <cerrno>

#include "core/streams/stream.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/saving/saver.h"
#include "pdf/syntax/reading/source.h"
#include "platform/com.h"
#include "platform/system/files.h"
#include "platform/system/http.h"

// ---- Where to ----------------------------------------------------------------------------

qvPDFSaveResult qvPDFDocument::Save(const std::filesystem::path& path) {
  // Commit comes last, after each error check, so a save that failed is not put in the place of
  // path.
  qvReplaceFile replacement(path);
  if (replacement.Error()) return {PDFSaveError::CannotWrite, replacement.Error()};
  const auto file = std::make_shared<qvFileStream>();
  file->AttachFile(replacement.File(), StreamAccess::Write);
  qvPDFSaveResult result = SaveToStream(file);
  // The saver's result tells the kind of failure, while the system's code for it is known to the
  // file stream, so it is copied before any return.
  if (file->GetWriteError()) result.system_error = file->GetWriteError();
  if (!result) return result;
  if (const int error = replacement.Commit()) return {PDFSaveError::CannotWrite, error};
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  return qvPDFSaver(*this, std::move(stream)).Save();
}

qvPDFSaveResult qvPDFDocument::SaveToIStream(IStream& stream) {
  // The pages would be overwritten while they are still read from there.
  const auto reads_from = [&](const std::shared_ptr<qvPDFSource>& source) {
    // Sources on other kinds of stream give null here and cannot match.
    auto* const own = dynamic_cast<qvIStreamEx*>(&source->GetMainStream().GetStream());
    return own && own->GetIStream() == &stream;
  };
  // This has to be judged before the first byte is written, as the sources must stay readable for
  // the save itself.
  if (std::any_of(sources_.begin(), sources_.end(), reads_from))
    return {PDFSaveError::CannotWrite, qvFileError(EBUSY)};

  const auto target = std::make_shared<qvIStreamEx>(&stream);
  qvPDFSaveResult result = SaveToStream(target);
  // A failed save leaves longest_in_stream_ alone, so the next one still covers the earlier
  // extent.
  if (!result) return result;
  // Nothing of a longer file that was saved there before may follow.
  const std::int64_t length = target->GetPos();
  constexpr std::int64_t block = 1 << 16;
  const std::string zeros(block, '\0');
  // With 200000 bytes as the longest save and 50000 now, left is 150000, 84464 and 18928: two full
  // blocks of zeros and one of 18928. A save that is as long or longer writes none.
  for (std::int64_t left = longest_in_stream_ - length; left > 0; left -= block)
    target->Write(zeros.data(), static_cast<std::size_t>(std::min(left, block)));
  // The maximum stays after a shorter save, because the padded stream still reaches that far.
  longest_in_stream_ = std::max(longest_in_stream_, length);
  if (!target->Flush()) result.error = PDFSaveError::CannotWrite;
  return result;
}

qvPDFSaveResult qvPDFDocument::Post(const std::string& url, const std::string& user,
                                    const std::string& password) {
  // Declared before the mapping, the temporary file outlives it, as locals go in reverse order.
  // Errors of the save are passed on as they are; NotSent means that the file was made but the
  // server's answer was no success.
  const qvTemporaryFile file;
  const qvPDFSaveResult result = Save(file.Path());
  if (!result) return result;
  const qvMappedFile content(file.Path());
  const qvHttpAnswer answer =
      qvHttpPost(url, content.Bytes(), "application/pdf", {.user = user, .password = password});
  return {answer.IsSuccess() ? PDFSaveError::None : PDFSaveError::NotSent};
}

// ---- Signatures --------------------------------------------------------------------------

void qvPDFDocument::AddSignature(qvRef<qvPDFCoreObject> signature) {
  signatures_.push_back(std::move(signature));
  save_settings_.linearized = false;
  qvPDFAcroFormDictionary* const form = GetCatalog().AcroForm.Get();
  constexpr std::int32_t has_signatures_and_only_grows = 3;
  // The value joins two bits, 1 for signatures and 2 for a file that may only be appended to.
  // Flags that are already set stay, and a document without a form gets none.
  if (form && form->SigFlags == 0) form->SigFlags = has_signatures_and_only_grows;
}

// An unknown signature changes nothing. The form's flags and the linearized setting stay as
// AddSignature left them.
void qvPDFDocument::RemoveSignature(const qvPDFCoreObject* signature) {
  std::erase_if(signatures_, [&](const auto& known) { return known == signature; });
}
