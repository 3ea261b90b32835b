#include "managed/inside/host_stream.h"

#include <algorithm>

#include "managed/inside/call.h"

namespace Varkel::Folvane::Inside {

namespace {

template <class Work>
HRESULT AskHost(Work work) {
  try {
    return work() ? S_OK : E_FAIL;
  } catch (...) {
    Call::FailWithCaught();
    return E_FAIL;
  }
}

}  // namespace

zwSystemIOStreamToIStream::zwSystemIOStreamToIStream(std::shared_ptr<IqvStream> stream,
                                                     StreamAccess access)
    : stream_(std::move(stream)), is_read_(access == StreamAccess::Read) {
  if (!is_read_) return;
  origin_ = stream_->Position();
  length_ = std::max<std::int64_t>(stream_->Length() - origin_, 0);
}

// The engine asks a second time (qvBufferedStream): only what is thrown then ends the call.
HRESULT zwSystemIOStreamToIStream::Read(void* buffer, std::uint32_t count, std::uint32_t* got) {
  const auto read = [&] {
    // The host, or another document, may have moved the stream since.
    if (!is_read_ || !stream_->SetPosition(origin_ + position_)) return false;
    const std::size_t came = stream_->Read({static_cast<std::uint8_t*>(buffer), count}).value_or(0);
    if (came == 0 || came > count) return false;
    position_ += static_cast<std::int64_t>(came);
    if (got) *got = static_cast<std::uint32_t>(came);
    return true;
  };
  try {
    if (!read()) return E_FAIL;
    has_thrown_ = false;
    return S_OK;
  } catch (...) {
    if (std::exchange(has_thrown_, true)) Call::FailWithCaught();
    return E_FAIL;
  }
}

HRESULT zwSystemIOStreamToIStream::Write(const void* data, std::uint32_t count,
                                         std::uint32_t* written) {
  return AskHost([&] {
    if (is_read_ || !stream_->Write({static_cast<const std::uint8_t*>(data), count})) return false;
    length_ = position_ += count;
    if (written) *written = count;
    return true;
  });
}

HRESULT zwSystemIOStreamToIStream::Seek(std::int64_t move, std::uint32_t origin,
                                        std::uint64_t* position) {
  const std::int64_t from = origin == STREAM_SEEK_SET   ? 0
                            : origin == STREAM_SEEK_CUR ? position_
                                                        : length_;
  if (move < -from || move > length_ - from) return E_FAIL;
  if (!is_read_ && from + move != position_) return E_FAIL;
  position_ = from + move;
  if (position) *position = static_cast<std::uint64_t>(position_);
  return S_OK;
}

HRESULT zwSystemIOStreamToIStream::Stat(STATSTG* statistics, std::uint32_t) {
  if (!statistics) return E_POINTER;
  const StreamAccess access = is_read_ ? StreamAccess::Read : StreamAccess::Write;
  *statistics = {.cbSize = static_cast<std::uint64_t>(length_),
                 .grfMode = static_cast<std::uint32_t>(access)};
  return S_OK;
}

std::shared_ptr<qvIOBasic> Adapt(std::shared_ptr<IqvStream> stream, StreamAccess access) {
  const auto face = qvMakeRef<zwSystemIOStreamToIStream>(std::move(stream), access);
  auto adapted = std::make_shared<qvIStreamEx>(face.get());
  adapted->SetAccesRights(access);
  return adapted;
}

std::shared_ptr<IqvStream> Borrow(IqvStream& stream) {
  return {&stream, [](IqvStream*) {}};
}

std::shared_ptr<qvIOBasic> ReadToEnd(IqvStream& stream) {
  constexpr std::size_t block = 1 << 18;
  std::vector<std::uint8_t> bytes;
  std::size_t length = 0;
  while (true) {
    if (length == bytes.size()) bytes.resize(length + block);
    const std::span<std::uint8_t> room = std::span(bytes).subspan(length);
    const std::optional<std::size_t> came = stream.Read(room);
    if (!came || *came > room.size()) return nullptr;
    if (*came == 0) break;
    length += *came;
  }
  bytes.resize(length);
  return qvBasicStream::Owning(std::move(bytes));
}

}  // namespace Varkel::Folvane::Inside
