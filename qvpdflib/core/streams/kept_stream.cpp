/*
 * Reads through a qvKeptFile, and tells callers who hold a plain qvIOBasic whether its file was
 * overwritten or lacks a block; for other kinds of stream both answers are false.
 */
#include "core/streams/kept_stream.h"

int qvKeptStream::OpenFile(const std::filesystem::path& name) {
  access_ = StreamAccess::Read;
  return file_.Open(name);
}

bool qvKeptStream::IsOverwritten(qvIOBasic& stream) {
  auto* const kept = dynamic_cast<qvKeptStream*>(&stream);
  return kept && kept->file_.IsOverwritten();
}

bool qvKeptStream::StaysFailed(qvIOBasic& stream) {
  auto* const kept = dynamic_cast<qvKeptStream*>(&stream);
  return kept && kept->file_.LacksBlock();
}

std::size_t qvKeptStream::ReadMedium(std::int64_t position, void* buffer, std::size_t count) {
  const std::int64_t got = file_.ReadAt(position, buffer, count);
  return got > 0 ? static_cast<std::size_t>(got) : 0;
}
