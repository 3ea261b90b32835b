// How a host opens, joins and saves documents.
#include <algorithm>
#include <limits>
#include <ostream>

#include "fonts/font.h"
#include "managed/document.h"
#include "managed/inside/host_stream.h"
#include "managed/inside/link.h"
#include "pdf/document/catalog.h"
#include "pdf/document/forms/fdf.h"
#include "platform/system/files.h"
#include "report/document/hand_over.h"
#include "report/document/saving/save_job.h"
#include "report/signing/document_signatures.h"
#include "report/tables/table_grid.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// ---- Opening ----

IqvOpenError ErrorOf(PDFOpenResult result) {
  // There is no default, so a compiler can warn when a new result is not handled here. Damaged
  // leaves the switch and shares the last return with any value not listed.
  switch (result) {
    case PDFOpenResult::Opened:
      return IqvOpenError::None;
    case PDFOpenResult::Incomplete:
      return IqvOpenError::Incomplete;
    case PDFOpenResult::CannotRead:
      return IqvOpenError::CannotRead;
    case PDFOpenResult::NotPDF:
      return IqvOpenError::NotPDF;
    case PDFOpenResult::WrongPassword:
      return IqvOpenError::WrongPassword;
    case PDFOpenResult::UnsupportedEncryption:
      return IqvOpenError::UnsupportedEncryption;
    case PDFOpenResult::Damaged:
      break;
  }
  return IqvOpenError::Damaged;
}

// The name of a file that no link leads to.
std::filesystem::path RealNameOf(const std::filesystem::path& file) {
  // weakly_canonical also takes a path whose last parts do not exist yet, and with an error_code
  // it reports failure without a filesystem_error. The name as given then serves instead. Open,
  // Save and HasFileChanged must all use this function for their keys, or one file reached by two
  // names would not be found in known_files.
  std::error_code error;
  const std::filesystem::path real = std::filesystem::weakly_canonical(file, error);
  return error ? file : real;
}

// Runs open(document, session), which answers a PDFOpenResult.
template <class Open>
bool OpenWith(const IqvDocument& handle, Open open) {
  return WithDocumentAtRest(handle, [&](qvReportDoc& document, Session& session) {
    // In template mode the session and the document already there are kept, both here and when
    // opening fails below.
    const bool is_template = document.GetTemplate().mode;
    if (!is_template) session.BeginAnew();
    // Reset before open runs, because only the overload for paths sets it. A stream that fails
    // after a missing file would otherwise be reported as missing.
    session.file_is_missing = false;
    try {
      session.open_error = ErrorOf(open(document, session));
    } catch (...) {
      // What was thrown is handed to Call, and the HasFailed test below turns it into CannotRead.
      // This overrides any result that open had given.
      Call::FailWithCaught();
    }
    if (Call::HasFailed()) session.open_error = IqvOpenError::CannotRead;
    const bool is_incomplete = session.open_error == IqvOpenError::Incomplete;
    session.open_failure = is_incomplete || session.open_error == IqvOpenError::Damaged
                               ? document.GetOpenFailure()
                               : "";
    // An incomplete document keeps what has arrived so far, although the call still answers false.
    // Other failures leave no half-opened document behind, but the errors are spared so that they
    // can still be asked for.
    if (session.open_error != IqvOpenError::None && !is_incomplete && !is_template)
      document.ClearAllButErrors();
    return session.open_error == IqvOpenError::None;
  });
}

// Null counts as unreadable and throws too. Callers must check before they use the stream.
void NeedReadable(const IqvStream* stream) {
  if (!stream || !stream->CanRead())
    throw ArgumentException("IqvDocument::Open: stream cannot be read.");
}

// ---- Joining ----

