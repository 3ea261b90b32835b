/*
 * Turns the request in the document's settings into bytes on the caller's stream. Save does the
 * work at once; Begin, AddPage and End, in that order, do it for documents that come page by page.
 * Both ways lead through StartPass, which decides whether the pass writes to the stream directly
 * or to a temporary file, and FinishArchive, which rewrites that file for PDF/A. Signing and
 * linearizing then work from the temporary file, so it and the pass's cross-reference table have
 * to belong together.
 */
#include "pdf/document/saving/saver.h"

#include <cerrno>
#include <chrono>

#include "core/streams/stream.h"
#include "pdf/document/conformance/archive_copy.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/saving/copy_bytes.h"
#include "pdf/document/saving/linearization.h"
#include "pdf/document/saving/signature.h"
#include "pdf/syntax/reading/source.h"
#include "platform/system/files.h"

namespace {

// The oldest standard for archives allows only classic tables.
XrefMode ChooseXrefMode(qvPDFDocument& document) {
  const XrefMode wanted = document.GetSaveSettings().xref;
  return wanted == XrefMode::Table || qvFindSavedClaim(document).part == 1 ? XrefMode::Table
                                                                           : wanted;
}

bool ClaimsArchive(const qvPDFSaveSettings& settings) {
  return settings.conformance == PDFConformance::PDFA ||
         settings.conformance == PDFConformance::PDFA_7;
}

}  // namespace

// The mode is chosen here, so the settings have to be in the document before a saver is made.
qvPDFSaver::qvPDFSaver(qvPDFDocument& document, std::shared_ptr<qvIOBasic> stream)
    : document_(document), stream_(std::move(stream)), mode_(ChooseXrefMode(document)) {}

qvPDFSaver::~qvPDFSaver() = default;

// Runs a step and makes one result of it. The stream is flushed after a success, since a full disk
// may show no earlier; after a failure the step's own error stands. Running out of memory becomes
// a write error with ENOMEM.
template <class Step>
qvPDFSaveResult qvPDFSaver::Do(const Step& step) {
  try {
    const qvPDFSaveResult result = step();
    return result && !stream_.GetStream().Flush() ? qvPDFSaveResult{PDFSaveError::CannotWrite}
                                                  : result;
  } catch (const std::bad_alloc&) {
    return {PDFSaveError::CannotWrite, qvFileError(ENOMEM)};
  }
}

qvPDFSaveResult qvPDFSaver::Save() {
  NoteTime();
  const auto run = [&](Form form, XrefMode mode) {
    qvPDFSaveResult result = StartPass(form, mode);
    if (result) result = Tell(pass_->Run());
    return result ? FinishArchive() : result;
  };
  const qvPDFSaveResult result = Do([&]() -> qvPDFSaveResult {
    if (qvIOBasic* const file = document_.GetSaveSettings().finished_file) return Copy(*file);
    if (!document_.GetSignatures().empty()) {
      const qvPDFSaveResult result = run(Form::Signed, mode_);
      return result ? Sign() : result;
    }
    if (document_.GetSaveSettings().linearized) {
      // The linearizer works from a finished file. When it declines, nothing has reached the
      // stream yet, and a second, plain pass in the wanted mode starts over.
      const qvPDFSaveResult result = run(Form::Linearized, XrefMode::Stream);
      if (!result) return result;
      if (const std::optional<qvPDFSaveResult> linearized = Linearize()) return *linearized;
    }
    const qvPDFSaveResult result = run(Form::Plain, mode_);
    // FinishArchive has written a plain archive to the stream itself and left temporary_ null, so
    // it isn't copied again.
    return result && temporary_ ? Copy(*temporary_) : result;
  });
  // The next save sees the document as it is then.
  document_.GetSaveSettings().alternates = {};
  return result;
}

// ---- Page by page ----

