/*
 * Delivers a document to a path, a stream, a COM stream or an HTTP server. These ways meet in
 * SaveToStream, which fixes the save time and hands the stream to a Saver. That one copies a file
 * that is already finished, or has qvPDFSavePass write the document, with linearizing or signing
 * done by way of temporary files. Failures travel back as a qvPDFSaveResult, and a path is
 * replaced only after success.
 */
#include <algorithm>
#include <cerrno>
#include <chrono>

#include "core/stream.h"
#include "pdf/document/acroform.h"
#include "pdf/document/catalog.h"
#include "pdf/document/copybytes.h"
#include "pdf/document/document.h"
#include "pdf/document/linearization.h"
#include "pdf/document/savepass.h"
#include "pdf/document/signature.h"
#include "pdf/syntax/source.h"
#include "platform/com.h"
#include "platform/files.h"
#include "platform/http.h"

namespace {

// One writing of a document in the form that its settings ask for.
class Saver {
 public:
  explicit Saver(qvPDFDocument& document) : document_(document), mode_(ChooseMode()) {}

  // The order decides: a finished file wins over everything else, and signatures win over
  // linearized, even if that was set again after AddSignature had cleared it.
  qvPDFSaveResult Save(StreamWrapper& stream) {
    if (qvIOBasic* const file = document_.GetSaveSettings().finished_file)
      return SaveCopy(*file, stream);
    if (!document_.GetSignatures().empty()) return SaveSigned(stream);
    return document_.GetSaveSettings().linearized ? SaveLinearized(stream) : SavePlain(stream);
  }

 private:
  // The oldest standard for archives allows only classic tables.
  XrefMode ChooseMode() {
    const qvPDFSaveSettings& settings = document_.GetSaveSettings();
    if (settings.xref == XrefMode::Table) return settings.xref;
    // With External the document's own metadata stays, so the claim is read from there. Part 1
    // turns ObjectStreams into Table, while part 2 leaves it.
    const bool is_kept = settings.conformance == PDFConformance::External;
    const qvPDFClaim claim = is_kept ? qvReadClaim(document_.GetCatalog()) : settings.claim;
    return claim.part == 1 ? XrefMode::Table : settings.xref;
  }

  qvPDFSaveResult SavePlain(StreamWrapper& stream) {
    return {qvPDFSavePass(document_, stream, mode_, document_.MakeSaveCipher()).Run()};
  }

  // The document is written to a temporary file first, where each object can be found again. It
  // is encrypted there as well.
  qvPDFSaveResult SaveLinearized(StreamWrapper& stream) {
    const auto file = std::make_shared<qvFileStream>();
    if (const int error = file->OpenTemporary()) return {PDFSaveError::CannotWrite, error};
    StreamWrapper plain(file);
    const auto cipher = document_.MakeSaveCipher();
    qvPDFSavePass pass(document_, plain, XrefMode::Stream, cipher);
    const PDFSaveError error = pass.Run();
    if (error != PDFSaveError::None) return {error, file->GetWriteError()};

    IqvPDFOwner owner(document_.GetClassTable());
    qvPDFSource source(file, owner);
    // The table moves into the source, so the pass has none afterwards; its section, page numbers
    // and header are still read below.
    source.GetXref() = std::move(pass.GetXref());
    source.SetCipher(cipher, pass.GetSection().encrypt);
    qvPDFLinearizer linearizer(
        {source, cipher, pass.GetSection(), pass.GetPageNumbers(), pass.GetHeader()}, mode_);
    // Nothing has reached the stream yet, so a plain save can still start here. It runs a second
    // pass, with a cipher of its own.
    if (!linearizer.Plan()) return SavePlain(stream);
    const auto room = std::make_shared<qvFileStream>();
    if (const int no_room = room->OpenTemporary()) return {PDFSaveError::CannotWrite, no_room};
    // Braces evaluate from left to right, so the write error is asked for after Write has run.
    return {linearizer.Write(stream, room), room->GetWriteError()};
  }

  // Signatures are made over the finished file, so that has to stand somewhere.
  qvPDFSaveResult SaveSigned(StreamWrapper& stream) {
    const auto file = std::make_shared<qvFileStream>();
    if (const int error = file->OpenTemporary()) return {PDFSaveError::CannotWrite, error};
    StreamWrapper unsigned_file(file);
    const qvPDFSaveResult result = SavePlain(unsigned_file);
    if (!result) return {result.error, file->GetWriteError()};
    // Signatures work on the same file in the order they were added. One that fails, or an object
    // of another type, ends the save before a byte reaches the stream.
    for (const qvRef<qvPDFCoreObject>& object : document_.GetSignatures()) {
      auto* const signature = dynamic_cast<IqvPDFSignature*>(object.get());
      if (!signature || !signature->Sign(*file)) return {PDFSaveError::NotSigned};
    }
    if (!file->Flush()) return {PDFSaveError::CannotWrite, file->GetWriteError()};
    document_.GetSaveSettings().signed_file = file;
    return SaveCopy(*file, stream);
  }