// What its own scripts wrote when it was opened is no change.
void NeedUnmodified(const IqvDocument& other, const std::string& joined, const std::string& join) {
  // Both tests are needed: Modified alone would also refuse a document that only its opening
  // scripts have touched.
  const bool is_as_opened = WithDocument(
      other, [](qvReportDoc& document) { return document.AsItsFileSays().IsAsOpened(); });
  if (other.Modified() && !is_as_opened) {
    throw ArgumentException("The IqvDocument being " + joined + " has been modified. The " + join +
                            " will not work properly from modified documents. Please save and "
                            "re-open modified document and try the " +
                            join + " again.");
  }
  // The caller holds only the receiving document at rest, so the other one has to be asked
  // separately.
  Link::FindSession(other)->NeedRest();
}

// ---- Saving ----

void NeedWritable(const IqvStream* stream) {
  if (!stream || !stream->CanWrite())
    throw ArgumentException("IqvDocument::Save: cannot write to stream.");
}

// The default stores nothing, so a choice stored by an earlier save is left as it is.
void ChooseOption(Session& session, IqvFileSaveOption option) {
  if (option != IqvFileSaveOption::qvFileSaveDefault)
    session.StoreSetting(u"FileSaveOption", option);
}

// The document is saved in that form for as long as this lives.
class FormChoice {
 public:
  // NeedObject comes first because Exchange uses the session without a test for null.
  FormChoice(const IqvDocument& handle, IqvSaveForm form) {
    NeedObject(handle);
    session_ = Link::FindSession(handle);
    constexpr int classic_table = 0, object_streams = 2;
    // Classic stores 0 and 0, Linearized stores 2 and 1, and any other form stores 2 and 0.
    Exchange(form == IqvSaveForm::Classic ? classic_table : object_streams,
             form == IqvSaveForm::Linearized);
  }
  // By now the members hold the settings found by the constructor, so this second exchange puts
  // them back, also when saving throws.
  ~FormChoice() { Exchange(compression_, linearized_); }
  // A copy would exchange a second time when destroyed and so undo the restoring.
  FormChoice(const FormChoice&) = delete;
  FormChoice& operator=(const FormChoice&) = delete;

 private:
  void Exchange(int compression, int linearized) {
    // Both old values must be read before either is overwritten, since they are the only record of
    // what to restore.
    compression_ = session_->Document().GetSetting(u"SaveCompressedPDF").ToInteger();
    linearized_ = session_->Document().GetSetting(u"Linearized").ToInteger();
    session_->StoreSetting(u"SaveCompressedPDF", compression);
    session_->StoreSetting(u"Linearized", linearized);
    // The flag is flipped, not set, so the two calls to Exchange must stay paired: the first turns
    // it over and the second turns it back.
    bool& is_chosen = session_->Document().GetSignatures().is_form_chosen;
    is_chosen = !is_chosen;
  }

  // Shared ownership keeps the session alive until the destructor has restored it.
  std::shared_ptr<Session> session_;
  int compression_ = 0;
  int linearized_ = 0;
};

// Goes into save_result as the system error, from which SaveErrorText gets its words.
constexpr int file_in_use = 32;

// Pages would be overwritten while they are still read from there.
bool RefusesStream(Session& session, const IqvStream& stream) {
  // Streams are compared by address. One that has died locks to null, which equals no living
  // stream, so stale entries do no harm.
  const auto is_it = [&](const std::weak_ptr<IqvStream>& kept) {
    return kept.lock().get() == &stream;
  };
  if (std::ranges::none_of(session.kept_streams, is_it)) return false;
  session.save_result = {PDFSaveError::CannotWrite, file_in_use};
  return true;
}

// Saved files lack the template, so its loss is none.
std::string DescribeOwnLoss(const IqvDocument& handle) {
  return WithDocument(handle, [](qvReportDoc& document) { return qvDescribeLostBytes(document); });
}

// Every way of saving ends here, and save_result is what SaveErrorText reads later. For a path,
// file is null and the document's own result is final. For a stream, a good result counts only
// after the stream has ended well and the document can still be read.
bool FinishSave(Session& session, qvPDFSaveResult result, WrittenFile* file) {
  session.save_result = result;
  if (!result || !file) return bool(result);
  // Not saved before the stream says so, which may also throw.
  session.save_result = {PDFSaveError::CannotWrite};
  // The document must not count as saved while End can still fail. If End throws or answers false,
  // this and the CannotWrite above stay in force.
  session.Document().AsItsFileSays().NotSaved();
  if (!file->End()) return false;
  // The stream may have led into the document's own file, from which pages were still read.
  if (!qvDescribeLostBytes(session.Document()).empty()) {
    session.save_result = {PDFSaveError::CannotRead};
    return false;
  }
  // Only now are the good result and the unmodified state set, after all checks have passed.
  session.save_result = result;
  session.Document().SetModified(false);
  return true;
}

