// Where the bytes of files come from: memory, strings, and procedures of the program.
#pragma once

#include "psinterpreter/files/file.h"

// The job itself.
class psBytesFile : public psFile {
 public:
  psBytesFile(psMemory& memory, Bytes bytes);

 protected:
  Bytes bytes_;

 private:
  psCharge charge_;
};

// What ReusableStreamDecode makes.
class psReusableFile final : public psBytesFile {
 public:
  using psBytesFile::psBytesFile;
  std::optional<std::int64_t> Position() const override;
  void SetPosition(std::int64_t position) override;
};

class psStringFile final : public psFile {
 public:
  explicit psStringFile(const psObject& string) : string_(string) { SetWindow(string.AsBytes()); }
  void Trace(psTracer& tracer) const override { tracer.Mark(string_); }

 private:
  psObject string_;
};

// A file whose bytes are made on demand.
class psBufferedFile : public psFile {
 public:
  explicit psBufferedFile(psInterpreter& ps);

 protected:
  // Appends some bytes, or none; false when no more will come.
  virtual bool Produce(Bytes& buffer, std::size_t wanted) = 0;
  bool Extend(std::size_t wanted) override;
  // Calls Produce once.
  void Step(std::size_t wanted);
  bool HasEnded() const { return ended_ || IsClosed(); }
  bool IsBusy() const { return busy_; }
  // Drops the unread bytes, and lets Produce begin anew.
  void Discard();

  psInterpreter& ps_;

 private:
  Bytes buffer_;
  psCharge charge_;
  bool ended_ = false;
  bool busy_ = false;
  unsigned steps_ = 0;  // single bytes are too cheap for a look at the clock each
};

// A file as it is; a string or a procedure that gives strings as a new file. Else a typecheck.
psFile& psOpenSource(psInterpreter& ps, const psObject& source);
