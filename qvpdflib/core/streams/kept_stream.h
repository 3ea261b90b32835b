// A file that a document reads for as long as it lives, while other programs may write there.
#pragma once

#include "core/streams/stream.h"
#include "platform/system/kept_file.h"

class qvKeptStream : public qvBufferedStream {
 public:
  // 0, or the number by which hosts know the error.
  int OpenFile(const std::filesystem::path& name);
  StreamKind Kind() const override { return StreamKind::File; }
  // Have others written over the file of this stream? Its bytes are gone for good then.
  static bool IsOverwritten(qvIOBasic& stream);
  // One that would be in memory if it could have been read as a whole stays failed: a block of its
  // disk can't be read, and documents keep what they have made without it.
  static bool StaysFailed(qvIOBasic& stream);
  bool TryAgain() override { return !file_.LacksBlock() && qvBufferedStream::TryAgain(); }

 protected:
  std::size_t ReadMedium(std::int64_t position, void* buffer, std::size_t count) override;
  bool WriteMedium(std::int64_t, const void*, std::size_t) override { return false; }
  bool ResizeMedium(std::int64_t) override { return false; }
  std::int64_t MeasureMedium() const override { return file_.Size(); }

 private:
  qvKeptFile file_;
};
