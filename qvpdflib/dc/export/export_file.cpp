/*
 * Sends an export through a stream into a target that takes its name at Commit. When a direct
 * target is to be written in any order, a temporary file collects the bytes and Finish copies them
 * over from the start.
 */
#include "dc/export/export_file.h"

#include <cerrno>

namespace {

void NeedNoFileError(int error) {
  if (error) throw qvExportError(qvDescribeWriteError(error));
}

}  // namespace

qvExportFile::qvExportFile(const std::filesystem::path& path, Order order) : target_(path) {
  NeedNoFileError(target_.Error());
  is_detour_ = order == Order::Any && target_.IsDirect();
  NeedNoFileError(is_detour_ ? stream_->OpenTemporary()
                             : stream_->AttachFile(target_.File(), StreamAccess::Write));
}

void qvExportFile::Check() const {
  if (stream_ && stream_->Failed())
    throw qvExportError(qvDescribeWriteError(stream_->GetWriteError()));
}

void qvExportFile::Finish() {
  // Commit calls this too, so a second run does nothing.
  if (!stream_) return;
  stream_->Flush();
  Check();
  if (is_detour_) {
    stream_->SetPos(0);
    for (auto bytes = stream_->Window(); !bytes.empty(); bytes = stream_->Window()) {
      if (!target_.File().Append(bytes.data(), bytes.size())) NeedNoFileError(qvFileError(errno));
      stream_->Advance(bytes.size());
    }
    Check();
  }
  stream_.reset();
  NeedNoFileError(target_.Finish());
}

void qvExportFile::Commit() {
  Finish();
  NeedNoFileError(target_.Commit());
}

void qvExportFiles::Commit() {
  // Each file is finished before the first takes its name, so a write error in a later one ends
  // the export before anything is replaced.
  for (qvExportFile& file : files_)
    file.Finish();
  for (qvExportFile& file : files_)
    file.Commit();
}