// The stream must not be null, which callers make sure of with NeedWritable. A job is stored only
// when it could be started, so on false the map is unchanged.
bool StartJob(Session& session, int handle, std::shared_ptr<IqvStream> stream) {
  if (RefusesStream(session, *stream)) return false;
  WrittenFile file(std::move(stream));
  // The target is taken before file is moved into the map below.
  auto job = session.Document().StartSave(file.Target());
  if (!job) return false;
  // File and job are stored together because EndJob needs both: the job to finish writing and the
  // file to end the stream. A job already under this handle would be replaced.
  session.save_jobs.insert_or_assign(handle, Session::SaveJob{std::move(file), std::move(job)});
  return true;
}

// An unknown handle, or one whose job has ended, answers false and leaves save_result alone.
bool SavePageOfJob(const IqvDocument& document, int handle, int page_number) {
  return WithDocumentAtRest(document, [&](qvReportDoc&, Session& session) {
    const auto found = session.save_jobs.find(handle);
    return found != session.save_jobs.end() && found->second.job->SavePage(page_number);
  });
}

bool EndJob(const IqvDocument& document, int handle) {
  return WithDocumentAtRest(document, [&](qvReportDoc&, Session& session) {
    // The job leaves the map before it is ended, so it is gone even if ending fails or throws, and
    // a second call finds nothing and answers false. The extracted node keeps job and file alive
    // until FinishSave is done.
    const auto ended = session.save_jobs.extract(handle);
    return ended && FinishSave(session, ended.mapped().job->EndSave(), &ended.mapped().file);
  });
}

// 0 for the page of another document.
int NumberOf(const IqvPage& page, const IqvDocument& document) {
  // A page that is no longer alive also gives 0, and is not asked for its document or number.
  return page.IsAlive() && page.GetDocument() == &document ? page.PageNumber() : 0;
}

}  // namespace

// ---- Opening ---------------------------------------------------------------------------

void IqvDocument::InitBlank() {
  WithDocumentAtRest(*this, [](qvReportDoc& document, Session& session) {
    if (!document.GetTemplate().mode) session.BeginAnew();
    document.InitBlank();
  });
}

bool IqvDocument::InitTable(int row_count, int column_count) {
  // Tested before the casts below, where -1 would become a huge unsigned count.
  if (row_count < 1 || column_count < 1) return false;
  return WithDocumentAtRest(*this, [&](qvReportDoc& document, Session& session) {
    const auto rows = static_cast<std::size_t>(row_count);
    const auto columns = static_cast<std::size_t>(column_count);
    // Asked before BeginAnew, so a table that is too large is refused while the session is still
    // as it was.
    if (!qvHasRoomForCells(document, rows, columns)) return false;
    if (!document.GetTemplate().mode) session.BeginAnew();
    return SUCCEEDED(document.InitTable(rows, columns));
  });
}

bool IqvDocument::Open(const std::filesystem::path& file, const std::string& password) {
  return OpenWith(*this, [&](qvReportDoc& document, Session& session) {
    std::error_code ignored;
    // The error_code overload keeps exists from throwing a filesystem_error. The answer does not
    // stop the opening; it only chooses the words in OpenErrorText.
    session.file_is_missing = !std::filesystem::exists(file, ignored);
    // Taken before the file is read, so that a change made by someone else during the reading
    // still shows up in HasFileChanged. A file opened in template mode is not recorded.
    if (!document.GetTemplate().mode) session.known_files[RealNameOf(file)] = qvFileState::Of(file);
    return document.OpenFile(file, password);
  });
}