  static qvPDFSaveResult SaveCopy(qvIOBasic& file, StreamWrapper& stream) {
    if (qvCopyBytes(file, 0, file.GetLength(), stream.GetStream())) return {};
    return {stream.Failed() ? PDFSaveError::CannotWrite : PDFSaveError::CannotRead};
  }

  // Must stay ahead of mode_: members are initialised in the order of declaration, and ChooseMode
  // already reads the document.
  qvPDFDocument& document_;
  XrefMode mode_;
};

}  // namespace

// ---- Where to ----------------------------------------------------------------------------

qvPDFSaveResult qvPDFDocument::Save(const std::filesystem::path& path) {
  qvReplaceFile replacement(path);
  if (replacement.Error()) return {PDFSaveError::CannotWrite, replacement.Error()};
  const auto file = std::make_shared<qvFileStream>();
  file->AttachFile(replacement.File(), StreamAccess::Write);
  qvPDFSaveResult result = SaveToStream(file);
  if (file->GetWriteError()) result.system_error = file->GetWriteError();
  if (!result) return result;
  if (const int error = replacement.Commit()) return {PDFSaveError::CannotWrite, error};
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  // Taken once per save, in whole seconds: if linearizing falls back to plain, both passes work
  // with the same date.
  save_time_ = std::chrono::duration_cast<std::chrono::seconds>(
                   std::chrono::system_clock::now().time_since_epoch())
                   .count();
  qvPDFSaveResult result;
  try {
    StreamWrapper wrapper(stream);
    result = Saver(*this).Save(wrapper);
  } catch (const std::bad_alloc&) {
    return {PDFSaveError::CannotWrite, qvFileError(ENOMEM)};
  }
  // Bytes may be held back until now, so a full disk can first show here. An earlier error is
  // kept.
  if (result && !stream->Flush()) result.error = PDFSaveError::CannotWrite;
  return result;
}

qvPDFSaveResult qvPDFDocument::SaveToIStream(IStream& stream) {
  // The pages would be overwritten while they are still read from there.
  const auto reads_from = [&](const std::shared_ptr<qvPDFSource>& source) {
    auto* const own = dynamic_cast<qvIStreamEx*>(&source->GetMainStream().GetStream());
    return own && own->GetIStream() == &stream;
  };
  if (std::any_of(sources_.begin(), sources_.end(), reads_from))
    return {PDFSaveError::CannotWrite, qvFileError(EBUSY)};

  const auto target = std::make_shared<qvIStreamEx>(&stream);
  qvPDFSaveResult result = SaveToStream(target);
  if (!result) return result;
  // Nothing of a longer file that was saved there before may follow.
  const std::int64_t length = target->GetPos();
  constexpr std::int64_t block = 1 << 16;
  const std::string zeros(block, '\0');
  // If the longest save had 200000 bytes and this one has 100000, left starts at 100000: 65536
  // zeros are written, then 34464, and the loop ends. A save of at least the longest length writes
  // none.
  for (std::int64_t left = longest_in_stream_ - length; left > 0; left -= block)
    target->Write(zeros.data(), static_cast<std::size_t>(std::min(left, block)));
  // Keeps the largest length so far, as the stream still reaches that far after a shorter save.
  longest_in_stream_ = std::max(longest_in_stream_, length);
  if (!target->Flush()) result.error = PDFSaveError::CannotWrite;
  return result;
}

// A failed save returns its own error and nothing is sent. After that, an answer other than
// success becomes NotSent, with system_error left at 0.
qvPDFSaveResult qvPDFDocument::Post(const std::string& url, const std::string& user,
                                    const std::string& password) {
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
  // Bit 1 says that signatures exist, bit 2 that the file may only be appended to: 1 + 2 = 3.
  // Flags other than 0 stay as they are.
  constexpr std::int32_t has_signatures_and_only_grows = 3;
  if (form && form->SigFlags == 0) form->SigFlags = has_signatures_and_only_grows;
}

// An unknown pointer changes nothing. The linearized setting and SigFlags stay as AddSignature
// left them.
void qvPDFDocument::RemoveSignature(const qvPDFCoreObject* signature) {
  std::erase_if(signatures_, [&](const auto& known) { return known == signature; });
}
