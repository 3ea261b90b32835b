/*
 * Turns a name and an access string into a file: a standard stream, the job's own input, or a
 * plain file in the folder from the settings. A disk file reads ahead through the buffer of its
 * base class and writes straight to disk, and both go by one position. Printed text goes to the
 * client first, then to a transcript on disk that is opened at the first print and kept in the
 * interpreter's registers.
 */
#include "psinterpreter/files/named_files.h"

#include "platform/system/plain_folder.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/sources.h"

namespace {

class StandardFile final : public psFile {
 public:
  StandardFile(psInterpreter& ps, bool is_error) : ps_(ps), is_error_(is_error) {}
  bool CanRead() const override { return false; }
  bool CanWrite() const override { return true; }
  void Write(ByteView bytes) override {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (is_error_) return ps_.Output().Client().OnStandardError(text);
    psStdoutWrite(ps_, text);
  }

 private:
  psInterpreter& ps_;
  bool is_error_;
};

class DiskFile final : public psBufferedFile {
 public:
  // Looks at the first letter of `access`, so it mustn't be empty. "r+" and "w+" can do both,
  // while "a" can only write, and begins at the end of the file.
  DiskFile(psInterpreter& ps, qvFile file, std::string_view access)
      : psBufferedFile(ps),
        file_(std::move(file)),
        can_read_(access[0] == 'r' || access.ends_with('+')),
        can_write_(access[0] != 'r' || access.ends_with('+')),
        behind_window_(access[0] == 'a' ? file_.Size() : 0) {}

  bool CanRead() const override { return can_read_; }
  bool CanWrite() const override { return can_write_; }
  std::optional<std::int64_t> Position() const override {
    // What is in the window has been read from disk but not by the reader: with 1000 bytes fetched
    // and 300 of them unread, the position is 700.
    return behind_window_ - std::ssize(Window());
  }
  void SetPosition(std::int64_t position) override {
    if (position < 0 || position > file_.Size()) psThrow(psErrorCode::IOError);
    Discard();
    behind_window_ = position;
  }
  void Write(ByteView bytes) override {
    // What a job has written counts as held, so that it can't fill the disk.
    ps_.registers.written.Add(bytes.size());
    // Taken before Discard, which empties the window that the position is worked out from.
    const std::int64_t position = *Position();
    if (!file_.WriteAt(position, bytes.data(), bytes.size())) psThrow(psErrorCode::IOError);
    // Bytes read ahead may be older than what was just written over them.
    Discard();
    behind_window_ = position + std::ssize(bytes);
  }
  void Close() override {
    psFile::Close();
    if (!file_.Close()) psThrow(psErrorCode::IOError);
  }

 private:
  bool Produce(Bytes& buffer, std::size_t) override {
    const std::size_t before = buffer.size();
    buffer.resize(before + plenty);
    const std::int64_t count = file_.ReadAt(behind_window_, buffer.data() + before, plenty);
    // A failed read gives a negative count; the buffer goes back to its old size before the throw.
    buffer.resize(before + static_cast<std::size_t>(std::max<std::int64_t>(count, 0)));
    if (count < 0) psThrow(psErrorCode::IOError);
    behind_window_ += count;
    return count > 0;
  }

  // Has to stand before behind_window_, which asks it for its size when appending.
  qvFile file_;
  bool can_read_;
  bool can_write_;
  std::int64_t behind_window_;
};

ByteView BytesOfText(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Null when it can't be had: the job isn't at fault then.
psFile* OutputFile(psInterpreter& ps) {
  psObject& known = ps.registers.output_file;
  if (known.IsNull()) {
    // Null means not tried yet, false that the file can't be had. Set before the attempt, so that
    // a failure isn't repeated at every print.
    known = psObject::Boolean(false);
    std::error_code ignored;
    // If this fails, opening the file fails too and gives the answer.
    std::filesystem::create_directories(ps.Settings().folder, ignored);
    qvFile file;
    if (qvOpenPlainFile(ps.Settings().folder, "ps_stdout.txt", qvFile::Mode::WriteNew, file) !=
        qvPlainOpenResult::Opened) {
      return nullptr;
    }
    known = psObject::File(&ps.Memory().New<DiskFile>(ps, std::move(file), "w"));
    known.AsFile().Write(
        BytesOfText("Folvane PostScript interpreter, version 3010: standard output file\n"
                    "It holds what the last job has printed.\n"
                    "The next job that prints replaces it.\n\n"));
  }
  return known.Is(psType::File) ? &known.AsFile() : nullptr;
}

}  // namespace

psFile& psOpenNamedFile(psInterpreter& ps, std::string_view name, std::string_view access) {
  // "r+" becomes "r". An empty `access` stays empty and is refused, so the code below can rely on
  // a first letter.
  const std::string_view use = access.substr(0, access.size() - (access.ends_with('+') ? 1 : 0));
  if (use != "r" && use != "w" && use != "a") psThrow(psErrorCode::InvalidFileAccess);
  if ((name == "%stdout" || name == "%stderr") && use != "r") {
    return ps.Memory().New<StandardFile>(ps, name == "%stderr");
  }
  if (name == "%stdin" && use == "r" && !ps.registers.job.IsNull())
    return ps.registers.job.AsFile();
  if (name.starts_with('%')) psThrow(psErrorCode::InvalidFileAccess);

  using Mode = qvFile::Mode;
  // "r+", "a" and "a+" keep what the file holds, and so need one that exists; for appending, a
  // missing one is made below.
  const Mode mode = use == "w" ? Mode::WriteNew : access == "r" ? Mode::Read : Mode::ReadWrite;
  qvFile file;
  qvPlainOpenResult result = qvOpenPlainFile(ps.Settings().folder, name, mode, file);
  if (result == qvPlainOpenResult::NotFound && use == "a") {
    result = qvOpenPlainFile(ps.Settings().folder, name, Mode::WriteNew, file);
  }
  if (result == qvPlainOpenResult::NotFound) psThrow(psErrorCode::UndefinedFileName);
  if (result == qvPlainOpenResult::Refused) psThrow(psErrorCode::InvalidFileAccess);
  constexpr std::uint64_t disk_block = 4096;
  // Opening for writing counts even when nothing is written, so that many empty files add up as
  // well.
  if (use != "r") ps.registers.written.Add(disk_block);
  return ps.Memory().New<DiskFile>(ps, std::move(file), access);
}

void psStdoutWrite(psInterpreter& ps, std::string_view text) {
  ps.Output().Client().OnStandardOutput(text);
  if (ps.Settings().folder.empty()) return;
  if (psFile* file = OutputFile(ps)) file->Write(BytesOfText(text));
}