qvPDFSaveResult qvPDFSaver::Begin(bool will_be_signed) {
  const Form form = will_be_signed                           ? Form::Signed
                    : document_.GetSaveSettings().linearized ? Form::Linearized
                                                             : Form::Plain;
  // The temporary file has to do, should the pages be too entangled for the web.
  const XrefMode mode = form == Form::Linearized ? std::min(mode_, XrefMode::Stream) : mode_;
  // Has to be set before StartPass, which then takes a temporary file for archive_part even if
  // nothing claims the standard yet.
  comes_by_pages_ = true;
  return Do([&] {
    const qvPDFSaveResult result = StartPass(form, mode);
    return result ? Tell(pass_->Begin()) : result;
  });
}

qvPDFSaveResult qvPDFSaver::AddPage(qvPDFPage& copy, bool has_annotations,
                                    std::shared_ptr<qvCopiedTags> tags) {
  return Do([&] { return Tell(pass_->AddPage(copy, has_annotations, std::move(tags))); });
}

qvPDFSaveResult qvPDFSaver::End() {
  NoteTime();
  const bool must_be_open = !document_.GetSaveSettings().encrypts;
  // Pages already written can't be encrypted anew. encryption_ still holds the object of Begin, so
  // comparing pointers tells whether the document has got another one. A cipher in use is refused
  // as well when the settings now ask for an open file.
  if (encryption_.get() != document_.GetEncryption() || (cipher_ && must_be_open))
    return {PDFSaveError::Cancelled};
  if (form_ != Form::Signed && !document_.GetSignatures().empty()) return {PDFSaveError::NotSigned};
  return Do([&] {
    qvPDFSaveResult result = Tell(pass_->End());
    if (result) result = FinishArchive();
    if (!result || !temporary_) return result;
    // Such a file is left when an archive was possible at Begin but FinishArchive found no claim
    // to it.
    if (form_ == Form::Plain) return Copy(*temporary_);
    if (form_ == Form::Signed) return Sign();
    const std::optional<qvPDFSaveResult> linearized = Linearize();
    // The pages can't be asked for a second time, so the temporary file itself goes out when
    // linearizing is declined.
    return linearized ? *linearized : Copy(*temporary_);
  });
}

// ---- The steps ----

void qvPDFSaver::NoteTime() {
  document_.save_time_ = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
}

qvPDFSaveResult qvPDFSaver::StartPass(Form form, XrefMode mode) {
  qvPDFLostPlaces::Names lost_names;
  // The names must be taken out before the old pass goes, and that must go before the temporary
  // stream it may write to is replaced.
  if (pass_) lost_names = std::move(pass_->lost_names);
  pass_.reset();
  form_ = form;
  // One that comes page by page may still come to claim something.
  const qvPDFSaveSettings& settings = document_.GetSaveSettings();
  const bool is_archive =
      settings.archive_part != 0 && (comes_by_pages_ || ClaimsArchive(settings));
  // This concerns the temporary file; FinishArchive writes its copy in mode_, or with Stream when
  // linearizing follows.
  if (is_archive) mode = XrefMode::Table;
  temporary_ = form == Form::Plain && !is_archive ? nullptr : std::make_shared<qvFileStream>();
  if (temporary_) {
    if (const int error = temporary_->OpenTemporary()) return {PDFSaveError::CannotWrite, error};
    temporary_stream_.emplace(temporary_);
  }
  encryption_ = qvRef<qvPDFEncryptInfo>(document_.GetEncryption());
  cipher_ = document_.MakeSaveCipher();
  pass_.emplace(document_, temporary_ ? *temporary_stream_ : stream_, mode, cipher_);
  pass_->lost_names = std::move(lost_names);
  return {};
}

qvPDFSaveResult qvPDFSaver::Tell(PDFSaveError error) const {
  return {error, temporary_ ? temporary_->GetWriteError() : 0};
}

