#include <cerrno>

#include "core/stream.h"
#include "pdf/document/document.h"
#include "pdf/document/linearization.h"
#include "pdf/document/savepass.h"
#include "platform/com.h"
#include "platform/files.h"

namespace {

// Remembers why the system refused to write.
class TargetFile : public qvFileStream {
 public:
  int Error() const { return error_; }

 protected:
  bool WriteMedium(std::int64_t position, const void* data, std::size_t count) override {
    if (qvFileStream::WriteMedium(position, data, count)) return true;
    if (!error_) error_ = qvFileError(errno);
    return false;
  }

 private:
  int error_ = 0;
};

qvPDFSaveResult SavePlain(qvPDFDocument& document, StreamWrapper& stream) {
  const XrefMode mode = document.GetSaveSettings().xref;
  return {qvPDFSavePass(document, stream, mode, document.MakeSaveCipher()).Run()};
}

// The document is written to a temporary file first, where each object can be found again. It is
// encrypted there as well.
qvPDFSaveResult SaveLinearized(qvPDFDocument& document, StreamWrapper& stream) {
  const auto file = std::make_shared<TargetFile>();
  if (const int error = file->OpenTemporary()) return {PDFSaveError::CannotWrite, error};
  StreamWrapper plain(file);
  const auto cipher = document.MakeSaveCipher();
  qvPDFSavePass pass(document, plain, XrefMode::Stream, cipher);
  const PDFSaveError error = pass.Run();
  if (error != PDFSaveError::None) return {error, file->Error()};

  IqvPDFOwner owner(document.GetClassTable());
  qvPDFSource source(file, owner);
  source.GetXref() = std::move(pass.GetXref());
  source.SetCipher(cipher, pass.GetSection().encrypt);
  qvPDFLinearizer linearizer(
      {source, cipher, pass.GetSection(), pass.GetPageNumbers(), pass.GetHeader()},
      document.GetSaveSettings().xref);
  if (!linearizer.Plan()) return SavePlain(document, stream);
  return {linearizer.Write(stream)};
}

}  // namespace

qvPDFSaveResult qvPDFDocument::Save(const std::filesystem::path& path) {
  qvReplaceFile replacement(path);
  if (replacement.Error()) return {PDFSaveError::CannotWrite, replacement.Error()};
  const auto file = std::make_shared<TargetFile>();
  file->AttachFile(replacement.File(), StreamAccess::Write);
  qvPDFSaveResult result = SaveToStream(file);
  if (file->Error()) result.system_error = file->Error();
  if (!result) return result;
  if (const int error = replacement.Commit()) return {PDFSaveError::CannotWrite, error};
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  qvPDFSaveResult result;
  try {
    StreamWrapper wrapper(stream);
    result = save_settings_.linearized ? SaveLinearized(*this, wrapper) : SavePlain(*this, wrapper);
  } catch (const std::bad_alloc&) {
    return {PDFSaveError::CannotWrite, qvFileError(ENOMEM)};
  }
  if (result && !stream->Flush()) result.error = PDFSaveError::CannotWrite;
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToIStream(IStream& stream) {
  return SaveToStream(std::make_shared<qvIStreamEx>(&stream));
}
