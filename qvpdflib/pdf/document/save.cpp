#include <cerrno>

#include "core/stream.h"
#include "pdf/document/document.h"
#include "pdf/document/savepass.h"
#include "platform/com.h"
#include "platform/files.h"

namespace {

// Remembers why the system refused to write.
class TargetFile : public qvFileStream {
 public:
  explicit TargetFile(qvFile& file) { AttachFile(file, StreamAccess::Write); }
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

}  // namespace

qvPDFSaveResult qvPDFDocument::Save(const std::filesystem::path& path) {
  qvReplaceFile replacement(path);
  if (replacement.Error()) return {PDFSaveError::CannotWrite, replacement.Error()};
  const auto file = std::make_shared<TargetFile>(replacement.File());
  qvPDFSaveResult result = SaveToStream(file);
  if (result.error == PDFSaveError::CannotWrite) result.system_error = file->Error();
  if (!result) return result;
  if (const int error = replacement.Commit()) return {PDFSaveError::CannotWrite, error};
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  try {
    StreamWrapper wrapper(stream);
    const PDFSaveError error = qvPDFSavePass(*this, wrapper).Run();
    if (error != PDFSaveError::None) return {error};
  } catch (const std::bad_alloc&) {
    return {PDFSaveError::CannotWrite, qvFileError(ENOMEM)};
  }
  if (!stream->Flush()) return {PDFSaveError::CannotWrite};
  return {};
}

qvPDFSaveResult qvPDFDocument::SaveToIStream(IStream& stream) {
  return SaveToStream(std::make_shared<qvIStreamEx>(&stream));
}
