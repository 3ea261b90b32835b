/*
 * Gives readers a window onto bytes in memory, or onto a buffer that is refilled when the window
 * runs out. Extend repeats Step until bytes arrive or the source ends; Step has the derived class
 * append to the buffer, then shows the result as the new window. As that may run a procedure of
 * the program, Step also guards against re-entry, deep nesting and long runs.
 */
#include "psinterpreter/files/sources.h"

#include "psinterpreter/execution/interpreter.h"

namespace {

class ProcedureFile final : public psBufferedFile {
 public:
  ProcedureFile(psInterpreter& ps, const psObject& procedure)
      : psBufferedFile(ps), procedure_(procedure.Executable()) {}
  void Trace(psTracer& tracer) const override { tracer.Mark(procedure_); }

 private:
  bool Produce(Bytes& buffer, std::size_t) override {
    ps_.Call(procedure_);
    const ByteView bytes = ps_.Pop().AsBytes();
    buffer.insert(buffer.end(), bytes.begin(), bytes.end());
    // An empty string from the procedure is its end of data.
    return !bytes.empty();
  }

  psObject procedure_;
};

}  // namespace

psBytesFile::psBytesFile(psMemory& memory, Bytes bytes)
    : bytes_(std::move(bytes)), charge_(memory, bytes_.size()) {
  SetWindow(bytes_);
}

std::optional<std::int64_t> psReusableFile::Position() const {
  return static_cast<std::int64_t>(bytes_.size() - Window().size());
}

void psReusableFile::SetPosition(std::int64_t position) {
  if (IsClosed()) psThrow(psErrorCode::IOError);
  if (position < 0 || position > std::ssize(bytes_)) psThrow(psErrorCode::RangeCheck);
  SetWindow(ByteView(bytes_).subspan(static_cast<std::size_t>(position)));
}

psBufferedFile::psBufferedFile(psInterpreter& ps) : ps_(ps), charge_(ps.Memory()) {}

bool psBufferedFile::Extend(std::size_t wanted) {
  const std::size_t before = Window().size();
  while (!HasEnded() && Window().size() == before)
    Step(wanted);
  return Window().size() > before;
}

void psBufferedFile::Step(std::size_t wanted) {
  // A procedure that feeds a filter may try to read from that very filter.
  if (busy_) psThrow(psErrorCode::IOError);
  const Limits::Level level(Memory().GetLimits());
  if (!level) psThrow(psErrorCode::LimitCheck);
  if (wanted > 1 || ++steps_ % 64 == 0) ps_.CheckTime();

  // Nobody sees the buffer while it may move.
  buffer_.erase(buffer_.begin(), buffer_.end() - std::ssize(Window()));
  SetWindow({});
  struct Filling {
    // Runs on a throw as well, so the file doesn't stay busy and keeps its unread bytes. A file
    // that was closed meanwhile gets no window back.
    ~Filling() {
      file.busy_ = false;
      if (!file.IsClosed()) file.SetWindow(file.buffer_);
    }
    psBufferedFile& file;
  } const filling{*this};
  busy_ = true;
  ended_ = !Produce(buffer_, wanted);
  // The capacity, as that is what the buffer really takes up.
  charge_.Set(buffer_.capacity());
}

void psBufferedFile::Discard() {
  SetWindow({});
  buffer_.clear();
  ended_ = false;
}

psFile& psOpenSource(psInterpreter& ps, const psObject& source) {
  if (source.Is(psType::String)) return ps.Memory().New<psStringFile>(source);
  if (source.Is(psType::Array)) return ps.Memory().New<ProcedureFile>(ps, source);
  if (!source.AsFile().CanRead()) psThrow(psErrorCode::InvalidAccess);
  return source.AsFile();
}
