// A host's stream as the engine reads and writes it. Position 0 is where the host's stream stood
// when it was handed in, and the length counts from there.
#pragma once

#include <memory>

#include "core/streams/stream.h"
#include "managed/stream.h"
#include "platform/system/plain_stream.h"

namespace Varkel::Folvane::Inside {

// Is either read, in any order, or written, from the first byte to the last. What the host's stream
// throws goes to the running call (call.h).
class zwSystemIOStreamToIStream final : public qvPlainIStream {
 public:
  zwSystemIOStreamToIStream(std::shared_ptr<IqvStream> stream, StreamAccess access);

  HRESULT Read(void* buffer, std::uint32_t count, std::uint32_t* got) override;
  HRESULT Write(const void* data, std::uint32_t count, std::uint32_t* written) override;
  HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) override;
  HRESULT Stat(STATSTG* statistics, std::uint32_t flags) override;

 private:
  std::shared_ptr<IqvStream> stream_;
  bool is_read_;
  bool has_thrown_ = false;  // when it was last read
  std::int64_t origin_ = 0;
  std::int64_t position_ = 0;
  std::int64_t length_ = 0;
};

// Keeps the host's stream. One that is to be read must be able to seek.
std::shared_ptr<qvIOBasic> Adapt(std::shared_ptr<IqvStream> stream, StreamAccess access);
// For a stream that is needed no longer than the call.
std::shared_ptr<IqvStream> Borrow(IqvStream& stream);
// The rest of the stream, in memory. Null when reading failed.
std::shared_ptr<qvIOBasic> ReadToEnd(IqvStream& stream);

}  // namespace Varkel::Folvane::Inside