bool IqvDocument::Open(IqvStream& stream, const std::string& password) {
  // Checked outside OpenWith, which would first begin the session anew and then catch the
  // exception and turn it into CannotRead.
  WithDocument(*this, [&](qvReportDoc&) { NeedReadable(&stream); });
  return OpenWith(*this, [&](qvReportDoc& document, Session&) {
    return document.Open(ReadToEnd(stream), password);
  });
}

// The adapter lives only during this call, which is enough because the other overload reads the
// stream to its end.
bool IqvDocument::Open(std::istream& stream, const std::string& password) {
  IqvStandardStream adapted(stream);
  return Open(adapted, password);
}

// A stream that can seek is read through an adapter instead of being copied first, which is why
// this takes shared ownership. Any other stream is read to its end by Open. The check runs before
// OpenWith for the same reason as there.
bool IqvDocument::OpenEx(std::shared_ptr<IqvStream> stream, const std::string& password) {
  const bool can_be_kept = WithDocument(*this, [&](qvReportDoc&) {
    NeedReadable(stream.get());
    return stream->CanSeek();
  });
  if (!can_be_kept) return Open(*stream, password);
  return OpenWith(*this, [&](qvReportDoc& document, Session& session) {
    const PDFOpenResult result = document.Open(Adapt(stream, StreamAccess::Read), password);
    // The session keeps only a weak pointer: it does not prolong the stream's life, but lets
    // RefusesStream recognise it when a save would write into it.
    if (result == PDFOpenResult::Opened) session.kept_streams.push_back(stream);
    return result;
  });
}

IqvOpenError IqvDocument::OpenError() const {
  return WithDocument(*this, [](qvReportDoc&, Session& session) { return session.open_error; });
}

std::string IqvDocument::OpenErrorText() const {
  // OpenError goes through WithDocument, so it has to run before session_ is used directly in the
  // cases below.
  switch (OpenError()) {
    case IqvOpenError::None:
      return "";
    case IqvOpenError::CannotRead:
      return session_->file_is_missing ? "no such file" : "cannot be read";
    case IqvOpenError::NotPDF:
      return "not a PDF document";
    case IqvOpenError::Damaged:
    case IqvOpenError::Incomplete:
      // The document's own explanation comes first, and the fixed words serve only when it gave
      // none.
      return session_->open_failure.empty() ? "damaged beyond repair" : session_->open_failure;
    case IqvOpenError::WrongPassword:
      return "wrong password";
    case IqvOpenError::UnsupportedEncryption:
      return "encrypted in a way that is not supported";
  }
  return "";
}

// Also looks for losses in the template document, which DescribeOwnLoss leaves out for saving.
std::string IqvDocument::ReadErrorText() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    return qvDescribeLostBytes(document, document.GetTemplateDocument());
  });
}

bool IqvDocument::DataReceived(std::span<const std::uint8_t> data) {
  // Empty data answers false without reaching the document.
  return WithDocumentAtRest(
      *this, [&](qvReportDoc& document) { return !data.empty() && document.DataReceived(data); });
}

bool IqvDocument::PageReceived() {
  return WithDocumentAtRest(*this, [](qvReportDoc& document) { return document.PageReceived(); });
}

bool IqvDocument::HasOnlyFormData() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    const qvPDFCatalog& catalog = document.Pdf().GetCatalog();
    // Both must hold: form data is present and there is no page tree beside it.
    return catalog.FDF.Get() && catalog.Pages.IsEmpty();
  });
}

bool IqvDocument::IsLoading() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.IsLoading(); });
}

void IqvDocument::CancelLoading() {
  // Unlike DataReceived, this does not ask for a document at rest.
  WithDocument(*this, [](qvReportDoc& document) { document.CancelLoading(); });
}

// ---- Joining ---------------------------------------------------------------------------

bool IqvDocument::Append(const IqvDocument& other) {
  // A handle without a document answers false, while a modified one throws. Two rights are needed:
  // to assemble this document and to copy from the other.
  return other && WithDocumentAtRest(*this, [&](qvReportDoc& document) {
           NeedUnmodified(other, "appended", "append");
           return qvPermits(document, qvRight::Assemble) &&
                  WithRight(other, qvRight::Copy,
                            [&](qvReportDoc& added) { return document.Append(added); });
         });
}

