/*
 * Keeps a resource's content as one shared block of bytes that is replaced but never altered.
 * SetFromStream wraps a host's stream for SetFromSource, which reads everything into a new block;
 * OpenReadStream and SaveToFile give it out again. The IsSameName methods decide whether two
 * resources can share a file, each class adding conditions to those of its base.
 */
#include "pdf/syntax/objects/external_resource.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>

#include "core/streams/stream.h"
#include "platform/system/files.h"
#include "platform/system/plain_stream.h"

namespace {

// Hosts rely on its answers: at the end of the data it fails instead of saying S_FALSE, and it
// knows nothing but reading.
class zwReadIStream : public qvPlainIStream {
 public:
  // Shares the block, so it still reads the old bytes after the resource gets new ones; null
  // counts as no bytes.
  explicit zwReadIStream(std::shared_ptr<const Bytes> data) : data_(std::move(data)) {}

  HRESULT Read(void* buffer, std::uint32_t count, std::uint32_t* got) override {
    if (!buffer || count == 0 || !got) return E_INVALIDARG;
    *got = static_cast<std::uint32_t>(std::min<std::size_t>(count, Size() - position_));
    // A short read still succeeds: with 10 bytes and position 8, a request for 5 gets 2, and the
    // next one fails with a count of 0.
    if (*got == 0) return E_FAIL;
    std::memcpy(buffer, data_->data() + position_, *got);
    position_ += *got;
    return S_OK;
  }

  HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) override {
    std::int64_t base = 0;
    if (origin == STREAM_SEEK_CUR)
      base = static_cast<std::int64_t>(position_);
    else if (origin == STREAM_SEEK_END)
      base = static_cast<std::int64_t>(Size());
    else if (origin != STREAM_SEEK_SET)
      return STG_E_INVALIDFUNCTION;
    std::int64_t target = 0;
    // The end itself is a valid target, nothing beyond it is. A failed move leaves position_
    // alone, so it never exceeds Size and the subtraction in Read can't wrap.
    if (__builtin_add_overflow(base, move, &target) || target < 0 ||
        static_cast<std::uint64_t>(target) > Size())
      return E_FAIL;
    position_ = static_cast<std::size_t>(target);
    if (position) *position = position_;
    return S_OK;
  }

  HRESULT Stat(STATSTG* statistics, std::uint32_t) override {
    if (!statistics) return E_INVALIDARG;
    *statistics = STATSTG();
    statistics->type = 0;
    statistics->cbSize = Size();
    return S_OK;
  }

  HRESULT Write(const void*, std::uint32_t, std::uint32_t*) override { return E_NOTIMPL; }

 private:
  std::size_t Size() const { return data_ ? data_->size() : 0; }

  std::shared_ptr<const Bytes> data_;
  std::size_t position_ = 0;
};

}  // namespace

// Not transitive: a nameless resource matches both "a" and "b", which don't match each other.
bool zwExternalResource::IsSameName(const zwExternalResource& other) const {
  return name_.empty() || other.name_.empty() || name_ == other.name_;
}

bool zwExternalDataResource::IsSameName(const zwExternalResource& other) const {
  const auto* data = dynamic_cast<const zwExternalDataResource*>(&other);
  return data && zwExternalResource::IsSameName(other) &&
         std::ranges::equal(GetData(), data->GetData());
}

bool zwExternalDataResource::SetFromSource(qvIOBasic& stream) {
  data_.reset();
  const std::int64_t position = stream.GetPos();
  if (!stream.SetPos(0)) return false;
  Bytes bytes = stream.ReadAll(std::numeric_limits<std::uint64_t>::max());
  stream.SetPos(position);
  // An empty stream counts as a failure too.
  if (bytes.empty()) return false;
  SetData(std::move(bytes));
  return true;
}

bool zwExternalDataResource::SetFromStream(IStream* stream) {
  data_.reset();
  std::uint64_t position = 0;
  if (!stream || FAILED(stream->Seek(0, STREAM_SEEK_CUR, &position)) ||
      FAILED(stream->Seek(0, STREAM_SEEK_SET, nullptr)))
    return false;
  // The wrapper's life ends with the lambda, so nothing it does to the stream can come after the
  // position is restored.
  const bool read = [&] {
    qvIStreamEx source(stream);
    return SetFromSource(source);
  }();
  stream->Seek(static_cast<std::int64_t>(position), STREAM_SEEK_SET, nullptr);
  return read;
}

qvRef<IStream> zwExternalDataResource::OpenReadStream() const {
  return qvRef<IStream>::Adopt(new zwReadIStream(data_));
}

int zwExternalDataResource::SaveToFile(const std::filesystem::path& path) const {
  qvReplaceFile file(path);
  if (file.Error()) return file.Error();
  const ByteView data = GetData();
  // A failed append returns before Commit, and errno is taken before another call can change it.
  if (!file.File().Append(data.data(), data.size())) return qvFileError(errno);
  return file.Commit();
}

std::string_view zwExternalImageResource::GetExtension() const {
  constexpr std::string_view extensions[] = {"jpeg", "png", "tiff", "wdp"};
  // Formats count from 1, so Tiff = 3 takes index 2; the list must keep the order of the enum.
  return extensions[static_cast<int>(format_) - 1];
}

bool zwExternalImageResource::IsSameName(const zwExternalResource& other) const {
  const auto* const image = dynamic_cast<const zwExternalImageResource*>(&other);
  return image && image->format_ == format_ && image->width_ == width_ &&
         image->height_ == height_ && zwExternalDataResource::IsSameName(other);
}