// The temporary file becomes one that keeps the standard which it claims. A plain one is finished
// with that, and goes where it is wanted.
qvPDFSaveResult qvPDFSaver::FinishArchive() {
  qvPDFSaveSettings& settings = document_.GetSaveSettings();
  if (!temporary_ || settings.archive_part == 0 || !ClaimsArchive(settings)) return {};
  IqvPDFOwner owner(document_.GetClassTable());
  qvPDFSource source(temporary_, owner);
  // The source finds the objects by the table of the pass, which is moved out here and replaced
  // below by that of the copy.
  source.GetXref() = std::move(pass_->GetXref());
  std::shared_ptr<qvFileStream> copy;
  std::optional<StreamWrapper> copy_stream;
  if (form_ != Form::Plain) {
    copy = std::make_shared<qvFileStream>();
    if (const int no_room = copy->OpenTemporary()) return {PDFSaveError::CannotWrite, no_room};
    copy_stream.emplace(copy);
  }
  StreamWrapper& stream = copy ? *copy_stream : stream_;
  qvPDFTarget target(stream, form_ == Form::Linearized ? XrefMode::Stream : mode_);
  qvPDFArchiveCopy archive(
      {source, pass_->GetSection(), pass_->GetPageNumbers(), pass_->GetHeader()},
      settings.archive_part);
  // A failure that the target stream doesn't know of is laid to reading.
  if (!archive.Write(target) || !stream.GetStream().Flush())
    return {stream.Failed() ? PDFSaveError::CannotWrite : PDFSaveError::CannotRead,
            copy ? copy->GetWriteError() : 0};
  settings.log += archive.GetLog();
  // A signature whose object stood at 5000 in the temporary file and stands at 5600 in the copy is
  // moved by 600. This needs both tables, so it comes before that of the target is moved away.
  for (const qvRef<qvPDFCoreObject>& object : document_.GetSignatures()) {
    const std::uint32_t number = object->GetObjectNumber();
    if (auto* const signature = dynamic_cast<IqvPDFSignature*>(object.get()))
      signature->MovePlaces(target.GetXref().Get(number).offset -
                            source.GetXref().Get(number).offset);
  }
  pass_->GetXref() = std::move(target.GetXref());
  temporary_ = copy;
  return {};
}

// Nothing when the pages are too entangled.
std::optional<qvPDFSaveResult> qvPDFSaver::Linearize() {
  IqvPDFOwner owner(document_.GetClassTable());
  qvPDFSource source(temporary_, owner);
  source.GetXref() = std::move(pass_->GetXref());
  source.SetCipher(cipher_, pass_->GetSection().encrypt);
  qvPDFLinearizer linearizer(
      {source, cipher_, pass_->GetSection(), pass_->GetPageNumbers(), pass_->GetHeader()}, mode_);
  // The pass has lost its table by now, so the caller has to copy the temporary file as it is or
  // start another pass.
  if (!linearizer.Plan()) return {};
  const auto room = std::make_shared<qvFileStream>();
  if (const int no_room = room->OpenTemporary())
    return qvPDFSaveResult{PDFSaveError::CannotWrite, no_room};
  return qvPDFSaveResult{linearizer.Write(stream_, room), room->GetWriteError()};
}

qvPDFSaveResult qvPDFSaver::Sign() {
  // Signs one after another, in place. A single failure ends the save before a byte reaches the
  // caller's stream.
  for (const qvRef<qvPDFCoreObject>& object : document_.GetSignatures()) {
    auto* const signature = dynamic_cast<IqvPDFSignature*>(object.get());
    if (!signature || !signature->Sign(*temporary_)) return {PDFSaveError::NotSigned};
  }
  if (!temporary_->Flush()) return Tell(PDFSaveError::CannotWrite);
  document_.GetSaveSettings().signed_file = temporary_;
  return Copy(*temporary_);
}

qvPDFSaveResult qvPDFSaver::Copy(qvIOBasic& file) {
  if (qvCopyBytes(file, 0, file.GetLength(), stream_.GetStream())) return {};
  return {stream_.Failed() ? PDFSaveError::CannotWrite : PDFSaveError::CannotRead};
}