bool IqvDocument::Append(IqvStream& stream) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    NeedReadable(&stream);
    // The stream is read before the right is asked for, so it has been used up even when the
    // answer is no.
    const std::shared_ptr<qvIOBasic> bytes = ReadToEnd(stream);
    return bytes && qvPermits(document, qvRight::Assemble) && document.Append(bytes);
  });
}

bool IqvDocument::Merge(const IqvDocument& other, std::uint32_t options) {
  return other && WithDocumentAtRest(*this, [&](qvReportDoc& document) {
           NeedUnmodified(other, "merged", "merge");
           // Merging asks for the right to modify this document, where Append asks for the right
           // to assemble.
           return qvPermits(document, qvRight::Modify) &&
                  WithRight(other, qvRight::Copy,
                            [&](qvReportDoc& added) { return document.Merge(added, options); });
         });
}

bool IqvDocument::Merge(IqvStream& stream, std::uint32_t options) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    NeedReadable(&stream);
    const std::shared_ptr<qvIOBasic> bytes = ReadToEnd(stream);
    return bytes && document.Merge(bytes, options);
  });
}

// ---- Saving ----------------------------------------------------------------------------

bool IqvDocument::Save(const std::filesystem::path& file, IqvFileSaveOption option) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document, Session& session) {
    ChooseOption(session, option);
    // There is no stream to end for a path, hence the null.
    const bool is_saved = FinishSave(session, document.SaveFile(file), nullptr);
    // The state is taken again after writing, or HasFileChanged would report this very save as a
    // change from outside.
    if (is_saved) session.known_files[RealNameOf(file)] = qvFileState::Of(file);
    return is_saved;
  });
}

bool IqvDocument::Save(IqvStream& stream, IqvFileSaveOption option) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document, Session& session) {
    NeedWritable(&stream);
    // Must come before WrittenFile and SaveToStream, so that nothing is written over pages still
    // to be read. A refused save also leaves the stored option alone.
    if (RefusesStream(session, stream)) return false;
    ChooseOption(session, option);
    WrittenFile file(stream);
    return FinishSave(session, document.SaveToStream(file.Target()), &file);
  });
}

bool IqvDocument::Save(std::ostream& stream, IqvFileSaveOption option) {
  IqvStandardStream adapted(stream);
  return Save(adapted, option);
}

bool IqvDocument::Save(const std::filesystem::path& file, IqvSaveForm form) {
  // Has to be a named variable: a temporary would restore the old settings at the end of this
  // line, before Save runs.
  const FormChoice choice(*this, form);
  return Save(file);
}

bool IqvDocument::Save(std::ostream& stream, IqvSaveForm form) {
  const FormChoice choice(*this, form);
  return Save(stream);
}

// False for a file that was neither opened nor saved through this document, and for one whose
// present size comes back negative. Only a known file with a differing state counts as changed.
bool IqvDocument::HasFileChanged(const std::filesystem::path& file) const {
  return WithDocument(*this, [&](qvReportDoc&, Session& session) {
    const auto known = session.known_files.find(RealNameOf(file));
    const qvFileState now = qvFileState::Of(file);
    return known != session.known_files.end() && now.size >= 0 && now != known->second;
  });
}

std::string IqvDocument::SaveErrorText() const {
  const qvPDFSaveResult result =
      WithDocument(*this, [](qvReportDoc&, Session& session) { return session.save_result; });
  switch (result.error) {
    case PDFSaveError::None:
      return "";
    case PDFSaveError::CannotWrite:
      return qvDescribeWriteError(result.system_error);
    case PDFSaveError::CannotRead:
      // The loss is looked up now, not stored with the result, so the general sentence below
      // serves when there is nothing to describe.
      if (const std::string loss = DescribeOwnLoss(*this); !loss.empty()) return loss;
      return "a part of the document cannot be read any more, or takes longer than is allowed";
    case PDFSaveError::TooLong:
      return "too long for this form of file";
    case PDFSaveError::NotSigned:
      return "cannot be signed";
    case PDFSaveError::NotSent:
      return "the server did not take it";
    case PDFSaveError::Cancelled:
      return "cancelled, or without any page";
    case PDFSaveError::NotConverted:
      return "cannot be made to meet the standard that was asked for";
  }
  return "";
}

// ---- Saving page by page ---------------------------------------------------------------

bool IqvDocument::StartSave(std::shared_ptr<IqvStream> stream, IqvFileSaveOption option) {
  return WithDocumentAtRest(*this, [&](qvReportDoc&, Session& session) {
    NeedWritable(stream.get());
    // An unfinished job from an earlier StartSave is dropped without being ended, even if the new
    // one then cannot start.
    session.save_jobs.erase(Session::single_job);
    ChooseOption(session, option);
    return StartJob(session, Session::single_job, stream);
  });
}

bool IqvDocument::SavePage(const IqvPage& page) {
  // A page of another document becomes number 0 here and is left to the job to judge.
  return SavePageNumber(NumberOf(page, *this));
}

bool IqvDocument::SavePageNumber(int page_number) {
  return SavePageOfJob(*this, Session::single_job, page_number);
}

bool IqvDocument::EndSave() {
  return EndJob(*this, Session::single_job);
}

// Several of these jobs can run side by side, each under its own handle, but none can start while
// a job from StartSave is open. The answer is 0 when no job was started.
int IqvDocument::StartSaveEx(std::shared_ptr<IqvStream> stream, IqvFileSaveOption option) {
  return WithDocumentAtRest(*this, [&](qvReportDoc&, Session& session) {
    NeedWritable(stream.get());
    if (session.save_jobs.contains(Session::single_job)) return 0;
    // Only this option is passed on; others are ignored here, unlike in StartSave.
    if (option == IqvFileSaveOption::qvFileSaveView) ChooseOption(session, option);
    // Handles count up from the last one and stay positive: 5 gives 6, and the largest int has
    // remainder 0 and so gives 1 instead of overflowing.
    const int handle = session.last_job % std::numeric_limits<int>::max() + 1;
    // last_job moves on only after success, so a failed start uses up no number.
    return StartJob(session, handle, stream) ? session.last_job = handle : 0;
  });
}

bool IqvDocument::SavePageEx(int handle, const IqvPage& page) {
  return SavePageNumberEx(handle, NumberOf(page, *this));
}

// The handle of the job from StartSave is refused, so these calls cannot add to it; EndSaveEx
// likewise cannot end it.
bool IqvDocument::SavePageNumberEx(int handle, int page_number) {
  return handle != Session::single_job && SavePageOfJob(*this, handle, page_number);
}

bool IqvDocument::EndSaveEx(int handle) {
  return handle != Session::single_job && EndJob(*this, handle);
}

// ---- What goes into saved files --------------------------------------------------------

bool IqvDocument::Encrypt(const std::string& owner_password, const std::string& user_password,
                          IqvPermissions permissions, int key_length) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return document.Encrypt(owner_password, user_password, static_cast<std::uint32_t>(permissions),
                            key_length);
  });
}

bool IqvDocument::Encrypt128(const std::string& owner_password, const std::string& user_password,
                             IqvPermissions permissions) {
  return Encrypt(owner_password, user_password, permissions, 128);
}

bool IqvDocument::Encrypt256(const std::string& owner_password, const std::string& user_password,
                             IqvPermissions permissions) {
  return Encrypt(owner_password, user_password, permissions, 256);
}

bool IqvDocument::EmbedFont(std::string_view name, IqvEmbedFontOption option) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    using enum IqvEmbedFontOption;
    // The name is read as UTF-8. Options other than the two named here embed the whole font.
    return document.EmbedFont(qvString::FromUTF8(name),
                              option == qvEmbedFontOptionNoEmbed   ? FontEmbedding::None
                              : option == qvEmbedFontOptionPartial ? FontEmbedding::Subset
                                                                   : FontEmbedding::Whole);
  });
}

}  // namespace Varkel::Folvane
